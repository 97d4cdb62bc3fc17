/*
 * Opens a document from its database file and writes it back. Opening checks the file, reads the
 * main document, marks damaged content documents and then upgrades or repairs what was read;
 * content documents can be read later from the same database. Both ways of saving end in saveTo,
 * which updates the file in place if it may and can, and otherwise builds a complete new file that
 * takes the old one's place. DocumentFileState links these steps: opening fills in the database,
 * the save id and the flags that later decide whether and how the document can be saved.
 */
#include "TovelDB/Files/DocumentFile.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/DocumentTables.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/ProjectUpgrade.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/RegisterPreDocLoadCallback.h"
#include "TovelDB/Files/ReplacementFile.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <set>
#include <string_view>

namespace {

// Updates the existing file. Returns false without writing anything if the file was moved, changed by another program
// or is damaged.
bool writeChanges(ADocument& doc, const std::string& path, const std::string& saveId) {
    DocumentFileState& state = *doc.getFileState();
    if (!state.database || !state.database->isStillAt(path))
        return false;
    SqlDatabase& db = *state.database;
    try {
        SqlTransaction transaction(db);
        DocumentTables tables(db);
        // Checked again, because the transaction now locks the file.
        if (!db.isStillAt(path) || tables.readSaveId() != state.saveId)
            return false;
        tables.writeHeader(saveId);
        tables.writeDocument(doc, 0, false);
        // Unopened content documents are kept in this set too, although nothing is written for
        // them. Without their indices, deleteOtherDocuments would delete their rows. Index 0 is
        // the main document.
        std::set<int> indices{0};
        for (const auto& [guid, entry] : doc.getContentTable()->getEntries()) {
            indices.insert(entry.index);
            if (entry.document)
                tables.writeDocument(*entry.document, entry.index, false);
        }
        tables.deleteOtherDocuments(indices);
        transaction.commit();
        // Changed only after the commit, so that after a failure the state still names the save
        // that is in the file.
        state.saveId = saveId;
        return true;
    } catch (const SqlError& error) {
        // Damage makes saveTo write a complete new file instead. Other errors go on to its handler
        // and end the save with Err_Failure.
        if (error.getKind() != SqlError::Damaged)
            throw;
        return false;
    }
}

// Content documents that were never opened are copied unchanged, so that damaged ones aren't lost. Returns those that
// couldn't be read at all.
std::vector<GUIDvalue> writeNewFile(ADocument& doc, const std::string& path, const std::string& saveId) {
    // Needs the old state: database and saveId must still belong to the file that unopened content
    // documents are copied from, so replaceFile changes them only afterwards.
    const DocumentFileState& state = *doc.getFileState();
    SqlDatabase db(path, SqlDatabase::OpenExisting);
    db.exec("PRAGMA journal_mode = MEMORY");  // no recovery needed, because an unfinished file is discarded
    SqlTransaction transaction(db);
    DocumentTables tables(db);
    tables.create();
    tables.writeHeader(saveId);
    tables.writeDictionary(doc);
    tables.writeDocument(doc, 0, true);
    std::vector<GUIDvalue> missing;
    for (const auto& [guid, entry] : doc.getContentTable()->getEntries()) {
        // A loaded document is written from memory, an unopened one is copied from the old
        // database. Without an old database there is nothing to copy from, so it counts as
        // missing.
        if (entry.document)
            tables.writeDocument(*entry.document, entry.index, true);
        else if (!state.database ||
                 !tables.copyDocument(*state.database, entry.index, guid, state.saveId, entry.isDamaged))
            missing.push_back(guid);
    }
    transaction.commit();
    return missing;
}

// Lists the families that own the given content documents. Those that no family of this document
// owns are only counted: one of "Door" and one without an owner give "Door, and 1 within other
// families", two without owners give "2 within other families".
AString getFamilyNames(const ADocument& doc, const std::vector<GUIDvalue>& contentDocs) {
    AString names;
    int numNested = 0;
    for (const GUIDvalue& guid : contentDocs) {
        // The last match wins, so content shared by several families is named once.
        const FamilyBase* owner = nullptr;
        for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
            if (const auto* family = doc.getElementAs<FamilyBase>(id))
                if (family->getFamilyDocument() && family->getFamilyDocument()->getGUID() == guid)
                    owner = family;
        if (owner)
            names += (names.isEmpty() ? "" : ", ") + owner->getName();
        else
            ++numNested;
    }
    if (numNested > 0)
        names += AString::format(names.isEmpty() ? "%d" : ", and %d", numNested) + " within other families";
    return names;
}

// Whether the file contains a document other than the one last read or written.
bool wasSavedByOthers(SqlDatabase& file, const std::string& saveId) {
    try {
        const std::string found = DocumentTables(file).readSaveId();
        // A file without a save id doesn't count as someone else's.
        return !found.empty() && found != saveId;
    } catch (const SqlError&) {
        return false;  // no document, or a damaged one
    }
}

// Puts a new file at the path. Keeps the old one if missing content documents might still be recovered from it, or if
// someone else has changed it, unless the user has chosen to replace the file.
void replaceFile(ADocument& doc, const std::string& path, const std::string& saveId, bool mayReplaceOthers,
                 AString* message) {
    DocumentFileState& state = *doc.getFileState();
    ReplacementFile file(path);
    // save passes false for mayReplaceOthers, so a file that another session has saved meanwhile
    // is kept. saveAs passes true.
    if (!mayReplaceOthers && file.getOldFile() && wasSavedByOthers(*file.getOldFile(), state.saveId))
        throw SqlError(AString::loadStr("String_TovelDB_FileChangedByOthers"));
    // The new file is complete before the next check, and nothing at the path has changed yet, so
    // an exception up to takePlace leaves both the old file and the state as they were.
    const std::vector<GUIDvalue> missing = writeNewFile(doc, file.getPath(), saveId);
    const AString names = getFamilyNames(doc, missing);
    // Applies to saveAs as well if it targets the file that the document came from, since
    // replacing that file would destroy the unreadable families for good. At another path the save
    // goes on without them.
    if (!missing.empty() && state.database && state.database->isStillAt(path))
        throw SqlError(AString::formatRes("String_TovelDB_FamiliesUnreadable", names));
    file.takePlace();
    // From here on the new file is at the path, so the state must follow: later updates compare
    // this id and write through a connection to the new file, not to the replaced one.
    state.saveId = saveId;
    state.database = std::make_shared<SqlDatabase>(path, SqlDatabase::OpenExisting);
    // These documents have no rows in the new file, so their old indices must not be looked up in
    // the new database.
    for (const GUIDvalue& guid : missing)
        doc.getContentTable()->exchange(guid, ContentTable::Entry{0, nullptr});
    if (!missing.empty() && message)
        *message = AString::formatRes("String_TovelDB_SavedWithoutFamilies", names);
}

// Resets both records of unsaved changes, the one that selects rows to write and the one in the
// transactions. Must run only once the file is written, or changes would be left out of the next
// save.
void setAllSaved(ADocument& doc) {
    doc.getFileState()->allSaved();
    doc.getTransactions().setSaved();
}

// Makes sure that no change is in progress and that a family's content matches its values.
Err settle(ADocument* doc, AString* message) {
    // Checked first, because the update below needs a transaction of its own.
    if (doc->getTransactions().isOpen()) {
        if (message)
            *message = AString::loadStr("String_TovelDB_SaveDuringChange");
        return Err_Forbidden;
    }
    const FamilyBase* family = doc->getOwnerFamilyBase();
    // A transaction without changes of its own is enough, since its commit brings the outdated
    // content up to date. If the commit fails, saveTo returns the error before writing anything.
    return family && family->isContentOutdated() ? Transaction({}, doc, family->getName()).commit(message)
                                                 : Err_Success;
}

// Common part of save and saveAs. The path and the saved marks are set only after the file was
// written, so a failed save leaves the document as unsaved as before.
Err saveTo(ADocument* doc, const AString& path, bool mayUpdate, AString* message) {
    DocumentFileState& state = *doc->getFileState();
    try {
        if (const Err err = settle(doc, message); err != Err_Success)
            return err;
        // Follows settle, because its commit can still change elements. The dependencies of all
        // loaded documents are brought up to date here, so that fewer have to be stored as stale.
        doc->getRegenDependencyIndex().catchUp();
        for (const auto& [guid, entry] : doc->getContentTable()->getEntries())
            if (entry.document)
                entry.document->getRegenDependencyIndex().catchUp();
        // Each attempt gets its own id. It is how a later save or another session notices that the
        // file is no longer the one it last read.
        const std::string saveId = GUIDvalue::createNew().toString().str();
        const std::string diskPath = ReplacementFile::findTarget(FileUtil::toDiskPath(path));
        // The order matters: writeChanges is tried only if updating is allowed and no full write
        // is due, and replaceFile runs if it returns false. The negated mayUpdate is also the
        // permission to replace a file saved by others.
        if (!mayUpdate || state.mustWriteAll || !writeChanges(*doc, diskPath, saveId))
            replaceFile(*doc, diskPath, saveId, !mayUpdate, message);
    } catch (const std::exception& error) {
        if (message)
            *message = DocumentTables::describe(error);
        return Err_Failure;
    }
    state.path = path;
    // A document with parts left out may be saved normally again once it has a file that matches
    // it.
    state.onlySaveAs = false;
    setAllSaved(*doc);
    for (const auto& [guid, entry] : doc->getContentTable()->getEntries())
        if (entry.document)
            setAllSaved(*entry.document);
    doc->endEpisode();  // later changes belong to a new version
    return Err_Success;
}

// Reads the content documents of all families, because upgrades need them.
void readFamilies(ADocument& doc, std::vector<AString>* leftOut) {
    ContentTable& contents = *doc.getContentTable();
    std::vector<GUIDvalue> damaged;
    // Families already marked as damaged are skipped, because markDamagedFamilies has listed them.
    // Only those that fail now are reported here.
    for (const GUIDvalue& guid : contents.getGUIDs())
        if (!contents.getEntries().at(guid).isDamaged && !contents.getDocument(guid))
            damaged.push_back(guid);
    if (!damaged.empty())
        leftOut->push_back(AString::formatRes("String_TovelDB_FamiliesNotUpgraded", getFamilyNames(doc, damaged)));
}

// Upgrades, repairs and regenerates a document that was just read.
void finishReading(ADocument& doc, const DocumentUpgradeRun& upgrades, DocumentFile::OpenResult* result) {
    // Without upgrades, content documents stay unread until they are needed. With upgrades, they
    // are read first and upgradeProject does the rest.
    if (!upgrades.isAnythingDue()) {
        const size_t numRead = doc.getAllElementIds().size();
        // A repair can change any element without recording it as unsaved, so the next save writes
        // everything.
        if (RegisterLoadRepair::callAll(&doc))
            doc.getFileState()->mustWriteAll = true;
        doc.getTransactions().finishLoading(false);
        if (doc.getAllElementIds().size() < numRead)  // types that couldn't be created were deleted
            for (const ShownFailure& failure : doc.getFailures()->getShown())
                result->leftOut.push_back(failure.text);
        return;
    }
    readFamilies(doc, &result->leftOut);
    // Cleared only after the families are read, because openContentDocument leaves out load
    // repairs while it is set.
    doc.setBeforeDocUpgrade(false);
    upgradeProject(&doc, upgrades, result);
}

// Finds out why the database can't read a file.
DocumentFile::Problem findProblem(const AString& path) {
    if (!FileUtil::fileExists(path))
        return DocumentFile::Problem::Missing;
    std::ifstream file(FileUtil::toDiskPath(path), std::ios::binary);
    char head[16] = {};
    // A file shorter than 16 bytes also fails to read, but sets eof. It isn't unreadable: the
    // remaining zeros make the comparison below fail, so an empty file is Foreign. If the file
    // can't be opened, eof isn't set and the result is Unreadable.
    if (!file.read(head, sizeof head) && !file.eof())
        return DocumentFile::Problem::Unreadable;
    // SQLite files start with these 15 characters and a zero byte. If they are there and the
    // database still failed, the rest must be damaged.
    return std::string_view(head, 15) == "SQLite format 3" ? DocumentFile::Problem::Damaged
                                                           : DocumentFile::Problem::Foreign;
}

// Whether a single wrong bit in the text of a GUID explains what was read: another digit, or no GUID at all.
bool isDamagedCopy(const GUIDvalue& read, const GUIDvalue& original) {
    // A hexadecimal digit belongs to one byte, so another digit changes exactly one. For example,
    // one bit turns "1" into "3", which is another GUID, or into "q", which is none. Two equal
    // valid GUIDs give false.
    int numDifferent = 0;
    for (size_t i = 0; i < read.getBytes().size(); ++i)
        numDifferent += read.getBytes()[i] != original.getBytes()[i];
    return !read.isValid() || numDifferent == 1;
}

// Marks content documents with missing data. The main document itself is complete.
void markDamagedFamilies(ADocument& doc, const DocumentTables& tables, bool isSound, std::vector<AString>* leftOut) {
    // Must run before finishReading, so that upgrades don't try to read the marked families.
    ContentTable& contents = *doc.getContentTable();
    std::vector<GUIDvalue> damaged;
    // In a sound file only a proven loss of rows counts. Otherwise a document must prove that it
    // is whole, so one without a valid row count is marked too.
    for (const auto& [guid, entry] : contents.getEntries())
        if (isSound ? tables.hasLostRows(entry.index) : !tables.isWhole(entry.index))
            damaged.push_back(guid);
    // In a separate loop, because exchange changes the entries. The index is kept, so that
    // writeNewFile can still copy the rows that are left.
    for (const GUIDvalue& guid : damaged)
        contents.exchange(guid, {contents.getEntries().at(guid).index, nullptr, true});
    const bool hasLost = tables.hasLostDocuments();
    // A family whose content isn't in the table is reported only if something points to damage:
    // either a document's row is lost, or an entry has a GUID that could be a damaged form of this
    // one.
    const auto isLost = [&](const GUIDvalue& guid) {
        return guid.isValid() && !contents.contains(guid) &&
               (hasLost || std::ranges::any_of(contents.getEntries(),
                                               [&](const auto& entry) { return isDamagedCopy(entry.first, guid); }));
    };
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (const FamilyDocument* own = doc.getElementAs<FamilyBase>(id)->getFamilyDocument();
            own && isLost(own->getGUID()))
            damaged.push_back(own->getGUID());
    if (!damaged.empty())
        leftOut->push_back(AString::formatRes("String_TovelDB_FamiliesDamaged", getFamilyNames(doc, damaged)));
}

// Deletes damaged elements with everything that depends on them, and lists them.
void deleteDamagedElements(ADocument* doc, std::vector<AString>* leftOut) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!module)
        return;
    // Names are collected beforehand, because a deleted element can't be asked for its name.
    // Elements without a name are deleted without being listed.
    std::map<ElementId, AString> names;
    for (const ElementId id : doc->getAllElementIds())
        if (const AString name = getNameForUser(*doc->getElement(id)); !name.isEmpty())
            names[id] = name;
    Transaction transaction({"TovelDB\\DocumentFile", __LINE__}, doc, "Delete damaged elements");
    module->deleteInvalidSketchElements(doc);
    transaction.commit();
    module->checkDeleteInvalidElements(doc);
    // Without the history, undo can't bring the damaged elements back.
    doc->getTransactions().clearHistory();
    for (const auto& [id, name] : names)
        if (!doc->getElement(id))
            leftOut->push_back(AString::formatRes("String_TovelDB_DeletedAsDamaged", name));
}

