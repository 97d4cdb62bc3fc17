// What a form tells the family's dimension driver: its end faces lie at their parameters above the sketch plane, its
// side faces on their sketch curves. All of it comes from sketch and parameters, never from the solid, which the driver
// precedes; and the atoms named are those of the sketch plane and the parameters, never of the sketch's curves, which
// wait for the driver.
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
