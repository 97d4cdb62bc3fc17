// Upgrades slaves, their masters, and the surrogates of types and families.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Regeneration/FamilySymbolTracking.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Families/Surrogate.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"
#include "Types/HiddenTypes.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/UnusedTypes.h"
#include "Wallix/HostObj.h"

// ---- Slaves --------------------------------------------------------------------------------------------------------

static const Upgrade kDeleteUnused("DeleteChildlessSlaveFamSyms", 426, [](ADocument& doc) {
    // The ids are gathered first and deleted together, so that the walk over the types doesn't
    // meet elements that are disappearing.
    Arr<ElementId> unused;
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->isASlave() && !isHiddenTypeInUse(*type))
            unused.append(type->getId());
    doc.deleteElementsAndChildren(unused);
});

static const Upgrade kDeleteDeviant(
    "DeleteDeviantSlaveFamSyms", ReleaseVersion::Release7, "8c1b8b2b-3e5d-4809-a0f7-6f26e6bd17db", [](ADocument& doc) {
        Arr<ElementId> deviant;
        for (const FamilySymbol* type : getAll<FamilySymbol>(doc)) {
            // Types that aren't slaves, and slaves whose master can't be found, give null here and
            // are kept. A slave of family 20 whose master belongs to family 10 is deleted.
            const auto* master = type->isASlave() ? doc.getElementAs<FamilySymbol>(type->getMasterSymbolId()) : nullptr;
            if (!master || master->getSymbolFamilyId() == type->getSymbolFamilyId())
                continue;
            deviant.append(type->getId());
            // The message reads both types, so it has to come before the deletion.
            FYI::fyiComment(AString::format(
                "DBG_FYI: Will delete deviant Slave FamSym %d of Family id = %d, but whose Master %d is "
                "of Family id = %d",
                type->getId().getInt(), type->getSymbolFamilyId().getInt(), master->getId().getInt(),
                master->getSymbolFamilyId().getInt()));
        }
        doc.deleteElementsAndChildren(deviant);
    });

// A slave belongs to the same family as its own family.
static void moveToOwnerOfFamily(FamilySymbol& type) {
    ADocument* doc = type.getDocument();
    // Slaves that aren't within a family have no owner to correct.
    if (!type.isASlave() || !type.getFamilyId().isValid())
        return;
    const Family* family = type.getSymbolFamily();
    if (!family) {
        A_WARN("Where is the symbol Family?");
        return;
    }
    // Shared families are exempt from the rule. For others the two owners are compared: if the
    // type is in family 10 but its own family is in 12, the type moves to 12.
    if (family->isShared() || family->getFamilyId() == type.getFamilyId())
        return;
    // Both owners must exist, the new one and the present one. Otherwise the type stays where it
    // is, with a warning.
    auto* target = doc->getElementAs<FamilyBase>(family->getFamilyId());
    if (!target || !doc->getElementAs<FamilyBase>(type.getFamilyId())) {
        A_WARN(target ? "Where is the symbol owner Family?" : "Where is the Family?");
        return;
    }
    FYI::fyiComment("CorrectNestedSlaveSymOwnerFamilyUpgrader: Non-shared " +
                    dbgElementAndMembershipInfoStrForVQTS(family) + "has symbol " +
                    dbgElementAndMembershipInfoStrForVQTS(&type));
    // Membership and owner id are stored separately, so both are updated. The check avoids adding
    // a type that the target already lists.
    if (!target->containsElementId(type.getId()))
        addNewElementToFamily(doc, target, type.getId());
    type.setFamilyId(target->getId());
}
static const Upgrade kCorrectOwner("CorrectNestedSlaveSymOwnerFamilyUpgrader", ReleaseVersion::Release6,
                                   "430189DD-36FF-4296-95E4-DE05099FF43D", moveToOwnerOfFamily);

// Types for hosted components used to refer to the host's type instead of the host.
static const Upgrade kCookRefs("updateCookedRefForSlaveFamilySymbol", 2192, [](FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const auto isHost = [&](ElementId id) { return doc->getElementAs<HostObj>(id) != nullptr; };
    const Family* family = type.isASlave() ? type.getSymbolFamily() : nullptr;
    // The upgrade is limited to slaves of loaded families with exactly one dummy reference.
    // In-place families and those with an open family document are left alone.
    if (!family || family->isInPlace() || family->getFamilyDocument() || family->getNumDummyRefs() != 1)
        return;
    // The mismatch is only reported; the loop below still goes through all references of the type.
    if (type.getNumRefs() > family->getNumDummyRefs())
        A_WARN_SEVERITY(5, "Symbol has more dummy refs than its family's");
    if (!isHost(family->getDummyRefId(0)))
        return;
    for (int i = 0; i < type.getNumRefs(); ++i) {
        const auto* ref = asKindOf<const FamilyElemRef>(type.getFamilyRef(i));
        // A reference is in the old form if it points to a host but its cooked id is that of the
        // host's type. If host 50 has type 8, a cooked id of 8 is replaced, and a different one
        // stays. The host surely exists at this point, because isHost has just found it.
        if (ref && isHost(ref->getRefId()) && ref->getCookedRefId(doc) == doc->getElement(ref->getRefId())->getTypeId())
            type.setFamilyRef(i, ref->getCookedRef(family, ElementId()));
    }
});

