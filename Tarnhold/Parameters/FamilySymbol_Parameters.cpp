// The parameter set of a type as a whole, and the list of parameters it shows. For single values, see
// FamilySymbol_ParamValues.cpp.
#include "Family/Family.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/IsOneOf.h"
#include "Parameters/FamilySymbolParams.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

using namespace FamilySymbolParams;

// Keeps the order of the remaining ids, which matters because the lists are shown in order.
template <class Predicate>
void removeIf(Arr<ElementId>* ids, Predicate&& isUnwanted) {
    ids->erase(std::remove_if(ids->begin(), ids->end(), isUnwanted), ids->end());
}

// Parameters that the family may define but its types never show.
bool isHidden(const FamilySymbol& type, bool isPanel, bool isRailingFamily, ElementId id) {
    // The category tests depend on how the type is used. A window type used as a curtain panel
    // hides WINDOW_HEIGHT and WINDOW_WIDTH, while an ordinary window type shows them.
    const ElementId category = type.getCategoryId();
    if (isPanel && isOneOf(id, kPanelSizes))
        return true;
    if (isPanel && category == OST_Windows)
        return id == WINDOW_HEIGHT || id == WINDOW_WIDTH;
    if (isPanel && category == OST_Doors)
        return id == DOOR_HEIGHT || id == DOOR_WIDTH;
    if (category == OST_PlumbingFixtures)
        return isOneOf(id, kPlumbingConnections);
    if (isRailingFamily && category == OST_StairsRailingBaluster)
        return isOneOf(id, kHiddenOnBalusters);
    return isRailingFamily && category == OST_StairsRailing && isOneOf(id, kHiddenOnRailings);
}

// Copies values that don't affect geometry, so the type needn't be regenerated.
void takeTrivialValues(FamilySymbol* slave, const FamilyParams& params, const kvo::Set<ElementId>& ids) {
    // An id is copied only if it is a type parameter, both sets have it and the values differ. The
    // slave isn't marked as changed, and it isn't even opened for writing if nothing differs.
    // updateSlavesParams calls this before comparing the sets, so trivial differences alone don't
    // lead to a regeneration.
    for (const ElementId id : ids) {
        ParamStorage value, own;
        if (!params.isInstanceParam(id) && !params.getParam_(id, &value) && !slave->getParams().getParam_(id, &own) &&
            own != value)
            slave->getParamsForWrite()->setParam(id, value);
    }
}

}  // namespace

// ---- List of parameters ----------------------------------------------------------------------------------------

Err FamilySymbol::listParams(Arr<ElementId>* ids) const {
    // The steps depend on their order: the type's own parameters come before those of the base
    // class, then unwanted ones are removed, and the fixed groups are added last so that the
    // filter doesn't touch them.
    const Family* family = getSymbolFamily();
    if (family && family->isLightSource() && getCategoryId() == OST_LightingFixtures)
        ids->append(QRZ_LIGHT_PHOTOMETRICS_FAM);
    ids->append(m_pParams->listFamParams(true, false));
    Arr<ElementId> baseIds;
    if (const Err err = InsertableObj::listParams(&baseIds))
        return err;
    // The base class may list parameters that the set has too. They are skipped so that they don't
    // appear twice.
    for (ElementId id : baseIds)
        if (!m_pParams->lookup(id))
            ids->append(id);

    const bool isPanel = isSymbolCurtainWallPanel(this);
    const bool isRailingFamily =
        family && family->isNew2010() && isOneOf(family->getFamilyCategoryId(), kRailingCategories);
    removeIf(ids, [&](ElementId id) { return isHidden(*this, isPanel, isRailingFamily, id); });
    if (family && family->isModel())
        ids->append(std::begin(kClassification), std::end(kClassification));
    if (hasThermalProperties()) {  // last, in a fixed order
        // The family may have put some of these in the list already. They are removed first, so
        // each appears once and at its fixed place.
        removeIf(ids, [](ElementId id) { return isOneOf(id, kThermal); });
        ids->append(std::begin(kThermal), std::end(kThermal));
    }
    return Err_Success;
}

void FamilySymbol::listAllParams(Arr<ElementId>* ids) const {
    // The irrelevant light parameters are removed from a separate list, so ids that the caller
    // already had in `ids` aren't filtered.
    Arr<ElementId> own = m_pParams->listFamParams(true, false);
    removeIf(&own, [&](ElementId id) { return isLumarinParamIrrelevant(getDocument(), *m_pParams, id); });
    ids->append(own);
    InsertableObj::listAllParams(ids);
}

void FamilySymbol::sortParams_(Arr<ElementId>* ids) const {
    // Without a family the order stays as it is.
    if (const Family* family = getSymbolFamily())
        family->sortParams(ids);
}

// ---- The set as a whole ----------------------------------------------------------------------------------------

FamilyParams* FamilySymbol::getParamsForWrite() {
    // The type keeps ownership of the set. The caller has to mark the type as touched if the
    // change matters for its graphics, since nothing is marked here.
    preTouch();
    return m_pParams.get();
}

// Adds parameters that the type doesn't have yet, and marks the type as touched, which
// assignParams leaves to its caller.
void FamilySymbol::setParams(const FamilyParams& params) {
    preTouch();
    m_pParams->setOrAddParams(getDocument(), params);
    markTouchedAfterParamChange();
}

void FamilySymbol::assignParams(const FamilyParams& params, bool all) {
    // A copy is needed because assign overwrites the old values. If `all` is false, the instance
    // values are put back: with a type width of 2 and an instance offset of 5, a source with 3 and
    // 0 gives 3 and 5.
    const FamilyParams before = *m_pParams;
    preTouch();
    m_pParams->assign(params);
    for (int i = 0; !all && i < before.getNumNamedParams(); ++i) {
        ParamStorage value;
        bool isInstance = false;
        const ElementId id = before.getNamedParam(getDocument(), i, &value, &isInstance);
        if (isInstance)
            m_pParams->setParam(id, value);
    }
}

