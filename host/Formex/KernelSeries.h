// Combines a target with one or more solids in a single call of the kernel. The kernel divides all of them into cells,
// of which those that belong to the result are selected.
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
    KernelSeries(const Geometry& target, const std::vector<const Geometry*>& others, bool isRetry = false);
    ~KernelSeries();
    KernelSeries(const KernelSeries&) = delete;

    // Throws the kernel's exception if the result can't be represented in our model.
    SolidUpdate combine(BooleanOperation::Enum operation) const;
    // The volume that each solid shares with the target.
    std::vector<double> getSharedVolumes() const;

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
