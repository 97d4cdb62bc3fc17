// Loading family files into projects, through the host's own interface.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Loading/EmptyFamily.h"
#include "Loading/FamilyReload.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Project/TovelAPIEventArgs.h"
#include "TovelDB/Project/TovelApplication.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Loading/FamilyFile.h"
#include "tests/support/TempFile.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <optional>
#include <random>
#include <thread>

namespace {

// An oak bookcase, 800 x 300 mm, 900 or 1800 mm high. It is drawn lying down, so that its height is the distance
// between two planes.
struct Bookcase : FamilyFile {
    // The id of the parameter that sets the distance between the end planes. The types below and
    // the tests that make new versions use it.
    ElementId height;
    // Carries the sketch plane of the board, so moving this level moves the whole body.
    Level* floor = nullptr;

    Bookcase() {
        // The types need the id of the height, which drawBoard sets, so the board has to be drawn
        // first.
        change([&] { drawBoard(); });
        change([&] {
            EXPECT_EQ(Err_Success, addType("Low", {{height, 900 * kMm}}));
            EXPECT_EQ(Err_Success, addType("High", {{height, 1800 * kMm}}));
        });
    }

private:
    void drawBoard() {
        height = addParameter("Height", 900 * kMm);
        Owner<ParamDef> finish(new ParamDefMaterialBrowse);
        finish->setName_("Finish");
        // The family has its own oak as the default finish. When it is loaded, the project's oak
        // must take its place.
        family->createParam(std::move(finish), draw(new MaterialElem(&doc, "Oak"))->getId());

        const double length = 900 * kMm, depth = 300 * kMm;
        // The height runs along x here, from 0 to 900 mm.
        RefPlane* ends[] = {addPlane(0, 0), addPlane(0, length)};
        // With these names, the ends can be found on a placed instance, through getReferences with
        // Left or Right.
        ends[0]->setReferenceName(FamilyPredefRef::Left);
        ends[1]->setReferenceName(FamilyPredefRef::Right);
        floor = addLevel(0);
        VarSketch* outline =
            addSketch(addSketchPlane(floor), {{0, 0, 0}, {length, 0, 0}, {length, depth, 0}, {0, depth, 0}});
        // Curve 3 is the edge at x = 0 and curve 1 the one at x = 900 mm. Each is locked to its
        // plane, so that the board follows when the height moves the planes apart.
        addDimension(ends[0], outline->getCurveElem(3), {1, 0, 0}, outline, true);
        addDimension(ends[1], outline->getCurveElem(1), {1, 0, 0}, outline, true);
        addDimension(ends[0], ends[1], {1, 0, 0})->setSegParamId(evaluator, 0, height);
        // The width is drawn as the height of the extrusion. The low bookcase has 0.9 * 0.3 * 0.8
        // = 0.216 cubic metres, and the high one twice as much.
        ExtrusionElem::create(&doc, outline, 0, 800 * kMm);
    }
};

// Gives the family and the type as one text, such as "Bookcase : Low". Type names alone wouldn't
// show which family they come from.
AString getTypeText(const ADocument& document, ElementId typeId) {
    AString text;
    EXPECT_TRUE(ParamDefFamType().getValueText(&document, typeId, &text));
    return text;
}

// A project with several materials, including oak, and the family as a file.
struct Loading : testing::Test {
    Bookcase bookcase;
    TempFile file, projectFile;
    ADocument project;
    ElementId ownOak;

    Loading() {
        // These settings are static and would otherwise carry over from a test that ran earlier in
        // the same process.
        s_bOverwriteValuesOfLoadedFamily = s_bOverwriteValuesOfNestedFamilies = s_bKeepExistingNestedFamilies = false;
        save();
        World::changeIn(&project, [&] {
            initStyleSettings(&project, UnitSystem::Metric);
            // With several other materials in the project, a finish that is mapped to just any
            // material, and not by its name, is noticed.
            for (int i = 0; i < 5; ++i)
                project.addElement(new MaterialElem(&project, AString::format("Stone %d", i)));
            // The finish of loaded types is compared with this id, which shows that no second oak
            // was brought in.
            ownOak = project.addElement(new MaterialElem(&project, "Oak"));
        });
    }
    // The answer belongs to the thread, so it would still be there for the next test that runs on
    // it.
    ~Loading() override { setFamilyReloadAnswer({}); }
    // The family gets its name from the file, so this path is the reason why it is called
    // "Bookcase" in the project.
    AString getPath() const { return (file.folder + "/Bookcase.zpk").c_str(); }
    void save() { EXPECT_EQ(Err_Success, DocumentFile::saveAs(&bookcase.doc, getPath())); }
    Err load(ElementId* familyId = nullptr, LoadFamAuxData* options = nullptr) {
        return loadInto(&project, getPath(), familyId, options);
    }
    // Takes any host, because families are also loaded into other families and into projects that
    // belong to a thread. The path stays separate from the document, so a test has to save a new
    // version before loading it.
    static Err loadInto(ADocument* host, const AString& path, ElementId* familyId = nullptr,
                        LoadFamAuxData* options = nullptr) {
        const Err result =
            ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(host, path, familyId, options);
        claimReport("Uugh - could not find a preview-worthy view");  // the family has no drawn views
        return result;
    }
    // Saves the project as it is now and reads it back. The caller owns the result. With
    // check(*reopenProject()), it lives until the end of that statement.
    Owner<ADocument> reopenProject() {
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(&project, projectFile.path));
        return DocumentFile::open(projectFile.path).document;
    }
    // A summary for comparing a document before and after a step. It shows elements that were
    // added, lost or left behind, but not changes within them, so values and ids are checked
    // separately.
    static std::map<std::string, int> countByClass(const ADocument& document) {
        std::map<std::string, int> counts;
        for (ElementId id : document.getAllElementIds())
            ++counts[document.getElement(id)->debugGetClassName()];
        return counts;
    }
    // Looks through the types of all families and returns the first one with this name, or null.
    // Where two families have types of the same name, it can't tell them apart.
    static FamilySymbol* findType(const ADocument& document, const char* name) {
        for (ElementId id : document.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (AString typeName; document.getElement(id)->getName(&typeName) == name)
                return document.getElementAs<FamilySymbol>(id);
        return nullptr;
    }
    // Looks the parameter up by name in the document of the type itself, so it also works for
    // types in a reopened project. A missing parameter fails the test here.
    static ParamStorage getValue(const FamilySymbol* type, const char* param) {
        ParamStorage value;
        const ADocument* document = type->getADocument();
        EXPECT_EQ(Err_Success,
                  type->getParams().getParam(document, type->getParams().lookup_(document, param), &value));
        return value;
    }
};

}  // namespace

