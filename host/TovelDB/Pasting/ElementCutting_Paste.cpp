// How copies enter a document: they get new ids, name what stands there for what they named before, and forget the
// rest.
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Refusal.h"
#include "TovelDB/Views/CategoryTableInterface.h"

#include <algorithm>
#include <iterator>

namespace {

using IdSet = ElementCutting::IdSet;
using IdMap = ElementCutting::IdMap;

bool isStandard(const Element* element) {
    const auto* family = asKindOf<const FamilyBase>(element);
    return family ? !family->isInPlace() : ProjectStandardsUtils::isProjectStandardsElementForPaste(element);
}

// Types and components keep their values under the parameters of their family. Those of a family that is there have the
// same name and take the same kind of values.
void matchParameters(const ADocument& source, const ADocument& destination, IdMap* counterparts) {
    const IdMap known = *counterparts;
    for (const auto& [id, otherId] : known) {
        const auto* family = source.getElementAs<FamilyBase>(id);
        const auto* other = destination.getElementAs<FamilyBase>(otherId);
        if (!family || !other)
            continue;
        for (const ElementId param : family->getDefaultParams()->listFamParams(true, true)) {
            const ParamDef* definition = param.getInt() >= 0 ? getParamDef(&source, param) : nullptr;
            ElementId same;
            if (definition && other->getDefaultParams()->lookup(&destination, definition->getName(), &same) &&
                paramDefToParamType(definition) == paramDefToParamType(getParamDef(&destination, same)))
                counterparts->emplace(param, same);
        }
    }
}

// Types and the like that the target has already, by name or with their family; the others are brought there with what
// they need.
Err bringStandards(ADocument* source, ADocument* destination, const IdSet& ids, const IdSet& leftBehind,
                   const CopyPasteOptions& options, IdMap* counterparts) {
    const DuplicateTypeNamesHandler* handler = options.getDuplicateTypeNamesHandler();
    const bool mayUseExisting = !handler || handler->onDuplicateTypeNames() == 1;
    IdSet missing;
    const auto find = [&](const Element& element) {
        PasteHelper::MatchType::Enum match{};
        const ElementId found =
            element.getPasteHelper()->getMatchingElementInOtherDocument(destination, nullptr, &match);
        return found.isValid() || !mayUseExisting ? found : findCounterpart(*destination, element, counterparts);
    };
    const auto isThereWithItsFamily = [&](const Element& element) {
        const Element* family =
            element.isInUserInaccessibleFamily() ? source->getElement(element.getFamilyId()) : nullptr;
        if (!family || counterparts->count(family->getId()))
            return family != nullptr;
        const ElementId found = find(*family);
        if (found.isValid())
            counterparts->emplace(family->getId(), found);
        return found.isValid();
    };
    for (const ElementId id : ids) {
        const Element* element = source->getElement(id);
        if (!element || counterparts->count(id) || isThereWithItsFamily(*element))
            continue;
        if (const ElementId found = find(*element); found.isValid())
            counterparts->emplace(id, found);
        else
            missing.insert(id);
    }
    for (const ElementId id : leftBehind) {  // a family that is there has members of its own
        const Element* member = source->getElement(id);
        const ElementId familyId = member ? member->getFamilyId() : ElementId();
        if (familyId.isValid() && familyId != source->getOwnerFamilyId() && counterparts->count(familyId))
            counterparts->emplace(id, ElementId());
    }
    matchParameters(*source, *destination, counterparts);
    if (missing.empty())
        return Err_Success;
    if (mayUseExisting)  // what is missing may name others that are there
        for (const auto& [id, same] : findCounterpartsOfStandards(*destination, *source))
            if (!missing.count(id))
                counterparts->emplace(id, same);
    if (const Err err =
            XDocCopyFamElems::go(source, missing, ElementId(), counterparts, destination, true, &leftBehind))
        return err;
    FamilyMgrBase* families = getFamilyMgrBaseForWrite(destination);
    for (const ElementId id : missing) {
        const ElementId* copy = kvo::find(*counterparts, id);
        auto* family = copy ? destination->getElementAs<FamilyBase>(*copy) : nullptr;
        if (family && !family->isInAFamily())  // one of another category may be called so
            NamingHelper::createHelper(family)->setNameUnique(destination, family->getName());
        if (family && families)
            families->addLoadedFamily(*copy);
    }
    return CopyRelatedContentDocs(destination, source, true).exec();
}

// By their names. What belongs to a phase that the target lacks counts to the next one.
void matchPhases(const ADocument& source, const ADocument& destination, IdMap* counterparts) {
    const AllProjectPhases *phases = AllProjectPhases::get(&source), *others = AllProjectPhases::get(&destination);
    if (!phases)
        return;
    for (const ElementId id : phases->getPhaseIds()) {
        ElementId same;
        const auto* phase = source.getElementAs<ProjectPhase>(id);
        if (phase && others)
            for (const ElementId other : others->getPhaseIds())
                if (const auto* candidate = destination.getElementAs<ProjectPhase>(other);
                    candidate && !same.isValid() && candidate->getName() == phase->getName())
                    same = other;
        counterparts->emplace(id, same);
    }
}

// Readies copies for a document.
struct Paster {
    ADocument* source;
    ADocument* destination;
    const IdMap& counterparts;  // of what does not come along; -1 for what the target lacks
    const IdMap& newIds;
    const IdSet originals;
    const IdSet leftBehind;  // by their families
    const bool isOfOneView;  // then it goes into the view in which it is pasted
    const bool isUntouched;  // nothing has changed in the source since the cut
    const IdSet waiting;     // for a regeneration
    mutable ObjectWriter writers[2] = {};

