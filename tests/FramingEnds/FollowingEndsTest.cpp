// The ends of members follow their supports, and are unjoined when they have left them.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "JoinCleanup/SkippedStructuralJoinsWarning.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"

namespace {

// The tests share a pattern: they draw members, call join() to connect them, change one of them,
// and check where the others end. expectEnd() looks at the end of the location line, which may run
// on past a cut, while volumeOf() shows the cut itself. The default beam section is 0.5 wide and 1
// deep, so twice the volume is the length of solid that is left: a beam of 10 that loses 0.25 at
// each end gives 9.5.
struct FollowingEndsTest : FramedHall {};

// Each post takes half its width off the beam: 10 - 0.25 - 0.25 = 9.5 between thin posts, and 10 -
// 0.25 - 0.5 = 9.25 once one of them is 1.0 wide.
TEST_F(FollowingEndsTest, ABeamEndsAtTheFacesOfItsPosts) {
    const FamilySymbol *thin = ColumnFamily{0.5}.load(&project), *thick = ColumnFamily{1.0}.load(&project);
    drawColumn(thin, {0, 0, 0});
    FamilyInstance* post = drawColumn(thin, {10, 0, 0});
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    const ElementId beamId = beam->getId();
    join();
    EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6);
    change([&] { EXPECT_EQ(Drawing::changeType(post, thick->getId()), Err_Success); });
    EXPECT_NEAR(volumeOf(beam) * 2, 9.25, 1e-6);
    move(post, {2, 0, 0});
    // The location line reaches the axis of the moved post at 12, while the solid stops at its
    // face: 12 - 0.25 - 0.5 = 11.25.
    expectEnd(beam, 1, {12, 0, 8}, "post moved");
    EXPECT_NEAR(volumeOf(beam) * 2, 11.25, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(beam) * 2, 9.25, 1e-6) << "undone";

    // The move has been undone, so the opened document has the thick post at 10. Making it thin
    // there shows that the beam still knows its post after loading. The project keeps its thick
    // post, which the later checks rely on.
    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    EXPECT_EQ(
        World::changeIn(
            opened.get(),
            [&] { EXPECT_EQ(Drawing::changeType(opened->getElement(post->getId()), thin->getId()), Err_Success); }),
        Err_Success);
    EXPECT_NEAR(volumeOf(opened->getElementAs<FamilyInstance>(beamId)) * 2, 9.5, 1e-6) << "opened";

    change([&] { project.deleteElementAndChildren(post->getId()); });
    // The beam must survive the deletion of its post. Its freed end runs to the end of its line,
    // so only the other post shortens it: 10 - 0.25 = 9.75.
    ASSERT_EQ(project.getElement(beamId), beam);
    EXPECT_NEAR(volumeOf(beam) * 2, 9.75, 1e-6) << "deleted";
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(beam) * 2, 9.25, 1e-6) << "back again";
}

// The wide type is loaded after the join, so nothing has been built with it when the beam takes
// it. The posts must still cut the beam, and the beam must cut its joist further back.
TEST_F(FollowingEndsTest, ChangingToAnUnusedTypeKeepsABeamsEnds) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    drawColumn(post, {0, 0, 0});
    drawColumn(post, {10, 0, 0});
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    EXPECT_NEAR(volumeOf(joist) * 2, 5.75, 1e-6);
    const FamilySymbol* thick = BeamFamily{.width = 1.0}.load(&project);
    change([&] { EXPECT_EQ(Drawing::changeType(beam, thick->getId()), Err_Success); });
    // The new section has an area of 1.0, so here the volume is the length without doubling: 10 -
    // 0.5 = 9.5. The joist now loses half of the new width, 6 - 0.5 = 5.5, instead of 0.25.
    EXPECT_NEAR(volumeOf(beam), 9.5, 1e-6) << "between its posts";
    EXPECT_NEAR(volumeOf(joist) * 2, 5.5, 1e-6) << "at its face";
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6) << "undone";
    EXPECT_NEAR(volumeOf(joist) * 2, 5.75, 1e-6) << "undone";
}

TEST_F(FollowingEndsTest, ReloadingAWiderGirderShortensItsJoist) {
    FamilySymbol* const thin = type;
    // drawLine() takes its beam type from the fixture's `type`, so this is switched for the girder
    // and put back before the joist is drawn.
    type = BeamFamily{.name = "girder"}.load(&project);
    drawLine({0, 0, 8}, {10, 0, 8});
    type = thin;
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    EXPECT_NEAR(volumeOf(joist) * 2, 5.75, 1e-6);
    // Loading a family under a name that is already in use changes the girder in place. No element
    // is edited directly, yet the joist must go from 6 - 0.25 to 6 - 0.5.
    BeamFamily{.width = 1.0, .name = "girder"}.load(&project);
    EXPECT_NEAR(volumeOf(joist) * 2, 5.5, 1e-6);
}

// One beam starts at the post and the other ends there, so both kinds of end are covered. Each
// loses half of the post, 10 - 0.25 = 9.75, whatever the other beams at the corner do.
TEST_F(FollowingEndsTest, BeamsStillEndAtACornerPostWhenRejoined) {
    drawColumn(ColumnFamily{0.5}.load(&project), {0, 0, 0});
    const FamilyInstance *east = drawLine({0, 0, 8}, {10, 0, 8}), *north = drawLine({0, 10, 8}, {0, 0, 8});
    const auto expectAtPost = [&](const FamilyInstance* beam, const char* what) {
        EXPECT_NEAR(volumeOf(beam) * 2, 9.75, 1e-6) << what;
    };
    join();
    expectAtPost(east, "joined");
    // The second pass finds the joins already made and must leave the cuts as they are.
    join();
    expectAtPost(east, "joined again");
    expectAtPost(north, "joined again");
    const FamilyInstance* west = drawLine({-10, 0, 8}, {0, 0, 8});
    // Only the new beam is handed to autoJoin(), but it meets the two older ones at the post, and
    // they must keep their ends as well.
    change([&] { EXPECT_EQ(autoJoin(&project, false, {west->getId()}), Err_Success); });
    for (const FamilyInstance* beam : {east, north, west})
        expectAtPost(beam, "with a third one");
}

// The brace meets the beam at 15 of 20 and keeps its distance from the nearer end, not its
// coordinates. When the beam is shortened to 11, the brace goes to 11 - 5 = 6. When the whole beam
// moves, the brace end moves by the same offset.
TEST_F(FollowingEndsTest, ABraceKeepsItsPlaceOnABeam) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {20, 0, 8});
    set(beam, Z_JUSTIFICATION, ZJustification::Center);
    const FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    join();
    // The reference to the beam is what the later steps rely on, so the test stops here if the
    // join was not made.
    ASSERT_EQ(brace->getStructRef(1), beam->getId());
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {11, 0, 8}); });
    expectEnd(brace, 1, {6, 0, 8}, "5 from the end");
    ASSERT_TRUE(project.getTransactions().undo());
    expectEnd(brace, 1, {15, 0, 8}, "undone");
    move(beam, {1, 0, 2});
    expectEnd(brace, 1, {16, 0, 10}, "beam moved");
    ASSERT_TRUE(project.getTransactions().undo());

    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    // The brace has not been touched since loading, so this shows that its place on the beam is
    // stored with the document. The beam is fetched by id because `beam` belongs to the project.
    EXPECT_EQ(World::changeIn(opened.get(),
                              [&] {
                                  Element* read = opened->getElement(beam->getId());
                                  read->getCurveDriverForWrite()->setLineEnd(read, 1, {11, 0, 8});
                              }),
              Err_Success);
    expectEnd(opened->getElementAs<FamilyInstance>(brace->getId()), 1, {6, 0, 8}, "opened");
}

