// Removes invalid content from families: types of other families, components of the family itself, and duplicate unit
// settings.
#define A_SOURCE "Elem\\UpgradesForVQTSTarnhold"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Dimensions/SpotElevationStyle.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamSymSurrogate.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewInfo.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/EnclosingFamilies.h"

namespace DebugModes {
// Registers upgrades that check where types, instances, families, styles and settings lie in an
// old document, and then report, move or delete what they find. Static Upgrade objects pair a
// name, a release and a guid with a function that takes either the document or one family. The
// deleting upgrades gather ids while they walk the elements and call deleteElementsAndChildren
// only afterwards, so no element disappears under the loop that reads it. The reporting upgrade
// changes nothing and runs only if its debug mode is on.
static DebugMode EnableCollectIllegalFamilySymbolUpgrader("EnableCollectIllegalFamilySymbolUpgrader", 5,
                                                          "Turn on CollectIllegalFamilySymbolUpgrader.");
}  // namespace DebugModes

// None of these guids belongs to an upgrade registered below. Keep it so, or one guid would be
// declared both obsolete and active.
static const DDInit kWithdrawnUpgrades([](DD& dd) {
    for (const char* guid : {"AF9CAFA3-0849-4675-A0E4-E9B26CBC8E5A", "D9ABCE15-BB05-4561-977C-B3FD5A3FD0D9",
                             "BF850F5D-EEF0-4D90-92D6-F958B8420543", "CE9038FA-5C74-40C1-BBD8-0EF9CA1D6D22",
                             "D6348ACF-13B6-40EE-9896-87A7038EB7F7", "D800CC00-8C7E-4EA9-A254-CE4C53B50BF1",
                             "295EC353-7485-4053-8D23-EED393DB4FA2", "5EBA880C-AB39-4E5F-BDBB-8A1B1117CB72",
                             "6D51F768-99F0-4212-A357-C56A6DE7BD10"})
        dd.addObsoleteUpgrade(guid);
});

// ---- Types ---------------------------------------------------------------------------------------------------------

namespace {

// Writes to the journal only; the label tells which rule of reportIfIllegal matched.
void reportIllegalType(const char* label, const FamilySymbol& type, const FamilyBase& family) {
    FYI::fyiComment(AString("CollectIllegalFamilySymbolUpgrader::") + label + ":" +
                    dbgElementAndMembershipInfoStrForVQTS(&type) +
                    "of Family:" + dbgElementAndMembershipInfoStrForVQTS(&family) + ".\n");
}

// Compares where the type lies (getFamilyId of the type) with where its family lies (getFamilyId
// of the family). One type can be reported twice: once because its family is the owner family, and
// again for its place.
void reportIfIllegal(const FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (!family) {
        A_WARN("Expect a valid pointer to FamilyBase.");
        return;
    }
    const bool isOwner = isOwnerFamilyBase(family);
    if (isOwner)
        reportIllegalType("SymbolOfOwnerFam", type, *family);
    // Past this line the family is either not shared, or it is the owner family.
    if (type.isASlave() || (family->isShared() && !isOwner))
        return;
    // A type of a non-shared family has to lie beside that family. If the family lies in family 20
    // and the type in family 30, the type is reported as misplaced.
    if (!family->isShared() && type.getFamilyId() != family->getFamilyId())
        reportIllegalType("SymbolOfNonSharedFamMisplaced", type, *family);
    else if (family->isShared() && family->getFamilyId().isValid())
        reportIllegalType("SymbolOfSharedFamInAFamily", type, *family);
}

// The types connected with the family's surrogate.
Arr<FamilySymbol*> getSectionHeadSymbolsBySurrogate(ADocument& doc, ElementId surrogateId) {
    Arr<FamilySymbol*> types;
    // If the id finds no element, the loop gets an empty list, so ofFamily is not dereferenced and
    // the result is empty.
    const Element* ofFamily = doc.getElement(surrogateId);
    for (ElementId id : ofFamily ? ElemDepFunctions::getChildren(&doc, surrogateId) : Arr<ElementId>()) {
        const auto* ofType = doc.getElementAs<FamSymSurrogate>(id);
        // Being a child of the family's surrogate is not enough. The type's surrogate must also
        // lie in the same family and point back to this surrogate, since other elements can be
        // children too.
        if (ofType && ofType->getFamilyId() == ofFamily->getFamilyId() && ofType->getFamilySurrogateId() == surrogateId)
            if (auto* type = doc.getElementAs<FamilySymbol>(ofType->getElementIdOfKing()))
                types.append(type);
    }
    return types;
}

// Changes two separate relations: which family the type belongs to, and which family contains it.
// For family 50 nested in family 20, the type is set to family 50 but is added to family 20,
// beside its family. The type's surrogate gets the matching pair of links, so that both elements
// agree.
void giveTo(Family& family, FamilySymbol& type) {
    ADocument* doc = family.getDocument();
    // Has to come before the changes, because the message names the family that the type still
    // has.
    A_WARN_SEVERITY(5, "Reset the FamilySymbol's symbol family " + dbgElementAndMembershipInfoStrForVQTS(&type) +
                           " from " + dbgElementAndMembershipInfoStrForVQTS(type.getSymbolFamily()) + " to " +
                           dbgElementAndMembershipInfoStrForVQTS(&family));
    // A type without a surrogate is still moved; only this part is skipped.
    if (auto* surrogate = doc->getElementAs<FamSymSurrogate>(type.getPartitionSurrogateId())) {
        surrogate->setFamilySurrogateId(family.getSurrogateId());
        surrogate->addElemToFamily(doc, family.getFamilyId());
        markAllAtomsTouched(surrogate, doc, nullptr);
    }
    type.setFamily(family.getId());
    type.addElemToFamily(doc, family.getFamilyId());
    markAllAtomsTouched(&type, doc, nullptr);
    // The family has gained a type, so its contents are marked as well as the two moved elements.
    family.markAtomTouched(AtomType::FamilyContents);
}

}  // namespace

