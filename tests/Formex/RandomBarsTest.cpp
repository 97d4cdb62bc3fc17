// Bends and moves random bars. The expected volume is calculated without the solid model: the length of every slice is
// that of its centroid's path.
#include "Formex/GeometryBender.h"
#include "Formex/GeometryData.h"
#include "Formex/SolidQueries.h"
#include "Formex/TrfRange.h"
#include "Samples.h"

#include <random>

namespace {
// The sequence of draws follows from the seed alone, so a failing seed can be run again with the
// same bar.
class Dice {
public:
    explicit Dice(unsigned seed) : m_random(seed) {}
    // Both ends can occur, since the largest value of the generator divided by itself is 1. Casts
    // to int therefore stay just below the next whole number: int(number(0, 5.99)) gives 0 to 5.
    double number(double from, double to) { return from + (to - from) * (m_random() / double(m_random.max())); }
    bool yesOrNo() { return number(0, 1) < 0.5; }
    Trf place(double reach) {
        Trf turn;
        EXPECT_EQ(turn.setToRotation({number(-1, 1), number(-1, 1), number(-1, 1)}, number(0, 3)), 0);
        return Trf::translation({number(-reach, reach), number(-reach, reach), number(-reach, reach)}) * turn;
    }

private:
    std::mt19937 m_random;
};

// A prism along z, extruded from either its section or its side view. In both cases, the section is a rectangle with
// gaps: bores along the whole length, or notches and windows at certain heights.
struct Bar {
    // Spans from..to in z and x0..x1 in x, and runs through the whole depth in y. An x0 of exactly
    // -width or an x1 of exactly width marks a notch that is open on that side.
    struct Gap {
        double from, to, x0, x1;
    };
    // Width and depth are half sizes, height is the full one. A bore of 0 means there is none. The
    // constructor draws them in the order of this declaration.
    double width, depth, height, bore = 0;
    bool isRound = false;  // semicircular ends of the section
    std::vector<Gap> gaps;

    explicit Bar(Dice& dice) : width(dice.number(0.5, 1)), depth(dice.number(1, 2)), height(dice.number(6, 12)) {
        const int count = int(dice.number(0, 5.99));
        if (count == 0) {
            bore = dice.number(0.05, 0.4);
            isRound = dice.yesOrNo();
        }
        for (int i = 0; i < count; ++i) {
            // Every gap stays inside its own share of the height, so gaps are sorted, never meet
            // and leave both ends whole. With height 12 and count 3, gap 1 starts between 4.4 and
            // 5.6 and ends by 7.6, before the next share begins at 8.
            const double room = height / count, from = (i + dice.number(0.1, 0.4)) * room;
            const double x0 = dice.number(-0.4, 0.1), x1 = dice.number(0.2, 0.45);
            const int kind = int(dice.number(0, 2.99));  // a notch on one side, on the other side, or a window
            gaps.push_back(
                {from, from + dice.number(0.1, 0.5) * room, kind == 0 ? -width : x0, kind == 1 ? width : x1});
        }
    }

    Owner<Geometry> make(GeomGenerator* generator = nullptr) const {
        Owner<Geometry> solid(new Geometry);
        solid->setGenerator(generator);
        if (bore > 0) {
            EXPECT_EQ(extrudeLoops(
                          solid.get(),
                          loops(isRound ? racetrack() : rectangle(-width, -depth, width, depth), circle({}, bore, 20)),
                          {0, 0, 1}, 0, height),
                      0);
            return solid;
        }
        // The outline climbs the right side in "up" and comes back down the left side in "down",
        // which starts at the top corner.
        std::vector<XYZ> up{{width, 0, 0}}, down{{-width, 0, height}};
        OwnerArr<CurveLoop> sideView;
        for (const Gap& gap : gaps) {
            const double edge = gap.x1 == width ? gap.x0 : gap.x1;
            const std::vector<XYZ> corners{{gap.x0 == -width ? -width : width, 0, gap.from},
                                           {edge, 0, gap.from},
                                           {edge, 0, gap.to},
                                           {gap.x0 == -width ? -width : width, 0, gap.to}};
            // Gaps come from bottom to top. Right notches can be appended, but the left side is
            // walked downwards, so each higher notch goes directly behind the top corner with its
            // own corners reversed.
            if (gap.x1 == width)
                up.insert(up.end(), corners.begin(), corners.end());
            else if (gap.x0 == -width)
                down.insert(down.begin() + 1, corners.rbegin(), corners.rend());
            else
                sideView.append(makePolygon(
                    {{gap.x0, 0, gap.from}, {gap.x1, 0, gap.from}, {gap.x1, 0, gap.to}, {gap.x0, 0, gap.to}},
                    100 + 4 * sideView.size()));
        }
        up.push_back({width, 0, height});
        up.insert(up.end(), down.begin(), down.end());
        up.push_back({-width, 0, 0});
        sideView.append(makePolygon(Arr<XYZ>(up.begin(), up.end()), 11));
        EXPECT_EQ(extrudeLoops(solid.get(), sideView, {0, 1, 0}, -depth, depth), 0);
        return solid;
    }

