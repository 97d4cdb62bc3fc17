/*
 * Collects what the members of a family contribute while a type is regenerated. Each append method
 * fills one group of parallel arrays, in which the same position describes the same item, so a
 * group has to grow by one entry in each array at a time. Several methods stamp the entry with
 * m_memberIdx, which must be set to the current member before it adds anything. Geometry is stored
 * as it comes, already bent where needed, whereas the places of imposter lights and connectors are
 * moved with the bend here. A failed move leaves the lists unchanged.
 */
#include "Kernova/FamilyContent/FamSymRegenArgs.h"

#include "Formex/CurveLoop.h"
#include "Formex/GeometryBender.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Parameters/FamilyParams.h"

A_RECORD_DEF(FamSymMemberIdx)
A_FIELDS(FamSymMemberIdx, 1, A_F(m_memberIdx), A_F(m_assignTags))
A_CLASS_DEF(FamSymRegenArgs, AObject, A_CREATE)
A_FIELDS(FamSymRegenArgs, 1, A_F(m_outline), A_F(m_modelBox), A_F(m_planarBox), A_F(m_extents), A_F(m_origin),
         A_F(m_originFlags), A_F(m_cutPlaneHeights), A_F(m_geoms), A_F(m_posCuts), A_F(m_negCuts), A_F(m_geomIdx),
         A_F(m_geomVis), A_F(m_geomMaterial), A_F(m_modelNodes), A_F(m_modelIdx), A_F(m_modelVis),
         A_F(m_nothingVisible), A_F(m_materialMaps), A_F(m_faceKeys), A_F(m_planarNodes), A_F(m_planarVis),
         A_F(m_planarAxis), A_F(m_planarIdx), A_F(m_planarExtra), A_F(m_curves), A_F(m_markerNodes),
         A_F(m_stretchCurves), A_F(m_filledRegions), A_F(m_profileCurves), A_F(m_profileLoops), A_F(m_voids),
         A_F(m_voidCuts), A_F(m_voidMember), A_F(m_cutLoops), A_F(m_cutDirs), A_F(m_cutIdx), A_F(m_cutSide0),
         A_F(m_cutSide1), A_F(m_complexCuts), A_F(m_complexCutIdx), A_F(m_complexCutMember), A_F(m_dummyHosts),
         A_F(m_dummyHostIdx), A_F(m_dummyCutTags), A_F(m_dummyInsertTags), A_F(m_refPlanes), A_F(m_refGrefs),
         A_F(m_refFaceIdx), A_F(m_refIsRef), A_F(m_refCode), A_F(m_handleMgr), A_F(m_strongRefTags), A_F(m_strongRefs),
         A_F(m_flippedHandles), A_F(m_moveRestrictions), A_F(m_dirFlags), A_F(m_labelTags), A_F(m_previewDims),
         A_F(m_lightIds), A_F(m_lightGReps), A_F(m_lightValues), A_F(m_lightTrfs), A_F(m_pretagNodes),
         A_F(m_pretagTrans), A_F(m_pretagVis), A_F(m_pretagIdx), A_F(m_closurePlanes), A_F(m_connectors),
         A_F(m_regenData), A_F(m_params), A_F(m_defaultParams), A_F(m_bendTrf), A_F(m_unbent), A_F(m_version),
         A_F(m_categoryId), A_F(m_mirrored), A_F(m_cuttable), A_F(m_titleBlock), A_F(m_standAlone3d),
         A_F(m_loadedAfter1324), A_F(m_loadedAfter2060), A_F(m_preview), A_F(m_hostBased), A_F(m_nestedFamily),
         A_F(m_mayBeStretchable), A_F(m_mirrorTrf), A_F(m_direction), A_F(m_dummyCurveRefs), A_F(m_hostFaceOrientation),
         A_F(m_hostFacePlane), A_F(m_hostCentre), A_F(m_cantBeStretched), A_F(m_headOn), A_F(m_layerClosures),
         A_F(m_memberIdx), A_F(m_memberStyleId), A_F(m_invisible), A_F(m_leftOut), A_F(m_userCreated),
         A_F(m_visProcessed))

FamSymRegenArgs::FamSymRegenArgs() = default;
// Destroying the owned objects needs their complete types, which the includes above supply.
FamSymRegenArgs::~FamSymRegenArgs() = default;

// Takes ownership of the solid and both pieces. If a member adds the third solid, its pieces,
// visibility and material are found at position 2 of the other arrays.
void FamSymRegenArgs::appendSolid(Owner<Geometry> solid, Owner<Geometry> below, Owner<Geometry> above,
                                  const FamElemVisibility& visibility, ElementId materialId) {
    m_geoms.append(std::move(solid));
    // Null pieces are appended as well; skipping one would assign the pieces of later solids to
    // the wrong solid.
    m_posCuts.append(std::move(below));
    m_negCuts.append(std::move(above));
    // The index is copied now, so a later change of m_memberIdx doesn't affect this entry.
    m_geomIdx.push_back(FamSymMemberIdx(m_memberIdx, true));
    m_geomVis.push_back(visibility);
    m_geomMaterial.push_back(materialId);
}

