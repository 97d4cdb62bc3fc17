// Components attached to something move with it, together with their tags and arrays.
#include "Annora/IndependentTag.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/PatternElem.h"
#include "tests/Instances/Kinds.h"
#include "tests/support/Phases.h"

namespace {

// Places components on walls, columns, floors, ceilings and other components, edits the carrier
// and compares bounding boxes as text. loadKind makes a small family of the wanted kind and loads
// it, placeOn attaches an instance of it, and boxesOf lists the members of an array. Most checks
// take a box before the edit and compare it with the box afterwards, shifted back by the expected
// distance. KindProject is not a test itself, so some tests create a second one as another
// building. Edits are separate transactions, and undo takes back one of them.
struct CarriedThingsTest : KindProject, testing::Test {
    void loadKind(ElementId category, Template kind, const char* name) {
        // The family document is only needed until it has been loaded, so it can be local. Both
        // steps return a text that is empty on success.
        KindFamily family;
        ASSERT_EQ(family.make(category, kind), "");
        ASSERT_EQ(load(family.doc, name), "");
    }
    const Instance* placeOn(const Element* host, const char* kind, const XYZ& where) {
        const Instance* placed = nullptr;
        // The host can be null for a component that stands free. A failure is reported here, but
        // null is still returned, and most callers use the result directly.
        EXPECT_EQ(change(doc, [&] { placed = d.place(type("Small", kind), where, host); }), 0) << told();
        EXPECT_TRUE(placed) << d.reason.c_str();
        return placed;
    }
    std::string boxesOf(const BaseArray* row) const {
        std::string all;
        // Only the first element of each member is listed, which is enough because the arrays here
        // repeat a single component.
        for (int i = 0; i < row->getCount(); ++i)
            all += (i ? " | " : "") + boxOf(doc.getElement(row->getMember(i)[0]));
        return all;
    }
    void undo() { ASSERT_TRUE(doc.getTransactions().undo()); }
};

TEST_F(CarriedThingsTest, ASignMovesWithTheStoreyOfItsColumn) {
    loadKind(OST_Columns, Template::Plain, "Column");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const Instance *column = placeOn(nullptr, "Column", at(4000, 4000)),
                   *sign = placeOn(column, "Sign", at(4200, 3900, 150));
    const std::string before = boxOf(sign);
    EXPECT_EQ(change(doc, [&] { ground->setElevation_(400 * kMm); }), 0);
    // The second argument of boxOf is taken off the box, so a sign that has risen by 400 gives the
    // same text as before.
    EXPECT_EQ(boxOf(sign, at(0, 0, 400)), before);
    undo();
    // The sign is pasted along with its column and must land one storey higher, which is 3000. The
    // copies are told apart by category, because the column is among them.
    for (const ElementId id : pasteUpstairs({column->getId(), sign->getId()}))
        if (const Element* copy = doc.getElement(id); copy->getCategoryId() == OST_GenericModel) {
            EXPECT_EQ(boxOf(copy, at(0, 0, 3000)), before);
        }
}

TEST_F(CarriedThingsTest, SignsFollowTheBaseOffsetOfTheirColumn) {
    loadKind(OST_Columns, Template::Plain, "Column");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const ElementId column = placeOn(nullptr, "Column", at(4000, 4000))->getId();
    // The signs are attached at different heights, one beside the column and one above its top,
    // since both have to follow even though the second has no face behind it.
    const Instance* signs[] = {placeOn(doc.getElement(column), "Sign", at(4200, 3900, 150)),
                               placeOn(doc.getElement(column), "Sign", at(4200, 4100, 1100))};  // above its top
    const std::string before[] = {boxOf(signs[0]), boxOf(signs[1])};
    const auto expectRaised = [&](double rise) {
        for (const int i : {0, 1})
            EXPECT_EQ(boxOf(signs[i], at(0, 0, rise)), before[i]) << i << " raised by " << rise;
    };
    // Each value replaces the previous offset instead of adding to it. The boxes are therefore
    // always compared with those taken before the first change, and -200 means below the original
    // position.
    for (const double foot : {100.0, 300.0, 600.0, -200.0}) {
        const DoubleParameterValue offset(foot * kMm);
        change(doc, [&] { doc.getElement(column)->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &offset); });
        EXPECT_EQ(told(), "");
        expectRaised(foot);
    }
    // This takes back the step to -200, so the offset is 600 again.
    undo();
    expectRaised(600);
    change(doc, [&] { transformElements(&doc, {column}, Trf::translation(at(0, 0, 50))); });
    EXPECT_EQ(told(), "");
    expectRaised(600);  // columns stay between their levels
}

// The column is joined to its wall, so it has solids of its own.
TEST_F(CarriedThingsTest, SignsAndLedgesArePlacedOnTheFrontOfAColumnInAWall) {
    loadKind(OST_Columns, Template::Plain, "Column");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    const ElementId column = placeOn(nullptr, "Column", at(4000, 500))->getId();
    const Instance *sign = placeOn(doc.getElement(column), "Sign", at(4500, 800, 100)), *ledge = nullptr;
    change(doc, [&] {
        // The line runs towards smaller x on this side of the wall. On the opposite side, the
        // other tests draw their ledges towards larger x.
        ledge = d.placeAlong(type("Small", "Ledge"), at(4900, 800, 250), at(4100, 800, 250), doc.getElement(column));
    });
    EXPECT_EQ(boxOf(sign), "3500 800 100 .. 4500 1300 400");
    EXPECT_EQ(boxOf(ledge), "4100 800 250 .. 4900 1300 1250");
    const DoubleParameterValue offset(300 * kMm);
    change(doc, [&] { doc.getElement(column)->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &offset); });
    // The base offset of 300 lifts the sign from 100 to 400 and the ledge from 250 to 550, while x
    // and y stay the same.
    EXPECT_EQ(boxOf(sign), "3500 800 400 .. 4500 1300 700");
    EXPECT_EQ(boxOf(ledge), "4100 800 550 .. 4900 1300 1550");
}

TEST_F(CarriedThingsTest, ASignIsPlacedOnTheCapOfAColumnInAWall) {
    KindFamily family;
    ASSERT_EQ(family.make(OST_Columns, Template::Plain), "");
    const auto drawCap = [&] {
        // The first argument of addPlane is the axis that the plane is perpendicular to, so 2
        // gives a horizontal one. The second is its position on that axis.
        const SketchPlane* plane = family.addSketchPlane(family.addPlane(2, 0));
        VarSketch* outline = family.addSketch(plane, {at(0, 0), at(1000, 0), at(1000, 350), at(0, 350)});
        EXPECT_TRUE(ExtrusionElem::create(&family.doc, outline, 500 * kMm, 600 * kMm));
    };
    ASSERT_EQ(change(family.doc, drawCap), 0) << told();
    ASSERT_EQ(load(family.doc, "Column"), "");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const Instance* column = placeOn(nullptr, "Column", at(4000, 500));
    // The cap reaches 350 forwards from the origin of the column, so its front is at y = 500 + 350
    // = 850. A height of 550 lies between its lower side at 500 and its upper side at 600.
    EXPECT_EQ(boxOf(placeOn(column, "Sign", at(4500, 850, 550))), "3500 850 550 .. 4500 1350 850");
}

