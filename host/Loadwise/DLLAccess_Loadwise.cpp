/*
 * Creates analytical models for structural members and keeps the link from a member to its model.
 * The static object at the end registers itself when constructed, and calls through getInstance()
 * then arrive here. The link is a cell in the member. Creating a model doesn't store it, so
 * setAnalyticalModelId has to be called separately with the model's id.
 */
#include "Loadwise/DLLAccess_Loadwise.h"

#include "Loadwise/AnalyticalHelper.h"
#include "Loadwise/AnalyticalModel.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

// Initialized as a constant, so the null is in place before the constructor of s_interface
// replaces it.
DLLAccess_Loadwise* DLLAccess_Loadwise::s_pInstance = nullptr;

namespace {

class AnalysisInterface : public DLLAccess_Loadwise {
public:
    // Everything with a model is analysed, unless the user has disabled it.
    bool isAnalyticalElement(const Element* element) const override {
        if (!element || !element->getAnalyticalModelId().isValid())
            return false;
        // A parameter that is absent or isn't an integer counts as enabled; only an integer 0
        // excludes the element.
        const Owner<ParameterValue> choice = element->getParameterValue(STRUCTURAL_ANALYTICAL_MODEL);
        return !choice || !choice->isInteger() || choice->asInteger() != 0;
    }
    AnalyticalModel* createBeamModel(Element* instance) override {
        return create(instance, STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK);
    }
    AnalyticalModel* createBraceModel(Element* instance) override { return create(instance); }
    AnalyticalModel* createColumnModel(Element* instance) override {
        return create(instance, STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK);
    }
    AnalyticalModel* createFoundationModel(Element* instance) override { return create(instance); }
    ElementId getAnalyticalModelId(const Element* instance) const override {
        const auto* link = instance ? instance->getCells().getUniqueCell<AnalyticalModelLink>() : nullptr;
        return link ? link->getModelId() : ElementId();
    }
    // An invalid id removes the link, and does nothing if there is none.
    void setAnalyticalModelId(Element* instance, ElementId id) override {
        if (id.isValid())
            instance->addCell(new AnalyticalModelLink(id));
        else if (const auto* link = instance->getCells().getUniqueCell<AnalyticalModelLink>())
            instance->removeCell(link);
    }

    void getNoAutoAdjustCurve(const Element* instance, Owner<GCurve>* curve) const override {
        if (const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(instance))
            *curve = helper->getProjectedAnalyticalModel();
    }

private:
    // The instance must not be null. Beams and columns start with their rigid link parameter at 0;
    // braces and foundations pass no parameter, so none is added.
    static AnalyticalModel* create(Element* instance, ElementId rigidLinks = ElementId()) {
        auto* model = new AnalyticalModel(instance->getDocument(), instance->getId());
        model->addMainGeomStep();
        if (rigidLinks.isValid())
            model->addParamInt(rigidLinks, 0);
        return model;
    }
};

AnalysisInterface s_interface;

}  // namespace
