/*
 * Sets up and solves linear equations for where the ends of sketch curves go when dimensions or
 * neighbouring curves change. Each joint has two unknowns, its coordinates along the sketch axes.
 * The constructor collects curves, points and dimensions and notes which lines rotate; those new
 * directions then decide which lines count as across a direction in later steps. Dimensions, fixed
 * curves and moved sides add equations to one shared system, and keepPositions fills what is still
 * undetermined from the old geometry. Solved points and curves are read after that.
 */
#include "Kernova/Sketches/SketchEquations.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/MovedCurves.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

#include <algorithm>
#include <cmath>

// Whether the referenced plane isn't perpendicular to the sketch plane. A vertical face gives
// false for a horizontal sketch, a sloping one true. A missing element or a reference without a
// plane also gives false.
bool leansTowards(const ADocument* doc, const GeomRef& ref, const XYZ& sketchNormal) {
    const Element* element = doc->getElement(ref.getElementId());
    Plane plane;
    return element && element->getPlaneFromGeomRef(ref, &plane, nullptr) == Err_Success &&
           !vecsAreOrthogonal(plane.getNorm(), sketchNormal);
}

// Reads the sketch once. The joint map and count must fit its tags, since positions and unknowns
// are indexed by joint.
SketchEquations::SketchEquations(const VarSketch& sketch, const kvo::Map<int, int>& joints, int numJoints)
    : m_doc(sketch.getDocument()), m_joints(joints), m_positions(numJoints) {
    m_u = sketch.getCurveFrame().getX();
    m_v = sketch.getCurveFrame().getY();
    // Unknown 2 * joint is the coordinate along m_u, 2 * joint + 1 the one along m_v; joint 3
    // therefore has unknowns 6 and 7.
    for (int i = 0; i < 2 * numJoints; ++i)
        m_system.addVar();
    for (const auto& [tag, id] : sketch.getCurveMap())
        if (const auto* element = m_doc->getElementAs<CurveElem>(id)) {
            m_curves.push_back({tag, element});
            m_tags.emplace(id, tag);
        }
    // The first curve found at a joint supplies its old position; later ones don't overwrite it. A
    // joint that no curve or point touches stays empty, which keepPositions has to skip.
    for (const Curve& curve : m_curves)
        for (int end = 0; end < 2; ++end)
            if (std::optional<XYZ>& at = m_positions[jointOf(curve.tag, end)]; !at)
                at = curve.element->getCurve()->getEnd(end);
    for (const auto& [tag, id] : sketch.getPointMap())
        if (const auto* point = m_doc->getElementAs<PointElement>(id)) {
            m_points.push_back({tag, point});
            m_tags.emplace(id, tag);
            if (std::optional<XYZ>& at = m_positions[jointOf(tag, 0)]; !at)
                at = point->getPosition();
        }
    // Reference dimensions are left out, so they neither add equations nor turn lines.
    for (ElementId id : sketch.getDimIds())
        if (const auto* dimension = m_doc->getElementAs<LinearConstraint>(id); dimension && !dimension->isRefDim())
            m_dimensions.push_back(dimension);
    // Constraints come before angles, because noteAngle leaves alone the lines that a constraint
    // has already turned.
    for (const LinearConstraint* dimension : m_dimensions)
        if (dimension->isConstraint())
            noteTurn(dimension);
    for (ElementId id : sketch.getDimIds())
        if (const auto* angle = m_doc->getElementAs<AngularDim>(id); angle && !angle->isRefDim())
            noteAngle(*angle);
}

// The coefficients of factor times the joint's position along `dir`. Negligible ones are dropped,
// so a direction along m_u gives a single term, and one perpendicular to the sketch gives an empty
// row.
SketchEquations::Row SketchEquations::along(int joint, const XYZ& dir, double factor) const {
    Row row;
    const double u = vecDot(m_u, dir), v = vecDot(m_v, dir);
    if (std::abs(u) > kVecTolerance)
        row.push_back({2 * joint, factor * u});
    if (std::abs(v) > kVecTolerance)
        row.push_back({2 * joint + 1, factor * v});
    return row;
}

