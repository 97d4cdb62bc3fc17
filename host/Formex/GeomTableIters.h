// Iterate over the histories of a generator, in order of id.
//
//     for (MatchingFaceHistTableIter it(*step, FaceHist(5, -1, 2)); !it.isDone(); it.increment())
//         ... it.getId() ... it.getFaceHist() ... it.getNode() ...
#pragma once

#include "Formex/GeomGenerator.h"
#include "Pictal/GEdge.h"
#include "Pictal/GFace.h"

template <class Hist>
class GeomHistTableIter {
public:
    bool isDone() const { return m_row >= m_hists.size(); }
    void increment() {
        ++m_row;
        skip();
    }
    int getId() const { return m_hists.getId(m_row); }
    Hist getHist() const { return Hist(m_hists.getKeys(m_row)); }
    // The current face, edge or curve; null if it no longer exists or the element hasn't searched its nodes.
    const GNode* getNode() const { return m_generator.getGeomTable().getNode(getId()); }

protected:
    GeomHistTableIter(const GeomGenerator& generator, const GeomHistTable& hists, const Hist& pattern, bool activeOnly)
        : m_generator(generator), m_hists(hists), m_pattern(pattern), m_activeOnly(activeOnly) {
        skip();
    }

private:
    // Faces removed by a cut can still be found, but are no longer part of the solid.
    static bool isActive(const GNode* node) {
        if (const auto* face = asKindOf<GFace>(node))
            return face->isActive();
        const auto* edge = asKindOf<GEdge>(node);
        return edge ? edge->isActive() : node != nullptr;
    }
    void skip() {
        while (!isDone() && (!getHist().matches(m_pattern) || (m_activeOnly && !isActive(getNode()))))
            ++m_row;
    }
    const GeomGenerator& m_generator;
    const GeomHistTable& m_hists;
    Hist m_pattern;
    bool m_activeOnly;
    int m_row = 0;
};

// All histories of a generator that match a pattern; -1 in the pattern matches anything.
class MatchingFaceHistTableIter : public GeomHistTableIter<FaceHist> {
public:
    explicit MatchingFaceHistTableIter(const GeomGenerator& generator, const FaceHist& pattern = FaceHist(),
                                       bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getFaceHists(), pattern, activeOnly) {}
    FaceHist getFaceHist() const { return getHist(); }
};
class MatchingEdgeHistTableIter : public GeomHistTableIter<EdgeHist> {
public:
    explicit MatchingEdgeHistTableIter(const GeomGenerator& generator, const EdgeHist& pattern = EdgeHist(),
                                       bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getEdgeHists(), pattern, activeOnly) {}
    EdgeHist getEdgeHist() const { return getHist(); }
};
class MatchingCurveHistTableIter : public GeomHistTableIter<CurveHist> {
public:
    explicit MatchingCurveHistTableIter(const GeomGenerator& generator, const CurveHist& pattern = CurveHist(),
                                        bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getCurveHists(), pattern, activeOnly) {}
};
using MatchingFaceTableIter = MatchingFaceHistTableIter;

// Everything that a geometry step has ever created.
using FaceTableIter = MatchingFaceHistTableIter;
using EdgeTableIter = MatchingEdgeHistTableIter;

// Only what still exists in the current solid.
class ActiveFaceTableIter : public MatchingFaceHistTableIter {
public:
    explicit ActiveFaceTableIter(const GeomGenerator& step) : MatchingFaceHistTableIter(step, FaceHist(), true) {}
};
class ActiveEdgeTableIter : public MatchingEdgeHistTableIter {
public:
    explicit ActiveEdgeTableIter(const GeomGenerator& step) : MatchingEdgeHistTableIter(step, EdgeHist(), true) {}
};
