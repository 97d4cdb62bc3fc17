// Assigns ids to the faces, edges and curves that it creates. It keeps the history of every id it has ever assigned, so
// geometry that disappears and comes back gets its old id.
#pragma once

#include "Formex/GeomHist.h"
#include "Formex/GeomHistTable.h"
#include "Formex/GeomTable.h"
#include "Ostrel/AObject.h"
#include "Ostrel/WeakPointer.h"

class GNode;

class GeomGenerator : public AObject, public ReferenceableClass {
    A_CLASS(GeomGenerator)
public:
    GeomGenerator() = default;
    ~GeomGenerator() override { breakLinks_(); }
    int getGeneratorId() const { return m_generatorId; }
    void setGeneratorId(int id) { m_generatorId = id; }
    virtual const GeomTable& getGeomTable() const = 0;
    virtual GeomTable& getGeomTableForWrite() = 0;

    // Returns the id for this history; a new history gets a new id. If a node is given, the id becomes its tag.
    int updateForFace(GNode* face, const FaceHist& history);
    int updateForEdge(GNode* edge, const EdgeHist& history);
    int updateForCurve(GNode* curve, const CurveHist& history);
    int updateForPoint(GNode* point, const CurveHist& history);

    // -1 if the history is unknown.
    int getFaceId(const FaceHist& history) const;
    int getEdgeId(const EdgeHist& history) const;
    int getCurveId(const CurveHist& history) const;
    // False if the id doesn't belong to this generator or is of another kind; the output is then unchanged.
    bool getFaceHistForId(int id, FaceHist* history) const;
    bool getEdgeHistForId(int id, EdgeHist* history) const;
    bool getCurveHistForId(int id, CurveHist* history) const;
    bool getFaceHistForIdAndType(int id, int type, FaceHist* history) const;
    bool getCurveHistForIdAndType(int id, int type, CurveHist* history) const;

    // For upgrades: change the history of an existing id, or add one from elsewhere.
    void replaceFaceHist(int id, const FaceHist& history);
    void replaceEdgeHist(int id, const EdgeHist& history);
    void replaceCurveHist(int id, const CurveHist& history);
    void appendFaceHist(int id, const FaceHist& history);
    void appendEdgeHist(int id, const EdgeHist& history);
    void appendCurveHist(int id, const CurveHist& history);
    void appendHistory(const GeomGenerator& other);
    // Copies all ids and histories, so that both generators assign the same ids from then on.
    static void copyHistory(GeomGenerator* target, const GeomGenerator* source);
    void clearGeomTableEntry(int id);
    void forgetNodes();  // call this when faces, edges or curves of the element were moved or deleted
    void enterIds(GeomTable* table, int maxKnownId) const;  // only ids above maxKnownId, which a damaged table lacks

    const GeomHistTable& getFaceHists() const { return m_faceHists; }
    const GeomHistTable& getEdgeHists() const { return m_edgeHists; }
    const GeomHistTable& getCurveHists() const { return m_curveHists; }

    // AObject
    void fieldsReplaced_() override;

private:
    friend class GeomHistUpgraderAccess;
    int update(GeomHistTable& hists, GNode* node, const int* keys, int faceType);
    void append(GeomHistTable& hists, int id, const int* keys, int faceType);

    int m_generatorId = -1;
    unsigned m_histVersion = 0;
    GeomHistTable m_faceHists{FaceHist::Size};
    GeomHistTable m_edgeHists{EdgeHist::Size};
    GeomHistTable m_curveHists{CurveHist::Size};  // for curves, points and whole solids
};

// For geometry that doesn't belong to an element. Its ids start at 0 and are independent of all others.
class LocalGeomGenerator : public GeomGenerator {
    A_CLASS(LocalGeomGenerator)
public:
    const GeomTable& getGeomTable() const override { return m_table; }
    GeomTable& getGeomTableForWrite() override { return m_table; }

    // AObject
    void fieldsReplaced_() override;

private:
    GeomTable m_table;
};
