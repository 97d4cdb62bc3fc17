// Types and components accept the values they are given, or a message explains why not.
#include "Inkwell/ViewPicture.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Loading/Cabinet.h"

namespace {

// Height follows from a formula. "Extra" is an instance parameter with the value 4.
struct TypeValuesTest : Shop {
    // This is the family that most tests draw and then load into the project. Later changes to it
    // don't reach the project unless it is loaded again.
    FamilyDraft draft;
    // The flag decides whether Height belongs to each component or to the type. It has to be true
    // for formulas that use Extra, because a type can't depend on the value of a component. The 3
    // given for Height is only a start, since the formula determines it from then on.
    void loadWithFormula(const char* formula, bool isOfInstance) {
        draft.change([&] {
            const ElementId width = draft.addLength("Width", 2), depth = draft.addLength("Depth", 1),
                            height = draft.addLength("Height", 3, isOfInstance);
            draft.addLength("Extra", 4, true);
            EXPECT_EQ(draft.family->setFormula(height, formula), Err_Success);
            draft.addBox(width, depth, height);
        });
        draft.addType("A");
        ASSERT_EQ(load(draft, "Box"), Err_Success);
    }
};

}  // namespace

// The height is 6 / (Extra - Width), so it starts as 6 / (4 - 2) = 3. A width of 4 makes the
// divisor 0 for both components at once, and the message must still appear only once.
TEST_F(TypeValuesTest, InstanceValuesWithoutAFormulaResultAreRefused) {
    loadWithFormula("6 ft * 1 ft / (Extra - Width)", true);
    FamilyInstance *box = place("Box:A"), *other = place("Box:A", {9, 0, 0});
    EXPECT_NE(set(findType("Box:A"), "Width", 4.0), Err_Success);
    const std::string refusal = project.getFailures()->getRefusal().c_str(), told = takeMessages();
    for (const std::string& text : {refusal, told}) {
        EXPECT_NE(text.find("no solution"), std::string::npos);
        EXPECT_EQ(text.find("no solution"), text.rfind("no solution")) << "once for both: " << text;
    }
    // The two components differ from here on: this one has 6 / (5 - 2) = 2, and the other keeps 3.
    EXPECT_EQ(set(other, "Extra", 5.0), Err_Success);
    EXPECT_NE(set(box, "Extra", 2.0), Err_Success);
    EXPECT_NE(takeMessages().find("no solution"), std::string::npos);
    // With a width of 5, the divisor is 4 - 5 = -1 for the first component but 5 - 5 = 0 for the
    // second. One component without a result is enough to refuse the value for the type.
    EXPECT_NE(set(findType("Box:A"), "Width", 5.0), Err_Success) << "it would do for one of the two";
    EXPECT_NE(takeMessages().find("no solution"), std::string::npos);
    // These are the heights from before the refused changes, so nothing of them was left behind.
    EXPECT_NEAR(sizeOf(box).z, 3, 1e-9);
    EXPECT_NEAR(sizeOf(other).z, 2, 1e-9);
    expectSound("refused");
}

// Whether or not the value was changed before.
TEST_F(TypeValuesTest, InstanceValuesContradictingAFormulaAreRefused) {
    loadWithFormula("Extra / 2", true);
    FamilyInstance* box = place("Box:A");
    // The first value is the one that the component already has, and the others are real changes.
    // Each time, a height of 1 contradicts Extra / 2, which is 2, 3 and 4, and the height has to
    // stay at that.
    for (const double extra : {4.0, 6.0, 8.0}) {
        EXPECT_EQ(set(box, "Extra", extra), Err_Success);
        EXPECT_NE(set(box, "Height", 1.0), Err_Success);
        EXPECT_NE(takeMessages().find("no solution"), std::string::npos);
        EXPECT_NEAR(sizeOf(box).z, extra / 2, 1e-9);
    }
    expectSound("refused");
}

// 1 / (Width - 1) exceeds the maximum size of forms.
TEST_F(TypeValuesTest, TypeValueThatBreaksItsContentIsRefused) {
    loadWithFormula("6 ft * 1 ft / (Width - 1 ft)", false);
    place("Box:A");
    // The height would be 6 / 0.0001 = 60000. Unlike a division by 0, the formula has a result,
    // and it is the form that can't be made with it. The message therefore has to name Height,
    // although the user changed Width.
    EXPECT_NE(set(findType("Box:A"), "Width", 1.0001), Err_Success);
    const std::string told = takeMessages();
    EXPECT_NE(told.find("can't be made"), std::string::npos);
    EXPECT_NE(told.find("not allowed: Height"), std::string::npos) << told;
    // The width is still 2, which gives 6 / (2 - 1) = 6.
    EXPECT_NEAR(sizeOf(findType("Box:A")).z, 6, 1e-9);
}

TEST_F(TypeValuesTest, NothingIsReportedAboutAValueThatWasReplaced) {
    loadWithFormula("6 ft * 1 ft / (Width - 1 ft)", false);
    place("Box:A");
    takeMessages();
    // Both values are given in one transaction. The first would lead to a height of 60000, the
    // second to 6 / (3 - 1) = 3. Only the values at the end count, so the transaction succeeds
    // without a message.
    EXPECT_EQ(change([&] {
                  for (const double width : {1.0001, 3.0}) {
                      FamilySymbol* type = findType("Box:A");
                      const DoubleParameterValue value(width);
                      EXPECT_EQ(type->setParameterValue(paramOf(type, "Width"), &value), Err_Success);
                      // This is called after each value while the transaction is still open, so
                      // that the impossible width isn't simply overwritten before anything has
                      // looked at it.
                      EarlierCalls::settle(&project);
                  }
              }),
              Err_Success);
    EXPECT_EQ(takeMessages(), "");
    EXPECT_NEAR(sizeOf(findType("Box:A")).z, 3, 1e-9);
}

// Own can differ between components of the same type, so a type parameter can't be calculated from
// it. The other direction works, because all components of a type share its values. The message
// has to quote the name of the offending parameter.
TEST_F(TypeValuesTest, TypeFormulasCannotUseInstanceParameters) {
    draft.change([&] {
        const ElementId shared = draft.addLength("Shared", 3), own = draft.addLength("Own", 3, true);
        StdMessage why;
        EXPECT_NE(draft.family->setFormula(shared, "Own * 2", &why), Err_Success);
        EXPECT_TRUE(why.getText().contains("\"Own\"")) << why.getText();
        EXPECT_EQ(draft.family->setFormula(own, "Shared * 2", &why), Err_Success);
    });
}

