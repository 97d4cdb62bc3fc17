// Decides which walls and structural members take part in join clean-up, and which elements count
// at an end. Material, category and solids settle whether a member takes part; the elements joined
// at an end are then filtered by height, dependency and participation. An end keeps its records in
// one of two kinds of geometry step, and the functions that read or update them handle both. A
// debug mode is the only shared state: it admits wood and also changes the detail level at which
// solids are searched.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/StructJoinCleanup.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryEnumerations.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinCuts.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
DebugModes::DebugMode s_woodToo("WoodJoinCleanup", DebugModeCategory::Behavior,
                                "Enable cleaning of structural wood joins like concrete");
}

// ---- Elements that take part ---------------------------------------------------------------------------------------

bool StructJoinCleanup::cleansLikeConcrete(StructuralMaterialType::Enum material) {
    return material == StructuralMaterialType::Concrete || (material == StructuralMaterialType::Wood && s_woodToo);
}

bool StructJoinCleanup::shouldHaveJoinGeometryCleaned(const Element* element) {
    // Walls are decided by their driver and type alone, whatever their material. Framing, columns
    // and foundations also have to pass the tests of material and solids.
    if (const auto* wall = asKindOf<VWall>(element))
        return wall->getCurveDriver() && !wall->hasCurtainWallType_();
    const auto* inst = asKindOf<FamilyInstance>(element);
    return inst && (inst->getCategoryId() == OST_StructuralFraming || isColumnOrFooting(inst)) &&
           cleansLikeConcrete(inst->structMaterial()) && hasSolidGeometryForJoinCleanup(inst);
}

GFilterTestData getJoinCleanupFilter() {
    return GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false,
                           s_woodToo ? ViewDetailLevel::Middle : ViewDetailLevel::Coarse);
}

static bool hasSolids(const FamilySymbol* type) {
    Arr<const Geometry*> solids;
    if (type && type->getGRep())
        parseForGeometry(type->getGRep(), getJoinCleanupFilter(), &solids, nullptr, Trf());
    return std::any_of(solids.begin(), solids.end(), [](const Geometry* solid) { return solid->hasFaces(); });
}

// While the type for a new length is still being created, its master is checked instead.
bool hasSolidGeometryForJoinCleanup(const FamilyInstance* inst) {
    if (!A_ASSERT(inst))
        return false;
    if (!inst->getComputedSymbol())
        return A_WARNED(false, "No Family Symbol");
    // With the debug mode on, wood passes even if neither type has faces. The master can't stand
    // in for a computed type that is missing altogether, as that has already failed above.
    return hasSolids(inst->getComputedSymbol()) || hasSolids(inst->getMasterFamilySymbol()) ||
           (s_woodToo && inst->structMaterial() == StructuralMaterialType::Wood);
}

bool isConcreteOrWoodForJoinCleanup(const FamilyInstance* inst) {
    return inst && StructJoinCleanup::cleansLikeConcrete(inst->structMaterial());
}

bool isColumnOrFooting(const Element* element) {
    const auto* inst = asKindOf<FamilyInstance>(element);
    return inst &&
           (inst->getCategoryId() == OST_StructuralColumns || inst->getCategoryId() == OST_StructuralFoundation);
}

bool usesLegacyStructJoinCleanup(const Element* element) {
    const auto* inst = asKindOf<FamilyInstance>(element);
    const FamInstCurveDriver* driver = inst ? inst->getFamInstCurveDriver() : nullptr;
    // Without a curve driver there is no version to compare, and the answer is no.
    return driver && driver->getVersion() < FamInstCurveDriver::kConcreteJoinVersion;
}

bool isMemberOfQualifyingGroup(const FamilyInstance* inst) {
    ElementId groupId;
    return inst->isElementGroupMember(false, &groupId) &&
           DLLAccess_Gathra::getInstance().keepsLegacyJoins(inst->getDocument()->getElement(groupId), true);
}

// ---- Steps of an end -----------------------------------------------------------------------------------------------

bool StructJoinCleanup::hasLegacyConcreteJoinGStep(const FamilyInstance* inst, int end) {
    return end == -1 ? AdjustEndGStep::hasAdjustEndGStep(inst, ElementId())
                     : AdjustEndGStep::getAdjustEndGStep(inst, end) != nullptr;
}

