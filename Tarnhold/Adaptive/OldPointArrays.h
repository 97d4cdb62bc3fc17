// Adaptive components in older documents refer to their points by position instead of id. The stored arrays are kept
// here, by element id, until the families can be queried for the ids.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Files/Upgrade.h"

struct OldPointArrays {
    kvo::Map<ElementId, Arr<GeomRef>> drivingRefs;  // of components
    kvo::Map<ElementId, Arr<Trf>> locations;        // of types, and of parts of other components

    // Only the first array of an element is kept.
    template <class T>
    static void keep(kvo::Map<ElementId, Arr<T>> OldPointArrays::*arrays, const Arr<T>& array,
                     const ClassUpgradeContext& context) {
        const Element* element = context.getTopLevelObjectAsElement();
        if (element && context.getDocument())
            (getUpgradeNotes<OldPointArrays>(context.getDocument()).*arrays).try_emplace(element->getId(), array);
    }
};
