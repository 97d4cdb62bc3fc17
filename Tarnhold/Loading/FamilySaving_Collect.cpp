// Saves a family whose contents are in a document, with all elements that it depends on, using new consecutive ids.
#define A_SOURCE "Elem\\FamilyUI"
#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Loading/CorruptFamilyDeletionPathStopper.h"
#include "Loading/FamilyMatching.h"
#include "Loading/FamilySaving.h"
#include "Module/FamilySwitches.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/APICallDepthManager.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/KeyBasedTables.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Project/GeoLocation.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleElements.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"

#include <optional>

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

// Saves one family of a source document as the owner of a target document. exec() runs the steps
// in a fixed order: the target is emptied and given standard elements, the needed elements are
// collected and copied, m_idMap is built, and the copies are remapped and added. After that,
// illegal copies are deleted and the family's own data is settled. Until addCopies() runs, the
// sets and the copies use ids of the source, and m_idMap leads from these to the target. An object
// is meant for one exec() call, because its sets and its map aren't reset.
class FamilySave {
public:
    FamilySave(ADocument* source, Family* family, ADocument* target, bool fullDocument)
        : m_source(source), m_family(family), m_target(target), m_fullDocument(fullDocument) {
        // Without a stopper, elements are collected with no admissibility test, and
        // markIllegalCopies() and deleteIllegalCopies() do nothing. This is the case for rebar
        // shapes, and for other families if the debug mode turns it off.
        if (!DebugModes::SafeFamilySaveOFF && !family->isRebarShape()) {
            m_stopper.emplace();
            m_stopper->setEnclosingFamilies(family);
        }
    }

    Err exec(ElementId previewViewId, ElementId dumpTypeId) {
        // This must come before buildIdMap(), which looks for counterparts among the standard
        // elements created here.
        fillWithStandards();
        if (!copyElements(dumpTypeId))
            return Err_Failure;
        // This compares ids stored in the copies with ids of the source, so it has to run before
        // addCopies() remaps them.
        markIllegalCopies();
        buildIdMap();
        addCopies();
        if (!deleteIllegalCopies())
            return Err_Failure;
        m_target->getAppInfos()->makeAllAppInfosConsistent();
        handleGeoLocationStuffForNewProjectsOrFamiliesAfterOwnershipSettled(m_target);
        updateCopiesForReserved();
        settleSlaveTrackers();
        if (const Err result = settleFamily(previewViewId, dumpTypeId))
            return result;
        return finish(dumpTypeId);
    }
    IdMap m_idMap;  // from ids of the source to new ones

private:
    void fillWithStandards();
    const AUnits* findUnits() const;
    bool copyElements(ElementId dumpTypeId);
    void collectElementsToSave();
    void addCategoryGraphicsStyles(DeletionParentsAdder& adder);
    void markIllegalCopies();
    void buildIdMap();
    void dropMeaninglessCopies();
    void reportFamiliesNestedInRebarShape() const;
    void addCopies();
    bool deleteIllegalCopies();
    void updateCopiesForReserved();
    void settleSlaveTrackers();
    Err settleFamily(ElementId previewViewId, ElementId dumpTypeId);
    Err finish(ElementId dumpTypeId);
    ElementId getEnclosingFamilyId() const { return m_family->getFamilyId(); }

    ADocument* m_source;
    Family* m_family;
    ADocument* m_target;
    bool m_fullDocument;
    std::optional<CorruptFamilyDeletionPathStopper> m_stopper;
    // Source ids in three groups: those that are copied, those that are mapped to the invalid id,
    // and those that get a new id with no element behind it. They are disjoint when
    // collectElementsToSave() returns.
    IdSet m_toCopy, m_toDrop, m_toReserve;
    OwnerArr<Element> m_copies;  // in ascending order of their original ids, which they keep until they are added
    IdMap m_counterparts;        // elements that already exist in the new document
    ElementId m_base;            // the family's new id, followed by those of its elements
};

