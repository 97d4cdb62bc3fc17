// The partition of a family in multi-user documents, and the update of a family with its own document when a nested
// family is replaced.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Family/FamilyUtil.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Keymark/DLLAccess_Keymark.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilySurrogate.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;
using RefMap = kvo::Map<ElementId, ForeignElemRef>;

// Carries the values of a project member over to its counterpart in the separate document, which
// existed before and may still hold those of the old family. Only family parameters and nested
// type references are handled; another kind, or a counterpart of a different class, gives a
// warning and stays unchanged.
void copyMemberDataForSubstitution(const Element* original, Element* copy) {
    if (const auto* param = asKindOf<const ParamElemFamily>(original)) {
        auto* paramCopy = asKindOf<ParamElemFamily>(copy);
        if (!paramCopy) {
            A_WARN("Member in Small Doc is not a ParamElemFamily");
            return;
        }
        paramCopy->setInstanceParam(param->isInstanceParam());
        paramCopy->setDescription(param->getDescription());
    } else if (const auto* reference = asKindOf<const NestedFamilyTypeReference>(original)) {
        auto* referenceCopy = asKindOf<NestedFamilyTypeReference>(copy);
        if (!referenceCopy) {
            A_WARN("Member in Small Doc is not a NestedFamilyTypeReference");
            return;
        }
        referenceCopy->setCatId(reference->getCatId());
        referenceCopy->setFamName(reference->getFamName());
        referenceCopy->setSymName(reference->getSymName());
        referenceCopy->setForeignElemRef(reference->getForeignElemRef());
    } else {
        A_WARN("Neither a ParamElemFamily, nor a NestedFamilyTypeReference");
    }
}

// Families in the document whose separate documents contain a copy of the element.
IdSet collectSeparatedFamiliesReferencing(const ADocument* doc, ElementId id) {
    IdSet families;
    for (ElementId familyId : doc->getElementTable().getIds(Family::s_GetARunTimeClass())) {
        const auto* family = doc->getElementAs<Family>(familyId);
        const FamilyDocument* record = family->getFamilyDocument();
        // The map is keyed by ids of `doc`, so a hit means that the family's separate document has
        // a counterpart of the element. The document's own owner family and shared families are
        // left out.
        if (record && !isOwnerFamilyBase(family) && !family->isShared() && record->getBig2SmallMap().count(id))
            families.insert(familyId);
    }
    return families;
}

// A family in the project has been replaced, and the separate document of `family` contains a copy of the old one.
// Copies the new family there, redirects everything to it, and deletes the old copy.
class NestedSubstitution {
public:
    NestedSubstitution(Family* family, ADocument* big, ADocument* small, const Family* newBig, Family* oldSmall)
        : m_family(family), m_big(big), m_small(small), m_newBig(newBig), m_oldSmall(oldSmall) {}

    // The order of the steps matters. Copying sets m_newSmall and fills m_ids, which the later
    // steps read. Members must join the new family before the old one is deleted, because deletion
    // spares only what the new family contains. References must be redirected before that too, or
    // their holders could be deleted along with the old family.
    Err exec() {
        FamilyDocument::startDrivenTransactionIfNeeded(m_big, m_small, "ContentADoc__UpdateFamilyForSubstitution");
        if (!copyNewFamily())
            return Err_Failure;
        completeMembers();
        substitute();
        enterNewPairs();
        deleteOldFamily();
        // Both the copied elements and the record of the separate document have changed, so
        // dependents of either must be notified.
        m_family->markAtomTouched(AtomType::FamilyCopiedElements);
        m_family->markAtomTouched(AtomType::FamilyDocument);
        return Err_Success;
    }

private:
    bool copyNewFamily() {
        // Starting from the recorded pairs lets the copy reuse counterparts that already exist. If
        // the new family is among them, nothing is copied; otherwise the copy adds its pairs to
        // the same map.
        m_ids = ForeignElemRefMapUtil::toIdMap(m_family->getFamilyDocument()->getBig2SmallMap());
        if (!m_ids.count(m_newBig->getId()))
            XDocCopyFamElems::go(m_big, {m_newBig->getId()}, ElementId(), &m_ids, m_small, true, nullptr);
        const ElementId* id = kvo::find(m_ids, m_newBig->getId());
        // Looked up again because the copy may have added the entry. A missing entry and an entry
        // without a family both leave m_newSmall null, which makes exec() fail before anything is
        // redirected.
        m_newSmall = id ? m_small->getElementAs<Family>(*id) : nullptr;
        if (!m_newSmall)
            A_WARN("Failed to copy over Family.");
        else if (FamilyBase* owner = m_small->getOwnerFamilyBase(); owner && !m_newSmall->isInAFamily())
            addNewElementToFamily(m_small, owner, m_newSmall->getId());  // it was an independent family in the project
        return m_newSmall != nullptr;
    }

