// Category, name, visibility and other properties of instances.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Annora/Leader.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Graphics/AnnotationContent.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/AfterMoves.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/RejectedViewRules.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

// A copy that records an earlier state isn't in a document, but its InstanceInfo still refers to the document of its
// type.
static const FamilySymbol* findTypeOfCopy(const FamilyInstance& instance) {
    // Null comes back both for an instance that is in a document and for one whose InstanceInfo
    // has no document either, so callers must cope with finding no type.
    const InstanceInfo& info = instance.getInstanceInfo();
    return !instance.getDocument() && info.getDocument()
               ? info.getDocument()->getElementAs<FamilySymbol>(info.getSymbolId())
               : nullptr;
}

// The category comes from the type whenever one is found, and m_cachedCategoryId is refreshed on
// the way, although the method is const. Once the type can no longer be found, the last category
// read from it is still returned.
ElementId FamilyInstance::getCategoryId() const {
    const FamilySymbol* type = getAnyFamilySymbol();
    // The search through InstanceInfo is made only while nothing is cached, so a copy that already
    // knows its category skips it.
    if (!type && !m_cachedCategoryId.isValid())
        type = findTypeOfCopy(*this);
    if (type)
        m_cachedCategoryId = type->getCategoryId();
    else if (!isTransient() && !m_cachedCategoryId.isValid())
        A_WARN_SEVERITY(5, "Non-transient inst without symbol");
    // Invalid if no type was ever found. For a transient instance that is accepted without a
    // warning.
    return m_cachedCategoryId;
}

// The result is a reference to the caller's own string, so name must not be null and must outlive
// the use of the result. Names are tried in order: first the design property manager, then the
// type, then a placeholder.
const AString& FamilyInstance::getName(AString* name) const {
    *name = AString();
    if (m_pDesignPropManager)
        m_pDesignPropManager->getName(name);
    if (!name->empty())
        return *name;
    // The placeholder appears only if an id for the type is known but the type itself can't be
    // found. With no valid id the name stays empty.
    if (const ElementType* type = getSymbol())
        type->getName(name);
    else if (getComputedSymbolId().isValid())
        *name = "<DELETED SYMBOL>";
    return *name;
}

// Without a type the result is -1 cast to the enum, so callers have to expect a value besides the
// part types proper.
PartType::Enum FamilyInstance::partType() const {
    const FamilySymbol* type = getComputedSymbol();
    return type ? type->partType() : static_cast<PartType::Enum>(-1);
}

int FamilyInstance::behaviorType() const {
    const FamilySymbol* type = getComputedSymbol();
    return type ? type->behaviorType() : 0;
}

// ---- Visibility ------------------------------------------------------------------------------------------------

bool FamilyInstance::isInvisible() const {
    // A curve-driven instance is judged by length alone and m_invisible is ignored. A length of
    // 1e-9 is hidden even if m_invisible is false, and a length of 2.0 is shown even if it is
    // true. Dormant instances are hidden before either test.
    constexpr double kLeastLength = 3e-9;
    if (m_instDormant)
        return true;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    return driver ? driver->getLength() < kLeastLength : m_invisible;
}

void FamilyInstance::setVisibility(const FamElemVisibility& visibility) {
    // An equal setting returns before preTouch, so assigning the same visibility again doesn't
    // mark the instance as changed.
    if (visibility.isEqual(m_famElemVisibility))
        return;
    // preTouch comes before the member is changed, here as in the other setters, and the parameter
    // is marked so that what depends on it can follow.
    preTouch();
    markAtomTouched(AtomType::Param, CURVE_VISIBILITY_PARAM);
    m_famElemVisibility = visibility;
}

static bool mayBoundRooms(const FamilyInstance* instance) {
    return DLLAccess_Zonara::getInstance().mayBoundRooms(instance);
}
// The flag alone isn't enough: the Zonara module must also allow this instance to bound rooms. An
// instance with the flag set can therefore still answer false.
bool FamilyInstance::isRoomBounding() const { return m_roomBounding && mayBoundRooms(this); }
bool FamilyInstance::isNotRoomBoundingFamInstance() const { return !m_roomBounding && !mayBoundRooms(this); }

