// Adds the copies to a document: assigns new ids, redirects references to elements of the target, and drops the
// remaining ones.
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Refusal.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Wallix/HostObjAttr.h"

#include <algorithm>
#include <iterator>

namespace {

using IdSet = ElementCutting::IdSet;
using IdMap = ElementCutting::IdMap;

// Families loaded into the document count as standards, while in-place families don't. Anything
// that isn't a family is decided by ProjectStandardsUtils.
bool isStandard(const Element* element) {
    const auto* family = asKindOf<const FamilyBase>(element);
    return family ? !family->isInPlace() : ProjectStandardsUtils::isProjectStandardsElementForPaste(element);
}

// Maps the types of nested families, which types and components can select.
void matchNestedTypes(const FamilyBase& family, const FamilyBase& other, IdMap* counterparts) {
    // Keys the nested types by family name and type name together, because a type name alone can
    // occur in several nested families.
    const auto collect = [](const FamilyBase& of) {
        kvo::Map<std::pair<AString, AString>, ElementId> types;
        for (const auto& [id, index] : of.getContents())
            if (const auto* type = of.getDocument()->getElementAs<NestedFamilyTypeReference>(id))
                types.emplace(std::pair(type->getFamName(), type->getSymName()), id);
        return types;
    };
    const auto others = collect(other);
    for (const auto& [name, id] : collect(family)) {
        const ElementId* same = kvo::find(others, name);
        // A nested type that the other family lacks gets an entry with an invalid id instead of no
        // entry. Paste::find() then reports it as gone, so references to it are dropped.
        counterparts->emplace(id, same ? *same : ElementId());
    }
}

bool isInPlace(ElementId familyId, const ElementCutting& cutting) {
    const auto* family = asKindOf<const FamilyBase>(cutting.getCopy(familyId));
    return family && family->isInPlace();
}

// In-place components are always copied with their own type and parameters, whatever the target contains.
bool isDrawnInPlace(const Element& element, const ElementCutting& cutting) {
    // A type reaches its family through getSymbolFamilyId(), a parameter through getFamilyId(), so
    // the two kinds need different calls before isInPlace() can judge the family.
    const auto* type = asKindOf<const ElementType>(&element);
    if (!type && !asKindOf<const ParamElem>(&element))
        return false;
    return isInPlace(type ? type->getSymbolFamilyId() : element.getFamilyId(), cutting);
}

// Types and components store values by the ids of their family's parameters. If the target already has the family,
// finds its parameters with the same name and value type.
void matchParameters(const ADocument& source, const ADocument& destination, IdMap* counterparts) {
    // Iterates over a snapshot because the loop adds nested types and parameters to
    // `counterparts`, which must not grow while it is being walked.
    const IdMap known = *counterparts;
    for (const auto& [id, otherId] : known) {
        const auto* family = source.getElementAs<FamilyBase>(id);
        const auto* other = destination.getElementAs<FamilyBase>(otherId);
        // The map also holds phases, materials and entries with an invalid id. Those give no
        // family on one side or the other and are skipped here.
        if (!family || !other)
            continue;
        matchNestedTypes(*family, *other, counterparts);
        for (const ElementId param : family->getDefaultParams()->listFamParams(true, true)) {
            // Negative ids need no entry, since Paste::find() returns them unchanged for any
            // document. They get no definition here, so the test below skips them.
            const ParamDef* definition = param.getInt() >= 0 ? getParamDef(&source, param) : nullptr;
            ElementId same;
            // For example, if "Width" is parameter 120 here and parameter 45 with the same value
            // type there, the entry is 120 to 45. If one is a length and the other a text, no
            // entry is made, and haveEqualValues() later treats the parameter as lacking.
            if (definition && other->getDefaultParams()->lookup(&destination, definition->getName(), &same) &&
                paramDefToParamType(definition) == paramDefToParamType(getParamDef(&destination, same)))
                counterparts->emplace(param, same);
        }
    }
}

// Maps the remaining types of families that the target already has, because nested components may select them.
void matchTypes(const ADocument& source, const ADocument& destination, const IdSet& missing, IdMap* counterparts) {
    // Goes through the types of the whole source, not just the requested ones. Types in `missing`
    // are left out because they are about to be copied, and an entry would make them look as if
    // the target had them.
    for (const ElementId id : source.getElementTable().getIds(ElementType::s_GetARunTimeClass())) {
        const auto* type = source.getElementAs<ElementType>(id);
        if (type->isASlave() || missing.count(id) || counterparts->count(id) ||
            !counterparts->count(type->getSymbolFamilyId()))
            continue;
        if (const ElementId same = findCounterpart(destination, *type); same.isValid())
            counterparts->emplace(id, same);
    }
}

// Walls, floors, ceilings and roofs have types without a family.
bool isOfHost(const ElementType* type) { return asKindOf<const HostObjAttr>(type) != nullptr; }

// Compares two types of different documents value by value, after translating element ids of the
// source into ids of the target. Types of walls and the like are compared by their layers and own
// parameters, the others by the parameters of their family and category.
bool haveEqualValues(const ElementType& type, const ElementType& other, const IdMap& counterparts) {
    const auto findSame = [&](ElementId id) {
        const ElementId* same = kvo::find(counterparts, id);
        const Element* element = same ? nullptr : type.getDocument()->getElement(id);  // such as a material
        // There are three cases: a mapped id gives its counterpart, even an invalid one; an
        // unmapped id of an existing element is looked up in the target; an id without an element,
        // such as a negative one, stands for itself.
        return same ? *same : element ? findCounterpart(*other.getDocument(), *element, &counterparts) : id;
    };
    const auto areEqual = [&](ElementId param, ElementId otherParam) {
        const Owner<ParameterValue> value = type.getParameterValue(param),
                                    otherValue = other.getParameterValue(otherParam);
        // A parameter without a value on both sides counts as equal, one with a value on just one
        // side as different.
        if (!value || !otherValue)
            return !value && !otherValue;
        const ParamStorage stored = value->asStorage();
        // Ids can't be compared directly between documents. If material 310 here corresponds to 88
        // there, a stored 310 equals a stored 88, while numbers and texts are compared as they
        // are.
        return otherValue->asStorage() == (value->isElementId() ? ParamStorage(findSame(stored.getElemId())) : stored);
    };
    Arr<ElementId> params;
    if (isOfHost(&type)) {
        // This is a local copy of the layers, so putting in the ids of the target doesn't alter
        // the type itself. Once materials and fill pattern are translated, the two structures can
        // be compared as a whole.
        CompoundStructure layers = static_cast<const HostObjAttr&>(type).getCompoundStructure();
        for (CompoundLayer& layer : layers.getLayersForWrite())
            layer.m_materialId = findSame(layer.m_materialId);
        layers.setCoarseScaleFill(findSame(layers.getCoarseScaleFillPatternId_()), layers.getCoarseScaleFillColor_());
        type.publicListParams(&params);
        return layers == static_cast<const HostObjAttr&>(other).getCompoundStructure() &&
               std::ranges::all_of(params, [&](ElementId param) { return areEqual(param, param); });
    }
    const FamilyParams &own = *type.getSymbolFamilyBase()->getDefaultParams(),
                       &others = *other.getSymbolFamilyBase()->getDefaultParams();
    params = own.listFamParams(true, true);
    params.append(getCategoryParams(type.getCategoryId(), ElemOrSymbol::Symbol));  // such as the cost
    return std::ranges::all_of(params, [&](ElementId param) {
        // matchParameters() must have filled `counterparts` before this. A family parameter
        // without an entry makes the types differ, while a negative id is compared with the same
        // id in the other type.
        const ElementId* same = kvo::find(counterparts, param);
        if (!same && param.getInt() >= 0)
            return false;  // the other family lacks this parameter
        if (!same && own.lookup(param) != others.lookup(param))
            return true;  // only one of the families defines it, so a copy of the type would differ as well
        return areEqual(param, same ? *same : param);
    });
}

// Finds a type with equal values among those with the same name, including copies that were numbered to keep them
// apart.
ElementId findEqualType(const ADocument& destination, const ElementType& type, const IdMap& counterparts) {
    const ElementId none;
    // Host types look for types without a family, hence the invalid id. Family types need the
    // counterpart of their family, and without one there is nothing to compare with. Other types
    // give null and are not searched for.
    const ElementId* family = isOfHost(&type)              ? &none
                              : type.getSymbolFamilyBase() ? kvo::find(counterparts, type.getSymbolFamilyId())
                                                           : nullptr;
    if (!family || type.isASlave())
        return {};
    kvo::Multimap<AString, const ElementType*> others;  // several can lack a name
    AString name;
    for (const ElementId id : destination.getElementTable().getIds(type.getRuntimeClass()))
        if (const auto* other = destination.getElementAs<ElementType>(id);
            other->getSymbolFamilyId() == *family && !other->isASlave())
            others.emplace(other->getName(&name), other);
    // `name` was the buffer for the names in the loop above and from here on holds the name of the
    // copied type, which the comparison below relies on. So this line must stay after that loop.
    const AString copied = type.getName(&name) + " ";
    for (const auto& [otherName, other] : others) {
        // Numbers can be missing, because types of other families also use them.
        int number = 0;
        // With "Panel" as the copied name, "Panel 2" leaves "2" and counts as numbered, whereas
        // "Panel wide" leaves "wide" and doesn't.
        const bool isNumbered =
            otherName.starts_with(copied.str()) && AString(otherName.str().substr(copied.str().size())).toInt(&number);
        if ((otherName == name || isNumbered) && haveEqualValues(type, *other, counterparts))
            return other->getId();
    }
    return {};
}

// Updates the copies of the nested family and its types in the family's content document.
void touchPart(ADocument* doc, const FamilyBase& family, ElementId partId) {
    Arr<Atom> atoms;
    // The keys of this map are ids in `doc`, so each one can be looked up there. Of the elements
    // that the family holds, just the nested family and its types are touched.
    for (const auto& [id, copyId] : family.getFamilyDocument()->getBig2SmallMap()) {
        const auto* type = doc->getElementAs<ElementType>(id);
        if (id == partId || (type && type->getSymbolFamilyId() == partId))
            ReplicaElemDepAdder::addAtoms(doc, id, &atoms);
    }
    for (const Atom& atom : atoms)
        doc->markAtomTouched(atom);
}

// Families hold copies of shared nested families. If the target has a different version of a nested family, it replaces
// that copy. `known` contains the counterparts from before the families were added.
void renewSharedParts(const ADocument& source, ADocument* destination, const IdMap& known, const IdMap& counterparts) {
    for (const auto& [partId, otherId] : known) {
        const auto* part = source.getElementAs<FamilyBase>(partId);
        const auto* other = destination->getElementAs<FamilyBase>(otherId);
        // Equal GUIDs mean that both documents have the same version of the nested family, so the
        // copies inside other families are already right.
        if (!part || !other || !part->isShared() || part->getFamDocGUID() == other->getFamDocGUID())
            continue;
        for (const auto& [id, copyId] : counterparts) {
            // Families in `known` were in the target before the paste and keep their contents.
            // Write access to the family document is requested only for a family that was added
            // and has one.
            auto* whole = known.count(id) ? nullptr : destination->getElementAs<FamilyBase>(copyId);
            FamilyDocument* record = whole && whole->getFamilyDocument() ? whole->getFamilyDocumentFW() : nullptr;
            const ForeignElemRef* found = record ? kvo::find(record->getBig2SmallMap(), otherId) : nullptr;
            if (!found)
                continue;
            const ElementId former = destination->reserveSequentialIds(1);  // a temporary id for the old copy
            // `found` points into the map that removePairs() changes, so its value has to be
            // copied first.
            const kvo::Map<ElementId, ForeignElemRef> pair{{former, *found}};
            const IdSet present{otherId};
            // For example, with nested family 700, its inner reference R and temporary id 900, the
            // pair 700 to R is removed and 900 to R is added. The partition helper is then told
            // that 700 takes the place of 900, and touchPart() marks 700 for updating.
            record->removePairs(whole, kvo::IsMemberOf<ElementId>(present), {whole, record});
            record->addBig2SmallPairs(destination, pair, true);
            SubstitutionData data;
            whole->getPartitionHelper()->updateForSubstitution(destination, former, {otherId}, &data);
            touchPart(destination, *whole, otherId);
        }
    }
}

// Finds types, materials and so on that the target already has, by name or through their family. Returns the missing
// ones.
IdSet matchStandards(const ADocument& source, ADocument* destination, const IdSet& ids, const IdSet& leftBehind,
                     bool mayUseExistingTypes, IdMap* counterparts) {
    const auto find = [&](const Element& element) {
        const auto* type = asKindOf<const ElementType>(&element);
        // If existing types may not be reused by name alone, types of families and hosts are
        // reported as not found. They land in `missing`, where findEqualType() gets a chance to
        // match them by their values.
        if (!mayUseExistingTypes && type && (type->getSymbolFamilyId().isValid() || isOfHost(type)))
            return ElementId();
        PasteHelper::MatchType::Enum match{};
        const ElementId found =
            element.getPasteHelper()->getMatchingElementInOtherDocument(destination, nullptr, &match);
        return found.isValid() ? found : findCounterpart(*destination, element, counterparts);
    };
    const auto isThereWithItsFamily = [&](const Element& element) {
        const Element* family =
            element.isInUserInaccessibleFamily() ? source.getElement(element.getFamilyId()) : nullptr;
        // Answers two cases at once: false if the element isn't in an inaccessible family, true if
        // its family already has a counterpart. Otherwise the family itself is looked up, and its
        // entry is added for the members that follow.
        if (!family || counterparts->count(family->getId()))
            return family != nullptr;
        const ElementId found = find(*family);
        if (found.isValid())
            counterparts->emplace(family->getId(), found);
        return found.isValid();
    };
    IdSet missing;
    for (const ElementId id : ids) {
        const Element* element = source.getElement(id);
        // Ids without an element in the source are skipped as well. If the family of an element
        // isn't found, the element is still looked up on its own below.
        if (!element || counterparts->count(id) || isThereWithItsFamily(*element))
            continue;
        if (const ElementId found = find(*element); found.isValid())
            counterparts->emplace(id, found);
        else
            missing.insert(id);
    }
    // Has to follow the loop above, which finds the families, and precede findEqualType(), which
    // rejects types whose family parameters have no entry.
    matchParameters(source, *destination, counterparts);
    if (!mayUseExistingTypes)
        std::erase_if(missing, [&](ElementId id) {
            const auto* type = source.getElementAs<ElementType>(id);
            const ElementId same = type ? findEqualType(*destination, *type, *counterparts) : ElementId();
            // A type with an equal one in the target leaves `missing` at the same moment as it
            // gets its entry, so each id is either mapped or copied. Elements that aren't types
            // stay in `missing`.
            return same.isValid() && counterparts->emplace(id, same).second;
        });
    for (const ElementId id : leftBehind) {  // an existing family has its own members
        const Element* member = source.getElement(id);
        const ElementId familyId = member ? member->getFamilyId() : ElementId();
        // Nothing has been copied yet, so a family with an entry is one that the target already
        // had. The invalid id keeps giveIds() from copying the member. The family being edited is
        // exempt, since its entry leads to the target's own family and its members are what is
        // being pasted.
        if (familyId.isValid() && familyId != source.getOwnerFamilyId() && counterparts->count(familyId))
            counterparts->emplace(id, ElementId());
    }
    return missing;
}

// Registers copied families. Gives new names to those copies whose names are taken, by a family of another category or
// a type of the same family. `known` contains the counterparts from before the copies were added.
void registerCopies(const ADocument& source, ADocument* destination, const IdSet& copied, const IdMap& known,
                    const IdMap& counterparts) {
    FamilyMgrBase* families = getFamilyMgrBaseForWrite(destination);
    for (const ElementId id : copied) {
        const ElementId* copy = kvo::find(counterparts, id);
        auto* family = copy ? destination->getElementAs<FamilyBase>(*copy) : nullptr;
        // Nested families keep their names; just those that stand on their own in the document are
        // renamed.
        if (family && !family->isInAFamily())
            NamingHelper::createHelper(family)->setNameUnique(destination, family->getName());
        if (family && families)
            families->addLoadedFamily(*copy);
        auto* type = copy ? destination->getElementAs<ElementType>(*copy) : nullptr;
        // Only types that join a family from `known` can clash with types already there. Types
        // that came with a newly copied family have no older siblings in it.
        if (type && known.count(source.getElementAs<ElementType>(id)->getSymbolFamilyId()))
            type->getPasteHelper()->makeNameUniqueIfNeeded(destination);
        AString name;
        // Host types have no family, so the check above doesn't cover them. Types without a name
        // are left alone.
        if (isOfHost(type) && !type->getName(&name).isEmpty())
            NamingHelper::createHelper(type)->setNameUnique(destination, name);
    }
}

// Copies the types, materials and so on that the target lacks, with everything they need.
Err copyMissingStandards(ADocument* source, ADocument* destination, const IdSet& ids, const IdSet& leftBehind,
                         const CopyPasteOptions& options, IdMap* counterparts) {
    const DuplicateTypeNamesHandler* handler = options.getDuplicateTypeNamesHandler();
    // Without a handler, existing types are reused by name. With one, only the answer 1 permits
    // that; after any other answer, a family or host type is reused only if its values are equal.
    const bool mayUseExistingTypes = !handler || handler->onDuplicateTypeNames() == 1;
    const IdSet missing = matchStandards(*source, destination, ids, leftBehind, mayUseExistingTypes, counterparts);
    // The counterparts found so far remain in the map for the caller, even though nothing is
    // copied.
    if (missing.empty())
        return Err_Success;
    for (const auto& [id, same] : findCounterpartsOfStandards(*destination, *source))
        if (!missing.count(id))  // missing ones may refer to existing ones
            counterparts->emplace(id, same);
    matchTypes(*source, *destination, missing, counterparts);
    // The snapshot separates what the target already had from what XDocCopyFamElems adds to
    // `counterparts`. It must be taken after the last matching step and before the copying,
    // because registerCopies() and renewSharedParts() tell old from new by it.
    const IdMap known = *counterparts;
    if (const Err err =
            XDocCopyFamElems::go(source, missing, ElementId(), counterparts, destination, true, &leftBehind))
        return err;
    registerCopies(*source, destination, missing, known, *counterparts);
    if (const Err err = CopyRelatedContentDocs(destination, source, true).exec())
        return err;
    renewSharedParts(*source, destination, known, *counterparts);
    return Err_Success;
}

// Matches phases by name. Elements of a phase that the target lacks get the next one.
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
        // A phase without a namesake, or any phase if the target has none, gets an invalid id. If
        // a copy ends up without a phase of creation because of this, settle() assigns the last
        // phase of the target.
        counterparts->emplace(id, same);
    }
}

