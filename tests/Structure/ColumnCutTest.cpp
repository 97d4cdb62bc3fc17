// Columns that are cut by other elements.
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Pictal/GLine.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Wallix/CutPairGStep.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Places a column and a beam that crosses it, registers the beam as a cutter of the column, and
// measures the column's volume again after each move of the beam. The steps build on one another,
// so each expected volume depends on where the preceding change or undo left the beam.
struct ColumnCutTest : ColumnProject {
    ColumnCutTest() : ColumnProject(ColumnFamily(), 0, 10) {}
};

// Within one change, the column is cut by the beam at its current position, not at the one last displayed.
TEST_F(ColumnCutTest, ColumnIsCutAtTheBeamsCurrentPosition) {
    const FamilySymbol* beamType = BeamFamily().load(&project);
    FamilyInstance *column = nullptr, *beam = nullptr;
    change([&] {
        column = ColumnFamily::place(&building, type, {0, 0, 0}, base, top);
        beam = building.draw(FamilyInstance::create(&project, new GLine({-5, 0, 5}, {5, 0, 5}), beamType->getId(),
                                                    StructuralType::Beam));
    });
    const auto volume = [&] { return Drawing::volumeOfAll(column); };
    change([&] {
        CopyGeomToInstGStep::addCopyGeomToInstGStep(column);
        EXPECT_EQ(CutPairGStep::addCutPairStep(column, beam->getId()), Err_Success);
    });
    // The whole column has a volume of 10, from its height of 10 and a section of 1, and the beam
    // through its middle takes out 0.5.
    EXPECT_NEAR(volume(), 10 - 0.5, 1e-6);
    change([&] { building.move(beam, {0, 5, 0}); });
    EXPECT_NEAR(volume(), 10, 1e-6) << "the beam went away";
    change([&] { building.move(beam, {0, -5, 0}); });
    EXPECT_NEAR(volume(), 10 - 0.5, 1e-6) << "it came back";
    // Undo takes back only the last change, so the beam is at y = 5 again, clear of the column.
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(volume(), 10, 1e-6);
}

}  // namespace
