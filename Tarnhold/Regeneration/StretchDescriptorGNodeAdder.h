// Visits the graphics of a type and records in its stretch descriptor how each face and curve is positioned relative to
// the type's line. Stops at the first piece that can't be stretched.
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
        const kvo::Set<int>* m_refFaceTags = nullptr;  // of groups that represent a reference face; may be null
        int m_refGroupTag = -1;                        // of the group being visited
        int m_refGroupCount = 0;                       // number of untagged curves found in it
    };
    // All offsets are measured from this end, or from the nearer one if it is Unset.
    StretchDescriptorGNodeAdder(Context* context, int endIdx) : m_context(context), m_imposedEndIdx(endIdx) {}
    Err exec(const GNode* node);

    // The end from which a reference face is measured; Unset if the face isn't perpendicular to the line.
    static int getRefGNodeEndIdx(const GLine& line, const GNode& node);

    // GVisitor
    int visitNested(const GNode* node) override;
    int visitNode(const GNode* node) override;

private:
    // The end sections of one solid. It can be stretched between them if no other face is perpendicular to the line.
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
    int m_filterConditions = 0;  // of the enclosing filter
    int m_imposedEndIdx;
};
