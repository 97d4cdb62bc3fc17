// When a component is switched to another family, its faces get other ids. Instances on its faces, such as a sign on a
// column, are moved to the nearest face that points the same way. If there is none, they keep their position.
#pragma once

class FamilyInstance;
class FamilySymbol;

// Call this before the type changes. A new version of the same family may still have the old faces; instances on those
// stay there.
void moveInstancesToNewFaces(const FamilyInstance& host, bool isOnlyNewVersion = false);

// Each type of a family numbers its faces separately. Everything that refers to a face, edge or curve of the instance,
// such as a sign or a dimension, then refers to the same one in the new type. Call this before the type changes.
void keepReferencesToFaces(const FamilyInstance& instance, const FamilySymbol& oldType, FamilySymbol* newType);