void SketchEquations::fixCurve(int tag, const CurveElem* element, bool atStart, bool atEnd) {
    const bool fixed[2] = {atStart, atEnd};
    for (int end = 0; end < 2; ++end)
        if (fixed[end])
            fixJoint(jointOf(tag, end), element->getCurve()->getEnd(end));
}

// Holds a line that is parallel to a sketch axis in place sideways only; its ends can still slide
// along it. A line oblique to both axes gets no equation here.
void SketchEquations::fixLine(int tag, const CurveElem* element) {
    for (const XYZ& dir : {m_u, m_v})
        if (isAcross(element, dir))
            for (int end = 0; end < 2; ++end)
                m_system.add(along(jointOf(tag, end), dir), vecDot(element->getCurve()->getEnd(end), dir));
}

void SketchEquations::fixJoint(int joint, const XYZ& point) {
    m_system.add(along(joint, m_u), vecDot(point, m_u));
    m_system.add(along(joint, m_v), vecDot(point, m_v));
}

// ---- Moved sides ----------------------------------------------------------------------------------------------------

void SketchEquations::addMovedSide(const CurveElem* element) {
    // The side is remembered by its normal within the sketch plane. If its ends nearly coincide,
    // the chord has no usable direction and the side is skipped.
    const XYZ chord = element->getCurve()->getEnd(1) - element->getCurve()->getEnd(0);
    if (vecLength(chord) > kJoinDistance)
        m_movedSides.emplace(element->getId(), vecCross(chord.unit(), vecCross(m_u, m_v)));
}

// Puts the joints at the ends of moved sides onto the sides' new lines. It needs the sides from
// addMovedSide and fills m_slidingJoints and m_dividedSides, which keepNeighborsOfMovedSides and
// keepDirections read afterwards.
void SketchEquations::fixSlidingJoints() {
    if (m_movedSides.empty())
        return;
    std::vector<std::vector<const Curve*>> curves(m_positions.size());
    for (const Curve& curve : m_curves)
        for (const int end : {0, 1})
            curves[jointOf(curve.tag, end)].push_back(&curve);
    const LinesAtJoints lines = findLinesAtJoints();
    for (const Curve& curve : m_curves) {
        const auto side = m_movedSides.find(curve.element->getId());
        for (int end = 0; side != m_movedSides.end() && end < 2; ++end) {
            const int joint = jointOf(curve.tag, end);
            // Only a joint of exactly two curve ends has one definite neighbour to slide along.
            if (curves[joint].size() != 2)
                continue;
            const Curve& neighbor = *curves[joint][curves[joint][0] == &curve ? 1 : 0];
            const XYZ at = curve.element->getCurve()->getEnd(end), normal = side->second;
            if (vecDist(at, getEndAt(joint, neighbor.element)) < kJoinDistance)
                continue;  // they were moved together
            const bool isLine = asKindOf<GLine>(neighbor.element->getCurve()) != nullptr;
            // The neighbour continues the side in the same direction, so there is no intersection
            // to slide to. Its normal is passed to keepDirections, which gives both ends of each
            // piece the same coordinate along it; this matters for sides oblique to the axes.
            if (isLine && vecsAreParallel(getNormal(neighbor.element), normal)) {
                m_dividedSides.push_back(normal);
            } else if (isLine || findRounding(neighbor, lines)) {
                m_slidingJoints.insert(joint);
                m_positions[joint] = getEndAt(joint, neighbor.element);  // it doesn't move along the side
                // Only the distance across the side is set. The other coordinate comes from the
                // neighbour, so the joint ends up where the two meet.
                m_system.add(along(joint, normal), vecDot(at, normal));
            }
        }
    }
}

