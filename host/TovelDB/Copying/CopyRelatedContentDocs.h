// Copies the content documents of nested families when a document is moved into another top-level document, or when
// families are copied there. In the latter case, use the same transaction, because a family is incomplete without its
// document.
//
// Within a document, families never share a content document. If a GUID is already taken, the new document gets another
// one, and all references to it are updated, including those in the source: hold an ADocument::LoadingScope on a family
// document being loaded. The exception is a shared family nested in a content document, which refers to the same
// document as the project's.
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
    // `areFamiliesCopied`: false copies the documents that the source's families refer to; true copies those that the
    // destination's families refer to but that exist only in the source.
    CopyRelatedContentDocs(ADocument* destination, ADocument* source, bool areFamiliesCopied);
    Err exec();

    const kvo::Map<ElementId, ElementId>* coreMap = nullptr;  // ids to remap in the copies, if any
    Arr<GUIDvalue>* guids = nullptr;

    // The GUID under which a family document was added, and the new ids of its elements.
    struct SeenFamData {
        GUIDvalue guid;
        kvo::Map<ElementId, ElementId> idMap;
    };
    // Adds the document as a content document, under the given GUID if it is valid and free, otherwise under a new one.
    static void captureLoadedDoc(ADocument* host, Owner<ADocument>& familyDoc, SeenFamData* seen,
                                 const kvo::Map<ElementId, ElementId>& coreMap, const GUIDvalue& guid, bool withUndo);
    static void applySeenFamDataToLoadedFamily(FamilyBase* family, const SeenFamData& seen);

private:
    ADocument* m_destination;
    ADocument* m_source;
    bool m_areFamiliesCopied;
};
