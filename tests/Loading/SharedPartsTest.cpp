// Nested families: one knob in a desk and in a table, and hinges that contain screws.
#include "Pictal/FamElemVisibility.h"
#include "Pictal/Pick.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "tests/Loading/Shop.h"

#include <algorithm>

namespace {

// Loads families that contain other families into a project, and checks that the parts stay right
// when a family is reloaded, deleted, switched off or changed. Drafts are built from the inside
// out: a part gets its type, is loaded into the outer draft and placed there, and then the outer
// draft gets a type and goes into the project. A shared part becomes an instance of its own there,
// found through the sub-instance table of the instance that contains it. The answer set with
// setFamilyReloadAnswer decides how a load treats families that are already present.
struct SharedKnob : Desk {
    SharedKnob() : Desk(1) {
        change([&] { family->setShared(true); });
        addType("K");
    }
};

struct SharedPartsTest : Shop {
    // Nests type K of the other family. The outer family's type has the same name.
    static void putInto(FamilyDraft& outer, FamilyDraft& inner, const Shop& shop, const char* name) {
        // The inner draft must have its type K by now, or there is nothing to nest. The outer type
        // is added last, so the outer draft can itself be nested by a further call, as the hinge
        // with its screw is in the door.
        ASSERT_EQ(shop.load(&outer.doc, inner.doc, name), Err_Success);
        outer.nest(findType(outer.doc, (std::string(name) + ":K").c_str()));
        outer.addType("K");
    }
    ElementId idOf(const char* family) const {
        // Finds the family through its type K, so it works just for families that have one.
        return findType((std::string(family) + ":K").c_str())->getSymbolFamilyId();
    }
};

// A cabinet contains a drawer, and the drawer a shared knob, which is a separate component in the project.
struct DrawerTest : SharedPartsTest {
    SharedKnob knob;
    Desk drawer, cabinet{4};
    FamilyInstance* nested = nullptr;

    DrawerTest() {
        putInto(drawer, knob, *this, "Knob");
        load(&cabinet.doc, drawer.doc, "Drawer");
        // Unlike putInto, this keeps the nested instance and gives the cabinet no type yet, so a
        // test can still change how the drawer is shown.
        nested = cabinet.nest(findType(cabinet.doc, "Drawer:K"));
    }
    const FamilyInstance* placeCabinet() {
        // The cabinet gets its type and is loaded here, so changes to the draft have to be made
        // before this call.
        cabinet.addType("C");
        EXPECT_EQ(load(cabinet, "Cabinet"), Err_Success);
        return place("Cabinet:C");
    }
};

}  // namespace

TEST_F(DrawerTest, KnobIsHiddenWithItsSwitchedOffDrawer) {
    cabinet.change([&] {
        const ElementId shows =
            cabinet.author.addParameter("Drawer", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(1));
        // The drawer's visibility now follows a Yes/No parameter of the cabinet, which starts as
        // 1. The knob has no such binding; it has to follow because it sits in the drawer.
        EXPECT_EQ(PEP::bindProp(nested, IS_VISIBLE_PARAM, shows), Err_Success);
    });
    const FamilyInstance* placed = placeCabinet();
    // The value 1 comes twice, to show that the knob returns after it was removed. The table of
    // the cabinet lists the knob directly, because the drawer between them isn't shared.
    for (const int isOn : {1, 0, 1}) {
        const IntegerParameterValue value(isOn);
        FamilySymbol* type = findType("Cabinet:C");
        change([&] { type->setParameterValue(Drawing(&project).findParameter(type, "Drawer"), &value); });
        EXPECT_EQ(placed->getSubInstTable().size(), std::size_t(isOn));
    }
}

