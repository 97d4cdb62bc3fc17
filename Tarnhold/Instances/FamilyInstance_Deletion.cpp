// What an instance goes with, what it does without, and what it takes along when it is copied.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    A_NOT_BUILT("FamilyInstance::addDeletionParents");
    InsertableInst::addDeletionParents(args, parents, dependencies, referenced);
}

void FamilyInstance::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    A_NOT_BUILT("FamilyInstance::updateForDeletion");
    InsertableInst::updateForDeletion(args, isDeleted, doc);
}

bool FamilyInstance::canDeletePick(const Pick& pick, const PickPredicate& isDeleted, const PickPredicate& isAsked,
                                   AString* reason, ADocument* doc, bool* flag) const {
    A_NOT_BUILT("FamilyInstance::canDeletePick");
    return InsertableInst::canDeletePick(pick, isDeleted, isAsked, reason, doc, flag);
}

void FamilyInstance::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                     const kvo::Set<ElementId>& copied) const {
    A_NOT_BUILT("FamilyInstance::addCopyChildren");
    InsertableInst::addCopyChildren(args, children, copied);
}
