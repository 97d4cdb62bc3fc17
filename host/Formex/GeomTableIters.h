// Walks over the histories of a generator, in ascending order of their ids.
//
//     for (MatchingFaceHistTableIter it(*step, FaceHist(5, -1, 2)); !it.isDone(); it.increment())
//         ... it.getId() ... it.getFaceHist() ... it.getNode() ...
#pragma once

#include "Formex/GeomGenerator.h"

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
    // The face, edge or curve as it is now; null when it is gone, or when the element has not looked for its nodes.
    const GNode* getNode() const { return m_generator.getGeomTable().getNode(getId()); }

protected:
    // -1 in the pattern stands for anything.
    GeomHistTableIter(const GeomGenerator& generator, const GeomHistTable& hists, const Hist& pattern, bool activeOnly)
        : m_generator(generator), m_hists(hists), m_pattern(pattern), m_activeOnly(activeOnly) {
        skip();
    }

private:
    void skip() {
        while (!isDone() && (!getHist().matches(m_pattern) || (m_activeOnly && !getNode())))
            ++m_row;
    }
    const GeomGenerator& m_generator;
    const GeomHistTable& m_hists;
    Hist m_pattern;
    bool m_activeOnly;
    int m_row = 0;
};

class MatchingFaceHistTableIter : public GeomHistTableIter<FaceHist> {
public:
    explicit MatchingFaceHistTableIter(const GeomGenerator& generator, const FaceHist& pattern = FaceHist(), bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getFaceHists(), pattern, activeOnly) {}
    FaceHist getFaceHist() const { return getHist(); }
};
class MatchingEdgeHistTableIter : public GeomHistTableIter<EdgeHist> {
public:
    explicit MatchingEdgeHistTableIter(const GeomGenerator& generator, const EdgeHist& pattern = EdgeHist(), bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getEdgeHists(), pattern, activeOnly) {}
    EdgeHist getEdgeHist() const { return getHist(); }
};
class MatchingCurveHistTableIter : public GeomHistTableIter<CurveHist> {
public:
    explicit MatchingCurveHistTableIter(const GeomGenerator& generator, const CurveHist& pattern = CurveHist(), bool activeOnly = false)
        : GeomHistTableIter(generator, generator.getCurveHists(), pattern, activeOnly) {}
    CurveHist getCurveHist() const { return getHist(); }
};
