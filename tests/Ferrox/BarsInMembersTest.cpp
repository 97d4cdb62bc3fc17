// Bars go along with what they reinforce, and keep their cover.
#include "Ferrox/Rebar.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/BarFamily.h"

namespace {

// A beam from (0, 0, 8) to (10, 0, 8), 0.5 wide, that hangs 1 below its line; bars of 7 in it, below and above.
struct BarsInMembersTest : FramedHall {
    BarFamily family;
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    Rebar *lower = nullptr, *upper = nullptr;

    BarsInMembersTest() {
        family.draw(7, false);
        change([&] { loadFamily(&project, family.path); });
        lower = addBar(Trf::translation({1, 0.1, 7.1}));
        upper = addBar(Trf::translation({1, -0.1, 7.9}));
    }
    Rebar* addBar(const Trf& place) {
        Rebar* bar = nullptr;
        change([&] { bar = building.addBar("Hook", 0.05, place); });
        return bar;
    }
    static void expectStart(const Rebar* bar, const XYZ& at, const char* what) {
        const XYZ found = bar->getTrf().getOrigin();
        EXPECT_TRUE(vecAlmostEqual(found, at, 1e-6)) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
    }
};

TEST_F(BarsInMembersTest, BarsFollowTheirBeam) {
    Rebar* outside = addBar(Trf::translation({1, 0, 8.2}));
    move(beam, {0, 3, 0});
    expectStart(lower, {1, 3.1, 7.1}, "moved");
    expectStart(upper, {1, 2.9, 7.9}, "moved");
    expectStart(outside, {1, 0, 8.2}, "not in the beam");
    const FamilySymbol* deep = BeamFamily{.height = 2.0, .name = "Deep"}.load(&project);
    change([&] { EXPECT_EQ(beam->changeTypeIdInternal(deep->getId(), nullptr, false), Err_Success); });
    expectStart(lower, {1, 3.1, 6.1}, "as near to the underside as before");
    expectStart(upper, {1, 2.9, 7.9}, "as near to the top as before");
    change([&] {
        EXPECT_EQ(rotateElements(&project, {beam->getId()}, GLine({0, 3, 0}, {0, 3, 1}), M_PI / 2), Err_Success);
    });
    expectStart(lower, {-0.1, 4, 6.1}, "turned");
    EXPECT_TRUE(vecAlmostEqual(lower->getTrf().getX(), {0, 1, 0}));
    change([&] {
        EXPECT_EQ(
            transformElements(&project, {beam->getId(), lower->getId(), upper->getId()}, Trf::translation({1, 0, 0})),
            Err_Success);
    });
    expectStart(lower, {0.9, 4, 6.1}, "moved together");
}

TEST_F(BarsInMembersTest, BarsStayInAColumnAndSayWhenTheyDoNotFit) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {20, 0, 0});
    Trf upright;
    upright.setToRotation({0, 1, 0}, -M_PI / 2);
    const Rebar* bar = addBar(Trf::translation({20.4, 0.4, 0.5}) * upright);
    move(column, {1, 0, 0});
    expectStart(bar, {21.4, 0.4, 0.5}, "moved");
    const FamilySymbol* thick = ColumnFamily{2.0}.load(&project);
    change([&] { EXPECT_EQ(column->changeTypeIdInternal(thick->getId(), nullptr, false), Err_Success); });
    expectStart(bar, {21.9, 0.9, 0.5}, "thicker");
    project.getFailures()->clearShown();
    change([&] { EXPECT_EQ(roof->setElevation_(9), Err_Success); });
    expectStart(bar, {21.9, 0.9, 1}, "in the middle of its height");
    EXPECT_EQ(project.getFailures()->getShown().size(), 1u) << "a longer column needs a longer bar";
}

}  // namespace
