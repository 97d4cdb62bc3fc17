// What the graphics of an instance are made of, whatever the view: mostly one node that draws the type where the
// instance stands, and with it what the instance adds of its own.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GRep.h"

class DBView;
class FamilyInstance;
class Trf;

namespace CommonFamInstGRepUtil {

// The caller's; null when the instance has nothing to show. An offset moves what the type draws.
Owner<GRep> generateInstanceGRepBase(const FamilyInstance* instance, const DBView* view, bool skipFabricationShape,
                                     const Trf* offset = nullptr);
// The same for no view in particular, in the representation that the element keeps. It stays the element's.
GRep* generateStoredGRepBase(FamilyInstance* instance);

}  // namespace CommonFamInstGRepUtil

// Whether the view shows the instance as it is made in the workshop.
bool isFabricatedIn(const FamilyInstance& instance, const DBView* view);

inline void setVisible(bool* visible, bool value) {
    if (visible)
        *visible = value;
}

// Parts of other instances show where their outermost instance does and its type lets them.
bool isSubInstanceVisibleInView(const FamilyInstance* instance, const DBView* view);

// Nodes that stand for the parts of a component, which draw themselves.
void addSubInstanceRefsToGRep(const FamilyInstance* instance, GRep* graphics);
// Short lines at the free ends of a column that follows a curve, by which the ends are dragged.
void addColumnEndDragControlLines(const FamilyInstance* instance, GRep* graphics);

// What the type draws besides its solids, for an instance that has its own.
void embedCopiedSymbolGRep(const FamilyInstance* instance, GGroup* graphics);
// Lets the geometry steps that cut and join correct the curves too.
void adjustGRepCurvesByGeomSteps(const FamilyInstance* instance, GRep* graphics);
