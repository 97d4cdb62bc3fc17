// Which elements an instance takes material out of, and the steps by which these do it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class FamilyInstance;

// Gives the elements that the instance and its parts cut their steps, and takes away those that the given elements,
// former hosts among them, have without a reason. For a part of another instance nothing is done: the outermost one
// cuts for all.
Err makeHosts2CutConsistent(ADocument* doc, FamilyInstance* instance, const kvo::Set<ElementId>& elements,
                            bool removalOnly = false);
// For a finished instance: its type may have got cuts by the same regeneration, or be one that was made by it. The
// steps for them are added when the regeneration is over.
void followNewCutsOfType(const FamilyInstance* instance);
bool canInstanceCutHost(const FamilyInstance* instance, const Element* host);
// The walls that an architectural column has joined, once for each joint, and the patterns that fill them where little
// detail is shown: the column takes them over. None for other instances.
void getWallIdsCutByColumn(const FamilyInstance* column, Arr<ElementId>* ids);
void getCutWallCoarseFillPatternIds(const FamilyInstance* column, Arr<ElementId>* ids);
