// Solids and voids that show as one: the solids are united, then the voids are taken away. The members stay and can be
// changed; they no longer show by themselves.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

class GenSweep;

class GeomCombination : public Element {
    A_CLASS(GeomCombination)
public:
    ~GeomCombination() override;

    // Null when an element is no form, belongs to a combination already, or none of them is a solid.
    static GeomCombination* create(ADocument* doc, const Arr<ElementId>& forms);
    // Null for elements that show by themselves.
    static GeomCombination* getContainingGeomCombination(const Element* element);

    // In the order in which they joined. Each keeps its number as long as it belongs here: faces are named after it.
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    Err addMember(ElementId form);
    Err removeMember(ElementId form);

    // The first solid gives the combination its visibility and its material.
    const GenSweep* getFirstSolid() const;

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    GeomCombination();
    explicit GeomCombination(ADocument* doc);

private:
    void membersChanged();

    kvo::Map<int, ElementId> m_members;
    int m_nextNumber = 0;
    Owner<FamilyHelper> m_oFamilyHelper;
    Owner<MoveHelper> m_oMoveHelper;
};

// A combination in a family.
class FamilyGeomCombination : public GeomCombination {
    A_CLASS(FamilyGeomCombination)
public:
    explicit FamilyGeomCombination(ADocument* doc) : GeomCombination(doc) {}

protected:
    FamilyGeomCombination() = default;
};

// Whether the combination, or the opening of a host, that the form names counts it among its own.
bool isInItsCombination(const GenSweep& form);
// In a row each copy is united with, or cuts, what its original does.
void joinLikeOriginal(const GenSweep& original, GenSweep* copy);

struct GeomCombinationMembership {
    static bool isAMember(const Element* element) { return GeomCombination::getContainingGeomCombination(element); }
};

// What the user does when one form is joined to, or cut by, another.
class GeomCombinationUtils {
public:
    // Null when the two cannot be combined, and when a void has opened the host that stands in a family: see
    // getComplexOpeningFromHostInFamEnv.
    static GeomCombination* onTwoPrimitives(Element* first, Element* second);
    static Err onPrimAndCombination(Element* form, GeomCombination* combination);
};
