// The graphics of a type: solids, nested instances and curves, each under filters that control their visibility.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GTagomizer.h"
#include "Pictal/TypeGraphics.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/PartFaceKeys.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

// ---- Curves --------------------------------------------------------------------------------------------------------

// At this point, the tag of each curve is the index of its member.
void FamSymFinish::correctTags() {
    // Fills m_tags, from member index to final tag, and m_nodes, from final tag to node.
    // alignStretchCurves() and takeCurves() look curves up through both maps, so they have to run
    // later.
    correctGCurveTagsOld(m_args.m_curves, &m_generator, &m_tags, &m_nodes);
    for (GNode* node : m_args.m_markerNodes)
        GNodeMarker().mark(node);
    // Planar nodes enter the same two maps, so references to them are resolved like references to
    // plain curves.
    for (GNode* node : m_args.m_planarNodes)
        correctGCurveTags(node, &m_generator, &m_tags, &m_nodes);
}

// Curves that stretch with the type must start at the start of its stretch line.
void FamSymFinish::alignStretchCurves() {
    constexpr int firstVersion = 4;
    GLine line;
    // Does nothing for older versions, for types without stretch curves and for types without a
    // stretch line.
    if (m_args.m_version < firstVersion || m_args.m_stretchCurves.empty() ||
        m_type.getSymStretchLine(&line) != Err_Success)
        return;
    // The index of the coordinate axis that the line runs along. A negative index means that it
    // follows none of them, and then there is no single coordinate to correct.
    const int axis = vecGetBaseIndex(line.getDirection());
    if (axis < 0 || !m_args.m_originFlags[axis])
        return;
    for (const GCurve* stretched : m_args.m_stretchCurves) {
        // The curves in this list still carry member indices as tags. A negative one can't be
        // looked up, and a curve that isn't parallel to the axis wouldn't stretch along it.
        if (!stretched || stretched->getTag() < 0 ||
            !vecsAreParallel(stretched->getEnd(1) - stretched->getEnd(0), vecGetBasis(axis)))
            continue;
        // Two lookups lead from the member index to the final tag and from there to the node to be
        // moved. takeCurves() copies those nodes, so the move has to happen before it.
        const int* tag = kvo::find(m_tags, stretched->getTag());
        GNode* const* node = tag ? kvo::find(m_nodes, *tag) : nullptr;
        if (!node) {
            A_WARN("no curve in map");
            continue;
        }
        auto* curve = asKindOf<GCurve>(*node);
        // If the origin is at 0 on this axis and the curve starts at 2.5, the distance is -2.5 and
        // the whole curve moves back by that much. Its length and its other two coordinates stay
        // the same. A node that isn't a curve gets 0 and is left in place.
        const double distance = curve ? m_args.m_origin[axis] - curve->getEnd(0)[axis] : 0.0;
        if (std::abs(distance) > kVecTolerance)
            curve->move(distance * vecGetBasis(axis));
    }
}

// Stores the curves that others refer to, and their properties.
void FamSymFinish::takeCurves() {
    // Maps a member index to its final tag. The caller chooses what an unknown index becomes: -1
    // marks a missing curve, while passing the tag itself keeps it unchanged.
    const auto finalTag = [&](int tag, int unknown) {
        const int* known = kvo::find(m_tags, tag);
        return known ? *known : unknown;
    };
    m_type.m_gTagDirFlagsPairs = m_args.m_dirFlags;
    // A pair whose curve wasn't found stays in the list with tag -1, so the number of pairs
    // doesn't change.
    for (GTagDirFlagsPair& pair : m_type.m_gTagDirFlagsPairs) {
        pair.m_geomTag = finalTag(pair.m_geomTag, -1);
        if (pair.m_geomTag == -1)
            A_WARN("Temp tag not found");
    }
    FamSymHandleMgr& handles = m_args.m_handleMgr;
    kvo::Set<int> handleMembers;
    for (int i = 0; i < handles.getNumHandles(); ++i) {
        const GeomRef ref = handles.getHandle(i);
        // Handles of members hold the bitwise complement of the member index as element id: id -1
        // gives member 0 and id -5 gives member 4. An id of 0 or more gives a negative number, so
        // references to real elements are skipped.
        const int member = ~ref.getElementId().getInt();
        if (member < 0 || !m_tags.contains(member))
            continue;
        handleMembers.insert(member);
        // The reference now points to the type itself and to the curve's final tag. This changes
        // the manager in m_args, so it must happen before takeHandles() swaps it into the type.
        handles.setHandleRef(i, GeomRef(m_type.getId(), m_tags[member], ref.isInSymbol(), ref.getSubTag()));
    }
    markHandles(handleMembers, m_tags, m_nodes);
    for (int tag : m_args.m_strongRefTags)
        m_args.m_strongRefs.insert(GeomRef(m_type.getId(), finalTag(tag, tag)));
    m_type.m_geomTagOfDummyCurveRef = finalTag(m_result.m_memberIdxOfDummyCurveRef, -1);

    // The type gets deep copies, because addCurves() later releases the original nodes into the
    // graphics.
    OwnerArr<GNode>& curves = *m_type.getGenericNonBRepGeomPtrsForWrite();
    curves.clear();
    for (const auto& [tag, node] : m_nodes)
        curves.append(node->deepCopy());
}

