// Schedules list the elements of a building.
#include "Annora/ScheduleInstance.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kitwise/Assembly.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"
#include "Zonara/RoomElem.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

#include <functional>

namespace {

// Builds small projects and checks the text that schedules show for them, both when a schedule is
// new and after later edits to its elements, types, phases, options or levels. The fixture loads
// two furniture families that differ on purpose: the table has a depth parameter and the chair has
// none. A typical test places elements, fills a ScheduleSchema with a category and columns, turns
// it into a view with schedule(), edits the document inside change() and reads the cells again
// through rowsOf(). No test asks a schedule to update itself, so stale rows show up as wrong text.
// Expected cells are mostly formatted with the units of the document, because the comparison is
// between strings.
struct ScheduleTest : FurnishedProject {
    using Rows = Arr<Arr<AString>>;
    // Id of the table family's own "Depth" parameter. It is known only once the family is built,
    // so the constructor's callback stores it here for tests that add it as a column.
    ElementId depth;
    FamilySymbol *table = nullptr, *chair = nullptr;

    ScheduleTest() {
        // The callback fills the family while it is being made. It captures by reference, which is
        // how the new parameter's id gets out into depth.
        table = addFamily("Table", OST_Furniture, [&](Family* family) {
            Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length));
            definition->setName_("Depth");
            depth = family->createParam(std::move(definition), 4.0);
            family->addUserParam(FURNITURE_WIDTH, 2.0);
            // The block measures 2 by 4, like the width and depth parameters, but tests that
            // calculate areas use the parameters. Changing the block alone would not change those
            // cells.
            addBlock({-1, -2, 0}, {1, 2, 2.5});
        });
        // The chair must stay without a "Depth" parameter: the first test relies on it to get an
        // empty cell in a calculated column.
        chair = addFamily("Chair", OST_Furniture, [&](Family* family) {
            family->addUserParam(FURNITURE_WIDTH, 1.0);
            addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1.5});
        });
    }
    // Adds the schedule in a change of its own, so the view is complete when this returns. Code
    // that is already inside a change calls addSchedule() directly instead.
    DBViewSchedule* schedule(const ScheduleSchema& schema) {
        DBViewSchedule* made = nullptr;
        change([&] { made = addSchedule(schema); });
        return made;
    }
    // Finds the schedule by its id in the given document instead of reading through the pointer.
    // The same check can then run on another document, such as the reopened one in the room test,
    // where the pointer would still lead to the original view.
    static Rows rowsOf(const ADocument& in, const DBViewSchedule* schedule) {
        return in.getElementAs<DBViewSchedule>(schedule->getId())->getScheduleData().getRows();
    }
    // Formats with the document's own units, so that expected cells agree with the schedule's
    // whatever those units are.
    AString area(double value) const { return doc.getAUnits_()->format(UnitType::Area, value); }
};

TEST_F(ScheduleTest, AScheduleListsComponentsWithValuesAndFormulas) {
    // The order matters: the table comes first and so is expected in row 0, and the chairs follow
    // from row 1. ids[1] is the chair that is deleted further down.
    const Arr<ElementId> ids{place(table, {10, 5, 0})->getId(), place(chair, {12, 4, 0})->getId(),
                             place(chair, {12, 6, 0})->getId()};
    ScheduleSchema furniture("Furniture");
    furniture.setCategoryId(OST_Furniture);
    // The heading differs from the parameter's name, "Width". The formulas below use both, which
    // shows that a column can be referred to by either.
    furniture.addField(&doc, FURNITURE_WIDTH, "Wide");
    furniture.addField(&doc, depth);
    StdMessage reason;
    // Fails because no column is called "Height", although "Width" is found. A refused formula
    // must leave no column behind: the cells below are read at index 2, directly after the width
    // and the depth.
    EXPECT_FALSE(furniture.addFormula(&doc, "Area", "Width * Height", UnitType::Area, &reason));
    EXPECT_EQ(reason.getText(), "This schedule has no column named \"Height\".");
    // The sum of two lengths is a length, so it cannot fill a column of areas. The product on the
    // next line can.
    EXPECT_FALSE(furniture.addFormula(&doc, "Area", "Width + Depth", UnitType::Area));
    ASSERT_TRUE(furniture.addFormula(&doc, "Area", "Width * Depth", UnitType::Area));
    EXPECT_TRUE(furniture.addFormula(&doc, "Half", "Wide / 2", UnitType::Length)) << "by its heading";
    const DBViewSchedule* list = schedule(furniture);
    ASSERT_EQ(rowsOf(doc, list).size(), 3);

    // The check runs with the flag both true and false. The change is in force again afterwards,
    // since the next block counts 9 rows as its unchanged state.
    changeAndBack(
        [&] {
            // The three pieces are copied as one assembly. Two copies add 2 * 3 rows to the first
            // 3, which makes 9.
            const Assembly* dining = Assembly::create(&doc, ids);
            for (const double way : {10, 20}) {
                kvo::Map<ElementId, ElementId> copies;
                EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {dining->getId()}, &copies), Err_Success);
                // Moves each copy away from the original, by 10 and then by 20, so that the pieces
                // don't coincide.
                transformElements(&doc, {copies.at(dining->getId())}, Trf::translation({way, 0, 0}));
            }
        },
        [&](const ADocument& in, bool areThree) {
            const Rows rows = rowsOf(in, list);
            ASSERT_EQ(rows.size(), areThree ? 9 : 3);
            // Width 2 times depth 4 gives 8. The factors are the table's parameters.
            EXPECT_EQ(rows[0][2], area(8));
            EXPECT_EQ(rows[1][2], "") << "chairs have no depth";
        });
    changeAndBack(
        [&] {
            const DoubleParameterValue wider(3);
            // Set on the type, so the placed table follows: 3 * 4 gives 12. Deleting one chair in
            // the same change takes the count from 9 to 8.
            EXPECT_EQ(table->setParameterValue(FURNITURE_WIDTH, &wider), Err_Success);
            doc.deleteElementsAndChildren(kvo::Set<ElementId>{ids[1]});
        },
        [&](const ADocument& in, bool isChanged) {
            EXPECT_EQ(rowsOf(in, list).size(), isChanged ? 8 : 9);
            EXPECT_EQ(rowsOf(in, list)[0][2], area(isChanged ? 12 : 8));
        });
}

