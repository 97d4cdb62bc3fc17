// The tracker of a master type's slaves.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"

// In-place types are changed directly and have no slaves.
bool FamilySymbol::needsFamilySlaveTracker() const {
    // With the switch off, or for a slave, the family isn't even looked up; the null pointer then
    // makes the result false.
    const FamilyBase* family = DebugModes::FamilySlaveTrackersOn && !isASlave() ? getSymbolFamilyBase() : nullptr;
    return family && !family->isInPlace() && !family->isAdHoc();
}

ElementId FamilySymbol::attachFamilySlaveTrackerIfNeeded(ADocument* doc) {
    static constexpr EntryPoint ep{
        "gensrc\\FamilySymbol.gen",
        "class ElementId __cdecl FamilySymbol::attachFamilySlaveTrackerIfNeeded(class ADocument *)"};
    ep.notNull(__LINE__, doc, "ADoc");
    // A type that already has a tracker also gets an invalid id back, not the existing one, so a
    // valid result always means a new tracker.
    if (!needsFamilySlaveTracker() || m_slaveTrackerId.isValid())
        return ElementId();
    // The tracker is created for this id, so the type must have received it first.
    if (!getId().isValid())
        return A_WARNED(ElementId(), "Trying to attach a slave tracker to a symbol with invalid id");
    // The global object has to exist before the first tracker is added.
    if (FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(doc) != Err_Success)
        return ElementId();
    const ElementId id = doc->addElement(FamilySlaveTrackerElem::createFamilySlaveTrackerElem(doc, getId()));
    if (auto* owner = doc->getElementAs<FamilyBase>(getFamilyId()))
        addNewElementToFamily(doc, owner, id);
    // Stored last, so the early exits above leave the member unchanged and a later call can try
    // again.
    store(&FamilySymbol::m_slaveTrackerId, id);
    return id;
}
