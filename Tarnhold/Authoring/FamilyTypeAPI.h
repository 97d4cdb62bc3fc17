// The types of the family that is being edited: its owner family's rows of values. Choosing another current type gives
// the family that type's shape in the same call; what fails leaves all as it was.
//
// Rows that can be written to are for what the family's own operations do not cover. The values of the current row are
// also those of the family: a caller that changes them there must change the family's defaults too, or use
// FamilyBase::setValue.
//
// Err_InvalidInput without a family document, Err_NotFound when there is no such type, Err_AlreadyPresent when the name
// is taken.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"

class ADocument;
class FamilyTypePair;

namespace FamilyTypeAPI {

Err getCurrentFamilyType(const ADocument* doc, const FamilyTypePair** type, int& index);
Err getCurrentFamilyTypeForWrite(ADocument* doc, FamilyTypePair** type, int& index);
// The row of that name. The hint is looked at first; where no row has the name, the hinted one is answered.
Err getFamilyType(const ADocument* doc, const AString& name, int hint, const FamilyTypePair** type);
Err getFamilyTypeForWrite(ADocument* doc, const AString& name, int hint, FamilyTypePair** type);

// With the values of the current type. It becomes the current one.
Err createNewFamilyType(ADocument* doc, const AString& name, FamilyTypePair** type);
Err deleteCurrentFamilyType(ADocument* doc);  // Err_Failure for the last one
Err renameCurrentFamilyType(ADocument* doc, const AString& name);
// The type of that name takes the given values and becomes the current one.
Err setCurrentFamilyType(ADocument* doc, const FamilyTypePair& type);

}  // namespace FamilyTypeAPI
