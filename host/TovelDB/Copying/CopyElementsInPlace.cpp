/*
 * Duplicates elements inside one document. The complete set to copy is worked out first and each
 * element gets a new id from a reserved block. The copies are then made and their references
 * redirected while they are still outside the document. Finally they are added and settled
 * together inside a transaction, so an error there leaves neither copies nor entries in the
 * caller's map. Two id maps run through it all: copyOf for what is copied now, and references,
 * which also holds the caller's substitutions.
 */
#include "TovelDB/Copying/CopyElementsInPlace.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/CopiesInOptions.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Copying/PartsWithoutWhole.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteArguments.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

namespace {

// The elements and everything that belongs to them.
kvo::Set<ElementId> collectToCopy(const ADocument& doc, Arr<ElementId> ids, const ElementCuttingOptions& cutting,
                                  const kvo::Set<ElementId>* extraIds) {
    // The extra ids join before the expansion below, so their children and hosted elements are
    // copied too.
    if (extraIds)
        for (ElementId id : *extraIds)
            ids.append(id);
    if (cutting.withCopyChildren) {
        kvo::Set<ElementId> withChildren = withCopyChildren(doc, ids);
        addHostedElements(doc, &withChildren);
        return withChildren;
    }
    kvo::Set<ElementId> toCopy;
    // Ids without an element are dropped, because canBeCopied and the copy loop use the element
    // without testing it.
    for (ElementId id : ids)
        if (doc.getElement(id))
            toCopy.insert(id);
    return toCopy;
}

// For example, panels can only be copied with their curtain wall, and the type of an in-place family only with its
// family.
bool canBeCopied(const ADocument& doc, const kvo::Set<ElementId>& ids, const kvo::Set<ElementId>& all) {
    // One refusal rejects the whole set. An empty set passes.
    return std::all_of(ids.begin(), ids.end(), [&](ElementId id) {
        const auto* type = doc.getElementAs<ElementType>(id);
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        if (family && !all.count(family->getId()) && !type->canBeCopied())
            return false;
        ResourceId message;
        CanCopyArgs args;
        // The element is judged against all picked ids, not just those copied now. A part whose
        // whole is merely a key of the substitutions therefore counts as picked together with it.
        return doc.getElement(id)->getPasteHelper()->canCopy(IsPicked(all), &message, ElementCuttingOptions(), &args);
    });
}

// Copies of elements that are in no family are treated like new elements: they join the family being edited.
void joinEditedFamily(ADocument* doc, Element* copy) {
    ElementId familyId;
    // A family found by FamIdSetter takes precedence, and the paste rule is then not consulted. If
    // neither yields a family, the id stays invalid and the copy joins none.
    if (!FamIdSetter::find(doc, &familyId) && FamilyMgrBase::shouldAddToOwnerFamilyDuringPaste(copy, doc))
        familyId = doc->getOwnerFamilyId();
    if (auto* family = doc->getElementAs<FamilyBase>(familyId))
        addNewElementToFamily(doc, family, copy->getId());
}

// If so, computed data must not be copied.
bool waitsForRegeneration(const Element& element) {
    const ADocument* doc = element.getDocument();
    const RegenStepRepository* repository = doc->getRegenStepRepository();
    Arr<Atom> atoms;
    // With no steps pending, the atoms aren't even listed, and any_of on the empty list returns
    // false.
    if (!repository->isEmpty())
        element.getAllAtoms(&atoms);
    return std::ranges::any_of(atoms, [&](const Atom& atom) { return repository->isAtomTouched(atom, doc); });
}

// Completes a copy: its place in its family, its content document and its name. Groups and assemblies that were not
// copied with it are dropped.
void settleCopy(ADocument* doc, ElementId id, ElementId copyId, const kvo::Set<ElementId>& copies,
                const CopyElementsInPlaceOptions& options) {
    // Needs all copies to be in the document already, since it looks up the copy itself and may
    // find its new family, which can be another copy of the same call.
    Element* copy = doc->getElement(copyId);
    const auto* originalFamily = doc->getElementAs<FamilyBase>(doc->getElement(id)->getFamilyId());
    FamilyBase* ownFamily = doc->getElementAs<FamilyBase>(copy->getFamilyId());
    if (ownFamily && originalFamily->containsElementId(id) && !ownFamily->containsElementId(copyId))
        enterLikeOriginal(*doc->getElement(id), copyId, ownFamily);
    if (!copy->isInAFamily())
        joinEditedFamily(doc, copy);
    if (auto* family = asKindOf<FamilyBase>(copy))
        settleCopiedFamily(doc, family, doc);
    // The set can include copies from earlier calls, so a copy stays in a group that was copied
    // before and passed as a substitute.
    if (copy->getGroupId().isValid() && !copies.count(copy->getGroupId()))
        copy->setGroupId(ElementId());
    if (copy->getAssemblyInstanceId().isValid() && !copies.count(copy->getAssemblyInstanceId()))
        copy->setAssemblyInstanceId(ElementId());
    if (isPartOfBuilding(*copy) || copy->isElementViewSpecific())
        copy->markAtomTouched(AtomType::Finish);  // so that schedules list it
    if (!options.keepNames)
        copy->getPasteHelper()->makeNameUniqueIfNeeded(doc);
}

// Copies are then added to this option, even if the originals are in another one.
bool isAnyOptionActive(const ADocument* doc) {
    // A document without a DesignOptionMgr counts as having no active option.
    const DesignOptionMgr* options = DesignOptionMgr::get(doc);
    return options && options->getActiveOption() != DesignOptionMgr::kMainModel;
}

}  // namespace

