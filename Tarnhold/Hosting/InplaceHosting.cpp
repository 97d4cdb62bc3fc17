#include "Hosting/InplaceHosting.h"

#include "Ostrel/ElementId.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/Atom.h"

void computeFamInstTrf(const Element*, const FamilyInstance*, bool, bool, Trf*, Arr<Atom>*) {
    notBuilt<void>("computeFamInstTrf");
}

FamilyRef* makeInplaceFamHostSymRef(const Family*, ElementId, ElementId) {
    return notBuilt<FamilyRef*>("makeInplaceFamHostSymRef");
}
