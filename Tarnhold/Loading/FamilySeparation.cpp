// Gives loaded families documents of their own, one family at a time. Separation::collect() lists
// the families with nested ones first, and separate() prepares each in the project, lets
// LoadedFamilySaver copy it and passes the copy to attachFamilyDocument(). The GUIDs of the new
// documents gather in m_pendingGuids until a top-level family is reached, which stores them as its
// list, so the order of the families matters. Cycles between families must be broken beforehand
// with sortFamiliesByDependency(). The two free functions run this for a whole document or for the
// imported families.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilySeparation.h"

#include "Checks/FamilyAnalyzer.h"
#include "Checks/FamilyMemberRefs.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Family/FamilyVersionKey.h"
#include "Kernova/Datums/Level.h"
#include "Loading/CorruptFamilyFailure.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/StdMessage.h"
#include "Parameters/FamilyParamUtil.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilySorter.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Project/ProgressNotifier.h"
#include "TovelDB/Search/DebugDump.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace {

DLLAccess_SeparateAllLoadedFamiliesImpl s_separation;

// Prints the families as they are visited, with nested ones indented. "VQTS" in names refers to the separation.
class NestingLog {
public:
    // The text is built once, so the start and end lines match even if the family is changed in
    // between. It stays empty while the output is off, which saves building it.
    explicit NestingLog(const Family& family) : m_text(isOn() ? dbgFamilyInfoStrForVQTS(&family) : AString()) {
        if (isOn())
            dbgOut().printf("AddNestedFamilies::Start %s\n", m_text.c_str());
    }
    ~NestingLog() {
        if (isOn())
            dbgOut().printf("AddNestedFamilies::End: %s\n", m_text.c_str());
    }
    // A copy would print a second end line for the same family.
    NestingLog(const NestingLog&) = delete;
    NestingLog& operator=(const NestingLog&) = delete;

private:
    static bool isOn() { return DebugModes::enableVerboseVQTS; }
    const AString m_text;
};

// Adds nested families before the family itself. Damaged families can contain themselves.
void addNestedFamilies(Family* family, Arr<ElementId>* toSeparate, kvo::Set<ElementId>* visited) {
    // The families nested in a separated family aren't visited from here either, because the
    // function returns before the loop.
    if (isFamilySeparated(family)) {
        dbgOut().printf("Skipping family separation of already separated %s", dbgFamilyInfoStrForVQTS(family).c_str());
        return;
    }
    if (!canFamilyBeSeparated(family, true))
        return;
    // The id is inserted before the recursion, which is what ends a cycle. If A contains B and B
    // contains A, the visit goes A, B, then A again, which returns here; B is appended first, then
    // A.
    if (!visited->insert(family->getId()).second) {
        A_WARN("Family id already exists?");
        return;
    }
    if (family->isElementGroupMember()) {
        A_WARN("Skipping Grouped Loaded Family");
        return;
    }
    const NestingLog log(*family);
    for (const auto& [id, index] : family->getContents()) {
        auto* nested = family->getDocument()->getElementAs<Family>(id);
        // getFamilyId() gives the family that an element belongs to, so a nested family has to
        // name the one whose contents are being read.
        if (nested && nested->getFamilyId() != family->getId()) {
            A_WARN("Unexpected owner family");
        } else if (nested) {
            const ADumpContext::Indent indent = dbgOut().addIndent(3);
            addNestedFamilies(nested, toSeparate, visited);
        }
    }
    // Appending after the loop gives the order that separate() relies on. If A contains B and B
    // contains C, the result is C, B, A.
    toSeparate->append(family->getId());
}

// The content documents used by families of the new document, by GUID.
kvo::Map<GUIDvalue, ElementId> collectNestedFamilyDocGuids(const ADocument& familyDoc) {
    kvo::Map<GUIDvalue, ElementId> guids;
    for (ElementId id : familyDoc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = familyDoc.getElementAs<FamilyBase>(id);
        // The owner family is the document's own family, not a nested one. Shared families and
        // those that can't be separated are left out too.
        if (isOwnerFamilyBase(family) || family->isShared() || !canFamilyBeSeparated(family, true))
            continue;
        // If two families use the same document, the later one replaces the earlier in the map, so
        // each GUID comes up once.
        if (const FamilyDocument* record = family->getFamilyDocument())
            guids[record->getGUID()] = id;
        else
            A_WARN("Unseparated nested family");
    }
    return guids;
}

