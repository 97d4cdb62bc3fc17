/*
 * Translates between documents in memory and rows in the tables of one SQLite file. Each row
 * carries the index of its document, 0 for the main one and higher numbers for content documents,
 * so that reading, writing, copying and deleting can be limited to one document. Writing keeps a
 * running balance of rows in m_numRowsGained and stores the expected total for each document;
 * reading compares it with the rows found and so notices losses. The totals count only while they
 * carry the id of the latest save, which is why writeHeader must run before writeDocument.
 */
#include "TovelDB/Files/DocumentTables.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/PackedTexts.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/ADocWarnings.h"

#include <algorithm>
#include <new>
#include <optional>
#include <utility>

namespace {

// SQLite keeps this number in the file's header. create writes it and check compares it, so with
// another value existing files would be refused as foreign.
constexpr int kApplicationId = 0x54524E48;
// Format 1 had unpacked texts; in 2, ids in dependencies weren't relative to the element; 3 stored dependencies for
// families; up to 4, project information and warnings weren't packed, and had no checksum.
constexpr int kFormat = 5;

// Files must contain exactly these tables, because others could contain triggers or views.
constexpr const char* kTables[] = {
    "CREATE TABLE meta (key TEXT PRIMARY KEY, value) WITHOUT ROWID",
    "CREATE TABLE upgrades (guid TEXT PRIMARY KEY) WITHOUT ROWID",
    "CREATE TABLE documents (document INTEGER PRIMARY KEY, guid TEXT, next_id INTEGER, owner_family INTEGER, "
    "family_owned INTEGER, title TEXT)",
    "CREATE TABLE episodes (document INTEGER, id INTEGER, guid TEXT, PRIMARY KEY (document, id)) WITHOUT ROWID",
    "CREATE TABLE elements (document INTEGER, id INTEGER, class TEXT, version INTEGER, episode INTEGER, fields TEXT, "
    "PRIMARY KEY (document, id))",
    "CREATE TABLE dependencies (document INTEGER, id INTEGER, is_stale INTEGER, parents TEXT, "
    "PRIMARY KEY (document, id)) WITHOUT ROWID",
    "CREATE TABLE app_infos (document INTEGER, type INTEGER, fields TEXT, PRIMARY KEY (document, type))",
    "CREATE TABLE warnings (document INTEGER, position INTEGER, fields TEXT, PRIMARY KEY (document, position))",
};

// The tables with rows for each document, and the columns to copy.
struct DocumentTable {
    const char* name;
    const char* columns;
    const char* places;
};
// copyDocument passes columns on by position, so each list must follow the column order in kTables
// and have as many places as columns. Packed columns are unpacked from the source and packed again
// for the target, because a new file gets its own dictionary.
constexpr DocumentTable kDocumentTables[] = {
    {"documents", "*", "?, ?, ?, ?, ?, ?"},
    {"episodes", "*", "?, ?, ?"},
    {"elements", "document, id, class, version, episode, unpack(fields)", "?, ?, ?, ?, ?, pack(?)"},
    {"dependencies", "document, id, is_stale, unpack(parents)", "?, ?, ?, pack(?)"},
    {"app_infos", "document, type, unpack(fields)", "?, ?, pack(?)"},
    {"warnings", "document, position, unpack(fields)", "?, ?, pack(?)"},
};

[[noreturn]] void refuse(const AString& text) { throw CorruptDataException(AString(), text); }

// A missing row gives 0, which callers can't tell from a stored 0.
int64_t readNumber(SqlDatabase& db, const char* sql) {
    SqlStatement statement(db, sql);
    return statement.start().next() ? statement.getInt(0) : 0;
}

// A missing row gives an empty text, so two missing values compare as equal, as the ids in a new
// file do.
std::string readText(SqlDatabase& db, const char* sql) {
    SqlStatement statement(db, sql);
    return statement.start().next() ? std::string(statement.getText(0)) : std::string();
}

// The group of the family instance being edited; only stored while there is one.
std::string editedGroupKey(int index) { return "edited group of " + std::to_string(index); }

// The id of the save that wrote the row counts.
constexpr const char* kCountedBySql = "SELECT value FROM meta WHERE key = 'rows counted by'";

// Whether dependencies are stored. For families, querying the elements again is as fast as reading them.
bool hasDependencies(const ADocument& doc) {
    // True for documents that aren't families, and for families that are in-place or ad hoc.
    const FamilyBase* family = doc.getOwnerFamilyBase();
    return !family || family->isInPlace() || family->isAdHoc();
}

// Reads an id or a similar number. Damaged values must not be truncated to a valid id or exhaust the range of new ids.
int readId(const SqlStatement& row, int column) {
    // Without the check, 4294967301 would become the valid id 5. The limit also leaves more than
    // 147 million numbers below the largest int for new ids.
    constexpr int64_t largest = 2'000'000'000;
    const int64_t id = row.getInt(column);
    if (id < -largest || id > largest)
        refuse(AString::formatRes("String_TovelDB_NumberOutOfRange", AString::fromInt(id)));
    return static_cast<int>(id);
}

}  // namespace

