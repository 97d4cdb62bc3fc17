// A foundation under a wall. They are not built here: the class is only known by its kind.
#pragma once

#include "Wallix/HostObj.h"

class WallFoundation : public HostObj {
    A_CLASS(WallFoundation)
protected:
    using HostObj::HostObj;
};
