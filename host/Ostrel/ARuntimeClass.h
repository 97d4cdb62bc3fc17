// The run-time description of a class: its names, size, base, stored fields, and how to create and destroy objects.
// Each class has exactly one, defined with A_CLASS_DEF in one source file:
//
//     A_CLASS_DEF(Door, Insert, A_CREATE)             can be made by name and stored; has A_FIELDS (see ADDTable.h)
//     A_CLASS_DEF(Insert, Element, A_ABSTRACT)        only its subclasses have objects, but it has A_FIELDS
//     A_CLASS_DEF(DoorFilter, Filter, A_KIND_ONLY)    no A_FIELDS: known to isKindOf, never stored or made by name
//     A_CLASS_DEF(Door, Insert, A_CREATE, A_STORED_AS("OldDoor"))    stored objects carry another name
//
// Descriptions are constant-initialised, so static initialisers can use them. They remain valid until their library is
// unloaded.
#pragma once

#include "Ostrel/AObject.h"

#include <atomic>
#include <cstddef>
#include <memory>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <vector>

class ARuntimeClass {
public:
    using Create = void* (*)();
    using Destroy = void (*)(void*);
    using Base = const ARuntimeClass* (*)();
    using Fields = const ADDTable* (*)();

    constexpr ARuntimeClass() = default;
    constexpr ARuntimeClass(const char* name, const char* persistentName, std::size_t size, std::size_t alignment,
                            const std::type_info& type, Base base, Create create, Destroy destroy, Fields fields)
        : m_name(name),
          m_persistentName(persistentName),
          m_size(size),
          m_alignment(alignment),
          m_type(&type),
          m_create(create),
          m_base(base),
          m_destroy(destroy),
          m_fields(fields) {}
    ARuntimeClass(const ARuntimeClass&) = delete;

    const char* getName() const { return m_name; }
    const char* GetDebugName() const { return m_name; }
    // The class name in stored objects.
    const char* getPersistentName() const { return m_persistentName ? m_persistentName : m_name; }
    std::size_t getSize() const { return m_size; }
    std::size_t getAlignment() const { return m_alignment; }  // 0 for descriptions written by hand
    const ARuntimeClass* getBaseClass() const { return m_base ? m_base() : nullptr; }
    // Every class counts as derived from itself. Kind tests are called millions of times, so after the first one of
    // each class, this is a single lookup.
    bool isDerivedFrom(const ARuntimeClass* base) const {
        const int at = base ? base->m_depth.load(std::memory_order_acquire) : 0;
        if (at && at <= kLineageLength && m_depth.load(std::memory_order_acquire))
            return m_lineage[at - 1].load(std::memory_order_relaxed) == base;
        return findBase(base);
    }
    bool isObject() const { return isDerivedFrom(AObject::s_GetARunTimeClass()); }  // otherwise it is a value class
    // Null for descriptions written by hand.
    const std::type_info* getType() const { return m_type; }
    // Null if the class has no stored fields of its own.
    const ADDTable* getFields() const;

    bool canCreate() const { return m_create; }
    // A default-constructed object in memory filled with 0xCD; null if the class can't be instantiated.
    void* createObject() const { return m_create ? m_create() : nullptr; }
    void destroyObject(void* object) const {
        if (object && m_destroy)
            m_destroy(object);
    }

    // Accepts the stored or the run-time name. Null if there is no such class.
    static const ARuntimeClass* findClassByPersistentName(std::string_view name);
    static std::vector<const ARuntimeClass*> getAllClasses();
    // Changes whenever classes are registered or removed.
    static unsigned getGeneration();

private:
    friend class ARuntimeClassInit;
    friend class ARuntimeClassMemberInit;
    static constexpr int kLineageLength = 16;
    int depth() const;
    bool findBase(const ARuntimeClass* base) const;

