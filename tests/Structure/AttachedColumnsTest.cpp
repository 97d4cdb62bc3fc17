// Columns attached to roofs, floors, beams and planes. They are 1 x 1, between levels at 0 and 10.
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/Exceptions.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/ColumnJoinGStep.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/ProfileRoof.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/FailureRecorder.h"
#include "tests/support/OldDocument.h"

namespace {

using Cut = ColumnAttachmentCutStyle;
using By = ColumnAttachmentJustification;
// The two ends as plain ints, the type in which attach() takes them. InvalidAttachmentsAreRefused
// also relies on that type to pass an end of 2, which is neither.
constexpr int Base = FamInstBaseOrTop::Base, Top = FamInstBaseOrTop::Top;

// Fixture with one project, two layered types and one column under test. A test edits the building
// through expectAfter(), which compares the column with numbers worked out by hand and records
// them. TearDown() then replays the recorded states through undo, redo, saving and full
// regeneration. The helpers all work on the column member, so a test that creates its column in
// another way, or wants another one checked, must assign that member itself.
struct AttachedColumnsTest : ColumnProject {
    // Layered types of different thickness: 0.1 for roofs and 0.5 for floors and the ramp. The
    // expected numbers depend on the 0.5: a floor with its top at 10 has its underside at 9.5, and
    // its 10 x 10 outline gives a volume of 50.
    ElementId sheet, slab;
    // The column that attach() and stateOf() use. place() replaces it, so after several calls it
    // is the last one placed.
    FamilyInstance* column = nullptr;
    // Lowest and highest z of the column and its volume. As the section is 1 x 1, the volume
    // equals the average length, so it shows whether an end is cut at a slope or flat.
    struct State {
        double low, high, volume;
    };
    // Consecutive entries must be exactly one undo step apart, because TearDown() undoes one
    // transaction per entry. A test that changes the project outside expectAfter() after the first
    // entry has to add an entry itself or undo the change. What comes before the first entry is
    // never undone.
    std::vector<State> states;  // after each change

    AttachedColumnsTest() : ColumnProject(ColumnFamily(), 0, 10) {
        change([&] {
            sheet = building.draw(new BasicWallType(&project, 0.1, WallFunction::Exterior))->getId();
            slab = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        });
    }
    // Also makes the new column the one under test. Many tests call it inside an argument, as in
    // attach(floor, Top, (place({0, 0, 0}), By::Maximum)). That works because arguments are
    // evaluated before the body of attach() reads the column member.
    FamilyInstance* place(const XYZ& at) { return column = ColumnFamily::place(&building, type, at, base, top); }
    // The defaults give a column that is cut by its target, as long as the justification allows,
    // with no offset. The column must already exist.
    void attach(Element* target, int end, By::Enum by = By::Maximum, Cut::Enum cut = Cut::CutColumn,
                double offset = 0) {
        ColumnAttachment::addColumnAttachment(&project, column, target, end, cut, by, offset);
    }
    // A roof or ramp with its lower side along these points (x, z), from y = -5 to 5.
    ProfileRoof* addRoof(const std::vector<XYZ>& points, ElementId roofType) {
        auto* profile = building.draw(new Sketch(&project, building.addSketchPlane(building.addPlane(1, 0))->getId()));
        // Starts at 1 because a line needs the point before it: three points give the two slopes
        // of a ridge roof.
        for (size_t i = 1; i < points.size(); ++i)
            profile->addCurve(Owner<GCurve>(new GLine(points[i - 1], points[i])));
        return ProfileRoof::create(&project, roofType, profile, -5, 5);
    }
    // A 10 x 10 floor around the origin with its upper side at the given height, whatever its
    // level. The parameter hides the member of the same name here, while callers pass that member
    // as the level: addFloor(10, top).
    Floor* addFloor(double top, const Level* level) {
        const double z = level->getElevation();
        const std::vector<XYZ> corners{{-5, -5, z}, {5, -5, z}, {5, 5, z}, {-5, 5, z}};
        Floor* floor = Floor::create(&project, slab, building.addSketch(building.addSketchPlane(level), corners));
        // The sketch lies at the elevation of the level, so only the difference is set. A top of
        // 12 on the level at 0 gives 12, and a top of 10 on the level at 10 gives 0.
        floor->setHeightAboveLevel(top - z);
        return floor;
    }
    // Cuts a rectangle between two opposite corners. Only x and y of the corners count, as the
    // sketch is drawn at z = 0.
    Opening* openFloor(const Floor* floor, const XYZ& from, const XYZ& to) {
        const std::vector<XYZ> corners{{from.x, from.y, 0}, {to.x, from.y, 0}, {to.x, to.y, 0}, {from.x, to.y, 0}};
        return Opening::create(&project, floor->getId(),
                               building.addSketch(building.addSketchPlane(building.addPlane(2, 0)), corners));
    }

