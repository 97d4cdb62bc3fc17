// Queries about solids. They don't change anything.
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
    double param = 0;  // signed distance along the ray
    const Face* face = nullptr;
    UV uv;
    const Edge* edge = nullptr;  // if the hit is within the tolerance of an edge
};
// The hit nearest to the start, in either direction. The filter selects the faces that count.
Err rayHitsTarget(const XYZ& start, const XYZ& direction, const Geometry& target, double tolerance,
                  TargetHitStruct* hit, const kvo::Closure1<const Face*, bool>* filter = nullptr,
                  bool onlyForward = false);

// 0: outside, 1: inside, 2: on a face.
int classifyPointInSolid(const Geometry& solid, const XYZ& point, double eps = 1e-7);

bool geomIsEmpty(const Geometry* solid);  // null or without faces
// Copies of the separate bodies. Fails if the solid is empty.
Err findGeomComponents(const Geometry& solid, OwnerArr<Geometry>* components);

// The minimum distance between two solids; 0 if they touch or overlap.
Err getSolidDistance(const Geometry& a, const Geometry& b, double* distance);

// Whether two solids differ in position or shape, regardless of ids.
Err compareGeometries(const Geometry& a, const Geometry& b, double eps, bool* differ);

// Whether edges between smoothly connected faces are visible: any of them, or only those with the given ids.
bool showsEdgesBetweenTangentFaces(const Geometry& solid, double angle, const kvo::Set<int>* edgeIds = nullptr);
