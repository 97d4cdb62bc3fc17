// Rooms, as other modules reach them. The last object made answers; its end brings the one before it back.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;

class DLLAccess_Zonara {
public:
    DLLAccess_Zonara() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Zonara() { s_pInstance = m_previous; }
    DLLAccess_Zonara(const DLLAccess_Zonara&) = delete;
    static DLLAccess_Zonara* getInstance() { return s_pInstance; }

    // Instances that can bound rooms: by their category, or because they were told to.
    virtual bool boundsRooms(const Element*, bool = false) const { return false; }
    virtual bool mayBoundRooms(const Element*, int = 0) const { return false; }
    // Whether the element bounds rooms at a height, within the tolerance.
    virtual bool isBoundaryAt(const Element*, double /*elevation*/, double /*tolerance*/, bool) const { return false; }
    virtual ElementId findRoomAt(const ADocument*, const XYZ& /*point*/, ElementId /*phase*/) const {
        return ElementId();
    }

private:
    static DLLAccess_Zonara* s_pInstance;
    DLLAccess_Zonara* m_previous;
};
