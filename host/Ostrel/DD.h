// The data dictionary: the data versions of all classes, and the class upgrades, which documents record by GUID.
//
//     static const DDInit kInit([](DD& dd) {
//         dd.addObsoleteUpgrade("A3CE864E-D3D5-42EB-96F4-7541E173ABE0");              // withdrawn, but still listed
//         dd.addUpgrade("0BD20E51-F2DB-423B-8AD5-3E95D664FF58", useNewParameter);     // void f(Door&, context)
//     });
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class ARuntimeClass;
class ClassUpgradeContext;

// Upgrades every object of a class that was stored before the upgrade existed.
struct ClassUpgrade {
    GUIDvalue guid;
    const ARuntimeClass* itsClass;
    std::function<void(void* object, const ClassUpgradeContext& context)> upgrade;
};

class DD {
public:
    // Filled on first use, and again after a module was loaded or unloaded.
    static DD& get();

    // Returns false and reports an assertion if the text isn't a GUID.
    bool checkIncomingGuid(const char* guid) const;
    // If the upgrade already exists, it isn't changed.
    void addObsoleteUpgrade(const char* guid);
    void addUpgradeImpl(const char* guid, const ARuntimeClass* itsClass,
                        std::function<void(void*, const ClassUpgradeContext&)> upgrade);
    template <class T>
    void addUpgrade(const char* guid, void (*upgrade)(T&, const ClassUpgradeContext&)) {
        addUpgradeImpl(guid, T::s_GetARunTimeClass(), [upgrade](void* object, const ClassUpgradeContext& context) {
            upgrade(*static_cast<T*>(object), context);
        });
    }

    // The upgrades that a newly written document already includes, removed ones as well.
    const kvo::Set<GUIDvalue>& getUpgradeGuids() const { return m_guids; }
    const std::vector<std::unique_ptr<ClassUpgrade>>& getUpgrades() const {
        return m_upgrades;
    }  // in order of registration
    // All classes with stored fields, by stored name.
    static std::map<std::string, int> classVersions();

private:
    friend class DDInit;
    kvo::Set<GUIDvalue> m_guids;
    std::vector<std::unique_ptr<ClassUpgrade>> m_upgrades;
    bool m_isFilling = false;
};

// Adds its entries to the dictionary for the lifetime of this object.
class DDInit {
public:
    using Callback = std::function<void(DD&)>;
    explicit DDInit(Callback callback);
    ~DDInit();
    DDInit(const DDInit&) = delete;

    // In order of registration.
    static std::vector<const DDInit*>& s_initCallbacks();

private:
    friend class DD;
    Callback m_callback;
};
