// Upgrades families: cached data about their contents, their names, and the handles of in-place families.
#define A_SOURCE "Elem\\Family"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/RefPlane.h"
#include "Loading/FamilyCarryOver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Wallix/HostObj.h"

#include <functional>
#include <set>

// ---- Cached data about the contents --------------------------------------------------------------------------------

namespace {

// The family with the contents. If the family has a separate document, that is the document's owner family, or null if
// there is none. False if the separate document is missing.
bool findSource(Family& family, const Family** source) {
    *source = &family;
    // A family without a separate document is its own source, which has already been assigned
    // above.
    if (!family.getFamilyDocument())
        return true;
    const Owner<ContentDocAccessorMutable> accessor =
        family.getFamilyDocument()->getSmallDocMutableAccessor(family.getDocument());
    if (!accessor || !accessor->getContentDoc())
        return A_WARNED(false, accessor ? "No content doc" : "No content doc accessor");
    *source = asKindOf<const Family>(accessor->getContentDoc()->getOwnerFamilyBase());
    // The result can be true while the source is null, namely when the content document has no
    // owner family of this class. Callers have to expect that.
    return true;
}

// The member to call is a template argument, so each instantiation is an ordinary function of a
// Family that can be passed to an Upgrade directly. The member is called on the family being
// upgraded, reads from the source and must accept null. If the separate document is missing, the
// cached data stays as it was.
template <void (Family::*compute)(const Family* source)>
void computeFromSource(Family& family) {
    const Family* source = nullptr;
    if (findSource(family, &source))
        (family.*compute)(source);
}

}  // namespace

static const Upgrade kColumnHeight("FamilyComputeDefaultColumnHeight", ReleaseVersion::Release5,
                                   "09e552fd-54a7-4bde-98df-21b51d374415",
                                   computeFromSource<&Family::computeAndSetDefaultColumnHeight>);

static const Upgrade kHostThickness("FamilyComputeDefaultHostThicknessAndHeightAboveLevel", ReleaseVersion::Release5,
                                    "c7b6820f-5c34-47c9-9118-256c46bc0840",
                                    computeFromSource<&Family::computeAndSetDefaultHostThicknessAndHeightAboveLevel>);

static const Upgrade kStretchLine("FamilyComputeDefaultStretchLine", ReleaseVersion::Release5,
                                  "db2f6634-1cbc-47a5-8ad6-ec36a93fb86a",
                                  computeFromSource<&Family::computeAndSetDefaultStretchLine>);

static const Upgrade kHasDummyRefs("FamilyComputeHasAnyDummyRefs", ReleaseVersion::Release5,
                                   "c79c91b3-602c-4e1e-8234-c6d5f3fa4c3e",
                                   computeFromSource<&Family::computeAndSetHasAnyDummyRefs>);

static void indexReferences(Family& family) {
    // The family that owns the document is skipped; the index is computed just for families inside
    // another document.
    if (family.getDocument()->getOwnerFamilyId() != family.getId())
        computeFromSource<&Family::computeAndSetFamilyReferenceIdxMgr>(family);
}
static const Upgrade kReferenceIndex("ComputeFamilyReferenceIdxMgrUpgrader", ReleaseVersion::Release10,
                                     "04229286-B323-41BF-BA58-8BE37350DC08", indexReferences);

static void takeTrivialParams(Family& family) {
    const Family* source = nullptr;
    // Unlike computeFromSource, this stops at a null source as well. For a family without a
    // separate document, both arguments are the same family.
    if (findSource(family, &source) && source)
        remapTrivialParamIds(source, &family);
}
static const Upgrade kTrivialParams("FamilyInitTrivialParamIds", ReleaseVersion::Release6,
                                    "55ae3dd9-a421-4404-a3c5-8d5af0e2d30a", takeTrivialParams);

static const Upgrade kOrphanTypeIds(
    "FamilyClearOrphanDummyRefTypeIds", ReleaseVersion::Release5, "a5bb24c7-7006-40bd-a5df-d2836dc3d3f4",
    [](Family& family) {
        // In a family with a separate document, the references are stored there.
        if (family.getFamilyDocument() || family.getNumDummyRefs() > 0 || family.getNumDummyRefTypeIds() == 0)
            return;
        A_WARN_SEVERITY(5, AString::format("Family id = %d [", family.getId().getInt()) + family.getName() +
                               AString::format("], category %d has no DummyRefs, but has DummyRefTypeIds -- FIXING!",
                                               family.getFamilyCategoryId().getInt()));
        // Drops no reference, because the test above lets only families without references get
        // here.
        family.clearDummyRefs();
    });

static const Upgrade kHostsOutside("UpdateOutOfFamilySketchPlaneIds", ReleaseVersion::Release4,
                                   "D633E21E-5B08-4D4C-BC6D-071A2ED15DE6",
                                   [](Family& family) { family.initOutOfFamilyHostsForWorkplaneViewer(); });

