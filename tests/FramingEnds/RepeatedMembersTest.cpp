// Beams and columns in arrays and groups follow the first one, except for values that were set on them individually.
#include "CurveDrivers/CurveDriverEnumerations.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Trussel/Truss.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/TrussFamily.h"

namespace {

// Draws beams, braces, columns or trusses, multiplies them as an array, a group or a paste, then
// changes the original, a level or the spacing and measures the copies. The tests with arrays keep
// the current one in row, and last() looks up its third member there, so the array has to exist
// before last() is called. Edits run in transactions through change() and the drawing helpers, and
// refusals are read from the result of World::changeIn.
struct RepeatedMembersTest : FramedHall {
    const FamilySymbol* post = ColumnFamily().load(&project);

    // Null until a test creates an array, and replaced by the next one. In the test of individual
    // values, last() thus switches from beams to columns after the second repeat().
    const BaseArray* row = nullptr;

    // The count of 3 includes the member itself: a beam at y = 0 gets copies at y = 5 and y = 10.
    void repeat(const FamilyInstance* member) {
        change([&] { row = BaseArray::create(&project, {member->getId()}, Trf::translation({0, 5, 0}), 3); });
    }
    // Index 2 is the end of a row of three, but only the third of the six rafters in the round
    // roof. Taking [0] suffices where the array repeats a single element.
    const FamilyInstance* last() const { return project.getElementAs<FamilyInstance>(row->getMember(2)[0]); }
};

TEST_F(RepeatedMembersTest, RepeatedBeamsCannotBeSplit) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    EXPECT_TRUE(beam->canSplit());
    repeat(beam);
    EXPECT_FALSE(beam->canSplit()) << "the others would lose their second part";
    EXPECT_FALSE(last()->canSplit());
}

TEST_F(RepeatedMembersTest, AnEndOfANewRowCanBeMovedInTheSameTransaction) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    // The end moves before the transaction that creates the copies is finished, so they must not
    // be left with the length the beam had when the row was created.
    change([&] {
        row = BaseArray::create(&project, {beam->getId()}, Trf::translation({0, 5, 0}), 3);
        beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {12, 0, 8});
    });
    expectBox(last(), {0, 9.75, 7}, {12, 10.25, 8}, "all longer");
}

TEST_F(RepeatedMembersTest, CollinearBeamsInARowCanGetAnotherLengthAndSpacing) {
    // The beam is as long as the spacing, so the three touch at y = 5 and y = 10 and can be
    // joined. Shortening the first to 4 must open gaps there: the third then runs from 10 to 14.
    FamilyInstance* beam = drawLine({0, 0, 8}, {0, 5, 8});
    repeat(beam);
    join();
    change([&] { EXPECT_EQ(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {0, 4, 8}), Err_Success); });
    expectBox(last(), {-0.25, 10, 7}, {0.25, 14, 8}, "shorter");
    const DoubleParameterValue distance(6.0);
    change([&] {
        EXPECT_EQ(project.getElement(row->getId())->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
    });
    expectBox(last(), {-0.25, 12, 7}, {0.25, 16, 8}, "further apart");
}

