/*
 * Copies elements from one document into another and translates their references on the way. It
 * first settles what to copy: parents are added on request, and elements that would lose something
 * essential are dropped. Then it reserves ids and completes the map from originals to copies
 * before it makes the first copy, so that copies can refer to each other in any order. Each copy
 * is adjusted while it is in no document. Finally all are added together, entered into their
 * families and, where their references changed, scheduled for regeneration.
 */
#include "TovelDB/Copying/XDocCopyFamElems.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// The elements and, if `withParents`, everything they need or refer to.
kvo::Set<ElementId> collectToCopy(const ADocument& source, const kvo::Set<ElementId>& ids, const IdMap& known,
                                  bool withParents, const kvo::Set<ElementId>* leftBehind) {
    kvo::Set<ElementId> toCopy = ids;
    if (withParents) {
        DeletionParentsAdder adder(&source, true, true);
        // What is ignored has to be known before the first element is added, or it could be
        // collected as a parent.
        adder.addParentToIgnore(source.getOwnerFamilyId());
        for (const auto& [id, counterpart] : known)
            adder.addParentToIgnore(id);
        if (leftBehind)
            adder.addParentsToIgnore(*leftBehind);
        // Walks `ids` and not `toCopy`, which grows inside the loop.
        for (ElementId id : ids)
            adder.add(id, &toCopy, &toCopy);
    }
    // Later steps rely on this: they use source elements without a null check, and they expect
    // that none of these ids has a counterpart yet.
    std::erase_if(toCopy, [&](ElementId id) { return !source.getElement(id) || known.count(id); });
    return toCopy;
}

// An id that is mapped to an invalid one has no counterpart, so references to it are dropped.
bool hasCounterpart(const IdMap& references, ElementId id) {
    const ElementId* counterpart = kvo::find(references, id);
    return counterpart && counterpart->isValid();
}

// Drops elements that can't exist without something that isn't copied, such as a dimension without its references.
void removeWithMissingParents(const ADocument& source, const IdMap& known, kvo::Set<ElementId>* toCopy) {
    // Negative ids don't count as missing, although they are neither copied nor mapped.
    const auto isMissing = [&](ElementId id) {
        return id.getInt() >= 0 && !toCopy->count(id) && !hasCounterpart(known, id);
    };
    struct Needs {
        kvo::Set<ElementId> parents;
        DependencySets sets;
    };
    // Needs are read only once, since the check below may run several times. Elements without any
    // are not listed and always stay.
    std::map<ElementId, Needs> needs;
    for (ElementId id : *toCopy) {
        Needs found;
        source.getElement(id)->addDeletionParentsToSets(nullptr, &found.parents, &found.sets, nullptr);
        if (!found.parents.empty() || !found.sets.isEmpty())
            needs.emplace(id, std::move(found));
    }
    // With three parents of weight 1 and a threshold of 2, one missing parent can be borne, but
    // two can't.
    const auto losesTooMuch = [&](const DependencySets::DependencySet& set) {
        int lost = 0;
        for (const auto& [parent, weight] : set.weights)
            if (isMissing(parent))
                lost += weight;
        return lost >= set.threshold;
    };
    const auto cannotLive = [&](const auto& entry) {
        // A single missing parent is enough, or a single set that loses too much.
        if (std::ranges::none_of(entry.second.parents, isMissing) &&
            std::ranges::none_of(entry.second.sets.getSets(), losesTooMuch))
            return false;
        // Erased immediately, so that entries checked later in the same pass already find it
        // missing.
        toCopy->erase(entry.first);
        return true;
    };
    // Repeats until a pass removes nothing, because a removal can affect elements that were
    // already checked. If 2 needs 3, and 3 needs something that isn't copied, the first pass keeps
    // 2 and removes 3, and the second removes 2.
    while (std::erase_if(needs, cannotLive) > 0) {
    }
}

// Adds each copy to the given family, or else to the counterpart of its original's family. Copied families may list
// members that already had counterparts; these stay in their own family.
void enterFamilies(const ADocument& source, const kvo::Set<ElementId>& ids, const IdMap& references,
                   ADocument* destination, ElementId familyId) {
    for (ElementId id : ids) {
        const Element& original = *source.getElement(id);
        const ElementId copyId = references.at(id);
        const auto* originalFamily = source.getElementAs<FamilyBase>(original.getFamilyId());
        const bool wasMember = originalFamily && originalFamily->containsElementId(id);
        // Without a given family, the copy's own family id counts, which makeCopy has already
        // translated.
        const ElementId ownFamilyId = familyId.isValid() ? familyId : destination->getElement(copyId)->getFamilyId();
        auto* family = destination->getElementAs<FamilyBase>(ownFamilyId);
        // Without a given family, a copy is entered only if its original was really listed as a
        // member. The list of a copied family has been translated as well and may already contain
        // the copy, which must not be entered twice.
        if (family && (wasMember || familyId.isValid()) && !family->containsElementId(copyId))
            enterLikeOriginal(original, copyId, family);
    }
    // Concerns only families that were copied themselves, not the given one.
    for (ElementId id : ids)
        if (auto* family = destination->getElementAs<FamilyBase>(references.at(id)))
            dropForeignMembers(family);
}

