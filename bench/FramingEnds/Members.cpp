// Speed targets for beams: the time per beam doesn't depend on how many others there are, or on whether their lengths
// differ.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "bench/Ratio.h"
#include "tests/support/BeamFamily.h"

#include <cstdlib>

namespace {

struct Members {
    ADocument doc;
    const FamilySymbol* type = nullptr;

    explicit Members(StructuralMaterialType::Enum material = StructuralMaterialType::Wood) {
        change([&] { initStyleSettings(&doc, UnitSystem::Metric); });
        type = BeamFamily{.material = material}.load(&doc);
    }
    template <class Work>
    void change(Work work) {
        check(World::changeIn(&doc, work) == Err_Success);
    }
    void undo() { check(doc.getTransactions().undo()); }
    static void check(bool isRight) {
        if (!isRight)
            std::abort();
    }
    FamilyInstance* draw(const XYZ& start, const XYZ& end) {
        auto* beam = FamilyInstance::create(&doc, new GLine(start, end), type->getId(), StructuralType::Beam);
        doc.addElement(beam);
        return beam;
    }
    void join() { check(autoJoin(&doc, true, {}) == Err_Success); }
    static double lengthOf(const FamilyInstance* beam) {
        const Owner<ParameterValue> volume = beam->getParameterValue(HOST_VOLUME_COMPUTED);
        return volume && volume->isDouble() ? volume->asDouble() * 2 : -1.0;
    }
};

// Ten beams end at a girder and follow it.
struct Storey : Members {
    FamilyInstance *girder = nullptr, *joist = nullptr;

    Storey(int numMembers, StructuralMaterialType::Enum material) : Members(material) {
        change([&] {
            girder = draw({0, 0, 0}, {22, 0, 0});
            for (int i = 1; i <= 10; ++i)
                joist = draw({2.0 * i, 0, 0}, {2.0 * i, 8, 0});
            for (int i = 11; i < numMembers; ++i)
                draw({10.0 * (i % 100), 20.0 + 2 * (i / 100), 0}, {10.0 * (i % 100) + 8, 20.0 + 2 * (i / 100), 0});
        });
        change([&] { join(); });
    }
    void moveGirder() {
        change([&] { transformElements(&doc, {girder->getId()}, Trf::translation({0, -1, 0})); });
        check(almostEqual(lengthOf(joist), 8.75));
        undo();
    }
};

void MoveAGirderAmongMany(benchmark::State& state, StructuralMaterialType::Enum material) {
    Storey many(10000, material), few(100, material);
    reportRatio(
        state, 1.2, [&] { many.moveGirder(); }, [&] { few.moveGirder(); }, 2);
}
BENCHMARK_CAPTURE(MoveAGirderAmongMany, timber, StructuralMaterialType::Wood)->Iterations(1);
BENCHMARK_CAPTURE(MoveAGirderAmongMany, concrete, StructuralMaterialType::Concrete)->Iterations(1);

// From each grid point, one beam to the right and one to the back.
struct Grid : Members {
    explicit Grid(int numMembers) {
        change([&] {
            for (int i = 0; i < numMembers / 2; ++i) {
                const XYZ at(10.0 * (i / 10), 10.0 * (i % 10), 0);
                draw(at, at + XYZ(10, 0, 0));
                draw(at, at + XYZ(0, 10, 0));
            }
        });
    }
    void joinAndUndo() {
        change([&] { join(); });
        undo();
    }
};

// In a large grid, fewer beams are at the edge, so it has a tenth more pairs of ends that meet.
void JoinAGrid(benchmark::State& state) {
    Grid many(1000);
    const Ten<Grid> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.joinAndUndo(); }, [&] { few.each(&Grid::joinAndUndo); }, 1);
}
BENCHMARK(JoinAGrid)->Iterations(1);

// The family regenerates a few of them, and the others are stretched from these.
void DrawDifferentLengths(benchmark::State& state) {
    Members many;
    const Ten<Members> few;
    const auto drawSome = [&](Members& members, int number) {
        members.change([&] {
            for (int i = 0; i < number; ++i)
                members.draw({0, 2.0 * i, 0}, {5 + 0.01 * i, 2.0 * i, 0});
        });
        int made = 0;
        for (const ElementId id : members.doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            made += members.doc.getElementAs<FamilySymbol>(id)->getStretchCount() == 0;
        Members::check(made <= 5);
        members.undo();
    };
    reportRatio(
        state, kLimitAgainstTen, [&] { drawSome(many, 1000); },
        [&] { few.each([&](Members& members) { drawSome(members, 100); }); }, 1);
}
BENCHMARK(DrawDifferentLengths)->Iterations(1);

}  // namespace