// ---- Masters -------------------------------------------------------------------------------------------------------

static void addTrackers(ADocument& doc) {
    // The global tracker is created only in the mode that uses it, and not a second time if the
    // document has one.
    if (DebugModes::FamilySlaveTrackersOn && !FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(&doc))
        FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(&doc);
}
static const Upgrade kAddTrackers("CreateFamilySlaveTrackerGlobalUpgrade", ReleaseVersion::Release8,
                                  "240CF98D-5BED-4FBC-A1AA-07E7144F310E", addTrackers);

static const Upgrade kAttachTrackers(
    "AttachSlaveTrackersUpgrader", ReleaseVersion::Release8, "42BCCEB0-8D3F-4AD3-8B35-867BA795894D",
    [](FamilySymbol& type) {
        ADocument* doc = type.getDocument();
        // An invalid id means that the type has no tracker to fill, which is no error. A valid id
        // without an element is reported.
        const ElementId id = type.attachFamilySlaveTrackerIfNeeded(doc);
        if (!id.isValid())
            return;
        if (auto* tracker = doc->getElementAs<FamilySlaveTrackerElem>(id))
            tracker->rebuildTrackerFromScratch();
        else
            A_WARN("No FamilySlaveTrackerElem");
    },
    "CreateFamilySlaveTrackerGlobalUpgrade");

static void trackTypes(ADocument& doc) {
    // An existing tracking element is reused. A failure is only reported, and the upgrade goes on.
    if (!FamilySymbolTracking::getOrCreate(&doc))
        A_WARN("Fail to add FamilySymbolTracking");
}
static const Upgrade kTrackTypes("AddFamilySymbolTracking", ReleaseVersion::Release4,
                                 "B52AAF1A-AA20-4ba1-B894-4B32267F4B83", trackTypes);

static void deactivateUnused(ADocument& doc) {
    // The debug mode is checked when the upgrade runs, and turning it on keeps unused masters
    // active.
    if (!DebugModes::FamSymDontDeactivateUnusedMasters)
        deactivateUnusedFamSyms(&doc);
}
static const Upgrade kDeactivate("DeactivateUnusedFamSyms", ReleaseVersion::Release6,
                                 "94991442-3905-4B83-94D0-E0AD3C2BD9CD", deactivateUnused);

// ---- Surrogates ----------------------------------------------------------------------------------------------------

namespace {

// Whether the surrogate represents another element.
bool hasBadSurrogate(Element& element) {
    // An element without a helper or without a surrogate id has nothing that could be wrong, so
    // the result is false.
    const PartitionHelper* helper = element.getPartitionHelper();
    const ElementId id = helper ? helper->getSurrogateId() : ElementId();
    if (!id.isValid())
        return false;
    auto* surrogate = element.getDocument()->getElementAs<Surrogate>(id);
    // This check also repairs: a surrogate that represents nothing yet is assigned to the element
    // and then passes the test below. For element 7, a surrogate without a king becomes its own,
    // while one that represents element 9 is bad.
    if (surrogate && !surrogate->getElementIdOfKing().isValid())
        surrogate->setElementIdOfKing(element.getId());
    // An id whose surrogate no longer exists fails this test too and counts as bad.
    if (surrogate && surrogate->getElementIdOfKing() == element.getId())
        return false;
    A_WARN_SEVERITY(5, AString::format("Element %d has a bad surrogate", element.getId().getInt()));
    return true;
}

}  // namespace

// This upgrade and the one for types share a name and the number 531; the second number tells them
// apart.
static const Upgrade kSurrogatesOfFamilies("FamSymSurrogateWeirdness", {531, 1}, [](Family& family) {
    if (!hasBadSurrogate(family))
        return;
    // The bad id is cleared first. Otherwise the family would still appear to have a surrogate
    // when a new one is requested.
    family.setSurrogateId(ElementId());
    PartitionHelper::createSurrogateIfNecessary(&family, family.getDocument());
});

static const Upgrade kSurrogatesOfTypes("FamSymSurrogateWeirdness", {531, 2}, [](FamilySymbol& type) {
    if (!hasBadSurrogate(type))
        return;
    // As for families, the old id goes before the new surrogate is requested, but it is written
    // only if one is set.
    if (type.getPartitionSurrogateId().isValid())
        type.setPartitionSurrogateId(ElementId());
    PartitionHelper::createSurrogateIfNecessary(&type, type.getDocument());
});
