/*
 * Sums up parameters of one element, each multiplied by a coefficient. The entries are kept in two
 * arrays that only addEntry extends, always together, so one index serves both.
 */
#include "Kernova/Dimensions/ParamExpr.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(ParamExpr, AObject, A_CREATE)
A_FIELDS(ParamExpr, 1, A_F(m_elemId), A_F(m_paramIds), A_F(m_coefs))

void ParamExpr::addEntry(ElementId param, double coef) {
    m_paramIds.push_back(param);
    m_coefs.push_back(coef);
}

void ParamExpr::getAllParamIds(kvo::Set<ElementId>* ids) const {
    for (ElementId id : m_paramIds)
        ids->insert(id);
}

double ParamExpr::evaluate(const ControlledConstDocAccess& doc) const {
    const Element* element = doc->getElement(m_elemId);
    double sum = 0.0;
    // Without the element the sum stays 0. Coefficients 1 and -0.5 with values 10 and 4 give 8.
    for (int i = 0; element && i < getNumEntries(); ++i) {
        const Owner<ParameterValue> value = element->getParameterValue(m_paramIds[i]);
        if (value && value->isDouble())
            sum += m_coefs[i] * value->asDouble();
    }
    return sum;
}

// Two entries for element 12 print as "2 * [12].34 + -1 * [12].35".
void ParamExpr::dump(ADumpContext& out) const {
    for (int i = 0; i < getNumEntries(); ++i)
        out.printf("%s%g * [%d].%d", i ? " + " : "", m_coefs[i], m_elemId.getInt(), m_paramIds[i].getInt());
}
