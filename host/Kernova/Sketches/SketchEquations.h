// The positions of a sketch's joints as unknowns, and its dimensions as equations between them.
#pragma once

#include "Kernova/Sketches/SketchSystem.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

#include <initializer_list>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

class ADocument;
class AngularDim;
class CurveElem;
class Dimension;
class GeomRef;
class LinearConstraint;
class PointElement;
class SegInPlaneRef;
class VarSketch;

class SketchEquations {
public:
    using Row = std::vector<SketchSystem::Term>;
    // How firmly a dimension holds: the order in which rows enter.
    enum Firmness { Held, Free, Weak, NumFirmness };

    SketchEquations(const VarSketch& sketch, const kvo::Map<int, int>& joints, int numJoints);

    SketchSystem& system() { return m_system; }
    const std::vector<const LinearConstraint*>& getDimensions() const { return m_dimensions; }

    int jointOf(int tag, int end) const { return m_joints.find(2 * tag + end)->second; }

    // The position of a joint along a direction.
    Row along(int joint, const XYZ& dir, double factor = 1.0) const;

    // Curves that were placed from outside in this regeneration stay there.
    void fixCurve(int tag, const CurveElem* element, bool atStart, bool atEnd);
    // Only where an axis-parallel line lies, not where it ends.
    void fixLine(int tag, const CurveElem* element);
    void fixJoint(int joint, const XYZ& point);

    // A line across an axis or across the direction of a dimension stays across it.
    void keepDirections();

    // The position of a dimension's reference: a row for a curve of the sketch, a number for what lies outside.
    bool getPosition(const LinearConstraint* dimension, const SegInPlaneRef* ref, double factor, Row* row,
                     double* constant) const;

    // References with their factors equal a value. False when one of them cannot be placed or none is in the sketch.
    bool makeRow(const LinearConstraint* dimension, std::initializer_list<std::pair<int, double>> refs, Row* row,
                 double* constant) const;

    // Adds the rows of one dimension whose segments hold as firmly as asked. True when a held one contradicts.
    bool addDimension(const LinearConstraint* dimension, Firmness firmness);

    // A weak dimension that measures nothing of its own is left out. The values play no part.
    bool addIfIndependent(const LinearConstraint* dimension);

    void keepPositions();

    XYZ getSolvedPoint(int joint);

    bool isAcross(const CurveElem* element, const XYZ& dir) const;

    struct Curve {
        int tag;
        const CurveElem* element;
    };
    const std::vector<Curve>& getCurves() const { return m_curves; }
    struct Point {
        int tag;
        const PointElement* element;
    };
    const std::vector<Point>& getPoints() const { return m_points; }
    const XYZ& getAxis(int index) const { return index == 0 ? m_u : m_v; }

private:
    XYZ getDir(const LinearConstraint* dimension) const;

    // A plane outside that has turned takes the lines along that are held to it.
    void noteTurn(const LinearConstraint* dimension);

    // Of two lines that an angle holds the one turns that no distance holds across itself, and rather one aslant. Where
    // distances hold both, these count.
    void noteAngle(const AngularDim& angle);
    bool isHeldAcross(ElementId lineId) const;
    bool isAlongAxis(const CurveElem* line) const { return isAcross(line, m_u) || isAcross(line, m_v); }

    static void append(Row& row, const Row& more) { row.insert(row.end(), more.begin(), more.end()); }

    static Firmness getFirmness(const Dimension* dimension, int seg);

    ADocument* m_doc;
    const kvo::Map<int, int>& m_joints;
    std::vector<std::optional<XYZ>> m_positions;  // where the joints are now
    XYZ m_u, m_v;                                 // the axes of the sketch plane
    SketchSystem m_system;
    std::vector<Curve> m_curves;
    std::vector<Point> m_points;
    std::unordered_map<ElementId, int> m_tags;
    std::vector<const LinearConstraint*> m_dimensions;
    std::unordered_map<ElementId, XYZ> m_turnedDims, m_turnedLines;  // to what they measure and lie across now
};

// A plane that leans towards the sketch meets it elsewhere as soon as one of them turns.
bool leansTowards(const ADocument* doc, const GeomRef& ref, const XYZ& sketchNormal);