TEST_F(ScheduleTest, AColumnFollowsTheValuesItIsCalculatedFrom) {
    FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3)); });
    placeIn(window, {3, 0, 1}, wall);
    // Writes to the window's type in a separate change each time, so the schedule has to pick up
    // every value on its own.
    const auto write = [&](ElementId param, const ParamStorage& value) {
        change([&] { EXPECT_EQ(window->setParameterValue(param, ParameterValue::create(value).get()), Err_Success); });
    };
    // The type needs a construction before its resistance is shown. Clearing this value at the end
    // of the block empties the cell, even though the coefficient is still set.
    write(ANALYTIC_CONSTRUCTION_GBXML_TYPEID, AString("G2"));
    write(ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, 2.0);
    ScheduleSchema windows("Windows");
    windows.setCategoryId(OST_Windows);
    // The column shows a value that the test never writes. It is the reciprocal of the
    // coefficient: 2 gives 0.5, and 4 gives 0.25.
    windows.addField(&doc, ANALYTICAL_THERMAL_RESISTANCE);
    const DBViewSchedule* list = schedule(windows);
    ASSERT_EQ(rowsOf(doc, list).size(), 1);
    const AString before = rowsOf(doc, list)[0][0];
    // Looks for the digits only, since the formatted cell may also hold a unit or further
    // decimals.
    EXPECT_TRUE(before.contains("0.5")) << before.c_str();
    write(ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, 4.0);
    EXPECT_TRUE(rowsOf(doc, list)[0][0].contains("0.25")) << rowsOf(doc, list)[0][0].c_str();
    write(ANALYTIC_CONSTRUCTION_GBXML_TYPEID, AString());
    EXPECT_EQ(rowsOf(doc, list)[0][0], "") << "no construction";

    const auto load = [&](const char* code) {  // provided by a new version of the family
        change([&] {
            // A temporary family that only carries the code. Its classification is copied to the
            // family that the window's type belongs to, so the type itself is not written to.
            Family version(&doc);
            version.addParamAString(OMNICLASS_CODE, code);
            copyClassificationParams(doc.getElementAs<Family>(window->getSymbolFamilyId()), &version);
        });
    };
    load("23.30");
    ScheduleSchema codes("Codes");
    codes.setCategoryId(OST_Windows);
    codes.addField(&doc, OMNICLASS_CODE);
    // The variable now points to the second schedule, and the checks below no longer concern the
    // resistance.
    list = schedule(codes);
    EXPECT_EQ(rowsOf(doc, list)[0][0], "23.30") << "that of the family";
    load("23.40");
    EXPECT_EQ(rowsOf(doc, list)[0][0], "23.40");
}

TEST_F(ScheduleTest, WallAreasExcludeWindows) {
    FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    VWall* wall = nullptr;
    const Floor* slab = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.5);
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers);
        slab = addSlab({0, 0, 0}, {8, 6, 0}, layers, floor);
    });
    // Makes the same two columns for either category: area at index 0 and volume at index 1.
    const auto list = [&](ElementId category) {
        ScheduleSchema schema("Areas");
        schema.setCategoryId(category);
        schema.addField(&doc, HOST_AREA_COMPUTED);
        schema.addField(&doc, HOST_VOLUME_COMPUTED);
        return schedule(schema);
    };
    DBViewSchedule *walls = list(OST_Walls), *floors = list(OST_Floors);
    // Uses the wall's actual height, so the expected areas hold whatever height addWall() gives by
    // default.
    const double whole = 10 * wall->getHeight();
    // The slab is 8 by 6, hence 48. It shares its layers with the wall but has no opening.
    EXPECT_EQ(rowsOf(doc, floors)[0][0], area(48));
    EXPECT_EQ(rowsOf(doc, walls)[0][0], area(whole));
    FamilyInstance* placed = placeIn(window, {3, 0, 1}, wall);
    // The window's block is 1 wide and 1 high, so it takes 1 from the area of the wall. The volume
    // loses that area times the thickness of 0.5.
    EXPECT_EQ(rowsOf(doc, walls)[0][0], area(whole - 1));
    EXPECT_EQ(rowsOf(doc, walls)[0][1], doc.getAUnits_()->format(UnitType::Volume, 0.5 * (whole - 1)));
    ElementId later;
    change([&] {
        // Fixes the schedule to "Now" before "Later" is added. The window still counts in "Now",
        // as the next check shows.
        walls->setViewPhaseId(addPhase(&doc, "Now"));
        later = addPhase(&doc, "Later");
    });
    EXPECT_EQ(rowsOf(doc, walls)[0][0], area(whole - 1));
    // The window now appears only after the schedule's phase, so the wall is listed without a
    // hole. Showing the later phase brings the hole back, with no change to the wall or the
    // window.
    change([&] { placed->setPhaseCreated_(later); });
    EXPECT_EQ(rowsOf(doc, walls)[0][0], area(whole));
    change([&] { walls->setViewPhaseId(later); });
    EXPECT_EQ(rowsOf(doc, walls)[0][0], area(whole - 1));
}

