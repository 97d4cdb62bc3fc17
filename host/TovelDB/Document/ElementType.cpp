/*
 * Implements the naming and default behaviour that element types share, and the tracking of
 * elements meant to exist once per kind. A rename touches the type, calls a hook, stores the name
 * and then marks the name's atom. The tracking holds a map from kind to id, which document
 * callbacks update after additions, replacements and deletions, so that a lookup needs no search
 * through the elements.
 */
#include "TovelDB/Document/ElementType.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Search/UniqueElementsTracking.h"

#include <algorithm>

A_CLASS_DEF(ElementType, Element, A_ABSTRACT)
A_FIELDS(ElementType, 1, A_F(m_name))
A_CLASS_DEF(UniqueElement, Element, A_ABSTRACT)
A_FIELDS(UniqueElement, 1)
A_CLASS_DEF(UniqueElementsTracking, AppInfo, A_CREATE)
A_FIELDS(UniqueElementsTracking, 1, A_F(m_idsByKind))

ElementType::~ElementType() = default;

const AString& ElementType::getName(AString* name) const {
    *name = m_name;
    // Refers to the caller's string, not to the member, so it is valid as long as that string.
    return *name;
}

void ElementType::setName(const AString& name) {
    if (name == m_name)
        return;
    preTouch();
    // The hook runs while m_name still holds the old name, so both names are available to it.
    onSetName(name);
    m_name = name;
    markAtomTouched(AtomType::ElemName);
}

AString ElementType::getFullName() const {
    AString name;
    const AString family = getFamilyName();
    return family.isEmpty() ? getName(&name) : family + " : " + getName(&name);
}

void ElementType::getAllMasterIds(kvo::Set<ElementId>* ids) const {
    if (!isASlave())
        ids->insert(getId());
    getAllMasterIdsImpl(ids);
}

Err ElementType::getCommonTextBaseVec(double (*vector)[3]) const {
    (*vector)[0] = 1.0;
    (*vector)[1] = (*vector)[2] = 0.0;
    return Err_Success;
}

bool ElementType::isSimilarTypeImpl(const ElemRecAccess& other) const {
    // Not symmetric: a type of a derived class is similar to one of its base class, but not the
    // other way round.
    return other.isElementKindOf(getRuntimeClass()) && other.categoryId() == getCategoryId();
}

// ---- Unique elements ---------------------------------------------------------------------------------------------

UniqueElement::~UniqueElement() = default;

ElementId UniqueElementsTracking::getUniqueElementId(int kind) const {
    auto found = m_idsByKind.find(kind);
    return found == m_idsByKind.end() ? ElementId() : found->second;
}

// Copying may add more elements of the kind. The first one counts; when it is deleted, the next one.
Err UniqueElementsTracking::onElementAddition(ElementId id, ADocument* doc) {
    const Element* element = doc->getElement(id);
    const int kind = element ? element->getUniqueElementKey() : -1;
    // An entry counts only while its element can still be found, so a stale one is overwritten
    // here.
    if (kind < 0 || doc->getElement(getUniqueElementId(kind)))
        return Err_Success;
    preTouchAppInfo();
    m_idsByKind[kind] = id;
    return Err_Success;
}

Err UniqueElementsTracking::onElementReplaced(ElementId id, ADocument* doc) { return onElementAddition(id, doc); }

Err UniqueElementsTracking::onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) {
    const auto isGone = [&](const auto& entry) { return ids.contains(entry.second); };
    if (std::ranges::none_of(m_idsByKind, isGone))
        return Err_Success;
    preTouchAppInfo();
    std::erase_if(m_idsByKind, isGone);
    // The deleted elements must have left the table by now, or they would be entered again. Ids
    // ascend and emplace keeps existing entries, so a vacated kind gets its lowest remaining id
    // and other kinds stay as they are.
    for (ElementId id : doc->getElementTable().getIds(UniqueElement::s_GetARunTimeClass()))
        m_idsByKind.emplace(doc->getElement(id)->getUniqueElementKey(), id);
    return Err_Success;
}
