// Upgrades beams, braces and columns: their joins, planes and structural usage.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/StructChangedElems.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/CutPairGStep.h"

// ---- Ends ----------------------------------------------------------------------------------------------------------

namespace {

// An end could be joined to two elements; now only to one.
void keepFirstStructRefs(FamilyInstance& instance, StructuralType::Enum structType) {
    // Instances of the other type, and those not driven by a curve, have nothing to clean up here.
    if (instance.getStructType() != structType || !instance.isCurveDrivenFramer())
        return;
    // The second slot is cleared only if both are taken. Carriers (A, B) become (A, none), but
    // (none, B) stays as it is, so an end with a single carrier never loses it.
    for (int end = 0; end < 2; ++end)
        if (const auto [first, second] = instance.getCarriers(end); first.isValid() && second.isValid())
            instance.addStructRef(ElementId(), FamInstCurveDriver::getCarrierSlots(end)[1]);
}

}  // namespace

// Beams and braces follow the same rule but are registered separately, so each of the two upgrades
// must skip the other's members.
static const Upgrade kOneColumnPerBeam("UpgradeOneColumnPerBeam", 706, [](FamilyInstance& instance) {
    keepFirstStructRefs(instance, StructuralType::Beam);
});
static const Upgrade kOneColumnPerBrace("UpgradeOneColumnPerBrace", 789, [](FamilyInstance& instance) {
    keepFirstStructRefs(instance, StructuralType::Brace);
});

static const Upgrade kJoinToColumns("FixColumnToBeamJoin", 842, [](ADocument& doc) {
    Arr<Element*> framing;
    Arr<ElementId> columns;
    // Whatever has a curve driver counts as framing, even if its structural type is a column.
    // `columns` gets only columns without such a driver, so no instance is in both lists.
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        auto* instance = doc.getElementAs<FamilyInstance>(id);
        if (instance->getCurveDriver())
            framing.append(instance);
        else if (instance->getStructType() == StructuralType::Column)
            columns.append(id);
    }
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    // Joining needs both kinds of member and the module, which may not be there. In that case the
    // document stays as it is.
    if (framing.empty() || columns.empty() || !module)
        return;
    // Built once from all framing and shared by the calls for every column.
    StructChangedElems changed(framing);
    for (ElementId id : columns) {
        // The call wants places for these results, but nothing here reads them. They start afresh
        // for each column, so nothing carries over from the one before.
        bool isChanged = false;
        kvo::Set<EndInfo> joinedEnds;
        module->joinStructuralEnd(&doc, ElemRecAccess(&doc, id), changed, &isChanged, &joinedEnds, nullptr);
    }
});

static void measureEndsOfBrace(FamilyInstance& instance) {
    FamInstCurveDriver* driver =
        instance.getStructType() == StructuralType::Brace ? instance.getFamInstCurveDriverForWrite() : nullptr;
    // Reached with null for everything but braces, so other instances aren't touched.
    if (!driver)
        return;
    instance.preTouch();
    for (int end = 0; end < 2; ++end)
        driver->updateDistanceRatioInformation(&instance, end);
}
static const Upgrade kBraceEnds("UpgradeBracePositionInformation", 944, measureEndsOfBrace);
// The same function is registered twice, so it has to cope with a brace that it has already
// measured.
static const Upgrade kFreeBraces("tieBracesToLevels", ReleaseVersion::Release11, "8f0c6a52-3d1e-4b7c-9a64-2e5d71c0b3fa",
                                 measureEndsOfBrace);

// Ends that rest on a support other than a wall extend over it.
static const Upgrade kBeamExtensions("UpdateBeamExtensionFlags", 2009, [](FamilyInstance& instance) {
    const FamInstCurveDriver* driver =
        instance.getStructType() == StructuralType::Beam ? instance.getFamInstCurveDriver() : nullptr;
    // The null check sits in the loop condition: without a driver, as for anything but a beam,
    // there are no turns. Each end is judged by itself, so one end may be extended and the other
    // not.
    for (int end = 0; driver && end < 2; ++end)
        if (driver->getSupport(end) == 1 && !driver->isAttachedToWall(&instance, end, nullptr)) {
            // The flag has to be set before the end is updated, or the update would still work
            // with the old flag.
            DLLAccess_Trussel::getInstance().setBeamEndExtended(&instance, end, true);
            DLLAccess_Trussel::getInstance().updateBeamEnd(&instance, end);
        }
});

// ---- Shapes --------------------------------------------------------------------------------------------------------

