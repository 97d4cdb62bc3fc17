// Dummy references: entry i refers to the placeholder in the family document, while entry i of a type's or instance's
// references refers to the actual element in the project. If a family has a separate content document, they are stored
// there.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

// The warning doesn't stop the access: the caller goes on with the references of this object, not
// with those in the family document.
void Family::checkDummyRefAccess(const char* operation) const {
    if (getFamilyDocument())
        A_WARN(AString::format("Useless attempt to access Dummy Refs of a separated family: %s", operation));
}

// ---- Queries ---------------------------------------------------------------------------------------------------

int Family::getNumDummyRefs() const {
    checkDummyRefAccess("getNumDummyRefs");
    return m_refs.size();
}

// An index outside the list gives null here. In contrast, getDummyRefId() needs an index within
// the range and an entry that isn't null.
FamilyRef* Family::getDummyRef(int index) const {
    checkDummyRefAccess("getDummyRef");
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

ElementId Family::getDummyRefId(int index) const {
    checkDummyRefAccess("getDummyRefId");
    return m_refs[index]->getRefId();
}

void Family::getDummyRefIds(Arr<ElementId>* ids) const {
    checkDummyRefAccess("getDummyRefIds");
    for (const FamilyRef* ref : m_refs)
        ids->append(ref->getRefId());
}

// The first match counts: with ids 7, 9 and 7, looking for 7 gives 0. An unknown id gives -1.
int Family::getDummyRefIdx(ElementId id) const {
    for (int i = 0; i < getNumDummyRefs(); ++i)
        if (getDummyRefId(i) == id)
            return i;
    return -1;
}

bool Family::isDummyRefId(ElementId id) const {
    checkDummyRefAccess("isDummyRefId");
    for (const FamilyRef* ref : m_refs)
        if (ref->getRefId() == id)
            return true;
    return false;
}

int Family::getDummyRefTypeId(int index) const {
    if (index != 0)
        A_WARN("Unexpectedly getDummyRefTypeId() is called with idx != 0");
    // Type ids are a list of their own that needn't be as long as m_refs, so the index is checked
    // against its own size. A missing entry reads as 0.
    return index >= 0 && index < m_refTypeIds.size() ? m_refTypeIds[index] : 0;
}

bool Family::computeHasAnyDummyRefs() const { return getNumDummyRefs() > 0; }

ElementId Family::getDummysCounterpart(ElementId id) const {
    if (!isInPlace())
        return ElementId();
    // Null entries are passed over but still counted, because the index is needed as a position in
    // the type's references below. With null, 5 and 8, id 8 gives index 2.
    int index = 0;
    while (index < m_refs.size() && (!m_refs[index] || m_refs[index]->getRefId() != id))
        ++index;
    if (index == m_refs.size())
        return ElementId();
    if (const FamilyElemIPFRef* ref = asKindOf<FamilyElemIPFRef>(m_refs[index])) {
        // A pair with the dummy on both sides names no other element, so it's reported and gives
        // an invalid id.
        if (ref->getOtherElemId() != id)
            return ref->getOtherElemId();
        A_WARN("Something unexpected with ipf refs");
        return ElementId();
    }
    if (!getDocument()->isLoading())
        return A_WARNED(ElementId(), "Inplace family without inplace refs");
    // Older documents only get their in-place references while loading; until then, the owner type has the pair.
    const FamilySymbol* type = asKindOf<FamilySymbol>(getDocument()->getElement(getOwnerSymbolId()));
    // Positions correspond only if both lists are equally long. With two references for three
    // dummies, index 1 could belong to a different dummy, so there is no answer.
    if (!type || type->getNumRefs() != getNumDummyRefs())
        return ElementId();
    const FamilyRef* ref = type->getFamilyRef(index);
    return ref ? ref->getRefId() : ElementId();
}

// ---- Changes ---------------------------------------------------------------------------------------------------

void Family::addDummyRefId(ElementId elemId, ElementId counterpartId) {
    // The counterpart decides the kind of reference. getDummysCounterpart() later finds the pair
    // only in a FamilyElemIPFRef; a plain reference knows just the dummy.
    preTouch();
    if (counterpartId != ElementId())
        m_refs.append(new FamilyElemIPFRef(elemId, counterpartId));
    else
        m_refs.append(new FamilyElemRef(elemId));
}

void Family::addDummyRefTypeId(int typeId) { m_refTypeIds.append(typeId); }

void Family::setDummyRef(int index, FamilyRef* ref) {
    preTouch();
    // The list takes ownership of the reference, so the caller must not delete it.
    m_refs.set(index, Owner<FamilyRef>(ref));
}

void Family::clearDummyRefs() {
    // A family that has nothing to clear is left untouched.
    if (m_refs.empty() && m_refTypeIds.empty())
        return;
    preTouch();
    m_refs.clear();
    m_refTypeIds.clear();
}

// Replaces the whole list by a single plain reference, so earlier entries and their counterparts
// are lost.
void Family::updateDummyRefId(ElementId id) {
    preTouch();
    m_refs.clear();
    m_refs.append(new FamilyElemRef(id));
}

// Position i of the new list is ids[i], so the caller has to pass the ids in the order of the
// types' references.
void Family::updateDummyRefIds(const Arr<ElementId>& ids) {
    preTouch();
    m_refs.clear();
    for (ElementId id : ids)
        m_refs.append(new FamilyElemRef(id));
}

void Family::updateDummyRefTypeId(int typeId) {
    m_refTypeIds.clear();
    m_refTypeIds.append(typeId);
}

void Family::QuilletProto_removeDummyRefId(ElementId id) {
    preTouch();
    for (int i = 0; i < m_refs.size(); ++i) {
        if (m_refs[i]->getRefId() != id)
            continue;
        // Only the first match is removed. Later entries move down by one, which shifts their
        // pairing with the references of types.
        m_refs.removeAt(i);
        return;
    }
}

void Family::computeAndSetHasAnyDummyRefs(const Family* from) {
    // The flag describes another family object, for example the one in the family document, and is
    // stored in this one. Null clears it.
    const bool hasAny = from && from->computeHasAnyDummyRefs();
    if (hasAny == m_bHasAnyDummyRefs)
        return;
    preTouch();
    m_bHasAnyDummyRefs = hasAny;
}
