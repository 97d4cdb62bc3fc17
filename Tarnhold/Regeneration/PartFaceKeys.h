// Each type numbers its faces separately. A part can have another type in each type of the component, so the component
// identifies the part's faces and edges by keys that don't depend on the type: they are derived from the history of the
// face.
#pragma once

#include "Ostrel/Kvo.h"

class FamilyInstance;
class FamilySymbol;
class GNode;
class GeomGenerator;

// The keys of all faces and edges in the part's graphics, by their tags.
kvo::Map<int, int> getPartFaceKeys(const FamilyInstance& part, const FamilySymbol& type, const GNode& graphics);

// Histories of older types contain the tags of the part instead. Types that have been renewed don't change.
void replacePartFaceTags(GeomGenerator* generator, const kvo::Map<int, const kvo::Map<int, int>*>& keysOfMembers);
