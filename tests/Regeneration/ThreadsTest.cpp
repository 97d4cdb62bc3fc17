// Several threads with one document each: families are drawn, loaded, regenerated, saved and opened in parallel. Copies
// of one document, which share their solids, are changed in different threads.
#include "Kernova/Curves/CurveDriver.h"
#include "LoadedBoard.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "tests/Instances/FurnishedProject.h"

#include <functional>
#include <thread>

namespace {

// Runs the same work in several threads and checks in each that its document keeps its own values.
// runSideBySide passes every thread its index and returns only after the last join, so the work
// may refer to the caller's locals. The index picks the fixture or copy and sets its sizes, so a
// value that strays between threads shows up as a wrong volume or length. Fixtures and copies are
// made before the threads start and outlive them.
void runSideBySide(int numThreads, const std::function<void(int)>& work) {
    std::vector<std::thread> threads;
    for (int i = 0; i < numThreads; ++i)
        threads.emplace_back(work, i);
    for (std::thread& thread : threads)
        thread.join();
}

void drawBox() {
    ADocument doc;
    Drawing drawing(&doc);
    const Element* box = nullptr;
    World::changeIn(&doc, [&] {
        const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
        VarSketch* outline = drawing.addSketch(ground, {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        box = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    EXPECT_NEAR(Drawing::volumeOf(box), 6, 1e-9);
}

// The empty TestBody makes the fixture a concrete class, so that one test can hold several of
// them.
struct Carpenter : LoadedBoard {
    void TestBody() override {}
    // The depth is a third of the width and the thickness 20 mm: a width of 600 mm means 600 x 200
    // x 20.
    void expectWidth(const Element* board, double width) const {
        EXPECT_NEAR(volumeOf(board), width * width / 3 * 20 * kMm, 1e-9);
    }
    void work(int first) {
        // Threads 1 and 3 separate their families first, so both kinds of document are regenerated
        // at the same time.
        if (first % 2)
            DLLAccess_SeparateAllLoadedFamilies::getInstance()->separateAllLoadedFamilies(&doc, false);
        for (int i = 1; i <= 3; ++i) {
            // Differs in every thread and round: 800, 900 and 1000 mm for index 0, but 830, 930
            // and 1030 mm for index 3.
            const double width = (700 + 10 * first + 100 * i) * kMm;
            EXPECT_EQ(change([&] { EXPECT_EQ(setWidth(small, width), Err_Success); }), Err_Success);
            expectWidth(small, width);
            EXPECT_TRUE(doc.getTransactions().undo() && doc.getTransactions().redo());
            const Owner<ADocument> opened = reopen();
            ASSERT_TRUE(opened);
            expectWidth(opened->getElement(small->getId()), width);
            // The check above can be met by saved geometry. Touching everything makes the opened
            // document work it out again.
            changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
            expectWidth(opened->getElement(small->getId()), width);
        }
    }
};

TEST(ThreadsTest, DocumentsCanBeEditedInParallel) {
    Carpenter carpenters[4];  // test objects must be created and destroyed in the main thread
    runSideBySide(4, [&](int i) {
        drawBox();
        carpenters[i].work(i);
    });
    while (claimReport("Uugh - could not find a preview-worthy view")) {
    }
}

// Content copied in one thread isn't pasted in another.
TEST(ThreadsTest, EachThreadHasItsOwnClipboard) {
    struct Project : FurnishedProject {
        void TestBody() override {}
    } projects[4];
    runSideBySide(4, [&](int i) {
        Project& own = projects[i];
        const double length = 5 + i;
        VWall* wall = nullptr;
        own.change([&] { wall = own.addWall({0, 0, 0}, {length, 0, 0}, own.addLayers(0.3)); });
        for (int round = 0; round < 20; ++round) {
            EXPECT_EQ(copyToClipboard(&own.doc, nullptr, {wall->getId()}), Err_Success);
            PasteOptions options;
            // Moves along y only, so the wall's end keeps its x, which tells whose wall was
            // pasted.
            options.trf = Trf::translation({0, 2.0 + round, 0});
            Arr<ElementId> pasted;
            own.change([&] { EXPECT_EQ(pasteFromClipboard(&own.doc, nullptr, options, &pasted), Err_Success); });
            ASSERT_EQ(pasted.size(), 1);
            EXPECT_NEAR(own.doc.getElement(pasted[0])->getCurveDriver()->getCurve()->getEnd(1).x, length, 1e-9);
        }
    });
}

TEST(ThreadsTest, DocumentsSharingSolidsCanBeEditedInParallel) {
    Carpenter original;
    std::vector<Owner<ADocument>> copies;
    for (int i = 0; i < 4; ++i)
        copies.push_back(ContentTable::copyDoc(&original.doc));
    runSideBySide(4, [&](int i) {
        ADocument* doc = copies[i].get();
        auto* type = doc->getElementAs<FamilySymbol>(original.small->getId());
        // 700 to 1000 mm, so no copy gets the 600 mm that the original must still have at the end.
        const double width = (700 + 100 * i) * kMm;
        original.expectWidth(doc->getElement(original.large->getId()), 1200 * kMm);
        EXPECT_EQ(World::changeIn(doc, [&] { EXPECT_EQ(LoadedBoard::setWidth(type, width), Err_Success); }),
                  Err_Success);
        original.expectWidth(type, width);
    });
    original.expectWidth(original.small, 600 * kMm);
}

}  // namespace