Err copyElementsInPlace(ADocument* doc, const DBView* view, const Arr<ElementId>& ids,
                        kvo::Map<ElementId, ElementId>* map, const ElementCuttingOptions& cutting,
                        const kvo::Set<ElementId>* extraIds, const CopyElementsInPlaceOptions& options,
                        const kvo::Map<ElementId, ElementId>* substitutions) {
    if (!doc || (cutting.withCopyChildren && refusePartsWithoutWhole(doc, ids)))
        return Err_InvalidInput;
    const HolesMayWait waiting(doc, {ids.begin(), ids.end()});
    const EarlierCalls::Whole call(cutting.withCopyChildren ? doc : nullptr);  // else the ids are complete
    const kvo::Set<ElementId> toCopy = collectToCopy(*doc, ids, cutting, extraIds);
    const ElementId base = doc->reserveSequentialIds(static_cast<int>(toCopy.size()));
    kvo::Map<ElementId, ElementId> copyOf;
    // New ids are consecutive in the order of the set. For example, with base 500 and the elements
    // 12, 15 and 40, the size of the map is 0, 1 and 2 at each step, which gives 500, 501 and 502.
    for (ElementId id : toCopy)
        copyOf.emplace(id, ElementId(base.getInt() + static_cast<int>(copyOf.size())));
    kvo::Map<ElementId, ElementId> references = copyOf;
    if (substitutions)
        references.insert(substitutions->begin(), substitutions->end());
    // The keys of all references count as originals, but a substitute counts as a copy only if the
    // option says so or its key is being copied now. Otherwise it is just an element that
    // references are led to, and it must not be settled, moved or repaired as a copy.
    kvo::Set<ElementId> originals, allCopies;
    for (const auto& [id, substitute] : references) {
        originals.insert(id);
        if (options.areSubstitutesCopies || copyOf.count(id))
            allCopies.insert(substitute);
    }

    if (!canBeCopied(*doc, toCopy, originals))
        return Err_InvalidInput;
    OwnerArr<Element> copies;
    const kvo::Set<ElementId> leftBehind = findUncopiedMembers(*doc, toCopy);
    for (ElementId id : toCopy) {
        Owner<Element> copy = doc->copyElement(id);
        // The order matters: both calls work with ids of originals, which the remapping replaces.
        // An uncopied member that has a substitute would afterwards carry the id of the
        // substitute, and leftBehind would no longer match it.
        RegisterCopyRepair::prepare(copy.get(), originals);
        removeUncopiedMembers(doc, copy.get(), leftBehind);
        remapElementIds(copy.get(), references);
        // Without a view, a view-specific copy keeps the owner view that the remapping left it
        // with.
        if (view && copy->isElementViewSpecific())
            copy->setOwnerDBViewId(view->getId());
        copies.append(std::move(copy));
    }
    const auto addCopies = [&] {
        Arr<Element*> elements;
        // Gives up ownership of each copy. The i-th pointer belongs to id base + i, because the
        // copies were made in the same order in which the ids were assigned.
        for (int i = 0; i < copies.size(); ++i)
            elements.append(copies.release(i).release());
        doc->addElements(elements, base, nullptr);
        // A separate loop, because settling one copy can look up another.
        for (const auto& [id, copyId] : copyOf)
            settleCopy(doc, id, copyId, allCopies, options);
        if (!options.areSubstitutesCopies && isAnyOptionActive(doc)) {
            moveCopiesToActiveOption(doc, Arr<ElementId>(allCopies.begin(), allCopies.end()));
            // The move may have deleted copies along with their option. Their ids must leave both
            // collections, because the loops below dereference every copy in copyOf and the
            // caller's map is filled from it.
            std::erase_if(copyOf, [&](const auto& pair) { return !doc->getElement(pair.second); });
            std::erase_if(allCopies, [&](ElementId id) { return !doc->getElement(id); });
        }
        // Differs from allCopies when substitutes are earlier copies: those are in allCopies but
        // not among the new ones.
        kvo::Set<ElementId> newCopies;
        for (const auto& [id, copyId] : copyOf)
            newCopies.insert(copyId);
        RegisterCopyRepair::callAll(doc, allCopies, newCopies);
        for (const auto& [id, copyId] : copyOf) {
            RegisterCopyRepair::follow(nullptr, *doc->getElement(id), doc->getElement(copyId));
            // If the original still has steps pending, its computed data is out of date, and so is
            // the data its copy took over. The copy is therefore scheduled for regeneration as
            // well.
            if (waitsForRegeneration(*doc->getElement(id)))
                addDetermStepsToRegen(doc->getElement(copyId), doc, nullptr);
        }
        return Err_Success;
    };
    const Err result = doc->getTransactions().tryOrRollBack(addCopies);
    // Filled after success only, so after an error the caller's map is as it was before the call.
    if (result == Err_Success && map)
        for (const auto& [id, copyId] : copyOf)
            (*map)[id] = copyId;  // includes elements that were copied before
    if (result == Err_Success)
        EarlierCalls::noteCopied(doc, allCopies);
    return result;
}
