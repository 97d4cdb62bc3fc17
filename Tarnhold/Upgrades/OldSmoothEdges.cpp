// Hides edges at which two faces meet smoothly; in older documents they are visible.
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Formex/Solids.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/AngleTolerance.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>
#include <utility>

namespace {

// Doesn't touch elements without such edges.
void hideSmoothEdges(Element* element, const kvo::Set<int>* edgeIds = nullptr) {
    // The first search goes through the const element and only asks whether there is something to
    // hide. Nodes for writing are requested only after that.
    Arr<const GBRep*> shown;
    GRepAccessSetter::parseForGeometries(std::as_const(element), &shown, nullptr);
    if (std::none_of(shown.begin(), shown.end(), [&](const GBRep* node) {
            const auto* solid = asKindOf<const Geometry>(node);
            return solid && showsEdgesBetweenTangentFaces(*solid, kTenthOfDegree, edgeIds);
        }))
        return;
    Arr<GBRep*> own;
    // Collected again through the non-const element, since the nodes of the first search are
    // const.
    GRepAccessSetter::parseForGeometries(element, &own, nullptr);
    for (GBRep* node : own)
        if (auto* solid = asKindOf<Geometry>(node))
            hideEdgesBetweenTangentFaces(solid, kTenthOfDegree, edgeIds);
}

// For walls, only corrects edges at cuts.
void hideSmoothEdgesOfCuts(HostObj* host) {
    // Ids of the edges that cut steps have produced. They limit both the test and the hiding to
    // these edges.
    kvo::Set<int> edgeIds;
    if (host->hasGeomSteps())
        for (const GeomStep* cut : host->getGeomSteps().getGList(GStepType::Cut))
            for (int row = 0; row < cut->getEdgeHists().size(); ++row)
                edgeIds.insert(cut->getEdgeHists().getId(row));
    // Without cut edges the host isn't searched at all.
    if (!edgeIds.empty())
        hideSmoothEdges(host, &edgeIds);
}

// Handles the two solids of each complex cut first and then the geometry of the type itself.
void hideSmoothEdgesOfType(FamilySymbol* type) {
    for (int i = 0; i < type->getNumComplexCuts(); ++i) {
        const Geometry *cut = nullptr, *host = nullptr;
        type->getComplexCutInfo(i, nullptr, &cut, &host, nullptr, nullptr);
        // Either solid may be missing, hence the null test in the loop.
        for (const Geometry* solid : {cut, host})
            if (solid && showsEdgesBetweenTangentFaces(*solid, kTenthOfDegree)) {
                // The type must be touched before its solid changes. The cast is needed because
                // getComplexCutInfo only hands out const solids, and it happens only for solids
                // that need the change.
                type->preTouch();
                hideEdgesBetweenTangentFaces(const_cast<Geometry*>(solid), kTenthOfDegree);
            }
    }
    hideSmoothEdges(type);
}

}  // namespace

void DLLAccess_TarnholdImpl::upgradeComplexCuts(ADocument* doc) {
    for (GenSweep* form : getAll<GenSweep>(*doc))
        hideSmoothEdges(form);
    for (GeomCombination* combination : getAll<GeomCombination>(*doc))
        hideSmoothEdges(combination);
    for (FamilySymbol* type : getAll<FamilySymbol>(*doc))
        hideSmoothEdgesOfType(type);
    // Floors, ceilings and roofs are corrected in full. Other hosts keep their smooth edges except
    // where a cut step made them.
    for (HostObj* host : getAll<HostObj>(*doc))
        if (asKindOf<CeilingAndFloor>(host) || asKindOf<RoofBase>(host))
            hideSmoothEdges(host);
        else
            hideSmoothEdgesOfCuts(host);
}
