// How far beams stop before posts and walls that are no boxes, or that they don't meet squarely.
#include "tests/FramingEnds/FramedHall.h"

#include <cmath>

namespace {

struct EndsAtFacesTest : FramedHall {};

TEST_F(EndsAtFacesTest, ABeamTouchesARoundPostFromEverySide) {
    const FamilySymbol* post = ColumnFamily{1.0, true}.load(&project);
    for (const double angle : {0.0, M_PI / 8, M_PI / 4}) {
        const XYZ at(400 * angle, 0, 8);
        drawColumn(post, {at.x, 0, 0});
        const FamilyInstance* beam = drawLine(at, at + XYZ(10 * std::cos(angle), 10 * std::sin(angle), 0));
        join();
        EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6) << angle;
    }
}

}  // namespace
