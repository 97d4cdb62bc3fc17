// Registration of the upgrades that bring documents of older versions up to date. Three kinds, run in this order:
// upgrades by document number, independent ones, and named ones, which may ask for others to run first.
//
//     static const RegisterNumberedUpgrade<FixBeams::Upgrader, FamilyInstance> s_fixBeams(592);
//     static const RegisterNamedUpgrade<TouchTitleblockFamSymsUpgrader> s_touchTitleblocks(
//         "TouchTitleblockFamSyms", ReleaseVersion::Release6, "8B2DCFBF-5D33-4B7E-A4A8-ED324836C036");
//
// The longer forms below take several stages, filters and prerequisites.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Files/DocumentUpgrader.h"
#include "TovelDB/Search/ElemIter.h"

#include <vector>

struct ReleaseVersion {
    enum Enum : int {
        Release4 = 4,    // oldest release of the upgrades
        Release5 = 5,    // release of named upgrades
        Release6 = 6,    // release of named upgrades
        Release7 = 7,    // release of named upgrades
        Release8 = 8,    // release of named upgrades
        Release9 = 9,    // release of named upgrades
        Release10 = 10,  // newest release of the upgrades
    };
};

namespace DocUpgrades {
struct RunOn {
    enum Enum : int {
        Default = 0,  // most named upgrades
        Kind2 = 2,    // named upgrades of instances and connectors
    };
};
}  // namespace DocUpgrades

// One step of an upgrade by number. Without a test only the document operations of the upgrader run.
struct DocumentUpgradeStage {
    DocumentUpgrader* upgrader = nullptr;
    int iterationOptions = 0;
    const ElemRecIterTest* test = nullptr;
};

// One step of a named or independent upgrade, whose upgrader is made when it is needed.
struct DocumentUpgradeStage2 {
    DocumentUpgradeKeeper* keeper = nullptr;
    int iterationOptions = 0;
    const ElemRecIterTest* test = nullptr;
};

class RegisterDocumentUpgrade {
public:
    RegisterDocumentUpgrade(int documentNumber, int subNumber, const DocumentUpgradeStage* stages, int numStages);
    ~RegisterDocumentUpgrade();
    RegisterDocumentUpgrade(const RegisterDocumentUpgrade&) = delete;
    RegisterDocumentUpgrade& operator=(const RegisterDocumentUpgrade&) = delete;

    int getDocumentNumber() const { return m_documentNumber; }
    int getSubNumber() const { return m_subNumber; }
    const std::vector<DocumentUpgradeStage>& getStages() const { return m_stages; }

private:
    int m_documentNumber;
    int m_subNumber;
    std::vector<DocumentUpgradeStage> m_stages;
};

class UpgradeKey {
public:
    UpgradeKey(ReleaseVersion::Enum release, const char* guid, const char* name);

    ReleaseVersion::Enum getRelease() const { return m_release; }
    const GUIDvalue& getGuid() const { return m_guid; }
    const char* getName() const { return m_name; }

private:
    ReleaseVersion::Enum m_release;
    GUIDvalue m_guid;
    const char* m_name;
};

class RegisterIndependentDocumentUpgrade {
public:
    RegisterIndependentDocumentUpgrade(const UpgradeKey& key, const DocumentUpgradeStage2* stages, int numStages);
    // The upgrade runs after the one with the second key.
    RegisterIndependentDocumentUpgrade(const UpgradeKey& key, const UpgradeKey& runsAfter,
                                       const DocumentUpgradeStage2* stages, int numStages);
    ~RegisterIndependentDocumentUpgrade();
    RegisterIndependentDocumentUpgrade(const RegisterIndependentDocumentUpgrade&) = delete;
    RegisterIndependentDocumentUpgrade& operator=(const RegisterIndependentDocumentUpgrade&) = delete;

