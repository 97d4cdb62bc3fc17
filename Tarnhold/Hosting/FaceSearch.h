// Finds another face for an instance that has slid off its own, or that was copied.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class FamilyInstance;

// A face of an element of the host's kind, in the plane on which the instance stands, that it stands on. For a copy,
// the instance that it was copied from tells what kind its host is of; null for others. With the flag it may also stand
// in a hole of the face. Empty when there is none, or when that is the face on which the instance stands already: then
// `isOwn`.
void findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, const FamilyInstance* source,
                                 bool ignoreHoles, Owner<GeomRef>* face, bool* isOwn = nullptr);
// The same for one of which nobody knows any more on what kind of host it stood: it has been lifted as far off its
// plane.
void findFaceInPlane(const ADocument* doc, const FamilyInstance* instance, double lifted, Owner<GeomRef>* face);
// The instance stays where it is while its work plane changes.
void changeWorkPlane(ADocument* doc, FamilyInstance* instance, ElementId planeId);
// The same for one on a work plane, which goes to that of a face, or without one to a free plane like its own, and cuts
// what it stands on from then on. Fails when no such plane can be made.
Err standOnFace(ADocument* doc, FamilyInstance* instance, const GeomRef* face);
// Looks for it after the transaction. A warning names instances that have none any more.
void postFindNewHostCallback(const FamilyInstance* instance, bool isFromStep = false);
