// Displays the radius of a selected cable tray or conduit bend. The value can be clicked and changed.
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
    const XYZ& getOrigin() const { return m_origin; }  // position of the text when last drawn
    bool getFamInstRadius(double& radius) const;       // `radius` is unchanged if there is none

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err finishOrGetParents(Arr<Atom>*) override { return Err_Success; }  // only displayed in views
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
// Appends the ids of the new controls.
void createMEPInstanceControls(ADocument* doc, const FamilyInstance* instance, Arr<ElementId>* created,
                               ElementId viewId, const GView*, RestrictTempElemCreation);
}  // namespace FamInstKDXUtil
