// Interrupted saves, bit errors, other programs and unusual file names. A file must either contain the document as it
// was saved or be refused, and saving must never lose anything.
#include "DependentElement.h"
#include "FamilyStandIns.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "tests/support/Phases.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <thread>

namespace fs = std::filesystem;

namespace {

// Gives the tests a temporary file and helpers that make the state of a file easy to judge. All
// elements of a document get the same elevation and are raised together, so a file with two
// different elevations was written only in part.
struct FileSafetyTest : testing::Test, DependentElements {
    TempFile file;
    const std::string& path = file.path;
    // The fixed seed gives the same delays and damage in each run.
    std::mt19937 random{11};

    // Adds elements with the same elevation.
    static void fill(ADocument& doc, int size, double elevation) {
        change(doc, [&] {
            for (int i = 0; i < size; ++i)
                add(doc, elevation);
        });
    }
    // Works only for documents whose elements are all DependentElements, not for those with a
    // family.
    static void raise(ADocument& doc) {
        change(doc, [&] {
            for (ElementId id : doc.getAllElementIds()) {
                doc.getElement(id)->preTouch();
                doc.getElementAs<DependentElement>(id)->m_elevation += 1;
            }
        });
    }
    // A family with a content document.
    static GUIDvalue addFamily(ADocument& doc, const char* name, int size) {
        // The GUID connects the two parts: the family element refers to it, and the content table
        // stores the content document under it. `doc` itself gains just one element, the family,
        // whatever the size of the content.
        const GUIDvalue guid = GUIDvalue::createNew();
        Owner<ADocument> content(new ADocument);
        fill(*content, size, 1);
        change(doc, [&] {
            auto* family = new FamilyStandIn(&doc);
            doc.addElement(family);
            family->setName(name);
            family->acquireFamilyDocument(new FamilyDocument(guid));
            doc.getContentTable()->add(guid, std::move(content));
        });
        return guid;
    }
    // The elevation of all elements in the file; -1 if their number is wrong or their elevations differ.
    double readElevation(size_t size) const {
        // Opens the file anew, so the result shows what was stored and not what a document in
        // memory holds. `size` must not be 0, because the first element is used for comparison.
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        EXPECT_TRUE(opened.document) << opened.message.c_str();
        if (!opened.document || opened.document->getAllElementIds().size() != size)
            return -1;
        const double first = elevation(*opened.document, opened.document->getAllElementIds()[0]);
        for (ElementId id : opened.document->getAllElementIds())
            if (elevation(*opened.document, id) != first)
                return -1;
        return first;
    }
    // Runs the function in a separate process, which is killed some time after calling `begins`.
    static void runAndKill(const std::function<void(const std::function<void()>& begins)>& work,
                           std::chrono::microseconds after) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t process = fork();
        if (process == 0) {
            // One byte through the pipe tells the parent that the work has begun.
            work([&] { EXPECT_EQ(write(ends[1], "x", 1), 1); });
            // Leaves without running destructors or exit handlers; otherwise the child would clean
            // up the fixture and go on as a second test program.
            _exit(0);
        }
        // The parent must close its own writing end. Otherwise read() would wait forever if the
        // child died without having called `begins`.
        close(ends[1]);
        char said;
        // Waits for the byte or for the end of the child. The result is 1 if `begins` was called
        // and 0 if the child ended without it, and both are fine.
        EXPECT_LE(read(ends[0], &said, 1), 1);
        close(ends[0]);
        std::this_thread::sleep_for(after);
        kill(process, SIGKILL);
        // Waits until the process is really gone, so that its locks are released before the caller
        // opens the file.
        waitpid(process, nullptr, 0);
    }
};

