// Combines solids and voids into one shape: the solids are united, then the voids are subtracted. The members can still
// be edited, but are no longer visible by themselves.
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

    // Null if an element isn't a form or already belongs to a combination, or if there is no solid among them.
    static GeomCombination* create(ADocument* doc, const Arr<ElementId>& forms);
    // Null for elements that aren't in a combination.
    static GeomCombination* getContainingGeomCombination(const Element* element);

    // In the order in which they were added. Members keep their numbers, because the names of faces contain them.
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    Err addMember(ElementId form);
    Err removeMember(ElementId form);

    // The first solid determines the combination's visibility and material.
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

class FamilyGeomCombination : public GeomCombination {
    A_CLASS(FamilyGeomCombination)
public:
    explicit FamilyGeomCombination(ADocument* doc) : GeomCombination(doc) {}

protected:
    FamilyGeomCombination() = default;
};

// Whether the form is listed by the combination or opening to which it refers.
bool isInItsCombination(const GenSweep& form);
// In an array, each copy is combined with the same forms as its original.
void joinLikeOriginal(const GenSweep& original, GenSweep* copy);

struct GeomCombinationMembership {
    static bool isAMember(const Element* element) { return GeomCombination::getContainingGeomCombination(element); }
};

// Joining or cutting one form with another, as in the user interface.
class GeomCombinationUtils {
public:
    // Null if the two can't be combined, but also if a void was used to cut the sample host of a family; see
    // getComplexOpeningFromHostInFamEnv.
    static GeomCombination* onTwoPrimitives(Element* first, Element* second);
    static Err onPrimAndCombination(Element* form, GeomCombination* combination);
};
