// Old framing families extend their members themselves: an instance parameter is the sum of a fixed length and another
// parameter, and it labels dimensions that move the planes at the ends. In newer families the member's positioning cell
// does this.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SteelGap.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/EntryPoint.h"
#include "Pictal/GCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamElem.h"

#include <algorithm>
#include <limits>

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

namespace {

// Selects between the two tests in isNewTypeStructuralFramingFamily. The formula test is the
// default.
DebugModes::DebugMode s_searchForPlanes("GeomPosSearchForRefPlanesToIdentifyOldBeamFamily", DebugModeCategory::Behavior,
                                        "Old beam family is identified by presence of proper ref planes. Otherwise (by "
                                        "default) specific parameter formula is "
                                        "used.");

// The fixed lengths in the formulas, and the value of the other parameter that means no extension.
constexpr struct {
    // In each row the two values add up to the length without extension: 10 + kSteelGap and
    // -kSteelGap give 10, and 3 / 0.3048, about 9.8425, is 3 metres in feet.
    double constant, neutral;
} s_formulas[] = {{10 + kSteelGap, -kSteelGap}, {10, 0}, {3 / 0.3048, 0}, {3 / 0.3048 + kSteelGap, -kSteelGap}};

bool readExtensionFormula(const Expression* formula, std::pair<ElementId, double>* param) {
    // Only a constant on the left and a parameter on the right are recognised, so a formula with
    // the parameter first is not matched. The output is written only when a row matches.
    const auto* sum = asKindOf<const BinaryOperatorExpression>(formula);
    const auto* constant = sum ? asKindOf<const NumberConstantExpression>(sum->getLeft()) : nullptr;
    const auto* other = sum ? asKindOf<const ParameterExpression>(sum->getRight()) : nullptr;
    if (!constant || !other)
        return false;
    for (const auto& row : s_formulas)
        if (constant->isEqual(NumberConstantExpression(UnitType::Length, row.constant))) {
            *param = {other->getParamId(), row.neutral};
            return true;
        }
    return false;
}

// The smallest position along the member that is reached by a dimension with this label.
double findLeastPlace(const Family& family, ElementId labelId) {
    // The largest double stands for no matching dimension, and findExtensionParamFormulasInFamily
    // tests for it.
    double least = std::numeric_limits<double>::max();
    const ADocument* doc = family.getDocument();
    for (const auto& [id, index] : family.getContents()) {
        const auto* dimension = doc->getElementAs<DimWithSegRefs>(id);
        if (!dimension)
            continue;
        ElementEvaluator evaluator;
        const Arr<DimSegInfo>& segments = dimension->getDimInfo(evaluator);
        const Arr<WitnessRefInfo> refs = dimension->getWitnessRefs(evaluator);
        // Only a dimension with a single segment between two references can be attributed to one
        // label.
        if (segments.size() != 1 || segments[0].getParamId() != labelId || refs.size() != 2)
            continue;
        for (const WitnessRefInfo& ref : refs) {
            const auto* plane = doc->getElementAs<RefPlane>(ref.getRefPtr()->getElementId());
            // Planes with any other reference name are passed over. If a dimension runs from an
            // unnamed plane at x = -5 to a MemberLeft plane at x = -8, the result is -5.
            if (plane && (plane->getReferenceName() == FamilyPredefRef::NotAReference ||
                          plane->getReferenceName() == FamilyPredefRef::WeakReference))
                least = std::min(least, plane->getOrigin().x);
        }
    }
    return least;
}

}  // namespace

