// The step of a load that brings the family's content into the host document: into a document of its own in the host's
// content table, or, where that can't be, in between the host's own elements.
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
    GUIDvalue m_version;   // of the incoming family; invalid: that of its document
    AString m_familyName;  // never empty
    int m_initialVersion;  // of the module, at the first load (FamilyVersionKey)
    bool m_import;         // on behalf of a file import

    // Results
    ElementId m_familyId{};
    int m_numElements = 0;           // ids that were used in the host, the family's first
    Arr<GUIDvalue> m_contentDocs{};  // content documents that came along
};
// Err_Failure when no family has arrived. What did arrive is taken back with the caller's transaction.
Err moveFamilyContentIntoHost(FamilyMoveIn* move);

// Nested types that nothing in the family uses, and no parameter offers, needn't regenerate.
void inactivateUnusedNestedSymbols(ADocument* doc, const FamilyBase* family);

// For tests of separation while files are imported: a family that comes with one gets a document of its own all the
// same.
extern thread_local bool sCreatingSeparateFamily;
