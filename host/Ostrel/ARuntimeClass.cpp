/*
 * Keeps the registry of classes by name and answers questions about their ancestry and fields.
 * Static ARuntimeClassInit objects add a class when constructed and remove it when destroyed; both
 * raise the generation, by which caches such as that of ADDTable notice the change. Depth, lineage
 * and field table are worked out on first request without the registry's lock.
 */
#include "Ostrel/ARuntimeClass.h"

#include "Ostrel/ADumpContext.h"
#include "Ostrel/DllStatics.h"

#include <cstring>
#include <mutex>
#include <new>
#include <unordered_map>

namespace {
// Created on first use and never destroyed, because modules can register and remove classes at any time.
struct Registry {
    std::mutex mutex;
    // The keys only view the names, so the characters must outlive the entry.
    std::unordered_map<std::string_view, const ARuntimeClass*> byName;
    std::atomic<unsigned> generation = 0;

    static Registry& get() {
        static Registry& registry = *new Registry;
        return registry;
    }
};
}  // namespace

// As constinit, the record is ready before any dynamic initialization, whatever the order of the
// source files.
constinit const ARuntimeClass AObject::_runtimeClass("AObject", nullptr, sizeof(AObject), alignof(AObject),
                                                     typeid(AObject), nullptr, nullptr, nullptr, nullptr);
const ARuntimeClassInit AObject::_init(&AObject::_runtimeClass);

const ARuntimeClass* AObject::getRuntimeClass_() const { return &_runtimeClass; }
bool AObject::isKindOf(const ARuntimeClass* kind) const { return getRuntimeClass_()->isDerivedFrom(kind); }
const char* AObject::getClassName() const { return getRuntimeClass_()->getName(); }
void AObject::dump(ADumpContext& out) const { out.printf("%s\n", getRuntimeClass()->getName()); }

// The root has depth 1, and 0 means not yet computed. A class two levels below AObject gets 3, and
// m_lineage holds AObject, its base and itself at 0, 1 and 2.
int ARuntimeClass::depth() const {
    int depth = m_depth.load(std::memory_order_acquire);
    if (depth)
        return depth;
    const ARuntimeClass* base = getBaseClass();
    depth = base ? base->depth() + 1 : 1;
    // For this class the local value is used: m_depth is still 0, so calling depth() again would
    // never end.
    for (const ARuntimeClass* level = this; level; level = level->getBaseClass())
        if (int at = level == this ? depth : level->depth(); at <= kLineageLength)
            m_lineage[at - 1].store(level, std::memory_order_relaxed);
    // Stored last, so a thread that reads a depth other than 0 also sees the lineage.
    m_depth.store(depth, std::memory_order_release);
    return depth;
}

bool ARuntimeClass::findBase(const ARuntimeClass* base) const {
    // A class can't derive from one that is deeper than itself.
    if (!base || base->depth() > depth())
        return false;
    return this == base || (getBaseClass() && getBaseClass()->isDerivedFrom(base));
}

const ADDTable* ARuntimeClass::getFields() const {
    const ADDTable* table = m_table.load(std::memory_order_acquire);
    if (!table && m_fields) {
        table = m_fields();
        m_table.store(table, std::memory_order_release);
    }
    return table;
}

const ARuntimeClass* ARuntimeClass::findClassByPersistentName(std::string_view name) {
    Registry& registry = Registry::get();
    const std::lock_guard lock(registry.mutex);
    const auto found = registry.byName.find(name);
    return found == registry.byName.end() ? nullptr : found->second;
}

std::vector<const ARuntimeClass*> ARuntimeClass::getAllClasses() {
    Registry& registry = Registry::get();
    const std::lock_guard lock(registry.mutex);
    std::vector<const ARuntimeClass*> classes;
    // A class with a different persistent name is in the map twice; only the entry under its own
    // name counts.
    for (const auto& [name, itsClass] : registry.byName)
        if (name == itsClass->getName())
            classes.push_back(itsClass);
    return classes;
}

unsigned ARuntimeClass::getGeneration() { return Registry::get().generation; }

ARuntimeClassInit::ARuntimeClassInit(const ARuntimeClass* record) : m_record(record) {
    Registry& registry = Registry::get();
    const std::lock_guard lock(registry.mutex);
    ++registry.generation;
    // If both names are equal, the second emplace finds the same record, which is no conflict.
    for (const char* name : {record->getName(), record->getPersistentName()})
        if (registry.byName.emplace(name, record).first->second != record)
            refuseRegistration(std::string("There is another class ") + name + '.');
}

// The lambda sets the names before the other constructor reads them.
ARuntimeClassInit::ARuntimeClassInit(ARuntimeClass* record, const char* name, const char* persistentName, const void*)
    : ARuntimeClassInit([&] {
          record->m_name = name;
          record->m_persistentName = persistentName;
          return record;
      }()) {}

ARuntimeClassInit::~ARuntimeClassInit() {
    Registry& registry = Registry::get();
    const std::lock_guard lock(registry.mutex);
    ++registry.generation;
    // Compares records, not names, so a name that belongs to another class stays registered.
    std::erase_if(registry.byName, [this](const auto& entry) { return entry.second == m_record; });
}

ARuntimeClassMemberInit::ARuntimeClassMemberInit(ARuntimeClass* record, const char* name, std::size_t size, int,
                                                 ARuntimeClass::Create create, ARuntimeClass::Base base,
                                                 ARuntimeClass::Destroy destroy, const ADDTable* fields, bool, bool) {
    record->m_name = name;
    record->m_size = size;
    record->m_create = create;
    record->m_base = base;
    record->m_destroy = destroy;
    // With a table set here, getFields doesn't call m_fields.
    record->m_table = fields;
}

void* operator new(std::size_t size, FilledStorage) {
    void* storage = ::operator new(size);
    // Gives members that a constructor leaves unset a repeatable content.
    return std::memset(storage, 0xCD, size);
}
// Called by the language only if a constructor throws in a new expression with FilledStorage;
// otherwise the storage would leak.
void operator delete(void* storage, FilledStorage) noexcept { ::operator delete(storage); }
