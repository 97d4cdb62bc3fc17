// The part of a load that moves the family's content into the host document: to a separate document in the host's
// content table or, if that isn't possible, among the host's own elements.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"

class ADocument;
class FamilyBase;

struct FamilyMoveIn {
    ADocument* m_host;
    ADocument* m_familyDoc;
    GUIDvalue m_version;   // of the incoming family; invalid: use that of its document
    AString m_familyName;  // never empty
    int m_initialVersion;  // module version at the first load (FamilyVersionKey)
    bool m_import;         // for a file import

    // Results
    ElementId m_familyId{};
    int m_numElements = 0;           // ids used in the host, starting with the family's
    Arr<GUIDvalue> m_contentDocs{};  // content documents added with the family
};
// Err_Failure if no family was added. Rolling back the caller's transaction removes anything already copied.
Err moveFamilyContentIntoHost(FamilyMoveIn* move);

// Deactivates nested types that are neither used in the family nor available in a parameter, so that they aren't
// regenerated.
void inactivateUnusedNestedSymbols(ADocument* doc, const FamilyBase* family);

// For testing separation with file imports: imported families also get a separate document.
extern thread_local bool sCreatingSeparateFamily;
