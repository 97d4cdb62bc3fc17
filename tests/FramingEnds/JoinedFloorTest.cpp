// Beams that meet end to end. The leading beam at a joint extends to its far side, the others end at its near side.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "tests/support/BeamFamily.h"

namespace {

// Draws three beams in one plane, joins them, and checks how long their solids become as the
// joints change. SetUp() leaves a girder along x, an edge beam at its far end and a joist at its
// middle, both at right angles to it. The tests then move a beam, change which one leads, undo, or
// save and reopen the project. Each test runs once per material, and gap adapts the expected
// lengths of the beams that are cut.
struct JoinedFloorTest : testing::TestWithParam<StructuralMaterialType::Enum> {
    ADocument project;
    // Kept as ids because the same beams are looked up again in the reopened document, where
    // pointers into the first one would be of no use.
    ElementId girder, edge, joist;
    // Materials other than wood leave a gap at a cut.
    const double gap = GetParam() == StructuralMaterialType::Wood ? 0.0 : 1.0 / 24;

    template <class Work>
    static void change(ADocument* doc, Work work) {
        // A failed ASSERT leaves just this function, so the calling test still goes on after it.
        ASSERT_EQ(World::changeIn(doc, work), Err_Success);
    }
    void SetUp() override {
        change(&project, [&] { initStyleSettings(&project, UnitSystem::Metric); });
        BeamFamily family;
        family.material = GetParam();
        const FamilySymbol* type = family.load(&project);
        change(&project, [&] {
            const auto draw = [&](const XYZ& start, const XYZ& end) {
                auto* beam =
                    FamilyInstance::create(&project, new GLine(start, end), type->getId(), StructuralType::Beam);
                project.addElement(beam);
                return beam->getId();
            };
            girder = draw({0, 0, 10}, {10, 0, 10});
            edge = draw({10, 0, 10}, {10, 8, 10});
            joist = draw({5, 0, 10}, {5, 6, 10});
        });
        change(&project, [&] { ASSERT_EQ(autoJoin(&project, true, {}), Err_Success); });
    }
    // The lengths of the solids, calculated from their volumes.
    void expectLengths(const ADocument& doc, double ofGirder, double ofEdge, double ofJoist, const char* what) const {
        const auto getLength = [&](ElementId id) {
            const Owner<ParameterValue> volume =
                doc.getElementAs<FamilyInstance>(id)->getParameterValue(HOST_VOLUME_COMPUTED);
            // The section is 0.5 x 1, so a volume is half the length: 5.125 stands for 10.25. A
            // missing volume gives -1, which matches no expected length.
            return volume && volume->isDouble() ? volume->asDouble() * 2 : -1.0;
        };
        EXPECT_NEAR(getLength(girder), ofGirder, 1e-6) << what;
        EXPECT_NEAR(getLength(edge), ofEdge, 1e-6) << what;
        EXPECT_NEAR(getLength(joist), ofJoist, 1e-6) << what;
    }
};

TEST_P(JoinedFloorTest, BeamsEndWhereTheyMeet) {
    // The girder leads and passes the edge beam's axis by half a width: 10 + 0.25. The others stop
    // at its near side: 8 - 0.25 and 6 - 0.25, less the gap.
    expectLengths(project, 10.25, 7.75 - gap, 5.75 - gap, "joined");
    change(&project, [&] {
        EXPECT_EQ(transformElements(&project, {girder}, Trf::translation({0, -1, 0})), Err_Success);
    });
    expectLengths(project, 10.25, 8.75 - gap, 6.75 - gap, "girder moved");
    change(&project, [&] { DLLAccess_Trussel::getInstance().makePrimaryAtEnd(project.getElement(edge), 0); });
    // The edge beam now runs from y = -1 to 8 and 0.25 beyond the girder's axis, which makes 9.25.
    // The girder stops short of it at 10 - 0.25, and the joist isn't affected.
    expectLengths(project, 9.75 - gap, 9.25, 6.75 - gap, "edge beam leads");
    ASSERT_TRUE(project.getTransactions().undo());
    expectLengths(project, 10.25, 8.75 - gap, 6.75 - gap, "undone");

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    expectLengths(*opened, 10.25, 8.75 - gap, 6.75 - gap, "opened");
    // Shows that the joints themselves were saved, not just the shapes: the same change must give
    // the same lengths as before saving.
    change(opened.get(), [&] { DLLAccess_Trussel::getInstance().makePrimaryAtEnd(opened->getElement(edge), 0); });
    expectLengths(*opened, 9.75 - gap, 9.25, 6.75 - gap, "changed afterwards");
}

TEST_P(JoinedFloorTest, LeadingBeamsReachAcrossARotatedBeam) {
    change(&project, [&] {
        auto* beam = project.getElementAs<FamilyInstance>(edge);
        beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {18, 6, 10});
    });
    // The edge beam now runs 8 along x and 6 along y, so it is 10 long. Its far side is farthest
    // out at the girder's side y = 0.25, where it lies (0.25 + 0.25 * 0.8) / 0.6 = 0.75 past the
    // joint. The girder is cut square there, at 10.75.
    const double reach = 0.25 * (10 + 8) / 6;  // half its width, projected to the slope
    const Owner<ParameterValue> volume =
        project.getElementAs<FamilyInstance>(girder)->getParameterValue(HOST_VOLUME_COMPUTED);
    EXPECT_NEAR(volume->asDouble() * 2, 10 + reach, 1e-6);
}

INSTANTIATE_TEST_SUITE_P(, JoinedFloorTest,
                         testing::Values(StructuralMaterialType::Wood, StructuralMaterialType::Material1));

}  // namespace