TEST_F(Loading, LoadingAddsOnlyTheFamilyAndItsTypes) {
    const auto before = countByClass(project);
    ElementId familyId;
    ASSERT_EQ(Err_Success, load(&familyId));
    auto expected = before;
    expected["Family"] = 1;
    expected["FamilySymbol"] = 2;
    // One for the height and one for the finish. Sketches, planes and the extrusion must not show
    // up in the project, because they stay in the separate document of the family.
    expected["ParamElemFamily"] = 2;
    const auto check = [&](const ADocument& document) {
        EXPECT_EQ(expected, countByClass(document));
        const auto* family = document.getElementAs<Family>(familyId);
        ASSERT_TRUE(family);
        EXPECT_EQ("Bookcase", family->getName());
        // The name is found even though its case differs.
        EXPECT_EQ(family,
                  getFamilyMgr(&document)->getLoadedFamilyByName(const_cast<ADocument*>(&document), "BOOKCASE"));
        EXPECT_FALSE(family->isFamilyContentDocCorrupt());
        for (const auto& [name, height] : {std::pair("Low", 900.0), std::pair("High", 1800.0)}) {
            const FamilySymbol* type = findType(document, name);
            ASSERT_TRUE(type) << name;
            EXPECT_NEAR(height, getValue(type, "Height").getDbl() / kMm, 1e-9);
            // Both types must refer to the oak that was in the project before.
            EXPECT_EQ(ownOak, getValue(type, "Finish").getElemId());
        }
    };
    check(project);
    World::changeIn(&project, [&] {  // normally done when they are placed
        findType(project, "Low")->activateForAPI();
        findType(project, "High")->activateForAPI();
    });
    // Volumes are measured in cubic feet. One foot is 0.3048 m, so the cube of that converts them
    // to cubic metres.
    for (const auto& [name, volume] : {std::pair("Low", 0.216), std::pair("High", 0.432)})
        EXPECT_NEAR(volume, Drawing::volumeOf(findType(project, name)) * std::pow(0.3048, 3), 1e-9) << name;
    // The first undo takes back the activation and the second one the load. The content of the
    // family must go with it, not just its elements.
    project.getTransactions().undo();
    project.getTransactions().undo();
    EXPECT_EQ(before, countByClass(project));
    EXPECT_TRUE(project.getContentTable()->getGUIDs().empty());
    // Brings back the load but not the activation, which the check doesn't need.
    project.getTransactions().redo();
    check(*reopenProject());
}

TEST_F(Loading, ContentIsLoadedIntoTheProjectWithoutSeparation) {
    const auto before = countByClass(project);
    // Lasts until the end of the test, so that the content becomes part of the project itself.
    const TempDisableFamilySeparation inProject;
    ElementId familyId;
    ASSERT_EQ(Err_Success, load(&familyId));
    const auto* family = project.getElementAs<Family>(familyId);
    ASSERT_TRUE(family);
    EXPECT_FALSE(family->getFamilyDocument());
    EXPECT_EQ(ownOak, getValue(findType(project, "Low"), "Finish").getElemId());
    // Starts with everything in the project and takes away what the family lists as its contents.
    // Apart from the family and its two types, what is left must be what was there before, so no
    // element may be added without being listed.
    auto outside = countByClass(project);
    for (const auto& [id, index] : family->getContents()) {
        ASSERT_TRUE(project.getElement(id));
        --outside[project.getElement(id)->debugGetClassName()];
    }
    // A class that is found only within the family ends at 0, but its entry would still make the
    // maps differ.
    std::erase_if(outside, [](const auto& entry) { return entry.second == 0; });
    auto expected = before;
    expected["Family"] = 1;
    expected["FamilySymbol"] = 2;
    EXPECT_EQ(expected, outside);
}