// The computed data of these elements may be out of date, which is why findUnchanged() doesn't
// take them as a source for copies.
IdSet findWaiting(const ADocument& doc) {
    IdSet ids;
    doc.getRegenStepRepository()->visitAtoms([&](const Atom& atom) { ids.insert(atom.getElementId()); });
    return ids;
}

// Posts the error in the target and returns the code that ends the paste. checkHomes() calls this
// before any copy is added, so at that point only ids have been reserved. The class name stands in
// if the element has no category.
Err refuseWithoutHost(ADocument* doc, const Element& element) {
    const CategoryInfo* category = getCategoryInfo(doc, element.getCategoryId());
    Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError));
    message->setMessageString((category ? category->m_name : AString(element.debugGetClassName())) +
                              ": the element can't be pasted without its host.");
    doc->postError(std::move(message));
    return Err_Failure;
}

// A single paste. The steps run in the order of their declaration.
class Paste {
public:
    // The cutting and the retained ids are kept by reference and must outlive this object.
    // m_source has to be declared before m_uncopiedMembers and m_waiting, whose initializers read
    // it. The waiting elements are gathered here, before the paste itself causes regeneration.
    Paste(const ElementCutting& cutting, const IdSet& retained, bool isUntouched, ADocument* destination)
        : m_cutting(cutting),
          m_retained(retained),
          m_source(cutting.getDocument()),
          m_destination(destination),
          m_isUntouched(isUntouched),
          m_uncopiedMembers(findUncopiedMembers(*m_source, cutting.cutElements())),
          m_waiting(findWaiting(*m_source)) {}