// The depth of the frame follows the thickness of the wall.
TEST_F(TypeValuesTest, DoorAdaptsWhenMovedToAThickerWall) {
    FamilyDraft door(OST_Doors);
    door.change([&] {
        // The family contains a wall that stands for the later host. The opening and the locks
        // refer to it, which is how the door can adapt to a real wall.
        const auto* wall = door.doc.getElementAs<VWall>(door.family->getDummyRefId(0));
        Opening::create(&door.doc, wall->getId(),
                        door.author.addSketch(door.author.addSketchPlane(door.author.addPlane(1, 0)),
                                              {{-1, 0, 0}, {1, 0, 0}, {1, 0, 7}, {-1, 0, 7}}));
        // The order of the corners matters for the locks below: curve 0 is the edge at y = -0.25,
        // and curve 2 is the one at y = 0.25.
        VarSketch* frame =
            door.author.addSketch(door.floor, {{-1, -0.25, 0}, {1, -0.25, 0}, {1, 0.25, 0}, {-1, 0.25, 0}});
        for (int i = 0; i < wall->getGeometry()->getNumFaces(); ++i) {
            const Face* face = wall->getGeometry()->getFace(i);
            XYZ point, normal;
            face->evaluateAtCenterOfEnvelope(&point, &normal);
            // Only the two sides of the wall have normals along y. Its ends, top and bottom are
            // skipped. The side with a negative y is locked to curve 0 and the other to curve 2,
            // so the frame gets as deep as the wall is thick.
            if (std::fabs(normal.y) > 0.9)
                LinearConstraint::create(
                    &door.doc,
                    {GeomRef(wall->getId(), face->getTag()), Drawing::refTo(frame->getCurveElem(point.y < 0 ? 0 : 2))},
                    {0, 1, 0}, {0, 0, 1}, frame->getId())
                    ->setSegLocked(door.author.evaluator, 0, true);
        }
        ExtrusionElem::create(&door.doc, frame, 0, 1);
    });
    door.addType("A");
    ASSERT_EQ(load(door, "Door"), Err_Success);
    VWall* walls[2];
    change([&] {
        const ElementId floorId = project.getElementTable().getIds(Level::s_GetARunTimeClass())[0];
        // The first wall is 0.5 thick and the second 2, and they are 30 apart. These are the
        // depths that the frame has to show before and after the move.
        for (int i : {0, 1}) {
            const ElementId type = project.addElement(new BasicWallType(&project, i ? 2 : 0.5, WallFunction::Exterior));
            walls[i] =
                makeNewWall(WallClass::Basic, &project, GLine({0, 30.0 * i, 0}, {50, 30.0 * i, 0}), type, floorId, 10);
        }
    });
    FamilyInstance* instance = place("Door:A", {10, 0, 0}, walls[0]->getId());
    EXPECT_NEAR(sizeOf(instance).y, 0.5, 1e-6);
    // The same component gets another host. It isn't placed again, so its depth can only become
    // right if the locks are applied to the new wall.
    change([&] { instance->changeHost(walls[1]->getId(), 20); });
    EXPECT_NEAR(sizeOf(instance).y, 2, 1e-6);
    expectSound("in the other wall");
}

TEST_F(TypeValuesTest, ImpossibleLengthsAreRefusedAndRepeatedValuesIgnored) {
    Desk desk;
    desk.addType("A");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    FamilyInstance* placed = place("Desk:A");
    ASSERT_EQ(set(placed, "Height", 4.0), Err_Success);
    // This returns what the setter itself says, not the result of the transaction. A value has to
    // be refused at once to count as refused here.
    const auto write = [&](ElementId id, const ParamStorage& value) {
        Err result = Err_Success;
        change([&] { result = placed->setParameterValue(id, ParameterValue::create(value).get()); });
        return result;
    };
    ParamStorage level;
    ASSERT_EQ(getParamValue(placed, FAMILY_LEVEL_PARAM, &level), Err_Success);
    ASSERT_EQ(write(INSTANCE_ELEVATION_PARAM, 2.0), Err_Success);
    // The steps are counted after all values have been set once. From here on, there are only a
    // refused value and repeated ones, and none of them may add a step that the user would have to
    // undo.
    const int numSteps = project.getTransactions().getNumUndoSteps();
    // 1e20 is a valid number but not a possible length. The elevation of 2 has to survive it, as
    // the last line of the test checks.
    EXPECT_NE(write(INSTANCE_ELEVATION_PARAM, 1e20), Err_Success);
    EXPECT_EQ(write(INSTANCE_ELEVATION_PARAM, 2.0), Err_Success);
    EXPECT_EQ(write(FAMILY_LEVEL_PARAM, level), Err_Success);
    EXPECT_EQ(set(placed, "Height", 4.0), Err_Success);
    EXPECT_EQ(project.getTransactions().getNumUndoSteps(), numSteps);
    EXPECT_NEAR(placed->getTrf().getOrigin().z, 2, 1e-9);
}

// The same family is loaded under two names, so there are two families that could contain each
// other. A check of only the chosen type wouldn't do, because a cabinet can also come back through
// a shelf.
TEST_F(TypeValuesTest, ComponentCannotContainItself) {
    Cabinet cabinet(*this, false);
    ASSERT_EQ(load(cabinet, "Cabinet"), Err_Success);
    ASSERT_EQ(load(cabinet, "Shelf"), Err_Success);
    const FamilyInstance* placed = place("Cabinet:A");
    const auto choose = [&](const char* type, const char* part) {
        return set(findType(type), "Part", ParamStorage(findType(part)->getId()));
    };
    EXPECT_NE(choose("Cabinet:A", "Cabinet:A"), Err_Success);
    // Another type of the same family is refused, too, not just the type itself.
    EXPECT_NE(choose("Cabinet:A", "Cabinet:B"), Err_Success);
    // This is still allowed, because no shelf is in that cabinet. It is also what makes the next
    // choice impossible: Cabinet:B would contain Shelf:A, which contains Cabinet:A.
    EXPECT_EQ(choose("Shelf:A", "Cabinet:A"), Err_Success);
    EXPECT_NE(choose("Cabinet:B", "Shelf:A"), Err_Success) << "there is a cabinet in it";
    // An empty id isn't a missing value here. It stands for the part that the family was drawn
    // with.
    EXPECT_EQ(set(findType("Cabinet:B"), "Part", ParamStorage(ElementId())), Err_Success) << "the family's own";
    // The placed cabinet still has exactly one part, so the refused choices left no additional
    // one.
    EXPECT_EQ(placed->getSubInstTable().size(), 1u);
    expectSound("refused");
}

