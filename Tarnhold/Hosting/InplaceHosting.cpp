// Computes the transform of inserts in hosts that were drawn in place and in face walls, and lists
// the atoms that this transform depends on. computeFamInstTrf first checks that the types are
// active and that the insert has a stored place. PlacementInShape then sets the axes, the origin
// and the shift into the host, in that order, because each step uses the one before.
// fixInsertFlipsInInplaceWall runs the same computation and compares its axes with those of the
// insert's current transform.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Hosting/InplaceHosting.h"

#include "Family/Family.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"

#include <cmath>

FamHost::FamilyHosts getHostTypeForFamilyInstance(const Element* host) {
    return isWallFamilyInstance(host)      ? FamHost::Wall
           : isRoofFamilyInstance(host)    ? FamHost::Roof
           : isCeilingFamilyInstance(host) ? FamHost::Ceiling
           : isFloorFamilyInstance(host)   ? FamHost::Floor
                                           : FamHost::None;
}

bool insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts hostType, const FamilyInstance* instance) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // This matches alignWithWall, which takes the height from the level for such families. On
    // other hosts the height follows from the position on the face.
    return hostType == FamHost::Wall && family && family->isElevationFixed();
}

namespace {

// Computes the transform of an insert in three steps: its axes, the position of the type's origin on the face, and the
// offset into the host.
class PlacementInShape {
public:
    // The insert must have a computed type, since it is dereferenced here. A face wall is treated
    // as a wall only for types that are made for walls; other types on it are aligned with its
    // face.
    PlacementInShape(const Element& host, const FamilyInstance& insert, bool flippedX, bool flippedY)
        : m_host(host),
          m_insert(insert),
          m_type(*insert.getComputedSymbol()),
          m_flippedX(flippedX),
          m_flippedY(flippedY),
          m_isInWall(isWallFamilyInstance(&host) ||
                     (asKindOf<FaceWall>(&host) && m_type.getFamilyHostType(0) == FamHost::Wall)) {}

    Trf compute() {
        insertPoint();
        if (m_isInWall)
            alignWithWall();
        else
            alignWithFace();
        XYZ typeOrigin;
        m_type.getOrigin(&typeOrigin);
        // The axes must be final here, flips included. m_origin isn't set yet, which doesn't
        // matter because mapVector ignores the translation. The subtraction puts the type's origin
        // on the point, not its zero: with a type origin of (2, 0, 0), an x axis along (0, 1, 0)
        // and a point at (5, 5, 0), m_origin becomes (5, 3, 0).
        m_origin = m_point - getTrf().mapVector(typeOrigin);
        moveIntoHost();
        return getTrf();
    }

private:
    void insertPoint() {
        const InplaceInsertionHelper& place = *m_insert.getInplaceInsertionHelper();
        // If the stored place can't be evaluated, the insert's own origin and a fixed normal along
        // y take over, so that the later steps still have input.
        if (place.getInstanceOriginAndNormal(&m_host, &m_point, &m_normal)) {
            m_insert.getInstanceOrigin(&m_point, true);
            m_normal = {0, 1, 0};
        }
        if (!place.isMirrored())  // a mirrored insert faces the other way, and its flips are relative to that
            m_normal = -m_normal;
    }

    // z is never flipped, so a single flip leaves the axes left-handed until getTrf adds the
    // mirror.
    void flipAxes() {
        if (m_flippedX)
            m_x = -m_x;
        if (m_flippedY)
            m_y = -m_y;
    }

    void alignWithWall() {
        m_z = {0, 0, 1};
        // For m_normal = (0, 1, 0) this gives x = (-1, 0, 0) and y = (0, -1, 0), so before the
        // flips y points against m_normal. A vertical normal gives a zero vector that can't be
        // normalised; the insert's reference direction then serves as x.
        m_x = vecCross(m_z, m_normal);
        if (vecUnit(&m_x))
            m_insert.getRefDir(&m_x);
        m_y = vecCross(m_z, m_x);
        flipAxes();
        if (const Family* family = m_type.getSymbolFamily(); family && family->isElevationFixed()) {
            const Level* level = m_insert.getAssocLevel();
            // Replaces the height found on the face. A fixed elevation of 3 on a level at 10 gives
            // 13; without a level it counts from 0.
            m_point.z = family->getFixedElevation() + (level ? level->getElevation() : 0.0);
        }
    }