// A child saves again and again, with all elements one higher each time, and is killed up to 20 ms
// after it began. The file must then have 100 elements with one common elevation, and never a
// lower one than in the round before.
TEST_F(FileSafetyTest, KilledSaveLeavesAConsistentFile) {
    ADocument doc;
    fill(doc, 100, 1);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    double last = 1;
    for (int i = 0; i < 24; ++i) {
        runAndKill(
            [&](const auto& begins) {
                const DocumentFile::OpenResult opened = DocumentFile::open(path);
                // The first raise comes before the signal, so that the time until the kill is
                // spent on saving.
                raise(*opened.document);
                begins();
                while (DocumentFile::save(opened.document.get()) == Err_Success)
                    raise(*opened.document);
            },
            std::chrono::microseconds(random() % 20000));
        // Every fourth round, a larger document is saved over whatever the killed process left.
        // For i = 3 it has 153 elements at elevation 3000. Afterwards `doc` is written again; only
        // the children raised their copies, so it is still at 1 and `last` starts over.
        if (i % 4 == 3) {  // replaces the file without reading it
            ADocument other;
            fill(other, 150 + i, last = 1000 * i);
            ASSERT_EQ(DocumentFile::saveAs(&other, path), Err_Success);
            ASSERT_EQ(readElevation(150 + i), last);
            ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
            last = 1;
        }
        const double now = readElevation(100);
        ASSERT_GE(now, last) << i;
        last = now;
    }
    // Only the document itself may be left in the folder, no journals or partly written files.
    EXPECT_EQ(std::distance(fs::directory_iterator(file.folder), {}), 1);
}

// The journal of the interrupted save must not be applied to the new file, even if the old one was deleted.
TEST_F(FileSafetyTest, AbandonedJournalIsNotAppliedToANewFile) {
    for (const bool isDeletedBefore : {false, true}) {
        ADocument doc, other;
        fill(doc, 1000, 1);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
        // The child never calls `begins` but kills itself in the middle of its transaction. The
        // parent notices this by the end of the pipe, so no delay is needed.
        runAndKill(
            [&](const auto&) {
                SqlDatabase db(path, SqlDatabase::OpenExisting);
                db.exec("PRAGMA cache_size = 5");  // so that changes reach the file early
                db.exec("BEGIN");
                // Doubling the unpacked fields makes the change far larger than the cache, so
                // SQLite has to write pages to the file before the commit and keep the old ones in
                // the journal.
                db.exec("UPDATE elements SET class = 'Ghost', fields = unpack(fields) || unpack(fields)");
                ::raise(SIGKILL);
            },
            std::chrono::seconds(0));
        // Makes sure that there is a journal with old pages. Without one, the test would pass
        // without testing anything.
        ASSERT_GT(fs::file_size(path + "-journal"), 10000u);
        if (isDeletedBefore)
            fs::remove(path);
        fill(other, 500, 2);
        ASSERT_EQ(DocumentFile::saveAs(&other, path), Err_Success);
        // Number and elevation both differ from the first document, so pages brought back from the
        // journal would show.
        EXPECT_EQ(readElevation(500), 2);
    }
}

// ---- Damage ------------------------------------------------------------------------------------------------------

struct DamagedFileTest : FileSafetyTest {
    // Offsets in the file are calculated with PageSize, so it must be the page size of the saved
    // database. Size applies to the document and to the family's content alike; with the family
    // element, the document has Size + 1 elements.
    static constexpr int Size = 200, PageSize = 4096;
    ADocument doc;
    GUIDvalue guid;
    std::string bytes;  // of the file

