// The type of a railing: which supports hold it, and how far apart they stand.
#pragma once
#include "TovelDB/Document/ElementType.h"

class BaseRailingSym : public ElementType {
    A_CLASS(BaseRailingSym)
public:
    // Null unless the type is that of a support (OST_RailingSupport) and the spacing a length.
    static BaseRailingSym* create(ADocument* doc, const AString& name, ElementId supportTypeId, double spacing);

    ElementId getSupportTypeId() const { return m_supportTypeId; }
    Err setSupportTypeId(ElementId typeId);  // supports that railings hold follow
    double getSpacing() const { return m_spacing; }
    Err setSpacing(double spacing);

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }

    static constexpr int kOwnValues = 1;  // touched with the atom of geometry steps when one of the two has changed

protected:
    BaseRailingSym() = default;
    using ElementType::ElementType;

private:
    ElementId m_supportTypeId;
    double m_spacing = 1.0;
};
