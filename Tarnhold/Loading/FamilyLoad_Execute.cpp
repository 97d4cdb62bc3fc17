// The load itself. Nothing is done if the same version is already loaded. Otherwise this is a first load, or a reload
// in which the project's types are transferred to the new version.
#define A_SOURCE "Elem\\FamilyUI"
#include "Adaptive/FlexGeomFamRef.h"
#include "Authoring/FaceHostConverter.h"
#include "Checks/GhostSlaves.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Family/FamilyVersionKey.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Hosting/FacesOfNewFamily.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/DLLAccess_Kernova.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Loading/FamilyFit.h"
#include "Loading/FamilyLoad.h"
#include "Loading/FamilyLoadFailures.h"
#include "Loading/FamilyLookup.h"
#include "Loading/FamilyMerge.h"
#include "Loading/FamilyMoveIn.h"
#include "Loading/FamilyReload.h"
#include "Loading/FamilySaving.h"
#include "Loading/FamilyTransplant.h"
#include "Loading/NestedSharedFamilies.h"
#include "Module/FamilySwitches.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/APICallDepthManager.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Parameters/FamilyParamUtil.h"
#include "Regeneration/ReinforcementCouplerFamilyUtils.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemRecIterTestIdSet.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <optional>

namespace {

// While a family is loaded into a document with an open in-place family, hides that family as the document's owner.
class InPlaceOwnerHidden {
public:
    // The owner is hidden only if it is in-place or ad hoc. For a document with no owner, or an
    // ordinary family document, m_doc stays null and the destructor leaves the document alone.
    explicit InPlaceOwnerHidden(ADocument* doc) {
        const FamilyBase* owner = doc->getOwnerFamilyBase();
        if (!owner || !(owner->isInPlace() || owner->isAdHoc()))
            return;
        m_doc = doc;
        // The id is saved before the owner is cleared, since the destructor has no other way to
        // find the family it must put back.
        m_ownerId = owner->getId();
        doc->setOwnerFamilyId(ElementId(), ElementId(), true);
    }
    ~InPlaceOwnerHidden() {
        if (m_doc)
            m_doc->setOwnerFamilyId(m_ownerId, ElementId(), true);
    }
    // A copy would restore the owner when it went out of scope, while the load was still running.
    InPlaceOwnerHidden(const InPlaceOwnerHidden&) = delete;
    InPlaceOwnerHidden& operator=(const InPlaceOwnerHidden&) = delete;

private:
    ADocument* m_doc = nullptr;
    ElementId m_ownerId;
};

// Carries out one load and is meant to be used once: exec runs the steps in a fixed order, and
// each leaves its findings in fields for later ones. The steps before moveContentIn decide what
// kind of load it is, with m_isUnchanged as the main switch; those after it work on m_loaded,
// which is either the moved family or the earlier one itself.
class FamilyLoad {
public:
    FamilyLoad(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path, LoadFamAuxData* options,
               bool import)
        : m_host(host), m_familyDoc(familyDoc), m_givenName(name), m_path(path), m_options(options), m_import(import) {}

    Err exec();
    // Stays valid after the earlier family has been deleted, so later steps use it, not m_earlier,
    // to tell a reload from a first load.
    ElementId m_earlierId;  // results
    // Set once the content is in the host. It equals m_earlierId if the same version was kept, and
    // stays invalid if exec stops before that point.
    ElementId m_newId;

private:
    bool canBegin();
    bool chooseName();
    void findEarlierFamily();
    bool isAnyTypeMissing() const;
    bool isAnyPartMissing() const;
    bool isAnyPartOfOtherVersion() const;
    bool hasNothingToDo() const;
    bool areValuesWanted();
    bool confirmCatalogValues();
    bool mayReplaceEarlierFamily();
    Err moveContentIn();
    bool chooseTypes();
    bool matchExistingTypes();
    bool unbindMasterTypesForSharedReload();
    bool isDescendant() const;
    void replaceEarlierFamily();
    void makeTypes();
    void makeOnlyType();
    void takeType(FamilySymbol* type);
    void findDefaultTypeOfReload();
    bool settleCategoryDefaults();
    bool makeDefault();
    Err settleInstances();

