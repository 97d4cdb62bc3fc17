// Columns of older documents.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Family/FamRef.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// Leaning columns kept the heights of their ends above their levels as parameters.
static const Upgrade s_levelOffsets("UpgradeSlantedColumnRefLevelOffsets", 2223, [](FamilyInstance& column) {
    if (!column.isSlantedColumn())
        return;
    for (const int end : {0, 1}) {
        const ElementId param = end == 0 ? SLANTED_COLUMN_LEVEL_OFFSET_BASE : SLANTED_COLUMN_LEVEL_OFFSET_TOP;
        const double* offset = column.getDoubleParams().getParam(param);
        if (offset && !almostEqual(*offset, 0.0))
            column.getStructColumnCurveDriverForWrite()->setStoredRefLevelOffset(&column, end, *offset);
        if (offset)
            column.removeParamDouble(param);
    }
});

// Columns of families without a host refer to no level.
static const Upgrade s_levelRefs("RemoveLevelRefsForColumnNonHostedByLevelUpgrader", ReleaseVersion::Release8,
                                 "0353E5C9-7470-445D-ABE2-3DFA7603A723", [](FamilyInstance& column) {
    const FamilySymbol* type = column.getStructType() == StructuralType::Column ? column.getMasterFamilySymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || family->getHostType(0) != FamHost::None || column.getNumRefs() == 0)
        return;
    for (int i = 0; i < column.getNumRefs(); ++i)
        if (!asKindOf<FamilyLevelRef>(column.getFamilyRef(i)))
            return;
    column.clearFamilyRefs();
});
