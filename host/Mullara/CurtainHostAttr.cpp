/*
 * Stores the panel and mullion types of a host type in a map from parameter id to type id, next to
 * the direction of the continuous mullions. The parameter methods translate between these fields
 * and ParameterValue objects, and leave other ids to the base class. Suitability is tested when a
 * type is set and again when it is read, since a stored type can change or vanish later. Changes
 * call preTouch before the write and mark the parameter's atom after it.
 */
#include "Mullara/CurtainHostAttr.h"

#include "Mullara/CurtainIds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(CurtainHostAttr, HostObjAttr, A_CREATE)
A_FIELDS(CurtainHostAttr, 1, A_F(m_memberTypeIds), A_F(m_through))

CurtainHostAttr::CurtainHostAttr(ADocument* doc, ElementId categoryId) : HostObjAttr(doc) { setCategoryId(categoryId); }

// Walls have their own ids for the panel and the join condition, so other methods ask these
// getters instead of naming a constant.
ElementId CurtainHostAttr::getPanelParam() const { return getCategoryId() == OST_Walls ? AUTO_PANEL_WALL : AUTO_PANEL; }
ElementId CurtainHostAttr::getThroughParam() const {
    return getCategoryId() == OST_Walls ? AUTO_JOIN_CONDITION_WALL : AUTO_JOIN_CONDITION;
}

// Any id other than the panel parameter is treated as a mullion parameter, so callers must rule
// out foreign ids first.
bool CurtainHostAttr::isTypeAllowedFor(ElementId paramId, ElementId typeId) const {
    const auto* type = getDocument()->getElementAs<ElementType>(typeId);
    return type && !type->isASlave() && type->getSymbolFamilyBase() &&
           (paramId == getPanelParam() ? DLLAccess_Mullara::getInstance().canFillCells(type)
                                       : type->getCategoryId() == OST_CurtainWallMullions);
}

// A stored type that is no longer suitable reads as none, while the map keeps its id.
ElementId CurtainHostAttr::getMemberTypeId(ElementId paramId) const {
    const ElementId* id = kvo::find(m_memberTypeIds, paramId);
    return id && isTypeAllowedFor(paramId, *id) ? *id : ElementId();
}

// Follows the stored ids directly, including those that getMemberTypeId would reject. If A names B
// and B names A, the third step meets A again and returns true. The chain ends at a type without a
// panel entry or one that isn't a CurtainHostAttr.
bool CurtainHostAttr::isPanelTypeRecursive() const {
    kvo::Set<ElementId> seen;
    for (const CurtainHostAttr* type = this; type;) {
        if (!seen.insert(type->getId()).second)
            return true;
        const ElementId* next = kvo::find(type->m_memberTypeIds, type->getPanelParam());
        type = next ? getDocument()->getElementAs<CurtainHostAttr>(*next) : nullptr;
    }
    return false;
}

Err CurtainHostAttr::setMemberTypeId(ElementId paramId, ElementId typeId) {
    // Err_NotFound has a special role: it makes setParameterValueImpl ask the base class.
    if (paramId != getPanelParam() && paramId != AUTO_MULLION_BORDER && paramId != AUTO_MULLION_LINE)
        return Err_NotFound;
    // An invalid id skips the test, as it means that no member is created.
    if (typeId.isValid() && !isTypeAllowedFor(paramId, typeId))
        return Err_InvalidInput;
    if (typeId == getMemberTypeId(paramId))
        return Err_Success;
    preTouch();
    m_memberTypeIds[paramId] = typeId;
    markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}

void CurtainHostAttr::setThroughDirection(GridDirection::Enum direction) {
    if (direction == m_through)
        return;
    preTouch();
    m_through = direction;
    markAtomTouched(AtomType::Param, getThroughParam());
}

// ---- Parameters ---------------------------------------------------------------------------------------------------

Err CurtainHostAttr::listParams(Arr<ElementId>* ids) const {
    for (const ElementId id : {getPanelParam(), AUTO_MULLION_BORDER, AUTO_MULLION_LINE, getThroughParam()})
        ids->push_back(id);
    return HostObjAttr::listParams(ids);
}

Owner<ParameterValue> CurtainHostAttr::getParameterValueImpl(ElementId paramId) const {
    if (paramId == getThroughParam())
        return Owner<ParameterValue>(new IntegerParameterValue(m_through));
    if (paramId == getPanelParam() || paramId == AUTO_MULLION_BORDER || paramId == AUTO_MULLION_LINE)
        return ParameterValue::create(ParamStorage(getMemberTypeId(paramId)));
    return HostObjAttr::getParameterValueImpl(paramId);
}

Err CurtainHostAttr::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (paramId == getThroughParam()) {
        // The range is checked before the cast, so m_through can't receive another value through
        // this parameter.
        if (!value->isInteger() ||
            (value->asInteger() != GridDirection::Upright && value->asInteger() != GridDirection::Level))
            return Err_InvalidInput;
        setThroughDirection(static_cast<GridDirection::Enum>(value->asInteger()));
        return Err_Success;
    }
    // A value that isn't an element id counts as not found and goes to the base class, even for a
    // member parameter. Err_InvalidInput is returned directly.
    const Err err = value->isElementId() ? setMemberTypeId(paramId, value->asElementId()) : Err_NotFound;
    return err == Err_NotFound ? HostObjAttr::setParameterValueImpl(paramId, value) : err;
}

// ---- Deletion -----------------------------------------------------------------------------------------------------

void CurtainHostAttr::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The types are reported as references, not as parents: the host type outlives them, and
    // updateForDeletion clears their ids.
    for (const auto& [param, typeId] : m_memberTypeIds)
        if (referenced && typeId.isValid())
            referenced->insert(typeId);
    HostObjAttr::addDeletionParents(args, parents, dependencies, referenced);
}

void CurtainHostAttr::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        ADocument* doc) {
    // The entry stays in the map with an invalid id. If one type serves both border and lines,
    // both entries are cleared and both parameters marked.
    for (auto& [param, typeId] : m_memberTypeIds)
        if (typeId.isValid() && isDeleted(typeId)) {
            preTouch();
            typeId = ElementId();
            markAtomTouched(AtomType::Param, param);
        }
    HostObjAttr::updateForDeletion(args, isDeleted, doc);
}
