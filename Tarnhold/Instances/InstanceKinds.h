// Simple checks on elements, types and instances, used throughout the module. They return false for null and for other
// kinds of elements.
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
bool isInstanceOfCategory(const Element* element, ElementId categoryId);  // -1 for any category
bool isInPlaceInstanceOfCategory(const Element* element, ElementId categoryId);
bool isWallFamilyInstance(const Element* element);
bool isCeilingFamilyInstance(const Element* element);
bool isFloorFamilyInstance(const Element* element);
bool isRoofFamilyInstance(const Element* element);
bool isInPlace(const Element* element);
// In-place families with solids, which can host inserts just as walls and floors do.
bool isHostingFamilyInstance(const Element* element, const Element*, const FamilyBase* family);
bool isStructFramingCategory(const Element* element);
bool isMullion(const FamilyInstance* instance);
bool isDoorOrWindow(const Element* element);
double getSymbolWindowHeight(const FamilyInstance* instance);  // from its type; 0 if the type has none
namespace FamilyUtil {
bool isRailingSupport(const FamilyInstance* instance);
}

// ---- Columns and framing ---------------------------------------------------------------------------------------
bool isArchColumn(const FamilyInstance* instance);
bool isStructColumn(const FamilyInstance* instance);
bool isColumn(const FamilyInstance* instance);
bool isStructuralColumn(const Element* element, bool* isCurveDriven = nullptr);  // by structural type, not category
bool isBeam(const Element* element);
bool isBrace(const Element* element);
bool isCurveDrivenFamilyInstanceArch(const Element* element);
void markCurveDrivenFamilyInstanceAtomArch(Element* element);

// ---- Curtain panels and mullions -------------------------------------------------------------------------------
bool isCurtainPanel(const Element* element);
bool isSymbolCurtainWallPanel(const FamilySymbol* type);
bool isSymbolMullion(const FamilySymbol* type);
// Includes doors and windows, which can also be panels.
bool isCurtainPanelSymbol(const ControlledConstDocAccess& doc, const ElemRecAccess& type);
bool isStandaloneCurtainPanel(const FamilyInstance* instance);  // a panel that isn't in a curtain grid
bool isHiddenByGrid(const FamilyInstance& instance);            // in a grid whose elements around it are all hidden

// ---- Families and types ----------------------------------------------------------------------------------------
bool isFamilyGeometryTagged(const FamilyBase* family);
bool isFamilyInstanceGeometryTagged(const FamilyInstance* instance);
// Types whose instances need no host object: they are placed freely, on a work plane or on a face.
bool isFreeFamilySymbolElement(const Element* type);
bool isFreeFamilySymbol(const ADocument* doc, ElementId typeId);

// Whether the family comes from an old document. Its instances then don't wait until their hosts have been cut, and
// don't cut the walls around an embedded host.
bool familyLoadedBefore1053(const FamilyInstance* instance);

// ---- How instances are placed ----------------------------------------------------------------------------------
// Whether freely placed instances may follow the surface below them.
bool mayHaveFreeHost(const FamilyInstance* instance);
bool isVerticalInstance(const FamilyInstance* instance);  // stays upright on a sloping work plane
// Whether the instance is placed between two levels. Curve-driven columns are included only on request.
bool hasLevelRefs(const FamilyInstance* instance, bool curveDrivenColumnsToo);
// The same, but excluding in-place instances.
bool isBetweenLevels(const FamilyInstance& instance);
// In-place hosts and walls on mass faces can have any shape. Their inserts are placed on one of their faces.
bool isFreeFormHost(const Element* host);
bool isFreeFormWall(const Element* host);
bool isInFreeFormHost(const FamilyInstance* instance);
// Columns and foundations keep their distance from the grid lines they were placed next to.
bool useOffsetPosForSymbol(const FamilySymbol* type);

namespace HYLLevelBasedComponent {
bool isOneLevelBasedComponent(const FamilyInstance* instance);
bool isOneLevelBasedComponent(const FamilySymbol* type);
// Fittings and equipment belong to a level even if they are placed in an elevation view. `behavior` 32 is equipment for
// which this applies.
bool isHYLLevelBasedComponentInElev_impl(ElementId categoryId, int behavior, bool isOneLevelBased, const DBView* view);
}  // namespace HYLLevelBasedComponent

// ---- How instances are displayed -------------------------------------------------------------------------------
// How the instance is shown as content of a family; None in a project. `isPretagging` (optional) returns whether it is
// a tag included in the family.
FamElemVisType::Enum getVisTypeOfFamInst(const FamilyInstance* instance, bool* isPretagging = nullptr);

// The transform of the point by which the instance was placed.
void getRefPntTrf(const FamilyInstance* instance, Trf* trf);