// ---- The whole file

void DocumentTables::create() {
    m_db.exec(("PRAGMA application_id = " + std::to_string(kApplicationId)).c_str());
    for (const char* table : kTables)
        m_db.exec(table);
}

void DocumentTables::check() const {
    using Problem = DocumentFile::Problem;
    // Comes first, so that a database of another program is called foreign instead of damaged.
    if (readNumber(m_db, "PRAGMA application_id") != kApplicationId)
        throw FileRefused(Problem::Foreign, AString::loadStr("String_TovelDB_FileIsNoDocument"));
    // Compares the exact text of the statements, because SQLite stores them as they were given.
    // Even another space in kTables would make existing files count as foreign. Each match is
    // erased, so what remains at the end is missing from the file.
    std::set<std::string> expected(std::begin(kTables), std::end(kTables));
    SqlStatement schema(m_db, "SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL");  // automatic indexes have none
    schema.start();
    while (schema.next())
        if (!expected.erase(std::string(schema.getText(0))))
            throw FileRefused(Problem::Foreign, AString::loadStr("String_TovelDB_FileHasOtherContent"));
    if (!expected.empty())
        throw FileRefused(Problem::Damaged, AString::loadStr("String_TovelDB_FileLacksPart"));
    const DocumentUpgradeState state = readUpgradeState();
    // Lower or missing numbers pass, since older documents can be read and upgraded. Only higher
    // ones are refused.
    if (readNumber(m_db, "SELECT value FROM meta WHERE key = 'format'") > kFormat ||
        state.documentNumber > DocumentFile::kDocumentNumber)
        throw FileRefused(Problem::Newer, AString::loadStr("String_TovelDB_FileNewer"));
    const kvo::Set<GUIDvalue> known = DocumentUpgradeState::current().done;
    // Upgrades that this program knows but the file lacks are no problem here; they are due. The
    // first unknown one decides why the file is refused.
    for (const GUIDvalue& guid : state.done) {
        if (known.count(guid))
            continue;
        // An unreadable GUID would otherwise look like an upgrade of a newer version.
        if (!guid.isValid())
            throw FileRefused(Problem::Damaged, AString::loadStr("String_TovelDB_FileDamaged"));
        // Upgrades belong to modules, so a missing module looks like a newer version.
        if (!DLLAccess_Tarnhold::getInstance())
            throw FileRefused(Problem::NeedsModule, AString::loadStr("String_TovelDB_FileNeedsModule"));
        throw FileRefused(Problem::Newer, AString::formatRes("String_TovelDB_FileHasNewerUpgrade", guid.toString()));
    }
}

// SQLite gives the single row "ok" if it finds nothing. The argument ends the check at the first
// problem, because the details aren't used.
bool DocumentTables::isSound() const { return readText(m_db, "PRAGMA integrity_check(1)") == "ok"; }

DocumentUpgradeState DocumentTables::readUpgradeState() const {
    DocumentUpgradeState state;
    // Becomes 0 if the number is missing, which the repair below relies on.
    state.documentNumber = static_cast<int>(readNumber(m_db, "SELECT value FROM meta WHERE key = 'document number'"));
    SqlStatement upgrades(m_db, "SELECT guid FROM upgrades");
    upgrades.start();
    while (upgrades.next())
        state.done.insert(GUIDvalue(upgrades.getText(0)));
    // A damaged file may have lost the number; if all upgrades are listed, the document is current.
    if (state.documentNumber == 0 && std::ranges::includes(state.done, DocumentUpgradeState::current().done))
        state.documentNumber = DocumentFile::kDocumentNumber;
    // Comes after the repair above, so that it also applies to a restored number.
    if (state.documentNumber == DocumentFile::kDocumentNumber)
        state.addUpgradesOfLastNumber();
    return state;
}

