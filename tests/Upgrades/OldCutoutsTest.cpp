// Walls in older documents have one step per cut.
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/OldDocument.h"

#include <map>
#include <set>

namespace {

// Turns the cut of a window in a wall into two older steps and checks that opening the file merges
// them into one. The test first changes the steps in memory, then their text in the stored file,
// since the old class name and cut indexes exist only there. Ids, face tags and face histories
// noted beforehand show whether the remaining step is the original one. A regeneration at the end
// shows that it still cuts.
struct OldWalls : FurnishedProject {
    // Replaces the inherited TearDown, so none of its steps run after these tests.
    void TearDown() override {}
    // Tags shared by several faces count once.
    static std::set<int> facesOf(const Element* wall) {
        std::set<int> tags;
        for (int i = 0; i < wall->getGeometry()->getNumFaces(); ++i)
            tags.insert(wall->getGeometry()->getFace(i)->getTag());
        return tags;
    }
    // Changes only the first match at or after from. Without a match the test fails but the text
    // is returned as it is, because replacing at npos would throw.
    static std::string replaced(std::string text, const std::string& today, const std::string& old, size_t from = 0) {
        const size_t at = text.find(today, from);
        EXPECT_NE(at, text.npos) << today << " is not in " << text;
        return at == text.npos ? text : text.replace(at, today.size(), old);
    }
};

// The first step is of the class for families; the second one repeats the cut of a window in a joined wall.
TEST_F(OldWalls, OldWindowCutsKeepFacesAndGetOneStep) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3)); });
    const FamilyInstance* window = placeIn(type, {5, 0, 0}, wall);
    const std::set<int> faces = facesOf(wall);
    ASSERT_GE(faces.size(), 9u);
    int stepId = -1;
    std::map<int, FaceHist> histories;  // of the sides of the opening
    {
        const ADocument::LoadingScope unnoticed(&doc);
        ASSERT_TRUE(WallCutoutGStepBase::findWallCutoutGStepBase(wall, window->getId(), &stepId, true));
        GeomStepList& steps = wall->getGeomStepsForWrite();
        GeomStep* step = steps.findGStepForWrite(stepId);
        for (const int face : faces)
            if (FaceHist history; step->getFaceHistForId(face, &history)) {
                // The intact history is saved before its entry is overwritten; the opened step is
                // compared with this copy.
                histories[face] = history;
                history[2] = -1;
                step->replaceFaceHist(face, history);
            }
        // A second step for the same window, which makes the cut a duplicate.
        steps.addGStep(new WallCutoutGStep(wall, window->getId(), false));
    }
    OldDocument old(doc, 1175);
    FileDamage::rewrite(old.file.path, wall->getId(), [&](std::string text) {
        const std::string today = "\"m_insertId\":", first = "\"m_cutIdx\":0,\"m_insertId\":",
                          second = "\"m_cutIdx\":1,\"m_insertId\":";
        text = replaced(text, today, first);
        // The new text contains the searched key as well, so the second search starts behind it.
        // Otherwise index 1 would land in the first step again.
        text = replaced(text, today, second, text.find(first) + first.size());
        // Only the first step gets the class for families; the second keeps its current one.
        return replaced(text, "\"WallCutoutGStep\"", "\"FamilyHostCutoutGStep\"");
    });
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_TRUE(old.opened.leftOut.empty());
    const Element* openedWall = opened->getElement(wall->getId());
    const auto& cuts = openedWall->getGeomSteps().getGList(GStepType::Cut);
    ASSERT_EQ(cuts.size(), 1);
    EXPECT_TRUE(asKindOf<WallCutoutGStep>(cuts[0]));
    EXPECT_EQ(cuts[0]->getId(), stepId);
    // Ensures that the loop below really compares something.
    EXPECT_GE(histories.size(), 3u);
    for (const auto& [face, history] : histories) {
        FaceHist now;
        EXPECT_TRUE(cuts[0]->getFaceHistForId(face, &now) && now == history) << face;
    }
    old.expectDone();

    // After a regeneration from its family's document, the window still cuts the wall.
    ADocument* changed = old.opened.document.get();
    EXPECT_EQ(World::changeIn(changed, [&] { markAllAtomsTouched(changed); }), Err_Success);
    // The original wall was never damaged in its geometry, so its volume is the one to expect.
    EXPECT_NEAR(openedWall->getGeometry()->computeVolume(), wall->getGeometry()->computeVolume(), 1e-9);
}

}  // namespace