const AUnits* FamilySave::findUnits() const {
    for (const auto& [id, index] : m_family->getContents())
        if (const auto* units = m_source->getElementAs<UnitsElem>(id))
            return &units->getUnits();
    // The units of the source document stand in, so that the target can still be set up.
    A_WARN("No UnitsElem in family!");
    return getAUnits(m_source);
}

void FamilySave::fillWithStandards() {
    const std::vector<ElementId> ids = m_target->getAllElementIds();
    // The target may come with elements of its own. They are removed first, so that the standards
    // created below don't meet older ones.
    m_target->deleteElementsAndChildren(IdSet(ids.begin(), ids.end()));
    const AUnits* units = findUnits();
    KeynoteTable::createBuiltInKeynoteTable(m_target);
    AssemblyCodeTable::create(m_target, true);
    // This call receives just the unit system. The complete units of the family are written into
    // the UnitsElem afterwards, so that element must exist by then.
    initStyleSettings(m_target, units->getUniversalUnitSystem_(), true);
    UnitsElem::find(m_target)->setUnits(*units);
    if (m_family->isNew2010()) {
        TilePatternType::createHardcodedTilePatternTypes(m_target);
        DLLAccess_Replico::getInstance().onFamilyContentsCopied(m_target);
    }
}

// ---- Collecting and copying elements ------------------------------------------------------------------------------

bool FamilySave::copyElements(ElementId dumpTypeId) {
    // The changed type table has to last until the copies are made, because the family's copy
    // takes it along. When this object goes out of scope, on failure too, the source family has
    // its own table again. A full document gets rows rebuilt from the types, any other an empty
    // table.
    const TypeTableForCopying types(m_family);
    if (m_fullDocument)
        rebuildTypeTableFromSymbols(m_source, m_family, dumpTypeId);
    else
        m_family->getFamilyTypeTableForWrite()->clear();
    collectElementsToSave();
    // The target already has a UnitsElem from fillWithStandards(). One that was collected from the
    // source is reported here, but the save goes on.
    if (const auto* units = asKindOf<const UnitsTracking>(AppInfo::getAppInfo(m_source, AppInfoType::UnitsTracking)))
        if (m_toCopy.count(units->getUnitsElemId()))
            A_WARN("Dragging along the UnitsElem from the SrcADoc");
    for (ElementId id : m_toCopy) {
        Owner<Element> copy = m_source->copyElement(id);
        if (!copy)
            return A_WARNED(false, "Failed to copy ElemRec");
        if (FamilyHelper* helper = copy->getFamilyHelper())
            helper->updateAfterCopyForFamSave(false);
        m_copies.append(std::move(copy));
    }
    return true;
}

void FamilySave::collectElementsToSave() {
    DeletionParentsAdder adder(m_source, true, true);
    // The test decides which parents may be followed. What it holds back goes into m_toDrop or
    // m_toReserve, so that buildIdMap() can still give these ids an entry.
    adder.setAdmissibilityTest(m_stopper ? &*m_stopper : nullptr);
    adder.setOutputsForLeftOut(&m_toDrop, &m_toReserve);
    // If the family is nested in another one that doesn't own the source document, that outer
    // family must not be collected as a parent.
    if (getEnclosingFamilyId() != m_source->getOwnerFamilyId())
        adder.addParentToIgnore(getEnclosingFamilyId());
    adder.add(m_family->getId(), &m_toCopy, &m_toCopy);
    // The family itself is inserted separately, because the adder is asked for what it depends on.
    m_toCopy.insert(m_family->getId());
    addCategoryGraphicsStyles(adder);
    if (m_family->isRebarShape()) {
        IdSet more;
        DLLAccess_Ferrox::getInstance().getElementsToCopy(m_family, &more);
        for (ElementId id : more) {
            adder.add(id, &m_toCopy, &m_toCopy);
            m_toCopy.insert(id);
        }
    }
    // A reserved id gets a number but no copy. If it stayed in m_toCopy, buildIdMap() would give
    // it two new ids, and the second would replace the first.
    for (ElementId id : m_toReserve)
        m_toCopy.erase(id);
    // The new document has the saved family as its owner, so the previous owner, the enclosing
    // family and the surrogate are left behind. buildIdMap() maps their ids to the invalid id.
    for (ElementId id : {m_source->getOwnerFamilyId(), getEnclosingFamilyId(), m_family->getSurrogateId()})
        m_toCopy.erase(id);
    // Negative ids don't stand for elements that could be copied, so they are taken out of both
    // sets.
    const auto isNoElement = [](ElementId id) { return id.getInt() < 0; };
    std::erase_if(m_toCopy, isNoElement);
    std::erase_if(m_toReserve, isNoElement);
    // An element can be left out on one path and collected on another. Being collected or reserved
    // wins: with 12 in both m_toDrop and m_toCopy, 12 is copied.
    std::erase_if(m_toDrop, [this](ElementId id) { return m_toCopy.count(id) || m_toReserve.count(id); });
}

