// A solid, a shell or a face as the kernel sees it, and which of our parts each of its parts is.
#pragma once

#include "Formex/Geometry.h"

#include <memory>

class TopoDS_Shape;

class KernelModel {
public:
    // Both throw the kernel's exception when a part cannot be built. Where the kernel fails, it may succeed with the
    // seams of round faces in other places.
    explicit KernelModel(const Geometry& geometry, bool seamsAtCorners = true);
    explicit KernelModel(const Face& face);
    ~KernelModel();
    KernelModel(const KernelModel&) = delete;

    // A solid, several as a compound, or what is no solid as its faces.
    const TopoDS_Shape& getShape() const;
    const std::vector<const Face*>& getFaces() const;
    const std::vector<const Edge*>& getEdges() const;
    // A face has a piece for each outer loop, an edge may have several, too.
    const std::vector<TopoDS_Shape>& getShapesOfFace(int face) const;
    const std::vector<TopoDS_Shape>& getShapesOfEdge(int edge) const;

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
