// A face is divided into tiles with a panel on each; panels at the border are trimmed with the face.
#include "Formex/Plane.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Presence.h"
#include "tests/Adaptive/TerraceProject.h"
#include "tests/support/StretchedBlock.h"

#include <numeric>
#include <tuple>

namespace {

using TerraceTest = TerraceProject;

// Follows the corner panel through a moved edge, a type with three points, its old type and the
// loss of the opening. A square is trimmed by the edge of the face, while a triangle is fitted to
// the three corners that the clipped tile has left.
TEST_F(TerraceTest, PanelsAreTrimmedToTheirFloorOrFitted) {
    EXPECT_EQ(change([&] { move(corner, {0.5, 0.5, 0}); }), Err_Success);
    // The edge now lies on x + y = 13 and cuts a triangle with legs of 2 off the tile. Panels
    // reach 1/6 beyond the edge, which shortens the legs by sqrt(2) / 6 to 1.7643. That leaves (9
    // - 1.7643 * 1.7643 / 2) * 0.2 = 1.4887.
    expectVolumes(1.4887);
    EXPECT_TRUE(doc.getTransactions().undo());
    // With the edge back on x + y = 12 the legs are 3 - sqrt(2) / 6 = 2.7643, so (9 - 3.8207) *
    // 0.2 = 1.0359 remains. That is more than half a panel, because of the strip beyond the edge.
    expectVolumes(1.0359);
    // Holds the panel id of each tile. The comparison near the end shows that retyping and
    // recutting kept the same elements instead of making new ones.
    const auto panels = terrace->getPanels();
    const FamilySymbol* triangle = loadPanel("Triangle", {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2);
    FamilyInstance* cut = getCornerPanel();
    ASSERT_TRUE(cut);
    EXPECT_TRUE(cut->hasGeomSteps());
    EXPECT_EQ(change([&] { Drawing::changeType(cut, triangle->getId()); }), Err_Success);
    // A fitted triangle ends at the edge itself, without a strip beyond it: 3 * 3 / 2 * 0.2 = 0.9.
    // Nothing has to be cut off, hence no geometry steps.
    expectVolumes(0.9);
    EXPECT_TRUE(cut->getGeomSteps().isEmpty());

    EXPECT_EQ(change([&] { Drawing::changeType(cut, square->getId()); }), Err_Success);
    expectVolumes(1.0359);
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(corner->getId())}); }), Err_Success);
    // Without the opening the tile is whole, so the step that trimmed the panel has to go as well,
    // not just stop having an effect.
    EXPECT_TRUE(cut->getGeomSteps().isEmpty());
    expectVolumes(1.8);
    EXPECT_EQ(terrace->getPanels(), panels);
    EXPECT_TRUE(doc.getTransactions().undo());
    expectVolumes(1.0359);
}

TEST_F(TerraceTest, PanelsStayTrimmedIfTheyWereWholeForAMoment) {
    change([&] {
        terrace->setBorderTileMode(BorderTileMode::Overhang);
        // Regenerating here lets the overhanging mode take effect within the change. Without it,
        // the second mode would replace the first before anything was rebuilt, and the panel would
        // not have been whole in between.
        doc.regenerate(RegenerateOptions("TerraceTest"));
        terrace->setBorderTileMode(BorderTileMode::Partial);
    });
    expectVolumes(1.0359);
}

// Below the first panel, only a strip of the floor is left.
TEST_F(TerraceTest, PanelsMayReachBeyondTheirFloor) {
    change([&] { terrace->setBorderTileMode(BorderTileMode::Overhang); });
    change([&] {
        // Inside the tile from (0, 0) to (3, 3), the outline spares only the square from (1, 0) to
        // (2, 1). This piece touches no other part of the floor, so the tile keeps 1 of its 9
        // units of area.
        Opening::create(
            &doc, slab->getId(),
            addSketch(addSketchPlane(floor),
                      {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {2, 1, 0}, {2, -1, 0}, {3, -1, 0}, {3, 3, 0}, {-1, 3, 0}}));
    });
    // Overhanging panels are not trimmed, so the one over the small piece and the one at the
    // corner are both as large as the others.
    expectVolumes(1.8);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(TerraceTest, PanelTypesMustFitTheTiles) {
    const FamilySymbol* triangle = loadPanel("Triangle", {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2);
    // A deleted panel leaves no hole: the tile is filled again with the surface's type. The next
    // line would find only five volumes otherwise.
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(getCornerPanel()->getId())}); }), Err_Success);
    expectVolumes(1.0359);
    // Three points can't go onto tiles with four corners. The call reports this itself and leaves
    // the panels as they are, so the change around it still succeeds.
    EXPECT_EQ(change([&] { EXPECT_EQ(terrace->setPanelTypeId(triangle->getId()), Err_InvalidInput); }), Err_Success);
    expectVolumes(1.0359);
    // The tiles of this pattern have three corners. The square type stops fitting, and the surface
    // stays empty until it gets a type that does.
    EXPECT_EQ(change([&] { terrace->setTilePatternId(TilePatternType::find(&doc, 2)->getId()); }), Err_Success);
    EXPECT_TRUE(terrace->getPanels().empty()) << "they had a point too many";
    EXPECT_EQ(change([&] { EXPECT_EQ(terrace->setPanelTypeId(triangle->getId()), Err_Success); }), Err_Success);
    const std::vector<double> volumes = getVolumes();
    // The floor without its corner has 54 - 4.5 = 49.5 units of area, which is 11 triangles of
    // 4.5. The sloped edge runs along the sides of tiles here, so even the smallest panel has the
    // full 4.5 * 0.2 = 0.9.
    EXPECT_EQ(volumes.size(), 11u);
    EXPECT_NEAR(volumes[0], 0.9, 1e-6);
}

