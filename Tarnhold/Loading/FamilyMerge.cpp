// Merges the loaded and the existing version of a family so that the loser's types end up under
// the winner with the winner's parameters. Merge::exec first matches parameters and nested types
// and records the winner's parameters, then moves and converts the types, and last lets old
// elements take over new definitions if the new version wins. The id maps and m_records filled by
// the matching steer all later steps, so their order matters. Elements to be removed are collected
// in m_toDelete for the caller. Two free functions copy type parameters from a table by type name
// and redirect references from loser to winner.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyMerge.h"

#include "Adaptive/FlexGeomFamRef.h"
#include "Annora/DBViewSchedule.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Loading/LostParameters.h"
#include "Loading/NestedTypeMatching.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RemapElemsFamilyUtils.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

// Makes the formulas of the new version refer to the parameters that are kept.
class ResolveEquivRefsRemapper : public FormulaVariableRemapper {
public:
    // The map is held by reference and must outlive the remapper; in addRecord it is a member of
    // the merge.
    explicit ResolveEquivRefsRemapper(const IdMap& map) : m_map(map) {}
    Owner<Expression> remapVariable(const Expression* variable) const override {
        const auto* parameter = asKindOf<const ParameterExpression>(variable);
        // Only a parameter with an entry in the map gets a new expression, anything else yields a
        // null owner. With the entry 35 to 20, a reference to 35 becomes one to 20.
        const ElementId* id = parameter ? kvo::find(m_map, parameter->getParamId()) : nullptr;
        return Owner<Expression>(id ? new ParameterExpression(*id) : nullptr);
    }

private:
    const IdMap& m_map;
};

IdMap invertIdMap(const IdMap& map) {
    IdMap inverse;
    // Values become keys, so the map must be one-to-one, or pairs that share a value shrink to
    // one. The pair 35 to 20 becomes 20 to 35.
    for (const auto& [key, value] : map)
        inverse.emplace(value, key);
    return inverse;
}

// Keeps the caller's arguments as a private base, so that the steps read them like own fields.
// m_loserTypes is still a reference to the caller's array, which must outlive the object. An
// object is good for one exec, because that fills the maps and may then turn them around.
class Merge : FamilyMerge {
public:
    explicit Merge(const FamilyMerge& merge)
        : FamilyMerge(merge),
          m_winner(m_newWins ? m_newFamily : m_oldFamily),
          m_loser(m_newWins ? m_oldFamily : m_newFamily) {}

    void exec() {
        // Matching comes first, while the loser still has its types and neither version's
        // parameters have been converted.
        matchParams();
        // The pairs go from winner to loser, like m_paramPairs at this point.
        matchNestedFamilyTypes(m_doc, m_nestedValues, m_winner, &m_nestedPairs, &m_unmatchedValues);
        if (m_newWins) {
            // If the new version wins, paired old nested types are kept, so the recorded values
            // must name them instead of their new counterparts.
            for (auto& [id, record] : m_records)
                if (const ElementId* old = kvo::find(m_nestedPairs, record.m_value.getElemId()))
                    record.m_value = ParamStorage(*old);
        } else {
            // If the old version wins, the pairs have gone from old to new so far. Turning them
            // around makes both maps go from new to old in either case, as the steps below expect.
            m_paramPairs = invertIdMap(m_paramPairs);
            m_nestedPairs = invertIdMap(m_nestedPairs);
        }
        m_newToOld = m_paramPairs;
        m_newToOld.insert(m_nestedPairs.begin(), m_nestedPairs.end());

        m_doc->preTouchElement(m_loser);
        updateFlexGeomForNewVersion(m_loser, m_winner, m_toDelete);
        moveTypes();
        // Sharing can be turned on here but not off. This precedes the loop because updateType
        // checks the winner's flag before it releases nested types.
        if (!m_winner->isShared() && m_loser->isShared())
            m_winner->setShared(true);
        Arr<ElementId> toOverwrite;
        // Each type is either converted at once or put on toOverwrite for the last step.
        for (ElementId id : m_loserTypes)
            if (auto* type = m_doc->getElementAs<FamilySymbol>(id); A_ASSERT(type))
                updateType(type, &toOverwrite);
        renameInInstances();
        if (m_newWins)
            adoptOldElements();
        // Copying waits until adoptOldElements has remapped the new family's elements to the ids
        // that are kept.
        overwriteTypeParamsFromTable(m_doc, toOverwrite, *m_types);
        // The loser's remaining content is deleted with it, even if its members already refer to the winner.
        for (const auto& [id, index] : m_loser->getContents())
            if (const Element* member = m_doc->getElement(id); member && member->getFamilyId() == m_loser->getId())
                m_toDelete->append(id);
    }
    // Filled by exec; goes from new to old whichever version wins.
    const IdMap& getNewToOld() const { return m_newToOld; }

private:
    // A parameter after the merge, stored by its new id.
    struct ParamRecord {
        // If the new version wins, exec replaces the id of a paired nested type by that of the old
        // one.
        ParamStorage m_value;
        // Null if the parameter has no formula. References to paired parameters already use the
        // ids that are kept.
        Owner<Expression> m_formula;
        bool m_isInstance, m_isReporting;
    };

