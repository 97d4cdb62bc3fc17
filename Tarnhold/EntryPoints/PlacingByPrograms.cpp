// Places a component for programs, which only give the type and position; the module determines the rest.
#include "Adaptive/ManageFlexGeomFamRef.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Ductory/MEPCurve.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Hosting/FaceSearch.h"
#include "Hosting/FamInstUtil.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "Placement/StoreyAtFace.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeShape.h"
#include "Wallix/FaceWall.h"
#include "Wallix/HostInfill.h"
#include "Wallix/VWall.h"

#include <cmath>
#include <limits>

namespace {

constexpr FailureDefinitionId kNotPlaced{"6D1B9E47-3C52-4FA8-9B0E-72A5C8D4E613"};
const RegisterFailureDefinition kFailure =
    defineFailure(kNotPlaced, FailureSeverity::Warning, {"String_Family_NotPlacedBecause"})
        .addExtraString({"IDS_SYMBOL", 8368})
        .addExtraString({"IDS_DESCRIPTION", 10873});

void reportPlacementObstacle(ADocument* doc, const FamilySymbol& type, const ResourceId& obstacle) {
    Owner<FailureMessage> failure(new FailureMessage(kNotPlaced));
    failure->setMessageStrings(type.getFullName(), AString::loadStr(obstacle));
    doc->postFailure(std::move(failure));
}

// Allows for the thickness of a wall at its corners.
bool liesBeyondWall(const VWall& wall, const XYZ& point) {
    const auto* line = asKindOf<GLine>(wall.getCurve());
    for (int end = 0; line && end < 2; ++end) {
        XYZ outward = line->getEnd(end) - line->getEnd(1 - end);
        if (!vecUnit(&outward) && vecDot(point - line->getEnd(end), outward) > wall.getWidth())
            return true;
    }
    return false;
}

// The reason why components of this type can't be placed in this way (at a point or along a line), if any.
ResourceId findPlacementObstacle(const ADocument& doc, const FamilySymbol& type, bool isAlongLine,
                                 const Element* host) {
    if (type.isInplaceFamSym())
        return "IDS_PLACED_ONCE";
    if (!type.canCreateInstanceOfSymbolInFamily(doc.getOwnerFamilyBase()))
        return "IDS_PLACED_IN_OTHER_FAMILIES";
    if (type.getCategoryId() == OST_CurtainWallMullions || isSymbolCurtainWallPanel(&type))
        return "IDS_PLACED_BY_GRID";
    using Placement = FamilyPlacementType;
    const Placement::Enum placement = FreeInstCreator::getFamilyPlacementType(&type);
    if (isOneOf(placement, {Placement::ViewBased, Placement::CurveBasedDetail}) && !doc.getOwnerFamilyBase()) {
        const auto* view = asKindOf<DBView>(host);
        if (!view)
            return "IDS_PLACED_IN_VIEW";
        if (!FreeInstCreator::areViewAndSymbolCompatibleFor2dInstanceAtPoint(view, type.getCategoryId()))
            return "IDS_PLACED_IN_OTHER_VIEWS";
    }
    const bool needsLine =
        isOneOf(placement, {Placement::CurveBased, Placement::CurveBasedDetail, Placement::CurveDrivenStructural});
    if (needsLine == isAlongLine)
        return {};
    return needsLine ? "IDS_PLACED_ALONG_LINE" : "IDS_PLACED_AT_POINT";
}

// The reason why the component can't be placed there, if any.
ResourceId findObstacle(const ADocument& doc, const FamilySymbol& type, const XYZ& point, const Element* host) {
    if (const ResourceId wrongWay = findPlacementObstacle(doc, type, false, host); wrongWay.isValid())
        return wrongWay;
    const auto kind = FamHost::FamilyHosts(type.getFamilyHostType(0));
    const auto* wall = asKindOf<VWall>(host);
    const auto isHostOf = [&] {
        return host && FamInstUtil::canPlaceInHostElem(&doc, nullptr, kind, true, false, host->getId(), nullptr,
                                                       nullptr, nullptr, nullptr);
    };
    if (!type.isStandAlone() && (!host || (kind == FamHost::Wall && !wall && !isHostOf())))
        return "IDS_PLACED_IN_WALL";
    if (!type.isStandAlone() && wall && wall->hasCurtainWallType_())
        return "IDS_CURTAIN_WALL_HAS_PANELS";
    if (!type.isStandAlone() && wall && liesBeyondWall(*wall, point))
        return "IDS_PLACED_BEYOND_WALL";
    if (kind == FamHost::Floor &&
        (wall || (asKindOf<FamilyInstance>(host) && getHostTypeForFamilyInstance(host) != FamHost::Floor)))
        return "IDS_PLACED_ON_FLOOR";
    // Only components made for faces follow the plane or component below them.
    if (kind == FamHost::None && FreeInstCreator::getFamilyPlacementType(&type) == FamilyPlacementType::OneLevelBased) {
        if (asKindOf<SketchPlane>(host) && !host->getAssocLevelId().isValid())
            return "IDS_PLACED_ON_PLANE";
        if (asKindOf<FamilyInstance>(host) && getHostTypeForFamilyInstance(host) == FamHost::None)
            return "IDS_PLACED_ON_COMPONENT";
        if (asKindOf<MEPCurve>(host))
            return "IDS_PLACED_IN_PIPE";
    }
    const bool hangs = kind == FamHost::Ceiling || kind == FamHost::Roof;
    if (hangs && !isHostOf())
        return kind == FamHost::Ceiling ? "IDS_PLACED_IN_CEILING" : "IDS_PLACED_IN_ROOF";
    return {};
}

// Whether the shape of the type affects what is placed, or what it is placed in.
bool needsShape(const ADocument& doc, const FamilySymbol& type) {
    if (doc.getOwnerFamilyBase() || type.getSymbolFamily()->hasAnyCuts() ||
        (type.getFamilyHostType(0) == FamHost::Wall && !type.isStandAlone()))
        return true;
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(&type, &cells);
    return !cells.empty();
}

FamilyInstance* addInstance(ADocument* doc, const FamilySymbol& type, XYZ at, ElementId hostId, ElementId levelId,
                            const InplaceInsertionHelper* placeOnShape = nullptr) {
    FamilyInstance* instance = FamilyInstance::create(doc, at.data(), type.getId(), nullptr, hostId, levelId);
    if (!instance)
        return nullptr;
    if (placeOnShape)
        *instance->initInplaceInsertionHelper() = *placeOnShape;
    doc->addElement(instance);
    instance->setInstanceOrigin(at, false);  // components on a level or floor measure their height from there
    return instance;
}

// The given level, or the storey that the point is on in this host, otherwise the level below it.
ElementId findStorey(const ADocument* doc, const Element* host, const XYZ& point) {
    if (asKindOf<Level>(host))
        return host->getId();
    const auto* wall = asKindOf<VWall>(host);
    const ElementId ofHost = wall ? findStoreyInWall(*wall, point.z) : host ? host->getAssocLevelId() : ElementId();
    return ofHost.isValid() ? ofHost : findLevelBelow(doc, point.z);
}

XYZ addDefaultElevation(const FamilySymbol& type, const XYZ& point) {
    return point + XYZ(0.0, 0.0, type.getDefaultElevation());
}

// ---- In-place hosts

// Whether a component for walls, floors, ceilings or roofs can be placed on a face of this freely shaped host.
bool sitsOnShape(const FamilySymbol& type, const Element* host) {
    const int kind = type.getFamilyHostType(0);
    if (asKindOf<FaceWall>(host))
        return kind == FamHost::Wall || kind == FamHost::Roof;
    return kind != FamHost::None && getHostTypeForFamilyInstance(host) == kind;
}

// Finds the position on the side of a wall closest to the point, otherwise on top. False if the host doesn't extend
// that far.
bool findPlaceOnShape(const Element& host, const XYZ& point, InplaceInsertionHelper* place) {
    XYZ outward(0.0, 0.0, 1.0);
    if (isFreeFormWall(&host)) {
        UV uv;
        const int side = getFaceIdForInsert(&host, point, nullptr, &uv);
        const auto* instance = asKindOf<FamilyInstance>(&host);
        const Element* shape = instance ? instance->getComputedSymbol() : &host;
        const auto* face = shape ? asKindOf<Face>(shape->getGeometryFromId(side)) : nullptr;
        if (!face || face->evaluate(uv, nullptr, &outward))
            return false;
        outward = getTrfOfShape(&host).mapVector(outward);
    }
    place->setTargetRays(&point, &outward, &point);
    return place->computeInsertLocationFromRays(&host, true) == Err_Success;
}

Instance* placeOnShape(ADocument* doc, const FamilySymbol& type, const XYZ& point, const Element& host) {
    const XYZ at = addDefaultElevation(type, point);
    InplaceInsertionHelper place;
    if (findPlaceOnShape(host, at, &place))
        return addInstance(doc, type, at, host.getId(), findStorey(doc, &host, point), &place);
    const bool isWall = type.getFamilyHostType(0) == FamHost::Wall;
    reportPlacementObstacle(doc, type, isWall ? "IDS_PLACED_BEYOND_WALL" : "IDS_PLACED_ON_FACE");
    return nullptr;
}

// ---- Faces and planes

struct FoundFace {
    Pick pick;
    XYZ foot;     // projection of the point
    XYZ outward;  // normal of the face
};

// The solids of the host with their transforms. Components can have several, of their own or of their type.
void findSolids(const Element& host, Arr<const Geometry*>* solids, Arr<Trf>* trfs) {
    if (const Geometry* own = asKindOf<Instance>(&host) ? nullptr : host.getGeometry()) {
        solids->append(own);
        trfs->append(Trf());
    } else {
        parseForGeometryIn3d(host.getGRep(), solids, trfs);
    }
}

// The face closest to both ends of a line, or to a point. At edges, the larger face wins, so a component at the foot of
// a wall is placed on its side.
bool findNearestFace(const Element& host, const Arr<const Geometry*>& solids, const Arr<Trf>& trfs,
                     const XYZ (&ends)[2], FoundFace* found) {
    double nearest = std::numeric_limits<double>::max(), largest = 0.0;
    for (int k = 0; k < solids.size(); ++k) {
        const Trf inSolid = trfs[k].invert();
        for (int i = 0; i < solids[k]->getNumFaces(); ++i) {
            const Face* face = solids[k]->getFace(i);
            XYZ feet[2];
            double distance = 0.0;
            const auto isAbove = [&](int end) {
                UV uv;
                const XYZ point = inSolid.mapPoint(ends[end]);
                if (face->projectPntToSurf(point, &uv, nullptr, &feet[end]))
                    return false;
                distance = std::max(distance, vecDist(point, feet[end]));
                return distance <= nearest + kVecTolerance && face->isPntWithinFace(feet[end], kVecTolerance);
            };
            if (!isAbove(0) || !isAbove(1))
                continue;
            const double area = face->getArea();
            if (distance >= nearest - kVecTolerance && area <= largest)
                continue;
            const GeomRef ref = getRefToShownFace(host, *face);
            Pick pick;
            if ((!host.getGeometry() && getGNodeFromGeomRef(&host, ref) != face) ||  // a nested part has other faces
                !host.convertGeomRefToPick(ref, &pick))
                continue;
            nearest = distance;
            largest = area;
            *found = {pick, trfs[k].mapPoint(feet[0]), trfs[k].mapVector(face->getNormal(feet[0]))};
        }
    }
    return !found->pick.isNull();
}

// Along a window, the line is on the wall faces at both sides; next to a door, on the wall beside it. Only if the line
// is on no face at all, the closest one is used.
bool findFaceAlong(const Element& host, const Arr<const Geometry*>& solids, const Arr<Trf>& trfs, const XYZ& from,
                   const XYZ& to, FoundFace* found) {
    const XYZ middle = 0.5 * (from + to);
    const XYZ places[][2] = {{from, to}, {middle, middle}, {from, from}, {to, to}};
    for (const XYZ(&ends)[2] : places) {
        FoundFace face;
        const auto isOn = [&](const XYZ& end) {
            return std::fabs(vecDot(end - face.foot, face.outward)) < kVecTolerance;
        };
        if (findNearestFace(host, solids, trfs, ends, &face) && isOn(from) && isOn(to)) {
            *found = face;
            return true;
        }
    }
    return findNearestFace(host, solids, trfs, places[0], found) ||
           findNearestFace(host, solids, trfs, places[1], found);
}

// For curtain walls, this is a face of a panel. If there is no suitable face, a warning is posted.
bool findFaceFor(ADocument* doc, const FamilySymbol& type, const Element* host, const XYZ& from, const XYZ& to,
                 FoundFace* found) {
    const XYZ middle = 0.5 * (from + to);
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    const Element* carrier = DLLAccess_Mullara::getInstance().getPanelNear(host, middle);
    if (carrier)
        findSolids(*carrier, &solids, &trfs);
    if (carrier && (vecAlmostEqual(from, to) ? findNearestFace(*carrier, solids, trfs, {from, to}, found)
                                             : findFaceAlong(*carrier, solids, trfs, from, to, found)))
        return true;
    reportPlacementObstacle(doc, type, "IDS_PLACED_ON_FACE");
    return false;
}

// Upright on vertical faces, and along the X axis on horizontal ones.
Instance* placeOnFace(ADocument* doc, const FamilySymbol& type, const XYZ& point, const Element* host) {
    FoundFace face;
    if (!findFaceFor(doc, type, host, point, point, &face))
        return nullptr;
    XYZ right = vecCross({0.0, 0.0, 1.0}, face.outward);
    if (vecLength(right) < kVecTolerance || vecUnit(&right))
        right = {1.0, 0.0, 0.0};
    FamilyInstance* instance = nullptr;
    FreeInstCreator::createPointBasedInstanceOnFace(doc, nullptr, type.getId(), face.pick, face.foot, right,
                                                    findStoreyAtFace(doc, host, face.foot, face.outward), &instance,
                                                    true);
    return instance;
}

// By default, the work plane is on the level below, and the component is as high above it as the point. Without levels
// the plane isn't hosted.
Instance* placeOnPlane(ADocument* doc, const FamilySymbol& type, const XYZ& point, const SketchPlane* plane) {
    const ElementId levelId = findStorey(doc, plane, point);
    if (!plane) {
        const auto* level = doc->getElementAs<Level>(levelId);
        Owner<PlaneRef> ref = level ? newOnDatumPlaneRef(level) : Owner<PlaneRef>(new DummyPlaneRef(Trf()));
        auto* added = new SketchPlane(doc, std::move(ref), ElementId());
        doc->addElement(added);
        plane = added;
    }
    return addInstance(doc, type, point, plane->getId(), levelId);
}

// The plane through the line that is as close to horizontal as possible.
Trf makeFrameThrough(const XYZ& from, const XYZ& to) {
    XYZ along = to - from, across = vecCross({0.0, 0.0, 1.0}, along);
    vecUnit(&along);
    if (vecLength(across) < kVecTolerance || vecUnit(&across))
        across = {0.0, 1.0, 0.0};
    return Trf(along, across, vecCross(along, across), from);
}

Instance* placeLineOnFace(ADocument* doc, const FamilySymbol& type, const XYZ& from, const XYZ& to,
                          const Element* host) {
    FoundFace face;
    if (!findFaceFor(doc, type, host, from, to, &face))
        return nullptr;
    const auto lay = [&](const XYZ& point) { return point - vecDot(point - face.foot, face.outward) * face.outward; };
    const GLine line(lay(from), lay(to));
    if (line.isTooShort())
        return nullptr;  // it is perpendicular to the face
    FamilyInstance* instance = nullptr;
    FreeInstCreator::createLineBasedInstanceOnFace(doc, nullptr, type.getId(), face.pick, &line,
                                                   findStoreyAtFace(doc, host, face.foot, face.outward), &instance,
                                                   true);
    return instance;
}

Instance* placeInView(ADocument* doc, const FamilySymbol& type, const XYZ& point, const DBView* view) {
    XYZ at = point;
    FamilyInstance* instance = FamilyInstance::create(doc, at.data(), type.getId());
    if (!instance)
        return nullptr;
    instance->setOwnerDBView(view);
    doc->addElement(instance);
    return instance;
}

// The line is placed on its level, otherwise on a separate plane. Detail components belong to the view.
Instance* placeLineInSpace(ADocument* doc, const FamilySymbol& type, const XYZ& from, const XYZ& to,
                           const DBView* view) {
    const GLine line(from, to);
    if (line.isTooShort())
        return nullptr;
    const auto* level = doc->getElementAs<Level>(findLevelBelow(doc, from.z));
    const bool isOnLevel =
        level && std::fabs(from.z - level->getElevation()) < kVecTolerance && std::fabs(to.z - from.z) < kVecTolerance;
    auto* plane = new SketchPlane(
        doc, isOnLevel ? newOnDatumPlaneRef(level) : Owner<PlaneRef>(new DummyPlaneRef(makeFrameThrough(from, to))),
        ElementId());
    doc->addElement(plane);
    FreeInstCreator creator(doc, view, type.getId(), true);
    creator.setSketchPlaneId(plane->getId());
    creator.setCurve(line.copy().release());
    creator.requestCopyParams(nullptr);
    FamilyInstance* instance = nullptr;
    creator.createFamilyInstance(&instance, FreeInstCreator::Permanent);
    if (!instance)
        doc->deleteElementAndChildren(plane->getId());
    return instance;
}

// ---- Levels and hosts

// The column gets the height of its family, with its base at the point.
Instance* placeBetweenLevels(ADocument* doc, const FamilySymbol& type, const XYZ& point, const Element* host) {
    const ElementId levelId = findStorey(doc, host, point);
    FamilyInstance* column = addInstance(doc, type, point, ElementId(), levelId);
    const auto* level = doc->getElementAs<Level>(levelId);
    if (!column || !level)
        return column;
    FreeInstCreator::setLevelDataInColumn(doc, column, levelId, ElementId(), false, 0.0);
    for (const ElementId end : {FAMILY_TOP_LEVEL_OFFSET_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM})  // not upside down
        if (const Owner<ParameterValue> value = column->getParameterValue(end); value && value->isDouble()) {
            const DoubleParameterValue raised(value->asDouble() + point.z - level->getElevation());
            column->setParameterValue(end, &raised);
        }
    return column;
}

// Components placed against a wall, such as cupboards, were drawn on one side of it, either outside or inside.
bool isOnOtherSideThan(const XYZ& point, const FamilyInstance& instance, const VWall& wall) {
    XYZ center, inWall, onWall, outward;
    instance.getAproxCenter(&center);
    instance.getInsertionPointInSym(&inWall);
    return !isDoorOrWindow(&instance) && !instance.getComputedSymbol()->getSymbolFamily()->hasAnyCuts() &&
           !wall.projectInsertPosition(point, &onWall, &outward) &&
           vecDot(point - onWall, outward) * (center.y - inWall.y) < -kVecTolerance;
}

// Components in a wall are drawn with the exterior on the left of its location line.
void turnToSide(FamilyInstance* instance, const XYZ& point) {
    const auto* wall = asKindOf<VWall>(instance->getHost());
    if (!wall || instance->getComputedSymbol()->isStandAlone() ||
        wall->isFlipped_() == isOnOtherSideThan(point, *instance, *wall))
        return;
    instance->flipX();
    instance->flipY();
}

Instance* placeOnStorey(ADocument* doc, const FamilySymbol& type, const XYZ& point, const Element* host) {
    const bool isAdaptive = FreeInstCreator::getFamilyPlacementType(&type) == FamilyPlacementType::Adaptive;
    const bool isCarried = asKindOf<HostObj>(host) || asKindOf<FamilyInstance>(host) || asKindOf<SketchPlane>(host) ||
                           DLLAccess_Terrane::getInstance().isSurface(host);
    FamilyInstance* instance = addInstance(doc, type, isAdaptive ? point : addDefaultElevation(type, point),
                                           isCarried ? host->getId() : ElementId(), findStorey(doc, host, point));
    if (instance)
        turnToSide(instance, point);
    return instance;
}

// Chooses the way of placing that the type requires. There are no obstacles.
Instance* placeAsRequired(ADocument* doc, const FamilySymbol& type, const XYZ& point, const Element* host) {
    using Placement = FamilyPlacementType;
    const Placement::Enum placement = FreeInstCreator::getFamilyPlacementType(&type);
    const auto* view = asKindOf<DBView>(host);
    const auto* plane = asKindOf<SketchPlane>(host);
    if (placement == Placement::ViewBased && view)
        return placeInView(doc, type, point, view);
    if (placement == Placement::WorkPlaneBased)
        return host && !plane ? placeOnFace(doc, type, point, host) : placeOnPlane(doc, type, point, plane);
    if (placement == Placement::TwoLevelsBased)
        return placeBetweenLevels(doc, type, point, host);
    return sitsOnShape(type, host) ? placeOnShape(doc, type, point, *host) : placeOnStorey(doc, type, point, host);
}

// A panel that is placed by its points gets them at once, so that the caller can move them in the same transaction.
void addPlacementPoints(ADocument* doc, const FamilyInstance* instance) {
    if (instance && isValidFamInstForFlexGeomFamRef(instance) &&
        !doc->regenerate(RegenerateOptions("placeInstance")))  // they are created at its position
        manageFlexGeomFamRef(doc, instance->getId());
}

// The view that contains the content of an annotation family. Null in other documents.
const DBView* findPaper(const ADocument& doc) {
    const FamilyBase* family = doc.getOwnerFamilyBase();
    const Arr<DBView*> views = family && family->is2d() ? doc.getAllDBViews() : Arr<DBView*>();
    return views.empty() ? nullptr : views[0];
}

}  // namespace