TEST_F(Loading, FamilyWithDifferentUnitsIsRefusedWithOneMessage) {
    // The family file is metric, so from here on the two don't match.
    World::changeIn(&project, [&] { UnitsElem::find(&project)->setUnits(AUnits(UnitSystem::Imperial)); });
    // Reads the raw bytes, to show that a refused load doesn't write to the file of the family
    // either.
    const auto readFile = [&] {
        std::ifstream stream(getPath().c_str(), std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    };
    const auto before = countByClass(project);
    const std::string fileBefore = readFile();
    EXPECT_EQ(Err_Failure, load());
    EXPECT_EQ(before, countByClass(project));
    // Two empty strings would be equal as well, so the content must not be empty. With
    // EXPECT_TRUE, a failure doesn't print the whole binary file.
    EXPECT_TRUE(fileBefore == readFile() && !fileBefore.empty());
    EXPECT_TRUE(project.getContentTable()->getGUIDs().empty());
    ASSERT_EQ(1u, project.getFailures()->getShown().size());
    EXPECT_TRUE(project.getFailures()->getShown()[0].text.contains("metric units"));
}

TEST_F(Loading, UnreadableFileIsReported) {
    const TempFile file;
    ElementId id;
    EXPECT_NE(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, file.path, &id), Err_Success);
    ASSERT_EQ(project.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(project.getFailures()->getShown()[0].text.contains("file"))
        << project.getFailures()->getShown()[0].text;
    // The caller must not be left with an id that looks like a loaded family.
    EXPECT_FALSE(id.isValid());
}

TEST_F(Loading, NewVersionReplacesTheOldOne) {
    ElementId firstId, familyId;
    ASSERT_EQ(Err_Success, load(&firstId));
    const ElementId lowId = findType(project, "Low")->getId();
    const ElementId heightId = project.getElementAs<Family>(firstId)->getDefaultParams()->lookup_(&project, "Height");
    // Stands for a value changed by the user. It must survive all the reloads below, because the
    // settings don't allow overwriting and no answer is given.
    World::changeIn(&project, [&] { findType(project, "Low")->getParamsForWrite()->setParam(heightId, 3.0); });
    const auto before = countByClass(project);
    const int numSteps = project.getTransactions().getNumUndoSteps();
    // The file hasn't changed since it was loaded, so the load succeeds with the family that is
    // there. It must not add an undo step, which would do nothing when undone.
    ASSERT_EQ(Err_Success, load(&familyId));  // the same version
    EXPECT_EQ(firstId, familyId);
    EXPECT_EQ(numSteps, project.getTransactions().getNumUndoSteps());

    for (int version = 2; version < 5; ++version) {
        World::changeIn(&bookcase.doc, [&] {
            // Each version adds one parameter and one type, so three versions add three of each to
            // the counts.
            bookcase.addParameter(AString::format("Extra %d", version), version);
            EXPECT_EQ(Err_Success, bookcase.addType(AString::format("Version %d", version), {}));
        });
        save();
        ASSERT_EQ(Err_Success, load(&familyId));
        // A new version gets a new family element and the old one is removed. The content must be
        // replaced as well, or the table would grow with each version.
        EXPECT_FALSE(project.getElement(firstId));
        EXPECT_EQ(1u, project.getContentTable()->getGUIDs().size());
    }
    const auto check = [&](const ADocument& document) {
        auto expected = before;
        expected["FamilySymbol"] += 3;
        expected["ParamElemFamily"] += 3;
        EXPECT_EQ(expected, countByClass(document));
        const FamilySymbol* low = findType(document, "Low");
        ASSERT_TRUE(low);
        // Types keep their ids when the family is replaced, because instances refer to them. They
        // point to the new family instead.
        EXPECT_EQ(lowId, low->getId());
        EXPECT_EQ(familyId, low->getSymbolFamilyId());
        EXPECT_EQ(3.0, getValue(low, "Height").getDbl());  // set by the user
        EXPECT_EQ(4.0, getValue(low, "Extra 4").getDbl());
        // The element of the parameter is kept too, so values that were stored under its id remain
        // valid.
        EXPECT_EQ(heightId, document.getElementAs<Family>(familyId)->getDefaultParams()->lookup_(&document, "Height"));
        EXPECT_FALSE(document.getElementAs<Family>(familyId)->isFamilyContentDocCorrupt());
    };
    check(project);
    check(*reopenProject());
    // One for each of versions 2, 3 and 4. The family with the first id and its content must then
    // be back.
    for (int i = 0; i < 3; ++i)
        project.getTransactions().undo();
    EXPECT_EQ(before, countByClass(project));
    EXPECT_FALSE(project.getElementAs<Family>(firstId)->isFamilyContentDocCorrupt());
    EXPECT_EQ(1u, project.getContentTable()->getGUIDs().size());
}

TEST_F(Loading, ObserversAreNotifiedAndCanCancelLoading) {
    struct Event {
        TovelAPIEventStatus::Enum status;
        ElementId earlierId, newId;
    };
    std::vector<Event> events;
    bool isCancelled = true;
    // The observer refers to local variables of this test, so it has to be removed before they are
    // gone. That happens before the first assertion that could end the test early.
    const int key = TovelApplication::getApplication_()->addObserver([&](TovelAPIEventArgs& args) {
        if (auto* before = dynamic_cast<FamilyLoadingIntoDocumentEventArgs*>(&args); before && isCancelled)
            before->cancel();
        if (auto* after = dynamic_cast<FamilyLoadedIntoDocumentEventArgs*>(&args))
            events.push_back({after->getStatus(), after->getEarlierFamilyId(), after->getNewFamilyId()});
    });
    const auto before = countByClass(project);
    ElementId familyId;
    // A cancelled load has an error of its own, and leaves neither elements nor a valid id.
    EXPECT_EQ(Err_LoadCancelled, load(&familyId));
    EXPECT_EQ(before, countByClass(project));
    EXPECT_FALSE(familyId.isValid());
    isCancelled = false;
    EXPECT_EQ(Err_Success, load(&familyId));
    TovelApplication::getApplication_()->removeObserver(key);
    // A load that was cancelled is also announced afterwards, with its status, so there are two
    // events for two calls.
    ASSERT_EQ(2u, events.size());
    EXPECT_EQ(TovelAPIEventStatus::Cancelled, events[0].status);
    EXPECT_FALSE(events[0].newId.isValid());
    EXPECT_EQ(TovelAPIEventStatus::Succeeded, events[1].status);
    // Nothing was replaced, because the cancelled load left no family behind.
    EXPECT_FALSE(events[1].earlierId.isValid());
    EXPECT_EQ(familyId, events[1].newId);
}

// Loads one type, then another one from the same file, and then one that the file doesn't contain.
TEST_F(Loading, OnlyRequestedTypesAreLoaded) {
    // The options are made anew for each call, so names requested earlier don't add up.
    const auto loadType = [&](const char* name) {
        LoadFamAuxData options;
        options.requestedTypesOnly = true;
        options.addRequestedType(name);
        return load(nullptr, &options);
    };
    ASSERT_EQ(Err_Success, loadType("Low"));
    EXPECT_FALSE(findType(project, "High"));
    FamilySymbol* low = findType(project, "Low");
    World::changeIn(&project,
                    [&] { low->getParamsForWrite()->setParam(low->getParams().lookup_(&project, "Height"), 3.0); });
    setFamilyReloadAnswer({false, false, false});  // in case the question is asked
    ASSERT_EQ(Err_Success, loadType("High"));
    const auto check = [&](const ADocument& document) {
        EXPECT_TRUE(findType(document, "High"));
        // The second load adds a type to a family that is already there. It must not put back the
        // height that was changed in the first type.
        EXPECT_EQ(3.0, getValue(findType(document, "Low"), "Height").getDbl());
        // Both types share one content, although they were loaded separately.
        EXPECT_EQ(1u, document.getContentTable()->getGUIDs().size());
    };
    check(project);
    check(*reopenProject());
    const auto before = countByClass(project);
    // A request that can't be met must fail without a trace. The single undo after it therefore
    // takes back the load of "High".
    EXPECT_EQ(Err_Failure, loadType("Middle"));
    EXPECT_EQ(before, countByClass(project));
    project.getTransactions().undo();
    EXPECT_FALSE(findType(project, "High"));
}

TEST_F(Loading, CatalogTypesAreCreated) {
    FileOpenFamilyData catalog;
    // The first column holds the names of the types. The family has no "Weight", and "tall" isn't
    // a number, so that "Odd" keeps 1800 mm, the height of the family's type "High".
    catalog.setData({"", "Weight", "Height"}, {{"Tiny", "7", "1.5"}, {"Huge", "7", "9"}, {"Odd", "7", "tall"}});
    LoadFamAuxData options;
    options.fileOpenData = &catalog;
    ASSERT_EQ(Err_Success, load(nullptr, &options));
    // With a catalog, the types from the file itself aren't loaded.
    EXPECT_FALSE(findType(project, "Low"));
    for (const auto& [name, height] : {std::pair("Tiny", 1.5), std::pair("Huge", 9.0), std::pair("Odd", 1800 * kMm)}) {
        ASSERT_TRUE(findType(project, name)) << name;
        EXPECT_NEAR(height, getValue(findType(project, name), "Height").getDbl(), 1e-9) << name;
    }
    // A set, so that a message with the same text counts once, however many rows it was shown for.
    kvo::Set<AString> shown;
    for (const ShownFailure& failure : project.getFailures()->getShown())
        shown.insert(failure.text);
    EXPECT_EQ(2u, shown.size());  // an unused column, and an invalid value
}

TEST_F(Loading, EmptyFamilyOfACategoryCanBeCreated) {
    // "Import" is requested both times. The second family gets a number, because the name is
    // taken.
    for (const char* name : {"Import", "Import:2"}) {
        ElementId familyId;
        World::changeIn(&project, [&] {
            EXPECT_EQ(Err_Success,
                      old_createEmptyFamilyOfCategoryInDocument(&project, OST_Furniture, "Import", &familyId, false));
        });
        ASSERT_TRUE(project.getElementAs<Family>(familyId));
        EXPECT_EQ(name, project.getElementAs<Family>(familyId)->getName());
        EXPECT_EQ(OST_Furniture, project.getElementAs<Family>(familyId)->getFamilyCategoryId());
    }
    // The category is kept in a scope shared by the application while the family is made. It must
    // not remain there, or it could affect what is made next.
    EXPECT_FALSE(docTemplateScope()->getFamCatToUse().isValid());
}

// A wall unit with a nested bookcase, whose type is a parameter.
TEST_F(Loading, FamilyTypeParametersOfferNestedTypes) {
    FamilyFile unit;
    ASSERT_EQ(Err_Success, loadInto(&unit.doc, getPath()));
    unit.change([&] {
        // Its value is the id of a furniture type, not a number. When the unit is loaded, this id
        // has to be mapped to the nested type in the project.
        Owner<ParamDef> inside(new ParamDefFamType(ElementId(), OST_Furniture));
        inside->setName_("Inside");
        unit.family->createParam(std::move(inside), findType(unit.doc, "Low")->getId());
        EXPECT_EQ(Err_Success, unit.addType("Unit", {}));
    });
    const AString path = (file.folder + "/Unit.zpk").c_str();
    // Saves the unit as it is and loads it. The id is an output, since a new version replaces the
    // family element.
    const auto loadUnit = [&](ElementId* familyId) {
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(&unit.doc, path));
        EXPECT_EQ(Err_Success, loadInto(&project, path, familyId));
    };
    ElementId unitId;
    loadUnit(&unitId);
    const auto getInside = [&](const ADocument& document) {
        return getTypeText(document, getValue(findType(document, "Unit"), "Inside").getElemId());
    };
    // Maps the text of each type that the parameter offers to its id. It uses the current unitId,
    // which loadUnit updates, so it can be called again after a reload.
    const auto getOffered = [&](const ADocument& document) {
        kvo::Set<ElementId> ids;
        ParamDefFamType::addPossibleValues(&document, document.getElementAs<Family>(unitId), OST_Furniture, &ids,
                                           false);
        kvo::Map<AString, ElementId> offered;
        for (ElementId id : ids)
            offered.emplace(getTypeText(document, id), id);
        return offered;
    };
    EXPECT_EQ("Bookcase : Low", getInside(project));
    EXPECT_EQ(2u, getOffered(project).size());
    // One for the unit and one for the bookcase nested in it.
    EXPECT_EQ(2u, project.getContentTable()->getGUIDs().size());

    World::changeIn(&project, [&] {
        FamilyParams* params = findType(project, "Unit")->getParamsForWrite();
        EXPECT_EQ(Err_Success,
                  params->setParam(params->lookup_(&project, "Inside"), getOffered(project)["Bookcase : High"]));
    });
    const auto before = countByClass(project);
    // The level has no effect on the types. It only makes the file a new version, as an unchanged
    // one wouldn't be loaded again.
    unit.change([&] { unit.addLevel(7); });
    loadUnit(&unitId);
    EXPECT_EQ(before, countByClass(project));
    // The user's choice of a nested type must survive the reload, although the nested family comes
    // with the file again.
    EXPECT_EQ("Bookcase : High", getInside(project));
    EXPECT_EQ(2u, getOffered(project).size());
    EXPECT_EQ(2u, project.getContentTable()->getGUIDs().size());
    EXPECT_EQ("Bookcase : High", getInside(*reopenProject()));
}

