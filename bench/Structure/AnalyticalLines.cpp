// Speed targets for analytical lines: they take little time compared with their members, and moving one doesn't depend
// on how many others there are.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Loadwise/AnalyticalModel.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Times analytical lines in two ways: drawing 1,000 beams with and without lines, and moving one
// post among 10,000 or 100 members. The base fixture loads a beam type and a column type into a
// metric document and reads the length of a beam's line; the derived one adds a grid of posts
// joined by beams. Each measured round checks that length and then undoes its change, so the next
// round starts from the same document.
struct Frame {
    ADocument doc;
    Drawing building{&doc};
    const FamilySymbol *beamType = nullptr, *postType = nullptr;

    Frame() {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        beamType = BeamFamily().load(&doc);
        postType = ColumnFamily().load(&doc);
    }
    // The argument is an ordinary expression that is evaluated in every build, so calls with an
    // effect, such as undo(), can stand inside a check.
    static void check(bool isRight) {
        if (!isRight)
            std::abort();
    }
    FamilyInstance* drawBeam(const XYZ& start, const XYZ& end) {
        return building.draw(
            FamilyInstance::create(&doc, new GLine(start, end), beamType->getId(), StructuralType::Beam));
    }
    // Returns -1, which no real line can have, if the beam has no analytical model or the model
    // has no curves.
    static double lengthOf(const FamilyInstance* beam) {
        const AnalyticalModel* model = beam->getAnalyticalModel();
        const OwnerArr<GCurve> lines = model ? model->getCurvesImpl({}) : OwnerArr<GCurve>();
        return lines.empty() ? -1.0 : lines[0]->approxLength();
    }
    void drawBeamsAndUndo(bool haveLines) {
        FamilyInstance* beam = nullptr;
        change(&doc, [&] {
            for (int i = 0; i < 1000; ++i)
                beam = drawBeam({0, 2.0 * i, 0}, {8, 2.0 * i, 0});
        });
        // Only the last beam is looked at: its line must be 8 long, or missing when none are
        // expected. Without this, both sides could end up measuring the same work unnoticed.
        check(almostEqual(lengthOf(beam), haveLines ? 8 : -1));
        check(doc.getTransactions().undo());
    }
};

void DrawBeamsWithLines(benchmark::State& state) {
    Frame frame;
    reportRatio(
        state, 1.3, [&] { frame.drawBeamsAndUndo(true); },
        [&] {
            // This object must exist while the beams are drawn: the call below expects beams
            // without lines as long as it does.
            const DLLAccess_Loadwise nobodyAnalyses;
            frame.drawBeamsAndUndo(false);
        },
        1);
}
BENCHMARK(DrawBeamsWithLines)->Iterations(1);

// Rows of posts, with a beam from each to the next.
struct Hall : Frame {
    FamilyInstance *post = nullptr, *beam = nullptr;

    // Half the members are posts, ten to a row, and every post except the first of a row gets a
    // beam. For 100 that makes 50 posts and 45 beams.
    explicit Hall(int numMembers) {
        change(&doc, [&] {
            const Level *base = building.addLevel(0), *top = building.addLevel(8);
            for (int i = 0; i < numMembers / 2; ++i) {
                const XYZ at(10.0 * (i % 10), 10.0 * (i / 10), 0);
                post = ColumnFamily::place(&building, postType, at, base, top);
                // The beam runs at height 8 from the previous post to this one. The last post must
                // not be the first of its row, or beam would belong to an earlier post than post
                // and the check in movePost would fail.
                if (i % 10)
                    beam = drawBeam(at + XYZ(-10, 0, 8), at + XYZ(0, 0, 8));
            }
        });
        change(&doc, [&] { check(autoJoin(&doc, true, {}) == Err_Success); });
    }
    void movePost() {
        change(&doc, [&] { transformElements(&doc, {post->getId()}, Trf::translation({1, 0, 0})); });
        // The beam is 10 long and ends at the moved post, so a line that follows the post by 1 is
        // 11 long.
        check(almostEqual(lengthOf(beam), 11));
        check(doc.getTransactions().undo());
    }
};

void MoveAPostAmongMany(benchmark::State& state) {
    Hall many(10000), few(100);
    reportRatio(
        state, 1.2, [&] { many.movePost(); }, [&] { few.movePost(); }, 2);
}
BENCHMARK(MoveAPostAmongMany)->Iterations(1);

}  // namespace