// If one graphics style of a category is copied, the other one is added, too.
void FamilySave::addCategoryGraphicsStyles(DeletionParentsAdder& adder) {
    const CategoryTableInterface& categories = *m_source->getStyleSettings()->getCategoryTable();
    // The loop inserts into m_toCopy, so it walks a snapshot of the set.
    const IdSet collected = m_toCopy;
    for (ElementId id : collected) {
        if (!m_source->getElementAs<GStyleElem>(id))
            continue;
        const ElementId categoryId = categories.getCategoryOfGStyle(id);
        if (!categories.getCategoryInfo(categoryId)) {
            A_WARN("category not found");
            continue;
        }
        for (int styleType : {1, 2}) {
            // A style that is already in the set fails the insertion and is skipped, so the
            // parents are followed just for styles that are new. If 40 and 41 are the two styles
            // of a category and 40 was collected, only 41 is added.
            const ElementId styleId = categories.getGStyleId(categoryId, styleType);
            if (!styleId.isValid() || !m_toCopy.insert(styleId).second)
                continue;
            adder.add(styleId, &m_toCopy, &m_toCopy);
        }
    }
}

// A copy that only has an enclosing family as its stored owner is valid once that id is removed.
void FamilySave::markIllegalCopies() {
    if (!m_stopper || m_stopper->getEnclosingFamilyReferrers().empty())
        return;
    const IdSet& enclosing = m_stopper->getEnclosingFamilies();
    for (Element* copy : m_copies) {
        if (!m_stopper->getEnclosingFamilyReferrers().count(copy->getId()))
            continue;
        // A copy counts as illegal unless its stored owner is an enclosing family and no such
        // family is left among its parents after that id is cleared. With 7 as the enclosing
        // family, a copy owned by 7 whose parents are then {12} is kept, while {7, 12} makes it
        // illegal. If the owner is some other family, the reference comes from elsewhere, and
        // clearing the owner wouldn't help.
        bool isWell = false;
        if (enclosing.count(copy->getFamilyId())) {
            copy->setFamilyId(ElementId());
            IdSet parents;
            DependencySets dependencies;
            copy->addDeletionParentsToSets(nullptr, &parents, &dependencies, &parents);
            isWell = std::none_of(parents.begin(), parents.end(), kvo::IsMemberOf<ElementId>(enclosing));
        }
        if (!isWell)
            m_stopper->addIllegalElement(copy->getId());
    }
}

// ---- New ids ------------------------------------------------------------------------------------------------------