    void findSameParams();
    void matchParams();
    bool findCounterpart(const FamilyParams& params, ElementId id, ElementId* counterpart) const;
    void matchLoserParam(ElementId id, ElementId winnerId);
    void addNestedValues(const ParamDef* definition);
    void addRecord(const FamilyParams& params, ElementId id);
    void moveTypes();
    void updateType(FamilySymbol* type, Arr<ElementId>* toOverwrite);
    void renameParams(FamilySymbol* type) const;
    void renameInInstances();
    ParamStorage getNewValue(const FamilySymbol& type, ElementId id) const;
    void matchParamsToWinner(FamilySymbol* type, FamilyParams* params);
    void takeOverRecords(FamilySymbol* type, FamilyParams* params);
    void adoptOldElements();
    void adoptOldParamElem(ElementId newId, ElementId oldId);

    Family* m_winner;
    Family* m_loser;
    // Parameters without a counterpart of the same value type in the other version. Converted
    // types gain the first and lose the second.
    Arr<ElementId> m_winnerOnly, m_loserOnly;
    IdMap m_sameParams;  // same element in the documents of both versions, even if renamed; maps both ways
    IdMap m_paramPairs;  // user parameters that exist in both versions; initially from winner to loser
    // Goes from loser to winner. Unlike paired user parameters, these take the winner's id in
    // types and instances.
    IdMap m_renamed;     // other parameters with a different id in the winner
    // The first set is the input of matchNestedFamilyTypes, the second its output: values that
    // matchParamsToWinner replaces by those recorded from the winner.
    IdSet m_nestedValues, m_unmatchedValues;  // of the loser's family type parameters
    // Goes from winner to loser at first, and from new to old once exec has passed the inversion.
    IdMap m_nestedPairs;
    // Keyed by the id that survives: the old one for a pair of user parameters, otherwise the
    // winner's. A loser type can be looked up here only after its ids have been remapped and
    // renamed.
    kvo::Map<ElementId, ParamRecord> m_records;
    IdMap m_newToOld;
};

// ---- Matching parameters -------------------------------------------------------------------------------------------

// If one version was created from the other, elements have the same ids in both documents.
void Merge::findSameParams() {
    const FamilyDocument *before = m_oldFamily->getFamilyDocument(), *now = m_newFamily->getFamilyDocument();
    // The map stays empty in these cases, and matching relies on equal ids and names alone.
    if (!m_isDescendant || !before || !now)
        return;
    for (const auto& [small, oldId] : before->getSmall2BigMap()) {
        const ElementId* newId = kvo::find(now->getSmall2BigMap(), small);
        // Equal ids need no entry, because findCounterpart also tries the id itself. If the small
        // id 12 stands for 500 in the old version and for 900 in the new one, both 500 to 900 and
        // 900 to 500 are entered, so the search works from either side.
        if (newId && *newId != oldId && m_doc->getElementAs<ParamElemFamily>(oldId) &&
            m_doc->getElementAs<ParamElemFamily>(*newId)) {
            m_sameParams[oldId] = *newId;
            m_sameParams[*newId] = oldId;
        }
    }
}

