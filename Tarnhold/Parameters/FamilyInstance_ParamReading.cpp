// What the parameters of an instance say. Most built-in ones are worked out from where it stands and from its shape.
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kernova/Sketches/Sketch.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ResourceId.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/GBRep.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using Value = Owner<ParameterValue>;  // null: not this source's parameter

// The C++ type of the argument decides what kind of value is stored: give(0) hands ParamStorage an
// int, give(total) a double. Turning a literal 0 into 0.0 would therefore change the kind of the
// parameter, not just how it is written.
template <class T>
Value give(const T& value) {
    return ParameterValue::create(ParamStorage(value));
}
// A refused value is not null, it carries an error. getParameterValueImpl returns the first
// non-null value that the readers below hand it, so a refusal ends the search, while an empty
// Value lets the next source try.
Value refuse(Err err) { return Value(new SpecialParameterValue(err)); }
// The value is taken by reference, so a call in the first argument may fill the variable passed as
// the second. readLength relies on this with rounded: it is read only in the body, after the call
// has written it, whichever argument is evaluated first.
template <class T>
Value giveUnless(Err err, const T& value) {
    return err ? refuse(err) : give(value);
}

// ---- Shape -------------------------------------------------------------------------------------------------------

const Element* getShapeOwner(const FamilyInstance& instance) {
    // An instance without a shape of its own is measured by its computed symbol. That can be null,
    // so callers test the result before they use it. The cast gives both branches of the
    // conditional one pointer type.
    return instanceHasOwnGeometry(&instance) ? static_cast<const Element*>(&instance) : instance.getComputedSymbol();
}

// Hands the visitor the solids that show in a 3D view at the given detail level, leaving out what
// is not Geometry and what has a non-zero display code. Nothing is returned; callers collect their
// results in variables that the visitor captures.
template <class Visit>
void visitSolids(const Element& owner, int detailLevel, Visit&& visit) {
    const GFilterTestData view(ViewType::ThreeD, nullptr, nullptr, false, detailLevel);
    Arr<const GBRep*> solids;
    GRepAccessSetter::parseForGeometries(&owner, &solids, &view);
    for (const GBRep* solid : solids)
        if (const auto* geometry = asKindOf<const Geometry>(solid); geometry && !geometry->getDisplayCode())
            visit(*geometry);
}

// The coarser views may leave out solids; the first that shows any counts.
Value readVolume(const FamilyInstance& instance) {
    const Element* owner = getShapeOwner(instance);
    // Levels are tried from 1 to 3 and never added together: if level 1 comes to 0 and level 2 to
    // 4.0, the result is 4.0 and level 3 is not looked at. A null owner or one without a GRep
    // skips the loop and ends in Err_Failure.
    for (int detailLevel = 1; owner && owner->getGRep() && detailLevel <= 3; ++detailLevel) {
        double total = 0.0;
        visitSolids(*owner, detailLevel, [&](const Geometry& solid) {
            // A volume below the tolerance, and so also a negative one, adds nothing.
            const double volume = solid.computeVolume();
            if (volume >= kVecTolerance)
                total += volume;
        });
        if (total >= kVecTolerance)
            return give(total);
    }
    return refuse(Err_Failure);
}

// The plane in which an in-place family was drawn.
std::optional<Plane> getDrawingPlane(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    // For other families there is no drawing plane, and readFaceArea then leaves out no face on
    // that account.
    if (!family || !family->isInPlace())
        return std::nullopt;
    const ADocument* doc = family->getDocument();
    // The first sketch in the family's contents that has a sketch plane decides; later ones are
    // not looked at.
    for (const ElementId id : family->getContents().getIds())
        if (const auto* sketch = doc->getElementAs<Sketch>(id))
            if (const SketchPlane* plane = sketch->getSketchPlane())
                return Plane(plane->getZVector(), plane->getOrigin());
    return std::nullopt;
}

