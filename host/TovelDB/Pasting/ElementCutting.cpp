/*
 * Copies requested elements out of a document along with their dependants and some of their
 * parents, and later handles the placeholders among pasted elements. The constructor and widen()
 * both run cut(), which filters the request, adds dependants, lets collectParents() sort the
 * parents and makes the copies last, when the set of elements is final. Each run rebuilds these
 * sets from scratch. The placeholder methods work on a target document instead, but find
 * requirements through the same findNeeds().
 */
#include "TovelDB/Pasting/ElementCutting.h"

#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "TovelDB/Links/WatchElem.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

namespace {

using IdSet = ElementCutting::IdSet;

// Everything that the element requires, including the parents in its dependency sets.
IdSet findNeeds(const Element& element, const IdSet& copied) {
    DeletionParentsArgs args(true);
    IdSet needs;
    DependencySets sets;
    element.addDeletionParentsToSets(&args, &needs, &sets, nullptr);
    // Weights are ignored: each member of a dependency set counts as needed.
    for (const DependencySets::DependencySet& set : sets.getSets())
        for (const auto& [id, weight] : set.weights)
            needs.insert(id);
    // The paste helper is told what is copied so far, so the needs of an element may change as
    // that set grows. Ask again instead of keeping an old result.
    element.getPasteHelper()->addExtraRequiredRefsBasedOnCopyIds(&needs, copied, &args);
    return needs;
}

// The parents that can be replaced in the target and are therefore copied as placeholders.
IdSet findReplaceable(Element* element) {
    IdSet ids;
    element->getPasteHelper()->addDesiredRefs(&ids);
    element->getPasteHelper()->addDummyParents(&ids, AddDummyParentsArgs());
    return ids;
}

}  // namespace

void addHostedElements(const ADocument& doc, IdSet* copied) {
    // Added elements are pushed as well, so elements hosted by hosted elements are found. An id is
    // pushed only when it is new to the set, which ends the loop even if elements refer to each
    // other.
    Arr<ElementId> toAsk(copied->begin(), copied->end());
    while (!toAsk.empty()) {
        const Element* host = doc.getElement(toAsk[toAsk.size() - 1]);
        toAsk.pop_back();
        if (ProjectStandardsUtils::isProjectStandardsElementForPaste(host) || !HostHelper::createHelper(host))
            continue;
        for (const ElementId id : ElemDepFunctions::getChildren(&doc, host->getId())) {
            const Element* child = doc.getElement(id);
            if (copied->count(id) || child->isElementViewSpecific() || asKindOf<const WatchElem>(child) ||
                child->getCategoryId() == OST_Dimensions || DLLAccess_Replico::getInstance().isArray(child) ||
                !host->getPasteHelper()->isAllowedOptionalChild(id))
                continue;
            const IdSet needs = findNeeds(*child, *copied);
            // The child stays behind if it needs another host that isn't copied. For example, an
            // opening that needs walls A and B is skipped while only A is in the set, but taken if
            // both are.
            const bool isKeptBack = std::any_of(needs.begin(), needs.end(), [&](ElementId need) {
                const Element* other = doc.getElement(need);
                return !copied->count(need) && other && HostHelper::createHelper(other) &&
                       !ProjectStandardsUtils::isProjectStandardsElementForPaste(other) &&
                       !findNeeds(*other, *copied).count(id);  // not a part of the child, such as a door knob
            });
            if (isKeptBack)
                continue;
            for (const ElementId together : withCopyChildren(doc, {id}))
                if (copied->insert(together).second)
                    toAsk.push_back(together);
        }
    }
    // Add complete arrays; a copied array with missing members would take those of the original.
    DLLAccess_Replico::getInstance().addArraysOf(&doc, copied);
}

// ---- Cutting -----------------------------------------------------------------------------------------------------

ElementCutting::ElementCutting(ADocument* doc, const IdSet& ids, const ElementCuttingOptions& options,
                               CuttingEnvOptionsOut* messages)
    : m_source(doc), m_options(options), m_messages(messages) {
    cut(ids);
    // Saved here because cut() clears m_parents, and widen() would otherwise replace the result of
    // the first cut.
    m_origParents = m_parents;
}
ElementCutting::~ElementCutting() = default;

