// A file with damaged curtain walls is either refused with a reason, or they can still be changed and deleted.
#include "TovelDB/Transactions/FailureIds.h"
#include "tests/Mullara/CurtainProject.h"
#include "tests/support/FileDamage.h"

namespace {

// Changes the text of saved projects with a curtain wall, then opens and edits the result. The
// first test leaves the damage to expectSound and passes it a callback with the edits, while the
// other two save a file and replace one chosen value through rewrite. The opened document exists
// beside doc, so fixture elements such as front are used for their ids, and the wall is looked up
// again in the opened document.
struct DamagedCurtainsTest : CurtainProject, FileDamage {};

TEST_F(DamagedCurtainsTest, DamagedCurtainWallsAreRefusedOrRemainUsable) {
    const FamilySymbol* bar = loadMullionFamily("Bar", 0.2, 0.2);
    change([&] {
        for (const ElementId param : {AUTO_MULLION_BORDER, AUTO_MULLION_LINE})
            EXPECT_EQ(curtain->setMemberTypeId(param, bar->getId()), Err_Success);
        addLine(front, GridDirection::Upright, 4);
    });
    expectSound(&doc, 15, [&](ADocument* opened) {
        const auto onFront = [&](auto work) {
            World::changeIn(
                opened,
                [&] {
                    // Looked up in each change, because a damaged file may have lost the wall and
                    // an earlier edit may have removed it. Without a wall the edit does nothing.
                    if (auto* wall = opened->getElementAs<VWall>(front->getId()))
                        work(wall);
                },
                true);
        };
        onFront([&](VWall* wall) { CurtainGridLine::create(wall, GridDirection::Level, 2); });
        onFront([&](VWall* wall) { wall->setHeight(7); });
        // Deleting comes last, since the other two edits need the wall.
        onFront([&](VWall* wall) { opened->deleteElementAndChildren(wall->getId()); });
    });
}

TEST_F(DamagedCurtainsTest, InvalidGridDirectionsAreHarmless) {
    const CurtainGridLine* line = nullptr;
    const FamilySymbol* bar = loadMullionFamily("Bar", 0.2, 0.2);
    change([&] {
        line = addLine(front, GridDirection::Level, 3);
        EXPECT_EQ(curtain->setMemberTypeId(AUTO_MULLION_LINE, bar->getId()), Err_Success);
    });
    // The level line is the first one drawn here, so its tag is FirstDrawn, not FirstDrawn + 1 as
    // in a grid that got an upright line before it.
    const FamilyInstance* mullion = getMember(front, GridPlace::OnLevel, {GridLineTag::Left, GridLineTag::FirstDrawn});
    ASSERT_TRUE(mullion);
    const std::pair<ElementId, std::string> rows[] = {{line->getId(), "\"m_direction\":"},
                                                      {mullion->getId(), "\"kind\":"}};
    for (const auto& [id, field] : rows) {
        // Each row saves the intact doc again, so only one value is wrong at a time.
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        // A lambda cannot capture the structured binding field before C++20, hence the copy in
        // name.
        rewrite(file.path, id, [&, name = field](std::string text) {
            const size_t at = text.find(name);
            EXPECT_NE(at, text.npos) << text;
            // Replaces the name and the one character after it, so "kind":1 becomes "kind":99999.
            // Further digits of a longer value would remain behind the new ones.
            return at == text.npos ? text : text.replace(at, name.size() + 1, name + "99999");
        });
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        ASSERT_TRUE(opened);
        // Touching everything makes regeneration use the invalid value. Its result is not checked,
        // but the change of height after it must succeed.
        World::changeIn(
            opened.get(), [&] { markAllAtomsTouched(opened.get()); }, true);
        EXPECT_EQ(World::changeIn(opened.get(), [&] { opened->getElementAs<VWall>(front->getId())->setHeight(7); }),
                  Err_Success);
        ReportSinks::clear();
    }
}

TEST_F(DamagedCurtainsTest, CurtainTypeUsingItselfAsPanelIsIgnored) {
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const std::string panelId = std::to_string(glass->getId().getInt()),
                      ownId = std::to_string(curtain->getId().getInt());
    rewrite(file.path, curtain->getId(), [&](std::string text) {
        // If either text is not found, at is npos and the file stays intact. The test then fails
        // below, where it expects one failure.
        const size_t at = text.find(panelId, text.find("m_memberTypeIds"));
        return at == text.npos ? text : text.replace(at, panelId.size(), ownId);
    });
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    const auto* wall = opened->getElementAs<VWall>(front->getId());
    const FamilyInstance* panel = getMember(wall, GridPlace::Cell, {GridLineTag::Left, GridLineTag::Bottom});
    ASSERT_TRUE(panel);
    EXPECT_EQ(World::changeIn(opened.get(), [&] { lockElement(opened.get(), panel->getId(), true); }), Err_Success);
    // The whole wall is one glass panel of 12 * 6 * 0.1 = 7.2, so the type's reference to itself
    // did not affect it.
    EXPECT_EQ(getVolumes(wall), std::vector<double>{7.2});
    const auto& shown = opened->getFailures()->getShown();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0].id, WallFailures::RecursionParameterIgnored);
}

}  // namespace