// The part is chosen for each cabinet, or for all of a type.
TEST_F(TypeValuesTest, WhoDeletesAChosenPartIsToldHowManyGoBackToThatOfTheirFamily) {
    // The first round has one choice for the whole type, and the second a choice for each cabinet.
    // The families need different names because both are loaded into the same project.
    for (const bool isChosenForEach : {false, true}) {
        const char* name = isChosenForEach ? "Cabinet" : "Chest";
        const std::string type = std::string(name) + ":A";
        Cabinet cabinet(*this, isChosenForEach);
        Desk handle(0.25);
        handle.addSize("H", 0.25);
        ASSERT_EQ(load(cabinet, name), Err_Success);
        ASSERT_EQ(load(handle, "Handle"), Err_Success);
        FamilyInstance* placed[] = {place(type.c_str()), place(type.c_str(), {9, 0, 0}),
                                    place(type.c_str(), {0, 9, 0})};
        const ParamStorage chosen(findType("Handle:H")->getId());
        // With a choice for each, two of the three cabinets get the handle, so the message must
        // say 2. With a choice for the type, all three are affected by a single value, and it must
        // say 3. The number is that of the components and not that of the changed parameters.
        if (isChosenForEach) {
            EXPECT_EQ(set(placed[0], "Part", chosen), Err_Success);
            EXPECT_EQ(set(placed[1], "Part", chosen), Err_Success);
        } else {
            EXPECT_EQ(set(findType(type.c_str()), "Part", chosen), Err_Success);
        }
        // Anything said while loading and choosing is dropped, so that the text below comes from
        // the deletion.
        takeMessages();
        change([&] { project.deleteElementAndChildren(chosen.getElemId()); });
        const std::string told = takeMessages();
        EXPECT_NE(told.find(isChosenForEach ? "part of their family now: 2." : "part of their family now: 3."),
                  std::string::npos)
            << told;
        expectSound("without handles");
    }
}

// No handle is placed by itself, so its type is inactive.
TEST_F(TypeValuesTest, ACabinetFollowsTheSizeOfItsChosenPart) {
    Cabinet cabinet(*this, true, false);
    Desk handle(0.25);
    handle.addSize("H", 0.25);
    ASSERT_EQ(load(cabinet, "Cabinet"), Err_Success);
    ASSERT_EQ(load(handle, "Handle"), Err_Success);
    FamilyInstance* placed = place("Cabinet:A");
    // The handle is only used as the chosen part of the cabinet. Changes to its type must reach
    // the cabinet all the same.
    EXPECT_EQ(set(placed, "Part", ParamStorage(findType("Handle:H")->getId())), Err_Success);
    for (const double wide : {0.5, 0.75}) {
        EXPECT_EQ(set(findType("Handle:H"), "Width", wide), Err_Success);
        // The cabinet is 2 wide and the handle as wide as its type says, both with a depth of 1
        // and a height of 3. That makes 7.5 for 0.5 and 8.25 for 0.75.
        EXPECT_NEAR(Drawing::volumeOfAll(placed), (2 + wide) * 1 * 3, 1e-6);
    }
}

TEST_F(TypeValuesTest, ACabinetThatGetsItsOwnHeightForgetsTheUndoneSizeOfItsChosenPart) {
    Cabinet cabinet(*this, false, false);
    Desk handle(0.25);
    handle.addSize("H", 0.25);
    ASSERT_EQ(load(cabinet, "Cabinet"), Err_Success);
    ASSERT_EQ(load(handle, "Handle"), Err_Success);
    FamilyInstance* placed = place("Cabinet:A");
    EXPECT_EQ(set(findType("Cabinet:A"), "Part", ParamStorage(findType("Handle:H")->getId())), Err_Success);
    EXPECT_EQ(set(findType("Handle:H"), "Width", 0.5), Err_Success);
    // Only the last step is undone, so the handle stays chosen and its width goes back from 0.5 to
    // 0.25.
    project.getTransactions().undo();
    // Its own height gives this cabinet a shape that differs from that of its type. It must be
    // made with the handle as it is now, and not with what was calculated for the undone width.
    EXPECT_EQ(set(placed, "Height", 4.0), Err_Success);
    // The cabinet has 2 * 1 * 4 = 8 and the handle 0.25 * 1 * 3 = 0.75. With the undone width, the
    // handle would have 1.5. The handle keeps its height of 3, since only the cabinet's was
    // changed.
    EXPECT_NEAR(Drawing::volumeOfAll(placed), 2 * 1 * 4 + 0.25 * 1 * 3, 1e-6);
}

// Number is the first additional parameter in the old family but the second in the new one, after
// Spare. The values can only survive if they are matched by name and not by position or id.
TEST_F(TypeValuesTest, ArrayMembersKeepNumbersWhenTheFamilyChanges) {
    Desk old, other(3);
    old.change([&] { old.addLength("Number", 1, true); });
    other.change([&] {
        other.addLength("Spare", 1, true);
        other.addLength("Number", 1, true);
    });
    old.addSize("A", 2);
    other.addSize("A", 3);
    ASSERT_EQ(load(old, "Old"), Err_Success);
    ASSERT_EQ(load(other, "New"), Err_Success);
    const ElementId first = place("Old:A")->getId();
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&project, {first}, Trf::translation({5, 0, 0}), 3); });
    // The member is looked up again on each call, so a test line never works with a component from
    // before a change of the array.
    const auto get = [&](int i) { return project.getElementAs<FamilyInstance>(row->getMember(i)[0]); };
    // The first member keeps the default of 1, and the others get 2 and 3. Each member can then be
    // recognized by i + 1.
    for (const int i : {1, 2})
        EXPECT_EQ(set(get(i), "Number", i + 1.0), Err_Success);
    // Only the first member gets the new type and, after that, a new height. The others have to
    // follow in both, but must keep the numbers that were set on them.
    change([&] { Drawing::changeType(get(0), findType("New:A")->getId()); });
    EXPECT_EQ(set(get(0), "Height", 4.0), Err_Success);
    for (const int i : {0, 1, 2}) {
        EXPECT_EQ(get(i)->getComputedSymbol()->getFamilyName(), "New");
        EXPECT_EQ(read(get(i), "Number"), i + 1) << i;
        EXPECT_EQ(read(get(i), "Height"), 4) << i << ": what was not set on it follows the first";
    }
}

