// What structure adds to its instances. It keeps the id of the element by which analysis knows the member, and whether
// the member is analysed.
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
    // The cut itself, where a section goes through a column, or through a member that lies along it.
    GGroup* generateCutGRep(const FamilyInstance* instance, const DBView* view, const GenericCutterBase* cutter,
                            bool* visible) const override;
    // Whether the member is analysed: it is until the user says otherwise.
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
    // Held: its truss says where it lies.
    bool isTrussMember(const FamilyInstance* instance, bool* isHeld) const override;
    void getTrussMemberIds(const FamilyInstance* instance, kvo::Set<ElementId>& ids) const override;
    bool shouldCreateLocationCurveOffsettingControls(const ADocument*) const override {
        return false;
    }  // grips at the ends
    // Short lines at both ends of the solid, by which it is made longer or shorter.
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
    // Its size in plan, the longer side being the length, and between which heights it stands.
    Owner<ParameterValue> getParameterValue(const FamilyInstance* instance, ElementId paramId) const override;
};
