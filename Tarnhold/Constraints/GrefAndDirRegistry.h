// Several references can have the same degree of freedom, such as a reference line and the planes along it, or an edge
// and its faces. The registry maps each reference, with its direction, to one canonical object; equal pointers mean the
// same degree of freedom. It is cleared at the start and end of every rebuild and driver update.
#pragma once

#include "Constraints/GrefAndDir.h"
#include "Ostrel/Owner.h"

class ADocument;
class GeomRefExpr;

class GrefAndDirRegistry {
public:
    static GrefAndDirRegistry& get();

    void clear();
    // During a driver update, each reference is its own canonical object.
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

// Null only if the referenced element doesn't exist. `inserted` is set if the registry was changed.
const GrefAndDir* canonicalizeGrefAndDir(const GrefAndDir& reference, const ADocument* doc, bool* inserted = nullptr);
// `flipped` is set if the direction was reversed, in which case the caller must negate its coefficient.
const GrefAndDir* getCanonicalGrefAndDir(const GeomRef& gref, const XYZ& direction, ElementId groupId,
                                         const ADocument* doc, bool* flipped = nullptr);
// If `direction` is null, that of the reference's plane is used; returns 1 if it has none.
int getCanonicalGrefAndDirOfGeomRef(const ADocument* doc, const GeomRef& gref, const double* direction,
                                    const GrefAndDir** result);
GrefAndDirExpr makeGrefAndDirExpr(const GeomRefExpr& expression, ElementId groupId, const ADocument* doc);
