// Shapes of types that have not been used yet.
#pragma once

class ADocument;
class FamilySymbol;

// Regenerates a type that has never been used, because until then its sill height, connectors and reference planes are
// unknown. Other pending regeneration is not affected.
void makeShape(ADocument* doc, FamilySymbol* type);
