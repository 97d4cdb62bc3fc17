// Lines divide a wall, and panels fill its cells.
#include "Annora/DBViewSchedule.h"
#include "Formex/Edge.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "app/house/InsertFamily.h"
#include "tests/Mullara/CurtainProject.h"

#include <numbers>

namespace {

using CurtainWallTest = CurtainProject;

TEST_F(CurtainWallTest, PanelsFollowTheWallAndItsGridLines) {
    EXPECT_FALSE(front->getGeometry() && front->getGeometry()->computeVolume()) << "it has no solid";
    // One panel fills the whole wall: 12 * 6 * 0.1 = 7.2.
    EXPECT_EQ(getVolumes(front), std::vector<double>{7.2});

    CurtainGridLine *four = nullptr, *eight = nullptr;
    // Two upright lines and a level one make 3 * 2 cells, each 4 wide and 3 high: 4 * 3 * 0.1 =
    // 1.2.
    changeTo("lines", std::vector<double>(6, 1.2), [&] {
        four = addLine(front, GridDirection::Upright, 4);
        eight = addLine(front, GridDirection::Upright, 8);
        addLine(front, GridDirection::Level, 3);
    });
    // The six cells have the same size, so their panels share one computed type.
    EXPECT_EQ(countHiddenTypes(glass), 1);
    const FamilyInstance* first = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(first);
    // A panel's origin is in the middle of its cell's lower edge: 10 + 4 / 2 = 12.
    EXPECT_TRUE(vecAlmostEqual(first->getTrf().getOrigin(), {12, 5, 0}, 1e-9));

    // The columns are now 5, 3 and 4 wide, which gives 1.5, 0.9 and 1.2, each twice.
    changeTo("line 4 goes to 5", {0.9, 0.9, 1.2, 1.2, 1.5, 1.5}, [&] { four->setDistance(5); });
    // The wall is 14 long and the lines keep their distances, so the last column takes up the
    // difference: 14 - 8 = 6 wide, or 1.8 per panel.
    changeTo("the wall gets longer", {0.9, 0.9, 1.5, 1.5, 1.8, 1.8}, [&] {
        front->getCurveDriverForWrite()->setLineEnd(front, 1, {24, 5, 0});
    });
    // The columns beside the deleted line merge: 14 - 5 = 9 wide, and 9 * 3 * 0.1 = 2.7.
    changeTo("line 8 goes", {1.5, 1.5, 2.7, 2.7}, [&] { deletePicks(&doc, {Pick(eight->getId())}); });
}

TEST_F(CurtainWallTest, PanelsOfACopiedGroupAreOnTheLevelOfTheirWall) {
    const Level* upper = nullptr;
    const ElementGroup* copy = nullptr;
    change([&] {
        // The level at 10 has to exist before the group is placed there, so that the copied wall
        // can be assigned to it.
        upper = addLevel(10);
        copy = ElementGroup::create(&doc, {front->getId()}, "Front")->place(Trf::translation({0, 0, 10}));
    });
    ASSERT_TRUE(copy);
    // The group has one member, so the first entry of the map is the pair of the original wall and
    // its copy.
    const auto* there = doc.getElementAs<VWall>(copy->getMembers().begin()->second);
    const FamilyInstance* panel = getMember(there, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    EXPECT_EQ(panel->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), upper->getId());
}

// The height is either set by a labelled dimension or measured by it. The panel's thickness is 1/60 of it.
TEST_F(CurtainWallTest, PanelsFillTheirCellWithAnyHeightParameter) {
    for (const bool isMeasured : {false, true}) {
        const FamilySymbol* type =
            loadDrawnFamily(&doc, isMeasured ? "Measured" : "Labelled", OST_GenericModel, [&](ADocument* drawn) {
                Drawing drawing(drawn);
                FamilyBase* family = drawn->getOwnerFamilyBase();
                const RefPlane *left = drawing.addPlane(0, -1), *right = drawing.addPlane(0, 1),
                               *bottom = drawing.addPlane(2, 0), *top = drawing.addPlane(2, 2);
                const ElementId height = drawing.addParameter("Height", 2),
                                thickness = drawing.addParameter("Thickness", 0.1);
                // Turns the parameter from one that drives the distance of the planes into one
                // that reads it. The dimension below is the same in both cases.
                family->getDefaultParamsForWrite()->setReportingParam(height, isMeasured);
                drawing.addDimension(bottom, top, {0, 0, 1})->setSegParamId(drawing.evaluator, 0, height);
                // The plate starts at its sketch plane instead of being centred on it. Its end
                // offset is then its whole thickness, which is why binding the end alone to the
                // parameter below is enough.
                CurtainFamilies::drawBetween(drawing, {-1, 0, 0}, {1, 0, 2}, 0.1, {left, right, bottom, top}, true);
                EXPECT_EQ(drawing.makePanel(left, right, bottom, top), Err_Success);
                EXPECT_EQ(family->setFormula(thickness, "Height / 60"), Err_Success);
                for (const ElementId id : drawn->getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass()))
                    EXPECT_EQ(PEP::bindProp(drawn->getElement(id), ExtrusionElem::getEndParamId(1), thickness),
                              Err_Success);
            });
        change([&] { EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, type->getId()), Err_Success); });
        // The cell is 6 high, so the thickness is 6 / 60 = 0.1 and the volume 12 * 6 * 0.1 = 7.2.
        // Taken from the drawn height of 2, it would be a third of that.
        EXPECT_EQ(getVolumes(front), std::vector<double>{7.2}) << isMeasured;
    }
}

// A sheet without parameters or locked lines. Its left edge is on the centre plane of the family.
TEST_F(CurtainWallTest, PlainOutlinesOfPanelsFillTheirCell) {
    for (const bool isMadeFirst : {false, true}) {
        const FamilySymbol* type =
            loadDrawnFamily(&doc, isMadeFirst ? "Before" : "After", OST_GenericModel, [&](ADocument* drawn) {
                Drawing drawing(drawn);
                const RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, 2),
                               *bottom = drawing.addPlane(2, 0), *top = drawing.addPlane(2, 3);
                const auto makePanel = [&] { EXPECT_EQ(drawing.makePanel(left, right, bottom, top), Err_Success); };
                // The family becomes a panel either before or after its sheet is drawn. The result
                // must not depend on this order.
                if (isMadeFirst)
                    makePanel();
                const SketchPlane* front = drawing.addSketchPlane(drawing.addPlane(1, 0));
                // The sheet has the size of the four planes, 2 by 3, but no dimension ties it to
                // them. It must be stretched to the cell of 12 by 6 nevertheless.
                ExtrusionElem::create(drawn, drawing.addSketch(front, {{0, 0, 0}, {2, 0, 0}, {2, 0, 3}, {0, 0, 3}}), 0,
                                      0.1);
                if (!isMadeFirst)
                    makePanel();
            });
        change([&] { EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, type->getId()), Err_Success); });
        EXPECT_EQ(getVolumes(front), std::vector<double>{7.2}) << isMadeFirst;
    }
}

