// Components are pasted into a project that doesn't have their family, has it, or has another version of it. Then the
// next version is loaded, and they must follow.
#include "Ostrel/DebugMode.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Loading/Cabinet.h"

namespace {

// Pastes components and types from the fixture's project into a second document and checks what
// arrives there. Most tests build a small family, load it into the project, place a component and
// hand it to pasteInto(), which copies and pastes in one go. The target is often given a rival
// family or type first, so that sizes and the number of types show which one was used. Without
// further options a type of the same name in the target is reused, while keepingBoth() asks for a
// separate copy.
struct PastedFamiliesTest : Shop {
    ~PastedFamiliesTest() override { clearClipboards(); }

    // Copies the component again on every call, so tests can repeat a paste without preparing the
    // clipboard. The result is the first pasted element, or null if nothing was pasted.
    FamilyInstance* pasteInto(ADocument* target, const FamilyInstance* instance, const PasteOptions& options = {}) {
        EXPECT_EQ(copyToClipboard(&project, nullptr, {instance->getId()}), Err_Success);
        Arr<ElementId> pasted;
        World::changeIn(target, [&] {
            EXPECT_EQ(pasteFromClipboard(target, nullptr, options, &pasted), Err_Success) << takeMessages(*target);
        });
        return pasted.empty() ? nullptr : target->getElementAs<FamilyInstance>(pasted[0]);
    }
    // Types with the same name, but different values.
    static PasteOptions keepingBoth() {
        // The options are given the address of the handler. It is static so that this address
        // stays valid after the function has returned.
        static const struct KeepBoth : DuplicateTypeNamesHandler {
            int onDuplicateTypeNames() const override { return 0; }
        } handler;
        PasteOptions options;
        options.copying.setDuplicateTypeNamesHandler(&handler);
        return options;
    }
};

}  // namespace

TEST_F(PastedFamiliesTest, PastedComponentsKeepTheirValuesAndFollowReloads) {
    Desk desk;
    desk.addSize("A", 2);
    desk.addSize("B", 3);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    FamilyInstance* instance = place("Desk:B");
    ASSERT_EQ(set(instance, "Height", 8.0), Err_Success);
    // The width shows whose values won. B is 3 wide in the project and 5 in the other version.
    // Only in the fourth row does the target's Desk already have a B, so its 5 is kept. In the
    // second row the B of 5 belongs to Table, and the component stays 3 wide.
    const struct {
        const char* what;
        const char* known;      // the family in the target
        bool isOther, hasType;  // another version; with the type
        double width;           // of the pasted component
    } cases[] = {
        {"nothing is there", "", false, false, 3},
        {"another family", "Table", true, true, 3},
        {"the same version", "Desk", false, true, 3},
        {"another version", "Desk", true, true, 5},
        {"a version without the type", "Desk", true, false, 3},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        ADocument target;
        furnish(&target);
        Desk other(4);
        // The extra parameter makes the other version differ in its definition too, and not only
        // in the sizes of its types.
        other.change([&] { other.addLength("Extra", 1, true); });
        other.addSize("A", 4);
        if (row.hasType)
            other.addSize("B", 5);
        if (*row.known) {
            ASSERT_EQ(load(&target, row.isOther ? other.doc : desk.doc, row.known), Err_Success);
        }
        // Taken after the target is furnished and loaded, so that undoing the paste must lead back
        // to exactly this state.
        const std::string before = RandomEdits::textOf(target);

        const FamilyInstance* pasted = pasteInto(&target, instance);
        ASSERT_TRUE(pasted);
        EXPECT_NEAR(sizeOf(pasted).x, row.width, 1e-9);
        EXPECT_NEAR(sizeOf(pasted).z, 8, 1e-9);
        expectSound(target, "pasted");
        target.getTransactions().undo();
        EXPECT_TRUE(RandomEdits::textOf(target) == before);
        // The paste is needed again, as the reload below must find a component to update.
        target.getTransactions().redo();

        // B is now 6 wide, a width that neither earlier version had. A component of that width
        // must have taken it from this load.
        Desk next;
        next.addSize("A", 2);
        next.addSize("B", 6);
        // The answer must be set before loading, because the family may already be in the target
        // and the load then counts as a reload.
        setFamilyReloadAnswer({true, true, std::nullopt});
        ASSERT_EQ(load(&target, next.doc, "Desk"), Err_Success);
        // If the target had a Table, its A and B remain beside the A and B of Desk, which makes
        // four. Otherwise there are just the two of Desk. Converting to std::string compares the
        // text and not the pointers.
        EXPECT_EQ(findTypes(target).size(), *row.known && row.known != std::string("Desk") ? 4u : 2u);
        // Looked up again in the element table, because undo, redo and a load lie between. The
        // earlier pointer need not be the object that is now in the document.
        pasted = target.getElementAs<FamilyInstance>(
            target.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())[0]);
        EXPECT_NEAR(sizeOf(pasted).x, 6, 1e-9);
        // The height was set on the component and not on its type, so the reload must leave it at
        // 8 while the width changes.
        EXPECT_NEAR(sizeOf(pasted).z, 8, 1e-9);
        expectSound(target, "the next version");
    }
}

