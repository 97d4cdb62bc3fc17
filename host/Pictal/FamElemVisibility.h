// Where a member of a family shows: in which kinds of views, from which directions, and at which levels of detail. A
// set of bits; -1 is the default, which always shows.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Owner.h"

class GFilter;
struct XYZ;

class FamElemVisibility {
    A_RECORD(FamElemVisibility)
public:
    struct Bit {
        enum Enum : unsigned {
            Undefined = 1u << 0,           // no visibility of its own: always shown
            Model = 1u << 1,               // a part of the model; without it symbolic, seen only from one direction
            Plan = 1u << 2,                // seen in plans
            CoarseCutFaces = 1u << 13,     // gets cut faces with the type's coarse pattern
            Extrusion = 1u << 16,          // shown through ExtrusionElemVisibility
            ExtrusionExpected = 1u << 17,  // that is meant so
            Coarse = 1u << 24,             // seen at these levels of detail
            Medium = 1u << 25,
            Fine = 1u << 26,
            DetailLevels = Coarse | Medium | Fine
        };
    };

    FamElemVisibility() = default;
    explicit FamElemVisibility(int bits) : m_bits(unsigned(bits)) {}
    explicit FamElemVisibility(unsigned bits) : m_bits(bits) {}
    explicit FamElemVisibility(bool isModel);  // shown everywhere, as model or as symbolic

    unsigned getBits() const { return m_bits; }
    bool has(Bit::Enum bit) const { return (m_bits & bit) != 0; }
    void set(Bit::Enum bit, bool on) { m_bits = on ? m_bits | bit : m_bits & ~unsigned(bit); }
    bool isUndefined() const { return has(Bit::Undefined); }
    bool isDefSymbolic() const { return !isUndefined() && !has(Bit::Model); }
    bool isDefModel() const { return !isUndefined() && has(Bit::Model); }

    // Level 1: coarse, 2: medium, 3: fine.
    bool showsAtDetailLevel(int level) const;
    void setCoarse(bool on);
    void setMedium(bool on);
    void setFine(bool on);
    bool hasAllDetailLevels() const { return (m_bits & Bit::DetailLevels) == Bit::DetailLevels; }
    bool hasAnyDetailLevel() const { return (m_bits & Bit::DetailLevels) != 0; }
    void unionWith(const FamElemVisibility& other);          // of the levels
    void assignDetailLevel(const FamElemVisibility& other);  // the levels only

    // Filters that show their content where this visibility allows. Never null.
    Owner<GFilter> createProjGFilterForGeom(bool is2d) const;
    Owner<GFilter> createDetailLevelOnlyGFilter() const;
    // Shows what a cut leaves on one side of the type, seen along the cut; between both limits.
    Owner<GFilter> createCutGFilterForGeom(bool positive, const GFilter* projection, double limit0,
                                           double limit1) const;
    Owner<GFilter> createViewDirSpecificGFilterInSym(const XYZ& direction, int kind, double rangeMin,
                                                     double rangeMax) const;

    bool isEqual(const FamElemVisibility& other) const { return m_bits == other.m_bits; }
    friend auto operator<=>(const FamElemVisibility&, const FamElemVisibility&) = default;  // as unsigned numbers

private:
    unsigned m_bits = ~0u;
};

// The older way: an extrusion that shows as a whole or not at all.
class ExtrusionElemVisibility {
public:
    explicit ExtrusionElemVisibility(const FamElemVisibility& visibility) : m_visibility(visibility) {}
    Owner<GFilter> createFilter(bool flag) const;  // null when it shows everywhere

private:
    FamElemVisibility m_visibility;
};