    // Runs anticlockwise, each curve starting where the last one ended. The semicircles have the
    // radius width and stand out beyond depth, which adds pi * width * width to the rectangle.
    Owner<CurveLoop> racetrack() const {
        Owner<CurveLoop> loop(new CurveLoop);
        loop->append(GLine({width, -depth, 0}, {width, depth, 0}).copy());
        loop->append(GArc({0, depth, 0}, {1, 0, 0}, {0, 1, 0}, width, 0, pi).copy());
        loop->append(GLine({-width, depth, 0}, {-width, -depth, 0}).copy());
        loop->append(GArc({0, -depth, 0}, {-1, 0, 0}, {0, -1, 0}, width, 0, pi).copy());
        for (int i = 0; i < 4; ++i)
            loop->getCurve(i)->setTag(11 + i);
        return loop;
    }

    // The length of each slice depends on its height, on a curve that bends towards a direction of the section.
    template <class Station>
    double volumeAlong(Station stationOf, const XYZ& inwards, double curvature) const {
        // The full section and the bore are centred on the axis, so bending does not change the
        // length of their centroid's path.
        double volume =
            (stationOf(height) - stationOf(0)) * (4 * width * depth + pi * (isRound * width * width - bore * bore));
        // A gap's centroid lies off the axis, and its path is shorter the nearer it is to the
        // centre of the bend. For a gap from x 0 to 0.4, a curvature of 0.1 and inwards (1, 0, 0),
        // the factor is 1 - 0.1 * 0.2 = 0.98.
        for (const Gap& gap : gaps)
            volume -= (stationOf(gap.to) - stationOf(gap.from)) * (gap.x1 - gap.x0) * 2 * depth *
                      (1 - curvature * 0.5 * (gap.x0 + gap.x1) * inwards.x);
        return volume;
    }
};
}  // namespace

