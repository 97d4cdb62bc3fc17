// The data that a type passes to the regeneration of its family, and related queries.
#include "Family/FamRef.h"
#include "Formex/CurveLoop.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// Checks the data that goes into and comes out of a family's regeneration, one small case per
// test. The first tests fill requests by hand and then serialise them, remap their ids, or return
// the status of a run that can't start. The later ones look up placeholders, decode text modes,
// hide references for a time, and post handles or check cuts for in-place families. Several share
// a pattern: call while a condition is unmet, look at the report or result, set what was lacking
// and call again.
struct RegenRequestTest : testing::Test, FamilyWorld {
    // Base classes are built before members, so doc already exists here. As a member, the object
    // lasts for the whole test.
    const RegenStepRepository::NoSteps isOnlyAsked{doc.getRegenStepRepository()};
};

TEST_F(RegenRequestTest, RequestSurvivesSerialisation) {
    FamSymParExecDataMP request;
    request.m_geomStepVersion = 8;
    request.m_dbgString = "[Door: Small]";
    request.m_stretchLine = GLine({0, 0, 0}, {5, 0, 0});
    request.m_bIncrementalRegen = true;
    request.m_famParams.addParam(&doc, FURNITURE_WIDTH, ParamStorage(2.5));
    request.m_famDoc.setGUID(GUIDvalue::createNew());
    request.m_oFamSymProxy.reset(new FamSymProxy);
    request.m_oFamSymProxy->m_unplacedOwnerFullId.m_elemId = ElementId(17);
    request.m_oFamSymProxy->m_famRefs.append(new FamilyElemRef(ElementId(4)));
    request.m_oHiData.reset(new FamSymRegenArgsHiData);
    request.m_oHiData->m_categoryId = OST_Furniture;
    request.m_oHiData->getControlIconArr()->append(new ControlIcon({1, 0, 0}, {0, 1, 0}, 1, 0, 5, false));

    const std::string text(ObjectWriter().write(request));
    const Owner<FamSymParExecDataMP> arrived = ObjectReader::readSingle<FamSymParExecDataMP>(text);
    // Writing the copy again compares the whole content at once. A field that the writer leaves
    // out would be absent from both texts, which is why two values are also read from the copy
    // itself.
    EXPECT_EQ(std::string(ObjectWriter().write(*arrived)), text);
    EXPECT_EQ(arrived->m_oHiData->getControlIconArr()->size(), 1);
    EXPECT_EQ(arrived->getFamilyDocument()->getGUID(), request.m_famDoc.getGUID());
}

TEST_F(RegenRequestTest, RequestValuesAreRemappedToContentElements) {
    FamSymParExecDataSP request;
    request.m_famParams.addParam(&doc, LEADER_ARROWHEAD, ParamStorage(ElementId(30)));
    request.m_famParams.addParam(&doc, FURNITURE_WIDTH, ParamStorage(2.5));
    // Without m_pBigADoc the call only reports and leaves the values alone, so the id is still 30
    // below. Once the document is set, the same map turns 30 into 7.
    request.remapFamilyParams({{ElementId(30), ElementId(7)}});
    EXPECT_TRUE(claimReport("ADoc pointer is null"));

    // Reads the value from the request on each call, so it shows the state after the latest
    // remapping.
    const auto material = [&] {
        ParamStorage value;
        request.m_famParams.getParam(&doc, LEADER_ARROWHEAD, &value);
        return value.getElemId();
    };
    EXPECT_EQ(material(), ElementId(30));
    request.m_pBigADoc = &doc;
    request.remapFamilyParams({{ElementId(30), ElementId(7)}});
    EXPECT_EQ(material(), ElementId(7));
}

TEST_F(RegenRequestTest, RunThatNeverStartedReturnsItsStatus) {
    FamSymParExecErrStatus status;
    status.m_symErr = Err_RegenerationAborted;
    status.m_bShouldAbort = true;
    FamSymParExecDataDud dud(status, 8);
    EXPECT_FALSE(dud.canExecute());
    // Executing is still allowed when canExecute() is false. It hands back a result that carries
    // the status given to the constructor.
    const Owner<ParallelizableExecutionResult> result = dud.execute();
    // This points into the object that result owns, so result has to stay alive while outcome is
    // used.
    const auto* outcome = asKindOf<FamSymParExecResult>(result.get());
    ASSERT_TRUE(outcome);
    EXPECT_EQ(outcome->m_errStatus.m_symErr, Err_RegenerationAborted);
    EXPECT_TRUE(outcome->m_errStatus.m_bShouldAbort);
}

// ---- Queries -------------------------------------------------------------------------------------------------------

TEST_F(RegenRequestTest, FamilyPlaceholdersAreFoundByElement) {
    FamilySymbol* owner = nullptr;
    change([&] {
        owner = add(family->createSymbol());
        // The index found later is the position in this order: 40 is at 0 and 41 at 1. The type's
        // own references 50 and 51 are numbered in the same way.
        for (int id : {40, 41})
            family->addDummyRefId(ElementId(id), ElementId());
        for (int id : {50, 51})
            owner->getRefsForWrite()->append(new FamilyElemRef(ElementId(id)));
    });
    const auto find = [&](int id) {
        return DLLAccess_Tarnhold::getInstance()->findDummyRefIndexInFamily(&doc, ElementId(id), family->getId());
    };
    EXPECT_EQ(find(41), 1);
    EXPECT_EQ(find(51), -1) << "what a type refers to counts in place only";
    // Being in place isn't enough by itself to lead to the references: the family also has to name
    // the type that holds them, so both are set in one change.
    change([&] {
        family->setInPlace(true);
        family->setOwnerSymbolId(owner->getId());
    });
    EXPECT_EQ(find(51), 1);
    EXPECT_EQ(find(-1), -1);
    // This passes the id of a type where that of a family is expected, and the answer is -1 as for
    // an element that isn't found.
    EXPECT_EQ(findDummyRefIndexInFamily(&doc, ElementId(40), owner->getId()), -1) << "no family";
}

