// Keeps what a placed family instance consists of: its type ids, references, parameters and curve
// driver. Types are held as ids and looked up in the document at each call, so they can be null,
// while the other parts are owned by the instance. Changes to these owned parts go through methods
// that call preTouch() before they hand out or replace anything.
#define A_SOURCE "Elem\\FamilyInstance"
#include "Elem/FamilyInstance.h"

#include "Elem/FamilySymbol.h"
#include "Elem/StructColumnCurveDriver.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/FamilyParams.h"

A_CLASS_DEF(FamilyInstance, Element, A_CREATE)
A_FIELDS(FamilyInstance, 34, A_F(m_refs), A_F_OPT(m_pInstParams, 1, 0, 0), A_F(m_pCurveDriver), A_F(m_masterSymbolId),
         A_F(m_computedSymbolId))

FamilyInstance::FamilyInstance() : m_pInstParams(new FamilyParams) {}
// The computed type starts out as the master itself.
FamilyInstance::FamilyInstance(ADocument* doc, ElementId masterSymbolId)
    : Element(doc), m_pInstParams(new FamilyParams), m_masterSymbolId(masterSymbolId),
      m_computedSymbolId(masterSymbolId) {}
FamilyInstance::~FamilyInstance() = default;

// ---- Type ------------------------------------------------------------------------------------------------------

const FamilySymbol* FamilyInstance::getMasterFamilySymbol() const {
    return getADocument() ? asKindOf<FamilySymbol>(getADocument()->getElement(m_masterSymbolId)) : nullptr;
}
FamilySymbol* FamilyInstance::getComputedSymbol() {
    return getADocument() ? asKindOf<FamilySymbol>(getADocument()->getElement(m_computedSymbolId)) : nullptr;
}
const FamilySymbol* FamilyInstance::getComputedSymbol() const {
    return const_cast<FamilyInstance*>(this)->getComputedSymbol();
}

// ---- References and parameters ---------------------------------------------------------------------------------

FamilyRef* FamilyInstance::getFamilyRef(int index) const {
    // Negative indexes give null too, so callers can pass the result of a failed search.
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

OwnerArr<FamilyRef>* FamilyInstance::getRefsForWrite() {
    preTouch();
    return &m_refs;
}

void FamilyInstance::addRef(FamilyRef* ref) { getRefsForWrite()->append(ref); }
void FamilyInstance::clearFamilyRefs() { getRefsForWrite()->clear(); }

FamilyParams* FamilyInstance::getInstanceParamsForWrite() {
    preTouch();
    return m_pInstParams.get();
}

// ---- Curve -----------------------------------------------------------------------------------------------------

void FamilyInstance::acquireCurveDriver(CurveDriver* driver) {
    // Must come before the reset, which destroys the previous driver; pointers from
    // getCurveDriver() are invalid afterwards.
    preTouch();
    m_pCurveDriver.reset(driver);
}

bool FamilyInstance::isCurveDrivenColumnVertical() const {
    // Without a driver, or with one of another class, the answer is false.
    const StructColumnCurveDriver* driver = asKindOf<StructColumnCurveDriver>(m_pCurveDriver.get());
    return driver && driver->isVertical();
}