// Moving the joist in its own direction changes only its free end, as the start is held on the
// girder at y = 0: 3 outwards makes it 9 long, 1 inwards makes it 5 long. Along the girder or
// upwards, both ends go with the move.
TEST_F(FollowingEndsTest, AMovedJoistStaysOnItsGirder) {
    drawLine({0, 0, 8}, {10, 0, 8});
    const FamilyInstance* joist = drawLine({5, 0, 8}, {5, 6, 8});
    join();
    // `way` is the offset of the move, and `start` and `end` are where the joist must lie
    // afterwards.
    const struct {
        const char* what;
        XYZ way, start, end;
    } rows[] = {{"along itself", {0, 3, 0}, {5, 0, 8}, {5, 9, 8}},
                {"across its girder", {0, -1, 0}, {5, 0, 8}, {5, 5, 8}},
                {"along its girder", {2, 0, 0}, {7, 0, 8}, {7, 6, 8}},
                {"upwards", {0, 0, 1}, {5, 0, 9}, {5, 6, 9}}};
    for (const auto& row : rows) {
        move(joist, row.way);
        expectEnd(joist, 0, row.start, row.what);
        expectEnd(joist, 1, row.end, row.what);
        // Each row starts from the joist as drawn. Without the undo the offsets would add up.
        ASSERT_TRUE(project.getTransactions().undo());
        expectEnd(joist, 1, {5, 6, 8}, "undone");
    }
}

// A knee brace drawn as a beam, as most of them are, from a post to the beam above it.
TEST_F(FollowingEndsTest, AStrutFollowsItsPostAndBeam) {
    // The strut starts on the axis of the first post at height 5 and ends on the beam, 3 from the
    // beam's start. The checks below follow from its keeping these 3.
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance *first = drawColumn(post, {0, 0, 0}), *second = drawColumn(post, {20, 0, 0});
    drawLine({0, 0, 8}, {20, 0, 8});
    const FamilyInstance* strut = drawLine({0, 0, 5}, {3, 0, 8});
    join();
    // Uncut, the strut would be sqrt(18) = 4.24 long with a volume of 2.12. A volume below 1.5
    // shows that it has been cut back, and the value is kept for comparison with later states.
    const double volume = volumeOf(strut);
    EXPECT_LT(volume, 0.5 * 3) << "it ends below the beam";
    const auto expectHead = [&](const XYZ& at, const char* what) {
        expectEnd(strut, 1, at, what);
        EXPECT_NEAR(volumeOf(strut), volume, 0.1) << what;
    };
    const kvo::Set<ElementId> posts{first->getId(), second->getId()};
    // Both posts go in one call, so the beam between them is shifted without being turned.
    change([&] { EXPECT_EQ(transformElements(&project, posts, Trf::translation({0, 2, 0})), Err_Success); });
    expectHead({3, 2, 8}, "both posts went aside");
    move(second, {0, 15, 0});
    // The beam now runs from {0, 2} to {20, 17}, which is 25 long in the direction {0.8, 0.6}.
    // Three along it from its start is {2.4, 2 + 1.8}.
    expectHead({2.4, 3.8, 8}, "the beam lies askew");
    move(second, {0, -15, 0});
    expectHead({3, 2, 8}, "and straight again");
    move(first, {-1, 0, 0});
    // The start of the beam goes to -1 with its post, and the strut stays 3 away from it: -1 + 3 =
    // 2.
    expectHead({2, 2, 8}, "its post went along the beam");
}

// No member carries this brace, so the heights of its ends depend on levels alone.
TEST_F(FollowingEndsTest, AFreeBraceFollowsAnotherLevelWhenItsOwnIsDeleted) {
    FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    const ElementIdParameterValue below(ground->getId()), above(roof->getId());
    // The levels are set explicitly, so it is certain that the upper end depends on the roof when
    // that is deleted.
    change([&] {
        EXPECT_EQ(brace->setParameterValue(STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE, &below), Err_Success);
        EXPECT_EQ(brace->setParameterValue(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE, &above), Err_Success);
    });
    change([&] { roof->setElevation_(9); });
    expectEnd(brace, 1, {15, 0, 9}, "roof raised");
    // The end must stay at 9 when its level disappears, and must be measured from a remaining
    // level from then on.
    change([&] { project.deleteElementAndChildren(roof->getId()); });
    expectEnd(brace, 1, {15, 0, 9}, "roof deleted");
    // The ground goes from 0 to 2 and lifts both ends by 2. That the upper one goes from 9 to 11
    // shows that it has taken the ground as its new level.
    change([&] { ground->setElevation_(2); });
    expectEnd(brace, 0, {0, 0, 2}, "ground raised");
    expectEnd(brace, 1, {15, 0, 11}, "ground raised");
}

// Each end follows the nearest level. A horizontal brace stays horizontal.
TEST_F(FollowingEndsTest, AFreeBraceFollowsItsLevels) {
    // The first brace has its foot 1 above the ground and its head at the roof, so only the head
    // follows the roof. The second lies at 7, 1 below the roof, so both its ends rise to 8.
    const FamilyInstance *brace = drawLine({0, 0, 1}, {15, 0, 8}, StructuralType::Brace),
                         *level = drawLine({0, 5, 7}, {15, 5, 7}, StructuralType::Brace);
    change([&] { roof->setElevation_(9); });
    expectEnd(brace, 0, {0, 0, 1}, "roof raised");
    expectEnd(brace, 1, {15, 0, 9}, "roof raised");
    expectEnd(level, 0, {0, 5, 8}, "roof raised");
    expectEnd(level, 1, {15, 5, 8}, "roof raised");
    // A move changes the offsets from the levels but not the levels themselves: the foot is now 3
    // above the ground and the head 2 above the roof, which is at 9.
    move(brace, {0, 0, 2});
    expectEnd(brace, 1, {15, 0, 11}, "moved by itself");
    const Owner<ADocument> opened = reopen();
    // The ground rises in the opened document only, so the foot goes from 3 to 3.5 there, while
    // the project's ground stays at 0 for the steps below.
    World::changeIn(opened.get(), [&] { opened->getElementAs<Level>(ground->getId())->setElevation_(0.5); });
    expectEnd(opened->getElementAs<FamilyInstance>(brace->getId()), 0, {0, 0, 3.5}, "opened, and the ground raised");
    // A move and a new level height in the same change must both count: y goes from 0 to 1, and
    // the roof lifts the head from 11 to 12.
    change([&] {
        EXPECT_EQ(transformElements(&project, {brace->getId()}, Trf::translation({0, 1, 0})), Err_Success);
        roof->setElevation_(10);
    });
    expectEnd(brace, 1, {15, 1, 12}, "moved aside while the roof was raised");
}

