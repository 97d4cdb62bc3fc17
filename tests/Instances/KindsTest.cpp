// What a project does with families of each kind: where they stand, what they measure, and what only one category has,
// such as light, plants, tags and heads.
#include "Annora/IndependentTag.h"
#include "Annora/TagNote.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Graphics/ControlIconElem.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Views/MarkTypes.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GText.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Project/ProjectInfo.h"
#include "TovelDB/Project/PurgeUnusedUtility.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/ControlIcon.h"
#include "Zonara/RoomElem.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/Kinds.h"

namespace {

struct KindsTest : KindProject, testing::Test {
    // A component of the family's first type.
    ElementId placeOne(KindFamily& family, Template kind = Template::Plain, DBView* view = nullptr) {
        EXPECT_EQ(load(family.doc), "");
        FamilyInstance* placed = nullptr;
        EXPECT_EQ(change(doc,
                         [&] {
                             if (view)
                                 FreeInstCreator::create2dInstanceAtPoint(&doc, view, type("Small")->getId(), at(0, 0),
                                                                          &placed);
                             else
                                 placed =
                                     asKindOf<FamilyInstance>(d.place(type("Small"), pointFor(kind), hostFor(kind)));
                         }),
                  0)
            << told();
        return placed ? placed->getId() : ElementId();
    }
    static ParamFormatting part(ElementId param, const char* before) {
        ParamFormatting part;
        part.m_paramId = param;
        part.m_prefix = before;
        return part;
    }
    static double number(const FamilyParams& params, ElementId id) {
        ParamStorage value;
        return params.getParam(nullptr, id, &value) ? -1 : value.getDbl();
    }
    // From the new family's own planes: a box between two depths, in a wall 200 mm thick whose middle is y = 0.
    void expectDepths(ElementId category, bool ownWall, double from, double to) {
        KindFamily f;
        initStyleSettings(&f.doc, UnitSystem::Metric);
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, AString(), category));
        ASSERT_FALSE(change(f.doc, [&] {
            if (!ownWall) {
                const ElementId type = f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Exterior))->getId();
                ASSERT_TRUE(makeNewWall(WallClass::Basic, &f.doc, GLine(at(-2000, 0), at(2000, 0)), type,
                                        f.level()->getId(), 3000 * kMm));
            }
            ASSERT_TRUE(ExtrusionElem::create(
                &f.doc,
                f.addSketch(f.addSketchPlane(f.level()), {at(-300, from), at(300, from), at(300, to), at(-300, to)}), 0,
                500 * kMm));
        })) << told();
        if (!ownWall) {
            ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        }
        ASSERT_EQ(load(f.doc), "");
        FamilyInstance* placed = nullptr;
        ASSERT_FALSE(change(doc, [&] {
            placed = asKindOf<FamilyInstance>(d.place(type("Kind"), at(4000, 500), wall));
        })) << told();
        ASSERT_TRUE(placed);
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        const double low = box.getMin().y / kMm - 500, high = box.getMax().y / kMm - 500;
        // Either side of the wall may be the outer one.
        EXPECT_TRUE((std::fabs(low - from) < 0.01 && std::fabs(high - to) < 0.01) ||
                    (std::fabs(low + to) < 0.01 && std::fabs(high + from) < 0.01))
            << "drawn from " << from << " to " << to << ", placed from " << low << " to " << high;
    }
};

}  // namespace

TEST_F(KindsTest, TheValuesOfTypesCanBeChanged) {
    KindFamily desk;
    ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
    placeOne(desk);
    const FamilySymbol* small = type("Small");
    EXPECT_TRUE(small->isParameterModifiable(small->getParams().lookup_(&doc, "Width")));
}

// The author locks it to the sample wall before that stands for others: by the line at its back, or the face.
TEST_F(KindsTest, AStandKeepsItsBackAtAThickerWall) {
    const VWall* thick = nullptr;
    ASSERT_FALSE(change(doc, [&] {
        const ElementId layers = d.draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Interior))->getId();
        thick = makeNewWall(WallClass::Basic, &doc, GLine(at(0, 0), at(9000, 0)), layers, ground->getId(), 3000 * kMm);
    }));
    // The sample may stand behind what the author draws from the axis on.
    for (const auto& [byFace, y] : {std::pair(false, 0), std::pair(true, 0), std::pair(true, 1000)}) {
        SCOPED_TRACE(testing::Message() << byFace << ", " << y);
        KindFamily f;
        const VWall* sample = nullptr;
        const VarSketch* outline = nullptr;
        const ExtrusionElem* stand = nullptr;
        initStyleSettings(&f.doc, UnitSystem::Metric);
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, AString(), OST_Furniture));
        ASSERT_FALSE(change(f.doc, [&] {
            const ElementId layers = f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Interior))->getId();
            sample = makeNewWall(WallClass::Basic, &f.doc, GLine(at(-3000, y), at(3000, y)), layers, f.level()->getId(),
                                 3000 * kMm);
            VarSketch* sketch = f.addSketch(f.addSketchPlane(f.level()),
                                            {at(0, y - 900), at(1500, y - 900), at(1500, y - 100), at(0, y - 100)});
            stand = ExtrusionElem::create(&f.doc, sketch, 0, 900 * kMm);
            outline = sketch;
        }));
        ASSERT_FALSE(change(f.doc, [&] {
            const GeomRef face(sample->getId(), sample->getSideFaceId(1, true)),
                back = byFace ? GeomRef(stand->getId(), stand->getSideFaceId(2))
                              : Drawing::refTo(outline->getCurveElem(2));
            LinearConstraint::create(&f.doc, {face, back}, {0, 1, 0}, {0, 0, 1})->setSegLocked(f.evaluator, 0, true);
        })) << told();
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        const char* name = y ? "Off the axis" : byFace ? "By face" : "By line";
        ASSERT_FALSE(change(f.doc, [&] { f.addType(name); }));
        ASSERT_EQ(load(f.doc, name), "");
        const Element* placed = nullptr;
        ASSERT_FALSE(change(doc, [&] { placed = d.place(type(name, name), at(1000, -150), thick); })) << told();
        Outline box;
        ASSERT_TRUE(placed && placed->getBBox(&box));
        EXPECT_NEAR(box.getMax().y / kMm, -150, 0.01);
        EXPECT_NEAR(box.getMin().y / kMm, -950, 0.01);
    }
}

TEST_F(KindsTest, ASampleWallThatIsTurnedIsReported) {
    for (const bool isTurned : {false, true}) {
        KindFamily f;
        ASSERT_EQ(f.make(OST_Furniture, Template::Plain), "");
        ASSERT_FALSE(change(f.doc, [&] {
            makeNewWall(WallClass::Basic, &f.doc, GLine(at(0, 0), isTurned ? at(0, 3000) : at(-3000, 0)),
                        f.draw(new BasicWallType(&f.doc, 200 * kMm, WallFunction::Interior))->getId(),
                        f.level()->getId(), 3000 * kMm);
        }));
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&f.doc, "Template", ElementId()));
        EXPECT_EQ(f.doc.getFailures()->getShown().empty(), !isTurned);
    }
}

