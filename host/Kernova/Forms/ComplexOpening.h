// Voids that cut a host: a wall, floor or roof in a project, or the sample host in a family's document.
#pragma once
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomStep.h"

class ComplexOpening : public Element {
    A_CLASS(ComplexOpening)
public:
    ~ComplexOpening() override;

    // Null if the element isn't a host or is a curtain wall, or if the form isn't an unattached void.
    static ComplexOpening* create(ADocument* doc, ElementId host, ElementId voidForm);
    static bool isHost(const Element* element);

    ElementId getHostId() const { return m_hostId; }
    void setHostId(ElementId host);  // the voids cut the new host from then on
    Err addVoid(ElementId voidForm);
    // Each void keeps its number, because the names of the host's faces contain it.
    const kvo::Map<int, ElementId>& getVoids() const { return m_voids; }

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    ComplexOpening();
    ComplexOpening(ADocument* doc, ElementId host);

private:
    void voidsChanged();

    ElementId m_hostId;
    kvo::Map<int, ElementId> m_voids;
    int m_nextNumber = 0;
    Owner<FamilyHelper> m_oFamilyHelper;
};

// The step that subtracts the voids from the host's solid.
class ComplexOpeningGStep : public GeomStep {
    A_CLASS(ComplexOpeningGStep)
public:
    ComplexOpeningGStep(Element* host, ElementId opening);

    ElementId getOpeningId() const { return m_openingId; }

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* host) override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;

private:
    ComplexOpeningGStep() = default;
    ElementId m_openingId;
};

// Curtain walls consist of panels and can't be cut. Returns true and posts a warning for them.
bool refusesToBeCut(const Element& host);

// Whether the element is a void of the given opening; -1 means any opening.
bool isAMemberOfAComplexOpening(const Element* element, ElementId opening, ComplexOpening** found);
bool isComplexOpeningTypeOfGStep(const GeomStep* step);