void Merge::matchParams() {
    findSameParams();
    // A copy, so that parameters found only in some rows can be added without changing the loser.
    FamilyParams loserParams = *m_loser->getDefaultParams();
    const FamilyTypeTable& loserTypes = *m_loser->getFamilyTypeTable();
    for (int row = 0; row < loserTypes.size(); ++row)  // some rows have additional parameters
        for (ElementId id : loserTypes[row].m_params.listFamParams(true, true))
            if (ParamStorage value; !loserParams.lookup(id)) {
                loserTypes[row].m_params.getParam(m_doc, id, &value);
                loserParams.addParam(m_doc, id, value, enIgnoreDuplicateNamesWarning::Ignore);
            }
    const FamilyParams& winnerParams = *m_winner->getDefaultParams();
    ElementId counterpart;
    LostParameters lost{.keepsTypeValues = !m_overwritesValues};
    for (ElementId id : loserParams.listFamParams(true, true)) {
        const bool isKept = findCounterpart(winnerParams, id, &counterpart);
        if (isKept)
            matchLoserParam(id, counterpart);
        else
            m_loserOnly.append(id);
        // A lost parameter is reported only if its id has an element in the document. A kept one
        // is reported if it turns from an instance parameter into a type parameter, since
        // instances can then no longer have values of their own.
        if (m_doc->getElement(id) && !isKept)
            lost.missing.insert(id);
        else if (isKept && loserParams.isInstanceParam(id) && !winnerParams.isInstanceParam(counterpart))
            lost.nowOfTypes.insert(id);
    }
    // If the old version wins, the existing family's parameters stay, so no loss is reported.
    if (m_newWins)
        warnOfLostParameters(*m_loser, lost);
    // Runs after all of the loser's parameters are matched, because addRecord needs the complete
    // m_paramPairs to convert formulas.
    for (ElementId id : winnerParams.listFamParams(true, true)) {
        if (!findCounterpart(loserParams, id, &counterpart))
            m_winnerOnly.append(id);
        addRecord(winnerParams, id);
    }
}

// Finds the same element, otherwise one with the same name. The type of value must match, too.
bool Merge::findCounterpart(const FamilyParams& params, ElementId id, ElementId* counterpart) const {
    const ParamDef* definition = getParamDef(m_doc, id);
    if (!A_ASSERT(definition))
        return false;
    *counterpart = id;
    // A name counts only if the parameter found by it isn't already tied to another element. Say
    // old Width, 500, is now called Breadth, 900, and the new version has another Width, 901. Then
    // 500 goes with 900 through m_sameParams, while 901 finds 500 by name but is refused, because
    // 500 has an entry. So 901 is treated as a new parameter.
    if (const ElementId* same = kvo::find(m_sameParams, id); same && params.lookup(*same))
        *counterpart = *same;
    else if (!params.lookup(id) &&
             (!params.lookup(m_doc, definition->getName(), counterpart) || m_sameParams.count(*counterpart)))
        return false;
    // A parameter whose type of value has changed counts as lost in one version and new in the
    // other, so its values aren't carried over. The counterpart is set even then; callers may use
    // it only if the result is true.
    return paramDefToParamType(definition) == paramDefToParamType(getParamDef(m_doc, *counterpart));
}

void Merge::matchLoserParam(ElementId id, ElementId winnerId) {
    if (id != winnerId) {
        // Chooses the map and the direction together. For 20 in the loser and 35 in the winner,
        // two family parameter elements give m_paramPairs[35] = 20; if either is of another kind,
        // the result is m_renamed[20] = 35.
        const bool areOfUsers =
            m_doc->getElementAs<ParamElemFamily>(id) && m_doc->getElementAs<ParamElemFamily>(winnerId);
        (areOfUsers ? m_paramPairs[winnerId] : m_renamed[id]) = areOfUsers ? id : winnerId;
    }
    addNestedValues(getParamDef(m_doc, id));
}

// Types in the project itself remain as chosen by the user.
void Merge::addNestedValues(const ParamDef* definition) {
    const auto* familyType = asKindOf<const ParamDefFamType>(definition);
    if (!familyType)
        return;
    IdSet values;
    ParamDefFamType::addPossibleValues(m_doc, m_loser, familyType->getCategoryId(), &values, false);
    // Only types that belong to the loser are collected, because they need a replacement when the
    // loser goes.
    for (ElementId id : values)
        if (m_doc->getElement(id)->getFamilyId() == m_loser->getId())
            m_nestedValues.insert(id);
}

void Merge::addRecord(const FamilyParams& params, ElementId id) {
    // If the new version wins, a paired parameter is recorded under its old id but still read from
    // the winner by its new one. With the pair 35 to 20, the value of 35 is stored under 20.
    const ElementId* old = m_newWins ? kvo::find(m_paramPairs, id) : nullptr;
    ParamRecord& record = m_records[old ? *old : id];
    params.getParam(m_doc, id, &record.m_value);
    record.m_isInstance = params.isInstanceParam(id);
    record.m_isReporting = params.isReportingParam(id);
    // If the new version wins, m_paramPairs goes from new to old here, which is what the formulas
    // need. An old winner's formulas already have the right ids and are cloned unchanged.
    const ResolveEquivRefsRemapper remapper(m_paramPairs);
    if (const Expression* formula = params.getExpression(id))
        record.m_formula = formula->clone(m_newWins ? &remapper : nullptr);
}