TEST_F(KindsTest, ALampHangsAtItsCeilingHoweverHighTheSampleWas) {
    for (const double height : {0.0, 2700.0}) {
        KindFamily lamp;
        initStyleSettings(&lamp.doc, UnitSystem::Metric);
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, AString(), OST_LightingFixtures));
        ASSERT_FALSE(change(lamp.doc, [&] {
            const SketchPlane* plane = lamp.addSketchPlane(lamp.addPlane(2, height * kMm));
            const auto addSquare = [&](double half) {
                return lamp.addSketch(plane, {at(-half, -half, height), at(half, -half, height), at(half, half, height),
                                              at(-half, half, height)});
            };
            Ceiling::create(&lamp.doc, lamp.draw(new CeilingType(&lamp.doc))->getId(), addSquare(2000));
            ExtrusionElem::create(&lamp.doc, addSquare(150), -300 * kMm, 0);
        }));
        ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, "Template", ElementId()));
        const char* name = height ? "High" : "Low";
        ASSERT_FALSE(change(lamp.doc, [&] { lamp.addType(name); }));
        ASSERT_EQ(load(lamp.doc, name), "");
        const Element* placed = nullptr;
        change(doc, [&] { placed = d.place(type(name, name), pointFor(Template::Ceiling), ceiling); });
        EXPECT_EQ(boxOf(placed, pointFor(Template::Ceiling)), "-150 -150 -300 .. 150 150 0") << name;
    }
}

TEST_F(KindsTest, WhatHangsOnSomethingHasTheLevelOfThat) {
    for (const auto kind : {Template::Ceiling, Template::Face}) {
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        KindProject project;
        ASSERT_EQ(project.load(lamp.doc), "");
        Instance* placed = nullptr;
        const Level* upper = nullptr;
        ASSERT_EQ(change(project.doc,
                         [&] {
                             upper = project.d.addLevel(20);
                             placed = project.d.place(project.type("Small"), at(4000, 4000, 2500), project.ceiling);
                         }),
                  0);
        const ElementIdParameterValue level(upper->getId());
        const auto before = placed->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId();
        change(project.doc, [&] { EXPECT_NE(placed->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
        EXPECT_EQ(placed->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), before);
        ReportSinks::clear();
    }
}

TEST_F(KindsTest, LampsShineAwayFromTheirHost) {
    for (const auto& [kind, up] : {std::pair(Template::Ceiling, -1), std::pair(Template::Floor, 1)}) {
        KindProject room;
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(room.load(lamp.doc), "");
        const Element* placed = nullptr;
        change(room.doc, [&] { placed = room.d.place(room.type("Small"), pointFor(kind), room.hostFor(kind)); });
        XYZ centre, direction;
        ASSERT_EQ(DLLAccess_Tarnhold::getInstance()->getLightSourceCenter(placed, &centre, &direction, nullptr),
                  Err_Success);
        EXPECT_NEAR(direction.z, up, 1e-9) << int(kind);
    }
}

// Where there is none above, a warning says so.
TEST_F(KindsTest, LampsOfAGroupAreOnTheCeilingWhereItIsPlaced) {
    pasteUpstairs({floor->getId(), ceiling->getId(), roof->getId()});
    const std::pair<Template, const char*> kinds[] = {
        {Template::Floor, "Floor"}, {Template::Ceiling, "Ceiling"}, {Template::Roof, "Roof"}};
    for (const auto& [kind, name] : kinds) {
        SCOPED_TRACE(name);
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(load(lamp.doc, name), "");
        const Element* placed = nullptr;
        ElementGroup *group = nullptr, *above = nullptr;
        change(doc, [&] { placed = d.place(type("Small", name), pointFor(kind), hostFor(kind)); });
        change(doc, [&] { group = ElementGroup::create(&doc, {placed->getId()}, name); });
        change(doc, [&] { above = group->place(Trf::translation(at(500, 0, 3000))); });
        EXPECT_EQ(told(), "");
        const Element* copy = doc.getElement(above->getMembers().begin()->second);
        EXPECT_EQ(boxOf(copy, at(500, 0, 3000)), boxOf(placed));
        EXPECT_NE(doc.getElementAs<FamilyInstance>(copy->getId())->getHostId(), hostFor(kind)->getId());
        change(doc, [&] { group->place(Trf::translation(at(0, 0, 9000))); });
        EXPECT_NE(told(), "");
    }
}

TEST_F(KindsTest, AMirroredLampIsInItsRoom) {
    for (const Template kind : {Template::Ceiling, Template::Floor}) {
        KindProject house;
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(house.load(lamp.doc), "");
        const FamilyInstance* placed = nullptr;
        const RoomElem* room = nullptr;
        change(house.doc, [&] {
            room = RoomElem::create(&house.doc,
                                    makePolygon({at(1000, 1000), at(11000, 1000), at(11000, 9000), at(1000, 9000)}),
                                    2600 * kMm);
            placed = asKindOf<FamilyInstance>(house.d.place(house.type("Small"), pointFor(kind), house.hostFor(kind)));
        });
        ASSERT_TRUE(room && placed);
        EXPECT_TRUE(placed->isInRoom(room->getId(), false)) << int(kind);
        for (const XYZ& across : {XYZ(1, 0, 0), XYZ(0, 1, 0)}) {
            change(house.doc, [&] { mirrorElements(&house.doc, {placed->getId()}, Plane(across, at(5000, 5000))); });
            EXPECT_TRUE(placed->isInRoom(room->getId(), false)) << int(kind) << ", " << across.x;
        }
    }
}

// What can't follow says so, and nothing is changed.
TEST_F(KindsTest, WhoMovesOrTurnsSomethingOutOfItsHostIsTold) {
    const char *stays = "can't leave", *badTurn = "can't be rotated";
    const XYZ up(0, 0, 1), across(0, 1, 0);
    const struct {
        const char* name;
        ElementId category;
        Template kind;
        XYZ way;
        std::vector<XYZ> axes;
    } rows[] = {{"Shelf", OST_Furniture, Template::Wall, at(0, 700), {up, across}},
                {"Door", OST_Doors, Template::Wall, at(0, 700), {up, across}},
                {"Lamp", OST_LightingFixtures, Template::Ceiling, at(0, 0, 300), {across}},
                {"Sign", OST_GenericModel, Template::Face, XYZ(), {up}},
                {"Ledge", OST_GenericModel, Template::Line, XYZ(), {up}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        KindFamily family;
        ASSERT_EQ(family.make(row.category, row.kind), "");
        ASSERT_EQ(load(family.doc, row.name), "");
        const Instance* placed = nullptr;
        change(doc, [&] {
            if (row.kind == Template::Line)
                placed = d.placeAlong(type("Small", row.name), at(4000, 400, 1000), at(5000, 400, 1000), wall);
            else if (row.kind == Template::Ceiling)
                placed = d.place(type("Small", row.name), pointFor(row.kind), ceiling);
            else
                placed = d.place(type("Small", row.name), at(4000, 350, 1000), wall);
        });
        ASSERT_TRUE(placed);
        const ElementId id = placed->getId();
        const std::string place = boxOf(placed);
        const auto expectTold = [&](const char* what, const auto& work) {
            EXPECT_NE(change(doc, work), 0);
            EXPECT_NE(told().find(what), std::string::npos) << told();
            EXPECT_EQ(boxOf(doc.getElement(id)), place);
        };
        if (!vecIsNull(row.way))
            expectTold(stays, [&] { transformElements(&doc, {id}, Trf::translation(row.way)); });
        for (const XYZ& axis : row.axes) {
            const XYZ from = at(4500, 500, 1200);
            Trf turn;
            turn.setToRotationAtPoint(from, axis, M_PI / 2);
            expectTold(badTurn, [&] { rotateElements(&doc, {id}, GLine(from, from + axis), M_PI / 2); });
            expectTold(badTurn, [&] { transformElements(&doc, {id}, turn); });
        }
    }
}

TEST_F(KindsTest, WhatHangsOnASlabGoesUpWithIt) {
    for (const Template kind : {Template::Floor, Template::Ceiling, Template::Roof}) {
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        const ElementId id = placeOne(lamp, kind), hostId = hostFor(kind)->getId();
        const std::string before = boxOf(doc.getElement(id));
        ElementId group;
        change(doc, [&] { group = ElementGroup::create(&doc, {hostId}, "Slab")->getId(); });
        for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{group}, {hostId}, {hostId, id}}) {
            if (ids.count(hostId) && doc.getElement(group))
                change(doc, [&] { doc.deleteElementAndChildren(group); });
            EXPECT_EQ(change(doc, [&] { transformElements(&doc, ids, Trf::translation(at(0, 0, 200))); }), 0) << told();
            EXPECT_EQ(boxOf(doc.getElement(id), at(0, 0, 200)), before);
            ASSERT_TRUE(doc.getTransactions().undo());
        }
    }
}

TEST_F(KindsTest, ADoorIsTurnedBackToFrontInItsWall) {
    KindFamily door;
    ASSERT_EQ(door.make(OST_Doors, Template::Wall), "");
    const ElementId id = placeOne(door, Template::Wall);
    ASSERT_EQ(boxOf(doc.getElement(id)), "4000 500 0 .. 5000 800 500");
    const GLine axis(at(5000, 500), at(5000, 500, 1000));
    EXPECT_EQ(change(doc, [&] { EXPECT_EQ(rotateElements(&doc, {id}, axis, M_PI), Err_Success); }), 0) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "5000 200 0 .. 6000 500 500");
}

