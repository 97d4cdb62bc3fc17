/*
 * Holds the state of one attachment and the hooks by which its column manages it as a cell. The
 * recorded type box and placement are later compared with the column's present ones, so that a
 * change since the last measurement can be noticed. Setters compare first and pre-touch the
 * element only for a real change. For regeneration the cell supplies two atoms and two matching
 * steps, identified by column id and end. When the attachment goes away, the elements that depend
 * on the end are touched while the cell can still reach its column.
 */
#include "Structure/ColumnAttachment.h"

#include "Instances/FamilyInstance.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Structure/ColumnAttachmentSteps.h"
#include "Structure/ColumnJoinGStep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(ColumnAttachment, Cell, A_CREATE)
A_FIELDS(ColumnAttachment, 2, A_F(m_attachOffset), A_F(m_instOrigin), A_F(m_instXVec), A_F(m_BBoxMax), A_F(m_BBoxMin),
         A_F(m_baseOrTop), A_F(m_cutStyle), A_F(m_justification), A_F(m_targetId), A_F(m_dormant))

void ColumnAttachment::constructor_(FamilyInstance* column) {
    // Must come first: getSymbolBBox finds the column through the element set here.
    setElement_(column);
    const Stand stand = getSymbolBBox();
    m_BBoxMin = stand.boxMin;
    m_BBoxMax = stand.boxMax;
    m_instOrigin = stand.origin;
    m_instXVec = stand.xVec;
}

// In older documents the target always cuts the column.
ColumnAttachment::ColumnAttachment(FamilyInstance* column, const ColumnJoinGStep& old) : m_targetId(old.getWithId()) {
    setElement_(column);
    const ColumnJoinGStep::Data data = old.getData();
    // Taken from the old step rather than read from the column, so a difference between the two
    // still shows up in matchesRecordedBox.
    m_BBoxMin = data.boxMin;
    m_BBoxMax = data.boxMax;
    m_instOrigin = data.origin;
    m_instXVec = data.xVec;
    // m_cutStyle is left at its default, CutColumn, which is the case described above.
    m_attachOffset = data.offset;
    m_baseOrTop = data.baseOrTop;
    m_justification = data.justification;
    m_dormant = data.isDormant;
}

// ---- Column, target and placement ----------------------------------------------------------------------------------

FamilyInstance* ColumnAttachment::getColumn() const { return asKindOf<FamilyInstance>(getElement_()); }
Element* ColumnAttachment::getTarget() const { return getOtherElement_(m_targetId); }

// Without a type the box keeps its default-constructed corners, and without a column the origin
// and X vector do too. The caller gets no error in either case.
ColumnAttachment::Stand ColumnAttachment::getSymbolBBox() const {
    Stand stand;
    const FamilyInstance* column = getColumn();
    if (const FamilySymbol* type = column ? column->getComputedSymbol() : nullptr)
        type->getBBox(&stand.boxMin, &stand.boxMax);
    if (column) {
        stand.origin = column->getTrf().getOrigin();
        stand.xVec = column->getTrf().getX();
    }
    return stand;
}

// Each vector is compared with the stored one, so measuring an unmoved column again doesn't modify
// the element. Small moves aren't lost: with a tolerance of 1, a move of 0.6 isn't stored, but a
// second one in the same direction makes 1.2 from the record and is.
void ColumnAttachment::setSymbolBBox(const Stand& stand) {
    const auto store = [this](XYZ& stored, const XYZ& value) {
        if (vecAlmostEqual(stored, value))
            return;
        preTouchElement();
        stored = value;
    };
    store(m_BBoxMin, stand.boxMin);
    store(m_BBoxMax, stand.boxMax);
    store(m_instOrigin, stand.origin);
    store(m_instXVec, stand.xVec);
}

// The height of the type is ignored, because it follows from the attachment.
bool ColumnAttachment::matchesRecordedBox() const {
    const Stand stand = getSymbolBBox();
    // Only the box ignores z. Raising the column's origin from 0 to 3 is a change, while a type
    // box that grows from 10 to 12 in height is not.
    return almostEqual(stand.boxMin.x, m_BBoxMin.x) && almostEqual(stand.boxMin.y, m_BBoxMin.y) &&
           almostEqual(stand.boxMax.x, m_BBoxMax.x) && almostEqual(stand.boxMax.y, m_BBoxMax.y) &&
           vecAlmostEqual(stand.origin, m_instOrigin) && vecAlmostEqual(stand.xVec, m_instXVec);
}

