// Shows the gaps between the parts of divided hosts in cut views. The class that divides hosts registers its functions:
//
//     static const HostDivision kDivision(isDivided, leaveGaps);
#pragma once

#include "Ostrel/Registered.h"

#include <algorithm>

class Geometry;
class HostObj;

class HostDivision : public Registered<HostDivision> {
public:
    using IsDivided = bool (*)(const HostObj& host);
    using LeaveGaps = void (*)(const HostObj& host, Geometry* cut);  // `cut`: as left by the view
    HostDivision(IsDivided isDivided, LeaveGaps leaveGaps) : m_isDivided(isDivided), m_leaveGaps(leaveGaps) {}

    static bool isAny(const HostObj& host) {
        const auto& all = getAll();
        return std::any_of(all.begin(), all.end(), [&](const auto* division) { return division->m_isDivided(host); });
    }
    static void apply(const HostObj& host, Geometry* cut) {
        for (const HostDivision* division : getAll())
            division->m_leaveGaps(host, cut);
    }

private:
    IsDivided m_isDivided;
    LeaveGaps m_leaveGaps;
};
