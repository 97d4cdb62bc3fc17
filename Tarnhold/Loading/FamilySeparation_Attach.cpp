// Connects a new family document with its family: determines which elements exist in both documents, and deletes the
// others from the project.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/TilePatternFamily.h"
#include "Loading/FamilyCapture.h"
#include "Loading/FamilyMatching.h"
#include "Loading/FamilySaving.h"
#include "Loading/FamilySeparation.h"
#include "Loading/NestedTypeMatching.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "Types/FamilySymbol.h"

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

// Elements that the family owns but the project can see, with everything that they depend on.
void getFamilyOwnedButExposedIds(IdSet* ids, const FamilyBase* family, IdSet* reportedIds) {
    const ADocument* doc = family->getDocument();
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = doc->getElement(id);
        // Contents of a nested family count as this family's own only if this family can't be
        // separated and the nested contents can be merged into it. The recursion passes no
        // reportedIds, so what nested levels report isn't collected.
        if (const auto* nested = asKindOf<const FamilyBase>(element);
            nested && !canFamilyBeSeparated(family) && canMergeNestedFamilyContent(family, nested)) {
            // The recursive call ends by erasing the nested family's own id from its set. With a
            // set of its own, it can't erase that id from the outer result, where it may have been
            // added for another reason.
            IdSet nestedIds;
            getFamilyOwnedButExposedIds(&nestedIds, nested, nullptr);
            ids->insert(nestedIds.begin(), nestedIds.end());
        }
        IdSet exposed;
        // The null test has to come first, because contents can list an id whose element isn't in
        // the document. The call also fills exposed, which is needed below even though only the
        // return value decides here.
        if (!element || !isFamilyOwnedButExposed(element, &exposed))
            continue;
        // The family and the elements in exposed are registered as parents to ignore before add()
        // is called, so that the search for dependencies doesn't take them in on behalf of this
        // element. The element itself is inserted separately afterwards.
        DeletionParentsAdder adder(doc, true, true);
        adder.addParentToIgnore(family->getId());
        adder.addParentsToIgnore(exposed);
        adder.add(id, ids, ids);
        ids->insert(id);
        if (reportedIds)
            reportedIds->insert(exposed.begin(), exposed.end());
    }
    // Neither this family nor the owner family of the document may be in the result, even if a
    // dependency led to them. The callers treat the ids as contents: they update them for
    // deletion, change their owner or map them.
    ids->erase(family->getId());
    ids->erase(doc->getOwnerFamilyId());
}

// Carries out one attachment. It is used once, in a fixed order: hasSameParams() before anything
// is changed, then settleExposedElements(), computeMaps() and clearFamilyContents(). The maps
// decide what survives the last step, so an element that was wrongly left out of them is deleted
// from the project.
class Attachment {
public:
    // The id map is kept by reference and the small document by raw pointer. The saver and the
    // document therefore have to outlive this object.
    Attachment(Family* family, const LoadedFamilySaver& saver, ADocument* smallDoc)
        : m_family(family), m_big(family->getDocument()), m_small(smallDoc), m_big2Small(saver.getIdMap()) {}

    // Whether the family document has the family's parameters; otherwise they could not be matched later.
    bool hasSameParams() const;
    void settleExposedElements();
    void computeMaps();
    void clearFamilyContents();

private:
    void mapSharedFamilyElementIds();
    void mapNestedFamilyTypeIds();
    void mapFamilyTypes(ElementId categoryId, const FamilyBase* smallFamily);
    IdMap findSavedTypes(const IdSet& candidates) const;
    void replaceByReference(const ElementType& smallType, ElementId bigId);
    void mapParameter(ElementId smallId, ElementId bigId);
    void mapFamilyOwnedButExposedIds();

    Family* m_family;
    ADocument* m_big;
    ADocument* m_small;
    const IdMap& m_big2Small;  // of the copied elements
    // Filled step by step by computeMaps(), with ids of the family document as keys and project
    // ids as values. It is stored in the family's record, and its values are spared by
    // clearFamilyContents().
    IdMap m_small2Big;         // of the elements that stay in both documents
};