TEST_F(ScheduleTest, WallVolumesExcludeNewOpenings) {
    DBViewSchedule* walls = nullptr;
    VWall* wall = nullptr;
    // Reads walls when it is called, so it can be defined before the schedule exists. It must not
    // be called until the change below has set that pointer.
    const auto expectVolume = [&](double volume) {
        EXPECT_EQ(rowsOf(doc, walls)[0][0], doc.getAUnits_()->format(UnitType::Volume, volume));
    };
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5));
        // This opening is made in the same change as the wall and the schedule, while the second
        // one is cut when the schedule already has its rows. Both must be deducted.
        createWallOpening(wall, {2, 0, 1}, {3, 0, 2});
        ScheduleSchema schema("Volumes");
        schema.setCategoryId(OST_Walls);
        schema.addField(&doc, HOST_VOLUME_COMPUTED);
        walls = addSchedule(schema);
    });
    // The wall's face is 30, which is 10 long and 3 high, and each opening takes 1 * 1. With a
    // thickness of 0.5 the volume is 14.5, and then 14 after the second opening.
    expectVolume(0.5 * (30 - 1));
    change([&] { createWallOpening(wall, {6, 0, 1}, {7, 0, 2}); });
    expectVolume(0.5 * (30 - 2));
}

// A window is demolished, and later moved to a design option. Its infill belongs to the storey of the wall.
TEST_F(ScheduleTest, InfillsAreListedOnTheStoreyOfTheirWall) {
    FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    ElementId later;
    Level* upper = nullptr;
    VWall* wall = nullptr;
    change([&] {
        addPhase(&doc, "Now");
        // The second level is added at height 0, where the wall begins. Moving the wall to it must
        // change the listed storey but not the volumes.
        upper = addLevel(0);
        upper->setDatumName("Upper");
        floor->setDatumName("Lower");
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5));
    });
    FamilyInstance* placed = placeIn(window, {3, 0, 1}, wall);
    ScheduleSchema schema("Walls");
    schema.setCategoryId(OST_Walls);
    schema.addField(&doc, SCHEDULE_LEVEL_PARAM);
    schema.addField(&doc, HOST_VOLUME_COMPUTED);
    DBViewSchedule* walls = schedule(schema);
    change([&] {
        later = addPhase(&doc, "Later");
        // With the window demolished in the phase shown, its hole is filled and the infill gets a
        // row of its own, below that of the wall.
        placed->setPhaseDemolished_(later);
        walls->setViewPhaseId(later);
    });
    const auto volume = [&](double value) { return doc.getAUnits_()->format(UnitType::Volume, value); };
    const auto expectOn = [&](const char* storey) {
        // The wall keeps 0.5 * (30 - 1) = 14.5, and the infill is 0.5 * 1 = 0.5. Whole rows are
        // compared, so an infill left on the old storey fails the test, as does an extra row.
        EXPECT_EQ(rowsOf(doc, walls), (Rows{Arr<AString>{storey, volume(14.5)}, Arr<AString>{storey, volume(0.5)}}));
    };
    expectOn("Lower");
    // Three ways for the storey to change are tried: here the level is renamed, and next the wall
    // gets another level. The infill has to follow its wall both times.
    change([&] { floor->setDatumName("Ground"); });
    expectOn("Ground");
    change([&] { EXPECT_EQ(wall->setAssocLevelIdIfSupported(upper->getId()), Err_Success); });
    expectOn("Upper");
    change([&] {
        auto* set = draw(new DesignOptionSet(&doc, "Windows"));
        set->addOption("None");
        // The window goes into the second option, which isn't the primary one, so the schedule no
        // longer counts it. The wall then has neither hole nor infill: 14.5 + 0.5 = 15 in a single
        // row.
        placed->setDesignOptionId(set->addOption("One")->getId());
    });
    EXPECT_EQ(rowsOf(doc, walls), (Rows{Arr<AString>{"Upper", volume(15)}}));
}

// The new window replaces the old one, so there is no infill. A pillar has its full size where its wall was demolished.
TEST_F(ScheduleTest, ListedVolumesMatchTheSchedulesPhase) {
    FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    // The pillar is 1 by 1 by 3 and so has a volume of 3. It stands on the line of the wall, which
    // is 0.5 thick and takes up half of it, leaving 1.5.
    const FamilySymbol* type = addFamily("Pillar", OST_Columns, [&](Family*) {
        addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 3});
    });
    ElementId phases[3];
    VWall* wall = nullptr;
    change([&] {
        phases[0] = addPhase(&doc, "Old");
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5));
    });
    // Placed before the phase "New" exists, so it belongs to the old state. Its replacement is
    // placed later at the same point.
    FamilyInstance* former = placeIn(window, {3, 0, 1}, wall);
    change([&] { Drawing::place(type, {8, 0, 0}); });
    DBViewSchedule* lists[2] = {};
    for (const int i : {0, 1}) {
        ScheduleSchema schema("Sizes");
        schema.setCategoryId(i ? OST_Columns : OST_Walls);
        schema.addField(&doc, HOST_VOLUME_COMPUTED);
        lists[i] = schedule(schema);
    }
    // Switches both schedules to the phase first, then compares all their rows. An empty list for
    // the walls means that no wall may be listed at all.
    const auto expectIn = [&](int phase, const std::vector<double>& ofWalls, double ofPillar) {
        change([&] {
            for (DBViewSchedule* list : lists)
                list->setViewPhaseId(phases[phase]);
        });
        Rows expected;
        for (const double volume : ofWalls)
            expected.append(Arr<AString>{doc.getAUnits_()->format(UnitType::Volume, volume)});
        EXPECT_EQ(rowsOf(doc, lists[0]), expected) << phase;
        EXPECT_EQ(rowsOf(doc, lists[1]), Rows{Arr<AString>{doc.getAUnits_()->format(UnitType::Volume, ofPillar)}});
    };
    // The pillar takes nothing from the wall: 0.5 * (30 - 1) is 14.5, where the 1 is the window.
    // The overlap is deducted from the pillar instead.
    expectIn(0, {14.5}, 1.5);
    change([&] {
        phases[1] = addPhase(&doc, "New");
        former->setPhaseDemolished_(phases[1]);
    });
    // Until there is a new window, the hole of the demolished one is filled, which adds a row of
    // 0.5.
    expectIn(1, {14.5, 0.5}, 1.5);
    placeIn(window, {3, 0, 1}, wall);
    expectIn(1, {14.5}, 1.5);
    // Goes back to the old phase to show that the new window has not altered it. There the former
    // window still makes the hole.
    expectIn(0, {14.5}, 1.5);
    change([&] {
        phases[2] = addPhase(&doc, "Last");
        wall->setPhaseDemolished_(phases[2]);
    });
    // The wall is gone in this phase, along with its rows, so nothing cuts the pillar any more and
    // it has its full 3. The next line checks that the phase before still has the wall.
    expectIn(2, {}, 3);
    expectIn(1, {14.5}, 1.5);
}

