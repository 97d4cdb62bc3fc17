// Writes one set of thermal values into all types of a window, door or curtain panel family. The
// request is checked first, and its values are gathered in one table of parameter ids and values.
// Inside a single transaction that table is applied three times: to the family's parameters, to
// its defaults and to each entry of its type table. The document must then regenerate before the
// transaction is committed.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Types/FamilyThermal.h"

#include "Family/Family.h"
#include "Ostrel/Journal.h"
#include "Thermion/DLLAccess_Thermion.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyThermalProperties.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <utility>

bool FamilyUtil::updateFamilyThermalProperties(ADocument* doc, const UpdateThermalPropertiesData& request) {
    Family* family = getOwnerFamily(doc);
    const ElementId category = family ? family->getFamilyCategoryId() : ElementId();
    const DLLAccess_Thermion& analysis = DLLAccess_Thermion::getInstance();
    FamilyThermalProperties known;
    // Without an owner family the category id is empty and matches none of the three, so family
    // can't be null after this check. Testing the category first also saves the lookup for other
    // families.
    if ((category != OST_CurtainWallPanels && category != OST_Doors && category != OST_Windows) ||
        !analysis.findAnalyticConstruction(doc, request.m_analyticConstruction, &known))
        return false;
    // Only the heat transfer coefficient is converted from display units; the other two numbers
    // are passed on as given.
    const std::pair<ElementId, ParamStorage> values[] = {
        {ANALYTIC_CONSTRUCTION_GBXML_TYPEID, known.getAnalyticConstructionTypeId()},
        {ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, request.m_analyticConstruction},
        {ANALYTICAL_HEAT_TRANSFER_COEFFICIENT,
         AUnits::getUniversalUnits(DisplayUnitType::HeatTransferCoefficient, request.m_heatTransferCoefficient)},
        {ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT, request.m_solarHeatGainCoefficient},
        {ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE, request.m_visualLightTransmittance}};

    Transaction transaction({A_SOURCE, __LINE__}, doc, AString("Update Family"));
    for (const auto& [id, value] : values)
        family->addUserParam(id, value);  // ignores parameters that already exist
    // The current type takes its values from the defaults.
    for (const auto& [id, value] : values)
        family->getDefaultParamsForWrite()->setParam(id, value);
    FamilyTypeTable& types = *family->getFamilyTypeTableForWrite();
    for (int i = 0; i < types.size(); ++i) {
        FYI::fyiComment(AString("Update Family Type: ") + types[i].m_name);
        for (const auto& [id, value] : values)
            types[i].m_params.setParam(id, value);
    }
    // The commit is only reached if the regeneration succeeded.
    return doc->regenerate(RegenerateOptions("FamilyUtil::updateFamilyThermalProperties")) == Err_Success &&
           transaction.commit() == Err_Success;
}
