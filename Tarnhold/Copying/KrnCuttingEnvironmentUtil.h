// Queries on a selection that determine how it is pasted or moved to another plane.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Pasting/PasteArguments.h"

class ADocument;
class ControlledDocAccess;
class Element;
class ElementCutting;
class InsertDataAccessToElemsInADocOrCutting;
class PlaneValidator;
class Trf;

namespace KrnCuttingEnvironmentUtil {

// Whether all elements are in a single host that isn't copied, or belong to such elements. They can then be pasted into
// another host. `messages` isn't used.
bool cutAsInsert(const InsertDataAccessToElemsInADocOrCutting& access, CuttingEnvOptionsOut* messages);
bool cutAsInsert(const ADocument* doc, const ElementCutting* cutting, CuttingEnvOptionsOut* messages);

// Whether the elements, including members of groups, are in one plane and can be moved to another one together. The
// outputs may be null: the selected elements, the groups, the elements in the plane, and all members of the groups.
bool canRehostWorkPlaneBasedElements(ADocument* doc, const Arr<ElementId>& ids, Arr<ElementId>* selection = nullptr,
                                     Arr<ElementId>* groups = nullptr, Arr<ElementId>* candidates = nullptr,
                                     kvo::Set<ElementId>* members = nullptr);
// Err_Success if all elements may leave their planes. `validator`, which may be null, then checks possible new planes.
Err allowSketchPlaneChange(ADocument* doc, const Arr<ElementId>& ids, Owner<PlaneValidator>* validator);
// Removes analytical models of other selected elements.
Arr<ElementId> filterSelectionForDependentElems(const ControlledDocAccess& doc, const Arr<ElementId>& ids);

// A frame on a wall: along it, through it, and up. For other hosts, the model axes. `origin` may be null.
void getTrfAtParam(Trf& trf, const Element* host, double param, const double* origin);

}  // namespace KrnCuttingEnvironmentUtil
