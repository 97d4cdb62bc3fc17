// Decides what is copied along with an element, and keeps existing copies equal to their
// originals. In updateTwins, the map from originals to twins is first extended by group members;
// originals without a twin are copied, and existing twins are rebuilt from a fresh copy whose
// references are remapped. replaceTwin puts that copy under the twin's id. Connections and
// regeneration steps follow when all twins are in place, because they may lead from one twin to
// another. transformTwins moves elements directly through their move helpers.
#define A_SOURCE "TovelDB\\ElementTwins"
#include "TovelDB/Copying/ElementTwins.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "TovelDB/Pasting/PasteArguments.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

// In-place families come last: they only add the elements they are based on if these are copied as well.
kvo::Set<ElementId> withCopyChildren(const ADocument& doc, const Arr<ElementId>& ids) {
    kvo::Set<ElementId> all;
    Arr<ElementId> toAsk, inPlace;
    const auto add = [&](ElementId id) {
        const Element* element = doc.getElement(id);
        const auto* family = asKindOf<FamilyBase>(element);
        // Missing elements are dropped, and an id is queued only when it is new, so the loop below
        // ends even if elements name each other as children.
        if (element && all.insert(id).second)
            (family && family->isInPlace() ? inPlace : toAsk).push_back(id);
    };
    std::ranges::for_each(ids, add);
    DeletionParentsArgs args(true);
    while (!toAsk.empty() || !inPlace.empty()) {
        // An in-place family gets its turn only when nothing else is waiting. What it adds may go
        // to `toAsk`, which is then emptied before the next in-place family.
        Arr<ElementId>& next = toAsk.empty() ? inPlace : toAsk;
        const ElementId id = next[next.size() - 1];
        next.pop_back();
        // Collected separately, because `all` is read during the call and `add` must see which ids
        // are new.
        kvo::Set<ElementId> children;
        doc.getElement(id)->addCopyChildren(&args, &children, all);
        if (const auto* family = doc.getElementAs<FamilyBase>(id); family && !family->isInPlace())
            family->getContents().appendIds(&children);  // an in-place family has already added its members
        std::ranges::for_each(children, add);
    }
    return all;
}

bool refuseTwins(ADocument* doc, const Arr<ElementId>& ids) {
    const kvo::Set<ElementId> all(ids.begin(), ids.end());
    // Stops at the first element that is refused, so at most one error is posted.
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const Element* element = doc->getElement(id);
        ResourceId reason;
        CanCopyArgs args;
        // The whole selection is passed, since an element may be copyable only together with
        // others. A missing element gives true without a message, as there is no helper to ask for
        // a reason.
        if (!element || element->getPasteHelper()->canCopy(IsPicked(all), &reason, ElementCuttingOptions(), &args))
            return !element;
        Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError, {id}));
        message->setMessageString(StdMessage(reason).getText());
        doc->postError(std::move(message));
        return true;
    });
}

void addTwinsInGroups(const ADocument& doc, kvo::Map<ElementId, ElementId>* twins) {
    Arr<std::pair<ElementId, ElementId>> toAsk(twins->begin(), twins->end());
    // The list grows during the loop, so that groups within groups are handled too; an index stays
    // valid where an iterator might not.
    for (int i = 0; i < toAsk.size(); ++i) {
        const Element *original = doc.getElement(toAsk[i].first), *twin = doc.getElement(toAsk[i].second);
        const GroupHelper *group = original ? original->getGroupHelper() : nullptr,
                          *other = twin ? twin->getGroupHelper() : nullptr;
        kvo::Set<ElementId> members;
        // Member indices correspond only between groups of the same type. Otherwise `members`
        // stays empty and the loop below does nothing.
        if (group && other && original->getTypeId() == twin->getTypeId())
            group->insertMemberIds(&members);
        // If group 10 with members 11 and 12 has the twin 20 with 21 and 22, this adds 11 to 21
        // and 12 to 22. Pairs already in the map are kept and not queued again.
        for (const ElementId member : members)
            if (const ElementId found = other->getMemberIdFromIndex(group->getMemberIndex(member));
                found.isValid() && twins->emplace(member, found).second)
                toAsk.emplace_back(member, found);
    }
}

