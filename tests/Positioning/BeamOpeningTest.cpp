// Openings in beams for pipes and ducts. An opening that was pasted without its beam finds a new one.
#include "Formex/CurveLoop.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/OpeningAccessHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Positioning/FramingWorld.h"

namespace {

// Cuts rectangular openings into a beam of 10 x 0.5 x 1 and judges the result mainly by volume:
// the whole beam has 5, and an opening of 1 x 0.5 through its width of 0.5 takes away 0.25. The
// constructor draws the beam that the tests share, open() sketches an opening on a plane supplied
// by the beam's access helper, and findVolume() adds up the solids after each step. One test reads
// the warnings instead, and another asks the helper how an outline meets the box of the beam.
struct BeamOpeningTest : FramingWorld {
    Drawing building{&project};
    FamilyInstance* beam = nullptr;

    BeamOpeningTest() { beam = draw(new GLine({0, 0, 0}, {10, 0, 0})); }
    // An opening of 1 x 0.5 at half the height of the beam, drawn on its centre plane.
    Opening* open(double from) {
        // A failed ASSERT only leaves the lambda, so the caller then gets a null pointer.
        Opening* opening = nullptr;
        change([&] {
            Outline box;
            ASSERT_TRUE(beam->getBBox(&box));
            // The beam lies between z = -1 and z = 0, so the opening reaches from -0.75 to -0.25.
            const double low = box.getCenter().z - 0.25, high = low + 0.5;
            Owner<PlaneRef> middle;
            ASSERT_EQ(beam->getOpeningAccessHelper()->createPlaneRefOfReference(ElementId(), 4, 0, true, &middle),
                      Err_Success);
            const auto* plane = building.draw(new SketchPlane(&project, std::move(middle), ElementId()));
            opening = Opening::create(
                &project, beam->getId(),
                building.addSketch(plane, {{from, 0, low}, {from + 1, 0, low}, {from + 1, 0, high}, {from, 0, high}}));
            ASSERT_TRUE(opening);
        });
        return opening;
    }
    static double findVolume(const FamilyInstance* shown) {
        double volume = 0;
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(shown, &solids);
        for (const ElemGeometry* solid : solids)
            volume += solid->makeModelGeometry()->computeVolume();
        return volume;
    }
};

TEST_F(BeamOpeningTest, OpeningCutsItsBeamUntilDeleted) {
    const double whole = findVolume(beam);
    EXPECT_NEAR(whole, 5, 1e-6);
    const Opening* opening = open(3);
    EXPECT_NEAR(findVolume(beam), whole - 0.25, 1e-6);
    const TempFile file;
    // The cut has to be there in the saved file too. The beam is found in it by the same id.
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    EXPECT_NEAR(findVolume(opened->getElementAs<FamilyInstance>(beam->getId())), whole - 0.25, 1e-6);
    change([&] { project.deleteElementAndChildren(opening->getId()); });
    EXPECT_NEAR(findVolume(beam), whole, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(findVolume(beam), whole - 0.25, 1e-6);
}

// Even if it was drawn on a plane that doesn't move.
TEST_F(BeamOpeningTest, OpeningMovesWithItsBeam) {
    const double whole = findVolume(beam);
    change([&] {
        const SketchPlane* plane = building.addSketchPlane(building.addPlane(1, 0));
        EXPECT_TRUE(
            Opening::create(&project, beam->getId(),
                            building.addSketch(plane, {{3, 0, -0.75}, {4, 0, -0.75}, {4, 0, -0.25}, {3, 0, -0.25}})));
    });
    EXPECT_NEAR(findVolume(beam), whole - 0.25, 1e-6);
    // The sketch was drawn between z = -0.75 and z = -0.25, while the beam is now between 3 and 4.
    // If the opening had stayed behind, the beam would have its full volume of 5 again.
    change([&] { beam->getCurveDriverForWrite()->setLineEnds(beam, {0, 0, 4}, {10, 0, 4}); });
    Outline box;
    ASSERT_TRUE(beam->getBBox(&box));
    EXPECT_NEAR(box.getMax().z, 4, 1e-6);
    EXPECT_NEAR(findVolume(beam), whole - 0.25, 1e-6);
}

// An opening drawn for a single design option cuts the beam in all of them. A single warning reports this.
TEST_F(BeamOpeningTest, OpeningInAnotherDesignOptionWarns) {
    DesignOption* large = nullptr;
    change([&] { large = building.draw(new DesignOptionSet(&project, "Kitchens"))->addOption("Large"); });
    // Clears the list after reading it, so each check sees only what was shown since the one
    // before.
    const auto takeMessages = [&] {
        std::string text;
        for (const ShownFailure& shown : project.getFailures()->getShown())
            text += shown.text.c_str();
        project.getFailures()->clearShown();
        return text;
    };
    const auto setOption = [&](Element* element, ElementId option) {
        change([&] { element->setDesignOptionId(option); });
        return takeMessages();
    };
    // Drops whatever was shown while the design option was created.
    takeMessages();
    Opening* opening = open(3);
    EXPECT_EQ(takeMessages(), "");
    // What matters is whether both elements are in the same option. The opening goes to the large
    // one alone and warns, then the beam follows and there is no message. The way back has the
    // same order.
    EXPECT_EQ(setOption(opening, large->getId()), "The host is used by elements of another design option.");
    EXPECT_EQ(setOption(beam, large->getId()), "");
    EXPECT_EQ(setOption(opening, ElementId()), "The host is used by elements of the main model.");
    EXPECT_EQ(setOption(beam, ElementId()), "");
    // New elements join the active option, so the next opening belongs to the large one while its
    // beam is in the main model.
    change([&] { EXPECT_EQ(DesignOptionMgr::getOrCreate(&project)->setActiveOption(large->getId()), Err_Success); });
    open(6);
    EXPECT_EQ(takeMessages(), "The host is used by elements of another design option.");
}

TEST_F(BeamOpeningTest, BeamReportsHowAnOutlineIntersectsIt) {
    Outline box;
    ASSERT_TRUE(beam->getBBox(&box));
    const double low = box.getMin().z, high = box.getMax().z;
    const OpeningAccessHelper* access = beam->getOpeningAccessHelper();
    // The rows are an outline within the beam, one that touches its top, one past its end at x =
    // 10, and one around all of it. The last two also count as reaching the boundary.
    const struct {
        double from, to, bottom, top;
        bool isOutside, enclosesBox, reachesBoundary;
    } rows[] = {{3, 4, low + 0.2, high - 0.2, false, false, false},
                {3, 4, low + 0.2, high, false, false, true},
                {11, 12, low + 0.2, high - 0.2, true, false, true},
                {-1, 11, low - 1, high + 1, false, true, true}};
    for (const auto& row : rows) {
        const XYZ corners[] = {
            {row.from, 0, row.bottom}, {row.to, 0, row.bottom}, {row.to, 0, row.top}, {row.from, 0, row.top}};
        CurveLoop loop;
        for (int i = 0; i < 4; ++i)
            loop.append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
        bool isOutside = false, enclosesBox = false, reachesBoundary = false;
        ASSERT_EQ(access->classifyProfileAgainstBox(loop, &isOutside, &enclosesBox, &reachesBoundary), Err_Success);
        EXPECT_EQ(isOutside, row.isOutside) << row.from << ' ' << row.top;
        EXPECT_EQ(enclosesBox, row.enclosesBox) << row.from << ' ' << row.top;
        EXPECT_EQ(reachesBoundary, row.reachesBoundary) << row.from << ' ' << row.top;
    }
    Owner<PlaneRef> plane;
    EXPECT_NE(access->createPlaneRefOfReference(ElementId(), 9, 0, true, &plane), Err_Success);
    EXPECT_TRUE(claimReport("iTag is not valid for reference in family symbol."));
    EXPECT_EQ(access->createPlaneRefOfReference(ElementId(), 4, 0, true, &plane), Err_Success);
    Trf frame;
    ASSERT_TRUE(plane);
    EXPECT_EQ(plane->getFrame(&project, &frame), Err_Success);
    // Parallel is enough, so the normal may point either way along y.
    EXPECT_TRUE(vecsAreParallel(frame.getZ(), {0, 1, 0}));
}

TEST_F(BeamOpeningTest, PastedOpeningCutsTheBeamAtItsNewPosition) {
    FamilyInstance* other = draw(new GLine({0, 5, 0}, {10, 5, 0}));
    const double whole = findVolume(other);
    const Opening* opening = open(3);
    ASSERT_EQ(copyToClipboard(&project, nullptr, {opening->getId()}), Err_Success);
    const std::size_t numElements = project.getAllElementIds().size();
    // The copied opening lies between x = 3 and x = 4. Moved by 5 in y, it cuts the other beam.
    // Moved by 3 in x, it cuts the same beam again between 6 and 7. Moved by 20 in y, it meets
    // neither.
    const struct {
        XYZ shift;
        int inBeam, inOther;
    } rows[] = {{{0, 5, 0}, 1, 1}, {{3, 0, 0}, 2, 0}, {{0, 20, 0}, 1, 0}};
    for (const auto& row : rows) {
        Arr<ElementId> pasted;
        change([&] {
            PasteOptions options;
            options.trf = Trf::translation(row.shift);
            EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success);
        });
        EXPECT_NEAR(findVolume(beam), whole - 0.25 * row.inBeam, 1e-6) << row.shift.y;
        EXPECT_NEAR(findVolume(other), whole - 0.25 * row.inOther, 1e-6) << row.shift.y;
        // The next row has to start with a single opening again, and the count shows that no
        // pasted element is left behind.
        ASSERT_TRUE(project.getTransactions().undo());
        EXPECT_EQ(project.getAllElementIds().size(), numElements);
    }
    clearClipboards();
}

TEST_F(BeamOpeningTest, SplittingABeamDividesItsOpenings) {
    open(2);
    open(7);
    ElementId restId;
    change([&] { EXPECT_EQ(beam->split(&project, 0.5, &restId), Err_Success); });
    EXPECT_TRUE(project.getFailures()->getShown().empty());
    // The split is at x = 5, so the second part should have only the opening between 7 and 8: 5 x
    // 0.5 x 1 - 0.25 = 2.25. Deleting the first part shows that this opening doesn't depend on it.
    // If it went too, the volume would be 2.5.
    change([&] { project.deleteElementAndChildren(beam->getId()); });
    const auto* rest = project.getElementAs<FamilyInstance>(restId);
    ASSERT_TRUE(rest);
    EXPECT_NEAR(findVolume(rest), 2.25, 1e-6);
}

}  // namespace
