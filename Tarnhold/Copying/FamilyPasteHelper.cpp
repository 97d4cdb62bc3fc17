// Copying and pasting of families: which members are copied with an in-place family, and which family of another
// document corresponds to this one.
#define A_SOURCE "Elem\\Family"
#include "Copying/InPlaceMembers.h"
#include "Copying/VersionKey.h"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyMgr.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "Types/FamilySymbol.h"

#include <cctype>
#include <vector>

namespace DebugModes {
// With this on, findSameFamily returns the first candidate that has the same key, before later
// candidates with a better fitting name are tried.
static DebugMode FamilyMatchByGUIDOnly("FamilyMatchByGUIDOnly", 5,
                                       "When doing copy-paste related operations, match Families only by Last Finished "
                                       "Episode GUID    and ignore the names.");
// While this is off, addDesiredRefs adds the members of an in-place family itself. While it is on,
// addDesiredRefs leaves them out and adds just what the dummy references depend on.
static DebugMode RequireInstanceRefsInPaste("RequireInstanceRefsInPaste", 5,
                                            "Copy an in-place family as a whole, with everything it refers to.");
}  // namespace DebugModes

// The key counts as corrupt if it equals the GUID of the episode that the family's own document
// records for the family element. Without a history or an episode there is nothing to compare, and
// the result is false.
bool hasCorruptVersionKey(const Family& family) {
    const ADocument* doc = family.getDocument();
    const DocumentHistoryAccess history(doc);
    const Episode* episode =
        history.ptr() ? history->getEpisode(ElementHistoryAccess(doc, family.getId()).getEpisodeId()) : nullptr;
    return episode && episode->guid() == family.getFamDocGUID();
}

namespace {

using IdSet = kvo::Set<ElementId>;

// ---- The same family in another document --------------------------------------------------------------------------

// When a family is loaded next to a different version of it, a number is appended to its name.
struct BaseName {
    // Strips trailing digits one by one: "Door12" gives the base "Door" with hadDigits set, while
    // "Door" stays as it is. A name made of digits alone leaves an empty base.
    explicit BaseName(const AString& name) {
        std::string text = name.str();
        // The cast is needed because isdigit is undefined for negative values other than EOF, and
        // a plain char outside ASCII may be negative.
        while (!text.empty() && std::isdigit(static_cast<unsigned char>(text.back()))) {
            text.pop_back();
            hadDigits = true;
        }
        base = AString(text);
    }
    AString base;
    bool hadDigits = false;
};

// Prefers a candidate with the same key and name, then one with the same key and base name, then
// another with the same key, and last one that shares just name and category. For a family "Door",
// a "Gate" with the same key is held at first, a "Door2" with that key replaces it, and a "Door"
// with that key ends the search.
const Family* findSameFamily(const Family& family, const ADocument* other) {
    const bool isCorrupt = hasCorruptVersionKey(family);
    if (isCorrupt)
        A_WARN("Family with corrupt version key");
    // Without a usable key, the search rests on name and category alone.
    const bool hasVersion = !isCorrupt && family.getFamDocGUID() != GUIDvalue();
    const BaseName name(family.getName());
    const FamilyMgr* manager = getFamilyMgr(other);
    const Family* found = nullptr;
    bool isVersionFound = false;
    for (int i = 0; manager && i < manager->getNumLoadedFamilies(); ++i) {
        const auto* candidate = other->getElementAs<const Family>(manager->getLoadedFamilyId(i));
        if (!candidate || candidate->isInPlace() != family.isInPlace())
            continue;
        const bool isSameName = candidate->getName() == family.getName();
        if (hasVersion && candidate->getFamDocGUID() == family.getFamDocGUID()) {
            if (isSameName)
                return candidate;
            const BaseName itsName(candidate->getName());
            // If neither name ended in digits, equal bases would mean equal names, and that case
            // has already returned above.
            const bool isSameBase = (name.hadDigits || itsName.hadDigits) && name.base == itsName.base;
            // The first match by key displaces a match by name and category found earlier. After
            // that, a further match by key needs the same base name to take its place.
            if (isSameBase || !found || !isVersionFound)
                found = candidate;
            isVersionFound = true;
            if (DebugModes::FamilyMatchByGUIDOnly)
                return found;
        }
        // This match is provisional: the loop goes on, since a later candidate may still match by
        // key.
        if (!found && isSameName && candidate->getFamilyCategoryId() == family.getFamilyCategoryId())
            found = candidate;
    }
    return found;
}

// ---- A damaged set of ids -----------------------------------------------------------------------------------------

using DuplicateGroups = std::vector<std::vector<ElementId>>;

// Finds runs of entries that aren't in ascending order, which a faulty remapping may have left behind.
DuplicateGroups collectDuplicateGroups(const IdSet& ids) {
    // Compares each id with its direct predecessor. For 3, 5, 5, 4, 9, the second 5 opens a group
    // with the first one, 4 joins it because it is less than 5, and 9 closes it, which gives the
    // single group {5, 5, 4}.
    DuplicateGroups groups;
    const ElementId* previous = nullptr;
    bool isInGroup = false;
    for (const ElementId& id : ids) {
        const bool isOutOfOrder = previous && !(*previous < id);
        if (isOutOfOrder && !isInGroup)
            groups.push_back({*previous});
        if (isOutOfOrder)
            groups.back().push_back(id);
        isInGroup = isOutOfOrder;
        previous = &id;
    }
    return groups;
}

void dumpDuplicationData(ADumpContext& out, const DuplicateGroups& groups) {
    out.printf("CorruptionOnRemapping: dumpDuplicationData: %d group(s) of duplicates\n", int(groups.size()));
    const auto indent = out.addIndent(2);
    for (size_t i = 0; i < groups.size(); ++i) {
        out.printf("[%3d] %d duplicates\n", int(i), int(groups[i].size()));
        const auto inner = out.addIndent(2);
        for (size_t k = 0; k < groups[i].size(); ++k)
            out.printf("[%3d] %s\n", int(k), AString::format("id: %d", groups[i][k].getInt()).c_str());
    }
}

// ---- The helper ---------------------------------------------------------------------------------------------------

class FamilyPasteHelper : public PasteHelper {
public:
    explicit FamilyPasteHelper(Family* family) : PasteHelper(family), m_family(family) {}