// The front of this mass consists of panels whose type is a family parameter.
TEST_F(TerraceTest, AFamilyParameterCanSetThePanelType) {
    ADocument mass;
    initStyleSettings(&mass, UnitSystem::Metric);
    Family* family = createFamilyOfCategory(&mass, OST_Mass, false);
    ElementId types[2];
    for (const int i : {0, 1})
        types[i] = loadDrawnFamily(&mass, i ? "Thick" : "Thin", OST_GenericModel, [&](ADocument* drawn) {
                       // Both types have the same four points and differ only in thickness, 0.2
                       // and 0.4, so either fits the tiles and a switch between them is purely a
                       // change of type.
                       drawPanel(drawn, {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2 + 0.2 * i);
                   })->getId();
    DividedSurface* front = nullptr;
    ElementId choice;
    ASSERT_EQ(World::changeIn(&mass,
                              [&] {
                                  Drawing author(&mass);
                                  TilePatternType::createHardcodedTilePatternTypes(&mass);
                                  const ExtrusionElem* box = ExtrusionElem::create(
                                      &mass,
                                      author.addSketch(author.addSketchPlane(author.addLevel(0)),
                                                       {{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}}),
                                      0, 2);
                                  // The box was created in this same change. Its end face is
                                  // needed for the divided surface below, so its geometry has to
                                  // be computed first.
                                  mass.regenerate(RegenerateOptions("TerraceTest"));
                                  front = DividedSurface::create(&mass, GeomRef(box->getId(), box->getEndFaceId(1)),
                                                                 TilePatternType::find(&mass, 1)->getId(), 3);
                                  choice = author.addParameter(
                                      "Panel", Owner<ParamDef>(new ParamDefFamType(ElementId(), OST_GenericModel)),
                                      ParamStorage(types[0]));
                                  // From here on the parameter and the panel type of the surface
                                  // stand for one value. The test changes it from either side.
                                  EXPECT_EQ(PEP::bindSymbol(front, choice), Err_Success);
                              }),
              Err_Success);
    // Checks both sides of the binding: the value stored in the family, and the type of the
    // panels. A face of 6 by 6 with tiles of 3 has 2 * 2 = 4 of them.
    const auto expectAll = [&](ElementId type) {
        ParamStorage chosen;
        family->getDefaultParams()->getParam_(choice, &chosen);
        EXPECT_EQ(chosen.getElemId(), type);
        EXPECT_EQ(front->getPanels().size(), 4u);
        for (const auto& [tile, panelId] : front->getPanels())
            EXPECT_EQ(mass.getElement(panelId)->getTypeId(), type);
    };
    expectAll(types[0]);
    World::changeIn(&mass, [&] { EXPECT_EQ(family->setValue(choice, types[1]), Err_Success); });
    expectAll(types[1]);
    // This time the surface is retyped, not the parameter. The check that follows reads the
    // family's value too, so the new type must have found its way back through the binding.
    World::changeIn(&mass, [&] { Drawing::changeType(front, types[0]); });
    expectAll(types[0]);
}

TEST_F(TerraceTest, ReloadingAFamilyReportsPanelsThatNoLongerFit) {
    const FamilySymbol* plate = loadPanel("Plate", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    change([&] { terrace->setPanelTypeId(plate->getId()); });
    change([&] { move(floor, {0, 0, 1}); });
    setFamilyReloadAnswer({true, true, true});
    const TempFile file;
    // The file is named like the family loaded above, which makes loading it a reload of that
    // family and not the arrival of a second one.
    const AString path = (file.folder + "/Plate").c_str();
    ADocument drawn;
    initStyleSettings(&drawn, UnitSystem::Metric);
    ASSERT_TRUE(createFamilyOfCategory(&drawn, OST_GenericModel, false));
    // The new version has three points where the loaded one has four, so the panels on the square
    // tiles can't take it over.
    World::changeIn(&drawn, [&] { drawPanel(&drawn, {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2); });
    ASSERT_EQ(DocumentFile::saveAs(&drawn, path), Err_Success);
    // Has to exist before the family is loaded, as its text is searched for the reload step
    // afterwards.
    const RegenLog log(&doc);
    EXPECT_NE(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, nullptr), Err_Success);
    claimReport("Could not AUID::updateRef()");
    // Although loading did not succeed, the terrace still has its six panels, and the one at the
    // corner is still trimmed.
    expectVolumes(1.0359);
    EXPECT_TRUE(log.getText().contains("FamilyReload of")) << "this holds for all components";
}

// While the surface's type doesn't fit, no tile is filled with it, and panels that fit stay.
TEST_F(TerraceTest, ReloadingAFamilyLeavesOtherPanelsAlone) {
    const FamilySymbol* plate = loadPanel("Plate", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    // Retypes the panels one by one, which leaves the surface's own type at the square. Panels and
    // surface now depend on different families, and only the latter is reloaded below.
    change([&] {
        for (const auto& [tile, id] : terrace->getPanels())
            Drawing::changeType(doc.getElement(id), plate->getId());
    });
    setFamilyReloadAnswer({true, true, true});
    loadPanel("Square", {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2);
    claimReport("Could not AUID::updateRef()");
    // In contrast to a surface whose type fits, this one can't refill the tile: its square has
    // three points by now. Five panels of the other family remain.
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(getCornerPanel()->getId())}); }), Err_Success);
    EXPECT_EQ(terrace->getPanels().size(), 5u);
    // With four points again, the type fits and the empty tile gets its panel back without any
    // further call, trimmed at the corner as before.
    loadPanel("Square", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    expectVolumes(1.0359);
}

