// A curve in space, also as a node of graphics. Its raw parameter is the length on a line and the angle on an arc; the
// normalised one runs from 0 to 1 over its bounds. The part before the start and behind the end is still there: lines
// and arcs can be evaluated and met beyond their ends.
#pragma once

#include "Ostrel/Reach.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

#include <vector>

class GCurve : public GNode {
    A_CLASS(GCurve)
public:
    virtual int curveType() const = 0;  // 1: line, 2: arc; see CurveType
    Owner<GCurve> copy() const { return Owner<GCurve>(copy_()); }

    // ---- Bounds: raw parameters, the start below the end ----------------------------------------------------------
    double getEndParam(int end) const { return m_params[end != 0]; }
    void getEndParams(double* start, double* end) const;
    Err getEndParams(double (&params)[2]) const;  // fails on an unbounded curve
    void setEndParam(int end, double param) { m_params[end != 0] = param; }
    Err boundCurve(double start, double end);  // refuses a part without length
    Err trim(double start, double end) { return boundCurve(start, end); }
    void unBoundCurve();  // a line goes on without end, an arc all round; others have nothing beyond their ends
    bool isBounded() const;
    bool isClosed() const;  // ends where it starts
    virtual bool isParamCyclic(double* /*period*/ = nullptr) const { return false; }
    double rawParam(double normalized) const { return m_params[0] + normalized * (m_params[1] - m_params[0]); }
    double normParam(double raw) const;

    // ---- Points ---------------------------------------------------------------------------------------------------
    // Each output may be null: the point, the derivative by the raw parameter, the unit tangent.
    void evaluate(double param, bool normalized, XYZOut point, XYZOut derivative = nullptr,
                  XYZOut tangent = nullptr) const;
    virtual void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr,
                             XYZOut second = nullptr) const = 0;
    XYZ getPoint(double param, bool normalized = true) const;
    XYZ getTangent(double param, bool normalized = true) const;
    XYZ getEnd(int end) const { return getPoint(end ? 1 : 0); }
    void getEnd(int end, XYZOut point) const { point = getEnd(end); }
    void getEnds(XYZOut start, XYZOut end) const;
    void getEnds(XYZ (&ends)[2]) const { getEnds(&ends[0], &ends[1]); }

    // The foot of the perpendicular, also beyond the ends; the flag tells whether it is on the bounded curve.
    Err projectPoint(const XYZ& point, XYZOut foot, double* param = nullptr, bool normalized = false,
                     bool* isOnCurve = nullptr, double* distance = nullptr) const;
    // The nearest point of the bounded curve.
    Err closestPoint(const XYZ& point, XYZOut closest, double* param = nullptr, bool normalized = false,
                     double* distance = nullptr) const;

    // The smallest space that holds the curve: 0 for a point, 1 for a straight line, 2 for a plane, 3 for anything
    // else; with a point of it, and as many unit vectors square to one another.
    virtual Err findAffineSpan(int* dimension, XYZOut point, XYZOut first = nullptr, XYZOut second = nullptr) const;
    virtual Reach getReach(const XYZ& direction) const;  // of an unbounded curve: empty

    // ---- Length ---------------------------------------------------------------------------------------------------
    virtual double approxLength() const;
    double exactLengthSlowlyComputed() const;
    bool isTooShort(double eps = 1e-3) const;
    bool isValid() const;  // finite, bounded and not too short

    // ---- Changes --------------------------------------------------------------------------------------------------
    void move(const XYZ& shift);
    virtual void flip() = 0;  // runs the other way; the points stay
    // Moves towards tangent x normal: to the right, seen from the tip of the normal. Null when nothing would remain.
    virtual Owner<GCurve> offset(double distance, const XYZ& normal) const = 0;
    // The normal of the curve's plane; fails for lines and curves in space.
    virtual Err getPlaneNormal(XYZ* /*normal*/) const { return Err_NotApplicable; }

    // GNode
    int getNodeType() const override { return GNodeType::GCurve; }
    void addToBBox(Outline* box) const override;

protected:
    static constexpr double Infinite = 1e30;
    // The raw parameter of the foot on the unbounded curve, the one next to a given parameter when there are several.
    virtual Err projectRaw(const XYZ& point, double near, double* param) const;
    virtual GCurve* copy_() const = 0;
    virtual void addSpanPoints_(std::vector<XYZ>* points) const;  // no plane or line holds these without the curve
    // Where it turns back along a direction: raw parameters within the bounds.
    virtual void findTurns_(const XYZ& direction, std::vector<double>* params) const;
    void searchTurns_(const XYZ& direction, int pieces,
                      std::vector<double>* params) const;  // at most one in each piece
    // Of cos(t) x + sin(t) y, given how far x and y go along the direction.
    void findRoundTurns_(double x, double y, std::vector<double>* params) const;
    GNode* deepCopy_() const override { return copy_(); }
    double m_params[2] = {0, 1};
};
