// Two consecutive calls have the same result in one transaction as in two.
#include "EarlierCallsProject.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "TovelDB/Helpers/UserMoves.h"

namespace {

using Project = EarlierCallsProject;

// Checks that two edits leave a building in the same state whether they run in two transactions or
// in one. Each case pairs a first and a second call on a shared project. The test runs them
// separately, records the messages and the look of the building, undoes both, runs them together
// and compares. A first call often leaves an id in a member of the project for the second to pick
// up, so the order within a pair matters. Undo has to bring the building back after each run,
// because the next case starts from it.
struct TwoCalls {
    const char* name;
    std::function<void(Project&)> first, second;
};
// Plain lambdas and pointers to member functions of the project both fit the std::function fields.
// Both calls of a pair are run twice from the same starting state, so they must not depend on
// anything that undo leaves behind. The names become test names and therefore have to be unique
// and made of letters, digits or underscores.
const TwoCalls kTwoCalls[] = {
    {"ABeamIsDrawnBetweenPostsAndJoinedAndAPostMoved",
     [](Project& p) {
         // The id is stored afresh in each run. The post of the first run is undone before the
         // second, so the second call must find the one just drawn.
         p.postId = p.placePost(at(0, -40000))->getId();
         const Arr<ElementId> frame{
             p.postId, p.placePost(at(5000, -40000))->getId(),
             p.d.placeAlong(p.type("Small", "Beam"), at(0, -40000, 3000), at(5000, -40000, 3000))->getId()};
         EXPECT_FALSE(autoJoin(&p.doc, false, frame));
     },
     [](Project& p) { p.move(p.get(p.postId), at(-700, 0)); }},
    {"ABeamGetsShorterAndAPostIsDrawnAtItsOtherEnd",
     [](Project& p) {
         Element* beam = p.get(p.beamId);
         // End 1 is pulled to x = 4000, while the post of the second call goes to x = 0 on the
         // same line. The join is thus made at the end that the first call left alone.
         EXPECT_FALSE(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, at(4000, -30000, 3000)));
     },
     [](Project& p) { p.placePost(at(0, -30000)); }},
    {"AWallGetsShorterAndAnotherIsDrawnAtItsOtherEnd",
     [](Project& p) {
         Element* wall = p.get(p.outerId);
         EXPECT_FALSE(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(9000, 84000)));
     },
     [](Project& p) { p.addWall(at(0, 84000), at(0, 88000)); }},
    {"AWallIsTurnedAndAnotherDrawnAtTheEndOfItsPartition",
     [](Project& p) {
         // A quarter turn about a vertical axis through the middle point. A point at (10000,
         // 84000) lands at (5000, 89000), so the wall now crosses the line y = 84000 on which the
         // second call draws its wall.
         const XYZ middle = at(5000, 84000);
         EXPECT_FALSE(rotateElements(&p.doc, {p.outerId}, GLine(middle, middle + XYZ(0, 0, 1)), M_PI / 2));
     },
     [](Project& p) { p.addWall(at(0, 84000), at(10000, 84000)); }},
    {"ACornerOfTwoWallsIsMovedWithOneOfThemAndThisIsDemolished",
     [](Project& p) { p.move(p.get(p.cornerIds[1]), at(500, 0)); },
     [](Project& p) { p.set(p.get(p.cornerIds[1]), PHASE_DEMOLISHED, ElementIdParameterValue(p.laterId)); }},
    {"APostIsMovedToTheEndOfABeamAndThenIntoADesignOption",
     [](Project& p) { p.move(p.get(p.columnId), at(9000, 10000)); },
     [](Project& p) { p.get(p.columnId)->setDesignOptionId(p.otherOptionId); }},
    {"PostsAndABeamAreJoinedAndOneOfThePostsIsDeletedWhereAnotherOneWasDrawn",
     [](Project& p) {
         // Only this post is joined explicitly with the beam. The one at x = 5000 is drawn
         // afterwards, and postId keeps pointing to the first, which is the one deleted.
         p.postId = p.placePost(at(0, -30000))->getId();
         EXPECT_FALSE(autoJoin(&p.doc, false, {p.postId, p.beamId}));
         p.placePost(at(5000, -30000));
     },
     [](Project& p) { EXPECT_FALSE(p.doc.deleteElementAndChildren(p.postId)); }},
    {"ASignIsPlacedAndItsWallDeleted", [](Project& p) { p.place("Sign", at(2000, 83900, 1500), p.get(p.outerId)); },
     [](Project& p) { EXPECT_FALSE(p.doc.deleteElementAndChildren(p.outerId)); }},
    {"ASignIsPlacedAndMovedOffItsWall",
     [](Project& p) { p.copyId = p.place("Sign", at(2000, 300, 1500), p.wall)->getId(); },
     [](Project& p) { p.move(p.get(p.copyId), at(0, -700)); }},
    {"ALevelIsRaisedAndADeskMovedOffItsFloor", &Project::raiseGround,
     [](Project& p) { p.move(p.get(p.deskId), at(0, 9000)); }},
    {"ALevelIsRaisedAndADeskMovedIntoAWall", &Project::raiseGround,
     [](Project& p) { p.move(p.get(p.deskId), at(-18000, -900)); }},
    {"AFloorIsRaisedAndGetsADesk", &Project::raiseDeck, &Project::putOnDeck},
    {"AFloorIsDrawnAndRaisedAndGetsADesk", [](Project& p) { p.drawDeck(), p.raiseDeck(); }, &Project::putOnDeck},
    {"ALevelIsRaisedAndItsFloorGetsADesk", &Project::raiseGround, &Project::putOnDeck},
    {"ABeamIsDrawnAndItsLevelRaised",
     [](Project& p) { p.d.placeAlong(p.type("Small", "Beam"), at(0, -5000, 3000), at(5000, -5000, 3000)); },
     &Project::raiseUpper},
    {"ALevelIsRaisedAndASignSlidesAlongItsWall", &Project::raiseGround, &Project::slideSign},
    {"ALevelIsRaisedAndASignMovedByNothing", &Project::raiseGround, [](Project& p) { p.move(p.sign, XYZ()); }},
    {"AWallGetsThickerAndASignSlidesAlongIt", &Project::thickenWalls, &Project::slideSign},
    {"AWallGetsThickerAndTheGroupOfItsSignSlidesAlongIt", &Project::thickenWalls,
     [](Project& p) { p.move(p.group, at(700, 0)); }},
    {"ALampIsMovedOnItsCeilingAndLowered", &Project::slideLamp, &Project::lowerLamp},
    {"ALampIsLoweredAndMovedOnItsCeiling", &Project::lowerLamp, &Project::slideLamp},
    {"AWallIsMovedAndThenItsSign", &Project::moveWall, &Project::slideSign},
    {"ASignSlidesAlongItsWallAndTheWallIsMoved", &Project::slideSign, &Project::moveWall},
    {"ASignSlidesAlongItsWallAndTheWallGetsThicker", &Project::slideSign, &Project::thickenWalls},
    {"ASignSlidesAlongItsWallAndTheWallGetsAThickerType", &Project::slideSign,
     [](Project& p) { EXPECT_FALSE(Drawing::changeType(p.wall, p.thickLayers)); }},
    {"ASignSlidesAlongItsWallAndIsSetOffFromIt", &Project::slideSign, &Project::liftSign},
    {"ASignIsSetOffFromItsWallAndSlidesAlongIt", &Project::liftSign, &Project::slideSign},
    {"ALevelIsRaisedAndItsBeamGetsAnotherOne", &Project::raiseUpper,
     [](Project& p) {
         p.set(p.get(p.beamId), INSTANCE_REFERENCE_LEVEL_PARAM, ElementIdParameterValue(p.ground->getId()));
     }},
    {"AWindowGetsAnotherTypeAndIsPutUnderItsLintel",
     [](Project& p) {
         const ElementId large = p.type("Large", "Window")->getId();
         EXPECT_FALSE(Drawing::changeType(p.get(p.windowId), large));
     },
     [](Project& p) { p.set(p.get(p.windowId), INSTANCE_HEAD_HEIGHT_PARAM, DoubleParameterValue(7.5)); }},
    {"WindowsAreMovedAndPlacedAndASignIsWhereOneWas",
     [](Project& p) {
         // The wall's windows change twice before the sign arrives: one shifts by 2500 and another
         // is added at x = 8000. The sign at x = 3000 then has to find the wall as these edits
         // leave it, even within one transaction.
         p.move(p.get(p.windowId), at(2500, 0));
         p.place("Window", at(8000, 500), p.wall);
     },
     [](Project& p) { p.place("Sign", at(3000, 300, 1500), p.wall); }},
    {"ALevelIsRaisedAndItsPostLeans", &Project::raiseUpper, &Project::leanPost},
    {"APostGetsAnotherHeightAndLeans",
     [](Project& p) { p.set(p.get(p.columnId), FAMILY_TOP_LEVEL_OFFSET_PARAM, DoubleParameterValue(1)); },
     &Project::leanPost},
    {"ASignSlidesAlongItsWallAndTheWallIsRaised", &Project::slideSign,
     [](Project& p) { p.wall->setHeightAboveLevel(200 * kMm); }},
    {"ASignSlidesOnADeskAndTheDeskGetsHigher", &Project::slideOnDesk,
     [](Project& p) {
         const DoubleParameterValue high(900 * kMm);
         // The parameter is found by name through the type, but the value is set on the placed
         // desk.
         EXPECT_FALSE(p.get(p.deskId)->setParameterValue(p.d.findParameter(p.type("Small", "Desk"), "Height"), &high));
     }},
    {"ASignSlidesOnADeskAndTheFloorBelowIsRaised", &Project::slideOnDesk, &Project::raiseDeck},
    {"AFloorIsRaisedAndASignSlidesOnTheDeskThere", &Project::raiseDeck, &Project::slideOnDesk},
    {"ADeskIsCopiedInPlaceAndTheCopyMoved",
     [](Project& p) {
         kvo::Map<ElementId, ElementId> copies;
         // Error codes are tested with EXPECT_FALSE because Err_Success counts as false. The desk
         // is copied together with the element on it, and the map is local, so the id of the new
         // desk is saved in copyId for the second call.
         EXPECT_FALSE(copyElementsInPlace(&p.doc, nullptr, {p.deskId, p.onDeskId}, &copies));
         p.copyId = copies.at(p.deskId);
     },
     [](Project& p) { p.move(p.get(p.copyId), at(-1500, 0)); }},
    {"ADeskIsMovedAndMirroredWithItsSign", &Project::moveDesk, &Project::mirrorDesk},
    {"ADeskIsMirroredWithItsSignAndMoved", &Project::mirrorDesk, &Project::moveDesk},
    {"AGridLineIsMovedAndThenThePostOnIt", [](Project& p) { p.move(p.get(p.gridId), at(500, 0)); },
     [](Project& p) { p.move(p.get(p.onGridId), at(300, 0)); }},
    {"ADeskGetsATypeOfAnotherFamilyAndItsSignSlides",
     [](Project& p) {
         // The chest comes from another family, so the sign has to find its place on a new shape
         // before it slides.
         const ElementId chest = p.type("Small", "Chest")->getId();
         EXPECT_FALSE(Drawing::changeType(p.get(p.deskId), chest));
     },
     &Project::slideOnDesk},
    {"AGridLineIsDrawnThroughAPostAndMoved",
     [](Project& p) { p.newGridId = p.d.draw(new Grid(&p.doc, at(-9000, -42000), at(-9000, -38000), "B"))->getId(); },
     [](Project& p) { p.move(p.get(p.newGridId), at(500, 0)); }},
    {"APostIsDrawnOnAGridLineAndThisIsMoved", [](Project& p) { p.placePost(at(50000, 1000)); },
     [](Project& p) { p.move(p.get(p.gridId), at(500, 0)); }},
    {"APostIsGroupedAndItsGridLineMovedBeforeAWallGetsThicker",
     [](Project& p) { ElementGroup::create(&p.doc, {p.onGridId}, "Posts"); },
     [](Project& p) {
         // The second call itself makes two edits, and they stay in one transaction in both runs.
         // What differs is whether the grouping belongs to that transaction too.
         p.move(p.get(p.gridId), at(500, 0));
         p.thickenWalls();
     }},
    {"APostIsUngroupedAndItsGridLineMoved",
     [](Project& p) { EXPECT_FALSE(DLLAccess_Gathra::getInstance().dissolve(&p.doc, p.groupOnGridId)); },
     [](Project& p) { p.move(p.get(p.gridId), at(500, 0)); }},
    {"AGroupWithAPostIsDeletedAloneAndItsGridLineMoved",
     [](Project& p) { EXPECT_FALSE(p.doc.deleteElementAndChildren(p.groupOnGridId)); },
     [](Project& p) { p.move(p.get(p.gridId), at(500, 0)); }},
    {"AWallIsMovedAndDeleted", &Project::moveWall, &Project::deleteWall},
    {"AWallIsDeletedAndTheLevelOfItsSignRaised", &Project::deleteWall, &Project::raiseGround},
    {"AWallIsMovedAndThenWithItsSign", &Project::moveWall,
     [](Project& p) {
         // Wall and sign are listed in one call with one translation, after the wall has already
         // moved alone. The sign has to end up the same whether or not the first move was
         // completed before.
         EXPECT_FALSE(transformElements(&p.doc, {p.wall->getId(), p.sign->getId()}, Trf::translation(at(700, 0))));
     }},
    {"AWallIsRaisedAndItsSignSlides", [](Project& p) { p.wall->setHeightAboveLevel(200 * kMm); }, &Project::slideSign},
    {"AWallIsMovedAndGetsASign", &Project::moveWall, [](Project& p) { p.place("Sign", at(6000, -600, 1500), p.wall); }},
    {"AWallIsMadeLongerAndGetsASignThere",
     [](Project& p) { EXPECT_FALSE(p.wall->getCurveDriverForWrite()->setLineEnd(p.wall, 1, at(15000, 500))); },
     [](Project& p) { p.place("Sign", at(13500, 300, 1500), p.wall); }},
    {"AWallIsMadeHigherAndGetsASignThere", [](Project& p) { p.wall->setHeight(4000 * kMm); },
     [](Project& p) { p.place("Sign", at(6000, 300, 3300), p.wall); }},
    {"ALevelIsRaisedAndItsBeamGetsAnotherEnd", &Project::raiseUpper,
     [](Project& p) {
         Element* beam = p.get(p.beamId);
         EXPECT_FALSE(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, at(6000, -30000, 3500)));
     }},
    {"ADeskGetsASignAndItsLevelIsRaised",
     [](Project& p) { p.place("Sign", at(2100, -8800, 500), p.place("Desk", at(2000, -9000))); },
     &Project::raiseGround},
    {"ALevelIsRaisedAndAWallCopiedWithItsSign", &Project::raiseGround,
     [](Project& p) {
         p.copy({p.wall, p.sign}, at(0, -3000));
     }},
    {"AWallIsMovedAndItsSignCopied", &Project::moveWall, [](Project& p) { p.copy({p.sign}, at(3000, 0)); }},
    {"ARoofGetsSteeperAndTheLampUnderItSlides",
     [](Project& p) {
         // The slopes are computed once for both sides, and each side of the profile is given a
         // copy, so the local array keeps its own curves.
         const auto slopes = p.getSlopes(3000);
         for (const int side : {0, 1})
             EXPECT_FALSE(p.profile->getCurveElem(side)->setCurve(slopes[side].copy()));
     },
     [](Project& p) { p.move(p.get(p.atSlopeId), at(0, 700)); }},
    {"AWallIsMovedAndItsSignDragged", &Project::moveWall,
     [](Project& p) { EXPECT_FALSE(dragPick(&p.doc, p.sign->getWholeElementPick(), at(700, 0))); }},
    {"ALevelIsRaisedAndItsBeamCutOff", &Project::raiseUpper,
     [](Project& p) {
         Element* beam = p.get(p.beamId);
         // The end is given as a parameter on the beam's curve and not as a point, unlike in the
         // cases that use setLineEnd.
         EXPECT_FALSE(beam->getCurveDriverForWrite()->setCurveEndParam(beam, 1, 10.0));
     }},
    {"AWallIsCopiedBesideAnotherOneAndThatMoved",
     [](Project& p) {
         // The new wall starts at (3000, 500), on the line of the existing wall, and is joined to
         // it before being copied 2000 further along. The copy at x = 5000 must then follow the
         // existing wall in the same way as after a completed transaction.
         const GLine line(at(3000, 500), at(3000, 4000));
         const VWall* beside = makeNewWall(WallClass::Basic, &p.doc, line, p.layers, p.ground->getId(), 3000 * kMm);
         EXPECT_FALSE(autoJoin(&p.doc, false, {p.wall->getId(), beside->getId()}));
         p.copy({beside}, at(2000, 0));
     },
     &Project::moveWall},
    {"ABeamIsCopiedBetweenOtherPostsAndOneOfTheseMoved",
     [](Project& p) {
         // The order of this list matters, since frame[2] is used below as the beam.
         const Arr<ElementId> frame{
             p.placePost(at(0, -40000))->getId(), p.placePost(at(5000, -40000))->getId(),
             p.d.placeAlong(p.type("Small", "Beam"), at(0, -40000, 3000), at(5000, -40000, 3000))->getId()};
         EXPECT_FALSE(autoJoin(&p.doc, false, frame));
         // The post is drawn before the beam is copied. The copy is shifted by -5000 in y, so the
         // beam's end at (0, -40000, 3000) lands at (0, -45000, 3000), right above this post,
         // which the second call then moves.
         p.postId = p.placePost(at(0, -45000))->getId();
         p.copy({p.get(frame[2])}, at(0, -5000));
     },
     [](Project& p) { p.move(p.get(p.postId), at(-700, 0)); }},
    {"APartitionIsMirroredAndMoved",
     [](Project& p) {
         // The mirror plane stands at y = 82000, so a point at y = 80000 lands at y = 84000.
         EXPECT_FALSE(mirrorElements(&p.doc, {p.partitionId}, Plane({0, 1, 0}, at(5000, 82000))));
     },
     [](Project& p) { p.move(p.get(p.partitionId), at(-500, 300)); }},
    {"APartitionIsCopiedAndAWallThatItMeetsMoved", [](Project& p) { p.copy({p.get(p.partitionId)}, at(2000, 0)); },
     [](Project& p) { p.move(p.get(p.outerId), at(0, 500)); }},
    {"AWallIsMovedAndAPartitionThatEndsOnItDraggedAtItsOtherEnd",
     [](Project& p) { p.move(p.get(p.outerId), at(0, 500)); },
     [](Project& p) {
         Element* partition = p.get(p.partitionId);
         EXPECT_FALSE(partition->getCurveDriverForWrite()->setLineEnd(partition, 0, at(6000, 80000)));
     }},
    {"TheCornerOfTwoWallsIsDraggedAlongOneOfThemAndThisWallMoved",
     [](Project& p) {
         // The index also picks the end: the first wall moves its end 1 and the second its end 0.
         // Both go to (10300, 90000), so the corner stays closed once the loop is done.
         for (const int i : {0, 1}) {
             Element* side = p.get(p.cornerIds[i]);
             EXPECT_FALSE(side->getCurveDriverForWrite()->setLineEnd(side, 1 - i, at(10300, 90000)));
         }
     },
     [](Project& p) { p.move(p.get(p.cornerIds[0]), at(0, 150)); }},
    {"ALevelIsRaisedAndItsTrussGetsNewEnds", &Project::raiseUpper,
     [](Project& p) { EXPECT_FALSE(p.truss->setEnds(at(0, -20000, 3500), at(9000, -20000, 3500))); }},
    {"ATrussIsTurnedSoThatABeamEndsAtItAndTheBeamMoved",
     [](Project& p) {
         // A quarter turn about (7000, -27000) takes the point (4000, -20000) to (0, -30000). The
         // truss then stands across x = 0, where the beam on y = -30000 has an end.
         const XYZ middle = at(7000, -27000);
         EXPECT_FALSE(rotateElements(&p.doc, {p.truss->getId()}, GLine(middle, middle + XYZ(0, 0, 1)), M_PI / 2));
     },
     [](Project& p) { p.move(p.get(p.beamId), at(1000, 0)); }},
};

