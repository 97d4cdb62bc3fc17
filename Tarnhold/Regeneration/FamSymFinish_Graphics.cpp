// What instances of a type show: its solids, nested instances and curves, each below filters that know where they show.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Pictal/GTagomizer.h"
#include "Pictal/TypeGraphics.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

// ---- Curves --------------------------------------------------------------------------------------------------------

// Curves come with the index of their member as their tag.
void FamSymFinish::correctTags() {
    correctGCurveTagsOld(m_args.m_curves, &m_generator, &m_tags, &m_nodes);
    for (GNode* node : m_args.m_markerNodes)
        GNodeMarker().mark(node);
    for (GNode* node : m_args.m_planarNodes)
        correctGCurveTags(node, &m_generator, &m_tags, &m_nodes);
    for (GNode* node : m_args.m_filledRegions)
        GNodeMarker().mark(node);
}

// The curves by which others refer to the type, and what is known of them.
void FamSymFinish::takeCurves() {
    const auto finalTag = [&](int tag, int unknown) {
        const int* known = kvo::find(m_tags, tag);
        return known ? *known : unknown;
    };
    m_type.m_gTagDirFlagsPairs = m_args.m_dirFlags;
    for (GTagDirFlagsPair& pair : m_type.m_gTagDirFlagsPairs) {
        pair.m_geomTag = finalTag(pair.m_geomTag, -1);
        if (pair.m_geomTag == -1)
            A_WARN("Temp tag not found");
    }
    FamSymHandleMgr& handles = m_args.m_handleMgr;
    kvo::Set<int> handleMembers;
    for (int i = 0; i < handles.getNumHandles(); ++i) {
        const GeomRef ref = handles.getHandle(i);
        const int member = ~ref.getElementId().getInt();
        if (member < 0 || !m_tags.contains(member))
            continue;
        handleMembers.insert(member);
        handles.setHandleRef(i, GeomRef(m_type.getId(), m_tags[member], ref.isInSymbol(), ref.getSubTag()));
    }
    markHandles(handleMembers, m_tags, m_nodes);
    for (int tag : m_args.m_strongRefTags)
        m_args.m_strongRefs.insert(GeomRef(m_type.getId(), finalTag(tag, tag)));
    m_type.m_geomTagOfDummyCurveRef = finalTag(m_result.m_memberIdxOfDummyCurveRef, -1);

    OwnerArr<GNode>& curves = *m_type.getGenericNonBRepGeomPtrsForWrite();
    curves.clear();
    for (const auto& [tag, node] : m_nodes)
        curves.append(node->deepCopy());
}

// ---- Model ---------------------------------------------------------------------------------------------------------

void FamSymFinish::readDrawOrder() {
    for (int view = 0; view < FamSymParExecResultImpl::NumDrawOrderViews; ++view) {
        const Arr<int>& members = m_result.m_drawOrderedIndices[view];
        for (int place = 0; place < members.size(); ++place)
            m_drawOrder[members[place]] = place < m_result.m_drawOrderedFGIdx[view];
    }
}

void FamSymFinish::addSolids() {
    m_grep = m_type.getOrCreateAndAddBaseGRep();
    m_type.m_geomTag2MaterialId.clear();
    VisibilityFilters filters;
    FamSymGeomHistory history;
    history.m_grep = m_grep;
    history.m_generator = &m_generator;
    history.m_placing = getPlacing();
    history.m_tagsSolids = m_request.m_bTagGeoms;
    history.m_materialOfTag = &m_type.m_geomTag2MaterialId;
    history.m_drawOrder = &m_drawOrder;
    history.m_filters = &filters;
    history.m_ordered = &m_ordered;
    addModelGeometryToHistory(&m_args, history);
    for (int i = 0; i < filters.m_filters.size(); ++i)
        m_grep->attachSubNode(filters.m_filters.release(i));
}

