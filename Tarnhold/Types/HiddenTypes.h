// Hidden types: copies of a type that are made when components need its geometry with other values.
#pragma once

class FamilySymbol;

// Whether anything shows or names the type: components, and other types that have it within them. Its family, its tracker and
// types that would only be stretched from it can do without.
bool isHiddenTypeInUse(const FamilySymbol& type);
