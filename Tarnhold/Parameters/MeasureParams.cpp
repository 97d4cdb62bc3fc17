// Measured values of a component: its volume, area and length, the size of a panel, and the slope of a roof.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/TilePatternTileFamRef.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Sketches/Sketch.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/GBRep.h"
#include "Pictal/GFilterTestData.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;

// ---- Shape -------------------------------------------------------------------------------------------------------

const Element* getShapeOwner(const FamilyInstance& instance) {
    // An instance without geometry of its own is measured on its computed symbol. Callers test the
    // result for null.
    return instanceHasOwnGeometry(&instance) ? static_cast<const Element*>(&instance) : instance.getComputedSymbol();
}

// Calls `visit` for the solids found for a 3D view at the given detail level. Solids that aren't
// Geometry or that have a nonzero display code are passed over.
template <class Visit>
void visitSolids(const Element& owner, int detailLevel, Visit&& visit) {
    const GFilterTestData view(ViewType::ThreeD, nullptr, nullptr, false, detailLevel);
    Arr<const GBRep*> solids;
    GRepAccessSetter::parseForGeometries(&owner, &solids, &view);
    for (const GBRep* solid : solids)
        if (const auto* geometry = asKindOf<const Geometry>(solid); geometry && !geometry->getDisplayCode())
            visit(*geometry);
}

// Uses the first detail level that shows any solids, because coarse views may hide them.
Value readVolume(const FamilyInstance& instance) {
    const Element* owner = getShapeOwner(instance);
    // An owner that is null or has no representation ends the loop before the first pass, which
    // leads to the refusal below.
    for (int detailLevel = 1; owner && owner->getGRep() && detailLevel <= 3; ++detailLevel) {
        // Starts again at zero for each level, so a solid that appears at several levels isn't
        // counted twice.
        double total = 0.0;
        visitSolids(*owner, detailLevel, [&](const Geometry& solid) {
            const double volume = solid.computeVolume();
            // Tiny and negative volumes are left out, so they can't reduce the sum: 5.0 and -2.0
            // give 5.0.
            if (volume >= kVecTolerance)
                total += volume;
        });
        if (total >= kVecTolerance)
            return Param::give(total);
    }
    return Param::refuse(Err_Failure);
}

// The plane that an in-place family was drawn on.
std::optional<Plane> getDrawingPlane(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    if (!family || !family->isInPlace())
        return std::nullopt;
    const ADocument* doc = family->getDocument();
    // The first sketch that has a sketch plane decides. Later sketches in the family are not
    // looked at.
    for (const ElementId id : family->getContents().getIds())
        if (const auto* sketch = doc->getElementAs<Sketch>(id))
            if (const SketchPlane* plane = sketch->getSketchPlane())
                return Plane(plane->getZVector(), plane->getOrigin());
    return std::nullopt;
}

// For footings, the area of the bottom faces. For everything else, half the total, because each part has faces on both
// sides.
Value readFaceArea(const FamilyInstance& instance) {
    constexpr double flatEnough = 0.5253441048502927;  // 30.1 degrees
    const Element* owner = getShapeOwner(instance);
    if (!owner)
        return Param::refuse(Err_Failure);
    // No representation gives an empty value, while a missing owner above is a failure.
    if (!owner->getGRep())
        return Value();
    // Goes by the structural type. The function of the same name further down goes by the
    // category, so the two can differ for an instance.
    const bool isFooting = instance.getStructType() == StructuralType::Footing;
    const std::optional<Plane> drawnIn = getDrawingPlane(instance);
    double total = 0.0;
    visitSolids(*owner, 1, [&](const Geometry& solid) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face& face = *solid.getFace(i);
            XYZ normal;
            // In an in-place family, faces that lie in the drawing plane don't count, for footings
            // too. The null test has to come first because the surface is dereferenced right after
            // it. Without a drawing plane, no face is skipped here.
            if (drawnIn && (!face.getSurface() || surfacesAreCoincident(*face.getSurface(), *drawnIn)))
                continue;
            // The narrow edge faces are included: a 4 by 3 panel that is 0.1 thick has 24 + 1.4 of
            // surface and yields 12.7, not 12.
            if (!isFooting)
                total += 0.5 * face.getArea();
            else if (!face.evaluateAtCenterOfEnvelope(nullptr, &normal) && -normal.z > std::cos(flatEnough))
                total += face.getArea();
        }
    });
    return total > kVecTolerance ? Param::give(total) : Param::refuse(Err_Failure);
}

