// Faces that are divided by curtain grids. They are not built here: the class is only known by its kind.
#pragma once

#include "Wallix/HostObj.h"

class CurtaSystem : public HostObj {
    A_CLASS(CurtaSystem)
protected:
    using HostObj::HostObj;
};