    DamagedFileTest() {
        guid = addFamily(doc, "Door", Size);
        // The elevation differs from the 1 used in the family, so a search for its text finds rows
        // of the document only.
        fill(doc, Size, 7.25);
        EXPECT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
        readBytes();
    }
    void readBytes() {
        bytes.resize(fs::file_size(path));
        std::ifstream(path, std::ios::binary).read(bytes.data(), bytes.size());
    }
    // Overwrites the file but leaves `bytes` as it is, so each damage can start from the intact
    // content. The temporary stream is closed at the end of its statement, before the file is
    // opened.
    DocumentFile::OpenResult open(const std::string& damaged) const {
        std::ofstream(path, std::ios::binary) << damaged;
        return DocumentFile::open(path);
    }
    // The entries of a small index are at the end of its page.
    size_t findEndOfIndex() const {
        // SQLite counts pages from 1, so page N ends at N * PageSize: root page 5 covers the bytes
        // 16384 to 20479, and the result is 20480. This holds as long as the index fits on its
        // root page. Without such an index the result is 0.
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        SqlStatement root(db, "SELECT rootpage FROM sqlite_schema WHERE name = 'sqlite_autoindex_elements_1'");
        return root.start().next() ? root.getInt(0) * PageSize : 0;
    }
    // Damages a page that contains the text, so that it appears to have only one row.
    std::string hideRows(const char* text) const {
        // Moves on to the 101st occurrence, which is in the middle of the 200 rows, so that the
        // page is likely to be filled with rows of the same kind. The text must be stored unpacked
        // to be found.
        size_t at = bytes.find(text);
        for (int i = 0; i < Size / 2; ++i)
            at = bytes.find(text, at + 1);
        std::string damaged = bytes;
        // Bytes 3 and 4 of a page header in SQLite are the number of cells, high byte first, so 0
        // and 1 mean one row. For a text at 10000, the page starts at 8192 and bytes 8195 and 8196
        // are changed.
        damaged[at / PageSize * PageSize + 3] = 0;
        damaged[at / PageSize * PageSize + 4] = 1;
        return damaged;
    }
};

TEST_F(DamagedFileTest, NoSingleBitErrorHidesElements) {
    int numWhole = 0;
    // For 45 of the 60 rounds the error is in the first 16 bytes of a page; for the other 15,
    // where i is divisible by 4, it can be anywhere in the page.
    for (int i = 0; i < 60; ++i) {
        // Mostly in page headers, which define the order of the rows.
        const size_t at = random() % (bytes.size() / PageSize) * PageSize + random() % (i % 4 ? 16 : PageSize);
        std::string damaged = bytes;
        // % binds more strongly than <<, so this flips exactly one of the eight bits.
        damaged[at] ^= 1 << random() % 8;
        const DocumentFile::OpenResult opened = open(damaged);
        if (!opened.document)
            continue;
        ++numWhole;
        EXPECT_EQ(opened.document->getAllElementIds().size(), size_t(Size + 1)) << at;
        // A family may be missing as a whole, but if its content is returned, it must be complete.
        const ADocument* content = opened.document->getContentTable()->getDocument(guid);
        EXPECT_TRUE(!content || content->getAllElementIds().size() == size_t(Size)) << at;
    }
    // Refusing every file would also satisfy the checks above, so a fair number must have been
    // opened.
    EXPECT_GT(numWhole, 10);
    ReportSinks::clear();  // unreadable families were reported
}

TEST_F(DamagedFileTest, LostDocumentNumberDoesNotRepeatUpgrades) {
    SqlDatabase(path, SqlDatabase::OpenExisting).exec("DELETE FROM meta WHERE key = 'document number'");
    // Not the open() of the fixture, which would first write `bytes` over the changed file.
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    EXPECT_EQ(opened.document->getAllElementIds().size(), size_t(Size + 1));
}

TEST_F(DamagedFileTest, FileOpensWhenOnlyAFamilyIsDamaged) {
    // Unpacked fields contain the elevations as plain text, which hideRows searches for. `bytes`
    // dates from before this change and must be read again.
    SqlDatabase(path, SqlDatabase::OpenExisting).exec("UPDATE elements SET fields = unpack(fields)");
    readBytes();
    // 7.25 occurs in the elements of the document itself, so the whole file is refused. The
    // elevation 1 in the next line occurs only in the family, which can be left out while
    // everything else opens.
    EXPECT_EQ(open(hideRows("\"m_elevation\":7.25")).problem, DocumentFile::Problem::Damaged);
    const DocumentFile::OpenResult opened = open(hideRows("\"m_elevation\":1"));
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    EXPECT_EQ(opened.document->getAllElementIds().size(), size_t(Size + 1));
    ASSERT_EQ(opened.leftOut.size(), 1u);
    EXPECT_TRUE(opened.leftOut[0].contains("Door"));
    EXPECT_EQ(opened.document->getContentTable()->getDocument(guid), nullptr);
    EXPECT_NE(DocumentFile::save(opened.document.get()), Err_Success);  // could still be repaired
    EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), path + "2"), Err_Success);
}

