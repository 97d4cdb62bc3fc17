// Updates a pasted component's host, plane and height, and reports components that aren't allowed in the view.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstPasteHelper"
#include "Copying/FamInstPasteHelper.h"
#include "Family/Family.h"
#include "Hosting/FacesOfNewFamily.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"
#include "Wallix/PairBaseGStep.h"

namespace {

// Finishes a component after it has been pasted, in stages that the paste code calls separately.
// updateAfterPasteInto adapts faces, activates the type, checks the view and then runs the base
// class; a failed check posts a failure and ends the update. updateForPasteInView gives line-based
// 2D instances a sketch plane and moves the copy. preserveDataOnReplace carries host, joins and
// beam data over from a replaced instance. The two free functions at the end serve the host
// search: one decides the kind of reference to the host, the other brings the stored height in
// line with a new host.
constexpr ResourceId kCantPlace{"String_Family_CantPlaceInserts", 6206};

// The two definitions for inserts that can't be placed share one text and differ in severity, so
// the caller can choose between them. The two Fatal ones get no deletion here;
// updateAfterPasteInto posts them and returns a failure.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CantPlaceInsertsError, FailureSeverity::Error, kCantPlace)
        .addDeletion({"IDS_DELETE_INSTANCE", 10539}),
    defineFailure(FamilyFailures::CantPlaceInsertsWarning, FailureSeverity::Warning, kCantPlace).addDeletion(),
    defineFailure(FamilyFailures::MightntPlaceInsertsWarning, FailureSeverity::Warning,
                  {"String_Family_MightntPlaceInserts", 6439})
        .addDeletion(),
    defineFailure(FamilyFailures::NonGenericAnnotationsOutsideLegend, FailureSeverity::Fatal,
                  {"String_Family_NonGenericAnnotationsOutsideLegend", 6151}),
    defineFailure(FamilyFailures::TitleblockBadViewType, FailureSeverity::Fatal,
                  {"String_Family_TitleblockBadViewType", 6180}),
};

// Span direction symbols, which may be placed on each other.
bool isSpanSymbol(const Element* element) {
    constexpr ElementId categories[] = {OST_SpanDirectionSymbol, OST_BeamSystemTags, OST_AreaReinSpanSymbol,
                                        OST_FabricReinSpanSymbol, OST_PathReinSpanSymbol};
    // The null test lets the caller pass the result of an element lookup directly, so an instance
    // without an owner simply isn't on a span symbol.
    return element && isOneOf(element->getCategoryId(), categories);
}

// The total loads of a panel belong to the circuits of the original.
void clearPanelLoads(FamilyInstance* instance) {
    const int part = instance->partType();
    // Both ends of the range count, so this relies on the numeric order of the PartType constants
    // from Panel14 to Panel16.
    if (instance->getCategoryId() != OST_ElectricalEquipment || part < PartType::Panel14 || part > PartType::Panel16)
        return;
    for (ElementId load : {HYL_ELEC_PANEL_TOTALLOAD_OTHER_PARAM, HYL_ELEC_PANEL_TOTALESTLOAD_OTHER_PARAM,
                           HYL_ELEC_PANEL_TOTALLOAD_POWER_PARAM, HYL_ELEC_PANEL_TOTALESTLOAD_POWER_PARAM,
                           HYL_ELEC_PANEL_TOTALLOAD_PARAM, HYL_ELEC_PANEL_TOTALESTLOAD_PARAM,
                           HYL_ELEC_PANEL_TOTALLOAD_LIGHT_PARAM, HYL_ELEC_PANEL_TOTALESTLOAD_LIGHT_PARAM,
                           HYL_ELEC_PANEL_TOTALLOAD_HVAC_PARAM, HYL_ELEC_PANEL_TOTALESTLOAD_HVAC_PARAM})
        instance->addParamDouble(load, 0.0);
}

// Projects number the faces of a type differently, even if they have loaded the same family.
void adaptFaces(const FamilyInstance* original, FamilyInstance* copy) {
    const FamilySymbol* before = original ? original->getComputedSymbol() : nullptr;
    FamilySymbol* now = copy->getComputedSymbol();
    // Equal GUIDs mean that both types come from the same family document. If original and copy
    // share one type object, there is nothing to translate.
    if (before && now && before != now && before->getSymbolFamily() && now->getSymbolFamily() &&
        before->getSymbolFamily()->getFamDocGUID() == now->getSymbolFamily()->getFamDocGUID())
        keepReferencesToFaces(*copy, *before, now);
}

}  // namespace

