// The attachment of structural members: the position of an end along the member that it is attached to. The record is
// stored in the instance's curve driver. End 0 is the start of a beam or brace, or the base of a column.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "CurveDrivers/SteelGap.h"
#include "Instances/InstanceEnumerations.h"
#include "TovelDB/Document/CellInterface.h"

class FamilyInstance;
class Level;

class FamInstStructuralAttachment : public CellInterface {
    A_CLASS(FamInstStructuralAttachment)
public:
    struct AttachmentType {
        enum Enum : int {
            None = 0,
            Distance = 1,      // distance from an end of the other member
            Ratio = 2,         // fraction of the other member's length
            EndElevation = 4,  // beams: the end keeps its own height
        };
    };

    FamInstStructuralAttachment() = default;
    AttachmentType::Enum getAttachmentType(int end) const { return m_attachmentType[checkEnd(end)]; }
    double getAttachmentDistance(int end) const { return m_attachmentDistance[checkEnd(end)]; }
    double getAttachmentRatio(int end) const { return m_attachmentRatio[checkEnd(end)]; }
    int getEndOfReferencedElement(int end) const { return m_endOfReferencedElement[checkEnd(end)]; }  // -1: none
    ElementId getLevelReference(const FamilyInstance* instance, int end) const;  // or the level of the instance
    static bool isEndAttached(const FamilyInstance* instance, int end);

    // Setting an equal value does nothing. With `mark`, the parameter counts as changed.
    Err setAttachmentDistance(FamilyInstance* instance, int end, double distance, bool mark);
    Err setAttachmentRatio(FamilyInstance* instance, int end,
                           double ratio);  // Err_Failure, with a message, unless it is between 0 and 1
    // The end stays in place, because the new measurement is computed from the old one. On failure nothing changes.
    Err setAttachmentType(FamilyInstance* instance, int end, AttachmentType::Enum type);
    void setMeasuredType(FamilyInstance* instance, int end, AttachmentType::Enum type);  // without conversion
    // With `convert`, the end stays in place and is measured from the other end.
    Err setEndOfReferencedElement(FamilyInstance* instance, int end, int referencedEnd, bool convert, bool mark);
    Err setLevelReference(FamilyInstance* instance, int end, ElementId level, bool mark);
    // Stores the height of a brace's free end above the next level below it, or else relative to the next level above.
    Err updateEndAttachmentDataForFreeEnd(FamilyInstance* instance, int end,
                                          const kvo::Closure1<ElementId, bool>& isDeleted);

    // The parameters that show the record to users; they depend on the kind of member.
    static ElementId getAttachmentTypeParam(const FamilyInstance* instance, int end);
    static ElementId getAttachmentDistanceParam(const FamilyInstance* instance, int end);
    static ElementId getAttachmentRatioParam(const FamilyInstance* instance, int end);
    static ElementId getAttachmentEndParam(const FamilyInstance* instance, int end);
    static ElementId getAttachmentLevelParam(const FamilyInstance* instance, int end);
    static void getAttachmentParamsMappedToAtomStructuralAttachment(const FamilyInstance* instance, int end,
                                                                    Arr<ElementId>& params);  // all of them
    static void listAttachmentParams(const Element* element, Arr<ElementId>* params);  // those that currently apply

    // CellInterface
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    Err getParameterValueAtoms_(ElementId param, Arr<Atom>* atoms) const override;
    Owner<ParameterValue> getParameterValue_(ElementId param) const override;
    Err setParameterValue_(ElementId param, const ParameterValue* value) override;
    TrueFalseMaybe isParameterModifiable_(ElementId param) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

    // The stored level; the null id represents the level of the instance.
    ElementId getStoredLevelReference(int end) const { return m_levelReferenceId[checkEnd(end)]; }

protected:
    static int checkEnd(int end);  // warns and returns 0 if `end` is invalid

private:
    Err measureDistance(FamilyInstance* instance, int end);  // along the element that the end is attached to
    static const Level* findBraceLevel(const ADocument* doc, double z, double* above, bool isBelow,
                                       const kvo::Closure1<ElementId, bool>& isDeleted);

    double m_attachmentRatio[2] = {0.0, 0.0};
    double m_attachmentDistance[2] = {0.0, 0.0};
    int m_endOfReferencedElement[2] = {-1, -1};
    AttachmentType::Enum m_attachmentType[2] = {AttachmentType::None, AttachmentType::None};
    ElementId m_levelReferenceId[2];
};

// For columns, also defines how they are cut at the beam.
class ColumnStructuralAttachment : public FamInstStructuralAttachment {
    A_CLASS(ColumnStructuralAttachment)
public:
    ColumnStructuralAttachment() = default;
    void getAllAtoms(const Element*, Arr<Atom>*) const override {}  // listed by the column itself
    double getAttachmentOffset(FamInstBaseOrTop::Enum end) const { return m_attachOffset[checkEnd(end)]; }
    ColumnAttachmentJustification::Enum getJustification(FamInstBaseOrTop::Enum end) const {
        return m_justification[checkEnd(end)];
    }
    SCEndGeometryAlignment::Enum getEndGeometryAlignment(FamInstBaseOrTop::Enum end) const {
        return m_geometryAlignment[checkEnd(end)];
    }
    void setAttachmentOffset(FamilyInstance* column, FamInstBaseOrTop::Enum end, double offset);
    void setJustification(FamilyInstance* column, FamInstBaseOrTop::Enum end,
                          ColumnAttachmentJustification::Enum justification);
    void setEndGeometryAlignment(FamilyInstance* column, FamInstBaseOrTop::Enum end,
                                 SCEndGeometryAlignment::Enum alignment);
    // Used while the column is read; doesn't touch atoms.
    void initEndGeometryAlignment(FamInstBaseOrTop::Enum end, SCEndGeometryAlignment::Enum alignment) {
        m_geometryAlignment[checkEnd(end)] = alignment;
    }

    Owner<ParameterValue> getParameterValue_(ElementId param) const override;
    Err setParameterValue_(ElementId param, const ParameterValue* value) override;

private:
    double m_attachOffset[2] = {kSteelGap, kSteelGap};
    ColumnAttachmentJustification::Enum m_justification[2] = {ColumnAttachmentJustification::Tangent,
                                                              ColumnAttachmentJustification::Tangent};
    ColumnAttachmentCutStyle::Enum m_columnCutStyle[2] = {ColumnAttachmentCutStyle::CutColumn,
                                                          ColumnAttachmentCutStyle::CutColumn};
    SCEndGeometryAlignment::Enum m_geometryAlignment[2] = {SCEndGeometryAlignment::Top, SCEndGeometryAlignment::Bottom};
};
