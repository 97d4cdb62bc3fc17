// Families whose instances are placed by adaptive points. Operations on points work in the family's document.
#pragma once

#include "Kernova/FamilyContent/AdaptiveEnumerations.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

// A forward declaration is enough, because the functions take it by reference only.
class ControlledConstDocAccess;
class Family;

// Holds no data, as all functions are static; what they change lives in the document. Each public
// function has a private counterpart with the same name, the same parameters and a trailing
// underscore, which contains the actual work. A change to one signature has to be made in both
// places.
class AdaptiveComponentFamilyUtils {
public:
    // Works for owner families as well as for loaded ones.
    static bool isAdaptiveComponentFamily(const Family* family);
    // Use this count where the base point has to be included, for example to match it against the
    // family's complete set of points.
    static Err getNumberOfAdaptivePointsInHouse(const Family* family, int* number);  // counts the base point
    // Differs from the in-house count only if there are no placement points: then the base point
    // is subtracted, so an in-house count of 1 becomes 0. With 5 points, 3 of them for placement,
    // both counts are 5. On failure, the number is -1 rather than a partial result.
    static Err getNumberOfAdaptivePoints(const Family* family, int* number);
    static Err getNumberOfPlacementPoints(const Family* family, int* number);
    static Err getNumberOfShapeHandlePoints(const Family* family, int* number);

    // With makeAdaptive set, usedForPlacement decides between a placement point and a shape
    // handle.
    static Err makeAdaptiveElementInHouse(const ControlledConstDocAccess& doc, ElementId elemId, bool makeAdaptive,
                                          bool usedForPlacement);
    // The same operation expressed by a single type. A value other than PlacementPoint or
    // ShapeHandlePoint makes the point ordinary again.
    static Err makeAdaptivePoint(const ControlledConstDocAccess& doc, ElementId refPointId,
                                 AdaptivePointType::Enum type);
    // Has no error result, so the point should be known to have adaptive data before this is
    // called; the same goes for the orientation and constraint getters.
    static int getPlacementNumber(const ControlledConstDocAccess& doc, ElementId refPointId);
    // A number can be tested beforehand with isValidPlacementNumberValidator, which needs only the
    // document and not the point.
    static Err setPlacementNumber(const ControlledConstDocAccess& doc, ElementId refPointId, int placementNumber);
    static AdaptivePointOrientationType::Enum getPointOrientationType(const ControlledConstDocAccess& doc,
                                                                      ElementId refPointId);
    static Err setPointOrientationType(const ControlledConstDocAccess& doc, ElementId refPointId,
                                       AdaptivePointOrientationType::Enum orientationType);
    static AdaptivePointConstraintType::Enum getPointConstraintType(const ControlledConstDocAccess& doc,
                                                                    ElementId refPointId);
    static Err setPointConstraintType(const ControlledConstDocAccess& doc, ElementId refPointId,
                                      AdaptivePointConstraintType::Enum constraintType);
    // True for placement points and shape handles alike. The two tests below split this set, so
    // exactly one of them holds for an adaptive point and neither for an ordinary one.
    static bool isAdaptivePoint(const ControlledConstDocAccess& doc, ElementId refPointId);
    static bool isAdaptivePlacementPoint(const ControlledConstDocAccess& doc, ElementId refPointId);
    static bool isAdaptiveShapeHandlePoint(const ControlledConstDocAccess& doc, ElementId refPointId);
    // The flag may be null if only the answer is of interest. It is left untouched when the answer
    // is false.
    static bool isAdaptiveElementInHouse(const ControlledConstDocAccess& doc, ElementId elemId, bool* usedForPlacement);

    // Implementations without checks; the public functions above check their arguments first.
    static bool belongsToAdaptiveComponentOwnerFamily(const ControlledConstDocAccess& doc, ElementId elemId);
    // Tells whether the element could be made adaptive, not whether it already is;
    // isAdaptiveElementInHouse asks for this and for an entry in the family's cell.
    static bool isValidElemForMakingAdaptiveInHouse(const ControlledConstDocAccess& doc, ElementId elemId);
    static bool isValidPlacementNumberValidator(const ControlledConstDocAccess& doc, int placementNumber);
    // Only asks for a PointElement, so ordinary points pass as well.
    static bool isValidReferencePoint(const ControlledConstDocAccess& doc, ElementId refPointId);

private:
    // From here on, the parameters are used as they come. Functions that go through the family's
    // cell expect it to exist.
    static bool isAdaptiveComponentFamily_(const Family* family);
    static Err getNumberOfAdaptivePointsInHouse_(const Family* family, int* number);
    // Calls the public in-house and placement counts instead of their underscored versions, so
    // those run with their own checks.
    static Err getNumberOfAdaptivePoints_(const Family* family, int* number);
    static Err getNumberOfPlacementPoints_(const Family* family, int* number);
    static Err getNumberOfShapeHandlePoints_(const Family* family, int* number);
    static Err makeAdaptiveElementInHouse_(const ControlledConstDocAccess& doc, ElementId elemId, bool makeAdaptive,
                                           bool usedForPlacement);
    static Err makeAdaptivePoint_(const ControlledConstDocAccess& doc, ElementId refPointId,
                                  AdaptivePointType::Enum type);
    static int getPlacementNumber_(const ControlledConstDocAccess& doc, ElementId refPointId);
    static Err setPlacementNumber_(const ControlledConstDocAccess& doc, ElementId refPointId, int placementNumber);
    static AdaptivePointOrientationType::Enum getPointOrientationType_(const ControlledConstDocAccess& doc,
                                                                       ElementId refPointId);
    static Err setPointOrientationType_(const ControlledConstDocAccess& doc, ElementId refPointId,
                                        AdaptivePointOrientationType::Enum orientationType);
    static AdaptivePointConstraintType::Enum getPointConstraintType_(const ControlledConstDocAccess& doc,
                                                                     ElementId refPointId);
    static Err setPointConstraintType_(const ControlledConstDocAccess& doc, ElementId refPointId,
                                       AdaptivePointConstraintType::Enum constraintType);
    static bool isAdaptivePoint_(const ControlledConstDocAccess& doc, ElementId refPointId);
    static bool isAdaptivePlacementPoint_(const ControlledConstDocAccess& doc, ElementId refPointId);
    static bool isAdaptiveShapeHandlePoint_(const ControlledConstDocAccess& doc, ElementId refPointId);
    static bool isAdaptiveElementInHouse_(const ControlledConstDocAccess& doc, ElementId elemId,
                                          bool* usedForPlacement);
    static bool belongsToAdaptiveComponentOwnerFamily_(const ControlledConstDocAccess& doc, ElementId elemId);
    static bool isValidElemForMakingAdaptiveInHouse_(const ControlledConstDocAccess& doc, ElementId elemId);
    static bool isValidPlacementNumberValidator_(const ControlledConstDocAccess& doc, int placementNumber);
    static bool isValidReferencePoint_(const ControlledConstDocAccess& doc, ElementId refPointId);
};
