// How the layers of a wall wrap round an opening in plans: which sides wrap, and up to which planes.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class DBView;
class GRep;
class VWall;

class AuxClosureInfo {
public:
    bool m_closureByHost = false;  // the wall's type decides
    bool m_exteriorClosure = false;
    bool m_interiorClosure = false;
    Arr<Plane> m_planes;
};

struct DBViewAccess4ROC {
    const DBView* m_view;
};

// Wraps the shell layers in the wall's graphics round its openings, up to the given planes: the first one for the
// exterior, the last one for the interior. Err_NotApplicable, without a change, for curved walls.
Err resolveOpeningsCaps(const DBViewAccess4ROC& view, const VWall* wall, GRep* grep, const AuxClosureInfo& closures);
