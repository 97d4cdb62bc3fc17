#define A_SOURCE "Ostrel\\DD"

#include "Ostrel/DD.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"

#include <algorithm>
#include <atomic>
#include <mutex>

namespace {
std::atomic<bool> s_isFilled = false;
std::recursive_mutex& getMutex() {
    static std::recursive_mutex& mutex = *new std::recursive_mutex;
    return mutex;
}
}  // namespace

DD& DD::get() {
    static DD& dictionary = *new DD;  // modules may be unloaded at any time
    if (s_isFilled)
        return dictionary;
    const std::lock_guard lock(getMutex());
    if (s_isFilled || dictionary.m_isFilling)
        return dictionary;
    dictionary.m_isFilling = true;
    dictionary.m_guids.clear();
    dictionary.m_upgrades.clear();
    for (const DDInit* init : DDInit::s_initCallbacks())
        init->m_callback(dictionary);
    dictionary.m_isFilling = false;
    s_isFilled = true;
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
    const std::lock_guard lock(getMutex());
    s_initCallbacks().push_back(this);
    s_isFilled = false;
}

DDInit::~DDInit() {
    const std::lock_guard lock(getMutex());
    std::erase(s_initCallbacks(), this);
    s_isFilled = false;
}
