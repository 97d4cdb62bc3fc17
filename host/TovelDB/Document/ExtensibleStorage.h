// Data that external programs attach to an element, identified by the GUID of its schema. It is stored, copied and
// compared, but not interpreted.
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

// Access restrictions of schemas. There are none in this host, so nothing is propagated.
struct ESSchemaStorage {
    static void propagateBlocksFlags(const ADocument* /*from*/, ADocument* /*to*/) {}
};

kvo::Set<GUIDvalue> getEntitySchemaGuids(const Element* element);
AString getEntity(const Element* element, const GUIDvalue& schema);  // empty if there is none
void setEntity(Element* element, const GUIDvalue& schema, const AString& entity);
void destroyESEntityCell_(Element* element);
