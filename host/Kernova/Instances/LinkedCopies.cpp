/*
 * Copies elements from a linked document into the host document and keeps watch over the
 * originals. copyFromLink runs the copy function of the settings for one original at a time,
 * records the pair in the properties and attaches a WatchElem with its rules through watchElement.
 * Later, findWatchedDifferences runs the rules of all watching elements and adds the dimensions
 * that have lost their linked reference. Relationships whose link isn't available are passed over,
 * so an unloaded link isn't mistaken for deleted originals.
 */
#include "Kernova/Instances/LinkedCopies.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Helpers/CopyWatchHelper.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/NotedElements.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Links/WatchElem.h"
#include "TovelDB/Transactions/DocTransactions.h"

A_CLASS_DEF(CopyWatchSettingsFncRegRec, AObject, A_ABSTRACT)
A_FIELDS(CopyWatchSettingsFncRegRec, 1)

// ---- Copying -----------------------------------------------------------------------------------------------------

Err copyWatchCopyElementsFunction(ADocument* doc, const ADocument* linked, const Arr<ElementId>& ids,
                                  Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals) {
    // Standards that the host document already has are entered as copied beforehand, so that the
    // copies use the existing ones.
    kvo::Map<ElementId, ElementId> copies = findCounterpartsOfStandards(*doc, *linked);
    // A snapshot, because the next call adds the real copies to the same map. The difference
    // between the two tells what is new.
    const kvo::Map<ElementId, ElementId> standards = copies;
    if (const Err err = XDocCopyFamElems::go(linked, kvo::Set<ElementId>(ids.begin(), ids.end()), ElementId(), &copies,
                                             doc, true, nullptr))
        return err;
    // The families in the linked document may need references to further documents, too. The linked document is never
    // saved, so it can be modified.
    auto* source = const_cast<ADocument*>(linked);
    {
        const ADocument::LoadingScope scope(source);
        if (const Err err = CopyRelatedContentDocs(doc, source, true).exec())
            return err;
    }
    FamilyMgrBase* families = getFamilyMgrBaseForWrite(doc);
    for (const auto& [original, copy] : copies) {
        // An existing counterpart isn't a copy made here and must not be reported or watched as
        // one.
        if (standards.count(original))
            continue;
        originals->emplace(copy, original);
        newIds->append(copy);
        auto* family = doc->getElementAs<FamilyBase>(copy);
        // The rest is for families without a family id of their own; other copies are finished at
        // this point.
        if (!family || family->getFamilyId().isValid())
            continue;
        AString name;
        family->getName(&name);
        // The host document may already have a family of this name, so the copy is renamed if
        // necessary before it is listed as loaded.
        NamingHelper::createHelper(family)->setNameUnique(doc, name);
        if (families)
            families->addLoadedFamily(copy);
    }
    return Err_Success;
}

// Null if the link instance is gone or its document isn't available. Callers have to test for it.
static const ADocument* findLinked(const ADocument& doc, const CopyWatchProperties& properties) {
    const auto* link = doc.getElementAs<TvlLinkInstance>(properties.getLinkInstanceId());
    return link ? link->getOtherADoc() : nullptr;
}

Err chooseCopyType(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                   ElementId linkedType, ElementId copyType) {
    const ADocument* linked = findLinked(*doc, *properties);
    // These two ids are instructions and not types, so the settings aren't asked whether they suit
    // the linked type.
    const bool isSpecial = copyType == CWP_DONT_COPY_TYPE || copyType == CWP_COPY_ORIGINAL_TYPE;
    if (!linked || (!isSpecial && !settings.canBeTypeOfCopies(doc, linked, linkedType, copyType)))
        return Err_InvalidInput;
    properties->setCopyType(ForeignElemRef(linkedType), copyType);
    return Err_Success;
}