// In older documents, types may have values for parameters of their category that their family lacks. The new document
// will have these parameters, so they must be added to the family.
void addParamsOfTypes(Family* family) {
    const ADocument* doc = family->getDocument();
    const Arr<FamilySymbol*> types = getOwnTypes(doc, family->getId());
    // Adds a parameter if the family lacks it and at least one type has a value. The family is
    // asked again for each type, so the value comes from the first type that has one. An empty
    // UNIFORMAT_CODE counts as no value, as in copySymbolParamsToTypeRow().
    for (ElementId id : getCategoryParamsForFamily(family, 2)) {
        const ParamDef* definition = getParamDef(doc, id);
        for (const FamilySymbol* type : types)
            if (ParamStorage value; definition && !family->getDefaultParams()->lookup(id) &&
                                    getParamValue(type, definition, &value) == Err_Success &&
                                    !(id == UNIFORMAT_CODE && value.getStr().isEmpty()))
                family->addUserParam(id, value);
    }
    // Needs the family's list completed by the loop above, because the types are now made to match
    // it. Types that match already aren't opened for writing.
    for (FamilySymbol* type : types) {
        if (type->getParams().areParamsSimilar(*family->getDefaultParams()))
            continue;
        FamilyParams* params = type->getParamsForWrite();
        params->makeParamsSimilar(doc, *family->getDefaultParams());
        for (ElementId id : params->listFamParams(true, true))
            moveParamToFamilyParams(type, params, id);
    }
}

// In older projects, members may depend on a level of the project, for example the wall in which a door family is
// drawn. Such members, and the openings in them, could not be copied, so the family gets its own level at the same
// height.
void replaceProjectLevels(Family* family) {
    ADocument* doc = family->getDocument();
    // Shared by all members, so two members on the same project level also end up on the same new
    // level.
    kvo::Map<ElementId, ElementId> ownLevels;  // by level of the project
    for (ElementId memberId : family->getContents().getIds()) {
        Element* member = doc->getElement(memberId);
        // Nested families and types are left as they are, even if they refer to a level of the
        // project.
        if (!member || asKindOf<FamilyBase>(member) || asKindOf<ElementType>(member))
            continue;
        kvo::Set<ElementId> named;
        collectElementIds(*member, &named);
        bool isOnProjectLevel = false;
        for (ElementId id : named) {
            const auto* level = doc->getElementAs<Level>(id);
            // Levels that already belong to the family need no replacement.
            if (!level || level->getFamilyId() == family->getId())
                continue;
            isOnProjectLevel = true;
            if (ownLevels.contains(id))
                continue;
            // Applies to the elements created while it is in scope, so the new level belongs to
            // the family and not to the project.
            const FamIdSetter ofFamily(doc, family->getId());
            const double height = level->getElevation();
            // The two points differ only in their first coordinate, so the level is horizontal.
            // For a project level at height 12 they are (0, 0, 12) and (30, 0, 12).
            ownLevels[id] = Level::create(doc, ElementId(), level->getTypeId(), {0, 1, 0}, {0, 0, height},
                                          {30, 0, height}, level->getDatumName(),
                                          annotationSetting(doc, AnnotationSetting::LevelAndTextSetting), true)
                                ->getId();
        }
        if (isOnProjectLevel) {
            // Must come before the change to the member. The map holds only levels of the project,
            // so the member's other references stay as they are.
            member->preTouch();
            remapElementIds(member, ownLevels);
        }
    }
}

