// The data that lists show for a loaded family, available even when its elements aren't.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Families/FamilySurrogateBase.h"

class FamilySurrogate : public FamilySurrogateBase {
    A_CLASS(FamilySurrogate)
public:
    FamilySurrogate(ADocument* doc, ElementId familyId, const AString& name, bool isAdaptive,
                    const GUIDvalue& partition)
        : FamilySurrogateBase(doc, familyId, name), m_isAdaptive(isAdaptive), m_partitionGUID(partition) {}
    bool isAdaptive() const { return m_isAdaptive; }
    void setPartitionGUID(const GUIDvalue& guid);

protected:
    FamilySurrogate() = default;

private:
    bool m_isAdaptive = false;
    GUIDvalue m_partitionGUID;
};