    // Within one document, every standard is already there, so copyMissingElements() is skipped.
    // The ids are given before the check and the copying because find() must know the new id of
    // each copied element, including those copied later.
    Err run(const ParentMappingForPaste& parents, const CopyPasteOptions& options, ElementId viewId) {
        takeCounterparts(parents);
        if (const Err err = m_source == m_destination ? Err_Success : copyMissingElements(options))
            return err;
        giveIds();
        if (const Err err = checkHomes())
            return err;
        if (const Err err = addCopies(viewId))
            return err;
        // Runs when all copies are in the document, because a copy may belong to a family or group
        // that was copied with it. The held copy serves as the reference, since the original may
        // no longer exist.
        for (const auto& [original, copy] : m_copyOf)
            settle(m_destination->getElement(copy), *m_cutting.getCopy(original));
        RegisterCopyRepair::callAll(m_destination, m_copies, m_copies);
        for (const auto& [original, copy] : m_copyOf) {
            const Element* there = m_source->getElement(original);  // null if it was cut
            RegisterCopyRepair::follow(nullptr, there ? *there : *m_cutting.getCopy(original),
                                       m_destination->getElement(copy));
        }
        return notifyCopies();
    }

    const IdMap& getCopies() const { return m_copyOf; }        // by original
    const IdMap& getStandards() const { return m_standards; }  // requested standards in the target

private:
    void takeCounterparts(const ParentMappingForPaste& parents);
    Err copyMissingElements(const CopyPasteOptions& options);
    void giveIds();
    Err checkHomes() const;
    Err addCopies(ElementId viewId);
    void settle(Element* copy, const Element& held) const;
    Err notifyCopies() const;