    // Looks the column up by its id, so that the same check works in the project and in a reopened
    // copy of it, where the element is another object.
    State stateOf(const ADocument& doc) const {
        const Element* same = doc.getElement(column->getId());
        const Reach reach = reachOf(same);
        // A column without geometry gives zeros, which fail against the expected heights instead
        // of comparing the limits of an empty range.
        return reach.isEmpty() ? State{} : State{reach.low, reach.high, Drawing::volumeOfAll(same)};
    }
    // One expectation for all three numbers, so a failure prints the whole state. The tolerance of
    // 1e-4 fits the expected values, which are rounded to four decimals.
    static void expectState(const State& found, const State& expected, const char* when) {
        EXPECT_TRUE(std::fabs(found.low - expected.low) < 1e-4 && std::fabs(found.high - expected.high) < 1e-4 &&
                    std::fabs(found.volume - expected.volume) < 1e-4)
            << when << ": from " << found.low << " to " << found.high << ", " << found.volume;
    }
    // Changes the building, then checks the extent and volume of the column.
    template <class Work>
    void expectAfter(const char* what, const State& expected, Work work) {
        // The state is recorded even if the check after it fails, so the list stays in step with
        // the undo stack.
        change(work);
        states.push_back(expected);
        expectState(stateOf(project), expected, what);
    }
    // Checks the same states after undo and redo, in the saved file, and after regenerating everything there.
    void TearDown() override {
        // Tests that never record a state do not get the undo, redo and file checks.
        if (states.empty())
            return;
        // The first state is where undoing stops, so three states mean two steps back and two
        // forward. The loop below starts at the state before the last, as the last was already
        // checked when it was recorded.
        const int steps = int(states.size()) - 1;
        for (int i = steps - 1; i >= 0 && project.getTransactions().undo(); --i)
            expectState(stateOf(project), states[i], "undone");
        // Starts at 1, because the undo loop ends with the project in state 0. Afterwards the
        // project is in its last state again, which is the one saved below.
        for (int i = 1; i <= steps && project.getTransactions().redo(); ++i)
            expectState(stateOf(project), states[i], "done again");
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        ASSERT_TRUE(opened);
        expectState(stateOf(*opened), states.back(), "reopened");
        // Touching everything forces a full computation. It must give the same column as the
        // step-by-step changes did, which catches results that depend on the order of earlier
        // edits or on stored geometry.
        EXPECT_EQ(World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); }), Err_Success);
        expectState(stateOf(*opened), states.back(), "computed anew");
    }
};

// The column is as long as the floor allows, so neither of them can be computed first.
TEST_F(AttachedColumnsTest, AFloorCanBeLockedToAColumnThatEndsAtIt) {
    // The floor limits the height of the column, and the locked dimension ties an edge of the
    // floor to the middle of the column. What is tested is that the change succeeds in spite of
    // this mutual dependency; no state is recorded.
    Floor* floor = nullptr;
    change([&] {
        floor = addFloor(10, top);
        place({4, 0, 0});
    });
    change([&] { attach(floor, Top); });
    GeomRef middle;
    column->convertPickToGeomRef(*column->getReferences(FamilyInstanceReferenceType::CenterLeftRight)[0], &middle);
    EXPECT_EQ(World::changeIn(&project,
                              [&] {
                                  // The edge is taken from the sketch of the floor, and the
                                  // constraint is created with the id of that sketch. Its segment
                                  // is locked in the same change.
                                  const auto* outline = asKindOf<VarSketch>(floor->getSketch());
                                  const GeomRef edge = Drawing::refTo(outline->getCurveElem(1));
                                  LinearConstraint::create(&project, {middle, edge}, {1, 0, 0}, {0, 0, 1},
                                                           outline->getId())
                                      ->setSegLocked(building.evaluator, 0, true);
                              }),
              Err_Success);
}

// The ridge is at x = 4 and z = 13, with slopes of 3 in 4. The column reaches from x = 3.5 to 4.5,
// where the roof is at 13 - 0.75 * 0.5 = 12.625.
TEST_F(AttachedColumnsTest, APostUnderARidgeFollowsTheRoof) {
    ProfileRoof* roof = nullptr;
    // Returns the work for one step. The first call creates roof, column and attachment; later
    // calls find the attachment and only change its justification, so the same attachment is
    // tested throughout.
    const auto attachBy = [&](By::Enum by) {
        return [&, by] {
            if (!roof)
                roof = addRoof({{0, 0, 10}, {4, 0, 13}, {8, 0, 10}}, sheet);
            if (!column)
                place({4, 0, 0});
            if (ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(column, Top))
                attachment->setJustification(by);
            else
                attach(roof, Top, by);
        };
    };
    // The column reaches the ridge and is cut along both slopes. Its average length is 13 - 0.75 *
    // 0.25 = 12.8125, which is the volume.
    expectAfter("as long as can be", {0, 13, 12.8125}, attachBy(By::Maximum));
    // The column stops at the lowest point of the roof above it, with a flat end, so height and
    // volume are both 12.625.
    expectAfter("as short as can be", {0, 12.625, 12.625}, attachBy(By::Minimum));
    expectAfter("long again", {0, 13, 12.8125}, attachBy(By::Maximum));
    // While the top is attached, the roof determines its height, so an offset of 2 from the level
    // must change nothing, whichever of the two parameters sets it.
    for (const ElementId offset : {FAMILY_TOP_LEVEL_OFFSET_PARAM, SCHEDULE_TOP_LEVEL_OFFSET_PARAM})
        expectAfter("with an offset from its level", {0, 13, 12.8125}, [&] {
            const DoubleParameterValue two(2);
            column->setParameterValue(offset, &two);
        });
    // Turned by 45 degrees and centred at x = 6, the column has a corner 0.7071 nearer to the
    // ridge, at x = 5.2929. The roof there is at 13 - 0.75 * 1.2929 = 12.0303, and at the centre
    // at 13 - 0.75 * 2 = 11.5, the average length.
    expectAfter("turned beside the ridge", {0, 12.0303, 11.5}, [&] {
        Trf turn;
        turn.setToRotationAtPoint({4, 0, 0}, {0, 0, 1}, M_PI / 4);
        // The right-hand transform applies first: the column turns about its own axis and then
        // moves. The other order gives the same place only if the centre of rotation moves too.
        transformElements(&project, {column->getId()}, Trf::translation({2, 0, 0}) * turn);
    });
    // The column keeps the height it had when the roof goes, but nothing cuts it any more, so the
    // volume rises from 11.5 to the full 12.0303.
    expectAfter("without the roof", {0, 12.0303, 12.0303}, [&] { project.deleteElementAndChildren(roof->getId()); });
}