void FamilyInstance::setRoomBounding(bool roomBounding) {
    if (roomBounding == m_roomBounding)
        return;
    preTouch();
    m_roomBounding = roomBounding;
    // Dummies take the new value too, but their parameter isn't marked as touched.
    if (!isDummy())
        markAtomTouched(AtomType::Param, WALL_ATTR_ROOM_BOUNDING);
}

// ---- Views -----------------------------------------------------------------------------------------------------

namespace {

// Flat instances in families are shown in views that look straight at them, and tags in plans.
bool showsFlat(const FamilyInstance& instance, const DBView* view, bool pretags) {
    const int viewType = view->getViewType();
    const bool isPlan = viewType == ViewType::FloorPlan || viewType == ViewType::CeilingPlan;
    // This settles two cases at once. Pretags are shown in floor and ceiling plans and nowhere
    // else, whatever their direction. Other flat instances are rejected in views that are neither
    // plans nor sections, and go on to the direction test in the rest.
    if (pretags || !(isPlan || viewType == ViewType::Section))
        return pretags && isPlan;
    XYZ eye;
    view->getViewDirections(nullptr, nullptr, &eye);
    // The cross product vanishes for parallel and for opposite vectors, so an instance counts from
    // the front and from the back. With its z axis at (0, 0, 1), an eye direction of (0, 0, -1)
    // shows it and (0, 1, 0) doesn't.
    return vecIsNull(vecCross(instance.getTrf().getZ(), eye));
}

// Parts are hidden together with their panel.
bool isHiddenWithPanel(const FamilyInstance& instance) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    ADocument* doc = instance.getDocument();
    // Starting from the number of references keeps an instance without any from counting as
    // hidden. The loop then stops at the first reference whose panel can be seen, so the instance
    // is hidden only if the panels of all its references are.
    bool isHidden = instance.getNumRefs() > 0;
    for (int i = 0; i < instance.getNumRefs() && isHidden; ++i)
        isHidden = grids.isHidden(doc, getGridPlace(instance.getFamilyRef(i))) ||
                   thisRefPanelIsInvisible(doc, instance.getFamilyRef(i));
    // Nested instances follow the ones that contain them: the search climbs until a hidden one is
    // found or there is no outer instance left.
    const FamilyInstance* outer = instance.getSuperInstance();
    return isHidden || (outer && isHiddenWithPanel(*outer));
}

}  // namespace

// The order of the tests matters, since each one decides for its kind of view. A null view is
// allowed and leaves only the instance's own visibility and the hiding by a grid.
bool FamilyInstance::familyInstanceIsVisible(const DBView* view) const {
    // Asked before isInvisible, so the schedule goes by category alone and accepts even structural
    // columns that are hidden elsewhere.
    if (view && view->getViewType() == ViewType::GraphicalColumnSchedule)
        return getCategoryId() == OST_StructuralColumns;
    if (isInvisible())
        return false;
    if (asKindOf<DBViewDrafting>(view)) {
        // In drafting views an instance without a type or family isn't shown, and one that has
        // them needs a type for drafting or a 2D family.
        const FamilySymbol* type = getComputedSymbol();
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        return family && (type->isForDrafting() || family->is2d());  // in families, details are part of the model
    }
    bool pretags = false;
    // getVisTypeOfFamInst also fills in pretags, which showsFlat needs, so it has to be called
    // before it. Planar instances return here and never reach the grid test.
    if (view && getVisTypeOfFamInst(this, &pretags) == FamElemVisType::Planar)
        return showsFlat(*this, view, pretags);
    return !isHiddenByGrid(*this);
}

int FamilyInstance::getPresentationType() const {
    const FamilySymbol* type = getAnyFamilySymbol();
    if (!type && !isTransient())
        A_WARN_SEVERITY(5, "Non-transient inst without symbol");
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // Instances of 2D families have presentation type 1. Those without a type or family fall back
    // to the base class like the rest.
    return family && family->is2d() ? 1 : InsertableInst::getPresentationType();
}