// The shelf keeps its thickness, at a height that depends on that of the rack.
TEST_F(CarriedThingsTest, ASignFollowsTheEdgeOfItsShelf) {
    KindFamily rack;
    ASSERT_EQ(rack.make(OST_Furniture, Template::Plain), "");
    const auto drawShelf = [&] {
        const ElementId low = rack.length("Low", 300, true), high = rack.length("High", 330, true);
        // The formulas have to agree with the drawn shelf at first. With a height of 500, Low is
        // 300 and High is 330, which are the ends of the extrusion below.
        EXPECT_EQ(rack.family->setFormula(low, "Height * 0.6"), Err_Success);
        EXPECT_EQ(rack.family->setFormula(high, "Low + 30 mm"), Err_Success);
        ExtrusionElem* shelf =
            ExtrusionElem::create(&rack.doc,
                                  rack.addSketch(rack.addSketchPlane(rack.addPlane(2, 0)),
                                                 {at(0, -400), at(1000, -400), at(1000, 0), at(0, 0)}),
                                  300 * kMm, 330 * kMm);
        EXPECT_EQ(PEP::bindProp(shelf, ExtrusionElem::getEndParamId(0), low), Err_Success);
        EXPECT_EQ(PEP::bindProp(shelf, ExtrusionElem::getEndParamId(1), high), Err_Success);
    };
    ASSERT_EQ(change(rack.doc, drawShelf), 0) << told();
    ASSERT_EQ(load(rack.doc, "Rack"), "");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const ElementId id = placeOn(nullptr, "Rack", at(4000, 4000))->getId();
    // The front edge of the shelf is at y = 4000 - 400 = 3600, and 310 lies within its thickness
    // from 300 to 330.
    const Instance* sign = placeOn(doc.getElement(id), "Sign", at(4200, 3600, 310));
    const std::string before = boxOf(sign);
    for (const double height : {800.0, 400.0}) {
        const DoubleParameterValue value(height * kMm);
        change(doc, [&] {
            doc.getElement(id)->setParameterValue(d.findParameter(type("Small", "Rack"), "Height"), &value);
        });
        EXPECT_EQ(told(), "");
        // The shelf moves by 0.6 of the change in height. For 800 it rises by 180, for 400 it
        // sinks by 60. Both are measured from the original height of 500, because the values are
        // absolute.
        EXPECT_EQ(boxOf(sign, at(0, 0, (height - 500) * 0.6)), before);
    }
}

// The lamp and the fans were drawn before the shelves. The sign is on the second shelf.
TEST_F(CarriedThingsTest, ASignStaysOnItsShelfWhenAnotherPartAppearsOrDisappears) {
    // Builds the rack in two variants. With isChosenForEach, the lamp is switched at each
    // instance, otherwise by the type. With isDrawnAnew, an extra parameter is added before
    // everything else, so that the family differs from the one that was loaded first.
    const auto loadRack = [&](const char* name, bool isChosenForEach, bool isDrawnAnew) {
        KindFamily rack;
        ASSERT_EQ(rack.make(OST_Furniture, Template::Plain), "");
        const auto drawPart = [&](double z) {
            const SketchPlane* plane = rack.addSketchPlane(rack.addPlane(2, 0));
            VarSketch* outline = rack.addSketch(plane, {at(0, -400), at(1000, -400), at(1000, 0), at(0, 0)});
            return ExtrusionElem::create(&rack.doc, outline, z * kMm, (z + 30) * kMm);
        };
        const auto drawRow = [&](double z) {
            // Two boards are made, the second one 100 higher. The shelves are thus at 300 and 400,
            // and the sign is attached at 410, to the edge of the second.
            return BaseArray::create(&rack.doc, {drawPart(z)->getId()}, Trf::translation(at(0, 0, 100)), 2);
        };
        const auto drawParts = [&] {
            if (isDrawnAnew)
                rack.length("Reach", 100, false);
            const ElementId hasLamp = rack.addParameter("Lamp", Owner<ParamDef>(new ParamDefYesNo), 0),
                            numFans = rack.addParameter("Fans", Owner<ParamDef>(new ParamDefInt), 2);
            EXPECT_EQ(rack.family->setInstanceParam(hasLamp, isChosenForEach), Err_Success);
            EXPECT_EQ(PEP::bindProp(drawPart(2000), IS_VISIBLE_PARAM, hasLamp), Err_Success);
            drawRow(1500)->setCountParam(numFans);
            drawRow(300);
            // Compared with the first type, this one shows the lamp and has a third fan. Both come
            // before the shelves, so a sign that merely counted parts would end up on a different
            // one.
            EXPECT_EQ(rack.addType("Ventilated", {{hasLamp, 1}, {numFans, 3}}), Err_Success);
        };
        ASSERT_EQ(change(rack.doc, drawParts), 0) << told();
        ASSERT_EQ(load(rack.doc, name), "");
    };
    loadKind(OST_GenericModel, Template::Face, "Sign");
    for (const bool isChosenForEach : {false, true}) {
        const char* name = isChosenForEach ? "Rack with a choice" : "Rack";
        loadRack(name, isChosenForEach, false);
        const ElementId id = placeOn(nullptr, name, at(4000, 4000))->getId();
        const auto setLamp = [&](int has) {
            const IntegerParameterValue value(has);
            change(doc, [&] {
                doc.getElement(id)->setParameterValue(d.findParameter(type("Small", name), "Lamp"), &value);
            });
        };
        // The lamp has to be on before the sign is attached, since this case tests its
        // disappearance. The other case starts without it and tests the appearance.
        if (isChosenForEach)
            setLamp(1);
        const ElementId signId = placeOn(doc.getElement(id), "Sign", at(4200, 3600, 410))->getId();
        const std::string before = boxOf(doc.getElement(signId));
        if (isChosenForEach) {
            // Loading the family again under the same name replaces its parts, and only then is
            // the lamp switched off. The sign has to find its shelf after both steps.
            loadRack(name, true, true);
            setLamp(0);
        } else {
            change(doc, [&] { Drawing::changeType(doc.getElement(id), type("Ventilated", name)->getId()); });
        }
        EXPECT_EQ(told(), "") << name;
        EXPECT_EQ(boxOf(doc.getElement(signId)), before) << name;
    }
}