TEST_F(CurtainWallTest, PanelsReportWhyTheyDoNotFitTheirCell) {
    const FamilySymbol* type = loadDrawnFamily(&doc, "Louvres", OST_GenericModel, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const RefPlane *left = drawing.addPlane(0, -1), *right = drawing.addPlane(0, 1),
                       *bottom = drawing.addPlane(2, 0), *top = drawing.addPlane(2, 3);
        const ElementId height = drawing.addParameter("Height", 3), louvres = drawing.addParameter("Louvres", 1);
        drawing.addDimension(bottom, top, {0, 0, 1})->setSegParamId(drawing.evaluator, 0, height);
        CurtainFamilies::drawBetween(drawing, {-1, 0, 0}, {1, 0, 3}, 0.1, {left, right, bottom, top});
        EXPECT_EQ(drawing.makePanel(left, right, bottom, top), Err_Success);
        // At the drawn height of 3 this gives 1, which is the distance between the two planes
        // dimensioned below.
        EXPECT_EQ(drawn->getOwnerFamilyBase()->setFormula(louvres, "Height - 2 ft"), Err_Success);
        drawing.addDimension(drawing.addPlane(1, 5), drawing.addPlane(1, 6), {0, 1, 0})
            ->setSegParamId(drawing.evaluator, 0, louvres);
    });
    change([&] { EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, type->getId()), Err_Success); });
    // Removes what was shown while the type was set up, so that the text gathered below comes from
    // the new grid line.
    doc.getFailures()->clearShown();
    // Leaves a lower cell that is 1 high. There the formula gives 1 - 2 = -1, which can't be the
    // distance of two planes.
    change([&] { addLine(front, GridDirection::Level, 1); });
    std::string told;
    // Collects the text of all failures, because the one that is looked for need not be the first.
    for (const ShownFailure& failure : doc.getFailures()->getShown())
        told += std::string(failure.text.c_str()) + "\n";
    EXPECT_NE(told.find("not allowed: Louvres"), std::string::npos) << told;
}

TEST_F(CurtainWallTest, OpenVentsHangFromTheTopOfTheirCell) {
    const FamilySymbol* vent = loadDrawnFamily(&doc, "Vent", OST_GenericModel, [](ADocument* drawn) {
        constexpr double opened = std::numbers::pi / 6;
        Drawing drawing(drawn);
        const RefPlane *top = drawing.addPlane(2, 2), *upright = drawing.addPlane(1, 0);
        EXPECT_EQ(drawing.makePanel(drawing.addPlane(0, -1), drawing.addPlane(0, 1), drawing.addPlane(2, 0), top),
                  Err_Success);
        const ElementId opening =
            drawing.addParameter("Opening", Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)), opened);
        // The hinge is on the top plane. `down` is a unit vector tilted by 30 degrees from the
        // vertical, (0, -0.5, -0.87), and the sheet is drawn in the plane that contains it.
        const XYZ hinge(0, 0, 2), down(0, -std::sin(opened), -std::cos(opened)), across(1, 0, 0);
        const RefPlane* plane =
            drawing.draw(new RefPlane(drawn, ElementId(), ElementId(), across, hinge, hinge + down));
        OwnerArr<SegInPlaneRef> refs;
        for (const RefPlane* ref : {upright, plane})
            refs.append(new GeomSegInPlaneRef(Drawing::refTo(ref)));
        // Ties the tilt of the plane to the parameter through its angle with the upright plane at
        // the hinge.
        drawing.draw(new AngularDim(drawn, std::move(refs), hinge, 1, -across, {0, 0, -1}))
            ->setSegParamId(drawing.evaluator, 0, opening);
        ExtrusionElem::create(
            drawn,
            drawing.addSketch(drawing.addSketchPlane(plane),
                              {hinge - across, hinge + across, hinge + across + down, hinge - across + down}),
            0, 0.001);
    });
    change([&] { EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, vent->getId()), Err_Success); });
    Outline box;
    ASSERT_TRUE(getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom})->getBBox(&box));
    // The wall is 6 high, so the sheet must have gone up with the top plane, from 2 to 6. The
    // tolerance leaves room for its thickness of 0.001.
    EXPECT_NEAR(box.getMax().z, 6, 0.002);
}

TEST_F(CurtainWallTest, ElementsOnPanelsStayWhenGridLinesMove) {
    const FamilySymbol* lamps = loadDrawnFamily(&doc, "Lamp", OST_GenericModel, [](ADocument* drawn) {
        getOwnerFamily(drawn)->setWorkPlaneBased(true);
        Drawing drawing(drawn);
        const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
        ExtrusionElem::create(drawn, drawing.addSketch(ground, {{0, 0, 0}, {0.2, 0, 0}, {0.2, 0.2, 0}}), 0, 0.1);
    });
    CurtainGridLine *upright = nullptr, *level = nullptr;
    change([&] {
        upright = addLine(front, GridDirection::Upright, 6);
        level = addLine(front, GridDirection::Level, 3);
    });
    const Instance* lamp = nullptr;
    // Placed at y = 4.9, but hosted by the wall. The panel's face is half a thickness in front of
    // the wall's line, at 5 - 0.05 = 4.95, and that is where the lamp is expected below.
    change([&] { lamp = Drawing::place(lamps, {12, 4.9, 5}, front); });
    ASSERT_TRUE(lamp) << reason;
    // Performs the work as a change of its own and then compares the lamp's origin with the given
    // point.
    const auto expectAt = [&](const XYZ& point, auto work) {
        EXPECT_EQ(change(work), Err_Success);
        EXPECT_LT(vecDist(lamp->getTrf().getOrigin(), point), 1e-9) << lamp->getTrf().getOrigin().x;
    };
    // The lamp is 2 from the wall's start and 5 up, so it is in the upper left cell before and
    // after the lines move. It must keep its place although that cell shrinks.
    expectAt({12, 4.95, 5}, [&] {
        upright->setDistance(3);
        level->setDistance(4);
    });
    // The wall's start moves away by 2, and the lamp stays where it is in space instead of keeping
    // its distance from the start.
    expectAt({12, 4.95, 5}, [&] { front->getCurveDriverForWrite()->setLineEnd(front, 0, {8, 5, 0}); });
    // Moving the whole wall does carry the lamp along, by (1, 2).
    expectAt({13, 6.95, 5}, [&] { transformElements(&doc, {front->getId()}, Trf::translation({1, 2, 0})); });
    const FamilySymbol* thick = loadPanelFamily("Thick", OST_CurtainWallPanels, 0.4);
    // The wall's line is now at y = 7 and the panel 0.4 thick, so its face, and the lamp with it,
    // goes to 7 - 0.2 = 6.8.
    expectAt({13, 6.8, 5}, [&] { curtain->setMemberTypeId(AUTO_PANEL_WALL, thick->getId()); });
}

TEST_F(CurtainWallTest, ResizedPanelReusesItsHiddenType) {
    // Four sizes in a row, ending at 12 * 8 * 0.1 = 9.6. A computed type for each size would leave
    // several behind, but one is expected.
    for (const double height : {5.0, 4.0, 7.0, 8.0})
        EXPECT_EQ(change([&] { front->setHeight(height); }), Err_Success);
    EXPECT_EQ(getVolumes(front), std::vector<double>{9.6});
    EXPECT_EQ(countHiddenTypes(glass), 1);
}