void SketchEquations::keepNeighborsOfMovedSides() {
    if (m_slidingJoints.empty())
        return;
    const LinesAtJoints lines = findLinesAtJoints();
    // The lines at a sliding joint keep their course and change only in length. With the equation
    // from fixSlidingJoints, this determines the joint if side and neighbour aren't parallel.
    for (const int joint : m_slidingJoints)
        keepLinesAt(joint, lines);
    for (const Curve& curve : m_curves) {
        const int joints[] = {jointOf(curve.tag, 0), jointOf(curve.tag, 1)};
        if (asKindOf<GLine>(curve.element->getCurve()) || !(isSliding(joints[0]) || isSliding(joints[1])))
            continue;
        // An arc at a sliding joint carries its far end along, so the lines at both of its ends
        // must hold their course before the corner itself is kept.
        for (const int joint : joints)
            keepLinesAt(joint, lines);
        keepRoundedCorner(curve, lines);
    }
}

// Keeps lines parallel to themselves where they are perpendicular to a direction that matters: the
// sketch axes, the dimensions, turned lines and divided sides. Other oblique lines get no equation
// here and can tilt.
void SketchEquations::keepDirections() {
    std::vector<XYZ> dirs = m_dividedSides;
    dirs.insert(dirs.end(), {m_u, m_v});
    for (const LinearConstraint* dimension : m_dimensions) {
        const XYZ dir = getDir(dimension);
        if (std::none_of(dirs.begin(), dirs.end(), [&](const XYZ& d) { return vecsAreParallel(d, dir) != 0; }))
            dirs.push_back(dir);
    }
    for (const auto& [id, dir] : m_turnedLines)
        if (std::none_of(dirs.begin(), dirs.end(), [&](const XYZ& d) { return vecsAreParallel(d, dir) != 0; }))
            dirs.push_back(dir);
    // If both ends of a line are measured from outside the sketch along the same direction, those
    // two dimensions decide its slope. Forcing equal coordinates as well could contradict them
    // when their values differ.
    const std::vector<MeasuredJoint> measured = findMeasuredEnds();
    const auto isMeasured = [&](int joint, const XYZ& dir) {
        return std::any_of(measured.begin(), measured.end(), [&](const MeasuredJoint& end) {
            return end.joint == joint && vecsAreParallel(end.dir, dir) != 0;
        });
    };
    for (const Curve& curve : m_curves)
        for (const XYZ& dir : dirs)
            if (isAcross(curve.element, dir) &&
                !(isMeasured(jointOf(curve.tag, 0), dir) && isMeasured(jointOf(curve.tag, 1), dir))) {
                // The end coordinates along `dir` must be equal: end 1 minus end 0 is zero.
                Row row = along(jointOf(curve.tag, 1), dir);
                append(row, along(jointOf(curve.tag, 0), dir, -1.0));
                m_system.add(row, 0.0);
            }
}

// Finds curve ends that a held or weak segment measures from something other than a curve or point
// of this sketch. Free segments don't count, because they fix no distance.
std::vector<SketchEquations::MeasuredJoint> SketchEquations::findMeasuredEnds() const {
    std::vector<MeasuredJoint> measured;
    for (const LinearConstraint* dimension : m_dimensions) {
        ElementEvaluator evaluator(dimension);
        const auto findTag = [&](int index) {
            const Ref* ref = dimension->getWitnessRef(evaluator, index);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            const auto found = gref ? m_tags.find(gref->getElementId()) : m_tags.end();
            return found == m_tags.end() ? std::pair(-1, -1) : std::pair(found->second, gref->getSubTag());
        };
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            if (getFirmness(dimension, seg) == Free)
                continue;
            const std::pair<int, int> sides[] = {findTag(seg), findTag(seg + 1)};
            for (const int side : {0, 1})
                if (const auto [tag, end] = sides[side]; end >= 0 && sides[1 - side].first < 0)
                    measured.push_back({jointOf(tag, end), getDir(dimension)});
        }
    }
    return measured;
}

