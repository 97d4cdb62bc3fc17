// Saving and opening documents, including damaged files, foreign files and files in the way.
#include "DependentElement.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Transactions/Transaction.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// Gives each test its own temporary path. Besides saving and opening documents, the tests look
// into the file directly with SQL to check or damage what was written.
class DocumentFileTest : public testing::Test, protected DependentElements {
protected:
    static void setElevation(ADocument& doc, ElementId id, double elevation) {
        change(doc, [&] {
            doc.getElement(id)->preTouch();
            doc.getElementAs<DependentElement>(id)->m_elevation = elevation;
        });
    }
    std::string bytes() const {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Returns the first column of the first row, or -1 if there is no row. The database is open
    // only during the call, so it doesn't get in the way of later saving or opening.
    int query(const char* sql) const {
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        SqlStatement statement(db, sql);
        return statement.start().next() ? static_cast<int>(statement.getInt(0)) : -1;
    }
    void exec(const char* sql) const { SqlDatabase(path, SqlDatabase::OpenExisting).exec(sql); }

    const TempFile file;
    // Refers to a member of file, which therefore has to be declared before it.
    const std::string& path = file.path;
};

}  // namespace

TEST_F(DocumentFileTest, SavedDocumentIsRestoredOnOpening) {
    ElementId level, gone;
    GUIDvalue version;
    {
        ADocument doc;
        // A new document has no path yet, so it has to be saved with saveAs first.
        EXPECT_EQ(Err_InvalidInput, DocumentFile::save(&doc));
        change(doc, [&] {
            // The sum isn't exactly 0.3 but 0.30000000000000004. It is only equal after opening if
            // the file keeps the full precision of a double.
            level = add(doc, 0.1 + 0.2);
            gone = add(doc, 1);
            BasicWarning(57, level).updateWarning(&doc, true);
        });
        // Deletes the element with the highest id before saving. The file has to remember that
        // this id was used, as the last check of the test expects a higher one for the next
        // element.
        change(doc, [&] { doc.deleteElementAndChildren(gone); });
        version = doc.getHistory()->getEpisode(doc.getHistory()->latestEpisodeId())->guid();
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
        EXPECT_FALSE(doc.isModified());
    }
    DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    ADocument& doc = *opened.document;
    EXPECT_FALSE(doc.isModified());
    EXPECT_FALSE(doc.isLoading());
    EXPECT_EQ(0.1 + 0.2, elevation(doc, level));
    EXPECT_EQ(1u, doc.getDocWarnings()->getWarnings().size());
    // The latest episode of the history must keep its GUID, so that the opened document counts as
    // the same version as the saved one.
    EXPECT_EQ(version, doc.getHistory()->getEpisode(doc.getHistory()->latestEpisodeId())->guid());
    ElementId next;
    change(doc, [&] { next = add(doc, 2); });
    EXPECT_GT(next, gone);
}

// Saves a large document and then checks by row numbers that only the element that changed is
// written again.
TEST_F(DocumentFileTest, SavingWritesOnlyChanges) {
    ADocument doc;
    std::vector<ElementId> ids;
    change(doc, [&] {
        for (int i = 0; i < 10000; ++i)
            ids.push_back(add(doc, i));
    });
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
    // An element written again gets a new row with a higher number than this one, so such rows can
    // be counted later.
    const int lastRow = query("SELECT max(rowid) FROM elements");

    // A warning refers to its element but doesn't change it. Only the element with the elevation
    // of -1 may be written again, which makes one new row.
    change(doc, [&] { BasicWarning(57, ids[3]).updateWarning(&doc, true); });
    setElevation(doc, ids[77], -1);
    ASSERT_EQ(Err_Success, DocumentFile::save(&doc));
    EXPECT_EQ(10000, query("SELECT count(*) FROM elements"));
    EXPECT_EQ(1, query(("SELECT count(*) FROM elements WHERE rowid > " + std::to_string(lastRow)).c_str()));

    // Undo and deletion must change the file, too.
    doc.getTransactions().undo();
    // The undo before this line takes back the elevation of -1, which is in the file already, and
    // keeps the older warning. The next save therefore has to write 77 again and remove the
    // deleted element.
    change(doc, [&] { doc.deleteElementAndChildren(ids[5]); });
    ASSERT_EQ(Err_Success, DocumentFile::save(&doc));
    DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    EXPECT_EQ(77, elevation(*opened.document, ids[77]));
    EXPECT_EQ(1u, opened.document->getDocWarnings()->getWarnings().size());
    EXPECT_EQ(nullptr, opened.document->getElement(ids[5]));
}

