// Element kinds that documents can contain and that Kernova only distinguishes by class. They have no behaviour.
#pragma once

#include "Kernova/Instances/ImportSymbol.h"
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/KnownKind.h"

A_KNOWN_KIND(Alignment, Element)                // keeps two references in line
A_KNOWN_KIND(Callout, Element)                  // the frame of an area that another view shows enlarged
A_KNOWN_KIND(DirectShape, Element)              // a solid created by a program
A_KNOWN_KIND(DirectShapeType, ElementType)      // the type of solids created by a program
A_KNOWN_KIND(ExtentElem, Element)               // the extent of datum planes in a view
A_KNOWN_KIND(FaceSplitter, Element)             // divides a face so that its parts can be painted separately
A_KNOWN_KIND(ImageInstance, Instance)           // a placed picture
A_KNOWN_KIND(InteriorElev, Element)             // the mark from which interior elevations are taken
A_KNOWN_KIND(InteriorElevArrow, Element)        // one direction of an interior elevation mark
A_KNOWN_KIND(MasterImportSymbol, ImportSymbol)  // an imported drawing from which others are created
A_KNOWN_KIND(PlanRegion, Element)               // an area of a plan with its own cut plane
A_KNOWN_KIND(ProfileRefPlane, Element)          // the planes that position a profile on its path
A_KNOWN_KIND(ReferenceViewer, Element)          // the mark of a view that is shown elsewhere
A_KNOWN_KIND(Text3dAttrSymbol, ElementType)     // the type of texts made of solid letters
A_KNOWN_KIND(Viewer3d, Element)                 // the camera of a view
