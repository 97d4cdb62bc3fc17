// Computes missing data about the content of loaded families, and removes elements that only belong in projects.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Loading/FamilyCapture.h"
#include "Loading/FamilyMoveIn.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Journal.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/KeyBasedTables.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Project/GeoLocation.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Views/StyleElements.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Wallix/HostObj.h"

#include <algorithm>

namespace {

// Brings the flags, parameters and contents of families in older documents up to date. Some
// upgrades derive flags from the members of a family and follow nested families, with a set of
// visited ids to end loops. Others set the orientation and wall closure, delete elements that are
// unwanted in families, or touch atoms so that dimensions and family contents are processed again.
// A family counts as loaded if it isn't the one that owns the document, and many of the steps
// leave the owner family alone.
bool isLoaded(const FamilyBase& family) { return family.getId() != family.getDocument()->getOwnerFamilyId(); }

// An element outside of families has an invalid family id and doesn't count, and neither does a
// direct member of the document's owner family.
bool isInLoadedFamily(const Element& element) {
    return element.getFamilyId().isValid() && element.getFamilyId() != element.getDocument()->getOwnerFamilyId();
}

}  // namespace

// ---- Content of loaded families ------------------------------------------------------------------------------------

namespace {

// Starts with nested families. A family counts as done as soon as it is started, in case it contains itself.
void computeHasAnyCuts(const ADocument& doc, Family& family, kvo::Set<ElementId>* computed) {
    // The insertion fails for a family that was met before, which ends the recursion if A contains
    // B and B contains A. Flat families and those with a family document return before they are
    // entered in the set.
    if (family.is2d() || family.getFamilyDocument() || !computed->insert(family.getId()).second)
        return;
    bool hasCuts = false, hasComplexCuts = false;
    for (const auto& [id, index] : family.getContents()) {
        const Element* element = doc.getElement(id);
        // The contents can list elements that name another family as their own. These are skipped,
        // so their cuts count here only through an instance of that family.
        if (!element || element->getFamilyId() != family.getId())
            continue;
        hasCuts |= asKindOf<const Opening>(element) != nullptr;
        hasComplexCuts |= asKindOf<const ComplexOpening>(element) != nullptr;
        // Nested families count by their placed instances. One that contains an opening but isn't
        // placed here leaves the flags alone.
        const auto* type =
            asKindOf<const FamilyInstance>(element) ? doc.getElementAs<FamilySymbol>(element->getTypeId()) : nullptr;
        // The type only gives read access to its family, but the recursion has to write the nested
        // family's flags.
        auto* nested = type ? const_cast<Family*>(type->getSymbolFamily()) : nullptr;
        if (!nested)
            continue;
        // Must come before the nested flags are read below, as they may not have been computed
        // yet.
        computeHasAnyCuts(doc, *nested, computed);
        nested->dbgWarnIfNotLoadedFamily();
        hasCuts |= nested->hasAnyCuts();
        hasComplexCuts |= nested->hasAnyComplexCuts();
    }
    // Writes both flags even if they are false, so old values can be cleared here, unlike in
    // setFlagFromContent.
    family.setHasAnyCuts(hasCuts, hasComplexCuts);
}

// Sets flags but never clears them, including those of nested families.
template <class T>
void setFlagFromContent(FamilyBase& family, void (FamilyBase::*setFlag)(bool), kvo::Set<ElementId>* met) {
    // Ends the recursion for families that contain each other and avoids walking through a family
    // twice.
    if (!met->insert(family.getId()).second)
        return;
    for (const auto& [id, index] : family.getContents()) {
        Element* element = family.getDocument()->getElement(id);
        // A find inside a nested family sets the flag of that nested family only; it isn't passed
        // up to the family around it.
        if (asKindOf<const T>(element))
            (family.*setFlag)(true);
        else if (auto* nested = asKindOf<Family>(element))
            setFlagFromContent<T>(*nested, setFlag, met);
    }
}

}  // namespace

static const Upgrade kCuts("UpgradeFamilyHasAnyCuts", 771, [](ADocument& doc) {
    // Shared by all calls, so a family that was already computed as part of another one isn't
    // computed again.
    kvo::Set<ElementId> computed;
    for (Family* family : getAll<Family>(doc))
        computeHasAnyCuts(doc, *family, &computed);
});

