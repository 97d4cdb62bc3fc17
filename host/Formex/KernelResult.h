// Reads what the kernel made back into our model. Pieces of one origin become one face again, with the carrier that its
// origin had; corners that an operand had get their exact coordinates back, so that repeated work does not drift.
#pragma once

#include "Formex/KernelModel.h"

#include <memory>

class KernelResult {
public:
    // Which part of which operand a part of the result was. -1: of none.
    struct Source {
        int operand = -1;
        int index = -1;
        friend auto operator<=>(const Source&, const Source&) = default;
    };

    struct Operand {
        Operand(const KernelModel& model) : faces(model.getFaces()), edges(model.getEdges()) {}
        explicit Operand(const Geometry& geometry);
        std::vector<const Face*> faces;
        std::vector<const Edge*> edges;
    };

    explicit KernelResult(std::vector<Operand> operands);
    ~KernelResult();
    KernelResult(const KernelResult&) = delete;

    // The first source that is named for a part holds.
    void addFaceSource(const TopoDS_Shape& face, Source source);
    void addEdgeSource(const TopoDS_Shape& edge, Source source);

    // Throws the kernel's exception when the shape cannot be expressed in our terms.
    Owner<Geometry> read(const TopoDS_Shape& shape);
    // Of the faces and edges that were read, by their index.
    const std::vector<Source>& getFaceSources() const { return m_faceSources; }
    const std::vector<Source>& getEdgeSources() const { return m_edgeSources; }
    // What each of them consists of.
    const std::vector<TopoDS_Shape>& getShapesOfFace(int face) const;
    const std::vector<TopoDS_Shape>& getShapesOfEdge(int edge) const;

private:
    struct Data;
    std::unique_ptr<Data> m_data;
    std::vector<Source> m_faceSources, m_edgeSources;
};
