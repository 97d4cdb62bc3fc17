// A linear combination of parameters of one element.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADumpContext;
class ControlledConstDocAccess;

class ParamExpr : public AObject {
    A_CLASS(ParamExpr)
public:
    ParamExpr() = default;
    explicit ParamExpr(ElementId element) : m_elemId(element) {}

    void addEntry(ElementId param, double coef);

    ElementId getElementId() const { return m_elemId; }
    int getNumEntries() const { return m_paramIds.size(); }
    ElementId getParamId(int i) const { return m_paramIds[i]; }
    double getCoef(int i) const { return m_coefs[i]; }
    void getAllParamIds(kvo::Set<ElementId>* ids) const;

    // The value for the current parameters of the element. A parameter that isn't a number counts as 0.
    double evaluate(const ControlledConstDocAccess& doc) const;

    void dump(ADumpContext& out) const override;

private:
    ElementId m_elemId;
    Arr<ElementId> m_paramIds;
    Arr<double> m_coefs;
};
