// Attaches the base or the top of a column to a target: a floor, a roof, a beam, a foundation or a reference plane. The
// end follows when the column or the target moves: the attachment measures the distance from the end's level to the
// target and writes it to the column's level offset. It also determines which of the two cuts the other. Each end of a
// column has at most one attachment.
//
// Ends are values of FamInstBaseOrTop. Sources: ColumnAttachment.cpp (the cell), _Adding.cpp (attaching and detaching,
// with the cuts), _Offset.cpp (measuring), _EntryPoints.cpp (the operations called by other modules). The regeneration
// steps are in ColumnAttachmentSteps.h.
#pragma once

#include "Instances/InstanceEnumerations.h"
#include "Ostrel/XYZ.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/CellInterface.h"

class ColumnJoinGStep;
class ColumnTarget;
class FamilyInstance;

class ColumnAttachment : public Cell {
    A_CLASS(ColumnAttachment)
public:
    ColumnAttachment() = default;
    // Records the column's current placement. The caller adds the attachment to the column.
    ColumnAttachment(FamilyInstance* column, ElementId targetId, int baseOrTop, ColumnAttachmentCutStyle::Enum cutStyle,
                     ColumnAttachmentJustification::Enum justification, double attachOffset);
    ColumnAttachment(FamilyInstance* column, const ColumnJoinGStep& old);

    // ---- Attaching and detaching. Invalid calls throw an ArgumentException and change nothing.
    static void addColumnAttachment(ADocument* doc, FamilyInstance* column, Element* target, int baseOrTop,
                                    ColumnAttachmentCutStyle::Enum cutColumnStyle,
                                    ColumnAttachmentJustification::Enum justification, double attachOffset);
    // Does nothing if there is no such attachment.
    static void removeColumnAttachment(FamilyInstance* column, int baseOrTop);
    static void removeColumnAttachment(FamilyInstance* column, ElementId targetId);
    // Attaches the column in the same way as `model`, replacing the attachment at that end. Err_InvalidInput, and no
    // change, if that isn't possible.
    static Err createASimilarAttachment(ADocument* doc, FamilyInstance* column, Element* target,
                                        const ColumnAttachment* model);
    // Whether the column has levels to span, and whether it may be attached to the target. The column may be null
    // unless the target is a beam or brace.
    static bool isValidColumn(const FamilyInstance* familyInstance);
    static bool isValidTarget(const FamilyInstance* column, const Element* target);
    static bool isValidTarget(bool columnIsCurveDriven, const Element* target);

    // ---- The attachments of a column; null if that end, or that target, has none
    static ColumnAttachment* getColumnAttachment(FamilyInstance* column, int baseOrTop);
    static const ColumnAttachment* getColumnAttachment(const FamilyInstance* column, int baseOrTop);
    static ColumnAttachment* getColumnAttachment(FamilyInstance* column, ElementId targetId);
    static const ColumnAttachment* getColumnAttachment(const FamilyInstance* column, ElementId targetId);
    static void addTargetIds(const FamilyInstance* column, kvo::Set<ElementId>* ids);
    static void addGoodSymbolStepParents(const FamilyInstance* column,
                                         Arr<Atom>* parents);  // for choosing the column's type
    // Whether one of the two is a column that ends at the other without being cut by it.
    static bool suppressColumnJoinCut(const Element* first, const Element* second);

    // ---- Properties
    FamilyInstance* getColumn() const;
    Element* getTarget() const;  // null if it was deleted
    ElementId getTargetId() const { return m_targetId; }
    int getBaseOrTop() const { return m_baseOrTop; }
    bool isAtTop() const { return m_baseOrTop == FamInstBaseOrTop::Top; }
    double getAttachOffset() const { return m_attachOffset; }  // not added to the measured distance for leaning columns
    ColumnAttachmentJustification::Enum getJustification() const { return m_justification; }
    ColumnAttachmentCutStyle::Enum getCutStyle() const { return m_cutStyle; }
    // The column missed the target when last measured. It keeps its height until it meets the target again.
    bool isDormant() const { return m_dormant; }
    // Both pre-touch the column, and do nothing if the value is unchanged.
    void setAttachOffset(double attachOffset);
    void setJustification(ColumnAttachmentJustification::Enum justification);

    // The column's parameters for this end.
    static ElementId getOffsetParamId(int baseOrTop);
    ElementId getOffsetParamId() const { return getOffsetParamId(m_baseOrTop); }
    ElementId getLevelParamId() const;
    ElementId getAttachmentOffsetParamId() const;
    ElementId getJustificationParamId() const;
    ElementId getScheduleOffsetParamId() const;

