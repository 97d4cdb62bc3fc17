// The table of a class's stored fields. Saving, loading, copying, undo and the remapping of ids all use it, so each
// member is listed here and nowhere else:
//
//     A_FIELDS(Door, 3,                                 // data version: raise it when the fields change meaning
//              A_F(m_width), A_F(m_hostId),             // in the order of the stored text
//              A_F_OPT(m_panel, 1, 0, 0),               // never null: a stored null keeps what the constructor made
//              A_UPGRADER(2, widthFromFrame),           // void f(Door&, const ClassUpgradeContext&): data below 2
//              A_RETIRED(OldDoor, m_frame, takeFrame),  // void f(Door&, Frame&, const ClassUpgradeContext&)
//              A_OBSOLETE("m_swing"))                   // no longer a member: read and dropped
//
// A_F accepts bool, integers, enumerations, double, AString, ids, XYZ, Trf, boxes, registered classes by value, Owner,
// OwnerArr, Arr, the kvo containers, std::pair, fixed arrays and SharedConst, nested in any way. A plain pointer refers
// to the nearest enclosing object of its class, or to the document; it is restored after reading and copying.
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

// The flags of an entry. Only the first has an effect; the others are kept for observers of field properties.
struct ADDEntryOptions_ {
    bool neverNull = false;
    bool second = false;
    bool third = false;
};

struct ADDEntry {
    const char* name = nullptr;
    std::string_view key;  // the name as it appears in stored text, with quotes and colon
    std::ptrdiff_t offset = 0;
    const FieldType* type = nullptr;
    ADDEntryOptions_ options = {};
};

// Upgrades objects that were stored with a lower data version than its own.
struct ADDUpgrader {
    int version;
    void (*upgrade)(void* object, const ClassUpgradeContext& context);
};

// A field that no longer exists as a member. It is read into a holder, then converted into its replacement.
struct ADetached {
    struct Holder {
        void* (*create)();
        void (*destroy)(void*);
    };
    const char* name;
    std::ptrdiff_t offset;  // within the holder
    const FieldType* type;
    const Holder* holder;
    void (*convert)(void* object, void* value, const ClassUpgradeContext& context);
};

// A removed field whose stored value is ignored.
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
    // For a class whose table is written by hand: `count` entries, followed by one without a name.
    ADDTable(std::size_t alignment, const ADDEntry* entries, int count, int version,
             const std::vector<ADetached>& detached = {}, const std::vector<ADDUpgrader>& upgraders = {});
    ~ADDTable();
    ADDTable(const ADDTable&) = delete;

    int getVersion() const { return m_version; }
    const std::vector<ADDEntry>& getEntries() const { return m_entries; }
    const std::vector<ADDUpgrader>& getUpgraders() const { return m_upgraders; }  // ascending by version
    const std::vector<ADetached>& getDetached() const { return m_detached; }
    const std::vector<ADDObsolete>& getObsolete() const { return m_obsolete; }
    // Entries that contain objects or outward pointers.
    const std::vector<const ADDEntry*>& getEntriesToSettle() const { return m_toSettle; }
    // Entries of the given type, or that may contain values of it; all entries for null.
    const std::vector<const ADDEntry*>& getEntriesHolding(const FieldType* type) const;

private:
    void prepare();
    // Cached results. Other threads may be reading the list while it grows, so existing nodes must never change.
    struct Holding {
        const FieldType* type;
        unsigned generation;  // of the registered classes; types disappear when their module is unloaded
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

// A new object of the same class with the same stored fields; all other members are as set by the default constructor.
// Null for null and for abstract classes.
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
// Swaps the stored fields of two objects of the same class. Their addresses and other members don't change.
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
