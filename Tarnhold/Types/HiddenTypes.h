// Hidden types: copies of a type that are made when components need its geometry with other values.
#pragma once

class ADocument;
class FamilySymbol;

// Whether anything shows or names the type: components, and other types that have it within them. Its family, its
// tracker and types that would only be stretched from it can do without.
bool isHiddenTypeInUse(const FamilySymbol& type);

// A component has left the hidden type for another one. They may stay for a while, since components that change to and
// fro find them again; when a master has many that nobody uses, and more than are in use, these go with the same
// change.
void noteHiddenTypeLeft(ADocument* doc, const FamilySymbol& type);
