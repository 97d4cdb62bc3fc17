// Names a message text: by its name, since numbers are not unique. The texts stand in resources/.
#pragma once

#include <string>

class ResourceId {
public:
    ResourceId() = default;
    ResourceId(const char* name, int number = 0) : m_name(name), m_number(number) {}
    const char* getName() const { return m_name.c_str(); }
    int getNumber() const { return m_number; }
    bool isValid() const { return !m_name.empty(); }
    friend bool operator==(const ResourceId&, const ResourceId&) = default;

private:
    std::string m_name;
    int m_number = 0;
};