TEST_F(PastedFamiliesTest, TypesWithTheSameNameCanBeKeptApart) {
    Desk desk, other(4);
    // Both versions get the same material parameter, so that the types can differ in its value as
    // well as in their width.
    for (Desk* version : {&desk, &other})
        version->change([&] {
            Owner<ParamDef> finish(new ParamDefMaterialBrowse);
            finish->setName_("Finish");
            version->family->createParam(std::move(finish), ElementId());
        });
    desk.addSize("A", 2);
    other.addSize("A", 4);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    FamilyInstance* instance = place("Desk:A");
    ElementId oak;
    change([&] { oak = project.addElement(new MaterialElem(&project, "Oak")); });
    // Only the project's type refers to oak. The material has to come along when the type is
    // copied.
    ASSERT_EQ(set(instance->getMasterFamilySymbol(), "Finish", oak), Err_Success);
    // The order matters: the height set in the second pass stays on the project's component, so
    // the pass without it has to come first.
    for (const bool hasOwnHeight : {false, true}) {
        if (hasOwnHeight) {
            ASSERT_EQ(set(instance, "Height", 8.0), Err_Success);
        }
        ADocument target;
        furnish(&target);
        ASSERT_EQ(load(&target, other.doc, "Desk"), Err_Success);
        // The target has a component of its own type A, which is 4 wide. In the second pass it
        // gets the same height as the pasted one, so both carry a value of their own.
        Instance* otherInstance = nullptr;
        World::changeIn(&target, [&] {
            otherInstance = Drawing(&target).place(findType(target, "Desk:A"), {0, 9, 0});
        });
        if (hasOwnHeight) {
            ASSERT_EQ(set(otherInstance, "Height", 8.0), Err_Success);
        }
        // The first paste adds a copy of type A beside the target's own, which makes two. The next
        // ones must find that copy again and not add a third.
        for (int i = 0; i < 3; ++i) {
            const FamilyInstance* pasted = pasteInto(&target, instance, keepingBoth());
            ASSERT_TRUE(pasted);
            EXPECT_NEAR(sizeOf(pasted).x, 2, 1e-9);
            EXPECT_EQ(findTypes(target).size(), 2u) << "with different names, paste " << i;
            // Repeated pastes must share one oak material as well.
            EXPECT_EQ(target.getElementTable().getIds(MaterialElem::s_GetARunTimeClass()).size(), 1u);
            expectSound(target, "two types");
        }
    }
}

