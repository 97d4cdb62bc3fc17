// The operations called by other modules: each checks its arguments, then calls the function of the same name with a
// trailing underscore.
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/Validation.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"

namespace {

// Each EntryPoint below carries this path together with its full signature, which is what tells
// the overloads of one name apart.
constexpr const char* kGenerated = "gensrc\\ColumnAttachment.gen";
// Shared by addColumnAttachment and setAttachOffset. The bound itself is tested in
// DoubleValidation::isLength_, so a change there has to be repeated in this text.
constexpr const char* kTooLong = "The given value for attachOffset must be no more than 30000 feet in absolute value.";

// The line comes in as an argument because __LINE__ written here would name this helper instead of
// the operation that was called. The caller works out isValid first; this function only reports
// it.
void checkEnd(const EntryPoint& ep, int line, bool isValid) {
    ep.check<ArgumentOutOfRangeException>(line, isValid, "baseOrTop", "baseOrTop must be either 0 or 1.");
}

}  // namespace

// The fields are filled before the checks in the body run. The end, the target and the offset are
// taken as given here: addColumnAttachment tests them before it calls addColumnAttachment_.
ColumnAttachment::ColumnAttachment(FamilyInstance* column, ElementId targetId, int baseOrTop,
                                   ColumnAttachmentCutStyle::Enum cutStyle,
                                   ColumnAttachmentJustification::Enum justification, double attachOffset)
    : m_attachOffset(attachOffset),
      m_baseOrTop(baseOrTop),
      m_cutStyle(cutStyle),
      m_justification(justification),
      m_targetId(targetId) {
    static constexpr EntryPoint ep{
        kGenerated,
        "__cdecl ColumnAttachment::ColumnAttachment(class FamilyInstance *,class ElementId,int,enum "
        "ColumnAttachmentCutStyle::Enum,enum ColumnAttachmentJustification::Enum,double)"};
    ep.notNull(__LINE__, column, "column");
    ep.named(__LINE__, cutStyle, "cutStyle");
    ep.named(__LINE__, justification, "justification");
    // Comes last, when the fields are set and the column and both enum values have passed their
    // checks.
    constructor_(column);
}

// ---- Attaching and detaching ---------------------------------------------------------------------------------------

void ColumnAttachment::addColumnAttachment(ADocument* doc, FamilyInstance* column, Element* target, int baseOrTop,
                                           ColumnAttachmentCutStyle::Enum cutColumnStyle,
                                           ColumnAttachmentJustification::Enum justification, double attachOffset) {
    static constexpr EntryPoint ep{
        kGenerated,
        "void __cdecl ColumnAttachment::addColumnAttachment(class ADocument *,class FamilyInstance *,class Element "
        "*,int,"
        "enum ColumnAttachmentCutStyle::Enum,enum ColumnAttachmentJustification::Enum,double)"};
    // The three null checks have to stay ahead of the rest, since the later conditions hand these
    // pointers to functions that look into the column and the target.
    ep.notNull(__LINE__, doc, "doc");
    ep.notNull(__LINE__, column, "column");
    ep.notNull(__LINE__, target, "target");
    ep.named(__LINE__, cutColumnStyle, "cutColumnStyle");
    ep.named(__LINE__, justification, "justification");
    // Goes through the public isValidColumn, with an entry point of its own. The condition is
    // worked out before ep.check is called, so an exception from inside it comes up instead of
    // this message.
    ep.check<ArgumentException>(__LINE__, isValidColumn(column), "column",
                                "column is not a column that supports ColumnAttachments.");
    ep.check<ArgumentException>(__LINE__, isValidTarget(column, target), "target",
                                "target is not a valid target for ColumnAttachments.");
    // The range test comes before isNotAttachedAt, which takes the same value as the end to look
    // at.
    checkEnd(ep, __LINE__, isValidBaseOrTop_(baseOrTop));
    ep.check<ArgumentOutOfRangeException>(__LINE__, DoubleValidation::isLength_(attachOffset), "attachOffset",
                                          kTooLong);
    // This check and the next keep two rules: one attachment for each end, and one for each
    // target. A column attached to a floor at its top can't be attached to that floor at its base
    // as well, though the base is free.
    ep.check<ArgumentException>(__LINE__, isNotAttachedAt(column, baseOrTop), "baseOrTop",
                                "column already has an attachment at its base or top as specified by baseOrTop.");
    ep.check<ArgumentException>(__LINE__, isNotAttachedTo(column, target), "target",
                                "column already has an attachment to target.");
    // A refusal by refuseOwnOutline throws nothing here: the call returns normally and no
    // attachment is added. A caller that needs the attachment should look it up afterwards.
    ep.translate([&] {
        if (!refuseOwnOutline(*column))
            addColumnAttachment_(doc, column, target, baseOrTop, cutColumnStyle, justification, attachOffset);
    });
}