    // Passes on the ids already chosen for copying. addDesiredRefs isn't given them and passes an
    // empty set instead.
    void addExtraRequiredRefsBasedOnCopyIds(IdSet* refs, const IdSet& copied, DeletionParentsArgs*) const override {
        if (m_family->isInPlace())
            addInplaceFamilyMembersToCopy(*m_family, refs, copied, !DebugModes::RequireInstanceRefsInPaste, false);
    }
    void addDesiredRefs(IdSet* refs) override {
        if (!m_family->isInPlace())
            return;
        if (!DebugModes::RequireInstanceRefsInPaste)
            addInplaceFamilyMembersToCopy(*m_family, refs, IdSet(), false, false);
        // A dummy reference without a valid id is skipped. `refs` is passed twice, so that both
        // kinds of parents are gathered in the same set.
        for (int i = 0; i < m_family->getNumDummyRefs(); ++i)
            if (m_family->getDummyRefId(i).isValid())
                m_family->getDummyRef(i)->addDeletionParents(nullptr, m_family->getDocument(), refs, nullptr, refs);
    }

    // Sets `match` before the first return, so that it is defined even if nothing is found. A
    // family found by name whose key differs is still returned, but with MatchType::None.
    ElementId getMatchingElementInOtherDocument(const ADocument* other, ElementId*,
                                                MatchType::Enum* match) const override {
        if (match)
            *match = MatchType::None;
        const auto* edited = other ? other->getElementAs<const Family>(other->getOwnerFamilyId()) : nullptr;
        // An in-place family can have a counterpart only in the document of a family that has a
        // valid owner family.
        if (!other || (m_family->isInPlace() && !(other->isFamilyOwned() && other->getOwnerFamilyId().isValid())))
            return ElementId();
        // The owner family of a family document corresponds to the owner family of the other
        // document, whatever their names and keys are.
        const Family* found = isOwnerFamilyBase(m_family) ? edited : findSameFamily(*m_family, other);
        if (!found)
            return ElementId();
        if (match && found->getFamDocGUID() == m_family->getFamDocGUID())
            *match = MatchType::SameVersion;
        return found->getId();
    }

