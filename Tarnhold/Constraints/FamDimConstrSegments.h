// Reads the dimensions of a family for a rebuild: sorts their segments by what holds them and where their references
// are placed, and finds the references that the constraints may not move.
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
    Arr<DimSegEntry> listed;   // those that were asked for by key
    Arr<DimSegEntry> drivers;  // hold a reference that is placed from elsewhere
    Arr<DimSegEntry> constraints;
    Arr<DimSegEntry> sketchSegs;  // only measure, in a sketch
    Arr<DimSegEntry> weakSketchSegs;
};

using GrefAndDirSet = kvo::Set<const GrefAndDir*, GrefAndDirPtrCompare>;

// The set of keys is empty afterwards. References that have an unknown in the preliminary system count as known.
void collectDimSegments(const LinearConstraint& dimension, const Family& family, kvo::Set<ElementIdIntPair>* segSet,
                        const DimConstrSys& preliminary, DimSegLists* lists, GrefAndDirSet* fixedRefs);
void collectFixedExprRefs(const ADocument* doc, const Family& family, const GeomRefExpr& expression,
                          GrefAndDirSet* fixedRefs);
void collectRefsOfGeomRefs(const ADocument* doc, const kvo::Set<GeomRef>& grefs, GrefAndDirSet* references);
