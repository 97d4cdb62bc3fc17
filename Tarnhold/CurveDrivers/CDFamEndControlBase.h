// Grips on the curve along which an instance lies: at its ends, in its middle, at the quarters of a closed one, and at
// the points of a bent line. They show when the instance is selected, and follow its curve.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;

class CDFamEndControlBase : public Element {
    A_CLASS(CDFamEndControlBase)
public:
    const XYZ& getOrigin() const { return m_origin; }
    void setOrigin(const XYZ& origin);   // a place within tolerance is not written
    GRep* constructGenericGRep() const;  // the caller's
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
    // 0 and 1: the ends; 2: the middle; 3 to 6: the quarters; 1000 and more: points of a bent line.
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
