// Graphics and geometry of elements.
#include "Formex/GeomTable.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/RejectedViewRules.h"

// ---- The stored representation -----------------------------------------------------------------------------------

GRep* Element::generateGRep(const DBView* view, bool* visible) { return generateGRepUseModelGRep(view, visible); }

// Returns null in either case; only `visible` tells whether there is a stored representation.
GRep* Element::generateGRepUseModelGRep(const DBView*, bool* visible) const {
    if (visible)
        *visible = static_cast<bool>(m_grep);
    return nullptr;
}

GRep* Element::getGRepForWrite() {
    if (!GeomRebuild::isWritingUnseen(*this))
        preTouch();
    if (!m_grep)
        return nullptr;
    // Other holders of shared graphics must not see the coming changes, so the element gets its
    // own copy first.
    if (m_grep.isShared())
        setSharedGRep(SharedConst<GRep>(copyObject(*m_grep).release()));
    // The caller may replace or delete nodes, so the table drops its pointers to them and
    // getGeomTable finds them again later. The bounding box is dropped for the same reason.
    getGeomTableForWrite().forgetNodes();
    GRep* grep = const_cast<GRep*>(m_grep.get());
    grep->forgetBBox();
    return grep;
}

void Element::addGRep(Owner<GRep> grep) {
    if (!GeomRebuild::isWritingUnseen(*this))
        preTouch();
    setSharedGRep(SharedConst<GRep>(grep.release()));
}

// Doesn't touch the element, which is up to the caller, as in addGRep. The table's node pointers
// belong to the previous representation and have to be forgotten.
void Element::setSharedGRep(const SharedConst<GRep>& grep) {
    m_grep = grep;
    if (m_geomTable)
        m_geomTable->forgetNodes();
}

GRep* Element::getOrCreateAndAddBaseGRep() {
    if (!m_grep)
        addGRep(Owner<GRep>(createBaseGRep()));
    return getGRepForWrite();
}

GRep* Element::createBaseGRep_() const { return new GRep; }
bool Element::getBBox(Outline* box) const { return m_grep && m_grep->getBBox(box); }
const Geometry* Element::getGeometry() const { return m_grep ? m_grep->getGeometry() : nullptr; }

// ---- Ids of geometry ---------------------------------------------------------------------------------------------

namespace {
void completeTable(GeomTable* table, const GeomStepList& steps) {
    if (table->isComplete())
        return;
    // Set before the loop, so that a step asking for the table while it enters its ids doesn't
    // start the completion again.
    table->setComplete();
    // Read once, before the steps add ids, so that all steps compare against the same limit and
    // not against ids entered by the steps before them.
    const int maxKnownId = table->getMaxId();
    for (GeomStepListIter it(steps); !it.isDone(); it.increment())
        it.getGStep()->enterIds(table, maxKnownId);
}
}  // namespace

// Completes the table in two stages when it is needed: first the ids from the geometry steps, then
// the nodes that belong to them, if they were forgotten. Elements without a table share an empty
// one, so reading doesn't create any.
const GeomTable& Element::getGeomTable() const {
    static const GeomTable kEmpty;
    if (!m_geomTable)
        return kEmpty;
    completeTable(m_geomTable.get(), getGeomSteps());
    if (!m_geomTable->areNodesKnown()) {
        std::vector<const GNode*> roots;
        getGeomTableRoots_(&roots);
        m_geomTable->findNodes(roots, m_geomRebuild != nullptr);
    }
    return *m_geomTable;
}

void Element::getGeomTableRoots_(std::vector<const GNode*>* roots) const { roots->push_back(m_grep.get()); }

// Unlike getGeomTable, doesn't look for the nodes; only the ids are complete.
GeomTable& Element::getGeomTableForWrite() {
    if (!m_geomTable)
        m_geomTable = Owner<GeomTable>(new GeomTable);
    completeTable(m_geomTable.get(), getGeomSteps());
    return *m_geomTable;
}