TEST_F(CurtainWallTest, AnUnlockedPanelCanBecomeADoor) {
    const FamilySymbol* door = loadPanelFamily("Door", OST_Doors, 0.2);
    change([&] {
        addLine(front, GridDirection::Upright, 4);
        addLine(front, GridDirection::Upright, 8);
        addLine(front, GridDirection::Level, 3);
    });
    // The cell right of the first line: the middle one of the lower row, between 4 and 8.
    FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::FirstDrawn, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    const auto retype = [&](const FamilySymbol* type) {
        Err err = Err_Success;
        // The error is kept outside the lambda because change() reports on the whole transaction,
        // not on this call.
        change([&] { err = panel->changeTypeIdInternal(type->getId(), nullptr, true); });
        return err;
    };
    const auto lock = [&](bool isLocked) { lockElement(&doc, panel->getId(), isLocked); };
    EXPECT_EQ(retype(door), Err_Failure) << "it is locked";
    // The door is twice as thick as the glass: 4 * 3 * 0.2 = 2.4. The other five cells keep 1.2.
    const std::vector<double> withDoor = {1.2, 1.2, 1.2, 1.2, 1.2, 2.4};
    changeTo("door", withDoor, [&] {
        lock(false);
        EXPECT_TRUE(panel->isValidType(ElemRecAccess(&doc, door->getId())));
        EXPECT_EQ(panel->changeTypeIdInternal(door->getId(), nullptr, true), Err_Success);
    });
    // The door reports the size of its cell, 4 wide and 3 high with an area of 12, and not the
    // size its family was drawn with.
    for (const auto& [param, value] :
         {std::pair(HOST_AREA_COMPUTED, 12.0), {FAMILY_WIDTH_PARAM, 4.0}, {CURTAIN_WALL_PANELS_HEIGHT, 3.0}}) {
        const Owner<ParameterValue> found = panel->getParameterValue(param);
        EXPECT_TRUE(found && found->isDouble() && almostEqual(found->asDouble(), value)) << value;
    }
    // Deleting is refused even though the panel is unlocked, as it would leave the cell empty.
    change([&] { EXPECT_NE(deletePicks(&doc, {Pick(panel->getId())}), Err_Success); });
    EXPECT_EQ(getVolumes(front), withDoor);
    // Once locked, the panel takes the type from its wall again, so the door turns back into
    // glass.
    changeTo("locked", std::vector<double>(6, 1.2), [&] { lock(true); });
}

TEST_F(CurtainWallTest, AnUnlockedPanelKeepsTheTypeThatItsWallHasJustGot) {
    const FamilySymbol* thick = loadPanelFamily("Thick", OST_CurtainWallPanels, 0.2);
    const FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    changeTo("another type, and unlocked", {14.4}, [&] {
        // Both calls are in one change, so the panel is unlocked before the change has ended and
        // brought it the new type. It must still end up with that type: 12 * 6 * 0.2 = 14.4.
        curtain->setMemberTypeId(AUTO_PANEL_WALL, thick->getId());
        lockElement(&doc, panel->getId(), false);
    });
}

TEST_F(CurtainWallTest, CurtainPanelsCanBecomeDoorsButNotTiles) {
    // The tiles have the category of curtain panels, but makePanel() was not called for them. The
    // checks below show that category alone doesn't make types interchangeable.
    const FamilySymbol *door = loadPanelFamily("Door", OST_Doors, 0.1),
                       *tile = loadDrawnFamily(&doc, "Tile", OST_CurtainWallPanels, [](ADocument*) {}),
                       *other = loadDrawnFamily(&doc, "Other tile", OST_CurtainWallPanels, [](ADocument*) {});
    EXPECT_TRUE(glass->isSimilarType(ElemRecAccess(door)));
    EXPECT_FALSE(glass->isSimilarType(ElemRecAccess(tile)));
    EXPECT_FALSE(tile->isSimilarType(ElemRecAccess(glass)));
    EXPECT_TRUE(tile->isSimilarType(ElemRecAccess(other)));
}

TEST_F(CurtainWallTest, PanelsThatArePlacedByPointsCannotFillCells) {
    const FamilySymbol* type = loadDrawnFamily(&doc, "Sail", OST_GenericModel, [](ADocument* drawn) {
        // The family has both: a shape that depends on points, and the four planes of a curtain
        // panel. The planes alone must not make it acceptable.
        drawPanel(drawn, kSquare, 0.1);
        Drawing drawing(drawn);
        EXPECT_EQ(drawing.makePanel(drawing.addPlane(0, 0), drawing.addPlane(0, 4), drawing.addPlane(2, 0),
                                    drawing.addPlane(2, 4)),
                  Err_Success);
    });
    FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    changeTo("refused", {7.2}, [&] {
        EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, type->getId()), Err_InvalidInput);
        // Unlocked first, so that the lock can't be the reason for the refusals below.
        lockElement(&doc, panel->getId(), false);
        EXPECT_FALSE(panel->isValidType(ElemRecAccess(&doc, type->getId())));
        EXPECT_NE(panel->changeTypeIdInternal(type->getId(), nullptr, true), Err_Success);
    });
}

TEST_F(CurtainWallTest, PanelTypesDoNotOfferTheSizeOfTheirCell) {
    // Checked for the panel category and for doors, since either kind can fill a cell. The size
    // belongs to the cell, so a type must neither list nor change it.
    for (const FamilySymbol* type : {glass, loadPanelFamily("Door", OST_Doors, 0.1)}) {
        Arr<ElementId> listed;
        type->listParams(&listed);
        for (const ElementId id : {CURTAIN_WALL_PANELS_WIDTH, CURTAIN_WALL_PANELS_HEIGHT, DOOR_WIDTH, DOOR_HEIGHT})
            EXPECT_FALSE(listed.contains(id)) << id.getInt();
        EXPECT_FALSE(type->isParameterModifiable(CURTAIN_WALL_PANELS_WIDTH));
    }
}

// The wall divides the cell further, as specified by its type. If there is only one type, no other grid is available.
TEST_F(CurtainWallTest, ACurtainWallCanFillACell) {
    change([&] { addLine(front, GridDirection::Upright, 4); });
    FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    // The curtain wall's own type is not on offer, and there is no second type yet. The type
    // created below is accepted for the same panel.
    EXPECT_FALSE(panel->isValidType(ElemRecAccess(&doc, curtain->getId())));
    const FamilySymbol* thick = loadPanelFamily("Thick", OST_CurtainWallPanels, 0.2);
    CurtainHostAttr* other = nullptr;
    change([&] {
        other = draw(new CurtainHostAttr(&doc, OST_Walls));
        EXPECT_EQ(other->setMemberTypeId(AUTO_PANEL_WALL, thick->getId()), Err_Success);
    });
    ElementId wallId;
    // The left cell now belongs to the inner wall, so the outer one shows just its right panel: 8
    // * 6 * 0.1 = 4.8.
    changeTo("a curtain wall", {4.8}, [&] {
        lockElement(&doc, panel->getId(), false);
        EXPECT_TRUE(panel->isValidType(ElemRecAccess(&doc, other->getId())));
        EXPECT_EQ(panel->changeTypeIdInternal(other->getId(), &wallId, true), Err_Success);
    });
    auto* inner = doc.getElementAs<VWall>(wallId);
    ASSERT_TRUE(inner);
    // The inner wall happens to have the same volume, but from other sizes: 4 * 6 * 0.2 = 4.8.
    EXPECT_EQ(getVolumes(inner), std::vector<double>{4.8});
    EXPECT_EQ(change([&] { addLine(inner, GridDirection::Upright, 1); }), Err_Success);
    // The line divides the inner wall into widths of 1 and 3, so 1 * 6 * 0.2 = 1.2 and 3 * 6 * 0.2
    // = 3.6.
    EXPECT_EQ(getVolumes(inner), (std::vector<double>{1.2, 3.6}));
    EXPECT_EQ(change([&] { front->setHeight(3); }), Err_Success);
    // The inner wall follows the height of its cell. At half the height both volumes are halved.
    EXPECT_EQ(getVolumes(inner), (std::vector<double>{0.6, 1.8}));
}

