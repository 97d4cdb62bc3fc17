// Parts that are hidden in a type must not cut the wall, emit light or carry signs.
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Graphics/DrawingOffice.h"

namespace {

// Builds families in which a yes/no parameter switches one part on or off, and compares the two
// types in a project. addTypes makes the pair "Two" and "One", expectHoles places each of them in
// a fresh wall and derives the hole area from the volume that is left. The lamp test counts light
// positions instead, and the last test changes the type of a placed rack and counts warnings. A
// family has to be saved or loaded before another one can nest it.
struct SwitchedHolesTest : DrawingOffice {
    // Creates two types; the part is only visible in one of them.
    static void addTypes(FamilyAuthor& author, Element* part) {
        // The parameter starts at 1, and "Two" is added without a value of its own, so the part
        // shows there. "One" sets it to 0. Tests rely on this order of meaning: first the type
        // with the part, then the one without it.
        const ElementId shows = author.addParameter("Second", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(1));
        EXPECT_EQ(PEP::bindProp(part, IS_VISIBLE_PARAM, shows), Err_Success);
        author.addType("Two");
        author.addType("One", {{shows, ParamStorage(0)}});
    }
    static const VWall* findWall(const ADocument& family) {
        for (const ElementId id : family.getAllElementIds())
            if (const auto* wall = family.getElementAs<VWall>(id))
                return wall;
        // Null means that the family has no wall. The callers use the result at once, so they need
        // a family template that contains one.
        return nullptr;
    }
    // In square metres.
    void expectHoles(const char* family, double first, double second) {
        loadFamily(&doc, getPath(family));
        // The first area is cut by both types, the second only by "Two". The wall measures 6 x 3 m
        // and is 0.3 m thick. For the door, "Two" leaves 0.3 * (18 - 2 - 1.89) = 4.233 cubic
        // metres, and "One" leaves 0.3 * (18 - 2) = 4.8.
        for (const auto& [type, area] : {std::pair("Two", first + second), {"One", first}}) {
            const VWall* wall = addWall(at(0, 0), at(6000, 0));
            change([&, name = type] {
                EXPECT_TRUE(Drawing::place(findType(family, name), at(3000, 0), wall)) << reason.c_str();
            });
            EXPECT_NEAR(volumeOfAll(wall) / std::pow(1000 * kMm, 3), 0.3 * (6 * 3 - area), 1e-6) << type;
            // The next type needs an uncut wall at the same place, otherwise the holes of both
            // types would add up.
            change([&] { doc.deleteElementAndChildren(wall->getId()); });
        }
    }
};

TEST_F(SwitchedHolesTest, HiddenNestedWindowDoesNotCutTheWall) {
    loadInsert("Window", OST_Windows);
    save("Door", OST_Doors, [&](FamilyAuthor& author) {
        const VWall* wall = findWall(*author.paper);
        const SketchPlane* plane = author.addSketchPlane(author.addPlane(1, 0));
        Opening::create(author.paper, wall->getId(),
                        author.addSketch(plane, {at(-500, 0), at(500, 0), at(500, 0, 2000), at(-500, 0, 2000)}));
        loadFamily(author.paper, getPath("Window"));
        // The opening ends at x = 500 and the window is placed at x = 1000. Their areas are simply
        // added in the expectation, so the two holes must not overlap.
        addTypes(author, author.place(author.findType("Window", "Window"), at(1000, 0), wall));
    });
    expectHoles("Door", 1.0 * 2.0, 0.9 * 2.1);
}

TEST_F(SwitchedHolesTest, SwitchedOffVoidDoesNotCutTheWall) {
    for (const int numSlots : {1, 2}) {
        const std::string name = "Slots" + std::to_string(numSlots);
        save(name.c_str(), OST_Windows, [&](FamilyAuthor& author) {
            const SketchPlane* plane = author.addSketchPlane(author.addPlane(1, 0));
            ExtrusionElem* slot = nullptr;
            for (int i = 0; i < numSlots; ++i) {
                // The slots start at x = -600 and x = 100 and are 500 wide, so a gap of 200
                // remains between them. After the loop, slot is the last one, and only this one is
                // switched. With a single slot, "One" must therefore leave the wall whole.
                const double x = 700 * i - 600;
                slot = ExtrusionElem::create(author.paper,
                                             author.addSketch(plane, {at(x, 0, 1000), at(x + 500, 0, 1000),
                                                                      at(x + 500, 0, 1500), at(x, 0, 1500)}),
                                             -1000 * kMm, 1000 * kMm, true);
                ASSERT_TRUE(ComplexOpening::create(author.paper, findWall(*author.paper)->getId(), slot->getId()));
            }
            addTypes(author, slot);
        });
        expectHoles(name.c_str(), 0.25 * (numSlots - 1), 0.25);
    }
}

TEST_F(SwitchedHolesTest, LampHiddenByATypeGivesNoLight) {
    save("Lamp", OST_LightingFixtures, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {100, 100, 100});
        author.draw(new ImposterLight(author.paper, 3, Trf()));
    });
    save("Desk", OST_Furniture, [&](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {1000, 1000, 700});
        loadFamily(author.paper, getPath("Lamp"));
        addTypes(author, author.place(author.findType("Lamp", "Lamp"), at(0, 0)));
    });
    loadFamily(&doc, getPath("Desk"));
    // The light is two levels deep, in a lamp inside a desk, so the visibility of the nested lamp
    // has to be respected when positions are collected.
    for (const auto& [type, number] : {std::pair("Two", 1), {"One", 0}}) {
        Arr<XYZ> lights;
        DLLAccess_Tarnhold::getInstance()->getImposterLightPositions(
            place(asKindOf<FamilySymbol>(findType("Desk", type)), {}), &lights);
        EXPECT_EQ(lights.size(), number) << type;
    }
}

TEST_F(SwitchedHolesTest, HidingTheShelfBehindASignAndARailShowsWarnings) {
    const FamilySymbol* signs = load("Sign", OST_GenericModel, [](FamilyAuthor& author) {
        author.family->setWorkPlaneBased(true);
        author.addBlock({0, 0, 0}, {100, 20, 5});
    });
    const FamilySymbol* rails = load("Rail", OST_GenericModel, [](FamilyAuthor& author) {
        author.family->setCurveBased(true);
        author.family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 100 * kMm);
        author.addBlock({0, 0, 0}, {100, 20, 5});
    });
    load("Rack", OST_Furniture, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {1000, 400, 30});
        // The switched shelf spans heights 500 to 530. The sign and the rail are placed at 510, so
        // they touch its front edge and not the lower board, which ends at 30.
        addTypes(author, author.addBlock({0, 0, 500}, {1000, 400, 530}));
    });
    FamilyInstance* rack = place(asKindOf<FamilySymbol>(findType("Rack", "Two")), {});
    change([&] {
        EXPECT_TRUE(Drawing::place(signs, at(500, 0, 510), rack)) << reason.c_str();
        EXPECT_TRUE(placeAlong(rails, at(100, 0, 510), at(400, 0, 510), rack)) << reason.c_str();
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    change([&] { Drawing::changeType(rack, findType("Rack", "One")->getId()); });
    // One warning is expected for the sign and one for the rail. The check before the change of
    // type makes sure that neither comes from placing them.
    ASSERT_EQ(doc.getFailures()->getShown().size(), 2u);
    for (const ShownFailure& warning : doc.getFailures()->getShown())
        EXPECT_TRUE(warning.text.contains("outside the face"));
}

}  // namespace
