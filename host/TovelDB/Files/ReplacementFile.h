// Writes a new file in the same folder as its target and then replaces the target with it. If anything fails, the old
// file is still complete. The new file is deleted unless it has replaced the target.
#pragma once

#include <memory>
#include <string>

class SqlDatabase;
class SqlTransaction;

class ReplacementFile {
public:
    // Resolves symbolic links, so that the linked file is written and the link remains. Throws SqlError if the name
    // isn't valid for a document.
    static std::string findTarget(std::string path);

    // Locks the target for writing. Like the other functions here, throws SqlError on failure, for instance if another
    // program is writing to the target.
    explicit ReplacementFile(const std::string& target);
    ~ReplacementFile();
    ReplacementFile(const ReplacementFile&) = delete;
    ReplacementFile& operator=(const ReplacementFile&) = delete;

    const std::string& getPath() const { return m_path; }
    SqlDatabase* getOldFile() const { return m_old.get(); }  // null if there is none or it can't be read
    void takePlace();

private:
    void lockTarget();

    std::string m_target;
    std::unique_ptr<SqlDatabase> m_old;
    std::unique_ptr<SqlTransaction> m_lock;
    std::string m_path;  // empty once the target is replaced
};