// Creates copies that refer only to elements of the destination.
struct Copier {
    ADocument* source;
    ADocument* destination;
    const IdMap& known;      // counterparts that existed before
    IdMap references;        // the same, plus the copies
    Arr<ElementId> changed;  // copies whose references differ from their originals'

    // Looks in `references`, so an element that is copied in the same call is not gone, even if
    // its copy hasn't been made yet.
    bool isGone(ElementId id) const { return id.getInt() >= 0 && !hasCounterpart(references, id); }

    // The copy isn't in a document yet. References to elements that aren't copied are dropped while the source can
    // still be read.
    Owner<Element> makeCopy(ElementId id) {
        Owner<Element> copy = source->copyElement(id);
        const ElementId familyId = copy->getFamilyId();  // the family doesn't affect the shape
        bool isAnythingGone = false, isAnythingOther = false;
        // Only inspects the ids: the callback returns false for each, so none is invalidated.
        invalidateElementIds(copy.get(), Element::s_GetARunTimeClass(), [&](ElementId other) {
            isAnythingGone = isAnythingGone || isGone(other);
            // References among elements copied together don't count as different. Those to lost
            // elements do, and so do those to counterparts that existed before, which may differ
            // from the originals.
            isAnythingOther = isAnythingOther || (other != familyId && (isGone(other) || known.count(other)));
            return false;
        });
        if (isAnythingOther)
            changed.append(references.at(id));
        // Must precede the remapping, because isGone and the source both expect the ids of the
        // originals.
        if (isAnythingGone) {
            const DetachedCopyScope detached(source);
            UpdateForDeletionArgs args;
            const kvo::Closure1<ElementId, bool> isLost = [this](ElementId other) { return isGone(other); };
            copy->updateForDeletion(&args, isLost, source);
        }
        ElementIdRemapperStrictOptions options;
        options.setDbgString("__XDocCopyFamElems__");
        remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), references, options);
        remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, destination);
        return copy;
    }
};

}  // namespace

Err XDocCopyFamElems::go(const ADocument* constSource, const kvo::Set<ElementId>& ids, ElementId familyId,
                         kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                         const kvo::Set<ElementId>* leftBehind) {
    if (!constSource || !destination || !map)
        return Err_InvalidInput;
    auto* source = const_cast<ADocument*>(constSource);
    // References to the source's owner family are redirected to the new family.
    IdMap known = *map;
    // If the caller has already mapped the owner family, emplace changes nothing, and the caller's
    // entry survives the cleanup at the end.
    const bool isFamilyMapped = familyId.isValid() && source->getOwnerFamilyId().isValid() &&
                                known.emplace(source->getOwnerFamilyId(), familyId).second;
    kvo::Set<ElementId> toCopy = collectToCopy(*source, ids, *map, withParents, leftBehind);
    // `known` includes the owner family, so elements that need it are kept when they move to
    // another family.
    removeWithMissingParents(*source, known, &toCopy);

    // In ascending order, because the new ids are consecutive.
    const ElementId base = destination->reserveSequentialIds(static_cast<int>(toCopy.size()));
    // Receives the caller's map as `known`, without the entry added for the owner family, so a
    // reference to that family alone doesn't mark a copy as changed. The map is held by reference
    // and must not change until the copies are made.
    Copier copier{source, destination, *map, known, {}};
    IdMap& references = copier.references;
    // With base 100 and the originals 5, 9 and 12, the pairs are 5 to 100, 9 to 101 and 12 to 102.
    int numCopies = 0;
    for (ElementId id : toCopy)
        references.emplace(id, ElementId(base.getInt() + numCopies++));
    // Must be in the same order as the ids above, because addElements receives only the first id.
    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        copies.append(copier.makeCopy(id));
        // The copy belongs to no family until enterFamilies adds it to the given one.
        if (familyId.isValid())
            copies.back()->setFamilyId(ElementId());
    }
    const auto addCopies = [&] {
        Arr<Element*> elements;
        for (int i = 0; i < copies.size(); ++i)
            elements.append(copies.release(i).release());
        destination->addElements(elements, base, nullptr);
        // Looks up copies and families in the destination, so it has to follow addElements.
        enterFamilies(*source, toCopy, references, destination, familyId);
        if (!destination->isLoading())
            for (ElementId id : copier.changed)
                addDetermStepsToRegen(destination->getElement(id), destination, nullptr);
        return Err_Success;
    };
    destination->getTransactions().tryOrRollBack(addCopies);
    // This entry served only to redirect references and is not a copy, so the caller doesn't get
    // it.
    if (isFamilyMapped)
        references.erase(source->getOwnerFamilyId());
    *map = std::move(references);
    return Err_Success;
}
