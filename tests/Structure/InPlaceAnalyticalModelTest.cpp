// In-place beams and walls are analysed along the lines that were drawn with them.
#include "Ostrel/Exceptions.h"
#include "Structure/InPlaceAnalyticalModel.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "tests/Authoring/Building.h"

namespace {

// Draws in-place bodies that contain a model line and checks when that line becomes the body's
// analytical model. The category of the body and the category of the line's style decide this
// together, so drawBody takes both. The tests then follow the lines through moves, a parameter
// that switches analysis off and on, undo and reopening, and check the settings stored on the
// model.
struct InPlaceAnalyticalModelTest : Building {
    // A box of 6 x 1 x 1 at the origin, with a line along its centre.
    FamilyInstance* drawBody(ElementId category, ElementId categoryOfLine) {
        return drawInPlace(category, "Body", [&] {
            addBox({0, 0, 0}, {6, 1, 1});
            Owner<GCurve> line(new GLine({0, 0.5, 0}, {6, 0.5, 0}));
            // The line gets its category through its graphics style, and that category is what
            // marks it as analytical. The style must be set before the curve is moved into the
            // CurveElem.
            line->setGStyleId(
                doc.getStyleSettings()->getCategoryTable()->getGStyleId(categoryOfLine, GStyleType::Projection));
            // Within the lambda, a failed ASSERT ends only the drawing of the body; drawInPlace
            // still returns to the caller.
            ASSERT_TRUE(
                CurveElem::create(&doc, std::move(line), addSketchPlane(floor)->getId(), CurveElem::Type::Model));
        });
    }
    // Gives an empty array both for a null body and for one without a model, so callers can
    // compare sizes without checking first.
    static OwnerArr<GCurve> getLines(const Element* body) {
        const AnalyticalModel* model = body ? body->getAnalyticalModel() : nullptr;
        return model ? model->getCurvesImpl({}) : OwnerArr<GCurve>();
    }
    // The expected ends hold only for a body that was moved by (2, 3, 0) and whose level was
    // raised to 1: the drawn start (0, 0.5, 0) becomes (2, 3.5, 1) and the end (6, 0.5, 0) becomes
    // (8, 3.5, 1).
    static void expectLine(const Element* body, const char* when) {
        const OwnerArr<GCurve> lines = getLines(body);
        ASSERT_EQ(lines.size(), 1) << when;
        for (const int end : {0, 1}) {
            const XYZ at = lines[0]->getEnd(end);
            EXPECT_TRUE(vecAlmostEqual(at, {2 + 6.0 * end, 3.5, 1}))
                << when << ": " << at.x << ' ' << at.y << ' ' << at.z;
        }
        EXPECT_FALSE(lines[0]->isHidden()) << when;
    }
};

TEST_F(InPlaceAnalyticalModelTest, InPlaceBeamUsesItsDrawnAnalyticalLines) {
    FamilyInstance* beam = drawBody(OST_StructuralFraming, OST_FramingAnalyticalGeometry);
    ASSERT_TRUE(beam);
    change([&] {
        EXPECT_EQ(transformElements(&doc, {beam->getId()}, Trf::translation({2, 3, 0})), Err_Success);
        doc.getElementAs<Level>(floor->getId())->setElevation_(1);
    });
    EXPECT_NEAR(boxOf(beam).getMin().z, 1, 1e-9);
    expectLine(beam, "moved");
    // These are the lines within the beam itself, as opposed to the model's own curves, which
    // expectLine has just found visible.
    const Arr<const GCurve*> drawn = beam->getAnalyticalModelLines(true, true);
    ASSERT_EQ(drawn.size(), 1);
    EXPECT_TRUE(drawn[0]->isHidden()) << "the model shows it";

    // Looks the body up by id in the document it is given, because an element pointer from one
    // document is of no use in the reopened one. It makes two changes, out and then in, and the
    // undo calls below count on that.
    const auto takeOutAndIn = [](ADocument& building, ElementId id) {
        Element* body = building.getElement(id);
        expectLine(body, "before");
        for (const int isAnalysed : {0, 1}) {
            const IntegerParameterValue value(isAnalysed);
            changeIn(&building,
                     [&] { EXPECT_EQ(body->setParameterValue(STRUCTURAL_ANALYTICAL_MODEL, &value), Err_Success); });
            // The value doubles as the expected number of lines: 0 when taken out, 1 when taken
            // in.
            EXPECT_EQ(getLines(body).size(), isAnalysed);
        }
        expectLine(body, "taken in again");
    };
    takeOutAndIn(doc, beam->getId());
    // The first undo takes back the taking in, so no lines are left. The second takes back the
    // taking out, so the body is saved and reopened with its model present.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(getLines(beam).empty());
    ASSERT_TRUE(doc.getTransactions().undo());
    takeOutAndIn(*reopen(), beam->getId());
}

TEST_F(InPlaceAnalyticalModelTest, AnalyticalLinesNeedAMatchingCategory) {
    EXPECT_EQ(getLines(drawBody(OST_Walls, OST_WallsAnalyticalGeometry)).size(), 1);
    // An ordinary line in a wall makes no model, and neither does an analytical wall line in a
    // body of casework.
    EXPECT_FALSE(drawBody(OST_Walls, OST_Lines)->getAnalyticalModelId().isValid());
    EXPECT_FALSE(drawBody(OST_Casework, OST_WallsAnalyticalGeometry)->getAnalyticalModelId().isValid());
}

TEST_F(InPlaceAnalyticalModelTest, InPlaceModelKeepsItsAnalyticalSettings) {
    using Type = AnalyticalProjectionType;
    using Direction = AnalyticalDirection;
    using Links = AnalyticalRigidLinksOption;
    FamilyInstance* column = drawBody(OST_StructuralColumns, OST_ColumnAnalyticalGeometry);
    ASSERT_TRUE(column && column->getAnalyticalModel());
    auto* model = asKindOf<AnalyticalModelFamilyInstanceNonStructural>(column->getAnalyticalModelForWrite());
    ASSERT_TRUE(model);
    EXPECT_TRUE(model->isSingleCurve_());
    // Choosing a plane also switches the projection type of that direction to DatumPlane, without
    // a separate call.
    change([&] { model->setProjectionDatumPlane(Direction::ColumnTop, floor->getId()); });
    EXPECT_EQ(model->getProjectionType_(Direction::ColumnTop), Type::DatumPlane);
    EXPECT_EQ(column->getTopAnalyticalPlane(), floor->getId());
    // The rows run in order and build on each other. The first drops the plane chosen above. The
    // last asks for DatumPlane when no plane is set for the bottom, so the Own from the row before
    // it stays.
    const struct {
        Direction::Enum direction;
        Type::Enum asked, due;
        int code;
    } rows[] = {{Direction::ColumnTop, Type::NoShift, Type::NoShift, AnalyticalPlaneCode::NoShift},
                {Direction::ColumnBottom, Type::Own, Type::Own, AnalyticalPlaneCode::ColumnBottomOwn},
                {Direction::ColumnBottom, Type::DatumPlane, Type::Own, AnalyticalPlaneCode::ColumnBottomOwn}};
    for (const auto& row : rows) {
        change([&] { model->setProjectionType_(row.direction, row.asked); });
        EXPECT_EQ(model->getProjectionType_(row.direction), row.due);
        EXPECT_FALSE(model->getProjectionDatumPlane(row.direction).isValid());
        // Without a real plane, the column's plane id carries a code for the projection type, so
        // it is compared as a number.
        EXPECT_EQ((row.direction == Direction::ColumnTop ? column->getTopAnalyticalPlane()
                                                         : column->getBottomAnalyticalPlane())
                      .getInt(),
                  row.code);
    }
    EXPECT_EQ(model->getProjectionType_(Direction::Horizontal), Type::NotStored);
    for (const auto option : {Links::Enabled, Links::Disabled}) {
        change([&] { model->setRigidLinksOption_(option); });
        EXPECT_EQ(model->getRigidLinksOption_(), option);
    }
    EXPECT_THROW(model->getAlignmentMethod_(Direction::ColumnTop), ArgumentException);
}

}  // namespace
