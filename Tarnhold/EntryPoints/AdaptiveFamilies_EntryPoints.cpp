// Public operations on adaptive families: they check their arguments and call the implementation.
#include "Adaptive/AdaptiveComponentFamilyUtils.h"
#include "Family/Family.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"

using Utils = AdaptiveComponentFamilyUtils;

// Declares a local constant named ep, which the checks and the final call of an operation use. A
// long signature may be split into several literals: its commas lie within quotes, so the
// preprocessor still sees one argument. The semicolon comes from the place of use.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\AdaptiveComponentFamilyUtils.gen", signature }

namespace {

// Shared by the four counting operations. The null test on family must come first, because the
// last check passes family to isAdaptiveComponentFamily, an entry point with a null test of its
// own. In this order a null family is reported under the caller's signature and not under that of
// the query. __LINE__ expands here, so the four operations report the same line numbers and differ
// by ep.
void checkCounting(const EntryPoint& ep, const Family* family, const int* number) {
    ep.notNull(__LINE__, family, "family");
    ep.notNull(__LINE__, number, "number");
    ep.check<ArgumentException>(__LINE__, Utils::isAdaptiveComponentFamily(family), "family",
                                "The Family family is not an Adaptive Component Family.");
}

// The basic test for a point: first that the id is a valid reference point, then that its element
// belongs to an adaptive family. The order decides the message, so an id that fails both tests is
// reported as an invalid reference point.
void checkPoint(const EntryPoint& ep, const ControlledConstDocAccess& doc, ElementId refPointId) {
    ep.check<ArgumentException>(__LINE__, Utils::isValidReferencePoint(doc, refPointId), "refPointId",
                                "The ElementId refPointId does not correspond to a valid ReferencePoint.");
    ep.check<ArgumentException>(
        __LINE__, Utils::belongsToAdaptiveComponentOwnerFamily(doc, refPointId), "refPointId",
        "The Element corresponding to ElementId refPointId does not belong to an Adaptive Family.");
}

// Adds a third test to checkPoint. A shape handle point in an adaptive family passes the first two
// and is refused here only if isAdaptivePlacementPoint denies it.
void checkPlacementPoint(const EntryPoint& ep, const ControlledConstDocAccess& doc, ElementId refPointId) {
    checkPoint(ep, doc, refPointId);
    ep.check<ArgumentException>(__LINE__, Utils::isAdaptivePlacementPoint(doc, refPointId), "refPointId",
                                "The ElementId refPointId does not correspond to an Adaptive Placement Point.");
}

// The counterpart of checkPlacementPoint for the operations on constraint types.
void checkShapeHandle(const EntryPoint& ep, const ControlledConstDocAccess& doc, ElementId refPointId) {
    checkPoint(ep, doc, refPointId);
    ep.check<ArgumentException>(__LINE__, Utils::isAdaptiveShapeHandlePoint(doc, refPointId), "refPointId",
                                "The ElementId refPointId does not correspond to a Shape Handle Point.");
}

}  // namespace

// ---- Families ------------------------------------------------------------------------------------------------------

bool Utils::isAdaptiveComponentFamily(const Family* family) {
    A_ENTRY("bool __cdecl AdaptiveComponentFamilyUtils::isAdaptiveComponentFamily(const class Family *)");
    // checkCounting calls this operation as a condition, so it can't use checkCounting itself and
    // tests only for null.
    ep.notNull(__LINE__, family, "family");
    return ep.translate([&] { return isAdaptiveComponentFamily_(family); });
}

Err Utils::getNumberOfAdaptivePointsInHouse(const Family* family, int* number) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::getNumberOfAdaptivePointsInHouse(const class Family *,int *)");
    checkCounting(ep, family, number);
    *number = 0;
    // The implementation is called directly, without ep.translate, unlike in the three counting
    // operations below. The checks are the same.
    return getNumberOfAdaptivePointsInHouse_(family, number);
}

Err Utils::getNumberOfAdaptivePoints(const Family* family, int* number) {
    A_ENTRY("enum Err __cdecl AdaptiveComponentFamilyUtils::getNumberOfAdaptivePoints(const class Family *,int *)");
    // The count is set to 0 only after this call, since number may be dereferenced only once it
    // has passed the null test. An implementation that returns an error without writing the count
    // therefore leaves 0.
    checkCounting(ep, family, number);
    *number = 0;
    return ep.translate([&] { return getNumberOfAdaptivePoints_(family, number); });
}

