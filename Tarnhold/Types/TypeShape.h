// Gives types a shape that nothing has used yet. Without one, a type doesn't know its sill, its connectors or the
// planes that its author has locked it to.
#pragma once

#include "Ostrel/Err.h"

class ADocument;
class FamilySymbol;

// Whatever else is waiting to be regenerated keeps waiting.
Err makeShape(ADocument* doc, FamilySymbol* type);