// Simulates a full disk with a limit on the size of files. A failed save must leave the old file
// readable, and the document must still be marked as modified so that it can be saved later.
TEST_F(DocumentFileTest, FullDiskKeepsTheOldFile) {
    ADocument doc;
    ElementId id;
    change(doc, [&] { id = add(doc, 1); });
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
    change(doc, [&] {
        for (int i = 0; i < 3000; ++i)
            add(doc, i);
    });

    // Exceeding the limit sends this signal, which would end the process by default. When it is
    // ignored, the write fails with an error instead.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit, small;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Lowers only the soft limit to 100000 bytes. The hard limit stays, so the old value can be
    // set again below.
    small = {100000, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    AString message;
    const Err result = DocumentFile::save(&doc, &message);
    const Err resultElsewhere = DocumentFile::saveAs(&doc, path + "2");
    // The limit applies to the whole process, so it is lifted before any result is checked and
    // possibly written to a log.
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, oldHandler);

    EXPECT_NE(Err_Success, result);
    EXPECT_NE(Err_Success, resultElsewhere);
    EXPECT_STREQ(message.c_str(), "The disk can't be read or written.");
    EXPECT_TRUE(doc.isModified());
    // A failed saveAs mustn't leave an incomplete file at the new path.
    EXPECT_FALSE(std::filesystem::exists(path + "2"));
    EXPECT_EQ(1u, DocumentFile::open(path).document->getAllElementIds().size());
    EXPECT_EQ(Err_Success, DocumentFile::save(&doc));
    // Once the limit is lifted, the same document can be saved with its first element and the 3000
    // added later.
    EXPECT_EQ(3001u, DocumentFile::open(path).document->getAllElementIds().size());
}

// Each row damages a newly saved file in one way and names the expected kind of problem and a part
// of the message. Opening must fail without changing a single byte.
TEST_F(DocumentFileTest, DamagedAndForeignFilesAreRefusedUnchanged) {
    using Problem = DocumentFile::Problem;
    struct Case {
        const char* damage;
        Problem problem;
        const char* message;
    };
    // Some values sit at limits: 4294967299 is 2^32 + 3 and would become 3 if cut to 32 bits, and
    // 2147483647 is the highest signed 32-bit number. The index is called sqlites because the LIKE
    // pattern sqlite_% also matches that name, as an underscore stands for any character there.
    const Case cases[] = {
        {"UPDATE elements SET fields = replace(unpack(fields), 'DependentElement', 'Ghost'), class = 'Ghost' WHERE id "
         "= 2",
         Problem::Newer, "Element 2 (Ghost)"},
        {"UPDATE elements SET fields = substr(unpack(fields), 1, 40) WHERE id = 1", Problem::Damaged,
         "Element 1 (DependentElement)"},
        {"UPDATE elements SET id = 4294967299 WHERE id = 2", Problem::Damaged, "out of range"},
        {"UPDATE elements SET id = '1x' WHERE id = 2", Problem::Damaged, "in use"},
        {"UPDATE documents SET next_id = 2147483647", Problem::Damaged, "out of range"},
        {"DELETE FROM documents", Problem::Damaged, "document itself is missing"},
        {"DROP TABLE warnings", Problem::Damaged, "Part of the document is missing"},
        {"CREATE TRIGGER t AFTER INSERT ON elements BEGIN DELETE FROM elements; END", Problem::Foreign,
         "doesn't belong"},
        {"UPDATE meta SET value = 2661 WHERE key = 'document number'", Problem::Newer, "newer version"},
        {"INSERT INTO upgrades VALUES ('00000000-0000-0000-0000-000000000001')", Problem::Newer, "newer version"},
        {"UPDATE upgrades SET guid = 'x' || substr(guid, 2) WHERE guid = (SELECT min(guid) FROM upgrades)",
         Problem::Damaged, "damaged"},
        {"CREATE INDEX sqlites ON elements (class)", Problem::Foreign, "doesn't belong"},
        {"PRAGMA application_id = 7", Problem::Foreign, "isn't a document"},
    };
    for (const Case& row : cases) {
        ADocument doc;
        change(doc, [&] {
            add(doc, 1);
            add(doc, 2);
        });
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
        exec(row.damage);
        // Taken after the damage, since the damaged file is the one that has to stay as it is.
        const std::string before = bytes();
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        EXPECT_FALSE(opened.document) << row.damage;
        EXPECT_EQ(opened.problem, row.problem) << row.damage;
        EXPECT_TRUE(opened.message.contains(row.message)) << opened.message.c_str();
        EXPECT_EQ(before, bytes()) << row.damage;
    }
    std::ofstream(path) << "no database at all";
    EXPECT_EQ(DocumentFile::open(path).problem, Problem::Foreign);
    EXPECT_EQ(DocumentFile::open(path + ".missing").problem, Problem::Missing);
    // SQLite creates missing files by default, so opening has to rule that out.
    EXPECT_FALSE(std::filesystem::exists(path + ".missing"));
}

