/*
 * Defines the runtime class of ImageInstance under Instance, without a field table.
 */
#include "Kernova/Instances/ImageInstance.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ImageInstance, Instance, A_KIND_ONLY)
