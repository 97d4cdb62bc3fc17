// Members stay where they are put, if they can be built there. Otherwise the change is refused, or they are unjoined
// from what they have left.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/FailureRecorder.h"

#include <numbers>

namespace {

// Draws small frames of beams, posts, braces and walls, changes them, and checks where member ends
// lie and how much solid is left. A typical test draws, calls join(), changes something in a
// transaction and then compares ends and volumes. The usual beam section has an area of 0.5, so a
// volume tells how far a beam is cut back: 10 long and uncut gives 5, and a set-back of 0.25 takes
// away 0.125. Tests that run several cases on one model undo the change between them, or draw the
// cases far enough apart.
struct MovedFramingTest : FramedHall {
    // A beam between two posts of 0.5, 10 apart.
    FamilyInstance* drawGate() {
        // The post is 0.5 square and centred on its point, so it takes 0.25 from the beam at
        // either end: (10 - 2 * 0.25) * 0.5 = 4.75. Several tests rely on this volume as their
        // starting point.
        const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
        drawColumn(post, {0, 0, 0});
        drawColumn(post, {10, 0, 0});
        FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
        join();
        EXPECT_NEAR(volumeOf(beam), 4.75, 1e-6);
        return beam;
    }
    // Hands the error of the transaction back to the caller. Tests in which a change may be
    // refused need this, as they compare the result with Err_Success themselves.
    template <class Work>
    Err attempt(Work work) {
        return World::changeIn(&project, work);
    }
    Err attemptMove(const Element* element, const XYZ& by) {
        return attempt([&] { transformElements(&project, {element->getId()}, Trf::translation(by)); });
    }
    // Has to be called inside a change, like any other edit. The result of setParameterValue is
    // dropped, so a value that is refused at once goes unnoticed here; a test interested in that
    // calls setParameterValue directly.
    static void setLength(FamilyInstance* member, ElementId param, double value) {
        const DoubleParameterValue length(value);
        member->setParameterValue(param, &length);
    }
    // Returns the copy of the member itself, not of its analytical line.
    FamilyInstance* paste(const FamilyInstance* member, const PasteOptions& options) {
        // Pasting can create several elements, so the ids are searched for the first one that is a
        // FamilyInstance. If there is none the result is null, which most callers check with
        // ASSERT_TRUE before they use it.
        Arr<ElementId> pasted;
        EXPECT_EQ(copyToClipboard(&project, nullptr, {member->getId()}), Err_Success);
        change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success); });
        // Emptied before returning, so that nothing from this call is left for the next paste with
        // other options.
        clearClipboards();
        for (const ElementId id : pasted)
            if (auto* copy = project.getElementAs<FamilyInstance>(id))
                return copy;
        return nullptr;
    }
    void agree() {
        // The handler stays installed after this call, so it has to be set before the changes
        // whose failures it should answer. It passes them on to World::Agree and returns that
        // decision.
        project.getFailures()->setHandler(
            [](FailuresAccessor& failures) { return World::Agree().preprocessFailures_(&failures); });
    }
    // Lines, ends and solids don't change when everything is regenerated.
    void expectSettled() {
        // Works in three steps: note the volume and both ends of the members that have a curve
        // driver, touch everything so that it is computed again, and compare. A difference means
        // that the earlier change left a result which depended on the order of updates, or that
        // something was not updated at all.
        std::vector<std::pair<FamilyInstance*, double>> members;
        std::vector<XYZ> ends;
        for (const ElementId id : project.getAllElementIds())
            if (auto* member = project.getElementAs<FamilyInstance>(id); member && member->getCurveDriver()) {
                members.push_back({member, volumeOf(member)});
                // Two entries per member, end 0 first. The comparison below finds them at 2 * i +
                // end, so these two lines must stay in this order and next to the line that adds
                // the member.
                ends.push_back(endOf(member, 0));
                ends.push_back(endOf(member, 1));
            }
        // Marks everything as touched without changing a value, so whatever differs afterwards
        // comes from computing it again.
        change([&] { markAllAtomsTouched(&project); });
        for (size_t i = 0; i < members.size(); ++i) {
            EXPECT_NEAR(volumeOf(members[i].first), members[i].second, 1e-6) << "member " << i;
            for (const int end : {0, 1})
                expectEnd(members[i].first, end, ends[2 * i + end], "computed again");
        }
    }
};

TEST_F(MovedFramingTest, ABeamRejoinsItsPostsWhenMovedBack) {
    const FamilyInstance* beam = drawGate();
    EXPECT_EQ(attemptMove(beam, {0, 5, 0}), Err_Success);
    EXPECT_NEAR(volumeOf(beam), 5, 1e-6) << "aside, where there are none";
    EXPECT_EQ(attemptMove(beam, {0, -5, 0}), Err_Success);
    EXPECT_NEAR(volumeOf(beam), 4.75, 1e-6);
}

// Being cut back depends on the category of the family, and the category can change while members
// are joined. The beam is cut to 4.75 as long as it is framing and must get its full volume of 5
// back after the reload.
TEST_F(MovedFramingTest, BeamsReloadedAsFurnitureAreNotCutBack) {
    BeamFamily family{.originAboveBottom = 0.5, .name = "Shelf"};
    type = family.load(&project);
    const FamilyInstance* beam = drawGate();
    // Runs while the family is drawn for the second load. The name stays "Shelf", so the beam that
    // exists already is affected.
    family.drawMore = [](Family* drawn) { drawn->setFamilyCategoryId(OST_Furniture); };
    family.load(&project);
    EXPECT_NEAR(volumeOf(beam), 5, 1e-6);
}

// The column is 1.0 wide and the beam 0.5. Moved by 0.2, the beam covers -0.05 to 0.45 across the
// column, which is still inside its half width of 0.5. So it stays joined, but must not be pulled
// back to the centre.
TEST_F(MovedFramingTest, ABeamMayBeOffCentreOnItsColumn) {
    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    // The y values keep the four cases 20 apart in one model. They combine a column with and
    // without a driving line with a beam at mid-height and one at the top of the column.
    const struct {
        bool isOnLine;
        double y, height;
    } rows[] = {{false, 0, 5}, {false, 20, 8}, {true, 40, 5}, {true, 60, 8}};
    for (const auto& [isOnLine, y, height] : rows) {
        SCOPED_TRACE(y);
        FamilyInstance* column = drawColumn(post, {0, y, 0});
        if (isOnLine)
            set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
        const FamilyInstance* beam = drawLine({0, y, height}, {10, y, height});
        join();
        move(beam, {0, 0.2, 0});
        expectEnd(beam, 0, {0, y + 0.2, height}, "in the column");
        expectEnd(beam, 1, {10, y + 0.2, height}, "its other end");
        // Cut back by 0.5 in the column and by nothing at its free end: (10 - 0.5) * 0.5 = 4.75.
        EXPECT_NEAR(volumeOf(beam), 4.75, 1e-6);
    }
}

// The original rests on two posts, and its copies are placed where there are none. They must not
// be drawn back to the posts of the original.
TEST_F(MovedFramingTest, ACopiedBeamStaysWhereItIsPlaced) {
    const FamilyInstance* beam = drawGate();
    kvo::Map<ElementId, ElementId> copies;
    // Copy and move happen in one change, so the copy is never settled at the place of the
    // original. The map leads from the id of the original to that of the copy.
    change([&] {
        copyElementsInPlace(&project, nullptr, {beam->getId()}, &copies);
        transformElements(&project, {copies.at(beam->getId())}, Trf::translation({0, 20, 0}));
    });
    expectEnd(project.getElementAs<FamilyInstance>(copies.at(beam->getId())), 0, {0, 20, 8}, "copied");
    const Level* upper = nullptr;
    // Needs a change of its own before the paste, because the options refer to the id of the new
    // level.
    change([&] { upper = building.addLevel(16); });
    PasteOptions aside, up;
    aside.trf = Trf::translation({0, 40, 0});
    up.levelId = upper->getId();
    // The first paste is shifted by 40 and keeps its height. The second one goes from the roof at
    // 8 to the level at 16, with no shift in plan.
    for (const auto& [options, due] : {std::pair(aside, XYZ(0, 40, 8)), {up, XYZ(0, 0, 16)}}) {
        const FamilyInstance* pasted = paste(beam, options);
        ASSERT_TRUE(pasted);
        expectEnd(pasted, 0, due, "pasted");
    }
}

// The beam is created on a sketch plane of the roof, so its height comes from that plane. A pasted
// copy must neither stay on the plane of the original nor take the original along.
TEST_F(MovedFramingTest, BeamsOnWorkPlanesCanBePastedHigher) {
    const Level* upper = nullptr;
    FamilyInstance* beam = nullptr;
    change([&] {
        upper = building.addLevel(16);
        beam = building.draw(FamilyInstance::create(&project, new GLine({0, 0, 8}, {10, 0, 8}), type->getId(),
                                                    StructuralType::Beam, building.addSketchPlane(roof)->getId(),
                                                    roof->getId()));
    });
    PasteOptions onLevel, higher, both;
    onLevel.levelId = both.levelId = upper->getId();
    higher.trf = Trf::translation({0, 0, 3});
    // The shift of 8 and the level both lead from 8 to 16. They must not be added up to 24, while
    // the shift of 5 in y still counts.
    both.trf = Trf::translation({0, 5, 8});
    for (const auto& [options, due] :
         {std::pair(onLevel, XYZ(0, 0, 16)), {higher, XYZ(0, 0, 11)}, {both, XYZ(0, 5, 16)}}) {
        const FamilyInstance* pasted = paste(beam, options);
        ASSERT_TRUE(pasted);
        expectEnd(pasted, 0, due, "pasted");
        expectEnd(beam, 0, {0, 0, 8}, "the original");
    }
    // The pasted beams are still in the model, so this also checks that their heights survive
    // being computed again from their planes.
    expectSettled();
}

