// The type of a railing, with the type and spacing of its supports.
#pragma once
#include "TovelDB/Document/ElementType.h"

class BaseRailingSym : public ElementType {
    A_CLASS(BaseRailingSym)
public:
    // Null unless `supportTypeId` is a support type (OST_RailingSupport) and the spacing is valid.
    static BaseRailingSym* create(ADocument* doc, const AString& name, ElementId supportTypeId, double spacing);

    ElementId getSupportTypeId() const { return m_supportTypeId; }
    Err setSupportTypeId(ElementId typeId);  // updates locked supports
    double getSpacing() const { return m_spacing; }
    Err setSpacing(double spacing);

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }

    static constexpr int kOwnValues = 1;  // touched with the atom for geometry steps when either value has changed

protected:
    BaseRailingSym() = default;
    using ElementType::ElementType;

private:
    ElementId m_supportTypeId;
    double m_spacing = 1.0;
};
