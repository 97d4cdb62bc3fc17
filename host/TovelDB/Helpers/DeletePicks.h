// Deletes what the user has picked.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;
class Pick;

// All or nothing. Err_Forbidden if an element can't be deleted; `reason` explains why and may be empty. Elements that
// would be recreated are refused, such as one chair of a set.
Err deletePicks(ADocument* doc, const Arr<Pick>& picks, AString* reason = nullptr);

// Whether users can delete an element of a family. Code always can.
void setElemDeletableInFamily(Element* element, bool deletable);
