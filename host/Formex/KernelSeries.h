// Unites several solids with a target, or subtracts them, in a single call of the kernel. The kernel divides all of
// them into cells, of which those that belong to the body are selected. Reading the body takes most of the time, so
// this is done only once if possible. Otherwise, the result of each step is read separately, so faces and edges are the
// same as with individual calls.
#pragma once

#include "Formex/KernelModel.h"
#include "Formex/SolidUpdate.h"

#include <TopTools_ListOfShape.hxx>

class BRepAlgoAPI_Algo;

// Whether the kernel succeeded. Its warning about the direction of zero-length edges, which occur at the tips of cones,
// is harmless.
bool hasSucceeded(const BRepAlgoAPI_Algo& operation);
// The kernel only accepts touching bodies if each is a separate operand.
void addParts(const TopoDS_Shape& shape, TopTools_ListOfShape* parts);

class KernelSeries {
public:
    // Throws the kernel's exception if a solid can't be converted.
    KernelSeries(const Geometry& target, const std::vector<const Geometry*>& others, bool seamsAtCorners = true);
    ~KernelSeries();
    KernelSeries(const KernelSeries&) = delete;

    // Combines the target with all solids. They can still be taken one by one afterwards.
    SolidUpdate takeAll(BooleanOperation::Enum operation) const;
    // The volume that each solid shares with the target.
    std::vector<double> getSharedVolumes() const;

    // Combines the target with the next solid. The target must be the result of the previous step. Throws as well.
    SolidUpdate takeNext(const Geometry& target, BooleanOperation::Enum operation);

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