TEST_F(DrawerTest, KnobUsesTheDetailLevelsOfItsDrawer) {
    cabinet.change([&] {
        FamElemVisibility fine(true);
        // The drawer is left visible at the fine level alone. The limit is set on the drawer,
        // while the check looks for the knob, which is an element of its own.
        fine.setCoarse(false);
        fine.setMedium(false);
        nested->setVisibility(fine);
    });
    const FamilyInstance* placed = placeCabinet();
    ASSERT_EQ(placed->getSubInstTable().size(), 1u);
    const ElementId part = placed->getSubInstTable().begin()->first;
    DBView3d* view = nullptr;
    change([&] { view = Drawing(&project).draw(new DBView3d(&project, ElementId())); });
    for (const auto level : {ViewDetailLevel::Coarse, ViewDetailLevel::Detailed}) {
        change([&] { view->setViewDetailLevel(level); });
        const std::vector<ViewGraphics> drawn = collectViewGraphics(view);
        // The knob must be missing from the coarse view and present in the detailed one.
        EXPECT_EQ(std::any_of(drawn.begin(), drawn.end(), [&](const auto& shown) { return shown.m_elementId == part; }),
                  level == ViewDetailLevel::Detailed);
    }
}

// Changes to the table must not affect the desk, unless both use the project's own knob.
TEST_F(SharedPartsTest, KnobNestedInTwoFamiliesStaysIndependentUnlessShared) {
    for (const bool isShared : {false, true}) {
        SCOPED_TRACE(isShared);
        Desk knob(1), desk, table;
        knob.change([&] { knob.family->setShared(isShared); });
        knob.addType("K");
        putInto(desk, knob, *this, "Knob");
        putInto(table, knob, *this, "Knob");
        ASSERT_EQ(load(desk, "Desk"), Err_Success);
        ASSERT_EQ(load(table, "Table"), Err_Success);
        place("Desk:K");
        place("Table:K", {30, 0, 0});
        expectSound("both");

        // The new width goes into the table's draft below, and from there into the project. The
        // desk's draft keeps the old knob and isn't loaded again.
        knob.change([&] { EXPECT_EQ(knob.family->setValue(knob.width, ParamStorage(1.5)), Err_Success); });
        setFamilyReloadAnswer({true, true, false});
        ASSERT_EQ(load(&table.doc, knob.doc, "Knob"), Err_Success);
        ASSERT_EQ(load(table, "Table"), Err_Success);
        expectSound("another knob");
        // The family is taken out into a document of its own and read there, so the width is that
        // of the knob inside it.
        const auto widthOfKnobIn = [&](const char* family) {
            const Owner<ADocument> out = takeOut(idOf(family));
            return read(findType(*out, "Knob:K"), "Width");
        };
        EXPECT_EQ(widthOfKnobIn("Table"), 1.5);
        // A shared knob exists once in the project, so the desk gets the width of 1.5 that came
        // with the table. Otherwise the desk has its own knob, which stays at 1.
        EXPECT_EQ(widthOfKnobIn("Desk"), isShared ? 1.5 : 1);

        // Deleting the table must not take away or alter the knob that the desk still uses.
        change([&] { project.deleteElementAndChildren(idOf("Table")); });
        EXPECT_EQ(widthOfKnobIn("Desk"), isShared ? 1.5 : 1);
        expectSound("the desk alone");
        // The second pass uses the same family names, so what the first one loaded is undone
        // before it starts.
        while (project.getTransactions().getNumUndoSteps() > 1)
            project.getTransactions().undo();
    }
}

