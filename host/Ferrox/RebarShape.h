// How reinforcing bars are bent: the line that a family of category OST_RebarShape draws, and the values with which it
// did so. Each such family has one shape. In the family's own document it follows the drawn curves; loaded, it is a
// type of the project and keeps what it brought, until the family comes again with another one.
#pragma once

#include "Formex/CurveLoop.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

class RebarShape : public ElementType {
    A_CLASS(RebarShape)
public:
    explicit RebarShape(ADocument* doc);
    ~RebarShape() override;
    // That of the loaded family with the name; null when there is none.
    static RebarShape* find(const ADocument* doc, const AString& family);

    // The axis of its bars, in the coordinates of the family: curves that follow one another, open or closed. Empty
    // until something is drawn.
    const CurveLoop& getLine() const { return m_line; }
    // The loaded family that the shape came with.
    ElementId getShapeFamilyId() const { return m_shapeFamilyId; }
    // Whether its document is that of its family.
    bool isBeingDrawn() const;
    // The types of that family. The current one is drawn.
    const FamilyTypeTable& getTypeTable() const { return m_types; }
    FamilyTypeTable* getTypeTableForWrite();
    const FamilyParams* getValues() const;  // of the line; null without a table

    // A family has been loaded, and brings its shape; or its values have changed since.
    void joinFamily(const FamilyBase& family);

    // Element
    Purging::Enum getPurging() const override { return Purging::Never; }  // it goes with its family
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    RebarShape() = default;

private:
    void takeLine();

    CurveLoop m_line;
    ElementId m_shapeFamilyId;
    FamilyTypeTable m_types;
};
