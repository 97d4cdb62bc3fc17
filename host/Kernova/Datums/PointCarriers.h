// Everything that can carry a point. Each carrier stores the position in its own terms, such as a parameter on a curve,
// and computes the point from it. If a carrier is deleted, the point stays where it was.
#pragma once

#include "Kernova/Datums/PointElement.h"

class ControlledConstDocAccess;
class Face;
class GCurve;
class Pick;
class Plane;
class Surface;

// ---- One carrier ---------------------------------------------------------------------------------------------------

// On a sketch plane, with an offset along its normal.
class PointOnSketchData : public PointElementReference {
    A_CLASS(PointOnSketchData)
public:
    PointOnSketchData(const ControlledConstDocAccess& doc, ElementId sketchPlaneId, const Trf& frame);

    ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
    Err getPlane(Plane* plane) const;
    double getOffset() const { return m_place.getOrigin().z; }

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(GeomRef(m_sketchPlaneId)); }
    void slideTo(const Trf& wanted) override;

private:
    PointOnSketchData() = default;

    ElementId m_sketchPlaneId;
    Trf m_place;  // relative to the frame of the plane
};

// A position on a face or in a plane of another point.
class PointOnFaceRef {
    A_RECORD(PointOnFaceRef)
public:
    const GeomRef& getGeomRef() const { return m_ref; }
    // Fails if the pick isn't a face. The point is projected onto the face.
    Err setDataXYZ(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point);
    Err setData(const ControlledConstDocAccess& doc, const GeomRef& face, const XYZ& point);
    Err evaluate(const ControlledConstDocAccess& doc, Trf* frame) const;  // Z outwards, X along u

private:
    int getHand(const ControlledConstDocAccess& doc, const Surface& surface) const;

    GeomRef m_ref;
    double m_u = 0.0;
    double m_v = 0.0;
    int m_hand = 0;               // the body's hand when the position was stored
    bool m_isFromMiddle = false;  // older file: measured from the centre of beams and panels
};

class PointOnFaceData : public PointElementReference {
    A_CLASS(PointOnFaceData)
public:
    explicit PointOnFaceData(const PointOnFaceRef& ref) : m_ref(ref) {}

    const GeomRef& getGeomRef() const { return m_ref.getGeomRef(); }
    const Face* getFace(Trf* placement) const;  // `placement` maps it to the model

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(getGeomRef()); }
    void slideTo(const Trf& wanted) override;

private:
    PointOnFaceData() = default;

    PointOnFaceRef m_ref;
};

// On a curve element or an axis of another point. The parameter runs from 0 to 1 on curves; on axes it is the distance.
class PointOnCurveElementData : public PointElementReference {
    A_CLASS(PointOnCurveElementData)
public:
    PointOnCurveElementData(const ControlledConstDocAccess&, const GeomRef& curve, double param)
        : m_ref(curve), m_param(param) {}

    const GeomRef& getGeomRef() const { return m_ref; }
    double getParam() const { return m_param; }

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(m_ref); }
    void slideTo(const Trf& wanted) override;

protected:
    PointOnCurveElementData() = default;

private:
    GeomRef m_ref;
    double m_param = 0.0;
};

// On an edge of a solid.
class PointOnEdgeData : public PointOnCurveElementData {
    A_CLASS(PointOnEdgeData)
public:
    using PointOnCurveElementData::PointOnCurveElementData;

private:
    PointOnEdgeData() = default;
};

// ---- On an intersection --------------------------------------------------------------------------------------------

// Of several intersections, the one nearest to the point is used. `m_order` is the index of the driving reference.
class PointOnIntersectionBase : public PointElementReference {
    A_CLASS(PointOnIntersectionBase)
public:
    const GeomRef& getRef(int index) const { return m_refs[index]; }
    const GeomRef& getDrivingRef() const { return m_refs[m_order]; }
    const GeomRef& getOtherRef() const { return m_refs[1 - m_order]; }

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override;

protected:
    PointOnIntersectionBase() = default;
    PointOnIntersectionBase(const GeomRef& first, const GeomRef& second, int order);

private:
    GeomRef m_refs[2];
    int m_order = 0;
};

class PointOnEdgeEdgeIntersectionData : public PointOnIntersectionBase {
    A_CLASS(PointOnEdgeEdgeIntersectionData)
public:
    PointOnEdgeEdgeIntersectionData(const ControlledConstDocAccess&, const GeomRef& first, const GeomRef& second,
                                    int order)
        : PointOnIntersectionBase(first, second, order) {}

private:
    PointOnEdgeEdgeIntersectionData() = default;
};

class PointOnEdgeFaceIntersectionData : public PointOnIntersectionBase {
    A_CLASS(PointOnEdgeFaceIntersectionData)
public:
    PointOnEdgeFaceIntersectionData(const ControlledConstDocAccess&, const GeomRef& first, const GeomRef& second,
                                    int order)
        : PointOnIntersectionBase(first, second, order) {}

private:
    PointOnEdgeFaceIntersectionData() = default;
};

struct PointOnIntersectionBaseUtils {
    // Whether the two can intersect. At least one must be a curve. `secondIsFace` may be null.
    static bool canIntersectGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& first, const GeomRef& second,
                                     bool* secondIsFace);
    // Returns the intersection nearest to `near`; fails if there is none.
    static Err getCurveFaceIntersectionFromGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& curve,
                                                    const GeomRef& face, const XYZ& near, XYZ* point);
    static Err getCurveCurveIntersectionFromGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& first,
                                                     const GeomRef& second, const XYZ& near, XYZ* point);
};

// ---- Carriers and their points -------------------------------------------------------------------------------------

struct PointElementReferenceUtil {
    // Moves the point to the position of the other one and attaches it to the same carrier. Copying a point to itself
    // does nothing.
    static Err copyTrfAndHostingInfo(const PointElement* from, PointElement* to);
    // Creates a carrier for a point on a face, edge or curve; null for any other reference.
    static Owner<PointElementReference> createNewHostCell(const ControlledConstDocAccess& doc, const GeomRef& ref,
                                                          const XYZ& point);
    // The curve of a reference, which can also be an axis of a point. `isPoint` is set if it is a point and has no
    // direction.
    static Err getGCurveFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref, Owner<GCurve>* curve,
                                    bool* isPoint);
    // Regeneration steps can't replace a point's carrier, so this is postponed until the regeneration has finished.
    // Null frees the point.
    static void postCBToReplaceCell(const PointElement* point, Owner<PointElementReference> carrier);
    static void postCBToCreateAxes(const PointElement* point, bool create);
};

// The XY plane of the point.
Err getPrimaryPlaneFromPointElement_RestrictedUse(const PointElement* point, Plane* plane);

// The constraints between an adaptive instance's coordinate system and its points.
struct AdaptiveConstraintUtils {
    static bool isPlaneConstraintType(int type);
    static bool isAxisConstraintType(int type);
    // `csys` is the point that represents the coordinate system.
    static GeomRef getCSysGeomRef(const PointElement* csys, int type);
    static Owner<Pick> getCSysFacePick(const PointElement* csys, int type);
};
