// Classifies elements, instances and types by what can be read from their class, category, type
// and family. Most checks are built in layers: a cast or null test comes first, then a property of
// the instance, its type or its family, and broader checks call the narrower ones. It matters
// which source a check reads, because the instance's category, its type's category, its structural
// type and its family's flags are separate values. Nearly everything only reads; the exception
// marks an atom of an element as touched. The later functions derive display type, placement point
// and opening height.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Instances/InstanceKinds.h"

#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Family/FamilyVersionKey.h"
#include "Family/GridFamRef.h"
#include "Formex/CurveLoop.h"
#include "Instances/FamilyInstance.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"

namespace {
// The family of the computed type. Warns if there is none.
const Family* getFamilyOrWarn(const FamilyInstance* instance) {
    // The instance must not be null here. The two warning texts tell a missing type from a type
    // without a family, and both cases return null.
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN(type ? "No family" : "No symbol");
    return family;
}
}  // namespace

// ---- Instances by their category -------------------------------------------------------------------------------

bool isInstanceOfCategory(const Element* element, ElementId categoryId) {
    // The cast fails for null, so the category is read only from a real instance. An invalid id
    // skips the category test and accepts any instance.
    return asKindOf<FamilyInstance>(element) && (!categoryId.isValid() || element->getCategoryId() == categoryId);
}

bool isInPlaceInstanceOfCategory(const Element* element, ElementId categoryId) {
    return isInPlace(element) && isInstanceOfCategory(element, categoryId);
}

bool isWallFamilyInstance(const Element* element) { return isInstanceOfCategory(element, OST_Walls); }
bool isCeilingFamilyInstance(const Element* element) { return isInstanceOfCategory(element, OST_Ceilings); }
bool isFloorFamilyInstance(const Element* element) { return isInstanceOfCategory(element, OST_Floors); }
bool isRoofFamilyInstance(const Element* element) { return isInstanceOfCategory(element, OST_Roofs); }

// In-place is a property of the family, so an instance without a family gets false.
bool isInPlace(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    const Family* family = instance ? instance->getFamInstFamily() : nullptr;
    return family && family->isInPlace();
}

// The family is supplied by the caller and isn't compared with the element's own. The second
// element is ignored.
bool isHostingFamilyInstance(const Element* element, const Element*, const FamilyBase* family) {
    return asKindOf<FamilyInstance>(element) && family && family->isInPlace() && family->isModel() && !family->is2d();
}

// Works on any element, not just family instances, unlike the wall, floor and roof checks above.
bool isStructFramingCategory(const Element* element) {
    return element && element->getCategoryId() == OST_StructuralFraming;
}
bool isMullion(const FamilyInstance* instance) {
    return instance && instance->getCategoryId() == OST_CurtainWallMullions;
}

bool FamilyUtil::isRailingSupport(const FamilyInstance* instance) {
    return instance && instance->getCategoryId() == OST_RailingSupport;
}

// ---- Columns and framing ---------------------------------------------------------------------------------------

namespace {
// Reads the category of the computed type, whereas the checks for mullions and railing supports
// read that of the instance.
bool isOfTypeCategory(const FamilyInstance* instance, ElementId categoryId) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    return type && type->getCategoryId() == categoryId;
}

// Relies on the structural type stored for the instance and ignores its category.
bool isUsedAs(const Element* element, StructuralType::Enum use) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && instance->getStructType() == use;
}
}  // namespace

bool isArchColumn(const FamilyInstance* instance) { return isOfTypeCategory(instance, OST_Columns); }
bool isStructColumn(const FamilyInstance* instance) { return isOfTypeCategory(instance, OST_StructuralColumns); }

// Asks the type itself, so this isn't defined as the union of the two category checks above.
bool isColumn(const FamilyInstance* instance) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    return type && type->isColumn();
}