    bool hasCatalog() const { return m_options && m_options->fileOpenData && m_options->fileOpenData->hasData(); }
    // Without chosen types this reads m_loaded, so it must not be called before
    // mayReplaceEarlierFamily or moveContentIn has set that field.
    const FamilyTypeTable& getTypes() const {
        return m_areTypesChosen ? m_chosenTypes : *m_loaded->getFamilyTypeTable();
    }
    bool isOnlyPartRequested() const { return m_options && m_options->requestedTypesOnly; }
    // Returns false so that a check can post its failure and give up in one statement.
    bool post(const FailureDefinitionId& failure) {
        m_host->postFailure(new FailureMessage(failure));
        return false;
    }
    // If no user interface has shown the reason, it is posted to the document's failures.
    bool refuse(bool isUntold, const AString& name, const StdMessage& reason) {
        if (!isUntold)
            return false;
        Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::DoesNotFit));
        failure->setMessageStrings(name, reason.getText());
        m_host->postFailure(std::move(failure));
        return false;
    }

    ADocument* m_host;
    ADocument* m_familyDoc;
    // This pointer, m_path and m_options are borrowed from the caller and may be null. They must
    // outlive the load.
    const AString* m_givenName;
    const AString* m_path;
    LoadFamAuxData* m_options;
    const bool m_import;
    const bool m_isSilent = APICallDepthManager::isTovelInAPIMode();  // the user can't be asked

    Family* m_incoming = nullptr;  // in its own document; deleted once its content has moved
    AString m_name;
    ElementId m_incomingCategoryId;
    bool m_isIncomingShared = false;
    // Set by findEarlierFamily. areValuesWanted may clear it again to force a full reload when
    // nested shared families differ.
    bool m_isUnchanged = false;      // the host already has this version
    bool m_overwritesValues = true;  // for existing types, if so
    // Points to an element that replaceEarlierFamily deletes, so it must not be read after
    // matchExistingTypes. What later steps need of it is copied into m_earlierId, m_oldCategoryId
    // and m_oldBehavior.
    Family* m_earlier = nullptr;
    ElementId m_oldCategoryId;
    int m_oldBehavior = 0;
    Family* m_loaded = nullptr;
    // Filled by moveContentIn, with the loaded family first. It stays empty if the same version
    // was kept, so the loops over it in settleInstances then do nothing.
    Arr<ElementId> m_withInstances;  // families whose instances must be checked afterwards

    bool m_areTypesChosen = false;  // by a catalogue or the caller; otherwise all types of the family are created
    FamilyTypeTable m_chosenTypes;
    Arr<ElementId> m_existingTypes;
    // Types the project had before the load, by name. It is empty on a first load, which is how
    // makeTypes and findDefaultTypeOfReload need no separate test for that case.
    kvo::Map<AString, ElementId> m_existingByName;
    // Names already created in this load, used to catch a second row with the same name.
    kvo::Set<AString> m_made;
    bool m_isAnyGood = false;
    FamilySymbol* m_goodType = nullptr;  // the first valid one, which becomes the default of its category
};

// Err_Success counts as false in the tests here, so any other value returned by moveContentIn ends
// the load. The order matters: the type table must be settled before the existing types are
// matched with it, and that must happen before makeTypes, which skips the names found.
Err FamilyLoad::exec() {
    if (!canBegin())
        return Err_Failure;
    // Declared after canBegin, so those checks still see the in-place owner. The owner stays
    // hidden until exec returns by whichever path, including the regeneration in settleInstances.
    const InPlaceOwnerHidden hidden(m_host);
    findEarlierFamily();
    // The question in areValuesWanted is asked only if there is nothing else to do. If the answer
    // is no, the load succeeds with m_earlierId set and m_newId invalid.
    if (hasNothingToDo() && !areValuesWanted())
        return Err_Success;
    if (!mayReplaceEarlierFamily())
        return Err_Failure;
    // For an unchanged version no content is moved; mayReplaceEarlierFamily has already pointed
    // m_loaded at the earlier family.
    if (const Err result = m_isUnchanged ? Err_Success : moveContentIn())
        return result;
    m_newId = m_loaded->getId();
    if (m_path)
        m_loaded->setPath(*m_path);
    if (!chooseTypes())
        return Err_Failure;
    renameDuplicateFamParams(m_loaded, false);
    if (m_earlier && !matchExistingTypes())
        return Err_Failure;
    makeTypes();
    // m_isAnyGood covers types that were made or already existed under a name in the table.
    // m_goodType is tested too because matchExistingTypes may have removed all requested rows as
    // already present, leaving makeTypes nothing to count.
    if (!m_isAnyGood && !m_goodType)
        return Err_Failure;
    findDefaultTypeOfReload();
    if (!settleCategoryDefaults())
        return Err_Failure;
    return settleInstances();
}

// ---- Checks before loading -----------------------------------------------------------------------------------------

