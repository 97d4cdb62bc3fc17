/*
 * Connects a geometry step with its element and supplies the default answers for steps that don't
 * override them. Document, other elements and geometry table are all reached through m_pElement,
 * and the step's id within the element forms the atom by which a regeneration knows it.
 */
#include "TovelDB/Regeneration/GeomStep.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ParallelizableExecutionData.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(GeomStep, GeomGenerator, A_ABSTRACT)
A_FIELDS(GeomStep, 1, A_F(m_pElement), A_F(m_version), A_F(m_bitFlags))
A_CLASS_DEF(ParallelizableExecutionData, AObject, A_KIND_ONLY)
A_CLASS_DEF(ParallelizableExecutionResult, AObject, A_KIND_ONLY)

ParallelizableExecutionData::~ParallelizableExecutionData() = default;
ParallelizableExecutionResult::~ParallelizableExecutionResult() = default;

GeomStep::GeomStep() = default;
GeomStep::GeomStep(Element* element, unsigned version) : m_pElement(element), m_version(version) {}
GeomStep::~GeomStep() = default;

ADocument* GeomStep::getDocument() const { return m_pElement ? m_pElement->getDocument() : nullptr; }

// Null if the step has no element or the element no document, so callers must check the result.
Element* GeomStep::getOtherElement(ElementId id) const {
    const ADocument* doc = getDocument();
    return doc ? doc->getElement(id) : nullptr;
}

// Without an element, the atom has a default element id.
Atom GeomStep::getAtom() const {
    return Atom(AtomType::GeomStep, m_pElement ? m_pElement->getId() : ElementId(), getId());
}

void GeomStep::markMyAtomTouched() const {
    if (m_pElement)
        m_pElement->markAtomTouched(AtomType::GeomStep, getId());
}

// GeomRebuild::runOne calls this pair instead of regen if isParallelizable returns true. Such a
// step must override both: with these defaults, there is no package to execute, storing returns
// Err_Failure, and the rebuild stops at this step.
Owner<ParallelizableExecutionData> GeomStep::getParallelExecutionData(Element*) { return nullptr; }
Err GeomStep::storeParallelExecutionResult(Element*, ParallelizableExecutionData*, ParallelizableExecutionResult*) {
    return Err_Failure;
}

Owner<FailureMessage> GeomStep::getFailureMessageForCircularChain(const kvo::Set<ElementId>&, bool) const {
    return nullptr;
}

// Clearing the array keeps nodes from an earlier call from being taken for this step's.
void GeomStep::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const { nodes->clear(); }

// By default, both answers are false. Either pointer may be null here, whereas
// snapshotChangeIsRemoteFromGeom needs a valid one.
Err GeomStep::checkSnapshotConstancyForGeomStep(const RegenStep*, bool* first, bool* second) const {
    if (first)
        *first = false;
    if (second)
        *second = false;
    return Err_Success;
}
Err GeomStep::getGeomForSnapshotConstancyCheck(Arr<const GBRep*>* geometries) const {
    geometries->clear();
    return Err_Success;
}
Err GeomStep::snapshotChangeIsRemoteFromGeom(const RegenStep*, bool* isRemote) const {
    *isRemote = false;
    return Err_Success;
}

// Both accessors need a step with an element, unlike getDocument and getAtom, which also work
// without one.
const GeomTable& GeomStep::getGeomTable() const { return m_pElement->getGeomTable(); }
GeomTable& GeomStep::getGeomTableForWrite() { return m_pElement->getGeomTableForWrite(); }