    ElementId find(ElementId id) const;
    bool hasRequiredParents(const Element& held) const;
    const Element* findUnchanged(const Element& held) const;
    Owner<Element> makeCopy(const Element& held, ElementId viewId, bool* isElsewhere) const;

    const ElementCutting& m_cutting;
    // These aren't copied like the cut elements; in another document they are matched or added as
    // standards.
    const IdSet& m_retained;
    ADocument* m_source;
    ADocument* m_destination;
    const bool m_isUntouched;  // whether the source is unchanged since the cut
    // In a paste within one document, find() treats these as gone, although they exist there.
    const IdSet m_uncopiedMembers;
    const IdSet m_waiting;  // elements with pending regeneration
    IdMap m_counterparts;   // for elements that aren't copied; -1 if the target has none
    IdMap m_standards, m_copyOf;
    // m_originals holds the ids to copy and m_copies the new ids, while m_copyOf links the two.
    IdSet m_originals, m_copies;
    IdSet m_computed;  // copies that can keep the computed data of their originals
    // Mutable because findUnchanged() is const. There are two so that both written forms exist at
    // once for the comparison.
    mutable ObjectWriter m_writers[2];
};

// ---- Counterparts in the target ----------------------------------------------------------------------------------

void Paste::takeCounterparts(const ParentMappingForPaste& parents) {
    // The caller's mapping goes in first. The later steps use emplace, which leaves existing
    // entries alone, so this mapping takes precedence over matches by name.
    m_counterparts = parents.getMappedParents();
    for (const ElementId parent : parents.getUnmappedParents())
        if (parents.getState(parent) == ParentMappingForPaste::State::NoCounterpart)
            m_counterparts.emplace(parent, ElementId());
    // In an in-place family, the placeholder for a wall refers to the wall of the original, which doesn't apply to the
    // copy.
    for (auto& [parent, counterpart] : m_counterparts)
        if (m_cutting.cutParents().count(parent) && isInPlace(m_cutting.getCopy(parent)->getFamilyId(), m_cutting))
            counterpart = ElementId();
}

