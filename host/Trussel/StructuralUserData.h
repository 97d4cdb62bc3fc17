// Additional data of structural instances: the id of the analytical element, and whether the member is analysed.
#pragma once

#include "Kernova/Instances/FamInstUserData.h"

class StructuralUserData : public FamInstUserData {
    A_CLASS(StructuralUserData)
public:
    ElementId getAnalyticalModelId() const override { return m_analyticalModelId; }
    void setAnalyticalModelId(ElementId id) override { m_analyticalModelId = id; }
    void addDeletionParents(DeletionParentsArgs* args, const FamilyInstance* instance, kvo::Set<ElementId>* parents,
                            kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionIfNeeded(UpdateForDeletionArgs* args, FamilyInstance* instance,
                                   const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc,
                                   const Access& access) override;
    // The cut graphics, if a section goes through a column, or through a member parallel to the section.
    GGroup* generateCutGRep(const FamilyInstance* instance, const DBView* view, const GenericCutterBase* cutter,
                            bool* visible) const override;
    // The parameter that determines whether the member is analysed, which is true by default.
    Err listParams(const FamilyInstance* instance, Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValue(const FamilyInstance* instance, ElementId paramId) const override;
    Err setParameterValue(FamilyInstance* instance, ElementId paramId, const ParameterValue* value,
                          const Access& access) override;

protected:
    StructuralUserData() = default;
    ~StructuralUserData() override = 0;

private:
    ElementId m_analyticalModelId;
    bool m_isAnalysed = true;
};

class FramingUserData : public StructuralUserData {
    A_CLASS(FramingUserData)
public:
    FramingUserData() = default;
    // `isHeld` is set if the truss determines its position.
    bool isTrussMember(const FamilyInstance* instance, bool* isHeld) const override;
    void getTrussMemberIds(const FamilyInstance* instance, kvo::Set<ElementId>& ids) const override;
    bool shouldCreateLocationCurveOffsettingControls(const ADocument*) const override {
        return false;
    }  // it has grips at the ends instead
    // Short lines at both ends of the solid, with which its length can be changed.
    bool addShapeHandles(const FamilyInstance* instance, GRep* graphics) const override;
    bool isShapeHandlePick(const Pick& pick, int* end) const override;
};
class ColumnUserData : public StructuralUserData {
    A_CLASS(ColumnUserData)
public:
    ColumnUserData() = default;
};
class FoundationUserData : public StructuralUserData {
    A_CLASS(FoundationUserData)
public:
    FoundationUserData() = default;
    // The size in plan, with the longer side as length, and the heights of its top and bottom.
    Owner<ParameterValue> getParameterValue(const FamilyInstance* instance, ElementId paramId) const override;
};