TEST_F(KindsTest, WhoMovesALampOffItsCeilingIsTold) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Ceiling), "");
    const ElementId id = placeOne(lamp, Template::Ceiling);
    const std::string place = boxOf(doc.getElement(id)), warning = "The element lies outside the face of its host.";
    const auto expectTold = [&](bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find(warning) != std::string::npos, isTold) << told();
    };
    const auto moveLamp = [&](double x) { Drawing::move(doc.getElement(id), at(x, 0)); };
    expectTold(false, [&] { moveLamp(500); });
    expectTold(true, [&] { moveLamp(9000); });
    expectTold(false, [&] { moveLamp(-9500); });
    expectTold(true, [&] { Drawing::move(ceiling->getSketch()->getCurveElem(1), at(-8000, 0)); });
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    expectTold(false, [&] { Drawing::move(ceiling->getSketch()->getCurveElem(1), at(8000, 0)); });
}

// As long as a part of it lies before its face, all is well.
TEST_F(KindsTest, WhoMovesASignOffItsFaceIsTold) {
    KindFamily sign;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face), "");
    ASSERT_EQ(load(sign.doc), "");
    const struct {
        const char* where;
        const Element* host;
        XYZ point;
    } rows[] = {{"before the wall", wall, at(4000, 350, 1500)}, {"behind it", wall, at(4000, 650, 1500)},
                {"on the floor", floor, at(4000, 4000, 0)},     {"below the ceiling", ceiling, at(4000, 4000, 2400)},
                {"below the roof", roof, at(4000, 4000, 5900)}, {"on a level", nullptr, at(4000, 4000, 0)},
                {"in the air", nullptr, at(4000, 4000, 1200)}};
    const auto expectTold = [&](const char* where, bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find("outside the face") != std::string::npos, isTold) << where << told();
    };
    for (const auto& [where, host, point] : rows) {
        SCOPED_TRACE(where);
        Instance* placed = nullptr;
        expectTold("placed", false, [&] { placed = d.place(type("Small"), point, host); });
        ASSERT_TRUE(placed);
        const auto move = [&](double x) { Drawing::move(placed, at(x, 0)); };
        expectTold("over the edge", false, [&] { move(placed->getTotalTrf().getX().x > 0 ? 6700 : 7300); });
        expectTold("beyond it", host, [&] { move(2000); });
        expectTold("back", false, [&] { move(-4000); });
        kvo::Map<ElementId, ElementId> copies;
        expectTold("a copy", host, [&] {
            copyElementsInPlace(&doc, nullptr, {placed->getId()}, &copies);
            Drawing::move(doc.getElement(copies.at(placed->getId())), at(5000, 0));
        });
        change(doc, [&] { doc.deleteElementAndChildren(copies.at(placed->getId())); });
    }
    const auto endWallAt = [&](double x) { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(x, 500)); };
    expectTold("a shorter wall", true, [&] { endWallAt(6000); });
    expectTold("a longer one", false, [&] { endWallAt(11000); });
}

TEST_F(KindsTest, WhoTakesTheWallAwayBehindAShelfIsTold) {
    KindFamily shelf;
    ASSERT_EQ(shelf.make(OST_Furniture, Template::Wall), "");
    const ElementId id = placeOne(shelf, Template::Wall);
    const std::string place = boxOf(doc.getElement(id));
    const auto expectTold = [&](bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find("outside the face") != std::string::npos, isTold) << told();
    };
    const auto endWallAt = [&](double x) { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(x, 500)); };
    expectTold(false, [&] { endWallAt(4500); });
    expectTold(true, [&] { endWallAt(3500); });
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    expectTold(false, [&] { endWallAt(11000); });
    expectTold(true, [&] { Drawing::move(doc.getElement(id), at(8000, 0)); });
    expectTold(false, [&] { Drawing::move(doc.getElement(id), at(-8000, 0)); });
}

