// The geometry step of a type and related steps, including cases where the family changes in between.
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "Regeneration/FamSymParExecData.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

// A type whose regeneration always has a given result, without running its family.
class DecidedType : public FamilySymbol {
    A_CLASS(DecidedType)
public:
    DecidedType() = default;
    using FamilySymbol::FamilySymbol;
    // Hands the prepared outcome to the caller and ignores the generator, the callback and the
    // atoms. The fixed version 9 is what FailedTypeIsReportedOnce later finds in the step.
    Err regenPrep(GeomGenerator*, unsigned* version, bool* didPostError, bool* shouldAbort,
                  FailureDefinitionId* failure, BoolCallback*, const kvo::Set<Atom>*,
                  Owner<FamSymParExecData>*) override {
        ++numRuns;
        *version = 9;
        *didPostError = outcome.m_bDidPostError;
        *shouldAbort = outcome.m_bShouldAbort;
        *failure = outcome.m_errorMsgId;
        return outcome.m_symErr;
    }
    FamSymParExecErrStatus outcome;
    int numRuns = 0;
};
A_CLASS_DEF(DecidedType, FamilySymbol, A_CREATE)
A_FIELDS(DecidedType, 1)

namespace {

struct TypeStepTest : testing::Test, FamilyWorld {
    DecidedType* type = nullptr;

    TypeStepTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Furniture);
            family->addUserParam(FURNITURE_WIDTH, 2.0);
            type = add(new DecidedType(family, ElementId(), false, false));
            type->setName("Small");
        });
        // Discards the runs that the setup itself may have caused, so that the tests count from
        // zero.
        type->numRuns = 0;
    }
    // Touches the type in a transaction of its own and returns the result of the commit.
    Err regenerateType() {
        return change([&] { type->markTouchedAfterParamChange(); });
    }
    // Clears what it returns, so that the next call sees just the failures shown since then.
    std::vector<FailureDefinitionId> takeShown() {
        std::vector<FailureDefinitionId> ids;
        for (const ShownFailure& failure : doc.getFailures()->getShown())
            ids.push_back(failure.id);
        doc.getFailures()->clearShown();
        return ids;
    }
};

TEST_F(TypeStepTest, FailedTypeIsReportedOnce) {
    const FailureDefinitionId none, other = FamilyFailures::CantSolve;
    // The rows run in order on the same type. A failure without an id is shown as
    // CannotMakeTypeCB, one with an id as itself, and both make the commit fail while the type
    // stays valid. An error that was already posted is not shown again: the commit succeeds and
    // the type becomes invalid. With shouldAbort the commit fails, and the type is still invalid,
    // as the third row left it. The success at the end makes it valid again.
    const struct {
        Err status;
        FailureDefinitionId failure;
        bool didPost, shouldAbort;
        std::vector<FailureDefinitionId> shown;
        Err commit;
        bool isInvalid;
    } cases[] = {
        {Err_Failure, none, false, false, {FamilyFailures::CannotMakeTypeCB}, Err_Failure, false},
        {Err_Failure, other, false, false, {other}, Err_Failure, false},
        {Err_Failure, none, true, false, {}, Err_Success, true},
        {Err_Failure, none, true, true, {GeneralFailures::StepFailed}, Err_Failure, true},
        {Err_Success, none, false, false, {}, Err_Success, false},
    };
    for (const auto& row : cases) {
        type->outcome.m_symErr = row.status;
        type->outcome.m_errorMsgId = row.failure;
        type->outcome.m_bDidPostError = row.didPost;
        type->outcome.m_bShouldAbort = row.shouldAbort;
        EXPECT_EQ(regenerateType(), row.commit) << &row - cases;
        EXPECT_EQ(takeShown(), row.shown) << &row - cases;
        EXPECT_EQ(type->isSymbolInvalid(), row.isInvalid) << &row - cases;
    }
    EXPECT_EQ(type->getFamSymBaseGStep()->getVersion(), 9u);
}

TEST_F(TypeStepTest, ResolvingTheFailureDeletesTheType) {
    type->outcome.m_symErr = Err_Failure;
    doc.getFailures()->setHandler([](FailuresAccessor& failures) {
        failures.resolveFailures(failures.getFailureMessages());
        return FailureProcessingResult::Resolved;
    });
    // Taken before the commit, because the type is gone afterwards and must be looked up by id.
    const ElementId id = type->getId();
    EXPECT_EQ(regenerateType(), Err_Success);
    EXPECT_FALSE(doc.isElementValid(id));
    ASSERT_TRUE(undo());
    EXPECT_TRUE(doc.isElementValid(id));
}

TEST_F(TypeStepTest, AbortedTypeIsRetriedInTheNextRegeneration) {
    type->outcome.m_symErr = Err_RegenerationAborted;
    // Held open by hand, so that one regeneration can stop and the commit can run another in the
    // same transaction.
    Transaction transaction({}, &doc, "test");
    type->markTouchedAfterParamChange();
    EXPECT_EQ(doc.regenerate(RegenerateOptions("stopped")), Err_RegenerationAborted);
    EXPECT_FALSE(type->isSymbolInvalid());
    type->outcome.m_symErr = Err_Success;
    // Nothing touches the type again, so the second run shows that the aborted step was still
    // pending.
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_EQ(type->numRuns, 2);
    EXPECT_TRUE(takeShown().empty());
}

TEST_F(TypeStepTest, TypeFollowsItsFamilysParameters) {
    change([&] {
        family->addUserParam(FURNITURE_HEIGHT, 5.0);
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_HEIGHT, true);
    });
    ParamStorage value;
    EXPECT_EQ(type->getParams().getParam(&doc, FURNITURE_HEIGHT, &value), Err_Success);
    EXPECT_EQ(value.getDbl(), 5.0);
    EXPECT_TRUE(type->getParams().isInstanceParam(FURNITURE_HEIGHT));
    // Two changes to the family in one transaction cost the type a single run.
    EXPECT_EQ(type->numRuns, 1);

    change([&] { family->removeUserParam(FURNITURE_HEIGHT); });
    EXPECT_FALSE(type->getParams().lookup(FURNITURE_HEIGHT));
    EXPECT_EQ(type->numRuns, 2);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(type->getParams().lookup(FURNITURE_HEIGHT));
}

TEST_F(TypeStepTest, OnlyRelevantChangesRegenerateTheType) {
    // Touches one atom in its own transaction and looks for the type's first step in the log. The
    // log has to exist before the change.
    const auto isMadeFor = [&](const Atom& changed) {
        const RegenLog log(&doc);
        change([&] { doc.markAtomTouched(changed); });
        return std::count(log.getExecuted().begin(), log.getExecuted().end(), type->getFirstGStepAtom()) != 0;
    };
    const Atom width(AtomType::Param, type->getId(), FURNITURE_WIDTH),
        contents(AtomType::FamilyContents, family->getId());
    EXPECT_TRUE(isMadeFor(width));
    EXPECT_TRUE(isMadeFor(contents));
    EXPECT_FALSE(isMadeFor(Atom(AtomType::ElemName, type->getId())));
    // A trivial parameter no longer leads to the step, though the same atom did so above.
    change([&] { family->setTrivialParamIds({FURNITURE_WIDTH}); });
    EXPECT_FALSE(isMadeFor(width));
    // Even the contents of the family, which did regenerate the type above, leave an inactive one
    // alone.
    change([&] { type->setActive(false, &doc); });
    EXPECT_FALSE(isMadeFor(contents));
}

}  // namespace