RejectedViewRules FamilyInstance::getRejectedViewRules(const ElemRecAccess* record) const {
    RejectedViewRules rules;
    const FamilyInstance* outer = getSuperInstance();
    // A nested instance is judged by the family of its outer instance, so that its parts disappear
    // along with an in-place family that is being edited.
    const FamilyInstance& shown = outer ? *outer : *this;
    const FamilySymbol* type = shown.getAnyFamilySymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    const ADocument* doc = getDocument();
    // The family counts as being edited if this instance lies in the document that the in-place
    // family owns.
    const bool isEdited = family && family->isInPlace() && doc && doc->getOwnerFamilyId() == family->getId();
    if (isInvisible() || isHiddenWithPanel(*this) || isEdited) {
        // These rules replace those of the base class instead of adding to them, which is why the
        // base class is asked only afterwards.
        rules.rejectAllViewTypes();
        return rules;
    }
    rules = InsertableInst::getRejectedViewRules(record);
    // The caller's record is used if there is one, otherwise one is made from this instance. Model
    // objects are kept off sheets on top of what the base class rejects.
    if ((record ? *record : ElemRecAccess(this)).grepObjectTypeIsModel())
        rules.setBit(ViewType::Sheet, true);
    return rules;
}

// ---- Leaders ---------------------------------------------------------------------------------------------------

OwnerArr<Leader>* FamilyInstance::getLeadersFW() {
    // The caller changes the array through the pointer, out of sight of this class, so preTouch
    // has to happen before it is handed out. The other methods that give write access do the same.
    preTouch();
    return &m_leaders;
}

void FamilyInstance::transformLeaders(const Trf& trf) {
    if (m_leaders.empty())
        return;
    preTouch();
    for (Leader* leader : m_leaders)
        leader->transform(trf);
}

// ---- Offset positions ------------------------------------------------------------------------------------------

void FamilyInstance::setUseOffsetPos(bool use) {
    // Stored positions belong to the old setting, so they are cleared whenever it changes.
    // Measuring comes last, because clearing after it would throw away the new positions, and it
    // needs an instance with a document and a valid id.
    if (use != m_useOffsetPos) {
        preTouch();
        m_useOffsetPos = use;
        if (hasMoveWithGridParam())
            markAtomTouched(AtomType::Param, INSTANCE_MOVES_WITH_GRID_PARAM);
        clearOffsetPos();
        if (use && getDocument() && getId().isValid())
            measureAfterMoves(this);
    }
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    // This stands outside the test for a change, so passing false releases the instance from its
    // system even if the setting was false already.
    if (!use && structure.isMemberOfSystem(this))
        structure.releaseFromSystem(this, -1);
}

// More than a query: an index out of range also raises a warning. The methods that read, write or
// remove a position rely on it as their range check, so callers that merely probe for an index
// will cause warnings.
bool FamilyInstance::hasOffsetPos(int index) const {
    if (index < 0 || index >= m_offsetPosArr.size())
        A_WARN("No such offset position");
    return index >= 0 && index < m_offsetPosArr.size();
}

const OffsetPosInfo* FamilyInstance::getOffsetPos(int index) const {
    return hasOffsetPos(index) ? m_offsetPosArr[index] : nullptr;
}

OffsetPosInfo* FamilyInstance::getOffsetPosForWrite(int index) {
    if (!hasOffsetPos(index))
        return nullptr;
    preTouch();
    return m_offsetPosArr[index];
}

void FamilyInstance::addOffsetPos(OffsetPosInfo* position) {
    preTouch();
    m_offsetPosArr.append(position);
}

void FamilyInstance::removeOffsetPos(int index) {
    if (!hasOffsetPos(index))
        return;
    preTouch();
    m_offsetPosArr.removeAt(index);
}

void FamilyInstance::clearOffsetPos() {
    // Nothing to clear means no preTouch, so an instance without positions isn't marked as
    // changed.
    if (m_offsetPosArr.empty())
        return;
    preTouch();
    m_offsetPosArr.clear();
}

// ---- Sub-instances ---------------------------------------------------------------------------------------------

FamilyInstance* FamilyInstance::getSuperInstance() {
    ADocument* doc = getDocument();
    // Null without a document, so a copy that isn't in one has no outer instance as far as callers
    // can tell.
    return doc ? doc->getElementAs<FamilyInstance>(m_superInstanceId) : nullptr;
}

kvo::Map<ElementId, int>& FamilyInstance::getSubInstTableFW() {
    preTouch();
    return m_subInstTable;
}