// Footings count the faces on which they stand; everything else is seen from both sides, and counts half.
Value readFaceArea(const FamilyInstance& instance) {
    // The cosine of this angle is about 0.865. A footing's face counts when its normal leans less
    // than 30.1 degrees from straight down: a normal with z = -0.9 passes, one with z = -0.8 does
    // not.
    constexpr double flatEnough = 0.5253441048502927;  // 30.1 degrees
    const Element* owner = getShapeOwner(instance);
    if (!owner)
        return refuse(Err_Failure);
    // Null rather than a refusal, so for a shape owner without a GRep the search goes on to the
    // family's stored parameters. Having no shape owner at all is a failure and ends it.
    if (!owner->getGRep())
        return Value();
    const bool isFooting = instance.getStructType() == StructuralType::Footing;
    const std::optional<Plane> drawnIn = getDrawingPlane(instance);
    double total = 0.0;
    visitSolids(*owner, 1, [&](const Geometry& solid) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face& face = *solid.getFace(i);
            XYZ normal;
            // With a drawing plane, faces that lie in it are left out, and so are faces without a
            // surface. The null test must come first, because the comparison dereferences the
            // surface.
            if (drawnIn && (!face.getSurface() || surfacesAreCoincident(*face.getSurface(), *drawnIn)))
                continue;
            // Halving makes the two sides of a thin solid count once. A box of 2 by 3 by 0.1 has
            // 12 on its two large faces and 1 on its edges, which gives 6.5. Footing faces count
            // in full, but one whose normal cannot be evaluated is skipped.
            if (!isFooting)
                total += 0.5 * face.getArea();
            else if (!face.evaluateAtCenterOfEnvelope(nullptr, &normal) && -normal.z > std::cos(flatEnough))
                total += face.getArea();
        }
    });
    return total > kVecTolerance ? give(total) : refuse(Err_Failure);
}

// Goes from the most specific answer to the most general: the element's own value for a part of
// another component, the area of a pattern tile, width times height of a panel, and last the sum
// over the faces. The caller has already asked the base class for ofElement.
Value readArea(const FamilyInstance& instance, const Value& ofElement) {
    if (instance.getSuperInstanceId().isValid() && ofElement && ofElement->isDouble())
        return give(ofElement->asDouble());
    if (const auto* tile = asKindOf<const TilePatternTileInstFamRef>(instance.getFamilyRef(0)))
        return give(tile->getTileArea(instance.getDocument()));
    // These go through the whole parameter lookup again, under other ids than the area, and so can
    // end in readPanelSize. Both sizes must exceed the tolerance; a panel of 2 by 3 gives 6, while
    // one of 2 by 0 is measured by its faces.
    const Value width = instance.getParameterValue(CURTAIN_WALL_PANELS_WIDTH);
    const Value height = instance.getParameterValue(CURTAIN_WALL_PANELS_HEIGHT);
    if (width && height && width->asDouble() > kVecTolerance && height->asDouble() > kVecTolerance)
        return give(width->asDouble() * height->asDouble());
    return readFaceArea(instance);
}

// All faces that are not upright must slope alike.
Err getInPlaceRoofSlope(const FamilyInstance& instance, double* slope) {
    const Family* family = instance.getFamInstFamily();
    const Element* owner = getShapeOwner(instance);
    if (!family || !family->isInPlace() || !isRoofFamilyInstance(&instance) || !owner)
        return Err_NotFound;
    // Angles lie between 0 and pi, so a negative number can stand for "no face yet".
    double common = -1.0;
    bool isEqual = true;
    visitSolids(*owner, 3, [&](const Geometry& solid) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face& face = *solid.getFace(i);
            // One face that is not a plane settles the matter: isEqual is only ever narrowed with
            // &&, so no later face can make it true again.
            const auto* plane = asKindOf<const Plane>(face.getSurface());
            if (!plane) {
                isEqual = false;
                continue;
            }
            // The normal is flipped for a reversed face, so the angle is measured between the
            // outward direction and straight up. Rounding can push z slightly past 1, where acos
            // would give NaN; the clamp prevents that.
            const double angle =
                std::acos(std::clamp((face.isReversed() ? -1.0 : 1.0) * plane->getNorm().z, -1.0, 1.0));
            // Upright faces and those that look down are passed over, so the underside of the roof
            // does not have to match its top.
            if (angle > M_PI_2 - kVecTolerance)
                continue;
            // The first face sets the angle, and each later one is compared with the face before
            // it. Two faces at 45 degrees give a slope of 1; one at 45 and one at 30 give
            // Err_NotFound.
            isEqual = isEqual && (common < 0.0 || almostEqual(common, angle));
            common = angle;
        }
    });
    // The output is written only on success. No counted face at all is treated like unequal ones.
    if (!isEqual || common < 0.0)
        return Err_NotFound;
    *slope = std::tan(common);
    return Err_Success;
}