    // Members common to both versions already exist in the document, with the old family.
    void completeMembers() {
        // Remembers whether a member had to be taken over, since only then does the nested
        // family's own record need rebuilding.
        bool isAnyAdded = false;
        for (const auto& [id, index] : m_newBig->getContents()) {
            const Element* member = m_big->getElement(id);
            const Owner<CoreHelper> core = CoreHelper::createHelper(member);
            if (core && core->isCoreElement_(CoreElementOptions()))
                continue;
            const ElementId* copyId = kvo::find(m_ids, id);
            Element* copy = copyId ? m_small->getElement(*copyId) : nullptr;
            if (!member || !copy) {
                A_WARN(!copyId ? "Member id not in b2sMap"
                       : !copy ? "Member in Small Doc not found"
                               : "Member in Big Doc not found");
                continue;
            }
            // Members that came in with the copy already belong to the new family. Suppose the old
            // version has width and height, and the new one width and depth: depth is skipped
            // here, while the existing width still has to join.
            if (copy->getFamilyId() == m_newSmall->getId())
                continue;
            // The counterpart joins first and then gets the values of the new version, as it may
            // have kept those of the old one.
            addNewElementToFamily(m_small, m_newSmall, copy->getId());
            copyMemberDataForSubstitution(member, copy);
            isAnyAdded = true;
        }
        // The new family can have a separate document of its own. Its record is derived from that
        // of the project family, with the ids translated through m_ids, so that it also covers the
        // members just added.
        FamilyDocument* record = m_newSmall->getFamilyDocumentFW();
        if (isAnyAdded && record && m_newBig->getFamilyDocument())
            record->setBig2SmallMapFromOriginal(m_newBig->getFamilyDocument()->getBig2SmallMap(),
                                                ForeignElemRefMapUtil::fromIdMap(m_ids), {m_newSmall, record}, true);
    }

    void substitute() const {
        // The marker is added once, even if the family is substituted again.
        if (!getFamilySubstitutionMarkerCell(m_oldSmall))
            m_oldSmall->addCell(new FamilySubstitutionMarkerCell);
        SubstitutionManager* manager = getOrCreateSubstitutionManager(m_small);
        SubstitutionData& data =
            manager->getSubstitutionDataForEditor(SubstitutionStrategy::Editor, SubstitutionNodeType::Substituted);
        const ElementId oldId = m_oldSmall->getId(), newId = m_newSmall->getId();
        // Families inside this document can have separate documents too, with their own copies of
        // the old family. They are passed to the manager before the references in this document
        // are redirected, while their maps can still be searched by the old id.
        if (familySeparationON())
            manager->updateForSubstitution(collectSeparatedFamiliesReferencing(m_small, oldId), oldId, {newId}, &data);
        manager->substituteAtRuntime({oldId}, {newId}, nullptr, &data, SubstitutionNodeType::Substituted);
        // For rebar shapes the type that owns the family is a second element with references to
        // it, so it is substituted in the same way.
        if (m_oldSmall->isRebarShape() && m_newSmall->isRebarShape())
            manager->substituteAtRuntime({m_oldSmall->getOwnerSymbolId()}, {m_newSmall->getOwnerSymbolId()}, nullptr,
                                         &data, SubstitutionNodeType::Substituted);
    }

