// What the sides of walls, floors, ceilings and roofs show: the exterior or upper one the first layer of the type, the
// other one the last, unless the user has painted them.
#pragma once

#include "TovelDB/Helpers/PatternHelper.h"

class HostObj;

class HostPatternHelper : public PatternHelper {
    A_CLASS(HostPatternHelper)
public:
    explicit HostPatternHelper(HostObj* host = nullptr);

    // PatternHelper
    ElementId getFaceMaterial(const Geometry& solid, const GFace& face) const override;
    bool getGridCell(const Face& face, UV* cell) const override;  // of a ceiling, as its type says

    ElementId getContinuedElementId() const override;

protected:
    void addParentAtomsInternal(Arr<Atom>* parents, int kind) const override;
};
