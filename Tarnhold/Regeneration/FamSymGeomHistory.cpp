// Moves the solids that members left in the arguments into the type's graphics.
// addModelGeometryToHistory() takes each solid with its pieces below and above the cut plane,
// gives them ids derived from the member, and hangs them under visibility filters. Members with
// the same visibility share filters, unless their draw order matters: those get filters of their
// own, kept by member. groupMemberFilterNodes() can then put kept nodes under a target in the
// order of its lists. Ownership moves at each step, so a piece is placed once.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/FamSymGeomHistory.h"

#include "Formex/Geometry.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GRep.h"
#include "Pictal/GTagomizer.h"
#include "TovelDB/Helpers/PatternHelper.h"

namespace {
// The pieces below and above the cut plane that may accompany a solid.
constexpr int kBelow = 1, kAbove = 2;

using Bit = FamElemVisibility::Bit;

// Gives the index of the member's own filter. The filters for the pieces follow it directly, below
// before above, and just for the bits that are set. With pieces = 2 there are two filters: the
// member's at start and the one for above at start + 1. An undefined visibility gets a filter
// without conditions.
int createFilters(const FamSymPlacing& placing, const FamElemVisibility& visibility, int pieces,
                  OwnerArr<GFilter>* filters) {
    const int start = filters->size();
    const bool isDefined = !visibility.isUndefined();
    filters->append(isDefined ? visibility.createProjGFilterForGeom(placing.m_is2d) : Owner<GFilter>(new GFilter));
    const GFilter* member = filters->back();
    for (int piece : {kBelow, kAbove})
        if (pieces & piece)
            filters->append(visibility.createCutGFilterForGeom(piece == kBelow, member, placing.m_cutLimits[0],
                                                               placing.m_cutLimits[1]));
    return start;
}
}  // namespace

// The solid and its pieces are taken from the caller as they are attached. Pieces that aren't
// placed, because the visibility is undefined or the family can't be cut, stay with the caller.
void placeMemberGeometryUnderFilters(const FamSymPlacing& placing, const FamElemVisibility& visibility,
                                     VisibilityFilters* filters, Owner<GNode>& solid, Owner<GNode>& below,
                                     Owner<GNode>& above) {
    int pieces = (below ? kBelow : 0) | (above ? kAbove : 0);
    if (pieces && visibility.isUndefined())
        A_WARN("Cuts for undefined visibility?");
    else if (pieces && !placing.m_isCuttable)
        A_WARN("Cuts for non-cuttable family!");
    if (visibility.isUndefined() || !placing.m_isCuttable)
        pieces = 0;  // the solid is visible anyway

    kvo::Map<int, int>& starts = filters->m_starts[visibility];
    const int* known = kvo::find(starts, pieces);
    // Filters are made once for each pair of visibility and pieces and are then reused. The pieces
    // must be part of the key since they decide how many filters follow the start.
    int next = known ? *known : starts[pieces] = createFilters(placing, visibility, pieces, &filters->m_filters);
    if (solid)
        filters->m_filters[next]->attachSubNode(std::move(solid));
    // Steps through the filters in the order in which createFilters() appended them. From a start
    // of 4 with both pieces, below goes to 5 and above to 6. With just above, that one goes to 5.
    if (pieces & kBelow)
        filters->m_filters[++next]->attachSubNode(std::move(below));
    if (pieces & kAbove)
        filters->m_filters[++next]->attachSubNode(std::move(above));
}

// Moves the nodes of the listed members, list by list, into one group. A range includes its first
// index but not its second. Members without a range and nodes that were already taken are skipped,
// and a group that stays empty isn't attached.
void groupMemberFilterNodes(GGroup* target, const Arr<int> (&memberLists)[3], OrderedMembers* members) {
    Owner<GGroup> group(new GGroup);
    for (const Arr<int>& list : memberLists)
        for (int member : list)
            if (const std::pair<int, int>* range = kvo::find(members->m_ranges, member))
                for (int i = range->first; i < range->second; ++i)
                    if (Owner<GNode> node = members->m_nodes.release(i))
                        group->attachSubNode(std::move(node));
    if (group->numSubNodes())
        target->attachSubNode(std::move(group));
}

// ---- Solids of members ---------------------------------------------------------------------------------------------