void ElementCutting::widen(const IdSet& ids) {
    // The union must be a separate set: cut() clears m_request before it reads its argument.
    IdSet all = m_request;
    all.insert(ids.begin(), ids.end());
    cut(all);
}

void ElementCutting::cut(const IdSet& ids) {
    const ADocument& doc = *m_source;
    m_request.clear();
    m_viewIds.clear();
    for (const ElementId id : ids) {
        const Element* element = doc.getElement(id);
        ResourceId message;
        CanCopyArgs args;
        if (!element)
            continue;
        if (element->getPasteHelper()->canCopy(IsPicked(ids), &message, m_options, &args)) {
            m_request.insert(id);
            element->getPasteHelper()->insertSpecificDBViewIds(&m_viewIds);
        } else if (m_messages && message.isValid()) {
            m_messages->add(message, id);
        }
    }
    m_elements = m_options.withCopyChildren ? withCopyChildren(doc, Arr<ElementId>(m_request.begin(), m_request.end()))
                                            : m_request;
    if (m_options.withCopyChildren)
        addHostedElements(doc, &m_elements);
    // A requested view is copied itself, so it isn't listed as a view that the target has to
    // supply. This waits until the loop is done, as a view can come after its elements in the
    // request.
    for (const ElementId id : m_request)
        m_viewIds.erase(id);
    // Must run before the copies are made, because it extends m_elements by the parents to be cut.
    collectParents();

    m_numTouches = doc.getTransactions().getNumTouches();
    // Drops the copies of an earlier cut, so pointers from getCopy() are invalid after widen().
    m_copies.clear();
    for (const ElementId id : m_elements)
        m_copies.emplace(id, doc.copyElemAndGRep(ElemRecAccess(&doc, id)));
}

void ElementCutting::collectParents() {
    const ADocument& doc = *m_source;
    // Starts with the whole request; add() removes each element that turns out to have a copied
    // parent. If a door and its wall are requested, the door is removed.
    m_roots = m_request;
    m_cutParents.clear();
    m_retainedParents.clear();
    m_parents.clear();
    IdSet copied = m_elements;
    Arr<ElementId> toAsk(copied.begin(), copied.end());
    const auto standsOnCopied = [&](const Element& element) {
        const IdSet needs = findNeeds(element, copied);
        return std::any_of(needs.begin(), needs.end(), [&](ElementId id) { return copied.count(id) != 0; });
    };
    const auto add = [&](ElementId id, bool isReplaceable, const Element& child) {
        const Element* parent = doc.getElement(id);
        // Parents that no longer exist and the document's owner family end up in none of the sets.
        if (!parent || id == doc.getOwnerFamilyId())
            return;
        if (copied.count(id)) {
            m_roots.erase(child.getId());
            return;
        }
        const PasteHelper* helper = parent->getPasteHelper();
        // If a type is copied on its own, the environment handles what belongs to it, such as its family.
        const bool isRequestedItself =
            m_request.count(child.getId()) && ProjectStandardsUtils::isProjectStandardsElementForPaste(&child);
        if (!isRequestedItself &&
            (helper->retainAsParentInCutting() || ProjectStandardsUtils::isProjectStandardsElementForPaste(parent))) {
            m_retainedParents.insert(id);
        } else if (standsOnCopied(*parent)) {
            copied.insert(id);  // for example a plane on a face of a copied element
            toAsk.push_back(id);
            return;
        } else {
            // Placeholders are listed here too, since the target may replace them. A replaceable
            // wall therefore goes into both m_parents and m_cutParents, while a level stays in
            // m_parents alone unless its helper wants it included.
            m_parents.insert(id);
            const bool isLevelOrView = asKindOf<const DBView>(parent) || parent->getCategoryId() == OST_Levels;
            if (!isReplaceable || (isLevelOrView && !helper->includeLevelParentsInPaste()))
                return;
        }
        // Each cut parent is queued once, on its first insertion, so circular references can't
        // keep the loop running.
        if (m_cutParents.insert(id).second)
            toAsk.push_back(id);
    };
    while (!toAsk.empty()) {
        Element* element = doc.getElement(toAsk[toAsk.size() - 1]);
        toAsk.pop_back();
        // A placeholder only passes on its types. If its other parents were followed too, a door
        // would bring not just its wall, but also whatever that wall depends on. Retained parents
        // are asked in full.
        const bool isPlaceholder = m_cutParents.count(element->getId()) && !m_retainedParents.count(element->getId());
        const IdSet replaceable = isPlaceholder ? IdSet() : findReplaceable(element);
        for (const ElementId id : findNeeds(*element, copied))
            if (!isPlaceholder || ProjectStandardsUtils::isProjectStandardsElementForPaste(doc.getElement(id)))
                add(id, replaceable.count(id), *element);
        // Parents named by the paste helper needn't be among the needs, so they are added
        // separately.
        for (const ElementId id : replaceable)
            add(id, true, *element);
    }
    m_elements = copied;
    m_elements.insert(m_cutParents.begin(), m_cutParents.end());
}