namespace {

template <class T>
struct OwnerFinder : SpecificFieldTypeVisitor<Owner<T>> {
    Arr<Owner<T>*> found;
    bool visitValue(Owner<T>& value) override {
        found.push_back(&value);
        return false;
    }
};

// Callers may hold a part of the twin, such as its line, so it keeps its address: swaps the content of the parts, and
// then the parts, so that each owner has its own content again.
template <class T>
void swapParts(Element* twin, Element* next) {
    OwnerFinder<T> a, b;
    visitModelInMemory(*twin, a, {true});
    visitModelInMemory(*next, b, {true});
    // Parts are paired by the order of the visit. Those without a partner of the same class are
    // left alone, and simply change sides when the elements' fields are swapped.
    for (int i = 0; i < std::min(a.found.size(), b.found.size()); ++i)
        if (Owner<T>& own = *a.found[i], &other = *b.found[i];
            own && other && own->getRuntimeClass() == other->getRuntimeClass()) {
            // Say the twin owns p with the old line and `next` owns q with the new one. After this
            // p has the new line, and the next step gives q to the twin. When replaceTwin swaps
            // the elements' fields, the twin gets p back, now with the new line.
            swapFields(*own, *other);
            own.swap(other);
        }
}

}  // namespace

static Err replaceTwin(ADocument* doc, ElementId id, Owner<Element> next) {
    Element* twin = doc->getElement(id);
    // Fields can't be swapped between different classes, so the document replaces the whole
    // object.
    if (twin->getRuntimeClass() != next->getRuntimeClass())
        return doc->replaceElement(id, next.release());
    // Taken before the swap, while the twin still has the content that these steps belong to.
    kvo::Set<Atom> outdated = RegenStepRepository::getStepAtoms(*twin);
    twin->preTouch();
    swapParts<CurveDriver>(twin, next.get());
    swapParts<Connector>(twin, next.get());
    swapFields(*twin, *next);
    // `next` holds the twin's former content by now.
    destroyElement(std::move(next));
    doc->getRegenStepRepository()->replaceSteps(std::move(outdated), *twin);
    doc->onElementRestored(id);
    doc->getAppInfos()->onElementReplaced(id);
    return Err_Success;
}