TEST_F(ScheduleTest, AScheduleOnASheetGrowsWithItsRows) {
    place(chair, {12, 4, 0});
    const ElementId last = place(chair, {12, 6, 0})->getId();
    ScheduleSchema chairs("Chairs");
    chairs.setCategoryId(OST_Furniture);
    chairs.addField(&doc, FURNITURE_WIDTH);
    const DBViewSchedule* list = schedule(chairs);
    const ScheduleInstance* shown = nullptr;
    change([&] {
        // The last argument makes this a sheet; the drafting views for notes further down are
        // created without it.
        const auto* sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
        auto* made = draw(new ScheduleInstance(&doc, list->getId(), {1, 1, 0}));
        made->setOwnerDBViewId(sheet->getId());
        shown = made;
    });
    // Asks for the box anew on each call, since the instance itself is not edited: only the
    // schedule that it shows changes.
    const auto getHeight = [&] {
        Outline box;
        EXPECT_TRUE(shown->getBBox(&box));
        return box.getMax().y - box.getMin().y;
    };
    // Two chairs are listed, yet the height is divided by four, because the title and the headings
    // take a share each. A third chair must therefore add a quarter of the first height.
    const double before = getHeight(), row = before / 4;  // excluding the title and the headings
    place(chair, {12, 8, 0});
    EXPECT_NEAR(getHeight(), before + row, 1e-9);
    change([&] { doc.deleteElementAndChildren(last); });
    EXPECT_NEAR(getHeight(), before, 1e-9);
}

TEST_F(ScheduleTest, AScheduleCanListTheNotesOfAFamily) {
    const FamilySymbol* notes[2] = {};
    for (const char* name : {"Keynote", "Warning"})
        notes[name[0] == 'W'] = addFamily(name, OST_GenericAnnotation, [&](Family* family) {
            family->setIsModel(false);
            family->addUserParam(FURNITURE_WIDTH, name[0] == 'W' ? 2.0 : 1.0);
        });
    ScheduleSchema schema("Notes");
    // Selects by family instead of category. Both families are generic annotations, so a category
    // could not tell them apart.
    schema.setNoteFamilyId(notes[0]->getSymbolFamilyId());
    schema.addField(&doc, FURNITURE_WIDTH);
    const DBViewSchedule* list = schedule(schema);
    changeAndBack(
        [&] {
            const auto* view = draw(new DBViewDrafting(ElementId(), &doc));
            // Draws two keynotes and one warning. Two rows are expected, since the schedule is
            // still tied to the keynotes.
            for (const FamilySymbol* type : {notes[0], notes[1], notes[0]}) {
                XYZ at(1, 2, 0);
                draw(FamilyInstance::create(&doc, at.data(), type->getId()))->setOwnerDBView(view);
            }
        },
        [&](const ADocument& in, bool areDrawn) { EXPECT_EQ(rowsOf(in, list).size(), areDrawn ? 2 : 0); });
    change([&] {
        // Redirects the schedule from the first family to the second. The notes stay where they
        // are, so the count goes from two keynotes to one warning.
        DBViewSchedule::updateAllNoteblocksOnFamilyReloaded_(&doc, notes[0]->getSymbolFamilyId(),
                                                             notes[1]->getSymbolFamilyId());
    });
    EXPECT_EQ(rowsOf(doc, list).size(), 1);
}

TEST_F(ScheduleTest, CopiedNotesAreListedAtOnce) {
    const FamilySymbol* type =
        addFamily("Keynote", OST_GenericAnnotation, [&](Family* family) { family->setIsModel(false); });
    ScheduleSchema schema("Notes");
    schema.setNoteFamilyId(type->getSymbolFamilyId());
    schema.addField(&doc, SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM);
    const DBViewSchedule* list = schedule(schema);
    const Element* note = nullptr;
    change([&] { note = Drawing::place(type, {1, 2, 0}, draw(new DBViewDrafting(ElementId(), &doc))); });
    ASSERT_EQ(rowsOf(doc, list).size(), 1);
    // The copy is made by the document's own copying and not by placing a new note. Its row must
    // be there as soon as the change ends.
    change([&] { copyElementsInPlace(&doc, nullptr, {note->getId()}, nullptr); });
    EXPECT_EQ(rowsOf(doc, list).size(), 2);
}

