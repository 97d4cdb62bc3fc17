// Reloading a new version of a family: the project keeps its components, types and values, whatever the author has
// renamed, added or deleted.
#include "Annora/DBViewSchedule.h"
#include "Authoring/FamilyTypeAPI.h"
#include "Gathra/ElementGroup.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/PatternElem.h"
#include "tests/Loading/Shop.h"

namespace {

// Places three desks of different widths in a project, edits the family they came from, loads it
// again and checks what the project kept and what it took over. A typical test changes the draft
// inside change, calls loadNext and then reads parameters and measured sizes, since a value can be
// right while the shape is stale. loadNext answers that types keep the project's values, and tests
// that want them overwritten set another answer before calling load. The component pointers from
// the constructor are used after reloads, so these must update the components in place.
struct NextEditionTest : Shop {
    Desk desk;
    FamilyInstance* placed[3] = {};  // 2, 3 and 4 wide

    // The index of a type in the draft, its name and its component in placed all follow i, which
    // tests rely on when they pick a type by number. The desks stand 10 apart.
    NextEditionTest() {
        for (int i = 0; i < 3; ++i)
            desk.addSize(nameOf(i).c_str(), 2 + i);
        EXPECT_EQ(load(desk, "Desk"), Err_Success);
        for (int i = 0; i < 3; ++i)
            placed[i] = place(("Desk:" + nameOf(i)).c_str(), XYZ(0, 10 * i, 0));
    }
    // Takes an index, not a width: nameOf(0) is "2 wide" and nameOf(2) is "4 wide".
    static std::string nameOf(int size) { return std::to_string(2 + size) + " wide"; }
    void loadNext() {
        setFamilyReloadAnswer({true, false, std::nullopt});  // types keep the project's values
        EXPECT_EQ(load(desk, "Desk"), Err_Success) << takeMessages();
    }
    // Measures the shape instead of reading the parameter, so it also fails if a component wasn't
    // regenerated. Needs three widths, in the order of placed.
    void expectWidths(const std::vector<double>& widths) const {
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(sizeOf(placed[i]).x, widths[i], 1e-6) << i;
    }
    // The element is added first because the definition has to carry the id it receives there.
    // acquireParamDef then hands the definition over to the element. Call this within a change of
    // the desk.
    ElementId makeShared(const char* name, const char* guid) {
        auto* element = new ParamElemExternal(&desk.doc, GUIDvalue(guid));
        const ElementId id = desk.doc.addElement(element);
        auto* definition = new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Entered);
        definition->setId_(id);
        definition->setName_(name);
        element->acquireParamDef(definition);
        return id;
    }
    // Name and unit stay the same but the parameters are now different elements, identified by a
    // GUID. The project has to match them to the ones whose values it holds.
    void shareParameters() {
        desk.change([&] {
            for (const auto& [name, guid] : {std::pair("Width", "11111111-2222-3333-4444-555555555555"),
                                             std::pair("Height", "11111111-2222-3333-4444-555555555556")})
                EXPECT_EQ(desk.family->replaceParam(desk.find(name), makeShared(name, guid)), Err_Success);
        });
    }
};

// No message box is shown, so the reason must be among the other failures.
TEST_F(Shop, InPlaceAndSingleTypeFamiliesAreNotReplaced) {
    FamilyDraft draft;
    draft.addType("A");
    ASSERT_EQ(load(draft, "Box"), Err_Success);
    // Marks the family in the project, not the draft, as what is already there decides whether it
    // can be replaced.
    change([&] { project.getElementAs<Family>(findType("Box:A")->getSymbolFamilyId())->setInPlace(true); });
    draft.addType("B");
    EXPECT_NE(load(draft, "Box"), Err_Success);
    EXPECT_NE(takeMessages().find("drawn in place"), std::string::npos);
    // A new family name is used below, so this refusal can't come from the box that is already
    // loaded.
    draft.change([&] { draft.family->setDumpSymName("Long"); });
    EXPECT_NE(load(draft, "Crate"), Err_Success);
    EXPECT_NE(takeMessages().find("Long"), std::string::npos);
}

}  // namespace