// If the user cancels, everything is kept. Otherwise the types are restored when the file is loaded again.
TEST_F(SharedPartsTest, DeletingATypeUsedByFamiliesWarns) {
    SharedKnob knob;
    Desk desk;
    putInto(desk, knob, *this, "Knob");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* placed = place("Desk:K");
    const auto remove = [&](ElementId id, FailureProcessingResult::Enum answer, bool isByProgram = false) {
        // The handler gives the chosen answer to anything with a severity, and lets the rest
        // continue. It is removed after the deletion, so the loads in between aren't affected by
        // it.
        project.getFailures()->setHandler([=](FailuresAccessor& failures) {
            return failures.getSeverity() == FailureSeverity::None ? FailureProcessingResult::Continue : answer;
        });
        change([&] {
            // The deletion itself reports success even where the answer is to roll back. Whether
            // the knob is gone is checked by the caller.
            EXPECT_EQ(isByProgram ? project.deleteElementAndChildren(id) : deletePicks(&project, {Pick(id)}),
                      Err_Success);
        });
        project.getFailures()->setHandler(nullptr);
        // The message must name the desk, the family that loses a part, and this holds for
        // deletion by program too.
        EXPECT_NE(takeMessages().find("\"Desk\""), std::string::npos);
    };
    remove(findType("Knob:K")->getId(), FailureProcessingResult::RollBack);
    EXPECT_EQ(placed->getSubInstTable().size(), 1u);
    // First the type alone is deleted, then the whole family. Loading the same desk file must
    // bring back the knob in both cases.
    for (const bool isFamily : {false, true}) {
        remove(isFamily ? idOf("Knob") : findType("Knob:K")->getId(), FailureProcessingResult::Continue);
        EXPECT_TRUE(placed->getSubInstTable().empty());
        expectSound("without knobs");
        ASSERT_EQ(load(desk, "Desk"), Err_Success);
        // The placed desk is looked up again after the load instead of relying on the old pointer.
        placed = project.getElementAs<FamilyInstance>(
            project.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())[0]);
        EXPECT_EQ(placed->getSubInstTable().size(), 1u) << "the same file once more";
        expectSound("with knobs again");
    }
    remove(findType("Knob:K")->getId(), FailureProcessingResult::Continue, true);
    // Now the desk's type is gone as well as the knob's, and one load has to restore both.
    change([&] { project.deleteElementAndChildren(findType("Desk:K")->getId()); });
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_TRUE(findType("Desk:K") && findType("Knob:K"));
}

// No reports are expected.
TEST_F(SharedPartsTest, DeeplyNestedPartsFollowNewVersions) {
    Desk screw(0.1), hinge(1), door(3);
    // The parts are made shared before they are nested, so the copies in the outer drafts are
    // shared too.
    for (Desk* each : {&screw, &hinge})
        each->change([&] { each->family->setShared(true); });
    screw.addType("K");
    putInto(hinge, screw, *this, "Screw");
    putInto(door, hinge, *this, "Hinge");
    ASSERT_EQ(load(door, "Door"), Err_Success);
    place("Door:K");
    // The door is loaded first with width 3, then with 4 and 5. After each reload its depth is
    // changed in the project, to 2 and 2.5, so the next version meets a type that no longer has
    // the values of its file.
    for (double width : {4.0, 5.0}) {
        door.change([&] { EXPECT_EQ(door.family->setValue(door.width, ParamStorage(width)), Err_Success); });
        setFamilyReloadAnswer({true, true, false});
        ASSERT_EQ(load(door, "Door"), Err_Success);
        EXPECT_EQ(set(findType("Door:K"), "Depth", width / 2), Err_Success);
    }
    expectSound("the third version");
}

// The new version has a wider drawer in another place. The desk has a height of its own, on which its depth depends. No
// reports are expected.
TEST_F(SharedPartsTest, PartsOfPartsFollowTheNewWidthOfADeskWithItsOwnHeight) {
    Desk label, drawer, desk;
    for (Desk* each : {&label, &drawer})
        each->change([&] {
            each->family->setShared(true);
            // Width belongs to the instance, so that an outer family can drive it for the part it
            // contains.
            each->family->setInstanceParam(each->width, true);
        });
    label.addType("K");
    ASSERT_EQ(load(&drawer.doc, label.doc, "Label"), Err_Success);
    drawer.nest(findType(drawer.doc, "Label:K"), "Width", drawer.width);
    drawer.addType("K");
    ASSERT_EQ(load(&desk.doc, drawer.doc, "Drawer"), Err_Success);
    // The width is passed on in two steps: from the desk to the drawer, and from the drawer to its
    // label.
    FamilyInstance* nested = desk.nest(findType(desk.doc, "Drawer:K"), "Width", desk.width);
    desk.change([&] {
        EXPECT_EQ(desk.family->setInstanceParam(desk.depth, true), Err_Success);
        EXPECT_EQ(desk.family->setFormula(desk.depth, "Width + Height"), Err_Success);
    });
    desk.addType("K");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    FamilyInstance* placed = place("Desk:K");
    // This desk differs from its type from now on. After the reload with width 2.5, the formula
    // gives it a depth of 2.5 + 4 = 6.5.
    EXPECT_EQ(set(placed, "Height", 4.0), Err_Success);

    desk.change([&] {
        EXPECT_EQ(desk.family->setValue(desk.width, ParamStorage(2.5)), Err_Success);
        EXPECT_EQ(Drawing::move(nested, {1, 0, 0}), Err_Success);
    });
    setFamilyReloadAnswer({true, true, false});
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // Takes the first part, so the instance must have one. It is called again after each load,
    // since a load may have replaced the part.
    const auto findPart = [&](const FamilyInstance* whole) {
        return project.getElementAs<FamilyInstance>(whole->getSubInstTable().begin()->first);
    };
    EXPECT_NEAR(sizeOf(findPart(placed)).x, 2.5, 1e-6);
    // Applied twice, it goes from the desk to the drawer and on to the label, which must have
    // received the desk's width as well.
    EXPECT_NEAR(sizeOf(findPart(findPart(placed))).x, 2.5, 1e-6);

    // Another version has a label instead of the drawer.
    desk.change([&] {
        EXPECT_EQ(desk.family->setValue(desk.width, ParamStorage(3.0)), Err_Success);
        // The type has to change before the binding, because the width is then looked up on the
        // label's family. The label is available in the draft because it came with the drawer.
        EXPECT_EQ(Drawing::changeType(nested, findType(desk.doc, "Label:K")->getId()), Err_Success);
        EXPECT_EQ(PEP::bindProp(nested, paramOf(nested, "Width"), desk.width), Err_Success);
        EXPECT_EQ(Drawing::move(nested, {1, 0, 0}), Err_Success);
    });
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_NEAR(sizeOf(findPart(placed)).x, 3, 1e-6);
    // The label contains no part, so a drawer left behind would show here.
    EXPECT_TRUE(findPart(placed)->getSubInstTable().empty());
}

