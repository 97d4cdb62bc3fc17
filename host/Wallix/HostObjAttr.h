// The types of host objects: walls, floors, ceilings, roofs. What their hosts share is a structure of layers.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/ElementType.h"
#include "Wallix/CompoundStructure.h"

// The attributes of a host type on their way into another document: without element ids.
class HostObjAttrCore : public AObject {
    A_CLASS(HostObjAttrCore)
public:
    explicit HostObjAttrCore(const CompoundStructure& structure);
    const CompoundStructure& getStructure() const { return m_structure; }

protected:
    HostObjAttrCore() = default;

private:
    CompoundStructure m_structure;
};

class HostObjAttr : public ElementType {
    A_CLASS(HostObjAttr)
public:
    explicit HostObjAttr(ADocument* doc) : ElementType(doc) {}

    virtual bool needsCompoundStructure() const { return true; }
    virtual bool hasCurtainGrid() const { return false; }  // its hosts are divided and have no solid
    const CompoundStructure& getCompoundStructure() const { return m_structure; }
    // Err_InvalidInput, and no change, for widths that aren't valid.
    Err setCompoundStructure(const CompoundStructure& structure);
    double getTotalLayersWidth() const { return m_structure.getTotalWidth(); }
    static Atom getTotalLayersWidthAtom(ElementId typeId);

    // The attributes without, or with, what belongs to this type alone.
    virtual Owner<HostObjAttrCore> getHostObjAttrCore(bool withOwn) const;
    // Takes over the structure, without the materials of its layers and the pattern that stands for them.
    virtual Err copyHostObjAttr(const HostObjAttrCore* core);

    Purging::Enum getPurging() const override { return Purging::ButTheLast; }
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    HostObjAttr() = default;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;  // schedules name it

private:
    CompoundStructure m_structure;
};
