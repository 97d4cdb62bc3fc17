// The types of the family being edited, which are the rows of values in its owner family. Choosing another current type
// regenerates the family with it in the same call; a failure leaves everything unchanged.
//
// Writable rows are for changes that the family's own operations don't cover. The family also uses the values of the
// current row: if you change them there, change the family's defaults too, or use FamilyBase::setValue.
//
// Err_InvalidInput: not a family document; Err_NotFound: no such type; Err_AlreadyPresent: the name is taken.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"

class ADocument;
class FamilyTypePair;

namespace FamilyTypeAPI {

Err getCurrentFamilyType(const ADocument* doc, const FamilyTypePair** type, int& index);
Err getCurrentFamilyTypeForWrite(ADocument* doc, FamilyTypePair** type, int& index);
// The row with this name. The row at `hint` is checked first, and is the fallback if no row has that name.
Err getFamilyType(const ADocument* doc, const AString& name, int hint, const FamilyTypePair** type);
Err getFamilyTypeForWrite(ADocument* doc, const AString& name, int hint, FamilyTypePair** type);

// Copies the current type and makes the copy current.
Err createNewFamilyType(ADocument* doc, const AString& name, FamilyTypePair** type);
Err deleteCurrentFamilyType(ADocument* doc);  // Err_Failure for the last type
Err renameCurrentFamilyType(ADocument* doc, const AString& name);
// Assigns the given values to the type of the same name and makes it current.
Err setCurrentFamilyType(ADocument* doc, const FamilyTypePair& type);

}  // namespace FamilyTypeAPI
