// A window with glazing bars. Each type defines how many there are, and they are spaced evenly across the glass.
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Forms/Opening.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/library/Library.h"

namespace {

// Draws a window family whose formulas derive the panes and bars from the size and the numbers of
// columns and rows, then checks three of its types in a wall. drawWindow adds parameters first,
// then the reference planes they drive, then the outlines on those planes, and the types last. The
// test loads the saved family, places each type and compares its size and the volume left of the
// wall. Lengths here are in millimetres and are converted with kMm where the model needs them.
constexpr double kWidth = 1200, kHeight = 1500, kSill = 900, kFrame = 60;

// Looks for the plane by its reference and not by its position. Returns nullptr if the document
// has no such plane.
RefPlane* findMiddle(const ADocument& doc) {
    for (const ElementId id : doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (auto* plane = doc.getElementAs<RefPlane>(id); plane->getReferenceName() == FamilyPredefRef::CenterLeftRight)
            return plane;
    return nullptr;
}

void drawWindow(ADocument* doc, Family* family) {
    Drawing drawing(doc);
    const ElementId width = drawing.addParameter("Width", kWidth * kMm),
                    height = drawing.addParameter("Height", kHeight * kMm),
                    columns = drawing.addParameter("Columns", Owner<ParamDef>(new ParamDefInt), 4),
                    rows = drawing.addParameter("Rows", Owner<ParamDef>(new ParamDefInt), 3),
                    paneWidth = drawing.addParameter("Pane width", 1),
                    paneHeight = drawing.addParameter("Pane height", 1);
    // The 120 mm are the frame on both sides, twice kFrame, and must change with it. As drawn, a
    // pane is (1200 - 120) / 4 = 270 mm wide and (1500 - 120) / 3 = 460 mm high.
    EXPECT_EQ(family->setFormula(paneWidth, "(Width - 120 mm) / Columns"), Err_Success);
    EXPECT_EQ(family->setFormula(paneHeight, "(Height - 120 mm) / Rows"), Err_Success);

    // The opening, and the glass 60 mm inside it. Outlines drawn on these planes follow them.
    const double left = -kWidth / 2, right = kWidth / 2, bottom = kSill, top = kSill + kHeight;
    RefPlane* middle = findMiddle(*doc);
    middle->setDefinesOrigin(true);
    // The first index is the axis, 0 for x and 1 for z, and the second is the side, lower or
    // upper. Hence 2 * axis is the coordinate wherever these planes are used.
    const RefPlane* edges[2][2] = {{drawing.addPlane(0, left * kMm), drawing.addPlane(0, right * kMm)},
                                   {drawing.addPlane(2, bottom * kMm), drawing.addPlane(2, top * kMm)}};
    // Equal segments keep the window centred. At a width of 2000 mm the edges must lie 1000 mm to
    // either side of the middle.
    LinearConstraint::create(doc, {Drawing::refTo(edges[0][0]), Drawing::refTo(middle), Drawing::refTo(edges[0][1])},
                             {1, 0, 0}, {0, 0, 1})
        ->setSegsEqual(true);
    const RefPlane* glass[2][2];
    for (const int axis : {0, 1}) {
        const XYZ way = vecGetBasis(2 * axis);
        drawing.addDimension(edges[axis][0], edges[axis][1], way)
            ->setSegParamId(drawing.evaluator, 0, axis ? height : width);
        for (const int side : {0, 1}) {
            const double inwards = side ? -kFrame : kFrame;
            glass[axis][side] = drawing.addPlane(2 * axis, edges[axis][side]->getOrigin()[2 * axis] + inwards * kMm);
            // Locked, so the glass stays 60 mm inside the edge when the width or height of a type
            // moves that edge.
            drawing.addDimension(edges[axis][side], glass[axis][side], way, nullptr, true);
        }
    }

    const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(1, 0));
    // Takes millimetres. The four points go round the rectangle in order.
    const auto addRectangle = [&](double x0, double x1, double z0, double z1) {
        return drawing.addSketch(plane, {at(x0, 0, z0), at(x1, 0, z0), at(x1, 0, z1), at(x0, 0, z1)});
    };
    Opening::create(doc, family->getDummyRefId(0), addRectangle(left, right, bottom, top));

    // The second loop of the frame's outline leaves room for the glass.
    const double x0 = left + kFrame, x1 = right - kFrame, z0 = bottom + kFrame, z1 = top - kFrame;
    VarSketch* frame = addRectangle(left, right, bottom, top);
    const XYZ corners[] = {at(x0, 0, z0), at(x1, 0, z0), at(x1, 0, z1), at(x0, 0, z1)};
    // The remainder closes the loop, as the last line runs from corner 3 back to corner 0.
    for (int i = 0; i < 4; ++i)
        frame->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
    // From -35 to 35 mm the frame is 70 mm deep, which is the depth the test expects of every
    // type.
    ExtrusionElem::create(doc, frame, -35 * kMm, 35 * kMm);
    ExtrusionElem::create(doc, addRectangle(x0, x1, z0, z1), -3 * kMm, 3 * kMm);

    // The first bar of each row is one pane away from the frame. There is one bar fewer than there are panes.
    const ElementId numUpright = drawing.addParameter("Upright bars", Owner<ParamDef>(new ParamDefInt), 3),
                    numLevel = drawing.addParameter("Level bars", Owner<ParamDef>(new ParamDefInt), 2);
    EXPECT_EQ(family->setFormula(numUpright, "Columns - 1"), Err_Success);
    EXPECT_EQ(family->setFormula(numLevel, "Rows - 1"), Err_Success);
    // Draws one bar and repeats it along the axis. pane is the spacing in millimetres as drawn,
    // and the parameters distance and count take over for each type. The bar starts at 3 mm, where
    // the glass ends, and is 10 mm deep.
    const auto repeat = [&](int axis, VarSketch* bar, double pane, ElementId distance, ElementId count) {
        const ExtrusionElem* first = ExtrusionElem::create(doc, bar, 3 * kMm, 13 * kMm);
        BaseArray* row =
            BaseArray::create(doc, {first->getId()}, Trf::translation(pane * kMm * vecGetBasis(2 * axis)), 2);
        row->setCountParam(count);
        EXPECT_EQ(PEP::bindProp(row, ARRAY_DISTANCE, distance), Err_Success);
    };
    // The divisors must agree with the starting values of Columns and Rows, 4 and 3, so that the
    // drawing matches the formulas: 1080 / 4 = 270 and 1380 / 3 = 460.
    const double pane[] = {(x1 - x0) / 4, (z1 - z0) / 3};
    for (const int axis : {0, 1}) {
        const RefPlane* bar = drawing.addPlane(2 * axis, glass[axis][0]->getOrigin()[2 * axis] + pane[axis] * kMm);
        // Ties the first bar to the pane size. The array only sets the distance from one bar to
        // the next.
        drawing.addDimension(glass[axis][0], bar, vecGetBasis(2 * axis))
            ->setSegParamId(drawing.evaluator, 0, axis ? paneHeight : paneWidth);
    }
    // The bars are 20 mm wide with the plane in their middle. The first upright one is drawn from
    // -280 to -260 mm.
    repeat(0, addRectangle(x0 + pane[0] - 10, x0 + pane[0] + 10, z0, z1), pane[0], paneWidth, numUpright);
    repeat(1, addRectangle(x0, x1, z0 + pane[1] - 10, z0 + pane[1] + 10), pane[1], paneHeight, numLevel);

    const auto addType = [&](const char* name, double w, double h, int across, int up) {
        EXPECT_EQ(drawing.addType(name, {{width, w * kMm}, {height, h * kMm}, {columns, across}, {rows, up}}),
                  Err_Success);
    };
    addType("1200 x 1500", 1200, 1500, 4, 3);
    // Six columns give five upright bars at a distance of (2000 - 120) / 6 = 313.3 mm.
    addType("2000 x 1500", 2000, 1500, 6, 3);
    addType("800 x 800", 800, 800, 3, 3);
}

}  // namespace

