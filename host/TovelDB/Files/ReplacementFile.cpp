#include "TovelDB/Files/ReplacementFile.h"

#include "Ostrel/ResourceId.h"
#include "TovelDB/Files/SqlDatabase.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <memory>
#include <string_view>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kPattern = "~XXXXXX.saving", kSuffix = ".saving";

std::string getFolder(const std::string& path) {
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    return folder.empty() ? "./" : folder;
}

// Deletes files left by interrupted saves. Recent ones are kept, because a save may still be running.
void removeAbandoned(const std::string& folder) {
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error)) {
        const std::string name = entry.path().filename().string();
        if (name.size() != kPattern.size() || name[0] != '~' || !name.ends_with(kSuffix))
            continue;
        const auto age = fs::file_time_type::clock::now() - entry.last_write_time(error);
        if (!error && age > std::chrono::hours(24))
            fs::remove(entry.path(), error);
    }
}

}  // namespace

std::string ReplacementFile::findTarget(std::string path) {
    std::error_code error;
    for (int i = 0; i < 40 && fs::is_symlink(path, error); ++i) {
        const std::string next = fs::read_symlink(path, error).string();
        path = next.starts_with('/') ? next : getFolder(path) + next;
    }
    if (path.find("\xEF\xBF\xBD") != path.npos)  // replaces invalid bytes, so the name would differ
        throw SqlError(AString::loadStr("String_TovelDB_FileNameInvalid"));
    // The database appends suffixes to the name.
    constexpr size_t longestName = 240, longestPath = 500;
    if (path.size() - path.rfind('/') - 1 > longestName || fs::absolute(path, error).native().size() > longestPath)
        throw SqlError(AString::loadStr("String_TovelDB_FileNameTooLong"));
    return path;
}

ReplacementFile::ReplacementFile(const std::string& target) : m_target(target) {
    std::error_code error;
    // Root could even replace a folder or a device.
    if (fs::exists(target, error) && !fs::is_regular_file(target, error))
        throw SqlError(AString::loadStr("String_TovelDB_FileCantBeReplaced"));
    lockTarget();
    removeAbandoned(getFolder(target));
    m_path = getFolder(target).append(kPattern);
    const int file = mkostemps(m_path.data(), kSuffix.size(), O_CLOEXEC);
    if (file < 0)
        throw SqlError(AString::loadStr("String_TovelDB_FolderReadOnly"));
    struct stat old;
    fchmod(file, stat(target.c_str(), &old) == 0 ? old.st_mode & 0777 : 0644);
    close(file);
}

ReplacementFile::~ReplacementFile() {
    if (!m_path.empty())
        unlink(m_path.c_str());
}

// If a save was interrupted, its journal is still next to the file and would be applied to whatever file has that name.
// So it is processed first, and the lock prevents a new one.
void ReplacementFile::lockTarget() {
    SqlDatabase::checkJournalFiles(m_target);
    try {
        m_old = std::make_unique<SqlDatabase>(m_target, SqlDatabase::OpenExisting);
        m_old->exec("PRAGMA journal_mode = DELETE");
        m_lock = std::make_unique<SqlTransaction>(*m_old);
        unlink((m_target + "-journal").c_str());  // remove a journal that was never started
        return;
    } catch (const SqlError& error) {
        if (error.getKind() == SqlError::InUse)
            throw;
    }
    // There is no file, or it isn't a document, so files next to it are obsolete.
    m_old = nullptr;
    for (const char* suffix : {"-journal", "-wal", "-shm"})
        unlink((m_target + suffix).c_str());
}

void ReplacementFile::takePlace() {
    if (rename(m_path.c_str(), m_target.c_str()) != 0)
        throw SqlError(AString::loadStr("String_TovelDB_FileCantBeReplaced"));
    m_path.clear();
    m_lock = nullptr;
    m_old = nullptr;
    // Sync the folder, too; otherwise the renaming may be lost.
    const int folder = open(getFolder(m_target).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
}