void ColumnAttachment::removeColumnAttachment(FamilyInstance* column, int baseOrTop) {
    static constexpr EntryPoint ep{kGenerated,
                                   "void __cdecl ColumnAttachment::removeColumnAttachment(class FamilyInstance *,int)"};
    ep.notNull(__LINE__, column, "column");
    checkEnd(ep, __LINE__, isValidBaseOrTop_(baseOrTop));
    // Whether this end has an attachment at all isn't tested on the way in; that case is left to
    // removeColumnAttachment_.
    ep.translate([&] { removeColumnAttachment_(column, baseOrTop); });
}

// Takes an id, not an element, so a caller needs no pointer to the target in order to detach from
// it. The id is passed on as it is.
void ColumnAttachment::removeColumnAttachment(FamilyInstance* column, ElementId targetId) {
    static constexpr EntryPoint ep{
        kGenerated, "void __cdecl ColumnAttachment::removeColumnAttachment(class FamilyInstance *,class ElementId)"};
    ep.notNull(__LINE__, column, "column");
    ep.translate([&] { removeColumnAttachment_(column, targetId); });
}

bool ColumnAttachment::isValidColumn(const FamilyInstance* familyInstance) {
    static constexpr EntryPoint ep{kGenerated,
                                   "bool __cdecl ColumnAttachment::isValidColumn(const class FamilyInstance *)"};
    // A null pointer is an argument error here, not a column that fails the test, so callers can't
    // use the result as a null check.
    ep.notNull(__LINE__, familyInstance, "familyInstance");
    return ep.translate([&] { return isValidColumn_(familyInstance); });
}

bool ColumnAttachment::isValidTarget(const FamilyInstance* column, const Element* target) {
    static constexpr EntryPoint ep{
        kGenerated, "bool __cdecl ColumnAttachment::isValidTarget(const class FamilyInstance *,const class Element *)"};
    ep.notNull(__LINE__, target, "target");
    return ep.translate([&] { return isValidTarget_(column, target); });
}

// For callers with no column at hand: the one thing they have to know about it is whether it is
// driven by a curve.
bool ColumnAttachment::isValidTarget(bool columnIsCurveDriven, const Element* target) {
    static constexpr EntryPoint ep{kGenerated,
                                   "bool __cdecl ColumnAttachment::isValidTarget(bool,const class Element *)"};
    ep.notNull(__LINE__, target, "target");
    return ep.translate([&] { return isValidTarget_(columnIsCurveDriven, target); });
}

// ---- Looking up ----------------------------------------------------------------------------------------------------

ColumnAttachment* ColumnAttachment::getColumnAttachment(FamilyInstance* column, int baseOrTop) {
    static constexpr EntryPoint ep{
        kGenerated,
        "class ColumnAttachment *__cdecl ColumnAttachment::getColumnAttachment(class FamilyInstance *,int)"};
    ep.notNull(__LINE__, column, "column");
    checkEnd(ep, __LINE__, isValidBaseOrTop_(baseOrTop));
    // The lookup is written once, for const columns. Casting the result is allowed because the
    // caller passed a column it may change, so it gains no access it didn't have.
    return ep.translate([&] { return const_cast<ColumnAttachment*>(getColumnAttachment_(column, baseOrTop)); });
}