// A clipped tile may have as many corners as a whole one. Then the user can choose.
TEST_F(TerraceTest, PanelsOnClippedTilesCanBeCroppedOrFitted) {
    EXPECT_EQ(change([&] {
                  deletePicks(&doc, {Pick(corner->getId())});
                  // A floor of 9 by 6 can't be covered by whole tiles of 4, so some are clipped. A
                  // straight cut leaves them four corners, as many as the panel has points.
                  terrace->setTileSize(4);
              }),
              Err_Success);
    FamilyInstance* panel = nullptr;  // on the half of a tile
    // Looks for a tile of which 4 by 2 is left. The loop doesn't stop at a match, so the last one
    // is used if there are several.
    for (const auto& [tile, id] : terrace->getPanels())
        if (std::abs(doc.getElement(id)->getParameterValue(HOST_AREA_COMPUTED)->asDouble() - 8) < 1e-6)
            panel = doc.getElementAs<FamilyInstance>(id);
    ASSERT_TRUE(panel);
    constexpr ElementId extents = TILE_PATTERN_FAMREF_COMPONENT_EXTENTS;
    EXPECT_EQ(panel->getParameterValue(extents)->asInteger(), 0) << "its tile was whole";
    // Fitted to the clipped tile, the panel shrinks to 4 * 2 * 0.2 = 1.6 and has no strip beyond
    // the edge.
    EXPECT_NEAR(volumeOfAll(panel), 1.6, 1e-6);
    ASSERT_TRUE(panel->isParameterModifiable(extents));
    for (const bool isCropped : {true, false}) {
        const IntegerParameterValue choice(isCropped);
        EXPECT_EQ(change([&] { EXPECT_EQ(panel->setParameterValue(extents, &choice), Err_Success); }), Err_Success);
        // A cropped panel is cut from a whole one and reaches 1/6 beyond the edge on one side: 4 *
        // (2 + 1/6) * 0.2 = 1.7333. Going back to fitted must also remove the geometry step.
        EXPECT_NEAR(volumeOfAll(panel), isCropped ? 4 * (2 + 1.0 / 6) * 0.2 : 1.6, 1e-6);
        EXPECT_EQ(panel->getGeomSteps().isEmpty(), !isCropped);
    }
}

