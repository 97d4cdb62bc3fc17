// A part of another element, which displays one of the solids created by its part maker.
#pragma once

#include "TovelDB/Document/Element.h"

class DPartData;
class PartMaker;

class DPart : public Element {
    A_CLASS(DPart)
public:
    DPart(ADocument* doc, const PartMaker& maker);
    const PartMaker* getPartMaker() const;
    const DPartData* getData() const;  // null if the maker no longer creates it
    const Element* getSource() const;  // the first one if there are several; the link for elements in a link

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err listParams(Arr<ElementId>* ids) const override;
    bool supportAssocLevelId() const override { return true; }
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;

private:
    DPart() = default;
    ElementId m_makerId;
};