// The offset is set and the column copied in the same change, so the copy must not be made from
// the height the column had before.
TEST_F(MovedFramingTest, CopiedColumnsHaveTheHeightJustSet) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {0, 0, 0});
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        setLength(column, FAMILY_TOP_LEVEL_OFFSET_PARAM, 0.5);
        copyElementsInPlace(&project, nullptr, {column->getId()}, &copies);
        transformElements(&project, {copies.at(column->getId())}, Trf::translation({0, 20, 0}));
    });
    // The column is 1.0 wide, so moved by 20 it covers 19.5 to 20.5 in y. Its top is the roof at 8
    // plus the new offset of 0.5.
    expectBox(project.getElement(copies.at(column->getId())), {-0.5, 19.5, 0}, {0.5, 20.5, 8.5}, "the copy");
}

TEST_F(MovedFramingTest, AnArchIsPastedWithItsAnalyticalModel) {
    // A quarter circle about {0, 0, 8} from {10, 0, 8} to {0, 10, 8}. Moved by 20 in y it spans 0
    // to 10 in x and 20 to 30 in y, and the analytical line stays flat at a height of 8.
    const FamilyInstance* arch = draw(new GArc({0, 0, 8}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2));
    PasteOptions options;
    options.trf = Trf::translation({0, 20, 0});
    expectBox(paste(arch, options)->getAnalyticalModel(), {0, 20, 8}, {10, 30, 8}, "pasted");
    // Claims this report as often as it occurs, including not at all. The test doesn't depend on
    // how many times the arch is computed.
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// Its end is on the circle of the arch, but far from the arch itself.
TEST_F(MovedFramingTest, ABraceBeyondTheEndOfAnArchIsNotTiedToIt) {
    // The arch covers the angles 0 to 2 of its circle, and the end of the brace at {0, 0, 8} lies
    // at -π/2. The nearest point of the arch is its start at {5, 5, 8}, about 7.1 away.
    const FamilyInstance *arch = draw(new GArc({0, 5, 8}, {1, 0, 0}, {0, 1, 0}, 5, 0, 2)),
                         *brace = draw(new GLine({0, 15, 0}, {0, 0, 8}), StructuralType::Brace);
    // Both move by the same way, so the end of the brace must arrive at {30, 0, 8}. Were it tied
    // to the arch, it could be drawn to a point of the arch instead.
    change([&] { transformElements(&project, {arch->getId(), brace->getId()}, Trf::translation({30, 0, 0})); });
    EXPECT_TRUE(vecAlmostEqual(endOf(brace, 1), {30, 0, 8}));
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// The levels and a parameter of each member change together. An edit that wrote back the old
// position of a member would undo the raising of its storey.
TEST_F(MovedFramingTest, MembersCanBeEditedWhileTheirStoreyIsRaised) {
    FamilyInstance *stud = drawLine({0, 20, 0}, {0, 20, 8}),
                   *arch = draw(new GArc({0, 0, 8}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2));
    change([&] {
        ground->setElevation_(1);
        roof->setElevation_(9);
        setLength(stud, STRUCTURAL_BEND_DIR_ANGLE, 0.3);
        // This offset counts from the raised roof and affects end 0 alone: 9 + 0.5 = 9.5, while
        // end 1 is at 9. The angle given to the stud turns its section and leaves its line where
        // it is.
        setLength(arch, STRUCTURAL_BEAM_END0_ELEVATION, 0.5);
    });
    expectEnd(stud, 0, {0, 20, 1}, "the foot of the stud");
    expectEnd(arch, 0, {10, 0, 9.5}, "the higher end of the arch");
    expectEnd(arch, 1, {0, 10, 9}, "its other end");
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// The beams are joined before the change that creates them is finished, so joining can't rely on
// results of an earlier regeneration.
TEST_F(MovedFramingTest, NewBeamsCanBeJoinedInTheSameTransaction) {
    FamilyInstance* beams[2] = {};
    const GLine lines[] = {GLine({0, 0, 8}, {10, 0, 8}), GLine({10, 0, 8}, {10, 10, 8})};
    change([&] {
        // A copy of the line is released to the new beam, since the lines in the array belong to
        // the test and go away with it.
        for (const int i : {0, 1})
            beams[i] = building.draw(
                FamilyInstance::create(&project, lines[i].copy().release(), type->getId(), StructuralType::Beam));
        EXPECT_EQ(autoJoin(&project, false, {beams[0]->getId(), beams[1]->getId()}), Err_Success);
    });
    EXPECT_TRUE(beams[0]->getCurveDriver()->isJoinedAtEnd(1));
}

// One rafter runs past the other at the ridge, even if their lines are at the bottom of the section.
TEST_F(MovedFramingTest, RaftersKeepTheirLengthWhenTheRoofIsRotated) {
    // The two values need families with different names, as the height of the line in the section
    // is part of the family. The second pair can be drawn where the first was, because that one
    // has been turned and mirrored away by then: its start is at {64, 48, 8}.
    for (const double lineAboveBottom : {0.5, 0.0}) {
        type = BeamFamily{.originAboveBottom = lineAboveBottom, .name = lineAboveBottom > 0 ? "Rafter" : "Lying rafter"}
                   .load(&project);
        const XYZ start(0, 0, 8), ridge(12, 0, 12);
        const FamilyInstance *one = drawLine(start, ridge), *other = drawLine({24, 0, 8}, ridge);
        join();
        const double volumes[] = {volumeOf(one), volumeOf(other)};
        // The line is √(12² + 4²) = 12.65 long, which gives 6.32. More than that means the first
        // rafter runs past the ridge. The volumes noted here are the reference for both changes
        // below.
        EXPECT_GT(volumes[0], 0.5 * vecDist(start, ridge)) << lineAboveBottom;
        const kvo::Set<ElementId> ids{one->getId(), other->getId()};
        const auto expectAsLong = [&](const char* when) {
            EXPECT_NEAR(volumeOf(one), volumes[0], 1e-6) << lineAboveBottom << ", " << when;
            EXPECT_NEAR(volumeOf(other), volumes[1], 1e-6) << lineAboveBottom << ", " << when;
        };
        // Turning and mirroring change the directions of the lines but not how the rafters meet.
        // The choice of the one that runs past must therefore not depend on global axes or on
        // which side is left.
        change([&] { EXPECT_EQ(rotateElements(&project, ids, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success); });
        expectAsLong("turned");
        change([&] { EXPECT_EQ(mirrorElements(&project, ids, Plane({0.8, 0.6, 0}, {50, 0, 0})), Err_Success); });
        expectAsLong("mirrored");
    }
}

// With the line above, inside or below the rafters.
TEST_F(MovedFramingTest, RaftersEndAtTheOneRunningPastTheRidge) {
    // The pairs are 5 apart in y, and the names differ with the value so that each round gets a
    // family of its own.
    for (const double lineAboveBottom : {0.0, 0.5, 1.0}) {
        type = BeamFamily{.originAboveBottom = lineAboveBottom, .name = std::to_string(lineAboveBottom)}.load(&project);
        const double y = 10 * lineAboveBottom;
        const XYZ ridge(12, y, 14);
        drawLine({0, y, 8}, ridge);
        const FamilyInstance* other = drawLine({24, y, 8}, ridge);
        join();
        // The line from {24, y, 8} to the ridge is √(12² + 6²) = 13.42 long. The solid is 1.25
        // shorter in all three cases, about 6.08, so the position of the line in the section must
        // not matter.
        EXPECT_NEAR(volumeOf(other), 0.5 * (std::hypot(12, 6) - 1.25), 1e-6) << lineAboveBottom;
    }
}

// The tie ends at the posts and not at the rafters, whether or not the posts existed before.
TEST_F(MovedFramingTest, NewFramesCanBeJoinedInTheSameTransaction) {
    // Each frame has two posts, two rafters and a tie that meet at the same points: a rafter rises
    // by 9 over 12, so from 6.5 at y = -2 it gets to 8 at y = 0, where the post ends and the tie
    // starts.
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance* tie = nullptr;
    const auto draw = [&](const XYZ& from, const XYZ& to) {
        return building.draw(
            FamilyInstance::create(&project, new GLine(from, to), type->getId(), StructuralType::Beam));
    };
    // The frame at x = 10 comes first. The second round then joins new members to a finished
    // frame, through the beams that run from the new posts to the old ones.
    for (const double x : {10.0, 0.0})
        change([&] {
            for (const double y : {0.0, 20.0}) {
                ColumnFamily::place(&building, post, {x, y, 0}, ground, roof);
                draw({x, y < 10 ? -2.0 : 22.0, 6.5}, {x, 10, 15.5});
            }
            tie = draw({x, 0, 8}, {x, 20, 8});
            for (const double y : {0.0, 20.0})
                if (x < 10)
                    draw({x, y, 8}, {10, y, 8});
            EXPECT_EQ(autoJoin(&project, true, {}), Err_Success);
        });
    // This is the tie of the second frame, as the variable is overwritten in each round. It is 20
    // long and loses 0.25 at either post: 19.5 * 0.5 = 9.75. An end at a rafter would give another
    // volume.
    EXPECT_NEAR(volumeOf(tie), 0.5 * 19.5, 1e-6);
}

// The beam is unjoined from the elements left behind, and joined at its new position. The third post is 10 from the
// second, the fourth 6 from the third.
TEST_F(MovedFramingTest, MovedBeamsJoinThePostsAtTheirNewPlace) {
    FamilyInstance* beam = drawGate();
    // drawGate() doesn't return the type of its posts, so it is found through what carries the
    // start of the beam. This needs the beam to be joined already.
    const FamilySymbol* post =
        project.getElementAs<FamilySymbol>(project.getElementAs<FamilyInstance>(beam->getStructRef(0))->getTypeId());
    for (const double x : {20.0, 26.0})
        drawColumn(post, {x, 0, 0});
    // The rows build on each other without an undo. The posts are at 0, 10, 20 and 26: the beam
    // spans 10 to 20 and then 20 to 30, where the post at 26 is passed and the end at 30 is free,
    // so 9.75 * 0.5 = 4.875. Then it is back at 0 to 10, and finally clear of the posts.
    const struct {
        const char* what;
        XYZ way;
        double volume;  // half a square foot times its length, without the parts inside posts
    } rows[] = {{"on by a bay", {10, 0, 0}, 4.75},
                {"into a shorter bay", {10, 0, 0}, 4.875},
                {"back", {-20, 0, 0}, 4.75},
                {"aside", {0, 3, 0}, 5.0},
                {"upwards", {0, 0, 9}, 5.0}};
    for (const auto& row : rows) {
        const XYZ start = endOf(beam, 0);
        move(beam, row.way);
        expectEnd(beam, 0, start + row.way, row.what);
        expectEnd(beam, 1, start + row.way + XYZ(10, 0, 0), row.what);
        EXPECT_NEAR(volumeOf(beam), row.volume, 1e-6) << row.what;
        // Done after each step, since a leftover joint to a post left behind may show only when
        // the beam is computed again.
        expectSettled();
    }
    ASSERT_TRUE(project.getTransactions().undo());
}

// The end of the second beam follows both moves. Sideways it stays level, and no warning is due;
// upwards one end rises to 9 and the other remains at 8, so the beam is tilted and the user is
// told.
TEST_F(MovedFramingTest, TiltingANeighbouringBeamShowsAWarning) {
    const FamilyInstance *along = drawLine({0, 0, 8}, {10, 0, 8}), *across = drawLine({10, 0, 8}, {10, 6, 8});
    join();
    // Drops what drawing and joining may have shown, so that the counts below belong to the moves
    // alone.
    project.getFailures()->clearShown();
    move(along, {0, -1, 0});
    EXPECT_TRUE(project.getFailures()->getShown().empty());
    move(along, {0, 0, 1});
    expectEnd(across, 0, {10, -1, 9}, "it follows");
    ASSERT_EQ(project.getFailures()->getShown().size(), 1u);
    // The warning names the beam that was tilted as a consequence, not the one the user has moved.
    EXPECT_EQ(project.getFailures()->getShown()[0].elements, kvo::Set<ElementId>{across->getId()});
}

// Two opposite beams touch all four corners between them. Beams 0 and 2 hold the corners 0, 1 and
// 2, 3; beams 1 and 3 hold 1, 2 and 3, 0. So the other two have to rise at both ends, without
// remaining tilted or pulling a corner back.
TEST_F(MovedFramingTest, RaisingTwoBeamsRaisesTheWholeRing) {
    const XYZ corners[] = {{0, 0, 8}, {10, 0, 8}, {10, 6, 8}, {0, 6, 8}};
    const FamilyInstance* ring[4];
    for (int i = 0; i < 4; ++i)
        ring[i] = drawLine(corners[i], corners[(i + 1) % 4]);
    join();
    for (const int first : {0, 1}) {
        change([&] {
            transformElements(&project, {ring[first]->getId(), ring[first + 2]->getId()}, Trf::translation({0, 0, 1}));
        });
        for (int i = 0; i < 4; ++i)
            for (const int end : {0, 1})
                expectEnd(ring[i], end, corners[(i + end) % 4] + XYZ(0, 0, 1), "all are raised");
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// The joist goes from the bay between y = 0 and 6 to the one between 6 and 12. Its old second
// girder becomes its first, so the joints have to be found anew rather than kept.
TEST_F(MovedFramingTest, MovedJoistsJoinTheGirdersAtTheirNewPlace) {
    for (const double y : {0.0, 6.0, 12.0})
        drawLine({0, y, 8}, {20, y, 8});
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // Noted while the joist is cut back at both girders. In the next bay the same must be cut off,
    // whatever the amount is.
    const double volume = volumeOf(joist);
    move(joist, {1, 6, 0});
    expectEnd(joist, 0, {6, 6, 8}, "in the next bay");
    expectEnd(joist, 1, {6, 12, 8}, "in the next bay");
    EXPECT_NEAR(volumeOf(joist), volume, 1e-6) << "cut back as before";
    // At x = 26 the girders, which end at 20, can't be reached although their lines would pass
    // there. Nothing cuts the joist, so 6 * 0.5 = 3 remains.
    move(joist, {20, 0, 0});
    expectEnd(joist, 0, {26, 6, 8}, "beyond the ends of the girders");
    EXPECT_NEAR(volumeOf(joist), 3, 1e-6);
}

// One joist moves away from the joint between two girders, and another one moves there.
TEST_F(MovedFramingTest, JoistsMovedPastAJointOfTheirGirderDontOverlapIt) {
    // The girders meet at x = 10. Moving both joists by 5 takes the second one from there to 15
    // and brings the first one from 5 to 10, in the same change.
    const FamilyInstance* const girders[] = {drawLine({0, 0, 8}, {10, 0, 8}), drawLine({10, 0, 8}, {20, 0, 8})};
    const FamilyInstance* const joists[] = {drawLine({5, 0, 8}, {5, 6, 8}), drawLine({10, 0, 8}, {10, 6, 8})};
    join();
    change([&] { transformElements(&project, {joists[0]->getId(), joists[1]->getId()}, Trf::translation({5, 0, 0})); });
    EXPECT_TRUE(project.getFailures()->getShown().empty());
    // Together the girders are 20 long, so a sum of 10 means that they neither overlap nor leave a
    // gap at their joint.
    EXPECT_NEAR(volumeOf(girders[0]) + volumeOf(girders[1]), 10, 1e-6);
    // One joist ends at the joint and the other at the middle of a girder, and both must be cut
    // back by the same amount.
    EXPECT_NEAR(volumeOf(joists[0]), volumeOf(joists[1]), 1e-6);
}

// Lifting the joist by 2 and moving a neighbour belong to one change. The joist has left its
// girders by then, even though its joints haven't been updated yet, so the second move must not
// drag its ends. Expected is a height of 10 in all nine combinations.
TEST_F(MovedFramingTest, AJoistLiftedOffItsGirdersIgnoresTheirNextMoves) {
    const FamilyInstance* const girders[] = {drawLine({0, 0, 8}, {12, 0, 8}), drawLine({0, 6, 8}, {12, 6, 8})};
    const FamilyInstance *joist = drawLine({5, 0, 8}, {5, 6, 8}), *edge = drawLine({0, 0, 8}, {0, 6, 8});
    join();
    for (const FamilyInstance* next :
         {girders[0], girders[1], edge})  // the edge beam takes an end of both girders along
        for (const XYZ& way : {XYZ(0, 0, 1), XYZ(0, 0, -1), XYZ(0, 0.5, 0)}) {
            change([&] {
                transformElements(&project, {joist->getId()}, Trf::translation({0, 0, 2}));
                transformElements(&project, {next->getId()}, Trf::translation(way));
            });
            expectEnd(joist, 0, {5, 0, 10}, "lifted");
            expectEnd(joist, 1, {5, 6, 10}, "lifted");
            ASSERT_TRUE(project.getTransactions().undo());
        }
}

// The joist would end up at an angle, or reversed.
TEST_F(MovedFramingTest, JoistsAreUnjoinedFromAGirderRotatedAway) {
    const FamilyInstance *girder = drawLine({0, 0, 8}, {10, 0, 8}), *joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // A volume of 0 marks the case in which the joist stays joined. It is cut at an angle there,
    // and its volume isn't compared.
    const struct { double degrees, start, volume; } rows[] = {{90, 0, 3}, {60, 0, 3}, {30, 5 / std::numbers::sqrt3, 0}};
    for (const auto& row : rows) {
        const GLine axis(XYZ(0, 0, 0), XYZ(0, 0, 1));
        change([&] { rotateElements(&project, {girder->getId()}, axis, row.degrees * std::numbers::pi / 180); });
        expectEnd(joist, 0, {5, row.start, 8}, "beside the girder");
        expectEnd(joist, 1, {5, 6, 8}, "its other end");
        if (row.volume > 0) {
            EXPECT_NEAR(volumeOf(joist), row.volume, 1e-6) << "nothing cuts it back";
        }
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// The girder ends up in line with the joist.
TEST_F(MovedFramingTest, JoistsAreUnjoinedFromAGirderRotatedIntoThem) {
    // Turned by a right angle about {4, 0}, the girder covers y = -4 to 4 at x = 4 and so lies
    // over the first 4 of the joist. The joist keeps its 12 * 0.5 = 6, and one warning tells about
    // the overlap.
    const FamilyInstance *girder = drawLine({0, 0, 8}, {8, 0, 8}), *joist = drawLine({4, 0, 8}, {4, 12, 8});
    join();
    change([&] { rotateElements(&project, {girder->getId()}, GLine({4, 0, 0}, {4, 0, 1}), std::numbers::pi / 2); });
    EXPECT_NEAR(volumeOf(joist), 6, 1e-6) << "nothing cuts it back";
    ASSERT_EQ(project.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(project.getFailures()->getShown()[0].text.contains("overlap, so"));
}

// Three beams meet at each end of the one that is moved. The others stay.
TEST_F(MovedFramingTest, AMovedBeamRejoinsTheOthersInItsGrid) {
    for (const double y : {0.0, 6.0})
        for (const double x : {0.0, 10.0})
            drawLine({x, y, 8}, {x + 10, y, 8});
    const FamilyInstance* beam = drawLine({10, 0, 8}, {10, 6, 8});
    join();
    const double volume = volumeOf(beam);
    move(beam, {4, 0, 0});
    expectEnd(beam, 0, {14, 0, 8}, "moved");
    EXPECT_NEAR(volumeOf(beam), volume, 1e-6) << "it ends between the others again";
}

// The joint between two beams in one line doesn't hold them together when one is moved across that
// line.
TEST_F(MovedFramingTest, CollinearBeamsSeparateWhenOneIsMovedAside) {
    const FamilyInstance *first = drawLine({0, 0, 8}, {10, 0, 8}), *second = drawLine({10, 0, 8}, {20, 0, 8});
    join();
    move(second, {0, 2, 0});
    expectEnd(first, 1, {10, 0, 8}, "stays");
    expectEnd(second, 0, {10, 2, 8}, "moved");
}

// Along their common line the beams share an end, and it works in both directions: the second
// starts at 12 when the first is extended. Moved by -3, it then covers 9 to 17 and takes the end
// of the first back to 9.
TEST_F(MovedFramingTest, CollinearBeamsFollowEachOtherAlongTheirLine) {
    FamilyInstance *first = drawLine({0, 0, 8}, {10, 0, 8}), *second = drawLine({10, 0, 8}, {20, 0, 8});
    join();
    change([&] { EXPECT_EQ(first->getCurveDriverForWrite()->setLineEnd(first, 1, {12, 0, 8}), Err_Success); });
    expectEnd(second, 0, {12, 0, 8}, "the first gets longer");
    move(second, {-3, 0, 0});
    expectEnd(first, 1, {9, 0, 8}, "the second is moved");
    expectEnd(second, 1, {17, 0, 8}, "the second is moved");
}

// Here following isn't possible. With its start at 22 the second beam would be reversed, as it
// ends at 20, so it stays at 10 to 20. Raised by 2, it leaves the line of the first one, and the
// joint is given up.
TEST_F(MovedFramingTest, CollinearBeamsSeparateWhenOneIsRaisedOrPassesTheOther) {
    FamilyInstance *first = drawLine({0, 0, 8}, {10, 0, 8}), *second = drawLine({10, 0, 8}, {20, 0, 8});
    join();
    change([&] { EXPECT_EQ(first->getCurveDriverForWrite()->setLineEnd(first, 1, {22, 0, 8}), Err_Success); });
    expectEnd(first, 1, {22, 0, 8}, "the first gets as long as both");
    expectEnd(second, 0, {10, 0, 8}, "the first gets as long as both");
    ASSERT_TRUE(project.getTransactions().undo());
    move(second, {0, 0, 2});
    expectEnd(first, 1, {10, 0, 8}, "the second is raised");
    expectEnd(second, 0, {10, 0, 10}, "the second is raised");
}

// Each girder takes the place of the next one, and some joists are drawn backwards.
TEST_F(MovedFramingTest, JoistsFollowARowOfGirdersWithTwiceTheSpacing) {
    const FamilyInstance* girder = drawLine({0, 0, 8}, {0, 10, 8});
    BaseArray* row = nullptr;
    // The array holds four girders, at x = 0, 5, 10 and 15. With a spacing of 10 they get to 0,
    // 10, 20 and 30, so the second one lands where the third was. Joints must be followed by
    // element and not by position.
    change([&] { row = BaseArray::create(&project, {girder->getId()}, Trf::translation({5, 0, 0}), 4); });
    std::vector<const FamilyInstance*> joists;
    // Draws two joists per bay, 1 apart in y. The one with end = 1 runs from the higher x to the
    // lower one.
    for (int i = 0; i < 3; ++i)
        for (const int end : {0, 1})
            joists.push_back(drawLine({5.0 * (i + end), 3.0 + end, 8}, {5.0 * (i + 1 - end), 3.0 + end, 8}));
    join();
    const DoubleParameterValue spacing(10);
    change([&] { EXPECT_EQ(row->setParameterValue(ARRAY_DISTANCE, &spacing), Err_Success); });
    // Joist i belongs to bay i / 2 and is reversed if i is odd. Joist 3, for example, is reversed
    // in bay 1: its end 0 is due at x = 20 and its end 1 at x = 10, both at y = 4.
    for (int i = 0; i < 6; ++i)
        for (const int end : {0, 1})
            expectEnd(joists[i], end, {10.0 * (i / 2 + (i % 2 == end ? 0 : 1)), 3.0 + i % 2, 8}, "joist");
}

// The joist is 5 long and the girders move by 8, so its new start at 13 is beyond its former end
// at 10. Updating one end before the other would reverse it for a moment; both ends have to move
// together.
TEST_F(MovedFramingTest, AJoistFollowsItsGirdersFurtherThanItsLength) {
    const ElementId girders[] = {drawLine({5, 0, 8}, {5, 12, 8})->getId(), drawLine({10, 0, 8}, {10, 12, 8})->getId()};
    const FamilyInstance* joist = drawLine({5, 4, 8}, {10, 4, 8});
    join();
    change([&] { transformElements(&project, {girders[0], girders[1]}, Trf::translation({8, 0, 0})); });
    expectEnd(joist, 0, {13, 4, 8}, "at the first");
    expectEnd(joist, 1, {18, 4, 8}, "at the second");
}

// The ridge stays joined to both pairs of rafters. In an array, the second pair follows the first.
TEST_F(MovedFramingTest, ARidgeFollowsTheRaftersAtItsEnds) {
    // The two cases are 40 apart in y. In the first one the second pair of rafters is drawn by
    // itself and stays; in the second it is a member of an array and moves with the first pair.
    for (const bool isRow : {false, true}) {
        const double y = isRow ? 40 : 0;
        const XYZ top(0, y + 5, 12), on(10, 0, 0);
        const FamilyInstance *left = drawLine({0, y, 8}, top), *right = drawLine({0, y + 10, 8}, top);
        if (isRow) {
            change([&] { BaseArray::create(&project, {left->getId(), right->getId()}, Trf::translation(on), 2); });
        } else {
            drawLine(XYZ(0, y, 8) + on, top + on);
            drawLine(XYZ(0, y + 10, 8) + on, top + on);
        }
        const FamilyInstance* ridge = drawLine(top, top + on);
        join();
        const double volume = volumeOf(ridge);
        const XYZ way(-1, 2, 0);
        change([&] {
            EXPECT_EQ(transformElements(&project, {left->getId(), right->getId()}, Trf::translation(way)), Err_Success);
        });
        expectEnd(ridge, 0, top + way, isRow ? "in a row" : "a pair");
        // Without an array the ridge is fixed at its far end and gets skewed, from 10 to √(11² +
        // 2²) = 11.18 long. In a row both ends move by the same way.
        expectEnd(ridge, 1, isRow ? top + on + way : top + on, isRow ? "in a row" : "a pair");
        // The volume can be compared in the row only, because there the ridge keeps its length and
        // its angles.
        if (isRow) {
            EXPECT_NEAR(volumeOf(ridge), volume, 1e-6);
        }
    }
}

// The group is what gets moved, and the beam in it has to be joined again all the same. It covers
// 10 to 20 afterwards, with a post at 10 and none at 20: 9.75 * 0.5 = 4.875.
TEST_F(MovedFramingTest, AMovedGroupOfBeamsJoinsOtherPosts) {
    const FamilyInstance* beam = drawGate();
    ElementGroup* group = nullptr;
    change([&] { group = ElementGroup::create(&project, {beam->getId()}, "Beam"); });
    move(group, {10, 0, 0});
    expectEnd(beam, 0, {10, 0, 8}, "moved");
    EXPECT_NEAR(volumeOf(beam), 4.875, 1e-6) << "one post is there";
}

// A joist that ends on the beam is left behind, even if the beam belongs to a group.
TEST_F(MovedFramingTest, MovingABeamLeavesItsJoistsBehind) {
    const FamilyInstance* beam = drawGate();
    // The new post at x = 20 has the type of the others, so the beam is cut to the same 4.75 in
    // both bays.
    const ElementId post = project.getElement(beam->getStructRef(0))->getTypeId();
    drawColumn(project.getElementAs<FamilySymbol>(post), {20, 0, 0});
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // The joist is due at x = 5 in all four checks, and its volume tells whether it is joined: (6
    // - 0.25) * 0.5 = 2.875 at the side of the beam, and 6 * 0.5 = 3 when the beam is gone.
    const auto expectFrame = [&](double start, double volumeOfJoist, const char* what) {
        expectEnd(beam, 0, {start, 0, 8}, what);
        EXPECT_NEAR(volumeOf(beam), 4.75, 1e-6) << what;
        expectEnd(joist, 0, {5, 0, 8}, what);
        EXPECT_NEAR(volumeOf(joist), volumeOfJoist, 1e-6) << what;
    };
    expectFrame(0, 2.875, "joined");
    move(beam, {10, 0, 0});
    expectFrame(10, 3, "moved on");
    ASSERT_TRUE(project.getTransactions().undo());
    expectFrame(0, 2.875, "undone");
    const Element* group = nullptr;
    change([&] { group = ElementGroup::create(&project, {beam->getId()}, "Beam"); });
    move(group, {10, 0, 0});
    expectFrame(10, 3, "with its group");
}

TEST_F(MovedFramingTest, ABeamEndThatIsPulledOffItsPostLeavesIt) {
    FamilyInstance* beam = drawGate();
    // The end is pulled beyond its post, to the side of it and back from it. The first two cases
    // are undone; the last one stays for the checks after the loop.
    for (const XYZ& to : {XYZ(14, 0, 8), XYZ(10, 3, 8), XYZ(7, 0, 8)}) {
        change([&] { EXPECT_EQ(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, to), Err_Success); });
        expectEnd(beam, 1, to, "pulled");
        if (to.x != 7) {
            ASSERT_TRUE(project.getTransactions().undo());
        }
        // Fetched again by its id after the undo, because the next round writes through this
        // pointer.
        beam = project.getElementAs<FamilyInstance>(beam->getId());
    }
    // The beam is 7 long now, and the post at its start still takes 0.25: 6.75 * 0.5 = 3.375.
    EXPECT_NEAR(volumeOf(beam), 3.375, 1e-6) << "only set back at the other post";
    EXPECT_FALSE(beam->hasCarrier(1));
}

TEST_F(MovedFramingTest, AnArchThatGetsShorterLeavesItsPost) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    drawColumn(post, {0, 0, 0});
    drawColumn(post, {10, 0, 0});
    // Half a circle in the vertical plane, with its centre at x = radius. It starts at x = 2 *
    // radius and ends at 0, so end 0 is at the second post and end 1 at the first, whatever the
    // radius is.
    const auto bow = [](double radius) { return new GArc({radius, 0, 8}, {1, 0, 0}, {0, 0, 1}, radius, 0, M_PI); };
    FamilyInstance* arch = draw(bow(5));
    join();
    ASSERT_TRUE(arch->hasCarrier(0) && arch->hasCarrier(1));
    change([&] {
        // With a radius of 3 the start comes from 10 to 6 and leaves its post. The end remains at
        // 0 and must keep its carrier, even though the whole curve was replaced.
        EXPECT_EQ(arch->getCurveDriverForWrite()->setCurve(arch, Owner<GCurve>(bow(3)), true, true), Err_Success);
    });
    expectEnd(arch, 0, {6, 0, 8}, "pulled");
    expectEnd(arch, 1, {0, 0, 8}, "its other end");
    EXPECT_FALSE(arch->hasCarrier(0));
    EXPECT_TRUE(arch->hasCarrier(1));
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}

TEST_F(MovedFramingTest, ABraceEndThatIsPulledOnlyStaysOnWhatItReaches) {
    drawGate();
    // The id is kept instead of the pointer, as every case ends with an undo and looks the brace
    // up again.
    const ElementId id = drawLine({0, 0, 1}, {5, 0, 8}, StructuralType::Brace)->getId();
    join();
    // Joining has put the end at a height of its own on the beam. It is read from the model here,
    // because an end pulled along the beam is expected at that height and not at the 8 it is
    // pulled to.
    const double middle = endOf(project.getElementAs<FamilyInstance>(id), 1).z;  // of the beam
    // An end may slide along what carries it: up the post to 3, or along the beam to x = 7. It
    // comes off when it is 2 away from a post with a half width of 0.25, or 3 to the side of the
    // beam, and then stays exactly where it was pulled.
    const struct {
        int end;
        XYZ to, found;
        bool isCarried;
    } rows[] = {{0, {2, 0, 0}, {2, 0, 0}, false},  // off its post
                {0, {0, 0, 3}, {0, 0, 3}, true},   // up its post
                {1, {7, 0, 8}, {7, 0, middle}, true},
                {1, {5, 3, 8}, {5, 3, 8}, false}};
    for (const auto& [end, to, found, isCarried] : rows) {
        auto* brace = project.getElementAs<FamilyInstance>(id);
        change([&, end = end, to = to] { brace->getCurveDriverForWrite()->setLineEnd(brace, end, to); });
        expectEnd(brace, end, found, "pulled");
        EXPECT_EQ(brace->hasCarrier(end), isCarried);
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

TEST_F(MovedFramingTest, MovedBracesKeepTheirNewPlaceOnTheBeam) {
    const FamilyInstance* beam = drawLine({0, 0, 8}, {20, 0, 8});
    const FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    join();
    ASSERT_EQ(brace->getStructRef(1), beam->getId());
    // The end goes from x = 15 to 17 on the same beam. The move of the beam that follows must
    // start from this new place; with the old one remembered, the end would return to 15.
    move(brace, {2, 0, 0});
    move(beam, {0, 1, 0});
    EXPECT_NEAR(endOf(brace, 1).x, 17, 1e-6) << "the beam went sideways";
    // At x = 47 the end is far beyond the beam, which stops at 20. Either the move is refused or
    // the beam no longer carries the brace. The carrier is read after the attempt, since the right
    // side of || is evaluated last.
    EXPECT_TRUE(attemptMove(brace, {30, 0, 0}) || brace->getStructRef(1) != beam->getId()) << "joined from afar";
}

// Even if the other end is nearer now.
TEST_F(MovedFramingTest, ABraceIsMeasuredFromTheSameEndOfItsBeam) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    const FamilyInstance* brace = drawLine({0, 0, 0}, {5.5, 0, 8}, StructuralType::Brace);
    join();
    change([&] { EXPECT_EQ(beam->getCurveDriverForWrite()->setLineEnd(beam, 0, {4, 0, 8}), Err_Success); });
    // Computing everything again is what could make the brace choose the nearer end, so the
    // distance is read after this.
    change([&] { markAllAtomsTouched(&project); });
    EXPECT_NEAR(brace->getParameterValue(STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE)->asDouble(), 4.5, 1e-6);
}

// The neighbours of the beam aren't its level, either.
TEST_F(MovedFramingTest, ABraceNeverUsesABeamAsItsLevel) {
    drawLine({0, 0, 8}, {0, 10, 8});
    drawLine({0, 0, 8}, {10, 0, 8});
    // The two beams are joined to each other before the brace exists, so the one that carries the
    // brace already has a neighbour when the brace looks for its level.
    join();
    const FamilyInstance* brace = drawLine({5, 0, 0}, {5.5, 0, 8}, StructuralType::Brace);
    join();
    const ElementId level = brace->getParameterValue(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE)->asElementId();
    // No level at all is accepted as well. If one is given, the id must belong to a Level.
    EXPECT_TRUE(!level.isValid() || project.getElementAs<Level>(level));
}

TEST_F(MovedFramingTest, JoistsBeyondTheirGirderNoLongerFollowIt) {
    const FamilyInstance *girder = drawLine({0, 0, 8}, {10, 0, 8}), *joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // Installed before the moves, so that failures raised by them are answered by the handler.
    agree();
    // The joist is at x = 21 now, and the girder ends at 10. A joint that survived this would show
    // in the next line, when the girder moves by -3 and the joist has to stay at y = 0.
    move(joist, {16, 0, 0});
    move(girder, {0, -3, 0});
    expectEnd(joist, 0, {21, 0, 8}, "11 beyond the end of a girder that moved");
}

// Both joists end at the girder at {5, 0, 8}. The southern one then moves on to x = 6, so once the
// girder is gone their ends are 1 apart and must not be joined to each other in its place.
TEST_F(MovedFramingTest, DeletingAGirderDoesNotJoinDistantJoists) {
    const FamilyInstance *girder = drawLine({0, 0, 8}, {10, 0, 8}), *south = drawLine({5, -6, 8}, {5, 0, 8}),
                         *north = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    move(south, {1, 0, 0});
    change([&] { project.deleteElementAndChildren(girder->getId()); });
    EXPECT_FALSE(south->getCurveDriver()->isAttachedAtEndTo(1, north->getId())) << "their ends are 1 apart";
    move(south, {1, 0, 0});
    // If the northern joist were still attached in some way, it would hold this end back.
    expectEnd(south, 1, {7, 0, 8}, "moved by itself");
}

TEST_F(MovedFramingTest, FramingRanksAboveItsSupports) {
    using Usage = StructuralInstanceUsage;
    const auto usageOf = [](const FamilyInstance* member) {
        return member->getParameterValue(INSTANCE_STRUCT_USAGE_PARAM)->asInteger();
    };
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    FamilyInstance* beam = nullptr;
    // The row at y = 0 is drawn last, so that is the beam whose rank is read and changed below.
    for (const double y : {10.0, 0.0}) {
        for (const double x : {0.0, 10.0})
            drawColumn(post, {x, y, 0});
        beam = drawLine({0, y, 8}, {10, y, 8});
    }
    join();
    // Read before there is a joist, to show that the rank comes from the posts below and not from
    // what the beam carries.
    EXPECT_EQ(usageOf(beam), Usage::Rank3);
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 10, 8});
    join();
    EXPECT_EQ(usageOf(joist), Usage::Rank4);
    // A usage that is set replaces the computed one. The joist, whose usage nobody has set, goes
    // from Rank4 to Rank5 because of it.
    change([&] { beam->setStructUsage(Usage::Rank5); });
    EXPECT_EQ(usageOf(beam), Usage::Rank5) << "the user has chosen it";
    EXPECT_EQ(usageOf(joist), Usage::Rank5);
}

// Everything that shows the usage of a joist is updated when the usage of its girder changes.
TEST_F(MovedFramingTest, TheUsageOfAJoistDependsOnItsGirders) {
    FamilyInstance* girders[2];
    for (const int i : {0, 1})
        girders[i] = drawLine({0, 10.0 * i, 8}, {10, 10.0 * i, 8});
    // The joist rests on both girders, and the other beam ends at the middle of the joist. Its
    // usage depends on the joist and not the other way round.
    const FamilyInstance *joist = drawLine({5, 0, 8}, {5, 10, 8}), *next = drawLine({0, 5, 8}, {5, 5, 8});
    join();
    Arr<Atom> atoms;
    // Collects what the value of the parameter depends on. The girders have to be in it, or a
    // change of theirs would leave an outdated usage on display; the beam carried by the joist
    // would be a needless and circular dependency.
    joist->getParameterValueAtoms(INSTANCE_STRUCT_USAGE_PARAM, &atoms);
    for (const FamilyInstance* girder : girders)
        EXPECT_TRUE(atoms.contains(Atom(AtomType::Param, girder->getId(), INSTANCE_STRUCT_USAGE_PARAM)));
    EXPECT_FALSE(atoms.contains(Atom(AtomType::Param, next->getId(), INSTANCE_STRUCT_USAGE_PARAM)));
}

// Each of the four beams rests on the next one.
TEST_F(MovedFramingTest, BeamsSupportingEachOtherInARingRankEqually) {
    // Each beam runs 4 past its second corner, so the one that starts there meets it at 10 of its
    // 14. This goes on around the square, and no beam is the lowest. Following the supports has to
    // come to an end nevertheless, with the same rank for the four of them.
    const XYZ corners[] = {{0, 0, 8}, {10, 0, 8}, {10, 10, 8}, {0, 10, 8}};
    FamilyInstance* beams[4];
    for (int i = 0; i < 4; ++i) {
        const XYZ way = (corners[(i + 1) % 4] - corners[i]).unit();
        beams[i] = drawLine(corners[i], corners[(i + 1) % 4] + 4 * way);
    }
    join();
    for (const FamilyInstance* beam : beams)
        EXPECT_TRUE(beam->getStructUsage() == beams[0]->getStructUsage());
}

TEST_F(MovedFramingTest, RailsEndAtPostsDrawnAsBeams) {
    for (const auto use : {StructuralType::Beam, StructuralType::Brace})
        for (const double lean : {0.0, 0.5}) {
            // Gives each combination of usage and lean its own place in the model.
            const double y = 10 * lean + 20 * use;
            const FamilyInstance* post = drawLine({0, y, 0}, {0, y + lean, 10}, use);
            // The post leans by its full amount over a height of 10, so at a height of 5 its axis
            // is at y + lean / 2. The rail starts exactly there.
            const FamilyInstance* rail = drawLine({0, y + lean / 2, 5}, {6, y + lean / 2, 5}, use);
            join();
            // Uncut, the rail would have 6 * 0.5 = 3. Less than 2.9 means that it ends at the side
            // of the post, also when the post leans.
            EXPECT_LT(volumeOf(rail), 2.9) << use << ' ' << lean;
            move(post, {-1, 0, 0});
            expectEnd(rail, 0, {-1, y + lean / 2, 5}, "it follows");
        }
}

TEST_F(MovedFramingTest, NewBeamsCanBeMitredInTheSameTransaction) {
    change([&] {
        Instance* beams[] = {building.placeAlong(type, {0, 0, 8}, {10, 0, 8}),
                             building.placeAlong(type, {10, 0, 8}, {10, 10, 8})};
        // The beams have to be joined before they can be mitred. Both steps work on members that
        // were created a moment ago in the same change.
        EXPECT_EQ(autoJoin(&project, true, {}), Err_Success);
        EXPECT_EQ(DLLAccess_Trussel::getInstance().makeMiter(beams[0], 1, beams[1], 0), Err_Success);
    });
}

// Two timber beams share the corner, and a third one ends at both.
TEST_F(MovedFramingTest, TwoBeamsCanBeMitred) {
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    FamilyInstance *first = drawLine({0, 0, 8}, {10, 0, 8}), *second = drawLine({10, 0, 8}, {10, 10, 8});
    join();
    // A plain joint lets one beam run through and ends the other at it, so they can't both count
    // as mitred yet.
    EXPECT_FALSE(structure.isMiterCandidate(first, 1) && structure.isMiterCandidate(second, 0));
    change([&] { EXPECT_EQ(structure.makeMiter(first, 1, second, 0), Err_Success); });
    // A mitre takes as much from the inner side of a beam as it adds on the outer side, so the
    // volume is the length of the line times 0.5. The outer corner is half the width, 0.25, beyond
    // the end of the line.
    const auto expectMitre = [&](double length) {
        EXPECT_TRUE(structure.isMiterCandidate(first, 1) && structure.isMiterCandidate(second, 0));
        EXPECT_NEAR(Drawing::volumeOfAll(first), 0.5 * length, 1e-6);
        EXPECT_NEAR(Drawing::volumeOfAll(second), 0.5 * 10, 1e-6);
        Outline box;
        ASSERT_TRUE(first->getBBox(&box));
        EXPECT_NEAR(box.getMax().x, length + 0.25, 1e-6) << "as far as the outer corner";
    };
    expectMitre(10);
    // Moves the shared corner from 10 to 12. The first beam gets longer and the second keeps its
    // length, and the mitre has to be kept.
    move(second, {2, 0, 0});
    expectMitre(12);
    ASSERT_TRUE(project.getTransactions().undo());
    expectMitre(10);
    // The mitre must also be there in the document after it is opened again, where a plain joint
    // would give a volume other than 5.
    const Owner<ADocument> opened = reopen();
    EXPECT_NEAR(Drawing::volumeOfAll(opened->getElement(first->getId())), 5, 1e-6);

    // Runs outwards from the same corner at 45 degrees. Its line is 7 * √2 = 9.9 long, and it must
    // lose at least 0.1 of its volume there without breaking the mitre of the others.
    const FamilyInstance* third = drawLine({10, 0, 8}, {17, -7, 8});
    join();
    EXPECT_TRUE(structure.isMiterCandidate(first, 1) && structure.isMiterCandidate(second, 0));
    EXPECT_LT(Drawing::volumeOfAll(third), 0.5 * 7 * std::numbers::sqrt2 - 0.1);
    // Letting the second beam run through dissolves the mitre. The first one then stops at its
    // side and falls below 5.
    change([&] { structure.makePrimaryAtEnd(second, 0); });
    EXPECT_FALSE(structure.isMiterCandidate(first, 1));
    EXPECT_LT(Drawing::volumeOfAll(first), 5) << "it ends at the second one";
}

// This is a setting of the family.
TEST_F(MovedFramingTest, FamiliesCanDisableAutomaticJoins) {
    // Has to be set before the members are drawn and joined. The joist then keeps its full 6 * 0.5
    // = 3, although it ends right on the line of the girder.
    change([&] { project.getElementAs<Family>(type->getSymbolFamilyId())->setAutojoinOff(true); });
    const FamilyInstance *girder = drawLine({0, 0, 8}, {10, 0, 8}), *joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    EXPECT_NEAR(volumeOf(joist), 3, 1e-6);
    EXPECT_FALSE(joist->getCurveDriver()->isAttachedAtEndTo(0, girder->getId()));
}

// The girder is rotated until it runs along its joist and past its end, so the joist has nothing to end at.
TEST_F(MovedFramingTest, OverlappingBeamsShowAWarning) {
    const FamilyInstance* girder = drawLine({0, 0, 8}, {20, 0, 8});
    drawLine({10, 0, 8}, {10, 6, 8});
    join();
    // Runs one change and tells whether it caused exactly one warning about an overlap between two
    // elements. Earlier failures are cleared first, so that they aren't counted.
    const auto isTold = [&](auto work) {
        project.getFailures()->clearShown();
        change(work);
        const auto& shown = project.getFailures()->getShown();
        return shown.size() == 1 && shown[0].text.contains("overlap, so") && shown[0].elements.size() == 2;
    };
    // The girder turns about its middle and then covers y = -10 to 10 at x = 10, over the joist
    // from 0 to 6. It isn't undone: the cases below are drawn against the girder in this position.
    EXPECT_TRUE(isTold([&] { rotateElements(&project, {girder->getId()}, GLine({10, 0, 0}, {10, 0, 1}), M_PI / 2); }));
    const struct {
        XYZ from, to;
        bool isTold;
    } cases[] = {{{10, 9, 8}, {10, 20, 8}, true},       // overlaps its end
                 {{10, 10, 8}, {10, 20, 8}, false},     // continues it
                 {{10.5, 0, 8}, {10.5, 20, 8}, false},  // side by side
                 {{10, 0, 9}, {10, 20, 9}, false},      // above
                 {{5, 8, 8}, {15, 8, 8}, false}};       // crosses
    for (const auto& [from, to, told] : cases) {
        EXPECT_EQ(isTold([&, from = from, to = to] {
                      building.draw(
                          FamilyInstance::create(&project, new GLine(from, to), type->getId(), StructuralType::Beam));
                  }),
                  told)
            << from.x << ' ' << from.y;
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// A small change isn't a change of length: the end returns to the line of the girder.
TEST_F(MovedFramingTest, ShorteningAJoistUnjoinsItFromItsGirder) {
    drawLine({0, 0, 8}, {10, 0, 8});
    FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // A start pulled to 0.1 snaps back to 0 and remains joined. At 2 the joist is clearly shorter
    // and at -3 it reaches beyond the girder; in both cases it stays as drawn and is unjoined.
    for (const auto& [to, place] : {std::pair(0.1, 0.0), {2.0, 2.0}, {-3.0, -3.0}}) {
        change([&] { EXPECT_EQ(joist->getCurveDriverForWrite()->setLineEnd(joist, 0, {5, to, 8}), Err_Success); });
        expectEnd(joist, 0, {5, place, 8}, "drawn back");
        EXPECT_EQ(joist->getCurveDriver()->isJoinedAtEnd(0), place == 0.0) << to;
        // Putting the end back on the girder joins it again without a call to join().
        change([&] { EXPECT_EQ(joist->getCurveDriverForWrite()->setLineEnd(joist, 0, {5, 0, 8}), Err_Success); });
        EXPECT_TRUE(joist->getCurveDriver()->isJoinedAtEnd(0)) << "back from " << to;
        // Two undos, as each round makes two changes.
        ASSERT_TRUE(project.getTransactions().undo());
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// As when half of a hall is mirrored together with the posts in its centre line.
TEST_F(MovedFramingTest, ColumnsOverlappingOtherMembersShowAWarning) {
    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    drawGate();
    // The new column is 1.0 wide and the posts 0.5. At a distance of 0.75 = 0.5 + 0.25 they just
    // touch, which is no overlap. Under the beam, an offset of -1 makes room for its height of 1.
    const struct {
        XYZ at;
        double offset;
        bool isTold;
    } cases[] = {{{0, 0, 0}, 0, true},       // where there is a column already
                 {{-0.75, 0, 0}, 0, false},  // next to it
                 {{5, 0, 0}, 0, true},       // at the height of the beam
                 {{5, 0, 0}, -1, false}};    // below it
    for (const auto& [at, offset, isTold] : cases) {
        project.getFailures()->clearShown();
        change([&] { ColumnFamily::place(&building, post, at, ground, roof, offset); });
        const auto& shown = project.getFailures()->getShown();
        EXPECT_EQ(shown.size() == 1 && shown[0].text.contains("overlap, so"), isTold) << at.x << ' ' << offset;
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// The far end is 0.2 from the line of the girder and thus within its half width of 0.25, so both
// ends are in reach of it. Tied to the girder at both, the beam would have no length left. The
// test is that the move of the girder goes through.
TEST_F(MovedFramingTest, ShortBeamsJoinAGirderAtOneEndOnly) {
    const FamilyInstance* girder = drawLine({0, 0, 8}, {10, 0, 8});
    drawLine({5, 0, 8}, {5, 0.2, 8});
    join();
    move(girder, {0, 1, 0});
}

// The joist is drawn 0.2 short of the line of the girder. Joining closes this gap, and the new end
// has to last when everything is computed again.
TEST_F(MovedFramingTest, JoiningMovesAJoistToItsGirdersLine) {
    drawLine({0, 0, 8}, {10, 0, 8});
    const FamilyInstance* joist = drawLine({5, 0.2, 8}, {5, 6, 8});
    join();
    expectEnd(joist, 0, {5, 0, 8}, "joined");
    expectSettled();
}

TEST_F(MovedFramingTest, HalvesOfABraceStillFitWhenOneRotates) {
    drawLine({0, 0, 0}, {5, 0, 4}, StructuralType::Brace);
    FamilyInstance* upper = drawLine({5, 0, 4}, {10, 0, 8}, StructuralType::Brace);
    join();
    // Turns the upper half upright, from {5, 0, 4} to {5, 0, 8}, while it stays joined to the
    // lower one. The way the two are cut to each other has to be worked out anew, and
    // expectSettled() shows whether it was.
    change([&] { upper->getCurveDriverForWrite()->setLineEnd(upper, 1, {5, 0, 8}); });
    expectSettled();
}

TEST_F(MovedFramingTest, TheHalvesOfASplitBeamDoNotOverlap) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    // The extensions are in place before the split. Each belongs to one outer end, and neither may
    // be repeated at the cut.
    change([&] {
        setLength(beam, START_EXTENSION, 1);
        setLength(beam, END_EXTENSION, 2);
    });
    ElementId rest;
    change([&] { SplitHelper::createHelper(beam)->splitElem(&project, {5, 0, 8}, {0, 0, -1}, 0.1, nullptr, &rest); });
    // Each half has a line of 5. The first keeps the extension of 1 at its start, (5 + 1) * 0.5 =
    // 3, and the rest keeps the 2 at its end, (5 + 2) * 0.5 = 3.5.
    EXPECT_NEAR(volumeOf(beam), 3, 1e-6);
    EXPECT_NEAR(volumeOf(project.getElementAs<FamilyInstance>(rest)), 3.5, 1e-6);
}

TEST_F(MovedFramingTest, ImpossibleMembersAreRefused) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    // Either value alone would leave 4 of the 10, but together they leave -2. So the parameters
    // can't be judged one by one, and the refusal is expected from the transaction.
    EXPECT_NE(attempt([&] {
                  setLength(beam, START_EXTENSION, -6);
                  setLength(beam, END_EXTENSION, -6);
              }),
              Err_Success);
    const DoubleParameterValue farAway(1e5);
    // This value is refused by the parameter itself, with an error, and the change around it
    // succeeds. The volume of 5 then shows that neither attempt has left a trace in the beam.
    change([&] { EXPECT_EQ(beam->setParameterValue(START_EXTENSION, &farAway), Err_InvalidInput); });
    EXPECT_NEAR(volumeOf(beam), 5, 1e-6);
    // A full circle starts and ends at the same point. No member is created, and the report about
    // it is claimed.
    const GArc ring({50, 0, 8}, {1, 0, 0}, {0, 1, 0}, 5, 0, 2 * M_PI);
    change(
        [&] { EXPECT_FALSE(FamilyInstance::create(&project, new GArc(ring), type->getId(), StructuralType::Beam)); });
    EXPECT_TRUE(claimReport("The two ends of a structural member must be different"));

    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    drawColumn(post, {0, 30, 0});
    // The posts are 1.0 wide and 3 apart, which leaves 2 for the beam. Moved by -2.5, the second
    // one is 0.5 from the first, and the two set-backs of 0.5 are more than that.
    const FamilyInstance* second = drawColumn(post, {3, 30, 0});
    drawLine({0, 30, 8}, {3, 30, 8});
    join();
    EXPECT_NE(attemptMove(second, {-2.5, 0, 0}), Err_Success) << "there is no room for the beam between its posts";
}

TEST_F(MovedFramingTest, ABeamWithoutRoomBetweenItsPostsIsRefused) {
    const FamilySymbol* post = ColumnFamily{3.0}.load(&project);
    // Posts of 3.0 take 1.5 from either end. At a distance of 2.9 this is 0.1 too much, and at
    // 3.0005 it leaves 0.0005. Both have to be refused in the same way.
    for (const double distance : {2.9, 3.0005}) {  // the remaining length is too short to be drawn
        const double y = 100 * distance;
        drawColumn(post, {0, y, 0});
        drawColumn(post, {distance, y, 0});
        const FamilyInstance* beam = drawLine({0, y, 8}, {distance, y, 8});
        std::vector<FailureDefinitionId> told;
        // A transaction of its own is used because the commit is expected to fail. The recorder is
        // attached before anything is joined. autoJoin itself succeeds, and the problem comes up
        // when the transaction is committed.
        Transaction transaction({"MovedFramingTest", 0}, &project, "Join");
        recordFailures(&transaction, &told);
        EXPECT_EQ(autoJoin(&project, true, {}), Err_Success);
        EXPECT_NE(transaction.commit(), Err_Success);
        // Told exactly once, even though two posts are involved.
        EXPECT_EQ(std::count(told.begin(), told.end(), FamilyFailures::SetbackTooLarge), 1) << distance;
        // The beam was drawn before the transaction that failed, so it is still there. It is
        // removed so that the next round starts without it.
        change([&] { project.deleteElementAndChildren(beam->getId()); });
    }
}

// The wall runs across the end of the beam, and the beam is cut at its face. That face must move
// when the type of the wall changes, although the wall and the beam weren't edited themselves.
TEST_F(MovedFramingTest, ThickeningAWallShortensItsBeam) {
    BasicWallType* layers = nullptr;
    change([&] {
        layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior));
        makeNewWall(WallClass::Basic, &project, GLine(XYZ(10, -5, 0), XYZ(10, 5, 0)), layers->getId(), ground->getId(),
                    8)
            ->setStructurallySignificant_(true);
    });
    const FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    join();
    const double before = volumeOf(beam);
    change([&] {
        // This is a copy, so the new width has no effect until the structure is given back to the
        // type.
        CompoundStructure structure = layers->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width = 1.5;
        layers->setCompoundStructure(structure);
    });
    // The wall gets 1 thicker and its face moves by half of that: 0.5 * 0.5 = 0.25 less.
    EXPECT_NEAR(volumeOf(beam), before - 0.25, 1e-6);  // its section is 0.5 x 1
}

// The brace starts on the wall, and both are raised by 1 together. The stored distance has to be
// right directly after this change, and not just after a complete regeneration.
TEST_F(MovedFramingTest, RaisingAWallUpdatesTheDistanceOfItsBrace) {
    VWall* wall = nullptr;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        wall =
            makeNewWall(WallClass::Basic, &project, GLine(XYZ(-10, 0, 0), XYZ(10, 0, 0)), layers, ground->getId(), 10);
        wall->setStructurallySignificant_(true);
    });
    const FamilyInstance* brace = drawLine({0, 0, 2}, {0, 8, 8}, StructuralType::Brace);
    join();
    const auto getDistance = [&] {
        return brace->getStructCurveDriverBase()->attachmentDataPtr()->getAttachmentDistance(0);
    };
    change([&] {
        EXPECT_EQ(transformElements(&project, {wall->getId(), brace->getId()}, Trf::translation({0, 0, 1})),
                  Err_Success);
    });
    // Read before everything is touched. An outdated distance would differ from the one computed
    // next.
    const double raised = getDistance();
    change([&] { markAllAtomsTouched(&project); });
    EXPECT_NEAR(getDistance(), raised, 1e-6);
}

TEST_F(MovedFramingTest, ABeamIsUnjoinedFromAWallRotatedAway) {
    VWall* wall = nullptr;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        // Drawn from x = 20 to 0, so end 1 is the one at the origin. The beam starts on the wall
        // at x = 4.
        wall = makeNewWall(WallClass::Basic, &project, GLine(XYZ(20, 0, 0), XYZ(0, 0, 0)), layers, ground->getId(), 10);
        wall->setStructurallySignificant_(true);
    });
    const FamilyInstance* beam = drawLine({4, 0, 8}, {-3, 2, 8});
    join();
    ASSERT_TRUE(beam->getCurveDriver()->isJoinedAtControl(0));
    const double before = volumeOf(beam);
    // Afterwards the wall runs from {20, 0} to {0, 20}, about 11.3 away from the start of the
    // beam. The beam has to let go rather than be stretched to reach it.
    change([&] { EXPECT_EQ(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {0, 20, 0}), Err_Success); });
    EXPECT_FALSE(beam->getCurveDriver()->isJoinedAtControl(0));
    // The beam is √(7² + 2²) = 7.28 long, or 3.64 in volume. The wide tolerance leaves room for
    // the cut that disappears; a beam stretched to the wall would be well outside it.
    EXPECT_NEAR(volumeOf(beam), before, 1);
}

// The section is 0.5 x 1, with its top at 8.5.
TEST_F(MovedFramingTest, BeamsEndOnlyAtWallsThatAreHighEnough) {
    VWall *wall = nullptr, *upper = nullptr;
    const auto drawWall = [&](double height) {
        const ElementId layers = building.draw(new BasicWallType(&project, 1, WallFunction::Exterior))->getId();
        VWall* drawn = makeNewWall(WallClass::Basic, &project, GLine(XYZ(0, -9, 0), XYZ(0, 9, 0)), layers,
                                   ground->getId(), height);
        drawn->setStructurallySignificant_(true);
        return drawn;
    };
    change([&] { wall = drawWall(10); });
    const FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    // Checks the volume and that it holds when everything is computed again. The wall is 1 thick,
    // so a beam that ends at it has (10 - 0.5) * 0.5 = 4.75, and a free one 5.
    const auto expectVolume = [&](const char* what, double volume) {
        SCOPED_TRACE(what);
        EXPECT_NEAR(volumeOf(beam), volume, 1e-6);
        expectSettled();
    };
    join();
    expectVolume("joined", 4.75);
    // Done twice, because the beam must be able to find the wall again after each time it was too
    // low. Nobody calls join() in between.
    for (int i = 0; i < 2; ++i) {
        change([&] { wall->setHeight(5); });
        expectVolume("lower", 5);
        change([&] { wall->setHeight(10); });
        expectVolume("higher", 4.75);
    }
    // The wall is 10 high, so sunk by 6 its top is at 4 and below the beam, as with the height of
    // 5.
    change([&] { wall->setHeightAboveLevel(-6); });
    expectVolume("sunk", 5);
    // The beam ends at a second wall on top of the first one instead.
    change([&] {
        // This wall stands on 5 and is 4 high, so it covers the height of the beam up to 9, while
        // the lower one still ends at 4.
        upper = drawWall(4);
        upper->setHeightAboveLevel(5);
    });
    join();
    expectVolume("another wall", 4.75);
    EXPECT_TRUE(beam->getCurveDriver()->isAttachedAtEndTo(0, upper->getId()));
    // A beam that is moved away isn't joined again later.
    move(beam, {0, 0, 20});
    expectVolume("taken away", 5);
    EXPECT_FALSE(beam->getCurveDriver()->isJoinedAtControl(0));
}

TEST_F(MovedFramingTest, ASlantedColumnMovesNoFurtherThanItsWall) {
    const VWall* wall = nullptr;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        wall =
            makeNewWall(WallClass::Basic, &project, GLine(XYZ(-15, 0, 0), XYZ(25, 0, 0)), layers, ground->getId(), 8);
    });
    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    drawColumn(post, {20, 5, 0});  // from now on the type's members keep their distance from the wall
    FamilyInstance* column = drawColumn(post, {0, 5, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    // Drags the foot of the column to x = -3, so that it is slanted when the wall moves.
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 0, {-3, 5, 0}); });
    move(wall, {0, 1, 0});
    // The wall moves by 1 from the column's side of view, so the foot may be anywhere from 5 to 6.
    // More than 6 would mean that the distance was applied twice, to the line and to its end.
    EXPECT_LE(endOf(column, 0).y, 6 + 1e-6);
    EXPECT_GE(endOf(column, 0).y, 5 - 1e-6);
}

