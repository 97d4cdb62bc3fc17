// The materials on the sides of walls, floors, ceilings and roofs. The exterior or upper side shows the first layer of
// the type and the opposite side the last one, unless the user has painted them.
#pragma once

#include "TovelDB/Helpers/PatternHelper.h"

class HostObj;

class HostPatternHelper : public PatternHelper {
    A_CLASS(HostPatternHelper)
public:
    explicit HostPatternHelper(HostObj* host = nullptr);

    // PatternHelper
    ElementId getFaceMaterial(const Geometry& solid, const GFace& face) const override;
    bool getGridCell(const Face& face, UV* cell) const override;  // for ceilings, as defined by the type

    ElementId getContinuedElementId() const override;

protected:
    void addParentAtomsInternal(Arr<Atom>* parents, int kind) const override;
};
