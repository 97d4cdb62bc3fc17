/*
 * Stores, finds and copies what a member keeps about the joint at one of its ends.
 * addConcreteJoinGStep doesn't add a second step for the same end, and addCopyTo writes into the
 * one that is there. The setters go through set(), which touches the element and the step before
 * it writes. The queries combine the step's records with the column and the joined elements that
 * the member has now.
 */
#include "JoinCleanup/ConcreteJoinGStep.h"

#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(ConcreteJoinGStep, GeomStep, A_CREATE)
A_FIELDS(ConcreteJoinGStep, 1, A_F(m_geomJoined), A_F(m_neighborIds), A_F(m_neighborTypes), A_F(m_end), A_F(m_joinType),
         A_F(m_userDefined), A_F(m_columnCleanupOnly))

ConcreteJoinGStep::ConcreteJoinGStep() { setVersion(1); }
ConcreteJoinGStep::ConcreteJoinGStep(Element* element, int end) : CleanedEndGStep(element), m_end(end) {}

// Touching comes first, while the old value is still in place. The step may have no element; it is
// marked as touched in either case.
template <class T>
void ConcreteJoinGStep::set(T& member, T value) {
    if (Element* element = getElement())
        element->preTouch();
    markMyAtomTouched();
    member = value;
}
// The body of set() is visible in this file alone, but the inline setters in the header call it
// from others. A setter with a new type needs its own line here, or linking fails.
template void ConcreteJoinGStep::set(BeamJoinType&, BeamJoinType);
template void ConcreteJoinGStep::set(NeighborType&, NeighborType);
template void ConcreteJoinGStep::set(ElementId&, ElementId);
template void ConcreteJoinGStep::set(bool&, bool);

ConcreteJoinGStep* ConcreteJoinGStep::getConcreteJoinGStepForWrite(Element* element, int end) {
    return const_cast<ConcreteJoinGStep*>(findAtEnd(element, end));
}

bool ConcreteJoinGStep::addConcreteJoinGStep(Element* element, int end) {
    if (getConcreteJoinGStep(element, end))
        return false;
    element->preTouch();
    element->getGeomStepsForWrite().addGStep(new ConcreteJoinGStep(element, end));
    CopyGeomToInstGStep::addCopyGeomToInstGStep(element);
    return true;
}

// If the element already has a step at this end, the add returns false and that step's values are
// overwritten.
void ConcreteJoinGStep::addCopyTo(Element* element) const {
    addConcreteJoinGStep(element, m_end);
    ConcreteJoinGStep* copy = getConcreteJoinGStepForWrite(element, m_end);
    copy->m_geomJoined = m_geomJoined;
    for (int side = 0; side < 2; ++side) {
        copy->m_neighborIds[side] = m_neighborIds[side];
        copy->m_neighborTypes[side] = m_neighborTypes[side];
    }
    copy->m_joinType = m_joinType;
    copy->m_userDefined = m_userDefined;
    copy->m_columnCleanupOnly = m_columnCleanupOnly;
}

bool ConcreteJoinGStep::hasConcreteJoinGStep(const Element* element, ElementId id) {
    const auto* inst = asKindOf<FamilyInstance>(element);
    for (int end = 0; inst && end < 2; ++end) {
        const ConcreteJoinGStep* step = getConcreteJoinGStep(inst, end);
        if (!step)
            continue;
        Arr<EndInfo> joined;
        if (const CurveDriver* driver = inst->getCurveDriver())
            driver->getElemsAtControlJoin(end, &joined);
        if (!id.isValid() || step->hasIdAsGeomJoined(id) || inst->getStructRef(end) == id || findElement(joined, id))
            return true;
    }
    return false;
}

int ConcreteJoinGStep::copyGeomJoinedFromStep(Arr<EndInfo>* infos, bool withoutColumns) const {
    const auto* inst = asKindOf<FamilyInstance>(getElement());
    // The end's column. Without one, the comparison of supports below is switched off, so that two
    // unsupported ends don't count as being on the same column.
    const ElementId carrier = inst ? inst->getStructRef(m_end) : ElementId();
    for (const EndInfo& record : m_geomJoined) {
        const Element* other = getOtherElement(record.getElementId());
        const auto* member = asKindOf<FamilyInstance>(other);
        const bool isOnColumn = isColumnOrFooting(other) ||
                                (carrier.isValid() && member && member->getStructRef(record.getEnd()) == carrier);
        if (!infos->contains(record) && !(withoutColumns && isOnColumn))
            infos->push_back(record);
    }
    return infos->size();
}
