// Moves, rotates and mirrors walls together with their inserts and joins.
#include "Formex/Plane.h"
#include "Kernova/Curves/CopiedJoins.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/UnjoinedCorners.h"
#include "Wallix/VWall.h"

// Moves, rotates and mirrors a wall through its WallMoveHelper. For a mirroring transform the
// helper first flips the inserts, then releases corners that don't move along, and only then lets
// MoveHelper change the wall. Translations end in VWall::move and other transforms in
// transformWall, and both call joinMovedCopy before they touch the curve. Where `atoms` is given,
// move only lists what would change, so the steps that unjoin corners are skipped too.
static void joinMovedCopy(const VWall& wall) {
    const bool isPlaced = FreePlacementScope::isOpen();  // positioned by a row or group
    if (!isPlaced && !(wall.getCurveDriver()->isJoinedAtEnd(0) && wall.getCurveDriver()->isJoinedAtEnd(1)))
        joinCopyWhenMoved(wall);
}

// With `atoms`, nothing moves: the curve and its two ends are reported, and `vector` isn't read.
Err VWall::move(const double* vector, Arr<Atom>* atoms) {
    if (!atoms) {
        joinMovedCopy(*this);
        return getCurveDriverForWrite()->transformCurve(this, Trf::translation(vector));
    }
    atoms->push_back(Atom(AtomType::Curve, getId()));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 0));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 1));
    return Err_Success;
}

namespace {

// The wall, and those in the cells of its curtain grid.
Arr<const VWall*> withWallsInCells(const VWall& wall) {
    // The wall itself comes first, so the list is never empty.
    Arr<const VWall*> walls{&wall};
    if (const CGDriver* grid = wall.getCGDriverByTag_(0))
        for (const ElementId id : grid->getWallsInCells())
            if (const auto* inCell = wall.getDocument()->getElementAs<VWall>(id))
                walls.push_back(inCell);
    return walls;
}

// Doors and windows move with the wall anyway, and so do counters placed against it. When mirroring, they must also be
// flipped: they or their group do that themselves if selected; all others are flipped here by calling
// `mirror` with their helpers. Adds the walls to the selected elements.
template <class Mirror>
Err mirrorInserts(const VWall& mirrored, kvo::Set<ElementId>* selected, const Mirror& mirror) {
    ADocument* doc = mirrored.getDocument();
    const Arr<const VWall*> walls = withWallsInCells(mirrored);
    // All the walls go in before the first call of `mirror`. The callers' lambdas read the same
    // set, so each insert is given ids that already include its host.
    for (const VWall* wall : walls)
        selected->insert(wall->getId());
    for (const VWall* wall : walls) {
        Arr<ElementId> inserts = wall->findInserts();
        // Children that findInserts already returned are left out, because mirroring an insert
        // twice would put it back as it was. Parts of another component are left out too.
        for (const ElementId id : ElemDepFunctions::getChildren(doc, wall->getId()))
            if (!inserts.contains(id) && !doc->getElement(id)->getSuperComponentId().isValid())
                inserts.push_back(id);
        for (const ElementId id : inserts) {
            auto* insert = doc->getElementAs<InsertableInst>(id);
            const auto* type = insert ? doc->getElementAs<ElementType>(insert->getTypeId()) : nullptr;
            const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
            // An insert is skipped if it is based on a work plane, cuts another host, or gets
            // mirrored by its group. A selected one is skipped as well, unless it is held in
            // place: then it is still flipped here.
            if (!family || family->isWorkPlaneBased() || insert->getHostId2Cut() != wall->getId() ||
                (selected->count(id) && !isHeldInPlace(*insert)) || isMovedByGroup(*insert, *selected))
                continue;
            // The first error ends both loops and reaches the caller, which then returns before
            // the wall itself is mirrored.
            if (const Err err = mirror(insert->getMoveHelper()))
                return err;
        }
    }
    return Err_Success;
}

template <class Ids>
auto isAmong(const Ids& ids) {
    // The predicate keeps a reference to `ids`, so it must not outlive them. Here it is used up
    // within the call that it is passed to.
    return [&ids](ElementId id) { return ids.contains(id); };
}

class WallMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

    // A wall in the cell of a curtain grid follows the grid.
    bool canMovePickImpl(const Pick&) const override {
        return !static_cast<const VWall*>(getElement())->isHostPanel_();
    }

