// A parameter value passed to or returned by an element. If there is no value, the result is null or a
// SpecialParameterValue.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ParamStorage;

class ParameterValue : public AObject {
    A_CLASS(ParameterValue)
public:
    ParameterValue() = default;
    ~ParameterValue() override;
    // Creates a value of the matching type; a SpecialParameterValue with Err_NoValue if the storage is empty.
    static Owner<ParameterValue> create(const ParamStorage& value);

    bool isInteger() const { return getInteger() != nullptr; }
    bool isDouble() const { return getDouble() != nullptr; }
    bool isString() const { return getString() != nullptr; }
    bool isElementId() const { return getElementId() != nullptr; }

    // If the value has a different type, these return the empty value of the requested type.
    int asInteger() const;
    double asDouble() const;
    AString asString() const;
    ElementId asElementId() const;
    ParamStorage asStorage() const;

    virtual Owner<ParameterValue> clone() const = 0;
    // The reason why there is no value; Err_Success for ordinary values.
    virtual Err getErr() const { return Err_Success; }
    bool isEqual(const ParameterValue& other) const;

protected:
    virtual const int* getInteger() const { return nullptr; }
    virtual const double* getDouble() const { return nullptr; }
    virtual const AString* getString() const { return nullptr; }
    virtual const ElementId* getElementId() const { return nullptr; }
};

class IntegerParameterValue : public ParameterValue {
    A_CLASS(IntegerParameterValue)
public:
    IntegerParameterValue(int value = 0) : m_value(value) {}
    Owner<ParameterValue> clone() const override;

protected:
    const int* getInteger() const override { return &m_value; }

private:
    int m_value;
};

class DoubleParameterValue : public ParameterValue {
    A_CLASS(DoubleParameterValue)
public:
    DoubleParameterValue(double value = 0.0) : m_value(value) {}
    Owner<ParameterValue> clone() const override;

protected:
    const double* getDouble() const override { return &m_value; }

private:
    double m_value;
};

class StringParameterValue : public ParameterValue {
    A_CLASS(StringParameterValue)
public:
    StringParameterValue(const AString& value = AString()) : m_value(value) {}
    Owner<ParameterValue> clone() const override;

protected:
    const AString* getString() const override { return &m_value; }

private:
    AString m_value;
};

class ElementIdParameterValue : public ParameterValue {
    A_CLASS(ElementIdParameterValue)
public:
    ElementIdParameterValue(ElementId value = ElementId()) : m_value(value) {}
    Owner<ParameterValue> clone() const override;

protected:
    const ElementId* getElementId() const override { return &m_value; }

private:
    ElementId m_value;
};

// The reason why there is no value: Err_Failure (can't be computed), Err_NotApplicable, Err_NotFound (this source
// doesn't have the parameter), Err_NoValue (exists but isn't set), Err_NotInstanceParameter or Err_NotAvailableNow.
class SpecialParameterValue : public ParameterValue {
    A_CLASS(SpecialParameterValue)
public:
    SpecialParameterValue(Err err = Err_NotFound) : m_err(err) {}
    Owner<ParameterValue> clone() const override;
    Err getErr() const override { return m_err; }

private:
    Err m_err;
};

// Err_NotFound for null, Err_Success for ordinary values, otherwise the error of the special value.
Err getErrFromParameterValue(const ParameterValue* value);
inline Err getErrFromParameterValue(const Owner<ParameterValue>& value) {
    return getErrFromParameterValue(value.get());
}