// What was drawn for any face stays where it is.
TEST_F(KindsTest, WhoDeletesACeilingIsToldWhatHangsInTheAirNow) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Face), "");
    ASSERT_EQ(load(lamp.doc), "");
    ElementId id;
    change(doc, [&] { id = d.place(type("Small"), pointFor(Template::Ceiling), ceiling)->getId(); });
    const std::string place = boxOf(doc.getElement(id));
    const auto expectTold = [&](bool isTold, const Arr<ElementId>& gone) {
        ASSERT_EQ(change(doc, [&] { doc.deleteElementsAndChildren(gone); }), 0) << told();
        EXPECT_EQ(told().find("hang in the air") != std::string::npos, isTold) << told();
    };
    expectTold(true, {ceiling->getId()});
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectTold(false, {ceiling->getId(), id});
}

// 60 W at 100 lm/W are 6000 lm, half of which is lost.
TEST_F(KindsTest, WattsAndLumensAgreeInTheFamily) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Plain), "");
    change(lamp.doc, [&] { lamp.draw(new ImposterLight(&lamp.doc, 0, Trf())); });
    for (const auto& [id, value] :
         {std::pair(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD, ParamStorage(0)),
          std::pair(QRZ_LIGHT_WATTAGE, ParamStorage(60.0)), std::pair(QRZ_LIGHT_EFFICACY, ParamStorage(100.0)),
          std::pair(QRZ_LIGHT_TEMPERATURE_LOSS, ParamStorage(0.5))})
        change(lamp.doc, [&] { EXPECT_EQ(lamp.family->setValue(id, value), Err_Success); });
    ASSERT_EQ(load(lamp.doc), "");
    for (const FamilyParams* params : {lamp.family->getDefaultParams(), &type("Large")->getParams()}) {
        EXPECT_NEAR(number(*params, QRZ_LIGHT_LIMUNOUS_FLUX), 6000, 1e-6);
        EXPECT_NEAR(number(*params, QRZ_LIGHT_LIMUNOUS_INTENSITY), 6000 / (4 * M_PI), 1e-6);
        EXPECT_NEAR(number(*params, QRZ_LIGHT_TOTAL_LIGHT_LOSS), 0.5, 1e-9);
    }
}

// A shrub, 500 mm high, 3 m beside the bed that it belongs to.
TEST_F(KindsTest, ShrubsInABedKeepTheirSize) {
    KindFamily shrub, bed;
    ASSERT_EQ(shrub.make(OST_Planting, Template::Plain), "");
    const AString path = (files.folder + "/Shrub.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&shrub.doc, path), Err_Success);
    ASSERT_EQ(bed.make(OST_Planting, Template::Plain), "");
    ASSERT_EQ(bed.load(path), Err_Success);
    change(bed.doc, [&] { EXPECT_TRUE(bed.place(bed.findType("Shrub", "Small"), at(3000, 0))); });
    EXPECT_EQ(boxOf(doc.getElement(placeOne(bed)), at(4000, 4000)), "0 0 0 .. 4000 300 500");
}

TEST_F(KindsTest, HeadsThatLevelsAndGridsUseAreInUse) {
    KindFamily head;
    ASSERT_EQ(head.make(OST_LevelHeads, Template::Plain), "");
    ASSERT_EQ(load(head.doc), "");
    const ElementId id = type("Small")->getId();
    change(doc, [&] {
        d.draw(new LevelAttributes(&doc))->setFamilyTagId(id);
        d.draw(new GridAttributes(&doc))->setFamilyTagId(id);
    });
    const auto unused = PurgeUnusedUtility(&doc).getUnusedSymbols();
    EXPECT_FALSE(unused.count(id));
    EXPECT_TRUE(unused.count(type("Large")->getId()));
}

TEST_F(KindsTest, AColumnCountsItsHeightFromItsLevel) {
    for (const ElementId category : {OST_Columns, OST_StructuralColumns}) {
        KindProject hall;
        KindFamily column;
        ASSERT_EQ(column.make(category, Template::Plain), "");
        ASSERT_EQ(hall.load(column.doc), "");
        const Element* placed = nullptr;
        change(hall.doc, [&] { placed = hall.d.place(hall.type("Small"), at(4000, 4000, 3400)); });
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 3400 .. 1000 300 3900");
        change(hall.doc, [&] { transformElements(&hall.doc, {hall.upper->getId()}, Trf::translation(at(0, 0, 300))); });
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 3700 .. 1000 300 4200");
    }
}

// A tag of a window goes with it, copied, pasted and grouped, and says what that window says.
TEST_F(KindsTest, ATagReadsItsOwnWindow) {
    KindFamily window, tag;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    ASSERT_EQ(tag.make(OST_WindowTags, Template::Plain), "");
    change(tag.doc, [&] {
        tag.draw(new TagNote(&tag.doc))
            ->setParamFormattingArr({part(ALL_MODEL_TYPE_MARK, ""), part(INSTANCE_SILL_HEIGHT_PARAM, " at ")});
    });
    const ElementId id = placeOne(window, Template::Wall);
    ASSERT_EQ(load(tag.doc, "Tag"), "");
    ElementId tagId;
    const StringParameterValue mark("W1");
    change(doc, [&] {
        tagId = d.draw(new IndependentTag(&doc, plan->getId(), HostOrLinkElementId(id), at(4000, 2000), true, 0,
                                          type("Small", "Tag")->getId()))
                    ->getId();
        type("Small")->setParameterValue(ALL_MODEL_TYPE_MARK, &mark);
    });
    const auto textOfTag = [&](ElementId tag) {
        return std::string(DLLAccess_Tarnhold::getInstance()
                               ->getTagTextForIndependentTag(doc.getElementAs<IndependentTag>(tag))
                               .c_str());
    };
    EXPECT_EQ(textOfTag(tagId), "W1 at 0 mm");
    kvo::Map<ElementId, ElementId> copies;
    change(doc, [&] { EXPECT_EQ(copyElementsInPlace(&doc, plan, {id, tagId}, &copies), Err_Success); });
    const DoubleParameterValue sill(900 * kMm);
    change(doc, [&] {
        transformElements(&doc, {copies[id], copies[tagId]}, Trf::translation(at(3000, 0)));
        EXPECT_EQ(doc.getElement(copies[id])->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &sill), Err_Success);
    });
    EXPECT_EQ(textOfTag(copies[tagId]), "W1 at 900 mm");
    EXPECT_EQ(textOfTag(tagId), "W1 at 0 mm");
    change(doc, [&] { doc.deleteElementAndChildren(id); });
    EXPECT_FALSE(doc.getElement(tagId));
}