// The knob is chosen by the chest that contains the drawers.
TEST_F(TypeValuesTest, AllDrawersInAnArrayGetTheChosenKnob) {
    FamilyDraft chest;
    Cabinet drawn(*this, true);
    ASSERT_EQ(load(&chest.doc, drawn.doc, "Drawer"), Err_Success);
    FamilyInstance* drawer = chest.nest(findType(chest.doc, "Drawer:A"));
    // The knob came along with the drawer that contains it, and so its type can be found in the
    // chest, too.
    const ElementId knob = findType(chest.doc, "Knob:K")->getId();
    ElementId other, choice;
    chest.change([&] {
        // The knob's family needs a second type, or there would be nothing to choose between.
        FamilySymbol* type = findType(chest.doc, "Knob:K")->getSymbolFamily()->createNewDefaultSymbol();
        type->setName("Other");
        other = type->getId();
        choice =
            chest.author.addParameter("Knob", Owner<ParamDef>(new ParamDefFamType(ElementId(), OST_Furniture)), knob);
        // The part of the drawer is now decided by the chest's parameter. This is done before the
        // array is made, so that its members are copies of a drawer that already has the binding.
        EXPECT_EQ(PEP::bindProp(drawer, paramOf(drawer, "Part"), choice), Err_Success);
        EXPECT_TRUE(BaseArray::create(&chest.doc, {drawer->getId()}, Trf::translation({0, 0, 4}), 3));
    });
    // The parameter starts with the original knob. Beginning with the other one makes both rounds
    // real changes, there and back.
    for (const ElementId chosen : {other, knob}) {
        chest.change([&] { EXPECT_EQ(chest.family->setValue(choice, chosen), Err_Success); });
        int number = 0;
        // All components in the family document are counted, including those inside the drawers.
        // Three drawers with one knob each make 3, and a drawer that kept the former knob would be
        // lacking.
        for (const ElementId id : chest.doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            number += chest.doc.getElement(id)->getTypeId() == chosen;
        EXPECT_EQ(number, 3);
    }
}

// Covers a line, two combined forms, a nested component, and a shared one.
TEST_F(TypeValuesTest, TypesCanHideAnyFamilyContent) {
    Desk knob(0.5), screw(0.25), desk;
    // A shared component counts as a part of its own in the project and isn't included in the
    // desk's volume. That is why the number of parts is checked beside the volume.
    screw.change([&] { screw.family->setShared(true); });
    knob.addSize("K", 0.5);
    screw.addSize("S", 0.25);
    ASSERT_EQ(load(&desk.doc, knob.doc, "Knob"), Err_Success);
    ASSERT_EQ(load(&desk.doc, screw.doc, "Screw"), Err_Success);
    // The parts are in the same order as the names below. The board and the line are added to them
    // later, and the loop pairs them by index.
    Arr<Element*> parts{desk.nest(findType(desk.doc, "Knob:K")), desk.nest(findType(desk.doc, "Screw:S"))};
    const char* names[] = {"Knob", "Screw", "Board", "Line"};
    desk.change([&] {
        Arr<ElementId> forms;
        // The two forms reach from 20 to 22 and from 21 to 23. They overlap, so the combined board
        // has a volume of 3 and not 4.
        for (double x : {20, 21})
            forms.push_back(ExtrusionElem::create(
                                &desk.doc,
                                desk.author.addSketch(desk.floor, {{x, 0, 0}, {x + 2, 0, 0}, {x + 2, 1, 0}, {x, 1, 0}}),
                                0, 1)
                                ->getId());
        parts.push_back(GeomCombination::create(&desk.doc, forms));
        parts.push_back(desk.author.draw(
            new CurveElem(&desk.doc, Owner<GCurve>(new GLine({0, -9, 0}, {1, -9, 0})), desk.floor->getId())));
        for (int i = 0; i < 4; ++i) {
            Owner<ParamDef> shows(new ParamDefYesNo);
            shows->setName_(names[i]);
            // Each part gets its own switch, which is on at first. The types can then hide them
            // one by one.
            EXPECT_EQ(
                PEP::bindProp(parts[i], IS_VISIBLE_PARAM, desk.family->createParam(std::move(shows), ParamStorage(1))),
                Err_Success)
                << names[i];
        }
        // Visibility is a property of the content. The family as a whole has no such parameter to
        // bind.
        EXPECT_NE(PEP::bindProp(desk.family, IS_VISIBLE_PARAM, desk.width), Err_Success) << "it has none";
    });
    desk.addType("A");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* placed = place("Desk:A");
    const auto look = [&] {  // the visible volume, the number of parts, and the extent
        const FamilySymbol* type = placed->getComputedSymbol();
        Arr<const Geometry*> solids;
        parseForGeometry(type->getGRep(),
                         GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                         &solids);
        double volume = 0;
        for (const Geometry* solid : solids)
            volume += solid->isHidden() ? 0 : solid->computeVolume();
        return std::array{volume, double(placed->getSubInstTable().size()), type->getOutline().getMin().y};
    };
    // The parts stay hidden once they are, so each row adds to the one before. Without the knob,
    // there are the box of 6 and the board of 3, and the screw as the only part. Then the screw
    // goes, then the board, which leaves 6. The line at y = -9 goes last, and the extent begins at
    // 0 again.
    const std::array<double, 3> expected[] = {{9, 1, -9}, {9, 0, -9}, {6, 0, -9}, {6, 0, 0}};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(set(findType("Desk:A"), names[i], ParamStorage(0)), Err_Success);
        for (int k = 0; k < 3; ++k)
            EXPECT_NEAR(look()[k], expected[i][k], 1e-9) << names[i] << ", " << k;
    }
    expectSound("nothing but the box");
}