static void reportIllegalTypes(ADocument& doc) {
    if (!DebugModes::EnableCollectIllegalFamilySymbolUpgrader)
        return;
    FYI::fyiComment("CollectIllegalFamilySymbolUpgrader_Begin:\n");
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        reportIfIllegal(*type);
    FYI::fyiComment("CollectIllegalFamilySymbolUpgrader_End.\n");
}
static const Upgrade kCollectIllegal("CollectIllegalFamilySymbol", ReleaseVersion::Release7,
                                     "81617177-2A98-4105-8A62-FEDCF33F29F8", reportIllegalTypes);

// Runs on one family at a time, and brings back section head types that the family's surrogate
// leads to but that are assigned elsewhere.
static const Upgrade kSectionHeads(
    "CorrectSectionHeadsFamilySymbolUpgrader", ReleaseVersion::Release7, "AC49E67B-2CD8-4AB2-A563-3DB7C9ED65A9",
    [](Family& family) {
        if (family.getFamilyCategoryId() != OST_SectionHeads || !family.getSurrogateId().isValid())
            return;
        // The list is complete before the first type is moved, so the links that giveTo rewrites
        // can't affect the search.
        for (FamilySymbol* type : getSectionHeadSymbolsBySurrogate(*family.getDocument(), family.getSurrogateId())) {
            const Family* current = type->getSymbolFamily();
            // A type assigned to another family stays there if it lies beside that family, as that
            // assignment is consistent. If the type lies in family 20 and its current family in
            // family 30, it is moved; a type with no current family is moved too.
            if (current != &family && !(current && type->getFamilyId() == current->getFamilyId()))
                giveTo(family, *type);
        }
    });

// kSectionHeads can still give a family to a type that has none, so it has to run before this
// upgrade, which would delete that type.
static void deleteTypesWithoutFamily(ADocument& doc) {
    Arr<ElementId> lost;
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (!type->getSymbolFamily())
            lost.append(type->getId());
    doc.deleteElementsAndChildren(lost);
}
static const Upgrade kWithoutFamily("DeleteFamilySymbolsWithInvalidFamId", ReleaseVersion::Release8,
                                    "EF67952C-7C29-4D06-B8A8-FB116A532CBE", deleteTypesWithoutFamily);