    // Preserves the insert's direction as seen along its own z axis.
    void alignWithFace() {
        XYZ up;
        m_insert.getRefDir(&m_x);
        m_insert.getZAxisForInstTrf(&up);
        m_z = up;
        m_y = vecCross(m_z, m_x);
        flipAxes();
        if (isVerticalInstance(&m_insert) || vecsAreParallel(m_normal, up))
            return;
        // Uses the side of the face that z already points to, so the tilt is at most a right
        // angle.
        const XYZ normal = vecDot(up, m_normal) < 0.0 ? -m_normal : m_normal;
        const double across = vecDot(m_x, normal), rise = vecDot(up, normal);
        if (std::abs(rise) > kVecTolerance && std::abs(across) > kVecTolerance) {
            // Slides x along `up` until it lies in the face, which keeps its direction as seen
            // along `up`. With up = (0, 0, 1), normal = (0.6, 0, 0.8) and x = (1, 0, 0), across /
            // rise is 0.75, and (1, 0, -0.75) becomes (0.8, 0, -0.6).
            m_x = (m_x - (across / rise) * up).unit();
            A_ASSERT(std::abs(vecDot(m_x, normal)) < kVecTolerance);
            m_z = normal;
            m_y = vecCross(m_z, m_x);
            // m_x already contains its flip, and the cross product carries it over to m_y. With
            // exactly one flip the axes have to stay left-handed, hence the change of sign.
            if (isMirrored())
                m_y = -m_y;
            return;
        }
        // Reached if x already lies in the face or if the face is parallel to `up`, where the
        // division above would fail. The axis can't be zero, because parallel directions have
        // returned earlier. Only vectors are mapped, so the centre of the rotation has no effect.
        const XYZ axis = vecCross(up, normal).unit();
        Trf turn;
        turn.setToRotationAtPoint(m_point, axis, vecAngle(up, normal, axis));
        m_x = turn.mapVector(m_x);
        m_y = turn.mapVector(m_y);
        m_z = turn.mapVector(m_z);
    }

    // Types are drawn in the centre of a wall, on top of a floor, and at the bottom of ceilings and roofs.
    void moveIntoHost() {
        InsertHostWidths widths;
        const Trf trf = getTrf();
        // Measures at the position reached so far, which is why m_origin is set first. If the host
        // can't be measured, the insert stays where it is on the face.
        if (getInsertHostWidths(&m_host, m_insert.getId(), &widths, &trf, isMirrored()))
            return;
        if (m_isInWall) {
            m_origin = m_origin + (m_flippedX ? -widths.offset : widths.offset) * m_y;
            return;
        }
        const bool sitsOnFace = isCeilingFamilyInstance(&m_host) || isFloorFamilyInstance(&m_host);
        m_origin = m_origin - (widths.offset + (sitsOnFace ? -0.5 : 0.5) * widths.narrow) * m_z;
    }

    bool isMirrored() const { return m_flippedX != m_flippedY; }
    // A single flip mirrors the type in its own coordinates.
    Trf getTrf() const {
        const Trf trf(m_x, m_y, m_z, m_origin);
        Trf mirror;
        // The mirror is multiplied on the right, so it acts on the type before the axes do.
        // Together with the left-handed axes of a single flip it gives a right-handed transform
        // again.
        if (isMirrored())
            FamilySymbol::getMirrorTrf(&mirror);
        return trf * mirror;
    }