Err Utils::getNumberOfPlacementPoints(const Family* family, int* number) {
    A_ENTRY("enum Err __cdecl AdaptiveComponentFamilyUtils::getNumberOfPlacementPoints(const class Family *,int *)");
    checkCounting(ep, family, number);
    *number = 0;
    return ep.translate([&] { return getNumberOfPlacementPoints_(family, number); });
}

Err Utils::getNumberOfShapeHandlePoints(const Family* family, int* number) {
    A_ENTRY("enum Err __cdecl AdaptiveComponentFamilyUtils::getNumberOfShapeHandlePoints(const class Family *,int *)");
    checkCounting(ep, family, number);
    *number = 0;
    return ep.translate([&] { return getNumberOfShapeHandlePoints_(family, number); });
}

// ---- Points --------------------------------------------------------------------------------------------------------

Err Utils::makeAdaptiveElementInHouse(const ControlledConstDocAccess& doc, ElementId elemId, bool makeAdaptive,
                                      bool usedForPlacement) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::makeAdaptiveElementInHouse(const class "
        "ControlledConstDocAccess &,"
        "class ElementId,bool,bool)");
    // Takes elements other than reference points as well, so checkPoint doesn't fit. Both
    // conditions call the underscore implementations directly instead of going through public
    // entry points.
    ep.check<ArgumentException>(__LINE__, isValidElemForMakingAdaptiveInHouse_(doc, elemId), "elemId",
                                "The ElementId elemId cannot be made an Adaptive element.");
    ep.check<ArgumentException>(__LINE__, belongsToAdaptiveComponentOwnerFamily_(doc, elemId), "elemId",
                                "The Element corresponding to ElementId elemId does not belong to an Adaptive Family.");
    return makeAdaptiveElementInHouse_(doc, elemId, makeAdaptive, usedForPlacement);
}

Err Utils::makeAdaptivePoint(const ControlledConstDocAccess& doc, ElementId refPointId, AdaptivePointType::Enum type) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::makeAdaptivePoint(const class ControlledConstDocAccess &,"
        "class ElementId,enum AdaptivePointType::Enum)");
    // The enum value is checked before the document is asked about the point, so a call with a bad
    // type and a bad id is reported for its type. The other setters that take an enum keep the
    // same order.
    ep.named(__LINE__, type, "type");
    // checkPoint is enough here, because the point need not be adaptive yet: this is the operation
    // that gives it its adaptive type.
    checkPoint(ep, doc, refPointId);
    return ep.translate([&] { return makeAdaptivePoint_(doc, refPointId, type); });
}

int Utils::getPlacementNumber(const ControlledConstDocAccess& doc, ElementId refPointId) {
    A_ENTRY(
        "int __cdecl AdaptiveComponentFamilyUtils::getPlacementNumber(const class ControlledConstDocAccess &,"
        "class ElementId)");
    // Placement numbers are read and set on placement points only, so a shape handle point is
    // refused as an argument instead of getting some default number.
    checkPlacementPoint(ep, doc, refPointId);
    return ep.translate([&] { return getPlacementNumber_(doc, refPointId); });
}

Err Utils::setPlacementNumber(const ControlledConstDocAccess& doc, ElementId refPointId, int placementNumber) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::setPlacementNumber(const class ControlledConstDocAccess &,"
        "class ElementId,int)");
    checkPlacementPoint(ep, doc, refPointId);
    // The range is tested against the document and without the point. It comes fourth, after the
    // three tests of checkPlacementPoint, so an out-of-range number for a point that is no
    // placement point is reported as an error in refPointId.
    ep.check<ArgumentException>(__LINE__, isValidPlacementNumberValidator_(doc, placementNumber), "placementNumber",
                                "The number placementNumber is out of range.");
    return ep.translate([&] { return setPlacementNumber_(doc, refPointId, placementNumber); });
}