// A window of the upper storey in a wall that begins on the lower one.
TEST_F(ScheduleTest, AComponentIsListedWithItsNewLevelWhenItsOwnIsDeleted) {
    const FamilySymbol* windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    const VWall* wall = nullptr;
    Level* upper = nullptr;
    change([&] {
        floor->setDatumName("Lower");
        upper = addLevel(3);
        upper->setDatumName("Upper");
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3), 6);
    });
    FamilyInstance* window = placeIn(windows, {4, 0, 0}, wall);
    const ElementIdParameterValue level(upper->getId());
    // Placing the window in the wall does not put it on the upper storey by itself here; the level
    // is set explicitly, and the first check confirms it.
    change([&] { EXPECT_EQ(window->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
    ScheduleSchema schema("Windows");
    schema.setCategoryId(OST_Windows);
    schema.addField(&doc, SCHEDULE_LEVEL_PARAM);
    const DBViewSchedule* list = schedule(schema);
    EXPECT_EQ(rowsOf(doc, list)[0][0], "Upper");
    // Deletes the level but not the window, which must keep its row and fall back to the storey
    // below.
    change([&] { doc.deleteElementAndChildren(upper->getId()); });
    EXPECT_EQ(rowsOf(doc, list)[0][0], "Lower");
}

// Each family has its own parameter for the width, and the category has another.
TEST_F(ScheduleTest, AColumnCombinesFamilyParametersWithTheSameName) {
    FamilySymbol* shelves[2] = {};
    for (const int i : {0, 1})
        shelves[i] = addFamily(i ? "High shelf" : "Low shelf", OST_SpecialityEquipment, [&](Family* family) {
            Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length));
            definition->setName_("Width");
            // Each family creates its own definition, so the two "Width" parameters are separate
            // although they share a name. The values differ, 2 and 3, so that a mix-up would show.
            family->createParam(std::move(definition), 2.0 + i);
            Owner<ParamDef> number(new ParamDefInt);
            number->setName_("Boards");
            family->createParam(std::move(number), 3 + i);
            addBlock({0, 0, 0}, {1, 1, 1});
        });
    for (const FamilySymbol* shelf : shelves)
        place(shelf, {5, 5, 0});
    const auto length = [&](double value) { return doc.getAUnits_()->format(UnitType::Length, value); };
    ScheduleSchema list("Shelves");
    list.setCategoryId(OST_SpecialityEquipment);
    list.addField(&doc, FAMILY_WIDTH_PARAM);
    // Added by name, this gives one column for both families, and each row takes the value from
    // its own family. A name that neither family has, such as "Breadth", is refused.
    EXPECT_TRUE(list.addField(&doc, "Width"));
    EXPECT_TRUE(list.addField(&doc, "Boards"));
    EXPECT_FALSE(list.addField(&doc, "Breadth"));
    // The first two columns agree in each row: the category's width and the family's own "Width"
    // both give 2 for the low shelf and 3 for the high one.
    EXPECT_EQ(rowsOf(doc, schedule(list)),
              (Rows{Arr<AString>{length(2), length(2), "3"}, Arr<AString>{length(3), length(3), "4"}}));
}

// This must work whichever family was loaded first, and whatever happens to it.
TEST_F(ScheduleTest, AColumnRemainsWhenOneFamilyDropsItsParameter) {
    const char* const names[] = {"Bench", "Counter", "High counter"};
    Family* families[3] = {};
    for (const int i : {0, 1, 2}) {
        // The bench is furniture and is loaded first. It has a "Reach" of its own but must not be
        // listed, as the schedule is for casework: only 3 and 4 are expected, not its 2.
        const FamilySymbol* type = addFamily(names[i], i ? OST_Casework : OST_Furniture, [&](Family* family) {
            Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length));
            definition->setName_("Reach");
            family->createParam(std::move(definition), 2.0 + i);
            addBlock({0, 0, 0}, {1, 1, 1});
        });
        families[i] = doc.getElementAs<Family>(type->getSymbolFamily()->getId());
        place(type, {5, 5, 0});
    }
    ScheduleSchema list("Counters");
    list.setCategoryId(OST_Casework);
    EXPECT_TRUE(list.addField(&doc, "Reach"));
    const DBViewSchedule* counters = schedule(list);
    // Returns a complete row with one cell, so the expected rows can be written as a plain list of
    // lengths.
    const auto length = [&](double value) { return Arr<AString>{doc.getAUnits_()->format(UnitType::Length, value)}; };
    const auto rename = [&](Family* family) {
        change([&] {
            EXPECT_EQ(family->renameParam(family->getDefaultParams()->lookup_(&doc, "Reach"), "Length"), Err_Success);
        });
    };
    // The bench is not listed, but its parameter has the name by which the column was added.
    // Losing it must not affect the counters.
    rename(families[0]);
    EXPECT_EQ(rowsOf(doc, counters), (Rows{length(3), length(4)})) << "a bench";
    rename(families[1]);
    // The renamed parameter still supplies the first counter's 3, so the column doesn't depend on
    // the name staying the same.
    EXPECT_EQ(rowsOf(doc, counters), (Rows{length(3), length(4)})) << "the first counter";
    // Gives the first counter its "Reach" back, so that the deletions below are tested separately
    // from the renaming.
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { doc.deleteElementAndChildren(families[0]->getId()); });
    EXPECT_EQ(rowsOf(doc, counters), (Rows{length(3), length(4)})) << "without the bench";
    // Deleting the family takes its placed counter along, which leaves the row of the high
    // counter. The column must outlive the family it may have been found in.
    change([&] { doc.deleteElementAndChildren(families[1]->getId()); });
    EXPECT_EQ(rowsOf(doc, counters), (Rows{length(4)})) << "without the first counter";
}