// Adds `factor` times the reference's position along the dimension: as unknowns in `row` if it
// belongs to the sketch, otherwise as a number in `constant`. False means that it has no usable
// position, and the caller must drop the whole equation.
bool SketchEquations::getPosition(const LinearConstraint* dimension, const SegInPlaneRef* ref, double factor, Row* row,
                                  double* constant) const {
    if (!ref)
        return false;
    const GeomRef& gref = *ref->getDefiningGeomRef();
    const XYZ dir = getDir(dimension);
    const auto found = m_tags.find(gref.getElementId());
    if (found != m_tags.end()) {
        const int tag = found->second, end = gref.getSubTag();
        const auto* element = m_doc->getElementAs<CurveElem>(gref.getElementId());
        // A reference to a whole curve has one position only if the curve is a line across the
        // direction. Then either end would do, and end 0 is taken below.
        if (element && end < 0 && !isAcross(element, dir))
            return false;
        append(*row, along(jointOf(tag, element && end == 1 ? 1 : 0), dir, factor));
        return true;
    }
    double position = 0.0;
    // A weak dimension is measured again after the sketch has rotated.
    if ((dimension->isWeak() && (leansTowards(m_doc, gref, dimension->getDimPlaneNormal()) ||
                                 !vecAlmostEqual(m_motion.mapVector(dir), dir))) ||
        getPositionAlongDir(m_doc, *ref, dir, dimension->getDimPlaneNormal(), &position) != Err_Success)
        return false;
    *constant += factor * position;
    return true;
}

// Sums the weighted positions of several witness references. An empty row also fails: without an
// unknown of the sketch there is nothing to solve.
bool SketchEquations::makeRow(const LinearConstraint* dimension, std::initializer_list<std::pair<int, double>> refs,
                              Row* row, double* constant) const {
    ElementEvaluator evaluator(dimension);
    for (const auto& [index, factor] : refs)
        if (!getPosition(dimension, asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, index)), factor, row,
                         constant))
            return false;
    return !row->empty();
}

// Adds the segments of the given firmness and returns true if a held segment or an equality
// contradicts the system. A weak segment that doesn't fit is not reported.
bool SketchEquations::addDimension(const LinearConstraint* dimension, Firmness firmness) {
    ElementEvaluator evaluator(dimension);
    bool contradicts = false;
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
        // Equal segments need p0 - 2 * p1 + p2 = 0. With p0 = 0 and p1 = 3 outside the sketch,
        // `constant` is -6 and the row gives p2 = 6. This is added only in the held pass, even for
        // segments that are free themselves.
        if (firmness == Held && seg > 0 && dimension->isSegAmongEquals(evaluator, seg)) {
            Row row;
            double constant = 0.0;
            if (makeRow(dimension, {{seg - 1, 1.0}, {seg, -2.0}, {seg + 1, 1.0}}, &row, &constant))
                contradicts |= m_system.add(row, -constant) == LinearSystem::Outcome::Contradicting;
        }
        if (getFirmness(dimension, seg) != firmness)
            continue;
        Row row;
        double constant = 0.0;
        if (!makeRow(dimension, {{seg, -1.0}, {seg + 1, 1.0}}, &row, &constant))
            continue;
        const double value = dimension->isSegLocked(evaluator, seg) ? dimension->getSegLockedValue(evaluator, seg)
                                                                    : dimension->getSegValue(evaluator, seg);
        // Outside positions move to the right-hand side. For a reference at 2 and a value of 5,
        // `constant` is -2 and the unknown becomes 7.
        const bool fails = m_system.add(row, value - constant) == LinearSystem::Outcome::Contradicting;
        contradicts |= fails && firmness == Held;
    }
    return contradicts;
}

// Makes the first two witness references coincide along the dimension. True only if that added
// something new; an equation that is already implied, contradicting or impossible to form gives
// false.
bool SketchEquations::addIfIndependent(const LinearConstraint* dimension) {
    Row row;
    double constant = 0.0;
    return makeRow(dimension, {{0, -1.0}, {1, 1.0}}, &row, &constant) &&
           m_system.add(row, 0.0) == LinearSystem::Outcome::Added;
}

// ---- What no dimension determines -----------------------------------------------------------------------------------

