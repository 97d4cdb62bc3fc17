// Parameters by which the line of an analytical model is laid into planes.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

// How the line is aligned. There is one way: along the physical element.
class AnalyticalParamDefAlignmentMethod : public ParamDefComboStatic {
    A_CLASS(AnalyticalParamDefAlignmentMethod)
public:
    explicit AnalyticalParamDefAlignmentMethod(ElementId id = ElementId());
};

// The plane that the line lies in: a grid, or a reference plane with a name.
class AnalyticalParamDefGridsAndNamedRefPlanes : public ParamDefElementId {
    A_CLASS(AnalyticalParamDefGridsAndNamedRefPlanes)
public:
    explicit AnalyticalParamDefGridsAndNamedRefPlanes(ElementId id = ElementId()) : ParamDefElementId(id) {}

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;
};
