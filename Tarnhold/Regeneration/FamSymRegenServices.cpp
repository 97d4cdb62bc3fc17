// These helpers look up family references, check the cuts of in-place families, set index-based
// references aside during remapping, and answer small questions about ids, materials, text
// rotation and host layers. Most of them are stateless and work on what the caller passes in. Two
// pieces act over time: RegenArgsRefRestorer swaps data out of the contributions for as long as it
// lives, and postResetGeomRefHandles queues a callback that finds its elements again by id when it
// runs.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/FamSymRegenServices.h"

#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CompoundStructure.h"

#include <algorithm>
#include <atomic>

// ---- References ----------------------------------------------------------------------------------------------------

int findDummyRefIndexInFamily(ElementId id, const Family* family) {
    // A negative id is turned away before the search, as it would otherwise match a slot holding
    // the same negative id.
    if (!family || id.getInt() < 0)
        return -1;
    const ADocument* doc = family->getDocument();
    // Only an in-place family has a second way to match, through the references of its owner
    // symbol. For other families `owner` stays null and just the dummy ids are compared.
    const FamilySymbol* owner =
        doc && family->isInPlace() ? doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId()) : nullptr;
    // The same index is used for the family's dummy references and the symbol's references, so
    // both must be numbered alike. The lowest matching index wins.
    for (int i = 0; i < family->getNumDummyRefs(); ++i) {
        const FamilyRef* ref = owner ? owner->getFamilyRef(i) : nullptr;
        if (family->getDummyRefId(i) == id || (ref && ref->getRefId() == id))
            return i;
    }
    return -1;
}

// The document must not be null, but the family may be missing: the other overload then returns
// -1.
int findDummyRefIndexInFamily(const ADocument* doc, ElementId id, ElementId familyId) {
    return findDummyRefIndexInFamily(id, doc->getElementAs<Family>(familyId));
}
int DLLAccess_TarnholdImpl::findDummyRefIndexInFamily(const ADocument* doc, ElementId id, ElementId familyId) {
    // The leading :: is needed. Without it the name would resolve to this member, which would call
    // itself without end.
    return ::findDummyRefIndexInFamily(doc, id, familyId);
}

void checkCutRefsAgainstInPlaceParents(const Family* family, const FamilySymbol* type,
                                       const kvo::Set<ElementId>& inPlaceParents) {
    if (!family || !family->isInPlace())
        return;
    const auto check = [&](int refIndex) {
        const FamilyRef* ref = type->getFamilyRef(refIndex);
        if (!ref)
            return;
        // Secondary parents are collected apart from the others and play no part in the check.
        kvo::Set<ElementId> parents, secondary;
        ref->addDeletionParents(nullptr, type->getDocument(), &parents, nullptr, &secondary);
        // One listed parent is enough to pass. A reference that yields no parents at all also
        // warns, because none_of is true for an empty set.
        if (std::none_of(parents.begin(), parents.end(), [&](ElementId id) { return inPlaceParents.contains(id); }))
            A_WARN("Some cut refs are not among the setOfInPlaceTotalParentIds");
    };
    int refIndex = -1;
    for (int i = type->getNumCuts() - 1; i >= 0; --i) {
        type->getCut(i, nullptr, nullptr, &refIndex);
        check(refIndex);
    }
    for (int i = type->getNumComplexCuts() - 1; i >= 0; --i) {
        type->getComplexCutInfo(i, &refIndex, nullptr, nullptr, nullptr, nullptr);
        check(refIndex);
    }
}

// The members start out empty, so the first exchange leaves the contributions without these
// references and the one in the destructor brings them back. The contributions must outlive this
// object.
RegenArgsRefRestorer::RegenArgsRefRestorer(FamSymRegenArgs* args) : m_args(args) { exchange(); }
RegenArgsRefRestorer::~RegenArgsRefRestorer() { exchange(); }

// Swapping is its own inverse, which lets both ends of the lifetime share this method. References
// put into m_refGrefs in between end up here at the second swap and are discarded with this
// object.
void RegenArgsRefRestorer::exchange() {
    std::swap(m_args->m_refGrefs, m_refPlaneRefs);
    m_args->m_handleMgr.partialSwap(&m_handleMgr);
}

// ---- Ids that strict remapping doesn't change ----------------------------------------------------------------------

std::function<bool(ElementId)> isValidInCoreDocument(const ADocument* doc) {
    // The returned function keeps the bare document pointer, so it must not be used after the
    // document is gone. The same goes for isCoreIdOf.
    return [doc](ElementId id) { return doc->getCoreDocument()->isElementValid(id); };
}
std::function<bool(ElementId)> isCoreIdOf(const ADocument* doc) {
    return [doc](ElementId id) { return CoreHelper::isCoreId_(doc, id); };
}

// An empty set has no invalid element and gives false.
bool hasInvalidElement(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) { return !doc->isElementValid(id); });
}

// With face 4 mapped to material 100, the entry (4, 100) agrees and (4, 200) conflicts. The entry
// (5, 200) doesn't conflict, as face 5 is not in the map yet.
bool conflictsWithMaterialMap(const kvo::Map<int, ElementId>& materials, const std::pair<const int, ElementId>& entry) {
    const auto known = materials.find(entry.first);
    return known != materials.end() && known->second != entry.second;
}

