// Answers questions about the adaptive points of a family and changes their settings. The counts
// are taken from a Family directly. The point functions take a document access and an id, find the
// family that owns the element, and work on that family's adaptive cell. The cell is the shared
// state: the setters write to it, and the getters and the isAdaptive tests read from it. A point
// counts as adaptive when it is a suitable element and has an entry in that cell.
#define A_SOURCE "Elem\\Adaptive\\AdaptiveComponentFamilyUtils"
#include "Adaptive/AdaptiveComponentFamilyUtils.h"

#include "Family/Family.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"

using Utils = AdaptiveComponentFamilyUtils;

namespace {

// Goes from the element to its own document and looks up the family there by the element's family
// id. If the id finds no element, the result is null, and that null is handed on to the cell
// lookups below.
Family* findOwnerFamily(const ControlledConstDocAccess& doc, ElementId id) {
    const Element* element = doc->getElement(id);
    return element ? element->getDocument()->getElementAs<Family>(element->getFamilyId()) : nullptr;
}

const AdaptiveOwnerFamBaseCell* findCell(const ControlledConstDocAccess& doc, ElementId id) {
    return getAdaptiveOwnerFamBaseCell(findOwnerFamily(doc, id));
}
// Used by the setters, which need a cell they can change. The getters stay with findCell, whose
// result is const.
AdaptiveOwnerFamBaseCell* findCellForWrite(const ControlledConstDocAccess& doc, ElementId id) {
    return getAdaptiveOwnerFamBaseCellFW(findOwnerFamily(doc, id));
}

}  // namespace

// ---- Families ------------------------------------------------------------------------------------------------------

bool Utils::isAdaptiveComponentFamily_(const Family* family) {
    // Owner families and loaded families have separate tests, so the kind of family has to be
    // settled first.
    return isOwnerFamilyBase(family) ? isOwnerFamilyAdaptiveComponent(family, nullptr, nullptr)
                                     : isLoadedFamilyAdaptiveComponent(family, nullptr, nullptr);
}

Err Utils::getNumberOfAdaptivePointsInHouse_(const Family* family, int* number) {
    // The leading :: matters. This class has a getNumberOfAdaptivePoints of its own, which leaves
    // out the base point and is itself built on the in-house count; an unqualified call would pick
    // that one.
    return ::getNumberOfAdaptivePoints(family, number);
}
Err Utils::getNumberOfPlacementPoints_(const Family* family, int* number) {
    // Qualified for the same reason: the unqualified name would find the static member of this
    // class instead of the free function.
    return ::getNumberOfPlacementPoints(family, number);
}
Err Utils::getNumberOfShapeHandlePoints_(const Family* family, int* number) {
    return ::getNumberOfShapeHandlePoints(family, number);
}

// Without placement points, the base point counts as the only point, although it was never made adaptive.
Err Utils::getNumberOfAdaptivePoints_(const Family* family, int* number) {
    *number = -1;
    // Both start at -1, so a count that was never filled in is caught by the range checks below
    // even if the call reported success.
    int total = -1, placement = -1;
    if (const Err err = getNumberOfAdaptivePointsInHouse(family, &total))
        return A_WARNED(err, "Could not get total points");
    // Zero is refused too, because the in-house total includes the base point. This also keeps the
    // subtraction below from going negative.
    if (total <= 0)
        return A_WARNED(Err_Failure, "Could not get total points");
    // Err converts to true on failure, so this branch is taken only for an error, which is passed
    // on unchanged.
    if (const Err err = getNumberOfPlacementPoints(family, &placement))
        return A_WARNED(err, "Could not get placement points");
    if (placement < 0)
        return A_WARNED(Err_Failure, "Could not get placement points");
    // Placement points are a subset of all points. With a total of 2 and 3 placement points the
    // counts contradict each other, and the caller keeps the -1 set at the start.
    if (placement > total)
        return A_WARNED(Err_Failure, "Placement points can't be more than total");
    *number = placement == 0 ? total - 1 : total;
    return Err_Success;
}

bool Utils::belongsToAdaptiveComponentOwnerFamily_(const ControlledConstDocAccess& doc, ElementId elemId) {
    return isOwnerFamilyAdaptiveComponent(findOwnerFamily(doc, elemId), nullptr, nullptr);
}

// ---- Points --------------------------------------------------------------------------------------------------------

bool Utils::isAdaptiveElementInHouse_(const ControlledConstDocAccess& doc, ElementId elemId, bool* usedForPlacement) {
    // The cell is fetched before the element is checked, but it is not used until the tests below
    // have passed. A negative index means that the cell has no entry for this element.
    const AdaptiveOwnerFamBaseCell* cell = findCell(doc, elemId);
    if (!isValidElemForMakingAdaptive(doc->getElement(elemId)) || !cell || cell->getElementIndexInDataArr(elemId) < 0)
        return false;
    // Written only when the answer is true. Callers that read the flag must set it beforehand, as
    // the three functions below do with false.
    if (usedForPlacement)
        *usedForPlacement = cell->getElementIsUsedForPlacement(elemId);
    return true;
}

