// Finds the FieldType of a C++ type. The templates here only provide access to the content of containers; the actual
// work is in FieldTypes.cpp, once per kind of container.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/FieldType.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"

#include <type_traits>
#include <utility>
#include <vector>

class AString;
class ElementId;
struct ElementIdIntPair;
class Envelope;
class ForeignElemRef;
class GUIDvalue;
class HostOrLinkElementId;
class Outline;
class Trf;
struct UV;
struct XYZ;

// To be specialised for a value class that stores itself:
//     template <> struct FieldSerialiser<Profile> {
//         static void write(const Profile& value, ObjectWriter& out);
//         static void read(Profile& value, ObjectReader& in);
//         static bool visit(Profile& value, FieldVisit& visit);      // offers its ids: visit.value(id)
//     };
template <class T>
struct FieldSerialiser;

template <class T>
const FieldType& fieldTypeOf();

namespace ADDImpl {

using TypeGetter = const FieldType& (*)();
using ClassGetter = const ARuntimeClass* (*)();

template <class T>
void assign(void* to, const void* from) {
    *static_cast<T*>(to) = *static_cast<const T*>(from);
}
using Assign = void (*)(void* to, const void* from);
template <class T, bool IsPlain>
constexpr Assign assignIf() {  // null if parts must be copied according to their type
    if constexpr (IsPlain)
        return assign<T>;
    else
        return nullptr;
}
template <class T>
void exchange(void* a, void* b) {
    using std::swap;
    swap(*static_cast<T*>(a), *static_cast<T*>(b));
}
template <class T>
T& as(void* value) {
    return *static_cast<T*>(value);
}
template <class T>
const T& as(const void* value) {
    return *static_cast<const T*>(value);
}

// ---- Simple values --------------------------------------------------------------------------------------------------
template <class T>
const FieldType&
valueField();  // defined in FieldTypes_Values.cpp for bool, double, AString, ids, points, transforms and boxes
const FieldType& integerField(std::size_t size, bool isSigned);

// ---- Objects --------------------------------------------------------------------------------------------------------
// A registered class by value.
class ObjectField final : public FieldType {
public:
    constexpr ObjectField(ClassGetter itsClass, std::size_t size, std::size_t alignment)
        : FieldType({}), m_class(itsClass), m_size(size), m_alignment(alignment) {}
    const ARuntimeClass* getValueClass() const override { return m_class(); }
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override;
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return true; }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType& inner) const override;
    bool verify() const override;

private:
    ClassGetter m_class;
    std::size_t m_size;
    std::size_t m_alignment;
};

// A pointer to a containing object or to the document.
class OutwardField final : public FieldType {
public:
    constexpr explicit OutwardField(ClassGetter itsClass) : FieldType({Object, Outward}), m_class(itsClass) {}
    const ARuntimeClass* getValueClass() const override { return m_class(); }
    void write(const void*, ObjectWriter&) const override {}
    void read(void*, ObjectReader&) const override {}
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void*, void*) const override {}
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return true; }

private:
    void warnOfMissing(const Enclosing& around) const;
    ClassGetter m_class;
};

// Access to a holder of a single object: an Owner or a SharedConst.
struct HolderOps {
    void* (*get)(const void* holder);
    void (*set)(void* holder, void* object);  // takes ownership; null empties the holder
    void (*exchange)(void* a, void* b);
    // Null if each holder has its own object.
    void (*share)(void* to, const void* from);
    bool (*isShared)(const void* holder);
};
template <class T>
constexpr HolderOps ownerOps = {
    [](const void* holder) -> void* { return const_cast<std::remove_const_t<T>*>(as<Owner<T>>(holder).get()); },
    [](void* holder, void* object) { as<Owner<T>>(holder) = Owner<T>(static_cast<T*>(object)); }, exchange<Owner<T>>,
    nullptr, nullptr};
