// Places an instance with a single call, in a view or on a picked face. On failure, everything created so far is
// deleted.
#define A_SOURCE "Elem\\FamInstCreation"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/FamilyInstanceCreationValidation.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "Types/FamilySymbol.h"

#include <initializer_list>

using PlacementType = FamilyPlacementType;

// ---- The picked face -------------------------------------------------------------------------------------------

namespace {

// `trf` maps the face's coordinates to the model's.
const Face* getPickedFace(const ADocument* doc, const Pick& pick, Trf* trf) {
    // A null document gives a null element, so the test below covers it together with an id that
    // leads to no element.
    const Element* element = doc ? doc->getElement(pick.getElemId()) : nullptr;
    GeomRef ref;
    if (!element || !element->convertPickToGeomRef(pick, &ref))
        return nullptr;
    // The result is null if the pick leads to something other than a face, so callers must test it
    // before they use `trf`.
    return asKindOf<Face>(getGNodeFromGeomRef(element, ref, trf));
}

// Takes the point into the face's coordinates with the inverse of `trf`, finds the surface
// parameters there, and maps the normal at those parameters back to the model. `projectPntToSurf`
// and `evaluate` return an error, so a true value means failure. The caller may use `normal` only
// if this returns true.
bool getPickedFaceNormal(const ADocument* doc, const Pick& pick, const XYZ& point, XYZ* normal) {
    Trf trf;
    UV uv;
    const Face* face = getPickedFace(doc, pick, &trf);
    if (!face || face->projectPntToSurf(trf.invert().mapPoint(point), &uv) || face->evaluate(uv, nullptr, normal))
        return false;
    *normal = trf.mapVector(*normal);
    return true;
}

}  // namespace

// Adds a sketch plane on the picked face to the document and keeps its id for the instance to be
// created. The caller has to delete the plane, which `placeOnFace` does. Null means that nothing
// was added, for instance because the face isn't flat; `createPointBasedInstanceOnFace` then tries
// `setCurvedFacePick`.
SketchPlane* FreeInstCreator::createTempSketchPlane(const Pick* pick) {
    if (!accepts({PlacementType::WorkPlaneBased, PlacementType::CurveBased, PlacementType::CurveBasedDetail},
                 "QX_FIC1 validation failed"))
        return nullptr;
    const Element* element = pick ? m_pDoc->getElement(pick->getElemId()) : nullptr;
    GeomRef face;
    if (!element || !element->convertPickToGeomRef(*pick, &face))
        return nullptr;
    Owner<PlaneRef> ref = newGeomOnPlaneRef(face);
    Plane found;
    // Only the error matters here, not the plane found. The test has to come before the reference
    // is moved into the new sketch plane.
    if (!ref || ref->getPlane(m_pDoc, &found))
        return nullptr;
    auto* plane = new SketchPlane(m_pDoc, std::move(ref), ElementId());
    // The flag has to be set while the plane is still outside the document, so this can't move
    // below `addElement`.
    plane->setTransientBeforeAddingToDocument();
    m_sketchPlaneId = m_pDoc->addElement(plane);
    return plane;
}

// The counterpart of `createTempSketchPlane` for faces without a plane: a driver ties the instance
// to a point on the face. It takes work plane-based families but no curve-based ones, which is why
// `createLineBasedInstanceOnFace` has no such fallback.
Err FreeInstCreator::setCurvedFacePick(const Pick* pick, const XYZ& point) {
    if (!accepts({PlacementType::WorkPlaneBased}, "QX_FIC1 validation failed"))
        return Err_InvalidInput;
    if (!pick) {
        A_WARN_SEVERITY(5, "QX_FIC1 validation failed");
        return Err_InvalidInput;
    }
    m_oPointOnFaceDriver.reset(new PointOnFaceDriver(PointOnFaceDriverType::Placed, ElementId(), true, true));
    if (m_oPointOnFaceDriver->setData(m_pDoc, *pick, point, nullptr, false, nullptr))
        return Err_Failure;
    // Set only once the driver has accepted the face and the point.
    m_canMoveInPlane = false;
    return Err_Success;
}

// ---- What can be placed ----------------------------------------------------------------------------------------

namespace {

FamilyPlacementType::Enum getPlacementType(const ADocument* doc, ElementId symbolId) {
    // A missing document and an id that isn't a symbol's both arrive as null, so
    // `getFamilyPlacementType` alone decides what they count as.
    return FreeInstCreator::getFamilyPlacementType(doc ? doc->getElementAs<FamilySymbol>(symbolId) : nullptr);
}

RejectedViewRules allowOnly(std::initializer_list<ViewType::Enum> allowed) {
    RejectedViewRules rules;
    // Starts with every type rejected and then clears the bits of the allowed ones, so a view type
    // that isn't listed stays rejected. With only `Sheet` in the list, the bit of `Sheet` becomes
    // false and that of `FloorPlan` stays true.
    rules.rejectAllViewTypes();
    for (const ViewType::Enum type : allowed)
        rules.setBit(type, false);
    return rules;
}

}  // namespace

