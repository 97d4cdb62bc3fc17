// Structural connections can be displayed with simple graphics first, and with their actual shape later.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/ViewUpdateHelper.h"
#include "TovelDB/Views/DBView.h"

namespace {

// Changes what generateSimplifiedGRep returns: graphics made by the instance if the mode is on,
// null if it is off.
DebugModes::DebugMode s_noDefaultGraphics(
    "DontForceDefaultSimplifiedGRepsForStructuralConnection", 5,
    "Simplified graphics do not use the model graphics as the default graphics of a structural connection.");

class FamilyInstanceViewUpdateHelper : public ViewUpdateHelper {
public:
    using ViewUpdateHelper::ViewUpdateHelper;

    bool allowsDeferredGRep() const override {
        const FamInstUserData* data = getDeferrableData();
        // Data is found only through an existing instance, so getInstance() can't be null once
        // data is set.
        return data && data->isFabricated(getInstance());
    }
    bool canGRepBeSimplified(const DBView* view, double scale, double* size) const override {
        const FamInstUserData* data = getDeferrableData();
        return data && data->canGRepBeSimplified(getInstance(), *view, scale, *size);
    }
    Owner<GRep> generateSimplifiedGRep(const DBView* view, bool* visible) const override {
        FamilyInstance* instance = getInstance();
        if (instance && s_noDefaultGraphics)
            return Owner<GRep>(instance->generateGRepImpl(view, visible, true));
        // The instance is reported as visible although the result is null. Only a missing instance
        // is reported as invisible.
        if (visible)
            *visible = instance != nullptr;
        return nullptr;
    }

private:
    FamilyInstance* getInstance() const {
        auto* instance = asKindOf<FamilyInstance>(getElement());
        if (!instance)
            A_WARN("No family instance?");
        return instance;
    }
    // Null if the instance is missing, if it has no user data, or if the debug mode for deferral
    // is off. Both queries above then answer false, so this one mode turns off deferral and
    // simplification together. generateSimplifiedGRep doesn't depend on it.
    const FamInstUserData* getDeferrableData() const {
        const FamilyInstance* instance = getInstance();
        return instance && DebugModes::AllowStructuralConnectionGRepDeferral ? instance->getFamInstUserData() : nullptr;
    }
};
// Ties the helper to the run-time class of FamilyInstance during static initialisation.
const HelperImpl::HelperFactory<FamilyInstanceViewUpdateHelper, ViewUpdateHelper::FactorySlot> kHelpers(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
