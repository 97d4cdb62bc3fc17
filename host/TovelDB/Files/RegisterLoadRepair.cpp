/*
 * Runs the family repair before the registered ones, which all run even after one has reported a
 * repair.
 */
#include "TovelDB/Files/RegisterLoadRepair.h"

#include "TovelDB/Families/FamilyMgrBase.h"

bool RegisterLoadRepair::callAll(ADocument* doc) {
    bool isRepaired = FamilyMgrBase::updateInvalidFamilyContents(doc);  // other repairs rely on correct membership
    for (const RegisterLoadRepair* registration : getAll())
        isRepaired |= registration->m_repair(doc);
    return isRepaired;
}
