// Copies and pastes for code that brings no cutting environment: everything that the elements need comes along, and the
// target has nothing else to offer.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Copying/CopyingEnumerations.h"
#include "TovelDB/Document/ProjectRef.h"

class ADocument;
class DBView;

struct PasteToFileOptions {
    AString title;                   // of the document, for the progress
    bool* isAnythingLeft = nullptr;  // set when something could not be pasted
};

struct IndependentCutting {
    // A family document for a family document, with a family of the same category if its components can stand by
    // themselves. Invalid when it cannot be made.
    static ProjectRef createEmptyDocument(const ADocument* like);
    // Adds what cannot do without the elements, and what they cannot do without. With the flag types stay out.
    static Err expandIdsToCopy(const ADocument* doc, kvo::Set<ElementId>* ids, bool withoutTypes = false);
    static Err copyElemIdsFromDocToClipboard(ADocument* doc, const kvo::Set<ElementId>& ids, const DBView* view,
                                             ClipboardType::Enum clipboard);
    // In a transaction of its own, unless one is open.
    static Err pasteToFile(ADocument* doc, ClipboardType::Enum clipboard, const PasteToFileOptions& options);
    static Err deleteElementsAndChildrenSet(ADocument* doc, const kvo::Set<ElementId>& ids);
};
