// Slaves are hidden copies of a type, created when components need its geometry with different values.
#pragma once

class ADocument;
class FamilySymbol;

// Whether the type is used by components, or nested in other types. Its family, its tracker, and types that could be
// stretched from it don't count.
bool isHiddenTypeInUse(const FamilySymbol& type);
// Whether the slave is only used by nested parts that their family doesn't show. Nothing is missing if it can't be
// made.
bool isOnlyInHiddenParts(const FamilySymbol& type);

// Whether messages were shown about the content of a slave, such as parts that can't be made.
bool isIncomplete(const FamilySymbol& type);
// Components that get the slave later need these messages, too: in projects once in each transaction, in families
// whenever one of their types is made.
bool mustBeReported(const FamilySymbol& type);
void setIncomplete(FamilySymbol* type, bool isIncomplete);

// Call this when a component has switched from the slave to another one. Unused types are kept for a while, because
// components may switch back to them. If a master has many unused types, and more than used ones, they are deleted in
// the same transaction. So is a type that couldn't be made or lacks parts: the values that it was for have been
// replaced, and its failure must not refuse the transaction, nor be shown.
void noteHiddenTypeLeft(ADocument* doc, const FamilySymbol& type);
