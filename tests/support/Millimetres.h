// For scenes drawn in millimetres, as in real buildings.
#pragma once

#include "Ostrel/Millimetres.h"
#include "Ostrel/XYZ.h"

inline XYZ at(double x, double y, double z = 0) { return kMm * XYZ(x, y, z); }
