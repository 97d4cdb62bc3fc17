// Lamps on ceilings, walls and floors: their height, their light, and their behaviour when the host moves or is
// deleted.
#include "Formex/CurveTools.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/Kinds.h"

namespace {

// Places generated lamps on ceilings, walls, floors, roofs and planes and checks where they end
// up, which way they shine and what is reported when their host is wrong, moved or deleted. The
// tests make a family for a template, load it into a project and place it with a host that suits
// the template, mostly found through pointFor() and hostFor(). Boxes are compared relative to a
// point, so that a shift of lamp and host together shows as an equal box. Loops whose passes would
// disturb each other create a new KindProject each time.
struct LampsTest : KindProject, testing::Test {
    // Reads a number from the parameters of a family or a type. getParam gives something other
    // than zero on failure, and the -1 returned then can't be mistaken for any of the values
    // expected below.
    static double number(const FamilyParams& params, ElementId id) {
        ParamStorage value;
        return params.getParam(nullptr, id, &value) ? -1 : value.getDbl();
    }
};

}  // namespace

TEST_F(LampsTest, ALampFitsItsCeilingWhateverTheSampleHeight) {
    for (const double height : {0.0, 2700.0}) {
        KindFamily lamp;
        initStyleSettings(&lamp.doc, UnitSystem::Metric);
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, AString(), OST_LightingFixtures));
        ASSERT_FALSE(change(lamp.doc, [&] {
            // The sample ceiling and the lamp are drawn on one plane at the tested height. The
            // lamp reaches 300 down from it, so with 2700 it is drawn between 2400 and 2700.
            const SketchPlane* plane = lamp.addSketchPlane(lamp.addPlane(2, height * kMm));
            const auto addSquare = [&](double half) {
                return lamp.addSketch(plane, {at(-half, -half, height), at(half, -half, height), at(half, half, height),
                                              at(-half, half, height)});
            };
            Ceiling::create(&lamp.doc, lamp.draw(new CeilingType(&lamp.doc))->getId(), addSquare(2000));
            ExtrusionElem::create(&lamp.doc, addSquare(150), -300 * kMm, 0);
        }));
        // The second call comes after the drawing, when the document already holds the sample
        // ceiling at the tested height.
        ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, "Template", ElementId()));
        const char* name = height ? "High" : "Low";
        ASSERT_FALSE(change(lamp.doc, [&] { lamp.addType(name); }));
        ASSERT_EQ(load(lamp.doc, name), "");
        const Element* placed = nullptr;
        change(doc, [&] { placed = d.place(type(name, name), pointFor(Template::Ceiling), ceiling); });
        // The box is relative to the point on the real ceiling and has to be the same for both
        // families. If the sample height were still included, the second lamp would be 2700 too
        // high.
        EXPECT_EQ(boxOf(placed, pointFor(Template::Ceiling)), "-150 -150 -300 .. 150 150 0") << name;
    }
}