// A sideboard of 1000 x 500 x 700 mm with a top 20 or 40 mm thick, depending on a parameter.
TEST_F(Loading, LoadedFamilyShowsItsNestedFamilies) {
    // Draws a box 1000 mm wide and 500 mm deep that starts at z = 0, and returns its sketch. Curve
    // 0 is the lower edge and curve 2 the upper one.
    const auto drawBox = [](FamilyFile& in, double height) {  // drawn on its front, so its height can follow planes
        VarSketch* front =
            in.addSketch(in.addSketchPlane(in.addPlane(1, 0)),
                         {{0, 0, 0}, {1000 * kMm, 0, 0}, {1000 * kMm, 0, height * kMm}, {0, 0, height * kMm}});
        ExtrusionElem::create(&in.doc, front, 0, 500 * kMm);
        return front;
    };
    FamilyFile top, sideboard;
    top.change([&] {
        const ElementId thickness = top.addParameter("Thickness", 20 * kMm);
        const VarSketch* front = drawBox(top, 20);
        RefPlane* faces[] = {top.addPlane(2, 0), top.addPlane(2, 20 * kMm)};
        top.addDimension(faces[0], faces[1], {0, 0, 1})->setSegParamId(top.evaluator, 0, thickness);
        // Ties the lower edge to the lower plane and the upper edge to the upper one, so that the
        // thickness moves the top face. With i = 1, this is curve 2.
        for (int i : {0, 1})
            top.addDimension(faces[i], front->getCurveElem(2 * i), {0, 0, 1}, front, true);
        EXPECT_EQ(top.addType("Thin", {{thickness, 20 * kMm}}), Err_Success);
        EXPECT_EQ(top.addType("Thick", {{thickness, 40 * kMm}}), Err_Success);
    });
    const AString topPath = (file.folder + "/Top.zpk").c_str(), path = (file.folder + "/Sideboard.zpk").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&top.doc, topPath), Err_Success);
    ASSERT_EQ(loadInto(&sideboard.doc, topPath), Err_Success);
    sideboard.change([&] {
        drawBox(sideboard, 700);
        const ElementId thin = findType(sideboard.doc, "Thin")->getId();
        Owner<ParamDef> choice(new ParamDefFamType(ElementId(), OST_Furniture));
        choice->setName_("Top");
        sideboard.family->createParam(std::move(choice), thin);
        // Puts the top on the box, which is 700 mm high.
        XYZ at(0, 0, 700 * kMm);
        FamilyInstance* nested = sideboard.draw(FamilyInstance::create(&sideboard.doc, at.data(), thin));
        // Binds the type of the nested instance to the parameter. A type of the sideboard can then
        // choose another top without any change to the family.
        EXPECT_EQ(PEP::bindSymbol(nested, sideboard.family->getDefaultParams()->lookup_(&sideboard.doc, "Top")),
                  Err_Success);
        EXPECT_EQ(sideboard.addType("Oak", {}), Err_Success);
    });
    const auto loadSideboard = [&] {
        EXPECT_EQ(DocumentFile::saveAs(&sideboard.doc, path), Err_Success);
        EXPECT_EQ(loadInto(&project, path), Err_Success);
        // The volume is measured on the type itself, without an instance, so the type has to be
        // activated first.
        World::changeIn(&project, [&] { findType(project, "Oak")->activateForAPI(); });
    };
    const auto expectVolume = [](const ADocument& document, double expected) {
        EXPECT_NEAR(Drawing::volumeOfAll(findType(document, "Oak")) * std::pow(0.3048, 3), expected, 1e-9);
    };
    loadSideboard();
    // The box has 1 * 0.5 * 0.7 = 0.35 cubic metres and the thin top 1 * 0.5 * 0.02 = 0.01.
    expectVolume(project, 0.36);

    World::changeIn(&project, [&] {
        FamilySymbol* type = findType(project, "Oak");
        kvo::Set<ElementId> offered;
        ParamDefFamType::addPossibleValues(&project, type->getSymbolFamily(), OST_Furniture, &offered, false);
        EXPECT_EQ(offered.size(), 2u);
        for (const ElementId id : offered)
            if (getTypeText(project, id) == "Top : Thick") {
                // Set as a user would, through a parameter value. The thick top has 0.02 cubic
                // metres instead of 0.01, which gives 0.37.
                EXPECT_EQ(type->setParameterValue(type->getParams().lookup_(&project, "Top"),
                                                  ParameterValue::create(ParamStorage(id)).get()),
                          Err_Success);
            }
    });
    expectVolume(project, 0.37);
    // Another 20 mm box at the bottom. It lies within the first one but counts in full, so 0.01 is
    // added. The thick top chosen in the project must remain.
    sideboard.change([&] { drawBox(sideboard, 20); });
    loadSideboard();
    expectVolume(project, 0.38);
    expectVolume(*reopenProject(), 0.38);
    // A single undo has to lead to each state. Activating the type again after the reload must
    // therefore not add a step of its own.
    for (const double volume : {0.37, 0.36}) {  // before the new version, and before the choice
        project.getTransactions().undo();
        expectVolume(project, volume);
    }
}