std::string DocumentTables::readSaveId() const {
    return readText(m_db, "SELECT value FROM meta WHERE key = 'save id'");
}

// Row counts are only valid if the last save updated them.
void DocumentTables::writeHeader(const std::string& saveId) {
    // Both ids must be compared before they are overwritten below. If they differ, the last save
    // didn't update the counts, so all are deleted; readNumRows then gives -1 and writeDocument
    // counts the rows anew. In a new file both are empty and nothing is deleted.
    if (readText(m_db, kCountedBySql) != readSaveId())
        m_db.exec("DELETE FROM meta WHERE key GLOB 'rows of *'");
    SqlStatement meta(m_db, "INSERT OR REPLACE INTO meta VALUES (?, ?)");
    meta.run("rows counted by", saveId);
    meta.run("format", kFormat);
    meta.run("document number", DocumentFile::kDocumentNumber);
    meta.run("save id", saveId);
    const kvo::Set<GUIDvalue> done = DocumentUpgradeState::current().done;
    // Comparing the numbers is enough: check refuses files with unknown upgrades, so the file
    // holds a subset of these, and a subset of the same size is the same set.
    if (readNumber(m_db, "SELECT count(*) FROM upgrades") == std::ssize(done))
        return;  // all open files have the same ones
    SqlStatement upgrades(m_db, "INSERT OR IGNORE INTO upgrades VALUES (?)");
    for (const GUIDvalue& guid : done)
        upgrades.run(guid.toString().str());
}

// Uses two elements of each class as samples, with frequent classes last.
void DocumentTables::writeDictionary(const ADocument& doc) {
    std::map<const ARuntimeClass*, std::vector<ElementId>> classes;
    for (ElementId id : doc.getAllElementIds())
        classes[doc.getElement(id)->getRuntimeClass()].push_back(id);
    // The set sorts by the number of elements, which puts frequent classes last, and drops
    // duplicates. A class with five elements gives those at positions 2 and 4; a class with one
    // gives the same element twice, which is kept once.
    std::set<std::pair<std::size_t, ElementId>> examples;
    for (const auto& [itsClass, ids] : classes)
        for (const ElementId id : {ids[ids.size() / 2], ids.back()})
            examples.emplace(ids.size(), id);
    // Leaves out defaults just as writeElements does, so that the samples look like the texts that
    // are stored.
    ObjectWriter writer(ObjectWriter::Defaults::LeftOut);
    std::vector<std::string> samples;
    for (const auto& [count, id] : examples)
        samples.push_back(std::string(writer.write(*doc.getElement(id))) +
                          (hasDependencies(doc) ? doc.getRegenDependencyIndex().getText(id).str() : std::string()));
    const std::string dictionary = PackedTexts::makeDictionary(samples);
    // Without a dictionary no key is stored.
    if (dictionary.empty())
        return;
    const auto [first, second] = PackedTexts::getKeys(dictionary);
    SqlStatement meta(m_db, "INSERT INTO meta VALUES (?, ?)");
    // The same dictionary is stored under both of its keys.
    for (const std::string& key : {first, second})
        meta.run(key, dictionary);
}

// Goes from the specific to the general: a lack of memory, damaged data with its path in front if
// there is one, then the application's own message. The text of the C++ exception is used only if
// there is nothing better.
AString DocumentTables::describe(const std::exception& error) {
    if (dynamic_cast<const std::bad_alloc*>(&error))
        return AString::loadStr("String_TovelDB_NoMemory");
    if (const auto* corrupt = dynamic_cast<const CorruptDataException*>(&error))
        return corrupt->getPath().isEmpty() ? corrupt->getMessage()
                                            : corrupt->getPath() + AString(": ") + corrupt->getMessage();
    const auto* known = dynamic_cast<const ApplicationException*>(&error);
    return known && !known->getMessage().isEmpty() ? known->getMessage() : AString(error.what());
}

// ---- Reading documents

std::map<GUIDvalue, int> DocumentTables::readContentDocuments() const {
    std::map<GUIDvalue, int> documents;
    SqlStatement rows(m_db, "SELECT guid, document FROM documents WHERE document > 0");
    rows.start();
    // If two rows have the same GUID, emplace keeps the first index.
    while (rows.next())
        if (const int index = readId(rows, 1); index > 0)  // a damaged row is found although its number is lost
            documents.emplace(GUIDvalue(rows.getText(0)), index);
    return documents;
}

