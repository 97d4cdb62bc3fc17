// What a category adds to its instances: framing, columns, foundations, masses. The modules that know the category
// derive from it and register their classes; every answer here is "nothing special".
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Atom;
class DeletionParentsArgs;
class FamilyInstance;
class GGroup;
class GeomRef;
class NeedAutoJoinData;
class RegenStep;
class RegenStepRepository;
class UpdateForDeletionArgs;

class FamInstUserData : public AObject {
    A_CLASS(FamInstUserData)
public:
    ~FamInstUserData() override = 0;

    // ---- Regeneration -------------------------------------------------------------------------------------------
    virtual void getDetermRegenSteps(const FamilyInstance*, Arr<RegenStep*>*) const {}
    virtual void getAllAtoms(const FamilyInstance*, Arr<Atom>*) const {}
    virtual void getParents(const FamilyInstance*, Arr<Atom>*) const {}  // of the finish
    virtual void getComputeTrfParents(const FamilyInstance*, Arr<Atom>*) const {}
    virtual bool propagateStep(const FamilyInstance*, const Atom&, RegenStepRepository*, bool, int) const {
        return false;
    }
    virtual void getNonDetermPropChildren(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    virtual void getDependencyParents(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    virtual bool preGoodSymbol(ADocument*, FamilyInstance*) { return true; }
    virtual bool shouldUseRegenDependenciesForAutoJoin(const NeedAutoJoinData&) const { return false; }

    // ---- Deletion -----------------------------------------------------------------------------------------------
    virtual void addDeletionParents(DeletionParentsArgs*, const FamilyInstance*, kvo::Set<ElementId>* /*parents*/,
                                    kvo::Set<ElementId>* /*referenced*/) const {}
    // True: the data has become meaningless and is removed.
    virtual bool updateForDeletionIfNeeded(UpdateForDeletionArgs*, FamilyInstance*,
                                           const kvo::Closure1<ElementId, bool>&, ADocument*) {
        return false;
    }

    // ---- Questions ----------------------------------------------------------------------------------------------
    virtual void add2AllMasterIds(const FamilyInstance*, kvo::Set<ElementId>*) const {}
    virtual bool isTrussMember(const FamilyInstance*, bool* /*flag*/) const { return false; }
    virtual bool useTopReference(const FamilyInstance*, double* = nullptr) const { return false; }
    virtual void getGeomRefsForTempDim(const FamilyInstance*, GeomRef (&)[2]) const {}
};