// An opened document can only be changed in transactions and saved between them.
TEST_F(DocumentFileTest, DocumentsChangeInTransactionsAndSaveBetweenThem) {
    ADocument doc;
    change(doc, [&] { add(doc, 1); });
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    // The rules have to hold both for a document made in memory and for one read from the file.
    for (ADocument* each : {&doc, opened.document.get()}) {
        Element* element = each->getElement(each->getAllElementIds()[0]);
        EXPECT_THROW(element->preTouch(), InvalidOperationException);
        EXPECT_THROW(add(*each, 2), InvalidOperationException);
        EXPECT_THROW(each->deleteElementAndChildren(element->getId()), InvalidOperationException);
        // The refused calls mustn't have had any effect: the element is still there, no other was
        // added, and the document doesn't count as modified.
        EXPECT_EQ(each->getAllElementIds().size(), 1);
        EXPECT_FALSE(each->isModified());

        const std::string before = bytes();
        AString message;
        // Is never committed and ends with the pass of the loop. While it is open, saving must be
        // refused with a message and without touching the file, whether to the known path or with
        // saveAs.
        Transaction open({}, each, "Open");
        EXPECT_EQ(DocumentFile::save(each, &message), Err_Forbidden);
        EXPECT_EQ(DocumentFile::saveAs(each, path), Err_Forbidden);
        EXPECT_FALSE(message.isEmpty());
        EXPECT_EQ(before, bytes());
    }
}

TEST_F(DocumentFileTest, DamagedElementsAreLeftOutOnRequest) {
    ADocument doc;
    change(doc, [&] {
        add(doc, 1);
        add(doc, 2);
    });
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
    // Leaves the element's row in place but removes its contents, so the element can be named in
    // the message but not read.
    exec("UPDATE elements SET fields = '{}' WHERE id = 1");
    // Applies until the end of the test. Without this mode, a damaged element keeps the whole
    // document from opening.
    const DebugModes::ScopedDebugMode leaveOut("LoadCorruptFiles");
    DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    ASSERT_EQ(1u, opened.leftOut.size());
    EXPECT_TRUE(opened.leftOut[0].contains("Element 1 (DependentElement)"));
    EXPECT_EQ(1u, opened.document->getAllElementIds().size());
    // Saving to the same file would lose the element that was left out, so it is refused. After
    // saveAs to another path, save writes there and is allowed again.
    EXPECT_EQ(Err_InvalidInput, DocumentFile::save(opened.document.get()));
    EXPECT_EQ(Err_Success, DocumentFile::saveAs(opened.document.get(), path + "2"));
    EXPECT_EQ(Err_Success, DocumentFile::save(opened.document.get()));
}