// A door and a gate share the family of their locks. The gate contains a newer version.
TEST_F(Loading, SharedNestedFamiliesWithOneNameAreMerged) {
    // Only a shared family is expected to become one family in the project. It is set before
    // saving, so that both outer families get it.
    bookcase.change([&] { bookcase.family->setShared(true); });
    save();
    FamilyFile door, gate;
    ASSERT_EQ(Err_Success, loadInto(&door.doc, getPath()));
    // Sets the height of the current type, which is "High", as the checks below show. The door was
    // given the earlier version and the gate gets this one.
    bookcase.change([&] { EXPECT_EQ(Err_Success, bookcase.family->setValue(bookcase.height, 5.0)); });
    save();
    ASSERT_EQ(Err_Success, loadInto(&gate.doc, getPath()));

    // Gives the outer family a type with its own name, then saves and loads it under that name.
    // The nested lock comes with it.
    const auto loadOuter = [&](FamilyFile& outer, const char* name) {
        outer.change([&] { outer.addType(name, {}); });
        const AString path = AString(file.folder.c_str()) + "/" + name + ".zpk";
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(&outer.doc, path));
        ElementId id;
        EXPECT_EQ(Err_Success, loadInto(&project, path, &id));
        return id;
    };
    const auto getLocks = [](const ADocument& document) {
        std::vector<Family*> locks;
        for (ElementId id : document.getElementTable().getIds(Family::s_GetARunTimeClass()))
            if (document.getElementAs<Family>(id)->getName() == "Bookcase")
                locks.push_back(document.getElementAs<Family>(id));
        return locks;
    };
    const ElementId doorId = loadOuter(door, "Door");
    // Just the lock from the door so far, still with its earlier height.
    ASSERT_EQ(1u, getLocks(project).size());
    EXPECT_EQ(getLocks(project)[0], getFamilyMgr(&project)->getLoadedFamilyByName(&project, "Bookcase"));
    const ElementId lowId = findType(project, "Low")->getId();
    EXPECT_NEAR(1800 * kMm, getValue(findType(project, "High"), "Height").getDbl(), 1e-9);
    const auto before = countByClass(project);
    EXPECT_EQ(2u, project.getContentTable()->getGUIDs().size());

    // The first value agrees to the reload and the second one lets it overwrite values. Without
    // the second, the lock could keep the height of the earlier version.
    setFamilyReloadAnswer({true, true, false});
    loadOuter(gate, "Gate");
    EXPECT_EQ(3u, project.getContentTable()->getGUIDs().size());
    ASSERT_EQ(1u, getLocks(project).size());
    // The types of the lock are updated in place, so whatever uses them in the door stays
    // connected.
    EXPECT_EQ(lowId, findType(project, "Low")->getId());
    EXPECT_EQ(5.0, getValue(findType(project, "High"), "Height").getDbl());
    auto expected = before;
    // The gate adds its own family and its one type. The lock it contains must not add anything.
    expected["Family"] += 1;
    expected["FamilySymbol"] += 1;
    EXPECT_EQ(expected, countByClass(project));
    const Owner<ADocument> reopened = reopenProject();
    EXPECT_EQ(1u, getLocks(*reopened).size());
    EXPECT_EQ(5.0, getValue(findType(*reopened, "High"), "Height").getDbl());

    // The door has the new lock, too.
    Owner<ADocument> saved;
    ProjectRef scratch;
    // Writes the door out of the project as a family document. Its lock must be the newer one,
    // which shows that the content of the door was updated along with the elements of the project.
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&project, doorId).exec(scratch, true, &saved, nullptr));
    ASSERT_EQ(1u, getLocks(*saved).size());
    EXPECT_EQ(5.0, getValue(findType(*saved, "High"), "Height").getDbl());

    // One undo takes back the gate together with the update of the shared lock.
    project.getTransactions().undo();
    EXPECT_EQ(before, countByClass(project));
    EXPECT_NEAR(1800 * kMm, getValue(findType(project, "High"), "Height").getDbl(), 1e-9);
}

TEST_F(Loading, SavedOutFamilyBringsTheProjectsTypes) {
    ElementId familyId;
    ASSERT_EQ(Err_Success, load(&familyId));
    World::changeIn(&project, [&] {
        // The types from the file are replaced by one that exists only in the project. The family
        // that is saved out must have this type and not those it was loaded with.
        project.deleteElementAndChildren(findType(project, "Low")->getId());
        project.deleteElementAndChildren(findType(project, "High")->getId());
        FamilySymbol* floor = project.getElementAs<Family>(familyId)->createSymbol();
        project.addSymbol(floor, ElementId());
        floor->setName("Floor");
        floor->getParamsForWrite()->setParam(floor->getParams().lookup_(&project, "Height"), 1600 * kMm);
    });
    const auto before = countByClass(project);
    Owner<ADocument> saved;
    ProjectRef scratch;
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&project, familyId).exec(scratch, true, &saved, nullptr));
    const AString path = (file.folder + "/Lamp.zpk").c_str();
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(saved.get(), path));
    // Saving out must not leave elements in the project, even temporary ones.
    EXPECT_EQ(before, countByClass(project));

    ADocument other;
    World::changeIn(&other, [&] { initStyleSettings(&other, UnitSystem::Metric); });
    ASSERT_EQ(Err_Success, loadInto(&other, path));
    const auto check = [](const ADocument& document) {
        // Exactly one type, so "Low" and "High" must not return from the original content.
        EXPECT_EQ(1u, document.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size());
        ASSERT_TRUE(findType(document, "Floor"));
        EXPECT_NEAR(1600, getValue(findType(document, "Floor"), "Height").getDbl() / kMm, 1e-9);
    };
    check(other);
    ASSERT_EQ(DocumentFile::saveAs(&other, projectFile.path), Err_Success);
    check(*DocumentFile::open(projectFile.path).document);
    auto expected = countByClass(other);
    EXPECT_EQ(226, expected["GStyleElem"]);
    EXPECT_EQ(8, expected["DBViewType"]);
    // For a class that isn't there, the index operator adds an entry of 0. The sum is therefore 0
    // only if the document has neither table.
    EXPECT_EQ(0, expected["KeynoteTable"] + expected["AssemblyCodeTable"]);
}

