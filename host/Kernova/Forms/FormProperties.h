// Properties that all forms in families share: material and visibility. Family parameters can drive both.
#pragma once

#include "Kernova/FamilyContent/FamSymContributions.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/MaterialElem.h"

// The two functions below expect an id that has passed this test.
inline bool isFormProperty(ElementId paramId) { return paramId == IS_VISIBLE_PARAM || paramId == FORM_MATERIAL; }

template <class Form>
Owner<ParameterValue> getFormProperty(const Form& form, ElementId paramId) {
    // Any id other than the material's is answered with the visibility, as 0 or 1.
    if (paramId == FORM_MATERIAL)
        return Owner<ParameterValue>(new ElementIdParameterValue(form.getMaterialId()));
    return Owner<ParameterValue>(new IntegerParameterValue(form.isVisible()));
}

// Err_InvalidInput if the value has the wrong type or isn't a material. No material is valid.
template <class Form>
Err setFormProperty(Form* form, ElementId paramId, const ParameterValue* value) {
    if (paramId == IS_VISIBLE_PARAM) {
        if (!value || !value->isInteger())
            return Err_InvalidInput;
        // Every number except 0 means visible, so a 2 is accepted and reads back as 1.
        form->setVisible(value->asInteger() != 0);
        return Err_Success;
    }
    // The id is also invalid if the value is missing or has the wrong type. That is why the next
    // condition tests the value again: only a proper value with an invalid id means "no material".
    const ElementId id = value && value->isElementId() ? value->asElementId() : ElementId();
    if (!value || !value->isElementId() ||
        (id.isValid() && !form->getDocument()->template getElementAs<MaterialElem>(id)))
        return Err_InvalidInput;
    // GenSweep::setMaterialId touches the form even if the material is the same, so equal ids are
    // stopped here.
    if (id != form->getMaterialId())
        form->setMaterialId(id);
    return Err_Success;
}

// For forms that are always solid and don't drive dimensions.
template <class Form, FamilyHelper::BendBehavior::Enum bending>
class FormFamilyHelper : public FamilyHelper {
public:
    // The form isn't owned and must exist for as long as the helper is used.
    explicit FormFamilyHelper(Form* form) : m_form(form) {}
    FamElemVisType::Enum getVisType() const override { return FamElemVisType::Model; }
    FamElemVisibility getFamElemVisibility() const override { return m_form->getVisibility(); }
    // The second argument makes no difference for these forms.
    void setFamElemVisibility(const FamElemVisibility& visibility, bool) override { m_form->setVisibility(visibility); }
    bool supportsVisibleProperty() const override { return true; }
    bool isUserCreated() const override { return true; }
    // The behavior is fixed for each form class by the template argument and depends on neither
    // the bender nor the geometry.
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return bending;
    }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        // An invisible form, or one that has no solid yet, adds nothing to the symbol, and this
        // counts as success.
        if (!args->m_invisible && m_form->getGeometry())
            return addSolidToFamSym(args, *m_form->getGeometry(), m_form->getVisibility(), m_form->getMaterialId(),
                                    isNeverCutInPlanOrRCPViews());
        return Err_Success;
    }

private:
    Form* m_form;
};
