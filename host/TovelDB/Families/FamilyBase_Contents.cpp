// Which elements a family owns. Each element refers to its family, and the family's contents list the element. All
// changes go through setFamily below to keep both consistent.
#define A_SOURCE "Family\\FamilyBase"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyUsers.h"
#include "TovelDB/Families/LostFormulas.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

namespace {

// The member may be null when its element no longer exists; then only the contents atom is marked.
void touchContents(const FamilyBase* family, const Element* member) {
    family->markAtomTouched(AtomType::FamilyContents);
    if (member && member->constrainsFamily())
        family->markAtomTouched(AtomType::DrivenDimsRedo);
}

// Moves an element to a family, or out of all families if null.
void setFamily(ADocument* doc, Element* element, FamilyBase* family) {
    // Must be read before the element's family id is overwritten below, or the old family would
    // keep listing the element.
    FamilyBase* previous = doc->getElementAs<FamilyBase>(element->getFamilyId());
    // An element can carry a family's id without being listed there, so membership is checked
    // before erasing. Setting the same family again leaves its entry alone.
    if (previous && previous != family && previous->containsElementId(element->getId())) {
        previous->getContentsForWrite()->erase(element->getId());
        touchContents(previous, element);
    }
    // The id is set even if the contents stay unchanged, for example when the element is the
    // family itself, which never goes into its own contents here.
    element->setFamilyId(family ? family->getId() : ElementId());
    if (family && family != element && !family->containsElementId(element->getId())) {
        family->getContentsForWrite()->insert(element->getId());
        touchContents(family, element);
    }
}

// Head of a chain of nested setters, linked through m_outer; each thread has its own chain.
thread_local const FamIdSetter* s_innermostFamIdSetter = nullptr;

}  // namespace

// Calls preTouch before handing out the pointer, but marks no atoms. Callers do that afterwards
// with touchContents.
ElementIdIndexPairSet* FamilyBase::getContentsForWrite() {
    preTouch();
    return &m_contents;
}

// Changes only the contents; the element, if it still exists, keeps its family id. Use setFamily
// to change both sides.
void FamilyBase::removeElement(ElementId id) {
    if (!m_contents.contains(id))
        return;
    const Element* element = getDocument() ? getDocument()->getElement(id) : nullptr;
    getContentsForWrite()->erase(id);
    touchContents(this, element);
}

void FamilyBase::releaseIntoHostADoc(ElementId id) {
    ADocument* doc = getDocument();
    Element* element = doc ? doc->getElement(id) : nullptr;
    if (!element) {
        removeElement(id);
        return;
    }
    // In a document owned by another family, the element moves to that family. If this family is
    // the owner, or there is none, the element ends up in no family.
    FamilyBase* owner = doc->getOwnerFamilyBase();
    setFamily(doc, element, owner == this ? nullptr : owner);
}

void addNewElementToFamily(ADocument* doc, FamilyBase* family, ElementId id) {
    if (Element* element = doc ? doc->getElement(id) : nullptr)
        setFamily(doc, element, family);
    else
        A_WARN(AString::format("Element %d doesn't exist and can't be added to a family", id.getInt()));
}

// Decides whether an element that carries the family's id should also be listed. The document's
// owner family lists types too, other families only elements that aren't types, and a family that
// has its own family document gets nothing here.
bool belongsInContents(const Element* element, const FamilyBase* family) {
    if (element == family || family->getFamilyDocument())
        return false;
    return family->getId() == element->getDocument()->getOwnerFamilyId() || !asKindOf<const ElementType>(element);
}

// The element already refers to this family, so setFamily can only add the missing contents entry;
// calling this twice is harmless.
void addToItsFamily(ADocument* doc, Element* element) {
    FamilyBase* family = doc->getElementAs<FamilyBase>(element->getFamilyId());
    if (family && belongsInContents(element, family))
        setFamily(doc, element, family);
}

// The first check matters because an element without a family and a document without an owner
// family could otherwise compare as equal.
bool FamilyOwnsTest::test(const Element* element) {
    return element->isInAFamily() && element->getFamilyId() == element->getDocument()->getOwnerFamilyId();
}

// Setters must be destroyed in reverse order of construction and on the same thread, because the
// destructor simply restores the outer one. The unnamed flag has no effect.
FamIdSetter::FamIdSetter(ADocument* doc, ElementId familyId, bool)
    : m_doc(doc), m_familyId(familyId), m_outer(s_innermostFamIdSetter) {
    s_innermostFamIdSetter = this;
}

FamIdSetter::~FamIdSetter() { s_innermostFamIdSetter = m_outer; }

// The innermost setter for the document wins. With an outer setter for document A and an inner one
// for B, a search for A skips the inner one. If none matches, familyId is left as it was.
bool FamIdSetter::find(const ADocument* doc, ElementId* familyId) {
    for (const FamIdSetter* setter = s_innermostFamIdSetter; setter; setter = setter->m_outer) {
        if (setter->m_doc != doc)
            continue;
        *familyId = setter->m_familyId;
        return true;
    }
    return false;
}

// ---- Dependencies of the types ---------------------------------------------------------------------------------

FamSymDepObj* FamilyBase::getFamSymDepObj(int index) const { return m_famSymDepObjs[index]; }