Err Paste::copyMissingElements(const CopyPasteOptions& options) {
    // Elements of an edited family refer to that family, so it is mapped to the family open in the
    // target. If the target isn't a family document, the id is invalid and settle() clears the
    // family.
    if (m_source->getOwnerFamilyId().isValid())
        m_counterparts.emplace(m_source->getOwnerFamilyId(), m_destination->getOwnerFamilyId());
    matchPhases(*m_source, *m_destination, &m_counterparts);
    IdSet standards = m_retained, others;
    for (const ElementId id : m_cutting.cutElements())
        if (isStandard(m_cutting.getCopy(id)) && !isDrawnInPlace(*m_cutting.getCopy(id), m_cutting))
            standards.insert(id);
    // The rest are passed on as elements left behind, so that members of families that the target
    // already has can be excluded from the copying. set_difference relies on both sets being
    // sorted.
    std::set_difference(m_cutting.cutElements().begin(), m_cutting.cutElements().end(), standards.begin(),
                        standards.end(), std::inserter(others, others.end()));
    if (const Err err = copyMissingStandards(m_source, m_destination, standards, others, options, &m_counterparts))
        return err;
    // Reports the standards that were asked for, not those that were added because something else
    // needed them.
    for (const ElementId id : m_cutting.cutRequest())
        if (standards.count(id))
            m_standards.emplace(id, m_counterparts[id]);
    return Err_Success;
}

