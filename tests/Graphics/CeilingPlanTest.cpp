// Ceiling plans look up, and are mirrored to match the floor plan. Texts in them, and the symbols of lamps, must still
// be readable.
#include "tests/Graphics/DrawingOffice.h"

namespace {

// Provides a ceiling plan and components that carry a nested annotation, so that each test can
// compare what is seen with known coordinates.
struct CeilingPlanTest : DrawingOffice {
    DBViewPlan* ceiling = nullptr;

    CeilingPlanTest() {
        change([&] { ceiling = draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId(), true)); });
    }
    static void drawSign(FamilyAuthor& author) {
        // The lines differ in length and offset, so a flipped drawing can be told from an upright
        // one.
        author.addLine({0, 0, 0}, {3, 0, 0});
        author.addLine({0, 2, 0}, {1, 2, 0});
        author.addText("S", {0, 5, 0});
    }
    // The nested symbol is 100 in front of the component.
    const FamilyInstance* placeWithSign(const char* name, ElementId category, double height) {
        // The sign has to be saved first, because the outer family loads it from its file while
        // being authored.
        save("Sign", OST_GenericAnnotation, drawSign);
        return place(load(name, category,
                          [&](FamilyAuthor& author) {
                              author.addBlock({0, 0, height}, {80, 20, height + 80});
                              loadFamily(author.paper, getPath("Sign"));
                              author.place(author.findType("Sign", "Sign"), at(0, 100));
                          }),
                     {1000, 1000, 0});
    }
};

TEST_F(CeilingPlanTest, CeilingPlanShowsLampSymbols) {
    const Seen seen(ceiling, placeWithSign("Lamp", OST_LightingFixtures, 2500));
    EXPECT_EQ(seen.getTexts(), "S");
    // The symbol's origin is at y = 1000 + 100, and its 3 long line is drawn 100 times larger,
    // from x = 1000 to 1300.
    EXPECT_TRUE(seen.hasLine(1000, 1100, 1300, 1100));
}

TEST_F(CeilingPlanTest, CeilingPlanShowsAnnotationsTheRightWayUp) {
    const FamilySymbol* type = load("Note", OST_GenericAnnotation, drawSign);
    const Element* sign = nullptr;
    change([&] { sign = Drawing::place(type, at(1000, 1000), ceiling); });
    // This is the short line at y = 2, expected at 1000 + 2 * 100. Upside down it would be at 800.
    EXPECT_TRUE(Seen(ceiling, sign).hasLine(1000, 1200, 1100, 1200));
}

TEST_F(CeilingPlanTest, CeilingPlanHidesTextOfSocketsBelowItsCut) {
    const FamilyInstance* socket = placeWithSign("Socket", OST_ElectricalFixtures, 300);
    // Finding the text here shows that the symbol exists, so the empty ceiling plan below is not
    // due to a failed placement.
    EXPECT_EQ(Seen(plans[0], socket).getTexts(), "S");
    EXPECT_TRUE(Seen(ceiling, socket).isEmpty());
}

}  // namespace