static const Upgrade kTakeUnits("AbsorbUnitsElemIntoOwnerFamily", 1411, [](ADocument& doc) {
    FamilyBase* family = doc.getOwnerFamilyBase();
    const auto* units = doc.getUniqueElement(UniqueElementKind::Units);
    // Fetched before the test for an owner family, but a project returns without the warning,
    // since there is no family to take the element.
    if (!family)
        return;
    if (!units)
        A_WARN("No UnitsElem");
    else if (!family->containsElementId(units->getId()) || units->getFamilyId() != family->getId())
        addNewElementToFamily(&doc, family, units->getId());
});

static const Upgrade kCenterPlanes("AddStructFramingCenterPlaneRef", 1984, [](Family& family) {
    RefPlane* center = nullptr;
    if (family.getFamilyCategoryId() == OST_StructuralFraming && family.isCrvDriven())
        findFramingEndAndCenterPlanes(family.getDocument(), &family, nullptr, &center);
    // Stays null unless the family is curve-driven framing and a center plane was found, so other
    // families get no reference. The end planes aren't needed and are passed as null.
    if (center)
        family.addDummyRefId(center->getId(), ElementId());
});

// ---- Names ---------------------------------------------------------------------------------------------------------

namespace {

// The names of all loaded families, ignoring case.
class FamilyNames {
public:
    // Reads the names once; makeUnique keeps them current afterwards. Without a manager the lists
    // stay empty, and slots that yield no family are skipped.
    explicit FamilyNames(ADocument& doc) {
        const FamilyMgr* manager = getFamilyMgr(&doc);
        for (int i = 0; manager && i < manager->getNumLoadedFamilies(); ++i)
            if (const Family* family = manager->getLoadedFamily(&doc, i)) {
                m_loaded.insert(family->getId());
                m_names.insert(fold(family->getName()));
            }
    }
    void makeUnique(Family& family) {
        const AString name = family.getName();
        const bool isLoaded = m_loaded.count(family.getId());
        // A loaded family finds its own name in the list, so one occurrence is no conflict for it;
        // for a family that isn't loaded, one already is. With two loaded families named "Door",
        // the first sees 2 and is renamed, and the second then sees 1 and keeps its name.
        if (m_names.count(fold(name)) <= (isLoaded ? 1u : 0u))
            return;
        // assigned numbers are only reused after a name is removed
        int& number = m_lastNumbers[fold(name)];
        AString unique;
        // Counts up until the name is free: if "Door 1" is taken, the result is "Door 2". The
        // number is kept in the map by reference, so the next family with this name goes on from
        // there.
        do
            unique = AString::format("%s %d", name.c_str(), ++number);
        while (m_names.count(fold(unique)));
        // The lists describe loaded families, so they change only if the renaming succeeded and
        // the family is one of them.
        if (NamingHelper::createHelper(&family)->setName(family.getDocument(), unique) != Err_Success || !isLoaded)
            return;
        m_names.insert(fold(unique));
        // Erases by iterator to remove a single entry. Erasing by value would remove every family
        // with this name from the multiset, and the remaining duplicates would go unnoticed.
        m_names.erase(m_names.find(fold(name)));
        if (!m_names.count(fold(name)))
            m_lastNumbers.clear();
    }

private:
    // The key for both the names and the numbers, so "DOOR" and "Door" conflict and share one
    // counter. The new name is built from the unfolded one and keeps its case.
    static std::string fold(const AString& name) { return name.foldCase().str(); }

    kvo::Set<ElementId> m_loaded;
    // A multiset, since makeUnique has to know how many families share a name, not just that it
    // exists.
    std::multiset<std::string> m_names;
    std::map<std::string, int> m_lastNumbers;
};

}  // namespace

static void makeNamesUnique(ADocument& doc) {
    // One object serves the whole loop, because each renaming must be visible to the families that
    // follow. Families nested in a family other than the owner are passed over.
    FamilyNames names(doc);
    for (Family* family : getAll<Family>(doc))
        if (!family->getFamilyId().isValid() || family->getFamilyId() == doc.getOwnerFamilyId())
            names.makeUnique(*family);
}
static const Upgrade kUniqueNames("MakeFamilyNamesUniqueUpgrader", ReleaseVersion::Release8,
                                  "A41BD2A6-30BD-4F04-B233-1B44EFB704F3", makeNamesUnique);

// ---- Handles of in-place families ----------------------------------------------------------------------------------

