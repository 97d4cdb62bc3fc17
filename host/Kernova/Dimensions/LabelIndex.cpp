#include "Kernova/Dimensions/LabelIndex.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/ADDTable.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(LabelIndex, AppInfo, A_CREATE)
A_FIELDS(LabelIndex, 1)

LabelIndex* LabelIndex::get(ADocument* doc) { return getOrCreate<LabelIndex>(doc, kInfoType); }

static kvo::Set<ElementId> findLabels(const Element* element) {
    kvo::Set<ElementId> labels;
    const DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    if (const auto* dimension = asKindOf<Dimension>(element)) {
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            labels.insert(dimension->getSegParamId(evaluator, seg));
    } else if (element && arrays.isArray(element)) {
        labels.insert(arrays.getCountParam(element));
    }
    labels.erase(ElementId());
    return labels;
}

LabelIndex::LabelIndex() : m_users(findLabels) {}
LabelIndex::LabelIndex(ADocument* doc) : AppInfo(doc), m_users(findLabels) {}

const kvo::Set<ElementId>& LabelIndex::find(ElementId paramId) {
    m_users.update(getADocument());
    return m_users.find(paramId);
}
