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
        if (element && all.insert(id).second)
            (family && family->isInPlace() ? inPlace : toAsk).push_back(id);
    };
    std::ranges::for_each(ids, add);
    DeletionParentsArgs args(true);
    while (!toAsk.empty() || !inPlace.empty()) {
        Arr<ElementId>& next = toAsk.empty() ? inPlace : toAsk;
        const ElementId id = next[next.size() - 1];
        next.pop_back();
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
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const Element* element = doc->getElement(id);
        ResourceId reason;
        CanCopyArgs args;
        if (!element || element->getPasteHelper()->canCopy(IsPicked(all), &reason, ElementCuttingOptions(), &args))
            return !element;
        Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError, {id}));
        message->setMessageString(StdMessage(reason).getText());
        doc->postError(std::move(message));
        return true;
    });
}

// Drops members that only the original's family has, such as its slaves.
static void forgetMembersWithoutTwin(FamilyBase* copy, const kvo::Set<ElementId>& twins) {
    for (const ElementId id : copy->getContents().getIds())
        if (!twins.count(id))
            copy->getContentsForWrite()->erase(id);
}

void addTwinsInGroups(const ADocument& doc, kvo::Map<ElementId, ElementId>* twins) {
    Arr<ElementId> toAsk;
    for (const auto& [id, twin] : *twins)
        toAsk.push_back(id);
    while (!toAsk.empty()) {
        const ElementId id = toAsk[toAsk.size() - 1];
        toAsk.pop_back();
        const Element *original = doc.getElement(id), *twin = doc.getElement(twins->at(id));
        const GroupHelper *group = original ? original->getGroupHelper() : nullptr,
                          *other = twin ? twin->getGroupHelper() : nullptr;
        kvo::Set<ElementId> members;
        if (group && other && original->getTypeId() == twin->getTypeId())
            group->insertMemberIds(&members);
        for (const ElementId member : members)
            if (const ElementId found = other->getMemberIdFromIndex(group->getMemberIndex(member));
                found.isValid() && twins->emplace(member, found).second)
                toAsk.push_back(member);
    }
}

namespace {

template <class T>
struct FieldFinder : SpecificFieldTypeVisitor<T> {
    T* found = nullptr;
    bool visitValue(T& value) override {
        found = found ? found : &value;
        return false;
    }
};
template <class T>
T* findField(Element* element) {
    FieldFinder<T> finder;
    visitModelInMemory(*element, finder, {true});
    return finder.found;
}

// Swaps the content of two objects, and then the objects, so that each owner has its own content again.
template <class T>
void swapAddresses(Owner<T>* a, Owner<T>* b) {
    if (!*a || !*b || (*a)->getRuntimeClass() != (*b)->getRuntimeClass())
        return;
    swapFields(**a, **b);
    a->swap(*b);
}

// Replaces the content of the twin. Callers may hold the twin, its line and its connectors, so these keep their
// addresses.
void replaceContent(Element* twin, Element* next) {
    auto *line = findField<Owner<CurveDriver>>(twin), *nextLine = findField<Owner<CurveDriver>>(next);
    A_ASSERT(line || !twin->getCurveDriver());
    if (line && nextLine)
        swapAddresses(line, nextLine);
    auto *connectors = findField<OwnerArr<Connector>>(twin), *others = findField<OwnerArr<Connector>>(next);
    for (int i = 0; connectors && others && i < std::min(connectors->size(), others->size()); ++i)
        swapAddresses(&connectors->ownerAt(i), &others->ownerAt(i));
    swapFields(*twin, *next);
}

}  // namespace

static Err replaceTwin(ADocument* doc, ElementId id, Owner<Element> next) {
    Element* twin = doc->getElement(id);
    if (twin->getRuntimeClass() != next->getRuntimeClass())
        return doc->replaceElement(id, next.release());
    kvo::Set<Atom> outdated = RegenStepRepository::getStepAtoms(*twin);
    twin->preTouch();
    replaceContent(twin, next.get());
    destroyElement(std::move(next));
    doc->getRegenStepRepository()->replaceSteps(std::move(outdated), *twin);
    doc->onElementRestored(id);
    doc->getAppInfos()->onElementReplaced(id);
    return Err_Success;
}

