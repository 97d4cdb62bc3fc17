// The data dictionary: which data versions the classes have, and the class upgrades, which documents list by GUID.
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

// Changes every object of one class that was stored before the upgrade existed.
struct ClassUpgrade {
    GUIDvalue guid;
    const ARuntimeClass* itsClass;
    std::function<void(void* object, const ClassUpgradeContext& context)> upgrade;
};

class DD {
public:
    // Filled on first use, and again after a module came or went.
    static DD& get();

    // False, with an assertion report, when the text is no GUID.
    bool checkIncomingGuid(const char* guid) const;
    // An upgrade that is there already stays as it is.
    void addObsoleteUpgrade(const char* guid);
    void addUpgradeImpl(const char* guid, const ARuntimeClass* itsClass,
                        std::function<void(void*, const ClassUpgradeContext&)> upgrade);
    template <class T>
    void addUpgrade(const char* guid, void (*upgrade)(T&, const ClassUpgradeContext&)) {
        addUpgradeImpl(guid, T::s_GetARunTimeClass(), [upgrade](void* object, const ClassUpgradeContext& context) {
            upgrade(*static_cast<T*>(object), context);
        });
    }

    // What a document written now has had: all upgrades, the withdrawn ones too.
    const kvo::Set<GUIDvalue>& getUpgradeGuids() const { return m_guids; }
    const std::vector<std::unique_ptr<ClassUpgrade>>& getUpgrades() const {
        return m_upgrades;
    }  // in order of registration
    // Every class with stored fields, by its stored name.
    static std::map<std::string, int> classVersions();

private:
    friend class DDInit;
    kvo::Set<GUIDvalue> m_guids;
    std::vector<std::unique_ptr<ClassUpgrade>> m_upgrades;
    bool m_isFilling = false;
};

// Fills the dictionary while the object lives.
class DDInit {
public:
    using Callback = std::function<void(DD&)>;
    explicit DDInit(Callback callback);
    ~DDInit();
    DDInit(const DDInit&) = delete;

    // In the order of registration.
    static std::vector<const DDInit*>& s_initCallbacks();

private:
    friend class DD;
    Callback m_callback;
};