// Copied with a group, or copied and then moved. First the ground floor is raised, then the level of the copies.
TEST_F(FollowingEndsTest, ABraceCopiedUpstairsFollowsTheLevelsThere) {
    Level* upper = nullptr;
    const FamilyInstance* copies[2] = {};
    // The braces lie 5 apart in y, which is how the checks tell their copies apart.
    const ElementId braces[] = {drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace)->getId(),
                                drawLine({0, 5, 0}, {15, 5, 8}, StructuralType::Brace)->getId()};
    change([&] {
        // The new level is added before the copies are made, so it exists by the time they arrive
        // at its height.
        upper = building.addLevel(18);
        const Trf up = Trf::translation({0, 0, 18});
        const ElementGroup* group = ElementGroup::create(&project, {braces[0]}, "Bracing")->place(up);
        // The group has a single member, so the first entry in the member map of the placed group
        // is the copy of the brace.
        copies[0] = project.getElementAs<FamilyInstance>(group->getMembers().begin()->second);
        kvo::Map<ElementId, ElementId> twins;
        EXPECT_EQ(copyElementsInPlace(&project, nullptr, {braces[1]}, &twins), Err_Success);
        // `twins` leads from the id of the original to that of its copy. Until this move the copy
        // lies exactly on the original, at the ground.
        EXPECT_EQ(transformElements(&project, {twins[braces[1]]}, up), Err_Success);
        copies[1] = project.getElementAs<FamilyInstance>(twins[braces[1]]);
    });
    // The originals stand on the ground. A copy that had kept their level would rise to 19 here,
    // but the feet must stay at 18.
    change([&] { ground->setElevation_(1); });
    for (const FamilyInstance* copy : copies)
        expectEnd(copy, 0, {0, copy == copies[0] ? 0.0 : 5.0, 18}, "ground raised");
    // Now the feet must go from 18 to 19, which shows that the copies depend on the level they
    // were brought to.
    change([&] { upper->setElevation_(19); });
    for (const FamilyInstance* copy : copies)
        expectEnd(copy, 0, {0, copy == copies[0] ? 0.0 : 5.0, 19}, "their floor raised");
}

// The height of its end on a post is measured from the lower level of the post, unless the user chooses another one.
TEST_F(FollowingEndsTest, ACopiedBraceOnAPostFollowsTheChosenLevel) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    // The brace comes first in the list, so ids[0] stands for it below.
    const Arr<ElementId> ids{drawLine({0, 0, 0}, {10, 0, 8}, StructuralType::Brace)->getId(),
                             drawColumn(post, {0, 0, 0})->getId(), drawColumn(post, {10, 0, 0})->getId()};
    join();
    const ElementIdParameterValue above(roof->getId());
    ElementId copy;
    // The level is chosen after the join, so it has to win over the one that the post would give.
    change([&] { project.getElement(ids[0])->setParameterValue(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE, &above); });
    change([&] {
        ElementGroup* bay = ElementGroup::create(&project, ids, "Bay");
        // The index of the brace in the first group leads to its counterpart in the placed one.
        copy = bay->place(Trf::translation({0, 20, 0}))->getMemberIdFromIndex(bay->getMemberIndex(ids[0]));
    });
    // Both heads go from 8 to 9, which shows that the choice of level was copied along with the
    // brace. Measured from the ground, they would have stayed at 8.
    change([&] { roof->setElevation_(9); });
    expectEnd(project.getElementAs<FamilyInstance>(ids[0]), 1, {10, 0, 9}, "original");
    expectEnd(project.getElementAs<FamilyInstance>(copy), 1, {10, 20, 9}, "copy");
}

TEST_F(FollowingEndsTest, ABraceFollowsTheNewLowerLevelOfItsPosts) {
    // This local `type` is a column type and hides the member of the fixture with the same name,
    // so drawLine() goes on using the beam type.
    const FamilySymbol* type = ColumnFamily{0.5}.load(&project);
    FamilyInstance* posts[] = {drawColumn(type, {0, 0, 0}), drawColumn(type, {10, 0, 0})};
    const FamilyInstance* brace = drawLine({0, 0, 0}, {10, 0, 7}, StructuralType::Brace);
    join();
    Level* cellar = nullptr;
    change([&] { cellar = building.addLevel(-3); });
    // The posts get a new lower level and become longer, but the brace must not move. Its head
    // stays at 7, which is now 10 above the cellar at -3.
    change([&] {
        for (FamilyInstance* post : posts)
            post->setRefIds({cellar->getId(), roof->getId()});
    });
    expectEnd(brace, 1, {10, 0, 7}, "longer posts");
    // The cellar goes from -3 to -2. The foot, 3 above it, comes to 1, and the head, 10 above it,
    // comes to 8.
    change([&] { cellar->setElevation_(-2); });
    expectEnd(brace, 0, {0, 0, 1}, "higher cellar");
    expectEnd(brace, 1, {10, 0, 8}, "higher cellar");
}

// The brace has no horizontal direction, and it meets two beams at their very starts. Joining puts
// its head at 7.5, the middle of beams that are 1 deep with their tops at 8.
TEST_F(FollowingEndsTest, AVerticalBraceStaysInPlace) {
    drawLine({0, 0, 8}, {5, 0, 8});
    drawLine({0, 0, 8}, {0, 5, 8});
    const FamilyInstance* brace = drawLine({0, 0, 0}, {0, 0, 8}, StructuralType::Brace);
    join();
    expectEnd(brace, 0, {0, 0, 0}, "its foot");
    expectEnd(brace, 1, {0, 0, 7.5}, "in the middle of the beams");
    // This forces a new computation without any real change. The head must not sink by another
    // 0.5.
    change([&] { markAllAtomsTouched(&project); });
    expectEnd(brace, 1, {0, 0, 7.5}, "regenerated");
}

// The top corner of the wall, the start of the beam and the head of the first brace share the
// point {0, 0, 8}. The brace could refer to the wall or to the beam, and the beam is expected.
TEST_F(FollowingEndsTest, BracesAreJoinedToBeamsThatEndOnAWall) {
    change([&] {
        const ElementId wallType = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        makeNewWall(WallClass::Basic, &project, GLine(XYZ(0, 0, 0), XYZ(5, 0, 0)), wallType, ground->getId(), 8)
            ->setStructurallySignificant_(true);
    });
    const FamilyInstance* beam = drawLine({0, 0, 8}, {0, 9, 8});
    // The beam is joined before the braces are drawn, so it already ends on the wall when they are
    // joined.
    join();
    const FamilyInstance* brace = drawLine({0, 9, 0}, {0, 0, 8}, StructuralType::Brace);
    const FamilyInstance* other = drawLine({0, 0, 0}, {0, 9, 8}, StructuralType::Brace);
    join();
    EXPECT_EQ(brace->getStructRef(1), beam->getId());
    // The foot of this brace touches the wall as well, and the join must not shift it.
    expectEnd(other, 0, {0, 0, 0}, "at the foot of the wall");
    // The beam loses half the thickness of the wall, 9 - 0.25 = 8.75, and nothing to the two
    // braces.
    EXPECT_NEAR(volumeOf(beam) * 2, 8.75, 1e-6);
}

// The halves meet at {5, 0, 4}, and their join lasts as long as they share that point.
TEST_F(FollowingEndsTest, MovingOneHalfOfABraceUnjoinsThem) {
    const FamilyInstance* lower = drawLine({0, 0, 0}, {5, 0, 4}, StructuralType::Brace);
    const FamilyInstance* upper = drawLine({5, 0, 4}, {10, 0, 8}, StructuralType::Brace);
    join();
    EXPECT_TRUE(lower->getCurveDriver()->isJoinedAtEnd(1));
    change([&] {
        // Both halves move in one call, so they never part and the join must survive.
        EXPECT_EQ(transformElements(&project, {lower->getId(), upper->getId()}, Trf::translation({0, 1, 0})),
                  Err_Success);
    });
    EXPECT_TRUE(lower->getCurveDriver()->isJoinedAtEnd(1)) << "both moved";
    move(upper, {0, 2, 0});
    EXPECT_FALSE(lower->getCurveDriver()->isJoinedAtEnd(1));
    // Once parted, the lower half has its full length again: 5 across and 4 up give sqrt(25 + 16)
    // = sqrt(41).
    EXPECT_NEAR(volumeOf(lower) * 2, std::sqrt(41), 1e-6);
}

