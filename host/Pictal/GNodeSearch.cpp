/*
 * Walks graphics depth first and lets the caller's test decide for each node it reaches whether to
 * take it and whether to descend. Transforms are multiplied on the way into the types of
 * instances, so results can be placed in the root's coordinates. The search for shown nodes also
 * carries the view and the inherited style, and parseForGeometry is built on it. Results are
 * appended, so the arrays aren't cleared first.
 */
#include "Pictal/GNodeSearch.h"

#include "Formex/Geometry.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"

namespace {
using Answer = GNodeSearchAnswer;

void search(const GNode* node, const Trf& trf, const kvo::Closure1<const GNode*, int>& test, Arr<const GNode*>* found,
            Arr<Trf>* trfs) {
    if (!node)
        return;
    const int answer = test(node);
    if (answer == Answer::Take || answer == Answer::TakeAndPass) {
        found->push_back(node);
        if (trfs)
            trfs->push_back(trf);
    }
    // A result outside the enum also ends the descent here, as Skip does.
    if (answer != Answer::Pass && answer != Answer::TakeAndPass)
        return;
    for (int i = 0; i < node->numSubNodes(); ++i)
        search(node->getSubNode(i), trf, test, found, trfs);
    if (node->getNodeType() == GNodeType::GInstance) {
        const auto& instance = static_cast<const GInstance&>(*node);
        // Must exist until the nested search returns, because it marks the type as being visited.
        // If the type contains itself, getGRep() returns null and the search ends there.
        GInstanceWalk walk(instance);
        // The instance's own transform is applied first, then the outer one: a type placed at x =
        // 5 inside a type placed at x = 10 ends up at 15.
        search(walk.getGRep(), trf * instance.getTrf(), test, found, trfs);
    }
}

// Expects a node that isn't null, which parseForGNodes_ checks for the root.
void searchOwn(GNode* node, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found) {
    const int answer = test(node);
    if (answer == Answer::Take || answer == Answer::TakeAndPass)
        found->push_back(node);
    if (answer == Answer::Pass || answer == Answer::TakeAndPass)
        for (int i = 0; i < node->numSubNodes(); ++i)
            searchOwn(node->getSubNode(i), test, found);
}
}  // namespace

void parseForGNodes(const GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<const GNode*>* found,
                    Arr<Trf>* trfs) {
    search(root, Trf(), test, found, trfs);
}

void parseForGNodes_(GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found) {
    if (root)
        searchOwn(root, test, found);
}

namespace {
class ShownSearch {
public:
    ShownSearch(const kvo::Closure1<const GNode*, int>& test, Arr<GShownNode>* found) : m_test(test), m_found(found) {}

    void search(const GNode& node, const GFilterTestData& view, const Trf& trf, ElementId outerStyleId) const {
        // A node without a valid style takes that of the nearest ancestor that has one, even
        // across an instance into its type.
        const ElementId styleId = node.getGStyleId().isValid() ? node.getGStyleId() : outerStyleId;
        const int answer = m_test(&node);
        if (answer == Answer::Take || answer == Answer::TakeAndPass)
            m_found->push_back({&node, trf, styleId});
        if (answer != Answer::Pass && answer != Answer::TakeAndPass)
            return;
        // The filter itself has been tested by now and may have been taken. A view it rejects only
        // hides what is below it.
        if (node.getNodeType() == GNodeType::GFilter && !static_cast<const GFilter&>(node).isGoodView(view))
            return;
        for (int i = 0; i < node.numSubNodes(); ++i)
            search(*node.getSubNode(i), view, trf, styleId);
        if (node.getNodeType() == GNodeType::GInstance)
            searchType(static_cast<const GInstance&>(node), view, trf, styleId);
    }

private:
    void searchType(const GInstance& instance, const GFilterTestData& view, const Trf& trf, ElementId styleId) const {
        Err err = Err_Success;
        // Filters inside the type are evaluated in its coordinates, so the view is mapped by the
        // inverse. If there is no inverse, the type is skipped.
        const Trf inward = instance.getTrf().invert(&err);
        GInstanceWalk walk(instance);
        if (!err && walk.getGRep())
            search(*walk.getGRep(), view.transformed(inward), trf * instance.getTrf(), styleId);
    }

    // Only a reference, so the test must outlive this object.
    const kvo::Closure1<const GNode*, int>& m_test;
    Arr<GShownNode>* m_found;
};
}  // namespace

void parseForShownNodes(const GNode* root, const GFilterTestData& view, const kvo::Closure1<const GNode*, int>& test,
                        Arr<GShownNode>* found, const Trf& base) {
    if (root)
        ShownSearch(test, found).search(*root, view, base, ElementId());
}

void parseForGeometry(const GNode* root, const GFilterTestData& view, Arr<const Geometry*>* solids, Arr<Trf>* trfs,
                      const Trf& base) {
    Arr<GShownNode> shown;
    const kvo::Closure1<const GNode*, int> isSolid = [](const GNode* node) {
        return node->getNodeType() == GNodeType::GBRep ? Answer::Take : Answer::Pass;
    };
    parseForShownNodes(root, view, isSolid, &shown, base);
    for (const GShownNode& solid : shown) {
        // Both arrays grow together, so that a solid and its transform have the same index if they
        // started with equal sizes.
        solids->push_back(asKindOf<Geometry>(solid.m_node));
        if (trfs)
            trfs->push_back(solid.m_trf);
    }
}
