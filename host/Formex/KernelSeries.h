// Several solids joined to one or taken from it, one after the other, with a single call of the solid kernel: it parts
// all of them into cells, and every step only says which cells are in the body from then on. Each step is read back by
// itself, so that its faces and edges come about as if there had been a call for each.
#pragma once

#include "Formex/KernelModel.h"
#include "Formex/SolidUpdate.h"

#include <TopTools_ListOfShape.hxx>

class BRepAlgoAPI_Algo;

// Whether the kernel came through. It does not always know which way an edge without length runs, at the tip of a cone:
// that does no harm.
bool hasSucceeded(const BRepAlgoAPI_Algo& operation);
// The kernel takes bodies that touch only when each is an operand by itself.
void addParts(const TopoDS_Shape& shape, TopTools_ListOfShape* parts);

class KernelSeries {
public:
    // Throws the kernel's exception when a solid cannot be taken in.
    KernelSeries(const Geometry& target, const std::vector<const Geometry*>& others, bool seamsAtCorners = true);
    ~KernelSeries();
    KernelSeries(const KernelSeries&) = delete;

    // The target with the next of the others; the target is as the last step left it. Throws too.
    SolidUpdate takeNext(const Geometry& target, BooleanOperation::Enum operation);

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
