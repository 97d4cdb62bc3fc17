// What the structure module answers about members and their ends.
#include "Kernova/Curves/AutoJoin.h"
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

// An upright bar of one by one around the origin that reaches beyond both ends of its column.
class BarGStep : public GeomStep {
    A_CLASS(BarGStep)
public:
    explicit BarGStep(Element* column) : GeomStep(column) {}
    int getGStepType() const override { return GStepType::Element; }
    Err regen(Element* column) override {
        column->getOrCreateAndAddBaseGRep()->attachSubNode(makeBlock(this, {-0.5, -0.5, -5}, {0.5, 0.5, 15}));
        return Err_Success;
    }

private:
    BarGStep() = default;
};
A_CLASS_DEF(BarGStep, GeomStep, A_CREATE)
A_FIELDS(BarGStep, 1)

TEST_F(World, AColumnEndsAtALevelPlaneOrSquareToItsAxis) {
    DLLAccess_Trussel* structure = DLLAccess_Trussel::getInstance();
    Beam* column = nullptr;
    change([&] {
        column = draw(new Beam(&doc, {0, 0, 0}, {2, 0, 10}, OST_StructuralColumns));
        column->getGeomStepsForWrite().addGStep(new BarGStep(column));
    });
    EXPECT_NEAR(volumeOf(column), 20, 1e-9);
    change([&] { EXPECT_EQ(structure->addColumnEndCell(column), 0); });
    EXPECT_NEAR(volumeOf(column), 10, 1e-9);
    XYZ normal, origin;
    EXPECT_EQ(structure->getColumnEndPlane(column, 1, &normal, &origin, nullptr, nullptr), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(normal, {0, 0, 1}) && vecAlmostEqual(origin, {2, 0, 10}));

    change([&] {
        column->getIntParamsForWrite().addParam(SLANTED_COLUMN_TOP_CUT_STYLE, ColumnEndGStep::Square);
        column->markAtomTouched(AtomType::Param, SLANTED_COLUMN_TOP_CUT_STYLE);
    });
    EXPECT_TRUE(structure->isEndCutSquare(column, 1));
    EXPECT_FALSE(structure->isEndCutSquare(column, 0));
    EXPECT_NEAR(volumeOf(column), 10.4, 1e-9);
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 0, {0, 0, 3}); });
    EXPECT_LT(volumeOf(column), 7.6);
    change([&] { structure->removeColumnTrimCell(column); });
    EXPECT_NEAR(volumeOf(column), 20, 1e-9);
}

TEST_F(World, WhoStandsFirstInAJoinIsPrimary) {
    DLLAccess_Trussel* structure = DLLAccess_Trussel::getInstance();
    Beam* beams[3] = {};
    change([&] {
        for (int i = 0; i < 3; ++i)
            beams[i] = draw(new Beam(&doc, {0, 0, 0}, {5.0 - i, 3.0 * i, 0}));
    });
    EXPECT_FALSE(structure->isPrimaryAtEnd(beams[0], 0)) << "it meets nobody";
    change([&] { autoJoin(&doc, true, {}); });
    const auto findPrimary = [&] {
        int primary = -1;
        for (int i = 0; i < 3; ++i)
            if (structure->isPrimaryAtEnd(beams[i], 0))
                primary = primary < 0 ? i : 99;
        return primary;
    };
    EXPECT_EQ(findPrimary(), 0);
    change([&] { structure->makePrimaryAtEnd(beams[2], 0); });
    EXPECT_EQ(findPrimary(), 2);
    change([&] { structure->makeSecondaryAtEnd(beams[2], 0); });
    EXPECT_EQ(findPrimary(), 0);
}

TEST_F(World, AnAnalyticalModelGoesWithItsMember) {
    DLLAccess_Loadwise* analysis = DLLAccess_Loadwise::getInstance();
    Beam* beam = nullptr;
    ElementId model;
    change([&] {
        beam = draw(new Beam(&doc, {0, 0, 0}, {5, 0, 0}));
        model = draw(analysis->createBeamModel(beam))->getId();
        EXPECT_FALSE(analysis->isAnalyticalElement(beam));
        analysis->setAnalyticalModelId(beam, model);
    });
    EXPECT_EQ(analysis->getAnalyticalModelId(beam), model);
    EXPECT_EQ(doc.getElementAs<AnalyticalModel>(model)->getAnalyticalModelParent_(), beam);
    change([&] { doc.deleteElementAndChildren(beam->getId()); });
    EXPECT_FALSE(doc.getElement(model));
}
