// Missing data about the contents and origin of families and types is computed, and leftovers of older versions are
// deleted.
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleElements.h"
#include "UpgradeRows.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

// Sets flags to the wrong value or plants leftovers, opens the project under an older number and
// checks that the upgrades work out the right state from the content. The families are chosen to
// differ: the window cuts a wall, the bay contains a window, and the desk does neither. Steps
// change the project's own elements, while checks reach their counterparts in the opened document
// through get, which goes by id. countInFamily looks further, into the separate document that
// holds a family's content.
struct OldFlags : FurnishedProject {
    void TearDown() override {}  // the tests leave damaged elements behind
    template <class T>
    static const T* get(const ADocument& in, const T* element) {
        // Null when the element is gone from the opened document, which the preview test uses to
        // prove a deletion.
        return in.getElementAs<T>(element->getId());
    }
    // Drops const because the steps overwrite flags directly in the family. The checks use it too,
    // but just to read.
    static Family* familyOf(const FamilySymbol* type) { return const_cast<Family*>(type->getSymbolFamily()); }
    static size_t countInFamily(const ADocument& in, const FamilySymbol* type, const ARuntimeClass* itsClass) {
        const ADocument* content =
            in.getContentTable()->findOpenDocument(familyOf(get(in, type))->getFamilyDocument()->getGUID());
        // Reports a missing family document as a failure. The 0 returned afterwards would
        // otherwise look like a family without such elements, which is what the appearance asset
        // row hopes to see.
        EXPECT_TRUE(content);
        return content ? content->getElementTable().getIds(itsClass).size() : 0;
    }
};

TEST_F(OldFlags, OldFlagsAreDerivedFromTheContent) {
    FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    FamilySymbol* bay = addFamily("Bay", OST_GenericModel, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        XYZ origin;
        // The nested window gives the bay an instance and, through it, a cut. Both flags of the
        // bay are derived from this one element.
        draw(FamilyInstance::create(&doc, origin.data(), window->getId()));
    });
    FamilySymbol* desk = addFamily("Desk", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        // The second extrusion of the desk beside its block, which makes the expected count 2. It
        // is drawn on the project's floor, not on a plane of the family.
        ExtrusionElem::create(&doc, addSketch(addSketchPlane(floor), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), 1, 2, false);
        draw(new AppearanceAssetElem(&doc, "Oak"));
    });
    AppearanceAssetElem* ofProject = nullptr;
    // A counterpart of the desk's Oak outside the families: the upgrade must delete that one and
    // leave this.
    change([&] { ofProject = draw(new AppearanceAssetElem(&doc, "Pine")); });
    FamilyInstance* placed = place(desk, {3, 4, 0});
    change([&] { CopyGeomToInstGStep::addCopyGeomToInstGStep(placed); });
    // Noted before saving, because the step and the check must both speak of the same face.
    const int face = placed->getGeometry()->getFace(0)->getTag();
    expectUpgrades(
        doc, 323,
        {
            {"UpgradeFamilyHasAnyCuts",
             [&] {
                 // Each flag is set to the opposite of what the content says, so a flag that the
                 // upgrade leaves alone fails the check.
                 for (const FamilySymbol* type : {window, bay})
                     familyOf(type)->setHasAnyCuts(false, false);
                 familyOf(desk)->setHasAnyCuts(true, true);
             },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(familyOf(get(opened, window))->hasAnyCuts());
                 EXPECT_TRUE(familyOf(get(opened, bay))->hasAnyCuts());
                 EXPECT_FALSE(familyOf(get(opened, bay))->hasAnyComplexCuts());
                 EXPECT_FALSE(familyOf(get(opened, desk))->hasAnyCuts());
             }},
            {"separateAllLoadedFamilies",
             [] {},  // the window's wall and a part of the desk are on a level of the project
             [&](const ADocument& opened) {
                 EXPECT_EQ(countInFamily(opened, desk, ExtrusionElem::s_GetARunTimeClass()), 2u);
                 EXPECT_EQ(countInFamily(opened, window, VWall::s_GetARunTimeClass()), 1u);
                 EXPECT_EQ(countInFamily(opened, window, Opening::s_GetARunTimeClass()), 1u);
             }},
            {"UpgradeFamilyIsHostBased",
             [&] {
                 familyOf(window)->setIsHostBased(false);
                 // The bay does hold a window, so this is wrong, and the upgrade must find the
                 // instance again.
                 familyOf(bay)->setHasInstances(false);
             },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(familyOf(get(opened, window))->isHostBased());
                 EXPECT_FALSE(familyOf(get(opened, desk))->isHostBased());
                 EXPECT_TRUE(familyOf(get(opened, bay))->hasInstances());
                 EXPECT_FALSE(familyOf(get(opened, desk))->hasInstances());
             }},
            {"upgradeWallClosureParam",
             [&] {
                 for (const FamilySymbol* type : {window, desk})
                     familyOf(type)->setIsVertical(false);
             },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(familyOf(get(opened, window))->isVertical() && familyOf(get(opened, desk))->isVertical());
                 ParamStorage closure;
                 // Closure belongs to the window, which sits in a wall. It gets the parameter with
                 // the value 0, and the desk must not get it.
                 EXPECT_EQ(get(opened, window)->getParams().getParam_(TYPE_WALL_CLOSURE, &closure), Err_Success);
                 EXPECT_EQ(closure, ParamStorage(0));
                 EXPECT_FALSE(get(opened, desk)->getParams().lookup(TYPE_WALL_CLOSURE));
             }},
            {"UpgradeVersion0CopyGeomToInstGStepThirdKey",
             [&] {
                 auto* step = const_cast<CopyGeomToInstGStep*>(CopyGeomToInstGStep::getCopyStep(placed));
                 FaceHist history;
                 ASSERT_TRUE(step->getFaceHistForId(face, &history));
                 // The third key has index 2. Changing history affects the local object, so it has
                 // to be put back with replaceFaceHist.
                 history.setKey(2, -1);
                 step->replaceFaceHist(face, history);
             },
             [&](const ADocument& opened) {
                 FaceHist history;
                 ASSERT_TRUE(CopyGeomToInstGStep::getCopyStep(get(opened, placed))->getFaceHistForId(face, &history));
                 EXPECT_EQ(history.getKey(2), 0);
                 EXPECT_TRUE(get(opened, placed)->getGeometryFromId(face)) << "references to the face still find it";
             }},
            {"DeleteAppearanceAssetFromLoadedFams", [] {},
             [&](const ADocument& opened) {
                 EXPECT_TRUE(get(opened, ofProject));
                 EXPECT_EQ(countInFamily(opened, desk, AppearanceAssetElem::s_GetARunTimeClass()), 0u);
             }},
        });
}