    void enterNewPairs() {
        // m_ids holds the recorded pairs as well as the new ones, so the known ones are filtered
        // out. With 10 to 3 on record and 10 to 3 and 25 to 8 in m_ids, only 25 to 8 is entered.
        RefMap pairs = ForeignElemRefMapUtil::fromIdMap(m_ids);
        const RefMap& known = m_family->getFamilyDocument()->getBig2SmallMap();
        std::erase_if(pairs, [&](const auto& pair) { return known.count(pair.first) != 0; });
        m_family->getFamilyDocumentFW()->addBig2SmallPairs(m_big, pairs, true);
        // Elements that exist in every document are not members of a family with a separate document.
        for (const auto& [bigId, smallRef] : pairs)
            if (auto* nested = m_small->getElementAs<Family>(smallRef.id()); nested && nested->getFamilyDocument())
                for (ElementId id : nested->getFamilyDocument()->getCoreIds())
                    nested->removeElement(id);
    }

    // Its members refer to the new family by now.
    void deleteOldFamily() {
        // The list starts with the family itself, followed by those of its members that still
        // exist and are not in the new family. If the old one has members 4, 5 and 6 and the new
        // one contains 5, then 4 and 6 are deleted with it.
        Arr<ElementId> old{m_oldSmall->getId()};
        for (const auto& [id, index] : m_oldSmall->getContents())
            if (m_small->getElement(id) && !m_newSmall->containsElementId(id))
                old.append(id);
        // The closure also finds elements that go because they depend on the listed ones. It has
        // to be computed before the deletion, as the dependencies can't be followed once the
        // elements are gone.
        IdSet going;
        m_small->computeDeletionClosure(old, &going, nullptr, true);
        m_small->deleteElementsAndChildren(old);
        // The map is keyed by project id, but the deleted elements are known by their ids in the
        // separate document, so each pair is checked. The keys are collected first because
        // removing pairs while iterating would change the map underneath the loop.
        IdSet gone;
        for (const auto& [bigId, smallRef] : m_family->getFamilyDocument()->getBig2SmallMap())
            if (going.count(smallRef.id()))
                gone.insert(bigId);
        FamilyDocument* record = m_family->getFamilyDocumentFW();
        record->removePairs(m_family, kvo::IsMemberOf<ElementId>(gone), {m_family, record});
    }

    // This family and m_newBig are elements of m_big; m_oldSmall and m_newSmall are elements of
    // m_small. Ids of one document mean nothing in the other unless translated through m_ids.
    Family* m_family;
    ADocument* m_big;
    ADocument* m_small;
    const Family* m_newBig;
    Family* m_oldSmall;
    // Null until copyNewFamily() succeeds; the later steps use it without a check.
    Family* m_newSmall = nullptr;
    IdMap m_ids;  // from the project to the family's separate document
};

// Answers the questions of partitioning, design options, surrogates and substitution for one
// family. In-place families are the exception almost throughout: they follow the type and instance
// they belong to, while other families have a partition of their own.
class FamilyPartitionHelper : public FamilyBasePartitionHelper {
public:
    explicit FamilyPartitionHelper(Family* family) : FamilyBasePartitionHelper(family), m_family(family) {}

