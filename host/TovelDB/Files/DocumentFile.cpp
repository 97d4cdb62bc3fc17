#include "TovelDB/Files/DocumentFile.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Files/DocumentTables.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/RegisterPreDocLoadCallback.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <set>
#include <string_view>

namespace {

// A new file beside the target, on the same disk; it goes unless it was put in the target's place.
class FileBeside {
public:
    explicit FileBeside(const std::string& target) : m_path(target + ".XXXXXX") {
        const int file = mkstemp(m_path.data());
        if (file < 0)
            throw SqlError("Cannot write to the folder of " + target);
        struct stat old;
        fchmod(file, stat(target.c_str(), &old) == 0 ? old.st_mode & 0777 : 0644);
        close(file);
    }
    ~FileBeside() {
        if (!m_path.empty())
            unlink(m_path.c_str());
    }
    FileBeside(const FileBeside&) = delete;
    FileBeside& operator=(const FileBeside&) = delete;

    const std::string& getPath() const { return m_path; }
    void replace(const std::string& target) {
        if (rename(m_path.c_str(), target.c_str()) != 0)
            throw SqlError("Cannot replace " + target);
        m_path.clear();
        // The new name is on the disk only when its folder is.
        const std::string folder = target.substr(0, target.rfind('/') + 1);
        const int file = ::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY);
        if (file >= 0) {
            fsync(file);
            close(file);
        }
    }

private:
    std::string m_path;
};

// Whether the file at the path is still the one that the document was read from or last written to. Somebody else may
// have replaced or changed it meanwhile.
bool isOwnFile(const DocumentFileState& state, const std::string& path) {
    if (!state.database || access(path.c_str(), F_OK) != 0)
        return false;
    try {
        SqlDatabase file(path, SqlDatabase::OpenExisting);
        return DocumentTables(file).readSaveId() == state.saveId;
    } catch (const SqlError&) {
        return false;
    }
}

void writeChanges(ADocument& doc, const std::string& saveId) {
    SqlDatabase& db = *doc.getFileState()->database;
    SqlTransaction transaction(db);
    DocumentTables tables(db);
    tables.writeHeader(saveId);
    tables.writeDocument(doc, 0, false);
    std::set<int> indices{0};
    for (const auto& [guid, entry] : doc.getContentTable()->getEntries()) {
        indices.insert(entry.index);
        if (entry.document)
            tables.writeDocument(*entry.document, entry.index, false);
    }
    tables.deleteOtherDocuments(indices);
    transaction.commit();
}

// Content documents that nobody has opened are copied as they stand, so that a damaged one is not lost.
void writeNewFile(ADocument& doc, const std::string& path, const std::string& saveId) {
    SqlDatabase db(path, SqlDatabase::OpenExisting);
    SqlTransaction transaction(db);
    DocumentTables tables(db);
    tables.create();
    tables.writeHeader(saveId);
    tables.writeDocument(doc, 0, true);
    for (const auto& [guid, entry] : doc.getContentTable()->getEntries())
        if (entry.document)
            tables.writeDocument(*entry.document, entry.index, true);
        else
            tables.copyDocument(*doc.getFileState()->database, entry.index, guid);
    transaction.commit();
}

void setAllSaved(ADocument& doc) {
    doc.getFileState()->allSaved();
    doc.getTransactions().setSaved();
}

// What is saved is whole: no change is half made, and a family's content has the shape that its values ask for.
Err settle(ADocument* doc, AString* message) {
    if (doc->getTransactions().isOpen()) {
        if (message)
            *message = "The document can't be saved while a change is being made.";
        return Err_Forbidden;
    }
    const FamilyBase* family = doc->getOwnerFamilyBase();
    return family && family->isContentBehind() ? Transaction({}, doc, family->getName()).commit(message) : Err_Success;
}

Err saveTo(ADocument* doc, const AString& path, bool mayUpdate, AString* message) {
    if (const Err err = settle(doc, message); err != Err_Success)
        return err;
    DocumentFileState& state = *doc->getFileState();
    const std::string diskPath = FileUtil::toDiskPath(path);
    const std::string saveId = GUIDvalue::createNew().toString().str();
    try {
        if (mayUpdate && !state.mustWriteAll && isOwnFile(state, diskPath)) {
            writeChanges(*doc, saveId);
        } else {
            FileBeside file(diskPath);
            writeNewFile(*doc, file.getPath(), saveId);
            file.replace(diskPath);
            state.database = std::make_shared<SqlDatabase>(diskPath, SqlDatabase::OpenExisting);
        }
    } catch (const std::exception& error) {
        if (message)
            *message = DocumentTables::describe(error);
        return Err_Failure;
    }
    state.path = path;
    state.saveId = saveId;
    state.onlySaveAs = false;
    setAllSaved(*doc);
    for (const auto& [guid, entry] : doc->getContentTable()->getEntries())
        if (entry.document)
            setAllSaved(*entry.document);
    doc->endEpisode();  // what changes from now on is another version than the one in the file
    return Err_Success;
}

void finishUpgrade(ADocument& doc) {
    doc.deleteElementsAndChildren(doc.takeIdsToDelete());
    doc.getRegenDependencyIndex().rebuild();
    doc.getFileState()->mustWriteAll = true;
}