bool FamilyLoad::canBegin() {
    const int hostUnits = getAUnits(m_host)->getUniversalUnitSystem_();
    const int familyUnits = getAUnits(m_familyDoc)->getUniversalUnitSystem_();
    // The failure names the family's units, not the host's: an imperial host that gets a family in
    // other units reports a metric family.
    if (hostUnits != familyUnits)
        return post(hostUnits == UnitSystem::Imperial ? FamilyLoadFailures::MetricFamily
                                                      : FamilyLoadFailures::ImperialFamily);
    m_incoming = getOwnerFamily(m_familyDoc);
    if (!m_incoming)
        return post(FamilyLoadFailures::NotAFamily);
    if (!m_incoming->getDumpSymName().isEmpty()) {
        const AString name = m_givenName ? *m_givenName : AString(), &type = m_incoming->getDumpSymName();
        // With true the getter returns the function for silent mode. If the function chosen for
        // the current mode is that same one, the user has seen nothing, and refuse posts the
        // reason to the document.
        const auto report = getUIIFunInst_reportUnfixedSymDumpFamily(m_isSilent);
        report(name, type);
        return refuse(report == getUIIFunInst_reportUnfixedSymDumpFamily(true), name,
                      StdMessage(ResourceId("IDS_LOAD_ONE_TYPE"), type));
    }
    // Must come before m_isIncomingShared is read below, or the load would go on as if the family
    // were not shared.
    if (mustBeShared(m_incoming, m_host))
        m_incoming->setShared(true);
    // Copied now because m_incoming is gone once the content has moved, while
    // unbindMasterTypesForSharedReload and settleInstances still need these values.
    m_incomingCategoryId = m_incoming->getFamilyCategoryId();
    m_isIncomingShared = m_incoming->isShared();
    // chooseName must come first, since both checks after it use m_name.
    return chooseName() && !wouldHoldItself(m_host, m_familyDoc, m_name) &&
           checkFamilyCompatibleForLoad(m_incoming, m_host, nullptr, &m_name);
}

// Tries the caller's name, then the family's own name, then the document title. An empty name
// given by the caller counts as none.
bool FamilyLoad::chooseName() {
    m_name = m_givenName ? *m_givenName : AString();
    if (m_name.isEmpty())
        m_name = m_incoming->getName();
    if (m_name.isEmpty())
        m_name = m_familyDoc->getTitle();
    return !m_name.isEmpty() || post(FamilyLoadFailures::NotAFamily);
}

void FamilyLoad::findEarlierFamily() {
    m_familyDoc->endEpisode();  // completes the version if there were changes since the last load
    // A host without a family manager has no loaded families, so this becomes a first load.
    const FamilyMgr* manager = getFamilyMgr(m_host);
    m_earlier = manager ? manager->getLoadedFamilyByName(m_host, m_name) : nullptr;
    if (!m_earlier)
        return;
    m_earlierId = m_earlier->getId();
    // A valid version given by the caller takes precedence over the last finished episode of the
    // family document. That episode can be relied on only because endEpisode was called above.
    const GUIDvalue version =
        m_options && m_options->version.isValid() ? m_options->version : getLatestFinishedEpisodeGUID(m_familyDoc);
    // An invalid version never counts as unchanged, even if the earlier family has none either.
    // The two scans for missing parts come last, so they run only if the versions match.
    m_isUnchanged = version.isValid() && m_earlier->getFamDocGUID() == version &&
                    !m_earlier->isFamilyContentDocCorrupt() && !isAnyTypeMissing() && !isAnyPartMissing();
}

// The user may have deleted some or all types since the version was loaded, or have loaded only those of a catalogue.
bool FamilyLoad::isAnyTypeMissing() const {
    kvo::Map<AString, ElementId> existing;
    Arr<ElementId> ids;
    m_earlier->collectExistingMasterIds(&ids, nullptr, &existing);
    const FamilyTypeTable& types = *m_incoming->getFamilyTypeTable();
    if (hasCatalog() || isOnlyPartRequested())
        return false;  // the requested types are created in any case
    // A family without rows gets a single type from makeOnlyType, so nothing is missing as long as
    // the project has any type of it.
    if (types.isEmpty())
        return existing.empty();
    const AString defaultName = AString::loadStr({"IDS_DEFAULT_FAM_TYPE_NAME", 38741});
    // A row with the default type name is looked up under the family's name. For a family "Chair"
    // with rows "Large" and the default name, the project must have "Large" and "Chair"; if either
    // is absent, the version isn't treated as unchanged.
    for (int row = 0; row < types.size(); ++row)
        if (!existing.count(types[row].m_name == defaultName ? m_name : types[row].m_name))
            return true;
    return false;
}

// Compares shared nested families with those of the same name in the host. One that the host lacks
// doesn't count here. The manager can't be null, because this runs only after findEarlierFamily
// has found a family through it.
bool FamilyLoad::isAnyPartOfOtherVersion() const {
    const std::vector<ElementId> ids = m_familyDoc->getElementTable().getIds(Family::s_GetARunTimeClass());
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const auto* part = m_familyDoc->getElementAs<Family>(id);
        const Family* there = part->isShared() && part != m_incoming
                                  ? getFamilyMgr(m_host)->getLoadedFamilyByName(m_host, part->getName())
                                  : nullptr;
        return there && there->getFamDocGUID() != part->getFamDocGUID();
    });
}