// Whether members would be lost. Members that refer to elements outside the family are not copied, nor are their
// dependants, and they are deleted from the project afterwards. Slaves and copies in arrays don't count, because they
// are recreated.
bool hasLostMembers(const Family& family, const ADocument& familyDoc, const kvo::Map<ElementId, ElementId>& idMap) {
    const auto isRecreated = [](const Element* member) {
        const auto* type = asKindOf<const FamilySymbol>(member);
        return (type && type->isASlave()) || DLLAccess_Replico::getInstance().getArrayOfCopy(member).isValid();
    };
    const auto& contents = family.getContents();
    // A member counts as lost if the map gives it a valid copy id but the new document has no such
    // element. If 100 is mapped to 7 and 7 doesn't exist there, the result is true. Members
    // without an entry, or with an invalid copy id, don't count.
    return std::any_of(contents.begin(), contents.end(), [&](const auto& entry) {
        const Element* member = family.getDocument()->getElement(entry.first);
        const ElementId* copyId = kvo::find(idMap, entry.first);
        return member && copyId && copyId->isValid() && !familyDoc.getElement(*copyId) && !isRecreated(member);
    });
}

// One run over a set of families. Use a new object for each run, because m_sorted and
// m_pendingGuids carry state from one family to the next.
class Separation {
public:
    Separation(ADocument* doc, bool isForImport, bool rebarShapesOnly)
        : m_doc(doc), m_isForImport(isForImport), m_rebarShapesOnly(rebarShapesOnly) {
        // One scratch project serves all families of the run, as the saver gets it again for each
        // of them.
        m_scratchProject.acceptToOwn(ManageDocTemplates::s_pManageDocTemplates()->createContentDocumentFile(
            DocTemplateSpec(DocTemplateSpec::ScratchProject)));
    }

    // Err_Cancelled if the user cancelled.
    Err exec(const kvo::Set<ElementId>& importedIds) {
        // Has to stay in scope for the whole run, because the documents are saved inside the loop.
        const DocTemplateScope::SavingScope saving = docTemplateScope()->setSavingLoadedFamily();
        const Arr<ElementId> toSeparate = collect(importedIds);
        const ProgressNotifierScope progress(StdMessage(ResourceId("String_Family_UpgradingFamilies", 6431)).getText());
        progress.getProgressNotifier_()->setRange(0, toSeparate.size());
        for (int i = 0; i < toSeparate.size(); ++i) {
            // The user can cancel only between two families, never within one. Families separated
            // before that are already changed, so it takes the transaction around the run to undo
            // them.
            if (!progress.getProgressNotifier_()->setPosition(i)) {
                m_doc->postFailure(new FailureMessage(RegenFailures::UserCancelled));
                return Err_Cancelled;
            }
            // Looked up by id only now, because separating the families before it has removed
            // elements from the project.
            if (auto* family = m_doc->getElementAs<Family>(toSeparate[i]))
                separate(family);
            else
                A_WARN("Where is the Family pointer?");
        }
        FYI::fyiComment(AString::format("Destroying project after separating all families %p", m_scratchProject.ptr()));
        return Err_Success;
    }

private:
    Arr<ElementId> collect(const kvo::Set<ElementId>& importedIds) {
        Arr<ElementId> sorted, toSeparate;
        // The imported ids come in no particular order of nesting, but addNestedFamilies() still
        // puts the nested families first. If sorting fails in the other case, the run goes on with
        // whatever ids were returned.
        if (m_isForImport)
            sorted = Arr<ElementId>(importedIds.begin(), importedIds.end());
        else if (FamilySorter::sort(m_doc, &sorted, true, nullptr) != Err_Success)
            A_WARN("Can't sort families: this should have been resolved in fixFamilyDependencyCycles");
        kvo::Set<ElementId> visited;
        const bool isReported = DebugModes::enableVerboseVQTS && !m_isForImport;
        if (isReported)
            dbgOut().printf("SortingFamiliesForSeparation: Begin\n");
        for (ElementId id : sorted) {
            if (auto* family = m_doc->getElementAs<Family>(id))
                addNestedFamilies(family, &toSeparate, &visited);
            else
                A_WARN(m_isForImport ? "Invalid family" : "Family is missing");
        }
        if (isReported)
            dbgOut().printf("SortingFamiliesForSeparation: End\n");
        // Stays empty for an import, so separate() then treats no family as top-level and stores
        // no GUID lists.
        if (!m_isForImport)
            m_sorted.insert(sorted.begin(), sorted.end());
        return toSeparate;
    }