// Whichever side of its line the beam is on.
TEST_F(MovedFramingTest, AColumnEndsBelowABeamBesideItsLine) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {3, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    // The beam crosses the top of the column, whose section is 1 x 1. The beam is 0.5 wide, so
    // when justified to the left or right it covers one side of the line of the column and misses
    // the other.
    const FamilyInstance* beam = drawLine({3, -5, 8}, {3, 5, 8});
    join();
    for (const auto side : {YJustification::Left, YJustification::Center, YJustification::Right}) {
        set(beam, Y_JUSTIFICATION, side);
        // The column would have a volume of 8 without the beam and gets a little under 7 below it.
        // The value is the same for the three positions, so the column must look for the solid of
        // the beam and not for its line.
        EXPECT_NEAR(volumeOf(column), 7 - 1.0 / 24, 1e-6) << side;
    }
}

// A brace between two levels follows them, whatever was changed before.
TEST_F(MovedFramingTest, FreeBraceEndsFollowTheirLevels) {
    FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    // The start is tied to the ground and the end to the roof. Both ends are free otherwise, as
    // nothing is there to carry them.
    const ElementIdParameterValue below(ground->getId()), above(roof->getId());
    change([&] {
        brace->setParameterValue(STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE, &below);
        brace->setParameterValue(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE, &above);
    });
    PasteOptions aside;
    aside.trf = Trf::translation({0, 5, 0});
    // Pasted before the original is changed, so the copy is due at x = 15 and has to bring the
    // ties to the levels with it.
    const FamilyInstance* pasted = paste(brace, aside);
    ASSERT_TRUE(pasted);
    move(brace, {1, 0, 0});
    // Moving, dragging and computing again are separate changes. Each could leave a wrong offset
    // from the level, which would show when the roof rises from 8 to 9.
    change([&] { brace->getFamInstCurveDriverForWrite()->setCurveEnd(brace, 1, {12, 0, 8}, false); });
    change([&] { markAllAtomsTouched(&project); });
    change([&] { roof->setElevation_(9); });
    expectEnd(brace, 1, {12, 0, 9}, "moved, dragged and computed again");
    expectEnd(pasted, 1, {15, 5, 9}, "pasted");
}