// The beams meet at {10, 0, 8}, the first with its end and the other two with their starts.
TEST_F(FollowingEndsTest, MovingOneOfThreeBeamsLeavesTheOthersJoined) {
    const FamilyInstance* beams[] = {drawLine({0, 0, 8}, {10, 0, 8}), drawLine({10, 0, 8}, {20, 3, 8}),
                                     drawLine({10, 0, 8}, {10, 9, 8})};
    join();
    // The count includes the beam that is asked, so three joined beams give 3 and a remaining pair
    // gives 2. The beam is looked up by id in the given document, so the same check works on the
    // reopened one.
    const auto getNumJoined = [&](const ADocument& in, int beam, int end) {
        Arr<EndInfo> members;
        in.getElement(beams[beam]->getId())->getCurveDriver()->getElemsAtControlJoin(end, &members);
        return members.size();
    };
    EXPECT_EQ(getNumJoined(project, 0, 1), 3);
    move(beams[2], {4, 5, 0});
    const auto expectParted = [&](const ADocument& in) {
        EXPECT_EQ(getNumJoined(in, 0, 1), 2);
        EXPECT_EQ(getNumJoined(in, 1, 0), 2);
        EXPECT_FALSE(in.getElement(beams[2]->getId())->getCurveDriver()->isJoinedAtEnd(0));
    };
    expectParted(project);
    expectParted(*reopen());
    ASSERT_TRUE(project.getTransactions().undo());
    // `beam == 0` serves as the end to ask for: 1 for the first beam, 0 for the other two.
    for (int beam = 0; beam < 3; ++beam)
        EXPECT_EQ(getNumJoined(project, beam, beam == 0), 3) << beam;
}

// The head of the brace lies on the near beam, while its foot is 5 away from the far one. The
// references are added by hand, without join(), to bring about such a distant reference.
TEST_F(FollowingEndsTest, ABraceReportsReferencesToDistantElements) {
    const ElementId near = drawLine({0, 0, 8}, {20, 0, 8})->getId(), far = drawLine({0, 5, 0}, {0, 9, 0})->getId();
    FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    kvo::Map<ElementId, Arr<ElementId>> references;
    change([&] {
        brace->addStructRef(far, 0);
        brace->addStructRef(near, 1);
        DLLAccess_Tarnhold::getInstance()->getStructuralEnds(brace, &references, 0);
        // The far reference is replaced by an invalid id within the same change, after the ends
        // have been reported, so the change does not finish with it.
        brace->addStructRef(ElementId(), 0);
    });
    // Only the far member is reported, in the first place, and the other places hold invalid ids.
    // The near beam is left out, as the brace really ends on it.
    EXPECT_EQ(references[brace->getId()], (Arr<ElementId>{far, ElementId(), ElementId(), ElementId()}));
}

TEST_F(FollowingEndsTest, ABraceKeepsItsPlaceOnAnArch) {
    // The arch has a radius of 10 and runs from angle 0.5 to 2.5, so it is 20 long. The brace
    // meets it at angle 1.0.
    FamilyInstance* arch = draw(new GArc(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 0, 1), 10, 0.5, 2.5));
    set(arch, Z_JUSTIFICATION, ZJustification::Center);
    const XYZ place(10 * std::cos(1.0), 0, 10 * std::sin(1.0));
    const FamilyInstance* brace = drawLine({0, 0, 0}, place, StructuralType::Brace);
    join();
    ASSERT_EQ(brace->getStructRef(1), arch->getId());
    const Owner<ParameterValue> distance = brace->getParameterValue(STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE);
    ASSERT_TRUE(distance && distance->isDouble());
    // The distance follows the curve: (1.0 - 0.5) * 10 = 5. In a straight line it would be only
    // about 4.95, outside the tolerance.
    EXPECT_NEAR(distance->asDouble(), 5, 1e-6) << "along the arch";
    set(brace, STRUCTURAL_ATTACHMENT_END_REFELEMENT_END, 1);
    // Choosing the other end to measure from must not move the brace. The distance has to become
    // 20 - 5 = 15 instead.
    expectEnd(brace, 1, place, "measured from the other end");
    move(arch, {1, 0, 2});
    expectEnd(brace, 1, place + XYZ(1, 0, 2), "arch moved");
    // This claims as many of these reports as there are, even if there are none.
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}

// Taking the load-bearing property from a wall that carries a beam raises a failure. If it is
// resolved, the wall becomes bearing again and the beam stays cut. If the change simply goes on,
// the wall stays as changed and the beam is let go.
TEST_F(FollowingEndsTest, BeamsLeaveWallsThatAreNoLongerLoadBearing) {
    VWall* wall = nullptr;
    change([&] {
        const ElementId wallType = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        wall =
            makeNewWall(WallClass::Basic, &project, GLine(XYZ(0, -5, 0), XYZ(0, 5, 0)), wallType, ground->getId(), 10);
        wall->setStructurallySignificant_(true);
    });
    const ElementId beam = drawLine({0, 0, 10}, {6, 0, 10})->getId();
    join();

    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    // The same steps run on the project and on the reopened document, so the join must work after
    // loading too. The counter and the answer start afresh for each.
    for (ADocument* doc : {&project, opened.get()}) {
        int asked = 0;
        bool answers = true;
        // The handler counts the messages, which lets the test see that each attempt asks exactly
        // once. `answers` chooses between resolving the failures and letting the change continue.
        doc->getFailures()->setHandler([&](FailuresAccessor& failures) {
            const Arr<FailureMessageAccessor> messages = failures.getFailureMessages();
            asked += messages.size();
            if (!answers)
                return FailureProcessingResult::Continue;
            failures.resolveFailures(messages);
            return FailureProcessingResult::Resolved;
        });
        const auto getLength = [&] { return volumeOf(doc->getElementAs<FamilyInstance>(beam)) * 2; };
        const auto letGo = [&] {
            EXPECT_EQ(World::changeIn(
                          doc, [&] { doc->getElementAs<VWall>(wall->getId())->setStructurallySignificant_(false); }),
                      Err_Success);
        };
        // The beam is 6 long and ends at the face of the wall: 6 - 0.25 = 5.75.
        EXPECT_NEAR(getLength(), 5.75, 1e-6) << "on the wall";
        letGo();
        EXPECT_EQ(asked, 1);
        // letGo() counts as a success in this case too, so the state of the wall has to be checked
        // to see that the change was turned back.
        EXPECT_TRUE(doc->getElementAs<VWall>(wall->getId())->isStructural_()) << "made to bear again";
        EXPECT_NEAR(getLength(), 5.75, 1e-6) << "made to bear again";
        answers = false;
        letGo();
        EXPECT_EQ(asked, 2);
        EXPECT_FALSE(doc->getElementAs<VWall>(wall->getId())->isStructural_());
        EXPECT_NEAR(getLength(), 6, 1e-6) << "let go";
        // This takes back the second attempt, so the wall bears and the beam is cut again.
        ASSERT_TRUE(doc->getTransactions().undo());
        EXPECT_NEAR(getLength(), 5.75, 1e-6) << "undone";
    }
}

