// The position of an insert on a face of its host, measured from an edge of that face, so that the insert follows when
// the host changes shape. Such hosts are in-place families, which use the faces of their type, and face walls.
//
// Code that places an insert passes the rays that found the position; everything else is calculated from them.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class Element;
class FamilyInstance;

class InplaceInsertionHelper {
    A_RECORD(InplaceInsertionHelper)
public:
    int getFaceId() const { return m_faceId; }  // the host face with the insert; -1: none
    int getEdgeId() const { return m_edgeId; }  // the edge of that face that the position is measured from; -1: none
    int getOtherFaceId() const { return m_face2Id; }  // the face on the other side of the host; -1: none
    const UV& getOffset() const { return m_offset; }
    // Whether the instance was mirrored together with its host.
    bool isMirrored() const { return m_bMirrored; }
    void flipMirrored() { m_bMirrored = !m_bMirrored; }

    // ---- From rays to a position on the host -----------------------------------------------------------------------
    // One ray selects the face, the other the point on it. Both have the same direction. Null keeps the current value.
    void setTargetRays(const XYZ* target, const XYZ* direction, const XYZ* insertPoint);
    void addToTargetRays(const XYZ& vector);
    // Fails if the rays miss the host; the insert then has no position. `fullIntersection`: only hits inside the
    // boundary of a face count, not those in openings cut by inserts.
    Err computeInsertLocationFromRays(const Element* host, bool fullIntersection);
    Err recomputeOtherFaceId(const Element* host, bool fullIntersection);

    // ---- The position in face parameters ---------------------------------------------------------------------------
    Err getOriginUV(const Element* host, UV* uv) const;
    Err getPlacementOriginUV(const Element* host, UV* uv) const;
    Err setOriginUV(const Element* host, const UV& uv);
    Err setPlacementOriginUV(const Element* host, const UV& uv);
    bool projectPointToFace(const Element* host, const XYZ& point, UV* uv) const;
    void slide(const Element* host, const XYZ& step);  // along the face
    // For all inserts of an in-place host. Call this before the host is redrawn from mirrored content, because that
    // reverses the direction of its edges.
    static void measureFromOtherEnds(const FamilyInstance& host);

    // ---- The position in space -------------------------------------------------------------------------------------
    // `placementOrigin`, which may be null, is where the insert was placed. Nothing is written on failure.
    Err getSymbolOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                 XYZOut placementOrigin = nullptr) const;
    Err getInstanceOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                   XYZOut placementOrigin = nullptr) const;  // in the model

private:
    void measureFromOtherEnd(const Element* host);

    UV m_offset;  // along the edge, and from the edge into the face
    UV m_placementOffset;
    int m_faceId = -1;
    int m_edgeId = -1;
    int m_face2Id = -1;
    bool m_bMirrored = false;

    // Not stored
    XYZ m_targetPoint;
    XYZ m_direction;
    XYZ m_insertPoint;
};