// At one end the beams are on two girders in line, and at the other there is a post for the second one.
TEST_F(RepeatedMembersTest, RepeatedBeamsLeaveGirdersAndPostsWhenTheirSpacingChanges) {
    drawLine({0, 0, 8}, {0, 12, 8});
    drawLine({0, 12, 8}, {0, 24, 8});
    drawColumn(post, {12, 10, 0});
    // Member i is at y = 5 + i * spacing. A spacing of 5 puts the middle beam at y = 10, in line
    // with the post, and 3.5 puts the last at y = 12, where the girders meet.
    repeat(drawLine({0, 5, 8}, {12, 5, 8}));
    join();
    for (const double spacing : {5.0, 8.0, 3.5, 5.0}) {
        const DoubleParameterValue distance(spacing);
        change([&] {
            EXPECT_EQ(project.getElement(row->getId())->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
        });
        for (const int i : {0, 1, 2}) {
            const auto* beam = project.getElementAs<FamilyInstance>(row->getMember(i)[0]);
            expectEnd(beam, 0, {0, 5 + i * spacing, 8}, "at the girder");
            expectEnd(beam, 1, {12, 5 + i * spacing, 8}, "at the post");
            // An uncut beam has 12 * 0.5 * 1 = 6. Half the girder's width takes 0.25 * 0.5 =
            // 0.125, which leaves 5.875, and half the post takes another 0.5 * 0.5 = 0.25 from the
            // middle beam, which leaves 5.625. The ends checked above stay on the axes and don't
            // show these cuts.
            EXPECT_NEAR(volumeOf(beam), i == 1 && spacing == 5 ? 5.625 : 5.875, 1e-6) << spacing << ' ' << i;
        }
    }
}

TEST_F(RepeatedMembersTest, RaftersOfARoundRoofStayJoinedInTheMiddleWhenTheirAngleChanges) {
    const FamilyInstance* rafter = drawLine({0, 0, 8}, {10, 0, 8});
    Trf step;
    step.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 3);
    change([&] { row = BaseArray::create(&project, {rafter->getId()}, step, 6); });
    join();
    const DoubleParameterValue angle(M_PI / 4);
    change([&] { EXPECT_EQ(project.getElement(row->getId())->setParameterValue(ARRAY_ANGLE, &angle), Err_Success); });
    // The third rafter is two steps from the first, and 2 * 45 = 90 degrees turns its end from
    // {10, 0, 8} to {0, 10, 8}.
    expectEnd(last(), 1, {0, 10, 8}, "at a right angle");
    EXPECT_TRUE(last()->getCurveDriver()->isJoinedAtEnd(0));
}

TEST_F(RepeatedMembersTest, RepeatedColumnsTakeTheTopLevelOfTheFirst) {
    const Level* tower = nullptr;
    change([&] { tower = building.addLevel(17); });
    FamilyInstance* column = drawColumn(post, {0, 0, 0});
    repeat(column);
    change([&] { column->setRefIds({ground->getId(), tower->getId()}); });
    expectBox(last(), {-0.5, 9.5, 0}, {0.5, 10.5, 17}, "higher");
}

TEST_F(RepeatedMembersTest, BeamsRepeatedUpstairsBelongToThatStorey) {
    const Level* tower = nullptr;
    FamilyInstance* drawn = nullptr;
    change([&] {
        tower = building.addLevel(16);
        drawn = building.draw(FamilyInstance::create(&project, new GLine({0, 0, 8}, {10, 0, 8}), type->getId(),
                                                     StructuralType::Beam, building.addSketchPlane(roof)->getId()));
    });
    // One beam gets the roof from its sketch plane, while the call that draws the other names no
    // level. Both copies land at 8 + 8 = 16 and must refer to tower, which is there.
    for (const FamilyInstance* beam : {drawn, drawLine({0, 5, 8}, {10, 5, 8})}) {
        change([&] { row = BaseArray::create(&project, {beam->getId()}, Trf::translation({20, 0, 8}), 2); });
        const auto* above = project.getElementAs<FamilyInstance>(row->getMember(1)[0]);
        expectEnd(above, 0, endOf(beam, 0) + XYZ(20, 0, 8), "above");
        EXPECT_EQ(above->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM)->asElementId(), tower->getId());
    }
}