// Tries the sources in a fixed order: the stored area of a nested instance, the tile, width times
// height, and last the faces. A source that doesn't apply falls through to the next.
Value readArea(const FamilyInstance& instance) {
    ParamStorage inheritedValue;
    if (instance.getSuperInstanceId().isValid() && instance.getParameterStorage(HOST_AREA_COMPUTED, &inheritedValue))
        return ParameterValue::create(inheritedValue);
    if (const auto* tile = asKindOf<const TilePatternTileInstFamRef>(instance.getFamilyRef(0)))
        return Param::give(tile->getTileArea(instance.getDocument()));
    const Value width = instance.getParameterValue(CURTAIN_WALL_PANELS_WIDTH);
    const Value height = instance.getParameterValue(CURTAIN_WALL_PANELS_HEIGHT);
    // Both sizes must be present and above the tolerance, so a panel with zero width is measured
    // by its faces instead. A 2.0 by 1.5 panel gives 3.0.
    if (width && height && width->asDouble() > kVecTolerance && height->asDouble() > kVecTolerance)
        return Param::give(width->asDouble() * height->asDouble());
    return readFaceArea(instance);
}

bool isRoofInPlace(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    return family && family->isInPlace() && isRoofFamilyInstance(&instance);
}
// Only defined if all faces that aren't vertical have the same slope.
Value readSlope(const FamilyInstance& roof) {
    const Element* owner = isRoofInPlace(roof) ? getShapeOwner(roof) : nullptr;
    if (!owner)
        return Param::refuse(Err_NotFound);
    // Negative means that no sloping face has been seen yet. Real angles start at 0, which is a
    // flat roof.
    double common = -1.0;
    bool isEqual = true;
    visitSolids(*owner, 3, [&](const Geometry& solid) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face& face = *solid.getFace(i);
            const auto* plane = asKindOf<const Plane>(face.getSurface());
            // One curved face is enough to refuse the slope, even if it stands upright, because
            // this test comes before the vertical one.
            if (!plane) {
                isEqual = false;
                continue;
            }
            // The sign is flipped for reversed faces so that the normal points out of the solid.
            // Otherwise a top face could be taken for an underside.
            const double upwards = (face.isReversed() ? -1.0 : 1.0) * plane->getNorm().z;
            // Rounding can push the value slightly past 1, where acos would return NaN.
            const double angle = std::acos(std::clamp(upwards, -1.0, 1.0));
            // Drops faces that look down as well as vertical ones, so the underside of a roof
            // isn't compared with its top.
            if (angle > M_PI_2 - kVecTolerance)
                continue;
            // Each face is compared with the one before it, and a single mismatch is final.
            isEqual = isEqual && (common < 0.0 || almostEqual(common, angle));
            common = angle;
        }
    });
    // Two sides with an upward part of 0.8 both have an angle of 36.87 degrees, and the slope is
    // 0.75. If all faces were vertical, `common` is still -1 and the slope is refused.
    return isEqual && common >= 0.0 ? Param::give(std::tan(common)) : Param::refuse(Err_NotFound);
}

// ---- Lengths -----------------------------------------------------------------------------------------------------

