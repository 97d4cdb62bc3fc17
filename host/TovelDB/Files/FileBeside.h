// A new file that is written beside its target, on the same disk, and then takes the target's place: whatever happens
// on the way, one of the two is there whole. It goes unless it took the place.
#pragma once

#include <memory>
#include <string>

class SqlDatabase;
class SqlTransaction;

class FileBeside {
public:
    // Where a path leads: a link stays, and the file behind it is written. Throws SqlError for names that no document
    // can have.
    static std::string findTarget(std::string path);

    // From now on nobody else writes to the target. Throws SqlError, like all here, also while another program writes
    // to it.
    explicit FileBeside(const std::string& target);
    ~FileBeside();
    FileBeside(const FileBeside&) = delete;
    FileBeside& operator=(const FileBeside&) = delete;

    const std::string& getPath() const { return m_path; }
    SqlDatabase* getOldFile() const { return m_old.get(); }  // null when there is none, or it can't be read
    void takePlace();

private:
    void lockTarget();

    std::string m_target;
    std::unique_ptr<SqlDatabase> m_old;
    std::unique_ptr<SqlTransaction> m_lock;
    std::string m_path;  // empty once it has the target's name
};