// The type had a lamp in the other project at first, so its parts are numbered differently there.
TEST_F(CarriedThingsTest, ASignStaysOnItsShelfWhenBothArePastedIntoAnotherProject) {
    KindFamily rack, sign;
    ASSERT_EQ(rack.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face), "");
    const auto drawPart = [&](double z) {
        const SketchPlane* plane = rack.addSketchPlane(rack.addPlane(2, 0));
        VarSketch* outline = rack.addSketch(plane, {at(0, -400), at(1000, -400), at(1000, 0), at(0, 0)});
        return ExtrusionElem::create(&rack.doc, outline, z * kMm, (z + 30) * kMm);
    };
    const auto drawParts = [&] {
        const ElementId hasLamp = rack.addParameter("Lamp", Owner<ParamDef>(new ParamDefYesNo), 0);
        EXPECT_EQ(PEP::bindProp(drawPart(2000), IS_VISIBLE_PARAM, hasLamp), Err_Success);
        BaseArray::create(&rack.doc, {drawPart(300)->getId()}, Trf::translation(at(0, 0, 100)), 2);
    };
    ASSERT_EQ(change(rack.doc, drawParts), 0) << told();
    KindProject other;
    // Both projects get the same two families, so the pasted components meet types with the same
    // names in the other project.
    for (KindProject* house : {static_cast<KindProject*>(this), &other}) {
        ASSERT_EQ(house->load(rack.doc, "Rack"), "");
        ASSERT_EQ(house->load(sign.doc, "Sign"), "");
    }
    // The lamp is switched on, a rack is placed, and then the same is repeated with the lamp off.
    // The type thus ends in the state that it has in the first project, but with a different past.
    for (const int hasLamp : {1, 0})
        change(other.doc, [&] {
            FamilySymbol* type = other.type("Small", "Rack");
            const IntegerParameterValue value(hasLamp);
            type->setParameterValue(other.d.findParameter(type, "Lamp"), &value);
            other.d.place(type, at(8000, 4000));
        });
    const Instance *placed = placeOn(nullptr, "Rack", at(4000, 4000)),
                   *onShelf = placeOn(placed, "Sign", at(4200, 3600, 410));
    Arr<ElementId> pasted;
    change(other.doc, [&] {
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {placed->getId(), onShelf->getId()}), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, &pasted), Err_Success);
    });
    EXPECT_EQ(told(), "");
    for (const ElementId id : pasted)
        if (const auto* copy = other.doc.getElementAs<Instance>(id);
            copy && copy->getCategoryId() == OST_GenericModel) {
            // The boxes must be equal without any shift, as nothing moves the components during
            // pasting.
            EXPECT_EQ(boxOf(copy), boxOf(onShelf));
        }
}

// Each component is pasted separately, so that nothing else determines its storey: on, in and below existing elements.
TEST_F(CarriedThingsTest, PastedComponentsKeepTheirHeightAboveTheLevel) {
    const struct {
        const char* name;
        Template kind;
        const Element* host;
        XYZ point;
    } rows[] = {{"Lamp", Template::Face, ceiling, at(4000, 4000, 2500)},
                {"Spot", Template::Ceiling, ceiling, at(4000, 4000, 2500)},
                {"Drain", Template::Floor, floor, at(4000, 4000)},
                {"Desk", Template::Plain, floor, at(4000, 4000)},
                {"Sign", Template::Face, wall, at(4000, 400, 1500)}};
    KindProject other;
    // Both houses get an upper storey with a floor, a ceiling and a wall 3000 above those on the
    // ground. Each pasted component therefore finds a matching carrier.
    for (KindProject* house : {static_cast<KindProject*>(this), &other})
        change(house->doc, [&] {
            const auto outline = [&] {
                return house->d.addSketch(
                    house->d.addSketchPlane(house->upper),
                    {at(1000, 1000, 3000), at(11000, 1000, 3000), at(11000, 9000, 3000), at(1000, 9000, 3000)});
            };
            Floor::create(&house->doc, house->layers, outline());
            Ceiling::create(&house->doc, house->layers, outline())->setHeightAboveLevel(2500 * kMm);
            makeNewWall(WallClass::Basic, &house->doc, GLine(at(1000, 500, 3000), at(11000, 500, 3000)), house->layers,
                        house->upper->getId(), 3000 * kMm);
        });
    for (const auto& [name, kind, host, point] : rows) {
        loadKind(OST_GenericModel, kind, name);
        const Instance* placed = placeOn(host, name, point);
        // There are four ways for each component: into the same or the other project, and either
        // by naming the level or by a shift of 3000. All four must give the same height.
        for (const auto& [target, isByLevel] :
             {std::pair<KindProject*, bool>(this, true), {this, false}, {&other, true}, {&other, false}}) {
            Arr<ElementId> pasted;
            change(target->doc, [&, to = target, byLevel = isByLevel] {
                PasteOptions options;
                if (byLevel)
                    options.levelId = to->upper->getId();
                else
                    options.trf = Trf::translation(at(0, 0, 3000));
                EXPECT_EQ(copyToClipboard(&doc, nullptr, {placed->getId()}), Err_Success);
                EXPECT_EQ(pasteFromClipboard(&to->doc, nullptr, options, &pasted), Err_Success);
            });
            EXPECT_EQ(told(), "") << name << isByLevel;
            int numFound = 0;
            for (const ElementId id : pasted)
                if (const auto* copy = target->doc.getElementAs<Instance>(id)) {
                    EXPECT_EQ(boxOf(copy, at(0, 0, 3000)), boxOf(placed)) << name << isByLevel;
                    // Pasting can return elements of other classes as well, so only the instances
                    // are counted. There must be exactly one.
                    ++numFound;
                }
            EXPECT_EQ(numFound, 1) << name << isByLevel;
            // The copy and the clipboard are removed, so that the next round starts with the same
            // contents.
            ASSERT_TRUE(target->doc.getTransactions().undo());
            clearClipboards();
        }
    }
}

TEST_F(CarriedThingsTest, LampsRotateOnceWhenSelectedWithTheirHost) {
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    const Instance* ledge = nullptr;
    change(doc, [&] { ledge = d.placeAlong(type("Small", "Ledge"), at(2000, 350, 900), at(4500, 350, 900), wall); });
    const Instance* lamp = placeOn(ledge, "Lamp", at(3000, 100, 1950));
    const GLine axis(at(1000, 500), at(1000, 500, 1000));
    // The ledge is attached to the wall and the lamp to the ledge. The sets name the wall alone,
    // all three, or the wall and the lamp without the ledge between them. The lamp must not turn
    // once for itself and again with its carrier.
    for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{wall->getId()},
                                           {wall->getId(), ledge->getId(), lamp->getId()},
                                           {wall->getId(), lamp->getId()}}) {
        EXPECT_EQ(change(doc, [&] { EXPECT_EQ(rotateElements(&doc, ids, axis, M_PI / 2), 0); }), 0);
        // A quarter turn about (1000, 500) maps (x, y) to (1500 - y, x - 500). The ledge lies
        // between x = 2000 and 4500, which gives y = 1500 to 4000, and between y = -100 and 400,
        // which gives x = 1600 to 1100.
        EXPECT_EQ(boxOf(ledge), "1100 1500 900 .. 1600 4000 1900");
        EXPECT_EQ(boxOf(lamp), "1100 2500 1900 .. 1400 3500 2400") << ids.size() << " selected";
        undo();
    }
}