template <class T>
constexpr HolderOps sharedOps = {
    [](const void* holder) -> void* { return const_cast<std::remove_const_t<T>*>(as<SharedConst<T>>(holder).get()); },
    [](void* holder, void* object) { as<SharedConst<T>>(holder) = SharedConst<T>(static_cast<T*>(object)); },
    exchange<SharedConst<T>>, assign<SharedConst<T>>,
    [](const void* holder) { return as<SharedConst<T>>(holder).isShared(); }};

// An object of a registered class or one of its subclasses, or null.
class OwnedObjectField final : public FieldType {
public:
    constexpr OwnedObjectField(const HolderOps& ops, ClassGetter itsClass)
        : FieldType({Object, Owned}), m_ops(ops), m_class(itsClass) {}
    const ARuntimeClass* getValueClass() const override { return m_class(); }
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override { m_ops.exchange(a, b); }
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return !m_ops.share; }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType&) const override { return true; }

private:
    bool isShared(const void* holder) const { return m_ops.isShared && m_ops.isShared(holder); }
    const ARuntimeClass* classOfObject(const void* object) const;
    const HolderOps& m_ops;
    ClassGetter m_class;
};

// Any other owned value, or null.
class OwnedValueField final : public FieldType {
public:
    constexpr OwnedValueField(const HolderOps& ops, void* (*create)(), void (*destroy)(void*), TypeGetter value)
        : FieldType({Object, Owned}), m_ops(ops), m_create(create), m_destroy(destroy), m_value(value) {}
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override { m_ops.exchange(a, b); }
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return !m_ops.share && m_value().needsSettling(); }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType& inner) const override;
    bool verify() const override { return m_value().verify(); }

private:
    bool isShared(const void* holder) const { return m_ops.isShared && m_ops.isShared(holder); }
    void* copyInner(const void* holder, const Enclosing& around) const;
    const HolderOps& m_ops;
    void* (*m_create)();
    void (*m_destroy)(void*);
    TypeGetter m_value;
};

// ---- Collections ----------------------------------------------------------------------------------------------------
struct SequenceOps {
    int (*size)(const void* sequence);
    void* (*at)(const void* sequence, int index);
    void (*resize)(void* sequence, int size);
    void (*exchange)(void* a, void* b);
    void (*assign)(void* to, const void* from);  // null if each element must be copied according to its type
};

class SequenceField final : public FieldType {
public:
    constexpr SequenceField(const SequenceOps& ops, TypeGetter element, DataType data, PointerType pointer)
        : FieldType({data, pointer, Collection}), m_ops(ops), m_element(element) {}
    const ARuntimeClass* getValueClass() const override { return m_element().getValueClass(); }
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override { m_ops.exchange(a, b); }
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return m_element().needsSettling(); }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType& inner) const override;
    bool verify() const override { return m_element().verify(); }

private:
    const SequenceOps& m_ops;
    TypeGetter m_element;
};

// Sets and maps. An entry is a key, or a key and a value.
struct EntryOps {
    // Calls `entry` for each entry in ascending order. The key must not be modified through it.
    void (*forEach)(void* collection, void* context, void (*entry)(void* context, void* key, void* value));
    // Lets the caller fill a new entry. Returns whether its key was new.
    bool (*add)(void* collection, void* context, void (*fill)(void* context, void* key, void* value));
    // Passes a copy of each key to `change`. If any key was changed, the collection is rebuilt.
    bool (*changeKeys)(void* collection, void* context, bool (*change)(void* context, void* key), bool* keysMet);
    void (*clear)(void* collection);
    void (*exchange)(void* a, void* b);
    void (*assign)(void* to, const void* from);  // null if the values must be copied according to their type
};

class EntriesField final : public FieldType {
public:
    constexpr EntriesField(const EntryOps& ops, TypeGetter key, TypeGetter value)
        : FieldType({Object, NoPointer, Collection}), m_ops(ops), m_key(key), m_value(value) {}
    const ARuntimeClass* getValueClass() const override { return m_key().getValueClass(); }
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override { m_ops.exchange(a, b); }
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return m_value && m_value().needsSettling(); }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType& inner) const override;
    bool verify() const override { return m_key().verify() && (!m_value || m_value().verify()); }

