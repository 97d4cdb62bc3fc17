// The shape of reinforcing bars: the line drawn in a family of category OST_RebarShape, and its parameter values. Each
// such family has one shape. In the family's own document, it follows the drawn curves. In a project, it is a type that
// keeps its line until the family is reloaded.
#pragma once

#include "Formex/CurveLoop.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

class RebarShape : public ElementType {
    A_CLASS(RebarShape)
public:
    explicit RebarShape(ADocument* doc);
    ~RebarShape() override;
    // The shape of the loaded family with this name; null if there is none.
    static RebarShape* find(const ADocument* doc, const AString& family);

    // The axis of the bars in the coordinates of the family, as a continuous open or closed line. Empty if nothing was
    // drawn yet.
    const CurveLoop& getLine() const { return m_line; }
    // The loaded family that the shape belongs to.
    ElementId getShapeFamilyId() const { return m_shapeFamilyId; }
    // Whether its document is the family's own document.
    bool isBeingDrawn() const;
    // The types of the family. The line is drawn for the current one.
    const FamilyTypeTable& getTypeTable() const { return m_types; }
    FamilyTypeTable* getTypeTableForWrite();
    const FamilyParams* getValues() const;  // parameter values of the line; null without a table

    // Call this when a family was loaded with its shape, or when its values have changed.
    void joinFamily(const FamilyBase& family);

    // Element
    Purging::Enum getPurging() const override { return Purging::Never; }  // deleted with its family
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
