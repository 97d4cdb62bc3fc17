/*
 * Keeps two maps that mirror each other: from an element to the parameters that label it, and from
 * a parameter to the elements it labels. Changes only collect ids; the work is done in find, which
 * calls update, which calls lookAt for each collected id. Both maps must change together, since
 * lookAt uses the first to know what to remove from the second.
 */
#include "Kernova/LabelIndex.h"

#include "Kernova/Dimension.h"
#include "Kernova/ElementEvaluator.h"
#include "Ostrel/ADDTable.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemIter.h"

A_CLASS_DEF(LabelIndex, AppInfo, A_CREATE)
A_FIELDS(LabelIndex, 1)

LabelIndex* LabelIndex::get(ADocument* doc) {
    if (auto* known = asKindOf<LabelIndex>(doc->getAppInfos()->get(InfoType)))
        return known;
    auto* index = new LabelIndex(doc);
    addAppInfo(doc, index);
    return index;
}

static Arr<ElementId> findLabels(const Element* element) {
    Arr<ElementId> labels;
    // A parameter that labels several segments is listed once: segments with 7, none and 7 give
    // just 7.
    const auto add = [&](ElementId id) {
        if (id.isValid() && !labels.contains(id))
            labels.push_back(id);
    };
    const DLLAccess_Replico* arrays = DLLAccess_Replico::getInstance();
    if (const auto* dimension = asKindOf<Dimension>(element)) {
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            add(dimension->getSegParamId(evaluator, seg));
    } else if (element && arrays->isArray(element)) {
        add(arrays->getCountParam(element));
    }
    return labels;
}

// A short list is looked at again each time. Taking it would have all elements reported anew to everybody.
void LabelIndex::update() {
    constexpr size_t few = 100;
    // The first update treats every element as changed, which fills the maps from nothing.
    if (!m_isComplete)
        for (ElemIter it(*getADocument()); !it.isDone(); it.increment())
            m_changed.add(it.elementId());
    m_isComplete = true;
    const std::vector<int> changed = m_changed.get();
    for (int number : changed)
        lookAt(ElementId(number));
    if (changed.size() > few)
        m_changed.clear();
}

void LabelIndex::lookAt(ElementId id) {
    const Arr<ElementId> labels = findLabels(getADocument()->getElement(id));
    const auto known = m_labels.find(id);
    // An element without labels that was not known, or one with the same labels as before, needs
    // no work. One that is gone has no labels, so its old entries are removed below.
    if (known == m_labels.end() ? labels.empty() : known->second == labels)
        return;
    if (known != m_labels.end()) {
        for (ElementId label : known->second)
            m_labeled[label].erase(id);
        m_labels.erase(known);
    }
    for (ElementId label : labels)
        m_labeled[label].insert(id);
    if (!labels.empty())
        m_labels[id] = labels;
}

const kvo::Set<ElementId>& LabelIndex::find(ElementId paramId) {
    static const kvo::Set<ElementId> none;
    update();
    const auto found = m_labeled.find(paramId);
    return found == m_labeled.end() ? none : found->second;
}