// Looks for row counts whose document has no row in the documents table. The key "rows of 12" has
// its number from the ninth character on, which gives 12. Counts that don't come from the last
// save prove nothing, so the result is then false.
bool DocumentTables::hasLostDocuments() const {
    return readText(m_db, kCountedBySql) == readSaveId() &&
           readNumber(m_db,
                      "SELECT count(*) FROM meta WHERE key GLOB 'rows of *' AND "
                      "CAST(substr(key, 9) AS INTEGER) NOT IN (SELECT document FROM documents)") > 0;
}

bool DocumentTables::isStill(int index, const GUIDvalue& guid, const std::string& saveId) const {
    SqlStatement row(m_db, "SELECT guid FROM documents WHERE document = ?");
    // One match is enough. A damaged GUID is accepted as long as the file wasn't saved since, and
    // a saved file is accepted as long as the index still has the same GUID. Without a row the
    // result is false.
    return row.start(index).next() && (GUIDvalue(row.getText(0)) == guid || readSaveId() == saveId);
}

// Gives -1 if the expected number is unknown, either because the last save didn't update the
// counts or because this document has none.
int64_t DocumentTables::readNumRows(int index) const {
    if (readText(m_db, kCountedBySql) != readSaveId())
        return -1;
    SqlStatement row(m_db, "SELECT value FROM meta WHERE key = ?");
    return row.start("rows of " + std::to_string(index)).next() ? row.getInt(0) : -1;
}

// The text in `way` follows the table name directly, so it must start with a space. " NOT INDEXED"
// makes SQLite go through the table itself, which can give another number than a damaged index.
int64_t DocumentTables::countRows(int index, const char* way) const {
    int64_t numRows = 0;
    for (const DocumentTable& table : kDocumentTables) {
        SqlStatement count(m_db,
                           ("SELECT count(*) FROM " + std::string(table.name) + way + " WHERE document = ?").c_str());
        numRows += count.start(index).next() ? count.getInt(0) : 0;
    }
    return numRows;
}

void DocumentTables::writeNumRows(int index, int64_t numRows) {
    SqlStatement(m_db, "INSERT OR REPLACE INTO meta VALUES (?, ?)").run("rows of " + std::to_string(index), numRows);
}

// An unknown count of -1 is below any real one, so nothing is reported as lost then.
bool DocumentTables::hasLostRows(int index) const { return countRows(index) < readNumRows(index); }

bool DocumentTables::isWhole(int index) const {
    try {
        // Stricter than hasLostRows: an unknown count isn't accepted, and enough rows must be
        // found both by way of the index and in the table itself.
        const int64_t expected = readNumRows(index);
        // A single wrong bit in the index can give an element the data of another one.
        SqlStatement mixedUp(m_db,
                             "SELECT rowid, id FROM elements WHERE document = ?1 EXCEPT "
                             "SELECT rowid, id FROM elements NOT INDEXED WHERE document = ?1");
        // The query must find nothing. Any result is a pair of row and id that the index lists but
        // the table doesn't contain.
        return expected >= 0 && countRows(index) >= expected && countRows(index, " NOT INDEXED") >= expected &&
               !mixedUp.start(index).next();
    } catch (const SqlError&) {
        return false;
    }
}

// Fills an empty document. Elements come before dependencies, which are attached to them, and one
// damaged element ends the reading unless there is a list for it.
void DocumentTables::readDocument(ADocument& doc, int index, std::vector<AString>* leftOut) const {
    SqlStatement row(m_db, "SELECT guid, next_id, owner_family, family_owned, title FROM documents WHERE document = ?");
    if (!row.start(index).next())
        refuse(AString::loadStr("String_TovelDB_FileLacksDocument"));
    doc.setGUID(GUIDvalue(row.getText(0)));
    doc.getElementTable().setNextIdAtLeast(readId(row, 1));
    const ElementId ownerFamilyId(readId(row, 2));
    doc.setFamilyOwned(row.getInt(3) != 0);
    doc.setTitle(AString(row.getText(4)));

    std::vector<Episode> episodes;
    SqlStatement episodeRows(m_db, "SELECT id, guid FROM episodes WHERE document = ? ORDER BY id");
    episodeRows.start(index);
    while (episodeRows.next())
        episodes.emplace_back(readId(episodeRows, 0), GUIDvalue(episodeRows.getText(1)));
    // Restored before the elements, which are then assigned to these episodes by id.
    doc.getHistory()->restore(std::move(episodes));

    // The reader needs the upgrades the file already has, to know the form of the stored fields.
    const kvo::Set<GUIDvalue> done = readUpgradeState().done;
    ObjectReader reader(&doc, &done);
    readElements(doc, index, reader, leftOut);
    readAppInfos(doc, index, reader, leftOut);
    readWarnings(doc, index, reader, leftOut);
    SqlStatement group(m_db, "SELECT value FROM meta WHERE key = ?");
    // Must come before readDependencies, which asks the owner family whether dependencies are
    // stored at all. Without a stored group, an empty id is passed.
    doc.setOwnerFamilyId(ownerFamilyId,
                         group.start(editedGroupKey(index)).next() ? ElementId(readId(group, 0)) : ElementId());
    readDependencies(doc, index);
}

