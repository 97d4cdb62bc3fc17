// Attaches category-specific data to instances and checks that it fits the category. The data
// objects come from the structure and mass modules, which are reached through their access
// singletons. Creation replaces the data of a given instance directly, whereas resynchronization
// starts from a family, finds its instance and changes it in a transaction of its own.
#define A_SOURCE "Elem\\CreateFamInstUserData"
#include "Instances/CreateFamInstUserData.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DLLAccess_Volumo.h"

bool hasDataOfItsCategory(const FamilyInstance& instance) {
    const FamInstUserData* data = instance.getFamInstUserData();
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const ElementId category = instance.getCategoryId();
    // Categories other than these four pass the check whatever data they have, even none.
    return category == OST_Mass                   ? DLLAccess_Volumo::getInstance().isMassUserData(data)
           : category == OST_StructuralColumns    ? structure.isColumnUserData(data)
           : category == OST_StructuralFoundation ? structure.isFoundationUserData(data)
           : category == OST_StructuralFraming    ? structure.isFramingUserData(data)
                                                  : true;
}

void createFamInstUserData(FamilyInstance* instance, ElementId categoryId) {
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    DLLAccess_Volumo& masses = DLLAccess_Volumo::getInstance();
    // If the instance has user data, that data refers to its analytical lines instead.
    const ElementId modelId = instance->getAnalyticalModelId();
    // The id is cleared while the old data is still attached, and is set again below once the new
    // data is in place. Setting it earlier would leave the new data without the reference.
    if (modelId.isValid())
        instance->setAnalyticalModelId(ElementId());
    if (categoryId == OST_Mass)
        instance->setFamInstUserData(masses.createMassUserData(instance));
    else if (categoryId == OST_StructuralFraming)
        instance->setFamInstUserData(structure.createFramingUserData(instance));
    else if (categoryId == OST_StructuralColumns)
        instance->setFamInstUserData(structure.createColumnUserData(instance));
    else if (categoryId == OST_StructuralFoundation)
        instance->setFamInstUserData(structure.createFoundationUserData(instance));
    if (modelId.isValid())
        instance->setAnalyticalModelId(modelId);

    // Requests every kind of auto-join, but touches the atom only if the instance finds joins
    // through its regeneration dependencies.
    NeedAutoJoinData data;
    data.setNeedAllAutoJoins();
    if (instance->shouldUseRegenDependenciesForAutoJoin(data))
        instance->markAtomTouched(AtomType::AutoJoins);
}

void resynchFamInstUserData(ADocument* doc, ElementId familyId) {
    const auto* family = doc ? doc->getElementAs<Family>(familyId) : nullptr;
    // Follows the chain from the in-place family to its owner symbol and on to that symbol's
    // instance. If any link is missing, `instance` stays null and nothing changes.
    const auto* type =
        family && family->isInPlace() ? doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId()) : nullptr;
    auto* instance = type ? doc->getElementAs<FamilyInstance>(type->getOwnerInstanceId()) : nullptr;
    DLLAccess_Volumo& masses = DLLAccess_Volumo::getInstance();
    if (!instance)
        return;
    const FamInstUserData* data = instance->getFamInstUserData();
    const bool isMass = instance->getCategoryId() == OST_Mass;
    // Nothing to do if category and data agree. Missing data counts as not being mass data, so a
    // mass without data goes on, but a non-mass without data stops here.
    if (isMass == (data && masses.isMassUserData(data)))
        return;

    Transaction transaction({A_SOURCE, 70}, doc, ResourceId("IDS_ADD_HOST", 33066));
    if (isMass)
        instance->setFamInstUserData(masses.createMassUserData(instance));
    else
        masses.updateForMassCategoryChange(doc, instance);
    // A nonzero result means failure, in which case the transaction is left uncommitted.
    if (doc->regenerate(RegenerateOptions("resynchFamInstUserData")))
        A_WARN("Unexpectedly, regeneration failed in resynchFamInstUserData()");
    else
        transaction.commit();
}