TEST_F(RegenRequestTest, TextRotationModesAreDecoded) {
    struct Row {
        TextRotationMode::Enum mode;
        // The order of the flags is that of the output parameters of decodeTextRotationMode, and
        // the rows below rely on it.
        bool movesOrigin, rotates, isPerNote, mirrors, staysReadable;
    };
    constexpr Row rows[] = {
        {TextRotationMode::Rotate, true, true, false, false, false},
        {TextRotationMode::TRM_RotateAndMirror, true, true, false, true, false},
        {TextRotationMode::RotateKeepReadable, true, true, false, false, true},
        {TextRotationMode::TRM_RotateAndMirrorKeepReadable, true, true, false, true, true},
        {TextRotationMode::TRM_NoRotate, true, false, false, false, false},
        {TextRotationMode::TRM_NoRotateFixedOrigin, false, false, false, false, false},
        {TextRotationMode::PerNote, true, false, true, false, true},
    };
    for (const Row& row : rows) {
        // The flags start without values, so the function has to write all five in each mode
        // before they are compared.
        bool flags[5];
        decodeTextRotationMode(row.mode, &flags[0], &flags[1], &flags[2], &flags[3], &flags[4]);
        EXPECT_THAT(flags,
                    testing::ElementsAre(row.movesOrigin, row.rotates, row.isPerNote, row.mirrors, row.staysReadable))
            << row.mode;
    }
    // The outputs are optional: the last four can be left out and the first can be null. The call
    // just has to return.
    decodeTextRotationMode(TextRotationMode::Rotate, nullptr);
}

TEST_F(RegenRequestTest, MemberReferencesAreHiddenDuringIdRemapping) {
    FamSymRegenArgs args;
    const GeomRef member(ElementId(3), 12);
    args.appendRefPlane(Plane(), member, 9, true, 0);
    args.m_handleMgr.addHandle(member, Plane(), true);
    {
        // The restorer needs a name and a block of its own, because the references come back when
        // it is destroyed at the closing brace.
        const RegenArgsRefRestorer restorer(&args);
        EXPECT_TRUE(args.m_refGrefs.empty());
        EXPECT_EQ(args.m_handleMgr.findHandle(member), -1);
        EXPECT_EQ(args.m_handleMgr.getNumHandles(), 1) << "its plane stays";
    }
    // Since the handle itself was never removed, the reference returns to the same index, 0.
    EXPECT_EQ(args.m_refGrefs[0], member);
    EXPECT_EQ(args.m_handleMgr.findHandle(member), 0);
}

TEST_F(RegenRequestTest, InPlaceFamilyGetsItsHandlesAfterRegeneration) {
    FamilySymbol* type = nullptr;
    FamilyInstance* instance = nullptr;
    change([&] {
        type = add(family->createSymbol());
        instance = add(FamilyInstance::create(&doc, XYZ().data(), type->getId()));
    });
    const GeomRef face(ElementId(3), 12);
    FamilyParams handles;
    handles.setGeomRefHandle(face, 1.5);
    const auto post = [&] { change([&] { postResetGeomRefHandles(type, handles); }); };
    // Handles are posted three times. The first two calls lack a condition, so they end in a
    // report, and the family's parameters stay without handles. The third meets both conditions
    // and writes to the family and the instance.
    post();
    EXPECT_TRUE(claimReport("Not an inplace family"));
    change([&] { family->setInPlace(true); });
    post();
    // An instance of the type has existed since the start, but it doesn't count until the type
    // names it as its owner.
    EXPECT_TRUE(claimReport("No instance"));
    EXPECT_FALSE(family->getDefaultParams()->hasGeomRefHandles());

    change([&] { type->setOwnerInstanceId(instance->getId()); });
    post();
    for (const FamilyParams* params : {family->getDefaultParams(), &instance->getInstanceParams()}) {
        // Starting from 0 makes sure that the 1.5 comes from the stored handle.
        double offset = 0.0;
        EXPECT_TRUE(params->getGeomRefHandle(face, &offset));
        EXPECT_DOUBLE_EQ(offset, 1.5);
    }
}

TEST_F(RegenRequestTest, CutsOfInPlaceTypesMustReferToParents) {
    Element* hosts[2] = {};
    FamilySymbol* type = nullptr;
    change([&] {
        for (Element*& host : hosts)
            host = add(new Family(&doc));
        type = add(family->createSymbol());
        for (Element* host : hosts)
            type->getRefsForWrite()->append(new FamilyElemRef(host->getId()));
        // The last argument selects one of the type's references: 1 is hosts[1], while -1 refers
        // to none. With hosts[0] as the parent the first cut is therefore reported, and with
        // hosts[1] neither is.
        type->addCut(Owner<CurveLoop>(new CurveLoop), {0, 1, 0}, 1);
        type->addCut(Owner<CurveLoop>(new CurveLoop), {0, 1, 0}, -1);
    });
    const auto check = [&](const Element* parent) {
        checkCutRefsAgainstInPlaceParents(family, type, {parent->getId()});
        // True means that no report was made. Claiming it here also keeps a report from one call
        // out of the next.
        return !claimReport("Some cut refs are not among");
    };
    EXPECT_TRUE(check(hosts[0])) << "the family is not in place";
    change([&] { family->setInPlace(true); });
    EXPECT_FALSE(check(hosts[0]));
    EXPECT_TRUE(check(hosts[1]));
}

}  // namespace
