// Reads a family's dimensions for a rebuild: classifies their segments by how they are constrained and where their
// references are positioned, and finds references that the constraints must not move.
#pragma once

#include "Constraints/GrefAndDir.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementIdIntPair.h"

class ADocument;
class DimConstrSys;
class Family;
class GeomRefExpr;
class LinearConstraint;

struct DimSegEntry {
    const LinearConstraint* dimension;
    int segment;  // -k: the equality of segments k-1 and k
    double value;
    ElementId labelParamId;
};

struct DimSegLists {
    Arr<DimSegEntry> listed;   // those requested by key
    Arr<DimSegEntry> drivers;  // have a reference that is positioned elsewhere
    Arr<DimSegEntry> constraints;
    Arr<DimSegEntry> sketchSegs;  // in a sketch, measuring only
    Arr<DimSegEntry> weakSketchSegs;
};

using GrefAndDirSet = kvo::Set<const GrefAndDir*, GrefAndDirPtrCompare>;

// Empties `segSet`. References with an unknown in the preliminary system count as known.
void collectDimSegments(const LinearConstraint& dimension, const Family& family, kvo::Set<ElementIdIntPair>* segSet,
                        const DimConstrSys& preliminary, DimSegLists* lists, GrefAndDirSet* fixedRefs);
void collectFixedExprRefs(const ADocument* doc, const Family& family, const GeomRefExpr& expression,
                          GrefAndDirSet* fixedRefs);
void collectRefsOfGeomRefs(const ADocument* doc, const kvo::Set<GeomRef>& grefs, GrefAndDirSet* references);
