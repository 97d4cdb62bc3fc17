/*
 * Answers which dimensions and arrays a parameter labels. getEntry gives the set of parameters
 * that label one element, and findLabeledBy updates the document's index from such entries before
 * looking up the id.
 */
#include "Kernova/Dimensions/LabelIndex.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Parameters/ParamUsers.h"

namespace {

class LabelIndex : public IndexAppInfo<LabelIndex, 1004, ParamUsers> {
    A_CLASS(LabelIndex)
public:
    using IndexAppInfo::IndexAppInfo;
    static kvo::Set<ElementId> getEntry(const Element* element) {
        kvo::Set<ElementId> labels;
        const DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
        if (const auto* dimension = asKindOf<Dimension>(element)) {
            ElementEvaluator evaluator(dimension);
            for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
                labels.insert(dimension->getSegParamId(evaluator, seg));
        } else if (element && arrays.isArray(element)) {
            labels.insert(arrays.getCountParam(element));
        }
        // Unlabelled segments have put the invalid id into the set. Without this, they would all
        // be filed under it as if it were a parameter.
        labels.erase(ElementId());
        return labels;
    }
};
A_CLASS_DEF(LabelIndex, AppInfo, A_CREATE)
A_FIELDS(LabelIndex, 1)

}  // namespace

const kvo::Set<ElementId>& findLabeledBy(const ADocument* doc, ElementId paramId) {
    return LabelIndex::get(doc).update(doc).find(paramId);
}