bool isStructuralColumn(const Element* element, bool* isCurveDriven) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    // The flag is set on every call, even when the function returns false, and is false for null
    // or other elements. The two results are independent and neither should be inferred from the
    // other.
    if (isCurveDriven)
        *isCurveDriven = instance && instance->isCurveDrivenColumn();
    return isUsedAs(element, StructuralType::Column);
}

bool isBeam(const Element* element) { return isUsedAs(element, StructuralType::Beam); }
bool isBrace(const Element* element) { return isUsedAs(element, StructuralType::Brace); }

bool isCurveDrivenFamilyInstanceArch(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && instance->getCurveDriver();
}

void markCurveDrivenFamilyInstanceAtomArch(Element* element) {
    // The check also rejects null, so the call below always has an element.
    if (isCurveDrivenFamilyInstanceArch(element))
        element->markAtomTouched(AtomType::CurveSketchPlane);
}

// ---- Curtain panels and mullions -------------------------------------------------------------------------------

bool isSymbolCurtainWallPanel(const FamilySymbol* type) {
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family && family->isCurtainPanel();
}

// Uses the assigned type from getSymbol, not the computed one that the column checks use.
bool isCurtainPanel(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && isSymbolCurtainWallPanel(asKindOf<FamilySymbol>(instance->getSymbol()));
}

bool isSymbolMullion(const FamilySymbol* type) { return type && type->getCategoryId() == OST_CurtainWallMullions; }

bool isCurtainPanelSymbol(const ControlledConstDocAccess&, const ElemRecAccess& type) {
    if (!type.isElementKindOf(FamilySymbol::s_GetARunTimeClass()))
        return false;
    const ElementId category = type.categoryId();
    // Doors and windows are ambiguous by category, so only for them is the element itself fetched
    // and its family asked. Any other type is settled by the category in the record.
    if (category != OST_Windows && category != OST_Doors)
        return category == OST_CurtainWallPanels;
    return isSymbolCurtainWallPanel(asKindOf<FamilySymbol>(type.getElement()));
}

bool isHiddenByGrid(const FamilyInstance& instance) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    // One reference whose grid place is visible is enough to keep the instance from counting as
    // hidden.
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (!grids.isHidden(instance.getDocument(), getGridPlace(instance.getFamilyRef(i))))
            return false;
    // Without references the loop proves nothing, so such an instance isn't hidden by a grid.
    return instance.getNumRefs() > 0;
}

// The panel check comes first and rejects null before the grid module is asked.
bool isStandaloneCurtainPanel(const FamilyInstance* instance) {
    return isCurtainPanel(instance) && !DLLAccess_Mullara::getInstance().isGridHeldPanel(instance);
}

// ---- Families and types ----------------------------------------------------------------------------------------

bool isFamilyGeometryTagged(const FamilyBase* family) { return family && !family->is2d(); }

bool isFamilyInstanceGeometryTagged(const FamilyInstance* instance) {
    return instance && isFamilyGeometryTagged(instance->getFamInstFamilyBase());
}

// The decision is made on the family of the master type, and a type without a master or family
// isn't free.
bool isFreeFamilySymbolElement(const Element* element) {
    const FamilySymbol* type = asKindOf<FamilySymbol>(element);
    const FamilySymbol* master = type ? type->getMasterSymbol() : nullptr;
    const Family* family = master ? master->getSymbolFamily() : nullptr;
    if (!family)
        return false;
    const FamHost::FamilyHosts host = family->getHostType(0);
    // Only families without a host or based on a work plane remain, and curtain panels are
    // excluded even then.
    if ((host != FamHost::None && host != FamHost::WorkPlane) || family->isCurtainPanel())
        return false;
    const ElementId category = family->getFamilyCategoryId();
    // Mullions are never free. Framing is free only if its family isn't curve-driven: a framing
    // family placed by a point passes, a beam drawn along a curve doesn't.
    return category != OST_CurtainWallMullions && (category != OST_StructuralFraming || !family->isCrvDriven());
}

bool isFreeFamilySymbol(const ADocument* doc, ElementId typeId) {
    return isFreeFamilySymbolElement(doc->getElement(typeId));
}

