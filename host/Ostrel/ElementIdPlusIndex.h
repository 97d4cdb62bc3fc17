// An element and the index of one of its parts, such as a face.
#pragma once

#include "Ostrel/ElementId.h"

#include <compare>

struct ElementIdPlusIndex {
    ElementId id;
    int index = -1;
    auto operator<=>(const ElementIdPlusIndex&) const = default;
};

class FieldVisit;
class ObjectReader;
class ObjectWriter;
template <class T>
struct FieldSerialiser;
template <>
struct FieldSerialiser<ElementIdPlusIndex> {
    static void write(const ElementIdPlusIndex& value, ObjectWriter& out);
    static void read(ElementIdPlusIndex& value, ObjectReader& in);
    static bool visit(ElementIdPlusIndex& value, FieldVisit& visit);
};
