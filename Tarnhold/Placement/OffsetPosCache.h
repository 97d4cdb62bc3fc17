// For placing many components at once: what the first one keeps its distance from is offered to the others that stand
// the same way, so that not each of them looks at every wall.
#pragma once

#include "Kernova/Instances/OffsetPosInfo.h"
#include "Ostrel/Kvo.h"

#include <utility>
#include <vector>

class FamilyInstance;

class OffsetPosCache {
public:
    // Keeps a copy, unless one for the direction is known.
    void add(const FamilyInstance* instance, const OffsetPosInfo* info);
    // The references stay the cache's.
    bool find(const FamilyInstance* instance, const XYZ& direction, const SegInPlaneRef** child,
              const SegInPlaneRef** parent) const;

private:
    struct Entry {
        Trf m_trf;  // of the instance
        Owner<OffsetPosInfo> m_info;
    };
    using Key = std::pair<ElementId, ElementId>;  // type and host
    static Key getKey(const FamilyInstance& instance);
    const OffsetPosInfo* findInfo(const FamilyInstance& instance, const XYZ& direction) const;

    kvo::Map<Key, std::vector<Entry>> m_entries;
};
