// Draws line-based families at random and compares each length made by stretching with the result of regenerating the
// family. More seeds cover more combinations.
#include "CurveDrivers/FamilyCurveRef.h"
#include "LoadedFamily.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TypeText.h"

#include <random>

namespace {

// Builds a line-based family from seeded dice and checks that types made by stretching come out
// the same as regenerated ones. The constructor draws the family, so it is ready before the test
// body loads it into the project and asks for six rails. The text of each rail is kept, stretching
// is switched off, the same types are regenerated and the texts are compared. Drawing and test
// body share one generator, so adding, removing or moving a roll changes what a seed stands for
// from that point on.
struct RandomRailsTest : LoadedFamily, testing::WithParamInterface<int> {
    static constexpr double Length = 10, Inset = 1;
    std::mt19937 dice{static_cast<unsigned>(GetParam())};
    // Gives 0 to sides - 1. Callers must pass at least 1, because the remainder of a division by
    // zero is undefined.
    int roll(int sides) { return static_cast<int>(dice() % sides); }

    RandomRailsTest() {
        startBareFamily();
        EXPECT_EQ(change(&familyDoc, [&] { draw(); }), Err_Success);
    }
    // Draws boards between the ends, the middle, and planes at a fixed distance from an end.
    void draw() {
        family->setCurveBased(true);
        family->addUserParam(FAMILY_LINE_LENGTH_PARAM, Length);
        family->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        const ElementId inset = author.addParameter("Inset", Inset);
        const SketchPlane* floor = author.addSketchPlane(author.addLevel(0));
        const CurveElem* axis = CurveElem::create(&familyDoc, Owner<GCurve>(new GLine({0, 0, 0}, {Length, 0, 0})),
                                                  floor->getId(), CurveElem::Type::Reference);
        family->updateDummyRefId(axis->getId());
        family->setDummyRef(0, new FamilyCurveRef(axis->getId()));

        const double positions[] = {0, Inset, Length / 2, Length - Inset, Length};
        RefPlane* planes[5] = {};
        for (int i = 0; i < 5; ++i) {
            planes[i] = author.addPlane(0, positions[i]);
            if (roll(2))
                planes[i]->setReferenceName(FamilyPredefRef::WeakReference);
        }
        // Plane 2 is left out here, as the equal segments below keep it in the middle. At a length
        // of 4 the planes move to 0, 1, 2, 3 and 4.
        for (const auto& [from, to, param] : {std::tuple(0, 4, FAMILY_LINE_LENGTH_PARAM), {0, 1, inset}, {3, 4, inset}})
            author.addDimension(planes[from], planes[to], {1, 0, 0})->setSegParamId(author.evaluator, 0, param);
        LinearConstraint::create(&familyDoc,
                                 {Drawing::refTo(planes[0]), Drawing::refTo(planes[2]), Drawing::refTo(planes[4])},
                                 {1, 0, 0}, {0, 0, 1})
            ->setSegsEqual(true);
        for (double y = 0; y < 3; ++y) {
            // The two planes are always different and in ascending order. If from is 3, the second
            // roll is roll(1), which is 0, so to is 4.
            const int from = roll(4), to = from + 1 + roll(4 - from);
            const double x = positions[from], u = positions[to];
            VarSketch* outline = author.addSketch(floor, {{x, y, 0}, {u, y, 0}, {u, y + 0.5, 0}, {x, y + 0.5, 0}});
            author.addDimension(planes[from], outline->getCurveElem(3), {1, 0, 0}, outline, true);
            author.addDimension(planes[to], outline->getCurveElem(1), {1, 0, 0}, outline, true);
            ExtrusionElem::create(&familyDoc, outline, 0, 1);
        }
        const int drawnIn = roll(5);
        const double x = positions[drawnIn];
        CurveElem::create(&familyDoc, Owner<GCurve>(new GLine({x, 0, 0}, {x, 1, 1})),
                          author.addSketchPlane(planes[drawnIn])->getId(),
                          roll(2) ? CurveElem::Type::Symbolic : CurveElem::Type::Model);
    }
    FamilySymbol* addRail(FamilySymbol* master, double length, bool mirrored) {
        const GLine line({0, 0, 0}, {length, 0, 0});
        OwnerArr<FamilyRef> refs;
        // The line and the length parameter describe the same rail, so both are made from the one
        // length.
        refs.append(FamilySymCurveRef::create(&line, 0, 0));
        FamilyParams params;
        params.addParam(&project, FAMILY_LINE_LENGTH_PARAM, ParamStorage(length));
        return project.getElementAs<FamilySymbol>(
            master->getAppropriateSymbolId(refs, params, mirrored, false, &project, nullptr));
    }
};

TEST_P(RandomRailsTest, StretchedTypesMatchRegeneratedOnes) {
    FamilySymbol* master = load().begin()->second;
    std::vector<FamilySymbol*> rails;
    // One roll serves all six rails, so they differ from one another in length alone.
    const bool mirrored = roll(2);
    // The second round is a change of its own, so its rails are made when those of the first
    // already exist.
    for (int round = 0; round < 2; ++round)
        ASSERT_EQ(change(&project,
                         [&] {
                             // Lengths run from 2.5 to 22. They have to stay above 2, or the
                             // planes one inset away from each end would meet or swap places.
                             for (int i = 0; i < 3; ++i)
                                 rails.push_back(addRail(master, 2.5 + 0.5 * roll(40), mirrored));
                         }),
                  Err_Success);
    std::vector<std::string> made;
    // The texts have to be taken now, because the same type objects are regenerated below.
    for (const FamilySymbol* rail : rails)
        made.push_back(describe(*rail));
    const DebugModes::ScopedDebugMode off("FamSymStretchingOff");
    change(&project, [&] {
        for (FamilySymbol* rail : rails)
            rail->markTouchedAfterParamChange();
    });
    for (size_t i = 0; i < rails.size(); ++i)
        EXPECT_EQ(made[i], describe(*rails[i])) << rails[i]->getStretchCount();
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomRailsTest, testing::Values(4, 5));

}  // namespace
