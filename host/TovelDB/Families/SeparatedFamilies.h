// Whether loaded families keep their contents in documents of their own.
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

// In-place and ad hoc families live in the document in which they are placed.
bool canFamilyBeSeparated(const FamilyBase* family, bool = false, bool* = nullptr);

bool isFamilySeparated(const FamilyBase* family);
// Whether the document holds loaded families that could have a document of their own and have none.
bool hasSeparableNonSparatedFamilies(const ADocument* doc);
// Members that know their family but are missing in its contents come back into them.
void recaptureStrayFamilyMembers(ADocument* doc, FamilyBase* family);

// A shared family that is not the document's own, or a type or member of one: it stands in the project for itself.
bool isSharedFamRelated(const ADocument* doc, const Element* element);

// Id and name, for the journal.
AString getFamDbgStr(const ADocument* doc, ElementId familyId, bool withName);
AString dbgFamilyInfoStrForVQTS(const FamilyBase* family);  // also for null