Value readLength(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    // Reference 0 is the base and reference 1 the top. Curve-driven columns are measured along
    // their curve further down.
    if (isBetweenLevels(instance) && !instance.isCurveDrivenColumn()) {
        const auto* base = doc->getElementAs<Level>(instance.getRefId(0));
        const auto* top = doc->getElementAs<Level>(instance.getRefId(1));
        if (!base || !top)
            return Param::refuse(Err_Failure);
        // With levels at 0 and 10, a base offset of 0.5 and a top offset of -1, the length is 8.5.
        // The absolute value covers a top that lies below the base.
        return Param::give(std::abs(top->getElevation() + instance.getRefLevelOffset(1) - base->getElevation() -
                                    instance.getRefLevelOffset(0)));
    }
    double rounded = 0.0;
    // The framing driver goes first because it supplies a rounded length. If it reports an error,
    // the general driver isn't tried.
    if (const FamInstCurveDriver* framing = instance.getFamInstCurveDriver())
        return Param::giveUnless(framing->getRoundedLength(&instance, &rounded), rounded);
    const GenFamInstCurveDriver* driver = instance.getGenFamInstCurveDriver();
    return driver && driver->getCurve() ? Param::give(driver->getLength()) : Param::refuse(Err_Failure);
}
constexpr FailureDefinitionId kPlacedByOwner{"3B8D52E7-1C4A-4960-A3F5-7E60D9C2B814"};
// Registered during static initialization, before writeLength can post a failure with this id.
const RegisterFailureDefinition kRefusal =
    defineFailure(kPlacedByOwner, FailureSeverity::Error, {"String_Family_PlacedByOwner"});

// Extends or shortens the instance's line at its end.
Err setLength(FamilyInstance* instance, double length) {
    // Both callers check that the general curve driver exists, since it is dereferenced below
    // without a test.
    instance->getDocument()->preTouchElement(instance);
    // Passes the difference, not the new length: going from 10 to 12.5 passes 2.5, and going to 8
    // passes -2.
    return changeCurveInElem(length - instance->getGenFamInstCurveDriver()->getLength(), instance);
}
Err writeLength(FamilyInstance* instance, const ParameterValue& value) {
    const Family* family = instance->getFamInstFamily();
    // Instances with level references are turned down unless their family is in-place, even if
    // they have a curve driver.
    if (!instance->getGenFamInstCurveDriver() || (hasLevelRefs(instance, false) && !(family && family->isInPlace())))
        return A_WARNED(Err_Failure, "Setting length for non-curve-driven family");
    // An owner alone doesn't block the change; it must also hold the instance. The user then gets
    // an error that names the instance, and the line stays as it was.
    if (bool isHeld = false; MemberOwner::getOwnerOf(instance, &isHeld) && isHeld) {
        instance->getDocument()->postFailure(
            Owner<FailureMessage>(new FailureMessage(kPlacedByOwner, kvo::Set<ElementId>{instance->getId()})));
        return Err_Failure;
    }
    return setLength(instance, value.asDouble());
}
// Changes the line. The family's length parameter is set from it during regeneration.
Err writeLineLength(FamilyInstance* instance, const ParameterValue& value) {
    // During regeneration the length goes from the line to the parameter, so a write at that time
    // must not move the line again.
    return instance->getGenFamInstCurveDriver() && !instance->getDocument()->getRegenStepRepository()->isRegenerating()
               ? setLength(instance, value.asDouble())
               : Err_NotFound;
}

// ---- Panels and mullions -----------------------------------------------------------------------------------------

template <bool IsHeight>
Value readSize(const FamilyInstance& instance) {
    double width = 0.0, height = 0.0;
    // One call fills in both sizes, and the template argument picks which of them to return.
    return DLLAccess_Mullara::getInstance().getPanelSize(&instance, &width, &height)
               ? Param::give(IsHeight ? height : width)
               : Param::refuse(Err_Failure);
}
bool isPanel(const FamilyInstance& instance) { return isCurtainPanel(&instance); }
template <bool IsHeight>
Value readSizeOfPanel(const FamilyInstance& instance) {
    // Other instances get an empty value here, where readSize alone would refuse.
    return isPanel(instance) ? readSize<IsHeight>(instance) : Value();
}
Value readLengthOfMullion(const FamilyInstance& instance) {
    // The width that getPanelSize reports for a mullion is its length.
    return isMullion(&instance) ? readSize<false>(instance) : Value();
}
Err leaveToGrid(FamilyInstance* instance, const ParameterValue&) {
    // Accepts a value for a mullion without applying it, so the caller sees no error and the
    // length stays unchanged.
    return isMullion(instance) ? Err_Success : Err_NotFound;
}
Value readHost(const FamilyInstance& instance) { return Param::give(instance.getHostId()); }