TEST_F(NextEditionTest, RenamedParametersKeepTheirValues) {
    // One value belongs to a type and the other to a single component. They are stored in
    // different places, and both must outlive the renaming.
    EXPECT_EQ(set(findType("Desk:2 wide"), "Width", 5.0), Err_Success);
    EXPECT_EQ(set(placed[0], "Height", 7.0), Err_Success);
    desk.change([&] {
        // Index 1 is "3 wide". The component of that type must still be 3 wide after reloading.
        EXPECT_EQ(desk.family->removeType(1), Err_Success);  // the project has a component of this type
        EXPECT_EQ(desk.family->renameParam(desk.width, "Breadth"), Err_Success);
        EXPECT_EQ(desk.family->renameParam(desk.height, "Overall height"), Err_Success);
        desk.addLength("Height", 0.5, true);  // the old name now belongs to a different parameter
    });
    loadNext();
    expectWidths({5, 3, 4});
    EXPECT_NEAR(read(placed[0], "Overall height"), 7, 1e-9);
    // A match by name would give the 7 to this parameter. It has to go to the renamed one, which
    // also drives the shape, while the newcomer starts with its own 0.5.
    EXPECT_NEAR(read(placed[0], "Height"), 0.5, 1e-9);
    EXPECT_NEAR(sizeOf(placed[0]).z, 7, 1e-6);
    expectSound("renamed");
}

TEST_F(NextEditionTest, ParametersKeepTheirValuesWhenMadeShared) {
    EXPECT_EQ(set(findType("Desk:2 wide"), "Width", 5.0), Err_Success);
    EXPECT_EQ(set(placed[0], "Height", 7.0), Err_Success);
    shareParameters();
    loadNext();
    // The 5 was set in the project, while the draft still has 2 for this type. Losing the link to
    // the old parameter would bring the 2 back.
    expectWidths({5, 3, 4});
    EXPECT_NEAR(sizeOf(placed[0]).z, 7, 1e-6);
    expectSound("shared");
}

// The next version is drawn from scratch, with "Breadth" in place of "Width".
TEST_F(NextEditionTest, ParametersInUseThatANewVersionLacksAreNamed) {
    EXPECT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_EQ(takeMessages(), "");
    // This draft shares no parameters with the first one, so nothing but names can connect the two
    // versions.
    Desk next(2, "Breadth");
    for (int i = 0; i < 3; ++i)
        next.addSize(nameOf(i).c_str(), 2 + i);
    // A height per type has no room for the height of a single component, so "Height" counts as
    // lacking even though the name is still there.
    next.change([&] { next.family->getDefaultParamsForWrite()->setInstanceParam(next.height, false); });
    const auto loadInto = [&](ADocument* doc) {
        setFamilyReloadAnswer({true, false, std::nullopt});
        // Drops what earlier steps reported, so the returned text is about this load alone.
        takeMessages(*doc);
        EXPECT_EQ(load(doc, next.doc, "Desk"), Err_Success);
        return takeMessages(*doc);
    };
    const auto expectNamed = [](const std::string& text, bool isWidth, bool isHeight) {
        EXPECT_EQ(text.find("\"Width\"") != std::string::npos, isWidth) << text;
        EXPECT_EQ(text.find("\"Height\"") != std::string::npos, isHeight) << text;
        // Both versions have a depth of the same kind, so it is never reported.
        EXPECT_EQ(text.find("\"Depth\""), std::string::npos) << text;
    };

    EXPECT_EQ(loadInto(&project), "");  // nobody has used them yet
    // Takes back only the reload, so each case begins with the old version while the uses added in
    // between remain.
    ASSERT_TRUE(project.getTransactions().undo());
    // Looks the component up again by its id after the undo.
    EXPECT_EQ(set(project.getElementAs<FamilyInstance>(placed[1]->getId()), "Height", 7.0), Err_Success);
    expectNamed(loadInto(&project), false, true);
    ASSERT_TRUE(project.getTransactions().undo());
    change([&] {
        ScheduleSchema schema("Desks");
        schema.setCategoryId(OST_Furniture);
        EXPECT_TRUE(schema.addField(&project, "Width"));
        Drawing(&project).draw(new DBViewSchedule(ElementId(), &project, schema));
    });
    // The schedule uses the width, and the height of 7 set earlier is still there, so both are
    // named.
    expectNamed(loadInto(&project), true, true);

    Desk office;
    ASSERT_EQ(load(&office.doc, desk.doc, "Desk"), Err_Success);
    // Here the use is a binding: the height of the nested desk follows that of the office. Its
    // width is bound to nothing and isn't reported.
    office.nest(findType(office.doc, "Desk:2 wide"), "Height", office.height);
    expectNamed(loadInto(&office.doc), false, true);
}

