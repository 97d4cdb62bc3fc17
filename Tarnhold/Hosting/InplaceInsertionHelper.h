// Where an insert sits on a face of its host: measured from an edge of the face, so that it follows when the host
// changes shape. Hosts are families drawn in place, whose faces are those of their type, and face walls.
//
// Whoever places an insert gives the rays by which it was found; the rest is worked out from them.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class Element;

class InplaceInsertionHelper {
    A_RECORD(InplaceInsertionHelper)
public:
    int getFaceId() const { return m_faceId; }        // the host face that carries the insert; -1 none
    int getEdgeId() const { return m_edgeId; }        // of that face, from which its place is measured; -1 none
    int getOtherFaceId() const { return m_face2Id; }  // where the insert comes out; -1 none
    const UV& getOffset() const { return m_offset; }
    // The instance was mirrored together with its host.
    bool isMirrored() const { return m_bMirrored; }
    void flipMirrored() { m_bMirrored = !m_bMirrored; }

    // ---- From a picture of the host to a place on it ---------------------------------------------------------------
    // One ray chooses the face, the other the point on it. Both have one direction. Null leaves what is there.
    void setTargetRays(const XYZ* target, const XYZ* direction, const XYZ* insertPoint);
    void addToTargetRays(const XYZ& vector);
    // Non-zero when the rays miss: then the insert has no place. With the flag only what lies within the bounds of a
    // face counts, also where inserts have cut it.
    Err computeInsertLocationFromRays(const Element* host, bool fullIntersection);
    Err recomputeOtherFaceId(const Element* host, bool fullIntersection);

    // ---- The place, in the parameters of the face ------------------------------------------------------------------
    Err getOriginUV(const Element* host, UV* uv) const;
    Err getPlacementOriginUV(const Element* host, UV* uv) const;
    Err setOriginUV(const Element* host, const UV& uv);
    Err setPlacementOriginUV(const Element* host, const UV& uv);
    bool projectPointToFace(const Element* host, const XYZ& point, UV* uv) const;
    void slide(const Element* host, const XYZ& step);  // along the face
    void measureFromOtherEnd(const Element* host);     // of the edge: before a mirrored host is drawn as it is shown

    // ---- The place in space ----------------------------------------------------------------------------------------
    // The placement point, which may be null, is where the insert was put. Nothing is written unless the result is 0.
    Err getSymbolOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                 XYZOut placementOrigin = nullptr) const;
    Err getInstanceOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                   XYZOut placementOrigin = nullptr) const;  // in the model

private:
    UV m_offset;  // along the edge, and from it into the face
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
