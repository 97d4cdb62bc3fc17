#include "Zonara/DLLAccess_Zonara.h"

#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "Wallix/HostObj.h"
#include "Zonara/RoomElem.h"

#include <cmath>

DLLAccess_Zonara* DLLAccess_Zonara::s_pInstance = nullptr;

namespace {

class RoomInterface : public DLLAccess_Zonara {
public:
    // What stands on a floor is in the room above it, not in the one below that ends there or reaches higher.
    ElementId findRoomAt(const ADocument* doc, const XYZ& point, ElementId phase,
                         const Arr<ElementId>& options) const override {
        for (const XYZ& tested : {point + XYZ(0.0, 0.0, 1e-3), point}) {
            if (options.empty())
                if (const ElementId room = findRoomAround(doc, tested, phase, nullptr); room.isValid())
                    return room;
            for (const ElementId option : options)
                if (const ElementId room = findRoomAround(doc, tested, phase, &option); room.isValid())
                    return room;
        }
        return ElementId();
    }
    bool isPointInRoom(const ADocument* doc, ElementId id, const XYZ& point) const override {
        const auto* room = doc->getElementAs<RoomElem>(id);
        return room && findRoomAt(doc, point, room->getCreatedPhaseId(), {room->getDesignOptionId()}) == id;
    }
    // Rooms that were drawn before there were phases are in all of them, until others take their place.
    static ElementId findRoomAround(const ADocument* doc, const XYZ& point, ElementId phase, const ElementId* option) {
        const RoomElem* found = nullptr;
        for (ElemIter it(*doc, RoomElem::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
            const auto* room = static_cast<const RoomElem*>(it.getElement());
            const ElementId own = room->getDesignOptionId(), drawnIn = room->getCreatedPhaseId();
            if ((phase.isValid() && drawnIn.isValid() && drawnIn != phase) ||
                (option && *option != own && (option->getInt() >= 0 || own.getInt() >= 0)) || !room->contains(point))
                continue;
            const double rise = found ? room->getBase() - found->getBase() : 1.0;
            const bool isAsHigh = std::abs(rise) <= kVecTolerance,
                       isAsOld = isAsHigh && drawnIn.isValid() == found->getCreatedPhaseId().isValid();
            if (isAsOld ? room->getId() < found->getId() : isAsHigh ? drawnIn.isValid() : rise > 0.0)
                found = room;
        }
        return found ? found->getId() : ElementId();
    }
    void findRoomsBeside(const Element* opening, ElementId phase, ElementId (&rooms)[2],
                         const Arr<ElementId>& options) const override {
        constexpr double awayFromWall = 0.5;
        const auto* instance = asKindOf<InsertableInst>(opening);
        if (!instance)
            return;
        const ADocument* doc = instance->getDocument();
        const auto* host = doc->getElementAs<HostObj>(instance->getHostId2Cut());
        const Trf trf = instance->getTotalTrf();
        const XYZ way = (0.5 * (host ? host->getHostWidth() : 0.0) + awayFromWall) * trf.getY();
        rooms[0] = findRoomAt(doc, trf.getOrigin() - way, phase, options);
        rooms[1] = findRoomAt(doc, trf.getOrigin() + way, phase, options);
    }
};

RoomInterface s_interface;

}  // namespace
