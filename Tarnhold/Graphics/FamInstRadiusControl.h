// Dimensions the radius of a bend of a cable tray or a conduit while the bend is selected. A click on the figure lets
// it be changed.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;
class FamilyInstance;
class GView;
struct RestrictTempElemCreation;

class FamInstRadiusControl : public Element {
    A_CLASS(FamInstRadiusControl)
public:
    FamInstRadiusControl(const ControlledDocAccess& doc, ElementId fittingId);
    ElementId getFamInstId() const { return m_famInstId; }
    const XYZ& getOrigin() const { return m_origin; }  // of the figure, as it was drawn last
    bool getFamInstRadius(double& radius) const;       // left alone without one

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err finishOrGetParents(Arr<Atom>*) override { return Err_Success; }  // it shows in views only
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    bool isAtomic() const override { return true; }
    void getParentsAtomic(Arr<Atom>* parents) const override;
    TrueFalseMaybe usePretouchAsStepDidNothingCriterionAtomic() const override { return TrueFalseMaybe::False; }

protected:
    FamInstRadiusControl() = default;

private:
    GRep* generateControlsGRep(const DBView* view);

    XYZ m_origin;  // not stored
    ElementId m_famInstId;
};

namespace FamInstKDXUtil {
// Appends the ids of the controls that it makes.
void createMEPInstanceControls(ADocument* doc, const FamilyInstance* instance, Arr<ElementId>* created,
                               ElementId viewId, const GView*, RestrictTempElemCreation);
}  // namespace FamInstKDXUtil