// Checks for missing types of shared nested families.
bool FamilyLoad::isAnyPartMissing() const {
    // Goes through the placed instances, not the nested families, so a nested type that is never
    // placed doesn't force a reload. A shared family or type absent from the host does.
    for (ElementId id : m_familyDoc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const FamilySymbol* type = m_familyDoc->getElementAs<FamilyInstance>(id)->getMasterFamilySymbol();
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        if (!family || !family->isShared())
            continue;
        AString name;
        const Family* there = getFamilyMgr(m_host)->getLoadedFamilyByName(m_host, family->getName());
        if (!there || !getFamSymByName(m_host, there->getId(), type->getName(&name), false))
            return true;
    }
    return false;
}

// A catalogue or requested types may add types even to an unchanged family, so those loads go on.
bool FamilyLoad::hasNothingToDo() const {
    return m_isUnchanged && !hasCatalog() && (!m_options || m_options->getNumRquestedTypes() == 0);
}

// If the user kept the project's values, the same version may be loaded to replace them. The same applies to nested
// families.
bool FamilyLoad::areValuesWanted() {
    // reloadAnswer is used for input and output here: it is set to true before the question, and
    // if it is still true afterwards, the question wasn't put and the former value is restored.
    const bool keptParts = m_options && m_options->reloadAnswer;
    if (m_options) {
        m_options->existingFamilyInUse = isFamInUse(m_host, m_earlier) ? m_earlierId : ElementId();
        m_options->reloadAnswer = true;
    }
    bool overwritesValues = false;
    const bool isWanted = confirmFamilyReloadAndHandleResponse(&overwritesValues, m_options, m_name, nullptr);
    // If the user did answer and nested shared families differ in version, the load becomes a full
    // reload, since keeping the outer family would leave the nested ones as they are.
    if (m_options && m_options->reloadAnswer)
        m_options->reloadAnswer = keptParts;  // the user wasn't asked about the file's values
    else if (isWanted && m_options && isAnyPartOfOtherVersion())
        m_isUnchanged = false;
    // Agreeing is not enough by itself. If the user keeps the project's values and no nested
    // family differs, there is still nothing to do and exec ends with success.
    return isWanted && (overwritesValues || !m_isUnchanged);
}

// The catalogue may have been edited since the last load, so its values are used unless the user declines.
bool FamilyLoad::confirmCatalogValues() {
    // m_options needs no test, as this is called only if hasCatalog is true. Declining the values
    // still lets new catalogue types be created, because m_overwritesValues affects existing ones
    // alone; a false result ends the load.
    m_options->existingFamilyInUse = isFamInUse(m_host, m_earlier) ? m_earlierId : ElementId();
    return confirmFamilyReloadAndHandleResponse(&m_overwritesValues, m_options, m_name, nullptr);
}

bool FamilyLoad::mayReplaceEarlierFamily() {
    if (!m_earlier)
        return true;
    if (m_earlier->isInPlace() || m_earlier->isAdHoc()) {
        const auto report = getUIIFunInst_reportNoReloadOfInplaceFam(m_isSilent);
        report();
        return refuse(report == getUIIFunInst_reportNoReloadOfInplaceFam(true), m_name,
                      StdMessage(ResourceId("IDS_RELOAD_DRAWN_IN_PLACE")));
    }
    // Saved while the earlier family still exists. settleCategoryDefaults and settleInstances
    // compare these with the new values after it has been deleted.
    m_oldCategoryId = m_earlier->getFamilyCategoryId();
    m_oldBehavior = m_earlier->behaviorType();
    // The existing family serves as the loaded one, so the later steps add types to it and never
    // reach replaceEarlierFamily.
    if (m_isUnchanged) {
        m_loaded = m_earlier;
        return !hasCatalog() || confirmCatalogValues();
    }
    // A tag family can be replaced with any other tag family.
    const bool isTag =
        isTagCategory(m_incomingCategoryId) && getCategoryInfo(m_host, getCategoryForTag(m_incomingCategoryId));
    // For a tag family the in-use argument is false even if it has instances, so that use in the
    // project doesn't stand in the way of another tag category.
    return canReloadFamily(m_host, m_earlier, !isTag && isFamInUse(m_host, m_earlier), m_incoming, m_options, nullptr);
}

// ---- Content -------------------------------------------------------------------------------------------------------

