// Checks whether a document can contain a family, and whether it uses a family that it contains.
#pragma once

#include "Ostrel/Owner.h"

class ADocument;
class AString;
class FailureMessage;
class Family;
class FamilyBase;

// If the result is false, `failure` explains the reason to the user. It mentions the outer family, if any, and uses
// `shownName`, if any, for the family itself.
bool famCompatibleWithFamDoc(const Family* family, const ADocument* doc, Owner<FailureMessage>& failure,
                             const FamilyBase* outerFamily, const AString* shownName);
// Posts the failure. Also refuses a shared family with the same name as the family that contains it.
bool checkFamilyCompatibleForLoad(const Family* family, ADocument* doc, const FamilyBase* outerFamily,
                                  const AString* shownName);
// Whether the host is the document of this family, or of a shared family nested in it. Posts the failure.
bool wouldHoldItself(ADocument* host, const ADocument* familyDoc, const AString& familyName);
// Whether any element depends on a type of the family, apart from the family's own types.
bool isFamInUse(const ADocument* doc, const FamilyBase* family);