Err FamilySymbol::replaceFamParam(ElementId oldId, ElementId newId) {
    // Held until the method returns, so it covers the replacement in the set and the one made by
    // PEP. The returned error is that of the set.
    const WriteAccess<FamilyParams> access(this, m_pParams);
    const Err err = m_pParams->replaceParamImpl(getDocument(), oldId, newId, &access);
    PEP::replacePropId(this, oldId, newId);
    return err;
}

// Schedules an update of the slaves' values and names before the next regeneration.
void FamilySymbol::scheduleSlaveUpdate() {
    ADocument* doc = getDocument();
    // Slaves have no slaves of their own to update, and a type without a document or a valid id
    // can't be scheduled.
    if (doc && getId().isValid() && !isASlave())
        doc->needsMakeConsistent(getId());
}

void FamilySymbol::setName(const AString& name) {
    // `this` may be the slave that a component uses. It gets its name from its master.
    if (FamilySymbol* master = getMasterSymbol(); master && master != this)
        return master->setName(name);
    // The flag set below makes makeConsistentGivenSet look for duplicate names. The check waits
    // until then, so several types can be renamed first, for example to swap two names.
    InsertableObj::setName(name);
    if (m_partitionSurrogateId.isValid())
        getPartitionHelper()->updateSurrogate(nullptr);
    scheduleSlaveUpdate();
    m_hasNewName = true;
}

// Types are identified by name, so duplicates are reported. Only the first of several new types does the check for the
// family.
void FamilySymbol::checkNewNames(ADocument* doc) const {
    // Remembers which types were checked. If the transaction is rolled back, their flags are set
    // again and the names are checked once more. It holds ids instead of pointers, so types that
    // no longer exist are skipped and repoint has nothing to do.
    struct Checked : UndoItem {
        void exchange(ADocument* in) override {
            for (const ElementId id : types)
                if (auto* type = in->getElementAs<FamilySymbol>(id))
                    type->m_hasNewName = in->getTransactions().isOpen();  // a rollback also drops the message
        }
        void repoint(ADocument*, ADocument*) override {}
        Arr<ElementId> types;
    };
    auto checked = std::make_unique<Checked>();
    Arr<ElementId> ids;
    // Only masters are counted. Slaves have the name of their master and would make every name
    // look taken.
    Family::collectExistingMasterIds(doc, m_familyId, &ids, nullptr, nullptr);
    kvo::Map<AString, int> uses;
    AString name;
    for (ElementId id : ids)
        ++uses[doc->getElementAs<FamilySymbol>(id)->getName(&name)];
    for (ElementId id : ids) {
        auto* type = doc->getElementAs<FamilySymbol>(id);
        // Clearing the flag here keeps the other new types from repeating the check when their
        // turn comes.
        if (!std::exchange(type->m_hasNewName, false))
            continue;
        // Types with a unique name are recorded too, since a rollback can make their check
        // necessary again.
        checked->types.push_back(id);
        // With the names "A", "A" and "B", the count for "A" is 2, so each new type called "A" is
        // reported. An older one with that name isn't.
        if (uses[type->getName(&name)] == 1)
            continue;
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::TypeNameTaken, {id}));
        failure->setMessageString(name);
        doc->postError(std::move(failure));
    }
    // Without a recording there is no later exchange, so the item is dropped.
    if (doc->getTransactions().isRecording())
        doc->getTransactions().record(std::move(checked));
}

void FamilySymbol::updateSlavesParams() {
    Arr<ElementId> slaveIds;
    getSlaveIds(&slaveIds);
    AString name, slaveName;
    getName(&name);
    for (ElementId id : slaveIds) {
        FamilySymbol* slave = getDocument()->getElementAs<FamilySymbol>(id);
        if (!slave)
            continue;
        // Must come before the comparison, which would otherwise find the trivial differences and
        // mark the slave as touched.
        if (const Family* family = getSymbolFamily())
            takeTrivialValues(slave, *m_pParams, family->getTrivialParamIds());
        if (!m_pParams->areParamsEqual(getDocument(), *slave->m_pParams, true)) {
            // With `false` the slave keeps its own instance values.
            slave->assignParams(*m_pParams, false);
            slave->markTouchedAfterParamChange();
        }
        // FamilySymbol::setName would send the name back to the master and never change the slave,
        // so the version of ElementType is called directly.
        if (slave->ElementType::getName(&slaveName) != name)
            slave->ElementType::setName(name);
    }
}

Err FamilySymbol::makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    // The slaves are updated before the base class runs, so it finds them with the new values and
    // names.
    updateSlavesParams();
    if (m_hasNewName && !isASlave())
        checkNewNames(doc);
    return InsertableObj::makeConsistentGivenSet(doc, ids);
}

// Preview tags for the labels of a tag family start at this number.
void FamilySymbol::getPreviewTagsForParam(ElementId paramId, Arr<int>* tags) const {
    // The tag is the first number plus the position of the label: position 0 gives 1073741823 and
    // position 2 gives 1073741825. Several labels can show the same parameter, so the search
    // doesn't stop at the first match.
    constexpr int kFirstPreviewTag = 0x3FFFFFFF;
    for (int i = 0; i < m_labelParamTagInfo.size(); ++i)
        if (m_labelParamTagInfo[i] == paramId)
            tags->append(kFirstPreviewTag + i);
}