// The roof is at z = 14 + 0.5 x. The upper end of the column line stays at x = 0 and moves
// straight up to 14, so the line changes its slope rather than being extended. Its length is the
// root of 3 * 3 + 14 * 14, or 14.3178, which is also the volume. The highest corner of the sloping
// end is at 14.2864.
TEST_F(AttachedColumnsTest, LeaningColumnEndsFlushWithTheRoof) {
    expectAfter("leaning", {0, 14.2864, 14.3178}, [&] {
        column = building.draw(
            FamilyInstance::create(&project, new GLine({-3, 0, 0}, {0, 0, 10}), type->getId(), StructuralType::Column));
        // This column is created from a line instead of by place(), so its levels are set here,
        // before it is attached.
        for (const int end : {Base, Top})
            column->setRefId(end, (end == Base ? base : top)->getId());
        attach(addRoof({{-10, 0, 9}, {10, 0, 19}}, sheet), Top, By::Tangent);
    });
    EXPECT_TRUE(vecAlmostEqual(column->getCurveDriver()->getCurve()->getEnd(1), {0, 0, 14}));
}

// The upper side of the ramp is at z = 1 + 0.25 x. Under the column, from x = 1.5 to 2.5, it rises
// from 1.375 to 1.625 and is 1.5 on average, which leaves a volume of 10 - 1.5 = 8.5.
TEST_F(AttachedColumnsTest, ColumnBaseFollowsARamp) {
    ProfileRoof* ramp = nullptr;
    expectAfter("as long as can be", {1.375, 10, 8.5}, [&] {
        // The thickness of 0.5 is measured at right angles to the slope of 1 in 4. Measured
        // vertically it is 0.5 * sqrt(1 + 0.25 * 0.25), about 0.5154, and the line is lowered by
        // that much to put the upper side at the round numbers.
        const double lower = 0.5 * std::sqrt(1 + 0.0625);  // the line is drawn at the bottom of the layers
        ramp = addRoof({{0, 0, 1 - lower}, {8, 0, 3 - lower}}, slab);
        attach(ramp, Base, (place({2, 0, 0}), By::Maximum));
    });
    // Now the flat base stands at the highest point of the ramp below it, so the volume is 10 -
    // 1.625 = 8.375.
    expectAfter("as short as can be", {1.625, 10, 8.375},
                [&] { ColumnAttachment::getColumnAttachment(column, Base)->setJustification(By::Minimum); });
    expectAfter("the ramp goes up", {2.625, 10, 7.375}, [&] { EXPECT_EQ(ramp->setHeightAboveLevel(1), Err_Success); });
}

TEST_F(AttachedColumnsTest, ColumnFollowsTheUndersideOfItsBeam) {
    // The underside is what counts, not the beam line. With the origin 1 above the bottom, a line
    // at 13 gives a column of 12; with the deeper type and its origin 2 above the bottom, a line
    // at 14 gives 12 again.
    const FamilySymbol* beamType = BeamFamily{.originAboveBottom = 1}.load(&project);
    const FamilySymbol* deepType = BeamFamily{.width = 1, .height = 2, .originAboveBottom = 2}.load(&project);
    ASSERT_TRUE(beamType && deepType);
    FamilyInstance* beam = nullptr;
    expectAfter("under the beam", {0, 12, 12}, [&] {
        beam = building.draw(FamilyInstance::create(&project, new GLine({-5, 0, 13}, {1, 0, 13}), beamType->getId(),
                                                    StructuralType::Beam));
        attach(beam, Top, (place({0, 0, 0}), By::Maximum));
    });
    // The beam is reshaped through its line instead of being moved as an element, so the column
    // has to follow changes of the curve too.
    expectAfter("the beam gets longer and goes up", {0, 13, 13}, [&] {
        beam->getCurveDriverForWrite()->setLineEnds(beam, {-5, 0, 14}, {5, 0, 14});
    });
    expectAfter("a deeper beam", {0, 12, 12}, [&] { Drawing::changeType(beam, deepType->getId()); });
}

// The beam rests on the top of the column, so its height may not determine that of the column as
// well. Attaching is refused with a failure message, not an exception, and the transaction still
// commits.
TEST_F(AttachedColumnsTest, ColumnCannotAttachToABeamItSupports) {
    const ElementId timber = BeamFamily().load(&project)->getId();
    change([&] { place({0, 0, 0}); });
    // The column is at the start of the first beam line and at the end of the second, so both ends
    // are tested. The second beam runs diagonally, as the first one stays in the project.
    for (const bool isDrawnFromColumn : {true, false}) {
        const XYZ on(0, 0, 10), beyond(8, isDrawnFromColumn ? 0 : 8, 10);
        FamilyInstance* beam = nullptr;
        change([&] {
            beam = building.draw(
                FamilyInstance::create(&project, isDrawnFromColumn ? new GLine(on, beyond) : new GLine(beyond, on),
                                       timber, StructuralType::Beam));
        });
        // The join has to exist before attaching, since it is the reason for the refusal.
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
        std::vector<FailureDefinitionId> told;
        // Uses its own transaction instead of change(), so that the recorder can collect the
        // failures posted until the commit.
        Transaction transaction({"AttachedColumnsTest", 0}, &project, "Attach");
        recordFailures(&transaction, &told);
        attach(beam, Top);
        EXPECT_EQ(transaction.commit(), Err_Success);
        EXPECT_EQ(told, std::vector{FamilyFailures::TryingToAttachWhenJoined});
        EXPECT_FALSE(ColumnAttachment::getColumnAttachment(column, Top));
    }
}