AdaptivePointOrientationType::Enum Utils::getPointOrientationType(const ControlledConstDocAccess& doc,
                                                                  ElementId refPointId) {
    A_ENTRY(
        "enum AdaptivePointOrientationType::Enum __cdecl AdaptiveComponentFamilyUtils::getPointOrientationType("
        "const class ControlledConstDocAccess &,class ElementId)");
    // Orientation belongs to placement points and constraint to shape handles. The getter and
    // setter of each pair use the same check, so a point that can be read can also be passed to
    // the setter.
    checkPlacementPoint(ep, doc, refPointId);
    return ep.translate([&] { return getPointOrientationType_(doc, refPointId); });
}

Err Utils::setPointOrientationType(const ControlledConstDocAccess& doc, ElementId refPointId,
                                   AdaptivePointOrientationType::Enum orientationType) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::setPointOrientationType(const class ControlledConstDocAccess &,"
        "class ElementId,enum AdaptivePointOrientationType::Enum)");
    ep.named(__LINE__, orientationType, "orientationType");
    checkPlacementPoint(ep, doc, refPointId);
    return ep.translate([&] { return setPointOrientationType_(doc, refPointId, orientationType); });
}

AdaptivePointConstraintType::Enum Utils::getPointConstraintType(const ControlledConstDocAccess& doc,
                                                                ElementId refPointId) {
    A_ENTRY(
        "enum AdaptivePointConstraintType::Enum __cdecl AdaptiveComponentFamilyUtils::getPointConstraintType("
        "const class ControlledConstDocAccess &,class ElementId)");
    // Refuses placement points that aren't shape handles, the reverse of the orientation
    // operations.
    checkShapeHandle(ep, doc, refPointId);
    return ep.translate([&] { return getPointConstraintType_(doc, refPointId); });
}

Err Utils::setPointConstraintType(const ControlledConstDocAccess& doc, ElementId refPointId,
                                  AdaptivePointConstraintType::Enum constraintType) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentFamilyUtils::setPointConstraintType(const class ControlledConstDocAccess &,"
        "class ElementId,enum AdaptivePointConstraintType::Enum)");
    ep.named(__LINE__, constraintType, "constraintType");
    checkShapeHandle(ep, doc, refPointId);
    return ep.translate([&] { return setPointConstraintType_(doc, refPointId, constraintType); });
}

bool Utils::isAdaptivePoint(const ControlledConstDocAccess& doc, ElementId refPointId) {
    A_ENTRY(
        "bool __cdecl AdaptiveComponentFamilyUtils::isAdaptivePoint(const class ControlledConstDocAccess &,"
        "class ElementId)");
    // The three point predicates have no argument checks: an id that is no adaptive point is a
    // question to answer and not a wrong argument.
    return ep.translate([&] { return isAdaptivePoint_(doc, refPointId); });
}

bool Utils::isAdaptivePlacementPoint(const ControlledConstDocAccess& doc, ElementId refPointId) {
    A_ENTRY(
        "bool __cdecl AdaptiveComponentFamilyUtils::isAdaptivePlacementPoint(const class ControlledConstDocAccess &,"
        "class ElementId)");
    // Used as a condition in checkPlacementPoint, so it must not call that helper, or the two
    // would recurse without end. The same holds for isAdaptiveShapeHandlePoint and
    // checkShapeHandle.
    return ep.translate([&] { return isAdaptivePlacementPoint_(doc, refPointId); });
}

bool Utils::isAdaptiveShapeHandlePoint(const ControlledConstDocAccess& doc, ElementId refPointId) {
    A_ENTRY(
        "bool __cdecl AdaptiveComponentFamilyUtils::isAdaptiveShapeHandlePoint(const class ControlledConstDocAccess &,"
        "class ElementId)");
    return ep.translate([&] { return isAdaptiveShapeHandlePoint_(doc, refPointId); });
}

bool Utils::isAdaptiveElementInHouse(const ControlledConstDocAccess& doc, ElementId elemId, bool* usedForPlacement) {
    // The flag is optional. It is cleared first, so a caller that passes one reads false whenever
    // the implementation doesn't write it. The pointer is passed on even when null.
    if (usedForPlacement)
        *usedForPlacement = false;
    return isAdaptiveElementInHouse_(doc, elemId, usedForPlacement);
}
