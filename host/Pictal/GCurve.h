// A curve in space, which is also a graphics node. Its raw parameter is the length for lines and the angle for arcs;
// the normalised one runs from 0 to 1 between its bounds. Lines and arcs can also be evaluated and intersected beyond
// their ends.
#pragma once

#include "Ostrel/Reach.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

#include <vector>

class GCurve : public GNode {
    A_CLASS(GCurve)
public:
    virtual int curveType() const = 0;  // see CurveType
    Owner<GCurve> copy() const { return Owner<GCurve>(copy_()); }

    // ---- Bounds: raw parameters, start below end ------------------------------------------------------------------
    double getEndParam(int end) const { return m_params[end != 0]; }
    void getEndParams(double* start, double* end) const;
    Err getEndParams(double (&params)[2]) const;  // fails for an unbounded curve
    void setEndParam(int end, double param) { m_params[end != 0] = param; }
    Err boundCurve(double start, double end);  // fails if nothing would remain
    Err trim(double start, double end) { return boundCurve(start, end); }
    void unBoundCurve();  // makes a line infinite and an arc a full circle; other curves don't extend beyond their ends
    bool isBounded() const;
    bool isClosed() const;  // ends at its start
    virtual bool isParamCyclic(double* /*period*/ = nullptr) const { return false; }
    double rawParam(double normalized) const { return m_params[0] + normalized * (m_params[1] - m_params[0]); }
    double normParam(double raw) const;

    // ---- Points ---------------------------------------------------------------------------------------------------
    // Each output may be null: the point, the derivative with respect to the raw parameter, the unit tangent.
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

    // The perpendicular projection onto the extended curve. `isOnCurve` is set if it is within the bounds.
    Err projectPoint(const XYZ& point, XYZOut foot, double* param = nullptr, bool normalized = false,
                     bool* isOnCurve = nullptr, double* distance = nullptr) const;
    // The nearest point within the bounds.
    Err closestPoint(const XYZ& point, XYZOut closest, double* param = nullptr, bool normalized = false,
                     double* distance = nullptr) const;

    // The smallest space that contains the curve: 0 for a point, 1 for a straight line, 2 for a plane, 3 for anything
    // else. Also returns a point in it and the corresponding number of perpendicular unit vectors.
    virtual Err findAffineSpan(int* dimension, XYZOut point, XYZOut first = nullptr, XYZOut second = nullptr) const;
    virtual Reach getReach(const XYZ& direction) const;  // empty for an unbounded curve

    // ---- Length ---------------------------------------------------------------------------------------------------
    virtual double approxLength() const;
    double exactLengthSlowlyComputed() const;
    bool isTooShort(double eps = 1e-3) const;
    bool isValid() const;  // finite, bounded and not too short

    // ---- Modification ---------------------------------------------------------------------------------------------
    void move(const XYZ& shift);
    virtual void flip() = 0;  // reverses its direction
    // Offsets towards tangent x normal: to the right, seen from the tip of the normal. Null if nothing would remain.
    virtual Owner<GCurve> offset(double distance, const XYZ& normal) const = 0;
    // The normal of the curve's plane; fails for lines and non-planar curves.
    virtual Err getPlaneNormal(XYZ* /*normal*/) const { return Err_NotApplicable; }

    // GNode
    int getNodeType() const override { return GNodeType::GCurve; }
    void addToBBox(Outline* box) const override;

protected:
    static constexpr double Infinite = 1e30;
    // The raw parameter of the projection onto the unbounded curve. If there are several, the one closest to `near`.
    virtual Err projectRaw(const XYZ& point, double near, double* param) const;
    virtual GCurve* copy_() const = 0;
    virtual void addSpanPoints_(std::vector<XYZ>* points) const;  // they span the same space as the curve
    // Raw parameters within the bounds at which the curve is extremal along a direction.
    virtual void findTurns_(const XYZ& direction, std::vector<double>* params) const;
    void searchTurns_(const XYZ& direction, int pieces,
                      std::vector<double>* params) const;  // finds at most one per piece
    // For cos(t) x + sin(t) y, where x and y are the components along the direction.
    void findRoundTurns_(double x, double y, std::vector<double>* params) const;
    GNode* deepCopy_() const override { return copy_(); }
    double m_params[2] = {0, 1};
};