// ---- Model ---------------------------------------------------------------------------------------------------------

void FamSymFinish::readDrawOrder() {
    // The value is true for the leading members of a view, up to its limit. With members {8, 3, 5}
    // and a limit of 1, member 8 gets true, 3 and 5 get false. A member listed in several views
    // keeps the value of the last one. Merely being in the map matters too: addNestedInstances()
    // tests for that.
    for (int view = 0; view < FamSymParExecResultImpl::kNumDrawOrderViews; ++view) {
        const Arr<int>& members = m_result.m_drawOrderedIndices[view];
        for (int place = 0; place < members.size(); ++place)
            m_drawOrder[members[place]] = place < m_result.m_drawOrderedFGIdx[view];
    }
}

namespace {
// The category's style for projected (uncut) edges.
ElementId getStyleOf(const ADocument* doc, ElementId categoryId) {
    return doc->getStyleSettings()->getCategoryTable()->getGStyleId(categoryId, GStyleType::Projection);
}

// Ownership passes to the target. The list keeps its length with nulls in it while being emptied,
// so the index stays valid.
void attachAll(VisibilityFilters& filters, GGroup* target) {
    for (int i = 0; i < filters.m_filters.size(); ++i)
        target->attachSubNode(filters.m_filters.release(i));
}
}  // namespace

void FamSymFinish::addSolids() {
    const ADocument* doc = m_type.getDocument();
    // m_grep and m_lineStyleGroup are set up here and used by the steps that add nested instances,
    // curves, openings and envelopes, so this has to come before them.
    m_grep = m_type.getOrCreateAndAddBaseGRep();
    m_lineStyleGroup.reset(new GGroup);
    m_lineStyleId = getStyleOf(doc, OST_InstanceDrivenLineStyle);
    if (!m_lineStyleId.isValid())
        A_WARN("should not happen");
    // Cleared before the solids enter their materials. mergeMaterials() relies on finding those
    // entries, and none from an earlier regeneration.
    m_type.m_geomTag2MaterialId.clear();

    // The history holds plain pointers to these two locals. They collect filters during the call
    // below and are emptied into the graphics afterwards.
    VisibilityFilters filters, lineStyleFilters;
    FamSymGeomHistory history;
    history.m_grep = m_grep;
    history.m_generator = &m_generator;
    history.m_placing = getPlacing();
    history.m_tagsSolids = m_request.m_bTagGeoms;
    history.m_materialOfTag = &m_type.m_geomTag2MaterialId;
    // The pattern is handed on if the helper's choice is the type and its coarse parameters can be
    // read and name a valid pattern. Otherwise m_patterns stays as it was initialised.
    const PatternHelper* patterns = m_type.getPatternHelper();
    if (patterns && patterns->getChoice() == PATTERN_HELPER_CHOICE::FamilySymbol &&
        m_type.getCoarseScaleParams(&history.m_coarsePatternId, &history.m_coarseColour) == Err_Success &&
        history.m_coarsePatternId.isValid())
        history.m_patterns = patterns;
    history.m_lineStyleId = m_lineStyleId;
    history.m_drawOrder = &m_drawOrder;
    history.m_filters = &filters;
    history.m_lineStyleFilters = &lineStyleFilters;
    history.m_ordered = &m_ordered;
    addModelGeometryToHistory(&m_args, history);
    attachAll(filters, m_grep);
    attachAll(lineStyleFilters, m_lineStyleGroup.get());
    m_type.initLightSrcData(m_args.m_lightIds, &m_args.m_lightGReps, m_args.m_lightValues);
}

// The pieces for plans are visible while the cut plane intersects the type.
FamSymPlacing FamSymFinish::getPlacing() const {
    // Takes the lowest and highest z of the type's outline, so the outline has to be up to date
    // before addSolids() asks for the placing.
    const Outline& box = m_type.m_outline;
    return {m_request.m_bFamIsCuttableInSymbol, m_family.is2d(), {box.getMin().z, box.getMax().z}};
}

