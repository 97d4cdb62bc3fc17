// Beams, braces and columns of older documents.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"

static const Upgrade s_rigidLinks("UpgradeRigidLinks", 1166, [](FamilyInstance& instance) {
    if (instance.getStructType() == StructuralType::Column)
        instance.addParamInt(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK, 0);
});
