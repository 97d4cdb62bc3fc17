// Between a project and the document of its own that a loaded family keeps: values go in, atoms come out.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class FamilyDocument;
class FamilyParams;

// Built-in ids and those of core elements.
bool isSameEverywhere(const ADocument* doc, ElementId id);

// The values as they read in the family's document. What has no counterpart there becomes kNoCounterpart.
inline constexpr ElementId kNoCounterpart{-8};
FamilyParams mapToContentDoc(const ADocument* project, const FamilyDocument& content, const FamilyParams& params);

// Atoms of the family's document as they read in the project, each once, last first. Those of elements that exist in
// the family's document only are dropped; where one of them is among the collected atoms, that of the family stands for
// it.
void remapAtomsToBigADoc(const ADocument* project, const Arr<Atom>& atoms,
                         const kvo::Map<ElementId, ElementId>& small2Big, Arr<Atom>* out, ElementId familyId,
                         const kvo::Set<Atom>* collected);
