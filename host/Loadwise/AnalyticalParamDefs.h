// Parameters for the projection planes of an analytical line.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

// The alignment method of the line. There is only one: along the physical element.
class AnalyticalParamDefAlignmentMethod : public ParamDefComboStatic {
    A_CLASS(AnalyticalParamDefAlignmentMethod)
public:
    explicit AnalyticalParamDefAlignmentMethod(ElementId id = ElementId());
};

// The projection plane of the line: a grid or a named reference plane.
class AnalyticalParamDefGridsAndNamedRefPlanes : public ParamDefElementId {
    A_CLASS(AnalyticalParamDefGridsAndNamedRefPlanes)
public:
    explicit AnalyticalParamDefGridsAndNamedRefPlanes(ElementId id = ElementId()) : ParamDefElementId(id) {}

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;
};