Err FamilyLoad::moveContentIn() {
    // A reload passes on the version recorded at the first load, so repeated reloads don't change
    // it.
    const int initialVersion =
        m_earlier ? m_earlier->getAppVersionAtInitialLoadFam() : int(FamilyVersionKey::FirstLoad);
    FamilyMoveIn move{m_host, m_familyDoc,    m_options ? m_options->version : GUIDvalue(),
                      m_name, initialVersion, m_import};
    if (const Err result = moveFamilyContentIntoHost(&move))
        return result;
    // The family is looked up in the host by the id the move has filled in; m_incoming must not be
    // used from here on.
    m_loaded = m_host->getElementAs<Family>(move.m_familyId);
    if (!A_ASSERT(m_loaded))
        return Err_Failure;
    m_loaded->setHasTypesFromCatalog(m_earlier && m_earlier->hasTypesFromCatalog());
    m_loaded->setName(m_name);
    // Added before the merge, which may append nested families to the same list.
    m_withInstances.append(m_loaded->getId());
    if (mergeNestedSharedFamilies(m_host, m_loaded, move.m_numElements, m_options, &m_withInstances) != Err_Success ||
        !updateDimRelatedStuff(m_loaded))
        return Err_Failure;
    CoreElementUtils::checkCoreConsistency(m_host);
    // Set after the last step that can fail, so the caller can tell that the content really was
    // copied.
    if (m_options)
        m_options->isCopied = true;
    return Err_Success;
}

// ---- Selecting the types -------------------------------------------------------------------------------------------

// False if a requested type doesn't exist in the family.
bool FamilyLoad::chooseTypes() {
    // A catalogue takes precedence over requested types. With neither, m_areTypesChosen stays
    // false and getTypes returns the family's own table.
    if (hasCatalog()) {
        makeTypeTableFromCatalog(m_host, *m_options->fileOpenData, m_isSilent, m_loaded, &m_chosenTypes);
    } else if (isOnlyPartRequested()) {
        const FamilyTypeTable& types = *m_loaded->getFamilyTypeTable();
        for (int row = 0; row < types.size(); ++row)
            if (m_options->isRequested(types[row].m_name))
                m_chosenTypes.appendOne(types[row]);
        // Compares counts to notice requested names that matched no row: with three requested and
        // two found, the load is refused. No user interface has reported this, hence the true.
        if (m_options->getNumRquestedTypes() > 0 && m_options->getNumRquestedTypes() != m_chosenTypes.size())
            return refuse(true, m_name, StdMessage(ResourceId("IDS_LOAD_TYPES_MISSING")));
    } else {
        return true;
    }
    m_areTypesChosen = true;
    return true;
}

// Handles the project's types in one of three ways: a new version replaces the family and merges
// its types, a partial request for the same version drops the rows that exist, and otherwise the
// existing types may take the table's values. The types must be collected before any of this
// changes them.
bool FamilyLoad::matchExistingTypes() {
    renameDuplicateFamParams(m_earlier, false);
    m_earlier->collectExistingMasterIds(&m_existingTypes, nullptr, &m_existingByName);
    if (!unbindMasterTypesForSharedReload())
        return false;
    if (!m_isUnchanged) {
        replaceEarlierFamily();
    } else if (isOnlyPartRequested()) {
        // Runs backwards so that removing a row doesn't shift those still to be visited. Rows
        // removed here keep their project values, and makeTypes then creates the rest.
        for (int row = m_chosenTypes.size() - 1; row >= 0; --row) {
            const ElementId* id = kvo::find(m_existingByName, m_chosenTypes[row].m_name);
            if (!id)
                continue;
            // Without this, a request for types that all exist already would leave nothing marked
            // as good, and exec would report a failure.
            if (!m_goodType)
                m_goodType = m_host->getElementAs<FamilySymbol>(*id);
            m_chosenTypes.remove(row);
        }
    } else if (m_overwritesValues) {
        // Only types found both in the project and in the table are overwritten. With A, B and C
        // in the project and A, C and D in the table, A and C get new values, B is left alone, and
        // makeTypes creates D later.
        Arr<ElementId> ids;
        for (const auto& [name, id] : m_existingByName)
            if (getTypes().exists(name))
                ids.append(id);
        overwriteTypeParamsFromTable(m_host, ids, getTypes());
    }
    return true;
}

// A family that becomes shared is independent: its types are no longer driven by the containing family.
bool FamilyLoad::unbindMasterTypesForSharedReload() {
    // Applies only when a family that wasn't shared becomes shared and the host itself has an
    // owner family, whose parameters could drive the types.
    if (m_earlier->isShared() || !m_isIncomingShared || !m_host->getOwnerFamilyId().isValid())
        return true;
    bool isConfirmed = false;
    for (int i = m_existingTypes.size() - 1; i >= 0; --i) {
        auto* type = m_host->getElementAs<FamilySymbol>(m_existingTypes[i]);
        if (!type) {
            A_WARN("Master is gone");
            continue;
        }
        if (!PEP::isBoundAny(type))
            continue;
        // The user is asked once, at the first bound type. Since no binding is cleared before
        // that, a refusal ends the load with all of them intact.
        if (!isConfirmed && !getUIIFunInst_confirmFixSharedMasterSymsCannotBeDriven(m_isSilent)(m_earlier->getName()))
            return false;
        isConfirmed = true;
        PEP::clearBindings(type);
    }
    return true;
}

