// A new file that is written beside its target, on the same disk, and then takes the target's place: whatever happens on the
// way, one of the two is there whole. It goes unless it took the place.
#pragma once

#include <string>

class FileBeside {
public:
    // Where a path leads: a link stays, and the file behind it is written. Throws SqlError for names that no document can have.
    static std::string findTarget(std::string path);

    explicit FileBeside(const std::string& target);  // throws SqlError, like all here
    ~FileBeside();
    FileBeside(const FileBeside&) = delete;
    FileBeside& operator=(const FileBeside&) = delete;

    const std::string& getPath() const { return m_path; }
    // Refused while another program writes to the target.
    void takePlace();

private:
    std::string m_target;
    std::string m_path;  // empty once it has the target's name
};