// GoogleTest finds this function by the type of its argument and prints the name of a case in its
// messages. Without it the struct would be shown as raw bytes.
void PrintTo(const TwoCalls& calls, std::ostream* out) { *out << calls.name; }

// All of them share a building, because drawing it takes longer than the calls.
struct TwoCallsTest : testing::TestWithParam<TwoCalls> {
    // Shared by the cases and owned here. It is empty before the first case and again after a
    // failing one.
    static inline Owner<Project> s_project;

    // Draws the building if there is none, which happens at the start and after a failure.
    // Otherwise the case takes over what the previous one left after its undo.
    void SetUp() override {
        if (s_project)
            return;
        s_project.reset(new Project);
        s_project->draw();
    }
    void TearDown() override {
        if (HasFailure())
            s_project.reset();  // the next calls need a sound one
    }
    // Releases the building when the last case is done, not at program exit when other static
    // objects may already be gone.
    static void TearDownTestSuite() { s_project.reset(); }
};

// Relies on each change() being one step for undo, so the counts passed to undo must match the
// number of change() calls before it.
TEST_P(TwoCallsTest, OneTransactionGivesTheSameResultAsTwo) {
    Project& p = *s_project;
    const auto& [name, first, second] = GetParam();
    change(p.doc, [&] { first(p); });
    // The messages of both transactions are joined in order, since the single transaction has to
    // report the same text in one go.
    std::string said = told();
    change(p.doc, [&] { second(p); });
    said += told();
    // The state has to be recorded before the undo, which takes both results away.
    const std::vector<std::string> inTwo = p.look();
    p.undo(2);
    // The comma operator runs the first call completely before the second, so the order is the
    // same as in the separate transactions.
    change(p.doc, [&] { first(p), second(p); });
    EXPECT_EQ(told(), said);
    EXPECT_EQ(p.look(), inTwo);
    // Leaves the shared building as it was found, for the next case.
    p.undo(1);
}

INSTANTIATE_TEST_SUITE_P(Calls, TwoCallsTest, testing::ValuesIn(kTwoCalls),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