TEST_F(CarriedThingsTest, GroupedLedgesRotateWithoutAWall) {
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    ElementGroup *group = nullptr, *second = nullptr;
    Trf halfTurn;
    // The half turn about (0, -5000) maps (x, y) to (-x, -10000 - y). The copies of the ledges
    // thus land far from the wall that carries the originals.
    halfTurn.setToRotationAtPoint(at(0, -5000), {0, 0, 1}, M_PI);
    change(doc, [&] {
        Arr<ElementId> ledges;
        for (const int z : {900, 2000})
            ledges.push_back(d.placeAlong(type("Small", "Ledge"), at(2000, 350, z), at(4500, 350, z), wall)->getId());
        group = ElementGroup::create(&doc, ledges, "Ledges");
        second = group->place(halfTurn);
    });
    told();
    const auto look = [&] {
        std::string boxes;
        for (const auto& [index, id] : second->getMembers())
            if (const auto* ledge = doc.getElementAs<Instance>(id))
                boxes += (boxes.empty() ? "" : " | ") + boxOf(ledge);
        return boxes;
    };
    EXPECT_EQ(look(), "-4500 -10400 900 .. -2000 -9900 1900 | -4500 -10400 2000 .. -2000 -9900 3000");
    const GLine axis(at(0, 0), at(0, 0, 1000));
    change(doc, [&] { EXPECT_FALSE(rotateElements(&doc, {second->getId()}, axis, M_PI / 2)); });
    // A quarter turn about the origin maps (x, y) to (-y, x), so y from -10400 to -9900 becomes x
    // from 10400 to 9900. The mirror afterwards changes the sign of x only. Heights stay the same
    // throughout.
    EXPECT_EQ(look(), "9900 -4500 900 .. 10400 -2000 1900 | 9900 -4500 2000 .. 10400 -2000 3000");
    change(doc, [&] { EXPECT_FALSE(mirrorElements(&doc, {second->getId()}, Plane({1, 0, 0}, XYZ()))); });
    EXPECT_EQ(look(), "-10400 -4500 900 .. -9900 -2000 1900 | -10400 -4500 2000 .. -9900 -2000 3000");
}

TEST_F(CarriedThingsTest, AttachedComponentsFollowTheirWallsPhaseAndOption) {
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    loadKind(OST_GenericModel, Template::Face, "Vase");
    const Instance* ledge = nullptr;
    change(doc, [&] { ledge = d.placeAlong(type("Small", "Ledge"), at(2000, 350, 900), at(4500, 350, 900), wall); });
    const Instance* vase = placeOn(ledge, "Vase", at(3000, 100, 1950));
    ElementId today, next, option;
    change(doc, [&] {
        today = addPhase(&doc), next = addPhase(&doc);
        option = d.draw(new DesignOptionSet(&doc, "Wall"))->addOption("There")->getId();
        // All three start in the same phase. Only the wall is edited afterwards, so the values
        // checked on the ledge and the vase must come from it, for the vase by way of the ledge.
        for (Element* each :
             {static_cast<Element*>(wall), doc.getElement(ledge->getId()), doc.getElement(vase->getId())})
            each->setPhaseCreated_(today);
    });
    change(doc, [&] { wall->setPhaseDemolished_(next), wall->setDesignOptionId(option); });
    for (const Instance* each : {ledge, vase}) {
        EXPECT_EQ(each->getDemolishedPhaseId(), next);
        EXPECT_EQ(each->getDesignOptionId(), option);
    }
}

TEST_F(CarriedThingsTest, ARowOfLampsIsMirroredWithItsCeiling) {
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    const ElementId first = placeOn(ceiling, "Lamp", at(2000, 4000, 2400))->getId();
    const struct {
        // The first step goes along one axis, the second is slanted. A mirror that kept the step
        // of the array would put the second lamp in the wrong place.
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
                             // The mirror plane at y = 12000 maps y to 24000 - y. The first lamp
                             // lies between y = 3700 and 4000 and comes to 20000 to 20300. With a
                             // step of 1200 the second comes to 18800 to 19100. The array itself
                             // is not selected, only the ceiling.
                             EXPECT_EQ(mirrorElements(&doc, {ceiling->getId()}, Plane({0, 1, 0}, at(0, 12000))), 0);
                         }),
                  0);
        EXPECT_EQ(boxesOf(row), mirrored);
        // Two steps are taken back, the mirror and the array, so that the next row starts from a
        // single lamp again.
        undo();
        undo();
    }
}

// The copies are on no plane of the document.
TEST_F(CarriedThingsTest, ARingOfSignsCanStartOnAReferencePlane) {
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const SketchPlane* upright = nullptr;
    change(doc, [&] { upright = d.addSketchPlane(d.addPlane(1, 4000 * kMm)); });
    const ElementId first = placeOn(upright, "Sign", at(5000, 4000, 1000))->getId();
    Trf quarter;
    // Four quarter turns about (5000, 5000) close the ring, and the first sign counts as one of
    // the four. A turn maps (x, y) to (10000 - y, x), so the box from (5000, 3500) to (6000, 4000)
    // becomes (6000, 5000) to (6500, 6000).
    quarter.setToRotationAtPoint(at(5000, 5000), {0, 0, 1}, M_PI / 2);
    const BaseArray* ring = nullptr;
    EXPECT_EQ(change(doc, [&] { ring = BaseArray::create(&doc, {first}, quarter, 4); }), 0);
    ASSERT_TRUE(ring);
    EXPECT_EQ(told(), "");
    EXPECT_EQ(boxesOf(ring),
              "5000 3500 1000 .. 6000 4000 1300 | 6000 5000 1000 .. 6500 6000 1300 | "
              "4000 6000 1000 .. 5000 6500 1300 | 3500 4000 1000 .. 4000 5000 1300");
}

TEST_F(CarriedThingsTest, MovingAWallMovesTheTagsOfItsSigns) {
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const Instance* sign = placeOn(wall, "Sign", at(4000, 350, 1500));
    IndependentTag* tag = nullptr;
    change(doc, [&] {
        tag = d.draw(new IndependentTag(&doc, plan->getId(), HostOrLinkElementId(sign->getId()), at(4500, -800), true));
    });
    // Only the wall is moved. The tag belongs to a sign on it, so its head has to take the same
    // step, from (4500, -800) to (5200, -500).
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {wall->getId()}, Trf::translation(at(700, 300))); }), 0);
    EXPECT_TRUE(vecAlmostEqual(tag->getHead(), at(5200, -500)));
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {floor->getId()}, Trf::translation(at(700, 300))); }), 0);
    // The floor takes the same step, but it carries neither the sign nor its wall, so nothing may
    // happen to the tag.
    EXPECT_TRUE(vecAlmostEqual(tag->getHead(), at(5200, -500))) << "its wall stays";
}

TEST_F(CarriedThingsTest, ComponentsOnAWallAreRaisedWithIt) {
    loadKind(OST_Doors, Template::Plain, "Door");
    loadKind(OST_ElectricalFixtures, Template::Wall, "Socket");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    loadKind(OST_Furniture, Template::Plain, "Desk");
    // Each row holds a component and the rise that is expected for it. The desk has no host and is
    // expected to stay, so a change that lifts everything on the storey would be noticed.
    const struct {
        const Instance* thing;
        double rise;
    } rows[] = {{placeOn(wall, "Door", at(3000, 500)), 240},
                {placeOn(wall, "Socket", at(5000, 500, 300)), 240},
                {placeOn(wall, "Sign", at(7000, 350, 1500)), 240},
                {placeOn(nullptr, "Desk", at(9000, 0)), 0}};
    std::vector<std::string> before;
    // The boxes are all taken before the wall is edited, as the components are compared through
    // the same pointers later.
    for (const auto& row : rows)
        before.push_back(boxOf(row.thing));
    EXPECT_EQ(change(doc, [&] { wall->setHeightAboveLevel(240 * kMm); }), 0) << told();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_EQ(boxOf(rows[i].thing, at(0, 0, rows[i].rise)), before[i]) << i;
}

