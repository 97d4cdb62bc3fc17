// Copies an element's own parameter values to another element, one kind of value after the other:
// doubles, integers, strings and element ids. A single template does the work for all four, given
// the getters of the kind and a function that adjusts each value. Only element ids are adjusted,
// by way of the small2Big map.
#define A_SOURCE "Elem\\FamilyUI"
#include "Parameters/ParamValueSets.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamValueSet.h"

#include <algorithm>

namespace {

template <class Set, class MapValue>
void copyParamValueSet(Element* destination, const Element* source, const Set& (Element::*read)() const,
                       Set& (Element::*write)(), MapValue mapValue) {
    Arr<ElementId> sourceIds, previousIds;
    (source->*read)().listParams(&sourceIds);
    (destination->*read)().listParams(&previousIds);
    if (sourceIds.empty())  // keeps values that only the destination has
        return;
    // std::includes expects both lists in ascending order. A parameter that only the destination
    // has causes the warning and is then lost with the clear below.
    if (!std::includes(sourceIds.begin(), sourceIds.end(), previousIds.begin(), previousIds.end()))
        A_WARN("Expect an empty param Ids set.");
    Set& values = (destination->*write)();
    values.clear();
    for (ElementId id : sourceIds) {
        // A copy, so that mapValue can change it without touching the source.
        auto value = *(source->*read)().getParam(id);
        mapValue(value);
        values.addParam(id, value);
    }
}

}  // namespace

void copyParamValueSets(Element* destination, const Element* source, const kvo::Map<ElementId, ElementId>& small2Big) {
    const auto keep = [](const auto&) {};
    // With the map {5: 42}, 5 becomes 42, while 7 stays and warns. Negative ids stay without a
    // warning.
    const auto translate = [&](ElementId& id) {
        if (const ElementId* big = kvo::find(small2Big, id))
            id = *big;
        else if (id.getInt() >= 0)
            A_WARN("Expect to find the id in small2bigMap.");
    };
    copyParamValueSet(destination, source, &Element::getDoubleParams, &Element::getDoubleParamsForWrite, keep);
    copyParamValueSet(destination, source, &Element::getIntParams, &Element::getIntParamsForWrite, keep);
    copyParamValueSet(destination, source, &Element::getAStringParams, &Element::getAStringParamsForWrite, keep);
    copyParamValueSet(destination, source, &Element::getElementIdParams, &Element::getElementIdParamsForWrite,
                      translate);
}
