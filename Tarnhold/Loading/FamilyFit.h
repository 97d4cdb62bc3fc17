// Whether a document can hold a family, and whether it uses one that it holds.
#pragma once

#include "Ostrel/Owner.h"

class ADocument;
class AString;
class FailureMessage;
class Family;
class FamilyBase;

// When the answer is no, the failure tells the user why. It names the family that the first one is nested in, if any,
// and shows the first one under the given name, if any.
bool famCompatibleWithFamDoc(const Family* family, const ADocument* doc, Owner<FailureMessage>& failure,
                             const FamilyBase* outerFamily, const AString* shownName);
// Posts the failure. Refuses also a shared family that has the name of the one around it.
bool checkFamilyCompatibleForLoad(const Family* family, ADocument* doc, const FamilyBase* outerFamily,
                                  const AString* shownName);
// Whether the host is the document of a family that this one is, or has in it as a shared one. Posts the failure.
bool wouldHoldItself(ADocument* host, const ADocument* familyDoc, const AString& familyName);
// Whether any element stands on a type of the family; its own types do not count.
bool isFamInUse(const ADocument* doc, const FamilyBase* family);