// Prepares the project for the loss of the family's contents, in two steps. Exposed elements are
// told which other elements will be gone, and then exposed members of mergeable nested families
// are handed over to this family, so that they count as its contents from then on.
void Attachment::settleExposedElements() {
    IdSet exposed, reported;
    getFamilyOwnedButExposedIds(&exposed, m_family, &reported);
    for (ElementId id : exposed) {
        // An element counts as gone if it was reported but isn't exposed itself. If 5 and 8 were
        // reported and the exposed ones are 5 and 7, only 8 is gone: 5 stays because it is
        // exposed, and 7 was never reported.
        UpdateForDeletionArgs args;
        // These elements keep each other alive.
        const auto isGone = [&](ElementId other) { return reported.count(other) && !exposed.count(other); };
        if (Element* element = m_big->getElement(id))
            element->updateForDeletion(&args, isGone, m_big);
        else
            A_WARN("Element is missing.");
    }
    // Merged nested families don't remain separate owners, so their exposed members need this
    // family as owner. Nested families that can't be merged keep theirs.
    for (ElementId id : m_family->getContents().getIds()) {
        const auto* nested = m_big->getElementAs<FamilyBase>(id);
        if (!nested || !canMergeNestedFamilyContent(m_family, nested))
            continue;
        IdSet nestedIds;
        getFamilyOwnedButExposedIds(&nestedIds, nested, nullptr);
        for (ElementId memberId : nestedIds) {
            const Element* member = m_big->getElement(memberId);
            // A missing member gets an invalid owner here, so the test for a missing member has to
            // precede the test for an invalid owner, or the warning would be lost. Members without
            // an owner, or owned by the document's owner family, aren't family contents and stay
            // as they are. If the nested family can be separated, only its direct members are
            // taken over; otherwise members of deeper families are taken over as well.
            const ElementId owner = member ? member->getFamilyId() : ElementId();
            if (!member)
                A_WARN("Nested member not found.");
            else if (!owner.isValid() || owner == m_big->getOwnerFamilyId())
                continue;
            else if (owner == m_family->getId())
                A_WARN("Nested member belongs to the bigger family.");
            else if (canFamilyBeSeparated(nested, true) && owner != nested->getId())
                A_WARN("Nested member belongs to an unrelated Family.");
            else
                addNewElementToFamily(m_big, m_family, memberId);
        }
    }
}

// ---- Matching elements --------------------------------------------------------------------------------------------

void Attachment::computeMaps() {
    // Builds m_small2Big from several sources and then stores it. View-specific elements are left
    // out of the first matching step, which compares the remaining elements with the project under
    // the family's name.
    FilteredElementCollector collector(m_small);
    collector.whereElementIsViewIndependent();
    Arr<Element*> elements;
    for (Element* element : collector.getElements())
        elements.append(element);
    computeHostEquivalentsOfFamilyElems(m_big, elements, &m_family->getName(), &m_small2Big, nullptr, nullptr);
    // Shared families come before the nested types because mapFamilyTypes() skips types that
    // already have an entry. In the opposite order, a type of a shared family could be replaced by
    // a reference although it should stay in the project.
    mapSharedFamilyElementIds();
    mapNestedFamilyTypeIds();
    mapFamilyOwnedButExposedIds();

    // The record gets the map only now that it is complete. The core ids must also be set before
    // clearFamilyContents() runs, because it reads them back from this record to decide what
    // stays.
    FamilyDocument* record = m_family->getFamilyDocumentFW();
    record->setSmall2BigMap(m_big, m_small2Big);
    record->setCoreIds(CoreElementUtils::collectParentCoreIds(m_big->getCoreDocument(), m_small));
    // Placement points belong to the document in which they are drawn.
    if (const AdaptiveOwnerFamBaseCell* points = getAdaptiveOwnerFamBaseCell(m_family))
        m_family->removeCell(points);
    if (const TilePatternOwnerFamCell* tile = getTilePatternOwnerFamCell(m_family))
        m_family->removeCell(tile);
}

void Attachment::mapSharedFamilyElementIds() {
    for (const auto& [bigId, smallId] : m_big2Small) {
        // The family itself isn't looked up, because it is the one being separated and not a
        // shared part of it. Entries with a negative id in the family document are passed over
        // too.
        const Element* element =
            bigId == m_family->getId() || smallId.getInt() < 0 ? nullptr : m_big->getElement(bigId);
        const auto* type = asKindOf<const ElementType>(element);
        if (!element || !isSharedFamRelated(m_big, element) || (type && type->isASlave()))
            continue;
        // The entry is made before the checks below, so the element stays in the project even if
        // one of them gives a warning.
        m_small2Big[smallId] = bigId;
        const auto* family = asKindOf<const Family>(element);
        if (!family)
            continue;
        // A shared nested family must have been separated before the family that contains it,
        // because its core ids are read from its own family document. This is why families are
        // processed in sorted order.
        if (!canFamilyBeSeparated(family))
            A_WARN_SEVERITY(5, dbgFamilyInfoStrForVQTS(family) + " is shared but not savable!");
        else if (!family->isShared())
            A_WARN(dbgFamilyInfoStrForVQTS(family) + " is not a shared Family.");
        else if (!family->getFamilyDocument())
            A_WARN(dbgFamilyInfoStrForVQTS(family) + " should have been separated by now.");
        else
            for (ElementId coreId : family->getFamilyDocument()->getCoreIds()) {
                // The core ids of the shared family are project ids. They are translated with the
                // copy map and then entered in the other direction, so that they survive in the
                // project together with the shared family.
                if (const ElementId* smallCore = kvo::find(m_big2Small, coreId))
                    m_small2Big[*smallCore] = coreId;
                else
                    A_WARN("A map entry from Shared Fam was not found in the Big Map!");
            }
    }
}

