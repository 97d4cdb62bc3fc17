// The solids of a family's members as a type keeps them: each with ids of its own, below filters that show it where its
// member may be seen. Members that are seen alike share their filters, unless the order of drawing parts them.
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

// Filters with what they show. Those for one visibility are together: the member's own, then those of the pieces that
// the cut planes of plans leave, as far as there are any.
struct VisibilityFilters {
    OwnerArr<GFilter> m_filters;
    kvo::Map<FamElemVisibility, kvo::Map<int, int>> m_starts;  // by visibility and kinds of pieces
};

// Members with a place of their own in the order of drawing, until they are grouped in that order.
struct OrderedMembers {
    OwnerArr<GNode> m_nodes;
    kvo::Map<int, std::pair<int, int>> m_ranges;  // by member: from the first node to the one after the last
};

struct FamSymPlacing {
    bool m_isCuttable = false;  // the type brings the pieces for plans
    bool m_is2d = false;
    double m_cutLimits[2] = {0.0, 0.0};  // the pieces show while the cut plane is between these heights
};

// Each piece may be null; what has no place stays with the caller.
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
// Hands the members' nodes over in the order of the three lists.
void groupMemberFilterNodes(GGroup* target, const Arr<int> (&memberLists)[3], OrderedMembers* members);

struct FamSymGeomHistory {
    GRep* m_grep = nullptr;
    GeomGenerator* m_generator = nullptr;
    FamSymPlacing m_placing;
    bool m_tagsSolids = false;  // each solid as a whole gets an id too, and under it its material
    kvo::Map<int, ElementId>* m_materialOfTag = nullptr;

    const PatternHelper* m_patterns = nullptr;  // null: pieces get no pattern for coarse plans
    ElementId m_coarsePatternId;
    unsigned m_coarseColour = 0;

    ElementId m_lineStyleId;  // of graphics that instances draw in a style of their own
    const kvo::Map<int, bool>* m_drawOrder = nullptr;
    VisibilityFilters* m_filters = nullptr;
    VisibilityFilters* m_lineStyleFilters = nullptr;
    OrderedMembers* m_ordered = nullptr;
};
// Takes the solids, with their pieces, out of what the family's members have contributed.
void addModelGeometryToHistory(FamSymRegenArgs* args, const FamSymGeomHistory& history);