// A mirrored instance has a slave. Each family has its own parameter for the width.
TEST_F(DrawingOffice, AScheduleFollowsTheTypeOfAMirroredShelf) {
    FamilySymbol* shelves[2] = {};
    for (const int i : {0, 1})
        shelves[i] = load(i ? "High shelf" : "Low shelf", OST_Furniture, [](FamilyAuthor& author) {
            author.addBlock({0, 0, 0}, {1000, 300, 2000});
            author.addParameter("Width", 3);
        });
    // Places the shelf of the family that was loaded second, so a column tied to the first
    // family's "Width" would not find its value.
    const FamilyInstance* placed = place(shelves[1], {2000, 2000, 0});
    const DBViewSchedule* list = nullptr;
    change([&] {
        ScheduleSchema schema("Shelves");
        schema.setCategoryId(OST_Furniture);
        EXPECT_TRUE(schema.addField(&doc, "Width"));
        list = addSchedule(schema);
        // Mirrors in the same change that adds the schedule. The new width is set in a later one,
        // when the rows already exist.
        mirrorElements(&doc, {placed->getId()}, Plane({1, 0, 0}, {9, 0, 0}));
    });
    change([&] {
        const DoubleParameterValue width(2000 * kMm);
        EXPECT_EQ(shelves[1]->setParameterValue(findParameter(shelves[1], "Width"), &width), Err_Success);
    });
    EXPECT_EQ(list->getScheduleData().getRow(0)[0], "2000 mm");
}

TEST_F(ScheduleTest, AScheduleListsTheContentOfItsVisibleOption) {
    FamilyInstance* chairs[] = {place(chair, {1, 1, 0}), place(chair, {3, 1, 0}), place(chair, {5, 1, 0})};
    ScheduleSchema schema("Furniture");
    schema.setCategoryId(OST_Furniture);
    schema.addField(&doc, FURNITURE_WIDTH);
    const DBViewSchedule* list = schedule(schema);
    DesignOptionSet* seats = nullptr;
    const DesignOption *few = nullptr, *many = nullptr;
    change([&] {
        seats = draw(new DesignOptionSet(&doc, "Seats"));
        few = seats->addOption("Few");
        many = seats->addOption("Many");
    });
    change([&] {
        // One chair stays outside the options and is listed throughout. The other two are in
        // "Many", which isn't primary yet, so the first count is 1.
        for (FamilyInstance* one : {chairs[1], chairs[2]})
            one->setDesignOptionId(many->getId());
    });
    EXPECT_EQ(list->getListedIds(), Arr<ElementId>{chairs[0]->getId()});
    // With "Many" as the primary option, its two chairs join the one outside: 1 + 2 = 3.
    change([&] { seats->setPrimaryOption(many); });
    EXPECT_EQ(list->getListedIds().size(), 3);
    // The schedule's own choice of option outweighs the primary one. "Few" is empty, so only the
    // chair outside the options is left.
    change([&] { showOption(doc.getElementAs<DBView>(list->getId()), few->getId()); });
    EXPECT_EQ(list->getListedIds().size(), 1);
}

TEST_F(ScheduleTest, CopiesInTheSamePlaceAreListed) {
    const ElementId id = place(chair, {12, 4, 0})->getId();
    ScheduleSchema furniture("Furniture");
    furniture.setCategoryId(OST_Furniture);
    furniture.addField(&doc, FURNITURE_WIDTH);
    const DBViewSchedule* list = schedule(furniture);
    changeAndBack(
        [&] {
            EXPECT_EQ(copyToClipboard(&doc, nullptr, {id}), Err_Success);
            EXPECT_EQ(pasteFromClipboard(&doc, nullptr), Err_Success);
        },
        [&](const ADocument& in, bool isThere) { EXPECT_EQ(rowsOf(in, list).size(), 1 + isThere); });
    kvo::Map<ElementId, ElementId> copies;
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {id}, &copies), Err_Success); });
    EXPECT_EQ(rowsOf(doc, list).size(), 3);
}

TEST_F(ScheduleTest, ReferencedElementsAreShownByName) {
    const FamilyInstance* seat = place(chair, {1, 1, 0});
    change([&] {
        const auto* phase = draw(new ProjectPhase(&doc, "New"));
        // Drawing the phase is not enough to make it part of the project's sequence; it is also
        // appended to the list of phases.
        AllProjectPhases::getOrCreate(&doc)->appendPhase(phase->getId());
        doc.getElement(seat->getId())->setPhaseCreated_(phase->getId());
    });
    ScheduleSchema schema("Furniture");
    schema.setCategoryId(OST_Furniture);
    schema.addField(&doc, PHASE_CREATED);
    // The parameter holds an id, but the cell must show the name of the phase.
    EXPECT_EQ(rowsOf(doc, schedule(schema)), Rows{Arr<AString>{"New"}});
}

TEST_F(ScheduleTest, RoomsAreListedWithTheirAreas) {
    change([&] {
        // The first pair is spelled out so that the compiler can deduce the type of the list. The
        // rooms share the edge at 3 and are 4 deep, which gives 3 * 4 = 12 and 5 * 4 = 20.
        for (const auto& [from, to] : {std::pair(0.0, 3.0), {3.0, 8.0}})
            EXPECT_TRUE(RoomElem::create(&doc, makePolygon({{from, 0, 0}, {to, 0, 0}, {to, 4, 0}, {from, 4, 0}}), 8));
    });
    ScheduleSchema rooms("Rooms");
    rooms.setCategoryId(OST_Rooms);
    rooms.addField(&doc, HOST_AREA_COMPUTED, "Area");
    const DBViewSchedule* list = schedule(rooms);
    const Rows expected{Arr<AString>{area(12)}, Arr<AString>{area(20)}};
    EXPECT_EQ(rowsOf(doc, list), expected);
    // Looks up the same id in the reopened document, so the schedule and its rows must survive
    // saving and loading.
    EXPECT_EQ(rowsOf(*reopen(), list), expected);
}