// ---- Types ---------------------------------------------------------------------------------------------------------

void Merge::moveTypes() {
    for (int i = m_loserTypes.size() - 1; i >= 0; --i) {
        auto* type = m_doc->getElementAs<FamilySymbol>(m_loserTypes[i]);
        if (!type)
            continue;
        // A type that belongs to some other family is left where it is.
        if (type->getSymbolFamilyId() != m_loser->getId()) {
            A_WARN("Master is of a different family.");
            continue;
        }
        type->setFamily(m_winner->getId());
        type->markTouchedAfterParamChange();
    }
}

void Merge::updateType(FamilySymbol* type, Arr<ElementId>* toOverwrite) {
    if (type->getSymbolFamilyId() != m_winner->getId())
        A_WARN("Master not of winner family");
    AString name;
    FamilyParams* params = type->getParamsForWrite();
    // The types of a new loser still use new ids, but the old elements are kept. If the new
    // version wins, its loser's types have the old ids already.
    if (!m_newWins)
        remapElementIds(params, FamilyParams::s_GetARunTimeClass(), m_newToOld);
    // If a type called Large exists in both versions and values are overwritten, it only gets its
    // ids renamed here and its parameters from the table later. A type that only the loser has is
    // converted and keeps its values.
    if (m_overwritesValues && m_types->exists(type->getName(&name))) {
        renameParams(type);
        toOverwrite->append(type->getId());
    } else {
        matchParamsToWinner(type, params);
    }
    type->clearHandles();
    // A shared type must not stay inside another family. The document's own family is exempt.
    if (m_winner->isShared() && type->isInAFamily() && type->getFamilyId() != m_doc->getOwnerFamilyId()) {
        if (auto* holder = m_doc->getElementAs<FamilyBase>(type->getFamilyId()))
            holder->releaseIntoHostADoc(type->getId());
        else
            A_WARN("Family gone");
    }
    type->markTouchedAfterParamChange();
}

// Keeps bindings to parameters of the containing family.
void Merge::renameParams(FamilySymbol* type) const {
    for (const auto& [id, winnerId] : m_renamed)
        if (type->getParams().lookup(id))
            type->replaceFamParam(id, winnerId);
}

// Also keeps the instances' own values, for example when a family parameter has become a shared one.
void Merge::renameInInstances() {
    // Avoids a pass over all instances in the document when no id has changed.
    if (m_renamed.empty())
        return;
    for (ElementId instanceId : m_doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        auto* instance = m_doc->getElementAs<FamilyInstance>(instanceId);
        const ElementId familyId = instance->getFamInstFamilyId();
        if (familyId != m_winner->getId() && familyId != m_loser->getId())
            continue;
        if (auto* hidden = m_doc->getElementAs<FamilySymbol>(instance->getComputedSymbolId());
            hidden && hidden->isASlave())
            renameParams(hidden);  // determines which parameters the instance has
        // An instance that already has a value under the winner's id keeps it; replacing the id as
        // well would make two values compete for one parameter.
        for (const auto& [id, winnerId] : m_renamed)
            if (instance->getInstanceParams().lookup(id) && !instance->getInstanceParams().lookup(winnerId))
                instance->replaceInstanceFamParam(id, winnerId);
    }
}

// The value of a new parameter: from the winner's type if it exists there, otherwise from the family.
ParamStorage Merge::getNewValue(const FamilySymbol& type, ElementId id) const {
    ParamStorage value = m_records.at(id).m_value;
    AString name;
    // The first table that has a type of this name decides. If neither has it, the value recorded
    // from the family remains.
    for (const FamilyTypeTable* types : {m_types, m_winner->getFamilyTypeTable()})  // the first may lack some types
        if (int row = -1; types->exists(type.getName(&name), &row)) {
            (*types)[row].m_params.getParam(m_doc, id, &value);
            break;
        }
    // The tables still name new nested types, since this runs before adoptOldElements. The result
    // must name the old ones that are kept.
    const ElementId* nested = m_newWins && value.getStorageType() == StorageTypeEnum::STU_ELEMENTID
                                  ? kvo::find(m_nestedPairs, value.getElemId())
                                  : nullptr;
    return nested ? ParamStorage(*nested) : value;
}

