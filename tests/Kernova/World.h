// A small family document with reference planes, sketches and forms.
#pragma once
#include "Formex/Geometry.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

// Gives tests a document to draw in and runs their edits as transactions. DocumentHolder owns the
// document and the files it is saved to, and World adds the drawing helpers and an owner family.
// Work passed to change() is committed before the call returns, so results are checked after it.
struct DocumentHolder {
    ADocument doc;
    std::vector<std::unique_ptr<TempFile>> files;

    // The document after saving and reopening it.
    Owner<ADocument> reopen() {
        // The holder owns the file until its own end, and repeated calls do not overwrite earlier
        // files.
        files.push_back(std::make_unique<TempFile>());
        EXPECT_EQ(DocumentFile::saveAs(&doc, files.back()->path), Err_Success);
        Owner<ADocument> opened = DocumentFile::open(files.back()->path).document;
        EXPECT_TRUE(opened);
        return opened;
    }
};

// Bases are built in this order, so doc exists before Drawing receives its address.
struct World : DocumentHolder, Drawing, testing::Test {
    FamilyBase* family = nullptr;

    World() : Drawing(&doc) {
        change([&] {
            family = new FamilyBase(&doc);
            doc.addElement(family);
            doc.setOwnerFamilyId(family->getId());
        });
    }

    // Applies the first resolution of every failure, like a user who accepts everything.
    struct Agree : IFailuresPreprocessor {
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
            Arr<FailureMessageAccessor> messages;
            // Failures without a resolution are left out. If no others remain, nothing was changed
            // and processing continues as usual.
            for (const FailureMessageAccessor& message : accessor->getFailureMessages())
                if (message.hasResolutions())
                    messages.push_back(message);
            if (messages.empty())
                return FailureProcessingResult::Continue;
            accessor->resolveFailures(messages);
            return FailureProcessingResult::Resolved;
        }
    };

    // Returns only the result of the commit. Errors inside the work must be checked there.
    template <class Work>
    Err change(Work work, bool agree = false) {
        return changeIn(&doc, work, agree);
    }
    // Static, so that documents other than the fixture's own can be changed as well.
    template <class Work>
    static Err changeIn(ADocument* document, Work work, bool agree = false) {
        Transaction transaction({"Kernova\\World", __LINE__}, document, AString("Change"));
        // The options must be in place before the commit, where failures are processed. Without
        // agree, the transaction keeps its default handling.
        if (agree) {
            EndUndoTransactionOptions options;
            options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new Agree));
            transaction.setEndOptions(options);
        }
        work();
        return transaction.commit();
    }
};
