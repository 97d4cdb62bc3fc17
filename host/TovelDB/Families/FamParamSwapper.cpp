#include "TovelDB/Families/FamParamSwapper.h"

#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

#include <utility>

// Take the undo image while the family still has its own values, because a rollback restores that image. A newly
// selected row is applied after the family's own values are back.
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