// Panels extend 1/6 beyond the edge of the floor, except where the gap is too narrow.
TEST_F(TerraceTest, PanelsLeaveOpeningsAndGapsClear) {
    const auto getSum = [&] {
        const std::vector<double> volumes = getVolumes();
        return std::accumulate(volumes.begin(), volumes.end(), 0.0);
    };
    // Measured once for the three cases. This works because each of them deletes its opening at
    // the end.
    const double whole = getSum();
    // The third value is the area the panels lose. A hole of 1 by 1 narrows by 1/6 on each side to
    // 2/3 by 2/3, or 4/9. A gap of width 1 across the depth of 6 loses 6 * 2/3 = 4. In a gap of
    // 0.2 two strips of 1/6 would overlap, so the panels end at its edges and lose 6 * 0.2 = 1.2.
    for (const auto& [from, to, open] : {std::tuple(XYZ(1, 1, 0), XYZ(2, 2, 0), 4.0 / 9),
                                         {{1, -1, 0}, {2, 7, 0}, 6 * 2.0 / 3},
                                         {{1, -1, 0}, {1.2, 7, 0}, 6 * 0.2}}) {
        const Opening* hole = nullptr;
        change([&] {
            // The gaps run from y = -1 to y = 7 and so cross both edges of the floor. Only the 6
            // units between them count.
            hole = Opening::create(&doc, slab->getId(),
                                   addSketch(addSketchPlane(floor), {from, {to.x, from.y, 0}, to, {from.x, to.y, 0}}));
        });
        EXPECT_NEAR(getSum(), whole - 0.2 * open, 1e-4) << open;
        change([&] { doc.deleteElementAndChildren(hole->getId()); });
    }
}

// Shared nested parts are cut with their panel.
TEST_F(TerraceTest, PartsOfACornerPanelAreCutWithIt) {
    const FamilySymbol* tray = loadPanelWithBlock({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2, &doc);
    ASSERT_TRUE(tray);
    EXPECT_EQ(change([&] { terrace->setPanelTypeId(tray->getId()); }), Err_Success);
    // Asks the panel's table on every call instead of keeping the block, so the lookup also holds
    // after the opening is deleted and after the undo.
    const auto getBlock = [&](const FamilyInstance* panel) {
        EXPECT_EQ(panel->getSubInstTable().size(), 1u);
        return doc.getElement(panel->getSubInstTable().begin()->first);
    };
    const FamilyInstance* cut = getCornerPanel();
    // The block is an element of its own, with a volume of 1 when whole. The sloped edge that
    // trims its panel leaves 0.2706 of it.
    EXPECT_NEAR(volumeOfAll(getBlock(cut)), 0.2706, 1e-4);
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(corner->getId())}); }), Err_Success);
    EXPECT_NEAR(volumeOfAll(getBlock(cut)), 1, 1e-6);
    EXPECT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOfAll(getBlock(cut)), 0.2706, 1e-4);
}

// Counts the family instances that a plan draws. An instance may contribute several shapes, so ids
// are gathered in a set. The floor and other kinds of elements are left out, while nested parts
// count separately from their panel.
std::size_t countShown(const DBViewPlan* plan) {
    kvo::Set<ElementId> seen;
    const ViewPicture picture(plan);
    for (const ViewPicture::Shape& shape : picture.getShapes())
        if (plan->getDocument()->getElementAs<FamilyInstance>(shape.elementId))
            seen.insert(shape.elementId);
    return seen.size();
}

TEST_F(TerraceTest, HiddenPanelsHideTheirParts) {
    const FamilySymbol* tray = loadPanelWithBlock({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2, &doc);
    const DBViewPlan* plan = nullptr;
    change([&] {
        terrace->setPanelTypeId(tray->getId());
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
    });
    // The third round shows that hiding can be reversed: panels and blocks must both return.
    for (const bool isShown : {true, false, true}) {
        EXPECT_EQ(change([&] { terrace->setShouldDisplayComponents(isShown); }), Err_Success);
        EXPECT_EQ(countShown(plan), isShown ? 12u : 0u) << "six panels with a block each";
    }
}

TEST_F(TerraceTest, PanelsBelongToTheOptionOfTheirFloor) {
    DBViewPlan* plan = nullptr;
    const DesignOption* stone = nullptr;
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        auto* set = draw(new DesignOptionSet(&doc, "Terrace"));
        // The order matters: a plan shows the first option of a set unless told otherwise, and the
        // floor goes into the second.
        set->addOption("Lawn");
        stone = set->addOption("Stone");
    });
    // Only the slab is assigned to the option. The panels have to take it over from there, or the
    // plan would still show them.
    change([&] { slab->setDesignOptionId(stone->getId()); });
    EXPECT_EQ(countShown(plan), 0u) << "the lawn is shown";
    // Smaller tiles need more panels than there were. Those created now must join the option too,
    // although the slab isn't touched in this change.
    change([&] { terrace->setTileSize(1.5); });
    EXPECT_EQ(countShown(plan), 0u) << "new panels as well";
    change([&] { showOption(plan, stone->getId()); });
    EXPECT_EQ(countShown(plan), terrace->getPanels().size());
}

