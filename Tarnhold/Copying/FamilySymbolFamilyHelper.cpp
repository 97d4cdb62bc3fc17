// Keeps the copy of a type that is nested in another family in step with the original.
#define A_SOURCE "Elem\\FamilySymbol"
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
#include "TovelDB/Document/ExtensibleStorage.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

namespace {

using RefMap = kvo::Map<ElementId, ForeignElemRef>;

// Works on m_type, the nested copy. The original is looked up in the source document at each sync
// and isn't kept.
class FamilySymbolFamilyHelper : public FamilyHelper {
public:
    explicit FamilySymbolFamilyHelper(FamilySymbol* type) : m_type(type) {}

    void updateAfterCopyForFamSave(bool wipesCompanions) override {
        if (wipesCompanions)
            m_type->quietlyWipePartitionSurrogateAndSlaveTrackerIds();
    }
    // A type without a family counts as not shared.
    bool isSharedFamilyRelated() const override {
        const FamilyBase* family = m_type->getSymbolFamilyBase();
        return family && family->isShared();
    }
    void addSyncToOriginalParents(Arr<ElementId>* ids) const override { ids->append(m_type->getSymbolFamilyId()); }

    // Works on a copy of the original's parameters: the elements that the values refer to are
    // brought into the target, the ids are remapped, and then the result is compared with the
    // type's own parameters. The remapping must come before takeOver, since ids of two documents
    // can't be compared.
    void syncToOriginalElem(const ADocument* source, ElementId sourceId, const RefMap& sourceToHere, ADocument* target,
                            RefMap* newPairs, kvo::Set<ElementId>* coreIds) override {
        const auto* original = source->getElementAs<FamilySymbol>(sourceId);
        if (!original) {
            A_WARN("Big FamSym not found.");
            return;
        }
        kvo::Map<ElementId, ElementId> idMap = ForeignElemRefMapUtil::toIdMap(sourceToHere);
        FamilyParams params = original->getParams();
        // Gets the address of idMap so that elements copied here are added to it; the strict
        // remapping below looks their ids up there.
        xCopyParamValueElems(source, params, target, &idMap);
        famParamsAddDeletionParentsForSync(sourceToHere, idMap, params, target, newPairs, coreIds);
        for (const auto& [bigId, here] : *newPairs)
            if (Element* element = target->getElement(here.id()))
                destroyESEntityCell_(element);
        ElementIdRemapperStrictOptions options;
        options.setDbgString("FamilySymbolFamilyHelper__syncToOriginalElem");
        options.setSignatureId(FAILED_TO_REMAP_ID_SYNCTOORIGINALELEM);
        // Core ids of the source document may be without a counterpart in idMap; they are exempt
        // from the strict check.
        options.setIgnoredIds([source](ElementId id) { return CoreHelper::isCoreId_(source, id); });
        remapElementIdsStrict(&params, FamilyParams::s_GetARunTimeClass(), idMap, options);
        AString name;
        m_type->setName(original->getName(&name));
        takeOver(params, target);
    }

private:
    // Values that aren't used in the family don't affect the type's geometry.
    void takeOver(const FamilyParams& params, const ADocument* doc) {
        const FamilyParams& own = m_type->getParams();
        // If the two sets aren't similar, the type is regenerated in any case, and the loop over
        // the values is skipped.
        bool isRegenerated = !own.areParamsSimilar(params), isAnyOther = isRegenerated;
        for (int i = params.getNumNamedParams() - 1; i >= 0 && !isRegenerated; --i) {
            const ElementId id = params.getNamedParam(i);
            ParamStorage theirs, ours;
            // A value that can't be read on either side isn't counted as a difference.
            if (params.getParam(doc, id, &theirs) != Err_Success || own.getParam(doc, id, &ours) != Err_Success) {
                A_WARN("Failed to get param value.");
                continue;
            }
            if (theirs == ours)
                continue;
            isAnyOther = true;
            const FamilyBase* family = m_type->getSymbolFamilyBase();
            // Without a family, the parameter can't be shown to be trivial, so the type is
            // regenerated. The first such difference ends the loop, as further ones can't change
            // the outcome.
            isRegenerated = !family || !family->isParamIdTrivial(id);
        }
        // If nothing differs, the type is neither touched nor written.
        if (!isAnyOther)
            return;
        // If two values differ and both parameters are trivial, only the Finish atom is touched;
        // one that isn't trivial is enough for the full update.
        if (isRegenerated)
            m_type->markTouchedAfterParamChange();
        else
            m_type->markAtomTouched(AtomType::Finish);
        // Comes last because `own` refers to the parameters that are overwritten here.
        m_type->getParamsForWrite()->assign(params);
    }

    FamilySymbol* m_type;
};

}  // namespace

// Made on first use and kept by the type, so the helper's plain pointer back to the type is
// enough.
FamilyHelper* FamilySymbol::getFamilyHelper() {
    if (!m_familyHelper)
        m_familyHelper = std::make_shared<FamilySymbolFamilyHelper>(this);
    return m_familyHelper.get();
}

const FamilyHelper* FamilySymbol::getFamilyHelper() const { return const_cast<FamilySymbol*>(this)->getFamilyHelper(); }