static const Upgrade kHosts("UpgradeFamilyIsHostBased", 801, [](Family& family) {
    // The set is new for each family the upgrade is called with. Nested families may therefore be
    // walked again, which changes nothing, since flags are only ever turned on.
    kvo::Set<ElementId> met;
    if (isLoaded(family))
        setFlagFromContent<HostObj>(family, &FamilyBase::setIsHostBased, &met);
});

static const Upgrade kInstances("UpgradeFamilyIsHostBased", 903, [](Family& family) {
    constexpr int kLoadedFamiliesKnow = 811;
    kvo::Set<ElementId> met;
    // In-place families are always checked, other loaded ones only if the document was stored with
    // a number below 811: at 810 they are checked, at 811 they are taken to have the flag already.
    if (isLoaded(family) &&
        (family.isInPlace() || getUpgradeNotes<StoredDocumentNumber>(family.getDocument()).value < kLoadedFamiliesKnow))
        setFlagFromContent<FamilyInstance>(family, &FamilyBase::setHasInstances, &met);
});

static const Upgrade kArrays("UpgradeFamilyHasBaseArrays", 1881, [](Family& family) {
    const auto& contents = family.getContents();
    // One array is enough, and without any the flag keeps its value. Contents may list ids that no
    // longer lead to an element, hence the null test.
    if (isLoaded(family) && std::any_of(contents.begin(), contents.end(), [&](const auto& member) {
            const Element* element = family.getDocument()->getElement(member.first);
            return element && DLLAccess_Replico::getInstance().isArray(element);
        }))
        family.setHasBaseArrays(true);
});

static const Upgrade kUnusedTypes("UpgradeInactivateUnusedSymbols", 844, [](Family& family) {
    // Works on the nested types within a loaded family; the document's owner family keeps its
    // types as they are.
    if (isLoaded(family))
        inactivateUnusedNestedSymbols(family.getDocument(), &family);
});

// ---- Orientation ---------------------------------------------------------------------------------------------------

namespace {

// Shared by both closure upgrades, so that a family and its types get the parameter under the same
// condition. Curtain panels don't count, even if their category is doors or windows.
bool isInsertInWall(const Family& family) {
    return isOneOf(family.getFamilyCategoryId(), {OST_Windows, OST_Doors}) && !family.isCurtainPanel() &&
           family.getDummyRefTypeId(0) == FamHost::Wall;
}

constexpr int kClosedAsInWall = 0;

}  // namespace

// Components used to be upright, except those hosted by roofs, floors or ceilings.
static const Upgrade kUpright("upgradeWallClosureParam", {324, 1}, [](Family& family) {
    // Needs a name: an unnamed temporary would be gone at the end of the line, whereas this one
    // lasts until the function returns and covers all changes below.
    const RegenStepRepository::NoSteps noSteps(family.getDocument()->getRegenStepRepository());
    family.preTouch();
    // The lookup protects a closure that is already there from being reset to the default.
    if (isInsertInWall(family) && !family.getDefaultParams()->lookup(TYPE_WALL_CLOSURE))
        family.addUserParam(TYPE_WALL_CLOSURE, ParamStorage(kClosedAsInWall));
    // In-place families become vertical whatever their host is. Others must be 3D model families,
    // so a component hosted by a wall qualifies and one hosted by a ceiling doesn't. The flag is
    // never turned off here.
    if (family.isInPlace() ||
        (family.isModel() && !family.is2d() &&
         !isOneOf<int>(family.getDummyRefTypeId(0), {FamHost::Roof, FamHost::Floor, FamHost::Ceiling})))
        family.setIsVertical(true);
});

static const Upgrade kClosures("upgradeWallClosureParam", {324, 2}, [](FamilySymbol& type) {
    ADocument* doc = type.getDocument();
    const RegenStepRepository::NoSteps noSteps(doc->getRegenStepRepository());
    const Family* family = type.getSymbolFamily();
    // Types keep their own set of parameters, so the closure has to be added to them as well as to
    // the family. A type without a family is skipped, as its host can't be determined.
    if (family && isInsertInWall(*family) && !type.getParams().lookup(TYPE_WALL_CLOSURE))
        type.getParamsForWrite()->addParam(doc, TYPE_WALL_CLOSURE, ParamStorage(kClosedAsInWall));
});

// ---- Elements that don't belong in families ------------------------------------------------------------------------

