// Families that are drawn in the project itself, right where they stand: a counter between two walls, a shelf on a
// wall's face.
//
//     beginNewInPlaceFamily(doc, OST_Furniture, "Shelf");    what is drawn from now on is the shelf
//     finishFamilyImpl(doc, shelf, &instanceId);             now it stands there as an instance
//     beginEditingFamilyInPlace(doc, instance);              and is open again
//
// Content leans on the building. While the family is open it refers to the very walls and floors. While it is closed it
// has copies of its own, so that the building may change without it: the family's dummy references name each copy and
// its original, the references of the instance name the same pair the other way round.
//
// None of these opens a transaction; after a failure the caller takes back its own.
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
// Where the name is taken, the family gets one with a number behind it.
Err beginNewInPlaceFamily(ADocument* doc, ElementId categoryId, const AString& name);
}  // namespace InPlaceFamilyNamespace
// Opens the family of an instance. Err_Failure, and no change, while another family is edited.
Err beginEditingFamilyInPlace(ADocument* doc, FamilyInstance* instance);

// Makes the content a type and an instance again and ends the editing. A family in which nobody drew anything is
// deleted if the user confirms; then, and after a failure, the instance's id (may be null) is -1.
Err finishFamilyImpl(ADocument* doc, Family* family, ElementId* instanceId);
// The level is for doors and floors: -1 chooses the one that fits.
Err finishFamilyImplForIFC(ADocument* doc, Family* family, const ElementId& levelId);
Err finishFamilyImplCommon(ADocument* doc, Family* family, const ElementId& levelId, ElementId* instanceId);

// All views show an instance again that is a mass or has parts.
void markAllViewsStaleForInstance(ADocument* doc, const FamilyInstance* instance);
void redrawAllViews(ADocument* doc);

// A member of the content goes over from the building to the family's copies of it, or back, with all that it cuts
// there.
void changeHosts(Element* member, const kvo::Map<ElementId, ElementId>& map);

// The one type of a family that has none yet.
FamilySymbol* addOwnerSymbol(ADocument* doc, Family* family);
