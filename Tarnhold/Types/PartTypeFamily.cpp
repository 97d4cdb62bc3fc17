#include "Types/PartTypeFamily.h"

#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DD.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(PartTypeFamily, PartTypeBaseCell, A_CREATE)
A_FIELDS(PartTypeFamily, 1)
A_CLASS_DEF(PartTypeFamilyPiping, PartTypeFamily, A_CREATE, A_STORED_AS("PipePartTypeCell"))
A_FIELDS(PartTypeFamilyPiping, 4)

namespace {
const DDInit s_withdrawnUpgrades([](DD& dd) {
    for (const char* guid : {"75239A99-7542-4D4E-AD61-13319BBD14BC", "EB648B80-2507-4A81-BDCB-517AB5A89F1F",
                             "B7F060C6-0A56-44C8-83FA-4CEF06939931", "0BB9F810-8FD2-4C18-986B-D35038D0DB74"})
        dd.addObsoleteUpgrade(guid);
});

constexpr ElementId kConnectorTexts[] = {PIPING_CONNECTION_TYPE, PIPING_GENDER_TYPE};
}  // namespace

// ---- Any part ------------------------------------------------------------------------------------------------------

PartTypeFamily::~PartTypeFamily() = default;

FamilySymbol* PartTypeFamily::getType() const { return asKindOf<FamilySymbol>(getElement_()); }

const FamilyBase* PartTypeFamily::getFamily() const {
    const FamilySymbol* type = getType();
    return type ? type->getSymbolFamilyBase() : nullptr;
}

PartType::Enum PartTypeFamily::getPartType_() const {
    const FamilyBase* family = getFamily();
    return family ? family->partType() : static_cast<PartType::Enum>(-1);
}

ElementId PartTypeFamily::getCategory_() const {
    const FamilyBase* family = getFamily();
    return family ? family->getFamilyCategoryId() : ElementId();
}

void PartTypeFamily::orderParameters_(ElementId categoryId, Arr<ElementId>* params) {
    if (categoryId == OST_PipeFitting || categoryId == OST_PipeAccessory)
        PartTypeFamilyPiping().sortParams(params);
}

// ---- Parts of pipes ------------------------------------------------------------------------------------------------

const Arr<ElementId>* PartTypeFamilyPiping::getParamsSorted_() const {
    static const Arr<ElementId> s_order{HYL_PART_TYPE,
                                        HYL_COMPONENT_CLASSIFICATION_PARAM,
                                        HYL_PIPE_MATERIAL_PARAM,
                                        PIPING_CONNECTION_TYPE,
                                        PIPING_GENDER_TYPE,
                                        HYL_PIPE_TYPE_FITTING_LOSS_METHOD_PARAM,
                                        HYL_PIPE_TYPE_FITTING_LOSS_TABLE_PARAM,
                                        HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM,
                                        HYL_PIPE_FITTING_LOSS_METHOD_SERVER_PARAM};
    return &s_order;
}

TrueFalseMaybe PartTypeFamilyPiping::isParameterModifiable_(ElementId paramId) const {
    return std::count(std::begin(kConnectorTexts), std::end(kConnectorTexts), paramId)
               ? TrueFalseMaybe::False
               : PartTypeFamily::isParameterModifiable_(paramId);
}

Err PartTypeFamilyPiping::copyParamsTo_(FamilySymbol* target) const {
    if (!target)
        return Err_InvalidInput;
    const FamilySymbol* type = getType();
    if (!type)
        return Err_Failure;
    for (ElementId param : kConnectorTexts)
        if (const Owner<ParameterValue> value = type->getParameterValue(param); value && !value->getErr())
            target->setParameterValue(param, value.get());
    return Err_Success;
}