bool Utils::isAdaptivePoint_(const ControlledConstDocAccess& doc, ElementId refPointId) {
    bool isPlaced = false;
    // The flag is not needed here, since a point with an entry is adaptive whether it is used for
    // placement or not.
    return isAdaptiveElementInHouse(doc, refPointId, &isPlaced);
}
bool Utils::isAdaptivePlacementPoint_(const ControlledConstDocAccess& doc, ElementId refPointId) {
    bool isPlaced = false;
    return isAdaptiveElementInHouse(doc, refPointId, &isPlaced) && isPlaced;
}
bool Utils::isAdaptiveShapeHandlePoint_(const ControlledConstDocAccess& doc, ElementId refPointId) {
    bool isPlaced = false;
    // The first test must stay. A point that is not adaptive also leaves isPlaced false and would
    // otherwise pass as a shape handle.
    return isAdaptiveElementInHouse(doc, refPointId, &isPlaced) && !isPlaced;
}

bool Utils::isValidElemForMakingAdaptiveInHouse_(const ControlledConstDocAccess& doc, ElementId elemId) {
    return isValidElemForMakingAdaptive(doc->getElement(elemId));
}
bool Utils::isValidPlacementNumberValidator_(const ControlledConstDocAccess& doc, int placementNumber) {
    return isValidPlacementNumber(doc, placementNumber, nullptr);
}
bool Utils::isValidReferencePoint_(const ControlledConstDocAccess& doc, ElementId refPointId) {
    // The pointer becomes a bool: true if the id leads to a PointElement. Whether the point is
    // adaptive plays no part.
    return doc->getElementAs<PointElement>(refPointId);
}

// This and the next three public functions hand their arguments straight to their underscored
// counterparts.
bool Utils::belongsToAdaptiveComponentOwnerFamily(const ControlledConstDocAccess& doc, ElementId elemId) {
    return belongsToAdaptiveComponentOwnerFamily_(doc, elemId);
}
bool Utils::isValidElemForMakingAdaptiveInHouse(const ControlledConstDocAccess& doc, ElementId elemId) {
    return isValidElemForMakingAdaptiveInHouse_(doc, elemId);
}
bool Utils::isValidPlacementNumberValidator(const ControlledConstDocAccess& doc, int placementNumber) {
    return isValidPlacementNumberValidator_(doc, placementNumber);
}
bool Utils::isValidReferencePoint(const ControlledConstDocAccess& doc, ElementId refPointId) {
    return isValidReferencePoint_(doc, refPointId);
}

Err Utils::makeAdaptiveElementInHouse_(const ControlledConstDocAccess& doc, ElementId elemId, bool makeAdaptive,
                                       bool usedForPlacement) {
    return makeAdaptiveElement(doc->getElement(elemId), makeAdaptive, usedForPlacement);
}

Err Utils::makeAdaptivePoint_(const ControlledConstDocAccess& doc, ElementId refPointId, AdaptivePointType::Enum type) {
    // Turns one enum value into two flags: PlacementPoint gives true and true, ShapeHandlePoint
    // gives true and false, and any other value gives false and false, which asks for the point to
    // be no longer adaptive.
    const bool isAdaptive = type == AdaptivePointType::PlacementPoint || type == AdaptivePointType::ShapeHandlePoint;
    return makeAdaptiveElementInHouse(doc, refPointId, isAdaptive, type == AdaptivePointType::PlacementPoint);
}

int Utils::getPlacementNumber_(const ControlledConstDocAccess& doc, ElementId refPointId) {
    // The cell is used without a null test, here and in the five accessors that follow. The id
    // must therefore belong to an element whose owner family has an adaptive cell.
    return findCell(doc, refPointId)->getElementPlacementNum(refPointId);
}
Err Utils::setPlacementNumber_(const ControlledConstDocAccess& doc, ElementId refPointId, int placementNumber) {
    // The number goes to the cell as it is, and the cell's own verdict is returned.
    return findCellForWrite(doc, refPointId)->setElementPlacementNum(refPointId, placementNumber);
}
AdaptivePointOrientationType::Enum Utils::getPointOrientationType_(const ControlledConstDocAccess& doc,
                                                                   ElementId refPointId) {
    return findCell(doc, refPointId)->getElementOrientationType(refPointId);
}
Err Utils::setPointOrientationType_(const ControlledConstDocAccess& doc, ElementId refPointId,
                                    AdaptivePointOrientationType::Enum orientationType) {
    return findCellForWrite(doc, refPointId)->setElementOrientationType(refPointId, orientationType);
}
AdaptivePointConstraintType::Enum Utils::getPointConstraintType_(const ControlledConstDocAccess& doc,
                                                                 ElementId refPointId) {
    return findCell(doc, refPointId)->getElementConstraintType(refPointId);
}
Err Utils::setPointConstraintType_(const ControlledConstDocAccess& doc, ElementId refPointId,
                                   AdaptivePointConstraintType::Enum constraintType) {
    return findCellForWrite(doc, refPointId)->setElementConstraintType(refPointId, constraintType);
}
