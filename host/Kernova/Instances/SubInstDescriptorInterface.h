// Describes one of the nested parts that each component of a type gets.
#pragma once

#include "Ostrel/ElementId.h"

class Trf;

class SubInstDescriptorInterface {
public:
    virtual ~SubInstDescriptorInterface() = default;
    virtual const Trf* getRelTrf() const = 0;  // relative to the component
    virtual ElementId getMasterSymId() const = 0;
    virtual bool isFlippedX() const = 0;
    virtual bool isFlippedY() const = 0;
};