// Each original is copied in its own attempt, so one failure doesn't undo the others. Of A,
// already copied, B, which fails, and C, which succeeds, the result has the copies of C and lists
// B as not copied; A appears in neither list.
LinkedCopies copyFromLink(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                          const Arr<ElementId>& originals) {
    LinkedCopies result;
    const ADocument* linked = findLinked(*doc, *properties);
    for (const ElementId original : originals) {
        if (properties->getCopy(ForeignElemRef(original)).isValid())
            continue;  // already copied
        Arr<ElementId> copies;
        const auto copy = [&] {
            kvo::Map<ElementId, ElementId> originalOf;
            const Arr<ElementId> ids{original};
            const Err err = settings.copyElementFnc(doc, linked, &ids, &copies, &originalOf, properties);
            // The error is part of the loop condition, so after a failure nothing is recorded or
            // watched.
            for (int i = 0; i < copies.size() && !err; ++i) {
                properties->setCopy(ForeignElemRef(original), copies[i]);
                watchElement(doc, copies[i], makeLinkedPick(properties->getLinkInstanceId(), ForeignElemRef(original)));
            }
            // A function that succeeds without producing anything counts as a failure, so the
            // attempt is rolled back and the original is reported.
            return err || copies.empty() ? Err_Failure : Err_Success;
        };
        // The test for `linked` must come first, as the filter and the copy function both use it.
        // Without a linked document, each original that isn't copied yet ends up in `notCopied`.
        const bool canBeCopied = linked && settings.elementFilterFnc(doc, linked, original, properties, true);
        // `copies` may hold ids from an attempt that was rolled back, so it is added to the result
        // only on success.
        if (canBeCopied && doc->getTransactions().tryOrRollBack(copy) == Err_Success)
            result.copies.append(copies);
        else
            result.notCopied.append(original);
    }
    return result;
}

// ---- Watching ----------------------------------------------------------------------------------------------------

// Null if the element isn't in a link any more.
static Pick getWatchedPick(const MonitorRelationshipCell& cell) {
    // A relationship is stored in one of two ways. Without a helper, the cell belongs to a
    // separate WatchElem that knows its pick; with one, the cell sits in the watching element and
    // the helper names the original.
    if (!cell.getHelper()) {
        const auto* watch = asKindOf<WatchElem>(cell.getElement_());
        return watch ? watch->getWatchedPick() : Pick();
    }
    const HostOrLinkElementId id = cell.getHelper()->getIdOfMonitoredElement(cell.getElement_());
    return id.isLinked() ? makeLinkedPick(id.hostId(), id.linkedElement()) : Pick();
}

Err HostInLinkStillExistsRule::checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId*,
                                                 WatchRuleStatus::Enum* status) {
    const Element* watched = nullptr;
    Trf trf;
    // The function returns an error code, so the negation means that the original was found.
    const bool isThere = !getElementAndTrfForCopyWatch(cell.getDocument_(), getWatchedPick(cell), &watched, &trf);
    // `status` comes in with the previous result and must be read before it is overwritten. A
    // missing original fails only on the change from Holds to Broken; the next check returns
    // success while the status stays Broken.
    const bool isNew = !isThere && *status == WatchRuleStatus::Holds;
    *status = isThere ? WatchRuleStatus::Holds : WatchRuleStatus::Broken;
    return isNew ? Err_Failure : Err_Success;
}
A_CLASS_DEF(HostInLinkStillExistsRule, WatchRule, A_CREATE)
A_FIELDS(HostInLinkStillExistsRule, 1)

Err watchElement(ADocument* doc, ElementId id, const Pick& watched) {
    const Element* watching = doc->getElement(id);
    const Owner<const CopyWatchHelper> helper =
        watching ? watching->getPasteHelper()->getCopyWatchHelper() : Owner<const CopyWatchHelper>();
    // Kinds of elements without a helper, and picks that the helper rejects, are refused before
    // anything is added to the document.
    if (!helper || !helper->canWatchPick(watching, &watched))
        return Err_NotApplicable;
    auto* watch = new WatchElem(doc, id, watched);
    doc->addElement(watch);
    // Each watch gets the rule that the original exists; the helper then adds those specific to
    // the kind of element.
    watch->addWatchRule(Owner<WatchRule>(new HostInLinkStillExistsRule));
    return helper->addWatchRules(watching, &watched, watch);
}

void stopWatching(ADocument* doc, ElementId watchElemId) {
    const EarlierCalls::Whole call(doc);
    const auto* watch = doc->getElementAs<WatchElem>(watchElemId);
    Element* watching = watch ? watch->getWatchingElement() : nullptr;
    // The helper needs the WatchElem to update the watching element, so this comes before the
    // deletion. If the watching element is already gone, only the WatchElem is deleted.
    if (const Owner<const CopyWatchHelper> helper =
            watching ? watching->getPasteHelper()->getCopyWatchHelper() : Owner<const CopyWatchHelper>())
        helper->updateWatchingElementForWatchRemoval(watching, watch);
    if (watch)
        doc->deleteElementAndChildren(watchElemId);
}