XYZ SketchEquations::getNormal(const CurveElem* line) const {
    // The normal within the sketch plane, already rotated if the line is to turn. A curve that
    // isn't in m_turnedLines must be a line.
    const auto turned = m_turnedLines.find(line->getId());
    return turned == m_turnedLines.end()
               ? vecCross(asKindOf<GLine>(line->getCurve())->getDirection(), vecCross(m_u, m_v))
               : turned->second;
}

SketchEquations::LinesAtJoints SketchEquations::findLinesAtJoints() const {
    LinesAtJoints lines(m_positions.size());
    for (const Curve& curve : m_curves)
        if (asKindOf<GLine>(curve.element->getCurve()))
            for (const int end : {0, 1})
                lines[jointOf(curve.tag, end)].push_back(curve.element);
    return lines;
}

XYZ SketchEquations::getEndAt(int joint, const CurveElem* curve) const {
    // The curve must belong to the sketch and touch the joint, since end 1 is assumed whenever end
    // 0 doesn't match. If both ends share the joint, end 0 is used.
    return curve->getCurve()->getEnd(jointOf(m_tags.find(curve->getId())->second, 0) == joint ? 0 : 1);
}

// Where a line has to move, its neighbours stay where they are and get another length.
void SketchEquations::keepLinesAt(int joint, const LinesAtJoints& lines) {
    // The joint stays on the old course of each line, free to move along it. Turned lines are
    // skipped because their old course no longer applies.
    for (const CurveElem* line : lines[joint])
        if (!m_turnedLines.count(line->getId()))
            m_system.add(along(joint, getNormal(line)), vecDot(getEndAt(joint, line), getNormal(line)));
}

// Returns the outward unit normals at both ends if the curve is an arc tangent to exactly one line
// at each end. Turned lines supply their new normals, so the result describes the corner after the
// rotation.
std::optional<std::pair<XYZ, XYZ>> SketchEquations::findRounding(const Curve& curve, const LinesAtJoints& lines) const {
    const auto* arc = asKindOf<GArc>(curve.element->getCurve());
    const int joints[] = {jointOf(curve.tag, 0), jointOf(curve.tag, 1)};
    if (!arc || lines[joints[0]].size() != 1 || lines[joints[1]].size() != 1)
        return {};
    XYZ outwards[2];
    for (const int end : {0, 1}) {
        const CurveElem* line = lines[joints[end]][0];
        const XYZ before = (arc->getEnd(end) - arc->getCenter()).unit(), normal = getNormal(line);
        if (!vecsAreOrthogonal(before, asKindOf<GLine>(line->getCurve())->getDirection()))
            return {};
        // A line's normal may point to either side; it is flipped to point from the arc's centre
        // to its end, as the chord calculation requires.
        outwards[end] = vecDot(normal, before) < 0.0 ? -normal : normal;
    }
    // Equal normals would give a chord of zero length, which has no direction.
    if (vecAlmostEqual(outwards[0], outwards[1]))
        return {};
    return std::pair(outwards[0], outwards[1]);
}

// An arc that rounds off a corner stays tangent to both lines and keeps its radius.
void SketchEquations::keepRoundedCorner(const Curve& curve, const LinesAtJoints& lines) {
    const auto outwards = findRounding(curve, lines);
    if (!outwards)
        return;
    const auto* arc = asKindOf<GArc>(curve.element->getCurve());
    const int joints[] = {jointOf(curve.tag, 0), jointOf(curve.tag, 1)};
    // With a constant radius, the ends differ by the radius times the difference of the normals.
    // For radius 2 and normals (1, 0) and (0, 1), the chord is (-2, 2), as from (2, 0) to (0, 2).
    // Two equations, along and across it, fix the offset between the joints but not their
    // location.
    const XYZ chord = arc->getRadius() * (outwards->second - outwards->first), dir = chord.unit();
    for (const XYZ& axis : {vecCross(dir, vecCross(m_u, m_v)), dir}) {
        Row row = along(joints[1], axis);
        append(row, along(joints[0], axis, -1.0));
        m_system.add(row, vecDot(chord, axis));
    }
    // Only a corner with a turned line needs a new arc. The limit of 3 radians stays just below a
    // half circle, where the two normals would cancel and no longer point to the middle of the
    // arc.
    const bool isTurned =
        std::ranges::any_of(joints, [&](int joint) { return m_turnedLines.count(lines[joint][0]->getId()) != 0; });
    if (isTurned && arc->approxLength() < 3.0 * arc->getRadius())
        m_roundings.emplace(curve.tag, *outwards);
}