void FamSymFinish::addNestedInstances() {
    constexpr int temporaryTags = 0x20000000;
    kvo::Map<int, ElementId> materials;
    // Points into m_args.m_faceKeys instead of copying the maps. If two nodes share a member
    // index, the later one wins.
    kvo::Map<int, const kvo::Map<int, int>*> faceKeys;
    for (int i = 0; i < m_args.m_modelNodes.size(); ++i)
        faceKeys[m_args.m_modelIdx[i].getMemberIdx()] = &m_args.m_faceKeys[i];
    // Runs before the loop because tagomize() below reads the same key maps.
    replacePartFaceTags(&m_generator, faceKeys);
    for (int i = 0; i < m_args.m_modelNodes.size(); ++i) {
        Owner<GNode> node = m_args.m_modelNodes.release(i);
        if (!node)
            continue;
        const FamElemVisibility& visibility = m_args.m_modelVis[i];
        const int memberIdx = m_args.m_modelIdx[i].getMemberIdx();
        // Nodes that already have a tag keep it. The materials found on the way are collected in
        // `materials` and merged into the type's map once all nodes are done.
        if (memberIdx != -1 && m_args.m_modelIdx[i].shouldAssignTags() && node->getTag() < 0)
            GTagomizer(&m_generator, memberIdx, temporaryTags, &m_args.m_materialMaps[i], &materials,
                       &m_args.m_faceKeys[i])
                .tagomize(node.get());

        // Visibility with the extrusion bit is in the older form and has to be read through
        // ExtrusionElemVisibility.
        const bool isOldForm = !visibility.isUndefined() && visibility.has(FamElemVisibility::Bit::Extrusion);
        Owner<GFilter> filter = isOldForm ? ExtrusionElemVisibility(visibility).createFilter(true)
                                          : visibility.createProjGFilterForGeom(m_family.is2d());
        // A node without visibility conditions still gets an empty filter, so the code below
        // handles just one kind of node.
        if (!filter)
            filter.reset(new GFilter);
        filter->attachSubNode(std::move(node));
        OwnerArr<GFilter> filters;
        filters.append(std::move(filter));
        // Members with a draw order are held back in m_ordered until addOrderedMembers() puts them
        // into the graphics in sequence. Others are attached at once.
        if (m_drawOrder.contains(memberIdx))
            appendMemberFilters(memberIdx, filters, &m_ordered);
        else
            m_grep->attachSubNode(filters.release(0));
    }
    // Has to follow addSolids(), whose entries are meant to win.
    mergeMaterials(materials);
}

// Materials already assigned to the type's own solids take precedence.
void FamSymFinish::mergeMaterials(const kvo::Map<int, ElementId>& materials) {
    kvo::Map<int, ElementId>& known = m_type.m_geomTag2MaterialId;
    // insert() doesn't overwrite existing keys. With {12: A} known, adding {12: B, 15: C} gives
    // {12: A, 15: C}, and the check below then warns about 12. Entries that were just inserted
    // equal themselves and cause no warning.
    known.insert(materials.begin(), materials.end());
    if (std::any_of(materials.begin(), materials.end(),
                    [&](const auto& entry) { return conflictsWithMaterialMap(known, entry); }))
        A_WARN("Geometry has already different material assigned!");
}

// ---- Content of planes ---------------------------------------------------------------------------------------------

namespace {
// Lets the functions that shift curves deliver ordered members to the same collection that
// addNestedInstances() fills.
class MemberStuffer : public DrawOrderStuffer {
public:
    explicit MemberStuffer(OrderedMembers* members) : m_members(members) {}
    void stuff(int memberIdx, OwnerArr<GNode>& filters) override { appendMemberFilters(memberIdx, filters, m_members); }

private:
    // Not owned; the collection has to outlive the stuffer.
    OrderedMembers* m_members;
};

// The axis perpendicular to a filled area; -1 if there is none.
int getPlaneAxis(const GNode& region) {
    // Judges by the first face alone. A curved face, a node without faces and a plane that is
    // oblique to the axes all give -1.
    const auto* area = asKindOf<Geometry>(&region);
    const auto* plane = area && area->hasFaces() ? asKindOf<Plane>(area->getFace(0)->getSurface()) : nullptr;
    return plane ? vecGetBaseIndex(plane->getNorm()) : -1;
}
}  // namespace