// The faces and the type are brought up to date before the computed type is read for the view
// checks. A refusal returns before the base class runs, so a refused copy gets none of the later
// updates. Without args, the faces aren't adapted and the atoms at the end are marked.
Err FamilyInstancePasteHelper::updateAfterPasteInto(ADocument* doc, const kvo::Set<ElementId>& copied,
                                                    const kvo::Set<ElementId>& others, UpdateAfterPasteArgs* args) {
    if (DebugModes::FamilySlaveTrackersOn)  // the type's tracker reports to the document's
        FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(doc);
    if (const Element* host = m_instance->getHostElem())
        m_instance->setHostId(host->getId());
    if (args)
        adaptFaces(asKindOf<FamilyInstance>(args->m_cutting->getCopy(args->m_originalId)), m_instance);
    // A type that hasn't been used in this project has no shape yet. Beams measure it before they choose their own
    // type.
    if (const FamilySymbol* master = m_instance->getMasterFamilySymbol(); master && !master->isActive())
        doc->getElementAs<FamilySymbol>(master->getId())->activateForAPI();
    const ElementId category = m_instance->getCategoryId();
    const DBView* view = m_instance->getOwnerDBView();
    // Posts the failure and hands back the error code, so that a check can report and leave in one
    // statement. With `shows`, the message also points to the instance.
    const auto refuse = [&](const FailureDefinitionId& reason, bool shows) {
        Owner<FailureMessage> message(new FailureMessage(reason));
        if (shows)
            message->setRefsToShow(m_instance->getId());
        doc->postError(std::move(message));
        return Err_Failure;
    };
    if (category == OST_TitleBlocks && view) {
        if (view->getViewType() != ViewType::Sheet)
            return refuse(FamilyFailures::TitleblockBadViewType, false);
        m_instance->markAtomTouched(AtomType::TitleBlockSchedules);
    }
    if (hasLevelRefs(m_instance, false))
        m_instance->markAtomTouched(AtomType::TypeChoice);

    const FamilySymbol* type = m_instance->getComputedSymbol();
    const bool isOnSheet = view && view->getViewType() == ViewType::Sheet && type && type->isTitleblock();
    // Both have to be span symbols: the instance and the element that owns it.
    const bool isOnSpan = isSpanSymbol(m_instance) && isSpanSymbol(doc->getElement(m_instance->getOwnerElemId()));
    const bool mayStandAlone =  // tags can be in any view, even without a tagged element
        isOneOf(category, {OST_GenericAnnotation, OST_ElevationMarks}) || isTagCategory(category);
    if (view && !mayStandAlone && !isOnSpan && !isOnSheet) {
        const CategoryInfo* info = getCategoryInfo(doc, category);
        // If the owner view itself is among the copied elements, the annotation came along with
        // its view and may stay there.
        if (info && info->m_type == CategoryType::Annotation && view->getViewType() != ViewType::Legend &&
            !copied.count(m_instance->getOwnerDBViewId()))
            return refuse(FamilyFailures::NonGenericAnnotationsOutsideLegend, true);
    }
    clearPanelLoads(m_instance);
    if (!args || !args->m_isComputed)
        for (const int atom : {AtomType::InstancePasted, AtomType::SubInstanceTable})
            m_instance->markAtomTouched(atom);
    return PasteHelper::updateAfterPasteInto(doc, copied, others, args);
}

// Without a transform there is nothing to do, which counts as success. Err_NotApplicable means
// that no family was found or that a model component would be rotated; Err_Failure means that a
// line-based 2D instance has no usable plane.
Err FamilyInstancePasteHelper::updateForPasteInView(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                                    const kvo::Set<ElementId>& pasted, const Trf* trf,
                                                    const UpdateForPasteArgs*) {
    if (!trf)
        return Err_Success;
    const FamilySymbol* type = m_instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // The family on the clipboard takes precedence over that of the instance's type. It is reached
    // through the copy of the type, and if either step finds nothing, the instance's own family
    // remains.
    if (const auto* copy = cutting && type ? asKindOf<FamilySymbol>(cutting->getCopy(type->getId())) : nullptr)
        if (const auto* copied = asKindOf<Family>(cutting->getCopy(copy->getSymbolFamilyId())))
            family = copied;
    if (!family)
        return Err_NotApplicable;
    if (view && family->is2d() && m_instance->getGenFamInstCurveDriver()) {
        const bool isInGroup = m_instance->getGroupId().isValid();
        if (!isInGroup)
            getCurOrDefaultSketchPlaneIdInEnv(doc, view);
        const FamilyBase* owner = doc->getOwnerFamilyBase();
        // The last argument is false only in the document of a 2D family; a document without an
        // owner family passes true.
        const ElementId plane = getCurSketchPlaneIdInEnv(doc, view, !(owner && owner->is2d()));
        if (plane.isValid()) {
            m_instance->setAssocSketchPlaneId(plane, true);
        } else {
            XYZ origin, normal, direction;
            view->getViewDirections(nullptr, nullptr, &direction);
            // Without a plane from the view, only a group member can go on, and only if its own
            // plane faces the view. getSketchPlaneParams has to come before the comparison,
            // because it fills the normal.
            if (!isInGroup || m_instance->getSketchPlaneParams(&origin, &normal) ||
                !vecsAreParallel(normal, direction)) {
                A_WARN("updateForPasteInView didn't find a good sp for line-based instance");
                return Err_Failure;
            }
        }
    }
    // Model components stay upright, so only translations are applied here.
    if (!family->is2d() &&
        !(vecAlmostEqual(trf->getX(), vecGetBasis(0)) && vecAlmostEqual(trf->getY(), vecGetBasis(1)) &&
          vecAlmostEqual(trf->getZ(), vecGetBasis(2))))
        return Err_NotApplicable;
    m_instance->getMoveHelper()->transformWithIds(*trf, pasted, nullptr);
    return Err_Success;
}

