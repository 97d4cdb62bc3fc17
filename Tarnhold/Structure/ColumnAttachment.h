// Holds the base or the top of a column to another element: a floor, a roof, a beam, a reference plane. A column has at most
// one for each end.
#pragma once

#include "Ostrel/XYZ.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/CellInterface.h"

class FamilyInstance;

class ColumnAttachment : public Cell {
    A_CLASS(ColumnAttachment)
public:
    ColumnAttachment() = default;
    ColumnAttachment(ElementId targetId, int baseOrTop, ColumnAttachmentCutStyle::Enum cutStyle,
                     ColumnAttachmentJustification::Enum justification, double attachOffset);

    // Null when nothing holds that end.
    static ColumnAttachment* getColumnAttachment(FamilyInstance* column, int baseOrTop);
    static const ColumnAttachment* getColumnAttachment(const FamilyInstance* column, int baseOrTop);
    static void removeColumnAttachment(FamilyInstance* column, int baseOrTop);

    int getBaseOrTop() const { return m_baseOrTop; }
    ElementId getTargetId() const { return m_targetId; }
    double getAttachOffset() const { return m_attachOffset; }
    ColumnAttachmentJustification::Enum getJustification() const { return m_justification; }
    ColumnAttachmentCutStyle::Enum getCutStyle() const { return m_cutStyle; }
    // No offset to the target was found; the column stands as if it were free until one is.
    bool isDormant() const { return m_dormant; }
    // Both pre-touch the column, and change nothing for the value that is there.
    void setAttachOffset(double offset);
    void setJustification(ColumnAttachmentJustification::Enum justification);

    void addDeletionParents(const Element* column, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* column, UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

private:
    double m_attachOffset = 0.0;
    XYZ m_instOrigin;
    XYZ m_instXVec;
    XYZ m_BBoxMax;
    XYZ m_BBoxMin;
    int m_baseOrTop = 1;
    ColumnAttachmentCutStyle::Enum m_cutStyle = ColumnAttachmentCutStyle::CutColumn;
    ColumnAttachmentJustification::Enum m_justification = ColumnAttachmentJustification::Minimum;
    ElementId m_targetId;
    bool m_dormant = false;
};