TEST_F(LampsTest, HostedComponentsHaveTheLevelOfTheirHost) {
    for (const auto kind : {Template::Ceiling, Template::Face}) {
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        KindProject project;
        ASSERT_EQ(project.load(lamp.doc), "");
        Instance* placed = nullptr;
        const Level* upper = nullptr;
        ASSERT_EQ(change(project.doc,
                         [&] {
                             // This level gives the check below a valid level that isn't the one
                             // of the host.
                             upper = project.d.addLevel(20);
                             placed = project.d.place(project.type("Small"), at(4000, 4000, 2500), project.ceiling);
                         }),
                  0);
        const ElementIdParameterValue level(upper->getId());
        const auto before = placed->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId();
        // The level follows from the host, so setting it has to fail, and the level used for
        // schedules has to stay as it was.
        change(project.doc, [&] { EXPECT_NE(placed->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
        EXPECT_EQ(placed->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), before);
        // Drops whatever the refused attempt has reported, so that it doesn't carry over into the
        // next pass.
        ReportSinks::clear();
    }
}

TEST_F(LampsTest, LampsShineAwayFromTheirHost) {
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
        // The direction has length 1, so its z alone tells that a ceiling lamp shines straight
        // down and a floor lamp straight up.
        EXPECT_NEAR(direction.z, up, 1e-9) << int(kind);
    }
}

// If there is no ceiling above, a warning is shown.
TEST_F(LampsTest, GroupedLampsAttachToHostsUpstairs) {
    // The copies of the slabs have to exist before a group is placed upstairs, because the lamps
    // look for their new host there.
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
        // The group was made from a single lamp, so its first member is the copy of that lamp.
        const Element* copy = doc.getElement(above->getMembers().begin()->second);
        EXPECT_EQ(boxOf(copy, at(500, 0, 3000)), boxOf(placed));
        // An equal box isn't enough: the copy could still belong to the slab downstairs. Its host
        // has to be another element.
        EXPECT_NE(doc.getElementAs<FamilyInstance>(copy->getId())->getHostId(), hostFor(kind)->getId());
        // The storey copied above ends far below 9000, so here the lamp finds no host and
        // something has to be reported.
        change(doc, [&] { group->place(Trf::translation(at(0, 0, 9000))); });
        EXPECT_NE(told(), "");
    }
}

TEST_F(LampsTest, AMirroredLampStaysInItsRoom) {
    for (const Template kind : {Template::Ceiling, Template::Floor}) {
        KindProject house;
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(house.load(lamp.doc), "");
        const FamilyInstance* placed = nullptr;
        const RoomElem* room = nullptr;
        change(house.doc, [&] {
            // The room covers 1000 to 11000 in x and 1000 to 9000 in y. Mirroring at 5000 turns x
            // into 10000 - x, so a lamp at 3000 would go to 7000 and still be inside.
            room = RoomElem::create(&house.doc,
                                    makePolygon({at(1000, 1000), at(11000, 1000), at(11000, 9000), at(1000, 9000)}),
                                    2600 * kMm);
            placed = asKindOf<FamilyInstance>(house.d.place(house.type("Small"), pointFor(kind), house.hostFor(kind)));
        });
        ASSERT_TRUE(room && placed);
        EXPECT_TRUE(placed->isInRoom(room->getId(), false)) << int(kind);
        // The first mirroring isn't undone, so the second pass starts from the mirrored lamp and
        // tests both directions together.
        for (const XYZ& across : {XYZ(1, 0, 0), XYZ(0, 1, 0)}) {
            change(house.doc, [&] { mirrorElements(&house.doc, {placed->getId()}, Plane(across, at(5000, 5000))); });
            EXPECT_TRUE(placed->isInRoom(room->getId(), false)) << int(kind) << ", " << across.x;
        }
    }
}

TEST_F(LampsTest, LampsOnASlabAreRaisedWithIt) {
    for (const Template kind : {Template::Floor, Template::Ceiling, Template::Roof}) {
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        const ElementId id = placeOne(lamp, kind), hostId = hostFor(kind)->getId();
        const std::string before = boxOf(doc.getElement(id));
        ElementId group;
        change(doc, [&] { group = ElementGroup::create(&doc, {hostId}, "Slab")->getId(); });
        // The slab is raised through its group, by itself and together with its lamp. In the last
        // case the lamp is selected and hosted at once, but it must go up by 200 and not by 400.
        for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{group}, {hostId}, {hostId, id}}) {
            // The slab has to be out of its group before it is moved directly. Deleting the group
            // leaves the slab in place, and the third pass finds no group any more.
            if (ids.count(hostId) && doc.getElement(group))
                change(doc, [&] { doc.deleteElementAndChildren(group); });
            EXPECT_EQ(change(doc, [&] { transformElements(&doc, ids, Trf::translation(at(0, 0, 200))); }), 0) << told();
            EXPECT_EQ(boxOf(doc.getElement(id), at(0, 0, 200)), before);
            // This takes back only the move, the latest change, so the next pass starts at the old
            // height while a deleted group stays deleted.
            ASSERT_TRUE(doc.getTransactions().undo());
        }
    }
}