// Whether the file is based on the loaded version.
bool FamilyLoad::isDescendant() const {
    // One matching episode anywhere in the file's history is enough, so the file may be several
    // versions ahead. An earlier family without a valid version gives false.
    const GUIDvalue& version = m_earlier->getFamDocGUID();
    const auto& episodes = DocumentHistoryAccess(m_familyDoc)->getEpisodes();
    return version.isValid() && std::any_of(episodes.begin(), episodes.end(),
                                            [&](const Episode& episode) { return episode.guid() == version; });
}

void FamilyLoad::replaceEarlierFamily() {
    Arr<ElementId> toDelete;
    // This must run while both families exist, since it is given the earlier types and the new
    // table together. The list of elements to delete is passed in so that everything goes in one
    // call at the end.
    mergeFamilyTypesAndParams({m_host, m_loaded, m_earlier, m_existingTypes, &getTypes(), &m_chosenTypes, true,
                               s_bOverwriteValuesOfLoadedFamily, &toDelete, isDescendant()});
    if (m_earlier->isRebarShape() && m_earlier->getOwnerSymbolId().isValid())
        toDelete.append(m_earlier->getOwnerSymbolId());  // its bars use the new one
    // Must precede the deletion below, which also removes children: whatever still depended on the
    // earlier family would be deleted with it.
    substituteFamilyAtRuntime(m_host, m_loaded, m_earlier);
    if (m_loaded->getFamilyDocument())
        m_loaded->getFamilyDocumentFW()->clearSmall2BigMap();
    toDelete.append(m_earlierId);
    // From here on m_earlier points to a deleted element.
    m_host->deleteElementsAndChildren(toDelete);
}

// ---- Creating types ------------------------------------------------------------------------------------------------

void FamilyLoad::makeTypes() {
    const FamilyTypeTable& types = getTypes();
    if (types.isEmpty()) {
        makeOnlyType();
        return;
    }
    for (int row = 0; row < types.size(); ++row) {
        const FamilyTypePair& pair = types[row];
        // An existing type counts as good without being made again; its values were settled in
        // matchExistingTypes.
        if (m_existingByName.count(pair.m_name)) {
            m_isAnyGood = true;
        } else if (m_made.insert(pair.m_name).second) {
            takeType(createNamedFamilySymbol(m_loaded, pair));
        } else {
            // The first row with a name wins and later ones are reported without stopping the
            // load. With rows A, B and A, two types are made and the third row posts a failure
            // naming the family and A.
            Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::DuplicateTypeName));
            failure->setMessageString(m_loaded->getName() + " : " + pair.m_name);
            m_host->postFailure(std::move(failure));
        }
    }
}

void FamilyLoad::makeOnlyType() {
    // A partial request must not produce a type nobody asked for, so an empty table is left as it
    // is in that case.
    if (isOnlyPartRequested() || m_existingByName.count(m_loaded->getName()))
        return;
    if (!hasCatalog())  // all rows of a catalogue may have been refused, which the user has been told
        A_WARN("Obsolete path");
    FamilySymbol* type = m_loaded->createSymbol();
    AString name;
    m_loaded->getDefaultSymbolName(&name, m_host);
    type->setName(name);
    takeType(type);
}

// Adds the type to the host before anything that needs the document. A type that fails the coupler
// check is not counted as good and can't become the default.
void FamilyLoad::takeType(FamilySymbol* type) {
    m_host->addSymbol(type, ElementId());
    type->attachFamilySlaveTrackerIfNeeded(m_host);
    if (type->canDeactivate())
        type->setActive(false, nullptr);  // until it is used
    type->markTouchedAfterParamChange();
    if (!validateCouplerSymbolParams(*type, true))
        return;
    m_isAnyGood = true;
    if (!m_goodType)
        m_goodType = type;
}

// ---- Defaults ------------------------------------------------------------------------------------------------------

// The first type by name; the merge may have recreated it.
void FamilyLoad::findDefaultTypeOfReload() {
    if (m_existingByName.empty())
        return;
    // Replaces whatever makeTypes or matchExistingTypes had picked, so on a reload a type the
    // project already had is preferred to a newly created one.
    m_goodType = m_host->getElementAs<FamilySymbol>(m_existingByName.begin()->second);
    if (!m_goodType)
        A_WARN("Still no valid symbol");
}

