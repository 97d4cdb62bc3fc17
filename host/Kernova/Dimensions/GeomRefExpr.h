// A linear combination of positions: each entry multiplies the position of a reference along a direction by a
// coefficient.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/GeomRef.h"

class GeomRefExprEntry {
public:
    GeomRefExprEntry() = default;
    GeomRefExprEntry(const GeomRef& ref, const XYZ& dir, double coef) : m_gref(ref), m_dir(dir), m_coef(coef) {}

    const GeomRef& getGref() const { return m_gref; }
    const XYZ& getDir() const { return m_dir; }
    double getCoef() const { return m_coef; }

private:
    GeomRef m_gref;
    XYZ m_dir;
    double m_coef = 0.0;
};

class GeomRefExpr {
public:
    int getNumEntries() const { return m_entries.size(); }
    const GeomRefExprEntry& getEntry(int i) const { return m_entries[i]; }
    void addEntry(const GeomRef& ref, const XYZ& dir, double coef) { m_entries.push_back({ref, dir, coef}); }

private:
    Arr<GeomRefExprEntry> m_entries;
};