// When the desk is loaded into an office family, the values of its types may be replaced.
TEST_F(NextEditionTest, NestedPartsFollowParametersMadeShared) {
    Desk offices[2];
    const FamilyInstance* parts[2];
    for (int i = 0; i < 2; ++i) {
        Desk& office = offices[i];
        ASSERT_EQ(load(&office.doc, desk.doc, "Desk"), Err_Success);
        FamilySymbol* type = findType(office.doc, "Desk:2 wide");
        parts[i] = office.nest(type, "Height", office.height);
        // The width is bound on the type and the height on the component, so both kinds of binding
        // are put to the test.
        office.change([&] { EXPECT_EQ(PEP::bindProp(type, paramOf(type, "Width"), office.width), Err_Success); });
    }
    shareParameters();
    for (int i = 0; i < 2; ++i) {
        Desk& office = offices[i];
        // The first office keeps the values of its types, and the second lets them be replaced.
        // Bindings must survive either way.
        setFamilyReloadAnswer({true, i == 1, std::nullopt});
        ASSERT_EQ(load(&office.doc, desk.doc, "Desk"), Err_Success);
        office.change([&] {
            EXPECT_EQ(office.family->setValue(office.width, 5.0), Err_Success);
            EXPECT_EQ(office.family->setValue(office.height, 7.0), Err_Success);
        });
        // 5 and 7 are set on the office only after the reload, so they can reach the part only
        // through bindings that still work. The depth stays 1.
        EXPECT_LT(vecDist(sizeOf(parts[i]), {5, 1, 7}), 1e-6) << i;
    }
}

