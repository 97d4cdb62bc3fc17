#include "TovelDB/Files/RegisterLoadRepair.h"

#include "TovelDB/Families/FamilyMgrBase.h"

#include <vector>

namespace {

std::vector<const RegisterLoadRepair*>& registered() {
    static auto* all = new std::vector<const RegisterLoadRepair*>;
    return *all;
}

}  // namespace

RegisterLoadRepair::RegisterLoadRepair(Repair repair) : m_repair(repair) { registered().push_back(this); }
RegisterLoadRepair::~RegisterLoadRepair() { std::erase(registered(), this); }

bool RegisterLoadRepair::callAll(ADocument* doc) {
    bool isRepaired = FamilyMgrBase::updateInvalidFamilyContents(doc);  // the others rely on who owns what
    for (const RegisterLoadRepair* registration : registered())
        isRepaired |= registration->m_repair(doc);
    return isRepaired;
}
