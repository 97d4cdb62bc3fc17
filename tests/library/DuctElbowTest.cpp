// A bend for rectangular ducts. Its arcs follow the planes to which their ends are locked, and its connectors stay in
// the middle of both mouths.
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/ConnectorElem.h"
#include "Pictal/GArc.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/library/Library.h"

#include <numbers>

namespace {

// Width, Height and Throat are free, and Reach follows from them. The parameters move the planes,
// the arcs are locked to the planes, and the extrusion adds the height.
void drawElbow(ADocument* doc, Family* family) {
    Drawing drawing(doc);
    // Reach runs from the crossing of the axes to either mouth: 150 + 300 / 2 = 300.
    constexpr double kWidth = 300, kHeight = 200, kThroat = 150, kReach = kThroat + kWidth / 2;
    const ElementId width = drawing.addParameter("Width", kWidth * kMm),
                    height = drawing.addParameter("Height", kHeight * kMm),
                    throat = drawing.addParameter("Throat", kThroat * kMm),
                    reach = drawing.addParameter("Reach", kReach * kMm);
    EXPECT_EQ(family->setFormula(reach, "Throat + Width / 2"), Err_Success);

    // The axes of both ducts cross at the origin. The centre of the bend is (-reach, reach).
    const auto addPair = [&](int axis, double distance, ElementId param) {
        const RefPlane *middle = drawing.addPlane(axis, 0), *low = drawing.addPlane(axis, -distance / 2 * kMm),
                       *high = drawing.addPlane(axis, distance / 2 * kMm);
        // Two equal segments keep the middle plane halfway. The dimension below sets just the
        // distance from low to high, so without this the pair could drift off the axis.
        LinearConstraint::create(doc, {Drawing::refTo(low), Drawing::refTo(middle), Drawing::refTo(high)},
                                 vecGetBasis(axis), vecGetBasis((axis + 1) % 3))
            ->setSegsEqual(true);
        drawing.addDimension(low, high, vecGetBasis(axis))->setSegParamId(drawing.evaluator, 0, param);
        return std::array{low, middle, high};
    };
    // Index 0 is the low plane, 1 the middle and 2 the high one. The duct is equally wide before
    // and after the bend, so x and y share a parameter.
    const auto x = addPair(0, kWidth, width), y = addPair(1, kWidth, width), z = addPair(2, kHeight, height);
    const RefPlane *startMouth = drawing.addPlane(0, -kReach * kMm), *endMouth = drawing.addPlane(1, kReach * kMm);
    drawing.addDimension(x[1], startMouth, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, reach);
    drawing.addDimension(y[1], endMouth, {0, 1, 0})->setSegParamId(drawing.evaluator, 0, reach);

    // The outline lies on the lowest plane, so extruding it by the height reaches z[2], here from
    // -100 to 100.
    VarSketch* outline = drawing.draw(new VarSketch(doc, drawing.addSketchPlane(z[0])->getId()));
    const auto addArc = [&](double radius, const RefPlane* startSide, const RefPlane* endSide) {
        // Angle 0 points to -y and pi / 2 to +x. With the outer radius of 450, the arc starts at
        // (-300, -150) on y[0] and ends at (150, 300) on x[2].
        const CurveElem* arc = outline->addCurve(Owner<GCurve>(
            new GArc(at(-kReach, kReach, -kHeight / 2), {0, -1, 0}, {1, 0, 0}, radius * kMm, 0, std::numbers::pi / 2)));
        const auto lock = [&](const RefPlane* plane, int end, const XYZ& way) {
            LinearConstraint::create(doc, {Drawing::refTo(plane), GeomRef(arc->getId(), -1, end)}, way, {0, 0, 1})
                ->setSegLocked(drawing.evaluator, 0, true);
        };
        // Two locks for each end fix it in x and y. The radius has no parameter and results from
        // these positions.
        lock(startMouth, 0, {1, 0, 0});
        lock(startSide, 0, {0, 1, 0});
        lock(endSide, 1, {1, 0, 0});
        lock(endMouth, 1, {0, 1, 0});
    };
    addArc(kThroat + kWidth, y[0], x[2]);
    addArc(kThroat, y[2], x[0]);
    const auto addLine = [&](const XYZ& from, const XYZ& to) { outline->addCurve(Owner<GCurve>(new GLine(from, to))); };
    // Both lines close the loop across the mouths. They get no locks here, but their ends coincide
    // with those of the arcs.
    addLine(at(kWidth / 2, kReach, -kHeight / 2), at(-kWidth / 2, kReach, -kHeight / 2));
    addLine(at(-kReach, kWidth / 2, -kHeight / 2), at(-kReach, -kWidth / 2, -kHeight / 2));
    EXPECT_EQ(PEP::bindProp(ExtrusionElem::create(doc, outline, 0, kHeight * kMm), FORM_END_OFFSET, height),
              Err_Success);

    // Drawn in the middle of both mouths, they stay there.
    for (const auto& [point, facing] : {std::pair(at(-kReach, 0), XYZ(-1, 0, 0)), {at(0, kReach), {0, 1, 0}}}) {
        // The order matters: the test expects connector 0 at the start mouth and connector 1 at
        // the end mouth. Both face away from the bend.
        ConnectorElem* connector = ConnectorElem::create(doc, point, facing, ConnectorDomainType::Hvac);
        connector->setProfile(ConnectorProfileType::Rectangular);
        EXPECT_EQ(PEP::bindProp(connector, CONNECTOR_WIDTH, width), Err_Success);
        EXPECT_EQ(PEP::bindProp(connector, CONNECTOR_HEIGHT, height), Err_Success);
    }
    const auto addType = [&](const char* name, double w, double h, double r) {
        // Reach is left out because its formula gives it, for example 100 + 600 / 2 = 400 for 600
        // x 300.
        EXPECT_EQ(drawing.addType(name, {{width, w * kMm}, {height, h * kMm}, {throat, r * kMm}}), Err_Success);
    };
    addType("300 x 200", 300, 200, 150);
    addType("600 x 300", 600, 300, 100);
    addType("200 x 400", 200, 400, 100);
}

}  // namespace

TEST_F(LibraryTest, ABendForDucts) {
    load(save("Bend", OST_DuctFitting, drawElbow));
    Drawing drawing(&building);
    // A quarter of a ring: pi / 4 * ((throat + width)^2 - throat^2) * height.
    for (const auto& [size, reach] : {std::pair(Size{"300 x 200", {450, 450, 200}, 28.27433}, 300),
                                      {{"600 x 300", {700, 700, 300}, 113.09734}, 400},
                                      {{"200 x 400", {300, 300, 400}, 25.13274}, 200}}) {
        const Instance* bend = nullptr;
        // Placed at the origin, so the mouths can be compared with their coordinates in the
        // family.
        change(&building, [&] { bend = drawing.place(drawing.findType("Bend", size.type), XYZ()); });
        expectSize(bend, size);
        const XYZ mouths[] = {at(-reach, 0), at(0, reach)};
        for (const int end : {0, 1}) {
            const Connector* connector = bend->getConnectorManager()->getAt(end);
            XYZ point;
            connector->getOrigin(&point);
            EXPECT_LT(vecDist(point, mouths[end]), 1e-6) << size.type;
            // stod stops at the first character that can't belong to the number, so "300 x 200"
            // gives the width, 300.
            EXPECT_NEAR(connector->getParameterValue(CONNECTOR_WIDTH)->asDouble(), std::stod(size.type) * kMm, 1e-9);
        }
    }
}
