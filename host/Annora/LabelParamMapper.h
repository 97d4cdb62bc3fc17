// Maps a parameter id used by callers to the id used by labels for the same parameter.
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
