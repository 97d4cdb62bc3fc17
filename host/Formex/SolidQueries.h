// Questions about solids that change nothing.
#pragma once

#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class Edge;
class Face;
class Geometry;
struct XYZ;

struct TargetHitStruct {
    bool isHit = false;
    double param = 0;  // the signed distance along the ray
    const Face* face = nullptr;
    UV uv;
    const Edge* edge = nullptr;  // when the hit is that near to one
};
// The hit next to the start, before or behind it. The filter tells which faces count.
Err rayHitsTarget(const XYZ& start, const XYZ& direction, const Geometry& target, double tolerance,
                  TargetHitStruct* hit, const kvo::Closure1<const Face*, bool>* filter = nullptr,
                  bool onlyForward = false);

// 0: outside, 1: inside, 2: on a face.
int classifyPointInSolid(const Geometry& solid, const XYZ& point, double eps = 1e-7);

bool geomIsEmpty(const Geometry* solid);  // nothing, or without faces
// Copies of the bodies that hang together, each by itself. Fails on an empty solid.
Err findGeomComponents(const Geometry& solid, OwnerArr<Geometry>* components);

// The least distance between two solids, 0 when they touch or overlap.
Err getSolidDistance(const Geometry& a, const Geometry& b, double* distance);

// Whether two solids differ in place or shape. Ids do not count.
Err compareGeometries(const Geometry& a, const Geometry& b, double eps, bool* differ);

// Whether edges are shown in which two faces go over into each other without a crease: any, or those with the given
// ids.
bool showsEdgesBetweenTangentFaces(const Geometry& solid, double angle, const kvo::Set<int>* edgeIds = nullptr);
