// Upgrades documents from older releases. An upgrade is a single declaration with a function:
//
//     static const Upgrade kRigidLinks("UpgradeRigidLinks", 1166, [](FamilyInstance& instance) { ... });
//     static const Upgrade kDeviant("DeleteDeviantSlaveFamSyms", ReleaseVersion::Release7,
//                                    "8c1b8b2b-3e5d-4809-a0f7-6f26e6bd17db", [](ADocument& doc) { ... });
//
// The parameter determines what is visited: every element of that class and its derived classes, or every document,
// starting with the project. Upgrades must pre-touch what they write: if one throws, its changes to that element or
// document are undone and the rest continue. Upgrades don't regenerate; this happens after the last one.
//
// Document numbers end at 2660. A numbered upgrade runs on all documents with a lower number, a named one on all whose
// file doesn't list its GUID. For new changes, use a data version of the class, or a named upgrade with a release above
// 10.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/Element.h"

#include <functional>
#include <memory>
#include <type_traits>
#include <typeindex>

struct ReleaseVersion {
    enum Enum : int { Release4 = 4, Release5, Release6, Release7, Release8, Release9, Release10, Release11 };
};

// Upgrades with the same document number run in the order of their sub-numbers.
struct UpgradeNumber {
    UpgradeNumber(int documentNumber, int subNumber = 0) : document(documentNumber), sub(subNumber) {}
    int document;
    int sub;
};

// Invalid GUIDs don't compile.
struct UpgradeGuid {
    consteval UpgradeGuid(const char* text) : value(text) {}
    GUIDvalue value;
};

class Upgrade {
public:
    // Numbered upgrade. All of these run on one document before the next document is processed.
    template <class Work>
    Upgrade(const char* name, UpgradeNumber number, Work work) : m_name(name), m_number(number) {
        visit(std::move(work));
        enter();
    }
    // Named upgrade. Each runs on all documents before the next upgrade starts. `runsAfter` names another one that must
    // run first.
    template <class Work>
    Upgrade(const char* name, ReleaseVersion::Enum release, UpgradeGuid guid, Work work,
            const char* runsAfter = nullptr)
        : m_name(name), m_release(release), m_guid(guid.value), m_runsAfter(runsAfter) {
        visit(std::move(work));
        enter();
    }
    ~Upgrade();
    Upgrade(const Upgrade&) = delete;
    Upgrade& operator=(const Upgrade&) = delete;

    const char* getName() const { return m_name; }
    bool isNamed() const { return m_guid.isValid(); }
    const UpgradeNumber& getNumber() const { return m_number; }
    ReleaseVersion::Enum getRelease() const { return m_release; }
    const GUIDvalue& getGuid() const { return m_guid; }
    const char* getPrerequisite() const { return m_runsAfter; }  // null if there is none

    // The class of the visited elements; null if the upgrade works on documents.
    const ARuntimeClass* getVisitedClass() const { return m_class; }
    void exec(ADocument& doc) const { m_documentWork(doc); }
    void exec(Element& element) const { m_elementWork(element); }

private:
    template <class Work>
    struct Argument : Argument<decltype(&Work::operator())> {};
    template <class T>
    struct Argument<void (*)(T&)> {
        using Type = T;
    };
    template <class Work, class T>
    struct Argument<void (Work::*)(T&) const> {
        using Type = T;
    };

    void enter();
    template <class Work>
    void visit(Work work) {
        using Visited = typename Argument<Work>::Type;
        if constexpr (std::is_same_v<Visited, ADocument>) {
            m_documentWork = std::move(work);
        } else {
            m_class = Visited::s_GetARunTimeClass();
            m_elementWork = [work = std::move(work)](Element& element) { work(static_cast<Visited&>(element)); };
        }
    }

    const char* m_name;
    UpgradeNumber m_number = 0;
    ReleaseVersion::Enum m_release = ReleaseVersion::Release4;
    GUIDvalue m_guid;  // invalid for numbered upgrades
    const char* m_runsAfter = nullptr;
    const ARuntimeClass* m_class = nullptr;
    std::function<void(ADocument&)> m_documentWork;
    std::function<void(Element&)> m_elementWork;
};

// Messages about what upgrades have done. Changed and deleted elements are detected without them.
struct UpgradeRemarks {
    kvo::Set<AString> texts;
};

// The number the document was stored with.
struct StoredDocumentNumber {
    int value = 0;
};

// Data that reading leaves for later upgrades, such as values of removed fields. It belongs to the document and is
// discarded when the document is open. Use a separate struct for each kind.
template <class T>
T& getUpgradeNotes(const ADocument* doc) {
    std::shared_ptr<void>& notes = doc->getFileState()->upgradeNotes[typeid(T)];
    if (!notes)
        notes = std::make_shared<T>();
    return *static_cast<T*>(notes.get());
}
