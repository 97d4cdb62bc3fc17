// A damaged file may name elements that are not there.
#pragma once

class ADocument;
class ARuntimeClass;
class AString;

// Lets the elements of a class forget those, as if they had just been deleted. Warns once, naming what forgot them;
// false when all were there.
bool forgetMissingElements(ADocument* doc, const ARuntimeClass* itsClass, const AString& what);

// The elements that can't be without others which are not there, as the user knows them; empty when there are none.
AString nameElementsWithoutParents(const ADocument& doc);
