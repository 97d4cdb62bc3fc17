// Cuts, voids and materials of an instance, which are stored in its type.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeomHistTable.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

namespace {

// The history types of geometry copied from a type.
bool isFromType(int historyType) { return historyType == 65 || historyType == 66; }

// For callers that need a type. Those that accept a missing one call getComputedSymbol() directly
// and stay silent.
const FamilySymbol* getTypeOrWarn(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    if (!type)
        A_WARN("Null FamilySymbol Pointer.");
    return type;
}

// Straight lines set neither flag. Three lines and an arc give only hasArcs, and an ellipse sets
// hasOthers.
struct CutCurves {
    bool hasArcs = false, hasOthers = false;
};
// A null type is allowed and gives the same result as a type without cuts: both flags false.
CutCurves getCutCurves(const FamilySymbol* type) {
    CutCurves found;
    for (int i = 0; type && i < type->getNumCuts(); ++i) {
        const CurveLoop* loop = nullptr;
        type->getCut(i, &loop, nullptr, nullptr);
        for (int j = 0; loop && j < loop->getNumCurves(); ++j) {
            const bool isArc = asKindOf<GArc>(loop->getCurve(j));
            found.hasArcs = found.hasArcs || isArc;
            found.hasOthers = found.hasOthers || (!isArc && !asKindOf<GLine>(loop->getCurve(j)));
        }
    }
    return found;
}

}  // namespace

// ---- The type's graphics and cuts ------------------------------------------------------------------------------

const GRep* FamilyInstance::getGRepFromSymbolImpl() const {
    const FamilySymbol* type = getComputedSymbol();
    return type ? type->getGRep() : nullptr;
}

int FamilyInstance::getNumCutsFromSymbolImpl() const {
    const FamilySymbol* type = getTypeOrWarn(*this);
    return type ? type->getNumCuts() : 0;
}