TEST_F(PastedFamiliesTest, TypesThatOnlyDifferInTheirCostCanBeKeptApart) {
    Desk desk;
    desk.addSize("A", 2);
    ADocument target;
    furnish(&target);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    ASSERT_EQ(load(&target, desk.doc, "Desk"), Err_Success);
    FamilyInstance* instance = place("Desk:A");
    const DoubleParameterValue cost(123);
    // The cost is set after both documents have loaded the same family. The sizes stay equal, so
    // the types can only be told apart by this value.
    change([&] { instance->getMasterFamilySymbol()->setParameterValue(ALL_MODEL_COST, &cost); });
    for (int i = 0; i < 2; ++i) {
        const FamilyInstance* pasted = pasteInto(&target, instance, keepingBoth());
        ASSERT_TRUE(pasted);
        EXPECT_EQ(pasted->getMasterFamilySymbol()->getParameterValue(ALL_MODEL_COST)->asDouble(), 123);
        EXPECT_EQ(findTypes(target).size(), 2u) << "paste " << i;
    }
}

// Their copies get different numbers, because the names of all types in a project differ.
TEST_F(PastedFamiliesTest, EqualTypeNamesOfTwoFamiliesCanBeKeptApart) {
    ADocument target;
    furnish(&target);
    Arr<const FamilyInstance*> placed;
    // Each family has a type A, 2 wide in the project and 4 in the target. Both thus need a second
    // type in the target.
    for (const char* name : {"Desk", "Table"}) {
        Desk here, there;
        here.addSize("A", 2);
        there.addSize("A", 4);
        ASSERT_EQ(load(here, name), Err_Success);
        ASSERT_EQ(load(&target, there.doc, name), Err_Success);
        placed.push_back(place((std::string(name) + ":A").c_str()));
    }
    // Desk and Table take turns, twice. In the second round each must find the copy made for its
    // own family, although the other family has a similar one.
    for (int i = 0; i < 2; ++i)
        for (const FamilyInstance* instance : placed)
            EXPECT_NEAR(sizeOf(pasteInto(&target, instance, keepingBoth())).x, 2, 1e-9);
    // Two families, each with the target's own A and one copy.
    EXPECT_EQ(findTypes(target).size(), 4u);
}

TEST_F(PastedFamiliesTest, WallTypesWithTheSameNameCanBeKeptApart) {
    // Adds a wall type with one given thickness and a material called Clay. Each call creates a
    // new material, so the types of two documents match by content and not by id.
    const auto addType = [](ADocument* doc, double thickness, const AString& name) {
        auto* type = Drawing(doc).draw(new BasicWallType(doc, thickness, WallFunction::Exterior));
        type->setName(name);
        // This is a copy of the layers. The new material reaches the type only through
        // setCompoundStructure below.
        CompoundStructure layers = type->getCompoundStructure();
        layers.getLayersForWrite()[0].m_materialId = doc->addElement(new MaterialElem(doc, "Clay"));
        type->setCompoundStructure(layers);
        return type->getId();
    };
    // The pasted wall is always 0.3 thick. Against a Brick of 0.5 it needs a type of its own,
    // which becomes Brick 1. Against a Brick of 0.3 nothing differs, and the existing type is
    // used.
    const struct {
        AString name;
        double thickness;  // of the target's own type
        std::vector<AString> names;
    } cases[] = {{"Brick", 0.5, {"Brick", "Brick 1"}}, {"Brick", 0.3, {"Brick"}}, {"", 0.5, {"", ""}}};
    for (const auto& [name, thickness, names] : cases) {
        ElementId wall;
        change([&] {
            const ElementId level = Drawing(&project).addLevel(0)->getId(), type = addType(&project, 0.3, name);
            wall = makeNewWall(WallClass::Basic, &project, GLine({0, 0, 0}, {9, 0, 0}), type, level, 8)->getId();
        });
        ADocument target;
        furnish(&target);
        World::changeIn(&target, [&] { addType(&target, thickness, name); });
        // The second paste must reuse what the first one added, so the expected names are the same
        // as after a single paste.
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(copyToClipboard(&project, nullptr, {wall}), Err_Success);
            World::changeIn(&target,
                            [&] { EXPECT_EQ(pasteFromClipboard(&target, nullptr, keepingBoth()), Err_Success); });
        }
        // Both pasted walls must keep the thickness they had in the project, even where the
        // target's type of that name is thicker.
        for (const ElementId id : target.getElementTable().getIds(VWall::s_GetARunTimeClass()))
            EXPECT_NEAR(target.getElementAs<VWall>(id)->getWidth(), 0.3, 1e-9);
        std::vector<AString> found;
        // emplace_back returns the new string, so each name is written directly into the list. The
        // comparison below also depends on the order of the types.
        for (const ElementId id : target.getElementTable().getIds(BasicWallType::s_GetARunTimeClass()))
            target.getElement(id)->getName(&found.emplace_back());
        EXPECT_EQ(found, names);
    }
}