    // A failure is reported for the family concerned and doesn't stop the run. The result is read
    // from the family with isFamilySeparated(), since attachFamilyDocument() returns nothing.
    void separate(Family* family) {
        FYI::fyiComment("Separating family " + getFamDbgStr(m_doc, family->getId(), true) + " ...");
        if (isFamilySeparated(family)) {
            A_WARN("Family is already separated - skipping.");
            return;
        }
        if (m_rebarShapesOnly && !family->isRebarShape()) {
            A_WARN("Family is not a rebar shape - skipping.");
            return;
        }
        const BlockTimerToJournal timer("Separating family " + getFamDbgStr(m_doc, family->getId(), true));
        // This step and the next two change the family in the project, so they must be finished
        // before the saver copies it.
        recaptureStrayFamilyMembers(m_doc, family);
        replaceProjectLevels(family);
        addParamsOfTypes(family);
        LoadedFamilySaver saver(m_doc, family->getId());
        saver.isSeparating = true;
        Owner<ADocument> familyDoc;
        // The saver must succeed before hasLostMembers() may look into familyDoc. If members would
        // be lost, the new document isn't attached and the family keeps its contents.
        if (saver.exec(m_scratchProject, true, &familyDoc, nullptr) == Err_Success &&
            !hasLostMembers(*family, *familyDoc, saver.getIdMap())) {
            // Has to come before attaching, while this function still holds the document and the
            // family still has its contents.
            fixCrossFamilyReferences(familyDoc.get(), family);
            attachFamilyDocument(family, saver, familyDoc);
        }
        const bool isTopLevel = m_sorted.count(family->getId());
        // Catches all failures at once: the saver's, lost members, and a document that couldn't be
        // attached.
        if (!isFamilySeparated(family)) {
            // Its contents stay in the project, so nothing is lost.
            A_WARN("Failed to separate " + dbgFamilyInfoStrForVQTS(family));
            // Finds the members that refer to elements outside the family, so that the message can
            // name them.
            kvo::Set<ElementId> members;
            collectIllegalMemberRefs(m_doc, family->getId(), &members);
            postMembersReferToOutside(*family, members);
            if (isTopLevel)
                m_pendingGuids.clear();  // these belong to families nested in this one, and are not needed for the next
            return;
        }
        // Nested families were separated earlier, so their GUIDs are already in the list and the
        // family's own comes last.
        m_pendingGuids.append(saver.getGUID());
        if (isTopLevel) {
            // The stored list begins with the family's own document. If A contains B and B
            // contains C, the pending C, B, A become A, B, C.
            std::reverse(m_pendingGuids.begin(), m_pendingGuids.end());
            getOrCreateFamilyMgr(m_doc)->setLoadedFamilyGUIDs(family->getId(), m_pendingGuids);
            m_pendingGuids.clear();
        }
        if (DebugModes::FamSepTestErrorHandling)
            family->markAtomTouched(AtomType::FamilyTypesFinish);
        family->dbgWarnIfNotLoadedFamily();
        if (!family->hasBeenLoadedAfter(FamilyVersionKey::ArrayMemberHistory))
            family->markAtomTouched(AtomType::FamilyContents);
    }

    // A document that isn't in any list belongs to another family, so the nested family needs its own copy.
    void fixCrossFamilyReferences(ADocument* familyDoc, Family* family) {
        // If A and B both use document G, G was created while A was being separated and was
        // cleared from the pending GUIDs with A's list. When B's turn comes, G is no longer
        // pending, so B gets a copy. The GUIDs of copies are appended here and thus precede B's
        // own.
        for (const auto& [guid, nestedId] : collectNestedFamilyDocGuids(*familyDoc)) {
            if (m_pendingGuids.contains(guid))
                continue;
            kvo::Map<ElementId, ElementId> scratch;
            replaceFamContentDocWithACopy(m_doc, familyDoc, familyDoc->getElementAs<FamilyBase>(nestedId), family,
                                          &m_pendingGuids, &scratch);
        }
    }

    ADocument* m_doc;
    bool m_isForImport;
    bool m_rebarShapesOnly;
    ProjectRef m_scratchProject;
    kvo::Set<ElementId> m_sorted;   // top-level families, each with a list of its documents
    Arr<GUIDvalue> m_pendingGuids;  // documents created since the last of these
};