TEST_F(ScheduleTest, WallsAreListedWithTheirTypeAndLength) {
    BasicWallType* type = nullptr;
    VWall* wall = nullptr;
    change([&] {
        type = draw(new BasicWallType(&doc, 0.5, WallFunction::Interior));
        type->setName("Brick");
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 50, 0}, {8, 50, 0}), type->getId(), floor->getId(), 9);
    });
    ScheduleSchema walls("Walls");
    walls.setCategoryId(OST_Walls);
    for (const ElementId id : {SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM, INSTANCE_LENGTH_PARAM})
        walls.addField(&doc, id);
    const DBViewSchedule* list = schedule(walls);
    const auto expect = [&](const char* name, double length) {
        const Arr<AString> row{name, doc.getAUnits_()->format(UnitType::Length, length)};
        // Looks for the row anywhere in the list, so the order of the walls doesn't matter. Both
        // cells have to match in the same row.
        EXPECT_TRUE(rowsOf(doc, list).contains(row)) << name;
    };
    expect("Brick", 8);
    // Moves the end of the wall from 8 to 9 through its curve. The listed length must follow,
    // although no parameter is written.
    change([&] { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {9, 50, 0}); });
    expect("Brick", 9);
    change([&] { type->setName("Stud"); });
    // Expects the new name together with the length from the previous step, so neither edit may
    // undo the other.
    expect("Stud", 9);
}

TEST_F(ScheduleTest, SignsAreListedWithTheirHostWall) {
    BasicWallType* type = nullptr;
    const FamilySymbol* signs = addSocketFamily();
    change([&] {
        type = draw(new BasicWallType(&doc, 0.5, WallFunction::Interior));
        type->setName("Brick");
        const VWall* wall = addWall({0, 50, 0}, {8, 50, 0}, type->getId());
        // The wall's axis is at 50 and the wall is 0.5 thick, so 49.75 is on its face.
        EXPECT_TRUE(Drawing::place(signs, {3, 49.75, 1}, wall)) << reason;
    });
    ScheduleSchema schema("Signs");
    schema.setCategoryId(OST_ElectricalFixtures);
    schema.addField(&doc, INSTANCE_FREE_HOST_PARAM);
    const DBViewSchedule* list = schedule(schema);
    EXPECT_TRUE(rowsOf(doc, list)[0][0].contains("Brick")) << rowsOf(doc, list)[0][0];
    // The change is two steps away from the sign, which refers to the wall, which in turn refers
    // to the type. The sign's row must still be renewed.
    change([&] { type->setName("Stud"); });
    EXPECT_TRUE(rowsOf(doc, list)[0][0].contains("Stud")) << rowsOf(doc, list)[0][0];
}

TEST_F(ScheduleTest, RowsFollowChangesToRoomsAndNames) {
    RoomElem* room = nullptr;
    ElementId phase;
    // Writes to whichever room the variable points to at the time, so addRoom() assigns it first.
    // Both must be called inside a change.
    const auto name = [&](const char* text) {
        const StringParameterValue value(text);
        EXPECT_EQ(room->setParameterValue(ROOM_NAME, &value), Err_Success);
    };
    const auto addRoom = [&](const char* text) {
        // The room covers 0 to 9 in both directions, so the chair at (4, 4) is inside it.
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}), 8);
        name(text);
    };
    change([&] {
        phase = addPhase(&doc, "Now");
        floor->setDatumName("Ground floor");
        addRoom("Foyer");
    });
    place(chair, {4, 4, 0});
    ScheduleSchema schema("Chairs");
    schema.setCategoryId(OST_Furniture);
    for (const ElementId id : {INSTANCE_ROOM_NAME, SCHEDULE_LEVEL_PARAM, PHASE_CREATED})
        schema.addField(&doc, id);
    const DBViewSchedule* list = schedule(schema);
    // The steps build on each other, and each row describes the state after all the work up to
    // that point. Adding or reordering a step changes what the later ones must expect.
    const struct {
        std::function<void()> work;
        Arr<AString> row;
    } steps[] = {
        {[] {}, {"Foyer", "Ground floor", "Now"}},
        {[&] { name("Minerals"); }, {"Minerals", "Ground floor", "Now"}},
        {[&] { floor->setDatumName("Parterre"); }, {"Minerals", "Parterre", "Now"}},
        {[&] { doc.getElementAs<ProjectPhase>(phase)->setName("2026"); }, {"Minerals", "Parterre", "2026"}},
        {[&] {
             // Takes the room to 20 to 29, away from the chair, whose cell becomes empty. The
             // chair itself is not touched, here or when the room returns.
             move(room, {20, 0, 0});
         },
         {"", "Parterre", "2026"}},
        {[&] {
             move(room, {-20, 0, 0});
         },
         {"Minerals", "Parterre", "2026"}},
        {[&] { doc.deleteElementAndChildren(room->getId()); }, {"", "Parterre", "2026"}},
        {[&] { addRoom("Fossils"); }, {"Fossils", "Parterre", "2026"}},
    };
    for (const auto& [work, row] : steps) {
        change(work);
        EXPECT_EQ(rowsOf(doc, list), Rows{row});
    }
}