bool GeomPosUtil::isNewTypeStructuralFramingFamily(const Family* family) {
    A_ENTRY("bool __cdecl GeomPosUtil::isNewTypeStructuralFramingFamily(const class Family *)");
    ep.notNull(__LINE__, family, "family");
    // False for any other category as well, so false alone does not mean that this is an old
    // framing family.
    if (family->getFamilyCategoryId() != OST_StructuralFraming)
        return false;
    // Passing null asks only whether both formulas exist and saves the search through the
    // dimensions.
    if (!s_searchForPlanes)
        return !findExtensionParamFormulasInFamily(family, nullptr);
    // In this mode a single plane named MemberLeft or MemberRight is enough to make the family an
    // old one.
    for (int i = 0; i < family->getNumDummyRefs(); ++i) {
        const auto* plane = family->getDocument()->getElementAs<RefPlane>(family->getDummyRefId(i));
        if (plane && (plane->getReferenceName() == FamilyPredefRef::MemberLeft ||
                      plane->getReferenceName() == FamilyPredefRef::MemberRight))
            return false;
    }
    return true;
}

bool GeomPosUtil::findExtensionParamFormulasInFamily(const Family* family, Arr<std::pair<ElementId, double>>* params) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::findExtensionParamFormulasInFamily(const class Family *,"
        "class Arr<struct std::pair<class ElementId,double>> *)");
    ep.notNull(__LINE__, family, "family");
    // Cleared before the first return so that no entries from an earlier call remain. A false
    // result can still leave a single entry or more than two, so use the contents only if the
    // result is true.
    if (params)
        params->clear();
    if (family->getFamilyCategoryId() != OST_StructuralFraming)
        return false;
    const FamilyParams* defaults = family->getDefaultParams();
    Arr<ElementId> labels;
    for (int i = 0; defaults && i < defaults->getNumNamedParams(); ++i) {
        const ElementId id = defaults->getNamedParam(i);
        const auto* element = family->getDocument()->getElementAs<ParamElemFamily>(id);
        std::pair<ElementId, double> param;
        if (!element || !defaults->isInstanceParam(id) || !readExtensionFormula(defaults->getExpression(id), &param))
            continue;
        // The label is the parameter that holds the sum, while params receives the parameter
        // inside the formula with its neutral value. Both arrays grow together, so equal indices
        // belong together.
        labels.append(id);
        if (params)
            params->append(param);
    }
    // One sum is expected for each end of the member, so any other number means that the family
    // does not follow this pattern.
    if (labels.size() != 2)
        return false;
    if (params) {
        const double places[] = {findLeastPlace(*family, labels[0]), findLeastPlace(*family, labels[1])};
        // Both places must be known before the entries may be reordered. If either is still the
        // largest double, the order of the named parameters stands.
        if (std::max(places[0], places[1]) < std::numeric_limits<double>::max() && places[1] > places[0])
            std::swap((*params)[0], (*params)[1]);
    }
    return true;
}

bool GeomPosUtil::calculateCutbackOffsets(const FamilyInstance* instance, const double setbacks[],
                                          const double extensions[], double cutbacks[]) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::calculateCutbackOffsets(const class FamilyInstance *,const double [],"
        "const double [],double [])");
    ep.notNull(__LINE__, instance, "famInst");
    ep.notNull(__LINE__, setbacks, "setbacks");
    ep.notNull(__LINE__, extensions, "extensions");
    ep.notNull(__LINE__, cutbacks, "cutbacks");
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    double covered = 0.0;
    if (!instance->getComputedSymbol() || !driver)
        return A_WARNED(false, driver ? "No family symbol..." : "No curve driver.");
    // An error returns before anything is written to cutbacks.
    if (driver->getCutLength(instance, &covered))
        return false;
    // With length 20, covered 18, setbacks of 0.5 at both ends and no extensions, open is 20 - 18
    // - 1 = 1, and each end gets 0.5. With a setback only at the start it is 1.5, all of it for
    // the start.
    const double open = driver->getLength() - covered - (setbacks[0] + setbacks[1]) + (extensions[0] + extensions[1]);
    const bool isCut[] = {setbacks[0] > kVecTolerance, setbacks[1] > kVecTolerance};
    // An end whose setback is within the tolerance is not written, so the caller has to initialise
    // cutbacks. If neither end has a setback, the result is true and both entries keep their
    // values.
    for (int end = 0; end < 2; ++end)
        if (isCut[end])
            cutbacks[end] = isCut[1 - end] ? open / 2 : open;
    return true;
}
