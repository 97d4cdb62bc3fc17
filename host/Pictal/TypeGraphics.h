// What makes the graphics of a family type out of what its members bring along.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"
#include "Pictal/FamElemVisibility.h"

class Face;
class GCurve;
class GGroup;
class GNode;
class GeomGenerator;

// Members give their curves tags for the time of a regeneration. Here each gets its id, references apart from others.
// The maps lead from the old tags to the new ones, and from these to the nodes.
void correctGCurveTags(GNode* node, GeomGenerator* generator, kvo::Map<int, int>* tags, kvo::Map<int, GNode*>* nodes);

// The nodes that users may drag, by their old tags; or by their ids, those below a node.
void markHandles(const kvo::Set<int>& oldTags, const kvo::Map<int, int>& tags, const kvo::Map<int, GNode*>& nodes);
void markHandles_(GNode* node, const kvo::Set<int>& ids);

// Keeps the filters of members that have a place of their own in the order of drawing.
class DrawOrderStuffer {
public:
    virtual ~DrawOrderStuffer() = default;
    virtual void stuff(int memberIdx, OwnerArr<GNode>& filters) = 0;
};

// Symbolic graphics lie in a plane of the family and show when one looks at it.
struct SymbolicNode {
    Owner<GNode> node;
    FamElemVisibility visibility;
    int axis = 2;  // that the plane is square to; -1: askew, then it always shows
    int memberIdx = -1;
};
// Hangs them below filters, and moves each along the axis to the side of the box that is nearer to the viewer, so that
// the model does not hide it.
void shiftGCurves(Arr<SymbolicNode>& nodes, const Outline& box, GGroup* target,
                  const kvo::Map<int, bool>& drawOrder = {}, DrawOrderStuffer* stuffer = nullptr);
// The same without moving anything, for families that have no third dimension.
void dontReallyShiftGCurves(Arr<SymbolicNode>& nodes, GGroup* target, const kvo::Map<int, bool>& drawOrder = {},
                            DrawOrderStuffer* stuffer = nullptr);

// The same for curves that come in four lists: symbolic ones by the axis that their plane is square to, then those of
// the model, which always show where they are.
using GCurveLists = OwnerArr<GCurve>[4];
void correctGCurveTagsOld(GCurveLists& curves, GeomGenerator* generator, kvo::Map<int, int>* tags,
                          kvo::Map<int, GNode*>* nodes);
void shiftGCurvesOld(GCurveLists& curves, const Outline& box, GGroup* target);

// Reference faces have no bounds. What stands for one in the graphics covers the envelope of its plane and has its id,
// so that it can be picked; the code says how it is drawn. False when the face has no plane with an envelope.
bool attachGFaceEnvelope(const Face& face, int displayCode, GGroup* target);
