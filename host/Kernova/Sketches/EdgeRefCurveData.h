// Marks curves that were created by picking an edge of another element, and stores that edge.
#pragma once

#include "Kernova/Sketches/CurveElem.h"
#include "TovelDB/Document/GeomRef.h"

class EdgeRefCurveData : public UserElemCurveData {
    A_CLASS(EdgeRefCurveData)
public:
    explicit EdgeRefCurveData(const GeomRef& edge) : m_edge(edge) {}
    const GeomRef& getGeomRef() const { return m_edge; }

private:
    EdgeRefCurveData() = default;
    GeomRef m_edge;
};
