// Families must be complete after being loaded into a project, saved from it, and loaded again.
#include "Loading/FamilyLookup.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/StdMessage.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/IFamilyLoadOptions.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "tests/Loading/Shop.h"

namespace {

// Loads families into documents, changes or redraws them, loads them again and compares type
// names, parameter values, positions or the text of a whole document. Drafts are authored apart
// from the project and enter it through load or loadOpen, while takeOut brings a loaded family
// back out as a document of its own. SignedMachine starts from a placed machine with a sign on its
// face, and its tests follow both by id while loadNext replaces the machine. Where a reload answer
// is needed, it is set before the load that uses it.
struct LoadedVersionsTest : Shop {
    // Keeps the order in which findTypes yields the types. Tests compare the whole list, so an
    // extra, missing or misplaced name fails.
    std::vector<std::string> namesIn(const ADocument& doc) const {
        std::vector<std::string> names;
        for (const auto& [name, type] : findTypes(doc))
            names.push_back(name);
        return names;
    }
    // A document that is open in a separate window.
    Err loadOpen(ADocument& family, const char* title, ElementId* id) {
        // The call below is given no family name, so the title has to supply it: "Desk.zpk" ends
        // up as the family "Desk".
        family.setTitle(title);
        ProjectRef open;
        open.referTo(&family);
        return FamilyUtil::loadFamIntoProject(&project, open, id, nullptr);
    }
};
using Names = std::vector<std::string>;

// A block on its floor, with a sign on its front. Later versions are drawn from the side, so their faces have different
// ids.
struct SignedMachine : LoadedVersionsTest {
    // The block is 2 by 1 by 1 and is placed at (5, 3, 0), so it spans x from 5 to 7 and its front
    // lies at y = 3. The sign is asked for at y = 2.9, just before that front, and halfway along
    // it at x = 6.
    SignedMachine() {
        FamilyDraft block, sign;
        block.change([&] {
            ExtrusionElem::create(
                &block.doc, block.author.addSketch(block.floor, {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}), 0, 1);
        });
        sign.makeBlockForPlanes({0.2, 0.1, 0.1}, "A");
        block.addType("A");
        EXPECT_EQ(load(block, "Machine"), Err_Success);
        EXPECT_EQ(load(sign, "Sign"), Err_Success);
        machineId = place("Machine:A", {5, 3, 0})->getId();
        Drawing drawing(&project);
        // A failed ASSERT_TRUE leaves only this lambda, not the constructor, so signId would stay
        // invalid and the tests would go on.
        change([&] {
            const Instance* placed = drawing.place(findType("Sign:A"), {6, 2.9, 0.5}, project.getElement(machineId));
            ASSERT_TRUE(placed) << drawing.reason;
            signId = placed->getId();
        });
        setFamilyReloadAnswer({true, true, false});
    }
    // Alone, or nested in a production line.
    void loadNext(double front, bool isWithinLine = false) {
        // The new profile is drawn in the plane x = 0 and extruded 2 along x, whereas the first
        // version was drawn on the floor and extruded upwards. The outer extents still start at
        // the same corner, with the front moved to y = front and the height raised from 1 to 1.5.
        FamilyDraft anew, line;
        anew.change([&] {
            // A shared family that is nested in another also becomes a family of the project.
            // Loading the line therefore brings a new version to the machine that is already
            // placed.
            anew.family->setShared(isWithinLine);
            const SketchPlane* end = anew.author.addSketchPlane(anew.author.addPlane(0, 0));
            ExtrusionElem::create(
                &anew.doc, anew.author.addSketch(end, {{0, front, 0}, {0, 1, 0}, {0, 1, 1.5}, {0, front, 1.5}}), 0, 2);
        });
        anew.addType("A");
        // The machine goes either straight into the project or into the line, which is then loaded
        // itself. A failure returns from loadNext only, so the calling test continues with its
        // checks.
        ASSERT_EQ(load(isWithinLine ? &line.doc : &project, anew.doc, "Machine"), Err_Success);
        if (isWithinLine) {
            line.nest(findType(line.doc, "Machine:A"));
            line.addType("A");
            ASSERT_EQ(load(line, "Line"), Err_Success);
        }
    }
    // Looks the element up on every call, so the result is that of the latest reload. The id must
    // belong to an existing component, as the pointer isn't checked.
    Trf placeOf(ElementId id) const { return project.getElementAs<FamilyInstance>(id)->getTrf(); }
    ElementId machineId, signId;
};

}  // namespace

