// Indexes elements by place, meaning a kind combined with a category or family id, and keeps a
// reverse map from each id to its place. The two maps change together in enter() and leave(),
// which the document notifications call. The reverse map is what allows an element to be removed
// after it has been deleted or has changed category, when its old place can no longer be read from
// it. An index read from a file starts incomplete and is rebuilt by the first query.
#define A_SOURCE "Doc\\ElementTracking"
#include "TovelDB/Search/ElementTracking.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"

A_CLASS_DEF(ElementTracking, AppInfo, A_CREATE)
A_FIELDS(ElementTracking, 0)

namespace {

// These share the number range of ElemOrSymbol, whose 2 marks types filed by category. Kind 3 is
// internal: types filed by family.
constexpr int kInstances = 1, kTypesOfFamily = 3;
constexpr ElementId kGroups[] = {OST_MatchAll,    OST_MatchModel,   OST_MatchAnnotation,
                                 OST_MatchDetail, OST_MatchProfile, OST_MatchSiteComponent};

}  // namespace

ElementTracking::ElementTracking(ADocument* doc) : AppInfo(doc) { makeConsistent(doc); }

ElementTracking* ElementTracking::getOrCreate(ADocument* doc) {
    return AppInfo::getOrCreate<ElementTracking>(doc, AppInfoType::ElementTracking);
}

// The second argument has no influence on the answer.
bool ElementTracking::trackingElementType(ElementId categoryId, int) const {
    return categoryId.isValid() && !isOneOf(categoryId, kGroups);
}

// Adds to the set without clearing it.
void ElementTracking::getOpenedElemsOfType(ElementId categoryId, int elemOrSymbol, kvo::Set<ElementId>* ids, ElementId,
                                           int) const {
    if (!m_isComplete)
        const_cast<ElementTracking*>(this)->makeConsistent(getADocument());
    if (auto it = m_elements.find(Place{elemOrSymbol, categoryId}); it != m_elements.end())
        ids->insert(it->second.begin(), it->second.end());
    if (elemOrSymbol != ElemOrSymbol::Symbol)
        return;
    // Types filed by family aren't found by category, so each family is checked through its first
    // type. If that type has the wanted category, all types of the family are added.
    for (const auto& [place, types] : m_elements) {
        // leave() can empty a set without removing its entry, hence the check before begin() is
        // read.
        const Element* any =
            place.m_kind == kTypesOfFamily && !types.empty() ? getADocument()->getElement(*types.begin()) : nullptr;
        if (any && any->getCategoryId() == categoryId)
            ids->insert(types.begin(), types.end());
    }
}

// Files an element afresh under its current place. The old entry goes first, so repeated calls
// don't leave the id in two places, and an id without an element just ends up removed.
void ElementTracking::enter(ElementId id) {
    const Element* element = getADocument() ? getADocument()->getElement(id) : nullptr;
    leave(id);
    if (!element)
        return;
    const auto* type = asKindOf<const ElementType>(element);
    const ElementId familyId = type ? type->getSymbolFamilyId() : ElementId();
    // A type with a valid family goes to {3, family}, any other type to {2, category}, and
    // everything else to {1, category}.
    const Place place = familyId.isValid()
                            ? Place{kTypesOfFamily, familyId}
                            : Place{type ? int(ElemOrSymbol::Symbol) : kInstances, element->getCategoryId()};
    m_places[id] = place;
    m_elements[place].insert(id);
}

void ElementTracking::leave(ElementId id) {
    auto it = m_places.find(id);
    if (it == m_places.end())
        return;
    m_elements[it->second].erase(id);
    m_places.erase(it);
}

// The id is also remembered, because an undo can restore the old category without listing the
// element as back or gone.
void ElementTracking::onElementChangeCategory(ElementId id) {
    m_changedCategory.insert(id);
    enter(id);
}

Err ElementTracking::onElementAddition(ElementId id, ADocument*) {
    enter(id);
    return Err_Success;
}

Err ElementTracking::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    for (ElementId id : ids)
        leave(id);
    return Err_Success;
}

Err ElementTracking::onElementReplaced(ElementId id, ADocument*) {
    enter(id);
    return Err_Success;
}

Err ElementTracking::onElementSetTransient(ElementId id, ADocument*) {
    const Element* element = getADocument()->getElement(id);
    if (!m_suppressTransientWarning && asKindOf<const ElementType>(element))
        A_WARN(AString::format("Type %d was made transient", id.getInt()));
    return Err_Success;
}

void ElementTracking::rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) {
    if (back)
        for (ElementId id : *back)
            enter(id);
    if (gone)
        for (ElementId id : *gone)
            leave(id);
    // Entering an id again is harmless if its category is unchanged. The ids stay in the set, so
    // later undos check them as well.
    for (ElementId id : m_changedCategory)  // their category may have been restored
        enter(id);
}

void ElementTracking::makeConsistent(ADocument* doc) {
    m_elements.clear();
    m_places.clear();
    // A rebuild starts from empty maps, so entries made while the index was incomplete don't
    // matter.
    m_isComplete = true;
    if (doc)
        for (ElementId id : doc->getAllElementIds())
            enter(id);
}