Instance* DLLAccess_TarnholdImpl::placeInstanceAlong(ADocument* doc, ElementId typeId, const XYZ& from, const XYZ& to,
                                                     const Element* host) {
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type)
        return nullptr;
    const EarlierCalls::Whole call(doc);
    if (const ResourceId obstacle = findPlacementObstacle(*doc, *type, true, host); obstacle.isValid()) {
        reportPlacementObstacle(doc, *type, obstacle);
        return nullptr;
    }
    if (FreeInstCreator::getFamilyPlacementType(type) == FamilyPlacementType::CurveDrivenStructural)
        return createFraming(doc, from, to, typeId, false);
    const DBView* view = host ? asKindOf<DBView>(host) : findPaper(*doc);
    return host && !view ? placeLineOnFace(doc, *type, from, to, host) : placeLineInSpace(doc, *type, from, to, view);
}

Instance* DLLAccess_TarnholdImpl::placeInstance(ADocument* doc, ElementId typeId, const XYZ& point,
                                                const Element* host) {
    auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type)
        return nullptr;
    const HolesMayWait waiting(asKindOf<VWall>(host) && !type->isStandAlone());
    const EarlierCalls::Whole call(doc);
    if (type->getFamilyHostType(0) == FamHost::Wall)  // signs are placed on the face of the solid wall
        host = getWallAround(host);
    if (const ResourceId obstacle = findObstacle(*doc, *type, point, host); obstacle.isValid()) {
        reportPlacementObstacle(doc, *type, obstacle);
        return nullptr;
    }
    if (!type->isActive() && needsShape(*doc, *type))
        makeShape(doc, type);
    Instance* placed = placeAsRequired(doc, *type, point, host);
    addPlacementPoints(doc, asKindOf<FamilyInstance>(placed));
    return placed;
}
