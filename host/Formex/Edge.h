// An edge of a solid: it joins two faces, or bounds one where the shell is open. It runs forward along the face of side
// 0.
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
    int getSide(const Face* face) const;  // -1 when the edge is not on it
    const EdgeLoop* getLoop(int side) const;
    const EdgeLoop* getLoop(const Face* face) const;  // null when the edge is not on it
    Edge* next(const Face* face) const;               // along the face's loop, in its sense
    Edge* prev(const Face* face) const;
    // Null takes the edge off the face on that side.
    void setFace(int side, Face* face);

    // ---- Geometry -------------------------------------------------------------------------------------------------
    bool isStraight() const { return !m_curve; }
    const GCurve* getCurve() const { return m_curve.get(); }  // null when straight; runs from start to end
    const SharedConst<GCurve>& getSharedCurve() const { return m_curve; }
    const XYZ& getVertex(int end) const { return m_ends[end]; }
    const XYZ& getStart(int side) const { return m_ends[side]; }  // where the loop on that side enters the edge
    const XYZ& getEnd(int side) const { return m_ends[1 - side]; }
    // From 0 to 1 along the face's loop; without a face along the edge itself.
    Err evalxyz(double param, XYZOut point, XYZOut tangent = nullptr, const Face* face = nullptr) const;
    UV getEndUV(int end, const Face* face) const;
    double getLength() const;
    int getIndex() const { return m_index; }  // in the solid, or in the face that stands alone
    // The edge as a curve, in the sense of the face's loop. It carries the edge's tag and style.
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
    Edge(const Edge& other);  // on no face

private:
    friend class Face;
    friend class GeomBody;
    friend class GeomEdit;
    // Where the edge stands in the loops of its faces.
    struct Use {
        Face* face = nullptr;
        int loop = -1, place = -1;
    };
    XYZ m_ends[2];
    SharedConst<GCurve> m_curve;
    Use m_uses[2];
    int m_index = -1;  // among the edges of the solid
};
