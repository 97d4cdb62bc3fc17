/*
 * Decides for the angles between planes which side turns and around which hinge, and then turns
 * whole groups of planes. Rotations are sorted outwards from the planes that stay, each gets its
 * hinge, and those that neither follow a hinge nor miss an angle are dropped. The order matters to
 * the end, because a rotating plane starts from the motion of its base, which must be final by
 * then. Motions are written to the caller's map of solved planes, while hinges and transformations
 * go to the dimensions in the document.
 */
#include "Constraints/PlaneRotations.h"

#include "Constraints/FamilyDocumentSteps.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"

#include <algorithm>
#include <tuple>

namespace {

class PlaneRotator {
public:
    PlaneRotator(ADocument* doc, std::vector<PlaneAngle> angles, kvo::Map<ElementId, SolvedPlane>* planes)
        : m_doc(doc), m_former(CommitRounds::getFormerElements(*doc)), m_planes(*planes) {
        // The sorting must be complete before hinges are sought, because it fills the set of
        // rotating groups that the search for a hinge consults.
        sortOutwards(std::move(angles));
        for (Rotation& rotation : m_rotations)
            rotation.hinge = findHinge(rotation);
        // An angle that already has its value is kept if its plane follows a hinge, since the
        // hinge or the base may still move and the plane has to go with it.
        std::erase_if(m_rotations, [&](const Rotation& rotation) { return !isHinged(rotation) && !isDue(rotation); });
    }
    void noteHinges() const;
    void rotate();

private:
    struct Rotation {
        PlaneAngle angle;
        // The rotating plane is one that is being solved, so get() finds it. The base may be a
        // reference to another element, and then its id is invalid.
        ElementId plane, base;  // the one that rotates, and the other one
        Arr<ElementId> hinge;   // up to two planes
    };
    // Of two planes, the greater one stays: one that doesn't rotate so far, that defines the origin, that is along an
    // axis, that has distances to others, or that was drawn first.
    using Firmness = std::tuple<bool, bool, bool, bool, int>;

    void sortOutwards(std::vector<PlaneAngle> angles);
    Firmness getFirmness(const PlaneAngle& angle, int side) const;
    int chooseRotating(const PlaneAngle& angle) const;
    Arr<ElementId> findHinge(const Rotation& rotation) const;
    bool isAtHinge(ElementId id, const AngularDim& dimension) const;
    bool isHinged(const Rotation& rotation) const;
    bool isDue(const Rotation& rotation) const { return !almostEqual(getMissingAngle(rotation), 0.0); }
    static double getMissingAngle(const Rotation& rotation);
    static ElementId getKnownPlane(const Rotation& rotation) {  // that rotated before
        return rotation.angle.dimension->getRotatingPlane(rotation.angle.segment);
    }
    XYZ moveToHinge(const XYZ& point, const Arr<ElementId>& hinge) const;

    const SolvedPlane* get(ElementId id) const {
        const auto found = m_planes.find(id);
        return found == m_planes.end() ? nullptr : &found->second;
    }
    // For a plane that is solved here, its own state or that of its group decides. The flag from
    // the caller only counts for other elements.
    bool isSettled(const PlaneAngle& angle, int side) const {
        const SolvedPlane* plane = get(angle.planes[side]);
        return plane ? plane->isFixed || m_settled.count(plane->group) : angle.isOtherKnown[side];
    }
    bool definesOrigin(ElementId id) const {
        const auto* plane = m_doc->getElementAs<RefPlane>(id);
        return plane && plane->definesOrigin();
    }
    bool isRotating(ElementId id) const { return get(id) && m_rotating.count(get(id)->group); }
    bool isAlongAxis(ElementId id) const { return vecGetBaseIndex(get(id)->datum->getNrmVec()) >= 0; }
    // Distances hold it in place, not an angle.
    bool belongsToFrame(ElementId id) const { return isAlongAxis(id) && (get(id)->isTied || definesOrigin(id)); }
    static XYZ getNormal(const SolvedPlane& plane) {  // in the direction of its offset
        const XYZ normal = plane.datum->getNrmVec();
        return isOrientedAgainst(normal) ? -normal : normal;
    }
    // The offset comes first and the rotation second. Anything that isn't a solved plane is
    // treated as staying in place and gets the identity.
    Trf getMotion(ElementId id) const {
        const SolvedPlane* plane = get(id);
        return plane ? plane->rotation * Trf::translation(plane->offset * getNormal(*plane)) : Trf();
    }

