// Gives the faces, edges and curves that it makes their ids. It keeps the history of every id it ever gave, also of
// geometry that is gone for now: when it comes back, it gets its old id.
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

    // The id of this history, a new one the first time. The node, when there is one, gets it as its tag.
    int updateForFace(GNode* face, const FaceHist& history);
    int updateForEdge(GNode* edge, const EdgeHist& history);
    int updateForCurve(GNode* curve, const CurveHist& history);
    int updateForPoint(GNode* point, const CurveHist& history);

    // -1 when the history is not known.
    int getFaceId(const FaceHist& history) const;
    int getEdgeId(const EdgeHist& history) const;
    int getCurveId(const CurveHist& history) const;
    // False when this generator did not make the id, or not of that kind; the output then stays as it is.
    bool getFaceHistForId(int id, FaceHist* history) const;
    bool getEdgeHistForId(int id, EdgeHist* history) const;
    bool getCurveHistForId(int id, CurveHist* history) const;
    bool getFaceHistForIdAndType(int id, int type, FaceHist* history) const;
    bool getCurveHistForIdAndType(int id, int type, CurveHist* history) const;

    // For upgrades: the id stays, its history changes or is taken in from elsewhere.
    void replaceFaceHist(int id, const FaceHist& history);
    void replaceEdgeHist(int id, const EdgeHist& history);
    void replaceCurveHist(int id, const CurveHist& history);
    void appendFaceHist(int id, const FaceHist& history);
    void appendEdgeHist(int id, const EdgeHist& history);
    void appendCurveHist(int id, const CurveHist& history);
    void appendHistory(const GeomGenerator& other);
    // Takes over ids and histories as they are, so that both make the same ids from now on.
    static void copyHistory(GeomGenerator* target, const GeomGenerator* source);
    void clearGeomTableEntry(int id);
    void forgetNodes();  // faces, edges or curves of the element were moved or deleted
    void enterIds(GeomTable* table, int maxKnownId) const;  // those above it: a damaged table lacks them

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
    GeomHistTable m_curveHists{CurveHist::Size};  // of curves, points and whole solids
};

// For geometry that belongs to no element: ids count from 0 in a space of its own.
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
