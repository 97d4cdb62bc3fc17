/*
 * Turns paths with backslashes into disk paths, reads and writes whole files, and makes files for
 * resources on demand. Disk functions pass their path through toDiskPath first, and reading,
 * writing and deleting report errors through failed, which reads errno. A FileResource puts its
 * writer into a map shared by the process. FileFromResource looks the writer up by number, so the
 * registration has to exist before such an object is constructed.
 */
#include "Ostrel/FileUtil.h"

#include "Ostrel/ResourceId.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <functional>
#include <map>
#include <utility>

namespace {

// Reads errno, so it has to run before another system call can overwrite the cause.
Err failed(const std::string& path, AString* message) {
    if (message)
        *message = AString(path) + ": " + std::strerror(errno);
    return Err_Failure;
}

// Owns one descriptor and can't be copied, since two owners would close the same number twice.
class File {
public:
    File(const std::string& path, int flags) : m_handle(::open(path.c_str(), flags | O_CLOEXEC, 0666)) {}
    ~File() { close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    bool isOpen() const { return m_handle >= 0; }
    int get() const { return m_handle; }
    // Gives up the handle before closing it, so the destructor does nothing after an explicit
    // call. True if nothing was open. Writers call it themselves because an error on closing would
    // be lost in the destructor.
    bool close() {
        const int handle = std::exchange(m_handle, -1);
        return handle < 0 || ::close(handle) == 0;
    }

private:
    int m_handle;
};

// The system may accept fewer bytes than offered, so this continues with the rest until none is
// left. A call interrupted by a signal is repeated.
bool writeAll(int handle, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = ::write(handle, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR)
            continue;
        if (written < 0)
            return false;
        bytes.remove_prefix(written);
    }
    return true;
}

// The cast keeps bytes from 128 up, as in UTF-8, from counting as negative. The first test also
// rejects the zero character, which strchr would find at the end of its list.
bool fitsIntoName(char c) { return static_cast<unsigned char>(c) >= 32 && c != 127 && !std::strchr("\\/:*?\"<>|", c); }

}  // namespace

// Only the last point counts: "a\b\c.tar.gz" gives "a\b", "c.tar" and ".gz". Without a point, the
// whole file name becomes the name and the extension stays empty.
FileUtil::PathParts FileUtil::Split(const AString& path, bool, bool, int) {
    PathParts parts;
    const std::size_t separator = path.find_last_of("\\/");
    if (separator != AString::npos)
        parts.folder = path.substr(0, separator);
    const AString file = separator == AString::npos ? path : path.substr(separator + 1);
    const std::size_t point = file.rfind(".");
    parts.name = file.substr(0, point);
    if (point != AString::npos)
        parts.extension = file.substr(point);
    return parts;
}

// Without a separator, npos + 1 wraps to 0, which gives the empty text.
AString FileUtil::getFolder(const AString& path) { return path.substr(0, path.find_last_of("\\/") + 1); }

AString FileUtil::unsplit(const AString& folder, const AString& name, const AString& extension, int, int) {
    const bool needsSeparator = !folder.empty() && folder.back() != '\\' && folder.back() != '/';
    const bool needsPoint = !extension.empty() && extension[0] != '.';
    return folder + (needsSeparator ? "\\" : "") + name + (needsPoint ? "." : "") + extension;
}

bool FileUtil::isPlainName(std::string_view name) {
    return !name.empty() && name != "." && name.find("..") == name.npos && std::ranges::all_of(name, fitsIntoName);
}

// "a/..b" first becomes "a-..b", then "a--.b". Each round removes a point, so the loop ends. An
// empty name and "." are still not plain after that and become "-".
AString FileUtil::replaceInvalidCharactersWithDash(const AString& name) {
    std::string plain = name.str();
    std::ranges::replace_if(plain, std::not_fn(fitsIntoName), '-');
    for (size_t at; (at = plain.find("..")) != plain.npos;)
        plain[at] = '-';
    return isPlainName(plain) ? plain : "-";
}

std::string FileUtil::toDiskPath(const AString& path) {
    std::string disk = path.str();
    for (char& c : disk)
        if (c == '\\')
            c = '/';
    return disk;
}

