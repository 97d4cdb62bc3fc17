/*
 * Writes the object's text just to count its bytes, then discards it.
 */
#include "Ostrel/ObjectMemoryUsageProfile.h"

#include "Ostrel/ObjectText.h"

ObjectMemoryUsageProfile::ObjectMemoryUsageProfile(const AObject& object)
    : m_totalSize(ObjectWriter().write(object).size()) {}