static const Upgrade kBadOpenings("RemoveComplexOpeningsInCurtainWalls", 492, [](FamilyBase& family) {
    ADocument* doc = family.getDocument();
    // Only in-place families in projects are examined, not those in family documents.
    if (doc->getOwnerFamilyId().isValid() || !family.isInPlace())
        return;
    Arr<ElementId> bad;
    for (const auto& [id, index] : family.getContents()) {
        const auto* opening = doc->getElementAs<ComplexOpening>(id);
        const Element* host = opening ? doc->getElement(opening->getHostId()) : nullptr;
        // Other members give no opening and thus no host. An opening whose host can't be found is
        // also left alone; only one with an existing host of the wrong kind is bad.
        if (!host || ComplexOpening::isHost(host))
            continue;
        dbgOut().printf("Bad ComplexOpening: family %s, hostId = %d, voidIds: ", family.getName().c_str(),
                        host->getId().getInt());
        for (const auto& [number, voidId] : opening->getVoids())
            dbgOut().printf("%d ", voidId.getInt());
        dbgOut().printf("\n");
        // Collected first and deleted after the loop, because deleting an opening now could change
        // the contents that are being walked through.
        bad.append(id);
    }
    if (bad.empty())
        return;
    const auto* type = doc->getElementAs<FamilySymbol>(family.getOwnerSymbolId());
    // The warning needs the placed instance, which is reached from the family through its owner
    // type. If either is missing, only a log entry is made, and the openings are deleted all the
    // same.
    if (const Element* instance = type ? doc->getElement(type->getOwnerInstanceId()) : nullptr)
        BasicWarning(PostedWarningType::InstanceConnectors, instance->getId()).updateWarning(doc, true);
    else
        A_WARN("No instance or symbol");
    doc->deleteElementsAndChildren(bad);
});

static const Upgrade kSolidInFlat("WipeOut3dFamsInside2dOnes", 1791, [](FamilyBase& family) {
    if (family.is2d() || !family.getFamilyId().isValid())
        return;
    ADocument* doc = family.getDocument();
    // The family id of a family is that of the family it is nested in. Families at the top level
    // have none and returned above.
    const auto* around = doc->getElementAs<FamilyBase>(family.getFamilyId());
    if (!around) {
        A_WARN("A family is nested in an element that isn't a family");
        return;
    }
    if (!around->is2d())
        return;
    // Only structural framing inside a truss is a known case that may be deleted. Other 3D
    // families in flat ones are reported and kept, and shared framing families are kept without a
    // message.
    if (around->getFamilyCategoryId() != OST_Truss || family.getFamilyCategoryId() != OST_StructuralFraming) {
        A_WARN_SEVERITY(5, "3d family " + family.getName() + " is nested into 2d family" + around->getName());
    } else if (!family.isShared()) {
        FYI::fyiComment("Deleting nested family " + family.getName() + " from " + around->getName());
        // Deferred, because this call is still working on the very family that is to go.
        doc->deleteElementDeferred(family.getId());
    }
});

// Documents before this version got their units later.
static const Upgrade kOrphanUnits("CullOrphanUnitElems", 736, [](ADocument& doc) {
    constexpr int kFirstWithUnits = 732;
    if (getUpgradeNotes<StoredDocumentNumber>(&doc).value < kFirstWithUnits)
        return;
    Arr<ElementId> orphans;
    for (const UnitsElem* units : getAll<UnitsElem>(doc)) {
        const auto* family = isInLoadedFamily(*units) ? doc.getElementAs<FamilyBase>(units->getFamilyId()) : nullptr;
        // An orphan names a family as its own, but that family doesn't list it. Units whose family
        // can't be found are kept.
        if (family && !family->containsElementId(units->getId()))
            orphans.append(units->getId());
    }
    doc.deleteElementsAndChildren(orphans);
});

namespace {

// The document's owner family keeps its units, which are displayed when it is opened.
template <class... T>
void deleteFromLoadedFamilies(ADocument& doc) {
    Arr<ElementId> ids;
    // Generic, since getAll returns a different element type for each class. The fold below calls
    // it once per class, in the order of the template arguments, and the ids of all classes are
    // then deleted together. Units that turn up among the elements are left out.
    const auto collect = [&](const auto& elements) {
        for (const Element* element : elements)
            if (isInLoadedFamily(*element) && !asKindOf<const UnitsElem>(element))
                ids.append(element->getId());
    };
    (collect(getAll<T>(doc)), ...);
    doc.deleteElementsAndChildren(ids);
}

}  // namespace