    ElementId find(ElementId id) const {
        if (id.getInt() < 0)
            return id;
        for (const IdMap* map : {&newIds, &counterparts})
            if (const ElementId* other = kvo::find(*map, id))
                return *other;
        return source == destination && !leftBehind.count(id) && destination->getElement(id) ? id : ElementId();
    }

    // Placeholders stand there whatever they lack.
    bool canLive(const Element& held) const {
        IdSet parents;
        held.addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        parents.erase(ElementId());
        parents.erase(held.getDesignOptionId());
        return std::all_of(parents.begin(), parents.end(), [this](ElementId id) { return find(id).isValid(); });
    }

    // The original, while it is as it was cut. What was computed for it holds for its copy too.
    const Element* findUnchanged(const Element& held) const {
        const Element* original =
            source == destination && !waiting.count(held.getId()) ? source->getElement(held.getId()) : nullptr;
        return original && (isUntouched || writers[0].write(*original) == writers[1].write(held)) ? original : nullptr;
    }

    // `isElsewhere` tells whether it names others than its original did, but for what was copied with it.
    Owner<Element> makeCopy(const Element& held, ElementId viewId, bool* isElsewhere) const {
        Owner<Element> copy = ADocument::copyOfCopy(held);
        RegisterCopyRepair::prepare(copy.get(), originals);
        const kvo::Closure1<ElementId, bool> isGone = [this](ElementId id) { return !find(id).isValid(); };
        IdSet named;
        collectElementIds(*copy, &named);
        named.erase(ElementId());
        if (std::any_of(named.begin(), named.end(), isGone)) {
            const DetachedCopyScope detached(source);
            UpdateForDeletionArgs args;
            copy->updateForDeletion(&args, isGone, source);
            collectElementIds(*copy, &named);  // it may name others in their place
            named.erase(ElementId());
        }
        IdMap references;
        *isElsewhere = false;
        for (const ElementId id : named) {
            references.emplace(id, find(id));
            *isElsewhere |= references[id] != id && !newIds.count(id);
        }
        remapElementIds(copy.get(), references);
        remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, destination);
        if (viewId.isValid() && held.isElementViewSpecific() && !newIds.count(held.getOwnerDBViewId()) &&
            (isOfOneView || !counterparts.count(held.getOwnerDBViewId())))
            copy->setOwnerDBViewId(viewId);
        return copy;
    }
};

IdSet findWaiting(const ADocument& doc) {
    kvo::Set<Atom> atoms;
    doc.getRegenStepRepository()->getAllAtoms(&atoms);
    IdSet ids;
    for (const Atom& atom : atoms)
        ids.insert(atom.getElementId());
    return ids;
}

Err refuseHomeless(ADocument* doc, const Element& element) {
    const CategoryInfo* category = getCategoryInfo(doc, element.getCategoryId());
    Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError));
    message->setMessageString((category ? category->m_name : AString(element.debugGetClassName())) +
                              ": the element can't be pasted without what it stands on.");
    doc->postError(std::move(message));
    return Err_Failure;
}

// Its family, its group, its phase and a name of its own.
void settleCopy(ADocument* doc, Element* copy, const Element& held, const ADocument* source, const IdSet& copies) {
    FamilyBase* family = doc->getElementAs<FamilyBase>(copy->getFamilyId());
    if (!family || held.getFamilyId() == source->getOwnerFamilyId())
        family = doc->getOwnerFamilyBase();
    if (!family)
        copy->setFamilyId(ElementId());
    else if (standsInContents(copy, family) && !family->containsElementId(copy->getId()))
        addNewElementToFamily(doc, family, copy->getId());
    if (auto* copiedFamily = asKindOf<FamilyBase>(copy))
        settleCopiedFamily(doc, copiedFamily, source);
    if (copy->getGroupId().isValid() && !copies.count(copy->getGroupId()))
        copy->setGroupId(ElementId());
    if (held.getCreatedPhaseId().isValid() && !copy->getCreatedPhaseId().isValid())
        copy->setPhaseCreated_(AllProjectPhases::getLastPhaseId(doc));
    if (!copy->isPlaceholder())
        copy->getPasteHelper()->makeNameUniqueIfNeeded(doc);
}

}  // namespace