// The column leans until its top is at {3, 0, 8}, where the beam crosses it. The beam has its top
// at 8 and is 1 deep, so the column must end at its underside, 7.
TEST_F(FollowingEndsTest, ASlantedColumnEndsBelowItsBeam) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {0, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {3, 0, 8}); });
    const FamilyInstance* beam = drawLine({3, -5, 8}, {3, 5, 8});
    join();
    ElementId driving;
    ASSERT_TRUE(column->getStructColumnCurveDriver()->isDrivenByBeam(column, 1, &driving));
    EXPECT_EQ(driving, beam->getId());
    XYZ top;
    EXPECT_EQ(column->getStructColumnCurveDriver()->getEndPlaneOrigin(1, &top), Err_Success);
    // The end plane lies straight below the end of the location line, so x stays 3. The axis of
    // the column itself is at 3 * 7 / 8 = 2.625 at this height.
    EXPECT_TRUE(vecAlmostEqual(top, {3, 0, 7}, 1e-6)) << top.x << ' ' << top.y << ' ' << top.z;
    // The first entry is spelled as a std::pair so that the type of the list can be deduced from
    // it. The heights follow from the beam between 7 and 8, and its location line lies at its top,
    // so that one gives 8 as well.
    for (const auto& [alignment, height] : {std::pair(SCEndGeometryAlignment::Top, 8.0),
                                            {SCEndGeometryAlignment::Center, 7.5},
                                            {SCEndGeometryAlignment::LocationLine, 8.0},
                                            {SCEndGeometryAlignment::Bottom, 7.0}}) {
        set(column, SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP, alignment);
        EXPECT_EQ(column->getStructColumnCurveDriver()->getEndPlaneOrigin(1, &top), Err_Success);
        EXPECT_NEAR(top.z, height, 1e-6) << alignment;
    }
    move(beam, {1, 0, 2});
    expectEnd(column, 1, {4, 0, 10}, "beam moved");
    ASSERT_TRUE(project.getTransactions().undo());
    expectEnd(column, 1, {3, 0, 8}, "undone");
    // The beam is only 10 long, so there is no place at a distance of 12. The whole change is
    // refused, and the column keeps its end.
    const DoubleParameterValue beyond(12);
    EXPECT_NE(
        World::changeIn(&project, [&] { column->setParameterValue(STRUCTURAL_ATTACHMENT_TOP_DISTANCE, &beyond); }),
        Err_Success);
    EXPECT_STREQ(project.getFailures()->getRefusal().c_str(), "These elements can no longer stay joined.");
    expectEnd(column, 1, {3, 0, 8}, "the beam is 10 long");
    change([&] { project.deleteElementAndChildren(beam->getId()); });
    EXPECT_EQ(column->getStructColumnCurveDriver()->getEndPlaneOrigin(1, &top), Err_Success);
    // Without the beam, the end plane is back at the end of the column's own line, at 8 instead of
    // 7.
    EXPECT_TRUE(vecAlmostEqual(top, {3, 0, 8}, 1e-6)) << "free again";
}

TEST_F(FollowingEndsTest, ASlantedColumnFollowsTheEndOfItsBeam) {
    FamilyInstance* beam = drawLine({5, 0, 8}, {14, 0, 8});  // older than the column, so it leads
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {0, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {5, 0, 8}); });
    join();
    // The beam is raised twice, so the second round shows that the join has outlasted the first.
    for (const double height : {10, 12}) {
        change([&] { beam->getCurveDriverForWrite()->setLineEnds(beam, {5, 0, height}, {14, 0, height}); });
        expectEnd(column, 1, {5, 0, height}, "beam raised");
    }
}

TEST_F(FollowingEndsTest, AColumnExtendsWhenItsBeamIsDeleted) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {0, 0, 0});
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);  // it is still vertical
    const FamilyInstance* beam = drawLine({0, -5, 8}, {0, 5, 8});
    join();
    // The section is 1 by 1, so the volume is the height: 8 less the beam's depth of 1. This holds
    // only roughly, so the measured value is kept to compare the undone state closely.
    const double below = volumeOf(column);
    EXPECT_NEAR(below, 7, 0.05);
    change([&] { project.deleteElementAndChildren(beam->getId()); });
    EXPECT_NEAR(volumeOf(column), 8, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(column), below, 1e-6);
}

TEST_F(FollowingEndsTest, JoinedSlantedColumnsFollowEachOther) {
    const FamilySymbol* post = ColumnFamily{1.0}.load(&project);
    // drawColumn() gives a vertical column. It is made end-point driven first, and then both ends
    // are put in place.
    const auto drawLeaning = [&](const XYZ& base, const XYZ& top) {
        FamilyInstance* column = drawColumn(post, {0, 0, 0});
        set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
        change([&] { column->getCurveDriverForWrite()->setLineEnds(column, base, top); });
        return column;
    };
    FamilyInstance *lower = drawLeaning({0, 0, 0}, {3, 0, 8}), *upper = drawLeaning({3, 0, 8}, {0, 0, 16});
    join();
    // Either column can lead. Here the top of the lower one pulls the foot of the upper one along,
    // and further down it is the other way round.
    change([&] { lower->getCurveDriverForWrite()->setLineEnd(lower, 1, {4, 0, 9}); });
    expectEnd(upper, 0, {4, 0, 9}, "lower one moved");
    expectEnd(upper, 1, {0, 0, 16}, "its top stays");
    change([&] { upper->getCurveDriverForWrite()->setLineEnd(upper, 0, {2, 0, 7}); });
    expectEnd(lower, 1, {2, 0, 7}, "upper one moved");
    // The joint is at 7, 1 below the roof, so raising the roof from 8 to 9 brings it to 8 in both
    // columns.
    change([&] { roof->setElevation_(9); });
    expectEnd(lower, 1, {2, 0, 8}, "roof raised");
    expectEnd(upper, 0, {2, 0, 8}, "roof raised");
    change([&] { project.deleteElementAndChildren(lower->getId()); });
    expectEnd(upper, 0, {2, 0, 8}, "lower one deleted");
    // The roof has lifted the top of the upper column too, from 16 to 17. Its axis runs from {2,
    // 0, 8} to {0, 0, 17} and has x = 1 halfway up, at 12.5. The strut is drawn 0.3 beside this
    // point, and the join must pull it onto the axis.
    FamilyInstance* strut = drawLeaning({9, 0.3, 8}, {1, 0.3, 12.5});
    join();
    expectEnd(strut, 1, {1, 0, 12.5}, "on the line of the upper one");
    // Moving the foot must not bring back the sideways offset at the top.
    change([&] { strut->getCurveDriverForWrite()->setLineEnd(strut, 0, {9, 1, 8}); });
    expectEnd(strut, 1, {1, 0, 12.5}, "its foot moved");
}

