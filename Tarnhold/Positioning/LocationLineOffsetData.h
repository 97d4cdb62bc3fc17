// The offsets of a framing member's location line from its driving curve at each end, and the coordinate system they
// are measured in. Stored in the member's positioning cell. End 0 is the start.
#pragma once

#include "Instances/InstanceEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

class Element;
class GeomPositioningCell;

class LocationLineOffsetData : public AObject {
    A_CLASS(LocationLineOffsetData)
public:
    LocationLineOffsetData() = default;

    // These throw an ArgumentException for an invalid end or enumeration value.
    XYZ getOffsetAtEnd(int idx) const;
    LocationLineOffsetType::Enum getOffsetTypeAtEnd(int idx) const;
    OffsetYReferenceType::Enum getOffsetYRefTypeAtEnd(int idx) const;
    OffsetZReferenceType::Enum getOffsetZRefTypeAtEnd(int idx) const;
    ElementId getRefElemIdAtEnd(int idx) const;
    bool isOffsettingEnabledAtEnd(int idx) const;
    void enableOffsettingAtEnd(int idx, bool enable);
    bool resetOffsettingAtEnd(int idx);  // always true
    void setOffsetAtEnd(int idx, LocationLineOffsetType::Enum offsetType, const XYZ& offset, ElementId refElemId);
    void setOffsetRefAtEnd(int idx, ElementId refElemId, OffsetYReferenceType::Enum offYRef,
                           OffsetZReferenceType::Enum offZRef);

    void addDeletionParents(kvo::Set<ElementId>* parents) const;
    // Clears the offsets that refer to a deleted element.
    void updateForDeletion(Element* elem, const kvo::Closure1<ElementId, bool>& isDeleted);

private:
    friend class GeomPositioningCell;
    void setOwnerCell(GeomPositioningCell* cell) { m_pOwnerCell = cell; }
    void touch(int end) const;

    GeomPositioningCell* m_pOwnerCell = nullptr;  // notified before each change
    XYZ m_offset[2];
    LocationLineOffsetType::Enum m_offsetType[2] = {LocationLineOffsetType::JoinedElem,
                                                    LocationLineOffsetType::JoinedElem};
    OffsetYReferenceType::Enum m_offsetYRefType[2] = {};
    OffsetZReferenceType::Enum m_offsetZRefType[2] = {};
    ElementId m_refElemId[2];
    bool m_isOffsettingEnabled[2] = {false, false};
};