// The pieces for plans show while the cut plane goes through the type.
FamSymPlacing FamSymFinish::getPlacing() const {
    const Outline& box = m_type.m_outline;
    return {m_request.m_bFamIsCuttableInSymbol, m_family.is2d(), {box.getMin().z, box.getMax().z}};
}

void FamSymFinish::addNestedInstances() {
    constexpr int temporaryTags = 0x20000000;
    kvo::Map<int, ElementId> materials;
    for (int i = 0; i < m_args.m_modelNodes.size(); ++i) {
        Owner<GNode> node = m_args.m_modelNodes.release(i);
        if (!node)
            continue;
        const FamElemVisibility& visibility = m_args.m_modelVis[i];
        const int memberIdx = m_args.m_modelIdx[i].getMemberIdx();
        if (memberIdx != -1 && m_args.m_modelIdx[i].shouldAssignTags() && node->getTag() < 0)
            GTagomizer(&m_generator, memberIdx, temporaryTags, &m_args.m_materialMaps[i], &materials)
                .tagomize(node.get());

        const bool isOldForm = !visibility.isUndefined() && visibility.has(FamElemVisibility::Bit::Extrusion);
        Owner<GFilter> filter = isOldForm ? ExtrusionElemVisibility(visibility).createFilter(true)
                                          : visibility.createProjGFilterForGeom(m_family.is2d());
        if (!filter)
            filter.reset(new GFilter);
        filter->attachSubNode(std::move(node));
        OwnerArr<GFilter> filters;
        filters.append(std::move(filter));
        if (m_drawOrder.contains(memberIdx))
            appendMemberFilters(memberIdx, filters, &m_ordered);
        else
            m_grep->attachSubNode(filters.release(0));
    }
    mergeMaterials(materials);
}

// What the type's own solids have said of a tag stands.
void FamSymFinish::mergeMaterials(const kvo::Map<int, ElementId>& materials) {
    kvo::Map<int, ElementId>& known = m_type.m_geomTag2MaterialId;
    known.insert(materials.begin(), materials.end());
    if (std::any_of(materials.begin(), materials.end(),
                    [&](const auto& entry) { return conflictsWithMaterialMap(known, entry); }))
        A_WARN("Geometry has already different material assigned!");
}

// ---- Content of planes ---------------------------------------------------------------------------------------------

namespace {
class MemberStuffer : public DrawOrderStuffer {
public:
    explicit MemberStuffer(OrderedMembers* members) : m_members(members) {}
    void stuff(int memberIdx, OwnerArr<GNode>& filters) override { appendMemberFilters(memberIdx, filters, m_members); }

private:
    OrderedMembers* m_members;
};
}  // namespace

void FamSymFinish::addCurves() {
    Arr<SymbolicNode> nodes;
    for (int i = 0; i < m_args.m_planarNodes.size(); ++i)
        nodes.push_back({m_args.m_planarNodes.release(i), m_args.m_planarVis[i], m_args.m_planarAxis[i],
                         m_args.m_planarIdx[i].getMemberIdx()});
    MemberStuffer stuffer(&m_ordered);
    shiftGCurvesOld(m_args.m_curves, m_args.m_modelBox, m_grep);
    if (m_family.is2d())
        dontReallyShiftGCurves(nodes, m_grep, m_drawOrder, &stuffer);
    else
        shiftGCurves(nodes, m_args.m_modelBox, m_grep, m_drawOrder, &stuffer);
}

void FamSymFinish::addOrderedMembers() {
    m_filters.attachFiltersToGRep(m_grep);
    groupMemberFilterNodes(m_grep, m_result.m_drawOrderedIndices, &m_ordered);
}

void FamSymFinish::finishGraphics() {
    if (m_type.m_outline.isEmpty())
        A_WARN("empty outline in regen");
    m_type.getGeomTableForWrite().forgetNodes();
    GOutliner::computeAndSetBBox(m_grep);
    m_type.m_visibilityIsOld = m_result.m_visibilityIsOld;
    m_type.invalidateNonBRepGeomIdsCache();
}
