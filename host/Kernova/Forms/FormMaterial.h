// The material of a form as a property that a family's parameter can drive.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/MaterialElem.h"

template <class Form>
Owner<ParameterValue> getMaterialValue(const Form& form) {
    return Owner<ParameterValue>(new ElementIdParameterValue(form.getMaterialId()));
}

// 5 for what is no material; none is one.
template <class Form>
Err setMaterialValue(Form* form, const ParameterValue* value) {
    const ElementId id = value && value->isElementId() ? value->asElementId() : ElementId();
    if (!value || !value->isElementId() ||
        (id.isValid() && !form->getDocument()->template getElementAs<MaterialElem>(id)))
        return Err_InvalidInput;
    if (id != form->getMaterialId())
        form->setMaterialId(id);
    return Err_Success;
}