// A family with a single type of the same name gets a second type after it was saved from the project.
TEST_F(LoadedVersionsTest, NoTypesAreLostToNameClashes) {
    // The lamp gets no size, so its only type takes the name of the family and appears as
    // "Lamp:Lamp".
    Desk desk, lamp;
    desk.addSize("Standard", 2);
    desk.addSize("Large", 3);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    ASSERT_EQ(load(lamp, "Lamp"), Err_Success);
    EXPECT_EQ(namesIn(project), (Names{"Desk:Large", "Desk:Standard", "Lamp:Lamp"}));

    const Owner<ADocument> out = takeOut(findType("Lamp:Lamp")->getSymbolFamilyId());
    World::changeIn(out.get(), [&] {
        EXPECT_EQ(getOwnerFamily(out.get())->addType("Tall"), Err_Success);
        EXPECT_EQ(getOwnerFamily(out.get())->addType("Light"), Err_Success);
    });
    ADocument other;
    furnish(&other);
    ASSERT_EQ(load(&other, *out, "Lamp"), Err_Success);
    EXPECT_EQ(namesIn(other), (Names{"Lamp:Lamp", "Lamp:Light", "Lamp:Tall"}));
    // The type without a name of its own would now be called "Light", which the added type already
    // is. Both must survive, one of them as "Light 2", and "Tall" is unaffected.
    ASSERT_EQ(load(&other, *out, "Light"), Err_Success) << "under a name that one of its types has";
    EXPECT_TRUE(findType(other, "Light:Light") && findType(other, "Light:Light 2") && findType(other, "Light:Tall"));
    ASSERT_EQ(load(&project, *out, "Lamp"), Err_Success);
    // Two desks and three lamps: the two added types join the lamp that the project already had.
    EXPECT_EQ(findTypes(project).size(), 5u);
    expectSound("the lamp is back");
}

