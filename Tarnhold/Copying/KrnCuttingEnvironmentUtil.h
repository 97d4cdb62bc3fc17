// Questions about a selection that decide how it is pasted or taken to another plane.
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

// Whether everything stands in one host, or belongs to what does, and the host does not come along: then another host
// may take its place. It has no messages.
bool cutAsInsert(const InsertDataAccessToElemsInADocOrCutting& access, CuttingEnvOptionsOut* messages);
bool cutAsInsert(const ADocument* doc, const ElementCutting* cutting, CuttingEnvOptionsOut* messages);

// Whether the elements, those in groups among them, lie in one plane and can go to another together. The outputs may be
// null: what was asked for, the groups, what lies in the plane, and all members of the groups.
bool canRehostWorkPlaneBasedElements(ADocument* doc, const Arr<ElementId>& ids, Arr<ElementId>* selection = nullptr,
                                     Arr<ElementId>* groups = nullptr, Arr<ElementId>* candidates = nullptr,
                                     kvo::Set<ElementId>* members = nullptr);
// Err_Success when all may leave their planes; then the validator (may be null) says for which ones.
Err allowSketchPlaneChange(ADocument* doc, const Arr<ElementId>& ids, Owner<PlaneValidator>* validator);
// Leaves out the analytical models of what else is selected.
Arr<ElementId> filterSelectionForDependentElems(const ControlledDocAccess& doc, const Arr<ElementId>& ids);

// A frame on a wall: along it, into it, up. The axes of the model for all else. The origin may be null.
void getTrfAtParam(Trf& trf, const Element* host, double param, const double* origin);

}  // namespace KrnCuttingEnvironmentUtil