Err ElementCutting::pasteInto(ADocument* destination, ElementId viewId, const ParentMappingForPaste& parents,
                              const CopyPasteOptions& options, IdMap* newIds, const PreservationFlags&) {
    ADocument* source = m_source.get();
    if (!source || !destination)
        return Err_InvalidInput;
    IdMap copyOf, brought;
    const auto work = [&] {
        IdMap counterparts = parents.getMappedParents();
        for (const ElementId parent : parents.getUnmappedParents())
            if (parents.getState(parent) == ParentMappingForPaste::State::NoCounterpart)
                counterparts.emplace(parent, ElementId());
        if (source != destination) {
            if (source->getOwnerFamilyId().isValid())
                counterparts.emplace(source->getOwnerFamilyId(), destination->getOwnerFamilyId());
            matchPhases(*source, *destination, &counterparts);
            IdSet standards = m_retainedParents, leftBehind;
            for (const ElementId id : m_elements)
                if (isStandard(getCopy(id)))
                    standards.insert(id);
            std::set_difference(m_elements.begin(), m_elements.end(), standards.begin(), standards.end(),
                                std::inserter(leftBehind, leftBehind.end()));
            if (const Err err = bringStandards(source, destination, standards, leftBehind, options, &counterparts))
                return err;
            for (const ElementId id : m_request)
                if (standards.count(id))
                    brought.emplace(id, counterparts[id]);
        }

        Arr<ElementId> toPaste;
        for (const ElementId id : m_elements)
            if (!m_retainedParents.count(id) && !counterparts.count(id))
                toPaste.push_back(id);
        const ElementId base = destination->reserveSequentialIds(toPaste.size());
        IdSet copies;
        for (int i = 0; i < toPaste.size(); ++i)
            copies.insert(copyOf[toPaste[i]] = ElementId(base.getInt() + i));
        const Paster paster{source,
                            destination,
                            counterparts,
                            copyOf,
                            IdSet(toPaste.begin(), toPaste.end()),
                            findMembersLeftBehind(*source, m_elements),
                            m_viewIds.size() == 1,
                            source->getTransactions().getNumTouches() == m_numTouches,
                            findWaiting(*source)};
        for (const ElementId id : toPaste)
            if (!m_cutParents.count(id) && !paster.canLive(*getCopy(id)))
                return refuseHomeless(destination, *getCopy(id));
        Arr<Element*> elements;
        IdSet computed;
        for (const ElementId id : toPaste) {
            const Element* original = paster.findUnchanged(*getCopy(id));
            bool isElsewhere = true;
            Owner<Element> copy = paster.makeCopy(original ? *original : *getCopy(id), viewId, &isElsewhere);
            if (original && !isElsewhere)
                computed.insert(copyOf[id]);
            if (m_cutParents.count(id))
                copy->setPlaceholder(true);
            elements.push_back(copy.release());
        }
        if (const Err err = destination->addElements(elements, base, nullptr))
            return err;
        for (const ElementId id : toPaste)
            settleCopy(destination, destination->getElement(copyOf[id]), *getCopy(id), source, copies);
        RegisterCopyRepair::callAll(destination, copies);
        UpdateAfterPasteArgs args;
        args.m_cutting = this;
        for (const ElementId id : copies)
            if (Element* copy = destination->getElement(id)) {
                args.m_isComputed = computed.count(id);
                if (const Err err = copy->getPasteHelper()->updateAfterPasteInto(destination, copies, copies, &args))
                    return err;
                if (!args.m_isComputed)
                    addDetermStepsToRegen(copy, destination, nullptr);
            }
        return Err_Success;
    };
    if (const Err err = tryOrRefuse(destination, work))
        return err;
    m_destination = destination;
    m_pastedToOriginal.clear();
    m_pastedParents.clear();
    for (const auto& [original, copy] : copyOf) {
        m_pastedToOriginal.emplace(copy, original);
        if (m_cutParents.count(original))
            m_pastedParents.insert(copy);
    }
    if (newIds) {
        newIds->insert(copyOf.begin(), copyOf.end());
        newIds->insert(brought.begin(), brought.end());
    }
    return Err_Success;
}
