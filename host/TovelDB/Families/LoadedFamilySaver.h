// Saves a loaded family to a separate family document: copies its content document, or, if it has none, collects its
// contents from the document.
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

    // `scratchProject` holds intermediate results. The family becomes the owner family of the new document. Fails for
    // in-place families, because their contents belong to the building.
    Err exec(ProjectRef& scratchProject, bool fullDocument, Owner<ADocument>* familyDoc, bool* hasProblems);
    // Makes the new document the family's content document, replacing any existing one, and adds those of its nested
    // families. All or nothing.
    Err attachToBigDoc(Owner<ADocument>& familyDoc);

    const GUIDvalue& getGUID() const { return m_guid; }
    // Maps ids of the document to ids of the family document.
    const kvo::Map<ElementId, ElementId>& getIdMap() const { return m_idMap; }

    // Set this if the new document stays in the project, so that nested families keep their content documents.
    bool isSeparating = false;
    // Only for a family whose contents are in the document: its preview view, and the one type whose values are used.
    ElementId previewViewId, onlyTypeId;

    static ProjectRef createStandaloneDoc(FamilyBase* family, bool fullDocument, bool, bool* hasProblems);

private:
    Err copyContentDocument(FamilyBase* family, Owner<ADocument>* target);
    Err collectContents(bool fullDocument, Owner<ADocument>* target);
    void copyNestedDocuments(ADocument* target) const;

    ADocument* m_doc;
    ElementId m_familyId;
    GUIDvalue m_guid;
    kvo::Map<ElementId, ElementId> m_idMap;
};
