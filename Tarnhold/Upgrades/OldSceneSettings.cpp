// Sets the missing preview direction of wall-based families to the side of the wall that they are on.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ViewlarkSettingsElem.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Wallix/VWall.h"

namespace {

// Elements that are visible in the component, except construction aids.
bool belongsToScene(const Element& element) {
    // A sweep counts only if it is solid and stands alone. A member of a combination is skipped,
    // because the combination is tested by the next condition and would otherwise be counted
    // twice.
    if (const auto* form = asKindOf<const GenSweep>(&element))
        return !form->isVoid() && !GeomCombinationMembership::isAMember(form);
    if (asKindOf<const FamilyGeomCombination>(&element) || asKindOf<const Text3dElem>(&element))
        return !GeomCombinationMembership::isAMember(&element);
    // Curves that carry user data are left out, and so are curves of any type other than model
    // curves.
    if (const auto* curve = asKindOf<const CurveElem>(&element))
        return !curve->getUserData() && curve->getCurveElementType() == CurveElem::Type::Model;
    return asKindOf<const FamilyInstance>(&element) != nullptr;
}

// Filled by computeViewlarkSceneOrientation, possibly in part even when that returns false, so the
// result must be checked before the values are used.
struct Scene {
    // Stays null if the family has no settings element; the upgrade then creates one.
    ViewlarkSettingsElem* settings = nullptr;
    XYZ front;
};

// False unless the family is on one side of a single wall along the X axis.
bool computeViewlarkSceneOrientation(const Family& family, Scene* scene) {
    // Null until a wall has been found, so it also serves to detect a second wall.
    const GLine* wallLine = nullptr;
    Outline box;
    for (const auto& [id, index] : family.getContents()) {
        Element* element = family.getDocument()->getElement(id);
        if (auto* settings = asKindOf<ViewlarkSettingsElem>(element)) {
            // The first settings element is kept and later ones are only reported.
            if (scene->settings)
                A_WARN("Multiple ViewlarkSettingsElem in family");
            else
                scene->settings = settings;
        } else if (const auto* wall = asKindOf<const VWall>(element)) {
            const auto* line = asKindOf<const GLine>(wall->getCurve());
            // Gives up on a second wall, a curve that is not a straight line, or a line that does
            // not run along X. The side is judged by Y alone below, which needs these conditions.
            if (wallLine || !line || vecGetBaseIndex(line->getDirection()) != 0)
                return false;
            wallLine = line;
        } else if (element && element->getGRep() && belongsToScene(*element)) {
            Outline ownBox;
            // An element whose outline can't be computed is left out, but doesn't stop the others
            // from counting.
            if (GOutliner::computeOutline(element->getGRep(), &ownBox) == Err_Success)
                box.addOutline(ownBox);
        }
    }
    if (!wallLine || box.isEmpty())
        return false;
    // Either end would do, as Y is the same along a line that runs in the X direction.
    const double wallY = wallLine->getEnd(0).y;
    // Tests the largest Y, so the whole box must be below the wall line. With the wall at y = 0, a
    // box from -3 to -1 is behind and gets the front (0, 1, 0); a box from 1 to 3 gets (0, -1, 0).
    const bool isBehind = box.getMax().y - wallY < -kVecTolerance;
    scene->front = {0, isBehind ? 1.0 : -1.0, 0};
    // A box that crosses or touches the line, such as one from -1 to 2, fails both tests.
    return isBehind || box.getMin().y - wallY > kVecTolerance;
}

bool standsOnWall(const Family& family) {
    family.dbgWarnIfNotLoadedFamily();
    // The count is tested before reference 0 is read. A family with several references is refused
    // even if the first is a wall.
    return family.isHostBased() && family.getNumDummyRefs() == 1 &&
           family.getDocument()->getElementAs<VWall>(family.getDummyRefId(0));
}

AString describe(const Family& family, bool isOwner) {
    ADocument* doc = family.getDocument();
    const AString category = CategoryTableInterface(doc).getCategoryName(family.getFamilyCategoryId());
    return (category.isEmpty() ? AString("???") : category) + " : " +
           (isOwner ? DocumentStorage(doc).getDocumentTitle() : family.getName());
}

}  // namespace

static const Upgrade kSetScene("UpgradeViewlarkSettingElemInFamilies", 2026, [](Family& family) {
    ADocument* doc = family.getDocument();
    // True when the document belongs to this family, false when the family is contained in another
    // document.
    const bool isOwner = doc->getOwnerFamilyId() == family.getId();
    Scene scene;
    if (family.is2d() || family.isInPlace() || (!isOwner && (family.getFamilyDocument() || !standsOnWall(family))) ||
        !computeViewlarkSceneOrientation(family, &scene))
        return;
    FYI::fyiComment(AString::format("UpgradeViewlarkSettingElemInFamilies: %d: ", family.getId().getInt()) +
                    describe(family, isOwner));
    // Created only after the direction is known, so that rejected families don't gain a settings
    // element.
    if (!scene.settings)
        scene.settings = doc->getElementAs<ViewlarkSettingsElem>(
            ViewlarkSettingsElem::createViewlarkSettingsElemInFamily(doc, family.getId()));
    scene.settings->setSceneUpAndFront({0, 0, 1}, scene.front);
});