// The elements have the ids 1 to 20 and elevations equal to their ids, so element 7 must read as 7
// whenever the file opens.
TEST_F(DocumentFileTest, CompressedTextsAreReadUnlessDamaged) {
    ADocument doc;
    change(doc, [&] {
        for (int i = 1; i <= 20; ++i)
            add(doc, i);
    });
    // Either one of the two dictionaries is enough to read the texts, and texts that were never
    // packed need none. A lost byte or a wrong checksum must be noticed. For the latter, the first
    // four bytes of element 8 are put in front of the rest of element 7.
    const struct {
        const char* what;
        const char* sql;
        bool opens;
    } cases[] = {
        {"as saved", "", true},
        {"one dictionary is damaged", "UPDATE meta SET value = 'x' WHERE key GLOB 'dictionary a *'", true},
        {"written before texts were packed",
         "UPDATE elements SET fields = unpack(fields); "
         "UPDATE dependencies SET parents = unpack(parents); DELETE FROM meta WHERE key GLOB 'dictionary *'",
         true},
        {"the last byte of a text is lost",
         "UPDATE elements SET fields = substr(fields, 1, length(fields) - 1) WHERE id = 7", false},
        {"a text has another's checksum",
         "UPDATE elements SET fields = CAST(substr((SELECT fields FROM elements WHERE "
         "id = 8), 1, 4) || substr(fields, 5) AS BLOB) WHERE id = 7",
         false},
        {"both dictionaries are damaged", "UPDATE meta SET value = 'x' WHERE key GLOB 'dictionary *'", false},
    };
    for (const auto& [what, sql, opens] : cases) {
        SCOPED_TRACE(what);
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
        // Makes sure that all 20 texts really are packed to less than half their length, as the
        // damage below would otherwise test nothing.
        EXPECT_EQ(20, query("SELECT count(*) FROM elements WHERE length(fields) * 2 < length(unpack(fields))"));
        exec(sql);
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_EQ(bool(opened.document), opens) << opened.message.c_str();
        if (!opens)
            continue;
        EXPECT_EQ(elevation(*opened.document, ElementId(7)), 7);
        // A file that opened despite its damage must also accept changes and be readable again
        // afterwards.
        setElevation(*opened.document, ElementId(7), 3);
        ASSERT_EQ(DocumentFile::save(opened.document.get()), Err_Success);
        EXPECT_EQ(elevation(*DocumentFile::open(path).document, ElementId(7)), 3);
    }
}

// The three content documents have different fates: good is loaded, bad is damaged, and unseen is
// never asked for. Saving has to carry all of them over.
TEST_F(DocumentFileTest, ContentDocumentsLoadOnDemandAndSurviveDamage) {
    const GUIDvalue good("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7B01"), bad("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7B02"),
        unseen("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7B03");
    {
        ADocument doc;
        for (const GUIDvalue& guid : {good, bad, unseen}) {
            Owner<ADocument> content(new ADocument);
            change(*content, [&] { add(*content, 4); });
            change(doc, [&] { doc.getContentTable()->add(guid, std::move(content)); });
        }
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
    }
    // Shortens the text of the element in the content document bad, which has the number 2 in the
    // file. The project itself must still open.
    exec("UPDATE elements SET fields = substr(unpack(fields), 1, 30) WHERE document = 2");
    DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    ContentTable& contents = *opened.document->getContentTable();
    // Finds only what is loaded already, whereas getDocument reads the content document from the
    // file on demand.
    EXPECT_EQ(nullptr, contents.findOpenDocument(good));
    ASSERT_NE(nullptr, contents.getDocument(good));
    EXPECT_EQ(4, elevation(*contents.getDocument(good), ElementId(1)));
    EXPECT_EQ(nullptr, contents.getDocument(bad));
    EXPECT_TRUE(claimReport("A family's own document can't be read: Element 1 (DependentElement)"));
    change(*opened.document, [&] { add(*opened.document, 1); });
    // Checks both ways of saving, first the update of the existing file and then the writing of a
    // new one over it.
    for (const bool asNew : {false, true}) {
        ASSERT_EQ(Err_Success, asNew ? DocumentFile::saveAs(opened.document.get(), path)
                                     : DocumentFile::save(opened.document.get()));
        // The unreadable text is still there with its 30 characters, so saving copies what it
        // can't read instead of dropping it.
        EXPECT_EQ(30, query("SELECT length(unpack(fields)) FROM elements WHERE document = 2"));
        // Saving mustn't load a content document just to write it again.
        EXPECT_EQ(nullptr, contents.findOpenDocument(unseen));
        const Owner<ADocument> again = DocumentFile::open(path).document;
        ASSERT_TRUE(again && again->getContentTable()->getDocument(unseen));
        EXPECT_EQ(4, elevation(*again->getContentTable()->getDocument(unseen), ElementId(1)));
    }
}