TEST_F(CurtainWallTest, AWallCanFillACell) {
    const BasicWallType* brick = nullptr;
    const DBViewSchedule* panels = nullptr;
    change([&] {
        brick = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        ScheduleSchema schema("Panels");
        schema.setCategoryId(OST_CurtainWallPanels);
        schema.addField(&doc, FAMILY_WIDTH_PARAM);
        panels = addSchedule(schema);
    });
    change([&] {
        addLine(front, GridDirection::Upright, 4);
        addLine(front, GridDirection::Upright, 8);
        addLine(front, GridDirection::Level, 3);
    });
    // The third line drawn is the level one, so this is the upper left cell, which starts at
    // height 3.
    FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::FirstDrawn + 2});
    ASSERT_TRUE(panel);
    ElementId wallId;
    // Five glass panels are left. The wall in the sixth cell is no panel instance and is therefore
    // not in this list.
    changeTo("a wall", std::vector<double>(5, 1.2), [&] {
        lockElement(&doc, panel->getId(), false);
        EXPECT_TRUE(panel->isValidType(ElemRecAccess(&doc, brick->getId())));
        EXPECT_EQ(panel->changeTypeIdInternal(brick->getId(), &wallId, true), Err_Success);
    });
    const auto getWall = [&] { return doc.getElementAs<VWall>(wallId); };
    ASSERT_TRUE(getWall());
    // The wall fills its cell with its own thickness: 4 * 3 * 0.3 = 3.6.
    EXPECT_NEAR(volumeOfAll(getWall()), 3.6, 1e-9);
    const auto getArea = [&] { return front->getParameterValue(HOST_AREA_COMPUTED)->asDouble(); };
    // The whole face is 12 * 6 = 72, and the cell with the wall takes 4 * 3 = 12 from it. The
    // schedule of panels loses one row for the same reason.
    EXPECT_NEAR(getArea(), 60, 1e-9) << "without the wall in it";
    EXPECT_EQ(panels->getListedIds().size(), 5);
    EXPECT_TRUE(getWall()->isHostPanel());
    EXPECT_NEAR(getWall()->getBaseElevation_(), 3, 1e-9);

    EXPECT_EQ(change([&] { front->setHeight(8); }), Err_Success);
    // The line stays at 3, so the upper cells are now 8 - 3 = 5 high: 4 * 5 * 0.3 = 6.
    EXPECT_NEAR(volumeOfAll(getWall()), 6.0, 1e-9);
    EXPECT_EQ(change([&] { move(front, {0, 7, 0}); }), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(getWall()->getCurve()->getEnd(0), {10, 12, 0}, 1e-9));
    // The wall has the same exterior side as the curtain wall.
    for (const bool isMirrored : {true, false}) {
        EXPECT_EQ(change([&] { mirrorElements(&doc, {front->getId()}, Plane(XYZ(1, 0, 0), XYZ())); }), Err_Success);
        EXPECT_TRUE(vecAlmostEqual(getWall()->getCurve()->getEnd(0), {isMirrored ? -10.0 : 10.0, 12, 0}, 1e-9));
        EXPECT_EQ(getWall()->isFlipped_(), isMirrored);
        EXPECT_EQ(change([&] { front->flip_(&doc); }), Err_Success);
        EXPECT_EQ(getWall()->isFlipped_(), !isMirrored);
        EXPECT_EQ(change([&] { front->flip_(&doc); }), Err_Success);
    }
    // Deleting the wall, unlike deleting a panel, is allowed and gives the cell its glass again.
    // The upper panels are 4 * 5 * 0.1 = 2, and the area is back to 12 * 8 = 96.
    EXPECT_EQ(change([&] { deletePicks(&doc, {Pick(wallId)}); }), Err_Success);
    EXPECT_EQ(getVolumes(front), (std::vector<double>{1.2, 1.2, 1.2, 2, 2, 2})) << "the panel is back";
    EXPECT_EQ(panels->getListedIds().size(), 6);
    EXPECT_NEAR(getArea(), 96, 1e-9);
}

// The cell without room keeps its panel, but hides it.
TEST_F(CurtainWallTest, PanelReappearsWithItsCell) {
    change([&] { addLine(front, GridDirection::Upright, 8); });
    const FamilyInstance* last = getMember(front, GridPlace::Cell, {GridLineTag::FirstDrawn, GridLineTag::Bottom});
    const auto setEnd = [&](double x) { front->getCurveDriverForWrite()->setLineEnd(front, 1, {x, 5, 0}); };
    // The wall is 7 long now, so the line at 8 is beyond its end. The first cell takes the whole
    // length, 7 * 6 * 0.1 = 4.2, and the second has no room.
    changeTo("shorter", {4.2}, [&] { setEnd(17); });
    // At a length of 13 the line is inside again, with 8 * 6 * 0.1 = 4.8 before it and 5 * 6 * 0.1
    // = 3 behind it.
    changeTo("longer", {3.0, 4.8}, [&] { setEnd(23); });
    // It is the same element as at the start, not a new one in its place, so whatever refers to
    // the panel stays valid.
    EXPECT_EQ(getMember(front, GridPlace::Cell, {GridLineTag::FirstDrawn, GridLineTag::Bottom}), last);
    // Without the line a single cell of 13 by 6 remains: 7.8.
    changeTo("without the line", {7.8}, [&] { deletePicks(&doc, {Pick(getGrid(front)->getGridLineIds()[0])}); });
}