// Saving only writes changes since the last save.
TEST_F(LoadedVersionsTest, IncrementalSaveIncludesNewlyLoadedFamilies) {
    // The full save comes first, so that the desk is a change made since then and only the later
    // incremental save can have written it.
    ASSERT_EQ(DocumentFile::saveAs(&project, pathOf("Project")), Err_Success);
    Desk desk;
    desk.addSize("A", 2);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    place("Desk:A");
    ASSERT_EQ(DocumentFile::save(&project), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(pathOf("Project")).document;
    ASSERT_TRUE(opened);
    // Compared inside EXPECT_TRUE, because EXPECT_EQ would print both documents in full on
    // failure.
    EXPECT_TRUE(RandomEdits::textOf(*opened) == RandomEdits::textOf(project));
    EXPECT_TRUE(getFamilyByName(opened.get(), "Desk"));
    setFamilyReloadAnswer({true, true, std::nullopt});
    desk.addSize("B", 3);
    // The reopened document must also accept a next version, which needs more of the stored family
    // than its types being listed.
    ASSERT_EQ(load(opened.get(), desk.doc, "Desk"), Err_Success);
    EXPECT_EQ(namesIn(*opened), (Names{"Desk:A", "Desk:B"}));
}

// This includes families whose contents are in the project, as in older ones.
TEST_F(LoadedVersionsTest, EditedFamilyIsLoadedAsANewVersion) {
    Desk desk;
    desk.addSize("A", 2);
    {
        // The guard lives until the end of this block, so it covers this load but not the later
        // one, which brings in the edited version.
        const TempDisableFamilySeparation inProject;
        ASSERT_EQ(load(desk, "Desk"), Err_Success);
    }
    const Owner<ADocument> out = takeOut(findType("Desk:A")->getSymbolFamilyId());
    claimReport("No UnitsElem in family!");  // it uses those of the project
    ElementId id;
    World::changeIn(out.get(), [&] { EXPECT_EQ(getOwnerFamily(out.get())->addType("B"), Err_Success); });
    EXPECT_EQ(loadOpen(*out, "Desk.zpk", &id), Err_Success);
    EXPECT_TRUE(findType("Desk:B"));
}

// A pipe looks up its wall thickness in a size table. This must work in the family, in the project, and after saving
// the family from there.
TEST_F(LoadedVersionsTest, SizeTablesAreLoadedAndSavedWithTheFamily) {
    Desk pipe;
    // Serves for the first table and for its replacement. The table is called after its file,
    // "Pipes", and an earlier one of that name is removed before the import. The unnamed first
    // column holds the row names, and the others state their unit in the header.
    const auto giveTable = [&](const char* rows) {
        const AString path = (files.folder + "/Pipes.csv").c_str();
        EXPECT_EQ(FileUtil::stringToFile(path, AString(",Size [Length ft],Wall [Length ft]\n") + rows), Err_Success);
        pipe.change([&] {
            FamilySizeTableManager::createFamilySizeTableManager(&pipe.doc, pipe.family->getId());
            auto* tables = FamilySizeTableManager::getFamilySizeTableManagerForWrite(&pipe.doc, pipe.family->getId());
            tables->removeSizeTable("Pipes");
            FamilySizeTableErrorInfo error;
            EXPECT_TRUE(tables->importSizeTable(&pipe.doc, path, &error)) << error.m_message;
        });
    };
    giveTable("S,2,0.2\nM,3,0.3\nL,4,0.4\n");
    pipe.change([&] {
        StdMessage why;
        // The formula looks in the column "Wall" for the row whose size equals Width, and falls
        // back to 1 ft if there is none. No expected value below is 1, so a failed lookup can't
        // pass unnoticed.
        EXPECT_EQ(
            pipe.family->setFormula(pipe.addLength("Wall", 1), "size_lookup(\"Pipes\", \"Wall\", 1 ft, Width)", &why),
            Err_Success)
            << why.getText();
    });
    pipe.addSize("S", 2);
    pipe.addSize("M", 3);
    ASSERT_EQ(load(pipe, "Pipe"), Err_Success);
    FamilySymbol* small = findType("Pipe:S");
    EXPECT_NEAR(read(small, "Wall"), 0.2, 1e-9);
    // No type of the family is 4 wide, so 0.4 can't have been copied from a type. The project has
    // to evaluate the formula with its own table.
    EXPECT_EQ(set(small, "Width", 4.0), Err_Success) << takeMessages();
    EXPECT_NEAR(read(small, "Wall"), 0.4, 1e-9);
    expectSound("with a table");

    const Owner<ADocument> out = takeOut(small->getSymbolFamilyId());
    Family* family = getOwnerFamily(out.get());
    // This is a reference to the family's own parameters, so reading it after the change gives the
    // recalculated wall.
    const FamilyParams& values = *family->getDefaultParams();
    World::changeIn(out.get(), [&] {
        EXPECT_EQ(family->setValue(values.lookup_(out.get(), "Width"), ParamStorage(3.0)), Err_Success);
    });
    ParamStorage wall;
    values.getParam_(values.lookup_(out.get(), "Wall"), &wall);
    EXPECT_NEAR(wall.getDbl(), 0.3, 1e-9);

    giveTable("S,2,0.6\nM,3,0.7\nL,4,0.8\n");
    // The widths are the same as before, so nothing but this call asks for the walls to be worked
    // out again from the new table.
    pipe.change([&] { pipe.family->recalcFormulas(nullptr, nullptr, true); });
    setFamilyReloadAnswer({true, false, std::nullopt});
    ASSERT_EQ(load(pipe, "Pipe"), Err_Success);
    // The project's width of 4 is kept and gives 0.8. Had the family's width of 2 replaced it, the
    // wall would be 0.6.
    EXPECT_NEAR(read(findType("Pipe:S"), "Wall"), 0.8, 1e-9) << "the next version has another table";
    EXPECT_NEAR(read(findType("Pipe:M"), "Wall"), 0.7, 1e-9);
}

// The family itself is intact.
TEST_F(LoadedVersionsTest, FamilyWithADamagedNestedFamilyIsRefused) {
    for (const bool isShared : {false, true}) {
        Desk knob(1), outer;
        knob.change([&] { knob.family->setShared(isShared); });
        knob.addSize("K", 1);
        ASSERT_EQ(load(&outer.doc, knob.doc, "Knob"), Err_Success);
        outer.nest(findType(outer.doc, "Knob:K"));
        ASSERT_EQ(DocumentFile::saveAs(&outer.doc, pathOf("Outer")), Err_Success);
        // Halves the stored fields of the nested documents only. The database object is a
        // temporary, so it is gone at the end of this statement, before the file is loaded.
        SqlDatabase(pathOf("Outer").str(), SqlDatabase::OpenExisting)
            .exec(
                "UPDATE elements SET fields = substr(unpack(fields), 1, length(unpack(fields)) / 2) WHERE document > "
                "0");
        const std::string before = RandomEdits::textOf(project);
        EXPECT_NE(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, pathOf("Outer"), nullptr),
                  Err_Success);
        EXPECT_NE(takeMessages().find("damaged"), std::string::npos);
        // A refused load must leave nothing behind, not even the parts that could be read before
        // the damage was found.
        EXPECT_TRUE(RandomEdits::textOf(project) == before);
        ReportSinks::clear();  // caused by the file
    }
}