    ADocument* m_doc;
    FormerElements m_former;
    kvo::Map<ElementId, SolvedPlane>& m_planes;
    std::vector<Rotation> m_rotations;
    kvo::Set<int> m_rotating;  // groups
    kvo::Set<int> m_settled;   // groups whose rotation is decided
};

// ---- What rotates ---------------------------------------------------------------------------------------------------

// Begins at fixed planes, or else at the firmest one, and continues with the planes that have an angle to earlier ones.
void PlaneRotator::sortOutwards(std::vector<PlaneAngle> angles) {
    const auto isBesideSettled = [&](const PlaneAngle& angle) { return isSettled(angle, 0) || isSettled(angle, 1); };
    const auto isLooser = [&](const PlaneAngle& a, const PlaneAngle& b) {
        return std::max(getFirmness(a, 0), getFirmness(a, 1)) < std::max(getFirmness(b, 0), getFirmness(b, 1));
    };
    // Each pass removes one angle, so the loop ends even if no plane can rotate. An angle beside
    // something settled is preferred; only when there is none does the firmest plane start a new
    // chain.
    while (!angles.empty()) {
        auto next = std::ranges::find_if(angles, isBesideSettled);
        if (next == angles.end())
            next = std::ranges::max_element(angles, isLooser);
        if (const int side = chooseRotating(*next); side >= 0) {
            m_rotations.push_back({*next, next->planes[side], next->planes[1 - side], {}});
            // A plane of the frame whose angle only measures isn't marked as rotating, so it can
            // still serve as a hinge for others.
            if (next->isHeld || !belongsToFrame(next->planes[side]))
                m_rotating.insert(get(next->planes[side])->group);
        }
        // Both sides are settled from now on, including the one that rotates. A group is therefore
        // chosen at most once, and its motion is never replaced by that of a second angle.
        for (const ElementId id : next->planes)
            if (const SolvedPlane* plane = get(id))
                m_settled.insert(plane->group);
        angles.erase(next);
    }
}

PlaneRotator::Firmness PlaneRotator::getFirmness(const PlaneAngle& angle, int side) const {
    const ElementId id = angle.planes[side];
    const SolvedPlane* plane = get(id);
    // Tuples are compared from left to right, so a later criterion only breaks ties of the earlier
    // ones. The id is negated to make the smaller one firmer: of planes 12 and 40 that are
    // otherwise equal, -12 is greater than -40, so 12 stays and 40 rotates.
    return plane ? Firmness(id != angle.dimension->getRotatingPlane(angle.segment), definesOrigin(id), isAlongAxis(id),
                            plane->isTied, -id.getInt())
                 : Firmness();
}

// -1 if neither plane can rotate.
int PlaneRotator::chooseRotating(const PlaneAngle& angle) const {
    const SolvedPlane* const planes[2] = {get(angle.planes[0]), get(angle.planes[1])};
    const bool areSettled[2] = {isSettled(angle, 0), isSettled(angle, 1)};
    // Beside a settled side only the other one may turn, and only if it is a solved plane that
    // isn't settled itself.
    for (const int side : {0, 1})
        if (areSettled[side])
            return planes[1 - side] && !areSettled[1 - side] ? 1 - side : -1;
    if (!planes[0] || !planes[1])
        return planes[0] && !isAlongAxis(angle.planes[0]) ? 0 : -1;
    // Planes of one group move as a whole, so no rotation could change the angle between them.
    if (planes[0]->group == planes[1]->group)
        return -1;
    return getFirmness(angle, 0) < getFirmness(angle, 1) ? 0 : 1;
}

double PlaneRotator::getMissingAngle(const Rotation& rotation) {
    const AngularDim& dimension = *rotation.angle.dimension;
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0;
    // An angle that can't be measured counts as having its value, so it doesn't turn anything.
    if (dimension.measureSeg(rotation.angle.segment, &measured))
        return 0.0;
    const double missing = dimension.getSegValue(evaluator, rotation.angle.segment) - measured;
    // Opening an angle turns its two sides in opposite directions. If 30 degrees are wanted and 20
    // measured, the second plane turns by 10 and the first one by -10.
    return rotation.plane == rotation.angle.planes[0] ? -missing : missing;
}

// ---- Hinges ---------------------------------------------------------------------------------------------------------

// Other planes may pass through the hinge by chance, such as those that rotate themselves, or those of a joint beyond
// it. Once the hinge is known, only a new plane can complete it. An arm whose joint isn't on such planes moves with the
// arm that carries it.
Arr<ElementId> PlaneRotator::findHinge(const Rotation& rotation) const {
    const AngularDim& dimension = *rotation.angle.dimension;
    const XYZ axis = dimension.getDimPlaneNormal();
    Arr<ElementId> hinge;
    // A hinge plane must contain the direction of the axis, pass through the centre and stay out
    // of the rotating group, which would carry the hinge along. It must also cross the planes
    // chosen before, because parallel planes don't define a line.
    const auto isPossible = [&](ElementId id) {
        const SolvedPlane* plane = get(id);
        return plane && plane->group != get(rotation.plane)->group &&
               vecsAreOrthogonal(plane->datum->getNrmVec(), axis) && isAtHinge(id, dimension) &&
               std::ranges::none_of(hinge, [&](ElementId other) {
                   return vecsAreParallel(get(other)->datum->getNrmVec(), plane->datum->getNrmVec()) != 0;
               });
    };
    const auto isNew = [&](ElementId id) { return !findFormer(m_former, *m_doc, id); };
    // Remembered planes come first and keep their places, provided that they still meet the
    // conditions.
    for (const ElementId id : dimension.getHingePlanes())
        if (isPossible(id))
            hinge.append(id);
    const bool mayUseAll = !getKnownPlane(rotation).isValid() || isNew(dimension.getId());
    const SolvedPlane* base = get(rotation.base);
    const bool isJoint = base && (base->isAtJoint || isRotating(rotation.base));
    // The base is the best choice, then planes that are at a joint just as the base is, then the
    // others. Rank 0 excludes rotating planes, though only from this search and not from the
    // remembered ones.
    const auto getRank = [&](ElementId id) {
        return isRotating(id) ? 0 : id == rotation.base ? 3 : get(id)->isAtJoint == isJoint ? 2 : 1;
    };
    // A chosen plane is parallel to itself and thus no longer possible in the next round. Among
    // equal ranks, the last one in the order of the map wins.
    while (hinge.size() < 2) {
        ElementId best;
        for (const auto& [id, plane] : m_planes)
            if (getRank(id) > 0 && (mayUseAll || isNew(id)) && isPossible(id) &&
                (!best.isValid() || getRank(id) >= getRank(best)))
                best = id;
        if (!best.isValid())
            break;
        hinge.append(best);
    }
    // With an empty hinge, moveToHinge() returns the point unchanged, so the plane simply takes
    // over the motion of its rotating base before it turns.
    return hinge.size() < 2 && isRotating(rotation.base) ? Arr<ElementId>() : hinge;
}

// Planes that were moved by the user have already left the hinge.
bool PlaneRotator::isAtHinge(ElementId id, const AngularDim& dimension) const {
    const auto isThroughCentre = [](const DatumPlane* plane, const AngularDim* angle) {
        return plane && angle &&
               almostEqual(Plane(plane->getFrame()).signedDistance(angle->getDimArc()->getCenter()), 0.0);
    };
    return isThroughCentre(get(id)->datum, &dimension) ||
           (get(id)->isFixed && isThroughCentre(findFormer<DatumPlane>(m_former, *m_doc, id),
                                                findFormer<AngularDim>(m_former, *m_doc, dimension.getId())));
}

// Whether the plane follows the hinge, not only distances.
bool PlaneRotator::isHinged(const Rotation& rotation) const {
    const ElementId known = getKnownPlane(rotation);
    return known.isValid() ? known == rotation.plane
                           : !belongsToFrame(rotation.plane) || (rotation.angle.isHeld && rotation.hinge.size() == 2);
}

void PlaneRotator::noteHinges() const {
    for (const Rotation& rotation : m_rotations) {
        auto* dimension = m_doc->getElementAs<AngularDim>(rotation.angle.dimension->getId());
        // A hinge that was found with fewer planes than the dimension already remembers doesn't
        // replace the remembered one.
        if (rotation.angle.isHeld && isHinged(rotation) && rotation.hinge.size() >= dimension->getHingePlanes().size())
            dimension->setHinge(rotation.angle.segment, rotation.plane, rotation.hinge);
    }
}

// ---- Moving ---------------------------------------------------------------------------------------------------------

// The nearest point to the given one on the planes in their new position.
XYZ PlaneRotator::moveToHinge(const XYZ& point, const Arr<ElementId>& hinge) const {
    XYZ normals[2];
    double ways[2] = {};
    for (int i = 0; i < hinge.size(); ++i) {
        const Trf motion = getMotion(hinge[i]);
        const DatumPlane* datum = get(hinge[i])->datum;
        normals[i] = motion.mapVector(datum->getNrmVec());
        ways[i] = vecDot(motion.mapPoint(datum->getOrigin()) - point, normals[i]);
    }
    // With a single plane, the second normal is null, so the point goes straight to that plane.
    // The same happens if both planes have become nearly parallel, where the division below would
    // send the point far away.
    const double c = vecDot(normals[0], normals[1]), room = 1.0 - c * c;
    if (hinge.size() < 2 || room < kVecTolerance)
        return point + ways[0] * normals[0];
    // Both distances must be met at once. For c = 0.6 and ways 1 and 0, room is 0.64 and the
    // factors are 1.5625 and -0.9375: along the first normal this gives 1.5625 - 0.5625 = 1, along
    // the second 0.9375 - 0.9375 = 0.
    return point + (ways[0] - c * ways[1]) / room * normals[0] + (ways[1] - c * ways[0]) / room * normals[1];
}

void PlaneRotator::rotate() {
    kvo::Map<ElementId, Trf> dimensions;
    for (const Rotation& rotation : m_rotations) {
        const AngularDim& dimension = *rotation.angle.dimension;
        const XYZ centre = dimension.getDimArc()->getCenter();
        Trf carried = getMotion(rotation.base), turn;
        // The base may have slid along the other hinge plane, so its motion alone doesn't keep the
        // centre on the hinge. The rest of the way is added before turning.
        const XYZ way = moveToHinge(carried.mapPoint(centre), rotation.hinge) - carried.mapPoint(centre);
        carried = Trf::translation(way) * carried;
        turn.setToRotationAtPoint(carried.mapPoint(centre), carried.mapVector(dimension.getDimPlaneNormal()),
                                  getMissingAngle(rotation));
        const SolvedPlane& rotating = *get(rotation.plane);
        // Moves the rotating plane through the old centre, so that it turns about itself. With the
        // centre 5 beyond its origin and a solved offset of 2, this is 3. Another plane of the
        // group with offset 1 gets 4, which keeps their distance.
        const double toHinge = vecDot(centre - rotating.datum->getOrigin(), getNormal(rotating)) - rotating.offset;
        for (auto& [id, plane] : m_planes)
            if (plane.group == rotating.group) {
                plane.offset += toHinge;
                plane.rotation = turn * carried;
            }
        // The dimension isn't transformed yet, because later segments of the same one still read
        // their centre from it.
        dimensions.emplace(dimension.getId(), carried);
    }
    // Planes that coincide don't show where their hinge is, so the dimension must be there before they do.
    for (const auto& [id, motion] : dimensions)
        if (!motion.isIdentity())
            m_doc->getElementAs<AngularDim>(id)->transformDimension(motion, nullptr);
}

}  // namespace

void findHinges(ADocument* doc, std::vector<PlaneAngle> angles, kvo::Map<ElementId, SolvedPlane>* planes) {
    PlaneRotator(doc, std::move(angles), planes).noteHinges();
}

void rotatePlanes(ADocument* doc, std::vector<PlaneAngle> angles, kvo::Map<ElementId, SolvedPlane>* planes) {
    PlaneRotator rotator(doc, std::move(angles), planes);
    rotator.noteHinges();
    rotator.rotate();
}
