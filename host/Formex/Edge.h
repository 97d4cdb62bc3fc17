// An edge of a solid. It connects two faces, or bounds a single one if the shell is open. In the loop of the face on
// side 0, it runs forward.
#pragma once

#include "Ostrel/Envelope.h"
#include "Ostrel/Reach.h"
#include "Ostrel/SharedConst.h"
#include "Pictal/GEdge.h"

class EdgeLoop;
class Face;
class GCurve;

class Edge : public GEdge {
    A_CLASS(Edge)
public:
    Edge() = default;
    Edge(const XYZ& start, const XYZ& end, const SharedConst<GCurve>& curve = nullptr);

    // ---- Neighbours -----------------------------------------------------------------------------------------------
    Face* getFace(int side) const { return m_uses[side].face; }
    Face* getOtherFace(const Face* face) const;
    int getSide(const Face* face) const;  // -1 if the edge isn't on the face
    const EdgeLoop* getLoop(int side) const;
    const EdgeLoop* getLoop(const Face* face) const;  // null if the edge isn't on the face
    Edge* next(const Face* face) const;               // in the direction of the face's loop
    Edge* prev(const Face* face) const;
    // Null removes the edge from the face on that side.
    void setFace(int side, Face* face);

    // ---- Geometry -------------------------------------------------------------------------------------------------
    bool isStraight() const { return !m_curve; }
    const GCurve* getCurve() const { return m_curve.get(); }  // null if straight; runs from start to end
    const SharedConst<GCurve>& getSharedCurve() const { return m_curve; }
    const XYZ& getVertex(int end) const { return m_ends[end]; }
    const XYZ& getStart(int side) const { return m_ends[side]; }  // where the loop on that side enters the edge
    const XYZ& getEnd(int side) const { return m_ends[1 - side]; }
    // `param` runs from 0 to 1 along the face's loop or, without a face, along the edge itself.
    Err evalxyz(double param, XYZOut point, XYZOut tangent = nullptr, const Face* face = nullptr) const;
    UV getEndUV(int end, const Face* face) const;
    double getLength() const;
    int getIndex() const { return m_index; }  // in the solid or in the stand-alone face
    // The edge as a curve, in the direction of the face's loop, with the edge's tag and style.
    Owner<GCurve> convertToCrv(const Face* face = nullptr) const;

    // GEdge
    GFace* getGFace(int side) const override;
    int getNumInnerPnts() const override;
    XYZ getEdgePntXyz(int index) const override;

    // GNode
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;
    Reach getReach(const XYZ& direction) const;

protected:
    GNode* deepCopy_() const override { return new Edge(*this); }
    Edge(const Edge& other);  // not connected to any face

private:
    friend class Face;
    friend class GeomBody;
    friend class GeomEdit;
    // The position of the edge in the loop of a face.
    struct Use {
        Face* face = nullptr;
        int loop = -1, place = -1;
    };
    XYZ m_ends[2];
    SharedConst<GCurve> m_curve;
    Use m_uses[2];
    int m_index = -1;  // among the edges of the solid
};