namespace {
// Gives the faces and edges ids that are derived from the member and its own ids.
Owner<Geometry> takeOverSolid(Owner<Geometry> solid, const FamSymMemberIdx& member, ElementId materialId,
                              const FamSymGeomHistory& history) {
    const int memberIdx = member.getMemberIdx();
    // Without a member index, or if the member takes no tags, ids can't be derived. The solid is
    // then marked and handed back without a copy.
    if (memberIdx == -1 || !member.shouldAssignTags()) {
        GNodeMarker().mark(solid.get());
        return solid;
    }
    Owner<Geometry> copy = solid->copy(GeomCopyData(history.m_generator, memberIdx));
    // The tag that came with the copy is removed, so that a solid has one just if it is set below
    // for this type. The material is filed under that new tag, so it isn't recorded for untagged
    // solids.
    copy->unsetGeometryTag();
    if (!history.m_tagsSolids)
        return copy;
    const int tag = copy->setGeometryTag(history.m_generator, CurveHist(CurveHistoryKind::CopiedGeometry, memberIdx));
    if (materialId.isValid())
        (*history.m_materialOfTag)[tag] = materialId;
    return copy;
}

// Older families show an extrusion as a whole, without pieces for plans.
void placeExtrusion(const FamElemVisibility& visibility, Owner<GNode> solid, GRep* grep) {
    if (!visibility.has(Bit::ExtrusionExpected))
        A_WARN("Non-geom visibility");
    if (!solid)
        return;
    // If the visibility needs no filter, the solid goes straight into the graphics.
    if (Owner<GFilter> filter = ExtrusionElemVisibility(visibility).createFilter(true)) {
        filter->attachSubNode(std::move(solid));
        solid = std::move(filter);
    }
    grep->attachSubNode(std::move(solid));
}
}  // namespace

void addModelGeometryToHistory(FamSymRegenArgs* args, const FamSymGeomHistory& history) {
    const int count = args->m_geoms.size();
    // The arrays are read in parallel, entry i of each describing the same solid. If their lengths
    // differ, nothing is placed.
    if (!A_ASSERT(args->m_geomIdx.size() == count && args->m_geomVis.size() == count) ||
        !A_ASSERT(args->m_posCuts.size() == count && args->m_negCuts.size() == count))
        return;
    for (int i = 0; i < count; ++i) {
        const int memberIdx = args->m_geomIdx[i].getMemberIdx();
        const FamElemVisibility& visibility = args->m_geomVis[i];
        Owner<GNode> pieces[3];
        int kind = 0;
        for (OwnerArr<Geometry>* list : args->getFamilyGeomArrs()) {
            if (Owner<Geometry> piece = list->release(i))
                pieces[kind] = takeOverSolid(std::move(piece), args->m_geomIdx[i], args->m_geomMaterial[i], history);
            // Counted even where a list has no piece, so that each piece lands in the slot of its
            // list: solid, below, above.
            ++kind;
        }
        auto& [solid, below, above] = pieces;
        // Just the solid is placed. Pieces for this entry are dropped with the local array.
        if (!visibility.isUndefined() && visibility.has(Bit::Extrusion)) {
            placeExtrusion(visibility, std::move(solid), history.m_grep);
            continue;
        }
        // The coarse pattern goes on the cut pieces, not on the solid, and needs a real member
        // index.
        if (history.m_patterns && visibility.has(Bit::CoarseCutFaces) && memberIdx != -1)
            for (Owner<GNode>* piece : {&below, &above})
                history.m_patterns->addCoarseCutFacesToGRep(*piece, history.m_coarsePatternId, history.m_coarseColour);

        const bool hasLineStyle =
            solid && history.m_lineStyleId.isValid() && solid->getGStyleId() == history.m_lineStyleId;
        // The line style comes first: such a solid goes to the filters for that style even if its
        // member has a place in the draw order.
        if (hasLineStyle || !history.m_drawOrder->contains(memberIdx)) {
            placeMemberGeometryUnderFilters(history.m_placing, visibility,
                                            hasLineStyle ? history.m_lineStyleFilters : history.m_filters, solid, below,
                                            above);
            continue;
        }
        // Shared filters would mix the nodes of several members, so a member with a draw order
        // gets its own set, which is stored under its index.
        VisibilityFilters own;
        placeMemberGeometryUnderFilters(history.m_placing, visibility, &own, solid, below, above);
        appendMemberFilters(memberIdx, own.m_filters, history.m_ordered);
    }
}
