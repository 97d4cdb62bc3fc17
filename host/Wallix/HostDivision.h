// Hosts that were divided show the gaps between their parts where a view cuts them. Who divides them registers how:
//
//     static const HostDivision kDivision(leaveGaps);
#pragma once

#include "Ostrel/Registered.h"

class Geometry;
class HostObj;

class HostDivision : public Registered<HostDivision> {
public:
    using LeaveGaps = void (*)(const HostObj& host, Geometry* cut);  // what the view has left of the host's solid
    explicit HostDivision(LeaveGaps leaveGaps) : m_leaveGaps(leaveGaps) {}

    static void apply(const HostObj& host, Geometry* cut) {
        for (const HostDivision* division : getAll())
            division->m_leaveGaps(host, cut);
    }

private:
    LeaveGaps m_leaveGaps;
};
