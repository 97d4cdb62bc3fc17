// For scenes that are drawn as on a building site. The application counts in feet.
#pragma once

#include "Ostrel/XYZ.h"

constexpr double kMm = 1 / 304.8;
inline XYZ at(double x, double y, double z = 0) { return kMm * XYZ(x, y, z); }