TEST_F(CurtainWallTest, GridLinesStayBetweenNeighboursAndFollowTheirWall) {
    CurtainGridLine *four = nullptr, *eight = nullptr;
    change([&] {
        four = addLine(front, GridDirection::Upright, 4);
        eight = addLine(front, GridDirection::Upright, 8);
        // Refused are places before the start, on either end, on the existing line and past the
        // end. NaN is tried too, because comparisons with it are false and a plain range check may
        // let it through.
        for (const double distance : {-1.0, 0.0, 4.0, 12.0, 13.0, double(NAN)})
            EXPECT_FALSE(CurtainGridLine::create(front, GridDirection::Upright, distance)) << distance;
        // 8.5 would carry the line past its neighbour at 8.
        EXPECT_EQ(four->setDistance(8.5), Err_InvalidInput);
        EXPECT_EQ(four->setDistance(NAN), Err_InvalidInput);
    });
    // Just the part along the wall counts, so the line goes from 4 to 3. The cells are then 3, 5
    // and 4 wide, or 1.8, 3.0 and 2.4.
    EXPECT_EQ(change([&] { move(four, {-1, 3, 7}); }), Err_Success);
    EXPECT_EQ(getVolumes(front), (std::vector<double>{1.8, 2.4, 3.0}));

    // Lines, panels and sizes must stay the same, whatever is done to the whole wall.
    const FamilyInstance* first = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    // Performs the work and then checks three things: the volumes, the origin of the first panel
    // and the direction of its x axis. The steps below build on each other.
    const auto expectAt = [&](const char* what, const XYZ& place, const XYZ& x, auto work) {
        SCOPED_TRACE(what);
        EXPECT_EQ(change(work), Err_Success);
        EXPECT_EQ(getVolumes(front), (std::vector<double>{1.8, 2.4, 3.0}));
        const Trf& trf = first->getTrf();
        EXPECT_TRUE(vecAlmostEqual(trf.getOrigin(), place, 1e-9)) << trf.getOrigin().x << ' ' << trf.getOrigin().y;
        EXPECT_TRUE(vecAlmostEqual(trf.getX(), x, 1e-9)) << trf.getX().x << ' ' << trf.getX().y;
    };
    // The panel was at 10 + 3 / 2 = 11.5. The line and the panel are selected along with their
    // wall, yet must be shifted once, to 12.5.
    expectAt("moved", {12.5, 7, 0}, {1, 0, 0}, [&] {
        transformElements(&doc, {front->getId(), four->getId(), first->getId()}, Trf::translation({1, 2, 0}));
    });
    // The wall's ends change places. The panel stays where it is and turns its x axis, so the line
    // can't simply have kept its distance from the new start.
    expectAt("reversed", {12.5, 7, 0}, {-1, 0, 0}, [&] {
        front->getCurveDriverForWrite()->setLineEnds(front, {23, 7, 0}, {11, 7, 0});
    });
    expectAt("back", {12.5, 7, 0}, {1, 0, 0}, [&] {
        front->getCurveDriverForWrite()->setLineEnds(front, {11, 7, 0}, {23, 7, 0});
    });
    // The panel is 1.5 from the axis at (11, 7), so a quarter turn brings it to (11, 7 + 1.5).
    expectAt("turned", {11, 8.5, 0}, {0, 1, 0}, [&] {
        rotateElements(&doc, {front->getId()}, GLine({11, 7, 0}, {11, 7, 1}), M_PI / 2);
    });
    expectAt("mirrored", {-11, 8.5, 0}, {0, 1, 0},
             [&] { mirrorElements(&doc, {front->getId()}, Plane(XYZ(1, 0, 0), XYZ())); });
}

// A wall in a cell is copied, too. Elements held by the grid are only copied together with it.
TEST_F(CurtainWallTest, CopiedCurtainWallHasItsOwnGridAndPanels) {
    CurtainGridLine* four = nullptr;
    const BasicWallType* brick = nullptr;
    change([&] {
        four = addLine(front, GridDirection::Upright, 4);
        brick = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
    });
    FamilyInstance* last = getMember(front, GridPlace::Cell, {GridLineTag::FirstDrawn, GridLineTag::Bottom});
    ASSERT_TRUE(last);
    ElementId wallId;
    change([&] {
        lockElement(&doc, last->getId(), false);
        EXPECT_EQ(last->changeTypeIdInternal(brick->getId(), &wallId, true), Err_Success);
    });
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        // Each is tried alone: the line, the panel that was replaced and the wall in the cell.
        // None may be copied without the curtain wall.
        for (const ElementId id : {four->getId(), last->getId(), wallId})
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {id}, &copies), Err_InvalidInput) << id.getInt();
    });
    EXPECT_EQ(change([&] {
                  EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {front->getId()}, &copies), Err_Success);
                  kvo::Set<ElementId> moved;
                  // The map leads from each original to its copy. All copies are moved together,
                  // so none is left at the place of the original.
                  for (const auto& [original, id] : copies)
                      moved.insert(id);
                  transformElements(&doc, moved, Trf::translation({0, 20, 0}));
              }),
              Err_Success);
    const auto *copy = doc.getElementAs<VWall>(copies[front->getId()]),
               *copiedWall = doc.getElementAs<VWall>(copies[wallId]);
    ASSERT_TRUE(copy && copiedWall);
    // Moves the line of the original alone. If the copy shared the grid or the line, its volumes
    // below would change too.
    change([&] { four->setDistance(6); });
    // In the original both cells are now 6 wide: 6 * 6 * 0.1 = 3.6 of glass and 6 * 6 * 0.3 = 10.8
    // of brick.
    EXPECT_EQ(getVolumes(front), std::vector<double>{3.6});
    EXPECT_NEAR(volumeOfAll(doc.getElement(wallId)), 10.8, 1e-9);
    // The copy still has its line at 4: 4 * 6 * 0.1 = 2.4 of glass and 8 * 6 * 0.3 = 14.4 of
    // brick, which starts at x = 10 + 4.
    EXPECT_EQ(getVolumes(copy), std::vector<double>{2.4});
    EXPECT_NEAR(volumeOfAll(copiedWall), 14.4, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(copiedWall->getCurve()->getEnd(0), {14, 25, 0}, 1e-9));
    const FamilyInstance* panel = getMember(copy, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    EXPECT_TRUE(vecAlmostEqual(panel->getTrf().getOrigin(), {12, 25, 0}, 1e-9));
}

TEST_F(CurtainWallTest, RowOfCurtainWallsHasEachPanelAndMullionOnce) {
    FamilySymbol* bar = loadMullionFamily("Bar", 0.2, 0.1);
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {front->getId()}, Trf::translation({0, 10, 0}), 3); });
    ASSERT_TRUE(row);
    // Counts instances by host and lists the numbers for the walls of the row. A member made
    // twice, or left behind by an update, would show as a higher number.
    const auto countMembers = [&] {
        std::map<ElementId, int> counts;
        for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            ++counts[doc.getElementAs<FamilyInstance>(id)->getHostId()];
        std::vector<int> all;
        for (int i = 0; i < row->getCount(); ++i)
            all.push_back(counts[row->getMember(i)[0]]);
        return all;
    };
    EXPECT_EQ(countMembers(), std::vector({1, 1, 1}));
    change([&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, bar->getId()); });
    // One panel and a mullion on each of the four borders.
    EXPECT_EQ(countMembers(), std::vector({5, 5, 5}));
    change([&] { addLine(front, GridDirection::Upright, 4); });  // divides the panel and two mullions
    // Two panels, two mullions each at the top and bottom, and one at either end: 2 + 4 + 2 = 8.
    EXPECT_EQ(countMembers(), std::vector({8, 8, 8}));
    change([&] { curtain->setMemberTypeId(AUTO_MULLION_LINE, bar->getId()); });
    // The line gets one mullion of its own.
    EXPECT_EQ(countMembers(), std::vector({9, 9, 9}));
}

