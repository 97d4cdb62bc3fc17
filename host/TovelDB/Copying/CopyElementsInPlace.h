// Copies elements within their document, where they stand.
//
// Copy in one call what belongs together: joins and cuts between elements of two calls are not made. Copies keep the
// names of their originals unless their paste helper asks for others.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class DBView;

struct ElementCuttingOptions {
    bool withCopyChildren = true;  // what belongs to a copied element, or stands in it, comes along
    bool withRequiredElements = true;
};

struct CopyElementsInPlaceOptions {
    bool keepNames = false;  // also where the paste helper asks for others
    // The substitutes are copies made before: new ones join them, and what they are joined with besides is taken from
    // them.
    bool areSubstitutesCopies = false;
};

// References among the copied elements lead to the copies, others to the originals. Enters each pair of old and new id;
// the new ids are in the order of the old ones. All or nothing; Err_InvalidInput when one of them can't be copied
// without another.
Err copyElementsInPlace(ADocument* doc, const DBView* view, const Arr<ElementId>& ids,
                        kvo::Map<ElementId, ElementId>* map, const ElementCuttingOptions& cutting = {},
                        const kvo::Set<ElementId>* extraIds = nullptr, const CopyElementsInPlaceOptions& options = {},
                        const kvo::Map<ElementId, ElementId>* substitutions = nullptr);