// Three beams meet at {10, 0, 8}. When the second is lowered by 2, the joist must stay joined to
// the first, and so be cut back as before.
TEST_F(MovedFramingTest, OthersStayJoinedWhenABeamLeavesTheirCorner) {
    drawLine({0, 0, 8}, {10, 0, 8});
    const FamilyInstance *second = drawLine({10, 0, 8}, {20, 0, 8}), *joist = drawLine({10, 0, 8}, {10, 10, 8});
    join();
    const double volume = volumeOf(joist);
    move(second, {0, 0, -2});
    EXPECT_NEAR(volumeOf(joist), volume, 1e-6);
}

// As when a hall gets another bay: a copy of its last frame remains.
TEST_F(MovedFramingTest, BeamsStayAtTheCopyOfAFrameThatIsMovedAway) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    // One case has a bare corner of beams and the other a post as well. They are 50 apart in y.
    for (const bool hasPost : {false, true}) {
        const double y = hasPost ? 50 : 0;
        Arr<ElementId> frame{drawLine({10, y, 8}, {10, y + 10, 8})->getId()};
        if (hasPost)
            frame.push_back(drawColumn(post, {10, y, 0})->getId());
        const FamilyInstance* beam = drawLine({0, y, 8}, {10, y, 8});
        join();
        kvo::Map<ElementId, ElementId> copies;
        // After this change the copies lie exactly over the originals, and the beam is joined to
        // the originals. When those move on by 10, the beam has to stay with the copies instead of
        // being stretched to 20.
        change([&] { EXPECT_EQ(copyElementsInPlace(&project, nullptr, frame, &copies), Err_Success); });
        change([&] { transformElements(&project, {frame.begin(), frame.end()}, Trf::translation({10, 0, 0})); });
        expectEnd(beam, 1, {10, y, 8}, hasPost ? "at the post" : "at the corner");
    }
}

