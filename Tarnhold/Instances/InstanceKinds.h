// Short questions about elements, types and instances that many ask. Null and elements of other kinds answer no.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ElementId.h"

class ADocument;
class ControlledConstDocAccess;
class DBView;
class ElemRecAccess;
class Element;
class FamilyBase;
class FamilyInstance;
class FamilySymbol;
class Trf;

// ---- Instances by their category -------------------------------------------------------------------------------
bool isInstanceOfCategory(const Element* element, ElementId categoryId);  // -1: of any category
bool isInPlaceInstanceOfCategory(const Element* element, ElementId categoryId);
bool isWallFamilyInstance(const Element* element);
bool isCeilingFamilyInstance(const Element* element);
bool isFloorFamilyInstance(const Element* element);
bool isRoofFamilyInstance(const Element* element);
bool isInPlace(const Element* element);
// Solid families drawn in place, which can hold inserts as walls and floors do.
bool isHostingFamilyInstance(const Element* element, const Element*, const FamilyBase* family);
bool isStructFramingCategory(const Element* element);
bool isMullion(const FamilyInstance* instance);
bool isDoorOrWindow(const Element* element);
double getSymbolWindowHeight(const FamilyInstance* instance);  // of its type; 0 for types without one
namespace FamilyUtil {
bool isRailingSupport(const FamilyInstance* instance);
}

// ---- Columns and framing ---------------------------------------------------------------------------------------
bool isArchColumn(const FamilyInstance* instance);
bool isStructColumn(const FamilyInstance* instance);
bool isColumn(const FamilyInstance* instance);
bool isStructuralColumn(const Element* element, bool* isCurveDriven = nullptr);  // by its use, whatever its category
bool isBeam(const Element* element);
bool isBrace(const Element* element);
bool isCurveDrivenFamilyInstanceArch(const Element* element);
void markCurveDrivenFamilyInstanceAtomArch(Element* element);

// ---- Curtain panels and mullions -------------------------------------------------------------------------------
bool isCurtainPanel(const Element* element);
bool isSymbolCurtainWallPanel(const FamilySymbol* type);
bool isSymbolMullion(const FamilySymbol* type);
// Doors and windows can be panels too.
bool isCurtainPanelSymbol(const ControlledConstDocAccess& doc, const ElemRecAccess& type);
bool isStandaloneCurtainPanel(const FamilyInstance* instance);  // a panel that no curtain grid holds
bool isHiddenByGrid(const FamilyInstance& instance);  // it hangs in a grid, and all that it hangs on is hidden

// ---- Families and types ----------------------------------------------------------------------------------------
bool isFamilyGeometryTagged(const FamilyBase* family);
bool isFamilyInstanceGeometryTagged(const FamilyInstance* instance);
// Types whose instances need no host object: they stand freely, or on a work plane or a face.
bool isFreeFamilySymbolElement(const Element* type);
bool isFreeFamilySymbol(const ADocument* doc, ElementId typeId);

// ---- How instances stand ---------------------------------------------------------------------------------------
// Whether instances that stand freely may follow what is below them.
bool mayHaveFreeHost(const FamilyInstance* instance);
bool isVerticalInstance(const FamilyInstance* instance);  // stays upright on a sloping work plane
// Placed between two levels. Columns that follow a curve count with the flag only.
bool hasLevelRefs(const FamilyInstance* instance, bool curveDrivenColumnsToo);
// The same for what stands between two levels and was not drawn in place.
bool isBetweenLevels(const FamilyInstance& instance);
// What was drawn in place, and walls on the faces of masses, have any shape: what stands in them sits on one of their
// faces.
bool isShapedHost(const Element* host);
bool isShapedWall(const Element* host);
bool isInShapedHost(const FamilyInstance* instance);
// Columns and foundations keep their distance to what they were placed beside.
bool useOffsetPosForSymbol(const FamilySymbol* type);

namespace HYLLevelBasedComponent {
bool isOneLevelBasedComponent(const FamilyInstance* instance);
bool isOneLevelBasedComponent(const FamilySymbol* type);
// Fittings and equipment that are placed in an elevation stand on a level all the same. 32 is the behaviour of
// equipment that does so.
bool isHYLLevelBasedComponentInElev_impl(ElementId categoryId, int behavior, bool isOneLevelBased, const DBView* view);
}  // namespace HYLLevelBasedComponent

// ---- How instances show ----------------------------------------------------------------------------------------
// As a member of a family; None in a project. The flag, which may be null, tells whether the instance is a tag that the
// family carries along.
FamElemVisType::Enum getVisTypeOfFamInst(const FamilyInstance* instance, bool* isPretagging = nullptr);

// Of the point by which the instance was placed.
void getRefPntTrf(const FamilyInstance* instance, Trf* trf);
