// Mirrored types are regenerated like their master and then mirrored as a whole, so that each part has the same id as
// in the master.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GControl.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilter.h"
#include "Pictal/GImposter.h"
#include "Pictal/GPoint.h"
#include "Pictal/GPolyLine.h"
#include "Pictal/GPolyMesh.h"
#include "Pictal/GRep.h"
#include "Pictal/GRichText.h"
#include "Pictal/GText.h"
#include "Regeneration/FamSymFinishGeometry.h"
#include "Regeneration/FamSymRegenServices.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "Types/ControlIcon.h"
#include "Types/FamilySymbol.h"

namespace {
// All matches are collected before the first one is changed, so the search never walks a graph
// that is being altered. The cast relies on the search returning only nodes of class Node.
template <class Node, class Change>
void changeNodes(GRep* grep, bool staysWithinRoot, const Change& change, int answer = GNodeSearchAnswer::Take) {
    Arr<GNode*> found;
    parseForGNodes_(grep, StayWithinRoot<Node>(staysWithinRoot, answer), &found);
    for (GNode* node : found)
        change(static_cast<Node&>(*node));
}

// Types keep the mirroring rules of the version in which their family was loaded.
void mirrorGraphics(GRep* grep, const Family& family, const Trf& trf) {
    const auto isSince = [&](int version) { return family.hasBeenLoadedAfter(version); };
    const auto transform = [&](GNode& node) { node.transform(trf); };
    // Forced proper mirroring overrides the version both here and for the nested instances below,
    // so the two conditions must be kept in step.
    const bool stays = isSince(FamilyVersionKey::MirrorOwnGraphics) || family.isForceProperMirroring();
    changeNodes<Geometry>(grep, stays, transform);
    // This is the one call that chooses its own search answer, because a filter can have further
    // filters below it.
    changeNodes<GFilter>(
        grep, stays, [&](GFilter& filter) { filter.transformConditions(trf); },
        isSince(FamilyVersionKey::MirrorNestedFilters) ? GNodeSearchAnswer::TakeAndPass : GNodeSearchAnswer::Take);
    changeNodes<GCurve>(grep, stays, transform);
    changeNodes<GFlipControl>(grep, stays, transform);
    changeNodes<Face>(grep, true, transform);  // references to nested components
    if (isSince(FamilyVersionKey::MirrorPolylines))
        changeNodes<GPolyLine>(grep, true, transform);
    if (isSince(FamilyVersionKey::MirrorMeshes)) {
        changeNodes<GPolyMesh>(grep, true, transform);
        changeNodes<GImposter>(grep, true, transform);
    }
    if (isSince(FamilyVersionKey::MirrorPoints))
        changeNodes<GPoint>(grep, true, transform);
    // An instance isn't transformed like other nodes. The mirror is concatenated to the transform
    // it already has.
    if (isSince(FamilyVersionKey::MirrorNestedInstances) || family.isForceProperMirroring())
        changeNodes<GInstance>(grep, false, [&](GInstance& instance) { instance.concatTrf(trf); });
    if (isSince(FamilyVersionKey::MirrorTexts)) {
        changeNodes<GText>(grep, stays, transform);
        changeNodes<GRichText>(grep, stays, transform);
    }
}

// Null items are skipped and the results of transform() are ignored. Where a failure has to be
// noticed, mirror() loops itself, as for m_nonBRepGeomPtrs and m_refFaces.
template <class Items>
void transformAll(const Items& items, const Trf& trf) {
    for (auto* item : items)
        if (item)
            item->transform(trf);
}
}  // namespace

// Text stays readable, so it starts at the upper left corner of its mirrored box.
static void mirrorNote(TextNoteData* note, const Trf& trf) {
    // This needs the old up vector, so it must come before m_upVec is changed. Take an origin at y
    // = 10, a height of 2, up = +y and a mirror that negates y: the lower corner at y = 8 maps to
    // -8, which is the top of the mirrored box from -10 to -8.
    note->m_origin = trf.mapPoint(note->m_origin - note->m_height * note->m_upVec);
    note->m_baseVec = trf.mapVector(note->m_baseVec);
    // A reflection reverses the handedness of the base and up vectors. Negating one of them
    // restores it, so the letters don't come out reversed.
    note->m_upVec = -trf.mapVector(note->m_upVec);
}

// Everything is changed in place, so this may run only once per regeneration; a second call would
// mirror the results again. FamSymFinish::run() calls it after the origin, curves and handles are
// stored. What is stored later isn't covered here.
void FamilySymbol::mirror() {
    const Family* family = getSymbolFamily();
    GRep* grep = getGRepForWrite();
    if (!A_ASSERT(family && grep))
        return;
    Trf trf;
    getMirrorTrf(&trf);
    mirrorGraphics(grep, *family, trf);
    transformAll(m_complexCutGeoms, trf);
    transformAll(m_dummyHostGeoms, trf);
    for (GNode* node : m_nonBRepGeomPtrs)
        if (node && node->transform(trf) != Err_Success)
            A_WARN("There's something in a symbol we don't know how to mirror");
    // This is the same condition under which moveProfileToOrigin() shifts the loops.
    if (family->shouldUseFamilyOrigin())
        transformAll(m_arrProfileLoops, trf);
    transformAll(m_arrFamSymRegenData, trf);
    transformAll(m_controlIcons, trf);
    for (TextNoteData* note : m_textNoteData)
        mirrorNote(note, trf);
    for (TagNoteData* label : m_tagNoteData)
        mirrorNote(label, trf);
    if (family->hasBeenLoadedAfter(FamilyVersionKey::TransformPretagging))
        transformAll(m_pretaggingGNodes, trf);
    for (XYZ& place : m_pretaggingTranslations)
        place = trf.mapPoint(place);
    for (Face* face : m_refFaces)
        if (face && face->transformIsolatedFace(trf) != Err_Success)
            A_WARN("transformIsolatedFace failed in FamilySymbol::mirror.");
    m_handleMgr.transformDimDirs(trf);
    m_handleMgr.transformPlanes(trf);
    transformAll(m_closurePlanes, trf);
    // takeOutline() has already filled the empty axes, so an empty box is unexpected here. It is
    // only reported, and the mirroring goes on.
    if (m_outline.isEmpty())
        warnGetBBoxStatusNotHandled();
    m_outline.transform(trf);
    m_origin = trf.mapPoint(m_origin);
    m_rotCenter = trf.mapPoint(m_rotCenter);
    for (auto& [index, descriptor] : m_subInstData)
        descriptor.mirror(trf);
    transformAll(m_lightSrcGReps, trf);
    // The mirror is multiplied from the left, so it acts after the light's own placement.
    for (Trf& light : m_imposterLightTrfs)
        light = trf * light;
}