// A new fixture was connected to an existing pipe. When its twin was made, the other pipe didn't refer to it yet, so
// the connection was dropped. Now it does.
static void connectNewTwins(ADocument* doc, const Arr<ElementId>& originals,
                            const kvo::Map<ElementId, ElementId>& twins, const kvo::Set<ElementId>& withTwins) {
    kvo::Set<ElementId> connected;
    for (const ElementId id : originals)
        connected.insert(twins.at(id));
    for (const ElementId id : originals) {
        ConnectorManager* connectors = doc->getElement(twins.at(id))->getConnectorManagerForWrite();
        if (!connectors)
            continue;
        const Owner<Element> model = doc->copyElement(id);
        RegisterCopyRepair::prepare(model.get(), withTwins);
        remapElementIds(model.get(), twins);
        connectors->takeConnectionsOf(*model->getConnectorManager(), connected);
    }
}

Err updateTwins(ADocument* doc, const kvo::Set<ElementId>& originals, kvo::Map<ElementId, ElementId>* twins,
                const kvo::Map<ElementId, const Element*>& former) {
    addTwinsInGroups(*doc, twins);
    Arr<ElementId> toCopy, toReplace;
    for (ElementId id : originals)
        if (doc->getElement(id))  // a damaged file may name missing elements
            (twins->count(id) ? toReplace : toCopy).push_back(id);
    if (!toCopy.empty()) {
        ElementCuttingOptions onlyThese;
        onlyThese.withCopyChildren = false;
        CopyElementsInPlaceOptions options;
        options.areSubstitutesCopies = true;
        kvo::Map<ElementId, ElementId> copies;
        if (const Err err = copyElementsInPlace(doc, nullptr, toCopy, &copies, onlyThese, nullptr, options, twins))
            return err;
        twins->insert(copies.begin(), copies.end());
    }
    kvo::Set<ElementId> all, withTwins;
    for (const auto& [id, twin] : *twins) {
        all.insert(twin);
        withTwins.insert(id);
    }
    RegisterCopyRepair::callAll(doc, all);
    const kvo::Set<ElementId> leftBehind = findUncopiedMembers(*doc, withTwins);
    for (ElementId id : toReplace) {
        Owner<Element> twin = doc->copyElement(id);
        RegisterCopyRepair::prepare(twin.get(), withTwins);
        removeUncopiedMembers(doc, twin.get(), leftBehind);
        remapElementIds(twin.get(), *twins);
        if (auto* family = asKindOf<FamilyBase>(twin.get()))
            forgetMembersWithoutTwin(family, all);
        const Element& own = *doc->getElement(twins->at(id));
        twin->setGroupId(own.getGroupId());  // a row may repeat a single member of a group
        RegisterCopyRepair::handOver(own, twin.get(), all);
        if (!all.count(twin->getAssemblyInstanceId()))
            twin->setAssemblyInstanceId(all.count(own.getAssemblyInstanceId()) ? ElementId()
                                                                               : own.getAssemblyInstanceId());
        if (own.getGroupId().isValid()) {  // groups differ in phases and option; arrays don't
            takePhasesOf(twin.get(), own);
            twin->setDesignOptionId(own.getDesignOptionId());
        }
        if (auto* family = asKindOf<FamilyBase>(twin.get()))
            family->setName(static_cast<const FamilyBase&>(own).getName());  // names are unique
        Arr<ElementId> otherPhases;
        if (twin->getCreatedPhaseId() != own.getCreatedPhaseId())
            otherPhases.push_back(PHASE_CREATED);
        if (twin->getDemolishedPhaseId() != own.getDemolishedPhaseId())
            otherPhases.push_back(PHASE_DEMOLISHED);
        if (const Err err = replaceTwin(doc, twins->at(id), std::move(twin)))
            return err;
        for (const ElementId phase : otherPhases)  // so that openings in its host are closed or reopened
            doc->markAtomTouched(Atom(AtomType::Param, twins->at(id), phase));
    }
    connectNewTwins(doc, toCopy, *twins, withTwins);
    RegisterCopyRepair::callAll(doc, all);
    for (const ElementId id : toReplace) {
        const Element& original = *doc->getElement(id);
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
        args.isMirror = trf.det() < 0.0;
        Element* element = doc->getElement(id);
        MoveHelper* helper = element ? element->getMoveHelper() : nullptr;
        if (!helper || helper->shouldSuppressGenTrf(nullptr, moved, &args))
            continue;
        const Err err = helper->transformWithIds(trf, all, atoms);
        if (err != Err_Success && err != Err_NotApplicable)  // views can't be moved
            return err;
    }
    return Err_Success;
}
