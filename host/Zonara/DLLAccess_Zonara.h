// The interface to rooms for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/XYZ.h"

class ADocument;
class Element;

class DLLAccess_Zonara {
public:
    DLLAccess_Zonara() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Zonara() { s_pInstance = m_previous; }
    DLLAccess_Zonara(const DLLAccess_Zonara&) = delete;
    static DLLAccess_Zonara& getInstance() { return *s_pInstance; }

    virtual bool mayBoundRooms(const Element*) const { return false; }  // default for the category
    // Whether the element bounds rooms at this height, within the tolerance.
    virtual bool isBoundaryAt(const Element*, double /*elevation*/, double /*tolerance*/, bool) const { return true; }

    // The room that contains a point in a phase, or in any phase if it is -1. If there are several, the one with the
    // highest floor is used, then that of the latest phase, then the one with the lowest id. Design options are
    // searched in order, with -2 for the main model; if there are none, all rooms count.
    virtual ElementId findRoomAt(const ADocument*, const XYZ& /*point*/, ElementId /*phase*/,
                                 const Arr<ElementId>& /*options*/ = {}) const {
        return ElementId();
    }
    virtual bool isPointInRoom(const ADocument*, ElementId /*room*/, const XYZ& /*point*/) const { return false; }
    // The rooms on both sides of a door or window: first behind it, then in front.
    virtual void findRoomsBeside(const Element* /*opening*/, ElementId /*phase*/, ElementId (&/*rooms*/)[2],
                                 const Arr<ElementId>& /*options*/ = {}) const {}
    // The fraction of a lamp's light that reaches the working height, between 0 and 1. False if this isn't a room.
    virtual bool computeUtilization(const Element* /*room*/, const Element* /*lamp*/, double* /*coefficient*/) const {
        return false;
    }
    // The element that determines the phases of a room.
    virtual ElementId getPhaseElementId(const ADocument*, ElementId room) const { return room; }

private:
    static DLLAccess_Zonara* s_pInstance;
    DLLAccess_Zonara* m_previous;
};
