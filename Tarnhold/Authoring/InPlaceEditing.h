// Families drawn in the project itself, at their final position: a counter between two walls, a shelf on a wall face.
//
//     beginNewInPlaceFamily(doc, OST_Furniture, "Shelf");    everything drawn from now on belongs to the shelf
//     finishFamilyImpl(doc, shelf, &instanceId);             places it as an instance
//     beginEditingFamilyInPlace(doc, instance);              opens it again
//
// The content depends on the building. While the family is open, it refers to the actual walls and floors. While it is
// closed, it has its own copies of them, so that the building can change independently. The family's dummy references
// map each copy to its original; the references of the instance map the same pairs the other way round.
//
// None of these functions opens a transaction; after a failure the caller rolls back its own.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Family;
class FamilyInstance;
class FamilySymbol;

namespace InPlaceFamilyNamespace {
// If the name is taken, a number is appended.
Err beginNewInPlaceFamily(ADocument* doc, ElementId categoryId, const AString& name);
}  // namespace InPlaceFamilyNamespace
// Opens the family of an instance. Err_Failure, without changes, while another family is being edited.
Err beginEditingFamilyInPlace(ADocument* doc, FamilyInstance* instance);

// Turns the content into a type and an instance and ends the editing. An empty family is deleted if the user confirms;
// then, and after a failure, the id of the instance (may be null) is -1.
Err finishFamilyImpl(ADocument* doc, Family* family, ElementId* instanceId);
// The level is for doors and floors; -1 selects a suitable one.
Err finishFamilyImplForIFC(ADocument* doc, Family* family, const ElementId& levelId);
Err finishFamilyImplCommon(ADocument* doc, Family* family, const ElementId& levelId, ElementId* instanceId);

// Refreshes the instance in all views if it is a mass or has parts.
void markAllViewsStaleForInstance(ADocument* doc, const FamilyInstance* instance);
void redrawAllViews(ADocument* doc);

// Redirects a member of the content from the building to the family's copies of it, or back, including the cuts it
// makes there.
void changeHosts(Element* member, const kvo::Map<ElementId, ElementId>& map);

// Creates the only type of a family that has none yet.
FamilySymbol* addOwnerSymbol(ADocument* doc, Family* family);
