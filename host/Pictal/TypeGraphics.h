// Creates the graphics of a family type from the contributions of its members.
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

// During a regeneration, members give their curves temporary tags. This assigns the final ids, separately for
// references. `tags` maps old tags to new ones, and `nodes` new tags to their nodes.
void correctGCurveTags(GNode* node, GeomGenerator* generator, kvo::Map<int, int>* tags, kvo::Map<int, GNode*>* nodes);

// Mark nodes that users can drag, either by their old tags or by the ids of nodes below a given one.
void markHandles(const kvo::Set<int>& oldTags, const kvo::Map<int, int>& tags, const kvo::Map<int, GNode*>& nodes);
void markHandles_(GNode* node, const kvo::Set<int>& ids);

// Moves the filters of members with a defined drawing order to their position.
class DrawOrderStuffer {
public:
    virtual ~DrawOrderStuffer() = default;
    virtual void stuff(int memberIdx, OwnerArr<GNode>& filters) = 0;
};

// Symbolic graphics are in a plane of the family and visible when viewed perpendicular to it.
struct SymbolicNode {
    Owner<GNode> node;
    FamElemVisibility visibility;
    int axis = 2;  // the axis perpendicular to the plane; -1: none, then it is always visible
    int memberIdx = -1;
};
// Puts the nodes into filters and moves each along its axis to the side of the box nearest to the viewer, so that the
// model doesn't hide it.
void shiftGCurves(Arr<SymbolicNode>& nodes, const Outline& box, GGroup* target,
                  const kvo::Map<int, bool>& drawOrder = {}, DrawOrderStuffer* stuffer = nullptr);
// The same without moving anything, for 2D families.
void dontReallyShiftGCurves(Arr<SymbolicNode>& nodes, GGroup* target, const kvo::Map<int, bool>& drawOrder = {},
                            DrawOrderStuffer* stuffer = nullptr);

// The same for curves in four lists: symbolic ones by the axis perpendicular to their plane, followed by model curves,
// which are always visible and not moved.
using GCurveLists = OwnerArr<GCurve>[4];
void correctGCurveTagsOld(GCurveLists& curves, GeomGenerator* generator, kvo::Map<int, int>* tags,
                          kvo::Map<int, GNode*>* nodes);
void shiftGCurvesOld(GCurveLists& curves, const Outline& box, GGroup* target);

// Reference faces are unbounded. This adds a face with the same id that covers the envelope of the plane, so that it
// can be picked. `displayCode` defines how it is drawn. False if the face has no plane with an envelope.
bool attachGFaceEnvelope(const Face& face, int displayCode, GGroup* target);
