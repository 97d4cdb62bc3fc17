#include "Kernova/DLLAccess_Kernova.h"

#include "Kernova/Dimension.h"
#include "Kernova/ElementEvaluator.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/FamilyBase.h"

DLLAccess_Kernova* DLLAccess_Kernova::s_pInstance = nullptr;

namespace {

bool isLabeledWith(const Element* element, ElementId paramId) {
    const auto* dimension = asKindOf<Dimension>(element);
    if (!dimension) {
        const DLLAccess_Replico* arrays = DLLAccess_Replico::getInstance();
        return element && arrays->isArray(element) && arrays->getCountParam(element) == paramId;
    }
    ElementEvaluator evaluator(dimension);
    int seg = dimension->getNumSegs(evaluator) - 1;
    while (seg >= 0 && dimension->getSegParamId(evaluator, seg) != paramId)
        --seg;
    return seg >= 0;
}

class EssentialElementsInterface : public DLLAccess_Kernova {
public:
    void getLabeledElems(const ADocument* doc, ElementId paramId, ElementId familyId,
                         Arr<ElementId>* ids) const override {
        const auto* family = doc->getElementAs<FamilyBase>(familyId);
        if (!family || !paramId.isValid())
            return;
        for (const auto& [id, index] : family->getContents())
            if (isLabeledWith(doc->getElement(id), paramId))
                ids->push_back(id);
    }
};

EssentialElementsInterface s_interface;

}  // namespace
