// Speeds up placing many components at once: the references that the first one keeps its distance from are offered to
// others with the same orientation, so that not every component has to search all walls.
#pragma once

#include "Kernova/Instances/OffsetPosInfo.h"
#include "Ostrel/Kvo.h"

#include <utility>
#include <vector>

class FamilyInstance;

class OffsetPosCache {
public:
    // Stores a copy, unless there is already one for this direction.
    void add(const FamilyInstance* instance, const OffsetPosInfo* info);
    // The cache keeps ownership of the references.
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
