// Writes a family that is loaded in a document as a family document of its own: one whose contents are in the
// document by collecting them, one that has a content document as a copy of that.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ProjectRef.h"

class ADocument;
class FamilyBase;

class LoadedFamilySaver {
public:
    LoadedFamilySaver(ADocument* doc, ElementId familyId);

    // The scratch project holds what is made on the way. The new document knows the family as its owner family. Fails
    // for families that were drawn in place: their contents belong to the building.
    Err exec(ProjectRef& scratchProject, bool fullDocument, Owner<ADocument>* familyDoc, bool* hasProblems);
    // Makes the new document the family's content document, in the place of the one that it may have, and brings those
    // of the families nested in it. All or nothing.
    Err attachToBigDoc(Owner<ADocument>& familyDoc);

    const GUIDvalue& getGUID() const { return m_guid; }
    // From ids in the document to those in the family document.
    const kvo::Map<ElementId, ElementId>& getIdMap() const { return m_idMap; }

    // The document stays in this project: nested families keep the content documents that they have here.
    bool isSeparating = false;
    // Of a family whose contents are in the document: the view for its preview, and the one type whose values count.
    ElementId previewViewId, onlyTypeId;

    static ProjectRef createStandaloneDoc(FamilyBase* family, bool fullDocument, bool flag, bool* hasProblems);

private:
    Err copyContentDocument(FamilyBase* family, Owner<ADocument>* target);
    Err collectContents(bool fullDocument, Owner<ADocument>* target);
    void bringNestedDocuments(ADocument* target) const;

    ADocument* m_doc;
    ElementId m_familyId;
    GUIDvalue m_guid;
    kvo::Map<ElementId, ElementId> m_idMap;
};