// The entry of the family is deleted, gets an invalid GUID, or gets a well-formed but different
// one. For the last case the first digit becomes 0, or 1 if it was 0, so it changes in any case.
// The family element still exists, so its name can be reported.
TEST_F(DamagedFileTest, FamilyWhoseEntryIsLostIsNamed) {
    for (const char* damage : {"DELETE FROM documents WHERE document > 0",
                               "UPDATE documents SET guid = '!' || substr(guid, 2) WHERE document > 0",
                               "UPDATE documents SET guid = iif(guid LIKE '0%', '1', '0') || substr(guid, 2) "
                               "WHERE document > 0"}) {
        // Undoes the damage of the previous round.
        std::ofstream(path, std::ios::binary) << bytes;
        SqlDatabase(path, SqlDatabase::OpenExisting).exec(damage);
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        ASSERT_EQ(opened.leftOut.size(), 1u) << damage;
        EXPECT_TRUE(opened.leftOut[0].contains("Door"));
        EXPECT_NE(DocumentFile::save(opened.document.get()), Err_Success);  // could still be repaired
    }
}

TEST_F(DamagedFileTest, NoSingleBitErrorMixesUpElements) {
    const auto listElevations = [](const ADocument& of) {
        std::map<ElementId, double> elevations;
        for (ElementId id : of.getAllElementIds())
            elevations[id] = elevation(of, id);
        return elevations;
    };
    // Three different elevations, so that an element with the data of another one is noticed.
    ADocument shelves;
    for (const double elevation : {2, 4, 6})
        fill(shelves, 1, elevation);
    ASSERT_EQ(DocumentFile::saveAs(&shelves, path), Err_Success);
    readBytes();
    const size_t endOfIndex = findEndOfIndex();
    // Tries the two lowest bits of each of the last 20 bytes of the index, which makes 40 damaged
    // files.
    for (size_t at = endOfIndex - 20; at < endOfIndex; ++at)
        for (const int bit : {1, 2}) {
            std::string damaged = bytes;
            damaged[at] ^= bit;
            const DocumentFile::OpenResult opened = open(damaged);
            EXPECT_TRUE(!opened.document || listElevations(*opened.document) == listElevations(shelves)) << at;
            // Applies only until the end of this round, so the normal opening above is always
            // tried without it. With this mode, a document with wrong elements is acceptable only
            // if something is listed as left out.
            const DebugModes::ScopedDebugMode anyway("LoadCorruptFiles");
            const DocumentFile::OpenResult forced = open(damaged);
            EXPECT_TRUE(!forced.document || !forced.leftOut.empty() ||
                        listElevations(*forced.document) == listElevations(shelves))
                << at;
        }
}

TEST_F(FileSafetyTest, NoSingleBitErrorChangesThePhases) {
    ADocument doc;
    change(doc, [&] {
        for (const char* name : {"Existing", "New"})
            addPhase(&doc, name);
    });
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    std::string bytes(fs::file_size(path), '\0'), stored;
    std::ifstream(path, std::ios::binary).read(bytes.data(), bytes.size());
    {
        // The block closes the database before the file is overwritten below.
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        SqlStatement row(db, "SELECT fields FROM app_infos WHERE type = ?");
        ASSERT_TRUE(row.start(AppInfoType::ProjectPhases).next());
        stored = row.getText(0);
    }
    const size_t begin = bytes.find(stored);
    // The test depends on the text being in the file exactly as the query returns it; otherwise
    // there would be no position to damage.
    ASSERT_NE(begin, std::string::npos);
    for (size_t at = begin; at < begin + stored.size(); ++at) {
        std::string damaged = bytes;
        damaged[at] ^= 2;
        std::ofstream(path, std::ios::binary) << damaged;
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        const AllProjectPhases* phases = opened.document ? AllProjectPhases::get(opened.document.get()) : nullptr;
        // Either both phases are there or the file is refused with a message that names the
        // project information. Opening with fewer phases, or without the phase data, is an error.
        EXPECT_TRUE(opened.document ? phases && phases->getPhaseIds().size() == 2
                                    : opened.message.contains("Project information"))
            << at - begin << opened.message;
    }
}