TEST_F(TerraceTest, PanelsAreBuiltAndDemolishedWithTheirFloor) {
    DBViewPlan* plan = nullptr;
    const ProjectPhase* phases[2];
    change([&] {
        // Appends the phases in the order of the array, so the second one is later than the first.
        // The checks below rely on this.
        for (const ProjectPhase*& phase : phases) {
            phase = draw(new ProjectPhase(&doc, "Phase"));
            AllProjectPhases::getOrCreate(&doc)->appendPhase(phase->getId());
        }
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        plan->setViewPhaseId(phases[0]->getId());
    });
    EXPECT_EQ(countShown(plan), 6u);
    // The plan looks at the first phase, and the slab now starts in the second. As with design
    // options, the phases of the panels are not set here but have to follow.
    change([&] { slab->setPhaseCreated_(phases[1]->getId()); });
    EXPECT_EQ(countShown(plan), 0u) << "it is not built yet";
    // Now the slab exists from the first phase and is demolished in the second, which is also the
    // phase the plan moves to.
    change([&] {
        slab->setPhaseCreated_(phases[0]->getId());
        slab->setPhaseDemolished_(phases[1]->getId());
        plan->setViewPhaseId(phases[1]->getId());
    });
    EXPECT_EQ(countShown(plan), 0u) << "it has gone";
}

TEST_F(TerraceTest, PanelsFollowTheirSurface) {
    const auto panels = terrace->getPanels();
    const auto* first = doc.getElementAs<FamilyInstance>(panels.begin()->second);
    const double top = first->getTrf().getOrigin().z;
    EXPECT_EQ(change([&] { terrace->setFlipped(1, true); }), Err_Success);  // the panels hang below the face
    expectVolumes(1.0359);
    expectHeights(first, top - 0.2, top);
    // This direction lies within the face: flipping it leaves the heights as they are, unlike
    // index 1, which decides on which side of the face the panels are.
    EXPECT_EQ(change([&] { terrace->setFlipped(0, true); }), Err_Success);
    expectHeights(first, top - 0.2, top);
    EXPECT_EQ(change([&] { terrace->setFlipped(1, false); }), Err_Success);
    expectHeights(first, top, top + 0.2);
    EXPECT_EQ(terrace->getPanels(), panels);

    EXPECT_EQ(change([&] { terrace->setBorderTileMode(BorderTileMode::Empty); }), Err_Success);
    // The corner tile is the only partial one, so leaving border tiles empty costs one panel.
    EXPECT_EQ(terrace->getPanels().size(), 5u);
    EXPECT_EQ(change([&] { terrace->setBorderTileMode(BorderTileMode::Overhang); }), Err_Success);
    expectVolumes(1.8);
    EXPECT_EQ(change([&] { EXPECT_EQ(terrace->setTileSize(1.5), Err_Success); }), Err_Success);
    // Each tile of 3 becomes four of 1.5, which gives 20 for the five whole ones. At the corner,
    // the edge on x + y = 12 leaves one small tile whole, halves two and removes the fourth.
    EXPECT_EQ(terrace->getPanels().size(), 4 * 5 + 3u);
    EXPECT_EQ(terrace->setTileSize(1e-9), Err_InvalidInput);

    // Terraces are copied and deleted as a whole.
    kvo::Map<ElementId, ElementId> copies;
    EXPECT_EQ(change([&] {
                  copyElementsInPlace(&doc, nullptr, {slab->getId(), corner->getId(), terrace->getId()}, &copies);
                  // The copied surface isn't in this list. It has to follow its floor, which the
                  // comparison of the two placements below confirms.
                  transformElements(&doc, {copies.at(slab->getId()), copies.at(corner->getId())},
                                    Trf::translation({20, 0, 0}));
              }),
              Err_Success);
    const auto* copy = doc.getElementAs<DividedSurface>(copies.at(terrace->getId()));
    ASSERT_EQ(copy->getPanels().size(), 23u);
    // Both maps are read from the beginning, so the comparison assumes that original and copy list
    // their tiles in the same order.
    const auto* original = doc.getElementAs<FamilyInstance>(terrace->getPanels().begin()->second);
    const auto* moved = doc.getElementAs<FamilyInstance>(copy->getPanels().begin()->second);
    EXPECT_TRUE(moved->getTrf().isEqual(Trf::translation({20, 0, 0}) * original->getTrf(), 1e-6));
    EXPECT_EQ(change([&] {
                  // Here the floor is not among the copied elements, so the new surface would have
                  // no face to divide. The count at the end shows that no panels came of it.
                  copyElementsInPlace(&doc, nullptr, {moved->getId(), copy->getId()}, nullptr);
              }),
              Err_Success);
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(slab->getId())}); }), Err_Success);
    // Deleting the slab took the original panels along. What is left are the 23 of the moved copy.
    EXPECT_EQ(doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(), 23u);
}