// With this cut style the column goes into the floor and the floor gets the hole. The offset
// counts from the underside: 9.5 + 1 = 10.5, which is 0.5 above the floor.
TEST_F(AttachedColumnsTest, ColumnPassesThroughTheFloorItCuts) {
    Floor* floor = nullptr;
    expectAfter("through the floor", {0, 10.5, 10.5}, [&] {
        floor = addFloor(10, top);
        attach(floor, Top, (place({0, 0, 0}), By::Midpoint), Cut::CutTarget, 1);
    });
    // A hole of 1 x 1 through the thickness of 0.5 is taken from the 50 of the whole floor.
    EXPECT_NEAR(Drawing::volumeOfAll(floor), 49.5, 1e-6);
    // At 0.25 the column ends inside the floor at 9.75 and cuts a pocket of 0.25. At 1 it goes
    // right through, and the hole cannot be deeper than the floor, hence the minimum with 0.5.
    for (const double offset : {0.25, 1.0}) {
        expectAfter("less far, and again", {0, 9.5 + offset, 9.5 + offset},
                    [&] { ColumnAttachment::getColumnAttachment(column, Top)->setAttachOffset(offset); });
        EXPECT_NEAR(Drawing::volumeOfAll(floor), 50 - std::min(offset, 0.5), 1e-6);
    }
    expectAfter("elsewhere", {0, 10.5, 10.5}, [&] { building.move(column, {2, 0, 0}); });
    // The volume is the same as before the move, so the old hole has closed and a single new one
    // was cut.
    EXPECT_NEAR(Drawing::volumeOfAll(floor), 49.5, 1e-6);
    EXPECT_FALSE(ColumnAttachment::getColumnAttachment(column, Top)->isDormant());
}

// The opening of 4 x 4 leaves no floor above the column. The attachment is kept but marked
// dormant, not deleted.
TEST_F(AttachedColumnsTest, ColumnAttachmentIsDormantInAFloorOpening) {
    Floor* floor = nullptr;
    change([&] {
        floor = addFloor(14, top);
        attach(floor, Top, (place({0, 0, 0}), By::Maximum));
    });
    expectHeights(column, 0, 13.5);
    change([&] { openFloor(floor, {-2, -2, 0}, {2, 2, 0}); });
    EXPECT_TRUE(ColumnAttachment::getColumnAttachment(column, Top)->isDormant());
}

// The regeneration steps form a ring: the floor depends on the beam that it is joined to, the beam on the columns at
// its ends, and the columns on the floor.
TEST_F(AttachedColumnsTest, ConcreteFloorBeamsAndColumnsJoinTogether) {
    const BeamFamily concrete{
        .width = 0.8, .height = 1.5, .originAboveBottom = 1.5, .material = StructuralMaterialType::Concrete};
    const ElementId beamType = concrete.load(&project)->getId();
    Floor* floor = nullptr;
    FamilyInstance* beam = nullptr;
    FamilyInstance* columns[2] = {};
    change([&] {
        floor = addFloor(10, top);
        // Places the columns at x = -4 and x = 4. The second one remains the column under test,
        // which the checks below rely on.
        for (const int i : {0, 1})
            columns[i] = place({8.0 * i - 4, 0, 0});
        beam = building.draw(
            FamilyInstance::create(&project, new GLine({-4, 0, 10}, {4, 0, 10}), beamType, StructuralType::Beam));
    });
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // Makes sure that the beam really is joined to the column under test; without that there would
    // be no ring to regenerate.
    ASSERT_EQ(beam->getStructRef(1), column->getId());
    expectAfter("under the floor", {0, 9.5, 9.5}, [&] {
        // The assignment inside the argument switches the column member before attach() reads it.
        // After the loop it is the column at x = 4 again.
        for (FamilyInstance* each : columns)
            attach(floor, Top, (column = each, By::Maximum));
    });
    expectAfter("joined", {0, 9.5, 9.5}, [&] { EXPECT_EQ(CleanPairGStep::addCleanPair(floor, beam), Err_Success); });
    // The first opening is above the other column and leaves this attachment active; the second is
    // above this column and makes it dormant. The last state is repeated because an opening is an
    // undo step of its own.
    for (const double at : {-4.0, 4.0}) {
        change([&] { openFloor(floor, {at - 0.9, -0.9, 0}, {at + 0.9, 0.9, 0}); });
        states.push_back(states.back());
        EXPECT_EQ(ColumnAttachment::getColumnAttachment(column, Top)->isDormant(), at > 0);
    }
    // Takes back the second opening, so that the column follows the floor again, and drops its
    // state to keep the list in step with the undo stack. The floor then rises to 12 and its
    // underside to 11.5.
    ASSERT_TRUE(project.getTransactions().undo());
    states.pop_back();
    expectAfter("a higher floor", {0, 11.5, 11.5}, [&] { floor->setHeightAboveLevel(2); });
}

// The height of 13 stays throughout; only the volume tells whether the roof cuts the column,
// 12.8125, or not, 13. It cuts when both are in the main model or both in the option, and not when
// only the roof is in the option.
TEST_F(AttachedColumnsTest, DesignOptionRoofDoesNotCutMainModelColumns) {
    DesignOption* option = nullptr;
    ProfileRoof* roof = nullptr;
    change([&] {
        option = building.draw(new DesignOptionSet(&project, "Roofs"))->addOption("Steep");
        roof = addRoof({{0, 0, 10}, {4, 0, 13}, {8, 0, 10}}, sheet);
        attach(roof, Top, (place({4, 0, 0}), By::Maximum));
    });
    // Nothing is changed here. It records the starting state, which undo must return to.
    expectAfter("under the roof", {0, 13, 12.8125}, [] {});
    expectAfter("beside the option", {0, 13, 13}, [&] { roof->setDesignOptionId(option->getId()); });
    expectAfter("in the option", {0, 13, 12.8125}, [&] { column->setDesignOptionId(option->getId()); });
    expectAfter("out of it", {0, 13, 13}, [&] { column->setDesignOptionId(ElementId()); });
    expectAfter("under the roof again", {0, 13, 12.8125}, [&] { roof->setDesignOptionId(ElementId()); });
}

