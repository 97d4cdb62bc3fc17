// Holds the base or the top of a column to a target: a floor, a roof, a beam, a foundation, a reference plane. The end
// follows when either moves: the attachment measures the distance from the end's level to the target and writes it into
// the column's level offset. It also decides which of the two cuts the other. A column has at most one for each end.
//
// Ends are those of FamInstBaseOrTop. Sources: ColumnAttachment.cpp (the cell), _Adding.cpp (attaching and detaching,
// with the cuts), _Offset.cpp (measuring), _EntryPoints.cpp (what other modules call). ColumnAttachmentSteps.h runs it.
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
    // Stores how the column stands. The caller adds it to the column.
    ColumnAttachment(FamilyInstance* column, ElementId targetId, int baseOrTop, ColumnAttachmentCutStyle::Enum cutStyle,
                     ColumnAttachmentJustification::Enum justification, double attachOffset);
    ColumnAttachment(FamilyInstance* column, const ColumnJoinGStep& old);

    // ---- Attaching and detaching. What is refused is an ArgumentException, and changes nothing.
    static void addColumnAttachment(ADocument* doc, FamilyInstance* column, Element* target, int baseOrTop,
                                    ColumnAttachmentCutStyle::Enum cutColumnStyle,
                                    ColumnAttachmentJustification::Enum justification, double attachOffset);
    // Without an attachment there, or to that target, nothing happens.
    static void removeColumnAttachment(FamilyInstance* column, int baseOrTop);
    static void removeColumnAttachment(FamilyInstance* column, ElementId targetId);
    // Attaches the column as another one is, instead of what it has at that end. Err_InvalidInput, and no change, when
    // it cannot be.
    static Err createASimilarAttachment(ADocument* doc, FamilyInstance* column, Element* target,
                                        const ColumnAttachment* model);
    // Whether it has levels to stand between, and whether it may be attached to that. The column may be missing, unless
    // the target is a beam or brace.
    static bool isValidColumn(const FamilyInstance* familyInstance);
    static bool isValidTarget(const FamilyInstance* column, const Element* target);
    static bool isValidTarget(bool columnIsCurveDriven, const Element* target);

    // ---- The attachments of a column; null when nothing holds that end, or nothing to that target
    static ColumnAttachment* getColumnAttachment(FamilyInstance* column, int baseOrTop);
    static const ColumnAttachment* getColumnAttachment(const FamilyInstance* column, int baseOrTop);
    static ColumnAttachment* getColumnAttachment(FamilyInstance* column, ElementId targetId);
    static const ColumnAttachment* getColumnAttachment(const FamilyInstance* column, ElementId targetId);
    static void addTargetIds(const FamilyInstance* column, kvo::Set<ElementId>* ids);
    static void addGoodSymbolStepParents(const FamilyInstance* column,
                                         Arr<Atom>* parents);  // of the choice of its type
    // Whether one of the two is a column that ends at the other without being cut by it.
    static bool suppressColumnJoinCut(const Element* first, const Element* second);

    // ---- What it holds
    FamilyInstance* getColumn() const;
    Element* getTarget() const;  // null when it is gone
    ElementId getTargetId() const { return m_targetId; }
    int getBaseOrTop() const { return m_baseOrTop; }
    bool isAtTop() const { return m_baseOrTop == FamInstBaseOrTop::Top; }
    double getAttachOffset() const { return m_attachOffset; }  // leaning columns do not add it to the measured distance
    ColumnAttachmentJustification::Enum getJustification() const { return m_justification; }
    ColumnAttachmentCutStyle::Enum getCutStyle() const { return m_cutStyle; }
    // The column missed the target when it was measured last, and keeps its height until it meets it again.
    bool isDormant() const { return m_dormant; }
    // Both pre-touch the column, and change nothing for the value that is there.
    void setAttachOffset(double attachOffset);
    void setJustification(ColumnAttachmentJustification::Enum justification);

    // The column's parameters that belong to its end.
    static ElementId getOffsetParamId(int baseOrTop);
    ElementId getOffsetParamId() const { return getOffsetParamId(m_baseOrTop); }
    ElementId getLevelParamId() const;
    ElementId getAttachmentOffsetParamId() const;
    ElementId getJustificationParamId() const;
    ElementId getScheduleOffsetParamId() const;

    // ---- Measuring (ColumnAttachment_Offset.cpp)
    // Touched when the column's end is to be measured again.
    Atom getAtom() const;
    void markMyAtomTouched() const;
    void getParents(Arr<Atom>* parents) const;
    // Measures, and moves the column's end to the target. Missing it, the attachment becomes dormant and warns once.
    Err regen();
    bool isAboutToDoNothing() const;
    // The offset from its level that the end should have. Err_Failure: the column misses the target; the offset is the
    // present one.
    Err calculateOffset(double* offset, const Element* target = nullptr) const;
    // How far above the end's level the axis of the column meets the target, and how the target lies there.
    Err calculateCenterHitInfo(const Element* target, double* distance, XYZ* normal) const;
    // Whether the column stands otherwise than when it was measured, or is beyond mending (`remove`). Reports a column
    // that the attachment leaves without height.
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
    // The work behind the operations of the same names.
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

    // How the column stands now: the box of its type, and its place.
    struct Stand {
        XYZ boxMin, boxMax, origin, xVec;
    };
    Stand getSymbolBBox() const;
    void setSymbolBBox(const Stand& stand);
    bool standsAsMeasured() const;
    bool endsAsMeasured() const;
    void setDormant(bool dormant);
    double getOffset(int baseOrTop) const;
    static double getLevelElev(const FamilyInstance* column, int baseOrTop);
    XYZ calculateColumnProperties() const;
    Err calculateOffset(const XYZ& boxMin, const XYZ& boxMax, const Element* target, double* offset) const;
    Err shootRaysToFindAttachment(const XYZ& columnPoint, const XYZ& boxMin, const XYZ& boxMax, ColumnTarget& target,
                                  double* distance) const;
    void touchFollowers() const;  // what depends on whether the end is attached
    Err calculateHitDistance(const XYZ& point, ColumnTarget& target, double* distance, XYZ* normal) const;
    bool leavesHeight(double offset) const;
    static bool refuseBeamThatRestsOn(const FamilyInstance* column, const Element* target);  // and says why
    void postHeightFailure() const;

    double m_attachOffset = 0.0;
    XYZ m_instOrigin;  // these four: the stand of the column when it was measured last
    XYZ m_instXVec;
    XYZ m_BBoxMax;
    XYZ m_BBoxMin;
    int m_baseOrTop = 1;
    ColumnAttachmentCutStyle::Enum m_cutStyle = ColumnAttachmentCutStyle::CutColumn;
    ColumnAttachmentJustification::Enum m_justification = ColumnAttachmentJustification::Minimum;
    ElementId m_targetId;
    bool m_dormant = false;
    // Not stored. Until it is true the step runs even if it changes nothing: only then a report of an earlier run goes.
    bool m_isMeasured = false;
};
