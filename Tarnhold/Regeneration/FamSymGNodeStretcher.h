// Copies graphics of a type for a type with a line of a different length. Pieces at one end of the line are moved,
// pieces between the ends are stretched. All of them keep their ids.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Pictal/GLine.h"
#include "Regeneration/FamSymStretchDescriptor.h"

class Face;
class GGroup;
class GeomGenerator;
class Geometry;
class GeometryBender;

class FamSymGNodeStretcher {
public:
    struct Context {
        const GLine& m_prototypeLine;
        const GLine& m_line;
        const FamSymStretchDescriptor& m_descriptor;  // of the prototype
        GeomGenerator* m_generator;                   // of the stretched type; has all ids of the prototype's
        TessEpsCntrl m_eps;
        const kvo::Set<int>* m_refFaceTags;  // of the prototype's reference faces
    };
    explicit FamSymGNodeStretcher(const Context& context) : m_context(context) {}

    // Null if a piece can't be stretched. Trees must be passed in the order in which they were described.
    Owner<GNode> stretchNode(const GNode& source);
    // How far an end of the line moves.
    XYZ getDisplacement(int endIdx) const;

private:
    Owner<GNode> stretch(const GNode& source, int filterConditions);
    Owner<GNode> stretchSolid(const Geometry& source) const;
    Owner<GNode> stretchCurve(const GCurve& source, int filterConditions);
    Owner<GNode> stretchFace(const Face& source) const;
    Owner<GNode> stretchGroup(const GGroup& source, int filterConditions);
    Owner<GeometryBender> getStretchingBender(const StretchOffset& first, const StretchOffset& second) const;

    Context m_context;
    int m_refGroupTag = -1;  // see StretchDescriptorGNodeAdder::Context
    int m_refGroupCount = 0;
    int m_nextFilterOffset = 0;
};