TEST_F(PastedFamiliesTest, PastedTypesKeepTheirTrackers) {
    // Switched on before anything is loaded, so that it covers the project's type as well as the
    // pasted ones.
    const DebugModes::ScopedDebugMode on("FamilySlaveTrackersOn");
    Desk desk;
    desk.addSize("A", 2);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* instance = place("Desk:A");
    // Without a tracker in the project, the checks on the pasted type would prove nothing about
    // keeping it.
    ASSERT_TRUE(project.getElement(instance->getMasterFamilySymbol()->getSlaveTrackerId()));
    ADocument target;
    furnish(&target);
    // The first round brings the type and its tracker, the second must reuse them. That is why a
    // single tracker is expected in the end.
    for (const int round : {1, 2}) {
        const FamilyInstance* pasted = pasteInto(&target, instance);
        ASSERT_TRUE(pasted) << round;
        const FamilySymbol* type = pasted->getMasterFamilySymbol();
        const auto* tracker = target.getElementAs<FamilySlaveTrackerElem>(type->getSlaveTrackerId());
        ASSERT_TRUE(tracker) << round;
        // The link has to work both ways: the type knows its tracker, and the tracker must name
        // the type in the target and not the one in the project.
        EXPECT_EQ(tracker->getMasterId(), type->getId());
    }
    EXPECT_EQ(target.getElementTable().getIds(FamilySlaveTrackerElem::s_GetARunTimeClass()).size(), 1u);
    expectSound(target, "with trackers");
}

// In the target, a lamp family has the same name.
TEST_F(PastedFamiliesTest, FamiliesOfDifferentCategoriesAreNotMerged) {
    Desk desk, lamp(0.5);
    desk.addSize("A", 2);
    // The category is what sets the two families apart. Their family name and type name are the
    // same once loaded.
    lamp.change([&] { lamp.family->setFamilyCategoryId(OST_LightingFixtures); });
    lamp.addSize("A", 0.5);
    ADocument target;
    furnish(&target);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    ASSERT_EQ(load(&target, lamp.doc, "Desk"), Err_Success);
    // Pasted without a handler for duplicate names. The desk must still not take the lamp's type
    // A, which is 0.5 wide.
    const FamilyInstance* pasted = pasteInto(&target, place("Desk:A"));
    ASSERT_TRUE(pasted);
    EXPECT_NEAR(sizeOf(pasted).x, 2, 1e-9);
    EXPECT_EQ(pasted->getCategoryId(), OST_Furniture);
    EXPECT_EQ(findTypes(target).size(), 2u) << "under a name of its own";
    expectSound(target, "beside a lamp");
}