TEST_F(FollowingEndsTest, ParametersPositionABraceAlongItsBeam) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {20, 0, 8});
    set(beam, Z_JUSTIFICATION, ZJustification::Center);
    FamilyInstance* brace = drawLine({0, 0, 0}, {15, 0, 8}, StructuralType::Brace);
    join();
    set(brace, STRUCTURAL_ATTACHMENT_END_TYPE, FamInstStructuralAttachment::AttachmentType::Ratio);
    // Changing how the place is stored must not move the brace: 5 from the end of 20 becomes a
    // ratio of 0.25.
    expectEnd(brace, 1, {15, 0, 8}, "by ratio");
    // By ratio, the brace stays a quarter of the length from the end: 12 - 3 = 9. With a fixed
    // distance of 5 it would go to 7.
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {12, 0, 8}); });
    expectEnd(brace, 1, {9, 0, 8}, "beam shorter");
    set(brace, STRUCTURAL_ATTACHMENT_END_REFELEMENT_END, 0);
    // Only the end to measure from has changed, so the ratio has to become 0.75 for the brace to
    // stay at 9.
    expectEnd(brace, 1, {9, 0, 8}, "measured from the start");
    set(brace, STRUCTURAL_ATTACHMENT_END_VALUE_RATIO, 0.25);
    // The ratio now counts from the start: 0.25 * 12 = 3.
    expectEnd(brace, 1, {3, 0, 8}, "quarter");
    set(brace, STRUCTURAL_ATTACHMENT_END_TYPE, FamInstStructuralAttachment::AttachmentType::Distance);
    set(brace, STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE, 5);
    expectEnd(brace, 1, {5, 0, 8}, "distance");
    // The distance is beyond the end of the beam.
    EXPECT_NE(World::changeIn(&project,
                              [&] {
                                  // The beam is 12 long, so 13 lies beyond it. The change must
                                  // fail as a whole and leave the brace at 5.
                                  const DoubleParameterValue far(13);
                                  brace->setParameterValue(STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE, &far);
                              }),
              Err_Success);
    expectEnd(brace, 1, {5, 0, 8}, "refused");
    move(beam, {0, 0, 1});
    expectEnd(brace, 1, {5, 0, 9}, "beam raised");
    // A brace that loses its beam stays where the beam last held it, including the raised height.
    change([&] { project.deleteElementAndChildren(beam->getId()); });
    expectEnd(brace, 1, {5, 0, 9}, "beam deleted");
}

// The beam is cut at 4 and the joist meets it at 7, so the joist has to pass from the original
// beam to the new second part.
TEST_F(FollowingEndsTest, BothPartsOfASplitBeamKeepTheirJoins) {
    const FamilySymbol* thin = ColumnFamily{0.5}.load(&project);
    drawColumn(thin, {0, 0, 0});
    FamilyInstance* post = drawColumn(thin, {10, 0, 0});
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    FamilyInstance* joist = drawLine({7, -5, 8}, {7, 0, 8});
    join();
    const double ofJoist = volumeOf(joist);
    EXPECT_LT(ofJoist, 2.5) << "it ends at the beam";
    ElementId restId;
    change([&] {
        // The original element remains as the first part, and restId receives the id of the
        // second.
        EXPECT_EQ(SplitHelper::createHelper(beam)->splitElem(&project, {4, 0, 8}, {0, 0, -1}, 0.1, nullptr, &restId),
                  Err_Success);
    });
    const auto* rest = project.getElementAs<FamilyInstance>(restId);
    ASSERT_TRUE(rest);
    // The new ends at the cut lose nothing, while each outer end still loses 0.25 at its post: 4 -
    // 0.25 = 3.75 and 6 - 0.25 = 5.75. The joist must keep its volume throughout.
    const auto expectParts = [&](double first, double second, const XYZ& end) {
        EXPECT_NEAR(volumeOf(beam) * 2, first, 1e-6);
        EXPECT_NEAR(volumeOf(rest) * 2, second, 1e-6);
        expectEnd(beam, 1, {4, end.y, 8}, "first");
        expectEnd(rest, 1, end, "rest");
        EXPECT_NEAR(volumeOf(joist), ofJoist, 1e-6);
    };
    expectParts(3.75, 5.75, {10, 0, 8});
    // Only the second part reaches this post, so it grows from 5.75 to 7.75 and the first part
    // stays as it is.
    move(post, {2, 0, 0});
    expectParts(3.75, 7.75, {12, 0, 8});
    const auto findCarriers = [&] {
        Arr<ElementId> ids;
        joist->getFamInstCurveDriver()->getReferencedElements(1, ids);
        return ids;
    };
    EXPECT_TRUE(findCarriers().contains(restId));
    // Two steps are undone, the move and the split, after which the joist must refer to the whole
    // beam again.
    ASSERT_TRUE(project.getTransactions().undo() && project.getTransactions().undo());
    EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6);
    EXPECT_TRUE(findCarriers().contains(beam->getId()));
}

TEST_F(FollowingEndsTest, TheCutOfASplitBeamCanBeJoined) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {20, 0, 8});
    // Joining is forbidden at the far end at 20, which belongs to the second part after the split.
    // The new end at 10 must not inherit this.
    change([&] { beam->getFamInstCurveDriverForWrite()->setNoJoinAtEnd(beam, 1, true); });
    ElementId restId;
    change([&] {
        EXPECT_EQ(SplitHelper::createHelper(beam)->splitElem(&project, {10, 0, 8}, {0, 0, -1}, 0.1, nullptr, &restId),
                  Err_Success);
    });
    drawColumn(ColumnFamily{}.load(&project), {10, 0, 0});
    join();
    // The column is 1.0 wide and the beam's start is free, so only the cut end is shortened: 10 -
    // 0.5 = 9.5.
    EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6);
}

// Some are positioned by a fraction of the length, others by the distance from one end.
TEST_F(FollowingEndsTest, BracesStayOnTheirPartOfASplitMember) {
    const FamilySymbol* thin = ColumnFamily{0.5}.load(&project);
    FamilyInstance *post = drawColumn(thin, {0, 0, 0}), *beam = drawLine({0, 0, 8}, {20, 0, 8});
    set(beam, Z_JUSTIFICATION, ZJustification::Center);
    FamilyInstance* braces[] = {
        drawLine({5, 5, 0}, {5, 0, 8}, StructuralType::Brace), drawLine({8, 5, 0}, {8, 0, 8}, StructuralType::Brace),
        drawLine({15, 5, 0}, {15, 0, 8}, StructuralType::Brace),
        drawLine({17, 5, 0}, {17, 0, 8}, StructuralType::Brace), drawLine({0, 6, 0}, {0, 0, 6}, StructuralType::Brace)};
    join();
    // These two are stored by ratio, the others by distance. Seen from the start, the brace at 15
    // goes from 0.75 of the whole beam to 0.5 of the second part, so its ratio has to be converted
    // when the beam is split.
    for (FamilyInstance* brace : {braces[0], braces[2]})
        set(brace, STRUCTURAL_ATTACHMENT_END_TYPE, FamInstStructuralAttachment::AttachmentType::Ratio);
    ElementId restOfBeam, restOfPost;
    // `shift` applies to the two braces beyond the cut at 10, and the others must stay put. The
    // fifth one ends on the post, at height 6.
    const auto expectAt = [&](double shift, const char* when) {
        constexpr double places[] = {5, 8, 15, 17};
        for (int i = 0; i < 4; ++i)
            expectEnd(braces[i], 1, {places[i] + (i < 2 ? 0 : shift), 0, 8}, when);
        expectEnd(braces[4], 1, {0, 0, 6}, when);
    };
    expectAt(0, "whole");
    change([&] {
        // The beam is cut at 10 and the post at 3, so the fifth brace belongs to the upper part of
        // the post.
        EXPECT_EQ(
            SplitHelper::createHelper(beam)->splitElem(&project, {10, 0, 8}, {0, 0, -1}, 0.1, nullptr, &restOfBeam),
            Err_Success);
        EXPECT_EQ(SplitHelper::createHelper(post)->splitElem(&project, {0, 0, 3}, {0, 1, 0}, 0.1, nullptr, &restOfPost),
                  Err_Success);
    });
    expectAt(0, "divided");
    // Braces on the deleted parts stay where they are. The others would lose their support here if
    // they still referred to the first parts, which the next move of the rest would show.
    change([&] { project.deleteElementsAndChildren(Arr<ElementId>{beam->getId(), post->getId()}); });
    auto* rest = project.getElementAs<FamilyInstance>(restOfBeam);
    ASSERT_TRUE(rest && project.getElement(restOfPost));
    expectAt(0, "without the first parts");
    move(rest, {2, 0, 0});
    expectAt(2, "the other part moved");
    // The three steps are the move, the deletion and the split.
    ASSERT_TRUE(project.getTransactions().undo() && project.getTransactions().undo() &&
                project.getTransactions().undo());
    expectAt(0, "whole again");
}