// Rebuilds the whole list from the helpers of the current members, skipping members that are
// missing or have no helper. The new list is gathered locally, so the old one stays in place until
// the end.
void FamilyBase::computeFamSymDepObjs() {
    ADocument* doc = getDocument();
    OwnerArr<FamSymDepObj> objects;
    for (const auto& [id, index] : m_contents) {
        Element* element = doc ? doc->getElement(id) : nullptr;
        const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr;
        if (!helper)
            continue;
        OwnerArr<FamSymDepObj> contributed = helper->getFamSymDepObjs();
        for (int i = 0; i < contributed.size(); ++i)
            objects.append(contributed.release(i));
    }
    preTouch();
    m_famSymDepObjs.takeOver(objects);
    // Comes last so that users are marked once the new list is in place.
    markUsersChanged(*this);
}

// ---- Element ---------------------------------------------------------------------------------------------------

void FamilyBase::getAllAtoms(Arr<Atom>* atoms) const {
    for (int type : {AtomType::ElemName, AtomType::FamilyCategory, AtomType::FamilyParamAdded,
                     AtomType::FamilyParamsChanged, AtomType::FamilyContents})
        atoms->append(Atom(type, getId()));
    Element::getAllAtoms(atoms);
}

void FamilyBase::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // A rebar shape counts as loaded when it isn't the owner family of its document.
    const bool isLoadedShape = isRebarShape() && getDocument() && getDocument()->getOwnerFamilyId() != getId();
    if ((isInPlace() || isAdHoc() || isLoadedShape) && m_ownerSymbolId.getInt() >= 0)
        parents->insert(m_ownerSymbolId);
    if (referenced && m_oFamilyDocument)  // the family's own document contains their copies
        for (const auto& [original, copy] : m_oFamilyDocument->getBig2SmallMap())
            if (original.getInt() >= 0)
                referenced->insert(original);
    // Saving the family uses these: anything not listed here isn't saved with it.
    const bool isSaving = args && args->includesRequiredElements();
    // When saving, the family's needs count as parents; otherwise they are only references,
    // collected if the caller asked for them.
    kvo::Set<ElementId>* needed = isSaving ? parents : referenced;
    if (!needed)
        return;
    m_contents.appendIds(needed);
    if (getCategoryId().getInt() >= 0)
        needed->insert(getCategoryId());
    m_oDefaultParams->addDeletionParentsOrCheck(needed);
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        (*getFamilyTypeTable())[i].m_params.addDeletionParentsOrCheck(needed);
    // These objects contribute only references, never saved parents. Entries can be null.
    for (int i = 0; !isSaving && i < m_famSymDepObjs.size(); ++i)
        if (m_famSymDepObjs[i])
            m_famSymDepObjs[i]->addDeletionParents(needed);
}

void FamilyBase::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    preTouch();
    // Iterates over a copy of the ids, because removeElement erases from m_contents during the
    // loop.
    const Arr<ElementId> members = m_contents.getIds();
    for (int i = 0; i < members.size(); ++i)
        if (isDeleted(members[i]))
            removeElement(members[i]);

    // Rows first, because they fall back on the defaults, which must still exist.
    const Atom changed(AtomType::FamilyParamsChanged, getId());
    // Called with a null set and the predicate, addDeletionParentsOrCheck serves as a test, so
    // rows without deleted ids aren't updated or touched.
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        if ((*getFamilyTypeTable())[i].m_params.addDeletionParentsOrCheck(nullptr, &isDeleted))
            (*m_oTypeTable)[i].m_params.updateForDeletionAndTouch(doc, isDeleted, changed, m_oDefaultParams.get());
    if (m_oDefaultParams->addDeletionParentsOrCheck(nullptr, &isDeleted)) {
        // Must run before the defaults are updated, while they still hold the formulas to report.
        warnAboutLostFormulas(*this, isDeleted);
        m_oDefaultParams->updateForDeletionAndTouch(doc, isDeleted, changed, nullptr);
    }
    // Runs backwards so that removal doesn't shift entries still to be visited: removing index 1
    // of 3 moves index 2 to 1, which has already been handled.
    for (int i = m_famSymDepObjs.size() - 1; i >= 0; --i) {
        const WriteAccess<FamSymDepObj> access(this, m_famSymDepObjs[i]);
        if (access.get() && access->updateForDeletion(this, isDeleted, access))
            m_famSymDepObjs.removeAt(i);
    }
    for (kvo::Set<ElementId>* paramIds : {&m_trivialParamIds, &m_paramsLockedForDM})
        std::erase_if(*paramIds, [&](ElementId id) { return isDeleted(id); });
    // Matters for families that don't count the symbol as a parent in addDeletionParents: they can
    // outlive it and must not keep its id.
    if (m_ownerSymbolId.getInt() >= 0 && isDeleted(m_ownerSymbolId))
        m_ownerSymbolId = ElementId();
    if (m_oFamilyDocument)
        m_oFamilyDocument->removePairs(this, isDeleted, {this, m_oFamilyDocument});
}

void FamilyBase::dumpElem(ADumpContext& out, bool full) const {
    Element::dumpElem(out, full);
    out.printf("   Family '%s', %d members, %d types\n", m_name.c_str(), m_contents.size(), m_oTypeTable->size());
}
