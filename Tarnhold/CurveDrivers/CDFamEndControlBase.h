// Grips on the curve of a line-based instance: at its ends, at its midpoint, at the quarter points of a closed curve,
// and at the points of a polyline. They are shown while the instance is selected, and follow its curve.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;

class CDFamEndControlBase : public Element {
    A_CLASS(CDFamEndControlBase)
public:
    const XYZ& getOrigin() const { return m_origin; }
    void setOrigin(const XYZ& origin);   // ignores changes within tolerance
    GRep* constructGenericGRep() const;  // the caller owns the result
    virtual CoreId::Enum getCommandId() const = 0;

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    bool isAtomic() const override { return true; }
    Err regenAtomic(const RegenStepExecutionData* data) override;
    void getParentsAtomic(Arr<Atom>* parents) const override;
    TrueFalseMaybe usePretouchAsStepDidNothingCriterionAtomic() const override { return TrueFalseMaybe::False; }

protected:
    // 0 and 1: the ends; 2: the midpoint; 3 to 6: the quarter points; 1000 and up: points of a polyline.
    CDFamEndControlBase(const ControlledDocAccess& doc, ElementId instanceId, int end);
    CDFamEndControlBase() = default;

    ElementId getFamInstId() const { return m_famInstId; }
    int getEnd() const { return m_end; }
    virtual Err errToReturnWhenNoCurve(const Element*) const { return Err_Failure; }

private:
    XYZ m_origin;
    ElementId m_famInstId;
    int m_end = -1;
};

// Drags an end of a line-based instance.
class GenericCDFamilyEndControl : public CDFamEndControlBase {
    A_CLASS(GenericCDFamilyEndControl)
public:
    GenericCDFamilyEndControl(const ControlledDocAccess& doc, ElementId instanceId, int end)
        : CDFamEndControlBase(doc, instanceId, end) {}
    ElementId getInstId() const { return getFamInstId(); }
    int getInstEnd() const { return getEnd(); }
    CoreId::Enum getCommandId() const override { return CoreId::DragCurveEnd; }

protected:
    GenericCDFamilyEndControl() = default;
};
