// Element classes that TovelDB only needs to recognise in documents. They have no behaviour here.
#pragma once

#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/KnownKind.h"
#include "TovelDB/Parameters/ParamElem.h"

A_KNOWN_KIND(BrowserOrganization, Element)  // the sort order of the view list
A_KNOWN_KIND(ParamElemProject, ParamElem)   // a parameter that a project has added to categories
A_KNOWN_KIND(PrintSettings, Element)        // print settings for sheets
A_KNOWN_KIND(ViewSheetSet, Element)         // sheets that are printed together
