/*
 * Supplies the values that can be chosen for the alignment and the projection plane of an
 * analytical line. The alignment offers one fixed item, while the planes are collected from the
 * document on request. The validity check uses the same collection, so what is listed and what is
 * accepted agree.
 */
#include "Loadwise/AnalyticalParamDefs.h"

#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/RefPlane.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(AnalyticalParamDefAlignmentMethod, ParamDefComboStatic, A_CREATE)
A_FIELDS(AnalyticalParamDefAlignmentMethod, 0)
A_CLASS_DEF(AnalyticalParamDefGridsAndNamedRefPlanes, ParamDefElementId, A_CREATE)
A_FIELDS(AnalyticalParamDefGridsAndNamedRefPlanes, 0)

AnalyticalParamDefAlignmentMethod::AnalyticalParamDefAlignmentMethod(ElementId id) : ParamDefComboStatic(id) {
    add(0, ResourceId("IDS_ALIGNED_TO_ELEMENT", 60708));
}

bool AnalyticalParamDefGridsAndNamedRefPlanes::listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    if (!doc)
        return false;
    for (ElemIter it(*doc, Grid::s_GetARunTimeClass()); !it.isDone(); it.increment())
        ids->insert(it.elementId());
    for (ElemIter it(*doc, RefPlane::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (!doc->getElementAs<RefPlane>(it.elementId())->getName().empty())
            ids->insert(it.elementId());
    return true;
}

// No plane is accepted without a search. With a null document the listing fails and the value is
// accepted as it is; otherwise it has to be a grid or a named reference plane.
bool AnalyticalParamDefGridsAndNamedRefPlanes::isValidValueImpl(const ADocument* doc, const ParamStorage& value) const {
    kvo::Set<ElementId> ids;
    return value.getElemId() == ElementId() || !listCandidates(doc, &ids) || ids.contains(value.getElemId());
}