TEST_F(MovedFramingTest, BeamsFollowAColumnThatStandsOnAnother) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance* upper = nullptr;
    drawColumn(post, {0, 0, 0});
    // The upper column stands on the lower one, from 8 to 16, and the beam starts at its top. In
    // plan the two are at the same point, so the lower one must not hold the beam back when the
    // upper one moves.
    change([&] { upper = ColumnFamily::place(&building, post, {0, 0, 8}, roof, building.addLevel(16)); });
    const FamilyInstance* beam = drawLine({0, 0, 16}, {10, 0, 16});
    join();
    move(upper, {-2, 0, 0});
    expectEnd(beam, 0, {-2, 0, 16}, "on the upper column");
}

TEST_F(MovedFramingTest, ABeamFollowsItsColumnAwayFromOneThatWasMovedThere) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance *first = drawColumn(post, {5, 0, 0}), *second = drawColumn(post, {10, 0, 0});
    const FamilyInstance* beam = drawLine({10, 0, 8}, {10, 10, 8});
    join();
    // The first post comes to x = 10, where the second has stood, and the second goes to 20. The
    // beam belongs to the second, so it has to be found by its carrier; a search by position would
    // leave it at 10 with the first.
    change([&] {
        transformElements(&project, {first->getId()}, Trf::translation({5, 0, 0}));
        transformElements(&project, {second->getId()}, Trf::translation({10, 0, 0}));
    });
    expectEnd(beam, 0, {20, 0, 8}, "on the second column");
}