// Curves, symbols and filled areas. In 3D families they are moved in front of the model.
void FamSymFinish::addCurves() {
    // The validity test keeps nodes without a style from matching when the line style itself is
    // missing.
    const auto isInstanceStyled = [&](const GNode* node) {
        return node && m_lineStyleId.isValid() && node->getGStyleId() == m_lineStyleId;
    };
    Arr<SymbolicNode> nodes, lineStyleNodes;
    // Nodes styled by the instance go into a list of their own, because they end up in
    // m_lineStyleGroup instead of m_grep. Visibility, axis and member index travel with the node.
    for (int i = 0; i < m_args.m_planarNodes.size(); ++i) {
        const FamSymMemberIdx& member = m_args.m_planarIdx[i];
        Owner<GNode> node = m_args.m_planarNodes.release(i);
        if (member.shouldAssignTags())
            GTagomizer(&m_generator, member.getMemberIdx()).tagomize(node.get());
        (isInstanceStyled(node.get()) ? lineStyleNodes : nodes)
            .push_back({std::move(node), m_args.m_planarVis[i], m_args.m_planarAxis[i], member.getMemberIdx()});
    }
    for (int i = 0; i < m_args.m_filledRegions.size(); ++i) {
        Owner<GNode> region = m_args.m_filledRegions.release(i);
        if (!region)
            continue;
        // The tag of a region is its member index at this point, so it is read before the node is
        // marked.
        const int memberIdx = region->getTag(), axis = getPlaneAxis(*region);
        GNodeMarker().mark(region.get());
        nodes.push_back({std::move(region), FamElemVisibility(false), axis, memberIdx});
    }
    for (OwnerArr<GCurve>& curves : m_args.m_curves) {
        // Released entries leave nulls, which keeps the index valid during the loop. They are
        // removed afterwards, so that shiftGCurvesOld() sees just the remaining curves.
        for (int i = 0; i < curves.size(); ++i)
            if (isInstanceStyled(curves[i]))
                m_lineStyleGroup->attachSubNode(curves.release(i));
        curves.removeNulls();
    }
    shiftGCurvesOld(m_args.m_curves, m_args.m_modelBox, m_grep);
    MemberStuffer stuffer(&m_ordered);
    // Both lists are treated alike and differ in their target. In 2D families there is no model to
    // move in front of, so the nodes keep their position.
    for (auto& [list, target] :
         {std::pair(&nodes, static_cast<GGroup*>(m_grep)), std::pair(&lineStyleNodes, m_lineStyleGroup.get())})
        if (m_family.is2d())
            dontReallyShiftGCurves(*list, target, m_drawOrder, &stuffer);
        else
            shiftGCurves(*list, m_args.m_modelBox, target, m_drawOrder, &stuffer);
    for (int i = 0; i < m_args.m_markerNodes.size(); ++i)
        if (Owner<GNode> node = m_args.m_markerNodes.release(i))
            m_grep->attachSubNode(std::move(node));
    for (GNode* dimension : m_args.m_previewDims)
        if (Owner<GGroup> drawn = PreviewDimUtils::updateAndRelinquishGRep(dimension, m_type.m_outline))
            m_grep->attachSubNode(std::move(drawn));
}

// Instances copy these nodes into their own graphics, because they rotate with the view.
void FamSymFinish::takePretagged() {
    const Outline& box = m_args.m_outline;
    OwnerArr<GNode>& nodes = m_args.m_pretagNodes;
    m_type.m_pretaggingTranslations = m_args.m_pretagTrans;
    m_type.m_pretaggingGNodes.clear();
    // The translations are already stored at this point, but if the lengths differ, no nodes are
    // stored with them.
    if (!A_ASSERT(m_args.m_pretagTrans.size() == nodes.size() && m_args.m_pretagVis.size() == nodes.size()))
        return;
    for (int i = 0; i < nodes.size(); ++i) {
        // The limits are made relative to the height of the node. With a box from z = 0 to z = 10
        // and a translation of 4, the filter gets the range from -4 to 6.
        const double height = m_args.m_pretagTrans[i].z;
        Owner<GFilter> filter = m_args.m_pretagVis[i].createViewDirSpecificGFilterInSym(
            {0, 0, 1}, FilterConditionType::Parallel, box.getMin().z - height, box.getMax().z - height);
        if (Owner<GNode> node = nodes.release(i)) {
            if (m_args.m_pretagIdx[i].shouldAssignTags())
                GTagomizer(&m_generator, m_args.m_pretagIdx[i].getMemberIdx()).tagomize(node.get());
            filter->attachSubNode(std::move(node));
        }
        // A filter is appended even if its node is null. Otherwise later nodes would no longer
        // line up with m_pretaggingTranslations.
        m_type.m_pretaggingGNodes.append(std::move(filter));
    }
}