// Its index gives elements the data of others.
TEST_F(DamagedFileTest, ADamagedFamilyIsStillCalledDamagedInANewFile) {
    // Replaces the file of the fixture by a smaller one, with only 3 elements in the family.
    ADocument house;
    addFamily(house, "Door", 3);
    ASSERT_EQ(DocumentFile::saveAs(&house, path), Err_Success);
    readBytes();
    const size_t endOfIndex = findEndOfIndex();
    int numMixedUp = 0;
    for (size_t at = endOfIndex - 30; at < endOfIndex; ++at) {
        std::string damaged = bytes;
        damaged[at] ^= 1;
        const DocumentFile::OpenResult opened = open(damaged);
        // Only files that open without their family matter here. Refused files and harmless
        // changes are skipped.
        if (!opened.document || opened.leftOut.empty())
            continue;
        ++numMixedUp;
        ASSERT_EQ(DocumentFile::saveAs(opened.document.get(), path + "2"), Err_Success);
        // The new file has an intact index, so the damage can't be detected there again. It must
        // have been recorded when saving, with the same text.
        EXPECT_EQ(DocumentFile::open(path + "2").leftOut, opened.leftOut) << at;
    }
    // At least one of the 30 changes must have led to a family being left out, or nothing was
    // tested.
    EXPECT_GT(numMixedUp, 0);
}

TEST_F(FileSafetyTest, LockedFamilyIsReadOnceTheFileIsFree) {
    ADocument doc;
    const GUIDvalue guid = addFamily(doc, "Door", 3);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    SqlDatabase other(path, SqlDatabase::OpenExisting);
    // An exclusive transaction also keeps others from reading. The content of the family is read
    // only on request, so the document could be opened before, but its family can't be loaded now.
    other.exec("BEGIN EXCLUSIVE");
    EXPECT_FALSE(opened.document->getContentTable()->getDocument(guid));
    other.exec("ROLLBACK");
    // The failure must not be remembered: once the lock is gone, the same call has to read the
    // family.
    EXPECT_TRUE(opened.document->getContentTable()->getDocument(guid));
    EXPECT_TRUE(claimReport("can't be read"));
}

// As caused by a single wrong bit in the index.
TEST_F(FileSafetyTest, DuplicatedRowIsSavedOnce) {
    ADocument doc;
    addFamily(doc, "Door", 3);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    // The first script keeps the schema rows of the table and its index in `kept` and removes the
    // primary key from the schema. The second can then insert a family element twice, builds an
    // ordinary index over all rows and enters its root page for the old index, before restoring
    // both rows, the table first. The third drops the helper table. The result is a table with a
    // primary key that contains the same key twice.
    for (const char* sql :
         {"CREATE TABLE kept AS SELECT * FROM sqlite_master WHERE name IN ('elements', 'sqlite_autoindex_elements_1');"
          "PRAGMA writable_schema = ON; DELETE FROM sqlite_master WHERE name = 'sqlite_autoindex_elements_1';"
          "UPDATE sqlite_master SET sql = replace(sql, ', PRIMARY KEY (document, id)', '') WHERE name = 'elements'",
          "INSERT INTO elements SELECT * FROM elements WHERE document > 0 LIMIT 1;"
          "CREATE INDEX loose ON elements (document, id);"
          "UPDATE kept SET rootpage = (SELECT rootpage FROM sqlite_master WHERE name = 'loose') WHERE type = 'index';"
          "PRAGMA writable_schema = ON; DELETE FROM sqlite_master WHERE name IN ('elements', 'loose');"
          "INSERT INTO sqlite_master SELECT * FROM kept ORDER BY type DESC",
          "DROP TABLE kept"}) {
        sqlite3* db = nullptr;  // reopened each time to discard the cached schema
        ASSERT_EQ(sqlite3_open(path.c_str(), &db), SQLITE_OK);
        EXPECT_EQ(sqlite3_exec(db, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(db);
        sqlite3_close(db);
    }
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message;
    AString message;
    // The primary key (document, id) of the new file would reject a second row with the same id,
    // so the duplicate has to be dropped before it is written.
    EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), path + "2", &message), Err_Success) << message;
}