    const Element& m_host;
    const FamilyInstance& m_insert;
    const FamilySymbol& m_type;
    const bool m_flippedX, m_flippedY, m_isInWall;
    XYZ m_point, m_normal, m_x, m_y, m_z, m_origin;
};

void addParents(const Element& host, const FamilyInstance& insert, Arr<Atom>* parents) {
    const FamilySymbol& type = *insert.getComputedSymbol();
    const bool isInstance = asKindOf<FamilyInstance>(&host);
    const ElementId id = insert.getId(), levelId = insert.getAssocLevelId();
    auto add = [&](int atomType, ElementId element, int index = -1) {
        parents->append(Atom(atomType, element, index));
    };
    auto addPlace = [&](ElementId element) {
        add(AtomType::InstancePlacement, element);
        for (int axis = 0; axis < 3; ++axis)
            add(AtomType::OriginCoordinate, element, axis);
        add(AtomType::RefDirection, element);
    };
    add(AtomType::TypeInUse, id);
    add(AtomType::GeomStep, type.getId(), type.getGeomSteps().lastBRepGStep());
    add(AtomType::AssocLevel, id);
    addPlace(id);
    // The level's plane matters only if the height is measured from it. A host that isn't an
    // instance counts as a wall here.
    if (levelId.isValid() &&
        insertInInplaceHostUsesAssocLevel(isInstance ? getHostTypeForFamilyInstance(&host) : FamHost::Wall, &insert))
        add(AtomType::DatumPlane, levelId);
    if (const ElementId view = insert.getOwnerDBViewId(); view.isValid()) {
        add(AtomType::ViewFrame, view);
        add(AtomType::Param, view, ElementId(VIEW_SCALE).getInt());
        const Family* family = type.getSymbolFamily();
        if (family && family->isModel() && family->is2d())
            add(AtomType::ViewDirection, view);
    }
    // The faces of a host instance belong to its type, so the host's own placement also enters the
    // insert's transform.
    if (isInstance) {
        addPlace(host.getId());
        add(AtomType::SettledTypeAndTransform, host.getId());
    }
    parents->append(GeomStepList::snapshotAtom(host.getId(), GStepType::Join));
}

}  // namespace

// Climbs through nested components up to the outermost one.
const InplaceInsertionHelper* getPlaceInShape(const FamilyInstance& insert) {
    const FamilyInstance* whole = insert.getSuperInstanceId().isValid() ? insert.getSuperInstance() : nullptr;
    return whole ? getPlaceInShape(*whole) : insert.getInplaceInsertionHelper();
}

void computeFamInstTrf(const Element* host, const FamilyInstance* insert, bool flippedX, bool flippedY, Trf* trf,
                       Arr<Atom>* parents) {
    const auto* hostInstance = asKindOf<FamilyInstance>(host);
    // Inactive types give the identity and add no parents.
    if (!insert->hasActiveSymbol() || (hostInstance && !hostInstance->hasActiveSymbol())) {
        if (trf)
            trf->setToIdentity();
        return;
    }
    // Here `trf` keeps its old value, so the caller has to initialise it.
    if (!insert->getInplaceInsertionHelper())
        return;
    if (trf)
        *trf = PlacementInShape(*host, *insert, flippedX, flippedY).compute();
    if (parents)
        addParents(*host, *insert, parents);
}

void fixInsertFlipsInInplaceWall(FamilyInstance* insert) {
    const auto* host = asKindOf<FamilyInstance>(insert->getHostElem());
    if (!isWallFamilyInstance(host))
        return;
    Trf right;
    computeFamInstTrf(host, insert, insert->flippedX(), insert->flippedY(), &right, nullptr);
    const double x = vecDot(insert->getTrf().getX(), right.getX()), y = vecDot(insert->getTrf().getY(), right.getY());
    // Both axes reversed means half a turn about z, which is the same as toggling both flips;
    // whether the insert is mirrored doesn't change. Other differences, such as a single reversed
    // axis, are reported but not repaired.
    if (x < 0.0 && y < 0.0) {
        insert->setFlippedX(!insert->flippedX());
        insert->setFlippedY(!insert->flippedY());
    } else if (x < 0.999999999 || y < 0.999999999) {
        A_WARN("Transforms not right in fixInsertFlipsInInplaceWall");
    }
}
