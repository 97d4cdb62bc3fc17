#define A_SOURCE "Ostrel\\DD"

#include "Ostrel/DD.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"

#include <algorithm>

namespace {
bool s_isFilled = false;
}

DD& DD::get() {
    static DD& dictionary = *new DD;  // modules may leave at any time
    if (!s_isFilled) {
        s_isFilled = true;
        dictionary.m_guids.clear();
        dictionary.m_upgrades.clear();
        for (const DDInit* init : DDInit::s_initCallbacks())
            init->m_callback(dictionary);
    }
    return dictionary;
}

bool DD::checkIncomingGuid(const char* guid) const {
    GUIDvalue value;
    return A_ASSERT(value.parse(guid));
}

void DD::addObsoleteUpgrade(const char* guid) {
    if (GUIDvalue value; A_ASSERT(value.parse(guid)))
        m_guids.insert(value);
}

void DD::addUpgradeImpl(const char* guid, const ARuntimeClass* itsClass,
                        std::function<void(void*, const ClassUpgradeContext&)> upgrade) {
    if (GUIDvalue value; A_ASSERT(value.parse(guid)) && m_guids.insert(value).second)
        m_upgrades.push_back(std::make_unique<ClassUpgrade>(ClassUpgrade{value, itsClass, std::move(upgrade)}));
}

std::map<std::string, int> DD::classVersions() {
    std::map<std::string, int> versions;
    for (const ARuntimeClass* itsClass : ARuntimeClass::getAllClasses())
        if (const ADDTable* table = itsClass->getFields())
            versions.emplace(itsClass->getPersistentName(), table->getVersion());
    return versions;
}

std::vector<const DDInit*>& DDInit::s_initCallbacks() {
    static std::vector<const DDInit*>& callbacks = *new std::vector<const DDInit*>;
    return callbacks;
}

DDInit::DDInit(Callback callback) : m_callback(std::move(callback)) {
    s_initCallbacks().push_back(this);
    s_isFilled = false;
}

DDInit::~DDInit() {
    std::erase(s_initCallbacks(), this);
    s_isFilled = false;
}