    // Touches the first step of the in-place family's type after the paste. A missing type is
    // reported as a warning, and the paste still counts as successful.
    Err updateAfterPasteInto(ADocument* doc, const IdSet&, const IdSet&, UpdateAfterPasteArgs*) override {
        if (!m_family->isInPlace() || isOwnerFamilyBase(m_family))
            return Err_Success;
        if (const auto* type = doc->getElementAs<const FamilySymbol>(m_family->getOwnerSymbolId()))
            doc->markAtomTouched(type->getFirstGStepAtom());
        else
            A_WARN("No symbol");
        return Err_Success;
    }
    // The family that takes the place of another one keeps the replaced family's name, so that the
    // name in the document doesn't change.
    void preserveDataOnReplace(const Element* replaced, const kvo::Map<ElementId, ElementId>& newIds) override {
        PasteHelper::preserveDataOnReplace(replaced, newIds);
        if (const auto* family = asKindOf<const Family>(replaced))
            m_family->setName(family->getName());
    }

    bool shouldRebuildCorruptedContainerImpl(const void* container, const AString& text,
                                             Owner<CorruptedContainerCleanupCB>* cleanup) const override {
        const FamilyDocument* record = m_family->getFamilyDocument();
        // The container is recognized by its address, which works as long as getCoreIds() returns
        // a reference to the stored set. Other containers are left to the base class.
        if (!record || container != &record->getCoreIds())
            return PasteHelper::shouldRebuildCorruptedContainerImpl(container, text, cleanup);
        // Dumped before the rebuild is approved, while the set still has the damaged order that
        // the groups are derived from.
        dumpDuplicationData(dbgOut(), collectDuplicateGroups(record->getCoreIds()));
        return true;
    }

protected:
    // Everything that the content requires must be copied, too.
    bool canCopyInternal(const PickPredicate& picked, ResourceId* message, const ElementCuttingOptions&,
                         CanCopyArgs*) const override {
        const ADocument* doc = m_family->getDocument();
        // Loaded families aren't restricted here, and while the document is loading the references
        // aren't examined.
        if (!m_family->isInPlace() || doc->isLoading())
            return true;
        const auto* type = doc->getElementAs<const FamilySymbol>(m_family->getOwnerSymbolId());
        if (!type)
            return A_WARNED(false, "No FamSym for in-place family");
        IdSet totalParents;
        type->addSetOfInPlaceTotalParentIds(&totalParents);
        // A reference blocks copying if its other element is among the type's total parents and
        // the two elements it names aren't both picked. If it names 40 and 41, and 40 is such a
        // parent, picking 40 alone is refused, while picking both is accepted.
        for (int i = m_family->getNumDummyRefs() - 1; i >= 0; --i) {
            const auto* ref = asKindOf<const FamilyElemIPFRef>(m_family->getDummyRef(i));
            if (!ref || (picked(ref->getOtherElemId()) && picked(ref->getRefId())) ||
                !totalParents.count(ref->getOtherElemId()))
                continue;
            if (message)
                *message = ResourceId("String_Family_CantCopyInPlaceHosted", 6396);
            return false;
        }
        return true;
    }
    // A loaded family is retained in any case; for an in-place family the base class decides.
    bool retainAsParentInCuttingImpl() const override {
        return !m_family->isInPlace() || PasteHelper::retainAsParentInCuttingImpl();
    }
    bool canGroupElementImpl(int*) const override { return m_family->isInPlace(); }

private:
    // Not owned. The family holds this helper in m_oPasteHelper.
    Family* m_family;
};

}  // namespace

// The helper is made on the first call and then reused.
PasteHelper* Family::getPasteHelper() { return makeOnce<FamilyPasteHelper>(m_oPasteHelper, this); }
// Casts const away because the first call may have to fill m_oPasteHelper; const and other callers
// thus share one helper.
const PasteHelper* Family::getPasteHelper() const { return const_cast<Family*>(this)->getPasteHelper(); }
