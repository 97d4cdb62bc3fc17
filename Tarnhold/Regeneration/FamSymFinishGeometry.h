// Geometry helpers for storing the results of a family's regeneration in a type.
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

// Adds the space taken up by an annotation's texts.
void addTextNotesToOutlines(const OwnerArr<TextNoteData>& texts, const OwnerArr<TagNoteData>& labels, Outline* first,
                            Outline* second);

struct PointLess {
    bool operator()(const XYZ& a, const XYZ& b) const;
};
// Adds planes through the corners of the layers that wrap round an opening to the reference planes. A plane through a
// point already in `points` doesn't become a reference. Returns the index of the outline that each reference plane
// belongs to, or -1 for planes that existed before.
Arr<int> addVertexRefPlanes(FamSymRegenArgs* args, kvo::Set<XYZ, PointLess>* points);

// Finds nodes of one class, excluding nested instances.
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
