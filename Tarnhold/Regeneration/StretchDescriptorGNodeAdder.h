// Walks over graphics of a type and writes into its stretch descriptor how each face and curve hangs on the type's
// line. Ends at the first piece that could not follow when the line gets longer.
#pragma once

#include "Ostrel/AString.h"
#include "Pictal/GVisitor.h"
#include "Regeneration/FamSymStretchDescriptor.h"

class Face;
class GCurve;
class Plane;
class Surface;

class StretchDescriptorGNodeAdder : public GVisitor {
public:
    struct Context {
        const GLine& m_line;
        FamSymStretchDescriptor& m_descriptor;
        bool m_isRepresentation = false;
        const kvo::Set<int>* m_refFaceTags = nullptr;  // of groups that stand for a reference face; may be null
        int m_refGroupTag = -1;                        // of the one that is being visited
        int m_refGroupCount = 0;                       // of untagged curves met in it
    };
    // The end is that from which everything is measured; without one it is the nearer end.
    StretchDescriptorGNodeAdder(Context* context, int endIdx) : m_context(context), m_imposedEndIdx(endIdx) {}
    Err exec(const GNode* node);

    // From where the offset of a reference face is measured: Unset when it is not square to the line.
    static int getRefGNodeEndIdx(const GLine& line, const GNode& node);

    // GVisitor
    int visitNested(const GNode* node) override;
    int visitNode(const GNode* node) override;

private:
    // The ends of one solid: it can be stretched between two sections, if nothing else of it is square to the line.
    struct EndSlots {
        Arr<StretchOffset> m_offsets;
    };
    enum Standing { Oblique, Square, Parallel };

    StretchDescriptorGNodeAdder(const StretchDescriptorGNodeAdder& outer, const GNode* node) : GVisitor(outer, node) {
        m_context = outer.m_context;
        m_filterConditions = outer.m_filterConditions;
        m_imposedEndIdx = outer.m_imposedEndIdx;
    }
    static const GVisitorActionMap kActions;

    const GLine& line() const { return m_context->m_line; }
    FamSymStretchDescriptor& descriptor() const { return m_context->m_descriptor; }
    StretchOffset measure(const XYZ& point) const { return StretchOffset::measure(line(), point, m_imposedEndIdx); }
    Standing getStanding(const Plane& plane) const;
    Err getOffsetAcross(const Surface& surface, XYZ* offset) const;

    Err addFace(const Face& face);
    Err addSolid(const GNode& solid);
    Err addSolidFace(const Face& face, EndSlots* ends);
    Err addCurve(const GCurve& curve, int tag, EndSlots* ends);
    Err addGroup(const GNode& group);
    static Err takeEnd(const StretchOffset& offset, EndSlots* ends);

    Context* m_context;
    int m_filterConditions = 0;  // of the filter around
    int m_imposedEndIdx;
};