    // ---- Replacement
    void addSubstitutionParents(IdSet* parents) const override {
        // Each project element with a counterpart in the separate document counts, because
        // replacing it means that the counterpart must be replaced as well. A family without a
        // record adds nothing.
        if (const FamilyDocument* record = m_family->getFamilyDocument())
            for (const auto& [bigId, smallRef] : record->getBig2SmallMap())
                parents->insert(bigId);
    }
    // Works in two stages: the base class updates the family in this document, then the separate
    // document is brought in line if it has a counterpart of the old element. Several cases with
    // nothing to do, or nothing that can be done, return success, so the result alone doesn't tell
    // whether the separate document was changed.
    Err updateForSubstitution(ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data) override {
        if (newIds.size() == 1 && m_family->containsElementId(oldId) && m_family->containsElementId(newIds[0]))
            m_family->getContentsForWrite()->erase(oldId);  // both are members, which must not share an entry
        // A nonzero result is an error and is passed on before the separate document is touched.
        if (const Err result = FamilyBasePartitionHelper::updateForSubstitution(doc, oldId, newIds, data)) {
            A_WARN("FamilySymbolPartitionHelper - base class call failed.");
            return result;
        }
        const FamilyDocument* record = m_family->getFamilyDocument();
        const ForeignElemRef* smallRef = record ? kvo::find(record->getBig2SmallMap(), oldId) : nullptr;
        // Without a counterpart there is nothing to replace. Shared families inside a content
        // document and families whose separate document is corrupt are left as they are.
        if (!smallRef || (m_family->isShared() && doc->isContentDocument()) || m_family->isFamilyContentDocCorrupt())
            return Err_Success;
        if (data->getNodeType() != SubstitutionNodeType::Substituted)
            return A_WARNED(Err_Success, "Unknown SubstitutionNodeType");
        // NestedSubstitution redirects one old family to one new one, so an empty list or several
        // replacements can't be carried out.
        if (newIds.size() != 1)
            return A_WARNED(Err_Failure, "Expected a single element to substitute");
        const Element* newElement = doc->getElement(newIds[0]);
        if (newElement && DLLAccess_Ferrox::getInstance().isRebarShape(newElement)) {
            A_WARN_SEVERITY(5, "Family is ignoring request to substitute nested RebarShape");
            return Err_Success;
        }
        // The separate document is found by the GUID in the record and opened for writing. It may
        // be unavailable, which the checks below report with a warning.
        ADocument* small = ContentDocAccessorMutable(doc, record->getGUID()).getContentDoc();
        auto* newBig = asKindOf<const Family>(newElement);
        auto* oldSmall = small ? small->getElementAs<Family>(smallRef->id()) : nullptr;
        if (!newBig || !oldSmall)
            return A_WARNED(Err_Success, small ? "Failed to get Big and/or Small Family" : "Failed to get Small ADoc");
        return NestedSubstitution(m_family, doc, small, newBig, oldSmall).exec();
    }

