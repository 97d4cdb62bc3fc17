// Finds a new face for an instance that was copied or has slid off its old one.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;
class Face;
class FamilyInstance;

// Finds a face that the instance is on, in its plane and on an element of the same class as its host. For a copy,
// `source` is the instance it was copied from, which determines the class; otherwise null. `ignoreHoles`: the instance
// may also be in a hole of the face. Empty if there is no such face, or if it is the face that the instance is already
// on (`isOwn`).
void findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, const FamilyInstance* source,
                                 bool ignoreHoles, Owner<GeomRef>* face, bool* isOwn = nullptr);
// The same for an instance whose former kind of host is unknown. `lifted` is its distance from the face.
void findFaceInPlane(const ADocument* doc, const FamilyInstance* instance, double lifted, Owner<GeomRef>* face);
// A reference to a face that the element shows. Joined and cut components have their own copies of the type's faces,
// but refer to the type, because the copies are replaced.
GeomRef getRefToShownFace(const Element& element, const Face& face);
// Changes the work plane without moving the instance.
void changeWorkPlane(ADocument* doc, FamilyInstance* instance, ElementId planeId);
// Moves an instance to the work plane of a face, or to an equivalent free plane if `face` is null, and makes it cut the
// owner of the face. Fails if no such plane can be created.
Err moveToFacePlane(ADocument* doc, FamilyInstance* instance, const GeomRef* face);
// Searches for a new host after the transaction. A warning lists instances that no longer have one.
void postFindNewHostCallback(const FamilyInstance* instance, bool isFromStep = false);
