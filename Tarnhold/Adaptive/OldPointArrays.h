// Adaptive components of older documents knew their points by position, not by name. Until their families can be asked
// for the names, what they stored is here, by the ids of the elements.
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

    // The first array of an element counts.
    template <class T>
    static void keep(kvo::Map<ElementId, Arr<T>> OldPointArrays::*arrays, const Arr<T>& array,
                     const ClassUpgradeContext& context) {
        const Element* element = context.getTopLevelObjectAsElement();
        if (element && context.getDocument())
            (getUpgradeNotes<OldPointArrays>(context.getDocument()).*arrays).try_emplace(element->getId(), array);
    }
};
