// Where each piece of a type's graphics stands along the type's line. What lies across the line keeps its distance from
// the nearer end; what runs along it does so with each of its own ends. Types that say the same can be made from one
// another by stretching.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

#include <compare>

class ADumpContext;
class ControlIcon;
class FamMoveRestrictions;
class FamilySymbol;
class GFilter;
class GLine;
class GNode;

// A distance along a line from its start, its end or its middle.
struct StretchOffset {
    A_RECORD(StretchOffset)
public:
    enum EndIdx : int { Unset = -2, Middle = -1, Start = 0, End = 1 };
    double m_offset = 0.0;
    int m_endIdx = Unset;

    // Where the point is beside the line: from the nearer end, unless one is given.
    static StretchOffset measure(const GLine& line, const XYZ& point, int endIdx = Unset);
    XYZ getPoint(const GLine& line) const;
    bool isEqual(const StretchOffset& other) const;
};

// What an offset is about. Several nodes may have one tag: a curve stands once for each side that it is seen from.
struct StretchRefKey {
    A_RECORD(StretchRefKey)
public:
    enum RefType : int { StartPoint = 0, EndPoint = 1, Whole = 2 };
    int m_tag = -1;
    int m_refIdx = 0;  // of untagged curves that stand for one reference
    int m_refType = Whole;
    int m_filterConditions = 0;

    StretchRefKey() = default;
    StretchRefKey(int tag, int refType, int filterConditions = 0, int refIdx = 0)
        : m_tag(tag), m_refIdx(refIdx), m_refType(refType), m_filterConditions(filterConditions) {}
    StretchRefKey with(RefType refType) const { return {m_tag, refType, m_filterConditions, m_refIdx}; }
    friend auto operator<=>(const StretchRefKey&, const StretchRefKey&) = default;
};

class FamSymStretchDescriptor {
    A_RECORD(FamSymStretchDescriptor)
public:
    FamSymStretchDescriptor();
    ~FamSymStretchDescriptor();

    // ---- Describing a type. What cannot be described fails; the descriptor is of no use then. ----------------------
    Err setLineDirIdx(const GLine& line);  // first
    void processSymOrigin(const GLine& line, const XYZ& origin);
    void processSymOutline(const GLine& line, const Outline& outline);
    Err processMoveRestrictions(const GLine& line, const FamMoveRestrictions* restrictions);
    void processControlIcons(const GLine& line, const OwnerArr<ControlIcon>& icons);
    // With the reference at the other end of its dimension, a reference face is measured from where that one is. The
    // tags are those of the type's reference faces; they come with its representation.
    Err addGNodes(const GLine& line, const GNode* node, bool isRepresentation, const GNode* refNode = nullptr,
                  const kvo::Set<int>* refFaceTags = nullptr);
    Err addOffsetAlong(const StretchRefKey& key, const StretchOffset& offset);
    Err addOffsetAcross(const StretchRefKey& key, const XYZ& offset, bool mayDiffer = false);
    // Filters that hold for a range along the line. They must be met in the same order when they are updated.
    void addFilterConditionOffsets(const GLine& line, const GFilter& filter);
    static int getFilterConditionFlags(const GFilter& filter);  // the senses in which the view must look

    // ---- Bringing it onto another line -----------------------------------------------------------------------------
    // False when nothing is known. What runs along the line has no offset along it, except for its two ends.
    bool getOffset(const StretchRefKey& key, bool* isAlong, StretchOffset* along) const;
    XYZ getSymOrigin(const GLine& line) const;
    Outline getCollapsedOutline(const GLine& line) const;
    Owner<FamMoveRestrictions> getMoveRestrictions() const;  // null when there are none
    Err getControlIcons(const FamilySymbol& prototype, const GLine& prototypeLine, const GLine& line,
                        OwnerArr<ControlIcon>* icons) const;
    Err updateFilterConditions(const GLine& line, GFilter* filter, int* next) const;

    bool isEqual(const FamSymStretchDescriptor& other) const;
    void dump(const FamilySymbol& type, ADumpContext& out) const;

private:
    bool findOffsetAlong(const StretchRefKey& key, StretchOffset* offset) const;

    Owner<FamMoveRestrictions> m_oFamMoveRestrictions;
    Arr<StretchOffset> m_filterConditionOffsets;
    Arr<XYZ> m_controlIconOffsets;  // from the middle of the line
    kvo::Map<StretchRefKey, double> m_offsetsAtEnd0;
    kvo::Map<StretchRefKey, double> m_offsetsAtEnd1;
    kvo::Map<StretchRefKey, double> m_offsetsAtMiddle;
    kvo::Map<StretchRefKey, XYZ> m_offsets3D;
    Outline m_collapsedOutline;  // without extent along the line
    StretchOffset m_outlineOffsets[2];
    XYZ m_originOffsetAcross;
    StretchOffset m_originOffsetAlong;
    int m_lineDirIdx = -1;  // the axis that the line runs along
};
