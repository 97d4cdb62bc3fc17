// One nested family is replaced with another everywhere in a project and its families.
#include "Family/FamilyMgr.h"
#include "Family/FamilyUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "Types/FamilySymbol.h"
#include "tests/Loading/FamilyFile.h"

namespace {

// Replaces a nested family in a project and checks the effect by measuring. BoxFamily draws a
// plain box with one type; the Dresser fixture nests a knob in a dresser, loads the dresser and a
// separate bar into a project and places one dresser. The knob and the bar stick out of the front
// by different amounts, so the total depth tells which of them is in place. The test follows that
// depth through substitution, undo, saving the family and reopening the project.
struct BoxFamily : FamilyFile {
    BoxFamily(const XYZ& size, bool isShared) {
        change([&] {
            family->setShared(isShared);
            family->setUseFamilyOrigin(true);
            // One corner lies at the origin and the box extends towards positive x and y, so a
            // part placed at y = 500 mm reaches 500 mm plus its own depth.
            VarSketch* outline = addSketch(addSketchPlane(addLevel(0)),
                                           {{0, 0, 0}, {size.x, 0, 0}, {size.x, size.y, 0}, {0, size.y, 0}});
            ExtrusionElem::create(&doc, outline, 0, size.z);
        });
        change([&] { addType("Standard", {}); });
    }
};

// The folder of the first temporary file receives the family files, and the second is for the
// project.
struct Dresser : testing::Test {
    TempFile file, projectFile;
    ADocument project;
    ElementId dresserId, knobId, barId;
    FamilyInstance* placed = nullptr;

    Dresser() {
        // The depths matter: 40 mm for the knob and 25 mm for the bar. Both are shared, so that
        // the project has them as families of their own and not just as parts of the dresser.
        BoxFamily knob({40 * kMm, 40 * kMm, 40 * kMm}, true), bar({200 * kMm, 25 * kMm, 20 * kMm}, true);
        BoxFamily dresser({800 * kMm, 500 * kMm, 900 * kMm}, false);
        // The knob has to be in the dresser's document before an instance can be drawn there, and
        // the dresser is saved further down with the knob inside.
        load(&dresser.doc, save(&knob.doc, "Knob"));
        dresser.change([&] {
            // At y = 500 mm, the face of the dresser, so the knob lies wholly in front of it.
            XYZ front(300 * kMm, 500 * kMm, 600 * kMm);
            dresser.draw(FamilyInstance::create(&dresser.doc, front.data(), findType(dresser.doc, "Knob")->getId()));
        });
        World::changeIn(&project, [&] { initStyleSettings(&project, UnitSystem::Metric); });
        dresserId = load(&project, save(&dresser.doc, "Dresser"));
        barId = load(&project, save(&bar.doc, "Bar"));
        // The project did not load the knob itself. It arrived with the dresser, so its id is
        // found by name.
        knobId = findFamily(project, "Knob")->getId();
        World::changeIn(&project, [&] {
            XYZ origin;
            placed = FamilyInstance::create(&project, origin.data(), findType(project, "Dresser")->getId());
            project.addElement(placed);
        });
    }
    AString save(ADocument* doc, const char* name) {
        const AString path = AString(file.folder.c_str()) + "/" + name + ".zpk";
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(doc, path));
        return path;
    }
    static ElementId load(ADocument* host, const AString& path) {
        ElementId id;
        EXPECT_EQ(Err_Success,
                  ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(host, path, &id, nullptr));
        // Repeated until no such report is left, as one load can bring several families.
        while (claimReport("Uugh - could not find a preview-worthy view")) {
        }  // the family has no drawn views
        return id;
    }
    static Family* findFamily(const ADocument& doc, const char* name) {
        for (ElementId id : doc.getElementTable().getIds(Family::s_GetARunTimeClass()))
            if (doc.getElementAs<Family>(id)->getName() == name)
                return doc.getElementAs<Family>(id);
        return nullptr;
    }
    // The first visible type is enough, because a BoxFamily has a single one.
    static FamilySymbol* findType(const ADocument& doc, const char* family) {
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = doc.getElementAs<FamilySymbol>(id); type->getFamilyName() == family && !type->isASlave())
                return type;
        return nullptr;
    }
    // The extent along y, in millimetres, of the placed dresser together with the instances nested
    // in it. Instances without a box are skipped, and the result is 0 if none has one.
    static double depthOf(const ADocument& doc, ElementId dresser) {
        Outline box;
        Arr<ElementId> ids;
        Arr<const FamilyInstance*> instances;
        doc.getElementAs<FamilyInstance>(dresser)->addAllInstances(nullptr, &instances);
        for (const FamilyInstance* instance : instances)
            if (Outline own; instance->getBBox(&own))
                box.addOutline(own);
        return box.isEmpty() ? 0 : (box.getMax().y - box.getMin().y) / kMm;
    }
};

TEST_F(Dresser, KnobCanBeSubstitutedWithABar) {
    // The dresser is 500 mm deep and the knob adds 40. With the bar it is 500 + 25 = 525.
    EXPECT_NEAR(depthOf(project, placed->getId()), 540, 1e-6);
    // Run twice, with an undo in between, so the manager is fetched anew inside each change.
    const auto substitute = [&] {
        World::changeIn(&project, [&] {
            SubstitutionManager* manager = getOrCreateSubstitutionManager(&project);
            SubstitutionData& data =
                manager->getSubstitutionDataForEditor(SubstitutionStrategy::Editor, SubstitutionNodeType::Substituted);
            EXPECT_EQ(Err_Success, manager->substituteAtRuntime({knobId}, {barId}, nullptr, &data,
                                                                SubstitutionNodeType::Substituted));
        });
    };
    substitute();
    EXPECT_NEAR(depthOf(project, placed->getId()), 525, 1e-6);
    // A single undo has to take back the whole substitution, including the new shape of the placed
    // dresser.
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(depthOf(project, placed->getId()), 540, 1e-6);
    substitute();

    Owner<ADocument> saved;
    ProjectRef scratch;
    // The nested family must be replaced inside the dresser family as well, not just in what the
    // project shows. Taking the family out as a document proves it.
    ASSERT_EQ(Err_Success, LoadedFamilySaver(&project, dresserId).exec(scratch, true, &saved, nullptr));
    EXPECT_TRUE(findFamily(*saved, "Bar"));
    EXPECT_FALSE(findFamily(*saved, "Knob"));
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&project, projectFile.path));
    const Owner<ADocument> opened = DocumentFile::open(projectFile.path).document;
    // Ids survive saving, so the id of the placed dresser also finds it in the reopened project.
    EXPECT_NEAR(depthOf(*opened, placed->getId()), 525, 1e-6);
}

}  // namespace
