// Small pieces of geometry that a type needs when it takes over what its family has made.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"

class FamSymRegenArgs;
class Outline;
class TagNoteData;
class TextNoteData;

// The room that the texts of an annotation take.
void addTextNotesToOutlines(const OwnerArr<TextNoteData>& texts, const OwnerArr<TagNoteData>& labels, Outline* first,
                            Outline* second);

struct PointLess {
    bool operator()(const XYZ& a, const XYZ& b) const;
};
// Adds planes through the corners of the layers around an opening to the reference planes. One through a point that was
// met before is no reference. Returns the outline that each reference plane belongs to, -1 for those that were there.
Arr<int> addVertexRefPlanes(FamSymRegenArgs* args, kvo::Set<XYZ, PointLess>* points);

// Finds nodes of one class outside nested instances.
template <class Node>
class StayWithinRoot : public kvo::Closure1<const GNode*, int> {
public:
    explicit StayWithinRoot(bool staysWithinRoot, int answer = GNodeSearchAnswer::Take)
        : m_bStayWithinRoot(staysWithinRoot), m_answer(answer) {}
    int operator()(const GNode* node) const override {
        if (m_bStayWithinRoot && asKindOf<GInstance>(node))
            return GNodeSearchAnswer::Skip;
        return asKindOf<Node>(node) ? m_answer : GNodeSearchAnswer::Pass;
    }

private:
    bool m_bStayWithinRoot;
    int m_answer;
};