    const char* m_name = nullptr;
    const char* m_persistentName = nullptr;
    std::size_t m_size = 0;
    std::size_t m_alignment = 0;
    const std::type_info* m_type = nullptr;
    Create m_create = nullptr;
    Base m_base = nullptr;
    Destroy m_destroy = nullptr;
    Fields m_fields = nullptr;
    mutable std::atomic<const ADDTable*> m_table = nullptr;
    // The bases from the root down to the class itself, filled on first use.
    mutable std::atomic<int> m_depth = 0;
    mutable std::atomic<const ARuntimeClass*> m_lineage[kLineageLength] = {};
};

// Owns an object created by its class until it is released.
struct DestroyObject {
    const ARuntimeClass* itsClass;
    void operator()(void* object) const { itsClass->destroyObject(object); }
};
using NewObject = std::unique_ptr<void, DestroyObject>;

// Registers a class under its names for the lifetime of this object.
class ARuntimeClassInit {
public:
    explicit ARuntimeClassInit(const ARuntimeClass* record);
    // Assigns names to a description written by hand. The schema is ignored.
    ARuntimeClassInit(ARuntimeClass* record, const char* name, const char* persistentName, const void* schema);
    ~ARuntimeClassInit();
    ARuntimeClassInit(const ARuntimeClassInit&) = delete;

private:
    const ARuntimeClass* m_record;
};

// Fills a description written by hand.
class ARuntimeClassMemberInit {
public:
    ARuntimeClassMemberInit(ARuntimeClass* record, const char* name, std::size_t size, int,
                            ARuntimeClass::Create create, ARuntimeClass::Base base, ARuntimeClass::Destroy destroy,
                            const ADDTable* fields, bool, bool);
};

// Makes `new` return memory filled with 0xCD, so that members not set by a constructor are easy to recognise.
struct FilledStorage {};
void* operator new(std::size_t size, FilledStorage);
void operator delete(void* storage, FilledStorage) noexcept;

#define A_CLASS_DEF(X, BaseClass, Kind, ...)                                                    \
    const ARuntimeClass* X::getRuntimeClass_() const { return &_runtimeClass; }                 \
    A_RECORD_DEF_(X, BaseClass, Kind __VA_OPT__(, ) __VA_ARGS__)                                \
    const ARuntimeClass* X::getBaseClass() {                                                    \
        static_assert(std::is_base_of_v<BaseClass, X>, #X " does not derive from " #BaseClass); \
        static_assert(std::is_same_v<BaseClass::AClassSelf, BaseClass>,                         \
                      #BaseClass " is no registered class: it lacks A_CLASS");                  \
        return BaseClass::s_GetARunTimeClass();                                                 \
    }

// For classes declared with A_RECORD.
#define A_RECORD_DEF(X)           \
    A_RECORD_DEF_(X, X, A_CREATE) \
    const ARuntimeClass* X::getBaseClass() { return nullptr; }

#define A_STORED_AS(name) name

#define A_RECORD_DEF_(X, BaseClass, Kind, ...)                                                                 \
    static_assert(std::is_same_v<X::AClassSelf, X>, #X " lacks A_CLASS");                                      \
    Kind(X) constinit const ARuntimeClass X::_runtimeClass(#X, A_FIRST_(__VA_ARGS__ __VA_OPT__(, ) nullptr),   \
                                                           sizeof(X), alignof(X), typeid(X), &X::getBaseClass, \
                                                           Kind##_POINTERS_(X));                               \
    const ARuntimeClassInit X::_init(&X::_runtimeClass);
#define A_FIRST_(...) A_FIRST_OF_(__VA_ARGS__, 0)
#define A_FIRST_OF_(first, ...) first

#define A_CREATE(X)                                                    \
    void* X::createObject() {                                          \
        static_assert(alignof(X) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__); \
        return new (FilledStorage()) X;                                \
    }                                                                  \
    void X::destroyObject(void* object) { delete static_cast<X*>(object); }
#define A_CREATE_POINTERS_(X) &X::createObject, &X::destroyObject, &X::_DataDict_is_made_by_A_FIELDS

#define A_ABSTRACT(X)
#define A_ABSTRACT_POINTERS_(X) nullptr, nullptr, &X::_DataDict_is_made_by_A_FIELDS

#define A_KIND_ONLY(X)
#define A_KIND_ONLY_POINTERS_(X) nullptr, nullptr, nullptr
