// A triangle mesh with three point indexes per triangle.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

class GPolyMesh : public GNode {
    A_CLASS(GPolyMesh)
public:
    GPolyMesh() = default;
    GPolyMesh(const Arr<XYZ>& points, const Arr<int>& triangles) : m_points(points), m_triangles(triangles) {}
    const Arr<XYZ>& getPoints() const { return m_points; }
    const Arr<int>& getTriangles() const { return m_triangles; }

    // GNode
    Err transform(const Trf& trf) override;  // mirroring reverses the triangles
    void addToBBox(Outline* box) const override;

protected:
    GNode* deepCopy_() const override { return new GPolyMesh(*this); }

private:
    Arr<XYZ> m_points;
    Arr<int> m_triangles;
};