void StructJoinCleanup::getConcreteCleanupParticipants(const ADocument* doc, const FamilyInstance* inst, int end,
                                                       Arr<ElementId>* ids) {
    if (!doc || !inst || !isEnd(end) || !shouldHaveJoinGeometryCleaned(inst))
        return;
    const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(inst, end);
    // The older kind of step is read just for members with an older driver, and only if there is
    // no ConcreteJoinGStep, which takes precedence.
    const AdjustEndGStep* older =
        !step && usesLegacyStructJoinCleanup(inst) ? AdjustEndGStep::getAdjustEndGStep(inst, end) : nullptr;
    if (!step && !older)
        return;
    const EndInfoListRef records =
        step ? EndInfoListRef(step->getGeomJoined()) : EndInfoListRef(older->getGeomJoined());
    for (int i = 0; i < records.size(); ++i)
        if (const Element* other = doc->getElement(records[i].getElementId()); areCut(inst, other))
            ids->push_back(other->getId());
    if (!ids->empty())
        ids->push_back(inst->getId());
}

void StructJoinCleanup::updateJoinGStepsForSubstitution(FamilyInstance* inst, const Arr<Substitution>* substitutions) {
    if (!A_ASSERT(inst && substitutions))
        return;
    // The ends are handled separately, so one may have an AdjustEndGStep and the other a
    // ConcreteJoinGStep. An end with neither goes to ConcreteJoinGStep as well.
    for (int end = 0; end < 2; ++end)
        if (AdjustEndGStep::getAdjustEndGStep(inst, end))
            AdjustEndGStep::updateForSubstitution(inst, *substitutions, end);
        else
            ConcreteJoinGStep::updateForSubstitution(inst, *substitutions, end);
}

// ---- Elements that meet at an end ----------------------------------------------------------------------------------

bool isJoinedToCleanupPartnerAtEnd(const FamilyInstance* inst, int end) {
    const CDJoinInfo* join = nullptr;
    // If the join can't be read, the end counts as unjoined, without a look at its carriers.
    if (!A_ASSERT(inst) || !inst->getCurveDriver() || inst->getCurveDriver()->getConstControlJoinInfo(end, &join))
        return false;
    const ADocument* doc = inst->getDocument();
    for (const EndInfo& info : join->getMembers()) {
        const Element* other = doc->getElement(info.getElementId());
        const auto* member = asKindOf<FamilyInstance>(other);
        const auto* wall = asKindOf<VWall>(other);
        // A record of the member itself is skipped, since its material would match. Walls may
        // differ in material.
        if (info.getElementId() != inst->getId() &&
            ((wall && !wall->hasCurtainWallType_()) || (member && member->structMaterial() == inst->structMaterial() &&
                                                        StructJoinCleanup::shouldHaveJoinGeometryCleaned(member))))
            return true;
    }
    const std::array<ElementId, 2> carriers = inst->getCarriers(end);
    return std::any_of(carriers.begin(), carriers.end(),
                       [&](ElementId id) { return isColumnOrFooting(doc->getElement(id)); });
}

bool needsConcreteJoinCleanupAtEnd(const FamilyInstance* inst, int end) {
    if (!inst || !isEnd(end))
        return A_WARNED(false, "Bad arguments.");
    if (isJoinedToCleanupPartnerAtEnd(inst, end))
        return true;
    // Matters when the call above stopped before it reached the carriers, for example because the
    // join couldn't be read. Otherwise it has already found that no carrier is a column or
    // footing. The test here is stricter, as the carrier also has to take part.
    for (const ElementId id : inst->getCarriers(end))
        if (const Element* carrier = inst->getDocument()->getElement(id);
            isColumnOrFooting(carrier) && StructJoinCleanup::shouldHaveJoinGeometryCleaned(carrier))
            return true;
    return false;
}

// Whether one member continues the other. Steep members barely overlap in height there, so their sections are compared
// perpendicular to their common direction.
static bool continuesInto(const Element* element, int end, const Element* other, int otherEnd) {
    const std::pair<const Element*, int> members[] = {{element, end}, {other, otherEnd}};
    XYZ points[2], outward[2];
    for (int i = 0; i < 2; ++i) {
        const auto* inst = asKindOf<FamilyInstance>(members[i].first);
        if (!isEnd(members[i].second) || !inst || !inst->getFamInstCurveDriver() ||
            !getCurveDirectionAtEnd(inst, members[i].second, &outward[i], false) || vecUnit(&outward[i]))
            return false;
        points[i] = inst->getFamInstCurveDriver()->getCurve()->getEnd(members[i].second);
    }
    // Ends that face each other give a long difference: (1, 0, 0) - (-1, 0, 0) = (2, 0, 0). If
    // both point the same way it is zero and has no direction, so the members don't continue each
    // other.
    XYZ way = outward[0] - outward[1], upwards;
    if (vecDist(points[0], points[1]) > kJoinReach || vecUnit(&way))
        return false;
    // Takes the part of the z axis perpendicular to the common direction. For (0.6, 0, 0.8) that
    // is (-0.48, 0, 0.36), or (-0.8, 0, 0.6) at unit length.
    if (vecDecompose({0, 0, 1}, way, nullptr, &upwards) || vecUnit(&upwards))
        return true;  // both are vertical
    // Intersects the ranges of the two sections. If one spans -2 to 0 and the other -1.5 to 0.5,
    // low becomes -1.5 and high 0, and the shared 1.5 is compared with kJoinReach.
    double low = -1e30, high = 1e30;
    for (const auto& [member, itsEnd] : members) {
        double span[2] = {1e30, -1e30};
        // The four edges of the section, top and bottom on both sides, give its extent. If one of
        // them can't be had, the members count as not continuing each other.
        for (const auto vertical : {VCurveShiftDir::Top, VCurveShiftDir::Bottom})
            for (const auto horizontal : {HCurveShiftDir::Side1, HCurveShiftDir::Side2}) {
                Owner<GCurve> edge;
                if (member->getCurveDriver()->getCenterCurve(member, edge, vertical, horizontal))
                    return false;
                const double height = vecDot(edge->getEnd(itsEnd) - points[0], upwards);
                span[0] = std::min(span[0], height);
                span[1] = std::max(span[1], height);
            }
        low = std::max(low, span[0]);
        high = std::min(high, span[1]);
    }
    return high - low > kJoinReach;
}