// The line of the wall stays at its original height.
TEST_F(CarriedThingsTest, RowsStandAtTheRaisedLevelOfTheirWall) {
    loadKind(OST_Furniture, Template::Wall, "Locker");
    change(doc, [&] { ground->setElevation_(80 * kMm); });
    const BaseArray* row = nullptr;
    change(doc, [&] {
        // The point is given at the raised level of 80. The members are 1000 apart and 1000 wide,
        // so they stand side by side, and each of them must start at 80.
        const Instance* first = d.place(type("Small", "Locker"), at(3000, 500, 80), wall);
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation(at(1000, 0)), 3);
    });
    EXPECT_EQ(told(), "");
    EXPECT_EQ(boxesOf(row), "3000 500 80 .. 4000 800 580 | 4000 500 80 .. 5000 800 580 | 5000 500 80 .. 6000 800 580");
}

// Only components placed on the floor keep their height above it.
TEST_F(CarriedThingsTest, RaisingAFloorWarnsAboutEmbeddedFurniture) {
    loadKind(OST_Doors, Template::Plain, "Door");
    loadKind(OST_Furniture, Template::Wall, "Locker");
    loadKind(OST_Furniture, Template::Plain, "Desk");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    Floor* boards = nullptr;
    const auto corners = [](double z) {
        return std::vector<XYZ>{at(1000, 600, z), at(11000, 600, z), at(11000, 3000, z), at(1000, 3000, z)};
    };
    change(doc, [&] { boards = Floor::create(&doc, layers, d.addSketch(plane, corners(0))); });
    // These three must be named by the warning: the door and the locker in the wall, and a desk
    // that was placed without a host where the floor is.
    const kvo::Set<ElementId> left = {placeOn(wall, "Door", at(3000, 500))->getId(),
                                      placeOn(wall, "Locker", at(5000, 500))->getId(),
                                      placeOn(nullptr, "Desk", at(7000, 650))->getId()};
    // The next components must not be named. The first desk is attached to the floor and goes with
    // it, the sign hangs on the wall, and the last desk stands beyond the edge of the floor at y =
    // 3000.
    placeOn(boards, "Desk", at(9000, 2000)), placeOn(wall, "Sign", at(7000, 600, 1500));
    placeOn(nullptr, "Desk", at(7000, 5000));
    const auto raise = [&](double height, const kvo::Set<ElementId>& withIt) {
        // Earlier warnings are cleared, so the result contains just the elements that this change
        // is about. The floor and the given components move in one transaction, because the check
        // has to see their final positions together.
        doc.getFailures()->clearShown();
        Transaction transaction({}, &doc, "Raise");
        boards->setHeightAboveLevel(height * kMm);
        transformElements(&doc, withIt, Trf::translation(at(0, 0, height)));
        EXPECT_EQ(transaction.commit(), Err_Success);
        kvo::Set<ElementId> named;
        for (const ShownFailure& shown : doc.getFailures()->getShown())
            named.insert(shown.elements.begin(), shown.elements.end());
        return named;
    };
    EXPECT_EQ(raise(100, {}), left);
    undo();
    // Lowering the floor leaves a gap under the same components, so they are named as well.
    EXPECT_EQ(raise(-50, {}), left);
    undo();
    // When the components are moved by the same distance as the floor, nothing is left to report.
    EXPECT_EQ(raise(100, left), kvo::Set<ElementId>());
    undo();
    doc.getFailures()->clearShown();
    change(doc, [&] {  // the floor now ends in front of them
        Drawing::move(const_cast<CurveElem*>(boards->getSketch()->getCurveElem(0)), at(0, 700));
    });
    EXPECT_NE(told().find("no longer on their floor"), std::string::npos) << told();
}

// The ends of its edge stay where they are.
TEST_F(CarriedThingsTest, FlatteningARoundFloorWarnsAboutFurnitureBesideIt) {
    loadKind(OST_Furniture, Template::Plain, "Desk");
    CurveElem* edge = nullptr;
    change(doc, [&] {
        VarSketch* outline = d.draw(new VarSketch(&doc, plane->getId()));
        outline->addCurve(Owner<GCurve>(new GLine({60, 0, 0}, {80, 0, 0})));
        // The edge is a half circle of radius 10 about (70, 0), so the floor reaches y = 10 in the
        // middle. The desk is placed at y = 7, inside it.
        edge = outline->addCurve(Owner<GCurve>(new GArc({70, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI)));
        Floor::create(&doc, layers, outline);
    });
    placeOn(nullptr, "Desk", {69, 7, 0});
    change(doc, [&] {
        const double start = std::asin(0.6);
        // The new arc has its centre at y = -7.5 and a radius of 12.5. At the start angle, y is
        // -7.5 + 12.5 * 0.6 = 0 and x is 70 + 12.5 * 0.8 = 80, so it meets the straight edge as
        // before. Its top is at y = 5, below the desk.
        Owner<GCurve> flat(new GArc({70, -7.5, 0}, {1, 0, 0}, {0, 1, 0}, 12.5, start, M_PI - start));
        EXPECT_EQ(edge->getCurveDriverForWrite()->setCurve(edge, std::move(flat), true, true), Err_Success);
    });
    EXPECT_NE(told().find("no longer on their floor"), std::string::npos) << told();
}

TEST_F(CarriedThingsTest, MovingAWallIntoFurnitureShowsAWarning) {
    loadKind(OST_Furniture, Template::Plain, "Desk");
    VWall* partition = nullptr;
    change(doc, [&] {
        partition = makeNewWall(WallClass::Basic, &doc, GLine(at(5000, 1000), at(5000, 8000)), layers, ground->getId(),
                                3000 * kMm);
    });
    placeOn(nullptr, "Desk", at(5100, 4000));  // touches the wall
    const ElementId far = placeOn(nullptr, "Desk", at(6300, 4500))->getId(),
                    built = placeOn(nullptr, "Desk", at(4500, 6000))->getId();  // the wall is built round it
    const struct {
        double way;
        // A step of -100 leads away from the desk that touches the wall. The desk with the wall
        // built round it may stay there without a warning, as it was inside before. A step of 1300
        // brings the wall to x = 6300, where the far desk was placed.
        const char* expected;
    } rows[] = {{-100, ""}, {1300, " [These components are now inside a wall. Move them, or the wall.]"}};
    for (const auto& [way, expected] : rows) {
        change(doc, [&] { transformElements(&doc, {partition->getId()}, Trf::translation(at(way, 0))); });
        EXPECT_EQ(told(), expected) << way;
        undo();
    }
    change(doc, [&] {
        // The wall moves by 500 together with two desks and then goes back alone, all in one
        // change. It ends where it started, and no warning is expected for what happens in
        // between.
        transformElements(&doc, {partition->getId(), far, built}, Trf::translation(at(500, 0)));
        transformElements(&doc, {partition->getId()}, Trf::translation(at(-500, 0)));
    });
    EXPECT_EQ(told(), "");

    // The mirrored component has a type of its own. Its former one was in the wall, too.
    const VWall* across = nullptr;
    change(doc, [&] {
        across = makeNewWall(WallClass::Basic, &doc, GLine(at(1500, 7000), at(4000, 7000)), layers, ground->getId(),
                             3000 * kMm);
    });
    const ElementId builtIn = placeOn(nullptr, "Desk", at(2500, 6895))->getId();
    change(doc, [&] { mirrorElements(&doc, {across->getId(), builtIn}, Plane({1, 0, 0}, at(-2000, 0))); });
    EXPECT_EQ(told(), "");
}

TEST_F(CarriedThingsTest, CeilingLampsMoveAndRotateWithTheirCeiling) {
    loadKind(OST_LightingFixtures, Template::Ceiling, "Lamp");
    const Instance* lamp = placeOn(ceiling, "Lamp", at(4000, 4000, 2500));
    const BaseArray* row = nullptr;
    change(doc, [&] { row = BaseArray::create(&doc, {lamp->getId()}, Trf::translation(at(0, 1200)), 2); });
    ASSERT_TRUE(row);
    const std::string before = boxesOf(row);
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {ceiling->getId()}, Trf::translation(at(20000, 300))); }), 0);
    EXPECT_EQ(told(), "");
    // The ceiling makes a long move and returns by the opposite one, in two separate changes.
    // Small errors or a lost attachment in either would show in the boxes of the row.
    EXPECT_EQ(change(doc, [&] { transformElements(&doc, {ceiling->getId()}, Trf::translation(at(-20000, -300))); }), 0);
    EXPECT_EQ(boxesOf(row), before);
    const ElementGroup* group = nullptr;
    // Only the ceiling is put into the group. The lamps are not members, but they still have to
    // turn when the group does.
    change(doc, [&] { group = ElementGroup::create(&doc, {ceiling->getId()}, "Room"); });
    const GLine axis(at(4000, 4000), at(4000, 4000, 1000));
    EXPECT_EQ(change(doc, [&] { rotateElements(&doc, {group->getId()}, axis, M_PI / 2); }), 0);
    // The turn about (4000, 4000) maps (x, y) to (8000 - y, x). The lamps started at y = 4000 and
    // 5200, so they now start at x = 4000 and 2800 and extend towards smaller x.
    EXPECT_EQ(boxesOf(row), "3700 4000 2500 .. 4000 5000 3000 | 2500 4000 2500 .. 2800 5000 3000");
}