bool FamilyInstance::getCutFromSymbolImpl(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const {
    const FamilySymbol* type = getTypeOrWarn(*this);
    // Without a type the outputs are not written.
    return type && type->getCut(index, loop, dir, referenceIdx);
}

// Needs at least one arc, with nothing but arcs and lines beside it. A rectangular opening
// therefore gives false.
bool FamilyInstance::instanceHasCutsForArch() const {
    const CutCurves curves = getCutCurves(getComputedSymbol());
    return curves.hasArcs && !curves.hasOthers;
}

// Also true if there are no cuts or no type, so it doesn't prove that there is an opening.
bool FamilyInstance::instanceHasOnlyLinearCuts() const {
    const CutCurves curves = getCutCurves(getComputedSymbol());
    return !curves.hasArcs && !curves.hasOthers;
}

// ---- Whether the opening is symmetrical ------------------------------------------------------------------------

namespace {

// The corners, and two points in each curved part.
Arr<XYZ> sampleCuts(const FamilySymbol* type) {
    Arr<XYZ> points;
    for (int i = 0; type && i < type->getNumCuts(); ++i) {
        const CurveLoop* loop = nullptr;
        type->getCut(i, &loop, nullptr, nullptr);
        for (int j = 0; loop && j < loop->getNumCurves(); ++j) {
            const GCurve& curve = *loop->getCurve(j);
            // Only the end of each curve is added. It is also the start of the next one in the
            // loop, and adding both would count each corner twice.
            points.push_back(curve.getPoint(1.0));
            if (!asKindOf<GLine>(&curve))
                for (const double place : {1.0 / 3, 2.0 / 3})
                    points.push_back(curve.getPoint(place));
        }
    }
    return points;
}

// Whether every point has its own mirror image on the other side of the plane.
bool mirrorsOntoThemselves(const Arr<XYZ>& points, const XYZ& onPlane, const XYZ& normal) {
    // Holds the points whose image hasn't turned up yet. A later point either takes its partner
    // out or waits here itself, so no point can serve as the image of two others.
    Arr<XYZ> unmatched;
    for (const XYZ& point : points) {
        const double height = vecDot(point - onPlane, normal);
        // A point on the plane is its own image and needs no partner.
        if (std::abs(height) < kVecTolerance)
            continue;
        // The normal must have unit length. A point 2 above the plane is moved down by 4, to 2
        // below it.
        const XYZ image = point - 2 * height * normal;
        const auto partner = std::find_if(unmatched.begin(), unmatched.end(), [&](const XYZ& other) {
            return vecAlmostEqual(other, image, kVecTolerance);
        });
        if (partner == unmatched.end())
            unmatched.push_back(point);
        else
            unmatched.erase(partner);
    }
    return unmatched.empty();
}

}  // namespace

// A plane of symmetry is halfway between some pair of points, and contains the centre of all points.
bool FamilyInstance::instanceSymmAboutPlane() const {
    // Fewer than three points count as symmetrical, which includes an instance without a type or
    // cuts.
    const Arr<XYZ> points = sampleCuts(getComputedSymbol());
    if (points.size() < 3)
        return true;
    XYZ center;
    for (const XYZ& point : points)
        center += point / points.size();
    // Tries the plane halfway between each pair. In a rectangle with the corners (0, 0), (4, 0),
    // (4, 2) and (0, 2), the first two give the plane x = 2, which swaps left and right. The
    // diagonal pair (0, 0) and (4, 2) also passes the test of the centre, but (4, 0) finds no
    // partner there.
    for (int i = 0; i < int(points.size()); ++i)
        for (int j = i + 1; j < int(points.size()); ++j) {
            const XYZ middle = (points[i] + points[j]) / 2;
            XYZ normal = points[i] - points[j], toCenter = center - middle;
            // vecUnit() reports an error for a vector without length. Two coinciding points define
            // no plane, so the pair is dropped; but a zero toCenter means that the plane already
            // goes through the centre, so that pair is kept. The test of the centre is cheap and
            // saves the full matching for most pairs that can't succeed.
            if (vecUnit(&normal) || (!vecUnit(&toCenter) && std::abs(vecDot(toCenter, normal)) > kVecTolerance))
                continue;
            if (mirrorsOntoThemselves(points, middle, normal))
                return true;
        }
    return false;
}

// ---- Voids that don't cut the family's own host ----------------------------------------------------------------

void FamilyInstance::getUnattachedCuttingVoids(OwnerArr<Geometry>* voids, bool withSubInstances) const {
    if (!voids) {
        A_WARN("no pGeomArr");
        return;
    }
    // The voids belong to the type, which other instances may share, so copies are moved to the
    // place of the instance. They are added to what the caller's array already holds.
    auto addFrom = [&](const FamilyInstance& instance) {
        Arr<const Geometry*> found;
        const FamilySymbol* type = instance.getComputedSymbol();
        if (!type || !type->hasUnattachedCuttingVoids(&found))
            return;
        for (const Geometry* geometry : found) {
            Owner<Geometry> copy = geometry->copy();
            copy->transform(instance.getTrf());
            voids->append(std::move(copy));
        }
    };
    addFrom(*this);
    if (!withSubInstances)
        return;
    // The voids of a sub-instance are placed with its own transform. Ids without an element are
    // passed over silently.
    for (const auto& [id, index] : m_subInstTable)
        if (const auto* part = getDocument()->getElementAs<FamilyInstance>(id))
            addFrom(*part);
}

// Always includes the sub-instances, so it can be true while getUnattachedCuttingVoids() finds
// nothing without them. Passing null asks the type for the answer alone, without a list.
bool FamilyInstance::instHasUnattachedCuttingVoids() const {
    auto has = [](const FamilyInstance* instance) {
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        return type && type->hasUnattachedCuttingVoids(nullptr);
    };
    if (has(this))
        return true;
    for (const auto& [id, index] : m_subInstTable)
        if (has(getDocument()->getElementAs<FamilyInstance>(id)))
            return true;
    return false;
}

// ---- Materials and styles --------------------------------------------------------------------------------------

ElementId FamilyInstance::getMaterialIdForGeomTag(int tag) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        return ElementId();
    // Without geometry of its own, the instance shows that of the type, and the tag can be used
    // there directly.
    if (!instanceHasOwnGeometry(this))
        return type->getMaterialIdForGeomTag(tag);
    // Copied geometry has its own ids, so the history has to lead back to the tag in the type. If
    // tag 40 has a history of type 66 with key 7, the type is asked for the material of 7.
    const CopyGeomToInstGStep* step = CopyGeomToInstGStep::getCopyStep(this);
    CurveHist history;
    if (!step || !step->getCurveHistForId(tag, &history))
        return ElementId();
    if (isFromType(history.getType()))
        return type->getMaterialIdForGeomTag(history.getKey(1));
    A_WARN("getMaterialIdForGeomTag(): CopiedGeometryHE or FamSymGeometryHE expected");
    return ElementId();
}

