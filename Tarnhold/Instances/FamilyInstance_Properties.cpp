// Category, name, visibility and values.
#define A_SOURCE "Elem\\FamInst"
#include "Annora/Leader.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Views/RejectedViewRules.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

ElementId FamilyInstance::getCategoryId() const {
    if (const FamilySymbol* type = getAnyFamilySymbol())
        m_cachedCategoryId = type->getCategoryId();
    else if (!isTransient() && !m_cachedCategoryId.isValid())
        A_WARN_SEVERITY(5, "Non-transient inst without symbol");
    return m_cachedCategoryId;
}

const AString& FamilyInstance::getName(AString* name) const {
    *name = AString();
    if (const ElementType* type = getSymbol())
        type->getName(name);
    else if (getComputedSymbolId().isValid())
        *name = "<DELETED SYMBOL>";
    return *name;
}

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
    constexpr double kLeastLength = 3e-9;
    if (m_instDormant)
        return true;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    return driver ? driver->getLength() < kLeastLength : m_invisible;
}

void FamilyInstance::setVisibility(const FamElemVisibility& visibility) {
    if (visibility.isEqual(m_famElemVisibility))
        return;
    preTouch();
    markAtomTouched(AtomType::Param, CURVE_VISIBILITY_PARAM);
    m_famElemVisibility = visibility;
}

static bool concernsRooms(const FamilyInstance* instance) {
    const DLLAccess_Zonara* rooms = DLLAccess_Zonara::getInstance();
    return rooms && (rooms->boundsRooms(instance) || rooms->mayBoundRooms(instance));
}

bool FamilyInstance::isRoomBounding() const { return m_roomBounding && concernsRooms(this); }
bool FamilyInstance::isNotRoomBoundingFamInstance() const { return !m_roomBounding && !concernsRooms(this); }

void FamilyInstance::setRoomBounding(bool roomBounding) {
    if (roomBounding == m_roomBounding)
        return;
    preTouch();
    m_roomBounding = roomBounding;
    if (!isDummy())
        markAtomTouched(AtomType::Param, WALL_ATTR_ROOM_BOUNDING);
}

// ---- Leaders ---------------------------------------------------------------------------------------------------

OwnerArr<Leader>* FamilyInstance::getLeadersFW() {
    preTouch();
    return &m_leaders;
}

void FamilyInstance::transformLeaders(const Trf& trf) {
    for (Leader* leader : m_leaders)
        leader->transform(trf);
}

// ---- Offset positions ------------------------------------------------------------------------------------------

void FamilyInstance::setUseOffsetPos(bool use) {
    if (use != m_useOffsetPos) {
        preTouch();
        m_useOffsetPos = use;
        if (hasMoveWithGridParam())
            markAtomTouched(AtomType::Param, INSTANCE_MOVES_WITH_GRID_PARAM);
        clearOffsetPos();
    }
    DLLAccess_Trussel* structure = DLLAccess_Trussel::getInstance();
    if (!use && structure && structure->isMemberOfSystem(this))
        structure->releaseFromSystem(this, -1);
}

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
    if (m_offsetPosArr.empty())
        return;
    preTouch();
    m_offsetPosArr.clear();
}

// ---- Sub-instances ---------------------------------------------------------------------------------------------

FamilyInstance* FamilyInstance::getSuperInstance() {
    ADocument* doc = Element::getADocument();
    return doc ? doc->getElementAs<FamilyInstance>(m_superInstanceId) : nullptr;
}

kvo::Map<ElementId, int>& FamilyInstance::getSubInstTableFW() {
    preTouch();
    return m_subInstTable;
}

void FamilyInstance::getSubComponentIds_(Arr<ElementId>* ids) const {
    for (const auto& [id, index] : m_subInstTable)
        ids->append(id);
}

// ---- Levels ----------------------------------------------------------------------------------------------------

const Level* FamilyInstance::getAssocLevel() const {
    const ADocument* doc = Element::getADocument();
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
    const Err err = m_pInstParams->replaceParamImpl(Element::getADocument(), oldId, newId);
    PEP::replacePropId(this, oldId, newId);
    return err;
}

bool FamilyInstance::hasMoveWithGridParam() const {
    const ElementId category = getCategoryId();
    return category == OST_StructuralFoundation || category == OST_StructuralColumns || category == OST_Columns;
}

// Face-based instances have a step that makes their values follow the origin.
bool FamilyInstance::touchesAtomInstanceParamsOnOriginChange() const {
    if (!m_workPlaneBased)
        return true;
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family");
    return !family || !family->hasGenericHost();
}

void FamilyInstance::setLeadersNumber(int, bool, bool) { notBuilt<void>("FamilyInstance::setLeadersNumber"); }

bool FamilyInstance::familyInstanceIsVisible(const DBView*) const {
    notBuilt<void>("FamilyInstance::familyInstanceIsVisible");
    return true;
}

int FamilyInstance::getPresentationType() const {
    A_NOT_BUILT("FamilyInstance::getPresentationType");
    return InsertableInst::getPresentationType();
}

RejectedViewRules FamilyInstance::getRejectedViewRules(const ElemRecAccess* record) const {
    A_NOT_BUILT("FamilyInstance::getRejectedViewRules");
    return InsertableInst::getRejectedViewRules(record);
}

void FamilyInstance::getMinClearances(double*, double*, double*, double*) const {
    notBuilt<void>("FamilyInstance::getMinClearances");
}