TEST_F(KindsTest, NotesStandInViewsOnly) {
    for (const ElementId category : {OST_TitleBlocks, OST_GenericAnnotation, OST_WindowTags}) {
        KindProject project;
        KindFamily note;
        ASSERT_EQ(note.make(category, Template::Plain), "");
        ASSERT_EQ(project.load(note.doc), "");
        change(project.doc, [&] { EXPECT_FALSE(project.d.place(project.type("Small"), at(4000, 4000))); });
        EXPECT_TRUE(AString(told()).contains("placed in a view")) << category.getInt() << told();
        const Instance* placed = nullptr;
        change(project.doc, [&] { placed = project.d.place(project.type("Small"), at(4000, 4000), project.sheet); });
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 0 .. 1000 300 0") << category.getInt() << told();
        change(project.doc, [&] { placed = project.d.place(project.type("Small"), at(4000, 4000), project.plan); });
        EXPECT_EQ(placed == nullptr, category == OST_TitleBlocks) << told();
    }
}

TEST_F(KindsTest, NothingElseBecomesAColumnOrATitleBlock) {
    for (const auto& [from, to] :
         {std::pair(OST_Furniture, OST_StructuralColumns), std::pair(OST_GenericAnnotation, OST_TitleBlocks)}) {
        KindProject project;
        KindFamily one, other;
        ASSERT_EQ(one.make(from, Template::Plain) + other.make(to, Template::Plain), "");
        ASSERT_EQ(project.load(one.doc, "One") + project.load(other.doc, "Other"), "");
        const Element* host = from == OST_Furniture ? nullptr : project.sheet;
        Instance* placed = nullptr;
        change(project.doc, [&] { placed = project.d.place(project.type("Small", "One"), at(4000, 4000), host); });
        ASSERT_TRUE(placed) << told();
        change(project.doc,
               [&] { placed->changeTypeIdInternal(project.type("Small", "Other")->getId(), nullptr, false); });
        EXPECT_TRUE(AString(told()).contains("can't be made")) << told();
        EXPECT_EQ(placed->getCategoryId(), from);
    }
}

// What is drawn in or before the sample wall stands so in the building.
TEST_F(KindsTest, WindowsKeepTheirDepthInTheWall) { expectDepths(OST_Windows, true, -50, 200); }
TEST_F(KindsTest, ShelvesKeepTheirPlaceBeforeTheWall) { expectDepths(OST_Furniture, false, 100, 400); }

// Also the first of its type, which has no shape yet.
TEST_F(KindsTest, WallLampsHangAsHighAsTheyAreDrawn) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Wall), "");
    ASSERT_EQ(change(lamp.doc,
                     [&] {
                         const SketchPlane* shelf = lamp.addSketchPlane(lamp.addPlane(2, 1800 * kMm));
                         for (const ElementId id : lamp.doc.getAllElementIds())
                             if (auto* box = lamp.doc.getElementAs<ExtrusionElem>(id))
                                 EXPECT_EQ(box->setWorkPlaneId(shelf->getId()), Err_Success);
                     }),
              0)
        << told();
    KindProject project;
    ASSERT_EQ(project.load(lamp.doc), "");
    for (const int count : {1, 2}) {
        const Instance* placed = nullptr;
        ASSERT_EQ(change(project.doc,
                         [&] { placed = project.d.place(project.type("Small"), at(3000 * count, 500), project.wall); }),
                  0)
            << told();
        Outline box;
        ASSERT_TRUE(placed && placed->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, 1800 * kMm, 1e-6) << count;
    }
}

TEST_F(KindsTest, ACupboardHangsAsHighAsItsTypeSays) {
    KindFamily cupboard;
    ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
    const auto drawBottom = [&] {
        const ElementId height = cupboard.length("Bottom", 1400, false);
        const RefPlane* bottom = cupboard.addPlane(2, 1400 * kMm);
        cupboard.addDimension(cupboard.level(), bottom, {0, 0, 1})->setSegParamId(cupboard.evaluator, 0, height);
        const SketchPlane* plane = cupboard.addSketchPlane(bottom);
        for (const ElementId id : cupboard.doc.getAllElementIds())
            if (auto* box = cupboard.doc.getElementAs<ExtrusionElem>(id))
                EXPECT_EQ(box->setWorkPlaneId(plane->getId()), Err_Success);
        for (const auto& [name, value] : {std::pair("High", 1400.0), {"Low", 200.0}})
            EXPECT_EQ(cupboard.addType(name, {{height, ParamStorage(value * kMm)}}), Err_Success);
    };
    ASSERT_EQ(change(cupboard.doc, drawBottom), 0) << told();
    ASSERT_EQ(load(cupboard.doc), "");
    Instance *plain = nullptr, *lifted = nullptr;
    change(doc, [&] { plain = d.place(type("High"), at(3000, 500), wall); });
    change(doc, [&] { lifted = d.place(type("High"), at(6000, 500), wall); });
    change(doc, [&] { transformElements(&doc, {lifted->getId()}, Trf::translation(at(0, 0, 50))); });
    const auto expectBottoms = [&](double first, double second) {
        for (const auto& [placed, height] : {std::pair(plain, first), {lifted, second}}) {
            Outline box;
            ASSERT_TRUE(placed->getBBox(&box));
            EXPECT_NEAR(box.getMin().z / kMm, height, 1e-6);
        }
    };
    expectBottoms(1400, 1450);
    const DoubleParameterValue raised(1500 * kMm);
    change(doc, [&] { type("High")->setParameterValue(d.findParameter(type("High"), "Bottom"), &raised); });
    expectBottoms(1500, 1550);
    change(doc, [&] { plain->changeTypeIdInternal(type("Low")->getId(), nullptr, false); });
    expectBottoms(200, 1550);
}

TEST_F(KindsTest, AComponentReachesAsFarAsTheNestedPartsThatAreSwitchedOn) {
    for (const bool isShared : {false, true}) {
        KindFamily part, desk;
        ASSERT_EQ(part.make(OST_Furniture, Template::Plain), "");
        change(part.doc, [&] { part.family->setShared(isShared); });
        const AString path = (files.folder + "/Part.family").c_str();
        ASSERT_EQ(DocumentFile::saveAs(&part.doc, path), Err_Success);
        ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
        ASSERT_EQ(desk.load(path), Err_Success);
        const auto nestPart = [&] {
            const ElementId shows = desk.addParameter("Part", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(1));
            EXPECT_EQ(PEP::bindProp(desk.place(desk.findType("Part", "Small"), at(2000, 0)), IS_VISIBLE_PARAM, shows),
                      Err_Success);
            for (const auto& [name, value] : {std::pair("With", 1), {"Without", 0}})
                EXPECT_EQ(desk.addType(name, {{shows, ParamStorage(value)}}), Err_Success);
        };
        ASSERT_EQ(change(desk.doc, nestPart), 0) << told();
        KindProject room;
        ASSERT_EQ(room.load(desk.doc), "");
        for (const auto& [name, box] :
             {std::pair("With", "3000 3000 0 .. 6000 3300 500"), {"Without", "3000 3000 0 .. 5000 3300 500"}}) {
            const Instance* placed = nullptr;
            change(room.doc, [&] { placed = room.d.place(room.type(name), at(3000, 3000)); });
            EXPECT_EQ(boxOf(placed), box) << isShared;
        }
    }
}

