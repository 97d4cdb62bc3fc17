// An opening drawn as a sketch. It passes all the way through its host.
#pragma once
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomStep.h"

class Pick;
class Sketch;

class OpeningBase : public Element {
    A_CLASS(OpeningBase)
public:
    ElementId getHostId() const { return m_hostId; }
    Element* getHostElement() const;
    // The sketch cuts the new host from then on.
    virtual void setHostId(ElementId host) = 0;
    void postOpeningPasteError() const;  // reports that there is no host where it was pasted

protected:
    OpeningBase() = default;
    OpeningBase(ADocument* doc, ElementId host) : Element(doc), m_hostId(host) {}

    ElementId m_hostId;
};

class Opening : public OpeningBase {
    A_CLASS(Opening)
public:
    ~Opening() override;

    // Null if the element isn't a host or the sketch already has a user. For curtain walls, also posts a warning.
    static Opening* create(ADocument* doc, ElementId host, Sketch* sketch);

    Sketch* getSketch() const;
    ElementId getSketchId() const { return m_sketchId; }

    // OpeningBase
    void setHostId(ElementId host) override;

    // Element
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

private:
    Opening();
    Opening(ADocument* doc, ElementId host, ElementId sketch);

    ElementId m_sketchId;
    Owner<SketchHelper> m_oSketchHelper;
    Owner<FamilyHelper> m_oFamilyHelper;
};

// Adds the openings that move with a host. In families, openings follow their own planes instead.
void addOpeningsOfHost(const Element& host, OwnerArr<Pick>* picks);

// The step that cuts the loops of a sketch out of the host.
class CutoutSketchGStep : public GeomStep {
    A_CLASS(CutoutSketchGStep)
public:
    CutoutSketchGStep(Element* host, ElementId sketch);
    // The step that cuts the given sketch out of the host, or its first one for -1; null if there is none.
    static const CutoutSketchGStep* find(const Element* host, ElementId sketch);

    ElementId getSketchId() const { return m_sketchId; }

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* host) override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;

private:
    CutoutSketchGStep() = default;
    ElementId m_sketchId;
};

// The host's step for a sketch, or its first one for -1.
const CutoutSketchGStep* getCutoutSketchGStep(const Element* host, ElementId sketch, bool = true);