TEST_F(CarriedThingsTest, SignsAreDeletedWithTheirStorey) {
    loadKind(OST_GenericModel, Template::Face, "Sign");
    const VWall* above = nullptr;
    const Floor* slab = nullptr;
    ASSERT_EQ(change(doc,
                     [&] {
                         above = makeNewWall(WallClass::Basic, &doc, GLine(at(1000, 500, 3000), at(11000, 500, 3000)),
                                             layers, upper->getId(), 3000 * kMm);
                         slab = Floor::create(
                             &doc, layers,
                             d.addSketch(d.addSketchPlane(upper), {at(1000, 1000, 3000), at(11000, 1000, 3000),
                                                                   at(11000, 9000, 3000), at(1000, 9000, 3000)}));
                     }),
              0);
    // The four signs differ in what carries them: the upper wall, a sign on that wall, the lower
    // side of the upper floor, and the wall on the ground. Their ids are kept, since some of the
    // signs are deleted below.
    const ElementId sign = placeOn(above, "Sign", at(4000, 600, 4000))->getId(),
                    onSign = placeOn(doc.getElement(sign), "Sign", at(4100, 1100, 4100))->getId(),
                    below = placeOn(slab, "Sign", at(4000, 4000, 2800))->getId(),
                    downstairs = placeOn(wall, "Sign", at(4000, 600, 1000))->getId();
    ASSERT_EQ(change(doc, [&] { doc.deleteElementAndChildren(upper->getId()); }), 0);
    // Deleting the level takes its wall along, with the sign on it and the sign on that sign.
    EXPECT_FALSE(doc.getElement(sign) || doc.getElement(onSign));
    EXPECT_TRUE(doc.getElement(below) && doc.getElement(downstairs));
    EXPECT_EQ(toldAbout(), std::set<ElementId>{below}) << told();  // belongs to the storey below
    undo();
    ASSERT_EQ(change(doc, [&] { doc.deleteElementAndChildren(above->getId()); }), 0);
    // Without the deletion of the level, the sign loses its carrier but is only reported. The
    // second sign still has its own carrier, so it is not named.
    EXPECT_EQ(toldAbout(), std::set<ElementId>{sign}) << told();  // only its wall has been deleted
}

// Moved straight up, aside, mirrored and rotated, for different carriers at different positions.
TEST_F(CarriedThingsTest, ComponentsPastedWithTheirHostStayAttached) {
    loadKind(OST_Furniture, Template::Plain, "Desk");
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    Arr<ElementId> things;
    change(doc, [&] {
        const auto addSlab = [&](const Level* level, double z) {
            return Floor::create(&doc, layers,
                                 d.addSketch(d.addSketchPlane(level), {at(-9000, 11000, z), at(9000, 11000, z),
                                                                       at(9000, 19000, z), at(-9000, 19000, z)}));
        };
        // The upper slab is not added to the copied things. It lies evenly about x = 0 and y =
        // 15000, so the mirrored and the turned copies also come to lie above it.
        addSlab(upper, 3000);
        const Element* partition = makeNewWall(WallClass::Basic, &doc, GLine(at(1000, 15000), at(7000, 15000)), layers,
                                               ground->getId(), 2500 * kMm);
        const FamilySymbol *desk = type("Small", "Desk"), *lamp = type("Small", "Lamp"),
                           *ledge = type("Small", "Ledge");
        const Element *onSlab = d.place(desk, at(2000, 13000), addSlab(ground, 0)),
                      *onLevel = d.place(desk, at(5000, 13000), ground);
        // The list has eight entries: the partition, two desks, three lamps and two ledges. One
        // desk stands on a slab and the other directly on the level, and each of the two carries a
        // lamp.
        for (const Element* thing :
             {partition, onSlab, onLevel, static_cast<const Element*>(d.place(lamp, at(2100, 13100, 500), onSlab)),
              static_cast<const Element*>(d.place(lamp, at(5100, 13100, 500), onLevel)),
              static_cast<const Element*>(d.place(lamp, at(5000, 15100, 1500), partition)),
              static_cast<const Element*>(d.placeAlong(ledge, at(2100, 13100, 500), at(2900, 13100, 500), onSlab)),
              static_cast<const Element*>(
                  d.placeAlong(ledge, at(4000, 15100, 900), at(3000, 15100, 900), partition))}) {
            ASSERT_TRUE(thing);
            things.push_back(thing->getId());
        }
    });
    const Trf up = Trf::translation(at(0, 0, 3000));
    Trf mirror, turn;
    mirror.setMirrorTrf(at(0, 0), {1, 0, 0});
    turn.setToRotationAtPoint(at(0, 15000), {0, 0, 1}, M_PI);
    const std::pair<const char*, Trf> ways[] = {{"straight", up},
                                                {"aside", Trf::translation(at(300, 200, 3000))},
                                                {"mirrored", up * mirror},
                                                {"turned", up * turn}};
    for (const auto& [name, way] : ways) {
        change(doc, [&] {
            PasteOptions options;
            options.levelId = upper->getId();
            options.trf = way;
            EXPECT_EQ(copyToClipboard(&doc, nullptr, things), Err_Success);
            EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success);
        });
        EXPECT_EQ(told(), "") << name;
        int numFound = 0;
        // The map also contains copies of things that were not in the list, and it can name copies
        // that no longer exist. Both are skipped, and the count at the end makes sure that none of
        // the eight is missing.
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap()) {
            Outline due, box;
            if (!things.contains(original) || !doc.getElement(copy))
                continue;
            ASSERT_TRUE(doc.getElement(original)->getBBox(&due) && doc.getElement(copy)->getBBox(&box));
            // The box of the original is moved in the same way as the copy. This gives an exact
            // box because shifts, the mirror in x and a half turn keep its sides parallel to the
            // axes.
            due.transform(way);
            EXPECT_LT(vecDist(box.getMin(), due.getMin()) + vecDist(box.getMax(), due.getMax()), 1e-6)
                << name << ": " << boxOf(doc.getElement(copy)) << " from " << boxOf(doc.getElement(original));
            ++numFound;
        }
        EXPECT_EQ(numFound, things.size()) << name;
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    clearClipboards();
}