Err updateTwins(ADocument* doc, const kvo::Set<ElementId>& originals, kvo::Map<ElementId, ElementId>* twins,
                const kvo::Map<ElementId, const Element*>& former) {
    // Comes first, so that members which already have a twin are updated instead of copied again.
    addTwinsInGroups(*doc, twins);
    Arr<ElementId> toCopy, toReplace;
    for (ElementId id : originals)
        if (doc->getElement(id))  // a damaged file may name missing elements
            (twins->count(id) ? toReplace : toCopy).push_back(id);
    if (!toCopy.empty()) {
        // Has to add a twin for each id in `toCopy`, because the code below looks them up with
        // at().
        if (const Err err = copyElementsInPlace(doc, nullptr, toCopy, twins, {.withCopyChildren = false}, nullptr,
                                                {.areSubstitutesCopies = true}, twins))
            return err;
        // Existing elements may have been connected to new ones, such as pipes to a fixture. New twins can only be
        // connected to these now, so they are updated again.
        if (!toReplace.empty())
            toReplace.append(toCopy);
    }
    kvo::Set<ElementId> all, withTwins;
    for (const auto& [id, twin] : *twins) {
        all.insert(twin);
        withTwins.insert(id);
    }
    const kvo::Set<ElementId> leftBehind = findUncopiedMembers(*doc, withTwins);
    for (ElementId id : toReplace) {
        // The copy still refers to the originals' neighbours. The calls up to the remap work with
        // original ids, so they must come before it.
        Owner<Element> twin = doc->copyElement(id);
        RegisterCopyRepair::prepare(twin.get(), withTwins);
        removeUncopiedMembers(doc, twin.get(), leftBehind);
        remapElementIds(twin.get(), *twins);
        // Still the old twin. Whatever is kept from it must be read before replaceTwin, which
        // changes or replaces this object.
        const Element& own = *doc->getElement(twins->at(id));
        twin->setGroupId(own.getGroupId());  // a row may repeat a single member of a group
        RegisterCopyRepair::handOver(own, twin.get(), all);
        // An assembly that is itself a twin is kept, as it came from the original. Otherwise the
        // twin stays in its own assembly, unless that is a twin: if the original has left assembly
        // 5, its twin must leave 50, the twin of 5.
        if (!all.count(twin->getAssemblyInstanceId()))
            twin->setAssemblyInstanceId(all.count(own.getAssemblyInstanceId()) ? ElementId()
                                                                               : own.getAssemblyInstanceId());
        if (auto* family = asKindOf<FamilyBase>(twin.get()))
            family->setName(static_cast<const FamilyBase&>(own).getName());  // names are unique
        if (own.getGroupId().isValid()) {  // groups differ in phases and option; arrays don't
            takePhasesOf(twin.get(), own);
            twin->setDesignOptionId(own.getDesignOptionId());
        }
        if (const Err err = replaceTwin(doc, twins->at(id), std::move(twin)))
            return err;
        // Fetched again by id, because a change of class replaces the object.
        if (auto* family = doc->getElementAs<FamilyBase>(twins->at(id)))
            dropForeignMembers(family);  // such as slaves that only the original has
        // So that openings in its host are closed or reopened.
        for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
            doc->markAtomTouched(Atom(AtomType::Param, twins->at(id), phase));
    }
    // Waits until all twins are replaced, so that no repair sees one that is still outdated.
    RegisterCopyRepair::callAll(doc, all);
    for (const ElementId id : toReplace) {
        const Element& original = *doc->getElement(id);
        // An original that isn't in `former` counts as unchanged and is compared with itself. A
        // null entry means there is no earlier state, and the twin is skipped.
        const Element* const* changed = kvo::find(former, id);
        if (const Element* before = changed ? *changed : &original)
            RegisterCopyRepair::follow(before, original, doc->getElement(twins->at(id)));
    }
    for (const Arr<ElementId>* ids : {&toCopy, &toReplace})
        for (ElementId id : *ids)
            addDetermStepsToRegen(doc->getElement(twins->at(id)), doc, nullptr);
    return Err_Success;
}

Err transformTwins(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, Arr<Atom>* atoms,
                   const kvo::Set<ElementId>* allMoved) {
    const kvo::Set<ElementId>& all = allMoved ? *allMoved : ids;
    const PickIsMemberOfElementIdSet moved(all);
    const FreePlacementScope placing;
    for (ElementId id : ids) {
        SuppressGenTrfArgs args;
        args.trf = &trf;
        // A negative determinant means that the transformation mirrors: reversing only the x axis
        // gives -1.
        args.isMirror = trf.det() < 0.0;
        Element* element = doc->getElement(id);
        MoveHelper* helper = element ? element->getMoveHelper() : nullptr;
        // Elements that are missing, have no move helper or follow something in `moved` are passed
        // over without an error. Transforming a follower as well could move it twice.
        if (!helper || helper->shouldSuppressGenTrf(nullptr, moved, &args))
            continue;
        const Err err = helper->transformWithIds(trf, all, atoms);
        // Any other error ends the loop. Elements before it stay transformed, as nothing here
        // moves them back.
        if (err != Err_Success && err != Err_NotApplicable)  // views can't be moved
            return err;
    }
    return Err_Success;
}
