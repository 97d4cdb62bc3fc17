// Keeps the copies of a shared family, one in each document that nests it, in step with the original. Also handles
// family names.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ForeignElemRef.h"
#include "Parameters/FamDocXCopy.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"

namespace {

using RefMap = kvo::Map<ElementId, ForeignElemRef>;

class FamilyFamilyHelper : public FamilyHelper {
public:
    explicit FamilyFamilyHelper(Family* family) : m_family(family) {}

    bool dontActivateParentSymbols() const override { return true; }
    bool isSharedFamilyRelated() const override { return m_family->isShared(); }
    void updateAfterCopyForFamSave(bool wipesSurrogate) override {
        if (wipesSurrogate)
            m_family->quietlyWipePartitionSurrogateId();
    }
    void addSyncToOriginalParents(Arr<ElementId>* ids) const override {
        if (const FamilyDocument* record = m_family->getFamilyDocument())
            for (const auto& [bigId, smallRef] : record->getBig2SmallMap())
                ids->append(bigId);
    }
    void syncToOriginalElem(const ADocument* source, ElementId sourceId, const RefMap& sourceToHere, ADocument* target,
                            RefMap* newPairs, kvo::Set<ElementId>* coreIds) override {
        const auto* original = source->getElementAs<Family>(sourceId);
        if (!original) {
            A_WARN("Big Family not found.");
            return;
        }
        if (!syncDocumentRecord(original->getFamilyDocument(), sourceToHere))
            return;
        m_family->setName(original->getName());
        if (isAnyParamMissing(source, *original->getDefaultParams(), sourceToHere))
            syncParams(source, original, sourceToHere, target, newPairs, coreIds);
    }

private:
    // Makes both refer to the same content document. False if the two are unrelated families.
    bool syncDocumentRecord(const FamilyDocument* original, const RefMap& sourceToHere) {
        FamilyDocument* record = m_family->getFamilyDocument() ? m_family->getFamilyDocumentFW() : nullptr;
        if (!original || !record)
            return true;
        if (record->getGUID() != original->getGUID())
            return A_WARNED(false, "Families refer to different Content Docs");
        record->setBig2SmallMapFromOriginal(original->getBig2SmallMap(), sourceToHere, {m_family, record}, false);
        if (record->getCoreIds() != original->getCoreIds())
            record->setCoreIds(original->getCoreIds());
        return true;
    }

    bool isAnyParamMissing(const ADocument* source, const FamilyParams& params, const RefMap& sourceToHere) const {
        bool isAnyMissing = false;
        for (int i = 0; i < params.getNumNamedParams(); ++i) {
            const ElementId id = params.getNamedParam(i);
            const ForeignElemRef* here = kvo::find(sourceToHere, id);
            const bool isSameEverywhere = id.getInt() < 0 || CoreHelper::isCoreId_(source, id);
            if ((here || isSameEverywhere) && m_family->getDefaultParams()->lookup(here ? here->id() : id))
                continue;
            isAnyMissing = true;
            if (!here && isSameEverywhere)
                A_WARN("Missing shared or built-in param - this is FINE, but not expected!");
        }
        return isAnyMissing;
    }

    void syncParams(const ADocument* source, const Family* original, const RefMap& sourceToHere, ADocument* target,
                    RefMap* newPairs, kvo::Set<ElementId>* coreIds) {
        kvo::Map<ElementId, ElementId> idMap = ForeignElemRefMapUtil::toIdMap(sourceToHere);
        FamilyParams params = *original->getDefaultParams();
        xCopyParamValueElems(source, params, target, &idMap);
        xCopyExcessFamParams(source, params, target, &idMap, original->getFamilyCategoryId());
        famParamsAddDeletionParentsForSync(sourceToHere, idMap, params, target, newPairs, coreIds);
        ElementIdRemapperStrictOptions options;
        options.setDbgString("FamilyFamilyHelper__syncToOriginalElem");
        options.setSignatureId(FAILED_TO_REMAP_ID_SYNCTOORIGINALELEM);
        options.setIgnoredIds([source](ElementId id) { return CoreHelper::isCoreId_(source, id); });
        remapElementIdsStrict(&params, FamilyParams::s_GetARunTimeClass(), idMap, options);
        m_family->getDefaultParamsForWrite()->assign(params);
    }

    Family* m_family;
};

// The dependencies of a shared family's copy.
class FamilyReplicaDepAdder : public ReplicaElemDepAdder {
public:
    using ReplicaElemDepAdder::ReplicaElemDepAdder;

protected:
    void addAtomsImpl(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms) const override {
        const auto* family = doc->getElementAs<Family>(id);
        if (!A_ASSERT(family) || !family->isShared())
            return;
        for (int type : {AtomType::FamilyParamsChanged, AtomType::FamilyReplica, AtomType::FamilyDocument,
                         AtomType::FamilyCopiedElements, AtomType::FamilyParamAdded, AtomType::ElemName})
            atoms->append(Atom(type, id, -1));
    }
};
const FamilyReplicaDepAdder kReplicaDeps(Family::s_GetARunTimeClass());

// Loaded families are found by name, ignoring case.
class FamilyNamingHelper : public NamingHelper {
public:
    using NamingHelper::NamingHelper;

    Err setName(ADocument*, const AString& name) override {
        if (!isUsable(name))
            return Err_InvalidInput;
        auto* family = static_cast<Family*>(getElement());
        family->setName(name);
        if (const PartitionHelper* helper = family->getPartitionHelper(); helper->needsSurrogate())
            helper->updateSurrogate(nullptr);
        return Err_Success;
    }
    bool isNameUnique(ADocument* doc, const AString& name) const override {
        const FamilyMgr* manager = getFamilyMgr(doc);
        for (int i = 0; manager && i < manager->getNumLoadedFamilies(); ++i) {
            const Family* other = manager->getLoadedFamily(doc, i);
            if (other && other != getElement() && other->getName().compareNoCase(name) == 0)
                return false;
        }
        return true;
    }
};
const HelperImpl::HelperFactory<FamilyNamingHelper, NamingHelper::FactorySlot> kNamingHelpers(
    Family::s_GetARunTimeClass());

}  // namespace

FamilyHelper* Family::getFamilyHelper() {
    if (!m_familyHelper)
        m_familyHelper = std::make_shared<FamilyFamilyHelper>(this);
    return m_familyHelper.get();
}

const FamilyHelper* Family::getFamilyHelper() const { return const_cast<Family*>(this)->getFamilyHelper(); }