// A rotated line whose neighbours don't determine its length keeps it.
void SketchEquations::keepLengthsOfTurnedLines() {
    for (const Curve& curve : m_curves) {
        const auto turned = m_turnedLines.find(curve.element->getId());
        if (turned == m_turnedLines.end())
            continue;
        const XYZ from = curve.element->getCurve()->getEnd(0), to = curve.element->getCurve()->getEnd(1);
        // The new direction, oriented like the old one so that the ends don't swap.
        XYZ dir = vecCross(vecCross(m_u, m_v), turned->second);
        if (vecDot(dir, to - from) < 0.0)
            dir = -dir;
        // The old middle is projected onto the new direction and half the length goes to each
        // side. A line from (0, 0) to (4, 0) turned to (0.8, 0.6) has its middle at 1.6 and its
        // ends at -0.4 and 3.6.
        const double middle = vecDot(0.5 * (from + to), dir), half = 0.5 * vecDist(from, to);
        m_system.add(along(jointOf(curve.tag, 0), dir), middle - half);
        m_system.add(along(jointOf(curve.tag, 1), dir), middle + half);
    }
}

// True if a line would be reversed or vanish.
bool SketchEquations::lacksRoom() {
    // Compares each solved chord with the line's direction before solving. The joints need an old
    // position, from which getSolvedPoint starts.
    return std::ranges::any_of(m_curves, [&](const Curve& curve) {
        const auto* line = asKindOf<GLine>(curve.element->getCurve());
        return line && vecDot(getSolvedPoint(jointOf(curve.tag, 1)) - getSolvedPoint(jointOf(curve.tag, 0)),
                              line->getDirection()) < kJoinDistance;
    });
}

void SketchEquations::keepPositions() {
    // The first attempt keeps neighbouring lines on their course. If that would collapse or
    // reverse a line, the system is restored from this copy and solved again with neighbours
    // allowed to tilt; without the copy, the equations of the first attempt would remain.
    const LinearSystem measured = m_system;
    keepPositions(Neighbors::Stay);
    if (!lacksRoom())
        return;
    m_system = measured;
    keepPositions(Neighbors::Tilt);
}

// Goes from the more important wishes to the weaker ones: the course of lines, rounded corners,
// lengths of turned lines and finally the old positions. The order matters, since a later equation
// can contradict what is already determined.
void SketchEquations::keepPositions(Neighbors neighbors) {
    const LinesAtJoints lines = findLinesAtJoints();
    for (int joint = 0; neighbors == Neighbors::Stay && joint < static_cast<int>(lines.size()); ++joint)
        keepLinesAt(joint, lines);
    for (const Curve& curve : m_curves)
        keepRoundedCorner(curve, lines);
    keepLengthsOfTurnedLines();
    for (int joint = 0; joint < static_cast<int>(m_positions.size()); ++joint)
        if (m_positions[joint] && !(m_system.isDetermined(2 * joint) && m_system.isDetermined(2 * joint + 1))) {
            // This must precede fixJoint, which starts with the m_u axis. If a line at 45 degrees
            // moved sideways by 1, its end would otherwise keep its m_u coordinate and shift by
            // about 1.41 along m_v.
            keepAlongMovedLines(joint, lines[joint]);
            fixJoint(joint, *m_positions[joint]);
        }
}

// The ends of a line that has to move do so at right angles to it.
void SketchEquations::keepAlongMovedLines(int joint, const std::vector<const CurveElem*>& lines) {
    const XYZ& before = *m_positions[joint];
    for (const CurveElem* line : lines) {
        const XYZ normal = getNormal(line), dir = vecCross(normal, vecCross(m_u, m_v));
        // The test shows, without adding an equation, whether the joint can remain on the old
        // line. If it can't, its coordinate along the line is kept.
        if (m_system.test(along(joint, normal), vecDot(before, normal)) == LinearSystem::Outcome::Contradicting)
            m_system.add(along(joint, dir), vecDot(before, dir));
    }
}

