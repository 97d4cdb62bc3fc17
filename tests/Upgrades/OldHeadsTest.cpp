// Grid heads, level heads and section tails used to be drawn with sizes from their types. They are replaced with
// annotations of the same size.
#include "Kernova/Views/MarkTypes.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Kernova/World.h"
#include "tests/support/OldDocument.h"

#include <cmath>

namespace {

// Checks how grid heads, level heads, section tails and elevation marks whose sizes were plain
// fields of a type become family symbols. A test adds types to doc, wraps it in an OldDocument,
// writes the former fields into the stored text with setOld, and only then calls open. Ids survive
// opening, so the ids returned by add find the same types in the opened document, where nameOf and
// the outlines show which symbol they got. Lengths are in feet, while symbol names give inches:
// 0.03125 becomes 3/8".
struct OldHeads : testing::Test {
    ADocument doc;

    // The units decide the outcome of opening: grid heads are replaced in an imperial project and
    // left alone in a metric one.
    explicit OldHeads(UnitSystem::Enum units = UnitSystem::Imperial) {
        World::changeIn(&doc, [&] { initStyleSettings(&doc, units); });
    }
    template <class Type>
    ElementId add(const char* name) {
        ElementId id;
        World::changeIn(&doc, [&] {
            auto* type = new Type(&doc);
            type->setName(name);
            id = doc.addElement(type);
        });
        return id;
    }
    // Puts the fields in front of the "@base" key in the element's stored text. The comma before
    // that key is added here, so fields must not end in one. Has to run before open, which reads
    // the changed text.
    static void setOld(OldDocument& old, ElementId id, const std::string& fields) {
        old.rewrite(id, "\"@base\":", fields + ",\"@base\":");
    }
    // An id without a FamilySymbol gives an empty string, so a missing head shows up as a wrong
    // name and not as a null dereference.
    static std::string nameOf(const ADocument& in, ElementId head) {
        const auto* type = in.getElementAs<FamilySymbol>(head);
        AString name;
        return type ? (type->getFamilyName() + ": " + type->getName(&name)).c_str() : "";
    }
    static size_t countTypes(const ADocument& in) {
        return in.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size();
    }
};

TEST_F(OldHeads, GridHeadsOfEqualRadiusShareAType) {
    const ElementId grids[] = {add<GridAttributes>("A"), add<GridAttributes>("B"), add<GridAttributes>("C"),
                               add<GridAttributes>("D"), add<GridAttributes>("E")};
    // The element named Bubble merely provides an id for the old category field of grid type E.
    // Opening must delete it, which is checked below.
    const ElementId level = add<LevelAttributes>("Level"), category = add<LevelAttributes>("Bubble");
    OldDocument old(doc, 670);
    // In inches the radii are 0.375, 0.375, 0.75, 0.7512 and 0. The first two share a symbol. The
    // fourth differs too much from the third to share one, but rounds to the same 3/4" name, so
    // its symbol gets the suffix 1.
    const char* radii[] = {"0.03125", "0.03125", "0.0625", "0.0626", "0"};
    for (int i = 0; i < 5; ++i)
        setOld(old, grids[i],
               std::string("\"m_bubbleRadius\":") + radii[i] +
                   (i == 4 ? ",\"m_bubbleCategoryId\":" + std::to_string(category.getInt()) : ""));
    setOld(old, level, "\"m_bubbleRadius\":0.03125");
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto headOf = [&](int i) { return opened->getElementAs<GridAttributes>(grids[i])->getFamilyTagId(); };
    EXPECT_EQ(nameOf(*opened, headOf(0)), "Grid head with bubble: 3/8\"");
    EXPECT_EQ(headOf(1), headOf(0));
    EXPECT_EQ(nameOf(*opened, headOf(2)), "Grid head with bubble: 3/4\"");
    EXPECT_EQ(nameOf(*opened, headOf(3)), "Grid head with bubble: 3/4\" 1");
    EXPECT_EQ(nameOf(*opened, headOf(4)), "Grid head without bubble: No bubble");
    EXPECT_EQ(nameOf(*opened, opened->getElementAs<LevelAttributes>(level)->getFamilyTagId()),
              "Level head with bubble: 3/8\"");
    EXPECT_FALSE(opened->getElement(category));
    // The names carry the radius, but the drawn head spans the diameter: a radius of 0.03125 gives
    // an outline 0.0625 wide and high.
    for (const auto& [i, radius] : {std::pair(0, 0.03125), {2, 0.0625}}) {
        const XYZ size = opened->getElementAs<FamilySymbol>(headOf(i))->getOutline().getSize();
        EXPECT_NEAR(size.x, 2 * radius, 1e-6);
        EXPECT_NEAR(size.y, 2 * radius, 1e-6);
    }
    old.expectDone();
}

TEST_F(OldHeads, SectionTailsKeepTheirSize) {
    const ElementId sections[] = {add<SectionAttributes>("A"), add<SectionAttributes>("B"), add<SectionAttributes>("C"),
                                  add<SectionAttributes>("D")};
    OldDocument old(doc, 747);
    // A and B are 1/4" wide and 1/2" long and share a symbol. C has no size at all and gets no
    // tail. D is 6" long without a width, and its symbol is named with a width of 1/32" instead of
    // zero.
    const char* sizes[] = {"\"m_tailWidth\":0.020833333333333332,\"m_tailLength\":0.041666666666666664",
                           "\"m_tailWidth\":0.020833333333333332,\"m_tailLength\":0.041666666666666664",
                           "\"m_tailWidth\":0,\"m_tailLength\":0", "\"m_tailWidth\":0,\"m_tailLength\":0.5"};
    for (int i = 0; i < 4; ++i)
        setOld(old, sections[i], sizes[i]);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto tailOf = [&](int i) {
        return opened->getElementAs<SectionAttributes>(sections[i])->getSectionTailFamilyTagId();
    };
    EXPECT_EQ(nameOf(*opened, tailOf(0)), "Section tail: 1/4\" 1/2\"");
    EXPECT_EQ(tailOf(1), tailOf(0));
    EXPECT_FALSE(tailOf(2).isValid());
    EXPECT_EQ(nameOf(*opened, tailOf(3)), "Section tail: 1/32\" 6\"");
    // One symbol for A and B together and one for D. A duplicate for B or a needless symbol for C
    // would raise the count.
    EXPECT_EQ(countTypes(*opened), 2u);
    ASSERT_TRUE(tailOf(0).isValid());
    // The tail lies along x, so its length of 1/24 foot is the x size and its width of 1/48 foot
    // the y size.
    const XYZ size = opened->getElementAs<FamilySymbol>(tailOf(0))->getOutline().getSize();
    EXPECT_NEAR(size.x, 1.0 / 24, 1e-6);
    EXPECT_NEAR(size.y, 1.0 / 48, 1e-6);
    old.expectDone();
}

// Equal sizes are not shared here: an elevation type gets a mark named after it, and the mark
// refers to a pointer symbol through its "Pointer Type" parameter. The loop variable shape serves
// as the old field value, as the index of the type and as the expected value of "Filled": 0 for
// the square, 1 for the circle.
TEST_F(OldHeads, EachElevationTypeGetsItsOwnMark) {
    const ElementId types[] = {add<InteriorElevAttributes>("A"), add<InteriorElevAttributes>("B")};
    OldDocument old(doc, 2415);
    for (int shape : {0, 1})
        setOld(
            old, types[shape],
            "\"m_pointerShape\":" + std::to_string(shape) +
                ",\"m_width\":0.02,\"m_arrowAngle\":1.0471975511965976,\"m_isFilled\":" + (shape ? "true" : "false") +
                ",\"m_textPosition\":3,\"m_viewNamePosition\":1,\"m_referenceLabelPosition\":3");
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    for (const AString& text : old.opened.leftOut)
        ADD_FAILURE() << text;
    for (int shape : {0, 1}) {
        const ElementId id = opened->getElementAs<InteriorElevAttributes>(types[shape])->getElevationSymbolId();
        EXPECT_EQ(nameOf(*opened, id), shape ? "Elevation mark, circle: B" : "Elevation mark, square: A");
        const auto* mark = opened->getElementAs<FamilySymbol>(id);
        ASSERT_TRUE(mark);
        const auto read = [&](const FamilySymbol* type, const char* name) {
            ParamStorage value;
            EXPECT_EQ(type->getParams().getParam_(type->getParams().lookup_(opened, name), &value), Err_Success)
                << name;
            return value;
        };
        const auto* pointer = opened->getElementAs<FamilySymbol>(read(mark, "Pointer Type").getElemId());
        ASSERT_TRUE(pointer);
        EXPECT_EQ(nameOf(*opened, pointer->getId()),
                  shape ? "Elevation pointer, circle: B" : "Elevation pointer, square: A");
        for (const FamilySymbol* type : std::initializer_list<const FamilySymbol*>{mark, pointer}) {
            EXPECT_EQ(read(type, "Width").getDbl(), 0.02);
            EXPECT_EQ(read(type, "Radius").getDbl(), 0.01);
        }
        EXPECT_EQ(read(pointer, "Filled").getInt(), shape);
        // One old position number turns into separate yes/no parameters. Position 3 puts the text
        // and the reference label inside, and the outside variants listed here must stay off.
        const std::pair<const char*, int> labels[] = {{"Text Inside", 1},
                                                      {"Text Outside Left", 0},
                                                      {"View Name Outside Center", 0},
                                                      {"Reference Label Inside", 1}};
        for (const auto& [name, shown] : labels)
            EXPECT_EQ(read(pointer, name).getInt(), shown) << name;
        // The tip of the arrow has an angle of 60 degrees.
        EXPECT_NEAR(pointer->getOutline().getMax().y, shape ? 0.02 : 0.01 * (1 + std::sqrt(3.0)), 1e-6);
        // The mark ends one radius below the origin for both shapes; only the height of the
        // pointer's tip depends on the shape. Tangents to the circle meet at 0.01 / sin 30° =
        // 0.02. On the square, the arrow starts at the upper edge, y = 0.01, and rises by 0.01 /
        // tan 30° = 0.0173.
        EXPECT_NEAR(mark->getOutline().getMin().y, -0.01, 1e-6);
    }
    old.expectDone();
}

// GoogleTest creates a fixture without arguments, so metric units need a class of their own.
struct OldMetricHeads : OldHeads {
    OldMetricHeads() : OldHeads(UnitSystem::Metric) {}
};

// The grid type has the same radius and document number as in the imperial test, where it gets a
// 3/8" head, so the units alone explain why it gets none here.
TEST_F(OldMetricHeads, OnlyElevationMarksChangeInMetricProjects) {
    const ElementId grid = add<GridAttributes>("A"), elevation = add<InteriorElevAttributes>("B");
    OldDocument old(doc, 670);
    setOld(old, elevation, "\"m_width\":0.02,\"m_arrowAngle\":1.5");
    setOld(old, grid, "\"m_bubbleRadius\":0.03125");
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_FALSE(opened->getElementAs<GridAttributes>(grid)->getFamilyTagId().isValid());
    EXPECT_TRUE(opened->getElementAs<InteriorElevAttributes>(elevation)->getElevationSymbolId().isValid());
}

}  // namespace
