// The field types of simple values: numbers, texts, ids, points, transforms and boxes.
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/ElementIdIntPair.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/FieldTypes.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"

#include <cstring>
#include <limits>

namespace ADDImpl {
namespace {

template <class T>
class SimpleField : public FieldType {
public:
    constexpr explicit SimpleField(Codes codes = {}) : FieldType(codes) {}
    void copy(void* to, const void* from, const Enclosing&) const override { assign<T>(to, from); }
    void swap(void* a, void* b) const override { exchange<T>(a, b); }
};

struct BoolField final : SimpleField<bool> {
    constexpr BoolField() : SimpleField({Bool}) {}
    void write(const void* value, ObjectWriter& out) const override { out.writeBool(as<bool>(value)); }
    void read(void* value, ObjectReader& in) const override { in.readBool(&as<bool>(value)); }
};

struct DoubleField final : SimpleField<double> {
    constexpr DoubleField() : SimpleField({Double}) {}
    void write(const void* value, ObjectWriter& out) const override { out.writeDouble(as<double>(value)); }
    void read(void* value, ObjectReader& in) const override { as<double>(value) = in.readDouble(); }
};

struct TextField final : SimpleField<AString> {
    void write(const void* value, ObjectWriter& out) const override { out.writeText(as<AString>(value)); }
    void read(void* value, ObjectReader& in) const override { as<AString>(value) = AString(in.readText()); }
};

struct ElementIdField final : SimpleField<ElementId> {
    void write(const void* value, ObjectWriter& out) const override { out.writeInteger(as<ElementId>(value).getInt()); }
    void read(void* value, ObjectReader& in) const override {
        using Limits = std::numeric_limits<int>;
        as<ElementId>(value) = ElementId(static_cast<int>(in.readInteger(Limits::min(), Limits::max())));
    }
};

// An id in another document. Visitors of ElementId must not see it.
struct ForeignIdField final : SimpleField<ForeignElemRef> {
    void write(const void* value, ObjectWriter& out) const override { fieldTypeOf<ElementId>().write(&id(value), out); }
    void read(void* value, ObjectReader& in) const override {
        ElementId id;
        fieldTypeOf<ElementId>().read(&id, in);
        as<ForeignElemRef>(value) = ForeignElemRef(id);
    }

private:
    static const ElementId& id(const void* value) {
        static_assert(sizeof(ForeignElemRef) == sizeof(ElementId));
        return as<ElementId>(value);
    }
};

// An id in this document together with another value, written as an array of both. `Convert` converts to and from a
// pair.
template <class T, class Second, class Convert>
struct IdAndField final : SimpleField<T> {
    void write(const void* value, ObjectWriter& out) const override {
        const std::pair<ElementId, Second> parts = Convert::toPair(as<T>(value));
        pairType().write(&parts, out);
    }
    void read(void* value, ObjectReader& in) const override {
        std::pair<ElementId, Second> parts;
        pairType().read(&parts, in);
        as<T>(value) = Convert::fromPair(parts);
    }
    bool visitInside(void* value, FieldVisit& visit) const override {
        std::pair<ElementId, Second> parts = Convert::toPair(as<T>(value));
        const bool isChanged = visit.value(parts.first) | visit.value(parts.second);
        if (isChanged)
            as<T>(value) = Convert::fromPair(parts);
        return isChanged;
    }
    bool mayHold(const FieldType& inner) const override { return pairType().mayHold(inner); }

private:
    static const FieldType& pairType() { return fieldTypeOf<std::pair<ElementId, Second>>(); }
};
struct ConvertIdInt {
    static std::pair<ElementId, int> toPair(const ElementIdIntPair& value) { return {value.m_id, value.m_int}; }
    static ElementIdIntPair fromPair(const std::pair<ElementId, int>& parts) { return {parts.first, parts.second}; }
};
struct ConvertHostOrLink {
    static std::pair<ElementId, ForeignElemRef> toPair(const HostOrLinkElementId& value) {
        return {value.hostId(), value.linkedElement()};
    }
    static HostOrLinkElementId fromPair(const std::pair<ElementId, ForeignElemRef>& parts) {
        return HostOrLinkElementId(parts.first, parts.second);
    }
};

struct GUIDField final : SimpleField<GUIDvalue> {
    void write(const void* value, ObjectWriter& out) const override { out.writeText(as<GUIDvalue>(value).toString()); }
    void read(void* value, ObjectReader& in) const override {
        if (!as<GUIDvalue>(value).parse(in.readText()))
            in.fail("A GUID is expected.");
    }
};

// Points, transforms and boxes are written as arrays of numbers.
template <class T>
struct NumbersField final : SimpleField<T> {
    static_assert(sizeof(T) % sizeof(double) == 0);
    void write(const void* value, ObjectWriter& out) const override {
        out.beginArray();
        for (std::size_t i = 0; i < sizeof(T) / sizeof(double); ++i)
            out.writeDouble(as<T>(value).data()[i]);
        out.endArray();
    }
    void read(void* value, ObjectReader& in) const override {
        ArrayReader numbers(in);
        for (std::size_t i = 0; i < sizeof(T) / sizeof(double); ++i) {
            numbers.require();
            as<T>(value).data()[i] = in.readDouble();
        }
        numbers.end();
    }
};

// Integers and enumerations of one size. Uses memcpy, because the member itself may be an enumeration.
template <class T>
struct IntegerField final : FieldType {
    constexpr IntegerField() : FieldType({Int}) {}
    void write(const void* value, ObjectWriter& out) const override {
        if constexpr (std::is_signed_v<T>)
            out.writeInteger(get(value));
        else
            out.writeUnsigned(get(value));
    }
    void read(void* value, ObjectReader& in) const override {
        using Limits = std::numeric_limits<T>;
        T number;
        if constexpr (std::is_signed_v<T>)
            number = static_cast<T>(in.readInteger(Limits::min(), Limits::max()));
        else
            number = static_cast<T>(in.readUnsigned(Limits::max()));
        std::memcpy(value, &number, sizeof number);
    }
    void copy(void* to, const void* from, const Enclosing&) const override { std::memcpy(to, from, sizeof(T)); }
    void swap(void* a, void* b) const override {
        const T first = get(a);
        std::memcpy(a, b, sizeof(T));
        std::memcpy(b, &first, sizeof(T));
    }

private:
    static T get(const void* value) {
        T number;
        std::memcpy(&number, value, sizeof number);
        return number;
    }
};

template <class Type>
constexpr Type kType{};
}  // namespace

const FieldType& integerField(std::size_t size, bool isSigned) {
    switch (size) {
        case 1:
            return isSigned ? static_cast<const FieldType&>(kType<IntegerField<std::int8_t>>)
                            : kType<IntegerField<std::uint8_t>>;
        case 2:
            return isSigned ? static_cast<const FieldType&>(kType<IntegerField<std::int16_t>>)
                            : kType<IntegerField<std::uint16_t>>;
        case 4:
            return isSigned ? static_cast<const FieldType&>(kType<IntegerField<std::int32_t>>)
                            : kType<IntegerField<std::uint32_t>>;
        default:
            return isSigned ? static_cast<const FieldType&>(kType<IntegerField<std::int64_t>>)
                            : kType<IntegerField<std::uint64_t>>;
    }
}

#define A_VALUE_TYPE(T, Type)          \
    template <>                        \
    const FieldType& valueField<T>() { \
        return kType<Type>;            \
    }
A_VALUE_TYPE(bool, BoolField)
A_VALUE_TYPE(double, DoubleField)
A_VALUE_TYPE(AString, TextField)
A_VALUE_TYPE(ElementId, ElementIdField)
A_VALUE_TYPE(ForeignElemRef, ForeignIdField)
A_VALUE_TYPE(GUIDvalue, GUIDField)
A_VALUE_TYPE(UV, NumbersField<UV>)
A_VALUE_TYPE(XYZ, NumbersField<XYZ>)
A_VALUE_TYPE(Trf, NumbersField<Trf>)
A_VALUE_TYPE(Outline, NumbersField<Outline>)
A_VALUE_TYPE(Envelope, NumbersField<Envelope>)
using IdIntField = IdAndField<ElementIdIntPair, int, ConvertIdInt>;
using HostOrLinkField = IdAndField<HostOrLinkElementId, ForeignElemRef, ConvertHostOrLink>;
A_VALUE_TYPE(ElementIdIntPair, IdIntField)
A_VALUE_TYPE(HostOrLinkElementId, HostOrLinkField)
}  // namespace ADDImpl
