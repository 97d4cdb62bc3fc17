// The base of host types: walls, floors, ceilings and roofs. All have a structure of layers.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/ElementType.h"
#include "Wallix/CompoundStructure.h"

// The attributes of a host type, without element ids, for copying to another document.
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
    virtual bool hasCurtainGrid() const { return false; }  // whether its hosts are divided and have no solid
    const CompoundStructure& getCompoundStructure() const { return m_structure; }
    // Err_InvalidInput, without a change, if a width is invalid.
    Err setCompoundStructure(const CompoundStructure& structure);
    double getTotalLayersWidth() const { return m_structure.getTotalWidth(); }
    static Atom getTotalLayersWidthAtom(ElementId typeId);

    // With `withOwn`, includes attributes that belong to this type only.
    virtual Owner<HostObjAttrCore> getHostObjAttrCore(bool withOwn) const;
    // Copies the structure, without the materials of its layers and the coarse pattern.
    virtual Err copyHostObjAttr(const HostObjAttrCore* core);

    Purging::Enum getPurging() const override { return Purging::ButTheLast; }
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    HostObjAttr() = default;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;  // used by schedules

private:
    CompoundStructure m_structure;
};
