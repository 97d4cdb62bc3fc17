// Stores the solids of a family's members in a type, each with its own ids and under filters that match the member's
// visibility. Members with the same visibility share filters unless the draw order separates them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Pictal/FamElemVisibility.h"
#include "Pictal/GFilter.h"

#include <utility>

class FamSymRegenArgs;
class GRep;
class GeomGenerator;
class PatternHelper;

// Filters with the nodes they control. The filters for one visibility are adjacent: first that of the solid, then those
// of the pieces for plans, if any.
struct VisibilityFilters {
    OwnerArr<GFilter> m_filters;
    kvo::Map<FamElemVisibility, kvo::Map<int, int>> m_starts;  // first filter, by visibility and kinds of pieces
};

// Members with a place in the draw order, before they are grouped accordingly.
struct OrderedMembers {
    OwnerArr<GNode> m_nodes;
    kvo::Map<int, std::pair<int, int>> m_ranges;  // by member: indices of its first node and of the one after its last
};

struct FamSymPlacing {
    bool m_isCuttable = false;  // has pieces for plans
    bool m_is2d = false;
    double m_cutLimits[2] = {0.0, 0.0};  // the pieces are visible while the cut plane is between these heights
};

// Each piece may be null. Pieces that aren't needed stay with the caller.
void placeMemberGeometryUnderFilters(const FamSymPlacing& placing, const FamElemVisibility& visibility,
                                     VisibilityFilters* filters, Owner<GNode>& solid, Owner<GNode>& below,
                                     Owner<GNode>& above);

template <class Node>
void appendMemberFilters(int memberIdx, OwnerArr<Node>& filters, OrderedMembers* members) {
    if (filters.empty())
        return;
    const int start = members->m_nodes.size();
    for (int i = 0; i < filters.size(); ++i)
        members->m_nodes.append(filters.release(i));
    members->m_ranges[memberIdx] = {start, members->m_nodes.size()};
    filters.clear();
}
// Moves the nodes of the members to `target` in the order of the three lists.
void groupMemberFilterNodes(GGroup* target, const Arr<int> (&memberLists)[3], OrderedMembers* members);

struct FamSymGeomHistory {
    GRep* m_grep = nullptr;
    GeomGenerator* m_generator = nullptr;
    FamSymPlacing m_placing;
    bool m_tagsSolids = false;  // also gives each whole solid an id, and stores its material under it
    kvo::Map<int, ElementId>* m_materialOfTag = nullptr;

    const PatternHelper* m_patterns = nullptr;  // null: pieces get no pattern for coarse plans
    ElementId m_coarsePatternId;
    unsigned m_coarseColour = 0;

    ElementId m_lineStyleId;  // for graphics whose style is set by the instance
    const kvo::Map<int, bool>* m_drawOrder = nullptr;
    VisibilityFilters* m_filters = nullptr;
    VisibilityFilters* m_lineStyleFilters = nullptr;
    OrderedMembers* m_ordered = nullptr;
};
// Moves the solids and their pieces from the contributions into the type.
void addModelGeometryToHistory(FamSymRegenArgs* args, const FamSymGeomHistory& history);
