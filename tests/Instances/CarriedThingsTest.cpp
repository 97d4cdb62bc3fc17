// What hangs on something else goes where that is moved, with its tags and in its row.
#include "Annora/IndependentTag.h"
#include "Replico/BaseArray.h"
#include "tests/Instances/Kinds.h"

namespace {

// Hangs signs, lamps and sockets on columns, walls, ceilings and ledges, moves the carrier and
// compares the boxes of what it carries. A test loads the kinds it needs with loadKind, places
// them with placeOn and then changes the carrier. Positions go through at, in millimetres, and
// boxOf writes a box as text, less an optional shift. An unchanged text therefore proves that a
// thing has moved by just that shift.
struct CarriedThingsTest : KindProject, testing::Test {
    void loadKind(ElementId category, Template kind, const char* name) {
        KindFamily family;
        ASSERT_EQ(family.make(category, kind), "");
        ASSERT_EQ(load(family.doc, name), "");
    }
    // Without a host the thing stands by itself. The result is null if placing failed, which has
    // been recorded as a failure by then.
    const Instance* placeOn(const Element* host, const char* kind, const XYZ& where) {
        const Instance* placed = nullptr;
        EXPECT_EQ(change(doc, [&] { placed = d.place(type("Small", kind), where, host); }), 0) << told();
        EXPECT_TRUE(placed) << d.reason.c_str();
        return placed;
    }
    // Joins the boxes in the order of the row, with a bar between them. Just the first element of
    // each member is used, which is enough for rows made from a single lamp.
    std::string boxesOf(const BaseArray* row) const {
        std::string all;
        for (int i = 0; i < row->getCount(); ++i)
            all += (i ? " | " : "") + boxOf(doc.getElement(row->getMember(i)[0]));
        return all;
    }
    void undo() { ASSERT_TRUE(doc.getTransactions().undo()); }
};

TEST_F(CarriedThingsTest, ASignGoesUpWithTheStoreyOfItsColumnAndWithACopy) {
    loadKind(OST_Columns, Template::Plain, "Column");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const Instance *column = placeOn(nullptr, "Column", at(4000, 4000)),
                   *sign = placeOn(column, "Sign", at(4200, 3900, 150));
    const std::string before = boxOf(sign);
    // Neither the column nor the sign is named here. The level carries the column, and the column
    // carries the sign.
    EXPECT_EQ(change(doc, [&] { ground->setElevation_(400 * kMm); }), 0);
    EXPECT_EQ(boxOf(sign, at(0, 0, 400)), before);
    undo();
    // The copies come back as plain ids, so the sign is told from the column by its category.
    for (const ElementId id : pasteUpstairs({column->getId(), sign->getId()}))
        if (const Element* copy = doc.getElement(id); copy->getCategoryId() == OST_GenericModel)
            EXPECT_EQ(boxOf(copy, at(0, 0, 3000)), before);
}

TEST_F(CarriedThingsTest, ASignGoesUpWithTheFootOfItsColumn) {
    loadKind(OST_Columns, Template::Plain, "Column");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const ElementId column = placeOn(nullptr, "Column", at(4000, 4000))->getId();
    const Instance* signs[] = {placeOn(doc.getElement(column), "Sign", at(4200, 3900, 150)),
                               placeOn(doc.getElement(column), "Sign", at(4200, 4100, 1100))};  // above its top
    const std::string before[] = {boxOf(signs[0]), boxOf(signs[1])};
    const auto expectRaised = [&](double rise) {
        for (const int i : {0, 1})
            EXPECT_EQ(boxOf(signs[i], at(0, 0, rise)), before[i]) << i << " raised by " << rise;
    };
    // The offset is counted from the level and not from the last position: 300 after 100 raises
    // the signs by 300 in all, and -200 lowers them below where they began.
    for (const double foot : {100.0, 300.0, 600.0, -200.0}) {
        const DoubleParameterValue offset(foot * kMm);
        change(doc, [&] { doc.getElement(column)->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &offset); });
        EXPECT_EQ(told(), "");
        expectRaised(foot);
    }
    // Takes back the step to -200, which leaves the foot at 600.
    undo();
    expectRaised(600);
    change(doc, [&] { transformElements(&doc, {column}, Trf::translation(at(0, 0, 50))); });
    EXPECT_EQ(told(), "");
    expectRaised(600);  // columns stay between their levels
}

TEST_F(CarriedThingsTest, ALampIsTurnedOnceWhateverIsSelectedWithIt) {
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    const Instance* ledge = nullptr;
    change(doc, [&] { ledge = d.placeAlong(type("Small", "Ledge"), at(2000, 350, 900), at(4500, 350, 900), wall); });
    const Instance* lamp = placeOn(ledge, "Lamp", at(3000, 100, 1950));
    const GLine axis(at(1000, 500), at(1000, 500, 1000));
    // The lamp hangs on the ledge and the ledge on the wall, so a lamp that is selected as well
    // could be turned by its own selection and again by its carrier.
    for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{wall->getId()},
                                           {wall->getId(), ledge->getId(), lamp->getId()},
                                           {wall->getId(), lamp->getId()}}) {
        EXPECT_EQ(change(doc, [&] { EXPECT_EQ(rotateElements(&doc, ids, axis, M_PI / 2), 0); }), 0);
        // A quarter turn about (1000, 500) takes (2000, 350) to (1150, 1500) and (4500, 350) to
        // (1150, 4000), which gives the ledge its extent from 1500 to 4000. The lamp's point
        // (3000, 100) goes to (1400, 2500).
        EXPECT_EQ(boxOf(ledge), "1100 1500 900 .. 1600 4000 1900");
        EXPECT_EQ(boxOf(lamp), "1100 2500 1900 .. 1400 3500 2400") << ids.size() << " selected";
        undo();
    }
}