void Merge::matchParamsToWinner(FamilySymbol* type, FamilyParams* params) {
    // Formulas are removed first and set again by takeOverRecords, so that none refers to a
    // parameter that is deleted, added or renamed in between.
    params->clearAllFormulas();
    for (ElementId id : m_loserOnly)
        if (params->lookup(id) && params->deleteParam(id, false) != Err_Success)
            A_WARN("Can't delete old param");
    for (ElementId id : m_winnerOnly)  // their names may belong to parameters that are renamed now
        if (!params->lookup(id) &&
            params->addParam(m_doc, id, getNewValue(*type, id), enIgnoreDuplicateNamesWarning::Ignore) != Err_Success)
            A_WARN("Can't add new param");
    renameParams(type);
    takeOverRecords(type, params);

    const Arr<ElementId> ids = params->listFamParams(true, true);
    for (int i = ids.size() - 1; i >= 0; --i) {
        // A value stored in the type itself is moved to its family parameters, so that the checks
        // below see it.
        ParamStorage own;
        if (type->getParameterStorage(ids[i], &own))
            moveParamToFamilyParams(type, params, ids[i]);
        ParamStorage value;
        params->getParam(m_doc, ids[i], &value);
        // A nested type without a counterpart in the winner can't remain as a value. The record
        // exists for every id in the list, because takeOverRecords has removed parameters without
        // one.
        if (value.getStorageType() == StorageTypeEnum::STU_ELEMENTID && m_unmatchedValues.count(value.getElemId()))
            params->setParam(ids[i], m_records.at(ids[i]).m_value);
    }
    FamilyHelper::onPossibleListParamChange(type, true);
    recalcLightSourceIntensity(m_doc, params, m_winner->getLightSourceDefBits());
    // Formulas are evaluated last, when all values they may read are final. A failure is posted as
    // an error, but the merge goes on with the next type.
    if (params->updateParamsForFormulas(m_doc, ElementId(), type->getSymbolFamilyId(), nullptr) != Err_Success) {
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::FormulasFailedForType));
        failure->setMessageString(type->getFullName());
        m_doc->postError(std::move(failure));
    }
}

// Flags come first, because whether a formula is allowed depends on the flags of all parameters.
void Merge::takeOverRecords(FamilySymbol* type, FamilyParams* params) {
    // Afterwards, each parameter in the type has a record, which matchParamsToWinner relies on.
    for (ElementId id : params->listFamParams(true, true)) {
        const auto record = m_records.find(id);
        if (record == m_records.end()) {
            A_WARN(AString::format("Removing FamParamId %d from %d because it is not in the Family", id.getInt(),
                                   type->getId().getInt()));
            params->deleteParam(id, false);
            continue;
        }
        params->setInstanceParam(id, record->second.m_isInstance);
        params->setReportingParam(id, record->second.m_isReporting);
    }
    for (const auto& [id, record] : m_records)
        if (record.m_formula && params->lookup(id) && params->setExpression(id, record.m_formula) != Err_Success)
            A_WARN("FamilyParams::setFormula() failed");
}

// ---- Elements that are kept ----------------------------------------------------------------------------------------