const Element* ElementCutting::getCopy(ElementId id) const {
    const Owner<ElementAndGRep>* copy = kvo::find(m_copies, id);
    return copy ? (*copy)->getElement() : nullptr;
}

void ElementCutting::dumpTemporaries(ADumpContext& out) const {
    const ControlledConstDocAccess doc(m_source.get());
    const auto dump = [&](const char* title, const IdSet& ids) {
        out.printf("%s:\n", title);
        const auto indent = out.addIndent(3);
        dumpElementIds(out, doc, ids);
    };
    dump("cut", m_elements);
    dump("parents", m_parents);
    out.printf("pasted to original:\n");
    dumpElementIdMap(out, m_pastedToOriginal);
}

// ---- Placeholders ------------------------------------------------------------------------------------------------

bool ElementCutting::isDummy(const ADocument* doc, ElementId id) {
    // A missing element is not a placeholder; callers rely on this when they use the element
    // without a null test.
    const Element* element = doc->getElement(id);
    return element && element->isPlaceholder();
}

IdSet ElementCutting::pastedElements() const {
    IdSet ids;
    // The map keeps pairs whose copy has since been deleted, so each id is looked up again.
    for (const auto& [id, original] : m_pastedToOriginal)
        if (m_destination && m_destination->getElement(id))
            ids.insert(id);
    return ids;
}

IdSet ElementCutting::pastedTotalParentSet() const {
    IdSet ids = m_pastedParents;
    // Reads the current flag, so parents that were deleted or brought to life since the paste drop
    // out.
    std::erase_if(ids, [&](ElementId id) { return !isDummy(m_destination.get(), id); });
    return ids;
}

Err ElementCutting::bringDummyParentsToLife(ADocument* doc, const IdSet& ids) {
    for (const ElementId id : ids) {
        // Ordinary elements are left alone, so repeating the call for the same ids changes
        // nothing.
        if (!isDummy(doc, id))
            continue;
        Element* element = doc->getElement(id);
        // Cleared first, so that the renaming and the regeneration steps already see an ordinary
        // element.
        element->setPlaceholder(false);
        element->getPasteHelper()->makeNameUniqueIfNeeded(doc);
        addDetermStepsToRegen(element, doc, nullptr);
    }
    return Err_Success;
}

// Follows the needs upwards and collects placeholders; `needed` is both the result and the record
// of visited ids. For a placeholder wall that needs a placeholder type, both are brought to life.
// The walk stops at ordinary elements and doesn't look at what they need.
Err ElementCutting::bringAllNecessaryDummyParentsToLifeInternal(ADocument* doc, const IdSet& ids) {
    IdSet needed;
    Arr<ElementId> toAsk(ids.begin(), ids.end());
    while (!toAsk.empty()) {
        const ElementId id = toAsk[toAsk.size() - 1];
        toAsk.pop_back();
        if (!isDummy(doc, id) || !needed.insert(id).second)
            continue;
        for (const ElementId parent : findNeeds(*doc->getElement(id), needed))
            toAsk.push_back(parent);
    }
    return bringDummyParentsToLife(doc, needed);
}
