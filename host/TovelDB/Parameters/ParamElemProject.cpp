/*
 * Defines a ParamElem subclass that is registered by its kind only and adds no members.
 */
#include "TovelDB/Parameters/ParamElemProject.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ParamElemProject, ParamElem, A_KIND_ONLY)
