// Instances of older documents whose work plane does not agree with their family.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Files/Upgrade.h"

static const Upgrade s_cleanOutDrivers("CleanOutNonWPB_POFDrivers", ReleaseVersion::Release10,
                                       "F600ADCA-B194-42F2-8E6D-981DD6136C26", [](FamilyInstance& instance) {
    if (!instance.isWorkPlaneBasedInst() && instance.getPointOnFaceDriver())
        instance.unsetPointOnFaceDriver();
});