bool FileUtil::fileExists(const AString& path) {
    struct stat status;
    return ::stat(toDiskPath(path).c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

bool FileUtil::dirExists(const AString& path) {
    struct stat status;
    return ::stat(toDiskPath(path).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// The result depends on the directory being there afterwards, so one that already existed counts
// as success.
bool FileUtil::createDirectoryIfPossible(const AString& path) {
    std::error_code error;
    std::filesystem::create_directories(toDiskPath(path), error);
    return dirExists(path);
}

// Collects the content separately, so *bytes stays as it was if reading fails halfway.
Err FileUtil::fileToString(const AString& path, std::string* bytes, AString* message) {
    const std::string disk = toDiskPath(path);
    const File file(disk, O_RDONLY);
    if (!file.isOpen())
        return failed(disk, message);
    std::string content;
    char buffer[65536];
    // Only 0, the end of the file, stops the loop. An interrupted read enters it with -1, appends
    // nothing and is repeated.
    while (const ssize_t size = ::read(file.get(), buffer, sizeof buffer)) {
        if (size < 0 && errno != EINTR)
            return failed(disk, message);
        content.append(buffer, size < 0 ? 0 : size);
    }
    *bytes = std::move(content);
    return Err_Success;
}

Err FileUtil::stringToFile(const AString& path, std::string_view bytes, AString* message) {
    const std::string disk = toDiskPath(path);
    // In the same folder as the target, because rename can't move a file to another file system.
    const std::string temporary = disk + "." + std::to_string(::getpid()) + ".tmp";
    // O_EXCL makes this fail if the temporary file exists. The return below then leaves that file
    // alone, as it belongs to another write.
    File file(temporary, O_WRONLY | O_CREAT | O_EXCL);
    if (!file.isOpen())
        return failed(temporary, message);
    // The order matters: the bytes reach the disk before the rename gives them the final name, so
    // a crash can't leave a half-written file under it.
    if (writeAll(file.get(), bytes) && ::fsync(file.get()) == 0 && file.close() &&
        ::rename(temporary.c_str(), disk.c_str()) == 0)
        return Err_Success;
    // Has to come before unlink, which may change errno.
    const Err result = failed(disk, message);
    ::unlink(temporary.c_str());
    return result;
}

Err FileUtil::deleteFile(const AString& path, AString* message) {
    const std::string disk = toDiskPath(path);
    return ::unlink(disk.c_str()) == 0 ? Err_Success : failed(disk, message);
}

// ---- Files generated from resources --------------------------------------------------------------------------------

static std::map<int, FileUtil::FileResource::Write>& getFileResources() {
    // Created on first use, because static FileResource objects in other files may be constructed
    // before this one's statics. Never deleted, so their destructors can still use it when the
    // program ends.
    static auto* writers = new std::map<int, FileUtil::FileResource::Write>;
    return *writers;
}

// A second registration of the same number replaces the first writer.
FileUtil::FileResource::FileResource(int number, Write write) : m_number(number) { getFileResources()[number] = write; }
FileUtil::FileResource::~FileResource() { getFileResources().erase(m_number); }

FileUtil::FileFromResource::FileFromResource(const ResourceId& id, const AString& fileName, int, int edition) {
    const auto writer = getFileResources().find(id.getNumber());
    // The name check keeps the file inside the new folder.
    if (writer == getFileResources().end() || !isPlainName(fileName.str()))
        return;
    std::error_code error;
    // mkdtemp replaces the six X in place, so the text must be writable.
    std::string folder = (std::filesystem::temp_directory_path(error) / "resourceXXXXXX").string();
    if (error || !::mkdtemp(folder.data()))
        return;
    // Stored before the writer runs, so the destructor also removes the folder when the writer
    // reports failure.
    m_folder = folder;
    const AString path((folder + "/" + fileName.str()).c_str());
    if (writer->second(path, edition) == Err_Success)
        m_path = path;
}

FileUtil::FileFromResource::~FileFromResource() {
    std::error_code ignored;
    if (!m_folder.empty())
        std::filesystem::remove_all(m_folder, ignored);
}
