// Queries on members and their ends, answered by the structure module.
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/JoinFailures.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/AnalyticalModel.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Pictal/GRep.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/ColumnEndGStep.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "tests/Kernova/World.h"
#include "tests/support/Beam.h"
#include "tests/support/Block.h"
#include "tests/support/NeutralModule.h"

// A vertical 1 x 1 bar round the origin that extends beyond both ends of its column.
class BarGStep : public GeomStep {
    A_CLASS(BarGStep)
public:
    explicit BarGStep(Element* column) : GeomStep(column) {}
    int getGStepType() const override { return GStepType::Element; }
    Err regen(Element* column) override {
        // The bar is 20 long with a section of 1 x 1, so its volume equals the height that is left
        // of it, and a cut at either end can be read from the volume.
        column->getOrCreateAndAddBaseGRep()->attachSubNode(makeBlock(this, {-0.5, -0.5, -5}, {0.5, 0.5, 15}));
        return Err_Success;
    }

private:
    BarGStep() = default;
};
A_CLASS_DEF(BarGStep, GeomStep, A_CREATE)
A_FIELDS(BarGStep, 1)

TEST_F(World, ColumnEndIsLevelOrPerpendicularToItsAxis) {
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    Beam* column = nullptr;
    change([&] {
        column = draw(new Beam(&doc, {0, 0, 0}, {2, 0, 10}, OST_StructuralColumns));
        column->getGeomStepsForWrite().addGStep(new BarGStep(column));
    });
    EXPECT_NEAR(volumeOf(column), 20, 1e-9);
    change([&] { EXPECT_EQ(structure.addColumnEndCell(column), 0); });
    // The end cell cuts level at z = 0 and z = 10, although the axis leans by 2 over its height of
    // 10.
    EXPECT_NEAR(volumeOf(column), 10, 1e-9);
    XYZ normal, origin;
    EXPECT_EQ(structure.getColumnEndPlane(column, 1, &normal, &origin, nullptr, nullptr), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(normal, {0, 0, 1}) && vecAlmostEqual(origin, {2, 0, 10}));

    change([&] {
        // The value goes straight into the parameter set, so the atom must be marked by hand for
        // the regeneration to notice it.
        column->getIntParamsForWrite().addParam(SLANTED_COLUMN_TOP_CUT_STYLE, ColumnEndGStep::Square);
        column->markAtomTouched(AtomType::Param, SLANTED_COLUMN_TOP_CUT_STYLE);
    });
    EXPECT_TRUE(structure.isEndCutSquare(column, 1));
    EXPECT_FALSE(structure.isEndCutSquare(column, 0));
    // The top plane now passes through (2, 0, 10) perpendicular to the axis (2, 0, 10), so z = 10
    // - 0.2 * (x - 2). In the middle of the bar, at x = 0, that is 10.4, and the bottom is still
    // level at 0.
    EXPECT_NEAR(volumeOf(column), 10.4, 1e-9);
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 0, {0, 0, 3}); });
    // The axis is now (2, 0, 7), which puts the square cut at 10 + 2 * 2 / 7 = 10.57 in the middle
    // of the bar. Less the new bottom at 3, about 7.57 remain.
    EXPECT_LT(volumeOf(column), 7.6);
    change([&] { structure.removeColumnTrimCell(column); });
    EXPECT_NEAR(volumeOf(column), 20, 1e-9);
}

TEST_F(World, FirstMemberOfAJoinIsPrimary) {
    const NeutralModule anyMayJoin;
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    Beam* beams[3] = {};
    change([&] {
        // The three beams share their end 0 at the origin and leave it in different directions, so
        // they can form one join there.
        for (int i = 0; i < 3; ++i)
            beams[i] = draw(new Beam(&doc, {0, 0, 0}, {5.0 - i, 3.0 * i, 0}));
    });
    EXPECT_FALSE(structure.isPrimaryAtEnd(beams[0], 0)) << "it meets nobody";
    change([&] { autoJoin(&doc, true, {}); });
    // Gives the index of the primary member, -1 if there is none, and 99 if several claim to be
    // it. Comparing it with an index thus also proves that no other beam is primary.
    const auto findPrimary = [&] {
        int primary = -1;
        for (int i = 0; i < 3; ++i)
            if (structure.isPrimaryAtEnd(beams[i], 0))
                primary = primary < 0 ? i : 99;
        return primary;
    };
    EXPECT_EQ(findPrimary(), 0);
    change([&] { structure.makePrimaryAtEnd(beams[2], 0); });
    EXPECT_EQ(findPrimary(), 2);
    // When the third beam steps back, the join returns to its first member instead of staying
    // without a primary one.
    change([&] { structure.makeSecondaryAtEnd(beams[2], 0); });
    EXPECT_EQ(findPrimary(), 0);
}

