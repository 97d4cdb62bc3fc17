#include "Wallix/WallEndGStep.h"

#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCurveDriver.h"

#include <algorithm>

A_CLASS_DEF(WallEndGStep, GeomStep, A_CREATE)
A_FIELDS(WallEndGStep, 1, A_F(m_end))

namespace {

const XYZ kUp(0.0, 0.0, 1.0);

// One wall as it looks from a place where others meet it.
struct WallAt {
    const VWall* wall;
    int end;  // 0 or 1; more for one that runs past

    // The side to the left, or to the right, of who looks from the end into the wall.
    int getSide(bool isLeft) const { return (end == 0) == isLeft ? 0 : 1; }
    XYZ getDirection() const {
        const XYZ along = wall->getCurve()->getTangent(end);
        return end == 0 ? along : -along;
    }
    XYZ getPoint() const { return wall->getCurve()->getEnd(end); }
};

Owner<Surface> makeSurfaceOfSide(const VWall& wall, int side) {
    const Owner<GCurve> curve = wall.makeSideCurve(side);
    if (!curve)
        return nullptr;
    if (const auto* arc = asKindOf<GArc>(curve.get()))
        return Owner<Surface>(new Cylinder(arc->getCenter(), kUp, arc->getRadius()));
    return Owner<Surface>(new Plane(vecCross(curve->getTangent(0), kUp), curve->getEnd(0)));
}

// Not when one of them was turned away.
bool canMeet(const WallAt& a, const WallAt& b) {
    const GCurve& curveA = *a.wall->getCurve();
    const Owner<GCurve> curveB = copyCurveAtHeightOf(*a.wall, *b.wall);
    XYZ crossing;
    return !intersectCurvesNearPnt(curveA, *curveB, a.getPoint(), false, false, &crossing) ||
           (canEndAt(curveA, a.end, crossing) && canEndAt(*curveB, b.end, crossing));
}

// The upright plane through both corners, the inner and the outer one. Null for walls that go straight on.
Owner<Surface> makeMitre(const WallAt& a, const WallAt& b) {
    if (!canMeet(a, b))
        return nullptr;
    XYZ corners[2];
    for (int i = 0; i < 2; ++i) {
        const Owner<GCurve> sideA = a.wall->makeSideCurve(a.getSide(i == 0));
        const Owner<GCurve> sideB = b.wall->makeSideCurve(b.getSide(i != 0));
        if (!sideA || !sideB)
            return nullptr;
        const double height = sideA->getEnd(0).z;
        sideB->move({0.0, 0.0, height - sideB->getEnd(0).z});
        if (!intersectCurvesNearPnt(*sideA, *sideB, {a.getPoint().x, a.getPoint().y, height}, false, false,
                                    &corners[i]))
            return nullptr;
    }
    XYZ normal = vecCross(corners[1] - corners[0], kUp);
    return vecUnit(&normal) ? nullptr : Owner<Surface>(new Plane(normal, corners[0]));
}

// The side of a wall that ends here too, for a third one.
Owner<Surface> makeSideInCorner(const WallAt& wall, const WallAt& other) {
    const double turn = vecCross(other.getDirection(), wall.getDirection()).z;
    return std::fabs(turn) < 1e-3 ? nullptr : makeSurfaceOfSide(*other.wall, other.getSide(turn > 0.0));
}

// Of one thickness, and straight on.
bool isOneLine(const WallAt& a, const WallAt& b) {
    return vecsAreParallel(a.getDirection(), b.getDirection()) && almostEqual(a.wall->getWidth(), b.wall->getWidth());
}

// Of three and more walls those make the corner that go on in one line, or else the thickest two: the others end on a
// side that reaches as far as the corner does.
Owner<Surface> findTarget(const ADocument& doc, const VWall& wall, int end) {
    Arr<EndInfo> members;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
    const WallAt self{&wall, end};
    Arr<WallAt> corner;
    for (const EndInfo& info : members) {
        const auto* member = doc.getElementAs<VWall>(info.getElementId());
        if (!member || !member->getCurve() || member->hasCurtainWallType_())
            continue;  // without a solid there is nothing to meet
        if (info.getEnd() < 2) {
            corner.push_back({member, info.getEnd()});
            continue;
        }
        const int side = whichSideIsJoinOn(&wall, end, member);
        return side < 0 ? nullptr : makeSurfaceOfSide(*member, side);
    }
    if (corner.size() > 2 && !isOneLine(corner[0], corner[1]))
        std::stable_sort(corner.begin(), corner.end(), [](const WallAt& a, const WallAt& b) {
            return a.wall->getWidth() > b.wall->getWidth() + kVecTolerance;
        });
    int place = 0;
    while (place < corner.size() && (corner[place].wall->getId() != wall.getId() || corner[place].end != end))
        ++place;
    if (corner.size() < 2 || place == corner.size())
        return nullptr;
    if (place < 2)
        return makeMitre(self, corner[1 - place]);
    Owner<Surface> side = makeSideInCorner(self, corner[0]);
    return side ? std::move(side) : makeSideInCorner(self, corner[1]);
}

// The side that no insert cuts goes as far as the one that is seen. It keeps its id.
void endHiddenSide(GRep* graphics, const Geometry& solid, const GeomStep& body, int side) {
    const Face* seen = solid.getFaceWithTag(body.getFaceId(FaceHist(FaceHistoryKind::SweepSide, side)));
    const int id = body.getFaceId(FaceHist(HostBodyGStep::kUncutSide, side));
    Arr<GNode*> found;
    parseForGNodes_(
        graphics,
        [id](const GNode* node) {
            const auto* geometry = asKindOf<Geometry>(node);
            return geometry && geometry->getFaceWithTag(id) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &found);
    if (!seen || found.empty())
        return;
    auto* faces = static_cast<Geometry*>(found[0]);
    kvo::Map<const Edge*, Edge*> edges;
    Owner<Face> copy = seen->standAloneCopy(nullptr, nullptr, &edges);
    for (const auto& [edge, own] : edges)
        own->setTag(-1);  // those of the solid keep their names
    faces->removeFace(faces->getFaceWithTag(id));
    Face* added = faces->acquireFace(std::move(copy));
    added->setTag(id);
    added->setDisplayCode(DisplayCode::Hidden);
}

// Of one wall, which ends there too or runs past. Where the angle between them is blunt, that with the corner of its
// end reaches farthest.
double getRoomTakenBy(const WallAt& member, const WallAt& self) {
    const GCurve& curve = *self.wall->getCurve();
    const bool endsBlunt = member.end < 2 && vecDot(member.getDirection(), self.getDirection()) < 0.0;
    double taken = 0.0;
    for (const int side : {0, 1}) {
        const Owner<GCurve> line = member.wall->makeSideCurve(side);
        if (!line)
            continue;
        line->move({0.0, 0.0, self.getPoint().z - line->getEnd(0).z});
        XYZ corner = self.getPoint();
        if (endsBlunt)
            corner = line->getEnd(side == 0 ? 1 - member.end : member.end);  // the sides run round the wall
        else
            intersectCurvesNearPnt(curve, *line, self.getPoint(), false, false, &corner);
        taken = std::max(taken, vecDot(corner - self.getPoint(), self.getDirection()));
    }
    return taken;
}

// Those in the cells of a front follow that, and it can't follow them.
Arr<WallAt> findOthersAtEnd(const VWall& wall, int end) {
    Arr<EndInfo> members;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
    Arr<WallAt> others;
    for (const EndInfo& info : members) {
        const auto* member = wall.getDocument()->getElementAs<VWall>(info.getElementId());
        if (member && member != &wall && member->getCurve() && !member->isHostPanel_())
            others.push_back({member, info.getEnd()});
    }
    return others;
}

}  // namespace

double getRoomTakenAtEnd(const VWall& wall, int end) {
    double taken = 0.0, own[2], span[2];
    if (!wall.getCurve() || wall.getZSpan(own))
        return taken;
    const double half = 0.5 * (own[1] - own[0]) + kVecTolerance;  // of its height: above a low wall it goes on
    for (const WallAt& member : findOthersAtEnd(wall, end))
        if (!member.wall->hasCurtainWallType_() && !member.wall->getZSpan(span) &&
            std::min(span[1], own[1]) - std::max(span[0], own[0]) > half)
            taken = std::max(taken, getRoomTakenBy(member, {&wall, end}));
    return taken;
}

void addParentsOfRoomTaken(const VWall& wall, Arr<Atom>* parents) {
    for (const int end : {0, 1})
        for (const WallAt& member : findOthersAtEnd(wall, end)) {
            member.wall->addBodyParents(parents);
            parents->push_back(Atom(AtomType::TypeInUse, member.wall->getId()));
            parents->push_back(HostObjAttr::getTotalLayersWidthAtom(member.wall->getTypeId()));
        }
}

WallEndGStep::WallEndGStep(VWall* wall, int end) : GeomStep(wall), m_end(end) {}

void WallEndGStep::update(VWall* wall, int end) {
    const GeomStep* found = nullptr;
    for (const GeomStep* step : wall->getGeomSteps().getGList(GStepType::Join))
        if (const auto* endStep = asKindOf<WallEndGStep>(step); endStep && endStep->getEnd() == end)
            found = step;
    const bool isJoined = wall->getCurveDriver()->isJoinedAtEnd(end);
    wall->preTouch();
    wall->markAtomTouched(AtomType::CurveEnd, end);
    wall->markAtomTouched(AtomType::CurveEndPoint, end);  // goes where the new neighbours are
    if (isJoined && found)
        found->markMyAtomTouched();
    else if (isJoined)
        wall->getGeomStepsForWrite().addGStep(new WallEndGStep(wall, end));
    else if (found)
        wall->getGeomStepsForWrite().removeGStep(found->getId());
}

// What the others look like, not what is cut from them.
void WallEndGStep::getParents(Arr<Atom>* parents) const {
    Arr<EndInfo> members;
    getElement()->getCurveDriver()->getElemsAtControlJoin(m_end, &members);
    for (const EndInfo& info : members) {
        const auto* wall = asKindOf<VWall>(getOtherElement(info.getElementId()));
        if (!wall || wall == getElement())
            continue;
        parents->push_back(Atom(AtomType::TypeInUse, wall->getId()));
        parents->push_back(HostObjAttr::getTotalLayersWidthAtom(wall->getTypeId()));
        parents->push_back(Atom(AtomType::Curve, wall->getId()));
        for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
            for (int end = 0; end < 2; ++end)
                parents->push_back(Atom(type, wall->getId(), end));
    }
}

// A wall that cannot end there keeps its square end.
Err WallEndGStep::regen(Element* element) {
    const auto* wall = static_cast<const VWall*>(element);
    const GeomStep* body = wall->getGeomSteps().findGStep(wall->getGeomSteps().firstBRepGStep());
    GRep* graphics = element->getGRepForWrite();
    Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    const Owner<Surface> target = findTarget(*getDocument(), *wall, m_end);
    if (!solid || !body || !target)
        return Err_Success;
    Face* end = solid->getFaceWithTag(body->getFaceId(FaceHist(FaceHistoryKind::SweepSide, 2 + m_end)));
    if (!end)
        return Err_Success;
    solid->setGenerator(this);
    Arr<Face*> newFaces;
    if (SewShell(solid, *target, {end}, &newFaces) == Err_Success)
        for (int side = 0; side < 2; ++side)
            endHiddenSide(graphics, *solid, *body, side);
    return Err_Success;
}