// A rounded corner beside a turned line is built anew as an arc, because its angle may have
// changed. Other curves, and corners whose solved ends no longer fit the noted normals, are
// adapted by moveCurveToEnds.
Owner<GCurve> SketchEquations::getSolvedCurve(const Curve& curve, const XYZ (&ends)[2]) const {
    if (const auto rounding = m_roundings.find(curve.tag); rounding != m_roundings.end()) {
        const auto& [from, to] = rounding->second;
        const XYZ chord = to - from, middle = (from + to).unit();
        // The normals are unit vectors, so the radius is the ratio of the two chord lengths. For
        // normals (1, 0) and (0, 1) and ends (2, 0) and (0, 2) it is 2, and the arc passes through
        // about (1.41, 1.41).
        const double radius = vecDist(ends[0], ends[1]) / vecLength(chord);
        if (vecAlmostEqual(radius * chord, ends[1] - ends[0]))
            if (Owner<GArc> arc = GArc::throughPoints(ends[0], ends[0] + radius * (middle - from), ends[1]))
                return arc;
    }
    return moveCurveToEnds(curve.element->getCurve(), ends, vecCross(m_u, m_v));
}

XYZ SketchEquations::getSolvedPoint(int joint) {
    // Only the change along the two axes is added to the old point. The unknowns say nothing about
    // the position perpendicular to the sketch, which is therefore taken over from before.
    const XYZ& before = *m_positions[joint];
    const double du = m_system.getValue(2 * joint) - vecDot(before, m_u);
    const double dv = m_system.getValue(2 * joint + 1) - vecDot(before, m_v);
    return before + du * m_u + dv * m_v;
}

// Whether the line is perpendicular to `dir`, so that its two ends share one coordinate along it.
// A turned line is judged by its new normal; curves other than lines give false.
bool SketchEquations::isAcross(const CurveElem* element, const XYZ& dir) const {
    const auto* line = element ? asKindOf<GLine>(element->getCurve()) : nullptr;
    const auto turned = line ? m_turnedLines.find(element->getId()) : m_turnedLines.end();
    return turned != m_turnedLines.end() ? vecsAreParallel(turned->second, dir) != 0
                                         : line && vecsAreOrthogonal(line->getDirection(), dir);
}

XYZ SketchEquations::getDir(const LinearConstraint* dimension) const {
    const auto turned = m_turnedDims.find(dimension->getId());
    return turned == m_turnedDims.end() ? dimension->getDimDir() : turned->second;
}

// Detects that a reference outside the sketch has rotated, and lets the constraint and the sketch
// lines it holds follow. If a witness reference lacks geometry, nothing is noted for the whole
// dimension.
void SketchEquations::noteTurn(const LinearConstraint* dimension) {
    ElementEvaluator evaluator(dimension);
    const XYZ normal = dimension->getDimPlaneNormal(), before = dimension->getDimDir();
    Plane plane;
    dimension->getDimPlane(&plane);
    std::vector<ElementId> lines;
    std::optional<XYZ> turned;
    for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
        const auto* ref = asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, i));
        const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
        double position = 0.0;
        GLine line;
        if (!gref)
            return;
        if (m_tags.count(gref->getElementId())) {
            const auto* element = m_doc->getElementAs<CurveElem>(gref->getElementId());
            if (element && gref->getSubTag() < 0 && isAcross(element, before))
                lines.push_back(element->getId());
        } else if (getPositionAlongDir(m_doc, *ref, before, normal, &position) != Err_Success &&
                   ref->getSeg(plane, m_doc, &line, ElementId()) == Err_Success) {
            // No position along the old direction was found, but the reference still has a line in
            // the dimension plane. Its perpendicular becomes the new direction, with the old
            // sense, so that the signs of distances don't flip.
            const XYZ dir = vecCross(line.getDirection(), normal);
            turned = vecDot(dir, before) < 0.0 ? -dir : dir;
        }
    }
    if (!turned || lines.empty())
        return;
    m_turnedDims.emplace(dimension->getId(), *turned);
    // A line that an earlier constraint has turned keeps that direction, since emplace doesn't
    // overwrite.
    for (const ElementId id : lines)
        m_turnedLines.emplace(id, *turned);
}