void FamilySave::buildIdMap() {
    Arr<Element*> elements;
    for (Element* copy : m_copies)
        elements.append(copy);
    // Finds elements of the target that correspond to copies. An invalid id as the result marks a
    // copy that has no use there, and dropMeaninglessCopies() takes it out.
    computeHostEquivalentsOfFamilyElems(m_target, elements, nullptr, &m_counterparts, nullptr, nullptr);
    // A unique element of the target takes precedence over the counterpart found above, because
    // the assignment overwrites it.
    for (const Element* copy : m_copies)
        if (const Element* same = m_target->getUniqueElement(copy->getUniqueElementKey()))  // unique elements
            m_counterparts[copy->getId()] = same->getId();
    A_ASSERT(!m_counterparts.count(m_family->getId()));
    // This has to precede the filling of m_idMap and the count of new ids, because it moves
    // entries to m_toDrop and shortens both m_copies and m_counterparts.
    dropMeaninglessCopies();

    for (ElementId id : m_toDrop)
        m_idMap[id] = ElementId();
    // Each key of m_counterparts must belong to a copy, otherwise the difference is too small.
    // With 5 copies and 1 counterpart, 4 ids are reserved. If they start at 100, the family gets
    // 100 and the other three get 101 to 103, whatever the family's place in the order.
    // addCopies() relies on this gapless range.
    m_base = m_target->reserveSequentialIds(m_copies.size() - static_cast<int>(m_counterparts.size()));
    int next = m_base.getInt();
    for (const Element* copy : m_copies) {
        const ElementId id = copy->getId();
        if (const ElementId* same = kvo::find(m_counterparts, id))
            m_idMap[id] = *same;
        else
            m_idMap[id] = id == m_family->getId() ? m_base : ElementId(++next);
    }
    // These ids come from a separate range, so the range from m_base on stays free of gaps.
    if (!m_toReserve.empty()) {
        int reserved = m_target->reserveSequentialIds(static_cast<int>(m_toReserve.size())).getInt();
        for (ElementId id : m_toReserve)
            m_idMap[id] = ElementId(reserved++);
    }
    // Assignment replaces an entry that may exist for these ids. The loop after this one uses
    // emplace instead, so an id that already has a new one keeps it.
    for (ElementId id : {m_source->getOwnerFamilyId(), getEnclosingFamilyId(), m_family->getSurrogateId()})
        if (id.isValid())
            m_idMap[id] = ElementId();
    // Ids that aren't copied are mapped to -1, because they could belong to other elements there.
    if (m_stopper)
        for (const IdSet* ids : {&m_stopper->getRefusedParents(), &m_stopper->getMissingParents()})
            for (ElementId id : *ids)
                m_idMap.emplace(id, ElementId());
    if (m_family->isRebarShape())
        reportFamiliesNestedInRebarShape();
}

void FamilySave::dropMeaninglessCopies() {
    // Goes backwards, because removeAt() shifts the later copies down. The id is put into m_toDrop
    // before the erase, which invalidates the iterator.
    for (int i = m_copies.size() - 1; i >= 0; --i) {
        const auto found = m_counterparts.find(m_copies[i]->getId());
        if (found == m_counterparts.end() || found->second.isValid())
            continue;
        m_toDrop.insert(found->first);
        m_counterparts.erase(found);
        m_copies.removeAt(i);
    }
}

void FamilySave::reportFamiliesNestedInRebarShape() const {
    bool isReported = false;
    // The whole map is searched, so nested families that were dropped or only reserved are
    // reported as well.
    for (const auto& [from, to] : m_idMap) {
        const auto* nested = from == m_family->getId() ? nullptr : m_source->getElementAs<FamilyBase>(from);
        if (!nested)
            continue;
        // The exchange gives false just once, so the opening line is written before the first
        // nested family, and not at all if there is none.
        if (!std::exchange(isReported, true)) {
            A_WARN("Families are nested in a Rebar Shape family!");
            FYI::fyiComment("Nested_Family_In_RebarShape_Family_Begin: " + m_family->getName());
        }
        FYI::fyiComment(nested->getName());
    }
    if (isReported)
        FYI::fyiComment("Nested_Family_In_RebarShape_Family_End;");
}

// ---- The new document ---------------------------------------------------------------------------------------------