    // Only a pick of the whole wall brings its openings along, not a pick of one of its parts.
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override {
        if (pick.isElement())
            addOpeningsOfHost(*getElement(), picks);
    }

    Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) override {
        const auto* wall = static_cast<const VWall*>(getElement());
        // A copy that grows by the walls in mirrorInserts. The base class below still gets the
        // caller's own ids.
        kvo::Set<ElementId> all(ids.begin(), ids.end());
        const auto mirrorInsert = [&](MoveHelper* insert) {
            return insert->mirror(plane, Arr<ElementId>(all.begin(), all.end()), atoms);
        };
        if (const Err err = mirrorInserts(*wall, &all, mirrorInsert))
            return err;
        // Corners are released only in a real move, and before the base class changes the wall.
        if (!atoms) {
            Trf mirrored;
            mirrored.setMirrorTrf(plane->getOrigin(), plane->getNorm());
            unjoinCorners(*wall, isAmong(all), mirrored);
        }
        return MoveHelper::mirror(plane, ids, atoms);
    }

    Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) override {
        if (!atoms) {
            Trf turn;
            turn.setToRotationAtPoint(axis->getOrigin(), axis->getDirection(), angle);
            unjoinCorners(*static_cast<const VWall*>(getElement()), isAmong(ids), turn);
        }
        return MoveHelper::rotateWithIds(axis, angle, ids, atoms);
    }

    // The order matters: an error from the inserts returns before any corner is unjoined or the
    // wall is transformed.
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        const auto* wall = static_cast<const VWall*>(getElement());
        if (!FreePlacementScope::isOpen())  // otherwise pasted, or a member of a group, which mirrors the inserts
            if (const Err err = mirrorInsertsWithWall(*wall, trf, ids, atoms))
                return err;
        if (!atoms && !TwinPlacementScope::isOpen())
            unjoinCorners(*wall, isAmong(ids), trf);
        return MoveHelper::transformWithIds(trf, ids, atoms);
    }

    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        auto* wall = static_cast<VWall*>(getElement());
        // With `atoms`, even a rotation can go through move, since the vector is ignored then.
        // Otherwise the origin of a pure translation is the vector by which to move.
        return atoms || trf.isTranslation() ? wall->move(trf.getOrigin().data(), atoms) : wall->transformWall(trf);
    }

    bool unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved) override {
        return unjoinWallsAtEnds(*static_cast<const VWall*>(getElement()), trf, moved);
    }
};
}  // namespace

Err mirrorInsertsWithWall(const VWall& wall, const Trf& trf, const kvo::Set<ElementId>& moved, Arr<Atom>* atoms) {
    kvo::Set<ElementId> all = moved;
    const auto mirrorInsert = [&](MoveHelper* insert) { return insert->transformWithIds(trf, all, atoms); };
    // The determinant is negative only if the transform mirrors. A rotation has 1, so no insert is
    // touched and the result is success.
    return trf.det() < 0.0 ? mirrorInserts(wall, &all, mirrorInsert) : Err_Success;
}

Err VWall::transformWall(const Trf& trf) {
    // A wall must stay upright. Mirroring at a vertical plane keeps Z and passes; mirroring at a
    // horizontal one turns Z to -Z, which gives -1 and is refused before anything changes.
    if (vecsAreParallel(trf.getZ(), {0.0, 0.0, 1.0}) != 1)
        return Err_InvalidInput;
    joinMovedCopy(*this);
    const Err err = getCurveDriverForWrite()->transformCurve(this, trf);
    if (err || trf.det() > 0.0)
        return err;
    // Keeps the exterior on the same physical side. For example, a wall along +x that isn't
    // flipped has its exterior at +y, on the left. Mirrored at the plane x = 0, it runs along -x
    // and its left is -y, so it must count as flipped for the exterior to stay at +y.
    setFlipped(!m_isFlipped);
    exchangeSides();
    return Err_Success;
}

void VWall::exchangeSides() {
    preTouch();
    m_isMirrored = !m_isMirrored;
    GeomStep* body = getGeomStepsForWrite().findGStepForWrite(getGeomSteps().firstBRepGStep());
    // Both the sides cut by inserts and the hidden uncut ones are renamed, so that the two kinds
    // still agree on which side is which.
    for (const int kind : {int(FaceHistoryKind::SweepSide), int(HostBodyGStep::kUncutSide)}) {
        const FaceHist left(kind, 0), right(kind, 1);
        // Both ids are read before either history is replaced; otherwise, the second lookup could
        // find the face just renamed. With ids 7 for left and 9 for right, 7 becomes side 1 and 9
        // becomes side 0, so whatever refers to an id stays on its physical face.
        const int leftId = body ? body->getFaceId(left) : -1, rightId = body ? body->getFaceId(right) : -1;
        // A pair is exchanged only if both faces are known. Without a body, both ids are -1 and
        // only m_isMirrored changes.
        if (leftId >= 0 && rightId >= 0) {
            body->replaceFaceHist(leftId, right);
            body->replaceFaceHist(rightId, left);
        }
    }
}

MoveHelper* VWall::getMoveHelper() { return makeOnce<WallMoveHelper>(m_oMoveHelper, this); }
// Shares the helper kept in m_oMoveHelper with the other overload, so that a const wall has no
// separate one.
const MoveHelper* VWall::getMoveHelper() const { return const_cast<VWall*>(this)->getMoveHelper(); }