// One form is extruded by the height, the outline of the other is between planes at that distance.
TEST_F(TypeValuesTest, TypesCanHideFormsThatTheyLeaveNoHeight) {
    ElementId height, isShown;
    draft.change([&] {
        Drawing& author = draft.author;
        height = draft.addLength("Height", 1);
        isShown = author.addParameter("Glass", Owner<ParamDef>(new ParamDefYesNo), 1);
        // The dimension between the two horizontal planes has the height as its label, so the
        // planes coincide when it is 0.
        author.addDimension(author.addPlane(2, 0), author.addPlane(2, 1), {0, 0, 1})
            ->setSegParamId(author.evaluator, 0, height);
        const auto addForm = [&](const SketchPlane* plane, const std::vector<XYZ>& corners) {
            return ExtrusionElem::create(&draft.doc, author.addSketch(plane, corners), 0, 1);
        };
        // This block has no bindings and a volume of 1. It is what remains of the type that hides
        // the rest.
        addForm(draft.floor, {{0, 9, 0}, {1, 9, 0}, {1, 8, 0}, {0, 8, 0}});
        ExtrusionElem* forms[] = {
            addForm(draft.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
            addForm(author.addSketchPlane(author.addPlane(1, 5)), {{0, 5, 0}, {1, 5, 0}, {1, 5, 1}, {0, 5, 1}})};
        // The first form gets its height from the end of its extrusion. The second one is bound
        // only in its visibility, as its outline already depends on the planes. These are two ways
        // to end up with nothing.
        EXPECT_EQ(PEP::bindProp(forms[0], ExtrusionElem::getEndParamId(1), height), Err_Success);
        for (ExtrusionElem* form : forms)
            EXPECT_EQ(PEP::bindProp(form, IS_VISIBLE_PARAM, isShown), Err_Success);
    });
    // Without the switch, a height of 0 would be an error for both forms. Since the type hides
    // them, it has to load without a message.
    draft.addType("Open", {{isShown, 0}, {height, 0.0}});
    draft.addType("Closed", {{isShown, 1}, {height, 2.0}});
    ASSERT_EQ(load(draft, "Counter"), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(place("Counter:Open")), 1, 1e-9);
    // Both forms are 1 by 1 by 2 now, which makes 2 + 2, and the block adds 1.
    EXPECT_NEAR(Drawing::volumeOfAll(place("Counter:Closed")), 5, 1e-9);
    EXPECT_EQ(takeMessages(), "");
}

TEST_F(TypeValuesTest, TypesCanHideNestedPartsThatTheyLeaveNoHeight) {
    Desk pane;
    pane.addType("P");
    ASSERT_EQ(load(&draft.doc, pane.doc, "Pane"), Err_Success);
    ElementId height, isShown;
    draft.change([&] {
        height = draft.addLength("Height", 1);
        isShown = draft.author.addParameter("Glass", Owner<ParamDef>(new ParamDefYesNo), 1);
        // This block of volume 1 depends on nothing, so the type still has content when the panes
        // are hidden.
        ExtrusionElem::create(&draft.doc,
                              draft.author.addSketch(draft.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    FamilyInstance* part = draft.nest(findType(draft.doc, "Pane:P"), "Height", height);
    draft.change([&] {
        EXPECT_EQ(PEP::bindProp(part, IS_VISIBLE_PARAM, isShown), Err_Success);
        // The pane is bound before it is repeated, and the copies have to follow the same two
        // parameters.
        EXPECT_TRUE(BaseArray::create(&draft.doc, {part->getId()}, Trf::translation({0, 3, 0}), 2));
    });
    draft.addType("Closed", {{isShown, 1}, {height, 2.0}});
    draft.addType("Open", {{isShown, 0}, {height, 0.0}});
    // The family goes to the type without panes and back, and then there once more. They have to
    // disappear and return without a message.
    for (const int type : {0, 1, 0, 1})
        draft.change([&] { EXPECT_EQ(draft.family->setCurrentType(type), Err_Success); });
    EXPECT_EQ(takeMessages(draft.doc), "");
    ASSERT_EQ(load(draft, "Counter"), Err_Success);
    const FamilyInstance *open = place("Counter:Open"), *closed = place("Counter:Closed");
    EXPECT_NEAR(Drawing::volumeOfAll(open), 1, 1e-9);
    // A pane is 2 wide, 1 deep and as high as the parameter says, here 2, so each of the two has
    // 4.
    EXPECT_NEAR(Drawing::volumeOfAll(closed), 1 + 2 * 4, 1e-9);
    EXPECT_EQ(takeMessages(), "");
    // The panes are switched on while their height is still 0. The project accepts this but
    // reports that they can't be made. With a height of 1, each has a volume of 2, and there is
    // nothing to report any more.
    EXPECT_EQ(set(findType("Counter:Open"), "Glass", ParamStorage(1)), Err_Success);
    EXPECT_NE(takeMessages().find("Type \"Pane : P\" can't be made"), std::string::npos);
    EXPECT_EQ(set(findType("Counter:Open"), "Height", 1.0), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(open), 1 + 2 * 2, 1e-9);
    EXPECT_EQ(takeMessages(), "");
    // The loop above left the family at the type with a height of 0. Here, showing the panes is
    // refused, whereas the project only reports it.
    EXPECT_NE(World::changeIn(&draft.doc, [&] { draft.family->setValue(isShown, ParamStorage(1)); }), Err_Success);
}

// The shared part of a nested component is visible in the type that was drawn last.
TEST_F(TypeValuesTest, TypesCanHidePartsOfNestedParts) {
    Desk pane;
    // Being shared, the pane shows up in the window's table of parts although it is two levels
    // down. The test relies on this to see whether it is there.
    pane.change([&] { pane.family->setShared(true); });
    pane.addType("P");
    FamilyDraft frame;
    // This nests one family in another and controls it with a new switch of the outer one. Without
    // a name, the switch is bound to the visibility of the part itself. With a name, it is bound
    // to that parameter of the part, which passes the value on to the next level.
    const auto nest = [&](FamilyDraft& outer, const char* type, const char* nameOfSwitch) {
        ElementId isShown;
        outer.change([&] {
            isShown = outer.author.addParameter("Glass", Owner<ParamDef>(new ParamDefYesNo), 1);
            // The switch has to belong to each component, because the test sets it on the window
            // and not on its type.
            EXPECT_EQ(outer.family->setInstanceParam(isShown, true), Err_Success);
        });
        FamilyInstance* part = outer.nest(findType(outer.doc, type));
        outer.change([&] {
            EXPECT_EQ(PEP::bindProp(part, nameOfSwitch ? paramOf(part, nameOfSwitch) : IS_VISIBLE_PARAM, isShown),
                      Err_Success);
        });
        return isShown;
    };
    // Each family must be finished before it is loaded into the next: the pane into the frame, the
    // frame into the window. One value on the window then goes through both switches to the pane.
    ASSERT_EQ(load(&frame.doc, pane.doc, "Pane"), Err_Success);
    nest(frame, "Pane:P", nullptr);
    frame.addType("F");
    ASSERT_EQ(load(&draft.doc, frame.doc, "Frame"), Err_Success);
    nest(draft, "Frame:F", "Glass");
    draft.addType("W");
    ASSERT_EQ(load(draft, "Window"), Err_Success);
    FamilyInstance* window = place("Window:W");
    // The pane is hidden, shown and hidden again, so that it must be able to come back as well as
    // to leave. The number of parts is then the same as the value.
    for (const int isShown : {0, 1, 0}) {
        EXPECT_EQ(set(window, "Glass", ParamStorage(isShown)), Err_Success);
        EXPECT_EQ(int(window->getSubInstTable().size()), isShown);
    }
}

TEST_F(TypeValuesTest, DeletedMaterialsAreNotReplacedWithThoseOfOtherTypes) {
    ElementId wood;
    std::map<std::string, ElementId> materials;
    draft.change([&] {
        for (const char* name : {"Oak", "Elm"})
            materials[name] = draft.author.draw(new MaterialElem(&draft.doc, name))->getId();
        wood = draft.author.addParameter("Wood", Owner<ParamDef>(new ParamDefMaterialBrowse), materials["Oak"]);
        const ElementId size = draft.addLength("Size", 1);
        EXPECT_EQ(PEP::bindProp(draft.addBox(size, size, size), FORM_MATERIAL, wood), Err_Success);
    });
    for (const char* name : {"Oak", "Elm"})
        draft.addType(name, {{wood, ParamStorage(materials[name])}});
    ASSERT_EQ(load(draft, "Box"), Err_Success);
    // The type and its parameter are looked up in the project, where the materials have ids of
    // their own. Those in the map belong to the family document.
    const auto woodOf = [&](const char* type) {
        return findType(type)->getParameterValue(paramOf(findType(type), "Wood"))->asElementId();
    };
    // The id of the elm is noted before the deletion. Comparing afterwards shows that this type
    // was left alone.
    const ElementId elm = woodOf("Box:Elm");
    change([&] { project.deleteElementAndChildren(woodOf("Box:Oak")); });
    // The type that used the deleted material has none now. It must not take the elm just because
    // that is the remaining one.
    EXPECT_EQ(woodOf("Box:Oak"), ElementId());
    EXPECT_EQ(woodOf("Box:Elm"), elm);
}

TEST_F(TypeValuesTest, AnnotationTypeCanHideNestedSymbols) {
    FamilyDraft dot(OST_GenericAnnotation), mark(OST_GenericAnnotation);
    // Both symbols consist of a single line, so the number of shapes in a picture equals the
    // number of visible symbols.
    for (FamilyDraft* symbol : {&dot, &mark})
        symbol->change([&] {
            CurveElem::create(&symbol->doc, Owner<GCurve>(new GLine({0, 0, 0}, {1, 0, 0})), symbol->floor->getId(),
                              CurveElem::Type::Detail);
        });
    dot.addType("D");
    ASSERT_EQ(load(&mark.doc, dot.doc, "Dot"), Err_Success);
    Element* nested = mark.nest(findType(mark.doc, "Dot:D"));  // 10 away from the origin
    mark.change([&] {
        Owner<ParamDef> shows(new ParamDefYesNo);
        shows->setName_("Dot");
        EXPECT_EQ(PEP::bindProp(nested, IS_VISIBLE_PARAM, mark.family->createParam(std::move(shows), ParamStorage(1))),
                  Err_Success);
    });
    mark.addType("A");
    ASSERT_EQ(load(mark, "Mark"), Err_Success);
    FamilyInstance* placed = place("Mark:A");
    const DBView* plan = nullptr;
    // The symbol needs a view that it belongs to before it can be seen in a picture. The pointer
    // is kept outside because the pictures are made after the transaction.
    change([&] {
        Drawing drawing(&project);
        DBView* view = drawing.draw(new DBViewPlan(&project, ElementId(), drawing.addLevel(9)->getId()));
        placed->setOwnerDBView(view);
        plan = view;
    });
    // One shape is the mark's own line, the other that of the nested dot. Only the first remains
    // when the type hides the dot.
    EXPECT_EQ(ViewPicture(plan).getShapes().size(), 2u);
    EXPECT_EQ(set(findType("Mark:A"), "Dot", ParamStorage(0)), Err_Success);
    EXPECT_EQ(ViewPicture(plan).getShapes().size(), 1u);
}

// The cabinet's height parameter doesn't apply to the stool that replaces it.
TEST_F(TypeValuesTest, ReplacedPartFollowsOnlyParametersItHas) {
    Desk desk;
    FamilyDraft stool;
    stool.change([&] {
        // The stool calls its height Rise. As it has no parameter named Height, the value of the
        // room can't be passed on to it.
        stool.addBox(stool.addLength("Width", 1), stool.addLength("Depth", 1), stool.addLength("Rise", 2, true));
    });
    desk.addSize("A", 2);
    stool.addType("A");
    FamilyDraft room;
    ASSERT_EQ(load(&room.doc, desk.doc, "Desk"), Err_Success);
    ASSERT_EQ(load(&room.doc, stool.doc, "Stool"), Err_Success);
    ElementId height;
    room.change([&] { height = room.addLength("Clear height", 5); });
    // The desk follows the room's clear height, so it is 5 high instead of its own 3.
    FamilyInstance* part = room.nest(findType(room.doc, "Desk:A"), "Height", height);
    EXPECT_NEAR(read(part, "Height"), 5, 1e-9);
    const auto become = [&](const char* type) {
        room.change([&] {
            EXPECT_EQ(part->changeTypeIdInternal(findType(room.doc, type)->getId(), nullptr, true), Err_Success);
        });
    };
    become("Stool:A");
    // No binding may be left, not even an unused one. The next change to the clear height would
    // otherwise try to set something that the stool lacks.
    EXPECT_FALSE(PEP::isBoundAny(part));
    room.change([&] { room.family->setValue(height, ParamStorage(7.0)); });
    EXPECT_NEAR(read(part, "Rise"), 2, 1e-9);
    // Going back doesn't restore the binding. The desk has its own height of 3, and neither the
    // former 5 nor the current 7 of the room.
    become("Desk:A");
    EXPECT_NEAR(read(part, "Height"), 3, 1e-9);
}

// The first part is as high as its type, which happens to be the clear height, too. The second one has no height.
TEST_F(TypeValuesTest, AChosenPartFollowsTheParametersOfFormerOnes) {
    Desk low, high;
    // The two desks differ in their own height, 3 and 5. If a part lost its binding, the second
    // desk would show 5 instead of the clear height.
    high.change([&] { high.family->setValue(high.height, 5.0); });
    FamilyDraft shelf;
    shelf.change([&] { shelf.addBox(shelf.addLength("X", 1), shelf.addLength("Y", 1), shelf.addLength("Z", 1)); });
    ASSERT_EQ(load(&draft.doc, low.doc, "Low"), Err_Success);
    ASSERT_EQ(load(&draft.doc, shelf.doc, "Shelf"), Err_Success);
    ASSERT_EQ(load(&draft.doc, high.doc, "High"), Err_Success);
    ElementId height, choice;
    draft.change([&] {
        height = draft.addLength("Clear height", 3);
        // The part is chosen by a parameter here and not exchanged by hand. In that case, its
        // bindings have to outlast a part that can't use them.
        choice = draft.author.addParameter("Part", Owner<ParamDef>(new ParamDefFamType(ElementId(), OST_Furniture)),
                                           findType(draft.doc, "Low:Low")->getId());
    });
    FamilyInstance* part = draft.nest(findType(draft.doc, "Low:Low"), "Height", height);
    draft.change([&] { EXPECT_EQ(PEP::bindSymbol(part, choice), Err_Success); });
    // The shelf comes between two desks on purpose. It ignores the clear height and stays at 1,
    // but the desk that follows has to obey it again.
    for (const char* next : {"High:High", "Shelf:Shelf", "Low:Low"}) {
        draft.change([&] { draft.family->setValue(choice, findType(draft.doc, next)->getId()); });
        // Two values are needed, because 3 is also the height of the low desk. Only 4 proves that
        // it follows the parameter.
        for (const double clear : {3.0, 4.0}) {
            draft.change([&] { draft.family->setValue(height, clear); });
            EXPECT_NEAR(sizeOf(part).z, next[0] == 'S' ? 1 : clear, 1e-9) << next;
        }
    }
}

// C is locked at a distance of 2 from A and from B. The distance from A to B is Width, which is 4. The family itself
// refuses 6.
TEST_F(TypeValuesTest, TypeThatBreaksALockIsReported) {
    Desk desk(4);
    {
        // The scope ends before the type is added and the family is loaded, so it covers only the
        // drawing of the contradictory locks.
        const ADocument::LoadingScope loading(&desk.doc);  // possible in files, but not for users
        desk.change([&] {
            const RefPlane *a = desk.author.addPlane(0, 20), *b = desk.author.addPlane(0, 24),
                           *c = desk.author.addPlane(0, 22);
            desk.author.addDimension(a, b, {1, 0, 0})->setSegParamId(desk.author.evaluator, 0, desk.width);
            desk.author.addDimension(a, c, {1, 0, 0}, nullptr, true);
            desk.author.addDimension(c, b, {1, 0, 0}, nullptr, true);
        });
    }
    desk.addType("A");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // A width of 6 can't be the sum of two locked distances of 2. The family's own document
    // refuses it.
    EXPECT_NE(World::changeIn(&desk.doc, [&] { desk.family->setValue(desk.width, ParamStorage(6.0)); }), Err_Success);
    place("Desk:A");
    EXPECT_EQ(takeMessages(), "");
    // In the project, the same width is accepted with a message. The box itself doesn't depend on
    // the locks and becomes 6 wide.
    EXPECT_EQ(set(findType("Desk:A"), "Width", 6.0), Err_Success);
    EXPECT_NE(takeMessages().find("locked distance"), std::string::npos);
    EXPECT_NEAR(sizeOf(findType("Desk:A")).x, 6, 1e-9);
}

// A row of desks in a room, next to a block of volume 1. Their height is that of the row, and the room's.
struct NestedValuesTest : TypeValuesTest {
    FamilyInstance* room = nullptr;

    // The height goes down through three levels: from the room to the row, and from there to each
    // desk. Each call of nest() adds one link. The checks here don't use ASSERT_EQ, because it
    // contains a return with a value, which a constructor can't have.
    NestedValuesTest() {
        Desk desk;
        desk.addSize("A", 2);
        FamilyDraft row;
        FamilyInstance* first = nest(row, desk, "Desk");
        row.change([&] {
            const ElementId sizes[] = {row.addLength("X", 1), row.addLength("Y", 1), row.addLength("Z", 1)};
            row.addBox(sizes[0], sizes[1], sizes[2]);
            // The array is made from the desk whose height is already bound, so all three desks
            // depend on the row.
            BaseArray::create(&row.doc, {first->getId()}, Trf::translation({3, 0, 0}), 3);
        });
        nest(draft, row, "Row");
        EXPECT_EQ(load(draft, "Room"), Err_Success);
        room = place("Room:A");
        EXPECT_EQ(takeMessages(), "");
    }
    // This loads the part, gives the outer family a height of 3 for each component, and binds the
    // height of the part to it. The part must have a type named A, which this also adds to the
    // outer family. The result can therefore be nested in turn. The returned component belongs to
    // the document of the outer family.
    FamilyInstance* nest(FamilyDraft& outer, FamilyDraft& part, const char* name) const {
        EXPECT_EQ(load(&outer.doc, part.doc, name), Err_Success);
        ElementId height;
        outer.change([&] { height = outer.addLength("Height", 3, true); });
        FamilyInstance* nested = outer.nest(findType(outer.doc, (std::string(name) + ":A").c_str()), "Height", height);
        outer.addType("A");
        return nested;
    }
};

TEST_F(NestedValuesTest, MissingPartsOfPartsAreReported) {
    // The value is accepted, since the blocks remain. The message has to name the desk, two levels
    // below the component that was changed.
    EXPECT_EQ(set(room, "Height", 0.0), Err_Success);
    EXPECT_NE(takeMessages().find("Type \"Desk : A\" can't be made"), std::string::npos);
}

TEST_F(NestedValuesTest, CopiesOfAPartThatCannotBeMadeAreLeftOut) {
    // Three desks of 2 * 1 * 3 and the block make 19. At a height of 0, only the block is left,
    // and at 2 the desks return with 4 each, which makes 13.
    EXPECT_NEAR(Drawing::volumeOfAll(room), 3 * 6 + 1, 1e-9);
    for (const double height : {0.0, 2.0}) {
        EXPECT_EQ(set(room, "Height", height), Err_Success);
        EXPECT_NEAR(Drawing::volumeOfAll(room), 3 * 2 * height + 1, 1e-9);
    }
}

// The shell contains nothing but the desk. Without it, the component would be empty, so this is an
// error and not just a message. It keeps its volume of 2 * 1 * 3 = 6.
TEST_F(NestedValuesTest, ValuesThatLeaveNothingOfAComponentAreRefused) {
    Desk desk;
    desk.addSize("A", 2);
    FamilyDraft shell;
    nest(shell, desk, "Desk");
    ASSERT_EQ(load(shell, "Shell"), Err_Success);
    FamilyInstance* placed = place("Shell:A");
    EXPECT_NE(set(placed, "Height", 0.0), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(placed), 6, 1e-9);
}

// A board from the gap to the end. It has no length if both sizes are 3, but the component has another gap by then.
TEST_F(TypeValuesTest, FormerValuesOfAComponentDoNotLimitItsType) {
    // This hides the draft of the base class, which stays empty in this test.
    FamilyDraft draft;
    draft.change([&] {
        Drawing& author = draft.author;
        const ElementId width = draft.addLength("Width", 6), gap = draft.addLength("Gap", 1, true);
        const RefPlane *start = author.addPlane(0, 0), *low = author.addPlane(0, 1), *high = author.addPlane(0, 6);
        author.addDimension(start, low, {1, 0, 0})->setSegParamId(author.evaluator, 0, gap);
        author.addDimension(start, high, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        VarSketch* outline = author.addSketch(draft.floor, {{1, 0, 0}, {6, 0, 0}, {6, 1, 0}, {1, 1, 0}});
        // Curve 3 is the edge at x = 1 and curve 1 the one at x = 6. Locked to the two planes,
        // they make the board as long as Width - Gap, which is 6 - 1 = 5 at first.
        author.addDimension(low, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        author.addDimension(high, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        ExtrusionElem::create(&draft.doc, outline, 0, 1);
    });
    draft.addType("B");
    ASSERT_EQ(load(draft, "Board"), Err_Success);
    FamilyInstance* board = place("Board:B");
    // The gap is 3 for a moment and then 2. A width of 3 leaves a length of 1 with the current
    // gap, but nothing with the former one, and that must not matter any more.
    for (const double gap : {3.0, 2.0})
        EXPECT_EQ(set(board, "Gap", gap), Err_Success);
    takeMessages();
    EXPECT_EQ(set(findType("Board:B"), "Width", 3.0), Err_Success);
    EXPECT_EQ(takeMessages(), "");
    EXPECT_NEAR(Drawing::volumeOfAll(board), 1, 1e-6);

    // The same in one transaction. The former value is still refused afterwards.
    FamilySymbol* type = findType("Board:B");
    // Each value is settled before the next one is given, although the transaction is still open.
    // The steps in between are therefore looked at one by one.
    const auto give = [&](Element* element, const char* name, double value) {
        EXPECT_EQ(element->setParameterValue(paramOf(element, name), ParameterValue::create(ParamStorage(value)).get()),
                  Err_Success);
        EarlierCalls::settle(&project);
    };
    // A width of 4 comes while the gap is 2, after it has been 4. If the gap ends as 4, the length
    // is 0 and the transaction fails with a message. If it ends as 2, the length is 2 and nothing
    // is said. The round that fails comes first, so it must not disturb the next one.
    for (const double last : {4.0, 2.0}) {
        EXPECT_EQ(set(type, "Width", 6.0), Err_Success);
        const Err result = change([&] {
            give(board, "Gap", 4);
            give(board, "Gap", 2);
            give(type, "Width", 4);
            give(board, "Gap", last);
        });
        EXPECT_EQ(result == Err_Success, last == 2);
        EXPECT_EQ(takeMessages().empty(), last == 2);
    }
    EXPECT_NEAR(Drawing::volumeOfAll(board), 2, 1e-6);
}

// The height of the part is the difference of the component's values and the type's base.
struct StandTest : TypeValuesTest {
    // The part's height is 4 - 1 - 1 = 2 at first. The block of 1 by 1 by 1 doesn't depend on it,
    // so a stand whose part has no height isn't empty.
    StandTest() {
        Desk desk;
        desk.addType("A");
        EXPECT_EQ(load(&draft.doc, desk.doc, "Desk"), Err_Success);
        ElementId height;
        draft.change([&] {
            // Top and Gap can be set on each component, but Base is common to the type. The height
            // can thus become 0 from either side.
            draft.addLength("Top", 4, true), draft.addLength("Gap", 1, true), draft.addLength("Base", 1);
            height = draft.addLength("Height", 2, true);
            EXPECT_EQ(draft.family->setFormula(height, "Top - Gap - Base"), Err_Success);
            draft.addBox(draft.addLength("X", 1), draft.addLength("Y", 1), draft.addLength("Z", 1));
        });
        draft.nest(findType(draft.doc, "Desk:A"), "Height", height);
        draft.addType("A");
        EXPECT_EQ(load(draft, "Stand"), Err_Success);
    }
};

// The heights are 0 in between, whether each component gets its values at once or not.
TEST_F(StandTest, ComponentsCanGetSeveralValuesOneAfterAnother) {
    FamilyInstance* stands[] = {place("Stand:A"), place("Stand:A", {9, 0, 0}), place("Stand:A", {0, 9, 0})};
    const auto write = [&](int i, const char* name, double value) {
        const DoubleParameterValue given(value);
        EXPECT_EQ(stands[i]->setParameterValue(paramOf(stands[i], name), &given), Err_Success);
    };
    // A gap of 3 alone makes the height 4 - 3 - 1 = 0, and only the top of 8 raises it to 4. The
    // first stand gets its two values in a row, while those of the others are interleaved. No
    // message may remain about a height that existed only on the way.
    change([&] {
        write(0, "Gap", 3), write(0, "Top", 8);
        write(1, "Gap", 3), write(2, "Gap", 3);
        write(1, "Top", 8), write(2, "Top", 8);
    });
    EXPECT_EQ(takeMessages(), "");
    for (const FamilyInstance* stand : stands)
        EXPECT_NEAR(Drawing::volumeOfAll(stand), 1 + 2 * 4, 1e-9);
}

TEST_F(StandTest, APartThatItsTypeLeavesOutReappearsWithTheValuesOfAComponent) {
    FamilyInstance* stand = place("Stand:A");
    // The height is 4 - 1 - 3 = 0, so only the block is left. The stand has no values of its own
    // yet and looks like its type.
    EXPECT_EQ(set(findType("Stand:A"), "Base", 3.0), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(stand), 1, 1e-9);
    // A top of 5 makes the height 1 for this stand, although its type still has none. The part has
    // to be made for the component, even if there is nothing in the type to start from.
    EXPECT_EQ(set(stand, "Top", 5.0), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(stand), 1 + 2 * 1, 1e-9);
}

TEST_F(StandTest, MissingPartsAreReportedForEachComponent) {
    FamilyInstance *first = place("Stand:A"), *second = place("Stand:A", {9, 0, 0});
    // The first stand is made whole at the start of each round, which must be silent even while
    // the second one lacks its part. Then one of them loses it, and this must be reported again.
    // In the last round, the second stand already has the same problem, but the first one still
    // needs its own message.
    for (FamilyInstance* stand : {first, second, first}) {
        EXPECT_EQ(set(first, "Gap", 1.0), Err_Success);
        EXPECT_EQ(takeMessages(), "");
        EXPECT_EQ(set(stand, "Gap", 3.0), Err_Success);
        EXPECT_NE(takeMessages().find("Type \"Desk : A\" can't be made"), std::string::npos);
    }
    // The document is written and read again to see that the reports don't depend on what was
    // remembered while it was open. The second stand was saved without its part, gets it back with
    // a gap of 1, and loses it again with 3.
    ASSERT_EQ(DocumentFile::saveAs(&project, pathOf("Project")), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(pathOf("Project")).document;
    ASSERT_TRUE(opened);
    for (const double gap : {1.0, 3.0})
        EXPECT_EQ(set(opened->getElement(second->getId()), "Gap", gap), Err_Success);
    EXPECT_NE(takeMessages(*opened).find("Type \"Desk : A\" can't be made"), std::string::npos);
}

// Otherwise, the time would grow with the square of their number.
TEST_F(StandTest, ATypeThatLacksAPartIsMadeOnceForAllComponentsOfATransaction) {
    FamilyInstance* stands[] = {place("Stand:A"), place("Stand:A", {9, 0, 0}), place("Stand:A", {0, 9, 0})};
    // The log is created after the stands are placed, so it isn't concerned with how they were
    // made.
    const RegenLog log(&project);
    change([&] {
        for (FamilyInstance* stand : stands) {
            const DoubleParameterValue gap(3);
            EXPECT_EQ(stand->setParameterValue(paramOf(stand, "Gap"), &gap), Err_Success);
        }
    });
    // All three stands end with the same gap of 3 and so with the same shape, whose height is 4 -
    // 3 - 1 = 0. Its first step may be executed only once, not once for each stand. The message
    // about the part must still appear.
    EXPECT_EQ(std::ranges::count(log.getExecuted(), stands[0]->getComputedSymbol()->getFirstGStepAtom()), 1);
    EXPECT_NE(takeMessages().find("Type \"Desk : A\" can't be made"), std::string::npos);
}