ColumnAttachment* ColumnAttachment::getColumnAttachment(FamilyInstance* column, ElementId targetId) {
    static constexpr EntryPoint ep{
        kGenerated,
        "class ColumnAttachment *__cdecl ColumnAttachment::getColumnAttachment(class FamilyInstance *,class "
        "ElementId)"};
    ep.notNull(__LINE__, column, "column");
    return ep.translate([&] { return const_cast<ColumnAttachment*>(getColumnAttachment_(column, targetId)); });
}

// The measuring code takes a null result to mean that nothing is attached at this end, so test the
// pointer before using it.
const ColumnAttachment* ColumnAttachment::getColumnAttachment(const FamilyInstance* column, int baseOrTop) {
    static constexpr EntryPoint ep{
        kGenerated,
        "const class ColumnAttachment *__cdecl ColumnAttachment::getColumnAttachment(const class FamilyInstance "
        "*,int)"};
    ep.notNull(__LINE__, column, "column");
    checkEnd(ep, __LINE__, isValidBaseOrTop_(baseOrTop));
    return getColumnAttachment_(column, baseOrTop);
}

const ColumnAttachment* ColumnAttachment::getColumnAttachment(const FamilyInstance* elem, ElementId targetId) {
    static constexpr EntryPoint ep{
        kGenerated,
        "const class ColumnAttachment *__cdecl ColumnAttachment::getColumnAttachment(const class FamilyInstance "
        "*,class ElementId)"};
    ep.notNull(__LINE__, elem, "elem");
    return getColumnAttachment_(elem, targetId);
}

// Only the column is checked here. addColumnAttachment has already run checkEnd by the time it
// asks.
bool ColumnAttachment::isNotAttachedAt(const FamilyInstance* column, int baseOrTop) {
    static constexpr EntryPoint ep{kGenerated,
                                   "bool __cdecl ColumnAttachment::isNotAttachedAt(const class FamilyInstance *,int)"};
    ep.notNull(__LINE__, column, "column");
    return isNotAttachedAt_(column, baseOrTop);
}

bool ColumnAttachment::isNotAttachedTo(const FamilyInstance* column, const Element* target) {
    static constexpr EntryPoint ep{
        kGenerated,
        "bool __cdecl ColumnAttachment::isNotAttachedTo(const class FamilyInstance *,const class Element *)"};
    ep.notNull(__LINE__, column, "column");
    // The target is needed as an element, unlike in the lookups by ElementId, so it gets a null
    // check of its own.
    ep.notNull(__LINE__, target, "target");
    return isNotAttachedTo_(column, target);
}

// ---- Changing ------------------------------------------------------------------------------------------------------

void ColumnAttachment::setAttachOffset(double attachOffset) {
    static constexpr EntryPoint ep{kGenerated, "void __cdecl ColumnAttachment::setAttachOffset(double)"};
    // The bound is on the absolute value, so negative offsets are accepted: -2.5 passes just as
    // 2.5 does.
    ep.check<ArgumentOutOfRangeException>(__LINE__, DoubleValidation::isLength_(attachOffset), "attachOffset",
                                          kTooLong);
    // Breaks the naming pattern of the other operations: the function behind this one is
    // setAttachmentOffset, without an underscore.
    ep.translate([&] { setAttachmentOffset(attachOffset); });
}

void ColumnAttachment::setJustification(ColumnAttachmentJustification::Enum justification) {
    static constexpr EntryPoint ep{
        kGenerated, "void __cdecl ColumnAttachment::setJustification(enum ColumnAttachmentJustification::Enum)"};
    // Checked before anything is changed, so a refused value leaves the attachment with the
    // justification it had.
    ep.named(__LINE__, justification, "justification");
    ep.translate([&] { setJustification_(justification); });
}