bool FamilyLoad::settleCategoryDefaults() {
    SymbolIdMgr* defaults = getSymbolIdMgrForWrite(m_host);
    const ElementId categoryId = m_loaded->getFamilyCategoryId();
    if (categoryId.isValid()) {
        // Tests the id, because m_earlier itself may have been deleted by now.
        const bool isFirstLoad = !m_earlierId.isValid();
        bool isAdopted = false;
        // When a reload moves the family to another category, the default type of the old category
        // is looked up. It is adopted as the good type only if the load has produced none.
        if (!isFirstLoad && m_oldCategoryId.isValid() && m_oldCategoryId != categoryId) {
            const ElementId formerId = defaults->getDefFamilySymId(m_oldCategoryId);
            if (formerId.isValid())
                defaults->replaceDefSystemSymIds({formerId});
            if (formerId.isValid() && !m_goodType) {
                m_goodType = m_host->getElementAs<FamilySymbol>(formerId);
                isAdopted = true;
            }
        }
        // A reload normally leaves the category's current default alone, so the user's choice
        // survives. A default is set on a first load with a good type, for an adopted type, or if
        // the category has none.
        const bool isWanted =
            (isFirstLoad && m_goodType) || isAdopted || !defaults->getDefFamilySymId(categoryId).isValid();
        if (isWanted && !isOnlyPartRequested() && !makeDefault())
            return false;
    }
    // The caller gets a type id even if no default was set above, for example after a partial
    // request; without a good type it is the category's current default.
    if (m_options)
        m_options->defaultTypeId = m_goodType ? m_goodType->getId() : defaults->getDefFamilySymId(categoryId);
    return true;
}

bool FamilyLoad::makeDefault() {
    if (!m_goodType)
        return A_WARNED(false, "Should have had a valid symbol by now!");
    SymbolIdMgr* defaults = getSymbolIdMgrForWrite(m_host);
    defaults->clearUniqueParamSet();
    const ElementId typeId = m_goodType->getId();
    const ElementId categoryId = m_loaded->isCurtainPanel() ? OST_CurtainWallPanels : m_loaded->getFamilyCategoryId();
    bool hasPoints = false;
    // An adaptive component whose category isn't allowed for such families doesn't become a
    // general default. Only one with points, used as a curtain panel, is set for its category, and
    // the match groups below are skipped.
    if (isLoadedFamilyAdaptiveComponent(m_loaded, &hasPoints, nullptr) &&
        !allowCategoryForNew2010Families(m_host, categoryId)) {
        if (hasPoints && categoryId == OST_CurtainWallPanels)
            defaults->setDefFamilySymId(categoryId, typeId);
        return true;
    }
    const ElemRecAccess record(m_host, typeId);
    const auto matches = [&](ElementId groupId) { return symbolMatchesFamCategory(m_host, groupId, record, false); };
    defaults->setDefFamilySymId(categoryId, typeId);
    defaults->setDefFamilySymId(OST_MatchAll, typeId);
    // The first matching group ends the search: a type that fits both model and detail becomes the
    // default for model alone. The site component group is tested separately and can be set in
    // addition.
    for (ElementId groupId : {OST_MatchModel, OST_MatchDetail, OST_MatchAnnotation})
        if (matches(groupId)) {
            defaults->setDefFamilySymId(groupId, typeId);
            break;
        }
    if (matches(OST_MatchSiteComponent))
        defaults->setDefFamilySymId(OST_MatchSiteComponent, typeId);
    return true;
}

// ---- Instances -----------------------------------------------------------------------------------------------------

