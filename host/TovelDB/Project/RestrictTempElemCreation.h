// Says which temporary elements may not be made when controls are asked for.
#pragma once

struct RestrictTempElemCreation {
    unsigned flags = 0;
};