TEST_F(FileSafetyTest, SavingNeverReplacesDevicesOrFolders) {
    ADocument doc;
    const std::string pipe = path + ".pipe", folder = path + ".folder";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    fs::create_directory(folder);
    for (const std::string& target : {pipe, folder})
        EXPECT_NE(DocumentFile::saveAs(&doc, target), Err_Success);
    // The pipe must still be a pipe and not a regular file that has taken its place.
    EXPECT_TRUE(fs::is_fifo(pipe));
    fs::remove(pipe);
    fs::remove(folder);
}

TEST_F(FileSafetyTest, UnreadableOldFileDoesNotPreventSaveAs) {
    {
        // The block destroys this document, so that the content of the family exists only in the
        // file.
        ADocument doc;
        addFamily(doc, "Door", 3);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    // The family has not been requested since opening, so cutting the file to 100 bytes takes its
    // content away from the open document.
    fs::resize_file(path, 100);
    change(*opened.document, [&] { add(*opened.document, 1); });
    AString message;
    EXPECT_NE(DocumentFile::save(opened.document.get(), &message), Err_Success);  // the file might still be repaired
    EXPECT_TRUE(message.contains("Door")) << message.c_str();
    // Cleared so that the check below can't succeed with the text of the failed save.
    message = "";
    EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), path + "2", &message), Err_Success);
    EXPECT_TRUE(message.contains("Door")) << message.c_str();
    // After saveAs the document belongs to the new file, which is intact, so a normal save works
    // again.
    EXPECT_EQ(DocumentFile::save(opened.document.get()), Err_Success);
    const DocumentFile::OpenResult again = DocumentFile::open(path + "2");
    ASSERT_TRUE(again.document) << again.message.c_str();
    // The family element is kept without its content; the second element is the one added above.
    EXPECT_EQ(again.document->getAllElementIds().size(), 2u);
}

TEST_F(FileSafetyTest, ADamagedNextIdLeavesRoomForNewElements) {
    ADocument doc;
    fill(doc, 3, 1);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    SqlDatabase(path, SqlDatabase::OpenExisting).exec("UPDATE documents SET next_id = 1999999999");
    // Three rounds with a new opening each time, so that the ids given out in one round must also
    // work after saving and loading. The 3 elements become 4, 5 and 6.
    for (size_t size : {4, 5, 6}) {
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        fill(*opened.document, 1, 1);
        EXPECT_EQ(opened.document->getAllElementIds().size(), size);
        ASSERT_EQ(DocumentFile::save(opened.document.get()), Err_Success);
    }
}

// ---- Other programs ----------------------------------------------------------------------------------------------