// Creates new slaves for components whose own is lost, because they would show nothing. False if there are none.
bool replaceLostTypes(ADocument* doc) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!module)
        return false;
    Transaction transaction({"TovelDB\\DocumentFile", __LINE__}, doc, "Replace lost types");
    // The commit is reached only if something was repaired. If there was nothing to repair or the
    // commit failed, the transaction is rolled back and the document stays as it was.
    const bool isReplaced = module->repairGhostSlavesOfInstances(doc, nullptr) && !transaction.commit();
    if (!isReplaced)
        transaction.rollBack();
    doc->getTransactions().clearHistory();
    return isReplaced;
}

}  // namespace

DocumentFile::OpenResult DocumentFile::open(const AString& path) {
    OpenResult result;
    try {
        RegisterPreDocLoadCallback::callAll();
        auto database = std::make_shared<SqlDatabase>(FileUtil::toDiskPath(path), SqlDatabase::OpenExisting);
        const DocumentTables tables(*database);
        // Comes before any reading, because the statements below rely on exactly the expected
        // tables. A refusal is turned into a problem by the last handler.
        tables.check();
        const bool isSound = tables.isSound();
        // Damage elsewhere in the file isn't fatal as long as the main document is whole; affected
        // families are marked later. With LoadCorruptFiles the document is opened anyway, and the
        // note in leftOut keeps it from being saved over the file.
        if (!isSound && !tables.isWhole(0)) {
            if (!DebugModes::LoadCorruptFiles)
                throw FileRefused(Problem::Damaged, AString::loadStr("String_TovelDB_FileDamaged"));
            result.leftOut.push_back(AString::loadStr("String_TovelDB_ElementsMixedUp"));
        }

        Owner<ADocument> doc(new ADocument);
        DocumentFileState& state = *doc->getFileState();
        state.path = path;
        // The database, save id and content table must be set before reading starts, because
        // openContentDocument uses them as soon as an upgrade needs a family.
        state.database = database;
        state.saveId = tables.readSaveId();
        doc->getContentTable()->setStored(tables.readContentDocuments());
        {
            const ADocument::LoadingScope loading(doc.get());
            const DocumentUpgradeRun upgrades(tables.readUpgradeState());
            doc->setBeforeDocUpgrade(upgrades.isAnythingDue());
            const bool leaveOut = DebugModes::LoadCorruptFiles;
            // With a list, damaged elements are left out and described in it. With null, the first
            // one ends the opening.
            tables.readDocument(*doc, 0, leaveOut ? &result.leftOut : nullptr);
            state.allSaved();
            // Updating single rows would leave the damage in the file, so an unsound one is
            // written anew.
            state.mustWriteAll = !isSound;
            markDamagedFamilies(*doc, tables, isSound, &result.leftOut);
            finishReading(*doc, upgrades, &result);
            if (const AString names = nameElementsWithoutParents(*doc); !names.isEmpty())
                result.leftOut.push_back(AString::formatRes("String_TovelDB_ElementsLackData", names));
            // Lost rows of the main document count even if nothing is listed yet; the matching
            // text is added below.
            state.onlySaveAs = !result.leftOut.empty() || tables.hasLostRows(0);
        }
        doc->getTransactions().setOpened();
        if (tables.hasLostRows(0)) {
            const bool isReplaced = replaceLostTypes(doc.get());
            // Only if nothing else was listed, so that a more specific text isn't followed by this
            // general one.
            if (result.leftOut.empty())
                result.leftOut.push_back(
                    AString::loadStr(isReplaced ? "String_TovelDB_ShapesRecreated" : "String_TovelDB_PartNotNeeded"));
        }
        if (DebugModes::LoadCorruptFiles)  // last, because components would forget their lost types
            deleteDamagedElements(doc.get(), &result.leftOut);
        // Set last, so that the document stays null if anything above throws.
        result.document = std::move(doc);
    } catch (const SqlError& error) {
        // A taken name says nothing about the content, so the file isn't examined. For other
        // database errors, findProblem looks at the file itself.
        result.problem = error.getKind() == SqlError::NameTaken ? Problem::Unreadable : findProblem(path);
        result.message = result.problem == Problem::Missing ? AString::formatRes("String_TovelDB_NoFile", path)
                         : result.problem == Problem::Foreign
                             ? AString::loadStr("String_TovelDB_FileIsNoDocument")
                             : AString::formatRes("String_TovelDB_FileUnreadable", error.what());
    } catch (const std::bad_alloc&) {
        result.problem = Problem::Unreadable;
        result.message = AString::loadStr("String_TovelDB_NoMemoryToOpen");
    } catch (const std::exception& error) {
        const auto* refused = dynamic_cast<const FileRefused*>(&error);
        const auto* corrupt = dynamic_cast<const CorruptDataException*>(&error);
        // A refused file brings its own problem. Other exceptions count as damage, except data
        // that is marked as newer.
        result.problem = refused                         ? refused->getProblem()
                         : corrupt && corrupt->isNewer() ? Problem::Newer
                                                         : Problem::Damaged;
        result.message = DocumentTables::describe(error);
    }
    return result;
}

