// Tells which parameter of a tagged element a label shows: callers may know it under another id than the label does.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class HostOrLinkElementId;

class LabelParamMapper {
public:
    virtual ~LabelParamMapper() = default;
    virtual ElementId getParamId(const ADocument* doc, const HostOrLinkElementId& tagged,
                                 ElementId labelParamId) const = 0;
};