RejectedViewRules FamilyInstanceCreationValidation::getRejectedViewRulesForAnnotationCreation() {
    return allowOnly({ViewType::FloorPlan, ViewType::CeilingPlan, ViewType::Section, ViewType::Sheet,
                      ViewType::Drafting, ViewType::Legend});
}

// Unlike annotations, detail components are not allowed on sheets.
RejectedViewRules FamilyInstanceCreationValidation::getRejectedViewRulesForDetailComponentCreation() {
    return allowOnly(
        {ViewType::FloorPlan, ViewType::CeilingPlan, ViewType::Section, ViewType::Drafting, ViewType::Legend});
}

bool FreeInstCreator::isValidFor2dInstanceAtPoint(const ADocument* doc, ElementId symbolId) {
    return getPlacementType(doc, symbolId) == PlacementType::ViewBased;
}

bool FreeInstCreator::isValidForPointBasedInstanceOnFace(const ADocument* doc, ElementId symbolId) {
    return getPlacementType(doc, symbolId) == PlacementType::WorkPlaneBased;
}

bool FreeInstCreator::isValidForLineBasedInstanceOnFace(const ADocument* doc, ElementId symbolId) {
    // What `isCurveBased` accepts must also be in the list in `createTempSketchPlane`. Otherwise a
    // family would pass this check and then fail for want of a plane.
    return isCurveBased(getPlacementType(doc, symbolId));
}

bool FreeInstCreator::isRefDirValidForPointBasedInstanceOnFace(const ADocument* doc, const Pick& pick, const XYZ& point,
                                                               const XYZ& direction) {
    XYZ normal;
    // Rejects a direction only if it is known to be parallel to the normal, since it then has no
    // part along the face to turn the instance by. For the normal (0, 0, 1), the direction (0, 0,
    // 1) is rejected, while (1, 0, 0) and (1, 0, 1) pass. If no normal can be found, the direction
    // passes and the later steps decide.
    return !getPickedFaceNormal(doc, pick, point, &normal) || !vecsAreParallelApprox(direction, normal);
}

bool FreeInstCreator::isLineValidForLineBasedInstanceOnFace(const ADocument* doc, const Pick& pick, const GLine* line) {
    Trf trf;
    const Face* face = getPickedFace(doc, pick, &trf);
    const auto* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    // Compares directions: with the normal (0, 0, 1), a line along (1, 0, 0) passes and one along
    // (0, 0, 1) doesn't. The tangent at 0.0 will do, because a straight line has the same one
    // everywhere. A null line and a curved face are refused here too.
    return line && plane && vecsAreOrthogonal(line->getTangent(0.0), trf.mapVector(plane->getNorm()));
}

bool FreeInstCreator::areViewAndSymbolCompatibleFor2dInstanceAtPoint(const DBView* view, ElementId categoryId) {
    // A null view counts as `None`, which isn't among the allowed types, so the answer is false
    // for it.
    const int type = view ? view->getViewType() : ViewType::None;
    if (categoryId == OST_TitleBlocks)
        return type == ViewType::Sheet;
    using Validation = FamilyInstanceCreationValidation;
    const RejectedViewRules rules = categoryId == OST_DetailComponents
                                        ? Validation::getRejectedViewRulesForDetailComponentCreation()
                                        : Validation::getRejectedViewRulesForAnnotationCreation();
    // The range is tested first, so that `getBit` isn't asked about a value outside it.
    return RejectedViewRules::viewTypeIsInRange(type) && !rules.getBit(type);
}

// ---- Placing ---------------------------------------------------------------------------------------------------

namespace {

Err refuse(const char* warning) {
    A_WARN(warning);
    return Err_InvalidInput;
}

// Returns the instance to the caller, or deletes it if there was an error.
Err handOver(ADocument* doc, const WeakPointer<FamilyInstance>& instance, Err err, FamilyInstance** out) {
    // The weak pointer is empty if the instance was deleted on the way. That counts as a failure,
    // so success comes with an instance in `out`.
    if (!err && !instance)
        err = Err_Failure;
    if (err && instance)
        doc->deleteElementAndChildren(instance->getId());
    *out = err ? nullptr : instance.get();
    return err;
}

// The common end of both ways to place on a face. The creator must already have its face and its
// point or curve. With `suppressRegen`, neither regeneration nor joining takes place, and both are
// left to the caller.
Err placeOnFace(ADocument* doc, FreeInstCreator& creator, const SketchPlane* tempPlane, const char* label,
                FamilyInstance** out, bool suppressRegen) {
    creator.requestCopyParams(nullptr);
    WeakPointer<FamilyInstance> instance;
    Err err = creator.createFamilyInstance(&instance, FreeInstCreator::Transient);
    if (!err)
        err = FreeInstCreator::finishFamilyInstance(doc, instance, FreeInstCreator::Permanent, true);
    // Runs after an error as well, so the temporary plane doesn't stay behind. It is null for a
    // curved face.
    if (tempPlane)  // the instance has its own by now
        doc->deleteElementAndChildren(tempPlane->getId());
    if (!err && instance && !suppressRegen)
        err = doc->regenerate(RegenerateOptions(label));
    // Joining comes after regeneration and is skipped if that failed. An error in either makes
    // `handOver` delete the instance, although it is already permanent.
    if (!err && instance && !suppressRegen)
        err = DocumentJoinHandler::get(doc)->forceAutojoin();
    return handOver(doc, instance, err, out);
}

}  // namespace