void FamilySave::addCopies() {
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__saveFamilyToNewDoc__");
    options.setSignatureId(FAILED_TO_REMAP_ID_SAVE_FAMILY_TO_NEW_DOC);
    Arr<Element*> added;
    // There is one slot for each newly assigned id, and the offset from m_base is the index. With
    // m_base 100, the copy with id 102 goes into slot 2, and the family is in slot 0.
    added.resize(m_copies.size() - static_cast<int>(m_counterparts.size()));
    std::vector<std::pair<ElementId, Element*>> replacements;
    for (int i = 0; i < m_copies.size(); ++i) {
        // From here on the copies are raw pointers, which are handed to the target below. The
        // original id has to be read now, before the remapping changes the copy.
        Element* copy = m_copies.release(i).release();
        const ElementId id = copy->getId();
        const ElementId newId = m_idMap.at(id);
        prepareElementForNewDocument(m_target, copy, false);
        // References to dropped and reserved elements are covered too, because buildIdMap()
        // entered their ids in the map.
        remapElementIdsStrict(copy, Element::s_GetARunTimeClass(), m_idMap, options);
        // Otherwise the copy would go on pointing to the source document.
        remapDocumentPointers(copy, Element::s_GetARunTimeClass(), m_source, m_target);
        if (m_counterparts.count(id))
            replacements.emplace_back(newId, copy);
        else
            added[newId.getInt() - m_base.getInt()] = copy;
    }

    AppInfoManager& infos = *m_target->getAppInfos();
    // The modifiers rest while the document is incomplete, and the former state is restored rather
    // than simply switched off. onElementReplaced() follows after that, when all the elements are
    // in place.
    const bool wasSuspended = infos.setSuspendElemModifiers(true);
    for (const auto& [id, copy] : replacements)
        m_target->replaceElement(id, copy);
    // The family goes in first and becomes the owner before its elements arrive. Once slot 0 is
    // removed, the rest starts at m_base + 1, which matches the ids in m_idMap.
    m_target->addElement_impl(added[0], m_base);
    m_target->setOwnerFamilyId(m_base, ElementId(), false);
    added.removeAt(0);
    m_target->addElements(added, ElementId(m_base.getInt() + 1), nullptr);
    infos.setSuspendElemModifiers(wasSuspended);
    for (const auto& [id, copy] : replacements)
        infos.onElementReplaced(id);
}

bool FamilySave::deleteIllegalCopies() {
    if (!m_stopper || m_stopper->getIllegalElements().empty())
        return true;
    Arr<ElementId> illegal;
    // The stopper knows source ids, while the target needs new ones. Ids without an entry in the
    // map are passed over.
    for (ElementId id : m_stopper->getIllegalElements())
        if (const ElementId* newId = kvo::find(m_idMap, id))
            illegal.append(*newId);
    // Deleting the family would leave the new document without its owner, so the save fails
    // instead.
    if (illegal.find(m_base) >= 0) {
        dbgOut().printf("Family %d reports illegal parents and cannot be saved or separated\n",
                        m_family->getId().getInt());
        return false;
    }
    m_target->deleteElementsAndChildren(illegal);
    return true;
}

// The reserved ids now occur in copies, but no element exists under them. The copies are told that
// these elements are gone, as if they had been deleted from the target, so that they can adapt
// their references.
void FamilySave::updateCopiesForReserved() {
    if (m_toReserve.empty())
        return;
    IdSet missing;
    for (ElementId id : m_toReserve)
        missing.insert(m_idMap.at(id));
    const std::vector<ElementId> ids = m_target->getAllElementIds();
    UpdateForDeletionArgs args;
    // Elements with ids below m_base aren't copies added under new ids, so they are left alone.
    for (auto id = ids.rbegin(); id != ids.rend(); ++id)
        if (*id >= m_base)
            m_target->getElement(*id)->updateForDeletion(&args, kvo::IsMemberOf<ElementId>(missing), m_target);
}

// The trackers still list slaves of the source document.
void FamilySave::settleSlaveTrackers() {
    // The debug mode decides only about the global tracker. The copied trackers are rebuilt in
    // either case.
    if (DebugModes::FamilySlaveTrackersOn)
        FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(m_target);
    for (ElementId id : m_target->getElementTable().getIds(FamilySlaveTrackerElem::s_GetARunTimeClass()))
        m_target->getElementAs<FamilySlaveTrackerElem>(id)->rebuildTrackerFromScratch();
}

