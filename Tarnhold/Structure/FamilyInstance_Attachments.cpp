// The attachments of a column, whose base and top follow what they are attached to. An end is held either by a
// ColumnAttachment or, for a column that follows a line, by the beam that drives it.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/EnumNames.h"
#include "Structure/ColumnAttachment.h"

using End = FamInstBaseOrTop;

namespace {

// The driver numbers its ends 0 and 1, so any non-zero end is passed as 1. A column without this
// driver has no end driven by a beam.
bool isDrivenByBeam(const FamilyInstance* instance, End::Enum end) {
    const StructColumnCurveDriver* driver = instance->getStructColumnCurveDriver();
    return driver && driver->isDrivenByBeam(instance, end ? 1 : 0);
}

// The column's record of an end driven by a beam; null for other ends.
const ColumnStructuralAttachment* getRecordOfBeam(const FamilyInstance* instance, End::Enum end) {
    return isDrivenByBeam(instance, end) ? instance->getStructColumnCurveDriver()->attachmentDataPtr() : nullptr;
}

}  // namespace

// With byBeamsToo false only a ColumnAttachment counts; with true, an end held by a driving beam
// counts as well.
bool FamilyInstance::bottomIsAttached(bool byBeamsToo) const { return isAttached(End::Base, byBeamsToo); }
bool FamilyInstance::topIsAttached(bool byBeamsToo) const { return isAttached(End::Top, byBeamsToo); }
bool FamilyInstance::bottomIsAttachedAndActive(bool byBeamsToo) const {
    return isAttachedAndActive(End::Base, byBeamsToo);
}
bool FamilyInstance::topIsAttachedAndActive(bool byBeamsToo) const { return isAttachedAndActive(End::Top, byBeamsToo); }
bool FamilyInstance::bottomattachmentIsWrong(bool* warn) const { return attachmentIsWrong(End::Base, warn); }
bool FamilyInstance::topattachmentIsWrong(bool* warn) const { return attachmentIsWrong(End::Top, warn); }

bool FamilyInstance::isAttached(End::Enum end, bool byBeamsToo) const {
    return this && (ColumnAttachment::getColumnAttachment(this, end) || (byBeamsToo && isDrivenByBeam(this, end)));
}

// An existing ColumnAttachment settles the answer, so a dormant one gives false without a look at
// beams. Without one, isAttached can be true only through a driving beam.
bool FamilyInstance::isAttachedAndActive(End::Enum end, bool byBeamsToo) const {
    const ColumnAttachment* attachment = this ? ColumnAttachment::getColumnAttachment(this, end) : nullptr;
    return attachment ? !attachment->isDormant() : isAttached(end, byBeamsToo);
}

// Compares the targets of ColumnAttachments alone; a beam that drives an end through the curve
// driver isn't found here.
bool FamilyInstance::isAttachedTo(ElementId targetId) const {
    if (!this)
        return false;
    for (End::Enum end : {End::Top, End::Base})
        if (const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(this, end))
            if (attachment->getTargetId() == targetId)
                return true;
    return false;
}

// Dummies and ends without a ColumnAttachment count as not wrong. A non-null warn is written in
// these cases too, as false.
bool FamilyInstance::attachmentIsWrong(End::Enum end, bool* warn) const {
    const ColumnAttachment* attachment =
        this && !isDummy() ? ColumnAttachment::getColumnAttachment(this, end) : nullptr;
    bool beyondMending = false;
    const bool isWrong = attachment && attachment->attachmentIsWrong(&beyondMending);
    if (warn)
        *warn = beyondMending;
    return isWrong;
}

// The driver's record is fetched only if there is no ColumnAttachment. An end with neither yields
// -1.0 and Err_NotApplicable, so go by the result and not by the value. With a null offset the
// call is a plain test.
Err FamilyInstance::getAttachOffset(double* offset, End::Enum end) const {
    const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(this, end);
    const ColumnStructuralAttachment* record = attachment ? nullptr : getRecordOfBeam(this, end);
    if (offset)
        *offset = attachment ? attachment->getAttachOffset() : record ? record->getAttachmentOffset(end) : -1.0;
    return attachment || record ? Err_Success : Err_NotApplicable;
}

// Picks the holder in the same order as getAttachOffset, so both work on the same one. The driver
// is opened for writing only once its record is known to exist.
Err FamilyInstance::setAttachOffset(double offset, End::Enum end) {
    if (ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(this, end))
        attachment->setAttachOffset(offset);
    else if (getRecordOfBeam(this, end))
        getStructColumnCurveDriverForWrite()->attachmentDataPtrFW()->setAttachmentOffset(this, end, offset);
    else
        return Err_NotApplicable;
    return Err_Success;
}

Err FamilyInstance::getColAttachJustification(int* justification, End::Enum end) const {
    const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(this, end);
    const ColumnStructuralAttachment* record = attachment ? nullptr : getRecordOfBeam(this, end);
    if (justification)
        *justification = attachment ? int(attachment->getJustification())
                         : record   ? int(record->getJustification(end))
                                    : -1;
    return attachment || record ? Err_Success : Err_NotApplicable;
}

Err FamilyInstance::setColAttachJustification(int value, End::Enum end) {
    // An int that matches no enumerator has no name. The check precedes the search for an
    // attachment, so a bad value gives Err_InvalidInput even on a free end.
    const auto justification = static_cast<ColumnAttachmentJustification::Enum>(value);
    if (!Enum::getNameAsConstChar<ColumnAttachmentJustification::Enum>(justification))
        return Err_InvalidInput;
    if (ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(this, end))
        attachment->setJustification(justification);
    else if (getRecordOfBeam(this, end))
        getStructColumnCurveDriverForWrite()->attachmentDataPtrFW()->setJustification(this, end, justification);
    else
        return Err_NotApplicable;
    return Err_Success;
}

Err FamilyInstance::detachColumn(End::Enum end) {
    // Only a ColumnAttachment can lead to a refusal; an end driven by a beam is not asked about.
    // Detaching a free end returns Err_Success.
    if (isAttached(end, false) && refuseOwnOutline(*this))
        return Err_Forbidden;
    ColumnAttachment::removeColumnAttachment(this, end);
    return Err_Success;
}
