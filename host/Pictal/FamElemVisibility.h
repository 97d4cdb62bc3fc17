// Defines where a family member is visible: in which kinds of views, from which directions and at which detail levels.
// A set of bits; the default, -1, means always visible.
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
            Undefined = 1u << 0,           // no settings of its own: always visible
            Model = 1u << 1,               // part of the model; otherwise symbolic, visible from one direction only
            Plan = 1u << 2,                // visible in plans
            CoarseCutFaces = 1u << 13,     // gets cut faces with the type's coarse pattern
            Extrusion = 1u << 16,          // shown through ExtrusionElemVisibility
            ExtrusionExpected = 1u << 17,  // whether that is intended
            Coarse = 1u << 24,             // the detail levels at which it is visible
            Medium = 1u << 25,
            Fine = 1u << 26,
            DetailLevels = Coarse | Medium | Fine
        };
    };

    FamElemVisibility() = default;
    explicit FamElemVisibility(int bits) : m_bits(unsigned(bits)) {}
    explicit FamElemVisibility(unsigned bits) : m_bits(bits) {}
    explicit FamElemVisibility(bool isModel);  // visible everywhere, as model or symbolic content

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
    void unionWith(const FamElemVisibility& other);          // only detail levels
    void assignDetailLevel(const FamElemVisibility& other);  // only detail levels

    // These return filters that show their content according to this visibility. Never null.
    Owner<GFilter> createProjGFilterForGeom(bool is2d) const;
    Owner<GFilter> createDetailLevelOnlyGFilter() const;
    // For the part of a cut type on one side, viewed along the direction of the cut; visible between the two limits.
    Owner<GFilter> createCutGFilterForGeom(bool positive, const GFilter* projection, double limit0,
                                           double limit1) const;
    Owner<GFilter> createViewDirSpecificGFilterInSym(const XYZ& direction, int kind, double rangeMin,
                                                     double rangeMax) const;

    bool isEqual(const FamElemVisibility& other) const { return m_bits == other.m_bits; }
    friend auto operator<=>(const FamElemVisibility&, const FamElemVisibility&) = default;  // compares the bits

private:
    unsigned m_bits = ~0u;
};

// Legacy visibility of extrusions, which are shown either completely or not at all.
class ExtrusionElemVisibility {
public:
    explicit ExtrusionElemVisibility(const FamElemVisibility& visibility) : m_visibility(visibility) {}
    Owner<GFilter> createFilter(bool) const;  // null if it is visible everywhere

private:
    FamElemVisibility m_visibility;
};
