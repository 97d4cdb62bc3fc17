// Connects a project with the separate document of a loaded family: passes values in and touched atoms out.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class FamilyDocument;
class FamilyParams;

// True for built-in ids and core elements, which have the same id in all documents.
bool isSameEverywhere(const ADocument* doc, ElementId id);

// Converts parameter values for the family's document. Ids without a counterpart there become kNoCounterpart.
inline constexpr ElementId kNoCounterpart{-8};
FamilyParams mapToContentDoc(const ADocument* project, const FamilyDocument& content, const FamilyParams& params);

// Converts atoms of the family's document to project atoms, without duplicates and in reverse order. Atoms of elements
// that only exist in the family's document are dropped, but if `collected` contains one of them, the atom of the family
// is added instead.
void remapAtomsToBigADoc(const ADocument* project, const Arr<Atom>& atoms,
                         const kvo::Map<ElementId, ElementId>& small2Big, Arr<Atom>* out, ElementId familyId,
                         const kvo::Set<Atom>* collected);