// Levels are 8 apart, and all except the ground floor are raised by 1.
TEST_F(RepeatedMembersTest, MembersRepeatedUpstairsFollowTheLevelsThere) {
    const FamilyInstance *brace = drawLine({0, 10, 0}, {5, 10, 7}, StructuralType::Brace), *beam = nullptr;
    const FamilyInstance *column = drawColumn(post, {0, 20, 0}), *leaning = drawColumn(post, {0, 30, 0});
    set(leaning, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    change([&] {
        // The pointer named leaning is const, so the element is fetched again for writing. It was
        // made to be driven by its end points first, so that its top can move sideways.
        auto* each = project.getElementAs<FamilyInstance>(leaning->getId());
        each->getCurveDriverForWrite()->setLineEnd(each, 1, {3, 30, 8});
        beam = building.draw(FamilyInstance::create(&project, new GLine({0, 0, 8}, {10, 0, 8}), type->getId(),
                                                    StructuralType::Beam, building.addSketchPlane(roof)->getId()));
    });
    std::vector<Level*> upper{roof};
    change([&] {
        for (const double z : {16, 24})
            upper.push_back(building.addLevel(z));
        // The order of the ids counts, because above(i) and expectAll() pick a copy by its
        // position in this list.
        row = BaseArray::create(&project, {beam->getId(), brace->getId(), leaning->getId(), column->getId()},
                                Trf::translation({0, 0, 8}), 2);
    });
    const auto above = [&](int i) { return project.getElementAs<FamilyInstance>(row->getMember(1)[i]); };
    const auto expectAll = [&](double rise, const char* when) {
        SCOPED_TRACE(when);
        expectEnd(above(0), 0, {0, 0, 16 + rise}, "beam");
        expectEnd(above(1), 0, {0, 10, 8 + rise}, "foot of the brace");
        expectEnd(above(1), 1, {5, 10, 15 + rise}, "top of the brace");
        expectEnd(above(2), 0, {0, 30, 8 + rise}, "foot of the column that leans");
        expectEnd(above(2), 1, {3, 30, 16 + rise}, "top of the column that leans");
        expectBox(above(3), {-0.5, 19.5, 8 + rise}, {0.5, 20.5, 16 + rise}, "column");
    };
    expectAll(0, "repeated");
    EXPECT_EQ(above(0)->getSketchPlaneAssocLevelId(), upper[1]->getId());
    // The ground isn't in this list and stays at 0, so a brace copy that merely kept its offset of
    // 8 from the original's foot would remain at 8. It has to start at 9 with the raised roof.
    change([&] {
        for (Level* level : upper)
            level->setElevation_(level->getElevation() + 1);
    });
    expectAll(1, "raised");
}

TEST_F(RepeatedMembersTest, EditingGroupedBeamsKeepsTheirCopiesOnTheirLevel) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    Level* tower = nullptr;
    ElementGroup *first = nullptr, *second = nullptr;
    change([&] {
        tower = building.addLevel(16);
        first = ElementGroup::create(&project, {beam->getId()}, "Bay");
        second = first->place(Trf::translation({0, 0, 8}));
    });
    change([&] { tower->setElevation_(18); });
    // The copy is at 18 by now, no longer 8 above the original. Finishing the edit must bring over
    // the shift of 1 in y without putting the copy back at 8 + 8 = 16.
    change([&] {
        first->beginModification();
        EXPECT_EQ(transformElements(&project, {beam->getId()}, Trf::translation({0, 1, 0})), Err_Success);
        first->finishModification();
    });
    expectEnd(project.getElementAs<FamilyInstance>(second->getMembers().begin()->second), 0, {0, 1, 18}, "upstairs");
}

