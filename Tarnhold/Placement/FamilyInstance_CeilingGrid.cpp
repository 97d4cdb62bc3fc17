// The position of an instance in the grid of its ceiling, which it follows.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::clearPosRelToGrid(bool, bool*) { notBuilt<void>("FamilyInstance::clearPosRelToGrid"); }

void FamilyInstance::setIfThinHostForPosRelToGrid() { notBuilt<void>("FamilyInstance::setIfThinHostForPosRelToGrid"); }

bool FamilyInstance::shouldUsePosRelToGrid(const Face**, Trf*, ElementId*, bool*) const {
    return notBuilt<bool>("FamilyInstance::shouldUsePosRelToGrid");
}

void FamilyInstance::setPosRelToGrid(bool*) { notBuilt<void>("FamilyInstance::setPosRelToGrid"); }

void FamilyInstance::setPosRelToGridIfNeeded(bool*) { notBuilt<void>("FamilyInstance::setPosRelToGridIfNeeded"); }

void FamilyInstance::applyPosRelToGrid(Trf*, Arr<Atom>*) const { notBuilt<void>("FamilyInstance::applyPosRelToGrid"); }

void FamilyInstance::trfPosRelToGrid(const Trf&) { notBuilt<void>("FamilyInstance::trfPosRelToGrid"); }

void FamilyInstance::updateRelToGridAfterFlipX() { notBuilt<void>("FamilyInstance::updateRelToGridAfterFlipX"); }

bool FamilyInstance::shouldKeepTrfWhenHostChangedType() const {
    return notBuilt<bool>("FamilyInstance::shouldKeepTrfWhenHostChangedType");
}
