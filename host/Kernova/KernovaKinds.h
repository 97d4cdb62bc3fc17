// What documents of the application can hold, and Kernova knows by its kind alone: such elements are distinguished, and
// not built.
#pragma once

#include "Kernova/Instances/ImportSymbol.h"
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/KnownKind.h"

A_KNOWN_KIND(Alignment, Element)                // keeps two references in line
A_KNOWN_KIND(Callout, Element)                  // the frame of a part that another view shows larger
A_KNOWN_KIND(DirectShape, Element)              // a solid that a program has put into the document
A_KNOWN_KIND(DirectShapeType, ElementType)      // the type of solids that a program has put into the document
A_KNOWN_KIND(ExtentElem, Element)               // how far datum planes reach in a view
A_KNOWN_KIND(FaceSplitter, Element)             // divides a face, so that its parts can be painted
A_KNOWN_KIND(ImageInstance, Instance)           // a placed picture
A_KNOWN_KIND(InteriorElev, Element)             // the mark from which interior elevations look
A_KNOWN_KIND(InteriorElevArrow, Element)        // one direction of the mark of interior elevations
A_KNOWN_KIND(MasterImportSymbol, ImportSymbol)  // an imported drawing that others are made from
A_KNOWN_KIND(PlanRegion, Element)               // a part of a plan with a cut plane of its own
A_KNOWN_KIND(ProfileRefPlane, Element)          // the planes by which a profile lies on its path
A_KNOWN_KIND(ReferenceViewer, Element)          // the mark of a view that is shown elsewhere
A_KNOWN_KIND(Text3dAttrSymbol, ElementType)     // the type of texts made of solid letters
A_KNOWN_KIND(Viewer3d, Element)                 // the camera of a view