// At -9.5 from its level the floor has its top at 0.5 and its underside at 0, exactly at the base
// of the column, so no height is left.
TEST_F(AttachedColumnsTest, ColumnLeftWithoutHeightIsDetached) {
    Floor* floor = nullptr;
    expectAfter("under the floor", {0, 9.5, 9.5}, [&] {
        floor = addFloor(10, top);
        attach(floor, Top, (place({0, 0, 0}), By::Maximum));
    });
    const auto lower = [&] { floor->setHeightAboveLevel(-9.5); };
    // The same change is made twice. It fails at first and leaves the attachment alone; with the
    // last argument set it succeeds, at the price of the attachment. The column keeps its last
    // height of 9.5.
    EXPECT_NE(World::changeIn(&project, lower), Err_Success);
    EXPECT_EQ(project.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(World::changeIn(&project, lower, true), Err_Success);
    EXPECT_FALSE(ColumnAttachment::getColumnAttachment(column, Top));
    expectState(stateOf(project), {0, 9.5, 9.5}, "detached");
    // The change was made without expectAfter(), so its state is added here for TearDown().
    states.push_back({0, 9.5, 9.5});
}

// The copy is between the next two floors, and follows the upper one.
TEST_F(AttachedColumnsTest, PastedColumnAttachesToTheFloorOfItsStorey) {
    Level* roof = nullptr;
    Floor* upper = nullptr;
    change([&] {
        roof = building.addLevel(20);
        attach(addFloor(10, top), Top, (place({0, 0, 0}), By::Maximum));
        upper = addFloor(20, roof);
    });
    expectState(stateOf(project), {0, 9.5, 9.5}, "the original");
    ASSERT_EQ(copyToClipboard(&project, nullptr, {column->getId()}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.levelId = roof->getId();
    change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    // From here on the copy is the column under test. The variable is cleared first, so that the
    // assertion fails if nothing suitable was pasted, instead of checking the original.
    column = nullptr;
    for (const ElementId id : pasted)
        if (auto* copy = project.getElementAs<FamilyInstance>(id))
            column = copy;
    ASSERT_TRUE(column);
    expectState(stateOf(project), {10, 19.5, 9.5}, "the copy");
    // First recorded state, so undo goes back as far as the pasted copy and not to a time when it
    // did not exist.
    states.push_back({10, 19.5, 9.5});
    expectAfter("the upper floor goes up", {10, 20.5, 10.5}, [&] { upper->setHeightAboveLevel(1); });
}

// The sill defines the bottom of the frame. Without it, the post would hang from the selected level.
TEST_F(AttachedColumnsTest, PastedFrameStandsOnTheSelectedLevel) {
    const FamilySymbol* timber = BeamFamily().load(&project);
    Arr<ElementId> frame;
    change([&] {
        building.addLevel(20);
        const Instance* sill = building.placeAlong(timber, {-5, 0, 0}, {5, 0, 0});
        ASSERT_TRUE(sill);
        frame = {place({0, 0, 0})->getId(), sill->getId()};
    });
    ASSERT_EQ(copyToClipboard(&project, nullptr, frame), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.levelId = top->getId();
    change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    int count = 0;
    for (const ElementId id : pasted)
        if (auto* copy = project.getElementAs<FamilyInstance>(id)) {
            // The post stands on the selected level at 10 and reaches 20. The sill lies below its
            // line, from 9 to 10, as it did below 0 in the original.
            const Reach reach = reachOf(copy);
            const bool isPost = isStructuralColumn(copy);
            EXPECT_NEAR(reach.low, isPost ? 10 : 9, 1e-6);
            EXPECT_NEAR(reach.high, isPost ? 20 : 10, 1e-6);
            ++count;
        }
    // The checks in the loop prove nothing if an element is absent, so the number of pasted
    // instances is checked too.
    EXPECT_EQ(count, 2);
}

// The lower side of the roof is at z = 12 + 0.1 x.
TEST_F(AttachedColumnsTest, ColumnFollowsATransformedPitchedRoof) {
    ProfileRoof* roof = nullptr;
    // Midpoint puts the top at the height of the roof above the axis, 12. On the side where the
    // roof is lower it still cuts off a wedge of 0.5 * 0.5 * 0.05 = 0.0125.
    expectAfter("under the roof", {0, 12, 11.9875}, [&] {
        roof = addRoof({{-20, 0, 10}, {20, 0, 14}}, sheet);
        attach(roof, Top, (place({0, 0, 0}), By::Midpoint));
    });
    // Moved by 3 along x and 2 up, the roof is at 12 - 0.3 + 2 = 13.7 above the axis. The move
    // along y leaves the column covered.
    expectAfter("aside and up", {0, 13.7, 13.6875}, [&] {
        EXPECT_EQ(transformElements(&project, {roof->getId()}, Trf::translation({3, 4, 2})), Err_Success);
    });
    // Mirroring at x = 1 brings the point that was at x = 2 above the axis, which is 0.2 higher on
    // this slope: 13.9. The wedge is on the other side now but just as large.
    expectAfter("mirrored", {0, 13.9, 13.8875}, [&] {
        EXPECT_EQ(mirrorElements(&project, {roof->getId()}, Plane({1, 0, 0}, {1, 0, 0})), Err_Success);
    });
    // The copied roof must be an exact shifted image of the transformed one, so the boxes are
    // compared by both corners.
    Outline box, copied;
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        ASSERT_EQ(copyElementsInPlace(&project, nullptr, {roof->getId()}, &copies), Err_Success);
        EXPECT_EQ(transformElements(&project, {copies.at(roof->getId())}, Trf::translation({1, 20, 5})), Err_Success);
    });
    ASSERT_TRUE(roof->getBBox(&box) && project.getElement(copies.at(roof->getId()))->getBBox(&copied));
    EXPECT_TRUE(vecAlmostEqual(copied.getMin(), box.getMin() + XYZ(1, 20, 5), 1e-6));
    EXPECT_TRUE(vecAlmostEqual(copied.getMax(), box.getMax() + XYZ(1, 20, 5), 1e-6));
    // The copy is not a recorded state, so it has to be undone before TearDown() counts the steps.
    ASSERT_TRUE(project.getTransactions().undo());
}

// The column is copied without its roof. Pasting must not move or change that roof, which shows in
// the original column keeping its height and its sloping cut.
TEST_F(AttachedColumnsTest, PastingAColumnLeavesTheOriginalRoofInPlace) {
    expectAfter("under the roof", {0, 12, 11.9875}, [&] {
        attach(addRoof({{-20, 0, 10}, {20, 0, 14}}, sheet), Top, (place({0, 0, 0}), By::Midpoint));
    });
    ASSERT_EQ(copyToClipboard(&project, nullptr, {column->getId()}), Err_Success);
    PasteOptions options;
    options.trf = Trf::translation({0, 2, 3});
    expectAfter("a copy higher up", {0, 12, 11.9875},
                [&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, nullptr), Err_Success); });
    // A project with only two levels and no roof: pasting has to succeed even where there is
    // nothing to attach to.
    ADocument other;
    EXPECT_EQ(World::changeIn(&other,
                              [&] {
                                  initStyleSettings(&other, UnitSystem::Metric);
                                  Drawing(&other).addLevel(0);
                                  Drawing(&other).addLevel(10);
                                  EXPECT_EQ(pasteFromClipboard(&other, nullptr, options, nullptr), Err_Success);
                              }),
              Err_Success);
    clearClipboards();
}

