// Draws the graphics of a type with a transform. The graphics are looked up on access, so placing a type copies nothing
// and changes of the type are visible immediately.
#pragma once

#include "Pictal/GRep.h"
#include "Pictal/InstanceInfo.h"

class DBView;

class GInstance : public GNode {
    A_CLASS(GInstance)
public:
    GInstance() = default;
    explicit GInstance(const InstanceInfo& info) : m_info(info) {}
    GInstance(const GInstance& other);

    const InstanceInfo& getInstanceInfo() const { return m_info; }
    ElementId getSymbolId() const { return m_info.getSymbolId(); }
    const Trf& getTrf() const { return m_info.getTrf(); }
    void setTrf(const Trf& trf) { m_info.setTrf(trf); }
    void concatTrf(const Trf& trf) { m_info.concatTrf(trf); }

    // Null if the type has no graphics. Embedded view-specific graphics replace those of the type.
    const GRep* getSymbolGRep() const { return getSymbolGRep_(nullptr); }
    const GRep* getSymbolGRep_(const DBView* view) const;
    void embedViewSpecificSymbolGRep(Owner<GRep> grep) { m_ownGRep = std::move(grep); }
    void setMarker(int marker) { m_marker = marker; }

    // Sets the function that finds the graphics of a type, and returns the previous one. `view` may be null.
    using FindGRep = const GRep* (*)(const ADocument* doc, ElementId symbol, const DBView* view);
    static FindGRep setFindGRep(FindGRep function);

    // GNode
    int getNodeType() const override { return GNodeType::GInstance; }
    Err transform(const Trf& trf) override;

protected:
    GNode* deepCopy_() const override { return new GInstance(*this); }

private:
    friend bool areSameReferences(const GRep& a, const GRep& b);
    InstanceInfo m_info;
    Owner<GRep> m_ownGRep;
    int m_marker = 0;
};

// Refers to an element that draws itself, such as a part of a nested instance.
class GComponentRef : public GNode {
    A_CLASS(GComponentRef)
public:
    GComponentRef() = default;
    explicit GComponentRef(const InstanceInfo& info) : m_info(info) {}
    ElementId getComponentId() const { return m_info.getSymbolId(); }
    const InstanceInfo& getInstanceInfo() const { return m_info; }

    // GNode
    int getNodeType() const override { return GNodeType::Kind7; }
    Err transform(const Trf& trf) override;

protected:
    GNode* deepCopy_() const override { return new GComponentRef(*this); }

private:
    InstanceInfo m_info;
};

// Whether both contain only references to types and elements, and the same ones in the same order.
bool areSameReferences(const GRep& a, const GRep& b);
