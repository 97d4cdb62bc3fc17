// Copies elements within their document, without moving them.
//
// Copy related elements in one call: joins and cuts between elements of different calls are lost. Copies keep the names
// of their originals unless their paste helper changes them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class DBView;

struct ElementCuttingOptions {
    bool withCopyChildren = true;  // also copies elements that belong to a copied element or are hosted by it
    bool withRequiredElements = true;
};

struct CopyElementsInPlaceOptions {
    bool keepNames = false;  // even if the paste helper would change them
    // The substitutes are earlier copies: new copies are joined to them and take over their other joins.
    bool areSubstitutesCopies = false;
};

// References between copied elements lead to the copies, all others to the originals. Adds each pair of old and new id
// to `map`; the new ids are in the order of the old ones. All or nothing; Err_InvalidInput if an element can't be
// copied without another.
Err copyElementsInPlace(ADocument* doc, const DBView* view, const Arr<ElementId>& ids,
                        kvo::Map<ElementId, ElementId>* map, const ElementCuttingOptions& cutting = {},
                        const kvo::Set<ElementId>* extraIds = nullptr, const CopyElementsInPlaceOptions& options = {},
                        const kvo::Map<ElementId, ElementId>* substitutions = nullptr);