// The carrier is drawn in the same transaction or before it, in a group or not, and in the same building or another one
// with different walls and ceilings.
TEST_F(CarriedThingsTest, PastedComponentsAttachToExistingHosts) {
    loadKind(OST_Furniture, Template::Plain, "Desk");
    loadKind(OST_GenericModel, Template::Face, "Sign");
    loadKind(OST_SpecialityEquipment, Template::Line, "Ledge");
    KindProject other;
    for (KindProject* house : {static_cast<KindProject*>(this), &other})
        change(house->doc, [&] {
            makeNewWall(WallClass::Basic, &house->doc, GLine(at(1000, 500, 3000), at(11000, 500, 3000)), house->layers,
                        house->upper->getId(), 3000 * kMm);
        });
    const ElementId wallId = wall->getId(), floorId = floor->getId();
    // isGrouped copies a group instead of its members, inOne draws and copies in a single
    // transaction, and isCut deletes the originals after copying. With a rise, the upper level is
    // given as the target too.
    const struct {
        const char* name;
        KindProject* target;
        bool isGrouped, inOne, isCut;
        double rise;
    } rows[] = {{"group", this, true, false, false, 0},
                {"group upstairs", this, true, false, false, 3000},
                {"drawn just now", this, false, true, false, 0},
                {"cut", this, false, true, true, 3000},
                {"another building", &other, false, false, false, 0},
                {"group in another building", &other, true, true, false, 3000}};
    for (const auto& [name, target, isGrouped, inOne, isCut, rise] : rows) {
        SCOPED_TRACE(name);
        std::vector<ElementId> things;
        std::vector<std::string> before;
        const XYZ way = at(4000, 0, rise);
        Arr<ElementId> toCopy;
        const auto draw = [&] {
            things.clear();
            // The order matters to expectAt: the first two are attached to the wall, and the last
            // one stands on the floor.
            for (const Instance* thing :
                 {d.place(type("Small", "Sign"), at(2000, 600, 1500), wall),
                  d.placeAlong(type("Small", "Ledge"), at(4500, 600, 900), at(3900, 600, 900), wall),
                  d.place(type("Small", "Desk"), at(3000, 3000), floor)})
                things.push_back(thing->getId());
            toCopy = Arr<ElementId>(things.begin(), things.end());
            // Only the group is copied then, but things keeps the ids of its members, as these are
            // looked up among the originals later.
            if (isGrouped)
                toCopy = {ElementGroup::create(&doc, toCopy, "Group")->getId()};
        };
        const auto copy = [&] {
            EXPECT_EQ(copyToClipboard(&doc, nullptr, toCopy), Err_Success);
            // The boxes have to be read before the originals are deleted in the case of a cut.
            for (const ElementId id : things)
                before.push_back(boxOf(doc.getElement(id)));
            if (isCut)
                doc.deleteElementsAndChildren(kvo::Set<ElementId>(things.begin(), things.end()));
        };
        // The numbers of steps are noted because a row leaves one or more of them in either
        // project, depending on its flags.
        const int steps = doc.getTransactions().getNumUndoSteps(),
                  otherSteps = other.doc.getTransactions().getNumUndoSteps();
        if (inOne)
            change(doc, [&] { draw(), copy(); });
        else
            change(doc, draw), change(doc, copy);
        change(target->doc, [&] {
            PasteOptions options;
            options.trf = Trf::translation(way);
            if (rise > 0)
                options.levelId = target->upper->getId();
            EXPECT_EQ(pasteFromClipboard(&target->doc, nullptr, options), Err_Success);
        });
        EXPECT_EQ(told(), "");
        const auto expectAt = [&](const XYZ& place, const XYZ& ofSigns) {
            int numFound = 0;
            for (const auto& [id, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap()) {
                // An index equal to the size means that the original is something else, such as
                // the group, and is not compared.
                const size_t i = std::find(things.begin(), things.end(), original) - things.begin();
                if (i == things.size())
                    continue;
                EXPECT_EQ(boxOf(target->doc.getElement(id), i < 2 ? ofSigns : place), before[i]) << i;
                ++numFound;
            }
            EXPECT_EQ(numFound, 3);
        };
        expectAt(way, way);
        change(target->doc, [&] {
            // Moving all walls of the building by -200 shows what the copies are attached to. The
            // sign and the ledge must follow, while the desk on the floor stays. Walls inside
            // families are left out.
            for (const ElementId id : target->doc.getAllElementIds())
                if (auto* carrier = target->doc.getElementAs<VWall>(id); carrier && !carrier->isInAFamily())
                    transformElements(&target->doc, {id}, Trf::translation(at(0, -200)));
        });
        expectAt(way, way + at(0, -200));
        // Everything the row did is undone in both projects, including the moved walls, so the
        // next row finds the same buildings.
        while (doc.getTransactions().getNumUndoSteps() > steps)
            undo();
        while (other.doc.getTransactions().getNumUndoSteps() > otherSteps)
            ASSERT_TRUE(other.doc.getTransactions().undo());
        // The members of the fixture are looked up again by id, so that the next row uses the
        // objects that the document holds after the undo steps.
        wall = doc.getElementAs<VWall>(wallId);
        floor = doc.getElementAs<Floor>(floorId);
    }
    clearClipboards();
}

TEST_F(CarriedThingsTest, LedgesAndDoorsArePastedAtTheSameOffset) {
    loadKind(OST_Doors, Template::Plain, "Door");
    loadKind(OST_GenericModel, Template::Line, "Ledge");
    Arr<ElementId> things;
    change(doc, [&] {
        // This wall has an opening and is copied with the others, whereas the door and the ledge
        // are copied without their wall. All three must arrive exactly 4000 further along x.
        const VWall* partition = makeNewWall(WallClass::Basic, &doc, GLine(at(3000, 1000), at(3000, 5000)), layers,
                                             ground->getId(), 2500 * kMm);
        Opening::create(
            &doc, partition->getId(),
            d.addSketch(d.addSketchPlane(d.addPlane(0, 3000 * kMm)),
                        {at(3000, 2000, 500), at(3000, 3000, 500), at(3000, 3000, 1500), at(3000, 2000, 1500)}));
        things = {partition->getId(), d.place(type("Small", "Door"), at(4000, 500), wall)->getId(),
                  d.placeAlong(type("Small", "Ledge"), at(2500, 600, 900), at(1500, 600, 900), wall)->getId()};
    });
    ASSERT_EQ(told(), "");
    change(doc, [&] {
        PasteOptions options;
        options.trf = Trf::translation(at(4000, 0));
        EXPECT_EQ(copyToClipboard(&doc, nullptr, things), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success);
    });
    EXPECT_EQ(told(), "");
    int numFound = 0;
    for (const auto& [id, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (things.contains(original)) {
            EXPECT_EQ(boxOf(doc.getElement(id), at(4000, 0)), boxOf(doc.getElement(original)));
            ++numFound;
        }
    EXPECT_EQ(numFound, 3);
    clearClipboards();
}

TEST_F(CarriedThingsTest, ACeilingStaysPutWhenItsLampsArePasted) {
    loadKind(OST_LightingFixtures, Template::Ceiling, "Pendant");
    loadKind(OST_LightingFixtures, Template::Face, "Lamp");
    // The ceiling comes first in the list but is not copied. It is there so that its box can be
    // compared as well.
    const Element* things[] = {ceiling, placeOn(ceiling, "Pendant", at(4000, 3000, 2500)),
                               placeOn(ceiling, "Lamp", at(2000, 3000, 2500))};
    std::vector<std::string> before;
    for (const Element* thing : things)
        before.push_back(boxOf(thing));
    Arr<ElementId> pasted;
    change(doc, [&] {
        PasteOptions options;
        options.trf = Trf::translation(at(4000, 0));
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {things[1]->getId(), things[2]->getId()}), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
    });
    EXPECT_EQ(told(), "");
    ASSERT_EQ(pasted.size(), 2);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(boxOf(things[i]), before[i]) << i;
    // The pasted ids are expected in the order of copying, the pendant and then the lamp, which
    // are entries 1 and 2 of the list.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(boxOf(doc.getElement(pasted[i]), at(4000, 0)), before[i + 1]) << i;
    clearClipboards();
}

// Lamps keep their grid cell, and leave it when they are pasted next to it.
TEST_F(CarriedThingsTest, ACeilingGridDoesNotShiftPastedLamps) {
    loadKind(OST_LightingFixtures, Template::Ceiling, "Lamp");
    const Instance* lamp = placeOn(ceiling, "Lamp", at(4000, 4000, 2500));
    // A quarter turn about the vertical axis, combined with a shift of 9000 along x. It serves
    // both for moving the ceiling and for pasting.
    const Trf quarter({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, at(9000, 0));
    const auto paste = [&](const Trf& trf) {
        PasteOptions options;
        options.trf = trf;
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {lamp->getId()}), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, nullptr), Err_Success);
    };
    const std::function<void()> edits[] = {
        [&] {
            transformElements(&doc, {ceiling->getId(), lamp->getId()}, Trf::translation(at(300, 100)));
        },
        [&] { transformElements(&doc, {ceiling->getId()}, quarter); },
        [&] {
            mirrorElements(&doc, {ceiling->getId()}, Plane({1, 0, 0}, XYZ()));
        },
        [&] { paste(Trf::translation(at(1200, 0))); },
        [&] { paste(quarter); },
    };
    const auto listLamps = [&] {
        std::string all;
        for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            all += boxOf(doc.getElement(id)) + "\n";
        return all;
    };
    std::vector<std::string> places[2];
    // The same edits run twice, first on the plain ceiling and then on one with a grid, which is
    // assigned at the end of the first round. Each edit is undone, so all of them start from the
    // same lamp.
    for (std::vector<std::string>& found : places) {
        for (const auto& edit : edits) {
            EXPECT_EQ(change(doc, edit), 0);
            EXPECT_EQ(told(), "");
            found.push_back(listLamps());
            undo();
        }
        change(doc, [&] {
            auto* type = d.draw(new CeilingType(&doc));
            SurfacePattern grid;
            grid.m_patternId = d.draw(new FillPatternElement(&doc, "Grid", false, true))->getId();
            EXPECT_EQ(type->setSurfacePattern(grid), Err_Success);
            // The new type takes over the layers of the old one, so the grid is the intended
            // difference between the two rounds.
            type->setCompoundStructure(doc.getElementAs<HostObjAttr>(layers)->getCompoundStructure());
            EXPECT_EQ(Drawing::changeType(ceiling, type->getId()), Err_Success);
        });
    }
    EXPECT_EQ(places[0], places[1]);
    clearClipboards();
}