private:
    const EntryOps& m_ops;
    TypeGetter m_key;
    TypeGetter m_value;  // null for sets
};

// A fixed number of parts, written as an array: pairs and fixed arrays.
class PartsField final : public FieldType {
public:
    constexpr PartsField(int count, std::size_t stride, TypeGetter part, TypeGetter last, DataType data)
        : FieldType({data, NoPointer, FixedSize}), m_count(count), m_stride(stride), m_part(part), m_last(last) {}
    const ARuntimeClass* getValueClass() const override { return m_part().getValueClass(); }
    void write(const void* value, ObjectWriter& out) const override;
    void read(void* value, ObjectReader& in) const override;
    void copy(void* to, const void* from, const Enclosing& around) const override;
    void swap(void* a, void* b) const override;
    void settle(void* value, const Enclosing& around) const override;
    bool needsSettling() const override { return m_part().needsSettling() || m_last().needsSettling(); }
    bool visitInside(void* value, FieldVisit& visit) const override;
    bool mayHold(const FieldType& inner) const override;
    bool verify() const override { return m_part().verify() && m_last().verify(); }

private:
    const FieldType& part(int index) const { return index + 1 < m_count ? m_part() : m_last(); }
    int m_count;
    std::size_t m_stride;
    TypeGetter m_part;
    TypeGetter m_last;  // for a pair, the type of its second value
};

// ---- Choosing the FieldType of a type ----------------------------------------------------------------------------
template <class T>
concept Registered = requires {
    T::s_GetARunTimeClass();
};
template <class T>
concept StoresItself = requires {
    sizeof(FieldSerialiser<T>);
};

template <class T>
constexpr FieldType::DataType dataTypeOf() {
    if constexpr (std::is_same_v<T, bool>)
        return FieldType::Bool;
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return FieldType::Int;
    else
        return std::is_same_v<T, double> ? FieldType::Double : FieldType::Object;
}
template <class T>
constexpr ClassGetter classOf() {
    static_assert(std::is_same_v<typename T::AClassSelf, T>, "the class of a stored value lacks A_CLASS");
    return [] { return static_cast<const ARuntimeClass*>(T::s_GetARunTimeClass()); };
}

// Simple values are listed explicitly. Other types are recognised by their structure.
template <class T>
constexpr bool isSimpleValue = false;
#define A_SIMPLE_VALUE(T)                   \
    template <>                             \
    constexpr bool isSimpleValue<T> = true; \
    template <>                             \
    const FieldType& valueField<T>();
A_SIMPLE_VALUE(bool)
A_SIMPLE_VALUE(double)
A_SIMPLE_VALUE(AString)
A_SIMPLE_VALUE(ElementId)
A_SIMPLE_VALUE(ElementIdIntPair)
A_SIMPLE_VALUE(ForeignElemRef)
A_SIMPLE_VALUE(HostOrLinkElementId)
A_SIMPLE_VALUE(GUIDvalue)
A_SIMPLE_VALUE(UV)
A_SIMPLE_VALUE(XYZ)
A_SIMPLE_VALUE(Trf)
A_SIMPLE_VALUE(Outline)
A_SIMPLE_VALUE(Envelope)
#undef A_SIMPLE_VALUE

// IsPlain: assignment copies the whole value, as for simple values and collections of them.
template <class T>
struct TypeFor {
    static constexpr bool IsPlain = !Registered<T>;
    static const FieldType& get() {
        if constexpr (isSimpleValue<T>) {
            return valueField<T>();
        } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
            return integerField(sizeof(T), isSigned());
        } else if constexpr (StoresItself<T>) {
            return kSelf;
        } else {
            static_assert(Registered<T>, "a value of this type cannot be stored: it is no registered class");
            static constexpr ObjectField type(classOf<T>(), sizeof(T), alignof(T));
            return type;
        }
    }

