#include "Ostrel/ElementIdPlusIndex.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ElementIdIntPair.h"
#include "Ostrel/ObjectVisitor.h"

void FieldSerialiser<ElementIdPlusIndex>::write(const ElementIdPlusIndex& value, ObjectWriter& out) {
    const ElementIdIntPair pair(value.id, value.index);
    fieldTypeOf<ElementIdIntPair>().write(&pair, out);
}

void FieldSerialiser<ElementIdPlusIndex>::read(ElementIdPlusIndex& value, ObjectReader& in) {
    ElementIdIntPair pair;
    fieldTypeOf<ElementIdIntPair>().read(&pair, in);
    value = {pair.getElementId(), pair.getInt()};
}

bool FieldSerialiser<ElementIdPlusIndex>::visit(ElementIdPlusIndex& value, FieldVisit& visit) {
    return visit.value(value.id);
}