Err FreeInstCreator::create2dInstanceAtPoint(ADocument* doc, const DBView* view, ElementId symbolId, const XYZ& point,
                                             FamilyInstance** out) {
    if (!A_ASSERT(out))
        return Err_InvalidInput;
    *out = nullptr;
    // The object needs a name to last until the function returns; an unnamed one would be
    // destroyed at the end of this statement.
    const EarlierCalls::Whole call(doc);
    if (!isValidFor2dInstanceAtPoint(doc, symbolId))
        return refuse("FreeInstCreator::create2dInstanceAtPoint: called with family of incorrect PlacementType");
    FreeInstCreator creator(doc, view, symbolId, true);
    creator.setInsertionPoint(point);
    creator.requestCopyParams(nullptr);
    WeakPointer<FamilyInstance> instance;
    Err err = creator.createFamilyInstance(&instance, Transient);
    // Turns the instance to the x direction of the view, as projected for the instance's rotation
    // axis. If there is no such projection, the instance keeps the direction it was created with.
    // This is done before the instance becomes permanent.
    if (!err && view) {
        XYZ axis, right;
        instance->getRotationAxis(&axis);
        if (getSketchGridOrCalloutXVecProjection(view, nullptr, axis, false, &right))
            instance->setRefDir(right);
    }
    if (!err)
        err = finishFamilyInstance(doc, instance, Permanent, true);
    return handOver(doc, instance, err, out);
}

Err FreeInstCreator::createPointBasedInstanceOnFace(ADocument* doc, const DBView* view, ElementId symbolId,
                                                    const Pick& pick, const XYZ& point, const XYZ& direction,
                                                    ElementId levelId, FamilyInstance** out, bool suppressRegen) {
    if (!A_ASSERT(out))
        return Err_InvalidInput;
    *out = nullptr;
    const EarlierCalls::Whole call(doc);
    if (!isValidForPointBasedInstanceOnFace(doc, symbolId))
        return refuse("FreeInstCreator::createPointBasedInstanceOnFace: called with family of incorrect PlacementType");
    if (!isRefDirValidForPointBasedInstanceOnFace(doc, pick, point, direction))
        return refuse("FreeInstCreator::createPointBasedInstanceOnFace: called with refDir incomparible with face");
    FreeInstCreator creator(doc, view, symbolId, true);
    creator.setInsertionPoint(point);
    creator.setRefDir(direction);
    const SketchPlane* plane = creator.createTempSketchPlane(&pick);
    // The curved face is tried only if there is no plane, so the creator gets one or the other.
    // Nothing has been added to the document if both fail.
    if (!plane && creator.setCurvedFacePick(&pick, point))
        return Err_Failure;
    creator.setLevelId(levelId);
    return placeOnFace(doc, creator, plane, "FreeInstCreator::createPointBasedInstanceOnFace", out, suppressRegen);
}

Err FreeInstCreator::createLineBasedInstanceOnFace(ADocument* doc, const DBView* view, ElementId symbolId,
                                                   const Pick& pick, const GLine* line, ElementId /*levelId*/,
                                                   FamilyInstance** out, bool suppressRegen) {
    if (!A_ASSERT(out))
        return Err_InvalidInput;
    *out = nullptr;
    const EarlierCalls::Whole call(doc);
    if (!isValidForLineBasedInstanceOnFace(doc, symbolId))
        return refuse("FreeInstCreator::createLineBasedInstanceOnFace: called with family of incorrect PlacementType");
    if (!isLineValidForLineBasedInstanceOnFace(doc, pick, line))
        return refuse("FreeInstCreator::createLineBasedInstanceOnFace: called with line not on the face");
    FreeInstCreator creator(doc, view, symbolId, true);
    const SketchPlane* plane = creator.createTempSketchPlane(&pick);
    if (!plane)
        return Err_Failure;
    // The creator gets a copy of its own, and the caller keeps its line. `line` can't be null
    // here, as the check above refuses that.
    creator.setCurve(line->copy().release());
    return placeOnFace(doc, creator, plane, "FreeInstCreator::createLineBasedInstanceOnFace", out, suppressRegen);
}