Owner<ADocument> DocumentFile::openContentDocument(ADocument* topLevelDoc, const GUIDvalue& guid, int index,
                                                   AString* message) {
    try {
        // The shared pointer keeps the connection open during the call, even if the document's
        // state gets another database.
        const std::shared_ptr<SqlDatabase> database = topLevelDoc->getFileState()->database;
        if (!database)
            throw SqlError(AString::loadStr("String_TovelDB_DocumentHasNoFile"));
        database->checkJournalFiles();
        // The index alone isn't enough, because another save may have put a different document
        // there.
        if (!DocumentTables(*database).isStill(index, guid, topLevelDoc->getFileState()->saveId))
            throw SqlError(AString::loadStr("String_TovelDB_FileChanged"));
        Owner<ADocument> doc(new ADocument);
        // Set before reading, so that the new document already belongs to its main document while
        // its elements are created.
        doc->setMainDocument(topLevelDoc);
        const ADocument::LoadingScope loading(doc.get());
        DocumentTables(*database).readDocument(*doc, index, nullptr);
        doc->getFileState()->documentIndex = index;
        doc->getFileState()->allSaved();
        // Before an upgrade, repairs are left out, since they would work on data in its old form.
        const bool isUpgradeNext = topLevelDoc->isBeforeDocUpgrade();
        if (!isUpgradeNext && RegisterLoadRepair::callAll(doc.get())) {
            doc->getFileState()->mustWriteAll = true;
            doc->getTransactions().finishLoading(false);
        }
        return doc;
    } catch (const std::bad_alloc&) {
        // A lack of memory doesn't mean damage. Returning null would make callers treat an intact
        // family as damaged.
        throw;
    } catch (const std::exception& error) {
        const auto* failure = dynamic_cast<const SqlError*>(&error);
        // Only damage gives null. Other database errors are passed on, because the document might
        // be readable later.
        if (failure && failure->getKind() != SqlError::Damaged)
            throw;
        *message = DocumentTables::describe(error);
        return nullptr;
    }
}

Err DocumentFile::save(ADocument* doc, AString* message) {
    const DocumentFileState& state = *doc->getFileState();
    // A document that was never saved may have a suggested path, but must not overwrite an existing file there.
    const bool hasNoFile = state.path.isEmpty() || (!state.database && FileUtil::fileExists(state.path));
    // Content documents are refused because they are stored in the file of their main document.
    if (hasNoFile || state.onlySaveAs || doc->isContentDocument()) {
        if (message)
            *message =
                AString::loadStr(state.onlySaveAs ? "String_TovelDB_SaveIncomplete" : "String_TovelDB_NotSavedYet");
        return Err_InvalidInput;
    }
    return saveTo(doc, state.path, true, message);
}

Err DocumentFile::saveAs(ADocument* doc, const AString& path, AString* message) {
    if (doc->isContentDocument() || path.isEmpty()) {
        if (message)
            *message = AString::loadStr(path.isEmpty() ? "String_TovelDB_FileNeedsName" : "String_TovelDB_SaveWhole");
        return Err_InvalidInput;
    }
    // Passing false always creates a new file, even if the path is that of the current one.
    return saveTo(doc, path, false, message);
}

AString DocumentFile::getPath(const ADocument* doc) { return doc->getFileState()->path; }