// The result is empty, not partly filled, if the instance has no geometry of its own, no copy step
// or no type.
void FamilyInstance::getGeomTag2MaterialIdMap(kvo::Map<int, ElementId>& materials) const {
    materials.clear();
    if (!instanceHasOwnGeometry(this)) {
        A_WARN("Calling getGeomTag2MaterialIdMap() on family instance without own geometry...");
        return;
    }
    const CopyGeomToInstGStep* step = CopyGeomToInstGStep::getCopyStep(this);
    const FamilySymbol* type = getComputedSymbol();
    if (!step || !type)
        return;
    const GeomHistTable& histories = step->getCurveHists();
    for (int row = 0; row < histories.size(); ++row) {
        // The first key is the history type and the second is the tag in the type. A row with id
        // 40 and keys {65, 7} stores the material of tag 7 under 40.
        const int id = histories.getId(row), *keys = histories.getKeys(row);
        const ElementId material = isFromType(keys[0]) ? type->getMaterialIdForGeomTag(keys[1]) : ElementId();
        // The table can have rows for geometry that the instance doesn't have, and these must not
        // get into the map.
        if (material.isValid() && getGeometryFromId(id))
            materials[id] = material;
    }
}

ElementId FamilyInstance::getSegmentedCurveGStyleId(int end) const {
    if (end != 0 && end != 1)
        return A_WARNED(ElementId(), "Invalid parameter in getSegmentedCurveGStyleId");
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    // Index 0 is the start and 1 the end, which is why other values are refused above. Any use but
    // column and brace counts as a beam; a brace with end 1 gets OST_BraceEndSegment.
    const ElementId categories[2] = {use == StructuralType::Column  ? OST_ColumnStartSegment
                                     : use == StructuralType::Brace ? OST_BraceStartSegment
                                                                    : OST_BeamStartSegment,
                                     use == StructuralType::Column  ? OST_ColumnEndSegment
                                     : use == StructuralType::Brace ? OST_BraceEndSegment
                                                                    : OST_BeamEndSegment};
    return CategoryTableInterface(getDocument()).getGStyleId(categories[end], 1);
}

GRep* FamilyInstance::createBaseGRep_() const {
    GRep* graphics = InsertableInst::createBaseGRep_();
    const FamilySymbol* type = getComputedSymbol();
    // If the type is missing or inactive or has no family, the graphics keep the style and object
    // type from the base class. The base class may also return null, which is passed on.
    const Family* family = type && type->isActive() ? type->getSymbolFamily() : nullptr;
    if (graphics && family) {
        const CategoryTableInterface* categories = getDocument()->getStyleSettings()->getCategoryTable();
        graphics->setGStyleId(categories->getGStyleId(family->getFamilyCategoryId(), 1));
        graphics->setObjectType(family->isModel() ? 3 : 2);
    }
    return graphics;
}

bool FamilyInstance::useCoarseModelGRepInNonCoarseViews_(ViewDetailLevel::Enum) const { return false; }