TEST_F(LibraryTest, AWindowWithGlazingBars) {
    load(save("Window", OST_Windows, drawWindow));
    Drawing drawing(&building);
    const VWall* wall = nullptr;
    change(&building, [&] {
        const auto* type = drawing.draw(new BasicWallType(&building, 200 * kMm, WallFunction::Exterior));
        wall = makeNewWall(WallClass::Basic, &building, GLine(at(0, 0), at(9000, 0)), type->getId(),
                           drawing.addLevel(0)->getId(), 3000 * kMm);
    });
    // The centres 1500, 4000 and 6500 mm keep the windows apart in the 9 m wall. uncut starts as
    // the volume of the whole wall in cubic metres, 5.4.
    double x = 1500, uncut = 9 * 3 * 0.2;
    // The last number is the volume in litres. For the first type, frame 21.672, glass 8.9424,
    // upright bars 0.828 and level bars 0.432 add up to 31.8744, with the crossings of the bars
    // counted twice.
    for (const Size& size : {Size{"1200 x 1500", {1200, 70, 1500}, 31.8744},
                             {"2000 x 1500", {2000, 70, 1500}, 46.0904},
                             {"800 x 800", {800, 70, 800}, 15.7504}}) {
        const Instance* window = nullptr;
        change(&building, [&] { window = drawing.place(drawing.findType("Window", size.type), at(x, 0), wall); });
        expectSize(window, size);
        // The opening goes through the full 0.2 m of the wall, not just the 70 mm of the frame.
        // The first window takes 1200 * 1500 * 0.2 / 1e6 = 0.36 and leaves 5.04. The openings add
        // up because the windows stay in the wall.
        uncut -= size.box.x * size.box.z * 0.2 / 1e6;
        // The model measures in feet, so the volume is multiplied by 0.3048 cubed to get cubic
        // metres.
        EXPECT_NEAR(Drawing::volumeOfAll(wall) * std::pow(0.3048, 3), uncut, 1e-6);
        x += 2500;
    }
}