int Element::getGeomGeneratorIdFromId(int geomId) const {
    if (!m_geomTable)
        return -1;
    completeTable(m_geomTable.get(), getGeomSteps());
    return m_geomTable->getGeomGeneratorId(geomId);  // works without nodes
}
const GNode* Element::getGeometryFromId(int geomId) const { return getGeomTable().getNode(geomId); }

GNode* Element::getGeometryFromIdForWrite(int geomId) {
    // Called for its effects and before the lookup: it touches the element and separates shared
    // graphics. A node found earlier could belong to the shared representation.
    getGRepForWrite();
    return const_cast<GNode*>(getGeometryFromId(geomId));
}

const GNode* getGNodeFromGeomRef(const Element* element, const GeomRef& ref, Trf* trf, bool* hasTrf, Err* err, bool) {
    Trf placement;
    // There are three cases. A reference that continues into a link is resolved by the link
    // instance, which also gives the placement. A reference into the symbol of a placed instance
    // takes the node from the symbol and the placement from the instance. Otherwise the node is
    // the element's own and there is no placement.
    const auto* link = ref.getNextRef() ? asKindOf<TvlLinkInstance>(element) : nullptr;
    const bool isPlaced = link || (element && ref.isInSymbol() && element->getInstanceTrf(&placement));
    const GNode* node = nullptr;
    if (link) {
        node = link->getLinkedDocGNode(ref, &placement);
    } else {
        const ADocument* doc = isPlaced ? element->getDocument() : nullptr;
        // A missing element, document or symbol ends up as a null owner, and so as a null node
        // with Err_NotApplicable.
        const Element* owner = !isPlaced ? element : doc ? doc->getElement(element->getGeomRefSymbolId()) : nullptr;
        node = owner ? owner->getGeometryFromId(ref.getGeomTag()) : nullptr;
    }
    if (trf)
        *trf = placement;
    // Tells whether the placement applies; the node itself is in the coordinates of its owner.
    if (hasTrf)
        *hasTrf = isPlaced;
    if (err)
        *err = node ? Err_Success : Err_NotApplicable;
    return node;
}

// ---- Geometry steps ----------------------------------------------------------------------------------------------

const GeomStepList& Element::getGeomSteps() const {
    static const GeomStepList kEmpty;
    return m_geomSteps ? *m_geomSteps : kEmpty;
}

GeomStepList& Element::getGeomStepsForWrite() {
    preTouch();
    if (!m_geomSteps) {
        m_geomSteps = Owner<GeomStepList>(new GeomStepList);
        m_geomSteps->setElement(this);
    }
    return *m_geomSteps;
}

bool Element::hasGeomSteps() const { return m_geomSteps && !m_geomSteps->isEmpty(); }

void Element::clearNonNonBRepGeomSteps() {
    // The upper bound is included, so list numbers run up to kNumLists itself.
    for (int list = GStepType::Element; list <= GeomStepList::kNumLists; ++list) {
        // Checks through the read access, so that an element without such steps is neither touched
        // nor given a list. Removing at index 0 empties the list from the front.
        while (getGeomSteps().getGList(list).size() > 0)
            getGeomStepsForWrite().removeGStepByIdx(list, 0);
    }
}

// ---- Views -------------------------------------------------------------------------------------------------------

RejectedViewRules Element::getRejectedViewRules(const ElemRecAccess*) const { return RejectedViewRules(); }
void Element::addParentsToTweak(const DBView*, Arr<ElementId>*) const {}
Err Element::tweakGRepsInView(const DBView*, const Arr<ElementId>&) const { return Err_Success; }

Err Element::getEffectiveSegInPlane_(const SegInPlaneRef&, const Plane&, ElementId, GLine*, GArc*, Owner<GCurve>*,
                                     Arr<Atom>*) const {
    return Err_NotApplicable;
}
