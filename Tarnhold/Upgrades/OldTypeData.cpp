// Upgrades data that types used to store differently: cut plane heights, origins, the version of their visibility
// settings, and curve tags.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/GeomGenerator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Types/PartTypeFamily.h"
#include "Upgrades/LabelParams.h"
#include "Wallix/VWall.h"

// ---- Views of the family -------------------------------------------------------------------------------------------

namespace {

// If the family has only one of them, it is used for both.
void findPlanAndRCPViews(const Family& family, const DBViewPlan* (&views)[2]) {
    // The comparison serves as the index: ceiling plans go to 1, all other plan views to 0. If
    // there are several of a kind, the last one found wins.
    for (const auto& [id, index] : family.getContents())
        if (const auto* plan = family.getDocument()->getElementAs<DBViewPlan>(id))
            views[plan->getViewType() == ViewType::CeilingPlan] = plan;
    // With only a ceiling plan, entry 0 is copied from entry 1. Without any plan both stay null,
    // so the caller must test them.
    for (int i = 0; i < 2; ++i)
        if (!views[i])
            views[i] = views[1 - i];
}

// Whether the first member with visibility settings has them in the old form.
bool computeFamilyVisibilityIsOld(const FamilyBase& family) {
    // The first member with defined settings decides for the whole family, and the remaining
    // members are not examined.
    for (const auto& [id, index] : family.getContents()) {
        const Element* member = family.getDocument()->getElement(id);
        const FamilyHelper* helper = member ? member->getFamilyHelper() : nullptr;
        // Members that can't have visibility settings say nothing about the form, so the search
        // goes on.
        if (!helper || helper->getVisType() == FamElemVisType::None)
            continue;
        const FamElemVisibility visibility = helper->getFamElemVisibility();
        // The extrusion bit marks the old form. Undefined settings are passed over like missing
        // ones.
        if (!visibility.isUndefined())
            return visibility.has(FamElemVisibility::Bit::Extrusion);
    }
    // A family without any defined settings counts as having the new form.
    return false;
}

}  // namespace

static const Upgrade kCutPlanes("upgrade_m_cutPlaneHeights", 838, [](FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    // Only families that can be cut, but not individually in their components, get the heights.
    // In-place families and those with a family document of their own are skipped.
    if (!A_ASSERT(family) || family->isInPlace() || family->getFamilyDocument() || !family->isCuttable() ||
        family->isCuttableInInst())
        return;
    // The level comes from the first reference of the type. It is null if there is no such
    // reference or if it names something other than a level.
    const FamilyRef* ref = type.getFamilyRef(0);
    const Level* level = ref ? type.getDocument()->getElementAs<Level>(ref->getRefId()) : nullptr;
    const DBViewPlan* views[2] = {};
    findPlanAndRCPViews(*family, views);
    // Moves the cut plane from the level of the view to that of the type. A plane at 4 in a view
    // whose level is at 0 becomes 14 if the type's level is at 10. Without a level the height of
    // the view is used unchanged.
    for (int i = 0; i < 2; ++i)
        if (views[i])
            type.setCutPlaneHeight(i, views[i]->getCutPlaneElev_() +
                                          (level ? level->getElevation() - views[i]->getLevelElevation_() : 0.0));
});

static const Upgrade kVisibilityAge("upgradeFamSym_m_visibilityIsOld", 448, [](FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    // A type that names no family is skipped silently, whereas a valid id whose family can't be
    // found leads to the warning below.
    if (type.getDocument()->getOwnerFamilyId().isValid() || !type.getSymbolFamilyId().isValid())
        return;
    if (!family)
        A_WARN("No family!");
    else if (const bool isOld = computeFamilyVisibilityIsOld(*family); isOld != type.getVisibilityIsOld())
        type.setVisibilityIsOld(isOld);
});

// ---- Geometry ------------------------------------------------------------------------------------------------------