// The upgrades from here on differ only in the classes they name. The template instance already
// takes the document, so it serves as the upgrade function without a lambda around it.
static const Upgrade kAppearances("DeleteAppearanceAssetFromLoadedFams", ReleaseVersion::Release4,
                                  "239358b7-d8cb-4a84-9d63-0dc6f734a6f7",
                                  &deleteFromLoadedFamilies<AppearanceAssetElem>);
static const Upgrade kKeynotes("DeleteKeynoteTableFromLoadedFams", ReleaseVersion::Release4,
                               "af38297f-9e0e-41d6-9b77-81954e0dd6b8", &deleteFromLoadedFamilies<KeynoteTable>);
static const Upgrade kLocations("RemoveGeoLocationAndUniqueElementFromLoadedFams", ReleaseVersion::Release4,
                                "d6bdb91f-61ca-45be-91b4-e272f89f71c5",
                                &deleteFromLoadedFamilies<GeoLocation, UniqueElement>);
static const Upgrade kProperties("DeletePropertySetElementFromLoadedFams", ReleaseVersion::Release5,
                                 "CE920FD7-43F7-4713-B117-85DEC723CBF9", &deleteFromLoadedFamilies<PropertySetElement>);
static const Upgrade kStructuralProperties("DeleteStructuralPropertySetElementFromLoadedFams", ReleaseVersion::Release5,
                                           "F5DB0AEB-5652-42EF-8326-9D887DC72955",
                                           &deleteFromLoadedFamilies<StructuralPropertySetElement>);

static void removeStorage(ADocument& doc) {
    if (doc.isContentDocument())
        removeExtensibleStorageFromContentDoc(&doc);
}
static const Upgrade kStorage("RemoveExtensibleStorageFromContentDocs", ReleaseVersion::Release8,
                              "74168ad1-a254-4e89-9cd1-46d7a9c118d0", removeStorage);

// ---- Dimensions of families ----------------------------------------------------------------------------------------

static const Upgrade kConstraints("UpgradeToFamDimConstr", 1290, [](ADocument& doc) {
    // Computes nothing itself. Touching the atom only marks the driven dimensions of the owner
    // family to be redone.
    if (auto* family = asKindOf<Family>(doc.getOwnerFamilyBase()))
        family->markAtomTouched(AtomType::DrivenDimsRedo);
});

static const Upgrade kConceptualConstraints("UpgradeFamDimConstrQuillet", 2269, [](ADocument& doc) {
    // Requests the same redo as the upgrade above, but only for families that pass isNew2010.
    if (auto* family = asKindOf<Family>(doc.getOwnerFamilyBase()); family && family->isNew2010())
        family->markAtomTouched(AtomType::DrivenDimsRedo);
});

namespace {

bool hasReportingLabel(const Dimension& dimension, const FamilyBase& family) {
    ElementEvaluator evaluator(&dimension);
    // Each segment can have its own label, so all of them are asked until one has a reporting
    // parameter. Segments without a label give an invalid id.
    for (int i = 0; i < dimension.getNumSegs(evaluator); ++i)
        if (const ElementId param = dimension.getSegParamId(evaluator, i);
            param.isValid() && family.isReportingParam(param))
            return true;
    return false;
}

}  // namespace

static const Upgrade kReportingLabels(
    "DisallowStretchingFamsWithReportingDimLabels", ReleaseVersion::Release9, "56D75314-36AA-4B0B-9EA3-C34B033E8CF4",
    [](ADocument& doc) {
        const FamilyBase* family = doc.getOwnerFamilyBase();
        const std::vector<Dimension*> dimensions = getAll<Dimension>(doc);
        // Also returns if there are no dimensions, since none_of is true for an empty range.
        if (!family || std::none_of(dimensions.begin(), dimensions.end(),
                                    [&](const Dimension* dimension) { return hasReportingLabel(*dimension, *family); }))
            return;
        FYI::fyiComment(AString::format("DisallowStretchingFamsWithReportingDimLabels: disallowing family %d",
                                        family->getId().getInt()));
        // The family isn't changed directly; its contents are only marked as touched, once,
        // however many labels were found.
        doc.markAtomTouched(AtomType::FamilyContents, family->getId());
    });
