// What follows from the category of an instance: who tracks it, and what stands for it in an analysis.
#pragma once

#include "Instances/InstanceEnumerations.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class CategoryTableInterface;
class ElemRecAccess;
class FamilyInstance;

// Whether somebody wants to know in which room or space the instance stands. Content of families stands in none.
bool needsRoomTracking(const FamilyInstance* instance);
bool needsSpaceTracking(const FamilyInstance* instance);
bool needsSpaceOrRoomTracking(const FamilyInstance* instance, HylEnums::MEPInstanceToMatchMaker which);

// Of the curves and surfaces by which structure is analysed, and of their shapes. Err_NotApplicable for what is no
// structure; the outputs may be null.
Err mapPhysicalToAnalyticalCategory(ElementId physical, ElementId* analytical, ElementId* analyticalGeometry);
// The two styles of the shape, then the style of the curves. Nothing is written if it isn't a structure.
void getAnalyticalCategoryStyleIds(const CategoryTableInterface& categories, ElementId physical, ElementId* projection,
                                   ElementId* cut, ElementId* curves);

StructuralType::Enum getStructuralTypeOfRecord(const ElemRecAccess& record);
// Whether solids of the element may be joined without being asked for.
bool elementCanAutoJoinGeometry(const ElemRecAccess& record);
