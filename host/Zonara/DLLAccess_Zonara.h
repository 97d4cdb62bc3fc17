// Rooms, as other modules reach them. The newest object counts; when it goes, the one before it comes back.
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

    virtual bool mayBoundRooms(const Element*) const { return false; }  // by its category, if no value says otherwise
    // Whether the element bounds rooms at a height, within the tolerance.
    virtual bool isBoundaryAt(const Element*, double /*elevation*/, double /*tolerance*/, bool) const { return true; }

    // Which room a point lies in that is there in a phase; in any phase with -1. Of several the one with the highest
    // floor, then that of the latest phase, then the lowest id. The design options are tried in their order, -2 stands
    // for the main model; without any, all rooms count.
    virtual ElementId findRoomAt(const ADocument*, const XYZ& /*point*/, ElementId /*phase*/,
                                 const Arr<ElementId>& /*options*/ = {}) const {
        return ElementId();
    }
    virtual bool isPointInRoom(const ADocument*, ElementId /*room*/, const XYZ& /*point*/) const { return false; }
    // On the two sides of a door or window: behind it, and where it faces.
    virtual void findRoomsBeside(const Element* /*opening*/, ElementId /*phase*/, ElementId (&/*rooms*/)[2],
                                 const Arr<ElementId>& /*options*/ = {}) const {}
    // How much of the light of a lamp gets to where people work: between 0 and 1. False without such a room.
    virtual bool computeUtilization(const Element* /*room*/, const Element* /*lamp*/, double* /*coefficient*/) const {
        return false;
    }
    // What stands for a room in questions of phases.
    virtual ElementId getPhaseElementId(const ADocument*, ElementId room) const { return room; }

private:
    static DLLAccess_Zonara* s_pInstance;
    DLLAccess_Zonara* m_previous;
};
