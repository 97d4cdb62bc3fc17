// What the instances of a document are after saving and reopening it.
#pragma once
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

// All stand where they stood, and stay there when their places are computed again.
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
            for (int i = 0; i < 12; ++i)
                EXPECT_NEAR(before->getTrf().data()[i], now->getTrf().data()[i], 1e-9)
                    << when << ", value " << i << " of " << id.getInt() << " (category "
                    << before->getCategoryId().getInt() << ")";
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
}
