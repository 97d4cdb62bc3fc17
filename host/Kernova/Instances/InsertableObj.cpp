// Manages the list of cuts that a type makes in hosts. The functions that edit the list check
// their arguments, call changeCuts and only then change the data. changeCuts touches the same atom
// on which the copy steps of the instances depend, so that these run again.
#define A_SOURCE "Kernova\\InsertableObj"
#include "Kernova/Instances/InsertableObj.h"

#include "Formex/CurveLoop.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

A_RECORD_DEF(InsertCut)
A_FIELDS(InsertCut, 1, A_F(m_oLoop), A_F(m_dir), A_F(m_referenceIdx))
A_CLASS_DEF(InsertableObj, ElementType, A_ABSTRACT)
A_FIELDS(InsertableObj, 1, A_F(m_cuts))

InsertCut::InsertCut() = default;
InsertCut::InsertCut(Owner<CurveLoop> loop, const XYZ& dir, int referenceIdx)
    : m_oLoop(std::move(loop)), m_dir(dir), m_referenceIdx(referenceIdx) {}
InsertCut::InsertCut(InsertCut&&) noexcept = default;
InsertCut& InsertCut::operator=(InsertCut&&) = default;
InsertCut::~InsertCut() = default;

InsertableObj::InsertableObj() = default;
InsertableObj::InsertableObj(const ControlledDocAccess& doc) : ElementType(doc) {}

bool InsertableObj::getCut(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const {
    // With a bad index, none of the outputs is written.
    if (index < 0 || index >= m_cuts.size())
        return A_WARNED(false, "A type has no cut of that index");
    const InsertCut& cut = m_cuts[index];
    // Each output may be null if the caller doesn't need it. The cut still owns the loop, so don't
    // keep the pointer after the cut has been removed.
    if (loop)
        *loop = cut.getLoop();
    if (dir)
        XYZOut{dir} = cut.getDir();
    if (referenceIdx)
        *referenceIdx = cut.getReferenceIdx();
    return true;
}

// Notifies dependents of the cuts, unless the type's own step is running: that notifies them itself.
void InsertableObj::changeCuts() {
    preTouch();
    const ADocument* doc = getDocument();
    if (doc && doc->getRegenStepRepository()->getRunningElementId() == getId())
        return;
    const Atom atom = CopyGeomToInstGStep::getSolidsAtom(*this);
    markAtomTouched(atom.getType(), atom.getOtherData());
}

void InsertableObj::addCut(Owner<CurveLoop> loop, const XYZ& dir, int referenceIdx) {
    changeCuts();
    m_cuts.push_back(InsertCut(std::move(loop), dir, referenceIdx));
}

void InsertableObj::setCutReferenceIdx(int index, int referenceIdx) {
    // Setting the same reference again returns early, so that dependents aren't regenerated for
    // nothing.
    if (index < 0 || index >= m_cuts.size() || m_cuts[index].m_referenceIdx == referenceIdx)
        return;
    changeCuts();
    m_cuts[index].m_referenceIdx = referenceIdx;
}

void InsertableObj::removeCut(int index) {
    if (index < 0 || index >= m_cuts.size())
        return;
    changeCuts();
    // Later cuts move down by one: if cut 0 of three is removed, the former cuts 1 and 2 become 0
    // and 1.
    m_cuts.removeAt(index);
}

void InsertableObj::clearCuts() {
    if (m_cuts.empty())
        return;
    changeCuts();
    m_cuts.clear();
}
