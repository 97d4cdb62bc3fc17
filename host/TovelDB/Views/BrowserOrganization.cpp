/*
 * Defines the runtime class of BrowserOrganization, derived from Element, by kind only.
 */
#include "TovelDB/Views/BrowserOrganization.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(BrowserOrganization, Element, A_KIND_ONLY)