TEST_F(World, AnalyticalModelIsDeletedWithItsMember) {
    DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    Beam* beam = nullptr;
    ElementId model;
    change([&] {
        beam = draw(new Beam(&doc, {0, 0, 0}, {5, 0, 0}));
        // The model is an element with its own id, which the beam stores. The checks below follow
        // the link from both sides before the beam alone is deleted.
        model = draw(analysis.createBeamModel(beam))->getId();
        EXPECT_FALSE(analysis.isAnalyticalElement(beam));
        analysis.setAnalyticalModelId(beam, model);
    });
    EXPECT_EQ(analysis.getAnalyticalModelId(beam), model);
    EXPECT_EQ(doc.getElementAs<AnalyticalModel>(model)->getAnalyticalModelParent_(), beam);
    change([&] { doc.deleteElementAndChildren(beam->getId()); });
    EXPECT_FALSE(doc.getElement(model));
}

TEST_F(World, ResolvingAJoinErrorUnjoinsTheMembers) {
    const NeutralModule anyMayJoin;
    Beam* beams[3] = {};
    change([&] {
        for (int i = 0; i < 3; ++i)
            beams[i] = draw(new Beam(&doc, {0, 0, 0}, {5.0 - i, 3.0 * i, 0}));
        autoJoin(&doc, true, {});
    });
    const EndInfo leaving(beams[0]->getId(), 0), staying(beams[1]->getId(), 0);
    // Counts the members of the join as the second beam sees them, itself included, so three
    // joined beams give 3.
    const auto getNumJoined = [&] {
        Arr<EndInfo> members;
        beams[1]->getCurveDriver()->getElemsAtControlJoin(0, &members);
        return members.size();
    };
    // The same error is reported twice within one change, yet the join must lose just one member.
    const auto report = [&] {
        for (int i = 0; i < 2; ++i)
            reportJoinError(&doc, leaving, {beams[0]->getId(), beams[1]->getId()}, new UnjoinWalls(leaving, staying));
    };
    EXPECT_EQ(getNumJoined(), 3);
    EXPECT_NE(change(report), Err_Success) << "an error that nobody resolves";
    EXPECT_EQ(getNumJoined(), 3);
    // With true as the second argument, the errors are resolved and the leaving end is taken out
    // of the join. Without it, the change failed and left the join as it was.
    EXPECT_EQ(change(report, true), Err_Success);
    EXPECT_EQ(getNumJoined(), 2);
    EXPECT_FALSE(beams[0]->getCurveDriver()->isJoinedAtEnd(0));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(getNumJoined(), 3);

    // The callback is merely posted here: within the change the join still has three members, and
    // the unjoining shows after the change has ended.
    change([&] {
        postUnjoinCallback(&doc, leaving, {beams[0]->getId()}, {"IDS_UNJOIN", 10540}, new SilentUnjoin(leaving),
                           new UnjoinWalls(leaving, staying));
        EXPECT_EQ(getNumJoined(), 3) << "the user comes first";
    });
    EXPECT_EQ(getNumJoined(), 2);
}

TEST_F(World, ColumnsCanLeanUnlessHeldByTwoBeams) {
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    // A row gives the distance by which the top leans in x, the number of beams joined to the
    // column, and the expected answer. One beam holds the bottom, two hold both ends; -1 is
    // expected where a column both leans and is held twice.
    const struct {
        double tilt;
        int numBeams;
        int answer;
    } rows[] = {{0, 2, 0}, {3, 0, 0}, {3, 1, 0}, {3, 2, -1}};
    for (const auto& row : rows) {
        Beam* column = nullptr;
        const double y = 20.0 * (&row - rows);
        change([&] {
            column = draw(new Beam(&doc, {0, y, 0}, {row.tilt, y, 10}, OST_StructuralColumns));
            for (int end = 0; end < row.numBeams; ++end) {
                const XYZ at = column->getCurveDriver()->getCurve()->getEnd(end);
                const Beam* beam = draw(new Beam(&doc, at, at + XYZ(0, 8, 0)));
                setJoin(&doc, {EndInfo(column->getId(), end), EndInfo(beam->getId(), 0)});
            }
        });
        // 99 is not among the expected answers, so an answer that was not written would be
        // noticed.
        int answer = 99;
        EXPECT_EQ(structure.isColumnStyleAllowed(column, &answer), Err_Success);
        EXPECT_EQ(answer, row.answer) << "row " << &row - rows;
    }
}

TEST_F(World, UserDataIsRecognisedByStructuralCategory) {
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const Owner<FamInstUserData> framing(structure.createFramingUserData(nullptr)),
        column(structure.createColumnUserData(nullptr)), foundation(structure.createFoundationUserData(nullptr));
    for (const FamInstUserData* data : {framing.get(), column.get(), foundation.get()}) {
        EXPECT_EQ(structure.isFramingUserData(data), data == framing.get());
        EXPECT_EQ(structure.isColumnUserData(data), data == column.get());
        EXPECT_EQ(structure.isFoundationUserData(data), data == foundation.get());
    }
    framing->setAnalyticalModelId(ElementId(7));
    EXPECT_EQ(copyObject(*framing)->getAnalyticalModelId(), ElementId(7));
}
