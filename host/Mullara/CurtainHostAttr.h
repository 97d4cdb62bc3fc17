// The type of walls and curtain systems with a grid. It specifies the types of panels and mullions.
#pragma once

#include "Mullara/GridPlace.h"
#include "Wallix/HostObjAttr.h"

class CurtainHostAttr : public HostObjAttr {
    A_CLASS(CurtainHostAttr)
public:
    CurtainHostAttr(ADocument* doc, ElementId categoryId);  // OST_Walls or OST_CurtaSystem

    // The type for AUTO_PANEL_WALL, AUTO_PANEL, AUTO_MULLION_BORDER or AUTO_MULLION_LINE. -1: no member is created.
    ElementId getMemberTypeId(ElementId paramId) const;
    // Err_InvalidInput, without changes, if the type isn't suitable.
    Err setMemberTypeId(ElementId paramId, ElementId typeId);
    // In a damaged file, the type may specify itself as its panel, directly or indirectly.
    bool isPanelTypeRecursive() const;
    ElementId getPanelParam() const;
    // The continuous mullions, which run from edge to edge; the others end at them.
    GridDirection::Enum getThroughDirection() const { return m_through; }
    void setThroughDirection(GridDirection::Enum direction);

    // HostObjAttr
    bool needsCompoundStructure() const override { return false; }
    bool hasCurtainGrid() const override { return true; }

    // Element
    Err listParams(Arr<ElementId>* ids) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    CurtainHostAttr() = default;
    ElementId getThroughParam() const;
    bool isTypeAllowedFor(ElementId paramId, ElementId typeId) const;

    kvo::Map<ElementId, ElementId> m_memberTypeIds;
    GridDirection::Enum m_through = GridDirection::Upright;
};