TEST(RandomBars, BentBarsHaveTheExpectedVolume) {
    for (unsigned seed = 1; seed <= 30; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        const Bar bar(dice);
        LocalGeomGenerator generator;
        Owner<Geometry> solid = bar.make(&generator);
        const Trf here = dice.place(20), there = dice.place(20);
        ASSERT_EQ(solid->transform(here), 0);
        const Geometry before(*solid);

        // Only part of the bar is stretched to the length of the curve; the rest keeps its length.
        const double from = dice.number(-1, 0.3 * bar.height), to = dice.number(0.6 * bar.height, bar.height + 1);
        const double length = (to - from) * dice.number(0.6, 1.6), turn = dice.number(-3, 3);
        // Distance along the curve for a height z. With from 2, to 8 and length 9, the heights 1,
        // 5 and 10 give -1, 4.5 and 11.
        auto stationOf = [&](double z) {
            return z < from ? z - from : z > to ? length + z - to : (z - from) * length / (to - from);
        };
        const GLine line(here.mapPoint({0, 0, from}), here.mapPoint({0, 0, to}));
        Trf turned;
        turned.setToRotation({0, 0, 1}, turn);
        // Read from right to left: back to the bar's own position, a turn about its axis, then on
        // to where the curve lies.
        const Trf trf = there * turned * here.invert();
        Owner<GCurve> curve(new GLine({0, 0, 0}, {0, 0, length}));
        double curvature = 0;
        // Every third seed keeps the straight line and a curvature of 0, which the way back at the
        // end of the loop relies on.
        if (seed % 3) {
            const double radius = dice.number(4, 30);
            curvature = 1 / radius;
            // Starts at the origin along z like the line, and bends towards x. The angle length /
            // radius gives it the same length.
            curve.reset(new GArc({radius, 0, 0}, {-1, 0, 0}, {0, 0, 1}, radius, 0, length / radius));
        }
        curve->transform(there);
        const GeometryBender bender(line, *curve, trf);
        ASSERT_TRUE(bender.isValid());
        // This is the angle that the whole bar covers, including what lies beyond the ends of the
        // arc. A bar 26 long on a radius of 4 covers 6.5, more than a full circle.
        if ((stationOf(bar.height) - stationOf(0)) * curvature > 6.2) {  // would intersect itself
            EXPECT_NE(bender.bendGeometry(solid.get()), 0);
            continue;
        }
        ASSERT_EQ(bender.bendGeometry(solid.get()), 0);
        EXPECT_TRUE(solid->validate());
        EXPECT_EQ(idsOf(*solid), idsOf(before));
        // The curve bends towards x, but the bar was turned first. Undoing the turn gives that
        // direction in the bar's own axes, in which the gaps are measured.
        const double volume = bar.volumeAlong(stationOf, turned.invert().mapVector({1, 0, 0}), curvature);
        EXPECT_NEAR(solid->computeVolume(), volume, 1e-6 * volume);

        if (seed % 10 == 0) {  // the faces are still connected: two halves add up to the whole
            XYZ middle;
            ASSERT_EQ(bender.mapPoint(here.mapPoint({0, 0, 0.5 * bar.height}), &middle), 0);
            const Plane cut(there.mapVector({0.5, -0.7, 1}), middle);
            Geometry above(*solid), below(*solid);
            ASSERT_EQ(trimByPlane(&above, cut), 0);
            ASSERT_EQ(trimByPlane(&below, Plane(-cut.getNorm(), middle)), 0);
            EXPECT_NEAR(above.computeVolume() + below.computeVolume(), volume, 1e-5 * volume);
        }

        // Swapping line and curve and inverting the transform must restore the bar. The cast holds
        // because without curvature the curve is still the GLine.
        if (!curvature) {
            ASSERT_EQ(GeometryBender(static_cast<const GLine&>(*curve), line, trf.invert()).bendGeometry(solid.get()),
                      0);
            bool differs = true;
            ASSERT_EQ(compareGeometries(*solid, before, 1e-6, &differs), 0);
            EXPECT_FALSE(differs);
        }
    }
}

TEST(RandomBars, MovedBarsAreRecognised) {
    auto isSame = [](const Geometry& solid, const Geometry& other, TrfRange* range) {
        OwnerArr<GeometryData> datas, others;
        datas.append(Owner<GeometryData>(new GeometryData(solid)));
        others.append(Owner<GeometryData>(new GeometryData(other)));
        return GeometryData::compareAndShrinkTrfRange(datas, others, *range, true, true);
    };
    for (unsigned seed = 1; seed <= 100; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        const Bar bar(dice);
        const Trf here = dice.place(500), move = dice.place(500);
        Bar changed = bar;
        // Width may only change when there are no gaps, because notches are recognised by
        // comparing with it. Moving a gap by 0.01 is harmless: at least 0.1 of its share, or 0.12,
        // is free above it.
        if (changed.gaps.empty())
            changed.width += 0.01;
        else if (Bar::Gap& gap = changed.gaps.back(); dice.yesOrNo())  // keeps all measures
            gap.from += 0.01, gap.to += 0.01;
        else
            gap.to += 0.01;
        Owner<Geometry> solid = bar.make(), same = bar.make(), other = changed.make();
        solid->transform(here);
        // First to the same place as solid, then on, so that move is exactly the motion between
        // the two.
        same->transform(move * here);
        other->transform(move * here);
        TrfRange range, none;
        EXPECT_TRUE(isSame(*solid, *same, &range));
        // A symmetric bar also matches after other motions, so the range may hold more than this
        // one.
        EXPECT_TRUE(range.contains(move));
        EXPECT_FALSE(isSame(*solid, *other, &none));
        EXPECT_TRUE(none.isEmpty() || none.holdsAll());
    }
}