private:
    static constexpr bool isSigned() {
        if constexpr (std::is_enum_v<T>)
            return std::is_signed_v<std::underlying_type_t<T>>;
        else
            return std::is_signed_v<T>;
    }
    struct SelfField final : FieldType {
        constexpr SelfField() : FieldType({}) {}
        void write(const void* value, ObjectWriter& out) const override {
            FieldSerialiser<T>::write(as<T>(value), out);
        }
        void read(void* value, ObjectReader& in) const override { FieldSerialiser<T>::read(as<T>(value), in); }
        void copy(void* to, const void* from, const Enclosing&) const override { assign<T>(to, from); }
        void swap(void* a, void* b) const override { exchange<T>(a, b); }
        bool visitInside(void* value, FieldVisit& visit) const override {
            return FieldSerialiser<T>::visit(as<T>(value), visit);
        }
        bool mayHold(const FieldType&) const override { return true; }
    };
    static constexpr SelfField kSelf{};
};

template <class T>
struct TypeFor<T*> {
    static constexpr bool IsPlain = false;
    static const FieldType& get() {
        static_assert(Registered<T>, "a stored pointer means an enclosing object, whose class must be registered");
        static constexpr OutwardField type(classOf<std::remove_const_t<T>>());
        return type;
    }
};

template <class T, const HolderOps& Ops>
struct HolderTypeFor {
    static const FieldType& get() {
        static_assert(sizeof(T) > 0, "the class of a stored object must be complete here: include its header");
        using Value = std::remove_const_t<T>;
        if constexpr (Registered<Value>) {
            static constexpr OwnedObjectField type(Ops, classOf<Value>());
            return type;
        } else {
            static constexpr OwnedValueField type(
                Ops, []() -> void* { return new Value(); }, [](void* value) { delete static_cast<Value*>(value); },
                &fieldTypeOf<Value>);
            return type;
        }
    }
};
template <class T>
struct TypeFor<Owner<T>> : HolderTypeFor<T, ownerOps<T>> {
    static constexpr bool IsPlain = false;
};
template <class T>
struct TypeFor<SharedConst<T>> : HolderTypeFor<T, sharedOps<T>> {
    static constexpr bool IsPlain = true;
};

template <class Sequence, class Element>
constexpr SequenceOps sequenceOps = {
    [](const void* sequence) { return static_cast<int>(as<Sequence>(sequence).size()); },
    [](const void* sequence, int index) -> void* { return const_cast<Element*>(&as<Sequence>(sequence)[index]); },
    [](void* sequence, int size) { as<Sequence>(sequence).resize(size); }, exchange<Sequence>,
    assignIf<Sequence, TypeFor<Element>::IsPlain>()};
template <class Sequence, class Element>
struct SequenceTypeFor {
    static_assert(!std::is_pointer_v<Element>,
                  "a stored pointer leads to one enclosing object: store ids, or an OwnerArr");
    static constexpr bool IsPlain = TypeFor<Element>::IsPlain;
    static const FieldType& get() {
        static constexpr SequenceField type(sequenceOps<Sequence, Element>, &fieldTypeOf<Element>,
                                            dataTypeOf<Element>(), FieldType::NoPointer);
        return type;
    }
};
template <class T>
struct TypeFor<Arr<T>> : SequenceTypeFor<Arr<T>, T> {};
template <class T>
struct TypeFor<std::vector<T>> : SequenceTypeFor<std::vector<T>, T> {
    static_assert(!std::is_same_v<T, bool>, "store an Arr<bool>");
};
template <class T>
constexpr SequenceOps ownerArrOps = {[](const void* owners) { return as<OwnerArr<T>>(owners).size(); },
                                     [](const void* owners, int index) -> void* {
                                         return const_cast<Owner<T>*>(&as<OwnerArr<T>>(owners).ownerAt(index));
                                     },
                                     [](void* owners, int size) { as<OwnerArr<T>>(owners).resize(size); },
                                     exchange<OwnerArr<T>>, nullptr};
template <class T>
struct TypeFor<OwnerArr<T>> {
    static constexpr bool IsPlain = false;
    static const FieldType& get() {
        static constexpr SequenceField type(ownerArrOps<T>, &fieldTypeOf<Owner<T>>, FieldType::Object,
                                            FieldType::Owned);
        return type;
    }
};