TEST_F(RepeatedMembersTest, PastedGroupMembersBelongToTheChosenLevel) {
    const Level* tower = nullptr;
    ElementGroup* bay = nullptr;
    const FamilyInstance *beam = drawLine({0, 0, 8}, {10, 0, 8}), *drawn = nullptr,
                         *brace = drawLine({0, 10, 8}, {5, 10, 12}, StructuralType::Brace);
    change([&] {
        tower = building.addLevel(16);
        drawn = building.draw(FamilyInstance::create(&project, new GLine({0, 5, 8}, {10, 5, 8}), type->getId(),
                                                     StructuralType::Beam, building.addSketchPlane(roof)->getId()));
    });
    change([&] { bay = ElementGroup::create(&project, {beam->getId(), drawn->getId(), brace->getId()}, "Bay"); });
    Arr<ElementId> pasted;
    change([&] {
        EXPECT_EQ(copyToClipboard(&project, nullptr, {bay->getId()}), Err_Success);
        EXPECT_EQ(
            pasteFromClipboard(&project, nullptr, {Trf::translation({0, 0, 8}), tower->getId(), false, {}}, &pasted),
            Err_Success);
    });
    const ElementGroup* copy = nullptr;
    // Keeps the first pasted element that is a group, and relies on getElementAs() giving null for
    // other kinds.
    for (const ElementId id : pasted)
        copy = copy ? copy : project.getElementAs<ElementGroup>(id);
    ASSERT_TRUE(copy);
    for (const FamilyInstance* original : {beam, drawn, brace}) {
        // A member has the same index in a group and in its copy, which leads from an original to
        // its twin without relying on the order of the pasted ids.
        const int index = bay->getGroupHelper()->getMemberIndex(original->getId());
        const auto* twin = project.getElementAs<FamilyInstance>(copy->getGroupHelper()->getMemberIdFromIndex(index));
        expectEnd(twin, 0, endOf(original, 0) + XYZ(0, 0, 8), "pasted");
        EXPECT_EQ(twin->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM)->asElementId(), tower->getId());
    }
}

// Where there is no level, columns keep their height above their own level, and so do members that were assigned a
// level automatically.
TEST_F(RepeatedMembersTest, GroupsKeepTheirHeightWhenTheOriginalChanges) {
    TrussFamily shape;
    shape.draw(3);
    const FamilySymbol* trussShape = loadFamily(&project, shape.path);
    const FamilyInstance* column = drawColumn(post, {0, 0, 0});
    const Truss* truss = nullptr;
    ElementGroup *first = nullptr, *second = nullptr;
    change([&] { truss = building.addTruss(trussShape, type, {0, 10, 8}, {12, 10, 8}); });
    change([&] {
        first = ElementGroup::create(&project, {column->getId(), truss->getId()}, "Bay");
        // Placed 10 up and then raised by 1, the second group has its column from 11 to 19 and its
        // truss at 8 + 11 = 19. Editing the first group moves the twins by 1 in x and must leave
        // these heights alone.
        second = first->place(Trf::translation({0, 50, 10}));
    });
    change([&] {
        EXPECT_EQ(transformElements(&project, {second->getId()}, Trf::translation({0, 0, 1})), Err_Success);
    });
    change([&] {
        first->beginModification();
        EXPECT_EQ(transformElements(&project, {column->getId(), truss->getId()}, Trf::translation({1, 0, 0})),
                  Err_Success);
        first->finishModification();
    });
    const auto twinOf = [&](const Element* original) {
        return project.getElement(
            second->getGroupHelper()->getMemberIdFromIndex(first->getGroupHelper()->getMemberIndex(original->getId())));
    };
    expectBox(asKindOf<FamilyInstance>(twinOf(column)), {0.5, 49.5, 11}, {1.5, 50.5, 19}, "column");
    XYZ ends[2];
    EXPECT_EQ(twinOf(truss)->getCurveDriver()->getEnds(&ends[0], &ends[1]), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(ends[0], {1, 60, 19}, 1e-6)) << ends[0].z;
}

// The storey there is 1 higher.
TEST_F(RepeatedMembersTest, ASlantedColumnIsPastedAboveItsFoot) {
    FamilyInstance* column = drawColumn(post, {0, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    // The top is moved while the column is driven by its end points. Switching to the angle
    // afterwards makes the lean of 2 in 8 the value that is kept when the height changes.
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {2, 0, 8}); });
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_AngleDriven);
    Arr<ElementId> pasted;
    change([&] {
        EXPECT_EQ(copyToClipboard(&project, nullptr, {column->getId()}), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&project, nullptr, {Trf(), building.addLevel(17)->getId(), false, {}}, &pasted),
                  Err_Success);
    });
    const FamilyInstance* copy = nullptr;
    for (const ElementId id : pasted)
        copy = copy ? copy : project.getElementAs<FamilyInstance>(id);
    ASSERT_TRUE(copy);
    expectEnd(copy, 0, {0, 0, 8}, "foot");
    // The copy is 17 - 8 = 9 high, and at 2 / 8 = 0.25 per unit of height its top is 9 * 0.25 =
    // 2.25 to the side.
    expectEnd(copy, 1, {2.25, 0, 17}, "top");
    clearClipboards();
}

