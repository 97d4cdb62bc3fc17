// Decides whether an instance may be cut by the voids of another one, and whose solids are cut.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstHostHelper"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "Types/FamilySymbol.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>

namespace {

// Lifts only the category list below; an instance still needs a family that isn't 2D.
DebugModes::DebugMode s_allCategories("AllowCuttingAllCategoriesWithVoids", 5,
                                      "Allow instance voids to cut family instances of all categories.");

bool isCuttableInstanceCategory(const FamilyInstance& instance) {
    const ElementId categories[] = {OST_StructuralColumns,
                                    OST_StructuralFraming,
                                    OST_StructuralFoundation,
                                    OST_Walls,
                                    OST_Floors,
                                    OST_Ceilings,
                                    OST_Roofs,
                                    OST_Parts,
                                    OST_GenericModel,
                                    OST_Casework,
                                    OST_Furniture,
                                    OST_FurnitureSystems,
                                    OST_SpecialityEquipment};
    const FamilyBase* family = instance.getFamInstFamilyBase();
    return family && !family->is2d() && (s_allCategories || isOneOf(instance.getCategoryId(), categories));
}

// Expects a cutter; canBeCut() skips this test when it has none. An instance can't be cut by
// itself or by the instance that contains it.
bool mayCut(const Element* cutter, const FamilyInstance& instance) {
    if (cutter == &instance || cutter == instance.getSuperInstance())
        return false;
    const auto* other = asKindOf<FamilyInstance>(cutter);
    const FamilyBase* family = other && other->isWorkPlaneBasedInst() ? other->getFamInstFamilyBase() : nullptr;
    // Only the family of a work plane-based instance is asked for permission. For other cutters
    // `family` is null and they pass.
    return !family || family->canCutOtherFamInstances();
}

// Solids whose faces have no ids can't be cut, because nothing could refer to the result.
bool hasCuttableSolid(const GRep* graphics) {
    if (!graphics)
        return false;
    Arr<const GNode*> solids;
    const kvo::Closure1<const GNode*, int> isSolid = [](const GNode* node) {
        return asKindOf<Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    parseForGNodes(graphics, isSolid, &solids);
    // One suitable solid is enough. A single face with a negative tag rules out its solid, and so
    // does having no faces. With face tags {3, -1} and {0, 5}, the first solid fails and the
    // second makes the result true.
    return std::any_of(solids.begin(), solids.end(), [](const GNode* node) {
        // The cast relies on isSolid having taken nothing but Geometry nodes.
        const auto* solid = static_cast<const Geometry*>(node);
        for (int i = 0; i < solid->getNumFaces(); ++i)
            if (solid->getFace(i)->getTag() < 0)
                return false;
        return solid->getNumFaces() > 0;
    });
}

// Answers for the instance returned by getElement() in two roles: canBeCut() treats it as the one
// being cut, getCorrespondingCutterRefFromCutter() as the one that cuts.
class FamilyInstanceHostHelper : public HostHelper {
public:
    using HostHelper::HostHelper;

    bool canBeCut(bool passOn, bool checkGeometry, bool skipHostChecks, const Element* cutter, ElementId* target,
                  bool* allDetailLevels) const override {
        // Both outputs are reset first, so a refusal leaves an invalid target. `allDetailLevels`
        // can already be true when the geometry check fails, so it only means something if the
        // result is true.
        if (target)
            *target = ElementId();
        if (allDetailLevels)
            *allDetailLevels = false;
        const auto* instance = asKindOf<FamilyInstance>(getElement());
        if (!instance)
            return A_WARNED(false, "No FamilyInstance");
        // `skipHostChecks` lifts the category test but not the test of the cutter.
        if ((!skipHostChecks && !isCuttableInstanceCategory(*instance)) || (cutter && !mayCut(cutter, *instance)))
            return false;
        const FamilySymbol* type = instance->getComputedSymbol();
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        if (!family)
            return A_WARNED(false, type ? "No family" : "No symbol");
        const bool isDrawnInPlace = family->isInPlace() || family->isAdHoc();
        // An instance drawn in place depends on its type as well, so the type's own helper has to
        // agree. That helper also fills in `allDetailLevels`, which stays false here if the host
        // checks are skipped.
        if (isDrawnInPlace && !skipHostChecks) {
            const Owner<const HostHelper> ofType = HostHelper::createHelper(static_cast<const Element*>(type));
            // The target reported for the type is dropped, because this method sets its own once
            // all checks have passed.
            ElementId ignored;
            if (!ofType || !ofType->canBeCutBy(passOn, checkGeometry, false, cutter, &ignored, allDetailLevels))
                return false;
        }
        if (!isDrawnInPlace && allDetailLevels)
            *allDetailLevels = true;
        if (checkGeometry &&
            !hasCuttableSolid(isDrawnInPlace || instanceHasOwnGeometry(instance) ? type->getGRep()
                                                                                 : instance->getGRep()))
            return false;
        // The solids of an in-place family are cut in the type, those of other families in the
        // single instance.
        if (target)
            *target = isDrawnInPlace ? type->getId() : instance->getId();
        return true;
    }

    // Translates a reference made through a cutout step into one to the geometry of the cutting
    // instance. `out` may be null if only the error code matters, and it stays unchanged on
    // failure.
    Err getCorrespondingCutterRefFromCutter(const GeomStep* step, const GeomRef& ref,
                                            Owner<GeomRef>* out) const override {
        const Element* instance = getElement();
        if (!instance)
            return A_WARNED(Err_Failure, "No FamilyInstance");
        const auto* cut = asKindOf<WallCutoutGStepBase>(step);
        if (cut && cut->getElement() != instance)
            A_WARN("Wrong WallCutoutGStepBase");
        // Steps of another kind or of another element, and references that pass through
        // intermediate tags, can't be translated here. Err_NotApplicable tells them apart from a
        // failed tag lookup, whose own error is passed on.
        if (!cut || cut->getElement() != instance || !ref.getIntermediateTags().empty())
            return Err_NotApplicable;
        int tag = -1;
        if (const Err err = cut->getCutterTagFromMyTag(ref.getGeomTag(), &tag))
            return err;
        // The caller owns the new reference. The tag is replaced by the cutter's, while the
        // sub-tag is carried over as it is.
        if (out)
            out->reset(new GeomRef(instance->getId(), tag, true, ref.getSubTag()));
        return Err_Success;
    }
};
// Links the helper to the run-time class of FamilyInstance. The object is built during static
// initialization, so nothing here has to call it.
const HelperImpl::HelperFactory<FamilyInstanceHostHelper, HostHelper::FactorySlot> kHostHelpers(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
