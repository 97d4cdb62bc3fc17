// Carpentry: beams rest on posts and rafters on plates, with braces between them.
#include "Instances/InstanceEnumerations.h"
#include "tests/FramingEnds/FramedHall.h"

namespace {

// Lengths are read from volumes: the members have a section of 0.5, so a cut or an extension at a
// post shows as a change of volume. The posts are 0.5 wide, so the way from a post's axis to its
// face makes a difference of 0.25 in length.
struct StackedMembersTest : FramedHall {
    FamilyInstance* lay(const XYZ& start, const XYZ& end) {
        // The underside is put on the drawn line, so that a member drawn at the height of a post's
        // top rests on it instead of running into it.
        FamilyInstance* member = drawLine(start, end);
        set(member, Z_JUSTIFICATION, ZJustification::Bottom);
        return member;
    }
    static void expectLength(const FamilyInstance* member, double length, const char* what) {
        EXPECT_NEAR(volumeOf(member), 0.5 * length, 1e-6) << what;
    }
};

TEST_F(StackedMembersTest, MembersRestingOnOthersKeepTheirFullLength) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    const FamilyInstance* first = drawColumn(post, {0, 0, 0});
    drawColumn(post, {10, 0, 0});
    const FamilyInstance* plate = lay({0, 0, 8}, {10, 0, 8});
    const FamilyInstance* joist = lay({0, 0, 9}, {0, 5, 9});
    // The rafter runs 3 across and 4 up, so it is 5 long like the joist, and one loop can check
    // both.
    const FamilyInstance* rafter = lay({4, 0, 9}, {4, 3, 13});
    join();
    for (const FamilyInstance* member : {joist, rafter})
        expectLength(member, 5, "on what carries it");
    expectLength(plate, 10, "on its posts");

    const auto setTop = [&](double offset) {
        const DoubleParameterValue value(offset);
        change([&] {
            auto* column = project.getElementAs<FamilyInstance>(first->getId());
            EXPECT_EQ(column->setParameterValue(FAMILY_TOP_LEVEL_OFFSET_PARAM, &value), Err_Success);
        });
    };
    setTop(0.5);
    // The plate ends at the face of the first post, 10 - 0.25. The second post keeps its height
    // and takes nothing away.
    expectLength(plate, 9.75, "a post reaches into it");
    setTop(0);
    expectLength(plate, 10, "and no more");
    set(plate, Z_JUSTIFICATION, ZJustification::Top);
    // With its top on the line, the plate lies beside both posts and loses 0.25 at each end.
    expectLength(plate, 9.5, "it hangs between the posts");
}

// The first one also covers the outer half of the post.
TEST_F(StackedMembersTest, PlatesMeetingOnAPostEndAtEachOther) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    for (const bool isJoinedBetween : {false, true}) {
        // The two rounds are 100 apart, so their members don't meet.
        const double x = isJoinedBetween ? 100 : 0;
        const FamilyInstance* corner = drawColumn(post, {x, 0, 0});
        const FamilyInstance* first = lay({x, 0, 8}, {x + 10, 0, 8});
        if (isJoinedBetween)
            join();
        const FamilyInstance* second = lay({x, 0, 8}, {x, 10, 8});
        join();
        const auto expectLengths = [&](const char* what, double ofFirst, double ofSecond) {
            SCOPED_TRACE(what);
            expectLength(first, ofFirst, "the first");
            expectLength(second, ofSecond, "the second");
        };
        // The first gains half a post, 10 + 0.25, and the second stops at its side, 10 - 0.25. A
        // join between the two must not change this.
        expectLengths("joined", 10.25, 9.75);
        set(corner, FAMILY_TOP_LEVEL_OFFSET_PARAM, 0.5);
        expectLengths("the post reaches into them", 9.75, 9.75);
        set(corner, FAMILY_TOP_LEVEL_OFFSET_PARAM, 0);
        expectLengths("and no more", 10.25, 9.75);
        for (const FamilyInstance* plate : {first, second})
            set(plate, Z_JUSTIFICATION, ZJustification::Top);
        expectLengths("both hang beside it", 9.75, 9.75);
        // The starts of both plates must go along to y = -1, so their link to the post has to
        // outlast the changes of height before.
        move(corner, {0, -1, 0});
        for (const FamilyInstance* plate : {first, second})
            expectEnd(plate, 0, {x, -1, 8}, "with their post");
    }
}

TEST_F(StackedMembersTest, PlatesJoinedLaterLeaveNoGapOnTheirPost) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    for (const int firstJoin : {1, 2, 3}) {
        const double x = 100 * firstJoin;
        drawColumn(post, {x, 0, 0});
        std::vector<const FamilyInstance*> plates;
        for (const XYZ& way : {XYZ(10, 0, 0), XYZ(0, 10, 0), XYZ(-10, 0, 0)}) {
            plates.push_back(lay({x, 0, 8}, XYZ(x, 0, 8) + way));
            // With 1, a join follows each plate; with 3, there is a single join when the three are
            // drawn.
            if (int(plates.size()) >= firstJoin)
                join();
        }
        double volume = 0;
        for (const FamilyInstance* plate : plates)
            volume += volumeOf(plate);
        // Three arms that end at the faces of the post, and one piece of 0.5 on top of it. The sum
        // reveals a gap or an overlap, whichever plate covers the post.
        EXPECT_NEAR(volume, 0.5 * (3 * 9.75 + 0.5), 1e-6) << "joined from plate " << firstJoin;
    }
}

TEST_F(StackedMembersTest, ABraceBetweenPostAndBeamKeepsItsSlope) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    drawColumn(post, {0, 0, 0});
    drawColumn(post, {10, 0, 0});
    drawLine({0, 0, 8}, {10, 0, 8});  // the line is at the top of the beam, but its section is drawn around the centre
    const FamilyInstance* brace = drawLine({0, 0, 5}, {2.5, 0, 7.5}, StructuralType::Brace);
    join();
    // Without this check, the two below would also pass for a brace that was not joined at all.
    EXPECT_TRUE(brace->getStructRef(0).isValid() && brace->getStructRef(1).isValid());
    expectEnd(brace, 0, {0, 0, 5}, "at the post");
    expectEnd(brace, 1, {2.5, 0, 7.5}, "at the beam");
}

}  // namespace
