#define A_SOURCE "Elem\\FamilyUtils"
#include "Checks/GhostSlaves.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Types/FamilySymbol.h"

bool hasGhostSlave(const ControlledConstDocAccess& doc, const FamilyInstance* instance) {
    const FamilySymbol* master = instance->getMasterFamilySymbol();
    if (!master) {
        A_WARN("No Master FamSym!");
        return false;
    }
    const FamilySymbol* computed = instance->getComputedSymbol();
    if (computed && computed->getMasterSymbolId() == master->getId())
        return false;
    const Element* named = doc->getElement(instance->getComputedSymbolId());
    dbgOut(true, true).printf(
        "FamInst [%d] of type %s [%d] has a bad Slave FamSym of class %s [%d]. Owner family ids of Instance and Master "
        "are: %d, %d ... will set slaveId == masterId!\n",
        instance->getId().getInt(), master->getFullName().c_str(), master->getId().getInt(),
        named ? named->debugGetClassName() : "<NULL>", instance->getComputedSymbolId().getInt(),
        instance->getFamilyId().getInt(), master->getFamilyId().getInt());
    return true;
}

bool checkAndRepairGhostSlavesInFamily(const ControlledDocAccess& doc, ElementId familyId) {
    const auto* family = doc->getElementAs<FamilyBase>(familyId);
    if (!family)
        return true;
    Arr<FamilyInstance*> haunted;
    for (const auto& [id, index] : family->getContents()) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (!instance || !hasGhostSlave(doc, instance))
            continue;
        A_WARN("FamilyInstance with ghost slave found!");
        haunted.append(instance);
    }
    for (FamilyInstance* instance : haunted)
        instance->changeTypeIdInternal(instance->getTypeId(), nullptr, true);
    if (!haunted.empty())
        dbgOut(true, true).Flush();
    return !haunted.empty();
}
