#include "Zonara/DLLAccess_Zonara.h"

#include "Kernova/Instances/InsertableInst.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "Wallix/HostObj.h"
#include "Zonara/RoomElem.h"

DLLAccess_Zonara* DLLAccess_Zonara::s_pInstance = nullptr;

namespace {

class RoomInterface : public DLLAccess_Zonara {
public:
    // What stands on a floor is in the room above it, not in the one that ends there.
    ElementId findRoomAt(const ADocument* doc, const XYZ& point, ElementId phase) const override {
        const ElementId above = findRoomAround(doc, aLittleAbove(point), phase);
        return above.isValid() ? above : findRoomAround(doc, point, phase);
    }
    bool isPointInRoom(const ADocument* doc, ElementId id, const XYZ& point) const override {
        const auto* room = doc->getElementAs<RoomElem>(id);
        return room && (room->contains(aLittleAbove(point)) ||
                        (room->contains(point) && !findRoomAround(doc, aLittleAbove(point), ElementId()).isValid()));
    }
    static XYZ aLittleAbove(const XYZ& point) { return point + XYZ(0.0, 0.0, 1e-3); }
    static ElementId findRoomAround(const ADocument* doc, const XYZ& point, ElementId phase) {
        ElementId found;
        for (ElemIter it(*doc, RoomElem::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
            const auto* room = static_cast<const RoomElem*>(it.getElement());
            if ((phase.isValid() && room->getCreatedPhaseId() != phase) || !room->contains(point))
                continue;
            if (!found.isValid() || room->getId() < found)
                found = room->getId();
        }
        return found;
    }
    void findRoomsBeside(const Element* opening, ElementId phase, ElementId (&rooms)[2]) const override {
        constexpr double awayFromWall = 0.5;
        const auto* instance = asKindOf<InsertableInst>(opening);
        if (!instance)
            return;
        const ADocument* doc = instance->getDocument();
        const auto* host = doc->getElementAs<HostObj>(instance->getHostId2Cut());
        const Trf trf = instance->getTotalTrf();
        const XYZ way = (0.5 * (host ? host->getHostWidth() : 0.0) + awayFromWall) * trf.getY();
        rooms[0] = findRoomAt(doc, trf.getOrigin() - way, phase);
        rooms[1] = findRoomAt(doc, trf.getOrigin() + way, phase);
    }
};

RoomInterface s_interface;

}  // namespace
