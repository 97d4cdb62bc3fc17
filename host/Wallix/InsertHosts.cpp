// The questions answer no, and the changes do nothing, until they are built.
#define A_SOURCE "Wallix\\InsertHosts"
#include "Wallix/InsertHosts.h"

#include "Formex/Face.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/Element.h"
#include "Wallix/VWall.h"

bool instanceOverlapsWall(const Instance*, const VWall*) { return notBuilt<bool>("instanceOverlapsWall"); }
bool instanceWithinWall(const Instance*, const VWall*) { return notBuilt<bool>("instanceWithinWall"); }
bool hostsAreSimilar(const HostObj*, const HostObj*, bool) { return notBuilt<bool>("hostsAreSimilar"); }

double findEquivInsertParam(const VWall*, double param, const VWall*, bool* reversed) {
    reportNotBuilt("findEquivInsertParam");
    if (reversed)
        *reversed = false;
    return param;
}

bool isThinCeiling(const HostObj*) { return notBuilt<bool>("isThinCeiling"); }

Err addInfillToInsertHostsIfNeeded(ADocument*, HostObj*, const Instance*) {
    return notBuilt<Err>("addInfillToInsertHostsIfNeeded");
}
bool cutoutEliminatesInfill(const HostObj*, ElementId) { return notBuilt<bool>("cutoutEliminatesInfill"); }
void updateInsertHostWarning(ADocument*, ElementId, ElementId, bool) { reportNotBuilt("updateInsertHostWarning"); }

void getAllGrids(const ADocument*, int, Arr<const Grid*>*) { reportNotBuilt("getAllGrids"); }
void getRefsToWalls(const ADocument*, ElementId, ElementId, Arr<GeomRef>*) { reportNotBuilt("getRefsToWalls"); }
GeomRef getGeomRefForGeomTagMaybeShared(const Element* element, int tag) { return GeomRef(element->getId(), tag); }

void VWall::getJoinedEndFaces_(int, Arr<const Face*>*) const { reportNotBuilt("VWall::getJoinedEndFaces_"); }