// The kitchen was drawn before the project had phases. Later it is replaced with the hall, which is then demolished,
// too.
TEST_F(ScheduleTest, AScheduleShowsTheRoomsOfItsPhase) {
    const auto addRoom = [&](const char* text) {
        RoomElem* room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}), 8);
        const StringParameterValue name(text);
        EXPECT_EQ(room->setParameterValue(ROOM_NAME, &name), Err_Success);
        return room;
    };
    RoomElem *kitchen = nullptr, *hall = nullptr;
    change([&] { kitchen = addRoom("Kitchen"); });
    FamilyInstance* seat = place(chair, {4, 4, 0});
    ScheduleSchema schema("Chairs");
    schema.setCategoryId(OST_Furniture);
    schema.addField(&doc, INSTANCE_ROOM_NAME);
    // Both schedules have the same columns, but only the first is ever given a phase. The second
    // shows what is listed without one.
    DBViewSchedule *list = schedule(schema), *withoutPhase = schedule(schema);
    ElementId before, now, later, last;
    change([&] {
        before = addPhase(&doc, "Before");
        now = addPhase(&doc, "Now");
        // Moves the chair from 4 to 5, still inside the kitchen, after the phases have been added.
        // The room drawn before them must still be found.
        move(seat, {1, 0, 0});
    });
    EXPECT_EQ(rowsOf(doc, list), Rows{Arr<AString>{"Kitchen"}});
    change([&] {
        seat->setPhaseCreated_(before);
        hall = addRoom("Hall");
        // A new room gets the latest phase that exists, which is "Now" here because "Later" and
        // "Last" are added afterwards.
        EXPECT_EQ(hall->getCreatedPhaseId(), now);
    });
    change([&] {
        later = addPhase(&doc, "Later");
        last = addPhase(&doc, "Last");
        move(seat, {1, 0, 0});
    });
    // The argument is the name expected in the last phase. The schedule without a phase must show
    // the same one.
    const auto expectRooms = [&](const char* inLast) {
        EXPECT_EQ(rowsOf(doc, withoutPhase), Rows{Arr<AString>{inLast}});
        for (const auto& [phase, name] :
             {std::pair(before, "Kitchen"), {now, "Hall"}, {later, "Hall"}, {last, inLast}}) {
            // Copies the phase into a new variable, as lambdas cannot capture structured bindings
            // before C++20.
            change([&, shown = phase] { list->setViewPhaseId(shown); });
            EXPECT_EQ(rowsOf(doc, list), Rows{Arr<AString>{name}});
        }
    };
    // Neither room is demolished yet, so from "Now" on both cover the chair, and the newer hall is
    // the one listed. "Before" shows the kitchen, as the hall does not exist there.
    expectRooms("Hall");
    change([&] {
        kitchen->setPhaseDemolished_(now);
        hall->setPhaseDemolished_(last);
    });
    // The hall is gone only in the last phase, where the cell is now empty. The earlier phases
    // must list the same rooms as before.
    expectRooms("");
}

// Only the rows affected by a change are updated.
TEST_F(ScheduleTest, AnUpdatedScheduleMatchesANewOne) {
    for (const FamilySymbol* type : {table, chair, chair})
        place(type, {4, 4, 0});
    // Stands at 24, outside the room at 0 to 9 but inside it once the room has moved by 20. The
    // moves below depend on this distance.
    FamilyInstance* farTable = place(table, {24, 4, 0});
    RoomElem* room = nullptr;
    ScheduleSchema schema("Furniture");
    schema.setCategoryId(OST_Furniture);
    for (const ElementId id : {SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM, FURNITURE_WIDTH, SCHEDULE_LEVEL_PARAM,
                               INSTANCE_ROOM_NUMBER, INSTANCE_OFFSET_POS_PARAM})
        schema.addField(&doc, id);
    ASSERT_TRUE(schema.addFormula(&doc, "Half", "Width / 2", UnitType::Length));
    // A second schedule with a single column, to check that one which lacks the names, levels and
    // rooms also stays correct.
    ScheduleSchema withoutNames("Widths");
    withoutNames.setCategoryId(OST_Furniture);
    withoutNames.addField(&doc, FURNITURE_WIDTH);
    const DBViewSchedule *list = schedule(schema), *widths = schedule(withoutNames);
    // The changes are applied in order and stay in force. Those that move the room need the one
    // that creates it to come first.
    const std::function<void()> changes[] = {
        [&] {
            const DoubleParameterValue width(1.5);
            EXPECT_EQ(chair->setParameterValue(FURNITURE_WIDTH, &width), Err_Success);
        },
        [&] {
            const IntegerParameterValue follows(1);
            // Set on one placed table, whereas the width before it is set on the type and reaches
            // both chairs.
            EXPECT_EQ(farTable->setParameterValue(INSTANCE_OFFSET_POS_PARAM, &follows), Err_Success);
        },
        [&] { table->setName("Round"); },
        [&] { chair->getSymbolFamily()->setName("Stool"); },
        [&] { floor->setDatumName("Parterre"); },
        [&] {
            const StringParameterValue number("7");
            room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}), 8);
            EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &number), Err_Success);
        },
        [&] {  // past another table
            for (int i = 0; i < 2; ++i) {
                move(room, {20, 0, 0});
                // Regenerates between the moves, so the room really stops at 20 to 29, around the
                // far table, before it goes on to 40. The number listed there in passing has to be
                // removed again.
                doc.regenerate(RegenerateOptions("Move"));
            }
        },
        [&] {
            // Back from 40 to 20, so that the far table is now in the room and the furniture near
            // the origin is not.
            move(room, {-20, 0, 0});
        },
        [&] { chair->getSymbolFamily()->setFamilyCategoryId(OST_SpecialityEquipment); },
    };
    for (const auto& work : changes) {
        const Rows before = rowsOf(doc, list);
        change(work);
        // Makes sure that the change really affects the schedule. Without this, the comparison
        // with a new one could pass for a change that does nothing.
        EXPECT_NE(rowsOf(doc, list), before);
        // A schedule made now gathers its rows from scratch and serves as the reference. The old
        // one has been updated step by step through all the changes so far, so an error in an
        // earlier step also shows up here.
        EXPECT_EQ(rowsOf(doc, list), rowsOf(doc, schedule(schema)));
        EXPECT_EQ(rowsOf(doc, widths), rowsOf(doc, schedule(withoutNames)));
    }
}

}  // namespace