TEST_F(DocumentFileTest, TransientElementIsSavedOncePermanent) {
    ADocument doc;
    ElementId id;
    change(doc, [&] { id = add(doc, 3); });
    // The first pass saves the element while it is transient, which gives no row. The second makes
    // it permanent, and a save of mere changes has to notice that the row is missing.
    for (const bool isTransient : {true, false}) {
        change(doc, [&] {
            if (isTransient)
                doc.getElement(id)->makeTransient(&doc);
            else
                doc.getElement(id)->makePermanent(&doc);
        });
        ASSERT_EQ(Err_Success, isTransient ? DocumentFile::saveAs(&doc, path) : DocumentFile::save(&doc));
        EXPECT_EQ(isTransient ? 0 : 1, query("SELECT count(*) FROM elements"));
    }
}

// The upgrade only posts a callback, which adds an element later during opening. That element has
// to be treated like any other and reach the file.
TEST_F(DocumentFileTest, ElementsCreatedDuringOpeningAreSaved) {
    struct Unit : AfterExecutionCallback {
        Err operator()(ADocument* doc) const override {
            doc->addElement(new UnitsElem(doc, AUnits()));
            return Err_Success;
        }
    };
    const Upgrade upgrade("Add", 2500, [](ADocument& doc) { doc.postAfterExecutionCallback(new Unit, nullptr); });
    {
        ADocument doc;
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
        // Makes the file look older than the upgrade, whose number is 2500, so that the upgrade
        // applies on opening.
        exec("UPDATE meta SET value = 2400 WHERE key = 'document number'");
    }
    for (int i = 0; i < 2; ++i) {
        DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        // The first opening adds the element and saves it. The second must find it in the file and
        // not add another, so there is one each time.
        EXPECT_EQ(1u, opened.document->getAllElementIds().size());
        EXPECT_NE(nullptr, opened.document->getUniqueElement(UniqueElementKind::Units));
        EXPECT_EQ(Err_Success, DocumentFile::save(opened.document.get()));
    }
}

TEST_F(DocumentFileTest, AnOldDocumentIsUpgradedOnce) {
    // Is called for each element of this class, in the project and in its content documents. It
    // adds to the elevation instead of setting it, so a second run would show: 1 becomes 2401
    // once, but 4801 if repeated.
    const Upgrade upgrade("RaiseAll", 2500, [](DependentElement& element) {
        element.preTouch();
        element.m_elevation += 2400;
    });
    const GUIDvalue guid("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7B03");
    ElementId id;
    {
        ADocument doc;
        Owner<ADocument> content(new ADocument);
        change(*content, [&] { add(*content, 1); });
        change(doc, [&] {
            id = add(doc, 1);
            doc.getContentTable()->add(guid, std::move(content));
        });
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(&doc, path));
        exec("UPDATE meta SET value = 2400 WHERE key = 'document number'");
    }
    for (const bool isFirst : {true, false}) {
        DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        // The first opening changes the document, so it has to be saved. The second finds the
        // upgrade already done and leaves the document unmodified.
        EXPECT_EQ(isFirst, opened.document->isModified());
        EXPECT_EQ(2401, elevation(*opened.document, id));
        // The content document is checked in both passes, so its upgrade must be saved with the
        // project and not be repeated either.
        EXPECT_EQ(2401, elevation(*opened.document->getContentTable()->getDocument(guid), ElementId(1)));
        EXPECT_EQ(Err_Success, DocumentFile::save(opened.document.get()));
    }
}