namespace {

// Calls the function for the family, its type and its component, which only exist together.
void forAllHandles(Family& family, const std::function<void(FamilyParams*)>& work) {
    // The family's default parameters decide for all three: if they have no handles, the type and
    // the component aren't visited.
    if (!family.isInPlace() || !family.getDefaultParams()->hasGeomRefHandles())
        return;
    const ADocument* doc = family.getDocument();
    work(family.getDefaultParamsForWrite());
    // The component is reached through the type, so a missing type ends the chain after the
    // family's own parameters.
    auto* type = doc->getElementAs<FamilySymbol>(family.getOwnerSymbolId());
    if (type)
        work(type->getParamsForWrite());
    if (auto* instance = type ? doc->getElementAs<FamilyInstance>(type->getOwnerInstanceId()) : nullptr)
        work(instance->getInstanceParamsForWrite());
}

// Does the same for the type's list of inward-facing handles. Ids for which `change` returns false are removed.
void replaceFlippedIds(Family& family, const std::function<bool(ElementId*)>& change) {
    auto* type = family.getDocument()->getElementAs<FamilySymbol>(family.getOwnerSymbolId());
    if (!family.isInPlace() || !family.getDefaultParams()->hasGeomRefHandles() || !type ||
        type->getFlippedGeomRefHandles().empty())
        return;
    // Built as a new set, because the elements of a set can't be changed in place without
    // upsetting its order. The loop works on copies, and the type's list is replaced only after
    // the iteration over it has ended.
    kvo::Set<GeomRef> changed;
    for (GeomRef ref : type->getFlippedGeomRefHandles())
        if (ElementId id = ref.getElementIdIgnoreProtection(); change(&id)) {
            ref.setElementId(id);
            changed.insert(ref);
        }
    type->getFlippedGeomRefHandlesForWrite() = changed;
}

}  // namespace

static void nameHandlesByIndex(Family& family) {
    // The family is passed along because the indices are positions in its contents, against which
    // the ids are looked up.
    forAllHandles(family, [&](FamilyParams* params) { params->replaceElemIdsWithIndicesInGeomShapeHandles(&family); });
}
static const Upgrade kHandlesByIndex("ReplaceElemIdWithNegativeIndexInFamGeomRefHandlesForInplaceFamily",
                                     ReleaseVersion::Release4, "36467369-E37A-4AAE-8358-2FA3B5FEACC9",
                                     nameHandlesByIndex);

// Does for the flipped handles what kHandlesByIndex does for the parameters; the last argument is
// the name of that upgrade.
static const Upgrade kFlippedByIndex(
    "upgradeFlippedGeomRefHandles", ReleaseVersion::Release4, "9014A037-BF5F-47F9-936D-E2809C44E129",
    [](Family& family) {
        replaceFlippedIds(family, [&](ElementId* id) {
            int index = 0;
            // The id of the member with index 5 becomes -5. An id that is invalid or not among the
            // contents returns false, so its handle is dropped from the list.
            const bool isMember = id->isValid() && family.getContents().lookupIndex(*id, &index);
            *id = ElementId(-index);
            return isMember;
        });
    },
    "ReplaceElemIdWithNegativeIndexInFamGeomRefHandlesForInplaceFamily");

// Index 0 could not be distinguished from an id.
static void shiftHandles(Family& family) {
    // Parameters and flipped handles refer to members by the same indices, so both must be shifted
    // in the same upgrade or they would no longer agree.
    forAllHandles(family, [](FamilyParams* params) { params->shiftElemIdxInGeomShapeHandles(); });
    replaceFlippedIds(family, [](ElementId* id) {
        *id = id->getInt() < 0 ? ElementId(id->getInt() - 1) : *id;
        return true;
    });
}
static const Upgrade kShiftHandles("ShiftElemIdxInFamGeomRefHandles", ReleaseVersion::Release10,
                                   "0679F117-1D63-485B-B8F0-95BED8537CB7", shiftHandles);

// ---- Placeholders --------------------------------------------------------------------------------------------------

static void deleteLiveDummies(Family& family) {
    if (!family.isInPlace())
        return;
    ADocument* doc = family.getDocument();
    Arr<ElementId> dummies;
    family.getDummyRefIds(&dummies);
    for (const auto& [id, index] : family.getContents()) {
        // Host objects among the contents are kept only if the family lists them as references.
        // Other elements aren't considered.
        if (!doc->getElementAs<HostObj>(id) || dummies.contains(id))
            continue;
        FYI::fyiComment(
            AString::format("Deleting live dummy %d in in-place family %d [", id.getInt(), family.getId().getInt()) +
            family.getName() + "]; this will likely kill the Family too!");
        // Deferred because the loop is still running over the contents, which an immediate
        // deletion could change.
        doc->deleteElementDeferred(id);
    }
}
static const Upgrade kLiveDummies("DeleteLiveDummiesInInPlaceFams", ReleaseVersion::Release4,
                                  "019c2c63-21f2-482e-ae3d-faab83b9d12f", deleteLiveDummies);
