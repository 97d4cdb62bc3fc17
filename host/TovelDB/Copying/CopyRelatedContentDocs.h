// Brings the content documents of nested families along when a document goes into another top-level document, or when
// families were copied there: then in the same transaction, as no family is whole without its document.
//
// Within one document no two families write into the same one. Where a GUID is taken already, the incoming one gets a
// new GUID, and the families that refer to it follow, in the source too: hold an ADocument::LoadingScope on a family
// document that is loaded. A shared family that is nested in a content document names the same one as the project's,
// and rightly so.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class FamilyBase;

class CopyRelatedContentDocs {
public:
    // What the families of the source refer to; or, with the flag, what those of the destination refer to and find in
    // the source only, because they were copied from there.
    CopyRelatedContentDocs(ADocument* destination, ADocument* source, bool areFamiliesCopied);
    Err exec();

    const kvo::Map<ElementId, ElementId>* coreMap = nullptr;  // ids to re-aim in the copies, if any
    Arr<GUIDvalue>* guids = nullptr;                          // receives the GUIDs of the copies

    // Under which GUID a family document was taken in, and the ids that its elements have there.
    struct SeenFamData {
        GUIDvalue guid;
        kvo::Map<ElementId, ElementId> idMap;
    };
    // Takes the document over as a content document: under the given GUID when that is valid and free, else under a new
    // one.
    static void captureLoadedDoc(ADocument* host, Owner<ADocument>& familyDoc, SeenFamData* seen,
                                 const kvo::Map<ElementId, ElementId>& coreMap, const GUIDvalue& guid, bool withUndo);
    static void applySeenFamDataToLoadedFamily(FamilyBase* family, const SeenFamData& seen);

private:
    ADocument* m_destination;
    ADocument* m_source;
    bool m_areFamiliesCopied;
};