TEST_F(FollowingEndsTest, AnArchCanBeSplit) {
    // This is a flat quarter circle at height 3 with a radius of 10.
    FamilyInstance* arch = draw(new GArc(XYZ(0, 0, 3), XYZ(1, 0, 0), XYZ(0, 1, 0), 10, 0, M_PI / 2));
    const double whole = volumeOf(arch);
    ElementId restId;
    change([&] {
        // The parameter 0.25 stands for a quarter of the curve's length, so the second part has to
        // keep three quarters of the volume.
        EXPECT_EQ(SplitHelper::createHelper(arch)->splitElem(
                      &project, arch->getCurveDriver()->getCurve()->getPoint(0.25), {0, 0, -1}, 0.1, nullptr, &restId),
                  Err_Success);
    });
    ASSERT_TRUE(restId.isValid());
    const double rest = volumeOf(project.getElementAs<FamilyInstance>(restId));
    EXPECT_NEAR(volumeOf(arch) + rest, whole, 1e-3);
    EXPECT_NEAR(rest, 0.75 * whole, 1e-2);
    set(restId.isValid() ? project.getElementAs<FamilyInstance>(restId) : arch, YZ_JUSTIFICATION,
        YZJustificationOption::Independent);
    // A member with independent justification at its ends refuses to be split.
    EXPECT_FALSE(project.getElementAs<FamilyInstance>(restId)->canSplit());
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}

TEST_F(FollowingEndsTest, ABeamEndThatIsRaisedLeavesItsWorkPlane) {
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    change([&] {
        SketchPlane* plane = building.addSketchPlane(roof);
        EXPECT_EQ(beam->getSketchHelper()->setWorkPlaneParam(&project, plane, true, nullptr), Err_Success);
    });
    // The new end is still at height 8, in the plane of the roof, so the beam grows without
    // leaving its plane or raising a message.
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {12, 0, 8}); });
    EXPECT_TRUE(beam->getAssocSketchPlaneId().isValid()) << "still in the plane";
    EXPECT_TRUE(project.getFailures()->getShown().empty());
    // An end at 10 with the start at 8 cannot lie in the horizontal plane. The beam is detached,
    // which is reported once.
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {12, 0, 10}); });
    ASSERT_EQ(project.getFailures()->getShown().size(), 1);
    EXPECT_STREQ(project.getFailures()->getShown()[0].text.c_str(),
                 "The element will be detached from its work plane.");
    // The detached beam still depends on the level, so the end goes from 10 to 11.
    change([&] { roof->setElevation_(9); });
    expectEnd(beam, 1, {12, 0, 11}, "still sloping");
}

TEST_F(FollowingEndsTest, ABeamCanMoveToAnotherWorkPlane) {
    const FamilySymbol* thin = ColumnFamily{0.5}.load(&project);
    drawColumn(thin, {0, 0, 0});
    drawLine({10, -5, 8}, {10, 5, 8});
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    join();
    // Draws a sketch plane through {0, 0, height}, turned about the x axis by `slope`, makes it
    // the work plane of the beam and returns the outcome.
    const auto goTo = [&](double height, double slope) {
        Err err = Err_Failure;
        Trf frame;
        frame.setToRotationAtPoint({0, 0, height}, {1, 0, 0}, slope);
        // A rotation by 0 is the identity, with its origin at zero, so the origin has to be set
        // for the plane to lie at the wanted height.
        frame.setOrigin({0, 0, height});
        change([&] {
            auto* plane =
                building.draw(new SketchPlane(&project, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId()));
            err = beam->getSketchHelper()->setWorkPlaneParam(&project, plane, true, nullptr);
            // The beam must refer to the new plane exactly when the call succeeds.
            EXPECT_EQ(beam->getAssocSketchPlaneId() == plane->getId(), err == Err_Success);
        });
        return err;
    };
    Owner<Plane> computed;
    EXPECT_FALSE(beam->getSketchHelper()->hasWorkPlaneParam(nullptr));
    // The beam has no work plane yet but can compute one from its own position. It lies at height
    // 8 and faces upwards, so a point at 9 is 1 above it.
    ASSERT_TRUE(beam->getSketchHelper()->hasOrCanHaveWorkPlaneParam(nullptr, &computed, false));
    EXPECT_NEAR(computed->signedDistance({3, 2, 9}), 1, 1e-9);
    for (const double height : {6.0, 9.0}) {  // once from the beam's own plane, once from a sketch plane
        ASSERT_EQ(goTo(height, 0), Err_Success);
        expectEnd(beam, 0, {0, 0, height}, "start");
        expectEnd(beam, 1, {10, 0, height}, "end");
        EXPECT_TRUE(beam->getSketchHelper()->hasWorkPlaneParam(nullptr));
    }
    // The tilted plane contains the line of the beam and is refused all the same.
    EXPECT_EQ(goTo(9, 1), Err_Failure);
    expectEnd(beam, 1, {10, 0, 9}, "refused");
    const Owner<ADocument> opened = reopen();
    expectEnd(opened->getElementAs<FamilyInstance>(beam->getId()), 1, {10, 0, 9}, "opened");
    // Each of the three calls of goTo() is one step to undo, including the refused one, which had
    // still drawn its sketch plane.
    ASSERT_TRUE(project.getTransactions().undo() && project.getTransactions().undo() &&
                project.getTransactions().undo());
    expectEnd(beam, 1, {10, 0, 8}, "undone");
    EXPECT_LT(volumeOf(beam) * 2, 10) << "it meets the post and the girder again";
}

TEST_F(FollowingEndsTest, OnlyCompatibleElementsCanBeJoined) {
    const Element* beam = drawLine({0, 0, 8}, {5, 0, 8});
    const Element* next = drawLine({5, 0, 8}, {5, 5, 8});
    const Element* higher = drawLine({0, 0, 9}, {5, 0, 9});
    const Element* brace = drawLine({0, 0, 0}, {5, 0, 8}, StructuralType::Brace);
    VWall* wall = nullptr;
    const Element *above = nullptr, *line = nullptr;
    change([&] {
        const ElementId wallType = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        const auto build = [&](const Level* level) {
            return makeNewWall(WallClass::Basic, &project, GLine(XYZ(0, 0, 0), XYZ(0, 5, 0)), wallType, level->getId(),
                               8);
        };
        wall = build(ground);
        wall->setStructurallySignificant_(true);
        above = build(roof);
        line = CurveElem::create(&project, Owner<GCurve>(new GLine({0, 0, 0}, {5, 0, 0})),
                                 building.addSketchPlane(ground)->getId(), CurveElem::Type::Model);
    });
    // Each pair is asked about directly, without joining anything. Sharing a point is not enough:
    // the beam and the brace meet at {5, 0, 8} and are still incompatible. A missing element
    // counts as incompatible too.
    const struct {
        const Element *first, *second;
        bool expected;
        const char* what;
    } rows[] = {{beam, next, true, "beams in one plane"},
                {beam, higher, false, "beams one above the other"},
                {beam, brace, false, "a beam and a brace"},
                {beam, wall, true, "a beam on a bearing wall"},
                {wall, above, false, "walls one above the other"},
                {wall, line, false, "a wall and a drawn line"},
                {beam, nullptr, false, "nobody"}};
    for (const auto& [first, second, expected, what] : rows)
        EXPECT_EQ(DLLAccess_Tarnhold::getInstance()->canAttachElements(first, second, false), expected) << what;
}