// Translates an id of the source into one of the target; an invalid result means that the
// reference has to go. Copies come before counterparts. Within one document, an uncut wall 50
// stays 50, while a door 60 copied as 901 gives 901.
ElementId Paste::find(ElementId id) const {
    if (id.getInt() < 0)
        return id;
    for (const IdMap* map : {&m_copyOf, &m_counterparts})
        if (const ElementId* other = kvo::find(*map, id))
            return *other;
    const bool isItself = m_source == m_destination && !m_uncopiedMembers.count(id) && m_destination->getElement(id);
    return isItself ? id : ElementId();
}

// ---- The copies --------------------------------------------------------------------------------------------------

void Paste::giveIds() {
    // An entry with an invalid id also counts, so elements marked as having no counterpart aren't
    // copied either.
    for (const ElementId id : m_cutting.cutElements())
        if (!m_retained.count(id) && !m_counterparts.count(id))
            m_originals.insert(id);
    // The ids form one block in the order of the originals. Originals 12, 15 and 40 with a block
    // from 900 become 900, 901 and 902. addCopies() passes the first of them on, so the order and
    // the lack of gaps matter.
    int next = m_destination->reserveSequentialIds(static_cast<int>(m_originals.size())).getInt();
    for (const ElementId id : m_originals)
        m_copies.insert(m_copyOf[id] = ElementId(next++));
}

