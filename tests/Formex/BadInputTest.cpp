// Invalid arguments are refused and reported, and nothing is changed.
#include "Formex/CurveTools.h"
#include "Formex/FaceTools.h"
#include "Formex/SolidQueries.h"
#include "Ostrel/ReportSinks.h"
#include "Samples.h"

#include <functional>
#include <limits>

namespace {
// Feeds unusable arguments to the functions for solids, faces, curves and queries, and checks that
// they are refused without a trace. Each Case holds a name and a call that reports its outcome as
// an Err; functions without an error code are adapted through neutral() or a fixed result. The
// test at the end runs each case on a new World, expects Err_InvalidInput and a report, and
// compares the state before and after.
constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr auto cut = BooleanOperation::Difference;

// Valid arguments for the cases, so that a call can be spoiled in one chosen place. The generator
// is declared before the solid because the solid is made with it, and members are initialized in
// the order of their declaration.
struct World {
    LocalGeomGenerator generator;
    Owner<Geometry> solid = box({0, 0, 0}, {4, 4, 4}, &generator), stranger = box({9, 0, 0}, {12, 4, 4});
    // Fetched while the face is still part of the solid. The constructor then makes it inactive,
    // and the cases use the pointer as a face that is no longer valid input.
    Face* dead = solid->getFace(1);
    // An active face, but of another solid. Functions that change a solid's own faces must refuse
    // it, while others, such as thickenFace, may take it as a proper argument.
    Face* foreign = stranger->getFace(0);
    OwnerArr<CurveLoop> profile = loops(rectangle(0, 0, 1, 1));
    GLine line{{0, 0, 0}, {1, 0, 0}}, other{{0.5, -1, 0}, {0.5, 1, 0}};
    Plane plane{{1, 0, 0}, {2, 0, 0}};
    // Receives the faces made by SewShell and has to be empty after a refusal.
    Arr<Face*> made;
    World() {
        // Sewing the face to the plane z = 5, above the box's top at 4, replaces it. The check
        // below makes sure that the cases really get an inactive face.
        EXPECT_EQ(SewShell(solid.get(), Plane({0, 0, 1}, {0, 0, 5}), {dead}, nullptr), 0);
        EXPECT_FALSE(dead->isActive());
    }
};
// For functions without an error code: a neutral result counts as an error.
Err neutral(bool isNeutral) { return isNeutral ? Err_InvalidInput : Err_Success; }

// The call gets its World as an argument instead of capturing one, so no case depends on what
// another did.
struct Case {
    const char* name;
    std::function<Err(World&)> call;
};
// Unusable input here means things like null, NaN, an inactive or foreign face, or an index out of
// range. Where the comma operator returns Err_InvalidInput after a call, as for
// hideEdgesBetweenTangentFaces, the code proves nothing, and the test relies on the report and the
// unchanged state.
const Case kCases[] = {
    // Solids
    {"prism into nothing",
     [](World& w) {
         return extrudeLoops(nullptr, w.profile, {0, 0, 1}, 0, 1);
     }},
    {"prism without a height",
     [](World& w) {
         return extrudeLoops(w.solid.get(), w.profile, {0, 0, 1}, 0, nan);
     }},
    {"prism without a direction",
     [](World& w) {
         // One NaN component is enough to spoil the direction, even though the others are finite.
         return extrudeLoops(w.solid.get(), w.profile, {0, nan, 1}, 0, 1);
     }},
    {"sweep into nothing", [](World& w) { return createSweptSolid(nullptr, *w.profile[0], 0, 0, w.profile); }},
    {"sweep from a curve that is not there",
     [](World& w) { return createSweptSolid(w.solid.get(), *w.profile[0], 4, 0, w.profile); }},
    {"sweep from nowhere", [](World& w) { return createSweptSolid(w.solid.get(), *w.profile[0], 0, nan, w.profile); }},
    {"boolean of nothing", [](World& w) { return booleanSolidsCopySecondOperand(nullptr, *w.solid, cut); }},
    {"boolean with nothing", [](World& w) { return booleanSolidsAbsorbSecondOperand(w.solid.get(), nullptr, cut); }},
    {"boolean with itself", [](World& w) { return booleanSolidsCopySecondOperand(w.solid.get(), *w.solid, cut); }},
    {"boolean of no kind",
     [](World& w) { return booleanSolidsCopySecondOperand(w.solid.get(), *w.stranger, BooleanOperation::Enum(7)); }},
    {"booleans of nothing", [](World& w) { return booleanSolidsCopySecondOperands(w.solid.get(), nullptr, cut); }},
    {"booleans with an empty operand",
     [](World& w) {
         // The list itself is there and has one entry, but that entry was given no solid. This is
         // a different case from the null list above.
         std::vector<SecondOperand> operands(1);
         return booleanSolidsCopySecondOperands(w.solid.get(), &operands, cut);
     }},
    {"plane cut of nothing", [](World& w) { return trimByPlane(nullptr, w.plane); }},
    {"cut by no plane",
     [](World& w) {
         // The normal is fine and only the origin is NaN, so checking the direction alone would
         // let this plane through.
         return trimByPlane(w.solid.get(), Plane({1, 0, 0}, {nan, 0, 0}));
     }},
    {"hide edges of nothing", [](World&) { return hideEdgesBetweenTangentFaces(nullptr, 0.1), Err_InvalidInput; }},
    {"hide edges at no angle",
     [](World& w) { return hideEdgesBetweenTangentFaces(w.solid.get(), nan), Err_InvalidInput; }},
    {"sew a dead end", [](World& w) { return SewShell(w.solid.get(), w.plane, {w.dead}, &w.made); }},
    {"sew another solid's end", [](World& w) { return SewShell(w.solid.get(), w.plane, {w.foreign}, &w.made); }},
    {"sew onto nothing", [](World& w) { return SewShell(w.solid.get(), {nullptr}, {w.solid->getFace(0)}, &w.made); }},
    {"move a dead face", [](World& w) { return offsetFaces(w.solid.get(), {w.dead}, 1); }},
    {"move another solid's face", [](World& w) { return offsetFaces(w.solid.get(), {w.foreign}, 1); }},
    {"move a face nowhere", [](World& w) { return offsetFaces(w.solid.get(), {w.solid->getFace(0)}, nan); }},
    {"thicken into nothing", [](World& w) { return thickenFace(nullptr, *w.foreign, 0, 1); }},
    {"thicken without an end", [](World& w) { return thickenFace(w.solid.get(), *w.foreign, 0, nan); }},
    {"close nothing",
     [](World&) {
         return extrudeOpenShell(nullptr, {0, 0, 1}, 1);
     }},
    {"shell into nothing",
     [](World& w) {
         return extrudeShellFromCurveLoop(nullptr, *w.profile[0], {0, 0, 1}, 1);
     }},
    {"shell without a depth",
     [](World& w) {
         return extrudeShellFromCurveLoop(w.solid.get(), *w.profile[0], {0, 0, 1}, nan);
     }},
    {"face over nothing",
     [](World& w) {
         // Four default names go with the four sides of the envelope; the fault lies in the
         // plane's origin.
         const EdgeHist names[4];
         return neutral(!makeFaceForEnvelope(w.solid.get(), Plane({1, 0, 0}, {nan, 0, 0}), Envelope({0, 0}, {1, 1}),
                                             FaceHist(), names));
     }},
    {"opening in nothing",
     [](World& w) {
         return cutThrough(nullptr, *w.profile[0], {0, 0, 1});
     }},
    {"opening without a direction",
     [](World& w) {
         return cutThrough(w.solid.get(), *w.profile[0], {0, 0, nan});
     }},
    // Faces
    {"line from nowhere",
     [](World& w) {
         // No intersection is also what a valid line that misses the face would give. The report
         // that the test claims is what tells a refusal from a miss.
         return neutral(!intersectFaceWithLine(*w.foreign, GLine::unbounded({nan, 0, 0}, {0, 0, 1}), nullptr));
     }},
    {"line from nowhere in bounds",
     [](World& w) {
         return neutral(!doesLineIntFaceInOuterBd(*w.foreign, GLine::unbounded({nan, 0, 0}, {0, 0, 1}), nullptr));
     }},
    {"overlap without an answer",
     [](World& w) { return edgeOverlapsFace(*w.solid->getEdge(0), *w.foreign, 0, nullptr); }},
    {"merge into nothing", [](World& w) { return mergeFaces(nullptr, *w.foreign); }},
    {"split nothing", [](World&) { return splitFacesWithMultipleOuterLoops(nullptr); }},
    {"pieces for nobody",
     [](World& w) { return splitDisjointContoursIntoSeparateFaces(*w.foreign, nullptr, nullptr, nullptr); }},
    {"loop that is not there", [](World& w) { return removeLoopFromFace(w.solid->getFace(0), 1); }},
    {"loop before the first", [](World& w) { return removeLoopFromFace(w.solid->getFace(0), -1); }},
    {"loop of nothing", [](World&) { return removeLoopFromFace(nullptr); }},
    {"band without a width",
     [](World& w) { return OffsetBoundaryBySideFaceHelper(*w.foreign).setFaceOffset(w.stranger->getFace(1), nan); }},
    {"band of nothing",
     [](World& w) {
         return splitFaceByOffsettingSideFaces(nullptr, OffsetBoundaryBySideFaceHelper(*w.foreign), nullptr);
     }},
    // Curves
    {"curve from nowhere",
     [](World& w) {
         // A result other than Points counts as neutral, so this passes only if no intersection
         // points are claimed for the NaN line.
         return neutral(intersectCurves(GLine::unbounded({nan, 0, 0}, {0, 1, 0}), w.line, false) !=
                        IntersectionResult::Points);
     }},
    {"surface met by a line from nowhere",
     [](World& w) {
         return neutral(intersectSurfWithCurve(w.plane, GLine::unbounded({nan, 0, 0}, {1, 0, 0}), false) !=
                        IntersectionResult::Points);
     }},
    {"third end of a curve",
     [](World& w) {
         // The place for the answer is valid, so the end index is the only thing wrong: a curve
         // has the ends 0 and 1.
         double param = 0;
         return neutral(!intersectSurfWithCurveNearEnd(w.plane, w.line, 2, &param));
     }},
    {"surfaces without an answer", [](World& w) { return intersectSurfaces(w.plane, Plane(), nullptr); }},
    {"three surfaces from nowhere",
     [](World& w) { return intersectThreeSurfsLoc(w.plane, w.plane, w.plane, nullptr, nullptr, nullptr); }},
    {"projection without an answer", [](World& w) { return projectSurfEnvToCurve(w.plane, w.plane, nullptr); }},
    {"plane through no points",
     [](World&) {
         Plane plane;
         // Three points would be enough for a plane, but the last one has a NaN coordinate.
         return computeBestFitPlane({{0, 0, 0}, {1, 0, 0}, {0, nan, 0}}, &plane);
     }},
    {"loops for nobody", [](World& w) { return getCurveLoopsFromCurvesOLD({&w.line}, nullptr); }},
    {"flip nothing",
     [](World&) {
         return checkAndFlipCurveLoops(nullptr, {0, 0, 1});
     }},
    {"box without an answer", [](World& w) { return estimateCurveLoopBBox(*w.profile[0], nullptr); }},
    // Queries
    {"ray without an answer",
     [](World& w) {
         return rayHitsTarget({}, {0, 0, 1}, *w.solid, 0, nullptr);
     }},
    {"ray without a direction",
     [](World& w) {
         // Here the answer has a place to go, and the direction is a zero vector. The case before
         // has it the other way round.
         TargetHitStruct hit;
         return rayHitsTarget({}, {}, *w.solid, 0, &hit);
     }},
    {"point nowhere",
     [](World& w) {
         return neutral(!classifyPointInSolid(*w.solid, {nan, 0, 0}));
     }},
    {"distance without an answer", [](World& w) { return getSolidDistance(*w.solid, *w.stranger, nullptr); }},
    {"comparison without an answer", [](World& w) { return compareGeometries(*w.solid, *w.stranger, 0, nullptr); }},
};
}  // namespace

// Runs the whole table and names the case in any failure through SCOPED_TRACE. The EXPECT macros
// let the remaining cases run after one has failed.
TEST(BadInput, InvalidInputIsReportedAndChangesNothing) {
    for (const Case& test : kCases) {
        SCOPED_TRACE(test.name);
        // A new World for each case keeps a solid changed by one call from affecting the next.
        World world;
        const std::string before = textOf(*world.solid) + textOf(*world.stranger);
        // Ids used up by a call that gave up halfway would raise this number even if the solids
        // looked the same.
        const int ids = world.generator.getGeomTable().getMaxId();
        EXPECT_EQ(test.call(world), Err_InvalidInput);
        // An error code alone is not enough: the refusal must also have been reported as bad
        // input.
        EXPECT_TRUE(claimReport("Bad input to "));
        // Both solids are compared, because a boolean or a sewing call could also alter its second
        // operand.
        EXPECT_EQ(textOf(*world.solid) + textOf(*world.stranger), before);
        EXPECT_EQ(world.generator.getGeomTable().getMaxId(), ids);
        EXPECT_TRUE(world.made.empty());
    }
}