// The storey there is 1.5 higher, and so is the post. The wall isn't, and the beam stays level.
TEST_F(RepeatedMembersTest, ACopiedBeamBetweenAPostAndAWallStaysOnTheWall) {
    const FamilyInstance* column = drawColumn(post, {0, 0, 0});
    const FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    const VWall* wall = nullptr;
    const ElementGroup* upstairs = nullptr;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        // The wall is 7 high and the beam reaches 1 below its line at z = 8, so its underside is
        // exactly on the wall.
        wall = makeNewWall(WallClass::Basic, &project, GLine({10, -3, 0}, {10, 5, 0}), layers, ground->getId(), 7);
    });
    const Arr<ElementId> ids{column->getId(), beam->getId(), wall->getId()};
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        // A storey is 9.5 high here, against 8 in the project. A beam that followed the top of the
        // post would rise to 9.5 and leave the wall, which is still 7 high.
        for (const double height : {0.0, 9.5})
            Drawing(&other).addLevel(height);
    });
    EXPECT_EQ(copyToClipboard(&project, nullptr, ids), Err_Success);
    World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success); });
    for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (original == beam->getId()) {
            expectEnd(other.getElementAs<FamilyInstance>(copy), 0, {0, 0, 8}, "pasted, at the post");
            expectEnd(other.getElementAs<FamilyInstance>(copy), 1, {10, 0, 8}, "pasted, on the wall");
        }
    clearClipboards();
    change([&] {
        // From the roof at 8 to 17.5 is 9.5 again. The copied wall ends at 8 + 7 = 15, so the beam
        // belongs at 16 and not at 17.5 with the top of the post.
        building.addLevel(17.5);
        upstairs = ElementGroup::create(&project, ids, "Frame")->place(Trf::translation({0, 0, 8}));
    });
    // Finds the beam by its symbol: the post has another one, and the wall isn't a FamilyInstance.
    for (const auto& [index, id] : upstairs->getMembers())
        if (const auto* twin = project.getElementAs<FamilyInstance>(id);
            twin && twin->getSymbol() == beam->getSymbol()) {
            expectEnd(twin, 0, {0, 0, 16}, "upstairs, at the post");
            expectEnd(twin, 1, {10, 0, 16}, "upstairs, on the wall");
        }
}

TEST_F(RepeatedMembersTest, GroupedColumnsCannotChangeTheirLevelsAlone) {
    FamilyInstance* column = drawColumn(post, {0, 0, 0});
    change([&] { ElementGroup::create(&project, {column->getId()}, "Bay")->place(Trf::translation({0, 50, 0})); });
    EXPECT_NE(World::changeIn(&project, [&] { column->setRefIds({roof->getId(), ground->getId()}); }), Err_Success);
    // The text is checked too, because the transaction could also fail for a reason that has
    // nothing to do with the group.
    EXPECT_STREQ(project.getFailures()->getRefusal().c_str(), "Edit the group to change this value.");
}

TEST_F(RepeatedMembersTest, ASlantedColumnIsCopiedUpstairsWithItsGroup) {
    FamilyInstance* column = drawColumn(post, {0, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {1, 0, 8}); });
    const ElementGroup* upstairs = nullptr;
    change([&] {
        building.addLevel(16);
        // The new level is exactly 8 above the roof, so the copy is as high as the original and
        // its lean of 1 stays the same.
        upstairs = ElementGroup::create(&project, {column->getId()}, "Frame")->place(Trf::translation({0, 0, 8}));
    });
    const auto* twin = project.getElementAs<FamilyInstance>(upstairs->getMembers().begin()->second);
    expectEnd(twin, 0, {0, 0, 8}, "foot");
    expectEnd(twin, 1, {1, 0, 16}, "top");
}

