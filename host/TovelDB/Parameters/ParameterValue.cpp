/*
 * Converts a ParamStorage into a value object and back. create() chooses the subclass by storage
 * type, and each ordinary subclass overrides one protected getter, whose non-null pointer marks
 * the type. Type tests, conversions and comparison in the base class rest on these getters alone.
 * SpecialParameterValue overrides none of them and carries an error instead.
 */
#include "TovelDB/Parameters/ParameterValue.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Parameters/ParamStorage.h"

A_CLASS_DEF(ParameterValue, AObject, A_ABSTRACT)
A_FIELDS(ParameterValue, 0)
A_CLASS_DEF(IntegerParameterValue, ParameterValue, A_CREATE)
A_FIELDS(IntegerParameterValue, 0, A_F(m_value))
A_CLASS_DEF(DoubleParameterValue, ParameterValue, A_CREATE)
A_FIELDS(DoubleParameterValue, 0, A_F(m_value))
A_CLASS_DEF(StringParameterValue, ParameterValue, A_CREATE)
A_FIELDS(StringParameterValue, 0, A_F(m_value))
A_CLASS_DEF(ElementIdParameterValue, ParameterValue, A_CREATE)
A_FIELDS(ElementIdParameterValue, 0, A_F(m_value))
A_CLASS_DEF(SpecialParameterValue, ParameterValue, A_CREATE)
A_FIELDS(SpecialParameterValue, 0, A_F(m_err))

ParameterValue::~ParameterValue() = default;

Owner<ParameterValue> ParameterValue::create(const ParamStorage& value) {
    switch (value.getStorageType()) {
        case StorageTypeEnum::STU_INT:
            return Owner<ParameterValue>(new IntegerParameterValue(value.getInt()));
        case StorageTypeEnum::STU_DOUBLE:
            return Owner<ParameterValue>(new DoubleParameterValue(value.getDbl()));
        case StorageTypeEnum::STU_STRING:
            return Owner<ParameterValue>(new StringParameterValue(value.getStr()));
        case StorageTypeEnum::STU_ELEMENTID:
            return Owner<ParameterValue>(new ElementIdParameterValue(value.getElemId()));
        // Every other storage type ends here, so callers get an object even without a value.
        default:
            return Owner<ParameterValue>(new SpecialParameterValue(Err_NoValue));
    }
}

// These four don't convert between types: for a DoubleParameterValue of 2.5, asInteger() returns
// 0, not 2. A result of 0 can also be a stored 0; isInteger() tells the two apart.
int ParameterValue::asInteger() const { return getInteger() ? *getInteger() : 0; }
double ParameterValue::asDouble() const { return getDouble() ? *getDouble() : 0.0; }
AString ParameterValue::asString() const { return getString() ? *getString() : AString(); }
ElementId ParameterValue::asElementId() const { return getElementId() ? *getElementId() : ElementId(); }

// A special value becomes a default ParamStorage, so its error is lost on the way.
ParamStorage ParameterValue::asStorage() const {
    return isInteger()     ? ParamStorage(*getInteger())
           : isDouble()    ? ParamStorage(*getDouble())
           : isString()    ? ParamStorage(*getString())
           : isElementId() ? ParamStorage(*getElementId())
                           : ParamStorage();
}

// Two special values have equal storages, so only the errors distinguish Err_NoValue from
// Err_NotFound.
bool ParameterValue::isEqual(const ParameterValue& other) const {
    return getErr() == other.getErr() && asStorage() == other.asStorage();
}

Owner<ParameterValue> IntegerParameterValue::clone() const {
    return Owner<ParameterValue>(new IntegerParameterValue(m_value));
}
Owner<ParameterValue> DoubleParameterValue::clone() const {
    return Owner<ParameterValue>(new DoubleParameterValue(m_value));
}
Owner<ParameterValue> StringParameterValue::clone() const {
    return Owner<ParameterValue>(new StringParameterValue(m_value));
}
Owner<ParameterValue> ElementIdParameterValue::clone() const {
    return Owner<ParameterValue>(new ElementIdParameterValue(m_value));
}
Owner<ParameterValue> SpecialParameterValue::clone() const {
    return Owner<ParameterValue>(new SpecialParameterValue(m_err));
}

Err getErrFromParameterValue(const ParameterValue* value) { return value ? value->getErr() : Err_NotFound; }