template <class A, class B>
struct TypeFor<std::pair<A, B>> {
    static constexpr bool IsPlain = TypeFor<A>::IsPlain && TypeFor<B>::IsPlain;
    static const FieldType& get() {
        static constexpr PartsField type(2, (sizeof(A) + alignof(B) - 1) / alignof(B) * alignof(B), &fieldTypeOf<A>,
                                         &fieldTypeOf<B>, dataTypeOf<A>());
        return type;
    }
};
template <class T, std::size_t N>
struct TypeFor<T[N]> {
    static constexpr bool IsPlain = false;
    static const FieldType& get() {
        static constexpr PartsField type(N, sizeof(T), &fieldTypeOf<T>, &fieldTypeOf<T>, dataTypeOf<T>());
        return type;
    }
};

// Sets and maps. Value is void for sets.
template <class C, class Key, class Value>
struct Entries {
    static constexpr bool IsMap = !std::is_void_v<Value>;

    static void forEach(void* collection, void* context, void (*entry)(void*, void*, void*)) {
        for (auto& each : as<C>(collection)) {
            if constexpr (IsMap)
                entry(context, const_cast<Key*>(&each.first), &each.second);
            else
                entry(context, const_cast<Key*>(&each), nullptr);
        }
    }
    static bool add(void* collection, void* context, void (*fill)(void*, void*, void*)) {
        Key key{};
        if constexpr (IsMap) {
            Value value{};
            fill(context, &key, &value);
            return insert(as<C>(collection), std::move(key), std::move(value));
        } else {
            fill(context, &key, nullptr);
            return insert(as<C>(collection), std::move(key));
        }
    }
    static bool changeKeys(void* collection, void* context, bool (*change)(void*, void*), bool* keysMet) {
        C& old = as<C>(collection);
        std::vector<Key> keys;
        keys.reserve(old.size());
        bool isChanged = false;
        for (auto& each : old) {
            if constexpr (IsMap)
                keys.push_back(each.first);
            else
                keys.push_back(each);
            isChanged |= change(context, &keys.back());
        }
        if (!isChanged)
            return false;
        C rebuilt;
        auto key = keys.begin();
        for (auto& each : old) {
            if constexpr (IsMap)
                *keysMet |= !insert(rebuilt, std::move(*key++), std::move(each.second));
            else
                insert(rebuilt, std::move(*key++));
        }
        exchange<C>(&old, &rebuilt);
        return true;
    }
    template <class... Parts>
    static bool insert(C& collection, Parts&&... parts) {
        const auto size = collection.size();
        collection.emplace(std::forward<Parts>(parts)...);
        return collection.size() != size;
    }
    static constexpr bool isPlain() {
        if constexpr (IsMap)
            return TypeFor<Value>::IsPlain;
        else
            return true;
    }
    static constexpr TypeGetter valueType() {
        if constexpr (IsMap)
            return &fieldTypeOf<Value>;
        else
            return nullptr;
    }

    static constexpr bool IsPlain = isPlain();
    static constexpr EntryOps kOps = {forEach,     add,
                                      changeKeys,  [](void* collection) { as<C>(collection).clear(); },
                                      exchange<C>, assignIf<C, IsPlain>()};
    static const FieldType& get() {
        static constexpr EntriesField type(kOps, &fieldTypeOf<Key>, valueType());
        return type;
    }
};
template <class Key, class Less>
struct TypeFor<std::set<Key, Less>> : Entries<std::set<Key, Less>, Key, void> {};
template <class Key, class Value, class Less>
struct TypeFor<std::map<Key, Value, Less>> : Entries<std::map<Key, Value, Less>, Key, Value> {};
template <class Key, class Value, class Less>
struct TypeFor<std::multimap<Key, Value, Less>> : Entries<std::multimap<Key, Value, Less>, Key, Value> {};
}  // namespace ADDImpl

template <class T>
const FieldType& fieldTypeOf() {
    return ADDImpl::TypeFor<T>::get();
}
