// A document as saved by an older release. The test first puts a document into the old state with current code. The
// file is then changed back to the old format, and opened like a file from that release:
//
//     OldDocument old(doc, 1165);
//     old.rewrite(column->getId(), "\"m_new\":1", "\"m_old\":2");     // fields that current code can't write
//     const ADocument* opened = old.open();
#pragma once

#include "tests/support/FileDamage.h"

struct OldDocument {
    // The last number before named upgrades; only those are applied.
    static constexpr int kLastNumber = DocumentFile::kDocumentNumber - 1;

    TempFile file;
    DocumentFile::OpenResult opened;

    OldDocument(ADocument& doc, int documentNumber) {
        AString message;
        EXPECT_EQ(DocumentFile::saveAs(&doc, file.path, &message), Err_Success) << message;
        const std::string old = "DELETE FROM upgrades; UPDATE meta SET value = " + std::to_string(documentNumber) +
                                " WHERE key = 'document number'";
        SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(old.c_str());
    }
    // For elements of the document itself, not for those in a family's own document.
    void rewrite(ElementId id, const std::string& today, const std::string& old) {
        FileDamage::rewrite(file.path, id, [&](std::string text) {
            const size_t at = text.find(today);
            EXPECT_NE(at, text.npos) << today << " is not in " << text;
            return at == text.npos ? text : text.replace(at, today.size(), old);
        });
    }
    ADocument* open() {
        opened = DocumentFile::open(file.path);
        EXPECT_TRUE(opened.document) << opened.message;
        // Families that a test draws into a project have neither units nor views.
        while (claimReport("No UnitsElem in family!") || claimReport("could not find a preview-worthy view")) {
        }
        return opened.document.get();
    }
    // Checks that the document can be saved and reopened as a current one, with no upgrades left to apply.
    void expectDone() {
        const TempFile saved;
        ASSERT_EQ(DocumentFile::saveAs(opened.document.get(), saved.path), Err_Success);
        const DocumentFile::OpenResult again = DocumentFile::open(saved.path);
        ASSERT_TRUE(again.document) << again.message;
        EXPECT_FALSE(again.document->isModified());
        EXPECT_TRUE(again.changes.empty() && again.leftOut.empty());
    }
    bool tells(const char* text) const { return contains(opened.changes, text); }
    bool leavesOut(const char* text) const { return contains(opened.leftOut, text); }

private:
    static bool contains(const std::vector<AString>& texts, const char* text) {
        return std::any_of(texts.begin(), texts.end(), [text](const AString& line) { return line.contains(text); });
    }
};