// ---- Recursive families --------------------------------------------------------------------------------------------

static const Upgrade kInItself(
    "DeleteFamInstsIndirectlyContainedByAFamilyOfItselfUpgrader", ReleaseVersion::Release7,
    "8562F8FA-CE9C-4215-A45F-B1A55DC24B5B", [](ADocument& doc) {
        Arr<ElementId> illegal;
        kvo::Set<ElementId> changed;
        for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
            // Tests the families around the instance for the family that it is an instance of. If
            // family 10 contains family 20, and 20 contains an instance of 10, the families around
            // it are 20 and 10, so the instance is illegal.
            if (!getFamilyIds(*instance).count(instance->getFamInstFamilyId()))
                continue;
            A_WARN_SEVERITY(
                5,
                "A Family indirectly contains a FamInst of itself in its nested family, delete this FamilyInstance: " +
                    dbgElementAndMembershipInfoStrForVQTS(instance));
            illegal.append(instance->getId());
            // Read now, because the instance can't be asked after the deletion. The set makes sure
            // that a family that loses several instances is recomputed once.
            changed.insert(instance->getFamilyId());
        }
        doc.deleteElementsAndChildren(illegal);
        for (ElementId id : changed)
            if (auto* family = doc.getElementAs<FamilyBase>(id)) {
                // Must follow the deletion, so that the result no longer takes account of the
                // deleted instances. A family that was itself deleted as a child is skipped by the
                // test above.
                family->computeFamSymDepObjs();
                family->markAtomTouched(AtomType::FamilyContents);
            }
    });

// ---- Rebar shapes --------------------------------------------------------------------------------------------------

namespace {

// Rebar shapes can't contain other families, and can't be nested in them.
void deleteNestedRebarShapes(ADocument& doc) {
    const FamilyBase* owner = doc.getOwnerFamilyBase();
    Arr<ElementId> illegal;
    // The second argument is the family to which the element belongs as a family, instance or
    // type, not the one that contains it. For a family, that is the family itself.
    const auto check = [&](const Element& element, const FamilyBase* family) {
        const auto* around = doc.getElementAs<Family>(element.getFamilyId());
        const bool isNestedShape = family && family->isRebarShape() && element.getFamilyId().isValid();
        // Three cases are illegal: the document is itself a rebar shape's, the element lies
        // directly in a rebar shape, or it belongs to a rebar shape that lies in some family. A
        // rebar shape 40 outside any family passes in a project; inside family 20 it is deleted.
        // The owner family is exempt, or a rebar shape's document would lose the shape itself.
        if (&element == owner ||
            !((owner && owner->isRebarShape()) || (around && around->isRebarShape()) || isNestedShape))
            return;
        FYI::fyiComment("DeleteNestedFamiliesFromRebarShapeUpgrader: Deleting [" +
                        dbgElementAndMembershipInfoStrForVQTS(&element) + "] because of illegal nesting.\n");
        illegal.append(element.getId());
    };
    for (const Family* family : getAll<Family>(doc))
        check(*family, family);
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc))
        check(*instance, instance->getFamInstFamilyBase());
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        check(*type, type->getSymbolFamilyBase());
    // Waits for all three passes, since the later ones still ask instances and types for families
    // that may already be listed.
    doc.deleteElementsAndChildren(illegal);
}

}  // namespace

static const Upgrade kRebarShapes("DeleteNestedFamiliesFromRebarShape", ReleaseVersion::Release8,
                                  "7BABB76D-1935-4894-9B55-FCF18A648BEE", deleteNestedRebarShapes);

// ---- Styles --------------------------------------------------------------------------------------------------------

