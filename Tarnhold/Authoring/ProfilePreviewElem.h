// Previews a profile type, since profiles have no instances. Deleted together with its type.
#pragma once

#include "TovelDB/Document/Element.h"

class ControlledDocAccess;
class FamilySymbol;

class ProfilePreviewElem : public Element {
    A_CLASS(ProfilePreviewElem)
public:
    ProfilePreviewElem(const ControlledDocAccess& doc, ElementId profileTypeId);

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

private:
    ProfilePreviewElem() = default;
    const FamilySymbol* getProfileSymbol() const;

    ElementId m_profileSymId;
};