TEST_F(TerraceTest, MirroringAFloorMirrorsItsPanels) {
    const FamilySymbol* tray = loadPanelWithBlock({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, 0.2, &doc);
    EXPECT_EQ(change([&] {
                  terrace->setPanelTypeId(tray->getId());
                  terrace->setTileSize(4);
              }),
              Err_Success);
    const auto panels = terrace->getPanels();
    // Collects two boxes per tile, the panel's and then its block's, in the order of the stored
    // map. Equal indices therefore mean the same element before and after mirroring.
    const auto findBoxes = [&] {
        std::vector<Outline> boxes;
        for (const auto& [tile, id] : panels) {
            const auto* panel = doc.getElementAs<FamilyInstance>(id);
            for (ElementId each : {id, panel->getSubInstTable().begin()->first})
                EXPECT_TRUE(doc.getElement(each)->getBBox(&boxes.emplace_back()));
        }
        return boxes;
    };
    Trf mirror;
    // Must describe the same plane as the call below, x = 11, where a point at x goes to 22 - x.
    // The floor from 0 to 9 lands between 13 and 22.
    mirror.setMirrorTrf({11, 0, 0}, {1, 0, 0});
    const std::vector<Outline> before = findBoxes();
    EXPECT_EQ(change([&] {
                  // Only the floor and its opening are mirrored. The panels are expected to follow
                  // as the same elements, including their blocks.
                  mirrorElements(&doc, {slab->getId(), corner->getId()}, Plane(XYZ(1, 0, 0), XYZ(11, 0, 0)));
              }),
              Err_Success);
    EXPECT_EQ(terrace->getPanels(), panels);
    const std::vector<Outline> now = findBoxes();
    for (std::size_t i = 0; i < before.size(); ++i) {
        Outline expected = before[i];
        // Mirroring swaps the low and the high side in x, so the expected box comes from
        // transforming the whole outline and not its two corners separately.
        expected.transform(mirror);
        EXPECT_TRUE(vecAlmostEqual(now[i].getMin(), expected.getMin(), 1e-6)) << i;
        EXPECT_TRUE(vecAlmostEqual(now[i].getMax(), expected.getMax(), 1e-6)) << i;
    }
}

// A component may contain a divided face. Shared parts of its panels are elements in the project, and are trimmed in
// the same way.
struct StageTest : TerraceProject, testing::WithParamInterface<bool> {};
TEST_P(StageTest, ComponentsIncludeThePanelsOfADividedFace) {
    const bool isShared = GetParam();  // then the panels are also elements of the project
    const TempFile file;
    const AString path = (file.folder + "/Stage").c_str();
    ADocument stage;
    initStyleSettings(&stage, UnitSystem::Metric);
    ASSERT_TRUE(createFamilyOfCategory(&stage, OST_GenericModel, false));
    FamilySymbol* tray = loadPanelWithBlock({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2, &stage);
    ASSERT_TRUE(tray);
    if (isShared) {
        EXPECT_EQ(World::changeIn(&stage, [&] { tray->getSymbolFamily()->setShared(true); }), Err_Success);
    }
    Drawing drawing(&stage);
    ExtrusionElem* block = nullptr;
    EXPECT_EQ(World::changeIn(&stage,
                              [&] {
                                  const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
                                  // The outline is a square of 9 and a triangle of 4.5, so at
                                  // height 1 the block has a volume of 13.5. Its top offers one
                                  // whole tile and one half.
                                  block = ExtrusionElem::create(
                                      &stage, drawing.addSketch(plane, {{0, 0, 0}, {6, 0, 0}, {3, 3, 0}, {0, 3, 0}}), 0,
                                      1);
                                  TilePatternType::createHardcodedTilePatternTypes(&stage);
                              }),
              Err_Success);
    DividedSurface* top = nullptr;
    EXPECT_EQ(World::changeIn(&stage,
                              [&] {
                                  const GeomRef face(block->getId(), block->getEndFaceId(1));
                                  top = DividedSurface::create(&stage, face, TilePatternType::find(&stage, 1)->getId(),
                                                               3);
                                  ASSERT_TRUE(top);
                                  top->setPanelTypeId(tray->getId());
                              }),
              Err_Success);
    EXPECT_EQ(top->getPanels().size(), 2u);
    EXPECT_EQ(DocumentFile::saveAs(&stage, path), Err_Success);
    FamilySymbol* type = nullptr;
    loadFamily(&doc, path);
    // The loaded family bears the name of its file, which is how its type is told from those
    // already in the project.
    for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (AString name; doc.getElementAs<FamilySymbol>(id)->getSymbolFamily()->getName(&name) == "Stage")
            type = doc.getElementAs<FamilySymbol>(id);
    ASSERT_TRUE(type);
    FamilyInstance* placed = nullptr;
    EXPECT_EQ(change([&] {
                  XYZ at(0, 20, 0);
                  placed = draw(FamilyInstance::create(&doc, at.data(), type->getId()));
              }),
              Err_Success);
    // The block, a whole panel, and half a panel with a strip along the slope.
    const double strip = std::sqrt(2) / 6, half = (9 - (3 - strip) * (3 - strip) / 2);
    // Shared panels are elements of their own and no longer part of the component's geometry,
    // which leaves the block. Otherwise they add 0.2 * (9 + 5.1793) = 2.8359.
    EXPECT_NEAR(volumeOfAll(placed), isShared ? 13.5 : 13.5 + 0.2 * (9 + half), 1e-4);
    double all = 0;
    // Adds up the component and the instances nested in others. The panels of the terrace have no
    // parent instance and stay out. The sum is the same in both modes, since sharing only moves
    // volume between elements. The last two terms are the blocks of the two trays, one whole and
    // one cut.
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const auto* part = doc.getElementAs<FamilyInstance>(id); part == placed || part->getSuperInstance())
            all += volumeOfAll(part);
    EXPECT_NEAR(all, 13.5 + 0.2 * (9 + half) + 1 + 0.2706, 1e-4);
}
INSTANTIATE_TEST_SUITE_P(SharedPanels, StageTest, testing::Bool());

TEST_F(TerraceTest, ResizingATypeUpdatesItsNumberOfPanels) {
    const TempFile file;
    const AString path = (file.folder + "/Bench").c_str();
    ADocument bench;
    initStyleSettings(&bench, UnitSystem::Metric);
    ASSERT_TRUE(createFamilyOfCategory(&bench, OST_GenericModel, false));
    const FamilySymbol* tray = loadPanelWithBlock({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2, &bench);
    ASSERT_TRUE(tray);
    Drawing drawing(&bench);
    const ExtrusionElem* seat = nullptr;
    World::changeIn(&bench, [&] {
        seat = drawStretched(&drawing, drawing.addParameter("Length", 6), {6, 3, 1});
        TilePatternType::createHardcodedTilePatternTypes(&bench);
    });
    World::changeIn(&bench, [&] {
        DividedSurface::create(&bench, GeomRef(seat->getId(), seat->getEndFaceId(1)),
                               TilePatternType::find(&bench, 1)->getId(), 3)
            ->setPanelTypeId(tray->getId());
    });
    ASSERT_EQ(DocumentFile::saveAs(&bench, path), Err_Success);
    loadFamily(&doc, path);
    FamilySymbol* type = nullptr;
    for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (doc.getElementAs<FamilySymbol>(id)->getFamilyName() == "Bench")
            type = doc.getElementAs<FamilySymbol>(id);
    ASSERT_TRUE(type);
    FamilyInstance* placed = nullptr;
    change([&] {
        XYZ at(0, 20, 0);
        placed = draw(FamilyInstance::create(&doc, at.data(), type->getId()));
    });
    // Takes the first parameter in the list to be the length, so another one listed before it
    // would break the test.
    const ElementId length = type->getSymbolFamily()->getDefaultParams()->listFamParams(true, true)[0];
    // The second length ends with half a panel, plus a strip beyond the edge.
    for (const auto& [value, numPanels, volume] : {std::tuple(9.0, 3, 32.4), {7.5, 3, 27.1}, {3.0, 1, 10.8}}) {
        const DoubleParameterValue wanted(value);
        EXPECT_EQ(change([&] { type->setParameterValue(length, &wanted); }), Err_Success);
        // The table holds the nested blocks, one for each tray, so its size gives the number of
        // panels.
        EXPECT_EQ(static_cast<int>(placed->getSubInstTable().size()), numPanels) << value;
        EXPECT_NEAR(volumeOfAll(placed), volume, 1e-6) << value;
    }
}

// Families created for a pattern have their points on the nodes of a tile.
TEST_F(TerraceTest, ATilePatternFamilyFitsItsTiles) {
    const FamilySymbol* type = loadDrawnFamily(&doc, "Tile", OST_CurtainWallPanels, [](ADocument* drawn) {
        const FamilyBase* family = drawn->getOwnerFamilyBase();
        Arr<ReferencePoint*> points;
        for (ElementId id : getAdaptiveOwnerFamBaseCell(family)->getElementIds())
            points.push_back(drawn->getElementAs<ReferencePoint>(id));
        ASSERT_EQ(points.size(), 4);
        EXPECT_LT(vecLength(points[2]->getPosition() - XYZ(10, 10, 0)), 1e-9);
        // The points of such a family are bound to the nodes of its grid, so this move has no
        // effect.
        points[2]->setPosition({11, 11, 0});
        EXPECT_LT(vecLength(points[2]->getPosition() - XYZ(10, 10, 0)), 1e-9) << "it stays on the grid";
        drawPanelBetween(drawn, points, 0.2);
    });
    ASSERT_TRUE(type);
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    EXPECT_EQ(families->getTilePatternIdFromLoadedFamBase(type->getSymbolFamily()), terrace->getTilePatternId());
    EXPECT_EQ(change([&] { terrace->setPanelTypeId(type->getId()); }), Err_Success);
    // The family is drawn on a grid of 10, yet on tiles of 3 its panels have the usual volumes:
    // the points adapt to the nodes.
    expectVolumes(1.0359);
}

TEST(TilePatternFamily, ATilePatternFamilyCanChangeItsPattern) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    ASSERT_TRUE(createFamilyOfCategory(&doc, OST_CurtainWallPanels, false));
    const FamilyBase* family = doc.getOwnerFamilyBase();
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    const ElementId gridId = families->getTilePatternGridIdFromOwnerFam(family);
    // A new family has one line for each side of its tile, so the number of lines tells the
    // pattern: four at first, six for the hexagon.
    const auto countLines = [&] { return doc.getElementTable().getIds(CurveElem::s_GetARunTimeClass()).size(); };
    EXPECT_EQ(countLines(), 4u);
    EXPECT_EQ(World::changeIn(&doc,
                              [&] {
                                  const ElementId hexagon = TilePatternType::find(&doc, 4)->getId();
                                  EXPECT_EQ(families->changeTilePatternFamilyPattern(&doc, hexagon), Err_Success);
                              }),
              Err_Success);
    EXPECT_EQ(countLines(), 6u);
    EXPECT_EQ(getAdaptiveOwnerFamBaseCell(family)->getNumPlacementPoints(), 6);
    // The grid is still the same element. The pattern was changed in place, so references to the
    // grid remain valid.
    EXPECT_EQ(families->getTilePatternGridIdFromOwnerFam(family), gridId);
    EXPECT_TRUE(families->hasTilePatternFamCell(family));
}

// The panels had another type before, and an unrelated change in between did not query their dependencies.
TEST_F(TerraceTest, RetypedPanelsAreUpdatedWhenTheirNewFamilyReloads) {
    const FamilySymbol* other = loadPanel("Other", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    Floor* yard = nullptr;
    DividedSurface* paving = nullptr;
    change([&] {
        // Starts at x = 20, clear of the terrace, with the same size but no opening, so the yard
        // has six whole tiles.
        const VarSketch* outline = addSketch(addSketchPlane(floor), {{20, 0, 0}, {29, 0, 0}, {29, 6, 0}, {20, 6, 0}});
        yard = Floor::create(&doc, slab->getTypeId(), const_cast<VarSketch*>(outline));
        yard->setAssocLevelId_Internal(floor->getId());
    });
    change([&] {
        Arr<int> top;
        yard->getTopOrBottomFaces(true, &top);
        paving =
            DividedSurface::create(&doc, GeomRef(yard->getId(), top[0]), TilePatternType::find(&doc, 1)->getId(), 3);
        paving->setPanelTypeId(square->getId());
    });
    // The panels already exist with the square type and now change to the other family. A reload
    // of that family must reach them.
    change([&] { paving->setPanelTypeId(other->getId()); });
    // Gives a terrace panel the type it already has. This is the unrelated change, and it doesn't
    // involve the yard.
    change([&] { Drawing::changeType(getCornerPanel(), getCornerPanel()->getTypeId()); });

    const TempFile file;
    const AString path = (file.folder + "/Other").c_str();
    ADocument drawn;
    initStyleSettings(&drawn, UnitSystem::Metric);
    createFamilyOfCategory(&drawn, OST_GenericModel, false);
    World::changeIn(&drawn, [&] { drawPanel(&drawn, {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2); });
    ASSERT_EQ(DocumentFile::saveAs(&drawn, path), Err_Success);
    setFamilyReloadAnswer({true, true, true});
    const RegenLog log(&doc);
    ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, nullptr);
    setFamilyReloadAnswer({});
    const auto isReload = [](const Atom& atom) { return atom.getType() == AtomType::FamilyReload; };
    // One reload step for each of the yard's panels, 3 * 2 = 6. The terrace still uses the square,
    // so its panels must not appear here.
    EXPECT_EQ(std::ranges::count_if(log.getExecuted(), isReload), 6);
    // The new version has three points and doesn't fit the tiles, so reports are to be expected.
    // They are dropped, as this test is only about the executed steps.
    ReportSinks::clear();
}

}  // namespace