// For each held segment whose angle can be measured, chooses one line to rotate by the difference
// between the wanted and the present angle. Only the direction is noted here; the positions follow
// from the equations.
void SketchEquations::noteAngle(const AngularDim& angle) {
    ElementEvaluator evaluator(&angle);
    for (int seg = 0; seg < angle.getNumSegs(evaluator); ++seg) {
        double measured = 0.0;
        if (getFirmness(&angle, seg) != Held || angle.measureSeg(seg, &measured) != Err_Success)
            continue;
        const double value = angle.isSegLocked(evaluator, seg) ? angle.getSegLockedValue(evaluator, seg)
                                                               : angle.getSegValue(evaluator, seg);
        int turning = -1;
        const CurveElem* lines[2] = {};
        // The second side is tried first and normally turns. The first side replaces it only if
        // the second lies along an axis and the first doesn't. The modulo lets the last segment
        // end at the first reference.
        for (const int end : {1, 0}) {
            const Ref* ref = angle.getWitnessRef(evaluator, (seg + end) % angle.getNumWitnessRefs(evaluator));
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            // Lines that were turned before or that a constraint holds don't rotate, so the other
            // side has to take the whole change.
            if (!gref || !m_tags.count(gref->getElementId()) || m_turnedLines.count(gref->getElementId()) ||
                isHeldAcross(gref->getElementId()))
                continue;
            lines[end] = m_doc->getElementAs<CurveElem>(gref->getElementId());
            if (lines[end] && asKindOf<GLine>(lines[end]->getCurve()) &&
                (turning < 0 || (isAlongAxis(lines[turning]) && !isAlongAxis(lines[end]))))
                turning = end;
        }
        if (turning < 0)
            continue;
        const XYZ normal = angle.getDimPlaneNormal();
        Trf turn;
        // The sides turn in opposite senses to open the angle. From 30 to 45 degrees, the second
        // side rotates by +15 or the first by -15.
        turn.setToRotation(normal, turning == 1 ? value - measured : measured - value);
        const XYZ across = vecCross(asKindOf<GLine>(lines[turning]->getCurve())->getDirection(), normal);
        m_turnedLines.emplace(lines[turning]->getId(), turn.mapVector(across));
    }
}

// Whether a constraint refers to the whole line, not just to one of its ends. Such a constraint
// governs the line's direction, so an angle mustn't rotate it.
bool SketchEquations::isHeldAcross(ElementId lineId) const {
    return std::any_of(m_dimensions.begin(), m_dimensions.end(), [&](const LinearConstraint* dimension) {
        ElementEvaluator evaluator(dimension);
        for (int i = 0; dimension->isConstraint() && i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            if (gref && gref->getElementId() == lineId && gref->getSubTag() < 0)
                return true;
        }
        return false;
    });
}

SketchEquations::Firmness SketchEquations::getFirmness(const Dimension* dimension, int seg) {
    ElementEvaluator evaluator(dimension);
    const FamilyBase* family = getFamilyOf(dimension);
    double value = 0.0;
    // Being locked, labelled or driven by the family takes precedence over being weak. For the
    // family only success counts; the value it returns isn't used.
    if (dimension->isSegLocked(evaluator, seg) ||
        (dimension->isSegLabeled(evaluator, seg) && dimension->quilletProtoLockedWhenLabeled()) ||
        (family && family->evalDrivenDimSeg(dimension->getId(), seg, &value, nullptr, nullptr) == Err_Success))
        return Held;
    return dimension->isWeak() ? Weak : Free;
}
