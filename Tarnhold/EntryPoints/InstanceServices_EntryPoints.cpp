// Queries on placed components for the views, rooms and exporters of other modules.
#define A_SOURCE "Elem\\FamInstServices"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Plane.h"
#include "Graphics/FamInstGRepCutVisitor.h"
#include "Graphics/PlanCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GInstance.h"
#include "Pictal/GRep.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostElementQuestion.h"
#include "Wallix/VWall.h"

using Access = DLLAccess_TarnholdImpl;

// ---- Hosts ----------------------------------------------------------------------------------------------------------

namespace {

// True only for the one element that the document's owner family names as its generic host. An
// element without a document, or in a document without an owner family, gives false.
bool isHostOfFamily(const Element& element) {
    const ADocument* doc = element.getDocument();
    const auto* family = doc ? doc->getElementAs<FamilyBase>(doc->getOwnerFamilyId()) : nullptr;
    return family && family->getGenericHostId() == element.getId();
}

}  // namespace

bool Access::testHostElementKind(const Element* element, int question) {
    // This covers all questions at once, so a null element never reaches the property test below,
    // which dereferences it.
    if (!element)
        return false;
    // The two casts are independent, and either may give null. Each case below therefore tests the
    // pointer it needs before calling through it.
    const auto* host = asKindOf<HostObj>(element);
    const auto* wall = asKindOf<VWall>(element);
    switch (question) {
        case HostElementQuestion::IsHost:
        case HostElementQuestion::IsHostToo:
            return host;
        case HostElementQuestion::TakesInserts:
            // A host that is not a wall takes inserts, and a wall does so only if it shouldn't
            // have a CG driver. An element that is no host at all can still qualify as the generic
            // host of the family being edited.
            return host ? !wall || !wall->shouldHaveCGDriver() : isHostOfFamily(*element);
        case HostElementQuestion::IsInfill:
            return host && host->isInfill_();
        case HostElementQuestion::IsHostPanel:
            return host && host->isHostPanel_();
        case HostElementQuestion::IsSubWall:
            return wall && wall->isSubWall_();
        case HostElementQuestion::IsStackedWall:
            return wall && wall->isStackedWall();
        case HostElementQuestion::IsCurtainWall:
            return wall && wall->hasCurtainWallType_();
    }
    // Each case above returns, so only a question value without a case gets here. A new question
    // needs its own case, otherwise it is answered with false.
    A_WARN("Not implemented");
    return false;
}

// ---- Graphics -------------------------------------------------------------------------------------------------------

void Access::cutFamilyInstanceGRep(const Element* element, const GenericCutterBase* cutter,
                                   GenericFaceFinisherBase* finisher, const GRep* graphics, const DBView* view,
                                   Owner<GRep>* cut) {
    // The cutter and finisher are dereferenced in the call, so they must be tested first. The view
    // is passed on untested and may be null. If anything is lacking, the caller's previous
    // graphics are replaced by null.
    const bool canBeCut = asKindOf<FamilyInstance>(element) && cutter && finisher && graphics;
    *cut = canBeCut ? FamInstGRepCutVisitor::cutGRep(element, *cutter, *finisher, graphics, view) : nullptr;
}

// Sorts the crossings by the direction in which the curve passes the plane. Both arrays are only
// appended to, so earlier contents remain.
void Access::getCutPlaneCrossingsOfCurve(const DBView* view, const GCurve* curve, Arr<XYZ>* alongNormal,
                                         Arr<XYZ>* againstNormal, const Element*) {
    // A null view or curve also leads to a null cutter. The check below thus covers all three, and
    // the view can be dereferenced there.
    const Owner<GenericCutterBase> cutter = view && curve ? view->getConstCutter() : nullptr;
    if (!cutter || view->getViewType() == ViewType::ThreeD)
        return;
    const Plane& plane = cutter->getPlanes()[0];  // the second plane is the far end of the view
    Arr<double> params;
    Arr<XYZ> points;
    intersectSurfWithCurve(plane, *curve, true, true, &params, &points);
    // Entries with the same index in both arrays describe one crossing. A tangent that isn't
    // parallel to the normal gives 0, and the point is dropped. The others are moved back by the
    // normal: with normal (0, 0, -1), a crossing at z = 4 is stored with z = 5, in the first array
    // if the curve runs downwards there.
    for (int i = 0; i < points.size(); ++i)
        if (const int sense = vecsAreParallel(curve->getTangent(params[i], false), plane.getNorm()))
            (sense > 0 ? alongNormal : againstNormal)->push_back(points[i] - plane.getNorm());
}