// Damaged elements are reported by id and class, which helps users more than a position in the data.
void DocumentTables::readElements(ADocument& doc, int index, ObjectReader& reader,
                                  std::vector<AString>* leftOut) const {
    // Leads from an object back to its id, because a failed upgrade only tells which object it was
    // working on.
    std::map<const AObject*, ElementId> ids;
    // Returns only if there is a list. Otherwise it throws, as newer if the class is unknown and
    // as damaged in all other cases.
    auto reject = [&](int id, std::string_view itsClass, const std::exception& error) {
        const AString text =
            AString::formatRes("String_TovelDB_ElementDamaged", AString::fromInt(id), itsClass, describe(error));
        if (!leftOut && dynamic_cast<const UnknownClassException*>(&error))
            throw FileRefused(DocumentFile::Problem::Newer, text);
        if (!leftOut)
            refuse(text);
        leftOut->push_back(text);
    };

    SqlStatement rows(m_db, "SELECT id, class, episode, unpack(fields) FROM elements WHERE document = ? ORDER BY id");
    rows.start(index);
    while (rows.next()) {
        ElementId id;
        try {
            id = ElementId(readId(rows, 0));
            // An id can occur twice if one of its digits was damaged. The element that was read
            // first keeps it.
            if (id.getInt() < 0 || doc.getElementTable().find(id))
                refuse(AString::loadStr("String_TovelDB_IdTaken"));
            const int episodeId = readId(rows, 2);
            Owner<Element> element = reader.read<Element>(rows.getText(3));
            // Noted before the element is moved into the table. The object stays where it is in
            // memory, so the pointer remains valid.
            ids[element.get()] = id;
            doc.getElementTable().insert(id, std::move(element));
            doc.getHistory()->restoreElementEpisode(id, episodeId);
        } catch (const CorruptDataException& error) {
            // Data from a newer version ends the reading even if damaged elements may be left out,
            // because it isn't damage.
            if (error.isNewer())
                throw;
            reject(id.getInt(), rows.getText(1), error);
        }
    }
    // Starts again after each failure without the element that caused it. Every failed round
    // either throws or removes one element, so the loop ends.
    for (bool finished = false; !finished;) {
        try {
            reader.upgrade();
            finished = true;
        } catch (const std::exception& error) {
            AObject* object = reader.getUpgradedObject();
            auto found = ids.find(object);
            // The failure can't be blamed on an element, so there is nothing to leave out.
            if (found == ids.end())
                throw;
            reject(found->second.getInt(), object->getRuntimeClass()->getPersistentName(), error);
            // The reader must forget the object before it is destroyed, or the next round would
            // use a dangling pointer.
            reader.forget(object);
            destroyElement(doc.getElementTable().take(found->second));
        }
    }
}

void DocumentTables::readDependencies(ADocument& doc, int index) const {
    RegenDependencyIndex& dependencies = doc.getRegenDependencyIndex();
    SqlStatement rows(m_db, "SELECT id, is_stale, unpack(parents) FROM dependencies WHERE document = ?");
    rows.start(index);
    bool isAnyThere = false;
    while (rows.next()) {
        isAnyThere = true;
        const ElementId id(readId(rows, 0));
        // The element may have been left out as damaged.
        if (!doc.getElement(id))
            continue;
        bool isStale = rows.getInt(1);
        try {
            dependencies.restore(id, AString(rows.getText(2)));
        } catch (const CorruptDataException&) {
            isStale = true;  // the element can be queried instead
        }
        // Marked elements are queried again, which replaces whatever was restored for them.
        if (isStale)
            dependencies.markChanged(id);
    }
    // Everything is queried again in two cases: a family was stored without dependencies on
    // purpose, or rows are lost and it isn't known whose they were.
    if ((!isAnyThere && !hasDependencies(doc)) || hasLostRows(index))
        for (ElementId id : doc.getAllElementIds())
            dependencies.markChanged(id);
}

