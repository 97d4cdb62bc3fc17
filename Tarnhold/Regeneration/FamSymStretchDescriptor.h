// Describes the position of each piece of a type's graphics along the type's line. Pieces across the line keep their
// distance from the nearer end. Pieces along the line do so with each of their ends. Types with equal descriptors can
// be made from one another by stretching.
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

// A distance along a line, measured from its start, end or middle.
struct StretchOffset {
    A_RECORD(StretchOffset)
public:
    enum EndIdx : int { Unset = -2, Middle = -1, Start = 0, End = 1 };
    double m_offset = 0.0;
    int m_endIdx = Unset;

    // Measures the position of the point along the line, from the given end or otherwise the nearer one.
    static StretchOffset measure(const GLine& line, const XYZ& point, int endIdx = Unset);
    XYZ getPoint(const GLine& line) const;
    bool isEqual(const StretchOffset& other) const;
};

// What an offset refers to. Several nodes can have the same tag, because a curve has one node for each side it is
// visible from.
struct StretchRefKey {
    A_RECORD(StretchRefKey)
public:
    enum RefType : int { StartPoint = 0, EndPoint = 1, Whole = 2 };
    int m_tag = -1;
    int m_refIdx = 0;  // distinguishes untagged curves of the same reference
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

    // ---- Describing a type. If any of these fails, the descriptor can't be used. -----------------------------------
    Err setLineDirIdx(const GLine& line);  // call this first
    void processSymOrigin(const GLine& line, const XYZ& origin);
    void processSymOutline(const GLine& line, const Outline& outline);
    Err processMoveRestrictions(const GLine& line, const FamMoveRestrictions* restrictions);
    void processControlIcons(const GLine& line, const OwnerArr<ControlIcon>& icons);
    // Measures a reference face relative to `refNode`, the reference at the other end of its dimension. `refFaceTags`
    // are the tags of the type's reference faces; they are passed with its representation.
    Err addGNodes(const GLine& line, const GNode* node, bool isRepresentation, const GNode* refNode = nullptr,
                  const kvo::Set<int>* refFaceTags = nullptr);
    Err addOffsetAlong(const StretchRefKey& key, const StretchOffset& offset);
    Err addOffsetAcross(const StretchRefKey& key, const XYZ& offset, bool mayDiffer = false);
    // For filters that apply to a range along the line. updateFilterConditions must process them in the same order.
    void addFilterConditionOffsets(const GLine& line, const GFilter& filter);
    static int getFilterConditionFlags(const GFilter& filter);  // the view directions that the filter accepts

    // ---- Applying the descriptor to another line -------------------------------------------------------------------
    // Returns false if the key is unknown. Pieces along the line only have offsets for their two ends.
    bool getOffset(const StretchRefKey& key, bool* isAlong, StretchOffset* along) const;
    XYZ getSymOrigin(const GLine& line) const;
    Outline getCollapsedOutline(const GLine& line) const;
    Owner<FamMoveRestrictions> getMoveRestrictions() const;  // null if there are none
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
    int m_lineDirIdx = -1;  // the axis parallel to the line
};