// Only reports problems. The callers return Err_Success whatever is found, as the changes have
// been made by then.
void checkIntegrity(const ADocument* doc) {
    CoreElementUtils::checkCoreElemClosureAllDocs(doc, true);
    CoreElementUtils::validateCommonIdSpace(doc);
    if (hasSeparableNonSparatedFamilies(doc))
        A_WARN("How does the document still contain families that are not separated?");
}

}  // namespace

Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly) {
    const BlockTimerToJournal timer("separateAllLoadedFamilies");
    const EarlierCalls::Whole call(doc);
    if (DebugModes::enableVerboseVQTS)
        debugDumpAllElements(doc, dbgOut());
    std::optional<DebugElemCountData> countBefore;
    // Must be counted before anything changes, to have something to compare with at the end.
    if (isGrowthBySeparationDumped())
        countBefore = debugDumpElemCount(doc);
    // Declared before the transaction, so the group outlives it on every return. A return before
    // the commits leaves both uncommitted, and that is how a cancelled run leaves the document
    // unchanged.
    TransactionGroup group({A_SOURCE, __LINE__}, doc, AString(), true);
    // During loading, this is part of the document's upgrade.
    const auto transaction = doc->isLoading() ? nullptr
                                              : std::make_unique<Transaction>(TransactionIdentity{A_SOURCE, __LINE__},
                                                                              doc, AString("Separate"));
    // Any result other than Err_Success, including Err_Cancelled, ends the function before the
    // commits and the checks.
    if (const Err result = Separation(doc, false, rebarShapesOnly).exec({}))
        return result;
    if (transaction)
        if (const Err result = transaction->commit())
            return result;
    // The transaction has to be committed before the group that encloses it.
    group.commit();
    checkIntegrity(doc);
    if (countBefore)
        debugDumpCompareElemCountData(*countBefore, debugDumpElemCount(doc), dbgOut());
    return Err_Success;
}

Err separateAllLoadedFamiliesForIFCImport(ADocument* doc, const kvo::Set<ElementId>& familyIds) {
    if (familyIds.empty())
        return A_WARNED(Err_InvalidInput, "Invalid arguments to function");
    const EarlierCalls::Whole call(doc);
    // There is no transaction here to undo a cancelled run, so the caller must roll back its own
    // if this returns an error.
    if (const Err result = Separation(doc, true, false).exec(familyIds))
        return result;
    checkIntegrity(doc);
    return Err_Success;
}

// ---- Access for the host ------------------------------------------------------------------------------------------

void DLLAccess_SeparateAllLoadedFamiliesImpl::fixMemberRefs(ADocument* doc) {
    fixIllegalMemberRefsInAllFams(doc, false, false);
}

Err DLLAccess_SeparateAllLoadedFamiliesImpl::sortFamiliesByDependency(ADocument* doc) {
    // The order itself is dropped. What callers need is that the cycles are gone, because
    // collect() only warns if the families can't be sorted.
    Arr<ElementId> sorted;
    return fixFamilyDependencyCycles(doc, &sorted);
}

Err DLLAccess_SeparateAllLoadedFamiliesImpl::separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly) {
    // Without the leading colons this would call the method itself and never return. The same goes
    // for the two methods below that share their name with a free function.
    return ::separateAllLoadedFamilies(doc, rebarShapesOnly);
}

void DLLAccess_SeparateAllLoadedFamiliesImpl::dumpFamilyStructure(ADocument* doc) {
    analyzeAllLoadedFamiliesToContext(doc, dbgOut(true, false, true));
}

bool DLLAccess_SeparateAllLoadedFamiliesImpl::updateFamilyMgrAfterSeparation(ADocument* doc) {
    return ::updateFamilyMgrAfterSeparation(doc);
}

bool DLLAccess_SeparateAllLoadedFamiliesImpl::postCorruptFamilyFailure(ADocument* doc,
                                                                       const kvo::Set<ElementId>& familyIds,
                                                                       const AString& text) {
    return ::postCorruptFamilyFailure(doc, familyIds, text);
}
