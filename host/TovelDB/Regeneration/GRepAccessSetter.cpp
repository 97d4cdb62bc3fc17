/*
 * Collects the solids of an element that a view shows, for reading or for changing. Both overloads
 * leave the question of visibility to parseForGeometry, but the writable one takes its pointers
 * from a separate node search and uses the visible solids only as a filter. Without a view, a
 * default filter applies.
 */
#include "TovelDB/Regeneration/GRepAccessSetter.h"

#include "Formex/Geometry.h"
#include "Ostrel/Kvo.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

void GRepAccessSetter::parseForGeometries(const Element* element, Arr<const GBRep*>* solids,
                                          const GFilterTestData* view, Arr<Trf>* trfs) {
    Arr<const Geometry*> found;
    if (element)
        parseForGeometry(element->getGRep(), view ? *view : GFilterTestData(), &found, trfs);
    for (const Geometry* solid : found)
        solids->push_back(solid);
}

void GRepAccessSetter::parseForGeometries(Element* element, Arr<GBRep*>* solids, const GFilterTestData* view,
                                          Arr<Trf>* trfs) {
    // The writable graphics are fetched first and used for both searches, because the results are
    // matched by address. Searching getGRep() instead could yield nodes of a different copy.
    GRep* grep = element ? element->getGRepForWrite() : nullptr;
    Arr<GNode*> own;
    parseForGNodes_(
        grep,
        [](const GNode* node) -> int {
            return node->getNodeType() == GNodeType::GBRep ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &own);
    Arr<const Geometry*> shown;
    parseForGeometry(grep, view ? *view : GFilterTestData(), &shown);
    const kvo::Set<const GNode*> isShown(shown.begin(), shown.end());
    for (GNode* solid : own) {
        // Drops the element's own solids that the view hides.
        if (!isShown.contains(solid))
            continue;
        solids->push_back(asKindOf<GBRep>(solid));
        // Own solids need no instance transform, but an entry is added for each to keep trfs
        // parallel to solids.
        if (trfs)
            trfs->push_back(Trf());
    }
}

void GRepAccessSetter::computeAndSetBBox(Element* element) {
    if (GRep* grep = element ? element->getGRepForWrite() : nullptr)
        GOutliner::computeAndSetBBox(grep);
}
