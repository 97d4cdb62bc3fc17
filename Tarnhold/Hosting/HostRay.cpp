/*
 * Sends a ray to the test for the host's kind and reports the point, the normal and a pick of what
 * was hit. Floors and ceilings are tested here against their top faces, while the site and the
 * duct systems run their own tests behind the two access singletons. The first kind that matches
 * gives the final answer, so a ray that misses a floor isn't tried on anything else.
 */
#include "Hosting/HostRay.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "Wallix/SketchedHost.h"

namespace {

void setPick(Owner<Pick>* pick, const Element* host, int tag) {
    if (!pick)
        return;
    *pick = Owner<Pick>(new Pick(host->getId()));
    if (tag != -1) {
        (*pick)->pushTag(tag);
        (*pick)->setSurface(-1);
    }
}

// The first top face that the ray hits.
bool intersectTop(const CeilingAndFloor& host, const GLine& ray, XYZOut point, XYZOut normal, Owner<Pick>* pick,
                  bool within, bool* isPlanar) {
    Arr<int> faceIds;
    if (host.getTopOrBottomFaces(true, &faceIds) || faceIds.empty())
        return false;
    // List order decides which face wins, not the distance along the ray.
    for (int id : faceIds) {
        const auto* face = asKindOf<Face>(host.getGeometryFromId(id));
        Arr<UV> hits;
        // With several top faces the hit must lie inside the face being tried, even without
        // `within`. Otherwise the first face could claim a point that belongs to its neighbour.
        if (!face || !intersectFaceWithLine(*face, ray, &hits, kVecTolerance, within || faceIds.size() > 1) ||
            hits.empty())
            continue;
        face->evaluate(hits[0], point, normal);
        if (isPlanar)
            *isPlanar = face->isPlanar();
        setPick(pick, &host, id);
        return true;
    }
    return false;
}

}  // namespace

bool intersectHostWithRay(const Element* host, const GLine& ray, XYZOut point, XYZOut normal, Owner<Pick>* pick,
                          int* part, bool within, bool* isPlanar) {
    if (isPlanar)
        *isPlanar = false;
    if (!host)
        return false;
    if (const auto* floor = asKindOf<CeilingAndFloor>(host))
        return intersectTop(*floor, ray, point, normal, pick, within, isPlanar);
    // Receives the site's part if the caller didn't ask for it, and for ducts the tag that goes
    // into the pick.
    int hit = -1;
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    if (site.isSurface(host)) {
        if (!site.intersectSurface(host, ray, point, normal, part ? part : &hit))
            return false;
        setPick(pick, host, -1);
        return true;
    }
    if (!systems.canHost(host) || !systems.intersectHost(host, ray, point, normal, &hit, nullptr))
        return false;
    setPick(pick, host, hit);
    return true;
}