// Parameters are compared by position. Equal counts are checked first, so that one index is valid
// in both lists; mapNestedFamilyTypeIds() relies on this and pairs the lists without a check of
// its own. Only the types are compared here, while names and storage types are checked for each
// pair in mapParameter().
bool Attachment::hasSameParams() const {
    const FamilyParams& smallParams = *m_small->getOwnerFamilyBase()->getDefaultParams();
    const FamilyParams& bigParams = *m_family->getDefaultParams();
    if (smallParams.getNumNamedParams() != bigParams.getNumNamedParams())
        return A_WARNED(false, "Unequal number of params!");
    for (int i = 0; i < smallParams.getNumNamedParams(); ++i) {
        const ParamDef* smallDefinition = getParamDef(m_small, smallParams.getNamedParam(i));
        const ParamDef* bigDefinition = getParamDef(m_big, bigParams.getNamedParam(i));
        if (paramDefToParamType(smallDefinition) != paramDefToParamType(bigDefinition))
            return A_WARNED(false, "Param Type mismatch");
    }
    return true;
}

void Attachment::mapNestedFamilyTypeIds() {
    const FamilyBase* smallFamily = m_small->getOwnerFamilyBase();
    const FamilyParams& smallParams = *smallFamily->getDefaultParams();
    const FamilyParams& bigParams = *m_family->getDefaultParams();
    // Several parameters can have the same category, but its types need to be replaced only once.
    // With two parameters for category A and one for B, insert() succeeds twice and
    // mapFamilyTypes() runs twice, while mapParameter() runs for all three.
    IdSet categories;
    for (int i = 0; i < smallParams.getNumNamedParams(); ++i) {
        const ElementId smallId = smallParams.getNamedParam(i), bigId = bigParams.getNamedParam(i);
        if (const auto* familyType = asKindOf<const ParamDefFamType>(getParamDef(m_small, smallId));
            familyType && categories.insert(familyType->getCategoryId()).second)
            mapFamilyTypes(familyType->getCategoryId(), smallFamily);
        mapParameter(smallId, bigId);
    }
}

// The types that a family type parameter can have are now in the family document; the project gets references to them.
void Attachment::mapFamilyTypes(ElementId categoryId, const FamilyBase* smallFamily) {
    IdSet candidates;
    ParamDefFamType::addPossibleValues(m_small, smallFamily, categoryId, &candidates, false);
    const IdMap small2Saved = findSavedTypes(candidates);
    for (ElementId smallId : candidates) {
        // Already matched, for example as part of a shared family: the project keeps the real type
        // and needs no reference.
        if (m_small2Big.count(smallId))
            continue;
        const auto* type = m_small->getElementAs<ElementType>(smallId);
        const ElementId* bigId = kvo::find(small2Saved, smallId);
        if (!type)
            A_WARN("Small FamType not there");
        else if (!bigId)
            A_WARN("FamSym mapping not found.");
        else
            replaceByReference(*type, *bigId);
    }
}

// Returns ids of the family document with their project ids. Both sources give the opposite
// direction, so the result is inverted at the end, without entries whose id in the family document
// is negative. If the copy map is the source, the result isn't limited to the candidates, which
// does no harm because the caller only looks up candidates.
IdMap Attachment::findSavedTypes(const IdSet& candidates) const {
    IdMap found, inverse;
    if (DebugModes::UseFindCorrespondingFamSymIds) {
        IdSet unmatched;
        matchNestedFamilyTypes(m_small, candidates, m_family, &inverse, &unmatched);
        if (!unmatched.empty())
            A_WARN("Failed to match some nested FamSym ids.");
    } else {
        inverse = m_big2Small;
    }
    for (const auto& [bigId, smallId] : inverse)
        if (smallId.getInt() >= 0)
            found.emplace(smallId, bigId);
    return found;
}