TEST_F(LampsTest, MovingALampOffItsCeilingShowsAWarning) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Ceiling), "");
    const ElementId id = placeOne(lamp, Template::Ceiling);
    // The box is kept as text for the comparison after the moves, which have to add up to zero.
    const std::string place = boxOf(doc.getElement(id)), warning = "The element lies outside the face of its host.";
    const auto expectTold = [&](bool isTold, const auto& work) {
        ASSERT_EQ(change(doc, work), 0) << told();
        EXPECT_EQ(told().find(warning) != std::string::npos, isTold) << told();
    };
    const auto moveLamp = [&](double x) { Drawing::move(doc.getElement(id), at(x, 0)); };
    expectTold(false, [&] { moveLamp(500); });
    expectTold(true, [&] { moveLamp(9000); });
    // 500 + 9000 - 9500 = 0, so the lamp is back at its first place.
    expectTold(false, [&] { moveLamp(-9500); });
    // Now the edge moves and the lamp doesn't: one side of the ceiling's sketch is pulled in by
    // 8000, which leaves the lamp outside.
    expectTold(true, [&] { Drawing::move(ceiling->getSketch()->getCurveElem(1), at(-8000, 0)); });
    // The lamp has to stay where it was and must not be dragged along with the edge.
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    expectTold(false, [&] { Drawing::move(ceiling->getSketch()->getCurveElem(1), at(8000, 0)); });
}

// Face-based components stay where they are.
TEST_F(LampsTest, DeletingACeilingWarnsAboutUnsupportedLamps) {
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
    // The warning doesn't prevent the deletion: the ceiling goes, and the lamp stays at the same
    // place without a host.
    expectTold(true, {ceiling->getId()});
    EXPECT_EQ(boxOf(doc.getElement(id)), place);
    ASSERT_TRUE(doc.getTransactions().undo());
    // The undo has brought the ceiling back. If the lamp is deleted along with it, nothing is left
    // hanging and there must be no warning.
    expectTold(false, {ceiling->getId(), id});
}

// 60 W at 100 lm/W gives 6000 lm, half of which is lost.
TEST_F(LampsTest, LumensAreCalculatedFromWattage) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Plain), "");
    change(lamp.doc, [&] { lamp.draw(new ImposterLight(&lamp.doc, 0, Trf())); });
    // The values are set in the family before it is loaded, so the types in the project have to
    // arrive with the calculated results.
    for (const auto& [id, value] :
         {std::pair(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD, ParamStorage(0)),
          std::pair(QRZ_LIGHT_WATTAGE, ParamStorage(60.0)), std::pair(QRZ_LIGHT_EFFICACY, ParamStorage(100.0)),
          std::pair(QRZ_LIGHT_TEMPERATURE_LOSS, ParamStorage(0.5))})
        change(lamp.doc, [&] { EXPECT_EQ(lamp.family->setValue(id, value), Err_Success); });
    ASSERT_EQ(load(lamp.doc), "");
    // Checks the defaults of the family as well as a type in the project.
    for (const FamilyParams* params : {lamp.family->getDefaultParams(), &type("Large")->getParams()}) {
        EXPECT_NEAR(number(*params, QRZ_LIGHT_LIMUNOUS_FLUX), 6000, 1e-6);
        // The light spreads evenly over the full sphere, so the intensity is 6000 / 12.566, about
        // 477.5. The loss is kept as a separate factor and reduces neither the flux nor the
        // intensity.
        EXPECT_NEAR(number(*params, QRZ_LIGHT_LIMUNOUS_INTENSITY), 6000 / (4 * M_PI), 1e-6);
        EXPECT_NEAR(number(*params, QRZ_LIGHT_TOTAL_LIGHT_LOSS), 0.5, 1e-9);
    }
    const DoubleParameterValue value(0.7);
    // A calculated value can't be set directly, not even to a number in the valid range.
    change(doc, [&] {
        EXPECT_EQ(type("Large")->setParameterValue(QRZ_LIGHT_TOTAL_LIGHT_LOSS, &value), Err_NotApplicable)
            << "it is the product of the other losses";
    });
}