// Null if the object is damaged and was listed in `leftOut`.
template <class Object>
static Owner<Object> readObject(ObjectReader& reader, const AString& name, std::string_view fields,
                                std::vector<AString>* leftOut) {
    try {
        return reader.read<Object>(fields);
    } catch (const CorruptDataException& error) {
        // As with elements, newer data is never left out as damaged.
        if (error.isNewer())
            throw;
        const AString text = name + ": " + DocumentTables::describe(error);
        if (!leftOut)
            refuse(text);
        leftOut->push_back(text);
        return nullptr;
    }
}

void DocumentTables::readAppInfos(ADocument& doc, int index, ObjectReader& reader,
                                  std::vector<AString>* leftOut) const {
    SqlStatement rows(m_db, "SELECT type, unpack(fields) FROM app_infos WHERE document = ? ORDER BY type");
    rows.start(index);
    // A damaged entry gives null and is skipped.
    while (rows.next())
        if (Owner<AppInfo> info = readObject<AppInfo>(
                reader, AString::format("Project information %d", readId(rows, 0)), rows.getText(1), leftOut))
            doc.getAppInfos()->add(std::move(info));
    // Not covered by `leftOut`: an exception from here ends the reading of the document.
    reader.upgrade();
}

void DocumentTables::readWarnings(ADocument& doc, int index, ObjectReader& reader,
                                  std::vector<AString>* leftOut) const {
    ADocWarnings::List warnings;
    SqlStatement rows(m_db, "SELECT unpack(fields) FROM warnings WHERE document = ? ORDER BY position");
    rows.start(index);
    while (rows.next())
        if (Owner<PostedWarning> warning = readObject<PostedWarning>(reader, "A warning", rows.getText(0), leftOut))
            warnings.emplace_back(warning.release());
    // Runs before the list is handed over, so that the document only receives upgraded warnings.
    reader.upgrade();
    doc.getDocWarnings()->setWarnings(std::move(warnings));
}

// ---- Writing documents

void DocumentTables::writeDocument(ADocument& doc, int index, bool all) {
    const DocumentFileState& state = *doc.getFileState();
    // Set for each document separately, so a repaired family is written completely while the main
    // document may only be updated.
    all = all || state.mustWriteAll;
    // Must be read before the rows change. A full write starts from 0, because deleteDocument
    // removes every counted row.
    const int64_t numRowsBefore = all ? 0 : readNumRows(index);
    // The functions below share this balance: deleted rows lower it and inserted ones raise it.
    // With 100 rows before, two changed elements and one new one give -2 + 3, and replacing the
    // documents row gives -1 + 1, so 101 are expected afterwards.
    m_numRowsGained = 0;
    if (all)
        deleteDocument(index);
    else
        m_numRowsGained -= SqlStatement(m_db, "DELETE FROM documents WHERE document = ?").run(index);
    SqlStatement row(m_db, "INSERT INTO documents VALUES (?, ?, ?, ?, ?, ?)");
    m_numRowsGained += row.run(index, doc.getGUID().toString().str(), doc.getElementTable().getNextId().getInt(),
                               doc.getOwnerFamilyId().getInt(), doc.isFamilyOwned() ? 1 : 0, doc.getTitle().str());
    // This row is in meta, which isn't among the counted tables, so the balance doesn't change.
    if (doc.getEditedGroupId().isValid())
        SqlStatement(m_db, "INSERT OR REPLACE INTO meta VALUES (?, ?)")
            .run(editedGroupKey(index), doc.getEditedGroupId().getInt());
    else
        SqlStatement(m_db, "DELETE FROM meta WHERE key = ?").run(editedGroupKey(index));
    // Episodes that are already stored are ignored and don't change the balance.
    SqlStatement episodes(m_db, "INSERT OR IGNORE INTO episodes VALUES (?, ?, ?)");
    for (const Episode& episode : doc.getHistory()->getEpisodes())
        m_numRowsGained += episodes.run(index, episode.id(), episode.guid().toString().str());
    writeElements(doc, index, all);
    writeDependencies(doc, index, all);
    writeAppInfos(doc, index, all);
    if (all || state.warningsUnsaved)
        writeWarnings(doc, index);
    // An unknown count is replaced by the actual number. A known one is carried forward by
    // calculation instead, because counting again would hide rows that were lost earlier.
    writeNumRows(index, numRowsBefore < 0 ? countRows(index) : numRowsBefore + m_numRowsGained);
}