Value readLength(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    if (isBetweenLevels(instance) && !instance.isCurveDrivenColumn()) {
        // Reference 0 is the base and reference 1 the top, for the levels and for the offsets
        // alike.
        const auto* base = doc->getElementAs<Level>(instance.getRefId(0));
        const auto* top = doc->getElementAs<Level>(instance.getRefId(1));
        if (!base || !top)
            return refuse(Err_Failure);
        // With the base at 0 and offset 1, and the top at 10 and offset -0.5, the length is |10 -
        // 0.5 - 0 - 1| = 8.5. The absolute value keeps it positive when the two ends are swapped.
        return give(std::abs(top->getElevation() + instance.getRefLevelOffset(1) - base->getElevation() -
                             instance.getRefLevelOffset(0)));
    }
    double rounded = 0.0;
    // This driver is asked before the general one because it supplies a rounded length. If it
    // reports an error, that error is the answer and the general driver is not tried.
    if (const FamInstCurveDriver* framing = instance.getFamInstCurveDriver())
        return giveUnless(framing->getRoundedLength(&instance, &rounded), rounded);
    const GenFamInstCurveDriver* driver = instance.getGenFamInstCurveDriver();
    return driver && driver->getCurve() ? give(driver->getLength()) : refuse(Err_Failure);
}

// ---- Lights ------------------------------------------------------------------------------------------------------

// Whether the coefficient comes from the type's photometric file: a plain name in the folder of such files.
Value readIsUtilizationComputed(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    if (!type)
        return Value();
    const Value cache = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE);
    // A filled cache is enough, whatever the file name says. Null leaves the answer to the later
    // sources, whereas give(0) at the end settles it as "not computed".
    if (!getErrFromParameterValue(cache) && !cache->asString().empty())
        return Value();
    const Value name = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE);
    return !getErrFromParameterValue(name) && hasPhotometricFile(name->asString()) ? Value() : give(0);
}

// Until somebody sets it, that of a lamp with a photometric file follows from the room in which it hangs, in the last
// phase in which there is the lamp.
Value readUtilization(const FamilyInstance& instance) {
    const Value isComputed = instance.getParameterValue(LIGHT_UTILIZATION_COEFFICIENT_COMPUTED);
    // A readable flag other than 1 returns null, so the coefficient comes from a later source
    // instead of from the room.
    if (!getErrFromParameterValue(isComputed) && isComputed->asInteger() != 1)
        return Value();
    constexpr ElementId mainModel(-1);
    const ADocument* doc = instance.getDocument();
    const ElementId phase = AllProjectPhases::getLastPhaseOf(instance);
    // Without a last phase, a demolished lamp has no point in time at which to look for its room.
    if (!phase.isValid() && instance.getDemolishedPhaseId().isValid())
        return refuse(Err_NoValue);
    const ElementId room =
        instance.getRoomId(RoomRelationType::Containing, ElementId(), phase, ElementId(), mainModel, nullptr, nullptr);
    double coefficient = 0.0;
    return DLLAccess_Zonara::getInstance().computeUtilization(doc->getElement(room), &instance, &coefficient)
               ? give(coefficient)
               : refuse(Err_NoValue);
}

