// What documents of the application can hold, and TovelDB knows by its kind alone: such elements are distinguished, and
// not built.
#pragma once

#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/KnownKind.h"
#include "TovelDB/Parameters/ParamElem.h"

A_KNOWN_KIND(BrowserOrganization, Element)  // how the list of views is ordered
A_KNOWN_KIND(ParamElemProject, ParamElem)   // a parameter that a project has added to categories
A_KNOWN_KIND(PrintSettings, Element)        // how sheets are printed
A_KNOWN_KIND(ViewSheetSet, Element)         // sheets that are printed together