Err FamilyLoad::settleInstances() {
    m_loaded->makeConsistent(m_host);
    Arr<ElementId> instances;
    collectFamilyInstanceIds(m_host, m_newId, &instances);
    // Taken before instances of nested families are added, so the warning during an upgrade
    // concerns the loaded family alone.
    const bool isInUse = !instances.empty();
    for (ElementId familyId : m_withInstances)  // the load may include other versions of shared nested families
        if (familyId != m_newId)
            collectFamilyInstanceIds(m_host, familyId, &instances);
    kvo::Set<ElementId> dependants;
    for (ElementId id : instances) {
        addPointStepsToRegen(m_host->getElementAs<FamilyInstance>(id));
        m_host->getRegenStepRepository()->onElementParentsChanged(id, m_host);  // they now depend on another family
    }
    // A separate loop, so that children are collected after all instances have been registered
    // with their changed parents.
    for (ElementId id : instances)
        for (ElementId child : ElemDepFunctions::getChildren(m_host, id))
            dependants.insert(child);
    // Held until the function returns, and so through the regeneration and the repairs below.
    const Owner<AObject> kept = DLLAccess_Kernova::getInstance().keepDependents(m_host, dependants);
    if (!m_host->isLoading())
        for (ElementId id : instances)
            moveInstancesToNewFaces(*m_host->getElementAs<FamilyInstance>(id), true);

    if (m_host->isLoading()) {  // the loading document will be regenerated at the end
        if (isInUse && !(m_options && m_options->instancesExpected))
            A_WARN("Family loaded during upgrade has instances.");
        return Err_Success;
    }
    // Created before the regeneration and executed after it, even if the regeneration fails, so
    // the two calls must stay on either side of it.
    FamilyConnectionRepair connections(m_host, m_withInstances);
    Err result = m_host->regenerate(RegenerateOptions("AddFamilyToDocument::execute"));
    // The old and new category and behavior are passed so that the repair can tell what changed.
    // On a first load the old category is invalid.
    if (result == Err_Success)
        result = repairFamilyInstances(m_host, m_newId, m_oldCategoryId, m_incomingCategoryId, m_oldBehavior,
                                       m_loaded->behaviorType());
    connections.exec();
    for (int i = m_withInstances.size() - 1; i >= 0; --i)
        checkAndRepairGhostSlavesInFamily(m_host, m_withInstances[i]);
    if (m_import)
        return Err_Success;
    if (m_loaded->isRebarShape())
        DLLAccess_Ferrox::getInstance().onRebarShapeFamilyLoaded(m_host, m_newId);
    if (DebugModes::MakeFamilyFaceHostBased) {
        const Err converted = FamilyUtils::convertFamilyToFaceHostBased_(m_host, m_newId);
        // Not applicable is an accepted outcome, so the result of the regeneration and repair is
        // returned instead.
        if (converted == Err_Success || converted == Err_NotApplicable)  // most families need no host
            return result;
        A_WARN("convertFamilyToFaceHostBased failed; please check routine.");
        return converted;
    }
    return result;
}

}  // namespace

// The new type isn't part of a document yet; the caller has to pass it to addSymbol. Name and
// parameters are set before that.
FamilySymbol* createNamedFamilySymbol(const Family* family, const FamilyTypePair& row) {
    FamilySymbol* type = family->createSymbol();
    type->setName(row.m_name);
    type->setParams(row.m_params);
    return type;
}

// Tries out a row without leaving a trace: the type is made and regenerated inside a transaction
// that is always rolled back, and the outcome is returned through isMade.
bool tryFamilySymbol(ADocument* host, const Family* family, const FamilyTypePair& row,
                     const std::function<void(const FamilySymbol&)>& look) {
    bool isMade = false;
    host->getTransactions().tryOrRollBack([&] {
        // Sets the host's existing failures aside for the trial, so the error test below reflects
        // this type and not earlier problems.
        const DocFailures::SetAside alone(*host->getFailures());
        FamilySymbol* type = createNamedFamilySymbol(family, row);
        const kvo::Set<ElementId> ids{host->addSymbol(type, ElementId())};
        // Limits the regeneration to the new type, so that the rest of the project is not
        // regenerated for a trial.
        const ElemRecIterTestIdSet itself(ids);
        type->setActive(true, host);
        type->markTouchedAfterParamChange();
        isMade = host->regenerate(RegenerateOptions("tryFamilySymbol"), &itself) == Err_Success &&
                 !host->getFailures()->isAnyErrorLeft();
        // The callback must copy what it needs, as the type no longer exists after the rollback.
        if (isMade && look)
            look(*type);
        // Returned even on success, because this is what triggers the rollback.
        return Err_Failure;
    });
    return isMade;
}

// The family document is modified during the load without its own transaction.
Err AddFamilyToDocument::execute(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                                 ElementId* earlierFamilyId, ElementId* newFamilyId, LoadFamAuxData* options,
                                 bool import) {
    if (host == familyDoc) {
        // The result isn't used, since loading a document into itself is refused either way.
        wouldHoldItself(host, familyDoc, name ? *name : host->getTitle());
        return Err_Failure;
    }
    const EarlierCalls::Whole call(host);
    // Covers the whole load, including the changes exec makes to the family document, and ends on
    // return.
    const ADocument::LoadingScope loading(familyDoc);
    if (options)
        options->isReset = false;
    FamilyLoad load(host, familyDoc, name, path, options, import);
    const Err result = load.exec();
    // Written whatever the result, so it also tells the caller of an earlier family when the load
    // failed. It is invalid if none was found.
    if (earlierFamilyId)
        *earlierFamilyId = load.m_earlierId;
    // Written only if valid, so the caller's value is left alone when nothing was loaded. It may
    // also be set when a step after the move failed, so callers must check the returned result
    // first.
    if (newFamilyId && load.m_newId.isValid())
        *newFamilyId = load.m_newId;
    return result;
}