    // ---- Measuring (ColumnAttachment_Offset.cpp)
    // Touched when the column's end must be measured again.
    Atom getAtom() const;
    void markMyAtomTouched() const;
    void getParents(Arr<Atom>* parents) const;
    // Measures, and moves the column's end to the target. If it misses the target, the attachment becomes dormant and
    // warns once.
    Err regen();
    bool isAboutToDoNothing() const;
    // The offset from its level that the end should have. Err_Failure: the column misses the target, and `offset` is
    // the current one.
    Err calculateOffset(double* offset, const Element* target = nullptr) const;
    // How far above the end's level the axis of the column meets the target, and the target's normal there.
    Err calculateCenterHitInfo(const Element* target, double* distance, XYZ* normal) const;
    // Whether the column's placement has changed since it was measured, or the attachment can't be repaired (`remove`).
    // Posts a failure if the attachment leaves the column without height.
    bool attachmentIsWrong(bool* remove) const;

    // Cell
    static int getCellSortKeyStatic();
    int getCellSortKeyVirtual() const override { return getCellSortKeyStatic(); }
    int compareVirtual(const Cell* other) const override;
    void dump(ADumpContext& out) const override;
    void getAllAtoms(const Element* column, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* column, Arr<RegenStep*>* steps) const override;
    void addDeletionParents(const Element* column, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* column, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    // The implementations of the operations above.
    void constructor_(FamilyInstance* column);
    static void addColumnAttachment_(ADocument* doc, FamilyInstance* column, Element* target, int baseOrTop,
                                     ColumnAttachmentCutStyle::Enum cutStyle,
                                     ColumnAttachmentJustification::Enum justification, double attachOffset);
    static void removeColumnAttachment_(FamilyInstance* column, int baseOrTop);
    static void removeColumnAttachment_(FamilyInstance* column, ElementId targetId);
    static void removeColumnAttachment(const ColumnAttachment* attachment);
    static const ColumnAttachment* getColumnAttachment_(const FamilyInstance* column, int baseOrTop);
    static const ColumnAttachment* getColumnAttachment_(const FamilyInstance* column, ElementId targetId);
    static bool isValidBaseOrTop_(int baseOrTop);
    static bool isValidColumn_(const FamilyInstance* instance);
    static bool isValidTarget_(const FamilyInstance* column, const Element* target);
    static bool isValidTarget_(bool columnIsCurveDriven, const Element* target);
    static bool isNotAttachedAt(const FamilyInstance* column, int baseOrTop);
    static bool isNotAttachedTo(const FamilyInstance* column, const Element* target);
    static bool isNotAttachedAt_(const FamilyInstance* column, int baseOrTop);
    static bool isNotAttachedTo_(const FamilyInstance* column, const Element* target);
    void setAttachmentOffset(double offset);
    void setJustification_(ColumnAttachmentJustification::Enum justification);

    // The column's placement, and the bounding box of its type.
    struct Stand {
        XYZ boxMin, boxMax, origin, xVec;
    };
    Stand getSymbolBBox() const;
    void setSymbolBBox(const Stand& stand);
    bool matchesRecordedBox() const;
    bool endsAsMeasured() const;
    void setDormant(bool dormant);
    double getOffset(int baseOrTop) const;
    static double getLevelElev(const FamilyInstance* column, int baseOrTop);
    XYZ calculateColumnProperties() const;
    Err calculateOffset(const XYZ& boxMin, const XYZ& boxMax, const Element* target, double* offset) const;
    Err shootRaysToFindAttachment(const XYZ& columnPoint, const XYZ& boxMin, const XYZ& boxMax, ColumnTarget& target,
                                  double* distance) const;
    void touchFollowers() const;  // touches everything that depends on whether the end is attached
    Err calculateHitDistance(const XYZ& point, ColumnTarget& target, double* distance, XYZ* normal) const;
    bool hasPositiveLength(double offset) const;
    static bool refuseBeamThatRestsOn(const FamilyInstance* column, const Element* target);  // and posts the reason
    void postHeightFailure() const;

    double m_attachOffset = 0.0;
    XYZ m_instOrigin;  // these four: the column's placement when last measured
    XYZ m_instXVec;
    XYZ m_BBoxMax;
    XYZ m_BBoxMin;
    int m_baseOrTop = 1;
    ColumnAttachmentCutStyle::Enum m_cutStyle = ColumnAttachmentCutStyle::CutColumn;
    ColumnAttachmentJustification::Enum m_justification = ColumnAttachmentJustification::Minimum;
    ElementId m_targetId;
    bool m_dormant = false;
    // Not stored. Until this is true the step runs even if it changes nothing, because only a run clears earlier
    // warnings.
    bool m_isMeasured = false;
};