void ColumnAttachment::setAttachmentOffset(double offset) {
    if (almostEqual(offset, m_attachOffset))
        return;
    preTouchElement();
    getElement_()->markAtomTouched(AtomType::Param, getAttachmentOffsetParamId());
    m_attachOffset = offset;
}

void ColumnAttachment::setJustification_(ColumnAttachmentJustification::Enum justification) {
    if (justification == m_justification)
        return;
    preTouchElement();
    getElement_()->markAtomTouched(AtomType::Param, getJustificationParamId());
    m_justification = justification;
}

// Touches no parameter atom, unlike the two setters above.
void ColumnAttachment::setDormant(bool dormant) {
    if (dormant == m_dormant)
        return;
    preTouchElement();
    m_dormant = dormant;
}

// Static, so that it can be used for an end without an attachment. A value other than Top gives
// the base parameter.
ElementId ColumnAttachment::getOffsetParamId(int baseOrTop) {
    return baseOrTop == FamInstBaseOrTop::Top ? FAMILY_TOP_LEVEL_OFFSET_PARAM : FAMILY_BASE_LEVEL_OFFSET_PARAM;
}
ElementId ColumnAttachment::getLevelParamId() const {
    return isAtTop() ? FAMILY_TOP_LEVEL_PARAM : FAMILY_BASE_LEVEL_PARAM;
}
ElementId ColumnAttachment::getAttachmentOffsetParamId() const {
    return isAtTop() ? COLUMN_TOP_ATTACHMENT_OFFSET_PARAM : COLUMN_BASE_ATTACHMENT_OFFSET_PARAM;
}
ElementId ColumnAttachment::getJustificationParamId() const {
    return isAtTop() ? COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM : COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM;
}
ElementId ColumnAttachment::getScheduleOffsetParamId() const {
    return isAtTop() ? SCHEDULE_TOP_LEVEL_OFFSET_PARAM : SCHEDULE_BASE_LEVEL_OFFSET_PARAM;
}

// ---- Cell ----------------------------------------------------------------------------------------------------------

int ColumnAttachment::getCellSortKeyStatic() { return CellSortKey::ColumnAttachment; }

// With ends 0 and 1, the result is 0 - 1 = -1 for end 0 against end 1. Two attachments at the same
// end compare equal whatever their targets are.
int ColumnAttachment::compareVirtual(const Cell* other) const {
    return m_baseOrTop -
           static_cast<const ColumnAttachment*>(other)->m_baseOrTop;  // only attachments have this sort key
}

void ColumnAttachment::dump(ADumpContext& out) const {
    Cell::dump(out);
    out.printf("(target=%d)", m_targetId.getInt());
}

// These atoms must match the ones that the steps in getDetermRegenSteps pass to RegenStep: same
// type, column id and end. Change both together.
void ColumnAttachment::getAllAtoms(const Element* column, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::ColumnAttachment, column->getId(), m_baseOrTop));
    atoms->append(Atom(AtomType::ColumnAttachmentCheck, column->getId(), m_baseOrTop));
}

// The steps get the column's id and the end, not this pointer, and look the attachment up when
// they run.
void ColumnAttachment::getDetermRegenSteps(const Element* column, Arr<RegenStep*>* steps) const {
    steps->append(new ColumnAttachmentSetOffset(column->getId(), m_baseOrTop));
    steps->append(new ColumnAttachmentCheck(column->getId(), m_baseOrTop));
}

void ColumnAttachment::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                          kvo::Set<ElementId>* referenced) const {
    // The target is reported as referenced, not as a parent, so its deletion is left to
    // updateForDeletion. The set may be null.
    if (referenced && m_targetId.isValid())
        referenced->insert(m_targetId);
}

// When the target is deleted, the column is no longer attached.
bool ColumnAttachment::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                         const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    if (!isDeleted(m_targetId))
        return false;
    // This path doesn't go through removeColumnAttachment, which otherwise touches the followers.
    touchFollowers();
    return true;
}

// Call this while the attachment still belongs to the column, because the column is found through
// the cell's element.
void ColumnAttachment::touchFollowers() const {
    const FamilyInstance* column = getColumn();
    if (column && column->isCurveDrivenColumn())
        column->markAtomTouched(AtomType::ColumnEndPlane, m_baseOrTop);
    // A negative step id means that the model has no main geometry step, so its atom is left
    // alone.
    const AnalyticalModel* model = column ? column->getAnalyticalModel() : nullptr;
    if (model && model->getMainGeomStepId_() >= 0)
        column->markAtomTouched(AtomType::ColumnAnalyticalModel);
}