TEST_F(CurtainWallTest, ARowOfCurtainWallsCanBeChangedAsAWhole) {
    const CurtainGridLine* line = nullptr;
    const BaseArray* row = nullptr;
    ElementId brick;
    change([&] {
        line = addLine(front, GridDirection::Upright, 4);
        brick = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
        row = BaseArray::create(&doc, {front->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    const auto getWall = [&](int i) { return doc.getElementAs<VWall>(row->getMember(i)[0]); };
    // The left cell of each of the three walls gets a brick wall in a single change. Its result is
    // kept and checked after the lambda, where the row has been updated.
    const Err filled = change([&] {
        for (int i = 0; i < 3; ++i) {
            FamilyInstance* panel = getMember(getWall(i), GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
            lockElement(&doc, panel->getId(), false);
            EXPECT_EQ(Drawing::changeType(panel, brick), Err_Success);
        }
    });
    EXPECT_EQ(filled, Err_Success);
    Arr<Pick> lines{Pick(line->getId())};
    // The line has a twin in each copy. All are picked for one deletion, so that the walls of the
    // row stay alike.
    for (const ArrayCopy& copy : row->getCopies())
        lines.push_back(Pick(copy.m_twins.at(line->getId())));
    // The inner check is for the deletion itself, the outer one for the update of the row that
    // follows from it.
    EXPECT_EQ(change([&] { EXPECT_EQ(deletePicks(&doc, lines), Err_Success); }), Err_Success);
    for (int i = 0; i < 3; ++i) {
        // The two cells have merged into one, and the brick wall must survive in it instead of
        // giving way to glass.
        EXPECT_EQ(getGrid(getWall(i))->getWallsInCells().size(), 1) << i;
        EXPECT_TRUE(getGrid(getWall(i))->getGridLineIds().empty()) << i;
    }
}

// A door for walls, 2.5 wide.
FamilySymbol* loadDoor(ADocument* doc) {
    // Has to stay in scope until loadFamily() has read the file in its folder.
    const TempFile file;
    const AString path = (file.folder + "/Door").c_str();
    ADocument family;
    World::changeIn(&family, [&] {
        initStyleSettings(&family, UnitSystem::Metric);
        InsertFamily drawn(&family, OST_Doors, 3, 5, 0, 0.2);
        // Differs from the drawn width of 3, so the loaded type has a size of its own.
        drawn.addType("Narrow", {{drawn.width, ParamStorage(2.5)}});
    });
    EXPECT_EQ(DocumentFile::saveAs(&family, path), Err_Success);
    return loadFamily(doc, path);
}

// A box, either face-based or placed against walls.
FamilySymbol* loadCarried(ADocument* doc, const char* name, bool isForFaces) {
    const TempFile file;
    const AString path = (file.folder + "/" + name).c_str();
    ADocument family;
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    Drawing drawing(&family);
    initStyleSettings(&family, UnitSystem::Metric);
    module->initNewFamilyDocument(&family, AString(), OST_Furniture);
    World::changeIn(&family, [&] {
        const Level* level = drawing.addLevel(0);
        const auto* layers = drawing.draw(new BasicWallType(&family, 0.2, WallFunction::Interior));
        // A face-based family needs no wall. The other kind gets a wall in its own document to be
        // placed against.
        if (isForFaces)
            family.getOwnerFamilyBase()->setWorkPlaneBased(true);
        else
            makeNewWall(WallClass::Basic, &family, GLine({-2, 0, 0}, {3, 0, 0}), layers->getId(), level->getId(), 9);
        // The wall is 0.2 thick around y = 0, so its face is at -0.1 and the box touches it there.
        // Without a wall the box ends at the origin.
        const double back = isForFaces ? 0 : -0.1;
        ExtrusionElem::create(&family,
                              drawing.addSketch(drawing.addSketchPlane(level),
                                                {{0, back - 1, 0}, {1, back - 1, 0}, {1, back, 0}, {0, back, 0}}),
                              0, 1);
    });
    if (!isForFaces) {
        EXPECT_TRUE(module->initNewFamilyDocument(&family, "Template", ElementId()));
    }
    World::changeIn(&family, [&] { drawing.addType("Small"); });
    EXPECT_EQ(DocumentFile::saveAs(&family, path), Err_Success);
    return loadFamily(doc, path);
}

TEST_F(CurtainWallTest, ARepeatedCurtainWallCanHaveADoorOfItsOwn) {
    const FamilySymbol* door = loadPanelFamily("Glass door", OST_Doors, 0.2);
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {front->getId()}, Trf::translation({0, 10, 0}), 2); });
    // Looks the panel up anew for each use, starting from the row. A pointer kept across changes
    // could go stale when the copies are updated.
    const auto getPanel = [&] {
        const auto* copy = doc.getElement(row->getMember(1)[0]);
        return getMember(static_cast<const HostObj*>(copy), GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    };
    change([&] {
        lockElement(&doc, getPanel()->getId(), false);
        EXPECT_EQ(Drawing::changeType(getPanel(), door->getId()), Err_Success);
    });
    // Changes the original, which the copy has to follow. The door that only the copy has must
    // survive this update.
    change([&] { front->setHeight(7); });
    // The panel uses a type computed for its size, so the loaded type behind it is compared.
    EXPECT_EQ(getPanel()->getMasterFamilySymbol(), door);
}

TEST_F(CurtainWallTest, CurtainWallAcceptsOnlyPanelDoors) {
    const FamilySymbol* door = loadDoor(&doc);
    ASSERT_TRUE(door);
    FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    VWall* brick = nullptr;
    FamilyInstance* placed = nullptr;
    change([&] {
        // Neither an ordinary door nor the panel type itself can be inserted by hand, since the
        // cells of the grid are already filled.
        EXPECT_FALSE(Drawing::place(door, {16, 5, 0}, front));
        EXPECT_FALSE(Drawing::place(glass, {16, 5, 0}, front));
        lockElement(&doc, panel->getId(), false);
        EXPECT_FALSE(panel->isValidType(ElemRecAccess(&doc, door->getId())));
        // The panel is unlocked, so the refusal is due to the door, which was not made for curtain
        // cells.
        EXPECT_EQ(panel->changeTypeIdInternal(door->getId(), nullptr, true), Err_Failure);
        const auto* layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        brick = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {9, 0, 0}), layers->getId(), floor->getId(), 9);
    });
    EXPECT_EQ(getVolumes(front), std::vector<double>{7.2});
    change([&] { placed = asKindOf<FamilyInstance>(Drawing::place(door, {5, 0, 0}, brick)); });
    ASSERT_TRUE(placed);
    // Nor can a door move over from a solid wall. It must report this and stay with its old host.
    change([&] { placed->changeHost(front->getId(), 3); });
    EXPECT_TRUE(claimReport("An insert keeps its host, because it can't be placed in the new one"));
    EXPECT_EQ(placed->getHostId(), brick->getId());
}

// The wall stays in its cell unless the curtain wall is mirrored, and so does its door.
TEST_F(CurtainWallTest, CellDoorIsMirroredOnlyWithItsCurtainWall) {
    const FamilySymbol* type = loadDoor(&doc);
    FamilyInstance *panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom}),
                   *door = nullptr;
    ElementId wallId;
    change([&] {
        lockElement(&doc, panel->getId(), false);
        const auto* brick = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        EXPECT_EQ(panel->changeTypeIdInternal(brick->getId(), &wallId, true), Err_Success);
    });
    // A change of its own, because the wall in the cell has to be complete before a door can be
    // cut into it.
    change([&] { door = asKindOf<FamilyInstance>(Drawing::place(type, {13, 5, 0}, doc.getElement(wallId))); });
    ASSERT_TRUE(door);
    const ElementId id = door->getId(), frontId = front->getId();
    // The door alone, or with the wall it is in, can't be mirrored, as that would take the wall
    // out of its cell. With the curtain wall it can, whether or not the others are selected too.
    const struct {
        kvo::Set<ElementId> selected;
        bool isMirrored;
    } cases[] = {{{id}, false}, {{id, wallId}, false}, {{frontId}, true}, {{frontId, wallId, id}, true}};
    for (const auto& [selected, isMirrored] : cases) {
        const Err err = change([&] { mirrorElements(&doc, selected, Plane(XYZ(1, 0, 0), XYZ())); });
        EXPECT_EQ(err == Err_Success, isMirrored) << selected.size();
        // Fetched again by its id, since the cases in between are mirrored and undone.
        const auto* found = doc.getElementAs<FamilyInstance>(id);
        EXPECT_TRUE(vecAlmostEqual(found->getTrf().getOrigin(), {isMirrored ? -13.0 : 13.0, 5, 0}, 1e-9));
        EXPECT_EQ(found->flippedY(), found->getTrf().getY().y < 0) << "it looks out";
        // Brings the door back to x = 13 for the next case. A refused case left no step, so an
        // undo there would take back earlier work.
        if (isMirrored)
            doc.getTransactions().undo();
    }
}

