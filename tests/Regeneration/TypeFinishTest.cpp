// What a type is made of, from what the members of its family contribute.
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/BoardFamily.h"

#include <gmock/gmock.h>

namespace {

struct TypeFinishTest : BoardFamily {
    FamilySymbol* type = nullptr;
    FamSymParExecDataSingleDoc request;
    Owner<FamSymParExecResultImpl> result;

    TypeFinishTest() {
        change([&] {
            const RegenStepRepository::NoSteps madeByHand(doc.getRegenStepRepository());
            table->setIsModel(true);
            left->setReferenceName(FamilyPredefRef::Left);
            right->setReferenceName(FamilyPredefRef::StrongReference);
            type = table->createSymbol();
            doc.addSymbol(type, ElementId());
            type->setName("Small");
            if (!type->getFamSymBaseGStep())
                type->getGeomStepsForWrite().addGStep(new BaseFamilySymbolGStep(type));
        });
        request.m_bTagGeoms = true;
        result.reset(new FamSymParExecResultImpl);
        startRun();
    }
    GeomGenerator* generator() {
        return type->getGeomStepsForWrite().findGStepForWrite(type->getGeomSteps().getGList(GStepType::Element)[0]->getId());
    }
    FamSymRegenArgsHiData& args() { return *result->m_oHiData; }
    void startRun() { result->m_oHiData.reset(new FamSymRegenArgsHiData); }
    // As the members of the family contribute on their own.
    void gather() {
        for (const auto& [id, index] : table->getContents())
            if (FamilyHelper* helper = doc.getElement(id)->getFamilyHelper()) {
                args().m_memberIdx = index;
                helper->generateModelGNodes4FamSym(&args());
            }
    }
    // Nothing of it stays.
    void finish(const std::function<void()>& look) {
        Transaction trial({}, &doc, "Finish");
        type->regenFinish(generator(), &request, result.get());
        look();
    }
    double volume(int detailLevel = 3) const {
        Arr<const Geometry*> solids;
        parseForGeometry(type->getGRep(), GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, detailLevel), &solids);
        double sum = 0;
        for (const Geometry* solid : solids)
            sum += solid->computeVolume();
        return sum;
    }
};

TEST_F(TypeFinishTest, ABoardHasTheShapeThatItsFamilyHas) {
    gather();
    args().m_defaultParams.reset(new FamilyParams);
    args().m_defaultParams->addParam(&doc, FURNITURE_WIDTH, 3.5);
    std::set<int> faces;
    finish([&] {
        EXPECT_NEAR(volume(), 6, 1e-9);
        EXPECT_EQ(type->getOutline(), Outline({0, 0, 0}, {3, 2, 1}));
        Outline box;
        EXPECT_TRUE(type->Element::getBBox(&box));
        EXPECT_EQ(box, type->getOutline());
        ParamStorage width;
        EXPECT_EQ(type->getParams().getParam(&doc, FURNITURE_WIDTH, &width), Err_Success);
        EXPECT_EQ(width.getDbl(), 3.5) << "what the family has worked out";

        const Face* leftFace = type->getRefFace(FamilyPredefRef::Left);
        EXPECT_TRUE(type->isStrongRef(GeomRef(type->getId(), leftFace->getTag())));
        EXPECT_FALSE(leftFace->isHidden());
        EXPECT_EQ(type->getGeometryFromId(leftFace->getTag()), leftFace);
        EXPECT_EQ(type->getStrongRefs().size(), 2u);
        EXPECT_EQ(type->getNumRefFaces(), FamilySymbol::NumRefFaces + 1) << "the right plane";
        for (int i = 0; i < type->getGeometry()->getNumFaces(); ++i)
            faces.insert(type->getGeometry()->getFace(i)->getTag());
    });
    EXPECT_FALSE(type->getGRep());
}

}  // namespace