// Placeholders are accepted even if they lack something.
Err Paste::checkHomes() const {
    // Needs the ids from giveIds(), since a host that is copied along is a valid home too.
    for (const ElementId id : m_originals)
        if (!m_cutting.cutParents().count(id) && !hasRequiredParents(*m_cutting.getCopy(id)))
            return refuseWithoutHost(m_destination, *m_cutting.getCopy(id));
    return Err_Success;
}

// Only considers parents that the copy itself requires; others are only needed by the original, such as the level of a
// pipe.
bool Paste::hasRequiredParents(const Element& held) const {
    IdSet parents, needs;
    DeletionParentsArgs copying(true);
    held.addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
    held.addDeletionParentsToSets(&copying, &needs, nullptr, nullptr);
    needs.erase(ElementId());
    // A parent counts if it is in both sets and has no equivalent in the target. A level that is
    // only in `parents` is ignored, while a wall in both sets that find() can't translate makes
    // the paste fail. Invalid ids were removed because they stand for no parent.
    return std::ranges::none_of(parents, [&](ElementId id) { return needs.count(id) && !find(id).isValid(); });
}

Err Paste::addCopies(ElementId viewId) {
    Arr<Element*> elements;
    for (const auto& [id, copyId] : m_copyOf) {
        const Element& held = *m_cutting.getCopy(id);
        const Element* original = findUnchanged(held);
        bool isElsewhere = true;
        // An unchanged original is preferred to the held copy because it brings its computed data
        // along. That data stays usable only if the copy refers to the same surroundings, which is
        // what `isElsewhere` tells.
        Owner<Element> copy = makeCopy(original ? *original : held, viewId, &isElsewhere);
        if (original && !isElsewhere)
            m_computed.insert(copyId);
        if (m_cutting.cutParents().count(id))
            copy->setPlaceholder(true);
        elements.push_back(copy.release());
    }
    // All copies go in with one call, so copies that refer to each other arrive together. Without
    // any, m_copies has no first id to pass.
    return elements.empty() ? Err_Success : m_destination->addElements(elements, *m_copies.begin(), nullptr);
}

// The original if it hasn't changed since the cut; its computed data is then valid for the copy, too.
const Element* Paste::findUnchanged(const Element& held) const {
    const Element* original =
        m_source == m_destination && !m_waiting.count(held.getId()) ? m_source->getElement(held.getId()) : nullptr;
    // If the document hasn't been touched since the cut, nothing needs comparing. Otherwise both
    // elements are written out, and the original counts as unchanged if the results are equal.
    const bool isSame = original && (m_isUntouched || m_writers[0].write(*original) == m_writers[1].write(held));
    return isSame ? original : nullptr;
}

// `isElsewhere`: whether the copy refers to different elements than its original, apart from those copied with it.
Owner<Element> Paste::makeCopy(const Element& held, ElementId viewId, bool* isElsewhere) const {
    Owner<Element> copy = ADocument::copyOfCopy(held);
    RegisterCopyRepair::prepare(copy.get(), m_originals);
    const kvo::Closure1<ElementId, bool> isGone = [this](ElementId id) { return !find(id).isValid(); };
    IdSet named;
    collectElementIds(*copy, &named);
    named.erase(ElementId());
    // Lets the element react as if the elements without an equivalent had been deleted, so it can
    // let go of them in its own way before the ids are replaced. This uses ids of the source and
    // therefore has to come before the remapping.
    if (std::any_of(named.begin(), named.end(), isGone)) {
        const DetachedCopyScope detached(m_source);
        UpdateForDeletionArgs args;
        copy->updateForDeletion(&args, isGone, m_source);
        collectElementIds(*copy, &named);  // it may now refer to other elements
        named.erase(ElementId());
    }
    IdMap references;
    *isElsewhere = false;
    for (const ElementId id : named) {
        // Level 30 that stays 30 doesn't count as elsewhere, nor does wall 50 that becomes its
        // copy 901. Level 30 mapped to 31 does, and so does a reference that is lost.
        references.emplace(id, find(id));
        *isElsewhere |= references[id] != id && !m_copyOf.count(id);
    }
    remapElementIds(copy.get(), references);
    remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), m_source, m_destination);
    const bool isOfOneView = m_cutting.specificDBViewIds().size() == 1;  // then use the view of the paste
    const ElementId ownViewId = held.getOwnerDBViewId();
    // The view of the original is checked by its source id, since the id in the copy has been
    // replaced by now. If notes from views 5 and 6 are pasted and only 5 has a counterpart, those
    // of 5 go there and those of 6 go to `viewId`.
    if (viewId.isValid() && held.isElementViewSpecific() && !m_copyOf.count(ownViewId) &&
        (isOfOneView || !m_counterparts.count(ownViewId)))
        copy->setOwnerDBViewId(viewId);
    return copy;
}

