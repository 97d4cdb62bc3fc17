// Whether loaded families keep their contents in separate content documents.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class FamilyBase;

// True, except within a TempDisableFamilySeparation.
bool familySeparationON();

class TempDisableFamilySeparation {
public:
    TempDisableFamilySeparation();
    ~TempDisableFamilySeparation();
    TempDisableFamilySeparation(const TempDisableFamilySeparation&) = delete;
    TempDisableFamilySeparation& operator=(const TempDisableFamilySeparation&) = delete;
};

// False for in-place and ad hoc families, whose contents stay in the document they are placed in.
bool canFamilyBeSeparated(const FamilyBase* family, bool = false, bool* = nullptr);

bool isFamilySeparated(const FamilyBase* family);
// Whether any loaded family in the document could have a content document but has none.
bool hasSeparableNonSparatedFamilies(const ADocument* doc);
// Puts members that refer to the family but are missing from its contents back into them.
void recaptureStrayFamilyMembers(ADocument* doc, FamilyBase* family);

// Whether the element is a shared family other than the document's own, or one of its types or members. Such elements
// exist independently in the project.
bool isSharedFamRelated(const ADocument* doc, const Element* element);

// Id and name for the journal.
AString getFamDbgStr(const ADocument* doc, ElementId familyId, bool withName);
AString dbgFamilyInfoStrForVQTS(const FamilyBase* family);  // accepts null
