// Speed targets for walls: the time for a change to one wall doesn't depend on how many others there are.
#include "bench/Ratio.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/support/Beam.cpp"  // included here because no other benchmark uses it

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <TopTools_ListOfShape.hxx>

namespace {

struct Town {
    ADocument doc;
    Drawing drawing{&doc};
    VWall* wall = nullptr;
    // The next step of the wall. It changes sign after each move, so the wall goes to and fro by
    // 0.1 instead of drifting towards its neighbours.
    double way = 0.1;

    explicit Town(int numWalls) {
        change([&] {
            auto* type = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            const ElementId level = drawing.addLevel(0)->getId();
            for (int i = 0; i < numWalls; ++i) {
                // Walls are 10 long and start 12 apart in rows of 100, which leaves gaps of 2:
                // wall 250 starts at (600, 18). The last one stays in `wall` and is the one that
                // gets openings and is changed.
                const XYZ start(12.0 * (i % 100), 9.0 * (i / 100), 0), end = start + XYZ(10, 0, 0);
                wall = makeNewWall(WallClass::Basic, &doc, GLine(start, end), type->getId(), level, 10);
            }
            const XYZ start = wall->getCurve()->getEnd(0);
            const SketchPlane* front = drawing.addSketchPlane(drawing.addPlane(1, start.y));
            // The openings start at 1, 2.8, 4.6, 6.4 and 8.2 along the wall, each 1 wide, so they
            // don't overlap and the last ends at 9.2 of 10.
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
    large.moveWall();  // the first change also finishes work left by creating the walls
    small.moveWall();
    const auto count = [](Town& town) {
        RegenLog log(&town.doc);
        town.moveWall();
        // Packs two counts into one number: 12 steps asked and 5 run give 12005. This keeps them
        // apart as long as fewer than 1000 are run.
        return log.getNumAsked() * 1000 + int(log.getExecuted().size());
    };
    // Has to come after the first moves above, as the work left by creating the walls would differ
    // between the towns.
    if (count(small) != count(large))
        state.SkipWithError("Among many others, other steps are asked or run");
    reportRatio(
        state, 1.2, [&] { large.moveWall(); }, [&] { small.moveWall(); }, 20);
}
BENCHMARK(MoveAWallAmongMany)->Iterations(1);

void JoinAWallAmongMany(benchmark::State& state) {
    Town large(10000), small(1000);
    reportRatio(
        state, 1.3, [&] { large.joinWall(); }, [&] { small.joinWall(); }, 20);
}
BENCHMARK(JoinAWallAmongMany)->Iterations(1);

// A plan is drawn repeatedly, but its walls are cut only once.
void DrawAPlanAgain(benchmark::State& state) {
    Town town(500);
    DBViewPlan* plan = nullptr;
    town.change(
        [&] { plan = town.drawing.draw(new DBViewPlan(&town.doc, ElementId(), town.wall->getAssocLevelId())); });
    const auto draw = [&] { benchmark::DoNotOptimize(collectViewGraphics(plan).size()); };
    double height = 4;
    const auto drawAnew = [&] {
        // Raising the cut plane by 0.001 puts an end to the cuts of the last drawing, so the walls
        // must be cut again. The drawing that follows leaves new cuts for draw() to use.
        town.change([&] { plan->setCutPlaneOffset(height += 0.001); });
        draw();
    };
    // Makes the first cuts, so that none of them falls into the time for drawing again, which may
    // be at most 0.3 of that for a changed plan.
    draw();
    reportRatio(state, 0.3, draw, drawAnew, 2);
}
BENCHMARK(DrawAPlanAgain)->Iterations(1);

// Rows of pairs of crossing beams.
struct Frame {
    ADocument doc;
    Beam* beam = nullptr;
    double way = 0.1;

    explicit Frame(int numBeams) {
        Transaction transaction({}, &doc, AString("Build"));
        for (int i = 0; i < numBeams; ++i) {
            // For even i, beams i and i + 1 share a corner: the first runs 7 along y, the second
            // 10 along x. Beam 401 has its corner at (0, 18) and runs along x.
            const XYZ corner(12.0 * (i / 2 % 100), 9.0 * (i / 200), 0);
            beam = new Beam(&doc, corner, corner + (i % 2 ? XYZ(10, 0, 0) : XYZ(0, 7, 0)));
            doc.addElement(beam);
        }
        transaction.commit();
        join();
    }
    void join() {
        Transaction transaction({}, &doc, AString("Move"));
        // With an even number of beams, the last one runs along x, so moving its end along x
        // changes just its length, to and fro between 10 and 10.1.
        const XYZ end = beam->getCurveDriver()->getCurve()->getEnd(1) + XYZ(way, 0, 0);
        beam->getCurveDriverForWrite()->setLineEnd(beam, 1, end);
        const Arr<ElementId> changed{beam->getId()};
        DocumentJoinHandler::get(&doc)->forceAutojoin(&changed);
        transaction.commit();
        way = -way;
    }
};

void JoinABeamAmongMany(benchmark::State& state) {
    Frame large(10000), small(1000);
    reportRatio(
        state, 1.3, [&] { large.join(); }, [&] { small.join(); }, 50);
}
BENCHMARK(JoinABeamAmongMany)->Iterations(1);

// Regenerates a wall with a hundred openings, compared with the solid kernel's difference with all tools at once.
void CutAHundredOpenings(benchmark::State& state) {
    constexpr int numOpenings = 100;
    const double length = 3.5 * numOpenings;
    // Openings are 2 wide and start 3.5 apart; the last one, from 347.5 to 349.5, still fits into
    // the wall's length of 350.
    const auto cornerOf = [](int opening) { return XYZ(1 + 3.5 * opening, 0, 2); };
    ADocument doc;
    Drawing drawing(&doc);
    VWall* wall = nullptr;
    {
        Transaction transaction({}, &doc, AString("Build"));
        auto* type = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {length, 0, 0}), type->getId(),
                           drawing.addLevel(0)->getId(), 10);
        const SketchPlane* front = drawing.addSketchPlane(drawing.addPlane(1, 0));
        for (int i = 0; i < numOpenings; ++i) {
            const XYZ at = cornerOf(i);
            Opening::create(&doc, wall->getId(),
                            drawing.addSketch(front, {at, at + XYZ(2, 0, 0), at + XYZ(2, 0, 4), at + XYZ(0, 0, 4)}));
        }
        transaction.commit();
    }
    double height = 10;
    const auto rebuild = [&] {
        Transaction transaction({}, &doc, AString("Lift"));
        // Switches between two heights, as 21 - 10 = 11 and 21 - 11 = 10, so each run really
        // changes the wall and has it regenerated.
        wall->setHeight(height = 21 - height);
        transaction.commit();
    };
    const auto cutByKernel = [&] {
        TopTools_ListOfShape walls, tools;
        // The same body as the wall at its first height: 0.5 thick around its line and 10 high.
        walls.Append(BRepPrimAPI_MakeBox(gp_Pnt(0, -0.25, 0), gp_Pnt(length, 0.25, 10)).Shape());
        for (int i = 0; i < numOpenings; ++i) {
            const XYZ at = cornerOf(i);
            // The tools reach from -1 to 1 and so beyond the front and back of the box, which lie
            // at -0.25 and 0.25. Each cuts right through, like an opening.
            tools.Append(BRepPrimAPI_MakeBox(gp_Pnt(at.x, -1, at.z), gp_Pnt(at.x + 2, 1, at.z + 4)).Shape());
        }
        BRepAlgoAPI_Cut cut;
        cut.SetArguments(walls);
        cut.SetTools(tools);
        cut.Build();
        benchmark::DoNotOptimize(cut.Shape());
    };
    reportRatio(state, 1.5, rebuild, cutByKernel, 2);
}
BENCHMARK(CutAHundredOpenings)->Iterations(3);

}  // namespace