void DocumentTables::writeElements(ADocument& doc, int index, bool all) {
    ObjectWriter writer(ObjectWriter::Defaults::LeftOut);
    SqlStatement put(m_db, "INSERT INTO elements VALUES (?, ?, ?, ?, ?, pack(?))");
    SqlStatement remove(m_db, "DELETE FROM elements WHERE document = ? AND id = ?");
    // Deleting and inserting covers all cases: a changed element gives -1 + 1, a new one 0 + 1,
    // and a deleted or now transient one only -1. A full write skips the deletion, because the
    // rows are already gone.
    auto write = [&](ElementId id) {
        if (!all)
            m_numRowsGained -= remove.run(index, id.getInt());
        const Element* element = doc.getElement(id);
        if (!element || element->isTransient())
            return;
        const ARuntimeClass* itsClass = element->getRuntimeClass();
        m_numRowsGained +=
            put.run(index, id.getInt(), itsClass->getPersistentName(), itsClass->getFields()->getVersion(),
                    doc.getHistory()->getElementEpisodeId(id), writer.write(*element));
    };
    if (all) {
        for (ElementId id : doc.getAllElementIds())
            write(id);
    } else {
        // Contains ids of deleted elements too, whose rows must go.
        for (int id : doc.getFileState()->unsavedElements.get())
            write(ElementId(id));
    }
}

// Elements that haven't been queried since their last change are stored as stale, and queried when the document is
// opened.
void DocumentTables::writeDependencies(ADocument& doc, int index, bool all) {
    RegenDependencyIndex& dependencies = doc.getRegenDependencyIndex();
    DocumentFileState& state = *doc.getFileState();
    std::unordered_set<int>& unsaved = state.unsavedDependencies;
    // Taken from the index and kept in the file state, so that they are still known if this save
    // fails.
    for (int id : dependencies.takeChangedTexts())
        unsaved.insert(id);
    state.leavesOutDependencies = !hasDependencies(doc);
    if (state.leavesOutDependencies) {
        // Also removes rows from a time when the document still stored its dependencies.
        m_numRowsGained -= SqlStatement(m_db, "DELETE FROM dependencies WHERE document = ?").run(index);
        return;
    }
    // With `all`, nothing is deleted before inserting, so the document must not have any
    // dependency rows at this point.
    all = all || state.lacksDependencies;  // undo has restored the project
    const std::vector<int> changed = dependencies.getChanged();
    const std::unordered_set<int> stale(changed.begin(), changed.end());
    // Stale elements are always written, because the flag in the file must be set even if the text
    // hasn't changed.
    unsaved.insert(stale.begin(), stale.end());

    SqlStatement put(m_db, "INSERT INTO dependencies VALUES (?, ?, ?, pack(?))");
    SqlStatement remove(m_db, "DELETE FROM dependencies WHERE document = ? AND id = ?");
    auto write = [&](ElementId id) {
        const Element* element = doc.getElement(id);
        const bool isStored = element && !element->isTransient();
        const AString text = isStored ? dependencies.getText(id) : AString();
        if (!all)
            m_numRowsGained -= remove.run(index, id.getInt());
        // An element that depends on nothing needs no row. A stale one gets a row even without
        // text, or it would look up to date after opening.
        if (isStored && (stale.count(id.getInt()) || !text.isEmpty()))
            m_numRowsGained += put.run(index, id.getInt(), stale.count(id.getInt()) ? 1 : 0, text.str());
    };
    if (all) {
        for (ElementId id : doc.getAllElementIds())
            write(id);
    } else {
        for (int id : unsaved)
            write(ElementId(id));
    }
}

void DocumentTables::writeAppInfos(ADocument& doc, int index, bool all) {
    ObjectWriter writer;
    SqlStatement put(m_db, "INSERT INTO app_infos VALUES (?, ?, pack(?))");
    SqlStatement remove(m_db, "DELETE FROM app_infos WHERE document = ? AND type = ?");
    const std::unordered_set<int>& unsaved = doc.getFileState()->unsavedAppInfos;
    // Deletes first, which includes types that no longer exist in the document. The second loop
    // then inserts only those that still do.
    for (int type : unsaved)
        if (!all)
            m_numRowsGained -= remove.run(index, type);
    for (const auto& [type, info] : doc.getAppInfos()->getAll())
        if (all || unsaved.count(type))
            m_numRowsGained += put.run(index, type, writer.write(*info));
}