bool familyLoadedBefore1053(const FamilyInstance* instance) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family for the instance");
    // An instance without a family counts as old, and so does null, after the warning above.
    return !family || !family->hasBeenLoadedAfter(FamilyVersionKey::OrderHostCuts);
}

// ---- How instances are placed ----------------------------------------------------------------------------------

bool mayHaveFreeHost(const FamilyInstance* instance) {
    const Family* family = getFamilyOrWarn(instance);
    // A 2D model family also qualifies if this instance is based on a work plane, even when the
    // family itself doesn't allow a free host. The instance is dereferenced, so it must not be
    // null.
    return family &&
           (family->mayHaveFreeHost() || (family->is2d() && family->isModel() && instance->isWorkPlaneBasedInst()));
}

// Any family instance counts here, whereas the wall version below also requires the wall category.
bool isFreeFormHost(const Element* host) { return asKindOf<FamilyInstance>(host) || asKindOf<FaceWall>(host); }
bool isFreeFormWall(const Element* host) { return isWallFamilyInstance(host) || asKindOf<FaceWall>(host); }
bool isInFreeFormHost(const FamilyInstance* instance) { return instance && isFreeFormHost(instance->getHostElem()); }

bool isVerticalInstance(const FamilyInstance* instance) {
    const Family* family = getFamilyOrWarn(instance);
    return family && family->isVertical();
}

bool hasLevelRefs(const FamilyInstance* instance, bool curveDrivenColumnsToo) {
    const Family* family = instance ? instance->getFamInstFamily() : nullptr;
    // The family decides first through the overload that takes a family. The flag matters only for
    // curve-driven columns: with false they are rejected, with true they are treated as the
    // others.
    return family && hasLevelRefs(family) && (curveDrivenColumnsToo || !instance->isCurveDrivenColumn());
}

bool isBetweenLevels(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    // Passing true keeps curve-driven columns in, so only in-place families are taken out.
    return hasLevelRefs(&instance, true) && !(family && family->isInPlace());
}

// The type must not be null.
bool useOffsetPosForSymbol(const FamilySymbol* type) {
    return type->isColumn() || type->getCategoryId() == OST_StructuralFoundation;
}

namespace {

// A missing family is treated as an invalid placement type and so fails all three comparisons.
// Adaptive families count as based on one level too.
bool isOneLevelBasedFamily(const Family* family) {
    const FamilyPlacementType::Enum type = family ? family->getFamilyPlacementType_() : FamilyPlacementType::Invalid;
    return type == FamilyPlacementType::OneLevelBased || type == FamilyPlacementType::OneLevelBasedHosted ||
           type == FamilyPlacementType::Adaptive;
}

}  // namespace

// Null gives a warning as well as false, but a missing family gives false silently. The overload
// for types behaves the same way.
bool HYLLevelBasedComponent::isOneLevelBasedComponent(const FamilyInstance* instance) {
    if (!instance)
        A_WARN("Bad input arguments for isOneLevelBasedComponent");
    return instance && isOneLevelBasedFamily(instance->getFamInstFamily());
}

bool HYLLevelBasedComponent::isOneLevelBasedComponent(const FamilySymbol* type) {
    if (!type)
        A_WARN("Bad input arguments for isOneLevelBasedComponent");
    return type && isOneLevelBasedFamily(type->getSymbolFamily());
}

bool HYLLevelBasedComponent::isHYLLevelBasedComponentInElev_impl(ElementId categoryId, int behavior,
                                                                 bool isOneLevelBased, const DBView* view) {
    constexpr ElementId categories[] = {OST_DuctFitting,      OST_DuctAccessory,      OST_PipeFitting,
                                        OST_PipeAccessory,    OST_ConduitFitting,     OST_CableTrayFitting,
                                        OST_PlumbingFixtures, OST_ElectricalEquipment};
    constexpr int mechanicalEquipment = 32;
    if (!view)
        return A_WARNED(false, "Bad input arguments for isHYLLevelBasedComponentInElev_impl");
    // Mechanical equipment is kept out of the list because it counts only with the behavior value
    // 32. A duct fitting passes with any behavior, while mechanical equipment with 31 doesn't.
    const bool isOfSystems =
        isOneOf(categoryId, categories) || (categoryId == OST_MechanicalEquipment && behavior == mechanicalEquipment);
    // All three conditions must hold, and the view type compared is Section.
    return isOneLevelBased && isOfSystems && view->getViewType() == ViewType::Section;
}

