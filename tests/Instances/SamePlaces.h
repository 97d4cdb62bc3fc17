// Checks that the instances of a document are unchanged after saving and reopening.
#pragma once
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/OldDocument.h"

#include <gtest/gtest.h>

inline void expectSamePlace(const FamilyInstance* before, const FamilyInstance* now, const char* when) {
    for (int i = 0; i < 12; ++i)
        EXPECT_NEAR(before->getTrf().data()[i], now->getTrf().data()[i], 1e-9)
            << when << ", value " << i << " of " << before->getId().getInt() << " (category "
            << before->getCategoryId().getInt() << ")";
}

// Document versions before 324 only had upright components, and none on planes and faces.
inline int getOldestNumber(const ADocument& doc) {
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const auto* instance = doc.getElementAs<FamilyInstance>(id);
            instance->isWorkPlaneBasedInst() || (!instance->getCurveDriver() && instance->getTrf().getZ().z < 1 - 1e-9))
            return 324;
    return 59;
}

// Reports caused by incomplete families in some fixtures.
inline constexpr const char* kReportsOfFixtures[] = {
    "No FAMILY_LINE_LENGTH_PARAM", "Failed to extract all DBViews for DrawOrder",
    "could not find a preview-worthy view", "Inplace family without inplace refs"};

// Upgrading an older document mustn't move anything, either. Instances inside a family are skipped, because they are
// moved to the family's own document.
inline void expectSamePlacesInOldFile(ADocument& doc) {
    for (const char* text : kReportsOfFixtures)
        while (claimReport(text))
            continue;
    for (const Report& report : ReportSinks::getUnclaimed())
        ADD_FAILURE() << report.text << " [" << report.file << ':' << report.line << ']';
    OldDocument old(doc, getOldestNumber(doc));
    const ADocument* opened = old.open();
    ReportSinks::clear();  // the upgrade also reports data that real older files would have had
    ASSERT_TRUE(opened);
    EXPECT_TRUE(old.opened.leftOut.empty()) << old.opened.leftOut[0];
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto *before = doc.getElementAs<FamilyInstance>(id), *now = opened->getElementAs<FamilyInstance>(id);
        if (before->getFamilyId().isValid())
            continue;
        ASSERT_TRUE(now) << "in an old file, category " << before->getCategoryId().getInt();
        expectSamePlace(before, now, "in an old file");
    }
}

// Positions must be the same after reopening and after recomputing them.
inline void expectSamePlacesInFile(ADocument& doc) {
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    const auto& ids = doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass());
    const auto expectSame = [&](const char* when) {
        for (ElementId id : ids) {
            const auto *before = doc.getElementAs<FamilyInstance>(id), *now = opened->getElementAs<FamilyInstance>(id);
            ASSERT_TRUE(now) << when;
            expectSamePlace(before, now, when);
            EXPECT_EQ(before->getHostId(), now->getHostId()) << when;
            EXPECT_EQ(before->getComputedSymbolId(), now->getComputedSymbolId()) << when;
        }
    };
    expectSame("as read");
    std::string failures;
    opened->getFailures()->setHandler([&](FailuresAccessor& accessor) {
        for (const FailureMessageAccessor& message : accessor.getFailureMessages()) {
            failures.append(message.getDescriptionText().c_str()).append(" ");
            for (ElementId id : message.getFailingElementIds())
                failures.append(std::to_string(id.getInt())).append(" ");
        }
        return FailureProcessingResult::Continue;
    });
    Transaction transaction({}, opened.get(), AString("Regenerate"));
    markAllAtomsTouched(opened.get());
    EXPECT_EQ(transaction.commit(), Err_Success) << failures;
    expectSame("as computed");
    expectSamePlacesInOldFile(doc);
}