static const Upgrade kSpotStyles(
    "DeleteIllegalSpotElevationStyleInAnnotationFamilyUpgrader", ReleaseVersion::Release7,
    "711B342B-D211-4876-A768-8D77E04AF0FF", [](ADocument& doc) {
        constexpr ElementId kAnnotation[] = {OST_LevelHeads, OST_SectionHeads, OST_GenericAnnotation, OST_TitleBlocks};
        Arr<ElementId> illegal;
        for (const SpotElevationStyle* style : getAll<SpotElevationStyle>(doc)) {
            if (!style->getFamilyId().isValid())
                continue;
            const auto* family = doc.getElementAs<Family>(style->getFamilyId());
            if (!family) {
                A_WARN("Where is the family?");
                return;
            }
            const Element* leader = doc.getElement(style->getLeaderStyleId());
            // A style is kept if its family has another category, if it has no leader, or if the
            // leader lies in the same family. With the style in family 12, a leader in family 12
            // is fine, but one in family 15 or outside any family makes the style illegal.
            if (!isOneOf(family->getFamilyCategoryId(), kAnnotation) || !leader ||
                leader->getFamilyId() == style->getFamilyId())
                continue;
            A_WARN_SEVERITY(5, AString::format("DeleteIllegalSpotElevationStyleInAnnotationFamilyUpgrader: Delete "
                                               "SpotElevationStyle: %d and LeaderStyle: %d",
                                               style->getId().getInt(), leader->getId().getInt()));
            illegal.append(style->getId());
        }
        doc.deleteElementsAndChildren(illegal);
    });

// ---- Unique elements of each family --------------------------------------------------------------------------------

namespace {

// Keeps the first one, or in the document's owner family the one used by the document.
template <class T>
void keepOnePerFamily(ADocument& doc, const Element* own) {
    const char* name = T::s_GetARunTimeClass()->getName();
    FYI::fyiComment(AString::format("OneElementPerFamilyUpgrader__Begin:%s:\n", name));
    const std::vector<T*> all = getAll<T>(doc);
    kvo::Map<ElementId, const Element*> kept;
    // Entering the document's own element first makes it win over others that the walk meets
    // earlier. If there is neither an own element nor any other, there is nothing to warn about.
    if (own && !own->isInUserInaccessibleFamily())
        kept[own->getFamilyId()] = own;
    else if (own || !all.empty())
        A_WARN(own ? "Element not in owner family?" : "Where is the Element in Document?");
    Arr<ElementId> extra;
    for (const T* element : all) {
        // A reference into the map: a family met for the first time gets a null entry, which the
        // next lines fill. Elements 101, 102 and 103 in one family leave 101, or 102 if that is
        // the document's own. Elements outside any family share the invalid id as their key, so
        // one of them remains too.
        const Element*& first = kept[element->getFamilyId()];
        if (!first)
            first = element;
        // The second test matters when own was not entered above: another element may then be
        // first in its family, but own must still not be deleted.
        if (first == element || element == own)
            continue;
        FYI::fyiComment(AString::format("OneElementPerFamilyUpgrader::%s: Deleting ", name) +
                        dbgElementAndMembershipInfoStrForVQTS(element) + " because there is already existing " +
                        dbgElementAndMembershipInfoStrForVQTS(first) + " in the same family.\n");
        extra.append(element->getId());
    }
    FYI::fyiComment(
        AString::format("OneElementPerFamilyUpgrader__End:%s: Deleting %d elements.\n", name, extra.size()));
    doc.deleteElementsAndChildren(extra);
}

}  // namespace

static const Upgrade kOnePerFamily(
    "OneElementPerFamily", ReleaseVersion::Release7, "ACB7E032-D185-4F2A-A9BB-68063B7D74BA", [](ADocument& doc) {
        // Without this info there is no own view, so the first view in each family is kept.
        const auto* views = static_cast<const DBViewInfo*>(AppInfo::getAppInfo(&doc, AppInfoType::ViewInfo));
        keepOnePerFamily<UnitsElem>(doc, doc.getUniqueElement(UniqueElementKind::Units));
        keepOnePerFamily<DBViewProject>(doc, views ? doc.getElement(views->getProjectViewId()) : nullptr);
    });