Arr<EndInfo> getFilteredElemsAtControlJoin(const Element* element, int end, const JoinedElemsFilter& filter,
                                           bool* hasDropped) {
    Arr<EndInfo> joined, kept;
    if (hasDropped)
        *hasDropped = false;
    element->getCurveDriver()->getElemsAtControlJoin(end, &joined);
    for (const EndInfo& info : joined) {
        const Element* other = element->getDocument()->getElement(info.getElementId());
        // The element's own record is exempt from both height tests, but not from the test of
        // dependency. Participation is tested last, so that `hasDropped` isn't set for elements
        // that fail another filter as well.
        if (!other || (filter.atOneHeight && other != element && !doVerticalRangesOverlap(element, other)) ||
            (filter.overlappingInHeight && other != element && !elemsOverlapInHeight(element, other) &&
             !continuesInto(element, end, other, info.getEnd())) ||
            (filter.coexisting && !mayRelyOn(element, other)))
            continue;
        if (!filter.cleanedUp || StructJoinCleanup::shouldHaveJoinGeometryCleaned(other))
            kept.push_back(info);
        else if (hasDropped)
            *hasDropped = true;
    }
    return kept;
}

const EndInfo* findElement(const Arr<EndInfo>& infos, ElementId id) {
    // The result points into the array, so it's valid only until the array changes. If an element
    // is recorded twice, its first record is returned.
    const EndInfo* found =
        std::find_if(infos.begin(), infos.end(), [&](const EndInfo& info) { return info.getElementId() == id; });
    return found == infos.end() ? nullptr : found;
}

bool mayElementsIntersect(const Element* a, const Element* b) {
    Outline boxOfA, boxOfB;
    if (!a || !b || !a->getBBox(&boxOfA) || !b->getBBox(&boxOfB))
        return false;
    const double eps = TessEpsCntrl(0, 0).getVertexEps();
    // In height a mere touch isn't enough: if one box ends at z = 10 and the other starts there,
    // 10 + eps > 10 rules them out.
    if (!boxOfA.intersects(boxOfB, eps) || boxOfA.getMin().z + eps > boxOfB.getMax().z ||
        boxOfB.getMin().z + eps > boxOfA.getMax().z)
        return false;
    bool isDisjoint = false;
    // If the solids can't be compared, the elements count as intersecting, whereas a missing box
    // above counts as no intersection.
    return CleanPairGStep::areGRepsDisjoint(a, b, &isDisjoint) || !isDisjoint;
}

bool getCurveDirectionAtEnd(const Element* element, int end, XYZ* direction, bool intoMember) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve())
        return false;
    const GCurve* insertion = GeomPosUtil::getInsertionCurve(driver);
    *direction = (insertion ? insertion : driver->getCurve())->getTangent(end);
    // Tangents run from end 0 towards end 1, so they point into the member at end 0 and out of it
    // at end 1. With `intoMember`, end 1 gives true == true and is reversed, while end 0 stays as
    // it is. The length isn't normalized here; continuesInto does that itself.
    if ((end != 0) == intoMember)
        *direction = -*direction;
    return true;
}

double getAngleInPlan(const XYZ& a, const XYZ& b) {
    // Folds a full turn onto half of one: 270 degrees gives 180 - |270 - 180| = 90, the same as 90
    // degrees does.
    return std::numbers::pi - std::fabs(vecAngle2d(a, b) - std::numbers::pi);
}

int makeCurveLoopsFromCurves(const OwnerArr<GCurve>& curves, OwnerArr<CurveLoop>* loops) {
    return getCurveLoopsFromCurvesOLD({curves.begin(), curves.end()}, loops) ? -1 : loops->size();
}
