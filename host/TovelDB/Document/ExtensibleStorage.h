// Data that other programs keep with an element, under the GUID of the schema that describes them. They are stored,
// copied and compared, not interpreted.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/CellInterface.h"

class ESEntityCell : public Cell {
    A_CLASS(ESEntityCell)
public:
    ESEntityCell() = default;
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    const kvo::Map<GUIDvalue, AString>& getEntities() const { return m_entities; }

private:
    friend void setEntity(Element*, const GUIDvalue&, const AString&);
    kvo::Map<GUIDvalue, AString> m_entities;
};

// Which schemas a document keeps from being read or written. Nothing is locked here, so there is nothing to hand on.
struct ESSchemaStorage {
    static void propagateBlocksFlags(const ADocument* /*from*/, ADocument* /*to*/) {}
};

kvo::Set<GUIDvalue> getEntitySchemaGuids(const Element* element);
AString getEntity(const Element* element, const GUIDvalue& schema);  // empty when there is none
void setEntity(Element* element, const GUIDvalue& schema, const AString& entity);
void destroyESEntityCell_(Element* element);