TEST_F(AttachedColumnsTest, PastedColumnReachesTheRoofOfAnotherProject) {
    // A second fixture used as a plain object, for its project and helpers. The empty body is
    // needed because the test framework declares it pure virtual. The framework does not run this
    // object, so its TearDown() is not called.
    struct Other : AttachedColumnsTest {
        void TestBody() override {}
    };
    change([&] {
        place({0, 0, 0});
        attach(addRoof({{-9, 0, 12}, {9, 0, 12}}, sheet), Top);
    });
    ASSERT_EQ(copyToClipboard(&project, nullptr, {column->getId()}), Err_Success);
    // One roof is lower and one higher than the original at 12, so a copy that just kept its old
    // height would fail both times.
    for (const double height : {11.0, 13.0}) {
        Other other;
        other.change([&] { other.addRoof({{-9, 0, height}, {9, 0, height}}, other.sheet); });
        Arr<ElementId> pasted;
        other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.project, nullptr, {}, &pasted), Err_Success); });
        const FamilyInstance* copy = nullptr;
        for (const ElementId id : pasted)
            copy = copy ? copy : other.project.getElementAs<FamilyInstance>(id);
        ASSERT_TRUE(copy);
        EXPECT_NEAR(reachOf(copy).high, height, 1e-6);
    }
    clearClipboards();
}

// Each part keeps the attachment at its outer end.
TEST_F(AttachedColumnsTest, OnlyTheUpperPartOfASplitColumnFollowsTheRoof) {
    ProfileRoof* roof = nullptr;
    ElementId rest;
    expectAfter("whole", {0, 12, 11.9875}, [&] {
        roof = addRoof({{-20, 0, 10}, {20, 0, 14}}, sheet);
        attach(roof, Top, (place({0, 0, 0}), By::Midpoint));
    });
    // Here the original element becomes the lower part and the new one, returned in rest, the
    // upper part. Undoing this step must make the column whole again, 12 high.
    expectAfter("the lower part", {0, 5, 5}, [&] {
        EXPECT_EQ(SplitHelper::createHelper(column)->splitElem(&project, {0, 0, 5}, {0, 1, 0}, 0.2, nullptr, &rest),
                  Err_Success);
    });
    expectHeights(project.getElementAs<FamilyInstance>(rest), 5, 12);
    // Raising the roof by 1 moves only the upper part, to 13; the lower one ends at the split
    // whatever the roof does.
    expectAfter("it stays", {0, 5, 5}, [&] { EXPECT_EQ(roof->setHeightAboveLevel(1), Err_Success); });
    expectHeights(project.getElementAs<FamilyInstance>(rest), 5, 13);
}

// The offset of -1 puts the top at 11, clear of the roof, which is at 11.95 or higher above the
// column. The end is therefore flat and the volume 11.
TEST_F(AttachedColumnsTest, AttachedColumnCannotBeTurnedUpsideDown) {
    expectAfter("below the roof", {0, 11, 11}, [&] {
        ProfileRoof* roof = addRoof({{-20, 0, 10}, {20, 0, 14}}, sheet);
        attach(roof, Top, (place({0, 0, 0}), By::Midpoint), Cut::CutColumn, -1);
    });
    // Above the attached top at 11, so the base would pass it. The change must be refused as a
    // whole, leaving the column as it was.
    const DoubleParameterValue above(11.5);
    EXPECT_NE(World::changeIn(&project, [&] { column->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &above); }),
              Err_Success);
    expectState(stateOf(project), {0, 11, 11}, "refused");
    // No justification has this value. The call reports an error and the surrounding change still
    // succeeds.
    const IntegerParameterValue unknown(17);
    change([&] {
        EXPECT_EQ(column->setParameterValue(COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM, &unknown), Err_InvalidInput);
    });
}

