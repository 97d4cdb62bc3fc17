// Lighting and electrical values of components. The element stores them; the rows define which values are allowed and
// which are computed.
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "Parameters/InstanceParam.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <filesystem>

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;

// Defines the two failures that the write checks below post.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(AutoRouteFailures::DistributionTypeInvalid, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_DISTRIBUTIONSYS_ONPANEL"}),
    defineFailure(AutoRouteFailures::UtilizationCoefficientOutOfRange, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_COEFFICIENT_UTILIZATION"}),
};

// Returned by the write checks when they have no objection. They never store the value themselves.
constexpr Err kLeftToElement = Err_NotFound;

// ---- Electricity -------------------------------------------------------------------------------------------------

template <const ElementId& Id>
Err checkSystem(FamilyInstance* instance, const ParameterValue& value) {
    // The id is a template argument because a write function receives only the instance and the
    // value, while two rows share this check. Without a current element id there is nothing to
    // compare, and the change is accepted.
    const Value current = instance->getParameterValue(Id);
    if (!current || !current->isElementId() ||
        DLLAccess_Ductory::getInstance().canChangeDistributionSystem(instance, current->asElementId(),
                                                                     value.asElementId()))
        return kLeftToElement;
    instance->getDocument()->postFailure(
        Owner<FailureMessage>(new FailureMessage(AutoRouteFailures::DistributionTypeInvalid)));
    return Err_Failure;
}

// ---- Light utilisation of lamps -------------------------------------------------------------------------------------

// Accepts only plain file names in the folder of photometric files.
bool isPhotometricFile(const AString& name) {
    // The name comes without its extension: "lamp" stands for lamp.ies, whereas "sub/lamp" is
    // refused for its parent path. Backslashes are tested separately, since std::filesystem treats
    // them as separators only on Windows.
    const std::filesystem::path file(std::string(name.c_str()) + ".ies");
    const AString& folder = getOptions().m_photometricFolder;
    // Selects the overload that doesn't throw; a file that can't be examined counts as missing.
    std::error_code ignored;
    return !name.empty() && !folder.empty() && !file.has_parent_path() && !name.contains("\\") &&
           std::filesystem::is_regular_file(std::filesystem::path(folder.c_str()) / file, ignored);
}
bool hasLightDistribution(const FamilyInstance& lamp) {
    // A parameter that can't be read counts as empty text.
    const auto getText = [type = lamp.getComputedSymbol()](ElementId id) {
        const Value text = type->getParameterValue(id);
        return getErrFromParameterValue(text) ? AString() : text->asString();
    };
    // A cached file is enough, so the disk is consulted only without one.
    return !getText(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE).empty() || isPhotometricFile(getText(QRZ_LIGHT_PHOTOMETRIC_FILE));
}
Value readIsComputed(const FamilyInstance& lamp) {
    // The symbol is tested first because hasLightDistribution dereferences it. Without a light
    // distribution nothing can be computed, so the answer is a fixed false.
    return !lamp.getComputedSymbol() || hasLightDistribution(lamp) ? Value() : Param::give(false);
}

// For a lamp with a photometric file, computed from its room in the last phase in which the lamp exists, unless the
// user has set a value.
Value readUtilization(const FamilyInstance& lamp) {
    // Goes through the row of that parameter, so a lamp without a light distribution reads false
    // here and keeps its stored coefficient.
    const Value isComputed = lamp.getParameterValue(LIGHT_UTILIZATION_COEFFICIENT_COMPUTED);
    if (!getErrFromParameterValue(isComputed) && isComputed->asInteger() != 1)
        return Value();
    constexpr ElementId mainModel(-1);
    const ElementId phase = AllProjectPhases::getLastPhaseOf(lamp);
    // Only a demolished lamp without a phase is refused here; any other continues with the invalid
    // phase id.
    if (!phase.isValid() && lamp.getDemolishedPhaseId().isValid())
        return Param::refuse(Err_NoValue);
    const ElementId room =
        lamp.getRoomId(RoomRelationType::Containing, ElementId(), phase, ElementId(), mainModel, nullptr, nullptr);
    // Used only if the computation reports success; otherwise the lamp has no value rather than 0.
    double coefficient = 0.0;
    return DLLAccess_Zonara::getInstance().computeUtilization(lamp.getDocument()->getElement(room), &lamp, &coefficient)
               ? Param::give(coefficient)
               : Param::refuse(Err_NoValue);
}
bool isSetByHand(const FamilyInstance& lamp) {
    const Value isComputed = lamp.getParameterValue(LIGHT_UTILIZATION_COEFFICIENT_COMPUTED);
    // A flag that is missing or not an integer counts as set by hand, so the coefficient stays
    // editable and its range is checked.
    return !isComputed || !isComputed->isInteger() || isComputed->asInteger() != 1;
}
Err checkUtilization(FamilyInstance* lamp, const ParameterValue& value) {
    // Both limits are included: 0.001 and 1.0 pass, 0 and 1.2 fail. While the coefficient is
    // computed, the range isn't checked.
    if (!isSetByHand(*lamp) || (value.asDouble() >= 0.001 && value.asDouble() <= 1.0))
        return kLeftToElement;
    Owner<FailureMessage> message(new FailureMessage(AutoRouteFailures::UtilizationCoefficientOutOfRange));
    message->setRefsToShow(lamp->getId());
    lamp->getDocument()->postFailure(std::move(message));
    return Err_Failure;
}

// Designated initializers must follow the order in which InstanceParam declares its members. The
// coefficient can be changed only while the flag in the row above it is not 1.
constexpr Param kRows[] = {
    {.id = HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM, .write = checkSystem<HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM>},
    {.id = HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS, .write = checkSystem<HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS>},
    {.id = LIGHT_UTILIZATION_COEFFICIENT_COMPUTED, .read = readIsComputed, .mayChange = hasLightDistribution},
    {.id = LIGHT_UTILIZATION_COEFFICIENT, .read = readUtilization, .write = checkUtilization, .mayChange = isSetByHand},
};

}  // namespace

// constinit makes the compiler reject a table that would need code at startup, so other static
// initializers can already use it.
constinit const InstanceParam::Table InstanceParam::s_ofServices = kRows;
