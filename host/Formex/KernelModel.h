// The kernel's version of a solid, shell or face, with a mapping between its parts and ours.
#pragma once

#include "Formex/Geometry.h"

#include <memory>

class TopoDS_Shape;

class KernelModel {
public:
    // Both constructors throw the kernel's exception if a part can't be built. If a kernel operation fails, it may
    // succeed on a retry, with the seams of curved faces at other positions.
    explicit KernelModel(const Geometry& geometry, bool isRetry = false);
    explicit KernelModel(const Face& face);
    ~KernelModel();
    KernelModel(const KernelModel&) = delete;

    // A solid, a compound of several solids or, if it isn't a solid, its faces.
    const TopoDS_Shape& getShape() const;
    const std::vector<const Face*>& getFaces() const;
    const std::vector<const Edge*>& getEdges() const;
    // A face has one piece per outer loop. Edges can have several pieces, too.
    const std::vector<TopoDS_Shape>& getShapesOfFace(int face) const;
    const std::vector<TopoDS_Shape>& getShapesOfEdge(int edge) const;

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};