// Separates "can't be checked now" from "is gone". A foreign pick is readable only while its link
// instance has a document; a null pick is not readable at all.
static bool canBeRead(const ADocument& doc, const Pick& watched) {
    const auto* link = watched.isForeign() ? doc.getElementAs<TvlLinkInstance>(watched.getElemId()) : nullptr;
    return !watched.isNull() && (!watched.isForeign() || (link && link->getOtherADoc()));
}

// Collects what a dimension measures. The cast relies on the registration below, which ties this
// function to the Dimension class. Witness references without a defining geometry reference are
// left out.
static void findMeasured(const Element& element, Arr<HostOrLinkElementId>* referenced) {
    const auto& dimension = static_cast<const Dimension&>(element);
    ElementEvaluator evaluator;
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i)
        if (const Ref* ref = dimension.getWitnessRef(evaluator, i); ref && ref->getDefiningGeomRef())
            referenced->push_back(getReferencedElement(*ref->getDefiningGeomRef()));
}
static const RegisterNotedElements kMeasured(Dimension::s_GetARunTimeClass(), findMeasured);

// Finds elements that refer directly to something in a link, without a watch. They have no rule to
// run, so the existence of the target is tested here.
static void findLostReferences(const ADocument& doc, std::vector<WatchedDifference>* found) {
    for (const RegisterNotedElements* references : RegisterNotedElements::getAll())
        for (const ElementId id : doc.getElementTable().getIds(references->kind)) {
            Arr<HostOrLinkElementId> referenced;
            references->find(*doc.getElement(id), &referenced);
            for (const HostOrLinkElementId& each : referenced) {
                // A reference within the host document gives a null pick, which canBeRead rejects
                // on the next test.
                const Pick pick = each.isLinked() ? makeLinkedPick(each.hostId(), each.linkedElement()) : Pick();
                const Element* element = nullptr;
                Trf trf;
                // Skips what can't be read and what is still there, as success is zero. What
                // remains is a loaded link without the element.
                if (!canBeRead(doc, pick) || !getElementAndTrfForCopyWatch(&doc, pick, &element, &trf))
                    continue;
                WatchedDifference difference;
                // Borrows the name of the existence rule, so a lost reference reads like a lost
                // original. Cell, rule and actions aren't set, since no watch rule is behind this
                // entry. A dimension with two lost references gives two entries.
                difference.message = AString::loadStr(HostInLinkStillExistsRule().getNameId());
                difference.copyId = id;
                difference.original = pick;
                found->push_back(std::move(difference));
            }
        }
}

std::vector<WatchedDifference> findWatchedDifferences(ADocument* doc) {
    std::vector<WatchedDifference> found;
    const auto check = [&](Element* owner, ElementId watchingId) {
        const auto* cell = owner ? owner->getCells().getUniqueCell<MonitorRelationshipCell>() : nullptr;
        const Pick watched = cell ? getWatchedPick(*cell) : Pick();
        // Also ends the check for owners without a relationship cell, since they give a null pick.
        if (!canBeRead(*doc, watched))
            return;
        auto* writable = const_cast<MonitorRelationshipCell*>(cell);
        for (WatchRule* rule : cell->getRules()) {
            ResourceId message;
            rule->checkRule(writable, &message);
            // The status decides and not the result of checkRule: a rule that was already broken
            // must be listed again on each search.
            if (rule->getCurrentStatus() == WatchRuleStatus::Holds)
                continue;
            WatchedDifference difference;
            difference.message = AString::loadStr(message);
            difference.copyId = watchingId;
            difference.original = watched;
            // The entry points into the document's cell and rule, so it is valid only as long as
            // they exist.
            difference.cell = writable;
            difference.rule = rule;
            rule->addAllApplicableActions(*cell, difference.actions);
            found.push_back(std::move(difference));
        }
    };
    // A WatchElem stands for another element, so the entry names the watching element and not the
    // WatchElem.
    for (const ElementId id : doc->getElementTable().getIds(WatchElem::s_GetARunTimeClass()))
        if (const auto* watch = doc->getElementAs<WatchElem>(id))
            check(doc->getElement(id), watch->getWatchingId());
    // Instances can carry the relationship in a cell of their own and are then the copy
    // themselves. Those without such a cell drop out in `check`.
    for (const ElementId id : doc->getElementTable().getIds(Instance::s_GetARunTimeClass()))
        check(doc->getElement(id), id);
    findLostReferences(*doc, &found);
    return found;
}
