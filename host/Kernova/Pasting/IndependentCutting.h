// Copy and paste for code without a cutting environment. Everything that the elements need is copied with them; nothing
// in the target is reused.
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
    AString title;                   // the document's title, for the progress display
    bool* isAnythingLeft = nullptr;  // set if something could not be pasted
};

struct IndependentCutting {
    // Creates a family document if `like` is one, with a family of the same category if its components can exist
    // without a host. Invalid if it can't be created.
    static ProjectRef createEmptyDocument(const ADocument* like);
    // Adds elements that depend on the given ones or on which these depend. `withoutTypes` leaves out types.
    static Err expandIdsToCopy(const ADocument* doc, kvo::Set<ElementId>* ids, bool withoutTypes = false);
    static Err copyElemIdsFromDocToClipboard(ADocument* doc, const kvo::Set<ElementId>& ids, const DBView* view,
                                             ClipboardType::Enum clipboard);
    // Uses its own transaction unless one is open.
    static Err pasteToFile(ADocument* doc, ClipboardType::Enum clipboard, const PasteToFileOptions& options);
    static Err deleteElementsAndChildrenSet(ADocument* doc, const kvo::Set<ElementId>& ids);
};
