// Converts results of the kernel back to our model. Pieces of the same origin become one face again, on its original
// surface. Corners of the operands get their exact coordinates back, so that repeated operations don't accumulate
// errors.
#pragma once

#include "Formex/KernelModel.h"

#include <memory>

class KernelResult {
public:
    // The part of an operand from which a part of the result originates; -1 if there is none.
    struct Source {
        int operand = -1;
        int index = -1;
        friend auto operator<=>(const Source&, const Source&) = default;
    };

    struct Operand {
        Operand(const KernelModel& model) : faces(model.getFaces()), edges(model.getEdges()) {}
        std::vector<const Face*> faces;
        std::vector<const Edge*> edges;
    };

    explicit KernelResult(std::vector<Operand> operands);
    ~KernelResult();
    KernelResult(const KernelResult&) = delete;

    // If several sources are added for a part, the first one is used.
    void addFaceSource(const TopoDS_Shape& face, Source source);
    void addEdgeSource(const TopoDS_Shape& edge, Source source);

    // Throws the kernel's exception if the shape can't be represented in our model.
    Owner<Geometry> read(const TopoDS_Shape& shape);
    // The sources of the faces and edges that were read, by index.
    const std::vector<Source>& getFaceSources() const { return m_faceSources; }
    const std::vector<Source>& getEdgeSources() const { return m_edgeSources; }

private:
    struct Data;
    std::unique_ptr<Data> m_data;
    std::vector<Source> m_faceSources, m_edgeSources;
};