void FamilyInstancePasteHelper::preserveDataOnReplace(const Element* replaced,
                                                      const kvo::Map<ElementId, ElementId>& newIds) {
    PasteHelper::preserveDataOnReplace(replaced, newIds);
    const auto* old = asKindOf<FamilyInstance>(replaced);
    if (!old)
        return;
    // A host that the copy already has wins. Otherwise the old one is translated through newIds,
    // and without a valid entry there the copy stays without a host.
    if (!m_instance->getFreeFamilyHostId().isValid() && !m_instance->getHostId().isValid())
        if (const ElementId* host = kvo::find(newIds, old->getFreeFamilyHostId()); host && host->isValid())
            m_instance->setFreeFamilyHostId(*host);
    PairBaseGStep::preserveDataOnReplaceHelper(m_instance, replaced);
    ConcreteJoinGStep::preserveDataOnReplaceHelper(m_instance, replaced);
    AdjustEndGStep::preserveDataOnReplaceHelper(m_instance, replaced);
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    // Only a beam that replaces a beam is passed on. The cast is needed because the replaced
    // element arrives as const.
    if (isBeam(old) && isBeam(m_instance))
        structure.onMemberReplaced(const_cast<FamilyInstance*>(old), m_instance);
}

// ---- Hosts ----------------------------------------------------------------------------------------------------------

bool instanceNeedsTwoWayRef(const ADocument* doc, const FamilyInstance* instance) {
    // An instance without a host also counts as needing the two-way reference. The host searches
    // negate the result when they ask which elements the instance may refer to.
    return !instance->getHostId().isValid() ||
           ElemDepFunctions::getChildren(doc, instance->getId()).contains(instance->getHostId());
}

// Stores the height that matches the instance's present position over newHost. The args must not
// be null. Plants and parking components on an existing host keep their height, as do families
// with a fixed elevation.
void updateElevationAfterPaste(ADocument* doc, FamilyInstance* instance, ElementId newHost,
                               const FindNewHostArgs* args) {
    const ElementId category = instance->getCategoryId();
    const Family* family = instance->getFamInstFamily();
    if (((category == OST_Planting || category == OST_Parking) && doc->getElement(newHost)) ||
        (family && family->isElevationFixed()))
        return;
    const FindNewHostArgs::IdMap* originals = args->getPastedToOriginalMap(doc);
    const ElementId* sourceId = originals ? kvo::find(*originals, instance->getId()) : nullptr;
    // If the original is in this document and the copy has the same height and axes, it has moved
    // horizontally at most, and its stored height still holds.
    if (const auto* source = sourceId ? doc->getElementAs<FamilyInstance>(*sourceId) : nullptr) {
        const Trf &before = source->getTrf(), &now = instance->getTrf();
        if (almostEqual(now.getOrigin().z, before.getOrigin().z) && vecAlmostEqual(now.getX(), before.getX()) &&
            vecAlmostEqual(now.getY(), before.getY()))
            return;
    }
    const XYZ origin = instance->getTrf().getOrigin();
    // The foot starts at the origin and the lookup moves it onto the host. If the lookup fails,
    // the stored height isn't touched.
    XYZ foot = origin, normal;
    if (getHostElevationAtPoint(instance, newHost, false, &foot, nullptr))
        return;
    instance->getPlacementNormal(&normal);
    // Measured along the placement normal: with the origin at z = 12, the foot at 9 and the normal
    // pointing up, the height is 3.
    const double height = vecDot(origin - foot, normal);
    if (!almostEqual(instance->getHeightAboveLevel(), height))
        instance->setHeightAboveLevel(height);
}