TEST_F(MovedFramingTest, AssigningALevelDoesNotMoveFreeBraceEnds) {
    FamilyInstance* brace = drawLine({0, 0, 0}, {6, 0, 6}, StructuralType::Brace);
    // Taking the level away and assigning the ground must both leave the end at 6. The ground is
    // at 0, so the distance of the end from its new level has to be worked out rather than assumed
    // to be zero.
    for (const ElementId level : {ElementId(), ground->getId()}) {
        const ElementIdParameterValue value(level);
        change([&] { brace->setParameterValue(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE, &value); });
        expectEnd(brace, 1, {6, 0, 6}, level.isValid() ? "the ground" : "none");
    }
}

// As when a hall gets a bay less.
TEST_F(MovedFramingTest, JoistsEndAtAGirderThatIsMovedToThemWithItsPosts) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance* joist = drawLine({0, 5, 8}, {10, 5, 8});
    // The frame is 10 away from the end of the joist at first, so join() connects the girder with
    // its posts and not with the joist.
    const kvo::Set<ElementId> frame{drawLine({20, 0, 8}, {20, 10, 8})->getId(), drawColumn(post, {20, 0, 0})->getId(),
                                    drawColumn(post, {20, 10, 0})->getId()};
    join();
    change([&] { EXPECT_EQ(transformElements(&project, frame, Trf::translation({-10, 0, 0})), Err_Success); });
    // The joist wasn't moved itself, yet it must be cut at the side of the girder that has
    // arrived: 10 - 0.25 = 9.75.
    expectBox(joist, {0, 4.75, 7}, {9.75, 5.25, 8}, "at the girder");
}

// As when a grid gets wider: the first post moves to the former position of the second one.
TEST_F(MovedFramingTest, BeamsFollowAPostThatReplacesTheOther) {
    // Hides the fixture's member of the same name, which other tests set for their beams. That one
    // is left as it is.
    const FamilySymbol* type = ColumnFamily{0.5}.load(&project);
    const FamilyInstance *first = drawColumn(type, {30, 0, 0}), *second = drawColumn(type, {36, 0, 0});
    const FamilyInstance* beam = drawLine({30, 0, 8}, {36, 0, 8});
    join();
    change([&] {
        // The second post makes way before the first arrives at 36, all in one change. The beam
        // ends up between 36 and 43.2, so its start must follow the first post although it lands
        // where the end of the beam was.
        EXPECT_EQ(transformElements(&project, {second->getId()}, Trf::translation({7.2, 0, 0})), Err_Success);
        EXPECT_EQ(transformElements(&project, {first->getId()}, Trf::translation({6, 0, 0})), Err_Success);
    });
    expectEnd(beam, 0, {36, 0, 8}, "at the first");
    expectEnd(beam, 1, {43.2, 0, 8}, "at the second");
}

}  // namespace