    const UpgradeKey& getKey() const { return m_key; }
    const std::vector<GUIDvalue>& getPrerequisites() const { return m_prerequisites; }
    const std::vector<DocumentUpgradeStage2>& getStages() const { return m_stages; }

private:
    UpgradeKey m_key;
    std::vector<GUIDvalue> m_prerequisites;
    std::vector<DocumentUpgradeStage2> m_stages;
};

class DocumentUpgradeHandle {
public:
    DocumentUpgradeHandle(const char* name, ReleaseVersion::Enum release, const GUIDvalue& guid,
                          DocUpgrades::RunOn::Enum runOn);

    AString getName() const { return AString(m_name); }
    ReleaseVersion::Enum getRelease() const { return m_release; }
    const GUIDvalue& getGuid() const { return m_guid; }
    DocUpgrades::RunOn::Enum getRunOn() const { return m_runOn; }

private:
    const char* m_name;
    ReleaseVersion::Enum m_release;
    GUIDvalue m_guid;
    DocUpgrades::RunOn::Enum m_runOn;
};

class RegisterDagDocumentUpgrade {
public:
    // Appends the names of the upgrades that must run first.
    using PrerequisiteFunction = void (*)(Arr<AString>& names);

    RegisterDagDocumentUpgrade(const DocumentUpgradeHandle& handle, PrerequisiteFunction prerequisites,
                               const DocumentUpgradeStage2& stage);
    ~RegisterDagDocumentUpgrade();
    RegisterDagDocumentUpgrade(const RegisterDagDocumentUpgrade&) = delete;
    RegisterDagDocumentUpgrade& operator=(const RegisterDagDocumentUpgrade&) = delete;

    const DocumentUpgradeHandle& getHandle() const { return m_handle; }
    Arr<AString> getPrerequisites() const;
    const DocumentUpgradeStage2& getStage() const { return m_stage; }

private:
    DocumentUpgradeHandle m_handle;
    PrerequisiteFunction m_prerequisites;
    DocumentUpgradeStage2 m_stage;
};

// --- Short forms: each object holds its upgrader or keeper, its filter and its registration.

// An upgrade by number with one stage. Without a class only the document operations run.
template <class Upgrader, class ElementClass = void, int iterationOptions = 0>
class RegisterNumberedUpgrade {
public:
    explicit RegisterNumberedUpgrade(int documentNumber, int subNumber = 0)
        : m_stage{&m_upgrader, iterationOptions, &m_test}, m_registration(documentNumber, subNumber, &m_stage, 1) {}

private:
    Upgrader m_upgrader;
    RestrictedElemIterTest<ElementClass, iterationOptions, 1> m_test;
    DocumentUpgradeStage m_stage;
    RegisterDocumentUpgrade m_registration;
};

template <class Upgrader>
class RegisterNumberedUpgrade<Upgrader, void, 0> {
public:
    explicit RegisterNumberedUpgrade(int documentNumber, int subNumber = 0)
        : m_stage{&m_upgrader, 0, nullptr}, m_registration(documentNumber, subNumber, &m_stage, 1) {}

private:
    Upgrader m_upgrader;
    DocumentUpgradeStage m_stage;
    RegisterDocumentUpgrade m_registration;
};

// A named upgrade whose upgrader works on whole documents.
template <class Upgrader>
class RegisterNamedUpgrade {
public:
    RegisterNamedUpgrade(const char* name, ReleaseVersion::Enum release, const char* guid,
                         DocUpgrades::RunOn::Enum runOn = DocUpgrades::RunOn::Default,
                         RegisterDagDocumentUpgrade::PrerequisiteFunction prerequisites = nullptr)
        : m_keeper(DocumentUpgradeKeeper::makeUpgrader<Upgrader>),
          m_registration(DocumentUpgradeHandle(name, release, GUIDvalue(guid), runOn), prerequisites,
                         DocumentUpgradeStage2{&m_keeper, 0, nullptr}) {}

    DocumentUpgradeKeeper& getKeeper() const { return m_keeper; }

private:
    mutable DocumentUpgradeKeeper m_keeper;
    RegisterDagDocumentUpgrade m_registration;
};