TEST_F(CarriedThingsTest, ARowIsMirroredWithItsCeiling) {
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    const ElementId first = placeOn(ceiling, "Lamp", at(2000, 4000, 2400))->getId();
    const struct {
        Trf step;
        const char* mirrored;
    } rows[] = {
        {Trf::translation(at(0, 1200)), "2000 20000 2000 .. 3000 20300 2500 | 2000 18800 2000 .. 3000 19100 2500"},
        {Trf::translation(at(1500, 500)), "2000 20000 2000 .. 3000 20300 2500 | 3500 19500 2000 .. 4500 19800 2500"}};
    for (const auto& [step, mirrored] : rows) {
        const BaseArray* row = nullptr;
        change(doc, [&] { row = BaseArray::create(&doc, {first}, step, 2); });
        ASSERT_TRUE(row);
        EXPECT_EQ(change(doc,
                         [&] {
                             EXPECT_EQ(mirrorElements(&doc, {ceiling->getId()}, Plane({0, 1, 0}, at(0, 12000))), 0);
                         }),
                  0);
        EXPECT_EQ(boxesOf(row), mirrored);
        // One undo for the mirroring and one for the row, so the next step starts from the single
        // lamp.
        undo();
        undo();
    }
}

TEST_F(CarriedThingsTest, ATagWithALeaderGoesWithTheWallOfItsSign) {
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const Instance* sign = placeOn(wall, "Sign", at(4000, 350, 1500));
    IndependentTag* tag = nullptr;
    change(doc, [&] {
        tag = d.draw(new IndependentTag(&doc, plan->getId(), HostOrLinkElementId(sign->getId()), at(4500, -800), true));
    });
    // Two links lie between the wall and the tag. The head moves by the same (700, 300) as the
    // wall, from (4500, -800) to (5200, -500).
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {wall->getId()}, Trf::translation(at(700, 300))); }), 0);
    EXPECT_TRUE(vecAlmostEqual(tag->getHead(), at(5200, -500)));
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {floor->getId()}, Trf::translation(at(700, 300))); }), 0);
    EXPECT_TRUE(vecAlmostEqual(tag->getHead(), at(5200, -500))) << "its wall stays";
}

TEST_F(CarriedThingsTest, WhatIsInAWallIsRaisedWithIt) {
    loadKind(OST_Doors, Template::Plain, "Door");
    loadKind(OST_ElectricalFixtures, Template::Wall, "Socket");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    loadKind(OST_Furniture, Template::Plain, "Desk");
    const struct {
        const Instance* thing;
        double rise;
    } rows[] = {{placeOn(wall, "Door", at(3000, 500)), 240},
                {placeOn(wall, "Socket", at(5000, 500, 300)), 240},
                {placeOn(wall, "Sign", at(7000, 350, 1500)), 240},
                {placeOn(nullptr, "Desk", at(9000, 0)), 0}};
    std::vector<std::string> before;
    for (const auto& row : rows)
        before.push_back(boxOf(row.thing));
    EXPECT_EQ(change(doc, [&] { wall->setHeightAboveLevel(240 * kMm); }), 0) << told();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_EQ(boxOf(rows[i].thing, at(0, 0, rows[i].rise)), before[i]) << i;
}

TEST_F(CarriedThingsTest, LampsThatNeedACeilingGoWhereItGoes) {
    loadKind(OST_LightingFixtures, Template::Ceiling, "Lamp");
    const Instance* lamp = placeOn(ceiling, "Lamp", at(4000, 4000, 2500));
    const BaseArray* row = nullptr;
    change(doc, [&] { row = BaseArray::create(&doc, {lamp->getId()}, Trf::translation(at(0, 1200)), 2); });
    ASSERT_TRUE(row);
    const std::string before = boxesOf(row);
    // The ceiling goes far beyond its old place, so lamps left behind would have none above them.
    // Nothing may be reported, and the way back must restore the row exactly.
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {ceiling->getId()}, Trf::translation(at(20000, 300))); }), 0);
    EXPECT_EQ(told(), "");
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {ceiling->getId()}, Trf::translation(at(-20000, -300))); }), 0);
    EXPECT_EQ(boxesOf(row), before);
    const ElementGroup* group = nullptr;
    // The group holds the ceiling alone. The lamps have to follow although the group doesn't
    // contain them.
    change(doc, [&] { group = ElementGroup::create(&doc, {ceiling->getId()}, "Room"); });
    const GLine axis(at(4000, 4000), at(4000, 4000, 1000));
    EXPECT_EQ(change(doc, [&] { rotateElements(&doc, {group->getId()}, axis, M_PI / 2); }), 0);
    // The first lamp's point lies on the axis and stays. The second one, 1200 further along y at
    // (4000, 5200), comes to (2800, 4000).
    EXPECT_EQ(boxesOf(row), "3700 4000 2500 .. 4000 5000 3000 | 2500 4000 2500 .. 2800 5000 3000");
}

}  // namespace
