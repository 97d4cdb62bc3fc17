// Components with voids cut what the user tells them to cut.
#include "FamilyProject.h"
#include "Formex/Geometry.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Views/DBView.h"

namespace {

struct CutOthersTest : FamilyProject {
    DBView3d* view = nullptr;
    CutOthersTest() {
        change([&] { view = draw(new DBView3d(&doc, ElementId())); });
    }
    double volumeSeen(const Element* element) const {
        const Owner<GRep> shown = view->getGRep(element);
        Arr<const Geometry*> solids;
        if (shown)
            parseForGeometry(shown.get(), view->initGFilterTestData(element), &solids);
        double volume = 0;
        for (const Geometry* solid : solids)
            volume += solid->computeVolume();
        return volume;
    }
};

TEST_F(CutOthersTest, ASinkCutsTheWorktopThatItIsToldTo) {
    const FamilySymbol* worktop =
        addFamily("Worktop", OST_Casework, [&](Family*) { addBlock({-3, -1, 0}, {3, 1, 0.125}); });
    const FamilySymbol* sink = addFamily("Sink", OST_PlumbingFixtures, [&](Family* family) {
        family->setCanCutWithUnattachedVoids(true);
        addBlock({-1, -0.75, -1}, {1, 0.75, 1}, true);
    });
    FamilyInstance* top = place(worktop, {0, 0, 3});
    FamilyInstance* other = place(worktop, {0, 5, 3});
    EXPECT_NEAR(volumeSeen(top), 1.5, 1e-9);
    FamilyInstance* basin = place(sink, {0, 0, 3});
    change([&] { EXPECT_EQ(basin->addExplicitHostId(top->getId()), Err_Success); });
    EXPECT_NEAR(volumeSeen(top), 1.125, 1e-9);
    EXPECT_NEAR(volumeSeen(other), 1.5, 1e-9);

    const XYZ step(1, 0, 0);
    change([&] { basin->move(step.data(), nullptr); });
    EXPECT_NEAR(volumeSeen(top), 1.125, 1e-9);
    change([&] { doc.deleteElementAndChildren(basin->getId()); });
    EXPECT_NEAR(volumeSeen(top), 1.5, 1e-9);
}

}  // namespace
