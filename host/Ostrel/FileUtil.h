// Files and path names. Paths inside the system have backslashes; they are translated here, where the disk is reached.
// A name that comes out of a document or a catalog passes isPlainName before it becomes part of a path.
#pragma once

#include <string>
#include <string_view>

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"

class ResourceId;

namespace FileUtil {

struct PathParts {
    AString folder;  // without the last separator
    AString name;
    AString extension;  // with its point
};
PathParts Split(const AString& path, bool = false, bool = false, int = -4);
AString getFolder(const AString& path);  // with its last separator, empty without one
AString unsplit(const AString& folder, const AString& name, const AString& extension, int = -1, int = -1);

// Can be a file's name and nothing else: no separator, no "..", no control character, none of : * ? " < > |
bool isPlainName(std::string_view name);
AString replaceInvalidCharactersWithDash(const AString& name);  // makes it one

// As the disk knows it.
std::string toDiskPath(const AString& path);

bool fileExists(const AString& path);
bool dirExists(const AString& path);
bool createDirectoryIfPossible(const AString& path);

// Each returns Err_Failure when it fails, with the system's text in *message when one is asked for.
Err fileToString(const AString& path, std::string* bytes, AString* message = nullptr);
// An existing file is replaced only by a complete one.
Err stringToFile(const AString& path, std::string_view bytes, AString* message = nullptr);
Err deleteFile(const AString& path, AString* message = nullptr);

// The resources hold texts only. A file among them is written by a function that is registered for its number, and that
// returns Err_Success when the file is there. It may come in several editions, such as one for each system of units:
//
//     static const FileUtil::FileResource kHead(9802, [](const AString& path, int units) {
//         return drawHead(path, static_cast<UnitSystem::Enum>(units));
//     });
class FileResource {
public:
    using Write = Err (*)(const AString& path, int edition);
    FileResource(int number, Write write);
    ~FileResource();
    FileResource(const FileResource&) = delete;

private:
    int m_number;
};

// Such a file, in a folder of its own that goes with the object. The path is empty when it could not be written.
class FileFromResource {
public:
    FileFromResource(const ResourceId& id, const AString& fileName, int pathKind, int edition = 0);
    ~FileFromResource();
    FileFromResource(const FileFromResource&) = delete;
    const AString& getFullPath() const { return m_path; }

private:
    std::string m_folder;
    AString m_path;
};

}  // namespace FileUtil
