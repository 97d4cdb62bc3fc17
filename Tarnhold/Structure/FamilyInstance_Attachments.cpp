// The attachments of a column, whose base and top follow what they are attached to.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::bottomIsAttached(bool) const { return notBuilt<bool>("FamilyInstance::bottomIsAttached"); }

bool FamilyInstance::topIsAttached(bool) const { return notBuilt<bool>("FamilyInstance::topIsAttached"); }

bool FamilyInstance::bottomIsAttachedAndActive(bool) const {
    return notBuilt<bool>("FamilyInstance::bottomIsAttachedAndActive");
}

bool FamilyInstance::topIsAttachedAndActive(bool) const {
    return notBuilt<bool>("FamilyInstance::topIsAttachedAndActive");
}

bool FamilyInstance::bottomattachmentIsWrong(bool*) const {
    return notBuilt<bool>("FamilyInstance::bottomattachmentIsWrong");
}

bool FamilyInstance::topattachmentIsWrong(bool*) const {
    return notBuilt<bool>("FamilyInstance::topattachmentIsWrong");
}

bool FamilyInstance::isAttached(FamInstBaseOrTop::Enum, bool) const {
    return notBuilt<bool>("FamilyInstance::isAttached");
}

bool FamilyInstance::isAttachedAndActive(FamInstBaseOrTop::Enum, bool) const {
    return notBuilt<bool>("FamilyInstance::isAttachedAndActive");
}

bool FamilyInstance::isAttachedTo(ElementId) const { return notBuilt<bool>("FamilyInstance::isAttachedTo"); }

bool FamilyInstance::attachmentIsWrong(FamInstBaseOrTop::Enum, bool*) const {
    return notBuilt<bool>("FamilyInstance::attachmentIsWrong");
}

Err FamilyInstance::getAttachOffset(double*, FamInstBaseOrTop::Enum) const {
    notBuilt<void>("FamilyInstance::getAttachOffset");
    return Err_NotApplicable;
}

Err FamilyInstance::setAttachOffset(double, FamInstBaseOrTop::Enum) {
    notBuilt<void>("FamilyInstance::setAttachOffset");
    return Err_NotApplicable;
}

Err FamilyInstance::getColAttachJustification(int*, FamInstBaseOrTop::Enum) const {
    notBuilt<void>("FamilyInstance::getColAttachJustification");
    return Err_NotApplicable;
}

Err FamilyInstance::setColAttachJustification(int, FamInstBaseOrTop::Enum) {
    notBuilt<void>("FamilyInstance::setColAttachJustification");
    return Err_NotApplicable;
}

Err FamilyInstance::detachColumn(FamInstBaseOrTop::Enum) { return notBuilt<Err>("FamilyInstance::detachColumn"); }
