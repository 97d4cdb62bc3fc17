// What regeneration depends on and leaves behind.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::getAllAtoms(Arr<Atom>* atoms) const {
    InsertableObj::getAllAtoms(atoms);
    atoms->append(Atom(AtomType::TypeParams, getId(), -1));
}

void FamilySymbol::markTouchedAfterParamChange() {
    markAtomTouched(AtomType::TypeParams);
    const Atom geometry = getFirstGStepAtom();
    if (geometry.getOtherData() >= 0)
        markAtomTouched(geometry.getType(), geometry.getOtherData());
    markAtomTouched(AtomType::Finish);
}

Atom FamilySymbol::getFirstGStepAtom() const {
    return Atom(AtomType::GeomStep, getId(), hasGeomSteps() ? getGeomSteps().firstBRepGStep() : -1);
}
Atom FamilySymbol::getLastGStepAtom() const {
    return Atom(AtomType::GeomStep, getId(), hasGeomSteps() ? getGeomSteps().lastBRepGStep() : -1);
}

void FamilySymbol::getFamSymRegenDataImpl(const ARuntimeClass* dataClass, Arr<const FamSymRegenData*>* data) const {
    for (int i = m_arrFamSymRegenData.size() - 1; i >= 0; --i)
        if (m_arrFamSymRegenData[i] && m_arrFamSymRegenData[i]->isKindOf(dataClass))
            data->append(m_arrFamSymRegenData[i]);
}

void FamilySymbol::initSetOfInPlaceTotalParentIds(const kvo::Set<ElementId>& ids) {
    preTouch();
    m_setOfInPlaceTotalParentIds = ids;
}
void FamilySymbol::addSetOfInPlaceTotalParentIds(kvo::Set<ElementId>* ids) const {
    ids->insert(m_setOfInPlaceTotalParentIds.begin(), m_setOfInPlaceTotalParentIds.end());
}

GeomStep* FamilySymbol::getFamSymBaseGStep() const { return nullptr; }

void FamilySymbol::addParentAtoms(Arr<Atom>*) const {}

void FamilySymbol::addOrderAtoms(Arr<Atom>*, bool) const {}

void FamilySymbol::extractSetOfInPlaceTotalParentIds(const FamilyBase*, kvo::Set<ElementId>*) {
    notBuilt<void>("FamilySymbol::extractSetOfInPlaceTotalParentIds");
}

void FamilySymbol::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    A_NOT_BUILT("FamilySymbol::getDetermRegenSteps");
    InsertableObj::getDetermRegenSteps(steps);
}

Err FamilySymbol::finishOrGetParents(Arr<Atom>* parents) {
    A_NOT_BUILT("FamilySymbol::finishOrGetParents");
    return InsertableObj::finishOrGetParents(parents);
}

void FamilySymbol::getFamilyParametersAtoms(bool, Arr<Atom>*) const {
    notBuilt<void>("FamilySymbol::getFamilyParametersAtoms");
}

const FamSymRegenData* FamilySymbol::getUniqueFamSymRegenDataImpl(const ARuntimeClass* dataClass) const {
    Arr<const FamSymRegenData*> data;
    getFamSymRegenDataImpl(dataClass, &data);
    return data.empty() ? nullptr : data[0];
}