TEST_F(KindsTest, WhatHangsNeedsSomethingToHangOn) {
    for (const auto& [kind, reason] :
         {std::pair(Template::Ceiling, "needs a ceiling"), std::pair(Template::Roof, "needs a roof"),
          std::pair(Template::Wall, "needs a wall")}) {
        KindProject room;
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(room.load(lamp.doc), "");
        for (const Element* host : {static_cast<const Element*>(nullptr), static_cast<const Element*>(room.floor)}) {
            change(room.doc, [&] { EXPECT_FALSE(room.d.place(room.type("Small"), at(4000, 4000), host)); });
            EXPECT_TRUE(AString(told()).contains(reason)) << told();
        }
        change(room.doc, [&] { EXPECT_TRUE(room.d.place(room.type("Small"), pointFor(kind), room.hostFor(kind))); });
    }
    KindFamily mullion;
    ASSERT_EQ(mullion.make(OST_CurtainWallMullions, Template::Plain), "");
    ASSERT_EQ(load(mullion.doc, "Mullion"), "");
    change(doc, [&] { EXPECT_FALSE(d.place(type("Small", "Mullion"), at(4000, 500), wall)); });
    EXPECT_TRUE(AString(told()).contains("grid of a curtain wall")) << told();
}

TEST_F(KindsTest, OnAPlaneThePointSaysHowHigh) {
    KindFamily bulb;
    ASSERT_EQ(bulb.make(OST_LightingFixtures, Template::Face), "");
    KindProject project;
    ASSERT_EQ(project.load(bulb.doc), "");
    const Instance* placed = nullptr;
    ASSERT_EQ(change(project.doc,
                     [&] {
                         const SketchPlane* table = project.d.addSketchPlane(project.d.addPlane(2, 700 * kMm));
                         placed = project.d.place(project.type("Small"), at(3000, 3000, 700), table);
                     }),
              0)
        << told();
    Outline box;
    ASSERT_TRUE(placed && placed->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 700 * kMm, 1e-6);
}

TEST_F(KindsTest, ATagThatStandsAloneIsCopied) {
    KindFamily tag;
    ASSERT_EQ(tag.make(OST_WindowTags, Template::Plain), "");
    const ElementId id = placeOne(tag, Template::Plain, plan);
    ASSERT_TRUE(id.isValid());
    Arr<ElementId> pasted;
    ResourceId message;
    change(doc, [&] { EXPECT_EQ(copyToClipboard(&doc, plan, {id}), Err_Success); });
    EXPECT_EQ(change(doc, [&] { EXPECT_EQ(pasteFromClipboard(&doc, plan, {}, &pasted), Err_Success); }), 0) << told();
    EXPECT_EQ(pasted.size(), 1);
    clearClipboards();
}

TEST_F(KindsTest, ATitleBlockIsPastedOntoSheetsOnly) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    const ElementId id = placeOne(block, Template::Plain, sheet);
    ASSERT_EQ(copyToClipboard(&doc, sheet, {id}), Err_Success);
    for (DBView* view : {static_cast<DBView*>(plan), static_cast<DBView*>(sheet)}) {
        Err err = Err_Success;
        change(doc, [&] { err = pasteFromClipboard(&doc, view, {}); });
        EXPECT_EQ(err == Err_Success, view == sheet) << told();
        EXPECT_EQ(AString(told()).contains("only on sheets"), view != sheet) << told();
    }
    clearClipboards();
}

// A text of its types, one of each block, and the number of its sheet.
TEST_F(KindsTest, TitleBlocksShowTheirOwnValuesToo) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    const auto addText = [&](const char* name, const char* value, bool ofInstance) {
        Owner<ParamDef> definition(new ParamDefString);
        definition->setName_(name);
        const ElementId id = block.family->createParam(std::move(definition), ParamStorage(AString(value)));
        block.family->getDefaultParamsForWrite()->setInstanceParam(id, ofInstance);
        return id;
    };
    change(block.doc, [&] {
        block.draw(new TagNote(&block.doc))
            ->setParamFormattingArr({part(addText("Client", "Ann", false), "for "),
                                     part(addText("Part", "1", true), ", part "), part(SHEET_NUMBER, ", no. "),
                                     part(PROJECT_NAME, ", ")});
    });
    const ElementId id = placeOne(block, Template::Plain, sheet);
    const std::function<std::string(const GNode*)> textsIn = [&](const GNode* node) {
        const auto* text = asKindOf<GText>(node);
        std::string found = text ? text->getText().c_str() : "";
        for (int i = 0; node && i < node->numSubNodes(); ++i)
            found += textsIn(node->getSubNode(i));
        return found;
    };
    const auto read = [&] { return textsIn(sheet->getGRep(doc.getElement(id)).get()); };
    EXPECT_EQ(read(), "for Ann, part 1, no. , ");
    const StringParameterValue number("A-7"), client("Bob"), school("School"), bakery("Bakery");
    change(doc, [&] {
        EXPECT_EQ(sheet->setParameterValue(SHEET_NUMBER, &number), Err_Success);
        FamilySymbol* small = type("Small");
        EXPECT_EQ(small->setParameterValue(small->getParams().lookup_(&doc, "Client"), &client), Err_Success);
    });
    EXPECT_EQ(read(), "for Bob, part 1, no. A-7, ");
    for (const auto& [name, shown] : {std::pair(&school, "School"), std::pair(&bakery, "Bakery")}) {
        change(doc,
               [&] { EXPECT_EQ(ProjectInfo::getOrCreate(&doc)->setParameterValue(PROJECT_NAME, name), Err_Success); });
        EXPECT_EQ(read(), std::string("for Bob, part 1, no. A-7, ") + shown);
    }
}

TEST_F(KindsTest, NobodyChangesTheSizeOfASheet) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    const Element* placed = doc.getElement(placeOne(block, Template::Plain, sheet));
    for (const ElementId id : {SHEET_SCALE, SHEET_WIDTH, SHEET_HEIGHT})
        EXPECT_FALSE(placed->isParameterModifiable(id)) << id.getInt();
    EXPECT_TRUE(placed->isParameterModifiable(SHEET_NUMBER));
}