// Each version is higher than the previous one.
TEST_F(Loading, InstancesFollowEveryNewVersion) {
    bookcase.change([&] { bookcase.family->setShared(true); });
    save();
    constexpr int kNumInstances = 50, kNumVersions = 10;
    constexpr double rise = 10 * kMm;
    ASSERT_EQ(Err_Success, load());
    std::vector<ElementId> ids;
    World::changeIn(&project, [&] {
        const ElementId levelId = Drawing(&project).addLevel(1)->getId();
        for (int i = 0; i < kNumInstances; ++i) {
            double origin[] = {5.0 * i, 0, 1};
            ids.push_back(project.addElement(FamilyInstance::create(&project, origin, findType(project, "Low")->getId(),
                                                                    nullptr, ElementId(), levelId)));
        }
    });
    // The origin of the instance plus the lowest point of its type. This gives the true height
    // whether a new version moves the instance or the geometry within its type.
    const auto getHeight = [](const ADocument& document, ElementId id) {
        const auto* instance = document.getElementAs<FamilyInstance>(id);
        return instance->getTrf().getOrigin().z + instance->getComputedSymbol()->getOutline().getMin().z;
    };
    const double before = getHeight(project, ids[0]);
    const auto counts = countByClass(project);
    for (int version = 1; version <= kNumVersions; ++version) {
        // Raises the whole bookcase by 10 mm. Version 3 is thus 30 mm above the start, which is
        // what the instances are compared with.
        bookcase.change([&] { Drawing::move(bookcase.floor, {0, 0, rise}); });
        save();
        ASSERT_EQ(Err_Success, load());
        for (ElementId id : ids)
            ASSERT_NEAR(before + version * rise, getHeight(project, id), 1e-9) << version;
    }
    // Ten reloads must not leave behind old types, families or parameters.
    EXPECT_EQ(counts, countByClass(project));
    const Owner<ADocument> reopened = reopenProject();
    EXPECT_EQ(1u, reopened->getContentTable()->getGUIDs().size());
    EXPECT_NEAR(before + kNumVersions * rise, getHeight(*reopened, ids.back()), 1e-9);
    // Each load is one step, including the update of all instances.
    for (int i = 0; i < kNumVersions; ++i)
        project.getTransactions().undo();
    EXPECT_NEAR(before, getHeight(project, ids[0]), 1e-9);
}

// The user decides whether changed values are kept or replaced with those of the new version.
TEST_F(Loading, UserDecidesWhetherReloadingOverwritesValues) {
    ASSERT_EQ(Err_Success, load());
    const auto getLow = [&] { return getValue(findType(project, "Low"), "Height").getDbl(); };
    const double loaded = getLow();
    // The value is changed to 7 before each reload. If overwriting is refused it stays at 7, and
    // otherwise it returns to the 900 mm that were loaded first.
    for (const bool overwrites : {false, true}) {
        World::changeIn(&project, [&] {
            FamilyParams* params = findType(project, "Low")->getParamsForWrite();
            params->setParam(params->lookup_(&project, "Height"), 7.0);
        });
        // Without a change, the file would be the same version, and the user's answer would make
        // no difference.
        bookcase.change([&] { bookcase.addLevel(4); });
        save();
        setFamilyReloadAnswer({true, overwrites, std::nullopt});
        EXPECT_EQ(Err_Success, load());
        EXPECT_EQ(overwrites ? loaded : 7.0, getLow());
    }
    // The first value refuses the reload as a whole. This is reported as a failure, and the
    // project must keep the earlier version.
    setFamilyReloadAnswer({false, false, std::nullopt});
    bookcase.change([&] { bookcase.addLevel(5); });
    save();
    const auto before = countByClass(project);
    EXPECT_EQ(Err_Failure, load());
    EXPECT_EQ(before, countByClass(project));
}

