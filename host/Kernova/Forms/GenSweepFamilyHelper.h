// Provides the constraints of a form to the family's dimension driver: end faces are at their parameter's distance from
// the sketch plane, side faces are on their sketch curves.
//
// The driver runs before the solid is created, so everything must come from the sketch and the parameters. The atoms
// must be those of the sketch plane and the parameters, because the sketch's curves wait for the driver.
#pragma once
#include "TovelDB/Helpers/FamilyHelper.h"

class CurveElem;
class GenSweep;

class GenSweepFamilyHelper : public FamilyHelper {
public:
    explicit GenSweepFamilyHelper(GenSweep* form) : m_form(form) {}

    FamElemVisType::Enum getVisType() const override { return FamElemVisType::Model; }
    FamElemVisibility getFamElemVisibility() const override;
    void setFamElemVisibility(const FamElemVisibility& visibility, bool touch) override;
    bool supportsVisibleProperty() const override { return true; }
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }

    Err getRelatedInternalRef(const GeomRef& ref, const double* direction, GeomRef* out) const override;
    Err getInternalRefConstraints(const kvo::Map<GeomRef, Arr<XYZ>>& requested, Arr<GeomRefExpr>* out) const override;
    Err getInternalParamConstraints(Arr<std::pair<GeomRefExpr, ParamExpr>>* out) const override;
    void getParamAtoms(ElementId paramId, Arr<Atom>* atoms) const override;
    void getInternalFixedRefs(kvo::Set<GeomRef>* refs) const override;
    Err evalRefAlongDir(const GeomRef& ref, const double (&dir)[3], XYZ* point, Arr<Atom>* parents) const override;

private:
    GeomRef getSketchPlaneRef() const;
    const CurveElem* getCurveOfSideFace(const GeomRef& ref) const;

    GenSweep* m_form;
};