// In older projects, the contents of families are in the project.
TEST_F(SharedPartsTest, FamilyFromAnOldProjectReloadsWithItsParts) {
    SharedKnob knob;
    Desk desk;
    {
        // Separation is switched off while the knob is nested and the desk is loaded, and is in
        // force again when the desk is taken out and reloaded.
        const TempDisableFamilySeparation inProject;
        putInto(desk, knob, *this, "Knob");
        ASSERT_EQ(load(desk, "Desk"), Err_Success);
    }
    place("Desk:K");
    const Owner<ADocument> out = takeOut(idOf("Desk"));
    claimReport("No UnitsElem in family!");
    // The added type marks the version taken out, so that its arrival in the project can be told
    // from the family that was there before.
    World::changeIn(out.get(), [&] { EXPECT_EQ(getOwnerFamily(out.get())->addType("Large"), Err_Success); });
    setFamilyReloadAnswer({true, true, false});
    ASSERT_EQ(load(&project, *out, "Desk"), Err_Success);
    EXPECT_TRUE(findType("Desk:Large"));
    expectSound("back");
}

// The project has a newer version of the knob than the author of the desks.
TEST_F(SharedPartsTest, ReloadingAHostFamilyKeepsNewerSharedParts) {
    SharedKnob knob;
    Desk desk;
    putInto(desk, knob, *this, "Knob");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* placed = place("Desk:K");
    // Measures the knob alone, so the block that is added to the desk later doesn't count.
    const auto expectKnob = [&](double volume) {
        EXPECT_NEAR(Drawing::volumeOfAll(project.getElement(placed->getSubInstTable().begin()->first)), volume, 1e-6);
    };
    // Adds a block of 1 by 1 by 1, which raises the volume of a knob from 3 to 4 and otherwise
    // makes a draft a new version.
    const auto addBlock = [](FamilyDraft& draft) {
        draft.change([&] {
            ExtrusionElem::create(
                &draft.doc, draft.author.addSketch(draft.floor, {{0, 5, 0}, {1, 5, 0}, {1, 6, 0}, {0, 6, 0}}), 0, 1);
        });
    };
    expectKnob(3);
    addBlock(knob);
    ASSERT_EQ(load(knob, "Knob"), Err_Success);
    expectKnob(4);
    addBlock(desk);
    ASSERT_EQ(DocumentFile::saveAs(&desk.doc, pathOf("Desk")), Err_Success);
    // The last flag decides about shared parts that the project already has: with true the
    // project's knob stays, with false the one in the file replaces it.
    setFamilyReloadAnswer({true, true, true});
    ASSERT_EQ(Drawing(&project).load(pathOf("Desk")), Err_Success);
    expectKnob(4);
    expectSound("a newer knob in a new desk");
    setFamilyReloadAnswer({true, true, false});
    ASSERT_EQ(Drawing(&project).load(pathOf("Desk")), Err_Success);
    // The same file is loaded again, and this time the older knob of volume 3 must arrive although
    // the desk itself has not changed.
    expectKnob(3);
    expectSound("its own knob after all, by the same file");
}