// Chooses the reader by id. Null means that the id is not one of these, or that its reader left it
// open; either way the search goes on.
Value readBuiltIn(const FamilyInstance& instance, ElementId id) {
    if (id == LIGHT_UTILIZATION_COEFFICIENT_COMPUTED)
        return readIsUtilizationComputed(instance);
    if (id == LIGHT_UTILIZATION_COEFFICIENT)
        return readUtilization(instance);
    if (id == HOST_VOLUME_COMPUTED)
        return readVolume(instance);
    if (id == INSTANCE_LENGTH_PARAM)
        return readLength(instance);
    if (id == ROOF_SLOPE) {
        double slope = 0.0;
        const Err err = getInPlaceRoofSlope(instance, &slope);
        // Even Err_NotFound becomes a refusal here, so for an instance that is no in-place roof
        // the search for ROOF_SLOPE ends at this point.
        return giveUnless(err, slope);
    }
    if (id == ELEM_TYPE_LABEL)
        return ElemTypeLabelUtil::getParameterValue(&instance);
    if (id == CURTAIN_WALL_PANEL_HOST_ID)
        return give(instance.getHostId());
    return Value();
}

Value readPanelSize(const FamilyInstance& instance, ElementId id) {
    const bool isWidth = id == CURTAIN_WALL_PANELS_WIDTH || id == FAMILY_WIDTH_PARAM;
    const bool isPanelParam = id == CURTAIN_WALL_PANELS_WIDTH || id == CURTAIN_WALL_PANELS_HEIGHT;
    const bool isLength = id == CURVE_ELEM_LENGTH && isMullion(&instance);
    const bool isFamilyParam = id == FAMILY_WIDTH_PARAM || id == FAMILY_HEIGHT_PARAM;
    // The two panel parameters are answered for whatever instance is asked, the general family
    // width and height only for curtain panels, and the curve length only for mullions.
    if (!isPanelParam && !isLength && !(isFamilyParam && isCurtainPanel(&instance)))
        return Value();
    double width = 0.0, height = 0.0;
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    // The length of a mullion comes back in the width, which is why isLength picks the same
    // variable as isWidth.
    return grids.getPanelSize(&instance, &width, &height) ? give(isWidth || isLength ? width : height)
                                                          : refuse(Err_Failure);
}

}  // namespace

// Asks one source after another and stops at the first that gives an answer. Sources differ in
// which errors count as one, so moving a block changes results and not only speed.
Owner<ParameterValue> FamilyInstance::getParameterValueImpl(ElementId id) const {
    if (m_oFamInstSpec) {
        Value value = m_oFamInstSpec->getParameterValue(id);
        // Success and Err_NotApplicable are final here; after any other error the search goes on
        // as if the parameter were unknown.
        const Err err = getErrFromParameterValue(value);
        if (!err || err == Err_NotApplicable)
            return value;
    }
    if (m_oFamInstUserData) {
        Value value = m_oFamInstUserData->getParameterValue(this, id);
        const Err err = getErrFromParameterValue(value);
        if (!err || err == Err_NotAvailableNow)
            return value;
    }
    if (const InstanceParam* param = InstanceParam::find(id))
        if (Value value = param->read(*this))
            return value;
    if (Value value = readBuiltIn(*this, id))
        return value;
    if (Value value = readPanelSize(*this, id))
        return value;
    // The base class is asked early for this id alone, because readArea prefers its value for
    // parts of another component.
    if (id == HOST_AREA_COMPUTED)
        if (Value value = readArea(*this, InsertableInst::getParameterValueImpl(id)))
            return value;

    ParamStorage stored;
    const Err err = getInstanceParam(this, id, &stored);
    if (!err)
        return ParameterValue::create(stored);
    // Err_NotApplicable means that the family does not define the parameter. Other errors belong
    // to one that it does define, and they are reported instead of being hidden by a later source.
    if (err != Err_NotApplicable)
        return refuse(err);
    for (const FamilyRef* ref : m_refs) {
        Value value = ref ? ref->getParameterValue(this, id) : Value();
        if (getErrFromParameterValue(value) != Err_NotFound)
            return value;
    }
    Value value = InsertableInst::getParameterValueImpl(id);
    // The driving point is looked up only when the base class has no usable value.
    const PointElement* point =
        getErrFromParameterValue(value) ? AdaptiveInstParamUtils::getDrivingPoint(this) : nullptr;
    // A local inside a conditional expression is not moved implicitly on return, hence the
    // std::move.
    return point ? point->getParameterValue(id) : std::move(value);
}
