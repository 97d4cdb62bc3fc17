// Checks for placement arguments.
#pragma once

#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"

// Whether the origin and axes are finite and within the bounds of a model.
inline bool isUsablePlacement(const Trf& trf) {
    return DoubleValidation::isPoint_(trf.getX()) && DoubleValidation::isPoint_(trf.getY()) &&
           DoubleValidation::isPoint_(trf.getZ()) && DoubleValidation::isPoint_(trf.getOrigin());
}