// The lining of a window reaches through its wall, and is paid by the thickness.
TEST_F(KindsTest, WhatReachesThroughAWallFollowsItsThickness) {
    KindFamily window;
    initStyleSettings(&window.doc, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&window.doc, AString(), OST_Windows));
    window.family = asKindOf<Family>(window.doc.getOwnerFamilyBase());
    ASSERT_EQ(
        change(
            window.doc,
            [&] {
                const ElementId depth = window.length("Wall depth", 100, true), price = window.length("Price", 1, true);
                auto* wall = window.doc.getElementAs<VWall>(window.family->getDummyRefId(0));
                const SketchPlane* plane = window.addSketchPlane(window.find(FamilyPredefRef::CenterFrontBack));
                const std::vector<XYZ> hole = {at(-500, 0, 900), at(500, 0, 900), at(500, 0, 1900), at(-500, 0, 1900)};
                ASSERT_TRUE(Opening::create(&window.doc, wall->getId(), window.addSketch(plane, hole)));
                const double half = wall->getHostWidth() / 2;
                ExtrusionElem* lining = ExtrusionElem::create(&window.doc, window.addSketch(plane, hole), -half, half);
                window.doc.regenerate(RegenerateOptions("KindsTest"));
                GeomRef sides[2];
                for (const int side : {0, 1}) {
                    Plane face, end;
                    sides[side] = wall->getGeomRefForGeomTag(wall->getSideFaceId(side, true));
                    wall->getPlaneFromGeomRef(sides[side], &face, nullptr);
                    lining->getEndPlane(0, &end);
                    const int held = std::fabs(end.getOrigin().y - face.getOrigin().y) > 1e-6;
                    auto* lock = LinearConstraint::create(
                        &window.doc, {sides[side], GeomRef(lining->getId(), lining->getEndFaceId(held))}, {0, 1, 0},
                        {0, 0, 1});
                    ASSERT_TRUE(lock);
                    lock->setSegLocked(window.evaluator, 0, true);
                }
                EXPECT_EQ(window.family->getDefaultParamsForWrite()->setReportingParam(depth, true), Err_Success);
                LinearConstraint* across =
                    LinearConstraint::create(&window.doc, {sides[0], sides[1]}, {0, 1, 0}, {0, 0, 1});
                ASSERT_TRUE(across);
                EXPECT_EQ(across->setSegParamId(window.evaluator, 0, depth), Err_Success);
                EXPECT_EQ(window.family->setFormula(price, "Wall depth * 2"), Err_Success);
            }),
        0)
        << told();
    ASSERT_EQ(load(window.doc), "");
    const Element* placed = nullptr;
    change(doc, [&] { placed = d.place(type("Kind"), at(4000, 500), wall); });
    ASSERT_TRUE(placed);
    const auto expectDepth = [&](double depth) {
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        EXPECT_NEAR(box.getSize().y / kMm, depth, 0.01);
        const Owner<ParameterValue> price = placed->getParameterValue(type("Kind")->getParams().lookup_(&doc, "Price"));
        ASSERT_TRUE(price && price->isDouble());
        EXPECT_NEAR(price->asDouble() / kMm, 2 * depth, 0.01);
    };
    expectDepth(200);
    change(doc, [&] {
        auto* wallType = doc.getElementAs<BasicWallType>(layers);
        CompoundStructure structure = wallType->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width = 450 * kMm;
        EXPECT_EQ(wallType->setCompoundStructure(structure), Err_Success);
    });
    expectDepth(450);
}

// A dimension of the project holds on to a plane of the family, through another size and another edition.
TEST_F(KindsTest, DimensionsFindStrongReferences) {
    KindFamily desk;
    ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
    RefPlane* right = nullptr;
    change(desk.doc, [&] {
        for (const ElementId id : desk.doc.getAllElementIds())
            if (auto* plane = desk.doc.getElementAs<RefPlane>(id);
                plane && plane->getOrigin().x > KindFamily::Wide * kMm / 2)
                right = plane;
        ASSERT_TRUE(right);
        right->setReferenceName(FamilyPredefRef::StrongReference);
    });
    const ElementId id = placeOne(desk);
    const auto* placed = doc.getElementAs<FamilyInstance>(id);
    const auto strong = placed->getReferences(FamilyInstanceReferenceType::StrongReference);
    ASSERT_EQ(strong.size(), 1);
    LinearConstraint* distance = nullptr;
    change(doc, [&] {
        GeomRef ref;
        ASSERT_TRUE(placed->convertPickToGeomRef(*strong[0], &ref));
        distance = LinearConstraint::create(&doc, {Drawing::refTo(d.addPlane(0, 0)), ref}, {1, 0, 0}, {0, 0, 1});
        ASSERT_TRUE(distance);
    });
    EXPECT_NEAR(d.valueOf(distance) / kMm, 5000, 1e-3);
    change(desk.doc, [&] {
        desk.addPlane(0, 100 * kMm)->setReferenceName(FamilyPredefRef::StrongReference);
        EXPECT_EQ(desk.addType("Another", {}), Err_Success);
    });
    ASSERT_EQ(load(desk.doc), "");
    const DoubleParameterValue wider(1500 * kMm);
    change(doc, [&] { type("Small")->setParameterValue(type("Small")->getParams().lookup_(&doc, "Width"), &wider); });
    EXPECT_NEAR(d.valueOf(distance) / kMm, 5500, 1e-3);
}

TEST_F(KindsTest, ALedgeForAnyFaceLiesAlongItsWall) {
    KindFamily ledge;
    ASSERT_EQ(ledge.make(OST_GenericModel, Template::Line), "");
    ASSERT_FALSE(change(ledge.doc, [&] { ledge.family->setWorkPlaneBased(true); })) << told();
    ASSERT_EQ(load(ledge.doc), "");
    ElementId id;
    ASSERT_FALSE(change(doc, [&] {
        const Instance* placed = d.placeAlong(type("Small"), at(4000, 400, 1000), at(7000, 400, 1000), wall);
        ASSERT_TRUE(placed) << d.reason;
        id = placed->getId();
    })) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "4000 -100 1000 .. 7000 400 2000");
    ASSERT_FALSE(change(doc, [&] { Drawing::move(wall, at(0, 1000)); })) << told();
    EXPECT_EQ(boxOf(doc.getElement(id)), "4000 900 1000 .. 7000 1400 2000");
}

TEST_F(KindsTest, AnArrowThatIsHeldAtTheEndOfALedgeStaysThere) {
    KindFamily ledge;
    ASSERT_EQ(ledge.make(OST_GenericModel, Template::Line), "");
    change(ledge.doc, [&] {
        const XYZ end = at(KindFamily::Wide, 0);
        ElementId id;
        for (DBView* view : ledge.doc.getAllDBViews())
            if (view->getViewType() == ViewType::FloorPlan && !id.isValid())
                ControlIconElemUtil::createNewControl(&ledge.doc, view, ControlIconType::FlipDoubleFirst, end.data(),
                                                      &id);
        const GeomRef arrow(id, ledge.doc.getElementAs<ControlIconElem>(id)->getRefCurveId(0));
        LinearConstraint::create(&ledge.doc, {Drawing::refTo(ledge.find(FamilyPredefRef::Right)), arrow}, {1, 0, 0},
                                 {0, 0, 1})
            ->setSegLocked(ledge.evaluator, 0, true);
    });
    ASSERT_EQ(load(ledge.doc), "");
    const FamilyInstance* placed = nullptr;
    change(doc, [&] {
        placed = asKindOf<FamilyInstance>(d.placeAlong(type("Small"), at(4000, 4000), at(7000, 4000), floor));
    });
    ASSERT_TRUE(placed) << d.reason;
    const XYZ arrow = placed->getComputedSymbol()->getControlIcons()[0]->getOrigin();
    EXPECT_NEAR(placed->getTrf().mapPoint(arrow).x / kMm, 7000, 1e-3);
}