// The two maps are copied for each node, so the caller may reuse or change its own afterwards.
void FamSymRegenArgs::appendNested(Owner<GNode> node, const FamElemVisibility& visibility, bool nothingVisible,
                                   const kvo::Map<int, ElementId>& materials, const kvo::Map<int, int>& faceKeys) {
    m_modelNodes.append(std::move(node));
    m_modelIdx.push_back(FamSymMemberIdx(m_memberIdx, true));
    m_modelVis.push_back(visibility);
    m_nothingVisible.push_back(nothingVisible);
    m_materialMaps.push_back(materials);
    m_faceKeys.push_back(faceKeys);
}

// `axis` is 0 to 2 for a node that is only seen along that axis, or -1 if it isn't tied to one, as
// addCurveToFamSym passes it.
void FamSymRegenArgs::appendPlanar(Owner<GNode> node, const FamElemVisibility& visibility, int axis, int extra) {
    m_planarNodes.append(std::move(node));
    m_planarVis.push_back(visibility);
    m_planarAxis.push_back(axis);
    m_planarIdx.push_back(FamSymMemberIdx(m_memberIdx, true));
    m_planarExtra.push_back(extra);
}

// Voids are kept apart from the solids of m_geoms. Each records whether it cuts, and its member as
// a plain index rather than a FamSymMemberIdx.
void FamSymRegenArgs::appendVoid(Owner<Geometry> solid, bool cuts) {
    m_voids.append(std::move(solid));
    m_voidCuts.push_back(cuts);
    m_voidMember.push_back(m_memberIdx);
}

// No member is recorded for these cuts; `refIdx` is the only link back. The two sides are stored
// independently, so a cut can apply to one, both or neither.
void FamSymRegenArgs::appendCut(Owner<CurveLoop> loop, const XYZ& direction, int refIdx, bool side0, bool side1) {
    m_cutLoops.append(std::move(loop));
    m_cutDirs.push_back(direction);
    m_cutIdx.push_back(refIdx);
    m_cutSide0.push_back(side0);
    m_cutSide1.push_back(side1);
}

// The member is passed in rather than taken from m_memberIdx, so a cut can be recorded for a
// member other than the current one.
void FamSymRegenArgs::appendComplexCut(Owner<Geometry> solid, int refIdx, int memberIdx) {
    m_complexCuts.append(std::move(solid));
    m_complexCutIdx.push_back(refIdx);
    m_complexCutMember.push_back(memberIdx);
}

// The set of cut faces changes hands together with the solid, while the pair of insertion faces is
// copied.
void FamSymRegenArgs::appendDummyHost(Owner<Geometry> solid, int refIdx, Owner<IntSetWrapper> cutFaces,
                                      const std::pair<int, int>& insertionFaces) {
    m_dummyHosts.append(std::move(solid));
    m_dummyHostIdx.push_back(refIdx);
    m_dummyCutTags.append(std::move(cutFaces));
    m_dummyInsertTags.push_back(insertionFaces);
}

// Stores a copy of the plane on the heap, so the caller's plane may be temporary.
void FamSymRegenArgs::appendRefPlane(const Plane& plane, const GeomRef& ref, int faceIdx, bool isReference, int code) {
    m_refPlanes.append(Owner<Plane>(new Plane(plane)));
    m_refGrefs.push_back(ref);
    m_refFaceIdx.push_back(faceIdx);
    m_refIsRef.push_back(isReference);
    m_refCode.push_back(code);
}

// Fills other arrays than appendImposterLight, so positions in m_lightIds and m_lightTrfs don't
// correspond.
void FamSymRegenArgs::appendLight(ElementId paramId, Owner<GRep> graphics, const ParamStorage& value) {
    m_lightIds.push_back(paramId);
    m_lightGReps.append(std::move(graphics));
    m_lightValues.push_back(value);
}

// Moves a place along with the bent type, using the bender's transform for the section at the
// place's origin. The place is only overwritten on success.
static Err moveWithSection(const GeometryBender* bender, Trf* place) {
    Trf section;
    // Each error of the bender is reported as Err_Failure. Without a bender there is nothing that
    // can fail.
    if (bender && bender->getSectionTrfAtPnt(place->getOrigin(), &section))
        return Err_Failure;
    *place = section * *place;
    return Err_Success;
}

// `place` is passed by value, so the caller keeps the position from before the bend.
Err FamSymRegenArgs::appendImposterLight(Trf place) {
    const Err err = moveWithSection(m_bender.get(), &place);
    if (!err)
        m_lightTrfs.push_back(place);
    return err;
}

// The index is stored next to the place. Connectors that failed leave no gap, so a position in
// m_connectors can't stand in for it: if connector 1 of 0 to 2 fails, connector 2 is at position
// 1.
Err FamSymRegenArgs::appendConnector(int index, Trf place) {
    const Err err = moveWithSection(m_bender.get(), &place);
    if (!err)
        m_connectors.push_back(ConnectorData(index, place));
    return err;
}

// The translation is stored beside the node and not applied to it, so whoever uses the node has to
// add it.
void FamSymRegenArgs::appendPretagged(Owner<GNode> node, const XYZ& translation, const FamElemVisibility& visibility) {
    m_pretagNodes.append(std::move(node));
    m_pretagTrans.push_back(translation);
    m_pretagVis.push_back(visibility);
    m_pretagIdx.push_back(FamSymMemberIdx(m_memberIdx, true));
}
