// A part of a surface, bounded by loops of edges. It may have several outer loops: cuts never split a face, so it keeps
// its id. Without loops it takes all of its surface, as reference faces do.
//
// A face belongs to a solid, or stands alone and then owns its edges.
#pragma once

#include "Formex/EdgeLoop.h"
#include "Formex/GeomHist.h"
#include "Formex/Surface.h"
#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Reach.h"
#include "Ostrel/SharedConst.h"
#include "Pictal/GFace.h"

class CurveLoop;
class Edge;
class GeomGenerator;
class Geometry;

// What bounded a face before openings were cut into it: an insert that moves a little must still find its host there.
struct FormerLoops;

struct PointInFace {
    enum Enum : int { Outside = 0, Inside = 1, OnBoundary = 2 };
};

class Face : public GFace {
    A_CLASS(Face)
public:
    Face();
    // On a surface of its own, without edges.
    explicit Face(Owner<Surface> surface, bool reversed = false);
    Face(const Face& other);  // a face that stands alone, with edges of its own
    ~Face() override;

    // ---- Surface --------------------------------------------------------------------------------------------------
    const Surface* getSurface() const { return m_surface.get(); }
    const SharedConst<Surface>& getSharedSurface() const { return m_surface; }
    void replaceSurface(const SharedConst<Surface>& surface) { m_surface = surface; }
    int surfaceType() const { return m_surface ? m_surface->surfaceType() : 0; }
    bool isPlanar() const { return surfaceType() == SurfaceType::Plane; }
    bool isReversed() const { return m_reversed; }  // the surface's normal points into the solid
    void setReversed(bool reversed) { m_reversed = reversed; }
    bool isParallelToVec(const XYZ& direction) const { return m_surface && m_surface->isParallelToVec(direction); }
    // The normal points out of the solid.
    Err evaluate(UV uv, XYZOut point, XYZOut normal = nullptr) const;
    Err evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal = nullptr) const;
    XYZ getNormal(const XYZ& nearPoint) const;  // outward, at the foot of the point
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr, XYZOut projected = nullptr) const;

    // ---- Boundary -------------------------------------------------------------------------------------------------
    int getNumLoops() const { return m_loops.size(); }
    const EdgeLoop* getLoop(int index) const { return &m_loops[index]; }
    const EdgeLoop* getFirstLoop() const { return m_loops.empty() ? nullptr : &m_loops[0]; }
    void getOuterLoops(Arr<const EdgeLoop*>* loops) const;
    void getEdges(Arr<Edge*>* edges) const;               // each once
    Geometry* getGeometry() const { return m_geometry; }  // null when the face stands alone
    int getIndex() const { return m_index; }              // in the solid

    // The state is a PointInFace. The point is first brought onto the surface.
    Err pntxyzWithinFace(const XYZ& point, const TessEpsCntrl& eps, int* state, bool ignoreHoles = false) const;
    bool isPntWithinFace(const XYZ& point, double eps) const;
    double getArea() const;
    void getBBox(Outline* box) const { addToBBox(box); }
    Reach getReach(const XYZ& direction) const;  // of a bounded face

    // ---- Copies ---------------------------------------------------------------------------------------------------
    // A copy with edges of its own. With a geometry, face and edges get ids of the geometry's generator.
    Owner<Face> standAloneCopy(const Geometry* geometry = nullptr, const FaceHist* history = nullptr,
                               kvo::Map<const Edge*, Edge*>* edges = nullptr) const;
    Owner<Face> copy() const { return standAloneCopy(); }
    Err transformIsolatedFace(const Trf& trf);  // fails on a face of a solid

    // GNode
    Err transform(const Trf& trf) override { return transformIsolatedFace(trf); }
    void addToBBox(Outline* box) const override;

    // AObject
    void fieldsReplaced_() override;

protected:
    GNode* deepCopy_() const override { return new Face(*this); }

private:
    friend class GeomBody;
    friend class GeomEdit;
    template <class Contains, class Add>
    void addTurns(std::span<const XYZ> directions, Contains contains, Add add) const;
    struct WithoutEdges {};
    Face(const Face& other, WithoutEdges);

    int m_index = -1;  // among the faces of the solid
    SharedConst<Surface> m_surface;
    bool m_reversed = false;
    bool m_isInOrder = false;  // the loops, as the solid orders them
    Arr<EdgeLoop> m_loops;     // outer ones first
    Geometry* m_geometry = nullptr;
    // Of a face that stands alone: its edges, and for storing each loop as 1 for an outer one or 0, the number of its
    // edges, and for each its index * 2 + side.
    OwnerArr<Edge> m_ownEdges;
    Arr<int> m_storedLoops;
    SharedConst<FormerLoops> m_formerLoops;
};
