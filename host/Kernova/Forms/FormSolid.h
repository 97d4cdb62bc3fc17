// The common last step of creating a form's solid.
#pragma once

#include "Kernova/KernovaFailures.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class Geometry;

// Makes the solid the element's geometry. If `made` is an error, reports it and keeps the last valid solid.
Err setFormSolid(Element* element, Err made, Owner<Geometry> solid);
void reportFormFailure(ADocument* doc, ElementId form,
                       const FailureDefinitionId& failure = KernovaFailures::CannotMakeForm);