// Steel rafters that rise only a little over 20 feet. Each keeps its length, except for the gap below the ridge.
TEST_F(FollowingEndsTest, RaftersEndAtALowRidge) {
    // The fixture's own type is replaced, so drawLine() makes rafters of this family below.
    type = BeamFamily{.originAboveBottom = 0.5, .material = StructuralMaterialType::Material1, .name = "Rafter"}.load(
        &project);
    for (const double rise : {1.0, 3.5}) {
        // The place in y depends on the rise, 10 or 35, which keeps the two pairs from meeting
        // each other.
        const XYZ ridge(20, 10 * rise, 20 + rise);
        const FamilyInstance* rafters[] = {drawLine({0, ridge.y, 20}, ridge), drawLine({40, ridge.y, 20}, ridge)};
        join();
        // With a rise of 1 the length is 20.02 and the full volume 10.01. The tolerance of 0.25 in
        // volume allows a gap of 0.5 in length.
        for (const FamilyInstance* rafter : rafters)
            EXPECT_NEAR(volumeOf(rafter), 0.5 * std::hypot(20, rise), 0.25) << rise;
    }
}

TEST_F(FollowingEndsTest, ASkippedJoinIsReportedUntilItIsMade) {
    const FamilyInstance* post = drawColumn(ColumnFamily{0.5}.load(&project), {0, 0, 0});
    FamilyInstance* beam = drawLine({3, 0, 8}, {9, 0, 8});
    // Both strings are passed each time, and `texts` says how many of them the message is to show.
    const auto warn = [&](const Element* from, const Element* to, int texts = 2) {
        return SkippedStructuralJoinsWarning(&project, from->getId(), to->getId(), texts,
                                             EditingFailures::ElementNotEditable, "one", "two");
    };
    const auto warning = warn(beam, post);
    // Neither the order of the two elements nor the number of texts matters when warnings are
    // compared, so the same pair counts as the same warning.
    EXPECT_EQ(warning.internalCompare(Owner<PostedWarning>(warn(post, beam, 0).internalCopy()).get()), 0);
    // For validity the order does matter: the first element is the one that should refer to the
    // second, and a post does not refer to a beam.
    EXPECT_FALSE(warn(post, beam).isStillValid(&project)) << "a post refers to nothing";
    for (const int texts : {0, 1, 2})
        EXPECT_EQ(Owner<FailureMessage>(warn(beam, post, texts).createBasicFailureMessage(&project, true))
                      ->getMessageStrings()
                      .size(),
                  size_t(texts));
    change([&] { warning.updateWarning(&project, true); });
    ASSERT_TRUE(project.getDocWarnings()->find(warning));
    const Owner<ADocument> opened = reopen();
    ASSERT_EQ(opened->getDocWarnings()->getWarnings().size(), 1u);
    EXPECT_TRUE(opened->getDocWarnings()->getWarnings()[0]->isStillValid(opened.get()));
    // The opened document has elements with the same ids, but the warning belongs to the document
    // it was loaded with.
    EXPECT_FALSE(opened->getDocWarnings()->getWarnings()[0]->isStillValid(&project)) << "of another document";

    // The beam starts 3 away from the post, so the reference is added by hand. Once it exists, the
    // join is no longer missing and the warning must go by itself.
    change([&] { beam->addStructRef(post->getId(), 0); });
    EXPECT_FALSE(project.getDocWarnings()->find(warning));
}

// Two beams are joined while the column is still vertical, the others when it leans.
TEST_F(FollowingEndsTest, BeamsEndAtASlantedColumn) {
    FamilyInstance* column = drawColumn(ColumnFamily{}.load(&project), {0, 0, 0});
    std::vector<FamilyInstance*> beams{drawLine({-10, 0, 4}, {0, 0, 4}), drawLine({-10, 0, 8}, {0, 0, 8})};
    const auto expectEnds = [&](const std::vector<XYZ>& places, const char* what) {
        for (size_t i = 0; i < places.size(); ++i)
            expectEnd(beams[i], 1, places[i], what);
    };
    join();
    // The column leans from {0, 0, 0} to {-2, 0, 8}, so its axis is at x = -1 at height 4 and at x
    // = -2 at height 8. The beams joined before must follow it there.
    change([&] {
        EXPECT_EQ(StructColumnCurveDriver::convertVerticalColumnToSlanted(column), Err_Success);
        column->getCurveDriverForWrite()->setLineEnd(column, 1, {-2, 0, 8});
    });
    expectEnds({{-1, 0, 4}, {-2, 0, 8}}, "made to lean");
    // Both new beams are drawn to end on the leaning axis: x = -1.5 at height 6 and x = -0.5 at
    // height 2.
    beams.push_back(drawLine({10, 0, 6}, {-1.5, 0, 6}));
    beams.push_back(drawLine({-0.5, -10, 2}, {-0.5, 0, 2}));
    const double whole = volumeOf(beams[3]);
    join();
    EXPECT_LT(volumeOf(beams[3]), whole) << "it stops before the column";
    move(column, {1, 0, 0});
    expectEnds({{0, 0, 4}, {-1, 0, 8}, {-0.5, 0, 6}, {0.5, 0, 2}}, "moved");
    change([&] { roof->setElevation_(9); });
    expectEnd(beams[1], 1, {-1, 0, 9}, "raised");
    // The top is first put straight above the foot, which is at x = 1 since the move, and then the
    // column is made vertical.
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {1, 0, 9}); });
    set(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_Vertical);
    expectEnds({{1, 0, 5}, {1, 0, 9}, {1, 0, 7}, {1, 0, 2}}, "upright again");
    // The beam now reaches from -10 to 1 and stops at the face of the column, which is 1.0 wide:
    // 11 - 0.5 = 10.5.
    EXPECT_NEAR(volumeOf(beams[0]) * 2, 10.5, 1e-6) << "before the column";
    move(column, {1, 0, 0});
    expectEnds({{2, 0, 5}, {2, 0, 9}, {2, 0, 7}, {2, 0, 2}}, "moved with it");
}

// The two columns meet at the top and lean in the same plane.
TEST_F(FollowingEndsTest, ColumnsInAVShapeMoveIndependently) {
    const FamilySymbol* post = ColumnFamily{}.load(&project);
    std::vector<FamilyInstance*> columns;
    for (const double side : {-1.0, 1.0}) {
        columns.push_back(drawColumn(post, {0, 0, 0}));
        set(columns.back(), SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
        // The feet stand 0.4 apart and the tops 6 apart, so the columns, 1.0 wide, overlap at the
        // foot.
        change([&] {
            columns.back()->getCurveDriverForWrite()->setLineEnds(columns.back(), {0.2 * side, 0, 0}, {3 * side, 0, 8});
        });
    }
    join();
    // Although the columns overlap, they must not be taken for joined ones: a small move of the
    // first leaves both ends of the second in place.
    move(columns[0], {0, 0.1, 0});
    expectEnd(columns[1], 0, {0.2, 0, 0}, "it stands by itself");
    expectEnd(columns[1], 1, {3, 0, 8}, "it stands by itself");
}

}  // namespace
