// Invalid arguments of the public operations on panels and their points, and which error takes precedence.
#include "Adaptive/AdaptiveComponentFamilyUtils.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/Exceptions.h"
#include "tests/Adaptive/PanelProject.h"

#include <functional>

namespace {

// Calls operations with wrong arguments and compares the refusal with an expected text.
// getRefusal() turns the exception into one line, with the parameter name in front of the message,
// and expectRefusal() looks for the expected text in it. The tests list their cases as pairs of a
// call and a reason; several calls are wrong in two ways, so the reason also fixes which check
// comes first. Valid calls around the tables show that the refused ones have left the points
// usable.
std::string getRefusal(const std::function<void()>& call) {
    try {
        call();
    } catch (const ArgumentException& refusal) {
        return (refusal.getParameterName() + ": " + refusal.getMessage()).c_str();
    } catch (const InternalException&) {
        return "internal";
    }
    return "none";
}
// A part of the text is enough, so a reason such as "doc" checks only the parameter. If the
// expectation fails, the call runs a second time for the message, so it should be repeatable.
void expectRefusal(const std::function<void()>& call, const std::string& reason) {
    EXPECT_NE(getRefusal(call).find(reason), std::string::npos) << getRefusal(call) << ", not " << reason;
}

struct PanelEntryPointsTest : PanelProject {};

TEST_F(PanelEntryPointsTest, InvalidInstancesReportTheFirstError) {
    FamilyInstance *panel = place(loadPanel("Panel", kSquare)), *made = nullptr;
    const FamilySymbol* type = panel->getMasterFamilySymbol();
    // A plain extrusion without adaptive points: a valid family of the wrong kind.
    const FamilySymbol* block = loadDrawnFamily(&doc, "Block", OST_GenericModel, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
        ExtrusionElem::create(drawn, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    FamilyInstance* plain = nullptr;
    change([&] { plain = asKindOf<FamilyInstance>(Drawing::place(block, {9, 0, 0})); });
    ASSERT_TRUE(plain);
    // Stays empty, so that `type` is a valid symbol but not one of this document.
    ADocument other;
    int count = 0;
    Trf larger;
    // Doubles the first axis, so the transformation stretches and is no longer a rigid motion.
    larger.setVec(0, {2, 0, 0});
    // The order of the checks shows where two arguments are wrong. `plain` is not adaptive, yet a
    // null `number` is reported before that, and so is the stretching `larger`. With the identity
    // instead, the same `plain` leads to an internal error rather than one about an argument.
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { Utils::createAdaptiveComponentInstance(nullptr, nullptr, &made); }, "doc"},
        {[&] { Utils::createAdaptiveComponentInstance(&other, type, &made); },
         "famSymb: The element famSymb was not found in the given document."},
        {[&] { Utils::createAdaptiveComponentInstance(&doc, panel->getComputedSymbol(), &made); },
         "famSymb: The Symbol famSymb is not an Adaptive Family Symbol."},
        {[&] { Utils::createAdaptiveComponentInstance_noRegen(&doc, block, &made); },
         "famSymb: The Symbol famSymb is not an Adaptive Family Symbol."},
        {[&] { Utils::getNumberOfPlacementPoints(plain, nullptr); }, "number"},
        {[&] { Utils::getNumberOfPlacementPoints(plain, &count); },
         "famInst: The FamilyInstance famInst is not an Adaptive Family Instance."},
        {[&] { Utils::moveAdaptiveComponentInstance(plain, larger, true); },
         "trf: trf is not a rigid body transformation."},
        {[&] { Utils::moveAdaptiveComponentInstance(plain, Trf(), true); }, "internal"},
    };
    for (const auto& [call, reason] : cases)
        expectRefusal(call, reason);
    // Unlike the calls above, this query answers for a component that isn't adaptive instead of
    // throwing.
    EXPECT_FALSE(Utils::canInstanceBeFlipped(plain));
}

TEST_F(PanelEntryPointsTest, InvalidPointsReportTheFirstError) {
    using FamilyUtils = AdaptiveComponentFamilyUtils;
    ADocument drawn;
    initStyleSettings(&drawn, UnitSystem::Metric);
    // The document must be a family before points can be made adaptive; its family id also serves
    // below as an element that isn't a point.
    ASSERT_TRUE(createFamilyOfCategory(&drawn, OST_GenericModel, false));
    // The refused calls are made inside this transaction, which must still succeed at the end.
    EXPECT_EQ(
        World::changeIn(
            &drawn,
            [&] {
                Arr<ReferencePoint*> points;
                drawPanel(&drawn, kSquare, 0.1, &points);
                const ElementId first = points[0]->getId(), handle = points[3]->getId(),
                                family = drawn.getOwnerFamilyId();
                // Leaves three placement points, numbered 1 to 3, and one shape handle. The cases
                // below depend on this split.
                EXPECT_EQ(FamilyUtils::makeAdaptivePoint(&drawn, handle, AdaptivePointType::ShapeHandlePoint),
                          Err_Success);
                // Again the first error counts: the family with the type 7 is refused for the
                // type, and only with a valid type for the id. The handle with the number 99 is
                // refused for the point, not for the range. The number 4 is out of range because
                // just three placement points are left.
                const std::pair<std::function<void()>, const char*> cases[] = {
                    {[&] { FamilyUtils::makeAdaptivePoint(&drawn, family, static_cast<AdaptivePointType::Enum>(7)); },
                     "type"},
                    {[&] { FamilyUtils::makeAdaptivePoint(&drawn, family, AdaptivePointType::PlacementPoint); },
                     "refPointId: The ElementId refPointId does not correspond to a valid ReferencePoint."},
                    {[&] { FamilyUtils::setPlacementNumber(&drawn, handle, 99); },
                     "refPointId: The ElementId refPointId does not correspond to an Adaptive Placement Point."},
                    {[&] { FamilyUtils::setPlacementNumber(&drawn, first, 4); },
                     "placementNumber: The number placementNumber is out of range."},
                    {[&] { FamilyUtils::setPointConstraintType(&drawn, first, AdaptivePointConstraintType::AxisX); },
                     "refPointId: The ElementId refPointId does not correspond to a Shape Handle Point."},
                    {[&] {
                         FamilyUtils::setPointOrientationType(&drawn, handle, AdaptivePointOrientationType::PointFrame);
                     },
                     "refPointId: The ElementId refPointId does not correspond to an Adaptive Placement Point."},
                    {[&] { FamilyUtils::getNumberOfAdaptivePoints(nullptr, nullptr); }, "family"},
                };
                for (const auto& [call, reason] : cases)
                    expectRefusal(call, reason);
                EXPECT_EQ(FamilyUtils::setPlacementNumber(&drawn, first, 3), Err_Success);
                // The first point goes from 1 to 3 and the others move up to fill the gap: for i =
                // 0, 1, 2 the formula gives 3, 1, 2.
                for (int i = 0; i < 3; ++i)
                    EXPECT_EQ(FamilyUtils::getPlacementNumber(&drawn, points[i]->getId()), (i + 2) % 3 + 1);
                int number = 0;
                const auto* owner = static_cast<const Family*>(drawn.getOwnerFamilyBase());
                EXPECT_EQ(FamilyUtils::getNumberOfAdaptivePoints(owner, &number), Err_Success);
                // Shape handles count as well: three placement points and one handle.
                EXPECT_EQ(number, 4);
                // Turns the three placement points back into ordinary ones, so that only the
                // handle is left to be counted.
                for (int i = 0; i < 3; ++i)
                    EXPECT_EQ(
                        FamilyUtils::makeAdaptivePoint(&drawn, points[i]->getId(), AdaptivePointType::ReferencePoint),
                        Err_Success);
                EXPECT_EQ(FamilyUtils::getNumberOfAdaptivePoints(owner, &number), Err_Success);
                EXPECT_EQ(number, 1) << "without the base point";
            }),
        Err_Success);
}

}  // namespace