TEST_F(PastedFamiliesTest, RefusedPasteReportsAReason) {
    Desk desk;
    desk.addSize("A", 2);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* instance = place("Desk:A");
    ADocument target;
    World::changeIn(&target, [&] { initStyleSettings(&target, UnitSystem::Metric); });  // it has no levels
    // Taken after the styles are set up, since those stay when the paste is refused.
    const std::string before = RandomEdits::textOf(target);
    ASSERT_EQ(copyToClipboard(&project, nullptr, {instance->getId()}), Err_Success);
    World::changeIn(&target, [&] { EXPECT_NE(pasteFromClipboard(&target, nullptr, PasteOptions()), Err_Success); });
    // The reason must mention the level, so that the user learns what the target lacks.
    EXPECT_NE(takeMessages(target).find("level"), std::string::npos);
    EXPECT_TRUE(RandomEdits::textOf(target) == before);
}

// Copies types without components, as when project standards are transferred.
TEST_F(PastedFamiliesTest, TypesCanBeTransferredAsProjectStandards) {
    for (const ElementId category : {OST_Furniture, OST_Doors, OST_Windows, OST_StructuralFraming}) {
        FamilyDraft draft(category);
        draft.change([&] { draft.addLength("Width", 2); });
        draft.addType("A");
        ASSERT_EQ(load(draft, "Any"), Err_Success);
        ADocument target;
        furnish(&target);
        // The type itself is copied here and no component of it. Copying and pasting must name the
        // same kind of clipboard.
        ASSERT_EQ(
            copyToClipboard(&project, nullptr, {findType("Any:A")->getId()}, nullptr, ClipboardType::TransferStandards),
            Err_Success);
        World::changeIn(&target, [&] {
            EXPECT_EQ(pasteFromClipboard(&target, nullptr, PasteOptions(), nullptr, ClipboardType::TransferStandards),
                      Err_Success)
                << category.getInt();
        });
        EXPECT_TRUE(findType(target, "Any:A")) << category.getInt();
        expectSound(target, "standards");
        // Takes back the latest change in the project before the next category loads its own
        // family under the same name.
        project.getTransactions().undo();
    }
}

TEST_F(PastedFamiliesTest, PastedComponentsBringTheirMaterials) {
    Desk desk;
    desk.change([&] {
        Owner<ParamDef> finish(new ParamDefMaterialBrowse);
        finish->setName_("Finish");
        const ElementId id = desk.family->createParam(std::move(finish), ElementId());
        // As an instance parameter, the finish is stored on each component. The material must then
        // be found through the component and not through its type.
        desk.family->getDefaultParamsForWrite()->setInstanceParam(id, true);
    });
    desk.addSize("A", 2);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    ElementId oak;
    change([&] { oak = project.addElement(new MaterialElem(&project, "Oak")); });
    FamilyInstance* instance = place("Desk:A");
    ASSERT_EQ(set(instance, "Finish", oak), Err_Success);
    ADocument target;
    furnish(&target);
    for (int i = 0; i < 2; ++i) {
        const FamilyInstance* pasted = pasteInto(&target, instance);
        ASSERT_TRUE(pasted);
        const std::vector<ElementId> materials = target.getElementTable().getIds(MaterialElem::s_GetARunTimeClass());
        ASSERT_EQ(materials.size(), 1u);
        // The value must be the id of the material in the target. The id that oak has in the
        // project means nothing there.
        EXPECT_EQ(pasted->getParameterValue(paramOf(pasted, "Finish"))->asElementId(), materials[0]);
    }
}