TEST_F(OldFlags, LeftoverPreviewElementsAreDeleted) {
    const FamilySymbol* door = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    // The same size and category as the door, so that the preview flag is what sets the two apart.
    FamilySymbol* preview = addInsertFamily("Preview", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    const VWall *wall = nullptr, *ofPreview = nullptr;
    DBViewPlan *plan = nullptr, *ofChosen = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        wall = addWall({0, 0, 0}, {9, 0, 0}, layers);
        // Will hold a preview door and nothing else, while the first wall gets a real door as
        // well. That is why the first must stay and this one must go.
        ofPreview = addWall({0, 5, 0}, {9, 5, 0}, layers);
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        ofChosen = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        // Limits this plan to the first wall, as the two expectations below confirm. The other
        // plan has no filter and must survive.
        ofChosen->addDrawFilter(Owner<DrawFilter>(new ElemIdDrawFilter({wall->getId()})));
    });
    EXPECT_TRUE(ofChosen->isElementVisible(wall));
    EXPECT_FALSE(ofChosen->isElementVisible(ofPreview));
    const FamilyInstance* kept = placeIn(door, {2, 0, 0}, wall);
    // One in each wall, so the upgrade meets a preview both beside a real door and alone.
    const FamilyInstance* left[] = {placeIn(preview, {6, 0, 0}, wall), placeIn(preview, {6, 5, 0}, ofPreview)};
    expectUpgrades(doc, 500,
                   {
                       {"getRidOfGarbagePreviewElements",
                        [&] {
                            preview->setIsPreview(true);
                            for (const FamilyInstance* instance : left)  // each displays a variant that fits its wall
                                const_cast<FamilySymbol*>(instance->getComputedSymbol())->setIsPreview(true);
                        },
                        [&](const ADocument& opened) {
                            EXPECT_TRUE(get(opened, wall) && get(opened, kept) && get(opened, plan));
                            // With "or", a single survivor among the three is enough to fail.
                            EXPECT_FALSE(get(opened, left[0]) || get(opened, left[1]) || get(opened, preview));
                            EXPECT_FALSE(get(opened, ofPreview));
                            EXPECT_FALSE(get(opened, ofChosen));
                        }},
                   });
}

}  // namespace