TEST_F(LoadedVersionsTest, FilesAndOpenFamiliesReportTheSameRefusal) {
    Desk desk;
    desk.change([&] { UnitsElem::find(&desk.doc)->setUnits(AUnits(UnitSystem::Imperial)); });
    EXPECT_NE(load(desk, "Desk"), Err_Success);
    const std::string reason = takeMessages();
    // Without this, two empty reasons would count as equal below.
    EXPECT_NE(reason, "");
    ElementId id;
    EXPECT_NE(loadOpen(desk.doc, "Desk.zpk", &id), Err_Success);
    EXPECT_EQ(takeMessages(), reason);
    EXPECT_FALSE(id.isValid());
}

// Tests the document itself, its file, and another family that contains it.
TEST_F(LoadedVersionsTest, FamilyCannotBeLoadedIntoItself) {
    Desk desk, drawer;
    for (Desk* each : {&desk, &drawer}) {
        each->change([&] { each->family->setShared(true); });
        each->addSize("A", 2);
    }
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const std::string before = RandomEdits::textOf(desk.doc);
    // The same document is both source and target here. The second attempt goes through load, and
    // the third uses a drawer that already contains the desk.
    ProjectRef itself;
    itself.referTo(&desk.doc);
    EXPECT_NE(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyIntoProject(itself, itself, ElementId(), nullptr,
                                                                                 "Desk", "", false, nullptr),
              Err_Success);
    EXPECT_NE(load(&desk.doc, desk.doc, "Desk"), Err_Success);
    ASSERT_EQ(load(&drawer.doc, desk.doc, "Desk"), Err_Success);
    EXPECT_NE(load(&desk.doc, drawer.doc, "Drawer"), Err_Success);
    const std::string told = takeMessages(desk.doc);
    // Each of the three refusals leaves one line with the desk, the document being loaded into.
    // The successful load into the drawer adds none.
    EXPECT_EQ(std::ranges::count(told, '\n'), 3) << told;
    EXPECT_TRUE(RandomEdits::textOf(desk.doc) == before);
}

TEST_F(SignedMachine, SignStaysInFrontAfterItsMachineIsRedrawn) {
    const Trf before = placeOf(signId);
    // The second version moves the front back by 0.25. The expected shift is always measured from
    // the first version, so errors that add up over reloads would show.
    for (const double front : {-0.5, -0.25}) {
        loadNext(front);
        // Proves that the new shape has arrived: 2 * 1.5 * 1.5 = 4.5 for the first front and 2 *
        // 1.25 * 1.5 = 3.75 for the second, against 2 originally.
        EXPECT_NEAR(Drawing::volumeOfAll(project.getElement(machineId)), 2 * (1 - front) * 1.5, 1e-9);
        const Trf now = placeOf(signId);
        EXPECT_LT(vecDist(now.getOrigin(), before.getOrigin() + XYZ(0, front, 0)), 1e-9) << now.getOrigin().y;
        EXPECT_LT(vecDist(now.getZ(), before.getZ()), 1e-9) << front;
    }
}

TEST_F(SignedMachine, SignSurvivesReloadingItsMachineAsAPart) {
    loadNext(-0.5, true);
    // The front moves from y = 3 to 3 - 0.5 = 2.5, and the sign with it, while x and z stay.
    EXPECT_LT(vecDist(placeOf(signId).getOrigin(), {6, 2.5, 0.5}), 1e-9);
}

TEST_F(SignedMachine, ArrayedSignsStayInPlaceAfterReloading) {
    const BaseArray* row = nullptr;
    // Members list their elements in the order given here, so index 1 is the sign. With a step of
    // 10, the signs stand at x = 6, 16 and 26.
    change([&] { row = BaseArray::create(&project, {machineId, signId}, Trf::translation({10, 0, 0}), 3); });
    loadNext(-0.5);
    for (int i = 0; i < 3; ++i)
        EXPECT_LT(vecDist(placeOf(row->getMember(i)[1]).getOrigin(), {6 + 10.0 * i, 2.5, 0.5}), 1e-9) << i;
}
