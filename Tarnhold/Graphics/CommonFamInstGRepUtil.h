// Creates the graphics of an instance, independent of the view. Usually this is a single node that draws the type at
// the instance's position, plus the instance's own additions.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GRep.h"

class DBView;
class FamilyInstance;
class Trf;

namespace CommonFamInstGRepUtil {

// Null if there is nothing to display. `offset` moves the graphics of the type.
Owner<GRep> generateInstanceGRepBase(const FamilyInstance* instance, const DBView* view, bool skipFabricationShape,
                                     const Trf* offset = nullptr);
// The same without a view, using the representation stored in the element. The element owns the result.
GRep* generateStoredGRepBase(FamilyInstance* instance);

}  // namespace CommonFamInstGRepUtil

// False for doors and other inserts without a wall. They aren't drawn.
bool hasNecessaryHost(const FamilyInstance& instance);
// Whether the view shows the instance in its fabricated shape.
bool isFabricatedIn(const FamilyInstance& instance, const DBView* view);

inline void setVisible(bool* visible, bool value) {
    if (visible)
        *visible = value;
}

// Nested parts are visible if their outermost instance is, and if its type allows it.
bool isSubInstanceVisibleInView(const FamilyInstance* instance, const DBView* view);

// Adds placeholders for the parts of a component, which draw themselves.
void addSubInstanceRefsToGRep(const FamilyInstance* instance, GRep* graphics);
// Adds short lines at the free ends of a curve-driven column, with which the ends can be dragged.
void addColumnEndDragControlLines(const FamilyInstance* instance, GRep* graphics);

// Adds the type's graphics except solids, for an instance with its own solids.
void embedCopiedSymbolGRep(const FamilyInstance* instance, GGroup* graphics);
// Lets the cutting and joining geometry steps adjust the curves, too.
void adjustGRepCurvesByGeomSteps(const FamilyInstance* instance, GRep* graphics);