// ---- How instances are displayed -------------------------------------------------------------------------------

FamElemVisType::Enum getVisTypeOfFamInst(const FamilyInstance* instance, bool* isPretagging) {
    // The output is written before any return, so it is valid whatever type is returned. The
    // instance must not be null.
    const bool pretags = instance->isPretagging();
    if (isPretagging)
        *isPretagging = pretags;
    if (pretags)
        return FamElemVisType::Planar;
    const ADocument* doc = instance->getDocument();
    // A transient instance is judged by the family that owns its document, any other by its own
    // family id. If that id doesn't lead to a family element in the document, the instance isn't
    // family content and the result is None.
    const ElementId owner = instance->isTransient() && doc ? doc->getOwnerFamilyId() : instance->getFamilyId();
    const Family* family = doc && doc->getElementAs<FamilyBase>(owner) ? instance->getFamInstFamily() : nullptr;
    // From here on the instance's own family decides, no longer the owner. Families that aren't
    // model families also give None.
    if (!family || !family->isModel())
        return FamElemVisType::None;
    return family->is2d() ? FamElemVisType::Planar : FamElemVisType::Model;
}

void getRefPntTrf(const FamilyInstance* instance, Trf* trf) {
    XYZ origin;
    // The insertion point is in the coordinates of the type, so it is applied inside the
    // instance's transform. With an insertion point of (1, 0, 0) and an instance moved by (10, 0,
    // 0), the resulting origin is (11, 0, 0).
    instance->getInsertionPointInSym(&origin);
    *trf = instance->getTrf() * Trf::translation(origin);
}

bool isDoorOrWindow(const Element* element) {
    // The element is read without a test, so it must not be null.
    const ElementId category = element->getCategoryId();
    return category == OST_Doors || category == OST_Windows;
}

namespace {
// Measures the opening from the cut loops of the type. Cuts that fail or have no loop are skipped,
// and if none is left the height is 0. An outline from z = 1 to z = 8 gives 7.
double getOpeningHeight(const FamilySymbol& type) {
    Outline opening;
    for (int i = 0; i < type.getNumCuts(); ++i)
        if (const CurveLoop* loop = nullptr; type.getCut(i, &loop, nullptr, nullptr) && loop)
            loop->getBBox(&opening);
    return opening.isEmpty() ? 0.0 : opening.getMax().z - opening.getMin().z;
}
}  // namespace

// A family may use its own parameter for the height of its opening. The built-in one is then empty.
double getSymbolWindowHeight(const FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(0.0, "No pFamSym");
    // Every category other than doors uses the window parameter.
    const ElementId param = instance->getCategoryId() == OST_Doors ? DOOR_HEIGHT : WINDOW_HEIGHT;
    ParamStorage height;
    // A zero return from getParam_ means the value was read. Zero or negative heights are treated
    // as not set, so the search goes on.
    if (!type->getParams().getParam_(param, &height) && height.getDbl() > 0.0)
        return height.getDbl();
    // Next comes the same parameter on the master type, which may be missing or lack the
    // parameter.
    const FamilySymbol* master = instance->getMasterFamilySymbol();
    const Owner<ParameterValue> ofMaster = master ? master->getParameterValue(param) : Owner<ParameterValue>();
    // The geometry is measured only as a last resort. With 0 on the type and 2.5 on the master,
    // the result is 2.5 and the cuts aren't looked at.
    return ofMaster && ofMaster->asDouble() > 0.0 ? ofMaster->asDouble() : getOpeningHeight(*type);
}
