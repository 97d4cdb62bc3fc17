#include "TovelDB/Families/FamParamSwapper.h"

#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

#include <utility>

// The before-image of the family must be taken while it still has its own values: a rollback restores what the image
// holds. A current row that the family has yet to take waits until the own values are back.
FamParamSwapper::FamParamSwapper(FamilyBase* family, const FamilyParams& params)
    : m_family(family),
      m_params(new FamilyParams(*family->getDefaultParams())),
      m_typeTable(new FamilyTypeTable(*family->getFamilyTypeTable())) {
    family->getFamilyTypeTableForWrite()->currentTaken();
    *family->m_oDefaultParams = params;
}

FamParamSwapper::~FamParamSwapper() {
    if (FamilyBase* family = m_family.get()) {
        *family->m_oDefaultParams = *m_params;
        *family->m_oTypeTable = std::move(*m_typeTable);
    }
}