void FamilyInstance::getSubComponentIds_(Arr<ElementId>* ids) const {
    // The ids are added to what the array already holds. The numbers stored with them are left
    // out.
    for (const auto& [id, index] : m_subInstTable)
        ids->append(id);
}

// ---- Levels ----------------------------------------------------------------------------------------------------

const Level* FamilyInstance::getAssocLevel() const {
    const ADocument* doc = getDocument();
    return doc ? doc->getElementAs<Level>(getAssocLevelId()) : nullptr;
}

// ---- Values ----------------------------------------------------------------------------------------------------

FamilyParams* FamilyInstance::getInstanceParamsForWrite() {
    preTouch();
    return m_pInstParams.get();
}

FamilyParams* FamilyInstance::getInputInstanceParamsForWrite() {
    preTouch();
    return m_pInputInstParams.get();
}

Err FamilyInstance::replaceInstanceFamParam(ElementId oldId, ElementId newId) {
    preTouch();
    // Needs m_pInstParams to be set. The result returned is that of this step alone, and the
    // replacement through PEP follows whatever it is.
    const Err err = m_pInstParams->replaceParamImpl(getDocument(), oldId, newId);
    PEP::replacePropId(this, oldId, newId);
    return err;
}

bool FamilyInstance::hasMoveWithGridParam() const {
    // Goes by category, so it also works for a copy whose category is known only from its
    // InstanceInfo or the cache. setUseOffsetPos asks it before marking the parameter.
    const ElementId category = getCategoryId();
    return category == OST_StructuralFoundation || category == OST_StructuralColumns || category == OST_Columns;
}

// New leaders are placed one below the other, to the left of the annotation.
void FamilyInstance::setLeadersNumber(int number, bool regenerate, bool place) {
    // Directions and scale come from the owner view, so without one nothing changes, not even the
    // number of leaders.
    const DBView* view = getOwnerDBView();
    if (!view)
        return;
    XYZ right, up;
    view->getViewDirections(&right, &up, nullptr);
    BoxMiddlePoints box;
    if (getGenericAnnotationBoxMiddlePoints(this, &box, view) == Err_Success) {
        XYZ across = box[1] - box[0], upwards = box[3] - box[2];
        // The sides of the annotation replace the view's directions only if both can be
        // normalised. A box with no width or no height keeps both directions of the view, so the
        // two are never mixed.
        if (vecUnit(&across) == Err_Success && vecUnit(&upwards) == Err_Success) {
            right = across;
            up = upwards;
        }
    }
    OwnerArr<Leader>& leaders = *getLeadersFW();
    // Leaders are removed from the end, so the earlier ones keep their places. A negative number
    // is treated as 0, or the loop would go on with an empty array.
    while (leaders.size() > std::max(number, 0))
        leaders.removeAt(leaders.size() - 1);
    const XYZ& origin = getTrf().getOrigin();
    const double step = 1.0 / 6.0 / view->getViewScale_();
    // Each new leader is placed by how many exist already. With a step of 0.5 and two leaders, the
    // third goes 0.5 to the left and 0.1 * 0.5 * 2 = 0.1 down. Without place they all start at the
    // origin.
    while (leaders.size() < number)
        leaders.append(new Leader(place ? origin - step * right - 0.1 * step * leaders.size() * up : origin));
    if (regenerate)
        regenLeaders();
    markAtomTouched(AtomType::Finish);
}

// The distances from the type's origin to the sides of its bounding box.
void FamilyInstance::getMinClearances(double* left, double* right, double* above, double* below) const {
    XYZ low, high, origin;
    const FamilySymbol* type = getComputedSymbol();
    // Without a type or a bounding box the outputs keep their old values, so callers should set
    // them beforehand.
    if (!type || !type->getBBox(&low, &high))
        return;
    type->getOrigin(&origin);
    // Measured in the type's own coordinates, with z as the height. An origin at x = 0 in a box
    // from -0.5 to 2 gives 0.5 on the left and 2 on the right. Callers may pass null for sides
    // they don't need.
    const std::pair<double*, double> clearances[] = {
        {left, origin.x - low.x}, {right, high.x - origin.x}, {above, high.z - origin.z}, {below, origin.z - low.z}};
    for (auto [clearance, value] : clearances)
        if (clearance)
            *clearance = value;
}
