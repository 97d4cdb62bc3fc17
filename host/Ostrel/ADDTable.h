// The table of a class's stored fields. Saving, loading, copying, undo and the remapping of ids all follow it, so a
// member is named here once and nowhere else:
//
//     A_FIELDS(Door, 3,                                 // data version: raise it when the fields change meaning
//              A_F(m_width), A_F(m_hostId),             // in the order of the stored text
//              A_F_OPT(m_panel, 1, 0, 0),               // never null: a stored null keeps what the constructor made
//              A_UPGRADER(2, widthFromFrame),           // void f(Door&, const ClassUpgradeContext&): data below 2
//              A_RETIRED(OldDoor, m_frame, takeFrame),  // void f(Door&, Frame&, const ClassUpgradeContext&)
//              A_OBSOLETE("m_swing"))                   // no longer a member: read and dropped
//
// A_F takes bool, integers, enumerations, double, AString, the ids, XYZ, Trf, boxes, registered classes by value,
// Owner, OwnerArr, Arr, the kvo containers, std::pair, fixed arrays and SharedConst, in any nesting. A plain pointer
// means the nearest enclosing object of its class, or the document; it is set again after reading and copying.
#pragma once

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/FieldTypes.h"

#include <atomic>
#include <bit>
#include <initializer_list>
#include <memory>
#include <string_view>
#include <vector>

class ClassUpgradeContext;

// Three flags of an entry. The first: never null. The others are kept for their readers and change nothing here.
struct ADDEntryOptions_ {
    bool neverNull = false;
    bool second = false;
    bool third = false;
};

struct ADDEntry {
    const char* name = nullptr;
    std::string_view key;  // the name as it is written in stored text, with quotes and colon
    std::ptrdiff_t offset = 0;
    const FieldType* type = nullptr;
    ADDEntryOptions_ options = {};
};

// Brings objects stored with a data version below its own up to it.
struct ADDUpgrader {
    int version;
    void (*upgrade)(void* object, const ClassUpgradeContext& context);
};

// A field that is no longer a member: it is read into a holder, and then converted into what replaced it.
struct ADetached {
    struct Holder {
        void* (*create)();
        void (*destroy)(void*);
    };
    const char* name;
    std::ptrdiff_t offset;  // in the holder
    const FieldType* type;
    const Holder* holder;
    void (*convert)(void* object, void* value, const ClassUpgradeContext& context);
};

// The name of a withdrawn field whose stored value is dropped.
struct ADDObsolete {
    const char* name;
};

class ADDTable {
public:
    // One item of the list in A_FIELDS.
    struct Item {
        Item(const ADDEntry& item) : entry(&item) {}
        Item(const ADDUpgrader& item) : upgrader(&item) {}
        Item(const ADetached& item) : detached(&item) {}
        Item(const ADDObsolete& item) : obsolete(&item) {}
        const ADDEntry* entry = nullptr;
        const ADDUpgrader* upgrader = nullptr;
        const ADetached* detached = nullptr;
        const ADDObsolete* obsolete = nullptr;
    };
    static constexpr int kMaxEntries = 256;
    ADDTable(int version, std::initializer_list<Item> items);
    // Of a class that is written out by hand, with as many entries and then a last one without a name.
    ADDTable(std::size_t alignment, const ADDEntry* entries, int count, int version,
             const std::vector<ADetached>& detached = {}, const std::vector<ADDUpgrader>& upgraders = {});
    ~ADDTable();
    ADDTable(const ADDTable&) = delete;

    int getVersion() const { return m_version; }
    const std::vector<ADDEntry>& getEntries() const { return m_entries; }
    const std::vector<ADDUpgrader>& getUpgraders() const { return m_upgraders; }  // ascending by version
    const std::vector<ADetached>& getDetached() const { return m_detached; }
    const std::vector<ADDObsolete>& getObsolete() const { return m_obsolete; }
    // The entries with objects or outward pointers inside.
    const std::vector<const ADDEntry*>& getEntriesToSettle() const { return m_toSettle; }
    // The entries that are of a type or may have values of it inside; all for null.
    const std::vector<const ADDEntry*>& getEntriesHolding(const FieldType* type) const;

private:
    void prepare();
    // Answers that were found before. Threads read the list while others lead it on, so nothing in it changes.
    struct Holding {
        const FieldType* type;
        unsigned generation;  // of the registered classes: types may leave with their module
        std::vector<const ADDEntry*> entries;
        const Holding* next;
    };
    const Holding* findHolding(const FieldType* type, unsigned generation) const;
    int m_version;
    std::vector<ADDEntry> m_entries;
    std::vector<ADDUpgrader> m_upgraders;
    std::vector<ADetached> m_detached;
    std::vector<ADDObsolete> m_obsolete;
    std::vector<const ADDEntry*> m_toSettle;
    mutable std::atomic<const Holding*> m_holding = nullptr;
};

// A new object of the same class with the same stored fields; its other members are as the default constructor made
// them. Null for null and for abstract classes.
template <class T>
Owner<T> copyObject(const T* object) {
    return Owner<T>(object ? static_cast<T*>(ADDImpl::copyOf(*object)) : nullptr);
}
template <class T>
requires std::is_base_of_v<AObject, T> Owner<T> copyObject(const T& object) { return copyObject(&object); }
template <class T>
Owner<T> copyObject(const Owner<T>& object) {
    return copyObject(object.get());
}
// Exchanges the stored fields of two objects of one class. Both keep their addresses and other members.
void swapFields(AObject& a, AObject& b);

namespace ADDImpl {
template <class Self, class T, class Owner>
ADDEntry entry(const char* name, std::string_view key, T Owner::*member, ADDEntryOptions_ options = {}) {
    static_assert(std::is_same_v<Self, Owner>, "the member belongs to a base, whose own table lists it");
    return {name, key, std::bit_cast<std::ptrdiff_t>(member), &fieldTypeOf<T>(), options};
}
template <class T>
constexpr ADetached::Holder holder = {[]() -> void* { return new T(); },
                                      [](void* object) { delete static_cast<T*>(object); }};
template <class T, class Owner>
ADetached detached(const char* name, T Owner::*member, void (*convert)(void*, void*, const ClassUpgradeContext&)) {
    return {name, std::bit_cast<std::ptrdiff_t>(member), &fieldTypeOf<T>(), &holder<Owner>, convert};
}
}  // namespace ADDImpl

#define A_FIELDS(X, version, ...)                            \
    const ADDTable* X::_DataDict_is_made_by_A_FIELDS() {     \
        static const ADDTable table(version, {__VA_ARGS__}); \
        return &table;                                       \
    }
#define A_F(member) ADDImpl::entry<AClassSelf>(#member, "\"" #member "\":", &AClassSelf::member)
#define A_F_OPT(member, neverNull, second, third)                                \
    ADDImpl::entry<AClassSelf>(#member, "\"" #member "\":", &AClassSelf::member, \
                               ADDEntryOptions_{neverNull, second, third})
#define A_UPGRADER(version, function)                                   \
    ADDUpgrader {                                                       \
        version, [](void* object, const ClassUpgradeContext& context) { \
            function(*static_cast<AClassSelf*>(object), context);       \
        }                                                               \
    }
#define A_RETIRED(Holder, member, function)                                                                         \
    ADDImpl::detached(#member, &Holder::member, [](void* object, void* value, const ClassUpgradeContext& context) { \
        function(*static_cast<AClassSelf*>(object), *static_cast<decltype(Holder::member)*>(value), context);       \
    })
#define A_OBSOLETE(name) \
    ADDObsolete { name }
