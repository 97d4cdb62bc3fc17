// The records of joined elements in the steps that clean up the ends of members.
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinNeighbours.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriverSubstitution.h"
#include "Kernova/Curves/Joins.h"
#include "Pictal/GLine.h"
#include "tests/Positioning/FramingWorld.h"

namespace {

// Four beams fan out from (0, 0, 8), so end 0 of each lies at the common joint and end 1 is free.
// They are not joined yet; a test that needs joints makes them itself.
struct JoinRecordsTest : FramingWorld {
    Arr<FamilyInstance*> beams;

    JoinRecordsTest() : FramingWorld({.material = StructuralMaterialType::Concrete}) {
        // The far ends are (5, 0), (6, 3), (7, 6) and (8, 9) in plan, so no two beams run in the
        // same direction.
        for (int i = 0; i < 4; ++i)
            beams.push_back(draw(new GLine({0, 0, 8}, {5.0 + i, 3.0 * i, 8})));
    }
    // The end is not limited to 0 and 1: the tests also pass 2 and 3 for the sides of a beam, and
    // -1 for no particular end.
    EndInfo at(int beam, int end) const { return EndInfo(beams[beam]->getId(), end); }
    // Returns a copy, and an empty list where the end has no step, so a missing step shows up as a
    // failed comparison.
    static Arr<EndInfo> recordsOf(const Element* beam, int end) {
        const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(beam, end);
        return step ? step->getGeomJoined() : Arr<EndInfo>();
    }
};

TEST_F(JoinRecordsTest, JoinRecordsSurviveReopeningAndDeletion) {
    const Arr<EndInfo> all{at(1, 0), at(2, 0), at(3, 0)};
    change([&] {
        EXPECT_EQ(autoJoin(&project, true, {}), Err_Success);
        // The step was made by autoJoin just above, which is why adding another at the same end
        // must fail.
        ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStepForWrite(beams[0], 0);
        ASSERT_TRUE(step);
        EXPECT_FALSE(ConcreteJoinGStep::addConcreteJoinGStep(beams[0], 0));
        for (const EndInfo& info : all)
            step->addToGeomJoined(info);
        // The return value is the number of records after the call. A duplicate leaves it at 3.
        EXPECT_EQ(step->addToGeomJoined(all[0]), 3) << "it is there already";
    });
    EXPECT_TRUE(ConcreteJoinGStep::hasConcreteJoinGStep(beams[0], beams[3]->getId()));
    // The reopened document is a temporary that goes at the end of this statement. That is fine
    // because recordsOf returns its list by value.
    EXPECT_EQ(recordsOf(reopen()->getElement(beams[0]->getId()), 0), all) << "opened";

    // Nothing touches the step directly: deleting a beam must drop its record from the step of
    // another beam, and keep the order of the rest.
    change([&] { project.deleteElementAndChildren(beams[1]->getId()); });
    EXPECT_EQ(recordsOf(beams[0], 0), (Arr<EndInfo>{at(2, 0), at(3, 0)})) << "one is deleted";
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_EQ(recordsOf(beams[0], 0), all) << "undone";

    change([&] {
        ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStepForWrite(beams[0], 0);
        const ElementId own = beams[0]->getId(), second = beams[2]->getId(), third = beams[3]->getId();
        // The first entry says that at end 0 of beam 0, end 1 of beam 2 takes the place of end 0
        // of beam 1. The second concerns end 1 of beam 0, while the step read here is at end 0.
        // Beam 2 had a record already, and must end up with a single one.
        const Arr<Substitution> substitutions{{own, 0, beams[1]->getId(), 0, second, 1}, {own, 1, second, 0, third, 0}};
        StructJoinCleanup::updateJoinGStepsForSubstitution(beams[0], &substitutions);
        EXPECT_EQ(step->getGeomJoined(), (Arr<EndInfo>{at(2, 1), at(3, 0)})) << "another stands in its place";
        // Sides are numbered 2 and 3, and flipping swaps them, so the record (1, 2) becomes (1,
        // 3).
        step->addToGeomJoined(at(1, 2));
        step->flipSides(beams[1]->getId());
        EXPECT_TRUE(step->hasGeomJoined(at(1, 3)));
        EXPECT_TRUE(step->rmvGeomJoined(beams[2]->getId()));
        // Two records are left, so index 7 matches nothing. The index -1 stands for the whole
        // list: it succeeds once, and the second call finds nothing to remove.
        EXPECT_FALSE(step->rmvGeomJoined(7));
        EXPECT_TRUE(step->rmvGeomJoined(-1));
        EXPECT_FALSE(step->rmvGeomJoined(-1));
    });
}

TEST_F(JoinRecordsTest, RemovingAParentRecordRemovesItsChildren) {
    change([&] {
        EXPECT_TRUE(AdjustEndGStep::addAdjustEndGStep(beams[0], 1, true));
        AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(beams[0], 1);
        // The record with end -1 is the parent, and sits at index 0 for the rest of the test.
        EXPECT_EQ(step->addToGeomJoined(at(1, -1)), 1);
        step->addGeomJoinedForParent(beams[1]->getId(), {at(2, 0), at(3, 1)});
        // The second call replaces the children given by the first, so there are two and not four.
        // They read back in reverse order: (2, 1), (3, 0) comes out as (3, 0), (2, 1).
        step->addGeomJoinedForParent(beams[1]->getId(), {at(2, 1), at(3, 0)});
        Arr<EndInfo> children;
        step->getGeomJoinedForParent(beams[1]->getId(), &children);
        EXPECT_EQ(children, (Arr<EndInfo>{at(3, 0), at(2, 1)}));
        EXPECT_EQ(step->getGeomJoinedOffset(0), OffsetEndInfo::Unset);
        step->setGeomJoinedOffset(0, 0.25);
    });
    const Owner<ADocument> opened = reopen();
    const AdjustEndGStep* read = AdjustEndGStep::getAdjustEndGStep(opened->getElement(beams[0]->getId()), 1);
    ASSERT_TRUE(read);
    // The parent and its two children make 3.
    EXPECT_EQ(read->countGeomJoined(), 3);
    EXPECT_EQ(read->getGeomJoinedOffset(0), 0.25);
    EXPECT_TRUE(read->allowsAutomaticUpgrade());
    // Removing index 0, the parent, takes both children along, so the count drops from 3 to 0.
    change([&] { EXPECT_TRUE(AdjustEndGStep::getAdjustEndGStepForWrite(beams[0], 1)->rmvGeomJoined(0)); });
    EXPECT_EQ(AdjustEndGStep::getAdjustEndGStep(beams[0], 1)->countGeomJoined(), 0);
}

// Beams that start at one point, with the angle of each (in plan) to the first one.
TEST_F(JoinRecordsTest, NearestBeamsOnEachSideAreFoundAsNeighbours) {
    // The expected indices count from the first beam, which is 0. The first neighbour is the
    // nearest one clockwise, the second the nearest one counterclockwise; a single other beam is
    // both. A side is open when a gap exceeds 180 degrees: {100, 290} leaves gaps of 100, 190 and
    // 70, so it has one, while {180} leaves two of exactly 180 and has none.
    const struct {
        std::vector<double> degrees;
        int first, second;
        bool hasOpenSide;
    } rows[] = {
        {{90}, 1, 1, true},      {{90, 270}, 2, 1, false}, {{100, 290}, 2, 1, true},
        {{80, 150}, 2, 1, true}, {{180}, 1, 1, false},     {{120, 200, 300}, 3, 1, false},
    };
    for (const auto& row : rows) {
        Arr<EndInfo> joined;
        change([&] {
            // Round 0 draws the beam whose neighbours are sought, at angle 0, so a row of two
            // angles gives three beams.
            for (int i = 0; i <= static_cast<int>(row.degrees.size()); ++i) {
                const double angle = i == 0 ? 0.0 : row.degrees[i - 1] * M_PI / 180;
                // Beams of earlier rows stay in the project and start at the same point. They do
                // not disturb the result, since the search is given only the ends collected for
                // this row.
                FamilyInstance* beam = FamilyInstance::create(
                    &project, new GLine({50, 0, 8}, {50 + 9 * std::cos(angle), 9 * std::sin(angle), 8}), type->getId(),
                    StructuralType::Beam);
                project.addElement(beam);
                joined.push_back(EndInfo(beam->getId(), 0));
            }
        });
        int first = -1, second = -1;
        bool hasOpenSide = false;
        findJoinNeighbourIndices(project.getElementAs<FamilyInstance>(joined[0].getElementId()), joined, 0, &first,
                                 &second, &hasOpenSide);
        const std::string what = testing::PrintToString(row.degrees);
        EXPECT_EQ(first, row.first) << what;
        EXPECT_EQ(second, row.second) << what;
        EXPECT_EQ(hasOpenSide, row.hasOpenSide) << what;
    }
}

}  // namespace
