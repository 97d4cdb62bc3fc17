// Properties that follow from an instance's category: room and space tracking, analytical categories, structural type.
#pragma once

#include "Instances/InstanceEnumerations.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class CategoryTableInterface;
class ElemRecAccess;
class FamilyInstance;

// Whether the room or space of the instance is tracked. Always false for family content.
bool needsRoomTracking(const FamilyInstance* instance);
bool needsSpaceTracking(const FamilyInstance* instance);
bool needsSpaceOrRoomTracking(const FamilyInstance* instance, HylEnums::MEPInstanceToMatchMaker which);

// Maps the category of a structural element to the categories of its analytical curves and surfaces and of their
// shapes. Returns Err_NotApplicable for other elements. Outputs may be null.
Err mapPhysicalToAnalyticalCategory(ElementId physical, ElementId* analytical, ElementId* analyticalGeometry);
// Returns the two styles of the shape and that of the curves. Leaves the outputs unchanged for non-structural
// categories.
void getAnalyticalCategoryStyleIds(const CategoryTableInterface& categories, ElementId physical, ElementId* projection,
                                   ElementId* cut, ElementId* curves);

StructuralType::Enum getStructuralTypeOfRecord(const ElemRecAccess& record);
// Whether the element's solids may be joined automatically.
bool elementCanAutoJoinGeometry(const ElemRecAccess& record);