// The reference takes over the project id of the type, so whatever uses that id now finds the
// reference. It carries the category, family name and type name, and the id that the type has in
// the family document.
void Attachment::replaceByReference(const ElementType& smallType, ElementId bigId) {
    AString name;
    auto* reference = new NestedFamilyTypeReference(m_big);
    reference->setCatId(smallType.getCategoryId());
    reference->setFamName(smallType.getFamilyName());
    reference->setSymName(smallType.getName(&name));
    reference->setForeignElemRef(ForeignElemRef(smallType.getId()));
    m_big->replaceElement(bigId, reference);
    addNewElementToFamily(m_big, m_family, bigId);
    m_big->markAtomTouched(AtomType::Finish, bigId);
    // Besides linking the two, this entry keeps the new reference from being deleted by
    // clearFamilyContents().
    m_small2Big[smallType.getId()] = bigId;
}

// Adds one pair of parameters if both definitions exist and agree in name and storage type. A pair
// that fails gets no entry here, and clearFamilyContents() deletes contents that have neither an
// entry nor a core id. Ids without an element and external parameters are passed over without a
// warning.
void Attachment::mapParameter(ElementId smallId, ElementId bigId) {
    const Element* element = smallId.isValid() ? m_small->getElement(smallId) : nullptr;
    if (!element || asKindOf<const ParamElemExternal>(element))
        return;
    const ParamDef* small = getParamDef(m_small, smallId);
    const ParamDef* big = getParamDef(m_big, bigId);
    if (!small)
        A_WARN("Where is the small param def?");
    else if (!big)
        A_WARN("Where is the loaded param def?");
    else if (small->getName() != big->getName() || small->getStorageType() != big->getStorageType())
        A_WARN("Param name or type mismatch");
    else
        m_small2Big[smallId] = bigId;
}

void Attachment::mapFamilyOwnedButExposedIds() {
    IdSet exposed;
    // Collected again instead of reusing the earlier set, because elements may have been added to
    // the family since then, both by settleExposedElements() and by replaceByReference().
    getFamilyOwnedButExposedIds(&exposed, m_family, nullptr);
    for (ElementId id : exposed) {
        const ElementId* smallId = kvo::find(m_big2Small, id);
        // A negative id counts as not mapped. Core elements are exempt from the warning, because
        // the record lists core ids separately.
        if (smallId && smallId->getInt() >= 0)
            m_small2Big[*smallId] = id;
        else if (!CoreHelper::isCore_(m_big->getElement(id)))
            A_WARN("TDP not in map");
    }
}

// ---- Removing the contents from the project -----------------------------------------------------------------------

// Elements that exist in both documents are kept: the family's parameters, its exposed subcategories, and shared nested
// families.
void Attachment::clearFamilyContents() {
    // Core ids and mapped project ids stay. With contents 10, 11 and 12, core id 10 and an entry
    // from 3 to 12, only 11 is deleted.
    IdSet staying = m_family->getFamilyDocument()->getCoreIds();
    for (const auto& [smallId, bigId] : m_small2Big)
        staying.insert(bigId);
    // The ids are gathered first and deleted in one call afterwards, so the contents aren't
    // changed while the loop runs over them.
    Arr<ElementId> leaving;
    for (const auto& [id, index] : m_family->getContents())
        if (!staying.count(id))
            leaving.append(id);
    // Both calls work on the family while its contents are still there, so they have to precede
    // the deletion.
    m_family->computeFamSymDepObjs();
    m_family->redoFamDrivenDims(nullptr);
    m_big->deleteElementsAndChildren(leaving);
}

// Drops the replay items of the existing master types. It runs last, when the elements from which
// those items could have come have been deleted.
void clearIncrementalRegenData(const Family* family) {
    Arr<ElementId> masters;
    family->collectExistingMasterIds(&masters, nullptr, nullptr);
    for (ElementId id : masters) {
        if (auto* type = family->getDocument()->getElementAs<FamilySymbol>(id))
            type->clearReplayItems();
        else
            A_WARN("No master FamSym.");
    }
}

}  // namespace

void attachFamilyDocument(Family* family, LoadedFamilySaver& saver, Owner<ADocument>& smallDoc) {
    const BlockTimerToJournal timer("attachFamilyDocument");
    // Takes the raw pointer before attachToBigDoc() gets the owner, so the attachment doesn't
    // depend on what smallDoc holds after that call.
    Attachment attachment(family, saver, smallDoc.get());
    // The parameters are compared first, so a mismatch ends the function before the document is
    // attached. In both failure cases the family gets no family document here and its contents
    // stay in the project.
    if (!attachment.hasSameParams() || saver.attachToBigDoc(smallDoc) != Err_Success)
        return;
    // The steps below write to this record and read from it, so it has to exist before
    // computeMaps() is called.
    family->acquireFamilyDocument(new FamilyDocument(saver.getGUID()));
    attachment.settleExposedElements();
    attachment.computeMaps();
    attachment.clearFamilyContents();
    clearIncrementalRegenData(family);
}