TEST_F(AttachedColumnsTest, ColumnBetweenTwoFloorsFollowsBoth) {
    Floor *lower = nullptr, *upper = nullptr;
    // Sets the height of both floors above their own levels; it does not add to the present
    // height. With 12 the column runs from 12 to 22 - 0.5 = 21.5.
    const auto raise = [&](double by) {
        lower->setHeightAboveLevel(by);
        upper->setHeightAboveLevel(by);
    };
    expectAfter("between them", {0, 9.5, 9.5}, [&] {
        place({0, 0, 0});
        attach(lower = addFloor(0, base), Base);
        attach(upper = addFloor(10, top), Top);
    });
    // The new base at 12 is above the old top at 9.5. Moving one end at a time would turn the
    // column upside down in between, so both must be known before the length is judged. The next
    // step does the same downwards: the new top is at the old base.
    expectAfter("further up than it is high", {12, 21.5, 9.5}, [&] { raise(12); });
    expectAfter("as far down as it is high", {2.5, 12, 9.5}, [&] { raise(2.5); });
    // Levels and floors change together. The attachments still determine both ends: 12.5 and 10 +
    // 12.5 - 0.5 = 22.
    expectAfter("between higher levels", {12.5, 22, 9.5}, [&] {
        const ElementId next = building.addLevel(20)->getId();
        column->setRefIds({top->getId(), next});
        raise(12.5);
    });
    // Here only the lower floor moves, to 25, above the top at 22, so this time the column really
    // would be upside down.
    EXPECT_NE(World::changeIn(&project, [&] { lower->setHeightAboveLevel(25); }), Err_Success);
    EXPECT_STREQ(project.getFailures()->getRefusal().c_str(),
                 "The attachment would put the base of the column above its top.");
}

TEST_F(AttachedColumnsTest, FreeColumnCannotBeTurnedUpsideDown) {
    expectAfter("upright", {0, 10, 10}, [&] { place({0, 0, 0}); });
    const DoubleParameterValue above(11);
    EXPECT_NE(World::changeIn(&project, [&] { column->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &above); }),
              Err_Success);
    expectState(stateOf(project), {0, 10, 10}, "by its offset");
    // The refusal above left a message. It is cleared so that the count below covers only the
    // change of the level.
    project.getFailures()->clearShown();
    // Unlike the offset, moving the level goes through and reports one failure. It is undone so
    // that it does not come between two recorded states.
    change([&] { base->setElevation_(12); });
    EXPECT_EQ(project.getFailures()->getShown().size(), 1u) << "by its level";
    ASSERT_TRUE(project.getTransactions().undo());
    // Moving the base level to 12 is fine if the upper level moves in the same change; the column
    // is judged by the final elevations.
    expectAfter("a storey higher, with both levels", {12, 22, 10}, [&] {
        base->setElevation_(12);
        top->setElevation_(22);
    });
}

// The column starts half an inch above the line of the beam.
TEST_F(AttachedColumnsTest, LeaningColumnStandsOnABeamEnd) {
    const FamilySymbol* beamType = BeamFamily{.originAboveBottom = 0.5}.load(&project);
    // The line rises by 10 and leans by 1, so its length and the volume are the root of 101, or
    // 10.0499.
    expectAfter("leaning", {10, 20, 10.0499}, [&] {
        const Level* upper = building.addLevel(20);
        building.draw(FamilyInstance::create(&project, new GLine({0, 0, 10}, {5, 0, 10}), beamType->getId(),
                                             StructuralType::Beam));
        column = building.draw(
            FamilyInstance::create(&project, new GLine({0, 0, 10}, {0, 1, 20}), type->getId(), StructuralType::Column));
        column->setRefId(0, top->getId());
        column->setRefId(1, upper->getId());
    });
    // Half an inch is 1/24 of a foot. The column loses that part of its height at the base, and
    // its length shrinks in proportion: 10.0499 * (1 - 1 / 240) = 10.0080.
    expectAfter("joined", {10 + 1.0 / 24, 20, 10.0080}, [&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
}

// The column is under the second part.
TEST_F(AttachedColumnsTest, ColumnStaysUnderItsPartOfASplitBeam) {
    const FamilySymbol* beamType = BeamFamily{.originAboveBottom = 1}.load(&project);
    FamilyInstance* beam = nullptr;
    ElementId rest;
    expectAfter("under the beam", {0, 11, 11}, [&] {
        beam = building.draw(FamilyInstance::create(&project, new GLine({-5, 0, 12}, {5, 0, 12}), beamType->getId(),
                                                    StructuralType::Beam));
        attach(beam, Top, (place({3, 0, 0}), By::Maximum));
    });
    // The beam is split at x = 0 and the column is at x = 3. The height must not change, although
    // the part above the column is now a different element.
    expectAfter("the beam is split", {0, 11, 11}, [&] {
        EXPECT_EQ(SplitHelper::createHelper(beam)->splitElem(&project, {0, 0, 12}, {0, 0, -1}, 0.2, nullptr, &rest),
                  Err_Success);
    });
    expectAfter("its part goes up", {0, 12, 12}, [&] {
        EXPECT_EQ(transformElements(&project, {rest, beam->getId()}, Trf::translation({0, 0, 1})), Err_Success);
    });
}

// The volume of the floor counts the holes, 0.5 for each column that goes through. Copying and
// arraying must carry over the attachment together with its cut.
TEST_F(AttachedColumnsTest, CopiedColumnsAlsoCutTheFloor) {
    Floor* floor = nullptr;
    change([&] {
        floor = addFloor(10, top);
        attach(floor, Top, (place({-3, 0, 0}), By::Midpoint), Cut::CutTarget, 1);
    });
    EXPECT_NEAR(Drawing::volumeOfAll(floor), 49.5, 1e-6);
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        EXPECT_EQ(copyElementsInPlace(&project, nullptr, {column->getId()}, &copies), Err_Success);
        // The copy is made in the place of the original, where both would share one hole. Moving
        // it by 3 separates them, and the floor drops from 49.5 to 49.
        EXPECT_EQ(transformElements(&project, {copies.at(column->getId())}, Trf::translation({3, 0, 0})), Err_Success);
    });
    EXPECT_NEAR(Drawing::volumeOfAll(floor), 49, 1e-6);
    // Two members, of which the original is the first, so one more hole is added, clear of the
    // other two.
    change([&] { BaseArray::create(&project, {column->getId()}, Trf::translation({0, 3, 0}), 2); });
    EXPECT_NEAR(Drawing::volumeOfAll(floor), 48.5, 1e-6);
}

