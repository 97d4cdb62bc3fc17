/*
 * Keeps one string per schema GUID in a single ESEntityCell of the element. The readers treat a
 * missing cell as no data, setEntity creates it on first use, and destroyESEntityCell_ removes it
 * together with its entries.
 */
#include "TovelDB/Document/ExtensibleStorage.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(ESEntityCell, Cell, A_CREATE)
A_FIELDS(ESEntityCell, 0, A_F(m_entities))

kvo::Set<GUIDvalue> getEntitySchemaGuids(const Element* element) {
    kvo::Set<GUIDvalue> schemas;
    if (const auto* cell = element->getCells().getUniqueCell<ESEntityCell>())
        for (const auto& [schema, entity] : cell->getEntities())
            schemas.insert(schema);
    return schemas;
}

AString getEntity(const Element* element, const GUIDvalue& schema) {
    const auto* cell = element->getCells().getUniqueCell<ESEntityCell>();
    const AString* entity = cell ? kvo::find(cell->getEntities(), schema) : nullptr;
    // A stored empty string can't be told apart from a missing entry here; getEntitySchemaGuids
    // still lists its schema.
    return entity ? *entity : AString();
}

void setEntity(Element* element, const GUIDvalue& schema, const AString& entity) {
    // The cell has to exist before the lookup for writing, whose result is dereferenced directly.
    if (!element->getCells().getUniqueCell<ESEntityCell>())
        element->addCell(new ESEntityCell);
    element->getCellsForWrite().getUniqueCellFW<ESEntityCell>()->m_entities[schema] = entity;
}

void destroyESEntityCell_(Element* element) {
    if (const auto* cell = element->getCells().getUniqueCell<ESEntityCell>())
        element->removeCell(cell);
}