void Access::addInstanceGraphicsToGroup(GGroup* group, ElementId instanceId, const Trf& trf, int,
                                        const Element* element) {
    // The element only serves to find the document in which the instance id is looked up.
    const ADocument* doc = element ? element->getDocument() : nullptr;
    const auto* instance = doc ? doc->getElementAs<FamilyInstance>(instanceId) : nullptr;
    if (!group || !instance)
        return;
    Owner<GInstance> node(new GInstance(instance->getInstanceInfo()));
    node->concatTrf(trf);
    // The group takes ownership and the local pointer is empty afterwards, so the transform has to
    // be applied before this.
    group->attachSubNode(std::move(node));
}

bool Access::isCategoryShownInPlanProjection(const DBView* view, const ElemRecAccess& element) {
    // Without the leading colons, the name would find this member itself instead of the global
    // function.
    return ::isCategoryShownInPlanProjection(view, element.categoryId());
}

bool Access::hasCopyGeomToInstStep(const Element* instance, const Element* type) {
    // The type is only tested for its class. Whether it belongs to the instance isn't checked, and
    // the step is looked up from the instance alone.
    return asKindOf<FamilyInstance>(instance) && asKindOf<FamilySymbol>(type) &&
           CopyGeomToInstGStep::getCopyStep(instance);
}

bool Access::isInvisibleInstance(const Element* element) { return isInvisible(element); }

// ---- Positions and rooms --------------------------------------------------------------------------------------------

bool Access::isCenterReferenceOfColumn(const Element* element, const GeomRef& ref) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // Foundations are recognized by the category of the instance, so they pass even without a
    // computed type.
    if (!instance || !((type && type->isColumn()) || instance->getCategoryId() == OST_StructuralFoundation))
        return false;
    // A match on either axis is enough. An axis whose reference can't be obtained is skipped, and
    // the other one is still tried.
    for (int axis = 0; axis < 2; ++axis)
        if (GeomRef center; getCenterReference(instance, axis, &center) == Err_Success && center == ref)
            return true;
    return false;
}

bool Access::getInstanceOrigin(const Element* element, XYZ* origin) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    // Instances driven by a curve are refused, and the origin is then left unchanged.
    if (!instance || instance->getCurveDriver())
        return false;
    instance->getInstanceOrigin(origin);
    return true;
}

Err Access::flipFromToRoomIfPossible(Element* element) {
    auto* instance = asKindOf<FamilyInstance>(element);
    if (!instance)
        return Err_Failure;
    const EarlierCalls::Whole call(instance->getDocument());
    // If the instance has its own calculation points, they determine the rooms on both sides, so it must be flipped to
    // swap them.
    if (instance->hasRoomCalculationPoint() || instance->hasRoomFromToCalculationPoints())
        instance->flipY();
    else
        instance->flipFromToRoom();
    return Err_Success;
}

Err Access::getRoomIdForElement(const Element* element, int relation, ElementId option, ElementId phaseId,
                                ElementId viewId, ElementId designOptionId, ElementId* roomId, ElementId* otherId) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    if (!instance)
        return Err_Failure;
    // With a null room pointer, the call merely tests whether the element is an instance, and the
    // other id isn't filled either.
    if (roomId)
        *roomId = instance->getRoomId(static_cast<RoomRelationType::Enum>(relation), option, phaseId, viewId,
                                      designOptionId, nullptr, otherId);
    return Err_Success;
}

// ---- Families -------------------------------------------------------------------------------------------------------

Err Access::getProfileSymbolWithImproperTags(const ADocument* doc, ElementId typeId, const Element** type) {
    const auto* profile = doc->getElementAs<FamilySymbol>(typeId);
    if (!profile)
        return A_WARNED(Err_Failure, "No family symbol for profile id.");
    const Family* family = profile->getSymbolFamily();
    if (!family)
        return Err_Failure;
    family->dbgWarnIfNotLoadedFamily();
    // Failure is also the ordinary answer for a family whose tags are in order. The output is
    // written only on success.
    if (!family->hasImproperTags())
        return Err_Failure;
    *type = profile;
    return Err_Success;
}

Err Access::getDetailComponentInstanceIds(const Element* element, kvo::Set<ElementId>* ids) {
    const auto* family = asKindOf<Family>(element);
    if (!family)
        return Err_Failure;
    // Ids are added to what the set already holds. A family without detail components still gives
    // success, since failure only means that the element is no family.
    for (const auto& [id, index] : family->getContents()) {
        const auto* member = family->getDocument()->getElementAs<FamilyInstance>(id);
        if (member && member->getCategoryId() == OST_DetailComponents)
            ids->insert(id);
    }
    return Err_Success;
}