TEST_F(FileSafetyTest, FamilyIsNotConfusedWithAnotherProgramsChanges) {
    GUIDvalue door;
    {
        ADocument doc;
        door = addFamily(doc, "Door", 3);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
    // Opened before the changes and without requesting the door, so its content would have to be
    // read from the changed file later.
    const DocumentFile::OpenResult ours = DocumentFile::open(path);
    ASSERT_TRUE(ours.document);
    for (const bool isFirst : {true, false}) {
        const DocumentFile::OpenResult theirs = DocumentFile::open(path);
        ASSERT_TRUE(theirs.document);
        if (isFirst)
            change(*theirs.document, [&] { theirs.document->getContentTable()->remove(door); });
        else
            addFamily(*theirs.document, "Window", 5);  // it gets the document number of the door
        ASSERT_EQ(DocumentFile::save(theirs.document.get()), Err_Success);
    }
    // Looking up the content by its old document number alone would return the window with 5
    // elements as the door.
    EXPECT_EQ(ours.document->getContentTable()->getDocument(door), nullptr);
    EXPECT_TRUE(claimReport("Another program has changed the file"));
}

TEST_F(FileSafetyTest, SecondSaveDoesNotOverwriteTheFirst) {
    ADocument doc, other;
    fill(doc, 3, 1);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    // Both start from the same state of the file, with elevation 1. Ann saves 2 first, so Ben's
    // document is out of date from then on.
    const Owner<ADocument> ann = DocumentFile::open(path).document, ben = DocumentFile::open(path).document;
    raise(*ann);
    ASSERT_EQ(DocumentFile::save(ann.get()), Err_Success);
    raise(*ben);
    // Ben must be refused both when only changes are written and when the whole document is. The
    // elevation 2 in the file is Ann's.
    for (const bool isWrittenWhole : {false, true}) {
        ben->getFileState()->mustWriteAll = isWrittenWhole;
        AString message;
        EXPECT_NE(DocumentFile::save(ben.get(), &message), Err_Success);
        EXPECT_TRUE(message.contains("Someone else has changed the file")) << message.c_str();
        EXPECT_EQ(readElevation(3), 2);
    }
    // A file replaced as a whole counts as changed too: Ann's save must fail and leave the 4
    // elements at 9 alone.
    fill(other, 4, 9);
    ASSERT_EQ(DocumentFile::saveAs(&other, path), Err_Success);
    raise(*ann);
    EXPECT_NE(DocumentFile::save(ann.get()), Err_Success);
    EXPECT_EQ(readElevation(4), 9);
    EXPECT_EQ(DocumentFile::saveAs(ann.get(), path + "2"), Err_Success);
    // Ann's document now belongs to the new file, where nobody else has changed anything.
    raise(*ann);
    EXPECT_EQ(DocumentFile::save(ann.get()), Err_Success);
}

TEST_F(FileSafetyTest, UsersFileBesideTheDocumentIsKept) {
    ADocument doc;
    fill(doc, 3, 1);
    // SQLite uses these endings for its own files beside a database, so it could take a user's
    // file with such a name for its own and apply, overwrite or delete it.
    for (const char* ending : {"-journal", "-wal", "-shm"}) {
        const std::string diary = path + ending;
        const auto expectKept = [&](Err err, const AString& message) {
            EXPECT_NE(err, Err_Success) << ending;
            EXPECT_TRUE(message.contains(ending)) << message.c_str();
            std::string text;
            std::getline(std::ifstream(diary) >> std::ws, text);
            EXPECT_EQ(text, "my diary") << ending;
        };
        std::ofstream(diary) << "my diary";
        AString message;
        // There is no document at this path yet in any of the rounds, so this covers the first
        // save. The later calls cover saving to and opening an existing file.
        expectKept(DocumentFile::saveAs(&doc, path, &message), message);
        fs::remove(diary);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
        raise(doc);
        std::ofstream(diary) << "my diary";
        expectKept(DocumentFile::save(&doc, &message), message);
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        // Turns the result of opening into an Err, so that the same check can be used for all
        // three operations.
        expectKept(opened.document ? Err_Success : Err_Failure, opened.message);
        EXPECT_EQ(opened.problem, DocumentFile::Problem::Unreadable);
        fs::remove(diary);
        // The refused save must not have lost the pending change or made the document unusable.
        EXPECT_EQ(DocumentFile::save(&doc), Err_Success);
        fs::remove(path);
    }
}

TEST_F(FileSafetyTest, FileReplacedByItsCopyCanBeSaved) {
    ADocument doc;
    fill(doc, 3, 1);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    fs::copy_file(path, path + "2");
    // The path now leads to a different file with the same content. Saving must accept it, since
    // nobody has changed the document.
    fs::rename(path + "2", path);
    raise(doc);
    AString message;
    EXPECT_EQ(DocumentFile::save(&doc, &message), Err_Success) << message.c_str();
    EXPECT_EQ(readElevation(3), 2);
}

TEST_F(FileSafetyTest, SaveAsFailsWhileAnotherProgramIsSaving) {
    ADocument doc, other;
    fill(doc, 3, 1);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    {
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        // Stands for the other program, which holds its transaction until the end of the block.
        SqlTransaction saving(db);
        AString message;
        EXPECT_NE(DocumentFile::saveAs(&other, path, &message), Err_Success);
        EXPECT_STREQ(message.c_str(), "Another program is using the file.");
    }
    // `other` is empty, so if it had replaced the file, the number of elements would be wrong and
    // the result -1.
    EXPECT_EQ(readElevation(3), 1);
}

// ---- Names -------------------------------------------------------------------------------------------------------

TEST_F(FileSafetyTest, UnusualFileNamesCanBeSavedAndOpened) {
    ADocument doc;
    fill(doc, 3, 1);
    const fs::path before = fs::current_path();
    // The names must be passed without a folder, because SQLite treats ":memory:" and names
    // beginning with "file:" specially only in this form. Either could lead to a database that
    // exists only in memory.
    fs::current_path(file.folder);
    for (const std::string& name :
         {std::string("file:a?mode=memory"), std::string(":memory:"), std::string("a'b\"%s"), std::string(240, 'x')}) {
        AString message;
        EXPECT_EQ(DocumentFile::saveAs(&doc, name.c_str(), &message), Err_Success) << name << ": " << message.c_str();
        raise(doc);
        EXPECT_EQ(DocumentFile::save(&doc, &message), Err_Success) << name << ": " << message.c_str();
        // Shows that a real file with exactly this name was created.
        EXPECT_TRUE(fs::exists(fs::path(name))) << name;
        EXPECT_TRUE(DocumentFile::open(name.c_str()).document) << name;
    }
    const size_t numFiles = std::distance(fs::directory_iterator(file.folder), {});
    // 240 characters were accepted above, so 241 is the first length to be refused. The bytes FF
    // and FE never occur in UTF-8.
    for (const auto& [name, reason] : {std::pair(std::string(241, 'x'), "too long"),
                                       {std::string(300, 'x'), "too long"},
                                       {std::string("\xff\xfe.doc"), "invalid characters"}}) {
        AString message;
        EXPECT_NE(DocumentFile::saveAs(&doc, name.c_str(), &message), Err_Success) << name;
        EXPECT_TRUE(message.contains(reason)) << message.c_str();
    }
    // A refused name must not leave anything behind in the folder.
    EXPECT_EQ(std::distance(fs::directory_iterator(file.folder), {}), numFiles);
    // The current folder applies to the whole process and would affect the tests that follow.
    fs::current_path(before);
}

TEST_F(FileSafetyTest, SymbolicLinkIsKeptAndItsTargetWritten) {
    ADocument doc;
    fill(doc, 3, 1);
    fs::create_symlink("document", path + ".link");  // the target doesn't exist yet
    // The first round creates the target through the link, the second replaces an existing target.
    // Both times the link must remain a link, and the document must be found under the path of the
    // target.
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(DocumentFile::saveAs(&doc, path + ".link"), Err_Success);
        EXPECT_TRUE(fs::is_symlink(path + ".link"));
        EXPECT_EQ(readElevation(3), 1);
    }
}

TEST_F(FileSafetyTest, OldRemnantsOfAKilledSaveAreDeleted) {
    const fs::path old = file.folder + "/~abcdef.saving", young = file.folder + "/~ghijkl.saving",
                   other = file.folder + "/~a.saving";
    for (const fs::path& each : {old, young, other})
        std::ofstream(each) << "part of a document";
    // Only `old` has both the age and the form of name that lead to deletion. `young` has the name
    // but was just written, and `other` is 30 hours old but has a shorter name, so both must
    // survive.
    for (const fs::path& each : {old, other})
        fs::last_write_time(each, fs::file_time_type::clock::now() - std::chrono::hours(30));
    ADocument doc;
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    EXPECT_FALSE(fs::exists(old));
    EXPECT_TRUE(fs::exists(young) && fs::exists(other));
}

}  // namespace