// ---- The rows ----------------------------------------------------------------------------------------------------

bool isGenericModel(const FamilyInstance& instance) { return instance.getCategoryId() == OST_GenericModel; }
// Asks the family, while isPanel asks the instance itself.
bool isOfPanels(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    return family && family->isCurtainPanel();
}
bool isAny(const FamilyInstance&) { return true; }
bool isNoMember(const FamilyInstance& instance) {
    return !isOneOf(instance.getCategoryId(), {OST_StructuralColumns, OST_StructuralFraming});
}
bool isStructuralColumn(const FamilyInstance& instance) { return instance.getCategoryId() == OST_StructuralColumns; }
bool isFooting(const FamilyInstance& instance) { return instance.getCategoryId() == OST_StructuralFoundation; }
bool isNever(const FamilyInstance&) { return false; }

// Designated initializers must follow the order in which InstanceParam declares its members, so
// keep id, isListed, read, write and mayChange in this order when adding rows.
constexpr Param kShown[] = {
    {.id = ROOF_SLOPE, .isListed = isRoofInPlace, .read = readSlope},
    {.id = HOST_VOLUME_COMPUTED, .isListed = isGenericModel, .read = readVolume},
    // These are listed by the category or the family.
    {.id = HOST_AREA_COMPUTED, .read = readArea},
    {.id = INSTANCE_LENGTH_PARAM, .read = readLength, .write = writeLength, .mayChange = isNever},
    {.id = FAMILY_LINE_LENGTH_PARAM, .write = writeLineLength, .mayChange = isNever},
    {.id = CURVE_ELEM_LENGTH, .read = readLengthOfMullion, .write = leaveToGrid, .mayChange = isNever},
};
constexpr Param kOfPanels[] = {
    {.id = CURTAIN_WALL_PANELS_WIDTH, .isListed = isOfPanels, .read = readSize<false>},
    {.id = CURTAIN_WALL_PANELS_HEIGHT, .isListed = isOfPanels, .read = readSize<true>},
};
// The area and volume rows hold just a listing rule. The readers for these ids are in kShown,
// where volume is listed for generic models alone; here it is listed for all but structural
// columns and framing.
constexpr Param kInSchedules[] = {
    {.id = FAMILY_WIDTH_PARAM, .isListed = isPanel, .read = readSizeOfPanel<false>},
    {.id = FAMILY_HEIGHT_PARAM, .isListed = isPanel, .read = readSizeOfPanel<true>},
    {.id = CURTAIN_WALL_PANEL_HOST_ID, .isListed = isPanel, .read = readHost},
    {.id = HOST_AREA_COMPUTED, .isListed = isAny},
    {.id = HOST_VOLUME_COMPUTED, .isListed = isNoMember},
};
// These rows have no reader or writer and decide by category when an id is listed. The reader for
// the column length is readLength in kShown.
constexpr Param kReachInSchedules[] = {
    {.id = INSTANCE_LENGTH_PARAM, .isListed = isStructuralColumn},
    {.id = CONTINUOUS_FOOTING_WIDTH, .isListed = isFooting},
    {.id = CONTINUOUS_FOOTING_LENGTH, .isListed = isFooting},
    {.id = STRUCTURAL_ELEVATION_AT_TOP_SURVEY, .isListed = isFooting},
    {.id = STRUCTURAL_ELEVATION_AT_BOTTOM_SURVEY, .isListed = isFooting},
};

}  // namespace

// With constinit, the build fails if a table would need code to run at startup. Static
// initializers in other files can therefore use the tables whatever their order.
constinit const InstanceParam::Table InstanceParam::s_ofMeasures = kShown, InstanceParam::s_ofPanels = kOfPanels,
                                     InstanceParam::s_ofMeasuresInSchedules = kInSchedules,
                                     InstanceParam::s_ofReachInSchedules = kReachInSchedules;
