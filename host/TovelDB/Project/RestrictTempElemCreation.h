// Flags for temporary elements that must not be created when controls are requested.
#pragma once

struct RestrictTempElemCreation {
    unsigned flags = 0;
};
