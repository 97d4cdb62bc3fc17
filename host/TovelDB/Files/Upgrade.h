// Brings documents of older releases up to date. An upgrade is one declaration with one small function:
//
//     static const Upgrade kRigidLinks("UpgradeRigidLinks", 1166, [](FamilyInstance& instance) { ... });
//     static const Upgrade kDeviant("DeleteDeviantSlaveFamSyms", ReleaseVersion::Release7,
//                                    "8c1b8b2b-3e5d-4809-a0f7-6f26e6bd17db", [](ADocument& doc) { ... });
//
// The argument says what is visited: each element of that class and of those derived from it, or each document once,
// the project and then the families' own. An upgrade pre-touches what it writes: when it throws, its work on that
// element or document is taken back, and the others go on. It does not regenerate; what it touches is regenerated after
// the last one.
//
// Documents have numbers up to 2660. An upgrade by number is due in all with a lower one, a named one in all whose file
// does not list its GUID. What changes from now on takes a data version of its class, or a name with a release
// above 10.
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

// Upgrades of one document number run in the order of their sub-numbers.
struct UpgradeNumber {
    UpgradeNumber(int documentNumber, int subNumber = 0) : document(documentNumber), sub(subNumber) {}
    int document;
    int sub;
};

// A text that is no GUID does not compile.
struct UpgradeGuid {
    consteval UpgradeGuid(const char* text) : value(text) {}
    GUIDvalue value;
};

class Upgrade {
public:
    // By number: all that are due run on one document after the other, in the order of their numbers.
    template <class Work>
    Upgrade(const char* name, UpgradeNumber number, Work work) : m_name(name), m_number(number) {
        visit(std::move(work));
        enter();
    }
    // By release: each runs on all documents before the next one begins. The last argument names another one of this
    // kind, which runs first.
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
    const char* getPrerequisite() const { return m_runsAfter; }  // null for none

    // The class of the elements that it visits; null when it works on documents.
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
    GUIDvalue m_guid;  // invalid for one by number
    const char* m_runsAfter = nullptr;
    const ARuntimeClass* m_class = nullptr;
    std::function<void(ADocument&)> m_documentWork;
    std::function<void(Element&)> m_elementWork;
};

// The messages about its upgrades. Which elements were changed or deleted is found without it.
struct UpgradeRemarks {
    kvo::Set<AString> texts;
};

// The number with which the document was stored.
struct StoredDocumentNumber {
    int value = 0;
};

// What the reading of a document leaves to a later upgrade, such as the values of fields that are gone. It belongs to
// that document, and lasts until the document is open. Each kind of note is a struct of its own.
template <class T>
T& getUpgradeNotes(const ADocument* doc) {
    std::shared_ptr<void>& notes = doc->getFileState()->upgradeNotes[typeid(T)];
    if (!notes)
        notes = std::make_shared<T>();
    return *static_cast<T*>(notes.get());
}