TEST_F(NextEditionTest, NewParameterGetsTheValueOfEachType) {
    desk.change([&] {
        const ElementId price = desk.addLength("Price", 1);
        for (int i = 0; i < 3; ++i) {
            // setValue writes to the current type, so each type is selected before its price is
            // set: 100, 101 and 102.
            EXPECT_EQ(desk.family->setCurrentType(i), Err_Success);
            EXPECT_EQ(desk.family->setValue(price, 100.0 + i), Err_Success);
        }
    });
    desk.addSize("5 wide", 5);
    setFamilyReloadAnswer({true, false, std::nullopt});
    // In the second round only "5 wide" is asked for, yet the three types already in the project
    // still need their own prices. Keeping the project's values can't supply them, as it has none
    // for a new parameter.
    for (const bool isOnlyNewTypeWanted : {false, true}) {
        LoadFamAuxData options;
        options.requestedTypesOnly = isOnlyNewTypeWanted;
        if (isOnlyNewTypeWanted)
            options.addRequestedType("5 wide");
        ASSERT_EQ(load(&project, desk.doc, "Desk", &options), Err_Success) << takeMessages();
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(read(placed[i]->getMasterFamilySymbol(), "Price"), 100 + i, 1e-9) << i;
        // Removes the prices again, as otherwise the second round would find those of the first.
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

TEST_F(NextEditionTest, ReloadingLaterCanStillOverwriteValues) {
    desk.change([&] {
        EXPECT_EQ(desk.family->setCurrentType(0), Err_Success);
        EXPECT_EQ(desk.family->setValue(desk.width, 2.5), Err_Success);
    });
    loadNext();
    expectWidths({2, 3, 4});
    setFamilyReloadAnswer({true, true, std::nullopt});
    // The draft is the same as in the previous load. It must not be skipped as unchanged, because
    // the 2.5 that was held back is wanted now.
    EXPECT_EQ(load(desk, "Desk"), Err_Success);
    expectWidths({2.5, 3, 4});
}

// Each desk has its own height. The types only contain that of new desks.
TEST_F(NextEditionTest, OverwritingValuesLaterDoesNotResizeComponents) {
    desk.change([&] {
        EXPECT_EQ(desk.family->setCurrentType(0), Err_Success);
        EXPECT_EQ(desk.family->setValue(desk.height, 5.0), Err_Success);
    });
    loadNext();
    setFamilyReloadAnswer({true, true, std::nullopt});
    EXPECT_EQ(load(desk, "Desk"), Err_Success);
    // The type now says 5, but that only applies to desks placed from now on. This one keeps the 3
    // it was placed with.
    EXPECT_NEAR(read(placed[0], "Height"), 3, 1e-9);
    EXPECT_NEAR(sizeOf(placed[0]).z, 3, 1e-6);
}

TEST_F(NextEditionTest, ChangingFamilyKeepsMatchingInstanceValues) {
    Desk bold;
    bold.addType("Bold");
    EXPECT_EQ(load(bold, "Bold"), Err_Success);
    EXPECT_EQ(set(placed[0], "Height", 7.0), Err_Success);
    ElementId now;
    // Checks two results: that of the type change inside, and that of the surrounding change as a
    // whole.
    EXPECT_EQ(change([&] {
                  EXPECT_EQ(placed[0]->changeTypeIdInternal(findType("Bold:Bold")->getId(), &now, false), Err_Success);
              }),
              Err_Success);
    // The families were authored separately, so the height has to be carried over to the parameter
    // of the other one.
    EXPECT_NEAR(sizeOf(placed[0]).z, 7, 1e-6);
}

// This concerns whether a parameter is a type or instance parameter, and whether it is a reporting one.
TEST_F(NextEditionTest, ParameterFlagsAreUpdatedInTheProject) {
    desk.change([&] {
        FamilyParams* params = desk.family->getDefaultParamsForWrite();
        params->setInstanceParam(desk.depth, true);
        EXPECT_EQ(params->setReportingParam(desk.height, true), Err_Success);
    });
    loadNext();
    const FamilyParams& params = findType("Desk:2 wide")->getParams();
    // The ids are looked up by name in the project, since those in the draft belong to another
    // document.
    EXPECT_TRUE(params.isInstanceParam(paramOf(placed[0], "Depth")));
    EXPECT_FALSE(params.isInstanceParam(paramOf(placed[0], "Width")));
    EXPECT_TRUE(params.isReportingParam(paramOf(placed[0], "Height")));
    EXPECT_EQ(set(placed[1], "Depth", 1.5), Err_Success);
    // Only this desk gets shallower. The other keeps its 1, which shows that the depth really
    // belongs to each component now.
    EXPECT_NEAR(sizeOf(placed[1]).y, 1.5, 1e-6);
    EXPECT_NEAR(sizeOf(placed[0]).y, 1, 1e-6);
}

// The front is a type parameter. The next version no longer contains one of the fronts.
TEST_F(NextEditionTest, RemovedNestedTypeIsReplaced) {
    Desk smooth(1), framed(1.5);
    FamilyDraft unit;
    ASSERT_EQ(load(&unit.doc, smooth.doc, "Smooth"), Err_Success);
    ASSERT_EQ(load(&unit.doc, framed.doc, "Framed"), Err_Success);
    FamilySymbol *first = findType(unit.doc, "Smooth:Smooth"), *second = findType(unit.doc, "Framed:Framed");
    ElementId front;
    // The parameter's value is a type, not a number. It starts with the smooth front, and binding
    // the part to it makes each type of the unit choose its own.
    unit.change([&] {
        Owner<ParamDef> choice(new ParamDefFamType(ElementId(), OST_Furniture));
        choice->setName_("Front");
        front = unit.family->createParam(std::move(choice), first->getId());
    });
    FamilyInstance* part = unit.nest(first);
    unit.change([&] { EXPECT_EQ(PEP::bindSymbol(part, front), Err_Success); });
    // Type A picks the framed front although the part was nested as a smooth one, so the cupboard
    // is 1.5 wide and not 1.
    unit.addType("A", {{front, second->getId()}});
    ASSERT_EQ(load(unit, "Unit"), Err_Success);
    const FamilyInstance* cupboard = place("Unit:A", {50, 0, 0});
    EXPECT_NEAR(sizeOf(cupboard).x, 1.5, 1e-6);

    // Type A has to let go of the framed front before that family is deleted in the next step.
    unit.change([&] { EXPECT_EQ(unit.family->setValue(front, first->getId()), Err_Success); });
    unit.change([&] { unit.doc.deleteElementAndChildren(second->getSymbolFamilyId()); });
    setFamilyReloadAnswer({true, false, std::nullopt});
    ASSERT_EQ(load(unit, "Unit"), Err_Success) << takeMessages();
    // The answer says to keep the project's value, but that is the framed front, which the new
    // version lacks. The width of 1 shows that the family's own choice took its place.
    EXPECT_NEAR(sizeOf(cupboard).x, 1, 1e-6);
    expectSound("with one front");
}

TEST_F(NextEditionTest, NoteScheduleStillListsNotesAfterReloading) {
    FamilyDraft note(OST_GenericAnnotation);
    ElementId size;
    note.change([&] { size = note.addLength("Size", 1); });
    note.addType("Note");
    ASSERT_EQ(load(note, "Note"), Err_Success);
    const DBViewSchedule* list = nullptr;
    // Annotations belong to a view, so each note gets a new drafting view as its owner. It must
    // run inside change, which is why it is passed to change itself the second time.
    const auto placeNote = [&] {
        Drawing drawing(&project);
        XYZ at(1, 2, 0);
        drawing.draw(FamilyInstance::create(&project, at.data(), findType("Note:Note")->getId()))
            ->setOwnerDBView(drawing.draw(new DBViewDrafting(ElementId(), &project)));
    };
    change([&] {
        const FamilySymbol* type = findType("Note:Note");
        ScheduleSchema schema("Notes");
        schema.setNoteFamilyId(type->getSymbolFamilyId());
        schema.addField(&project, paramOf(type, "Size"));
        list = Drawing(&project).addSchedule(schema);
        placeNote();
    });
    EXPECT_EQ(list->getListedIds().size(), 1);
    // The extra parameter makes the next load a different version of the note.
    note.change([&] { note.addLength("Weight", 2); });
    setFamilyReloadAnswer({true, false, std::nullopt});
    ASSERT_EQ(load(note, "Note"), Err_Success) << takeMessages();
    change(placeNote);
    // The schedule filters by the family, so it must recognise a note placed from the new version
    // as well. Stopping here on failure also protects the access to the second row.
    ASSERT_EQ(list->getListedIds().size(), 2);
    // The first column is the size. An empty cell would mean that the field no longer finds its
    // parameter in the new version.
    EXPECT_FALSE(list->getScheduleData().getRows()[1][0].isEmpty());
}

// The knob is independent from now on, and the door no longer controls its size.
TEST_F(NextEditionTest, MakingAFamilySharedRemovesItsParameterBindings) {
    Desk knob(1), door(3);
    knob.addType("K");
    ASSERT_EQ(load(&door.doc, knob.doc, "Knob"), Err_Success);
    door.nest(findType(door.doc, "Knob:K"));
    door.change([&] {
        FamilySymbol* type = findType(door.doc, "Knob:K");
        // While the knob isn't shared, the door sets the width of its type through its own depth.
        EXPECT_EQ(PEP::bindProp(type, paramOf(type, "Width"), door.depth), Err_Success);
    });
    knob.change([&] { knob.family->setShared(true); });
    setFamilyReloadAnswer({true, false, std::nullopt});
    ASSERT_EQ(load(&door.doc, knob.doc, "Knob"), Err_Success) << takeMessages(door.doc);
    EXPECT_FALSE(PEP::isBoundAny(findType(door.doc, "Knob:K")));
}

TEST_F(NextEditionTest, DeletedTypeIsRestoredByReloadingItsFile) {
    change([&] { project.deleteElementAndChildren(findType("Desk:4 wide")->getId()); });
    ASSERT_FALSE(findType("Desk:4 wide"));
    // Taken before the reload, and from a type that still exists, to tell later whether the family
    // was replaced.
    const ElementId familyId = findType("Desk:2 wide")->getSymbolFamilyId();
    loadNext();
    ASSERT_TRUE(findType("Desk:4 wide"));
    // Three, not four or more: the missing type is added once, and the other two aren't
    // duplicated.
    EXPECT_EQ(findTypes(project).size(), 3u);
    EXPECT_FALSE(project.getElement(familyId)) << "as a new edition";
    expectSound("the type is back");
}

// The default type of the old category becomes that of the new one.
TEST_F(NextEditionTest, DefaultTypeIsKeptWhenTheCategoryChanges) {
    const ElementId id = findType("Desk:3 wide")->getId();
    change([&] { getSymbolIdMgrForWrite(&project)->setDefFamilySymId(OST_Furniture, id); });
    desk.change([&] { desk.family->setFamilyCategoryId(OST_Casework); });
    loadNext();
    // Besides the move to the new category, this requires the type to keep its id through the
    // reload.
    EXPECT_EQ(getSymbolIdMgr(&project)->getDefFamilySymId(OST_Casework), id);
}

TEST_F(NextEditionTest, FamilyMadeAColumnSupportsCoarseFill) {
    desk.change([&] { desk.family->setFamilyCategoryId(OST_Columns); });
    loadNext();
    ElementId pattern;
    change([&] { pattern = Drawing(&project).draw(new FillPatternElement(&project, "Lines", false))->getId(); });
    const ElementIdParameterValue value(pattern);
    change([&] {
        // The type was loaded as furniture and not created anew, so it has to gain the parameters
        // of its new category during the reload.
        EXPECT_EQ(findType("Desk:3 wide")->setParameterValue(COARSE_SCALE_FILL_PATTERN_ID_PARAM, &value), Err_Success);
    });
}

TEST_F(NextEditionTest, FamilyMadeAFootingReportsItsSize) {
    desk.change([&] { desk.family->setFamilyCategoryId(OST_StructuralFoundation); });
    loadNext();
    const Owner<ParameterValue> length = placed[1]->getParameterValue(CONTINUOUS_FOOTING_LENGTH);
    ASSERT_TRUE(length->isDouble());
    // The length of the footing is the width of this desk, which is of the type "3 wide".
    EXPECT_NEAR(length->asDouble(), 3, 1e-9);
}

TEST_F(NextEditionTest, UndoingAReloadRestoresShapeHandles) {
    // Ends with the width as a type parameter, after a version in which each desk had its own.
    // Undoing once therefore returns to the version with own widths.
    for (const bool hasOwnWidth : {true, false}) {
        desk.change([&] { desk.family->setInstanceParam(desk.width, hasOwnWidth); });
        loadNext();
    }
    // The list stays null if there are no handles, so both null and empty mean that the desk can't
    // be dragged wider.
    const auto canBeDragged = [&] {
        const Arr<int>* widths = nullptr;
        placed[0]->getComputedSymbol()->getHandleDims(0, &widths);
        return widths && !widths->empty();
    };
    EXPECT_FALSE(canBeDragged());
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_TRUE(canBeDragged());
}

TEST_F(NextEditionTest, RefusedReloadReportsAReason) {
    // Messages from earlier steps are dropped first, so the reason must come from this load.
    const auto expectRefused = [&](const char* reason) {
        takeMessages();
        EXPECT_NE(load(desk, "Desk"), Err_Success);
        EXPECT_TRUE(AString(takeMessages().c_str()).contains(reason)) << reason;
    };
    setFamilyReloadAnswer({true, false, std::nullopt});
    {
        LoadFamAuxData options;
        options.requestedTypesOnly = true;
        options.addRequestedType("9 wide");
        EXPECT_NE(load(&project, desk.doc, "Desk", &options), Err_Success);
        EXPECT_NE(takeMessages().find("types that were asked for"), std::string::npos);
    }
    {
        FamilyDraft other;
        Desk knob;
        knob.change([&] { knob.family->setShared(true); });
        // The knob enters the other family under the name "Desk". Being shared, it would become a
        // family of the project too, where that name is taken.
        ASSERT_EQ(load(&other.doc, knob.doc, "Desk"), Err_Success);
        other.nest(findType(other.doc, "Desk:Desk"));
        takeMessages();
        EXPECT_NE(load(other, "Desk"), Err_Success);
        EXPECT_NE(takeMessages().find("shared family with a name already in use"), std::string::npos);
    }
    desk.change([&] { desk.family->setFamilyCategoryId(OST_Mass); });
    expectRefused("can't become masses");
    desk.change([&] { desk.family->setFamilyCategoryId(OST_CurtainWallMullions); });
    expectRefused("need no host");
    // Each cause is undone before the next is introduced, so that a refusal has just one possible
    // reason.
    desk.change([&] { desk.family->setFamilyCategoryId(OST_Furniture); });
    desk.change([&] { UnitsElem::find(&desk.doc)->setUnits(AUnits(UnitSystem::Imperial)); });
    expectRefused("Give the family metric units");
    desk.change([&] { UnitsElem::find(&desk.doc)->setUnits(AUnits(UnitSystem::Metric)); });
    desk.change([&] { desk.family->setShared(true); });
    // This has to succeed, because the last refusal needs a project whose desk is already shared.
    loadNext();
    expectWidths({2, 3, 4});
    desk.change([&] { desk.family->setShared(false); });
    expectRefused("is shared, and this one is not");
}

// A formula gives each component a value that wasn't set by a user.
TEST_F(NextEditionTest, GroupedComponentsFollowNewFormulas) {
    change([&] {
        ElementGroup::create(&project, {placed[0]->getId()}, "Corner")->place(Trf::translation({50, 0, 0}));
    });
    desk.change([&] {
        // Starts at 3, while the formula gives a height of 3 plus a depth of 1. Reading 4 thus
        // proves that the formula was applied.
        const ElementId rim = desk.addLength("Rim", 3, true);
        EXPECT_EQ(desk.family->setFormula(rim, "Height + Depth"), Err_Success);
    });
    loadNext();
    // By the second reload the grouped desks already hold a calculated rim, which must not be
    // mistaken for a value of their own.
    loadNext();
    EXPECT_NEAR(read(placed[0], "Rim"), 4, 1e-9);
}

TEST_F(NextEditionTest, InvalidTypeNamesAreRefused) {
    // Empty, blank and multi-line names are refused. A comma is accepted below, although
    // catalogues may use it as a separator.
    for (const char* name : {"", "  ", "two\nlines"})
        desk.change([&] { EXPECT_NE(FamilyTypeAPI::renameCurrentFamilyType(&desk.doc, name), Err_Success) << name; });
    desk.change([&] { EXPECT_EQ(FamilyTypeAPI::renameCurrentFamilyType(&desk.doc, "Two, wide"), Err_Success); });
}

// Spreadsheets use semicolons where the comma is the decimal separator.
TEST_F(NextEditionTest, CatalogueCanUseSemicolons) {
    const AString path = (files.folder + "/Desk.txt").c_str();
    // With semicolons between the columns, "900,5" is one number. Split at commas, it would be two
    // fields.
    ASSERT_EQ(FileUtil::stringToFile(path, ";Width [Length mm];Depth [Length mm]\nA;2400;900,5\nB;3000;1200\n"),
              Err_Success);
    FileOpenFamilyData catalogue;
    ASSERT_EQ(catalogue.read(path), Err_Success);
    LoadFamAuxData options;
    // Only a pointer is stored, so the catalogue has to outlive the load.
    options.fileOpenData = &catalogue;
    EXPECT_EQ(load(&project, desk.doc, "Listed", &options), Err_Success);
    const FamilySymbol *a = findType("Listed:A"), *b = findType("Listed:B");
    ASSERT_TRUE(a && b);
    // Values are read in internal units, and dividing by kMm turns them back into the millimetres
    // of the file.
    EXPECT_NEAR(read(a, "Width") / kMm, 2400, 1e-6);
    EXPECT_NEAR(read(a, "Depth") / kMm, 900.5, 1e-6);
    EXPECT_NEAR(read(b, "Depth") / kMm, 1200, 1e-6);
}
