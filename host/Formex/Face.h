// Part of a surface, bounded by loops of edges. It can have several outer loops: cuts never split a face, so it keeps
// its id. A face without loops covers its whole surface, for instance as a reference face.
//
// A face either belongs to a solid, or stands alone and owns its edges.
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

// The boundary of a face before openings were cut into it, so that an insert that moves slightly still finds its host.
struct FormerLoops;

struct PointInFace {
    enum Enum : int { Outside = 0, Inside = 1, OnBoundary = 2 };
};

class Face : public GFace {
    A_CLASS(Face)
public:
    Face();
    // Covers the whole surface, without edges.
    explicit Face(Owner<Surface> surface, bool reversed = false);
    Face(const Face& other);  // creates a stand-alone face with its own edges
    ~Face() override;

    // ---- Surface --------------------------------------------------------------------------------------------------
    const Surface* getSurface() const { return m_surface.get(); }
    const SharedConst<Surface>& getSharedSurface() const { return m_surface; }
    void replaceSurface(const SharedConst<Surface>& surface) { m_surface = surface; }
    int surfaceType() const { return m_surface ? m_surface->surfaceType() : 0; }
    bool isPlanar() const { return surfaceType() == SurfaceType::Plane; }
    bool isReversed() const { return m_reversed; }  // whether the surface's normal points into the solid
    void setReversed(bool reversed) { m_reversed = reversed; }
    bool isParallelToVec(const XYZ& direction) const { return m_surface && m_surface->isParallelToVec(direction); }
    // The normal points out of the solid.
    Err evaluate(UV uv, XYZOut point, XYZOut normal = nullptr) const;
    Err evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal = nullptr) const;
    XYZ getNormal(const XYZ& nearPoint) const;  // outward, at the projection of the point
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr, XYZOut projected = nullptr) const;

    // ---- Boundary -------------------------------------------------------------------------------------------------
    int getNumLoops() const { return m_loops.size(); }
    const EdgeLoop* getLoop(int index) const { return &m_loops[index]; }
    const EdgeLoop* getFirstLoop() const { return m_loops.empty() ? nullptr : &m_loops[0]; }
    void getOuterLoops(Arr<const EdgeLoop*>* loops) const;
    void getEdges(Arr<Edge*>* edges) const;               // each edge once
    Geometry* getGeometry() const { return m_geometry; }  // null for a stand-alone face
    int getIndex() const { return m_index; }              // in the solid

    // `state` receives a PointInFace. The point is projected onto the surface first.
    Err pntxyzWithinFace(const XYZ& point, const TessEpsCntrl& eps, int* state, bool ignoreHoles = false) const;
    bool isPntWithinFace(const XYZ& point, double eps) const;
    double getArea() const;
    void getBBox(Outline* box) const { addToBBox(box); }
    Reach getReach(const XYZ& direction) const;  // only for bounded faces

    // ---- Copies ---------------------------------------------------------------------------------------------------
    // A copy with its own edges. If a geometry is given, the copies get ids from its generator.
    Owner<Face> standAloneCopy(const Geometry* geometry = nullptr, const FaceHist* history = nullptr,
                               kvo::Map<const Edge*, Edge*>* edges = nullptr) const;
    Owner<Face> copy() const { return standAloneCopy(); }
    Err transformIsolatedFace(const Trf& trf);  // fails for a face of a solid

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
    bool m_isInOrder = false;  // loops are sorted as required by the solid
    Arr<EdgeLoop> m_loops;     // outer loops first
    Geometry* m_geometry = nullptr;
    // For a stand-alone face: its edges and, for storage, its loops. Each loop is stored as 1 (outer) or 0, its number
    // of edges, and index * 2 + side for each edge.
    OwnerArr<Edge> m_ownEdges;
    Arr<int> m_storedLoops;
    SharedConst<FormerLoops> m_formerLoops;
};