void Merge::adoptOldElements() {
    // Runs only if the new version wins, so m_paramPairs goes from new to old and m_oldFamily is
    // the loser.
    DBViewSchedule::updateAllNoteblocksOnFamilyReloaded_(m_doc, m_oldFamily->getId(), m_newFamily->getId());
    RemapElemsFamilyUtils::remapAllFamElems(m_doc, m_newFamily, m_paramPairs);
    // The caller's rows need their own remapping only if they exist and aren't simply the new
    // family's table.
    const bool hasOtherTypes =
        m_otherTypes && !m_otherTypes->isEmpty() && m_otherTypes != m_newFamily->getFamilyTypeTable();
    if (hasOtherTypes)
        remapElementIds(m_otherTypes, FamilyTypeTable::s_GetARunTimeClass(), m_paramPairs);
    for (const auto& [newId, oldId] : m_paramPairs)
        adoptOldParamElem(newId, oldId);
    RemapElemsFamilyUtils::swapElemIdsOfSomeNestedFamSyms(m_doc, m_newFamily, hasOtherTypes ? m_otherTypes : nullptr,
                                                          m_nestedPairs, m_toDelete);
    // Components depend on the family of their type, which is a different element now.
    const bool isOtherMaterial = m_newFamily->getStructMaterialType() != m_oldFamily->getStructMaterialType(),
               isOtherCategory = m_newFamily->getFamilyCategoryId() != m_oldFamily->getFamilyCategoryId();
    // Instances of either family are handled. A change of category takes precedence over one of
    // material, so an instance is never both unjoined and rejoined here.
    for (ElementId id : m_doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto* instance = m_doc->getElementAs<FamilyInstance>(id);
        const ElementId familyId = instance->getFamInstFamilyId();
        if (familyId != m_oldFamily->getId() && familyId != m_newFamily->getId())
            continue;
        m_doc->getRegenStepRepository()->onElementParentsChanged(id, m_doc);
        if (isOtherCategory)
            unjoinAfterCategoryChange(*instance);
        else if (isOtherMaterial)
            rejoinAfterMaterialChange(*instance);
    }
    m_newFamily->markAtomTouched(AtomType::FamilyParamsChanged);
    if (isOtherCategory)
        m_newFamily->markAtomTouched(AtomType::FamilyCategory);
}

// The existing element, which others refer to, takes the definition of the new version.
void Merge::adoptOldParamElem(ElementId newId, ElementId oldId) {
    auto* fresh = m_doc->getElementAs<ParamElemFamily>(newId);
    auto* old = m_doc->getElementAs<ParamElemFamily>(oldId);
    addNewElementToFamily(m_doc, m_newFamily, oldId);
    fresh->preTouch();
    old->preTouch();
    // The definition gets the old id before it changes hands, so that it agrees with the element
    // that owns it from then on.
    fresh->getParamDefForWrite()->setId_(oldId);
    old->acquireParamDef(fresh->relinquishParamDef());
    old->setInstanceParam(fresh->isInstanceParam());
    old->setDescription(fresh->getDescription());
    // The definition may refer to other parameters of the new version, which are replaced by their
    // old counterparts too.
    remapElementIds(old, m_paramPairs);
    // The emptied new element is left for the caller to delete.
    m_toDelete->append(newId);
}

}  // namespace

void mergeFamilyTypesAndParams(const FamilyMerge& arguments, kvo::Map<ElementId, ElementId>* newToOld) {
    // Stays in effect until the function returns, and so covers the whole merge.
    const UserChangeSetter byUser(arguments.m_doc, 2);
    Merge merge(arguments);
    merge.exec();
    if (newToOld)
        *newToOld = merge.getNewToOld();
}

void overwriteTypeParamsFromTable(ADocument* doc, const Arr<ElementId>& typeIds, const FamilyTypeTable& types) {
    // Types and rows are matched by name. A type without a row keeps its parameters, and an id
    // without a type is skipped; both only give a warning.
    for (int i = typeIds.size() - 1; i >= 0; --i) {
        auto* type = doc->getElementAs<FamilySymbol>(typeIds[i]);
        AString name;
        int row = -1;
        if (!type || !types.exists(type->getName(&name), &row)) {
            A_WARN(type ? "Should have been here" : "No fam sym");
            continue;
        }
        // Replaces the whole parameter set, not just values, so parameters that the row lacks
        // disappear from the type.
        type->getParamsForWrite()->assign(types[row].m_params);
        FamilyHelper::onPossibleListParamChange(type, true);
        type->markTouchedAfterParamChange();
        type->markAtomTouched(AtomType::TypeParamsAdjusted);  // instances keep their values, but may need another type
    }
}

void substituteFamilyAtRuntime(ADocument* doc, const Family* winner, Family* loser) {
    SubstitutionManager* manager = getOrCreateSubstitutionManager(doc);
    const auto substitute = [&](ElementId from, ElementId to) {
        SubstitutionData& data =
            manager->getSubstitutionDataForEditor(SubstitutionStrategy::Editor, SubstitutionNodeType::Substituted);
        manager->substituteAtRuntime({from}, {to}, nullptr, &data, SubstitutionNodeType::Substituted);
    };
    doc->preTouchElement(loser);
    substitute(loser->getId(), winner->getId());
    // A rebar shape is also referred to by its owner symbol, which therefore needs a substitution
    // of its own.
    if (winner->isRebarShape() && loser->isRebarShape())
        substitute(loser->getOwnerSymbolId(), winner->getOwnerSymbolId());
}