// By another type, and by values of its own and of its type.
TEST_F(KindsTest, WhoMakesAWindowReachIntoTheNextOneIsTold) {
    ADocument family;
    ASSERT_FALSE(change(family, [&] {
        InsertFamily window(&family, OST_Windows, 1000 * kMm, 800 * kMm, 500 * kMm, 50 * kMm);
        window.addType("Small");
        window.addType("Large", {{window.width, ParamStorage(2000 * kMm)}});
    })) << told();
    ASSERT_EQ(load(family), "");
    Instance* first = nullptr;
    ASSERT_FALSE(change(doc, [&] {
        first = d.place(type("Small"), at(4000, 500), wall);
        d.place(type("Small"), at(5300, 500), wall);
        Drawing::move(d.place(type("Small"), at(4000, 500), wall), at(0, 0, 1000));
    })) << told();
    EXPECT_EQ(told(), "");
    const auto set = [&](Element* element, const char* name, double mm) {
        const DoubleParameterValue value(mm * kMm);
        EXPECT_FALSE(element->setParameterValue(d.findParameter(type("Small"), name), &value)) << name;
    };
    const std::function<void()> ways[] = {[&] { first->changeTypeIdInternal(type("Large")->getId(), nullptr, false); },
                                          [&] { set(first, "Height", 1100); },
                                          [&] { set(type("Small"), "Width", 1400); }};
    for (const auto& widen : ways) {
        ASSERT_FALSE(change(doc, widen));
        EXPECT_NE(told().find("overlaps"), std::string::npos) << &widen - ways;
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    ASSERT_FALSE(change(doc, [&] { set(type("Small"), "Width", 1200); }));
    EXPECT_EQ(told(), "");
}

// And a door that becomes a window has a sill.
TEST_F(KindsTest, AWindowThatBecomesADoorStandsOnTheFloor) {
    const struct {
        const char* name;
        ElementId category;
        double height, sill;
        const char* box;
    } rows[] = {{"Window", OST_Windows, 800, 500, "-500 -75 500 .. 500 75 1300"},
                {"Door", OST_Doors, 2100, 0, "-500 -75 0 .. 500 75 2100"}};
    for (const auto& row : rows) {
        ADocument family;
        ASSERT_FALSE(change(family, [&] {
            InsertFamily(&family, row.category, 1000 * kMm, row.height * kMm, row.sill * kMm, 50 * kMm);
        })) << told();
        ASSERT_EQ(load(family, row.name), "");
    }
    for (const int from : {0, 1}) {
        Instance* insert = nullptr;
        const auto& [before, now] = std::pair(rows[from], rows[1 - from]);
        const XYZ point = at(3000 + 3000 * from, 500);
        change(doc, [&] { insert = d.place(type(before.name, before.name), point, wall); });
        EXPECT_EQ(boxOf(insert, point), before.box);
        change(doc, [&] { insert->changeTypeIdInternal(type(now.name, now.name)->getId(), nullptr, false); });
        EXPECT_EQ(boxOf(insert, point), now.box);
    }
}

// By the corners of an L whose top is 600 above its component: the longer leg goes up from the left end of the other.
static bool canBeRead(const FamilyInstance& sign) {
    Arr<const Geometry*> solids;
    parseForGeometry(sign.getComputedSymbol()->getGRep(),
                     GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed), &solids);
    for (const Geometry* solid : solids) {
        Outline box;
        XYZ middle;
        int count = 0;
        for (int i = 0; i < solid->getNumEdges(); ++i)
            for (const int end : {0, 1}) {
                const XYZ corner = sign.getTrf().mapPoint(solid->getEdge(i)->getEnd(end));
                box.addPoint(corner);
                middle = middle + corner;
                ++count;
            }
        if (std::fabs(box.getMax().z / kMm - 600) > 1)
            continue;
        const XYZ way = (1.0 / count) * middle - box.getCenter(), size = box.getSize();
        return way.x * way.y * (size.y - size.x) > 0;
    }
    ADD_FAILURE() << "no letter";
    return false;
}

// Only letters on a part of it are in mirror writing.
TEST_F(KindsTest, AMirroredSignCanBeReadOrItIsTold) {
    KindFamily sign, frame;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face) + frame.make(OST_GenericModel, Template::Face), "");
    change(sign.doc, [&] {
        EXPECT_TRUE(
            Text3dElem::create(&sign.doc, sign.addSketchPlane(sign.level()), at(100, 0), "L", 250 * kMm, 600 * kMm));
    });
    const AString path = (files.folder + "/Part.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&sign.doc, path), Err_Success);
    ASSERT_EQ(frame.load(path), Err_Success);
    change(frame.doc, [&] { EXPECT_TRUE(frame.place(frame.findType("Part", "Small"), at(0, 0))) << frame.reason; });
    for (KindFamily* family : {&sign, &frame}) {
        const bool isPart = family == &frame;
        const char* name = isPart ? "Frame" : "Sign";
        ASSERT_EQ(load(family->doc, name), "");
        const FamilyInstance* placed = nullptr;
        change(doc, [&] { placed = asKindOf<FamilyInstance>(d.place(type("Small", name), at(4000, 4000))); });
        ASSERT_TRUE(placed) << told();
        EXPECT_TRUE(canBeRead(*placed));
        const ElementId id = placed->getId();
        for (const bool isMirrored : {true, false}) {
            change(doc, [&] { mirrorElements(&doc, {id}, Plane({1, 0, 0}, at(5000, 0))); });
            EXPECT_EQ(told().find("now reversed") != std::string::npos, isMirrored && isPart) << name << told();
            EXPECT_EQ(canBeRead(*placed), !isMirrored || !isPart) << name;
        }
        ElementGroup* group = nullptr;
        Trf mirror;
        mirror.setMirrorTrf(at(0, -3000), {0, 1, 0});
        change(doc, [&] { group = ElementGroup::create(&doc, {id}, name); });
        change(doc, [&] { group->place(mirror); });
        EXPECT_EQ(told().find("now reversed") != std::string::npos, isPart);
        change(doc, [&] {
            group->beginModification();
            transformElements(&doc, {id}, Trf::translation(at(100, 0)));
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
        EXPECT_EQ(told(), "") << "it has been told already";
    }
}