void FamSymFinish::takeOtherData() {
    std::swap(m_type.m_arrConnectorData, m_args.m_connectors);
    m_type.m_arrFamSymRegenData.swap(m_args.m_regenData);
    m_type.m_subInstData.swap(*m_args.getTempInstData());
    // Tests the new data, since the swap above has already happened.
    if (!m_type.m_subInstData.empty())  // the steps of nested parts depend on it
        m_type.getDocument()->getRegenDependencyIndex().markFollowersChanged(m_type.getId());
    std::swap(m_type.m_imposterLightTrfs, m_args.m_lightTrfs);
}

void FamSymFinish::addOrderedMembers() {
    // m_filters holds the faces from blockOpenings() and m_ordered the members held back by
    // addNestedInstances() and addCurves(), so this has to follow all three.
    m_filters.attachFiltersToGRep(m_grep);
    groupMemberFilterNodes(m_grep, m_result.m_drawOrderedIndices, &m_ordered);
}

// Graphics whose style is set by the instance are kept apart from the rest, which uses the category's style.
void FamSymFinish::separateLineStyle() {
    // Without such graphics, m_grep keeps its structure and its style.
    if (!m_lineStyleGroup->numSubNodes())
        return;
    const kvo::Set<ElementId> lineStyle{m_lineStyleId};
    // Clears the line style's id from the nodes, so that they no longer name a style of their own
    // and the instance can supply one.
    invalidateElementIds(m_lineStyleGroup.get(), GNode::s_GetARunTimeClass(), kvo::IsMemberOf<ElementId>(lineStyle));
    Owner<GGroup> others(new GGroup);
    // The index advances past a solid but not after a detachment, because the next node then moves
    // into the same place. From {filter, solid, curve} the filter and the curve are detached and
    // the solid stays. Nodes attached to m_grep after this method would remain outside `others`.
    for (int i = 0; i < m_grep->numSubNodes();)
        if (asKindOf<Geometry>(m_grep->getSubNode(i)))
            ++i;
        else
            others->attachSubNode(m_grep->detachSubNode(i));
    others->setGStyleId(getStyleOf(m_type.getDocument(), m_type.getCategoryId()));
    // The category's style now sits on `others`. Leaving one on m_grep would put it above the line
    // style group as well.
    m_grep->setGStyleId(ElementId());
    m_grep->attachSubNode(std::move(others));
    m_grep->attachSubNode(std::move(m_lineStyleGroup));
}

// For nested components. Hidden faces, on the other hand, represent reference planes.
static bool isSwitchedOff(const GNode* node) {
    // Hidden solids and groups count as switched off. A hidden face is neither, so it still
    // contributes to the box.
    return node->getDisplayCode() == DisplayCode::Hidden && (asKindOf<Geometry>(node) || asKindOf<GGroup>(node));
}

// Excludes invisible nodes unless there is nothing else. The reference planes of an arch are flat and extend beyond it.
static void findBox(GRep* graphics, bool isBent) {
    // For a bent type, reference faces are left out as well, or their flat planes would enlarge
    // the box beyond the arch.
    const kvo::Closure1<const GNode*, bool> isExcluded = [isBent](const GNode* node) {
        return isSwitchedOff(node) || (isBent && node->hasFlag(NodeFlag::ReferenceFace));
    };
    GOutliner::computeAndSetBBox(graphics, nullptr, &isExcluded);
    // If the exclusions left no box at all, it is computed again from all nodes, so a type that
    // consists of hidden graphics still gets one.
    if (Outline box; !graphics->getBBox(&box))
        GOutliner::computeAndSetBBox(graphics);
}

void FamSymFinish::finishGraphics() {
    if (m_type.m_outline.isEmpty())
        A_WARN("empty outline in regen");
    m_type.getGeomTableForWrite().forgetNodes();
    // The box is taken from the nodes attached so far, so the graphics have to be complete by now.
    findBox(m_grep, m_args.m_bender != nullptr);
    m_type.m_visibilityIsOld = m_result.m_visibilityIsOld;
    m_type.invalidateNonBRepGeomIdsCache();
    // A type without a master uses its own set of parents.
    const FamilySymbol* master = m_type.getMasterSymbol();
    checkCutRefsAgainstInPlaceParents(&m_family, &m_type, (master ? master : &m_type)->m_setOfInPlaceTotalParentIds);
}