static const Upgrade kMirroredOrigins("UpgradeMirroredWallBasedSymOrigin", 1621, [](FamilySymbol& type) {
    // Null for types that aren't mirrored too, so the next test covers both cases.
    const Family* family = type.isMirrored() ? type.getSymbolFamily() : nullptr;
    if (!family || family->isStandAlone() || family->getFamilyDocument())
        return;
    // One reference to a wall is enough, whatever the others refer to.
    bool isForWalls = false;
    for (int i = 0; i < family->getNumDummyRefs(); ++i)
        isForWalls |= family->getDocument()->getElementAs<VWall>(family->getDummyRefId(i)) != nullptr;
    XYZ origin;
    type.getOrigin(&origin);
    // With Y at about zero a change of sign would have no effect, so the type isn't touched.
    if (!isForWalls || std::abs(origin.y) < kVecTolerance)
        return;
    // Reflects the origin across the XZ plane: (2, 0.5, 1) becomes (2, -0.5, 1). A second run
    // would undo this, so it must happen only once per type.
    type.setOrigin({origin.x, -origin.y, origin.z});
    type.markAtomTouched(AtomType::TypeOrigin);
});

static const Upgrade kArrayMembers("IntroduceArrMembHistTable", 1882, [](FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (!family)
        return;
    // Types of the family that owns the document are excluded. For the others the table is only
    // flagged here; its entries are not filled in.
    if (type.getDocument()->getOwnerFamilyId() != family->getId() && family->hasBaseArrays())
        type.getOrCreateArrMembHistTableFW()->setAwaitingUpgrade(true);
});

// Types created along a line need a reference to the resulting curve.
static void nameCurveOfLine(FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    if (!family) {
        A_WARN("Family-less symbol");
        return;
    }
    // Receives the index that the family's contents hold for the first reference. It is valid only
    // if the lookup succeeds.
    int index = -1;
    // The number of references must be tested before reference 0 is read, so the order of these
    // conditions matters.
    if (!family->isCurveBased() || family->getFamilyDocument() || family->getNumDummyRefs() == 0 ||
        !family->getContents().lookupIndex(family->getDummyRefId(0), &index))
        return;
    // The base step translates the history key built from the index into the id of the curve,
    // which becomes the tag. Without a base step the type keeps its former tag.
    if (const GeomStep* step = type.getFamSymBaseGStep())
        type.setGeomTagOfDummyCurveRef(step->getCurveId(CurveHist(1, index)));
    else
        A_WARN("No base gstep");
}
static const Upgrade kLineTags("SetGeomTagOfDummyCurveRef", ReleaseVersion::Release5,
                               "296807a8-c588-412c-8150-ddb17f6b979f", nameCurveOfLine);

// ---- Nested parts --------------------------------------------------------------------------------------------------

static void addPipePart(FamilySymbol& type) {
    if (type.getCategoryId() != OST_PipeFitting && type.getCategoryId() != OST_PipeAccessory)
        return;
    // A part type cell of any other class also counts as missing, because the cast fails for it.
    // Types that already have the piping cell are left as they are.
    if (!asKindOf<const PartTypeFamilyPiping>(
            type.getCells().getUniqueCell(PartTypeBaseCell::getUniqueCellClassStatic())))
        type.addCell(new PartTypeFamilyPiping);
}
static const Upgrade kPipeParts("PipePartTypeCellUpgrader", ReleaseVersion::Release6,
                                "38AE9E04-1A50-4AF2-A08A-66F44094AE47", addPipePart);

// Most tags use the same parameter for the thickness, but floor tags use another. It was replaced in types while
// reading, but not in the labels of their families.
static void showThicknessOfFloors(Element& element) {
    constexpr ElementId kDefault{-1001557}, kFoundation{-1001902};
    // Set only for labels. For types it stays null, and their own category is used instead.
    const auto* family =
        asKindOf<TagNote>(&element) ? element.getDocument()->getElementAs<FamilyBase>(element.getFamilyId()) : nullptr;
    const bool isOfFloors = (family ? family->getFamilyCategoryId() : element.getCategoryId()) == OST_FloorTags;
    // Types of other tags need nothing, as only floor tag types show the other parameter. Labels
    // within a family are always checked, whatever its category.
    if (!isOfFloors && !family)
        return;
    // The direction depends on the category: floor tags go from the default to the foundation
    // parameter, and labels in other families go the opposite way.
    const ElementId former = isOfFloors ? kDefault : kFoundation;
    const ElementId now = isOfFloors ? kFoundation : kDefault;
    changeLabels(element, [&](Arr<ParamFormatting>* parts) { return replaceParamInLabel(parts, former, now); });
}
static const Upgrade kFloorTags("ReplaceDefaultThicknessByFoundationThicknessInFamilySymbolFix",
                                ReleaseVersion::Release9, "C9FB2755-1AB7-4D1E-BD77-16AF051C0880",
                                showThicknessOfFloors);
