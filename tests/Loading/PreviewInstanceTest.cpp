// Types are previewed with instances that are far away, in their own hosts.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

// Creates the preview of a door type and checks that it stands in a wall of its own, far from the
// model. A door family is saved and loaded into a project with one level, which gives the type to
// preview. Creation is tried with a wrong id first, then with the type, and a single undo must
// remove everything it added.
TEST(PreviewInstance, DoorPreviewHasItsOwnWallAndCleansUp) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    TempFile file;
    ADocument door, project;
    initStyleSettings(&door, UnitSystem::Metric);
    ASSERT_TRUE(module->initNewFamilyDocument(&door, AString(), OST_Doors));
    World::changeIn(&door, [&] { getOwnerFamily(&door)->addType("Standard"); });
    // The family is loaded by path below, so it has to be on disk first.
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&door, file.path));
    ElementId levelId, familyId;
    World::changeIn(&project, [&] {
        initStyleSettings(&project, UnitSystem::Metric);
        levelId = Drawing(&project).addLevel(0)->getId();
    });
    ASSERT_EQ(Err_Success, ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, file.path.c_str(),
                                                                                           &familyId, nullptr));
    ElementId typeId;
    // Keeps the last id found. The family was given one type, so there is no choice to make here.
    for (ElementId id : project.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        typeId = id;

    ElementId previewType, preview, host;
    // Each call writes its results into the three ids above, which the checks below then read.
    const auto create = [&](ElementId type) {
        return module->createPreviewInstance(&project, type, levelId, ElementId(), &previewType, &preview, &host);
    };
    const std::vector<ElementId> before = project.getAllElementIds();
    World::changeIn(&project, [&] { EXPECT_NE(create(familyId), Err_Success) << "it is no type"; });
    // A refused call must not leave a half-made preview behind, such as a wall without its door.
    EXPECT_EQ(project.getAllElementIds(), before);
    ASSERT_EQ(World::changeIn(&project, [&] { EXPECT_EQ(create(typeId), Err_Success); }), Err_Success);
    const auto* instance = project.getElementAs<FamilyInstance>(preview);
    const auto* wall = project.getElementAs<VWall>(host);
    ASSERT_TRUE(instance && wall);
    EXPECT_TRUE(project.getElementAs<FamilySymbol>(previewType)->isPreview());
    EXPECT_EQ(instance->getHostId(), host);
    // Door and wall are both checked, since the door would lose its host if just one of them were
    // moved away.
    EXPECT_GT(instance->getTrf().getOrigin().x, 9000);
    Outline box;
    ASSERT_TRUE(wall->getBBox(&box));
    EXPECT_GT(box.getMin().x, 9000);
    EXPECT_FALSE(module->familyPreviewShouldHaveSpecificDBView(instance));
    // The preview type, the door and its wall were made in one change, so one undo must bring back
    // the same list of ids.
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_EQ(project.getAllElementIds(), before);
}

}  // namespace