// The knobs are in the cabinet's separate document. Each project has different references to them.
TEST_F(PastedFamiliesTest, PastedCabinetsKeepTheirChosenKnobs) {
    for (const bool isChosenForEach : {true, false}) {
        SCOPED_TRACE(isChosenForEach ? "chosen for each" : "chosen by type");
        const char* name = isChosenForEach ? "Cabinet" : "Cupboard";
        Cabinet cabinet(*this, isChosenForEach, false);
        ADocument target;
        furnish(&target);
        Desk other;
        other.addSize("A", 2);
        ASSERT_EQ(load(&target, other.doc, "Desk"), Err_Success);
        // The target gets the cabinet before size C exists, the project only afterwards. Pasting
        // therefore has to bring a type that the target's version lacks.
        ASSERT_EQ(load(&target, cabinet.doc, name), Err_Success);
        cabinet.addSize("C", 2);
        ASSERT_EQ(load(cabinet, name), Err_Success);
        FamilyInstance* instance = place((std::string(name) + ":C").c_str());
        // The knob is chosen on the component or on its type, depending on the cabinet. The cast
        // gives both branches the same pointer type.
        Element* chooser = isChosenForEach ? static_cast<Element*>(instance) : instance->getSymbol();
        // The name alone is not enough, because by the second pass the project also has the first
        // cabinet with its own references. The family id picks the right one.
        for (const ElementId id : project.getElementTable().getIds(NestedFamilyTypeReference::s_GetARunTimeClass()))
            if (const auto* knob = project.getElementAs<NestedFamilyTypeReference>(id);
                knob->getSymName() == "L" && knob->getFamilyId() == instance->getFamInstFamilyId()) {
                ASSERT_EQ(set(chooser, "Part", id), Err_Success);
            }
        // The original must already have the full volume of 8.1. A different volume after pasting
        // is then the fault of the paste.
        ASSERT_NEAR(Drawing::volumeOfAll(instance), 6 + 2.1, 1e-9);
        EXPECT_NEAR(Drawing::volumeOfAll(pasteInto(&target, instance)), 6 + 2.1, 1e-9);
    }
}

// The target project has newer knobs, either on their own or nested in a drawer.
TEST_F(PastedFamiliesTest, PastedCabinetUsesKnobsOfTheTargetProject) {
    Cabinet cabinet(*this, true);
    ASSERT_EQ(load(cabinet, "Cabinet"), Err_Success);
    const FamilyInstance* instance = place("Cabinet:A");
    for (const bool isInDrawer : {false, true}) {
        SCOPED_TRACE(isInDrawer ? "within a drawer" : "alone");
        ADocument target;
        furnish(&target);
        Desk knob(1), drawer;
        knob.change([&] { knob.family->setShared(true); });
        // These widths mark the target's knobs. Finding 0.9 and 1.1 inside the pasted cabinet
        // later shows that it took over the target's versions.
        knob.addSize("K", 0.9);
        knob.addSize("L", 1.1);
        // The knob goes either straight into the target or into the drawer, which then carries it
        // there. As a shared family it must be found in the target both ways.
        ASSERT_EQ(load(isInDrawer ? &drawer.doc : &target, knob.doc, "Knob"), Err_Success);
        if (isInDrawer) {
            drawer.nest(findType(drawer.doc, "Knob:K"));
            drawer.addSize("D", 2);
            ASSERT_EQ(load(&target, drawer.doc, "Drawer"), Err_Success);
        }
        FamilyInstance* pasted = pasteInto(&target, instance);
        ASSERT_TRUE(pasted);
        // Takes the pasted cabinet's family out as a document, to see which knobs are nested in it
        // and not just which ones the project has.
        const Owner<ADocument> saved = takeOut(&target, pasted->getFamInstFamilyId());
        EXPECT_EQ(read(findType(*saved, "Knob:K"), "Width"), 0.9);
        EXPECT_EQ(read(findType(*saved, "Knob:L"), "Width"), 1.1);

        // Choosing the other knob must exchange the nested component. Exactly one part may remain,
        // and it has to be 1.1 wide.
        ASSERT_EQ(set(pasted, "Part", findType(target, "Knob:L")->getId()), Err_Success);
        Arr<ElementId> parts;
        pasted->getSubComponentIds(&parts);
        ASSERT_EQ(parts.size(), 1);
        EXPECT_NEAR(sizeOf(target.getElementAs<FamilyInstance>(parts[0])).x, 1.1, 1e-9);
        expectSound(target, "with another knob");
    }
}
