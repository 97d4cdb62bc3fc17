// The stored form of a parameter value: nothing, an integer, a number, a text or an element id.
//
// There are four related classes:
//   ParamStorage    a plain value, for all code that computes, compares or stores values
//   ParameterValue  used by Element::getParameterValue and setParameterValue; can also carry the reason why there is no
//   value
//   FamilyParam     an entry of FamilyParams for families, types and instances: a ParamStorage with its id, its
//   formula, and whether it belongs to the type or the instance
//   ParamValueSet   only used inside Element, for values that its class doesn't handle
// Read values of other elements through these elements. Write a family's values through the family, so that formulas
// and geometry are updated.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

struct StorageTypeEnum {
    enum Enum : int {
        STU_NONE = 0,
        STU_INT = 1,
        STU_DOUBLE = 2,
        STU_STRING = 3,
        STU_ELEMENTID = 4,
    };
};

class ParamStorage {
    A_RECORD(ParamStorage)
public:
    ParamStorage() = default;
    // The empty value of the type: 0, an empty text or an invalid id.
    explicit ParamStorage(StorageTypeEnum::Enum type) : m_type(type) {}
    ParamStorage(int value) : m_type(StorageTypeEnum::STU_INT), m_int(value) {}
    ParamStorage(double value) : m_type(StorageTypeEnum::STU_DOUBLE), m_double(value) {}
    ParamStorage(const AString& value) : m_type(StorageTypeEnum::STU_STRING), m_string(value) {}
    ParamStorage(const char* value) : ParamStorage(AString(value)) {}
    ParamStorage(ElementId value) : m_type(StorageTypeEnum::STU_ELEMENTID), m_id(value) {}

    StorageTypeEnum::Enum getStorageType() const { return m_type; }
    // If the value has a different type, these return the empty value of the requested type.
    int getInt() const { return m_int; }
    double getDbl() const { return m_double; }
    const AString& getStr() const { return m_string; }
    ElementId getElemId() const { return m_id; }

    bool isFinite() const;     // false for NaN and infinities
    AString asString() const;  // for dumps

    // Whether type and value are equal. Numbers are compared within kVecTolerance, so rounding errors don't count as
    // changes.
    bool operator==(const ParamStorage& other) const;
    bool operator!=(const ParamStorage& other) const { return !(*this == other); }
    // Total order without tolerance: negative, 0 or positive.
    int compare(const ParamStorage& other) const;
    std::size_t computeHash() const;

private:
    StorageTypeEnum::Enum m_type = StorageTypeEnum::STU_NONE;
    int m_int = 0;
    double m_double = 0.0;
    ElementId m_id;
    AString m_string;
};