// ---- Graphics ------------------------------------------------------------------------------------------------------

void decodeTextRotationMode(TextRotationMode::Enum mode, bool* movesOrigin, bool* rotates, bool* isPerNote,
                            bool* mirrors, bool* staysReadable) {
    using Mode = TextRotationMode;
    // Skips outputs the caller left null. The test for `rotates` below depends on the order of the
    // enumerators; its cast to unsigned turns a negative mode into a large number, which counts as
    // not rotating.
    const auto set = [](bool* flag, bool value) {
        if (flag)
            *flag = value;
    };
    set(movesOrigin, mode != Mode::TRM_NoRotateFixedOrigin);
    set(rotates, static_cast<unsigned>(mode) <= Mode::TRM_RotateAndMirrorKeepReadable);
    set(isPerNote, mode == Mode::PerNote);
    set(mirrors, mode == Mode::TRM_RotateAndMirror || mode == Mode::TRM_RotateAndMirrorKeepReadable);
    set(staysReadable,
        mode == Mode::RotateKeepReadable || mode == Mode::TRM_RotateAndMirrorKeepReadable || mode == Mode::PerNote);
}

void getClosurePlaneOrDefault(const Plane* plane, Plane* out) {
    if (plane)
        out->assign(*plane, false);
    else
        out->setArbitraryPlane({0, 1, 0}, {0, 0, 0});
}

bool hostLayersNeedClosure(const CompoundStructure& structure, bool force, bool forceToo) {
    // Neither of the force flags matters for a host without shell layers: there is nothing outside
    // the core to wrap.
    if (!structure.getNumberOfShellLayers(ShellLayerType::Exterior) &&
        !structure.getNumberOfShellLayers(ShellLayerType::Interior))
        return false;
    return force || forceToo || structure.getOpeningWrapping() != LayerWrapping::None;
}

int paramIdToPreviewTag(ElementId paramId) {
    // The sum is unsigned because signed overflow would be undefined. Id 1 gives 0x40000000 and id
    // -1 gives 0x3FFFFFFE, while ids above 0x40000000 wrap to negative tags. Different ids still
    // get different tags.
    constexpr unsigned kFirstTag = 0x3FFFFFFF;
    return static_cast<int>(static_cast<unsigned>(paramId.getInt()) + kFirstTag);  // wraps round
}

void warnGetBBoxStatusNotHandled() {
    // The exchange sets the flag and returns its old value in one step, so only one thread gets to
    // print even if several arrive together.
    static std::atomic<bool> isSaid{false};
    if (!isSaid.exchange(true))
        dbgOut(5).printf("getBBox status not handled\n");
}

// ---- Failures ------------------------------------------------------------------------------------------------------

void recordFailureTexts(const FailuresAccessor& failures, FailureSeverity::Enum severity, Arr<AString>* texts) {
    // Texts are added after those already in the array, which isn't cleared.
    for (const FailureMessageAccessor& message : failures.getFailureMessages(severity))
        texts->append(message.getDescriptionText());
}

namespace {
// The handles are only known after the family has been regenerated, and its defaults and the instance can't be changed
// until the transaction is complete.
class ResetGeomRefHandlesCB : public AfterExecutionCallback {
public:
    // Keeps the id rather than the pointer, and its own copy of the handles, since both the type
    // and the caller's parameters may have changed or gone by the time the callback runs.
    ResetGeomRefHandlesCB(ElementId typeId, const FamilyParams& handles) : m_symbolId(typeId) {
        m_handleParams.assign(handles);
    }

    Err operator()(ADocument* doc) const override {
        // Each lookup depends on the one before, so a missing type leaves all three pointers null.
        // The chain below then warns about the first thing that is missing.
        FamilySymbol* type = doc->getElementAs<FamilySymbol>(m_symbolId);
        Family* family = type ? type->getSymbolFamily() : nullptr;
        FamilyInstance* instance = type ? doc->getElementAs<FamilyInstance>(type->getOwnerInstanceId()) : nullptr;
        if (!type)
            A_WARN("No symbol");
        else if (!family)
            A_WARN("No family");
        else if (!family->isInPlace())
            A_WARN("Not an inplace family");
        else if (!instance)
            A_WARN("No instance");
        else {
            // The family's defaults and the instance receive the same handles, so that the two
            // agree.
            family->getDefaultParamsForWrite()->assignGeomRefHandles(m_handleParams);
            instance->getInstanceParamsForWrite()->assignGeomRefHandles(m_handleParams);
        }
        // A missing element has only caused a warning and is not reported as an error.
        return Err_Success;
    }

private:
    ElementId m_symbolId;
    FamilyParams m_handleParams;
};
}  // namespace

void postResetGeomRefHandles(FamilySymbol* type, const FamilyParams& handles) {
    type->getDocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new ResetGeomRefHandlesCB(type->getId(), handles)),
        Owner<FailureMessage>(new FailureMessage(FamilyFailures::FailedToBecomeNonParametric)));
    // The type is marked as done when the callback is posted, without waiting for its result.
    type->doneResetGeomRefHandles();
}