void DocumentTables::writeWarnings(ADocument& doc, int index) {
    ObjectWriter writer;
    // Positions are given anew from 0, so the old rows can't stay. After a full deletion this
    // finds none and leaves the balance unchanged.
    m_numRowsGained -= SqlStatement(m_db, "DELETE FROM warnings WHERE document = ?").run(index);
    SqlStatement put(m_db, "INSERT INTO warnings VALUES (?, ?, pack(?))");
    int position = 0;
    for (const auto& warning : doc.getDocWarnings()->getWarnings())
        m_numRowsGained += put.run(index, position++, writer.write(*warning));
}

namespace {

// False if `read` returns false or the data is unreadable. Throws if another program is using the file, because it can
// be read later.
template <class Read>
bool tryToRead(Read&& read) {
    // Meant for reading from the source only. Errors in writing the target must not pass through
    // here, or they would look like an unreadable document.
    try {
        return read();
    } catch (const SqlError& error) {
        if (error.getKind() == SqlError::InUse)
            throw;
        return false;
    }
}

}  // namespace

// Also copies the expected row count, so that missing rows of a damaged document can still be detected. Known damage
// may have mixed up rows without losing any; then one more is expected.
bool DocumentTables::copyDocument(SqlDatabase& source, int index, const GUIDvalue& guid, const std::string& saveId,
                                  bool isDamaged) {
    int64_t numRows = 0, numExpected = 0;
    bool isReadable = tryToRead([&] {
        const DocumentTables from(source);
        // May be -1 if the source has no valid count; the number of copied rows is then used
        // below.
        numExpected = from.readNumRows(index);
        return from.isStill(index, guid, saveId);
    });
    for (const DocumentTable& table : kDocumentTables) {
        if (!isReadable)
            break;
        // A damaged index may list a row twice.
        SqlStatement put(
            m_db, ("INSERT OR REPLACE INTO " + std::string(table.name) + " VALUES (" + table.places + ")").c_str());
        // Declared outside because it is created inside the lambda, where preparing the statement
        // can already fail, but is needed for all rows.
        std::optional<SqlStatement> rows;
        isReadable = tryToRead([&] {
            // Goes through the table itself if damage is known, so that rows missing from a
            // damaged index are found as well.
            rows.emplace(source, ("SELECT " + std::string(table.columns) + " FROM " + table.name +
                                  (isDamaged ? " NOT INDEXED" : "") + " WHERE document = ?")
                                     .c_str());
            rows->start(index);
            return true;
        });
        bool hasRow = true;
        while (isReadable && hasRow) {
            isReadable = tryToRead([&] {
                hasRow = rows->next();
                return true;
            });
            // Outside tryToRead, so that a full disk, for example, ends the save instead of making
            // this document count as unreadable.
            if (isReadable && hasRow)
                numRows += put.runWithRowOf(*rows);
        }
    }
    if (!isReadable) {
        // Removes what was copied so far. writeNewFile then lists the document as missing.
        deleteDocument(index);
        return false;
    }
    // If 48 of 50 expected rows were copied, 50 stays the expected number and the loss remains
    // visible. If all 50 of a document with known damage were copied, 51 are expected, so the copy
    // is recognized as damaged too.
    writeNumRows(index, std::max(numRows + (isDamaged ? 1 : 0), numExpected));
    // The GUID in the copied row may be damaged, as isStill also accepts a matching save id. The
    // one from the content table replaces it.
    SqlStatement(m_db, "UPDATE documents SET guid = ? WHERE document = ?").run(guid.toString().str(), index);
    return true;
}

void DocumentTables::deleteDocument(int index) {
    for (const DocumentTable& table : kDocumentTables)
        SqlStatement(m_db, ("DELETE FROM " + std::string(table.name) + " WHERE document = ?").c_str()).run(index);
    // A count without a document would make hasLostDocuments report a loss.
    SqlStatement(m_db, "DELETE FROM meta WHERE key = ?").run("rows of " + std::to_string(index));
}

void DocumentTables::deleteOtherDocuments(const std::set<int>& indicesToKeep) {
    // Collected first, because deleting rows from a table while a query is still going through it
    // can affect what the query finds.
    std::vector<int> others;
    SqlStatement rows(m_db, "SELECT document FROM documents");
    rows.start();
    while (rows.next())
        if (!indicesToKeep.count(readId(rows, 0)))
            others.push_back(readId(rows, 0));
    for (int index : others)
        deleteDocument(index);
}
