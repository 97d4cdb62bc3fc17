// Deletes what the user has picked.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;
class Pick;

// All or nothing: Err_Forbidden when an element among them refuses, with its reason, which may be empty. What would
// come back refuses, such as a single chair of a set.
Err deletePicks(ADocument* doc, const Arr<Pick>& picks, AString* reason = nullptr);

// Whether a user may delete the element of a family. Code may in any case.
void setElemDeletableInFamily(Element* element, bool deletable);
