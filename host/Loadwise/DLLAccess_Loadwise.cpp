#include "Loadwise/DLLAccess_Loadwise.h"

#include "Loadwise/AnalyticalModel.h"

DLLAccess_Loadwise* DLLAccess_Loadwise::s_pInstance = nullptr;

namespace {

class AnalysisInterface : public DLLAccess_Loadwise {
public:
    bool isAnalyticalElement(const Element* element) const override { return getAnalyticalModelId(element).isValid(); }
    AnalyticalModel* createBeamModel(Element* instance) override { return create(instance); }
    AnalyticalModel* createBraceModel(Element* instance) override { return create(instance); }
    AnalyticalModel* createColumnModel(Element* instance) override { return create(instance); }
    AnalyticalModel* createFoundationModel(Element* instance) override { return create(instance); }
    ElementId getAnalyticalModelId(const Element* instance) const override {
        const auto* link = instance ? instance->getCells().getUniqueCell<AnalyticalModelLink>() : nullptr;
        return link ? link->getModelId() : ElementId();
    }
    void setAnalyticalModelId(Element* instance, ElementId id) override {
        if (id.isValid())
            instance->addCell(new AnalyticalModelLink(id));
        else if (const auto* link = instance->getCells().getUniqueCell<AnalyticalModelLink>())
            instance->removeCell(link);
    }

private:
    static AnalyticalModel* create(Element* instance) {
        return new AnalyticalModel(instance->getADocument(), instance->getId());
    }
};

AnalysisInterface s_interface;

}  // namespace