// A loaded family gets its values from its types in the project. In its own document, it has none of those types.
Err FamilySave::settleFamily(ElementId previewViewId, ElementId dumpTypeId) {
    Family* family = getOwnerFamily(m_target);
    family->setName(AString());
    if (dumpTypeId.isValid()) {
        AString name;
        if (const auto* type = m_source->getElementAs<FamilySymbol>(dumpTypeId))
            family->setDumpSymName(type->getName(&name));
        else
            A_WARN("Bad dumpSymId");
    }
    // In this debug mode, the document is regenerated before the defaults below are computed, and
    // a failure ends the save here.
    if (DebugModes::FamilySaveRegenAll) {
        markAllAtomsTouched(m_target);
        if (const Err result = m_target->regenerate(RegenerateOptions("saveFamilyToNewDoc")))
            return result;
    }
    family->computeAndSetDefaultStretchLine(nullptr);
    family->computeAndSetDefaultColumnHeight(nullptr);
    family->computeAndSetHasAnyDummyRefs(nullptr);
    family->computeAndSetDefaultHostThicknessAndHeightAboveLevel(nullptr);
    family->computeAndSetFamilyReferenceIdxMgr(nullptr);
    // The preview data taken over from the source is cleared before choosePreviewView() makes a
    // new choice with the help of m_idMap.
    family->getDBViewInfoForPreviewFW() = {};
    family->setShared(false);
    ConnectorElem::computeAndSetFamilyData(nullptr, family);
    removeAdaptiveLoadedFamBaseCellFromFam(family);
    family->updateFamilyParams(false, true, nullptr, nullptr, nullptr);
    choosePreviewView(m_target, previewViewId, m_idMap, family->is2d());
    KeynoteTable::find(m_target)->reload(nullptr, m_target, 0);
    if (m_fullDocument) {
        finishLoadedFamilyDocument(m_target, m_family);
        shareFamiliesThatMustBeShared(m_target);
    }
    return Err_Success;
}

Err FamilySave::finish(ElementId dumpTypeId) {
    Family* family = getOwnerFamily(m_target);
    Err result = Err_Success;
    // There are three cases. With a type to dump, or in the debug mode, the document is
    // regenerated, and without such a type the user must also confirm. Otherwise a full document
    // gets the default parameters applied with lenient regeneration, and any other document is
    // left as it is.
    if (dumpTypeId.isValid() || DebugModes::FamilySaveCorrupt) {
        result = m_target->regenerate(RegenerateOptions("saveFamilyToNewDoc"));
        const bool useDefault = APICallDepthManager::isTovelInAPIMode();
        if (result == Err_Success && !dumpTypeId.isValid() &&
            !getUIIFunInst_confirmSavingCorruptFamily(useDefault)(family->getName()))
            result = Err_Failure;
    } else if (m_fullDocument) {
        const FamRegenLeniencySetter lenient(family, FamRegenLeniency::Enum(2));
        result = Family::applyParams(m_target, family->getId(), *family->getDefaultParams(), nullptr, nullptr);
    }
    // This is done even if the result is a failure. Only a full document keeps the GUID that came
    // with the copied family.
    if (!m_fullDocument)
        family->setFamDocGUID(GUIDvalue());
    return result;
}

}  // namespace

Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId previewViewId,
                       ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap, bool fullDocument) {
    auto* family = source->getElementAs<Family>(familyId);
    if (!A_ASSERT(family))
        return Err_Failure;
    // The cast is needed because the type table of the source family is changed for a while during
    // copying.
    FamilySave save(const_cast<ADocument*>(source), family, target, fullDocument);
    const Err result = save.exec(previewViewId, dumpTypeId);
    // The map is handed over after a failure too, and it is empty if the save stopped before
    // buildIdMap(). The caller's earlier entries are lost in the swap.
    if (idMap)
        idMap->swap(save.m_idMap);
    return result;
}
