/*
 * Ties each face, edge, curve or point to an id by its history, and finds the history again from
 * the id. The subclass supplies one GeomTable that numbers all kinds together, while the histories
 * lie in three tables. An update searches its history table first and draws a new id only for
 * unknown keys, so parts may be rebuilt in a different order. Upgrades and copies bring their own
 * ids and record them in both places.
 */
#include "Formex/GeomGenerator.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GNode.h"

A_CLASS_DEF(GeomGenerator, AObject, A_ABSTRACT)
A_FIELDS(GeomGenerator, 1, A_F(m_generatorId), A_F(m_histVersion), A_F(m_faceHists), A_F(m_edgeHists),
         A_F(m_curveHists))
A_CLASS_DEF(LocalGeomGenerator, GeomGenerator, A_CREATE)
A_FIELDS(LocalGeomGenerator, 1, A_F(m_table))

// ---- Ids for histories --------------------------------------------------------------------------------------------

int GeomGenerator::update(GeomHistTable& hists, GNode* node, const int* keys, int faceType) {
    int id = hists.findId(keys);
    if (id < 0) {
        // New ids follow the highest one: a table with entries 0 to 6 gives 7. The keys must be
        // stored with it at once, or the next rebuild would find nothing and draw another id.
        id = getGeomTableForWrite().addId(m_generatorId, faceType);
        hists.set(id, keys);
    }
    if (node) {
        node->setTag(id);
        // The lookup from ids to nodes was collected by tag, so a changed tag puts it out of date.
        forgetNodes();
    }
    return id;
}

int GeomGenerator::updateForFace(GNode* face, const FaceHist& history) {
    return update(m_faceHists, face, history.data(), history.getType());
}
int GeomGenerator::updateForEdge(GNode* edge, const EdgeHist& history) {
    return update(m_edgeHists, edge, history.data(), -1);
}
int GeomGenerator::updateForCurve(GNode* curve, const CurveHist& history) {
    return update(m_curveHists, curve, history.data(), -1);
}
// Points share the table of the curves, so a point and a curve with the same five keys get the
// same id.
int GeomGenerator::updateForPoint(GNode* point, const CurveHist& history) { return updateForCurve(point, history); }

int GeomGenerator::getFaceId(const FaceHist& history) const { return m_faceHists.findId(history.data()); }
int GeomGenerator::getEdgeId(const EdgeHist& history) const { return m_edgeHists.findId(history.data()); }
int GeomGenerator::getCurveId(const CurveHist& history) const { return m_curveHists.findId(history.data()); }

// ---- Histories of ids ---------------------------------------------------------------------------------------------

namespace {
template <class Hist>
bool getHist(const GeomHistTable& hists, int id, Hist* history) {
    int row = hists.findRow(id);
    // A null output only asks whether the id is known.
    if (row >= 0 && history)
        *history = Hist(hists.getKeys(row));
    return row >= 0;
}
template <class Hist>
bool getHistOfType(const GeomHistTable& hists, int id, int type, Hist* history) {
    int row = hists.findRow(id);
    return row >= 0 && hists.getKeys(row)[0] == type && getHist(hists, id, history);
}
}  // namespace

bool GeomGenerator::getFaceHistForId(int id, FaceHist* history) const { return getHist(m_faceHists, id, history); }
bool GeomGenerator::getEdgeHistForId(int id, EdgeHist* history) const { return getHist(m_edgeHists, id, history); }
bool GeomGenerator::getCurveHistForId(int id, CurveHist* history) const { return getHist(m_curveHists, id, history); }
bool GeomGenerator::getFaceHistForIdAndType(int id, int type, FaceHist* history) const {
    return getHistOfType(m_faceHists, id, type, history);
}
bool GeomGenerator::getCurveHistForIdAndType(int id, int type, CurveHist* history) const {
    return getHistOfType(m_curveHists, id, type, history);
}

// ---- Upgrades and copies ------------------------------------------------------------------------------------------

void GeomGenerator::append(GeomHistTable& hists, int id, const int* keys, int faceType) {
    // Tested before either table is touched. A row with id -1 would make the search by keys report
    // a known history as unknown.
    if (!GeomTable::canHold(id))
        return;
    hists.set(id, keys);
    getGeomTableForWrite().takeId(id, m_generatorId, faceType);
}

// Replacing and appending are the same, because the table overwrites the row if the id exists and
// inserts one if not.
void GeomGenerator::replaceFaceHist(int id, const FaceHist& history) { appendFaceHist(id, history); }
void GeomGenerator::replaceEdgeHist(int id, const EdgeHist& history) { appendEdgeHist(id, history); }
void GeomGenerator::replaceCurveHist(int id, const CurveHist& history) { appendCurveHist(id, history); }
void GeomGenerator::appendFaceHist(int id, const FaceHist& history) {
    append(m_faceHists, id, history.data(), history.getType());
}
void GeomGenerator::appendEdgeHist(int id, const EdgeHist& history) { append(m_edgeHists, id, history.data(), -1); }
void GeomGenerator::appendCurveHist(int id, const CurveHist& history) { append(m_curveHists, id, history.data(), -1); }

void GeomGenerator::appendHistory(const GeomGenerator& other) {
    for (int row = 0; row < other.m_faceHists.size(); ++row)
        appendFaceHist(other.m_faceHists.getId(row), FaceHist(other.m_faceHists.getKeys(row)));
    for (int row = 0; row < other.m_edgeHists.size(); ++row)
        appendEdgeHist(other.m_edgeHists.getId(row), EdgeHist(other.m_edgeHists.getKeys(row)));
    for (int row = 0; row < other.m_curveHists.size(); ++row)
        appendCurveHist(other.m_curveHists.getId(row), CurveHist(other.m_curveHists.getKeys(row)));
}

void GeomGenerator::copyHistory(GeomGenerator* target, const GeomGenerator* source) {
    if (!target || !source || target == source)
        return;
    // Appending alone would keep the target's own entries. This is also why equal pointers are
    // turned away above: the source would be emptied before it is read.
    target->m_faceHists = GeomHistTable(FaceHist::Size);
    target->m_edgeHists = GeomHistTable(EdgeHist::Size);
    target->m_curveHists = GeomHistTable(CurveHist::Size);
    target->m_histVersion = source->m_histVersion;
    target->appendHistory(*source);
}

void GeomGenerator::clearGeomTableEntry(int id) { getGeomTableForWrite().clearGeomPointerForId(id); }
void GeomGenerator::forgetNodes() { getGeomTableForWrite().forgetNodes(); }

void GeomGenerator::enterIds(GeomTable* table, int maxKnownId) const {
    // Rows ascend by id, so going down from the last one can stop at the first known id: with ids
    // 2, 5 and 9 and a maximum of 5, only 9 is entered.
    for (const GeomHistTable* hists : {&m_faceHists, &m_edgeHists, &m_curveHists})
        for (int row = hists->size() - 1; row >= 0 && hists->getId(row) > maxKnownId; --row)
            table->takeId(hists->getId(row), m_generatorId, hists == &m_faceHists ? hists->getKeys(row)[0] : -1);
}

void GeomGenerator::fieldsReplaced_() {
    m_faceHists.repair(FaceHist::Size);
    m_edgeHists.repair(EdgeHist::Size);
    m_curveHists.repair(CurveHist::Size);
}

void LocalGeomGenerator::fieldsReplaced_() {
    // The histories must be repaired first, since enterIds relies on their order.
    GeomGenerator::fieldsReplaced_();
    enterIds(&m_table, m_table.getMaxId());
}
