// What can carry a point. Each carrier stores its own choice of place, such as a parameter on a curve, and finds the
// point again from it; a carrier that is gone leaves the point where it was.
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

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool* flag, Arr<double>* values) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(GeomRef(m_sketchPlaneId)); }
    void slideTo(const Trf& wanted) override;

private:
    PointOnSketchData() = default;

    ElementId m_sketchPlaneId;
    Trf m_place;  // in the frame of the plane
};

// A place on a face, or in a plane of another point.
class PointOnFaceRef {
    A_RECORD(PointOnFaceRef)
public:
    const GeomRef& getGeomRef() const { return m_ref; }
    // Fails when the pick names no face. The point is laid onto it.
    Err setDataXYZ(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point);
    Err setData(const ControlledConstDocAccess& doc, const GeomRef& face, const XYZ& point);
    Err evaluate(const ControlledConstDocAccess& doc, Trf* frame) const;  // Z outwards, X in the first direction

private:
    int getHand(const ControlledConstDocAccess& doc, const Surface& surface) const;

    GeomRef m_ref;
    double m_u = 0.0;
    double m_v = 0.0;
    int m_hand = 0;               // of the body, when the place was taken
    bool m_isFromMiddle = false;  // read from a file in which places on beams and panels counted from there
};

class PointOnFaceData : public PointElementReference {
    A_CLASS(PointOnFaceData)
public:
    explicit PointOnFaceData(const PointOnFaceRef& ref) : m_ref(ref) {}

    const GeomRef& getGeomRef() const { return m_ref.getGeomRef(); }
    const Face* getFace(Trf* placement) const;  // from its own coordinates to the model's; null for planes of points

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool* flag, Arr<double>* values) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHostGeomRefs(Arr<GeomRef>* refs) const override { refs->push_back(getGeomRef()); }
    void slideTo(const Trf& wanted) override;

private:
    PointOnFaceData() = default;

    PointOnFaceRef m_ref;
};

// On a curve element or on an axis of another point. The parameter runs from 0 to 1, on axes it is the distance.
class PointOnCurveElementData : public PointElementReference {
    A_CLASS(PointOnCurveElementData)
public:
    PointOnCurveElementData(const ControlledConstDocAccess&, const GeomRef& curve, double param)
        : m_ref(curve), m_param(param) {}

    const GeomRef& getGeomRef() const { return m_ref; }
    double getParam() const { return m_param; }

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool* flag, Arr<double>* values) const override;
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

// ---- Where two carriers meet ---------------------------------------------------------------------------------------

// Of several meetings the one nearest to the point counts. The order flag says which of the references leads: 0 the
// first, 1 the second.
class PointOnIntersectionBase : public PointElementReference {
    A_CLASS(PointOnIntersectionBase)
public:
    const GeomRef& getRef(int index) const { return m_refs[index]; }
    const GeomRef& getDrivingRef() const { return m_refs[m_order]; }
    const GeomRef& getOtherRef() const { return m_refs[1 - m_order]; }

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool* flag, Arr<double>* values) const override;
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
    // Whether they meet. At least one must be a curve; the output, which may be null, says whether the second is a
    // face.
    static bool canIntersectGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& first, const GeomRef& second,
                                     bool* secondIsFace);
    // The meeting nearest to the point. Fails without one.
    static Err getCurveFaceIntersectionFromGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& curve,
                                                    const GeomRef& face, const XYZ& near, XYZ* point);
    static Err getCurveCurveIntersectionFromGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& first,
                                                     const GeomRef& second, const XYZ& near, XYZ* point);
};

// ---- Carriers and their points -------------------------------------------------------------------------------------

struct PointElementReferenceUtil {
    // The point goes to where the other one is, and lies on the same. Onto itself nothing changes.
    static Err copyTrfAndHostingInfo(const PointElement* from, PointElement* to);
    // A carrier for the point on a face, edge or curve; null when the reference is none of these.
    static Owner<PointElementReference> createNewHostCell(const ControlledConstDocAccess& doc, const GeomRef& ref,
                                                          const XYZ& point);
    // The curve of a reference, also of an axis of a point. The flag says that it is a point, without a direction.
    static Err getGCurveFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref, Owner<GCurve>* curve,
                                    bool* isPoint);
    // Steps may not exchange the carrier of a point: it is done when the regeneration has ended. Null frees the point.
    static void postCBToReplaceCell(const PointElement* point, Owner<PointElementReference> carrier);
    static void postCBToCreateAxes(const PointElement* point, bool create);
};

// The plane in which a point lies: its XY plane.
Err getPrimaryPlaneFromPointElement_RestrictedUse(const PointElement* point, Plane* plane);

// What the coordinate system of an instance holds its points by.
struct AdaptiveConstraintUtils {
    static bool isPlaneConstraintType(int type);
    static bool isAxisConstraintType(int type);
    // Of the point that stands for the coordinate system.
    static GeomRef getCSysGeomRef(const PointElement* csys, int type);
    static Owner<Pick> getCSysFacePick(const PointElement* csys, int type);
};
