// The stored form of one parameter value: nothing, an integer, a number, a text or an element id.
//
// A value has four forms, each for its place:
//   ParamStorage    the plain value, for all code that computes, compares or stores
//   ParameterValue  on its way in or out of any element, by Element::getParameterValue and setParameterValue; it can
//                   also say why there is no value
//   FamilyParam     an entry of FamilyParams, for the parameters of families, types and instances: a ParamStorage with
//                   its id, its formula, and whether it belongs to the type or the instance
//   ParamValueSet   inside Element only: the values that an element keeps without its class knowing them
// To read another element's value, ask that element; to write a family's value, ask the family, since
// formulas and geometry follow.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

struct StorageTypeEnum {
    enum Enum : int {
        STU_NONE = 0,       // no value
        STU_INT = 1,        // integer
        STU_DOUBLE = 2,     // double
        STU_STRING = 3,     // text
        STU_ELEMENTID = 4,  // element id
    };
};

class ParamStorage {
    A_RECORD(ParamStorage)
public:
    ParamStorage() = default;
    // The empty value of the kind: 0, an empty text, the invalid id.
    explicit ParamStorage(StorageTypeEnum::Enum type) : m_type(type) {}
    ParamStorage(int value) : m_type(StorageTypeEnum::STU_INT), m_int(value) {}
    ParamStorage(double value) : m_type(StorageTypeEnum::STU_DOUBLE), m_double(value) {}
    ParamStorage(const AString& value) : m_type(StorageTypeEnum::STU_STRING), m_string(value) {}
    ParamStorage(const char* value) : ParamStorage(AString(value)) {}
    ParamStorage(ElementId value) : m_type(StorageTypeEnum::STU_ELEMENTID), m_id(value) {}

    StorageTypeEnum::Enum getStorageType() const { return m_type; }
    // Asked for another kind than its own, a value answers that kind's empty value.
    int getInt() const { return m_int; }
    double getDbl() const { return m_double; }
    const AString& getStr() const { return m_string; }
    ElementId getElemId() const { return m_id; }

    bool isFinite() const;     // false for NaN and infinities
    AString asString() const;  // for dumps

    // Same kind and value; numbers within kVecTolerance, so that rounding noise is no change.
    bool operator==(const ParamStorage& other) const;
    bool operator!=(const ParamStorage& other) const { return !(*this == other); }
    // An exact total order: negative, 0 or positive.
    int compare(const ParamStorage& other) const;
    std::size_t computeHash() const;

private:
    StorageTypeEnum::Enum m_type = StorageTypeEnum::STU_NONE;
    int m_int = 0;
    double m_double = 0.0;
    ElementId m_id;
    AString m_string;
};
