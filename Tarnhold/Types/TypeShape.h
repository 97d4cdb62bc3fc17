// The shape of types that nobody has used yet.
#pragma once

class ADocument;
class FamilySymbol;

// They have none until then: they know neither their own sill nor their connectors, nor the planes to which the author
// of a family locks them. Whatever else waits to be regenerated goes on waiting.
void makeShape(ADocument* doc, FamilySymbol* type);