static const Upgrade kFixBeams("FixBeams", 592, [](FamilyInstance& instance) {
    // The test is for a curve driver and not for the structural type, so braces and other
    // curve-driven instances are included.
    if (!instance.getCurveDriver())
        return;
    // Computes nothing itself; it only marks the sketch plane, the insertion parameter and the
    // elevation as touched.
    instance.markAtomTouched(AtomType::CurveSketchPlane);
    instance.markAtomTouched(AtomType::Param, INSTANCE_STRUCT_INSERTION_PARAM);
    instance.markAtomTouched(AtomType::Elevation);
});

static const Upgrade kDragHandles("UpdateGRepToRemoveDragHandleForSlantedColumn", 2314, [](FamilyInstance& instance) {
    if (instance.isSlantedColumn())
        instance.markAtomTouched(AtomType::Finish);
});

static void remakeCoping(FamilyInstance& instance) {
    // Marks the generator of each coping step, not the whole geometry, so other kinds of cut are
    // left out.
    for (const CutPairGStep* step : CutPairGStep::getAllCutPairSteps(&instance))
        if (step->isCoping())
            instance.markAtomTouched(AtomType::GeomStep, step->getGeneratorId());
}
static const Upgrade kCoping("RegenCoping", ReleaseVersion::Release4, "DFDFD017-6D74-4EC4-8CB2-6F9CE39630ED",
                             remakeCoping);

// ---- Values --------------------------------------------------------------------------------------------------------

static const Upgrade kUsages("UpgradeBraceBeamStructUsageParam", 1005, [](FamilyInstance& instance) {
    using Usage = StructuralInstanceUsage;
    // Beams lose only the usage Brace, which becomes Other; a beam with BraceOther keeps it.
    // Braces keep Other, Brace and BraceOther, and any other usage becomes Brace.
    const Usage::Enum usage = instance.getStructUsage();
    if (instance.getStructType() == StructuralType::Beam && usage == Usage::Brace)
        instance.setStructUsage(Usage::Other);
    else if (instance.getStructType() == StructuralType::Brace && usage != Usage::Other && usage != Usage::Brace &&
             usage != Usage::BraceOther)
        instance.setStructUsage(Usage::Brace);
});

// ---- Planes --------------------------------------------------------------------------------------------------------

namespace {

// Braces used to share the plane that they were drawn on. Creates a separate plane for each, in the same position, and
// deletes planes that were used by a single brace.
void splitBracePlanes(ADocument& doc) {
    // The work takes two passes. The first decides which planes go while all braces still have
    // their old ones; the second replaces them. In a single pass, a plane shared by braces A and B
    // would seem to belong to B alone once A had its new one.
    Arr<FamilyInstance*> braces;
    Arr<ElementId> unused;
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        auto* brace = doc.getElementAs<FamilyInstance>(id);
        const ElementId planeId = brace->getAssocSketchPlaneId();
        // The assertion comes last, so it is reached only for braces with a valid plane id, and
        // other instances don't set it off.
        if (brace->getStructType() != StructuralType::Brace || !planeId.isValid() ||
            !A_ASSERT(doc.getElementAs<SketchPlane>(planeId)))
            continue;
        braces.append(brace);
        // The brace must be the only child. If P has the children {A, B}, it equals neither {A}
        // nor {B} and is kept; a dependent element of another kind keeps it too.
        if (ElemDepFunctions::getChildren(&doc, planeId) == Arr<ElementId>{id})
            unused.append(planeId);
    }
    for (FamilyInstance* brace : braces) {
        const auto* old = doc.getElementAs<SketchPlane>(brace->getAssocSketchPlaneId());
        Plane plane;
        if (!A_ASSERT(old->getRestrictedPlaneRefAccess().getPlaneFromPlaneRef(&doc, &plane) == Err_Success)) {
            // This brace stays on its old plane, so the plane must not be deleted below, or the
            // brace would go with it as its child.
            unused.remove(old->getId());
            continue;
        }
        // The new plane takes over the frame of the old one, so the brace keeps its position.
        brace->storeAssocSketchPlaneId(
            doc.addElement(new SketchPlane(&doc, Owner<PlaneRef>(new DummyPlaneRef(plane.getFrame())), ElementId())));
        brace->markAtomTouched(AtomType::CurveSketchPlane);
    }
    // Has to come last, after the braces have moved to their new planes, because children are
    // deleted along with a plane.
    doc.deleteElementsAndChildren(unused);
}

}  // namespace

static const Upgrade kBracePlanes("UpgradeBraceSketchPlane", 943, splitBracePlanes);
// Registered a second time with another number. A brace that already has a plane to itself then
// gets a new copy in the same place, and the earlier one is deleted if nothing else depends on it.
static const Upgrade kBracePlanesAgain("UpgradeBraceSketchPlane", 1027, splitBracePlanes);