// Also tests the first component of a type, which has no geometry yet.
TEST_F(LampsTest, WallLampsAreMountedAtTheirDrawnHeight) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Wall), "");
    ASSERT_EQ(change(lamp.doc,
                     [&] {
                         const SketchPlane* shelf = lamp.addSketchPlane(lamp.addPlane(2, 1800 * kMm));
                         // All blocks of the family are moved to the plane at 1800, so the lowest
                         // point of a placed lamp shows the drawn height.
                         for (const ElementId id : lamp.doc.getAllElementIds())
                             if (auto* box = lamp.doc.getElementAs<ExtrusionElem>(id)) {
                                 EXPECT_EQ(box->setWorkPlaneId(shelf->getId()), Err_Success);
                             }
                     }),
              0)
        << told();
    KindProject project;
    ASSERT_EQ(project.load(lamp.doc), "");
    // The lamps go to x = 3000 and x = 6000 on the same wall. Both are given no height, so the
    // 1800 expected below has to come from the family.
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

TEST_F(LampsTest, HostedComponentsRequireAMatchingHost) {
    for (const auto& [kind, reason] :
         {std::pair(Template::Ceiling, "needs a ceiling"), std::pair(Template::Roof, "needs a roof"),
          std::pair(Template::Wall, "needs a wall")}) {
        KindProject room;
        KindFamily lamp;
        ASSERT_EQ(lamp.make(OST_LightingFixtures, kind), "");
        ASSERT_EQ(room.load(lamp.doc), "");
        // Tries no host at all and then a floor, which is the wrong host for each of these three
        // kinds. Both have to give the same reason.
        for (const Element* host : {static_cast<const Element*>(nullptr), static_cast<const Element*>(room.floor)}) {
            change(room.doc, [&] { EXPECT_FALSE(room.d.place(room.type("Small"), at(4000, 4000), host)); });
            EXPECT_TRUE(AString(told()).contains(reason)) << told();
        }
        // The same type has to work with the right host, so the refusals above weren't caused by
        // the family itself.
        change(room.doc, [&] { EXPECT_TRUE(room.d.place(room.type("Small"), pointFor(kind), room.hostFor(kind))); });
    }
    KindFamily mullion;
    ASSERT_EQ(mullion.make(OST_CurtainWallMullions, Template::Plain), "");
    ASSERT_EQ(load(mullion.doc, "Mullion"), "");
    // The wall of the project isn't a curtain wall, so being a wall isn't enough to hold a
    // mullion.
    change(doc, [&] { EXPECT_FALSE(d.place(type("Small", "Mullion"), at(4000, 500), wall)); });
    EXPECT_TRUE(AString(told()).contains("grid of a curtain wall")) << told();
}

TEST_F(LampsTest, LampsStandAtTheHeightOfTheirPlane) {
    KindFamily bulb;
    ASSERT_EQ(bulb.make(OST_LightingFixtures, Template::Face), "");
    KindProject project;
    ASSERT_EQ(project.load(bulb.doc), "");
    const Instance* placed = nullptr;
    ASSERT_EQ(change(project.doc,
                     [&] {
                         // The host is a plane at 700 and not a slab or a wall. The bottom of the
                         // lamp has to be at that height and not on the level below.
                         const SketchPlane* table = project.d.addSketchPlane(project.d.addPlane(2, 700 * kMm));
                         placed = project.d.place(project.type("Small"), at(3000, 3000, 700), table);
                     }),
              0)
        << told();
    Outline box;
    ASSERT_TRUE(placed && placed->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 700 * kMm, 1e-6);
}
