// Where an insert sits on a face of its host: measured from an edge of the face, so that it follows when the host
// changes shape.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Envelope.h"

class InplaceInsertionHelper {
    A_RECORD(InplaceInsertionHelper)
public:
    int getFaceId() const { return m_faceId; }        // the host face that carries the insert; -1 none
    int getOtherFaceId() const { return m_face2Id; }  // where the insert comes out
    void flipMirrored() { m_bMirrored = !m_bMirrored; }

private:
    UV m_offset;  // in the face's parameters
    UV m_placementOffset;
    int m_faceId = -1;
    int m_edgeId = -1;
    int m_face2Id = -1;
    bool m_bMirrored = false;
};