// The first version contains a newer knob, the second the old one.
TEST_F(SharedPartsTest, TwoVersionsCanLoadInOneTransaction) {
    SharedKnob knob;
    Desk desk, next, last(3);
    putInto(desk, knob, *this, "Knob");
    // Nested before the knob is changed, so this draft has the old knob although it is loaded
    // last. The order of these calls gives the drafts their different versions.
    putInto(last, knob, *this, "Knob");
    knob.change([&] { EXPECT_EQ(knob.family->setValue(knob.depth, 1.5), Err_Success); });
    putInto(next, knob, *this, "Knob");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* placed = place("Desk:K");
    setFamilyReloadAnswer({true, true, false});
    // Both loads share one transaction, so the second one meets a desk and a knob that the first
    // has just replaced and that aren't committed yet.
    EXPECT_EQ(change([&] {
                  EXPECT_EQ(load(next, "Desk"), Err_Success);
                  EXPECT_EQ(load(last, "Desk"), Err_Success);
              }),
              Err_Success);
    EXPECT_NEAR(sizeOf(placed).x, 3, 1e-6);
    expectSound("the last one");
}

// The result is the same as for loading the knob itself.
TEST_F(SharedPartsTest, SharedPartDoesNotReplaceAnInPlaceFamily) {
    Desk counter(6);
    counter.addType("C");
    // The counter is loaded under the name Knob, so the part of the desk below meets a family of
    // the same name.
    ASSERT_EQ(load(counter, "Knob"), Err_Success);
    change([&] { project.getElementAs<Family>(findType("Knob:C")->getSymbolFamilyId())->setInPlace(true); });
    SharedKnob knob;
    Desk desk;
    putInto(desk, knob, *this, "Knob");
    // The conflict concerns the part and not the desk, yet the load of the desk fails as a whole.
    EXPECT_NE(load(desk, "Desk"), Err_Success);
    EXPECT_NE(takeMessages().find("drawn in place"), std::string::npos);
    EXPECT_TRUE(findType("Knob:C"));
}

TEST_F(SharedPartsTest, SharedPartsMatchByNameIgnoringCase) {
    SharedKnob knob;
    Desk desk;
    ASSERT_EQ(load(knob, "Knob"), Err_Success);
    const FamilyInstance* placed = place("Knob:K");
    knob.change([&] { EXPECT_EQ(knob.family->setValue(knob.width, ParamStorage(1.5)), Err_Success); });
    // The desk calls its knob by a name in lower case. The load must update the knob in the
    // project rather than add a second one, whereas pasted families match by exact case.
    putInto(desk, knob, *this, "knob");
    setFamilyReloadAnswer({true, true, false});
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_NEAR(sizeOf(placed).x, 1.5, 1e-6);
}

TEST_F(SharedPartsTest, NestedLampKeepsItsGeometryWithInstanceWattage) {
    FamilyDraft lamp(OST_LightingFixtures), desk;
    lamp.change([&] {
        ExtrusionElem::create(&lamp.doc,
                              lamp.author.addSketch(lamp.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    // The wattage becomes an instance parameter after the geometry exists and before the lamp gets
    // its type. Nesting the lamp must not cost it that geometry.
    lamp.change([&] { EXPECT_EQ(lamp.family->setInstanceParam(QRZ_LIGHT_WATTAGE, true), Err_Success); });
    lamp.addType("K");
    putInto(desk, lamp, *this, "Lamp");
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // The desk has no geometry of its own, so the volume of 1 is that of the lamp's 1 by 1 by 1
    // block.
    EXPECT_NEAR(Drawing::volumeOfAll(place("Desk:K")), 1, 1e-9);
}
