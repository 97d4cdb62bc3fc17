// A reference together with the direction along which its position is measured; this is one unknown of a family's
// constraints. References that must move together share one canonical GrefAndDir, see GrefAndDirRegistry.h.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Atom;
template <class T>
class Arr;

class GrefAndDir {
    A_RECORD(GrefAndDir)
public:
    // The orientation of the reference's plane. Positions are measured along the direction, not along the plane's
    // normal.
    enum RefFlip : int { NotPlanar = 0, AgainstDir = 1, AlongDir = 2 };

    GrefAndDir() = default;
    // Reverses the direction if its first non-zero component is negative. Pass a unit vector.
    GrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId, const ADocument* doc);

    GeomRef m_gref;
    XYZ m_dimDir;
    ElementId m_groupId;  // the referenced element's group
    int m_refFlip = NotPlanar;
};

// -1 if the first non-zero component of the direction is negative, otherwise 1.
double getCanonicalSign(const XYZ& direction);

// Returns -1, 0 or 1, by group, reference and direction. The orientation of the plane is ignored.
int compareGrefAndDir(const GrefAndDir& a, const GrefAndDir& b);

struct GrefAndDirCompare {
    bool operator()(const GrefAndDir& a, const GrefAndDir& b) const { return compareGrefAndDir(a, b) < 0; }
};
struct GrefAndDirPtrCompare {
    bool operator()(const GrefAndDir* a, const GrefAndDir* b) const { return compareGrefAndDir(*a, *b) < 0; }
};

// A linear combination of positions: canonical references with coefficients.
class GrefAndDirExpr : public kvo::Map<const GrefAndDir*, double, GrefAndDirPtrCompare> {
public:
    void addTerm(const GrefAndDir* reference, double coefficient);  // removes terms that cancel out
};

// The plane of a reference. Each output may be null. If `parents` is given, nothing is computed; it receives the atoms
// that the plane depends on. Returns 0 on success.
int getGeomRefPlane(const ADocument* doc, const GeomRef& gref, XYZ* normal, XYZ* origin, Arr<Atom>* parents);
