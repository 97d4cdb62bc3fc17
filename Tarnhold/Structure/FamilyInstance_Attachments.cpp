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
