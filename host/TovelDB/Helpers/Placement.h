// Tests of where something is to go.
#pragma once

#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"

// Four points as they can stand in a model: neither infinite nor beyond its bounds.
inline bool isUsablePlacement(const Trf& trf) {
    return DoubleValidation::isPoint_(trf.getX()) && DoubleValidation::isPoint_(trf.getY()) &&
           DoubleValidation::isPoint_(trf.getZ()) && DoubleValidation::isPoint_(trf.getOrigin());
}
