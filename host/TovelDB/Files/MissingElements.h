// Repairs references to missing elements in damaged files.
#pragma once

class ADocument;
class ARuntimeClass;
class AString;

// Makes the elements of a class drop references to missing elements, as if these had just been deleted. Posts a single
// warning that describes them as `what`; returns false if nothing was missing.
bool forgetMissingElements(ADocument* doc, const ARuntimeClass* itsClass, const AString& what);

// Describes the elements whose required parents are missing; empty if there are none.
AString nameElementsWithoutParents(const ADocument& doc);
