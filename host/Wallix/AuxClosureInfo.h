// How the layers of a wall are closed round an opening in a plan: which of them go round, and up to which planes.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class DBView;
class GRep;
class VWall;

class AuxClosureInfo {
public:
    bool m_closureByHost = false;  // the wall's own type decides
    bool m_exteriorClosure = false;
    bool m_interiorClosure = false;
    Arr<Plane> m_planes;
};

struct DBViewAccess4ROC {
    const DBView* m_view;
};

// Takes the shell layers in the wall's graphics round its openings, as far as the planes of the information: the first
// for the exterior, the last for the interior. Err_NotApplicable, and no change, for curved walls.
Err resolveOpeningsCaps(const DBViewAccess4ROC& view, const VWall* wall, GRep* grep, const AuxClosureInfo& closures);