// Each step sets something on the third member alone and then changes another value on the first.
// That second change updates the copies, which is when an individual value could be lost, so the
// checks come after it.
TEST_F(RepeatedMembersTest, IndividualValuesAreKeptWhenTheFirstMemberChanges) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    repeat(beam);
    set(last(), START_EXTENSION, 1);
    set(beam, Z_JUSTIFICATION, ZJustification::Bottom);
    expectBox(last(), {-1, 9.75, 8}, {10, 10.25, 9}, "a longer beam");

    set(last(), STRUCTURAL_BEND_DIR_ANGLE, std::numbers::pi / 2);
    set(last(), STRUCTURAL_ANALYTICAL_MODEL, 0);
    set(beam, Z_JUSTIFICATION, ZJustification::Top);
    // Justified at the top, the section reaches 1 down from the line and 0.25 to either side. A
    // quarter turn swaps these: it now reaches 1 to the side, from y = 9 to 10, and 0.25 up and
    // down from z = 8.
    expectBox(last(), {-1, 9, 7.75}, {10, 10, 8.25}, "a turned beam");
    EXPECT_EQ(last()->getParameterValue(STRUCTURAL_ANALYTICAL_MODEL)->asInteger(), 0);

    change([&] {
        auto* third = project.getElementAs<FamilyInstance>(last()->getId());
        third->getFamInstCurveDriverForWrite()->setNoJoinAtEnd(third, 1, true);
    });
    set(beam, Z_JUSTIFICATION, ZJustification::Bottom);
    EXPECT_TRUE(last()->getFamInstCurveDriver()->noJoinAtEnd(1));

    set(last(), INSTANCE_STRUCT_USAGE_PARAM, StructuralInstanceUsage::Dominant);
    set(beam, Z_JUSTIFICATION, ZJustification::Top);
    EXPECT_EQ(last()->getStructUsage(), StructuralInstanceUsage::Dominant);

    FamilyInstance* column = drawColumn(post, {30, 0, 0});
    repeat(column);
    set(last(), FAMILY_TOP_LEVEL_OFFSET_PARAM, 2);
    set(column, FAMILY_BASE_LEVEL_OFFSET_PARAM, -1);
    // The top comes from the third column's own offset, 8 + 2 = 10, and the base from the first
    // one's, 0 - 1 = -1.
    expectBox(last(), {29.5, 9.5, -1}, {30.5, 10.5, 10}, "a higher column");
    set(last(), SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    set(column, FAMILY_BASE_LEVEL_OFFSET_PARAM, 0);
    EXPECT_TRUE(last()->isSlantedColumn());
}

TEST_F(RepeatedMembersTest, AGroupedBeamCannotBeChangedAlone) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    change([&] { ElementGroup::create(&project, {beam->getId()}, "Bay")->place(Trf::translation({0, 50, 0})); });
    const IntegerParameterValue bottom(ZJustification::Bottom);
    // Where an array accepts individual values, a group refuses them: a parameter, an end point
    // and a join setting are tried in turn. The refusal shows in the result of the transaction,
    // not at the call that makes the change.
    EXPECT_NE(World::changeIn(&project, [&] { beam->setParameterValue(Z_JUSTIFICATION, &bottom); }), Err_Success);
    const auto drag = [&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {12, 0, 8}); };
    EXPECT_NE(World::changeIn(&project, drag), Err_Success);
    const auto part = [&] { beam->getFamInstCurveDriverForWrite()->setNoJoinAtEnd(beam, 1, true); };
    EXPECT_NE(World::changeIn(&project, part), Err_Success);
}

}  // namespace