// A single one could not be attached again.
TEST_F(AttachedColumnsTest, ColumnsOfARowAreDetachedTogether) {
    const BaseArray* row = nullptr;
    change([&] { attach(addFloor(10, top), Top, (place({-3, 0, 0}), By::Maximum)); });
    change([&] { row = BaseArray::create(&project, {column->getId()}, Trf::translation({0, 3, 0}), 2); });
    // Looks the second member up anew at each call, so no pointer is kept across the changes to
    // the row.
    const auto getCopy = [&] { return project.getElementAs<FamilyInstance>(row->getMember(1)[0]); };
    EXPECT_NE(World::changeIn(&project, [&] { getCopy()->detachColumn(FamInstBaseOrTop::Top); }), Err_Success);
    EXPECT_TRUE(getCopy()->topIsAttached(false));
    // Detaching the original is accepted and reaches the copy as well, as the last check shows.
    change([&] { EXPECT_EQ(column->detachColumn(FamInstBaseOrTop::Top), Err_Success); });
    EXPECT_FALSE(getCopy()->topIsAttached(false));
}

// Invalid calls are rejected before anything changes. The first problem is reported.
TEST_F(AttachedColumnsTest, InvalidAttachmentsAreRefused) {
    Floor *floor = nullptr, *other = nullptr;
    RefPlane *upright = nullptr, *steep = nullptr;
    change([&] {
        floor = addFloor(10, top);
        other = addFloor(0, base);
        upright = building.addPlane(0, 3);
        // Its normal is tilted by 0.002, so the plane is very steep but not vertical. This is the
        // counterpart of the upright plane, which is refused.
        steep = building.draw(new RefPlane(&project, ElementId(), Plane(XYZ(1, 0, 0.002).unit(), {0, 0, 0})));
        attach(floor, Top, (place({0, 0, 0}), By::Maximum));
    });
    // Returns the name of the argument that was refused, or an empty string if the call was
    // accepted. Cut style and justification come in as ints so that values outside the enums can
    // be passed.
    const auto refusal = [&](FamilyInstance* one, Element* target, int end, int cut, int by,
                             double offset) -> std::string {
        try {
            ColumnAttachment::addColumnAttachment(&project, one, target, end, Cut::Enum(cut), By::Enum(by), offset);
        } catch (const ArgumentException& exception) {
            return exception.getParameterName().c_str();
        }
        return "";
    };
    // Most of these calls have several invalid arguments, and the expected name shows which is
    // checked first. From line to line the argument reported before is corrected, so the next one
    // comes to light.
    EXPECT_EQ(refusal(column, nullptr, 0, 3, 0, 0), "target");
    EXPECT_EQ(refusal(column, other, 2, 3, 4, 0), "cutColumnStyle");
    EXPECT_EQ(refusal(column, other, 2, 0, 4, 0), "justification");
    EXPECT_EQ(refusal(column, upright, 2, 0, 0, 0), "target");
    EXPECT_EQ(refusal(column, other, 2, 0, 0, 30001), "baseOrTop");
    EXPECT_EQ(refusal(column, other, Base, 0, 0, 30001), "attachOffset");
    // From here on the arguments are valid by themselves and conflict with the existing
    // attachment: the top is already attached to the first floor, and that floor may not hold the
    // base as well.
    EXPECT_EQ(refusal(column, other, Top, 0, 0, 0), "baseOrTop") << "something else holds it";
    EXPECT_EQ(refusal(column, floor, Base, 0, 0, 0), "target") << "it holds the other end";
    EXPECT_TRUE(ColumnAttachment::isValidTarget(column, steep));
    // None of the refused calls may have left an attachment behind at the free end.
    EXPECT_FALSE(ColumnAttachment::getColumnAttachment(column, Base));
}

// Older projects stored the attachment in a step of the column.
TEST_F(AttachedColumnsTest, OldColumnsStayAttached) {
    Floor* floor = nullptr;
    change([&] {
        // The underside is at 12 - 0.5 = 11.5, and the offset of 0.5 takes the column up to 12.
        floor = addFloor(12, base);
        attach(floor, Top, (place({0, 0, 0}), By::Minimum), Cut::CutColumn, 0.5);
    });
    {
        // Within this scope the project is rewritten into the old form by hand: a step with the
        // same data replaces the attachment. Regeneration must not run in between.
        const ADocument::LoadingScope nothingRegenerates(&project);
        const ColumnAttachment* today = ColumnAttachment::getColumnAttachment(column, Top);
        ColumnJoinGStep::Data data{
            .origin = column->getTrf().getOrigin(), .xVec = column->getTrf().getX(), .offset = 0.5};
        column->getComputedSymbol()->getBBox(&data.boxMin, &data.boxMax);
        column->getGeomStepsForWrite().addGStep(Owner<GeomStep>(new ColumnJoinGStep(column, floor->getId(), data)));
        // Comes last, once the step that takes the place of the attachment has been added.
        column->removeCell(today);
    }
    OldDocument old(project, 2171);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    expectState(stateOf(*opened), {0, 12, 12}, "opened");
    const auto* same = opened->getElementAs<FamilyInstance>(column->getId());
    // Opening has turned the step back into an attachment, with the same offset.
    ASSERT_TRUE(ColumnAttachment::getColumnAttachment(same, Top));
    EXPECT_EQ(ColumnAttachment::getColumnAttachment(same, Top)->getAttachOffset(), 0.5);
    EXPECT_EQ(World::changeIn(opened, [&] { opened->getElementAs<Floor>(floor->getId())->setHeightAboveLevel(14); }),
              Err_Success);
    // The check of the height alone could pass with stale geometry. Raising the floor to 14 shows
    // that the converted attachment works: 13.5 + 0.5 = 14.
    expectState(stateOf(*opened), {0, 14, 14}, "the floor has risen");
    EXPECT_TRUE(opened->getTransactions().undo());
    old.expectDone();
}

}  // namespace
