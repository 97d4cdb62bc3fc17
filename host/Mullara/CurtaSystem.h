// A curtain grid on a planar rectangular face of another element, such as a rooflight or a sloping facade.
#pragma once

#include "TovelDB/Document/GeomRef.h"
#include "Wallix/HostObj.h"

class CurtaSystem : public HostObj {
    A_CLASS(CurtaSystem)
public:
    // Null unless the reference is to such a face, and the type has a grid.
    static CurtaSystem* create(ADocument* doc, const GeomRef& face, ElementId typeId);

    // HostObj
    bool getGridFace(Trf* frame, double (*spans)[2]) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    // Element
    bool allowsPhases_() const override { return true; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;

private:
    CurtaSystem() = default;
    CurtaSystem(ADocument* doc, const GeomRef& face, ElementId typeId);

    GeomRef m_face;
};
