// Many references can name one degree of freedom: a reference line and the planes along it, an edge and its faces. The
// registry maps each reference, with its direction, to the one object that stands for all of them; equal pointers mean
// the same degree of freedom. It is emptied at the start and at the end of every rebuild and driver update.
#pragma once

#include "Constraints/GrefAndDir.h"
#include "Ostrel/Owner.h"

class ADocument;
class GeomRefExpr;

class GrefAndDirRegistry {
public:
    static GrefAndDirRegistry& get();

    void clear();
    // While the driver is updated each reference stands for itself.
    void setUpdating(bool updating) { m_isUpdating = updating; }
    bool isUpdating() const { return m_isUpdating; }

    int size() const { return static_cast<int>(m_canonicalOf.size()); }
    const GrefAndDir* find(const GrefAndDir& reference) const;
    const GrefAndDir* addCanonical(const GrefAndDir& reference);
    void addEquivalent(const GrefAndDir& reference, const GrefAndDir* canonical);

private:
    bool m_isUpdating = false;
    kvo::Map<GrefAndDir, const GrefAndDir*, GrefAndDirCompare> m_canonicalOf;
    OwnerArr<GrefAndDir> m_canonicals;
};

// Null only when the element of the reference does not exist. The flag tells whether the registry was changed.
const GrefAndDir* canonicalizeGrefAndDir(const GrefAndDir& reference, const ADocument* doc, bool* inserted = nullptr);
// The flag tells whether the direction was turned round, so that the caller can negate its coefficient.
const GrefAndDir* getCanonicalGrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId,
                                         const ADocument* doc, bool* flipped = nullptr);
// Without a direction that of the reference's plane is taken; 1 when it has none.
int getCanonicalGrefAndDirOfGeomRef(const ADocument* doc, const GeomRef& gref, const double* direction,
                                    const GrefAndDir** result);
GrefAndDirExpr makeGrefAndDirExpr(const GeomRefExpr& expression, ElementId groupId, const ADocument* doc);
