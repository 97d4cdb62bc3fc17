// Short questions about types and instances that many ask. Null and elements of other kinds answer no.
#pragma once

class Element;
class FamilyInstance;
class FamilySymbol;
class Trf;

bool isSymbolCurtainWallPanel(const FamilySymbol* type);
bool isCurtainPanel(const FamilyInstance* instance);
bool isMullion(const FamilyInstance* instance);
bool isInPlace(const FamilyInstance* instance);

// Types whose instances need no host object: they stand freely, or on a work plane or a face.
bool isFreeFamilySymbolElement(const Element* type);
// Whether instances that stand freely may follow what is below them.
bool mayHaveFreeHost(const FamilyInstance* instance);
bool isVerticalInstance(const FamilyInstance* instance);  // stays upright on a sloping work plane
// Placed between two levels. Columns that follow a curve count with the flag only.
bool hasLevelRefs(const FamilyInstance* instance, bool curveDrivenColumnsToo);
// Columns and foundations keep their distance to what they were placed beside.
bool useOffsetPosForSymbol(const FamilySymbol* type);

// Of the point by which the instance was placed.
void getRefPntTrf(const FamilyInstance* instance, Trf* trf);