void upgrade(ADocument& doc, DocumentUpgradeRun& run) {
    std::vector<ADocument*> contentDocs;
    for (const GUIDvalue& guid : doc.getContentTable()->getGUIDs())
        if (ADocument* contentDoc = doc.getContentTable()->getDocument(guid))
            contentDocs.push_back(contentDoc);
    std::vector<std::unique_ptr<ADocument::LoadingScope>> loading;
    for (ADocument* contentDoc : contentDocs)
        loading.push_back(std::make_unique<ADocument::LoadingScope>(contentDoc));
    doc.setBeforeDocUpgrade(false);
    run.exec(contentDocs);
    for (ADocument* contentDoc : contentDocs) {
        finishUpgrade(*contentDoc);
        contentDoc->getTransactions().finishLoading(true);
    }
    finishUpgrade(doc);
}

bool repair(ADocument* doc) {
    const bool hadWrongContents = FamilyMgrBase::updateInvalidFamilyContents(doc);
    return RegisterLoadRepair::callAll(doc) || hadWrongContents;
}

// What is wrong with a file that the database cannot read.
DocumentFile::Problem findProblem(const AString& path) {
    if (!FileUtil::fileExists(path))
        return DocumentFile::Problem::Missing;
    std::ifstream file(FileUtil::toDiskPath(path), std::ios::binary);
    char head[16] = {};
    if (!file.read(head, sizeof head) && !file.eof())
        return DocumentFile::Problem::Unreadable;
    return std::string_view(head, 15) == "SQLite format 3" ? DocumentFile::Problem::Damaged : DocumentFile::Problem::Foreign;
}

}  // namespace

DocumentFile::OpenResult DocumentFile::open(const AString& path) {
    OpenResult result;
    try {
        RegisterPreDocLoadCallback::callAll();
        auto database = std::make_shared<SqlDatabase>(FileUtil::toDiskPath(path), SqlDatabase::OpenExisting);
        const DocumentTables tables(*database);
        tables.check();

        Owner<ADocument> doc(new ADocument);
        DocumentFileState& state = *doc->getFileState();
        state.path = path;
        state.database = database;
        state.saveId = tables.readSaveId();
        doc->getContentTable()->setStored(tables.readContentDocuments());
        {
            const ADocument::LoadingScope loading(doc.get());
            const FamilyFormulaUpgrade::DocumentScope oldFormulas;
            DocumentUpgradeRun run(doc.get(), tables.readUpgradeState());
            doc->setBeforeDocUpgrade(run.isAnythingDue());
            const bool leaveOut = DebugModes::LoadCorruptFiles;
            tables.readDocument(*doc, 0, leaveOut ? &result.leftOut : nullptr);
            state.allSaved();
            state.onlySaveAs = !result.leftOut.empty();
            if (run.isAnythingDue())
                upgrade(*doc, run);
            if (repair(doc.get()))
                state.mustWriteAll = true;
            doc->getTransactions().finishLoading(run.isAnythingDue());
        }
        doc->getTransactions().setOpened();
        result.document = std::move(doc);
    } catch (const SqlError& error) {
        result.problem = findProblem(path);
        result.message = result.problem == Problem::Missing ? "There is no file " + path
                                                            : AString("The file cannot be read as a document: ") + error.what();
    } catch (const std::exception& error) {
        const auto* refused = dynamic_cast<const FileRefused*>(&error);
        const auto* corrupt = dynamic_cast<const CorruptDataException*>(&error);
        result.problem = refused                      ? refused->getProblem()
                         : corrupt && corrupt->isNewer() ? Problem::Newer
                                                         : Problem::Damaged;
        result.message = DocumentTables::describe(error);
    }
    return result;
}

Owner<ADocument> DocumentFile::openContentDocument(ADocument* topLevelDoc, int index, AString* message) {
    try {
        const std::shared_ptr<SqlDatabase> database = topLevelDoc->getFileState()->database;
        if (!database)
            throw SqlError("The document has no file.");
        Owner<ADocument> doc(new ADocument);
        doc->setMainDocument(topLevelDoc);
        const ADocument::LoadingScope loading(doc.get());
        const FamilyFormulaUpgrade::DocumentScope oldFormulas;
        DocumentTables(*database).readDocument(*doc, index, nullptr);
        doc->getFileState()->documentIndex = index;
        doc->getFileState()->allSaved();
        if (repair(doc.get())) {
            doc->getFileState()->mustWriteAll = true;
            doc->getTransactions().finishLoading(false);
        }
        return doc;
    } catch (const std::exception& error) {
        *message = DocumentTables::describe(error);
        return nullptr;
    }
}

Err DocumentFile::save(ADocument* doc, AString* message) {
    const DocumentFileState& state = *doc->getFileState();
    // A document that was never saved may know where it is to go, but must not replace what stands there.
    const bool hasNoFile = state.path.isEmpty() || (!state.database && FileUtil::fileExists(state.path));
    if (hasNoFile || state.onlySaveAs || doc->isContentDocument()) {
        if (message)
            *message = AString(state.onlySaveAs ? "Parts of the document could not be read. Save it under another name."
                                                : "The document has no file yet.");
        return Err_InvalidInput;
    }
    return saveTo(doc, state.path, true, message);
}

Err DocumentFile::saveAs(ADocument* doc, const AString& path, AString* message) {
    if (doc->isContentDocument() || path.isEmpty())
        return Err_InvalidInput;
    return saveTo(doc, path, false, message);
}

AString DocumentFile::getPath(const ADocument* doc) { return doc->getFileState()->path; }
