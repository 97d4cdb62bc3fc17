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
    if (answer != Answer::Pass && answer != Answer::TakeAndPass)
        return;
    for (int i = 0; i < node->numSubNodes(); ++i)
        search(node->getSubNode(i), trf, test, found, trfs);
    if (node->getNodeType() == GNodeType::GInstance) {
        const auto& instance = static_cast<const GInstance&>(*node);
        GInstanceWalk walk(instance);
        search(walk.getGRep(), trf * instance.getTrf(), test, found, trfs);
    }
}

void searchOwn(GNode* node, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found) {
    const int answer = test(node);
    if (answer == Answer::Take || answer == Answer::TakeAndPass)
        found->push_back(node);
    if (answer == Answer::Pass || answer == Answer::TakeAndPass)
        for (int i = 0; i < node->numSubNodes(); ++i)
            searchOwn(node->getSubNode(i), test, found);
}
}  // namespace

void parseForGNodes(const GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<const GNode*>* found, Arr<Trf>* trfs) {
    search(root, Trf(), test, found, trfs);
}

void parseForGNodes_(GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found) {
    if (root)
        searchOwn(root, test, found);
}

void parseForGeometry(const GNode* node, const GFilterTestData& view, Arr<const Geometry*>* solids, Arr<Trf>* trfs,
                      const Trf& base) {
    if (!node)
        return;
    switch (node->getNodeType()) {
        case GNodeType::GBRep:
            solids->push_back(asKindOf<Geometry>(node));
            if (trfs)
                trfs->push_back(base);
            return;
        case GNodeType::GFilter:
            if (!static_cast<const GFilter*>(node)->isGoodView(view))
                return;
            break;
        case GNodeType::GInstance: {
            const auto& instance = static_cast<const GInstance&>(*node);
            Err err = Err_Success;
            Trf inward = instance.getTrf().invert(&err);
            GInstanceWalk walk(instance);
            if (!err)
                parseForGeometry(walk.getGRep(), view.transformed(inward), solids, trfs, base * instance.getTrf());
            return;
        }
        default: break;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        parseForGeometry(node->getSubNode(i), view, solids, trfs, base);
}
