// Speed targets of walls: what happens to one costs the same however many others there are.
#include "bench/Ratio.h"

#include "Kernova/AutoJoin.h"
#include "Kernova/Opening.h"
#include "TovelDB/Transaction.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/support/Drawing.h"

namespace {

struct Town {
    ADocument doc;
    Drawing drawing{&doc};
    VWall* wall = nullptr;
    double way = 0.1;

    explicit Town(int numWalls) {
        change([&] {
            auto* type = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            const ElementId level = drawing.addLevel(0)->getId();
            for (int i = 0; i < numWalls; ++i) {
                const XYZ start(12.0 * (i % 100), 9.0 * (i / 100), 0), end = start + XYZ(10, 0, 0);
                wall = makeNewWall(WallClass::Basic, &doc, GLine(start, end), type->getId(), level, 10);
            }
            const XYZ start = wall->getCurve()->getEnd(0);
            const SketchPlane* front = drawing.addSketchPlane(drawing.addPlane(1, start.y));
            for (int i = 0; i < 5; ++i) {
                const XYZ corner = start + XYZ(1 + 1.8 * i, 0, 1);
                Opening::create(&doc, wall->getId(),
                                drawing.addSketch(front, {corner, corner + XYZ(1, 0, 0), corner + XYZ(1, 0, 2),
                                                          corner + XYZ(0, 0, 2)}));
            }
        });
    }
    template <class Work>
    void change(Work work) {
        Transaction transaction({}, &doc, AString("Change"));
        work();
        transaction.commit();
    }
    void moveWall() {
        change([&] { Drawing::move(wall, {way, 0, 0}); });
        way = -way;
    }
    void joinWall() {
        change([&] {
            Drawing::move(wall, {way, 0, 0});
            autoJoin(&doc, false, {wall->getId()});
        });
        way = -way;
    }
};

void MoveAWallAmongMany(benchmark::State& state) {
    Town large(10000), small(100);
    reportRatio(
        state, 1.2, [&] { large.moveWall(); }, [&] { small.moveWall(); }, 20);
}
BENCHMARK(MoveAWallAmongMany);

void JoinAWallAmongMany(benchmark::State& state) {
    Town large(10000), small(1000);
    reportRatio(
        state, 1.3, [&] { large.joinWall(); }, [&] { small.joinWall(); }, 20);
}
BENCHMARK(JoinAWallAmongMany);

}  // namespace