// Each thread has its own project and its own user.
TEST_F(Loading, ReloadAnswersApplyOnlyToTheirThread) {
    std::vector<AString> versions;
    // All the files are written before the threads start, which then only read them. Each one is
    // in its own folder, because the name of the file is the name of the family.
    for (int i = 0; i < 5; ++i) {
        const std::string folder = file.folder + "/" + std::to_string(i);
        std::filesystem::create_directory(folder);
        bookcase.change([&] { bookcase.addLevel(4 + i); });
        versions.push_back((folder + "/Bookcase.zpk").c_str());
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&bookcase.doc, versions.back()));
    }
    std::vector<std::thread> threads;
    // The answer is captured by value, since the loop variable changes and ends while the threads
    // are running. The paths are shared and no longer change.
    for (const bool overwrites : {false, true})
        threads.emplace_back([&, overwrites] {
            setFamilyReloadAnswer({true, overwrites, std::nullopt});
            ADocument own;
            World::changeIn(&own, [&] { initStyleSettings(&own, UnitSystem::Metric); });
            for (const AString& version : versions) {
                EXPECT_EQ(Err_Success, loadInto(&own, version));
                FamilySymbol* low = findType(own, "Low");
                // The first load has nothing to overwrite. Before each later one, the height was
                // set to 7, so 900 mm shows that this thread's answer was to overwrite, and 7 that
                // it was to keep. An answer shared by both threads would fail in one of them.
                if (version != versions[0]) {
                    EXPECT_NEAR(overwrites ? 900 * kMm : 7.0, getValue(low, "Height").getDbl(), 1e-9);
                }
                World::changeIn(&own, [&] {
                    FamilyParams* params = low->getParamsForWrite();
                    params->setParam(params->lookup_(&own, "Height"), 7.0);
                });
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    // Each load claims one report itself, but both threads do so at the same time. This takes what
    // is left, after both have ended.
    while (claimReport("Uugh - could not find a preview-worthy view")) {
    }
}

TEST_F(Loading, InvalidNamesAreRefusedForFamiliesAndTypes) {
    load();
    FamilySymbol* type = findType(project, "Low");
    ASSERT_TRUE(type);
    Family* family = type->getSymbolFamily();
    const AString name = family->getName();
    World::changeIn(&project, [&] {
        // The family and its type go through the same naming helper, so both must refuse an empty
        // name, a blank one and one with a line break.
        for (Element* element : {static_cast<Element*>(family), static_cast<Element*>(type)})
            for (const char* bad : {"", " ", "Low\nHigh"})
                EXPECT_EQ(NamingHelper::createHelper(element)->setName(&project, bad), Err_InvalidInput) << bad;
    });
    EXPECT_EQ(family->getName(), name);
    EXPECT_EQ(findType(project, "Low"), type);
}

TEST_F(Loading, SavingOutAFamilyLeavesItUnchanged) {
    ElementId familyId;
    ASSERT_EQ(Err_Success, load(&familyId));
    // Writes the whole family element as text, so a change in any part that is written is found,
    // not just in the parts a test would think of.
    const auto describe = [&] { return std::string(ObjectWriter().write(*project.getElement(familyId))); };
    // Sets the current type to the first one. If saving switched to another type and didn't return
    // to this one, the texts would differ.
    World::changeIn(&project,
                    [&] { project.getElementAs<Family>(familyId)->getFamilyTypeTableForWrite()->setIndex(0); });
    const std::string before = describe();
    Owner<ADocument> out;
    ProjectRef scratch;
    EXPECT_EQ(Err_Success, LoadedFamilySaver(&project, familyId).exec(scratch, true, &out, nullptr));
    // Compared within EXPECT_TRUE, so that a failure doesn't print both long texts.
    EXPECT_TRUE(before == describe());
}

// The only type has the name of the family.
TEST_F(Loading, FamilyWithoutTypesCanBeReloaded) {
    FamilyFile box;
    const AString path = (file.folder + "/Box.zpk").c_str();
    ElementId familyId;
    // The first round loads the family and the next two replace it. Since the file has no types,
    // the one made for it must be found again by its name and moved to the new family.
    for (int version = 1; version < 4; ++version) {
        box.change([&] { box.addParameter(AString::format("Extra %d", version), version); });
        ASSERT_EQ(DocumentFile::saveAs(&box.doc, path), Err_Success);
        ASSERT_EQ(loadInto(&project, path, &familyId), Err_Success) << version;
        const FamilySymbol* type = findType(project, "Box");
        ASSERT_TRUE(type) << version;
        EXPECT_EQ(type->getSymbolFamilyId(), familyId);
        // The type also needs the parameter that this version added, with its value. For version
        // 3, "Extra 3" is 3.
        EXPECT_EQ(getValue(type, AString::format("Extra %d", version).c_str()).getDbl(), version);
    }
}

// In a family document, the nested family is a member of the outer one, and its types are used in family type
// parameters.
TEST_F(Loading, NestedFamiliesInAFamilyDocumentAreReplaced) {
    for (const bool isSeparated : {true, false}) {
        // Turns separation off for the second round only, and ends with it. An optional is used
        // because the guard acts for as long as it exists.
        std::optional<TempDisableFamilySeparation> inDocument;
        if (!isSeparated)
            inDocument.emplace();
        FamilyFile unit;
        ElementId nestedId, insideId;
        ASSERT_EQ(Err_Success, loadInto(&unit.doc, getPath(), &nestedId));
        const ElementId lowId = findType(unit.doc, "Low")->getId();
        unit.change([&] {
            Owner<ParamDef> inside(new ParamDefFamType(ElementId(), OST_Furniture));
            inside->setName_("Inside");
            // The parameter refers to "Low" by its id in this document, so the id must stay the
            // same when the nested family is replaced.
            insideId = unit.family->createParam(std::move(inside), lowId);
        });
        const auto before = countByClass(unit.doc);
        for (int i = 0; i < 2; ++i) {
            // The same bookcase is used in both rounds. The names contain the round as well, as in
            // "Extra 10" and "Extra 01", so that none is added twice.
            bookcase.change([&] { bookcase.addParameter(AString::format("Extra %d%d", isSeparated, i), i); });
            save();
            ASSERT_EQ(Err_Success, loadInto(&unit.doc, getPath(), &nestedId));
            // The id is new after each load, and the outer family must list the new one as its
            // member.
            EXPECT_TRUE(unit.family->containsElementId(nestedId));
        }
        ParamStorage value;
        EXPECT_EQ(Err_Success, unit.family->getDefaultParams()->getParam(&unit.doc, insideId, &value));
        EXPECT_EQ(lowId, value.getElemId());
        EXPECT_EQ(nestedId, findType(unit.doc, "Low")->getSymbolFamilyId());
        auto expected = before;
        // One parameter from each of the two versions. Everything else must be replaced, not
        // added.
        expected["ParamElemFamily"] += 2;
        EXPECT_EQ(expected, countByClass(unit.doc)) << isSeparated;
        for (int i = 0; i < 2; ++i)
            unit.doc.getTransactions().undo();
        EXPECT_EQ(before, countByClass(unit.doc));
    }
}

// The bookcase gets longer in the next version, and references to its far end must remain valid.
TEST_F(Loading, ReloadingKeepsInstanceReferencesValid) {
    ASSERT_EQ(Err_Success, load());
    FamilyInstance* instance = nullptr;
    World::changeIn(&project, [&] {
        double origin[] = {5, 0, 0};
        instance = FamilyInstance::create(&project, origin, findType(project, "Low")->getId(), nullptr, ElementId(),
                                          Drawing(&project).addLevel(0)->getId());
        project.addElement(instance);
    });
    // Finds the end through its reference name, as a dimension would. There must be exactly one,
    // since the first is used.
    const auto getEnd = [&] {
        const OwnerArr<Pick> ends = instance->getReferences(FamilyInstanceReferenceType::Right);
        GeomRef end;
        EXPECT_TRUE(ends.size() == 1 && instance->convertPickToGeomRef(*ends[0], &end));
        return end;
    };
    const auto getLength = [&] { return instance->getComputedSymbol()->getOutline().getMax().x / kMm; };
    const GeomRef before = getEnd();
    EXPECT_NEAR(900, getLength(), 1e-6);
    bookcase.change([&] {
        // The first type is "Low", which the instance uses. setValue changes the current type, so
        // it has to be chosen first.
        EXPECT_EQ(Err_Success, bookcase.family->setCurrentType(0));
        EXPECT_EQ(Err_Success, bookcase.family->setValue(bookcase.height, 1300 * kMm));
    });
    save();
    // Overwriting is needed here, or "Low" could keep its 900 mm and the test would show nothing
    // about a longer bookcase.
    setFamilyReloadAnswer({true, true, std::nullopt});
    EXPECT_EQ(Err_Success, load());
    EXPECT_NEAR(1300, getLength(), 1e-6);
    // The end has moved by 400 mm, but the reference to it must be equal to the old one, so that
    // dimensions attached to it still find it.
    EXPECT_EQ(before, getEnd());
}

// A 1200 mm table, dimensioned from its centre, 2000 mm from a wall. The next version is 1600 mm wide.
TEST_F(Loading, ReloadingKeepsDimensionsOnInstances) {
    FamilyFile table;
    ElementId width;
    table.change([&] {
        width = table.addParameter("Width", 1200 * kMm);
        RefPlane* planes[] = {table.addPlane(0, 0), table.addPlane(0, -600 * kMm), table.addPlane(0, 600 * kMm)};
        planes[0]->setDefinesOrigin(true);
        planes[1]->setReferenceName(FamilyPredefRef::Left);
        planes[2]->setReferenceName(FamilyPredefRef::Right);
        const Arr<GeomRef> all = {Drawing::refTo(planes[1]), Drawing::refTo(planes[0]), Drawing::refTo(planes[2])};
        // Keeps the origin in the middle when the width changes. At 1600 mm, the sides are at -800
        // and 800 mm, so the left one moves 200 mm towards the wall.
        LinearConstraint::create(&table.doc, all, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
        table.addDimension(planes[1], planes[2], {1, 0, 0})->setSegParamId(table.evaluator, 0, width);
        VarSketch* outline =
            table.addSketch(table.addSketchPlane(table.addLevel(0)),
                            {{-600 * kMm, 0, 0}, {600 * kMm, 0, 0}, {600 * kMm, 2, 0}, {-600 * kMm, 2, 0}});
        table.addDimension(planes[1], outline->getCurveElem(3), {1, 0, 0}, outline, true);
        table.addDimension(planes[2], outline->getCurveElem(1), {1, 0, 0}, outline, true);
        ExtrusionElem::create(&table.doc, outline, 0, 700 * kMm);
        EXPECT_EQ(table.addType("Dining", {{width, 1200 * kMm}}), Err_Success);
    });
    const AString path = (file.folder + "/Table.zpk").c_str();
    const auto loadTable = [&] {
        EXPECT_EQ(DocumentFile::saveAs(&table.doc, path), Err_Success);
        EXPECT_EQ(loadInto(&project, path), Err_Success);
    };
    loadTable();
    LinearConstraint* dimension = nullptr;
    World::changeIn(&project, [&] {
        Drawing draw(&project);
        const Level* level = draw.addLevel(0);
        const ElementId wallType = draw.draw(new BasicWallType(&project, 300 * kMm, WallFunction::Exterior))->getId();
        const double line = -150 * kMm;  // puts its face at 0
        const VWall* wall =
            makeNewWall(WallClass::Basic, &project, GLine({line, -5, 0}, {line, 5, 0}), wallType, level->getId(), 8);
        XYZ at(2000 * kMm, 0, 0);
        auto* instance = draw.draw(FamilyInstance::create(&project, at.data(), findType(project, "Dining")->getId(),
                                                          nullptr, ElementId(), level->getId()));
        // The faces of the wall and the edges of the table are read below, within the same change,
        // so they have to be computed first.
        project.regenerate(RegenerateOptions("Before it is measured"));
        GeomRef edge;
        EXPECT_TRUE(
            instance->convertPickToGeomRef(*instance->getReferences(FamilyInstanceReferenceType::Left)[0], &edge));
        for (int side : {0, 1}) {
            const GeomRef face(wall->getId(), wall->getSideFaceId(side, false));
            Plane plane;
            EXPECT_EQ(wall->getPlaneFromGeomRef(face, &plane, nullptr), Err_Success);
            // The wall is 300 mm thick and its line is at -150 mm, so its faces are at -300 mm and
            // 0. Only the one at 0, which faces the table, lies beyond the line and gets the
            // dimension.
            if (plane.getOrigin().x > line)
                dimension = LinearConstraint::create(&project, {face, edge}, {1, 0, 0}, {0, 0, 1});
        }
    });
    // Finds the dimension by its id, so that a reopened project can be measured too.
    const auto expectMeasured = [&](const ADocument& document, double expected) {
        double value = 0;
        ASSERT_EQ(document.getElementAs<LinearConstraint>(dimension->getId())->measureSeg(0, &value), Err_Success);
        EXPECT_NEAR(value / kMm, expected, 1e-6);
    };
    // The table is placed at 2000 mm and its left side is 600 mm from its centre, which leaves
    // 1400. After the reload, 800 mm leave 1200.
    expectMeasured(project, 1400);
    table.change([&] {
        EXPECT_EQ(table.family->setCurrentType(0), Err_Success);
        EXPECT_EQ(table.family->setValue(width, 1600 * kMm), Err_Success);
    });
    setFamilyReloadAnswer({true, true, std::nullopt});
    loadTable();
    expectMeasured(project, 1200);
    expectMeasured(*reopenProject(), 1200);
    project.getTransactions().undo();
    expectMeasured(project, 1400);
}

// Required elements are missing from the file. Whether or not the load succeeds, the project must stay intact.
TEST_F(Loading, DamagedFamilyFileLeavesTheProjectIntact) {
    for (int seed = 0; seed < 4; ++seed) {
        // A fixed seed removes the same elements in each run, so a failure can be repeated with
        // the number that is shown.
        std::mt19937 random(seed);
        // A copy is damaged, because the bookcase is needed intact for the next seed.
        const Owner<ADocument> damaged = ContentTable::copyDoc(&bookcase.doc);
        {
            const ADocument::LoadingScope loading(damaged.get());
            // About one in six elements is removed. Styles and the family itself are spared, and
            // since they are tested first, they don't use up a random number.
            for (ElementId id : damaged->getAllElementIds())
                if (!damaged->getElementAs<GStyleElem>(id) && id != damaged->getOwnerFamilyId() && random() % 6 == 0)
                    damaged->removeElement_(id);
        }
        const AString path = (file.folder + "/Damaged.zpk").c_str();
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(damaged.get(), path));
        const auto before = countByClass(project);
        std::optional<TempDisableFamilySeparation> inDocument;
        // Odd seeds load the content into the project itself, and even ones keep it separate, so
        // both ways meet damaged files.
        if (seed % 2)
            inDocument.emplace();
        const int numSteps = project.getTransactions().getNumUndoSteps();
        const Err result = loadInto(&project, path);
        // Counts references to elements that don't exist, over the whole project. Negative ids
        // aren't looked up. A load that succeeds may leave something out, but then nothing may
        // still refer to it.
        int numMissing = 0;
        for (ElementId id : project.getAllElementIds()) {
            kvo::Set<ElementId> named;
            collectElementIds(*project.getElement(id), &named);
            for (ElementId other : named)
                numMissing += other.getInt() >= 0 && !project.getElement(other);
        }
        EXPECT_EQ(0, numMissing) << seed;
        // A load that fails must not have added anything. One that succeeds is judged by the
        // references above and by the undo below.
        EXPECT_TRUE(result == Err_Success || before == countByClass(project)) << seed;
        // Undoes what the load added, however many steps that was. The next seed then starts with
        // the same project.
        while (project.getTransactions().getNumUndoSteps() > numSteps)
            project.getTransactions().undo();
        EXPECT_EQ(before, countByClass(project)) << seed;
    }
    ReportSinks::clear();  // caused by the damage
}

TEST_F(Loading, InstancesWithAWrongTypeAreRepaired) {
    ASSERT_EQ(Err_Success, load());
    // The instance is created with the first type. The second one serves as the wrong type.
    const ElementId ids[] = {findType(project, "Low")->getId(), findType(project, "High")->getId()};
    FamilyInstance* instance = nullptr;
    World::changeIn(&project, [&] {
        double origin[] = {5, 0, 0};
        instance = FamilyInstance::create(&project, origin, ids[0], nullptr, ElementId(),
                                          Drawing(&project).addLevel(0)->getId());
        project.addElement(instance);
    });
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    EXPECT_TRUE(
        module->isFamInUse(&project, project.getElementAs<Family>(findType(project, "Low")->getSymbolFamilyId())));
    World::changeIn(&project, [&] {
        // With nothing damaged yet, there must be nothing to repair.
        EXPECT_FALSE(module->repairGhostSlavesOfInstances(&project, nullptr));
        // Writes the id directly into the data of the instance, so that it names "High" although
        // it was created with "Low".
        instance->getInstanceInfoForWrite().setSymbolId(ids[1]);  // damages the instance
        { const Owner<kvo::Closure0<void>> merge = module->newGhostSlaveFamSymChecker(&project); }
        // The checker exists only within the braces above. When it is gone, the instance must have
        // its first type again.
        EXPECT_EQ(ids[0], instance->getComputedSymbolId());
    });
    // The repair reports what it found, and this report is expected.
    EXPECT_TRUE(claimReport("Found ghost slave symbols BEFORE merge!"));

    // Damages the instance once more, this time to save it, as the first damage was repaired.
    World::changeIn(&project, [&] { instance->getInstanceInfoForWrite().setSymbolId(ids[1]); });
    const TempFile damaged;
    ASSERT_EQ(DocumentFile::saveAs(&project, damaged.path), Err_Success);
    for (const bool isRepaired : {false, true}) {
        const DebugModes::ScopedDebugMode repair("GhostSlavesRepairOnFileOpen", isRepaired);
        const Owner<ADocument> opened = DocumentFile::open(damaged.path).document;
        // Without the debug mode, the index is 1 and the wrong type stays as it was saved. With
        // it, the index is 0 and opening the file has put the first type back.
        EXPECT_EQ(opened->getElementAs<FamilyInstance>(instance->getId())->getComputedSymbolId(), ids[!isRepaired]);
    }
}