// An edge of a panel represents the line there, or the end of the wall.
TEST_F(CurtainWallTest, PanelEdgesResolveToGridLinesOrWallEnds) {
    const DBView* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    change([&] { addLine(front, GridDirection::Upright, 4); });
    const FamilyInstance* panel = getMember(front, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    const ElementId lineId = getGrid(front)->getGridLineIds()[0];
    // The shape is in the panel's own coordinates: x from -2 to 2 and z from 0 to 6.
    const Geometry* shape = panel->getComputedSymbol()->getGeometry();
    ASSERT_TRUE(shape);
    int found[2] = {};
    for (int i = 0; i < shape->getNumEdges(); ++i) {
        const Edge* edge = shape->getEdge(i);
        const XYZ middle = 0.5 * (edge->getVertex(0) + edge->getVertex(1));
        // Upright edges have their middle at half the height, 3. Those along the bottom or top
        // have it at 0 or 6.
        if (std::abs(middle.z - 3) > 1e-9)
            continue;  // not a vertical edge
        Pick pick(panel->getId());
        pick.pushTag(edge->getTag());
        pick.setLinear();
        OwnerArr<Pick> picks;
        panel->addAssociatedPicks(*plan, pick, &picks);
        // The right side of the first cell is at the line, the left side at the wall's start.
        const bool isAtLine = middle.x > 0;
        ++found[isAtLine];
        // The wall comes first in both cases. At the line two picks follow, beginning with the
        // line, and at the wall's end there is one more pick of the wall.
        ASSERT_EQ(picks.size(), isAtLine ? 3 : 2);
        EXPECT_EQ(*picks[0], Pick(front->getId()));
        EXPECT_EQ(picks[1]->getElemId(), isAtLine ? lineId : front->getId());
        EXPECT_EQ(picks[picks.size() - 1]->getKind(), isAtLine ? Pick::Kind::Linear : Pick::Kind::Surface);
    }
    // The plate has a front and a back, so there are two upright edges on each side.
    EXPECT_EQ(found[0], 2);
    EXPECT_EQ(found[1], 2);

    getMember(front, GridPlace::Cell, {GridLineTag::FirstDrawn, GridLineTag::Bottom})->dumpElem(dbgOut(), true);
    // This cell begins at the drawn line and at the bottom of the wall, which is no line element.
    // The dump therefore names one id and -1.
    const std::string lines = "isConstV=0 -> " + std::to_string(lineId.getInt()) + ", isConstV=1 -> -1";
    EXPECT_NE(std::string(ReportSinks::getDumpText().c_str()).find(lines), std::string::npos);
}

// The wall's other type either has a solid that can be cut, or none.
TEST_F(CurtainWallTest, GridExistsOnlyForCurtainWallTypes) {
    BasicWallType* brick = nullptr;
    change([&] {
        brick = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        addLine(front, GridDirection::Upright, 4);
    });
    const size_t numBefore = doc.getAllElementIds().size();
    EXPECT_EQ(change([&] { EXPECT_EQ(Drawing::changeType(front, brick->getId()), Err_Success); }), Err_Success);
    EXPECT_NEAR(volumeOfAll(front), 21.6, 1e-9);
    EXPECT_TRUE(getVolumes(front).empty());
    // At least the line and the two panels must be gone, not merely hidden.
    EXPECT_LE(doc.getAllElementIds().size(), numBefore - 3);
    EXPECT_EQ(change([&] { EXPECT_EQ(Drawing::changeType(front, curtain->getId()), Err_Success); }), Err_Success);
    // The brick wall had 12 * 6 * 0.3 = 21.6. Back as a curtain wall it has one undivided panel,
    // as the line was deleted with the old grid.
    EXPECT_EQ(getVolumes(front), std::vector<double>{7.2});

    change([&] {
        // A curved curtain wall can neither be created nor be made from a curved brick wall.
        EXPECT_FALSE(makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 1),
                                 curtain->getId(), floor->getId(), 6));
        VWall* round = makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 1),
                                   brick->getId(), floor->getId(), 6);
        EXPECT_EQ(Drawing::changeType(round, curtain->getId()), Err_InvalidInput);
    });
}

// Components placed against the wall would have no host if it became a curtain wall.
TEST_F(CurtainWallTest, WallHostingComponentsCannotBecomeACurtainWall) {
    const struct {
        const char* name;
        bool isForFaces;
    } rows[] = {{"Sign", true}, {"Shelf", false}};
    for (const auto& [name, isForFaces] : rows) {
        SCOPED_TRACE(name);
        const FamilySymbol* type = loadCarried(&doc, name, isForFaces);
        ASSERT_TRUE(type);
        VWall* brick = nullptr;
        Instance* placed = nullptr;
        change([&] {
            const auto* layers = draw(new BasicWallType(&doc, 0.2, WallFunction::Exterior));
            brick =
                makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {9, 0, 0}), layers->getId(), floor->getId(), 9);
        });
        // The wall is 0.2 thick, so y = -0.1 is on its face. The face-based sign is put at height
        // 2, the shelf on the floor.
        change([&] { placed = Drawing::place(type, {5, -0.1, isForFaces ? 2.0 : 0.0}, brick); });
        ASSERT_TRUE(placed) << reason;
        change([&] { EXPECT_EQ(Drawing::changeType(brick, curtain->getId()), Err_InvalidInput); });
        // With the component gone the same change of type succeeds, which shows that nothing else
        // was in the way.
        change([&] { doc.deleteElementAndChildren(placed->getId()); });
        change([&] { EXPECT_EQ(Drawing::changeType(brick, curtain->getId()), Err_Success); });
    }
}