// Sets the family, group, phase and name of the copy.
void Paste::settle(Element* copy, const Element& held) const {
    FamilyBase* family = m_destination->getElementAs<FamilyBase>(copy->getFamilyId());
    FamilyBase* open = m_destination->getOwnerFamilyBase();
    // While a family is being edited, a copy mustn't join an in-place family that wasn't copied
    // with it, so it goes to the open family instead.
    const bool isOfAnother = open && family && family->isInPlace() && !m_copies.count(family->getId());
    // Copies without a family and those taken directly from the source's edited family also go to
    // the open one. In a project there is none, and the family is cleared below.
    if (!family || held.getFamilyId() == m_source->getOwnerFamilyId() || isOfAnother)
        family = open;
    if (!family)
        copy->setFamilyId(ElementId());
    else if (belongsInContents(copy, family) && !family->containsElementId(copy->getId()))
        addNewElementToFamily(m_destination, family, copy->getId());
    if (auto* copiedFamily = asKindOf<FamilyBase>(copy))
        settleCopiedFamily(m_destination, copiedFamily, m_source);
    // A copy stays in a group or assembly only if that was copied too; otherwise it would become a
    // member of the original one.
    if (copy->getGroupId().isValid() && !m_copies.count(copy->getGroupId()))
        copy->setGroupId(ElementId());
    if (copy->getAssemblyInstanceId().isValid() && !m_copies.count(copy->getAssemblyInstanceId()))
        copy->setAssemblyInstanceId(ElementId());
    // Covers elements that had a phase of creation but lost it in the remapping. Elements that had
    // none stay without.
    if (held.getCreatedPhaseId().isValid() && !copy->getCreatedPhaseId().isValid())
        copy->setPhaseCreated_(AllProjectPhases::getLastPhaseId(m_destination));
    // Placeholders keep their names even if these are taken.
    if (!copy->isPlaceholder())
        copy->getPasteHelper()->makeNameUniqueIfNeeded(m_destination);
}

Err Paste::notifyCopies() const {
    UpdateAfterPasteArgs args;
    args.m_cutting = &m_cutting;
    for (const auto& [original, id] : m_copyOf) {
        Element* copy = m_destination->getElement(id);
        if (!copy)
            continue;
        args.m_originalId = original;
        // Tells the paste helper whether the copy can rely on the computed data it brought along.
        // The same field is tested after the call, so the value as it stands then decides between
        // a light touch and full regeneration.
        args.m_isComputed = m_computed.count(id);
        if (const Err err = copy->getPasteHelper()->updateAfterPasteInto(m_destination, m_copies, m_copies, &args))
            return err;
        if (args.m_isComputed)
            copy->markAtomTouched(AtomType::Finish);  // so that schedules list it
        else
            addDetermStepsToRegen(copy, m_destination, nullptr);
    }
    return Err_Success;
}

}  // namespace

Err ElementCutting::pasteInto(ADocument* destination, ElementId viewId, const ParentMappingForPaste& parents,
                              const CopyPasteOptions& options, IdMap* newIds, const PreservationFlags&) {
    const ADocument* source = m_source.get();
    if (!source || !destination)
        return Err_InvalidInput;
    // An equal number of touches means that the source is as it was at the cut, which spares
    // findUnchanged() the comparison of each element.
    Paste paste(*this, m_retainedParents, source->getTransactions().getNumTouches() == m_numTouches, destination);
    if (const Err err = tryOrRefuse(destination, [&] { return paste.run(parents, options, viewId); }))
        return err;
    // Reached only after a successful paste, so a failed one leaves the record of the previous
    // paste in place. A new success replaces that record instead of adding to it.
    m_destination = destination;
    m_pastedToOriginal.clear();
    m_pastedParents.clear();
    for (const auto& [original, copy] : paste.getCopies()) {
        m_pastedToOriginal.emplace(copy, original);
        if (m_cutParents.count(original))
            m_pastedParents.insert(copy);
    }
    // Receives new ids by original id. The two maps don't overlap, because a standard with a
    // counterpart isn't copied by giveIds().
    if (newIds) {
        newIds->insert(paste.getCopies().begin(), paste.getCopies().end());
        newIds->insert(paste.getStandards().begin(), paste.getStandards().end());
    }
    return Err_Success;
}