// A group must find its ceiling before it can cut it.
TEST_F(CarriedThingsTest, AGroupedLampCanReplaceADeletedOne) {
    KindFamily lamp;
    initStyleSettings(&lamp.doc, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&lamp.doc, AString(), OST_LightingFixtures));
    change(lamp.doc, [&] {
        const SketchPlane* plane = lamp.addSketchPlane(lamp.addPlane(2, 0));
        const auto addOutline = [&](double x, double y) {
            return lamp.addSketch(plane, {at(-x, -y), at(x, -y), at(x, y), at(-x, y)});
        };
        const ElementId type = lamp.draw(new BasicWallType(&lamp.doc, 200 * kMm, WallFunction::Interior))->getId();
        Opening::create(&lamp.doc, Ceiling::create(&lamp.doc, type, addOutline(2000, 2000))->getId(),
                        addOutline(300, 150));
    });
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&lamp.doc, "Template", ElementId()));
    ASSERT_EQ(load(lamp.doc, "Lamp"), "");
    const Instance *old = nullptr, *kept = nullptr;
    ElementGroup* group = nullptr;
    change(doc, [&] {
        // The two lamps are 4000 apart. Only the second is grouped, so a copy of the group shifted
        // by 4000 comes to the place of the first.
        old = d.place(d.findType("Lamp", "Lamp"), at(8000, 4000, 2500), ceiling);
        kept = d.place(d.findType("Lamp", "Lamp"), at(4000, 4000, 2500), ceiling);
        group = ElementGroup::create(&doc, {kept->getId()}, "Place");
    });
    // The volume is taken with two holes in the ceiling, each cut by a lamp.
    const double before = Drawing::volumeOf(ceiling);
    change(doc, [&] {
        // The deletion and the new copy are in one change. The old hole has to close and an equal
        // one has to be cut in the same place. If the copy did not find its ceiling, the volume
        // would be larger by one hole.
        doc.deleteElementAndChildren(old->getId());
        EXPECT_TRUE(group->place(Trf::translation(at(4000, 0))));
    });
    EXPECT_EQ(told(), "");
    EXPECT_NEAR(Drawing::volumeOf(ceiling), before, 1e-6);
}

}  // namespace
