// Expresses the positions of a sketch's joints as unknowns, and its dimensions as equations between them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/LinearSystem.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"

#include <initializer_list>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class ADocument;
class AngularDim;
class CurveElem;
class Dimension;
class GCurve;
class GeomRef;
class LinearConstraint;
class PointElement;
class SegInPlaneRef;
class VarSketch;

inline constexpr double kJoinDistance = 1e-5;  // closer ends meet: the vertex tolerance of model geometry, in feet

class SketchEquations {
public:
    using Row = std::vector<LinearSystem::Term>;
    // The strength of a dimension, which determines the order in which equations are added.
    enum Firmness { Held, Free, Weak, NumFirmness };

    SketchEquations(const VarSketch& sketch, const kvo::Map<int, int>& joints, int numJoints);

    LinearSystem& system() { return m_system; }
    const std::vector<const LinearConstraint*>& getDimensions() const { return m_dimensions; }

    // How the sketch has just moved with its plane.
    void setMotion(const Trf& motion) { m_motion = motion; }

    int jointOf(int tag, int end) const { return m_joints.find(2 * tag + end)->second; }

    // The position of a joint along a direction.
    Row along(int joint, const XYZ& dir, double factor = 1.0) const;

    // Keeps curves in place that were moved from outside in this regeneration.
    void fixCurve(int tag, const CurveElem* element, bool atStart, bool atEnd);
    // Fixes the position of an axis-parallel line, but not its ends.
    void fixLine(int tag, const CurveElem* element);
    void fixJoint(int joint, const XYZ& point);

    // A side that was only moved, not resized or rotated, stays on its new line. Its ends slide along its neighbours,
    // unless these were moved with it or don't cross it. The neighbours stay on their lines if no dimension moves them.
    void addMovedSide(const CurveElem* element);
    void fixSlidingJoints();
    bool isSliding(int joint) const { return m_slidingJoints.count(joint) != 0; }
    void keepNeighborsOfMovedSides();

    // Keeps lines perpendicular to an axis, or to the direction of a dimension, that are so now. A sloping line whose
    // ends follow different planes can be level at some sizes. It isn't kept, so that it slopes again at others.
    void keepDirections();

    // The position of a dimension's reference: a row for a curve of the sketch, a constant for geometry outside.
    bool getPosition(const LinearConstraint* dimension, const SegInPlaneRef* ref, double factor, Row* row,
                     double* constant) const;

    // The weighted sum of the references equals a value. False if one of them has no position or none is in the sketch.
    bool makeRow(const LinearConstraint* dimension, std::initializer_list<std::pair<int, double>> refs, Row* row,
                 double* constant) const;

    // Adds the equations of all segments with the given strength. True if a held one contradicts earlier equations.
    bool addDimension(const LinearConstraint* dimension, Firmness firmness);

    // Skips a weak dimension that only repeats others. Values are irrelevant here.
    bool addIfIndependent(const LinearConstraint* dimension);

    void keepPositions();

    XYZ getSolvedPoint(int joint);

    bool isAcross(const CurveElem* element, const XYZ& dir) const;

    struct Curve {
        int tag;
        const CurveElem* element;
    };
    const std::vector<Curve>& getCurves() const { return m_curves; }
    // The curve between its solved ends.
    Owner<GCurve> getSolvedCurve(const Curve& curve, const XYZ (&ends)[2]) const;
    struct Point {
        int tag;
        const PointElement* element;
    };
    const std::vector<Point>& getPoints() const { return m_points; }
    const XYZ& getAxis(int index) const { return index == 0 ? m_u : m_v; }

private:
    // An end of a curve that is measured by itself, from outside the sketch.
    struct MeasuredJoint {
        int joint;
        XYZ dir;
    };
    std::vector<MeasuredJoint> findMeasuredEnds() const;

    XYZ getDir(const LinearConstraint* dimension) const;

    // If a plane outside the sketch has rotated, the lines constrained to it rotate with it.
    void noteTurn(const LinearConstraint* dimension);

    // Chooses which line rotates to satisfy an angle: one whose position no distance constrains, preferably one not
    // parallel to an axis. If both are constrained by distances, the angle is ignored.
    void noteAngle(const AngularDim& angle);
    bool isHeldAcross(ElementId lineId) const;
    bool isAlongAxis(const CurveElem* line) const { return isAcross(line, m_u) || isAcross(line, m_v); }

    XYZ getNormal(const CurveElem* line) const;  // after it has rotated
    using LinesAtJoints = std::vector<std::vector<const CurveElem*>>;
    LinesAtJoints findLinesAtJoints() const;
    XYZ getEndAt(int joint, const CurveElem* curve) const;
    // What neighbours of lines that have to move do: they stay if there is room for that.
    enum class Neighbors { Stay, Tilt };
    void keepPositions(Neighbors neighbors);
    void keepLinesAt(int joint, const LinesAtJoints& lines);
    // The directions from the centre of an arc to its ends if it rounds off a corner, once the lines have rotated.
    std::optional<std::pair<XYZ, XYZ>> findRounding(const Curve& curve, const LinesAtJoints& lines) const;
    void keepRoundedCorner(const Curve& curve, const LinesAtJoints& lines);
    void keepLengthsOfTurnedLines();
    void keepAlongMovedLines(int joint, const std::vector<const CurveElem*>& lines);
    bool lacksRoom();

    static void append(Row& row, const Row& more) { row.insert(row.end(), more.begin(), more.end()); }

    static Firmness getFirmness(const Dimension* dimension, int seg);

    ADocument* m_doc;
    const kvo::Map<int, int>& m_joints;
    std::vector<std::optional<XYZ>> m_positions;  // current positions of the joints
    XYZ m_u, m_v;                                 // the axes of the sketch plane
    Trf m_motion;
    LinearSystem m_system;
    std::vector<Curve> m_curves;
    std::vector<Point> m_points;
    std::unordered_map<ElementId, int> m_tags;
    std::vector<const LinearConstraint*> m_dimensions;
    std::unordered_map<ElementId, XYZ> m_turnedDims, m_turnedLines;  // new measuring directions and new normals
    std::unordered_map<int, std::pair<XYZ, XYZ>> m_roundings;        // directions from the centre to the ends, by tag
    std::unordered_map<ElementId, XYZ> m_movedSides;                 // their normals
    std::vector<XYZ> m_dividedSides;  // normals of moved sides that consist of several lines
    std::unordered_set<int> m_slidingJoints;
};

// Whether a plane is inclined to the sketch. Its intersection with the sketch then moves as soon as either of them
// rotates.
bool leansTowards(const ADocument* doc, const GeomRef& ref, const XYZ& sketchNormal);