TEST_F(CurtainWallTest, WallsEndSquareAtACurtainWall) {
    VWall* side = nullptr;
    change([&] {
        auto* brick = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
        side = makeNewWall(WallClass::Basic, &doc, GLine({22, 5, 0}, {22, 15, 0}), brick->getId(), floor->getId(), 6);
    });
    change([&] { autoJoin(&doc, true, {}); });
    Outline box;
    ASSERT_TRUE(side->getBBox(&box));
    // The side wall starts exactly on the curtain wall's line, neither trimmed nor extended by the
    // join: 10 * 6 * 0.5 = 30.
    EXPECT_NEAR(box.getMin().y, 5, 1e-9);
    EXPECT_NEAR(volumeOfAll(side), 30, 1e-9);
}

TEST_F(CurtainWallTest, CurtainWallEndsBesideSolidWalls) {
    BasicWallType* brick = nullptr;
    VWall* corner = nullptr;
    const DBViewSchedule* areas = nullptr;
    change([&] {
        brick = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
        corner = makeNewWall(WallClass::Basic, &doc, GLine({22, 5, 0}, {22, 15, 0}), brick->getId(), floor->getId(), 6);
        makeNewWall(WallClass::Basic, &doc, GLine({10, 0, 0}, {10, 10, 0}), brick->getId(), floor->getId(), 8);
        ScheduleSchema schema("Walls");
        schema.setCategoryId(OST_Walls);
        schema.addField(&doc, HOST_AREA_COMPUTED);
        areas = addSchedule(schema);
    });
    const auto expectArea = [&](double area, const char* listed) {
        EXPECT_NEAR(front->getParameterValue(HOST_AREA_COMPUTED)->asDouble(), area, 1e-9);
        EXPECT_STREQ(areas->getScheduleData().getRows()[0][0].c_str(), listed);
    };
    // Both solid walls are 0.5 thick and take half of that from an end of the curtain wall: 12 - 2
    // * 0.25 = 11.5, and 11.5 * 6 * 0.1 = 6.9.
    changeTo("joined", {6.9}, [&] { autoJoin(&doc, true, {}); });
    // Lengths are in feet, but the schedule shows square metres: 69 * 0.0929 = 6.41.
    expectArea(69, "6.41 m2");
    // Both walls have this type, so each end now loses 0.5 and 11 * 6 * 0.1 = 6.6 remains.
    changeTo("thicker", {6.6}, [&] {
        CompoundStructure layers = brick->getCompoundStructure();
        layers.getLayersForWrite()[0].m_width = 1;
        EXPECT_EQ(brick->setCompoundStructure(layers), Err_Success);
    });
    expectArea(66, "6.132 m2");
    // The corner wall now leaves at 45 degrees. Its square end reaches 0.5 * sin 45 = 0.354 over
    // the curtain wall, so the length is 12 - 0.5 - 0.354 = 11.146.
    changeTo("a blunt corner", {6.687868}, [&] {
        corner->getCurveDriverForWrite()->setLineEnd(corner, 1, {29, 12, 0});
    });
    // A curtain wall at the corner takes nothing away, so only the other end is shortened: 11.5 *
    // 6 * 0.1 = 6.9.
    changeTo("a corner of glass", {6.9}, [&] { Drawing::changeType(corner, curtain->getId()); });
    // Brings back the solid corner wall. One undo is enough, as changeTo() leaves its work done as
    // a single step.
    ASSERT_TRUE(doc.getTransactions().undo());
    // At 5 of 6 the corner wall still shortens the curtain wall over its full height. At 3 it no
    // longer does, so the length is 11.5 again.
    changeTo("glass above a wall that is nearly as high", {6.687868}, [&] { corner->setHeight(5); });
    changeTo("glass above a low wall", {6.9}, [&] { corner->setHeight(3); });
}

// The walls touch at their ends, and the curtain wall can't be cut.
TEST_F(CurtainWallTest, InsertsDoNotCutAdjacentCurtainWalls) {
    const FamilySymbol* door = loadDoor(&doc);
    ASSERT_TRUE(door);
    FamilyInstance* placed = nullptr;
    VWall* brick = nullptr;
    change([&] {
        const auto* layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
        brick = makeNewWall(WallClass::Basic, &doc, GLine({10, 5, 0}, {0, 5, 0}), layers->getId(), floor->getId(), 9);
        autoJoin(&doc, true, {});
    });
    change([&] { placed = asKindOf<FamilyInstance>(Drawing::place(door, {5, 5, 0}, brick)); });
    ASSERT_TRUE(placed);
    Outline box;
    placed->getBBox(&box);
    // Shifts the door along its wall until its box ends at x = 10, where the curtain wall begins.
    // There it would be near enough to cut both.
    change([&] { transformElements(&doc, {placed->getId()}, Trf::translation({10 - box.getMax().x, 0, 0})); });
    // Makes the brick wall and its door update once more after the move.
    change([&] { brick->setHeight(10); });
    EXPECT_TRUE(placed->getExtraHostIds().empty());
    EXPECT_EQ(getVolumes(front), std::vector<double>{7.2});
}

TEST_F(CurtainWallTest, CurtainWallCannotBeCut) {
    // Old failures are cleared first, so exactly one must come from the given work. Its id is
    // compared too, since another failure would be a refusal for the wrong reason.
    const auto expectRefusal = [&](const auto& work) {
        doc.getFailures()->clearShown();
        change(work);
        ASSERT_EQ(doc.getFailures()->getShown().size(), 1);
        EXPECT_EQ(doc.getFailures()->getShown()[0].id, KernovaFailures::CurtainWallHasPanels);
    };
    expectRefusal([&] {
        const SketchPlane* plane = addSketchPlane(addPlane(1, 5));
        EXPECT_FALSE(Opening::create(&doc, front->getId(), addSketch(plane, {{12, 5, 1}, {14, 5, 1}, {14, 5, 3}})));
    });
    expectRefusal([&] {
        VarSketch* outline = addSketch(addSketchPlane(addPlane(2, 0)), {{12, 4, 0}, {14, 4, 0}, {14, 6, 0}});
        auto* hole = ExtrusionElem::create(&doc, outline, 1, 2, true);
        // The void crosses the wall's line between x = 12 and 14. Besides the refusal, it must not
        // be left registered as a part of an opening.
        EXPECT_FALSE(GeomCombinationUtils::onTwoPrimitives(front, hole));
        EXPECT_FALSE(isAMemberOfAComplexOpening(hole, ElementId(), nullptr));
    });
    // The panel still has its full volume after both attempts.
    EXPECT_EQ(getVolumes(front), std::vector<double>{7.2});
}

}  // namespace