    // ---- Partitions
    bool createsNewPartitionsImpl(Arr<AString>* names, Arr<PartitionType::Enum>* types,
                                  OwnerArr<NewPartitionCB>* callbacks) const override {
        // An in-place family gets no partition of its own; goesToPartitionOfOtherElement() puts it
        // with its type.
        if (m_family->isInPlace())
            return false;
        const CategoryInfo* category = getCategoryInfo(m_family->getDocument(), m_family->getFamilyCategoryId());
        if (!category)
            A_WARN("Category is NULL!");
        // For a family Single in a category Doors this gives " : Doors : Single"; without a
        // category it is just Single.
        const AString name = category ? " : " + category->m_name + " : " + m_family->getName() : m_family->getName();
        if (names)
            names->append(AString::formatRes(ResourceId("String_Family_FamilyPartitionName", 6076), name));
        if (types)
            types->append(PartitionType::Family);
        // Callers may pass null for lists they don't need. The null callback is a placeholder that
        // keeps this list parallel to the names and types.
        if (callbacks)
            callbacks->append(nullptr);
        return true;
    }
    bool deleteMyPartitionWithMeImpl(const ADocument* doc, PartitionId partition) const override {
        // The partition goes with a family that has its own, unless users can't reach the family
        // that contains it. In all other cases the base class decides.
        return (m_family->getDocument()->partitionsEnabled() && !m_family->isInPlace() &&
                !m_family->isInUserInaccessibleFamily()) ||
               FamilyBasePartitionHelper::deleteMyPartitionWithMeImpl(doc, partition);
    }
    bool mayHaveSubordinates() const override { return true; }
    bool elementNeverInDesignOption(FailureDefinitionId* reason) const override {
        // Only an in-place family can be in a design option, and then the base class has the last
        // word.
        return !m_family->isInPlace() || FamilyBasePartitionHelper::elementNeverInDesignOption(reason);
    }
    ElementId getOwnerForOption() const override {
        // The path runs from the in-place family to its type and on to the instance that owns the
        // type, whose option then applies. Other families, and those whose type isn't found, give
        // an invalid id.
        const auto* type = m_family->isInPlace()
                               ? m_family->getDocument()->getElementAs<FamilySymbol>(m_family->getOwnerSymbolId())
                               : nullptr;
        return type ? type->getOwnerInstanceId() : ElementId();
    }
    bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
        constexpr int kOwnerTypePriority = 8;
        // The type is proposed as owner and wins only over candidates of lower priority. The base
        // class is still asked afterwards and can propose others.
        if (m_family->isInPlace() && m_family->getOwnerSymbolId().isValid())
            owner->assignOwnerIfHigherPriority(m_family->getOwnerSymbolId(), kOwnerTypePriority,
                                               ReportDirective::Kind1);
        return FamilyBasePartitionHelper::goesToPartitionOfOtherElement(owner);
    }

    // ---- Surrogate in the partition tables
    bool needsSurrogate() const override {
        // False in just one case: the family is the owner of a family document and not in-place.
        return !m_family->getDocument()->isFamilyOwned() || !isOwnerFamilyBase(m_family) || m_family->isInPlace();
    }
    ElementId getSurrogateId() const override { return m_family->getSurrogateId(); }
    ElementId createSurrogate(ADocument* doc) override {
        // A family has at most one surrogate, so a second request returns the existing id.
        if (getSurrogateId().isValid()) {
            A_WARN("Trying to create a surrogate for something that already has one");
            return getSurrogateId();
        }
        auto* surrogate =
            new FamilySurrogate(doc, m_family->getId(), m_family->getName(), m_family->isAdaptiveComponent(nullptr),
                                doc->getPartitionGUIDOf(m_family->getId()));
        surrogate->setFamilyCategoryId(m_family->getFamilyCategoryId());
        // The surrogate has no id until the document has added it. The family must record that id
        // before others are notified, so that they can find the surrogate through it.
        const ElementId id = doc->addElement(surrogate);
        m_family->setSurrogateId(id);
        DLLAccess_Keymark::getInstance().onSurrogateMade(doc, id, false);
        doc->markAtomTouched(AtomType::Finish, id);
        return id;
    }
    // Serves two purposes. With a list, it only adds the atoms on which the surrogate depends;
    // with null, it copies the current values to the surrogate. A value copied below needs a
    // matching atom, or a change to it may not trigger the update.
    void updateSurrogate(Arr<Atom>* parents) const override {
        FamilyBasePartitionHelper::updateSurrogate(parents);
        if (parents) {
            parents->append(Atom(AtomType::ElemName, m_family->getId(), -1));
            parents->append(Atom(AtomType::FamilyCategory, m_family->getId(), -1));
        } else if (auto* surrogate = m_family->getDocument()->getElementAs<FamilySurrogate>(getSurrogateId())) {
            surrogate->setName(m_family->getName());
            surrogate->setFamilyCategoryId(m_family->getFamilyCategoryId());
            surrogate->setPartitionGUID(m_family->getDocument()->getPartitionGUIDOf(m_family->getId()));
        }
    }

private:
    Family* m_family;
};

}  // namespace

// The helper is created on the first request and kept in m_oPartitionHelper, so later calls return
// the same object.
PartitionHelper* Family::getPartitionHelper() { return makeOnce<FamilyPartitionHelper>(m_oPartitionHelper, this); }

// The cast is needed because the first request stores the new helper in the family, even when it
// comes through a const reference.
const PartitionHelper* Family::getPartitionHelper() const { return const_cast<Family*>(this)->getPartitionHelper(); }

// A partition has the name of its family. There are no partitions, so nothing needs to be renamed.
void Family::onSetName(const AString& name) { FamilyBase::onSetName(name); }

// Creates the manager on first use and returns the document's existing one after that.
SubstitutionManager* getOrCreateSubstitutionManager(ADocument* doc) {
    return AppInfo::getOrCreate<SubstitutionManager>(doc, AppInfoType::SubstitutionManager);
}
