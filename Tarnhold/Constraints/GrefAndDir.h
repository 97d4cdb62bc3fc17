// A reference together with the direction along which its position is measured: one unknown of a family's constraints.
// References that must move together have one canonical GrefAndDir, see GrefAndDirRegistry.h.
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
    // How the plane of the reference lies: positions are measured along the direction, not along the plane's normal.
    enum RefFlip : int { NotPlanar = 0, AgainstDir = 1, AlongDir = 2 };

    GrefAndDir() = default;
    // Turns the direction so that its first component is positive. Callers pass unit vectors.
    GrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId, const ADocument* doc);

    GeomRef m_gref;
    XYZ m_dimDir;
    ElementId m_groupId;  // the group that the referenced element is a member of
    int m_refFlip = NotPlanar;
};

// -1 when the direction's first component that is not null is negative, else 1.
double getCanonicalSign(const XYZ& direction);

// -1, 0 or 1, by group, reference and direction. How the plane lies plays no part.
int compareGrefAndDir(const GrefAndDir& a, const GrefAndDir& b);

struct GrefAndDirCompare {
    bool operator()(const GrefAndDir& a, const GrefAndDir& b) const { return compareGrefAndDir(a, b) < 0; }
};
struct GrefAndDirPtrCompare {
    bool operator()(const GrefAndDir* a, const GrefAndDir* b) const { return compareGrefAndDir(*a, *b) < 0; }
};

// A linear combination of positions: canonical references with their coefficients.
class GrefAndDirExpr : public kvo::Map<const GrefAndDir*, double, GrefAndDirPtrCompare> {
public:
    void addTerm(const GrefAndDir* reference, double coefficient);  // terms that cancel out disappear
};

// The plane of a reference. Each output may be null. With parents nothing is computed: they take the atoms that the
// plane depends on. 0: done.
int getGeomRefPlane(const ADocument* doc, const GeomRef& gref, XYZ* normal, XYZ* origin, Arr<Atom>* parents);
