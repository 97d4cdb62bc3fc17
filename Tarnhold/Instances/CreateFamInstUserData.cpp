#include "Instances/CreateFamInstUserData.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Volumo/DLLAccess_Volumo.h"

void createFamInstUserData(FamilyInstance* instance, ElementId categoryId) {
    DLLAccess_Trussel* structure = DLLAccess_Trussel::getInstance();
    DLLAccess_Volumo* masses = DLLAccess_Volumo::getInstance();
    if (categoryId == OST_Mass && masses)
        instance->setFamInstUserData(masses->createMassUserData(instance));
    else if (categoryId == OST_StructuralFraming && structure)
        instance->setFamInstUserData(structure->createFramingUserData(instance));
    else if (categoryId == OST_StructuralColumns && structure)
        instance->setFamInstUserData(structure->createColumnUserData(instance));
    else if (categoryId == OST_StructuralFoundation && structure)
        instance->setFamInstUserData(structure->createFoundationUserData(instance));

    NeedAutoJoinData data;
    data.setNeedAllAutoJoins();
    if (instance->shouldUseRegenDependenciesForAutoJoin(data))
        instance->markAtomTouched(AtomType::AutoJoins);
}
