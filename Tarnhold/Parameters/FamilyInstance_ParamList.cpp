// The parameters of an instance, in display order.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "Family/Family.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/InstanceParam.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

namespace {

// Runs backwards so that a removal doesn't shift entries still to be visited.
void remove(Arr<ElementId>* ids, std::initializer_list<ElementId> unwanted) {
    for (int i = ids->size() - 1; i >= 0; --i)
        for (ElementId id : unwanted)
            if ((*ids)[i] == id) {
                // The break is required: the entry at i is gone, and if it was the last one,
                // testing the next unwanted id would read past the end.
                ids->removeAt(i);
                break;
            }
}

// Merges in the parameters that all elements have. If the type has them as well, they are listed only once, in the
// host's order.
void mergeElementParams(const FamilyParams& typeParams, const Arr<ElementId>& ofElement, Arr<ElementId>* ids) {
    // A parameter of the type that isn't in the list stays out, and one that isn't of the type but
    // is already listed stays where it is. The other two cases end in an append. If the type has
    // A, B and C, the list is A, B, C and the element gives B, D, then B moves to the end and D
    // follows: A, C, B, D.
    for (ElementId id : ofElement) {
        if (const InstanceParam* param = InstanceParam::find(id); param && param->isListed)
            continue;  // listed by its own table
        const int index = ids->find(id);
        const bool isOfType = typeParams.lookup(id);
        if (isOfType == (index < 0))
            continue;
        if (isOfType)
            ids->removeAt(index);
        ids->append(id);
    }
}

}  // namespace

// The order of the calls is the order of the list, so moving a call moves its parameters. Ids are
// appended as the steps run; after an error the list may be partly filled.
Err FamilyInstance::listParams(Arr<ElementId>* ids) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "Inst has no FamSym");
    const Family* family = type->getSymbolFamily();
    if (!family)
        return A_WARNED(Err_Failure, "Inst has no Family");
    InstanceParam::list({InstanceParam::s_ofTypes}, *this, ids);
    for (ElementId id : type->getParams().listFamParams(false, true))
        ids->append(id);
    if (m_oFamInstSpec && !family->isInPlace())
        m_oFamInstSpec->listParams(ids);
    if (m_oFamInstUserData)
        if (const Err err = m_oFamInstUserData->listParams(this, ids))
            return err;
    InstanceParam::list({InstanceParam::s_ofMeasures, InstanceParam::s_ofLevels, InstanceParam::s_ofColumns,
                         InstanceParam::s_ofBehaviour},
                        *this, ids);
    // Entries of m_refs can be null, so each loop over them tests first.
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->listParams(this, ids);
    // Collected in an array of its own because the filter and the merge below must tell these ids
    // from the ones already listed.
    Arr<ElementId> ofElement;
    if (const Err err = InsertableInst::listParams(&ofElement))
        return err;
    // Must run before the merge. It sees only the ids from the base class, so it can't take away
    // what the steps above have added.
    if (m_oFamInstUserData)
        m_oFamInstUserData->filterParams(this, &ofElement);
    mergeElementParams(type->getParams(), ofElement, ids);

    // Reads the category once and returns whether it equals at least one of the arguments.
    const auto isOf = [category = getCategoryId()](auto... categories) { return ((category == categories) || ...); };
    InstanceParam::list({InstanceParam::s_ofColumnEnds, InstanceParam::s_ofFraming}, *this, ids);
    if (m_pCurveDriver && isOf(OST_StructuralFraming, OST_StructuralColumns))
        FamInstStructuralAttachment::listAttachmentParams(this, ids);
    // Dummies are ruled out first, so no driving point is looked up for them.
    if (const PointElement* point = isDummy() ? nullptr : AdaptiveInstParamUtils::getDrivingPoint(this))
        point->listPlacementParameters(ids);
    InstanceParam::list({InstanceParam::s_ofPanels}, *this, ids);

    // Removal comes last because the unwanted ids may stem from any step above, such as the type's
    // parameters or the base class.
    if (isOf(OST_PlumbingFixtures))
        remove(ids,
               {PLUMBING_FIXTURES_TRAP, PLUMBING_FIXTURES_DRAIN, PLUMBING_FIXTURES_SUPPLY_PIPE,
                PLUMBING_FIXTURES_SUPPLY_FITTING, PLUMBING_FIXTURES_VENT_CONNECTION, PLUMBING_FIXTURES_WASTE_CONNECTION,
                PLUMBING_FIXTURES_CW_CONNECTION, PLUMBING_FIXTURES_HW_CONNECTION});
    // Only dummies lose this parameter; other instances of these categories keep it if it was
    // listed.
    if (isDummy() && isOf(OST_DuctFitting, OST_DuctAccessory, OST_PipeAccessory, OST_PipeFitting, OST_CableTrayFitting,
                          OST_ConduitFitting))
        remove(ids, {HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY});
    return Err_Success;
}

// Uses the tables for schedules and passes the list straight to the base class, without the filter
// and merge of listParams.
void FamilyInstance::listAllParams(Arr<ElementId>* ids) const {
    InstanceParam::list({InstanceParam::s_ofMeasuresInSchedules, InstanceParam::s_ofLevelsInSchedules,
                         InstanceParam::s_ofFramingInSchedules, InstanceParam::s_ofReachInSchedules},
                        *this, ids);
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->listAllParams(this, ids);
    InsertableInst::listAllParams(ids);
}

Err FamilyInstance::listAdditionalParamsToCopy(Arr<ElementId>* ids) const {
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->listAdditionalParamsToCopy(this, ids);
    return InsertableInst::listAdditionalParamsToCopy(ids);
}

// Without a type or a family the list keeps its order; only a missing type gives a warning.
void FamilyInstance::sortParams_(Arr<ElementId>* ids) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        A_WARN("Inst has no FamSym");
    else if (const Family* family = type->getSymbolFamily())
        family->sortParams(ids);
}

// ---- Parameters computed by the instance itself --------------------------------------------------------------------

void FamilyInstance::getBuiltInInstanceParamIds(kvo::Set<ElementId>* ids) const {
    const Family* family = ids ? getFamInstFamily() : nullptr;
    if (!ids)
        A_WARN("Bad call to getBuiltInInstanceParamIds");
    else if (!family)
        A_WARN("No family");
    else if (!family->isCurveBased())
        ids->insert(INSTANCE_LENGTH_PARAM);
}

// Asks for the whole set instead of repeating its conditions, so the two methods can't disagree.
// Without a family the set is empty and the answer is false.
bool FamilyInstance::isBuiltInInstanceParam(ElementId id) const {
    kvo::Set<ElementId> ids;
    getBuiltInInstanceParamIds(&ids);
    return ids.contains(id);
}

// The order matters little for the result but saves work: a column fails on its category, and
// isBeam is asked only for framing that has a curve driver.
bool FamilyInstance::hasBeamJustificationParams() const {
    return getCategoryId() == OST_StructuralFraming && m_pCurveDriver && isBeam(this);
}

// Passes the same arguments to listFamParams as listParams does, so both see the same parameters
// of the type, but adds none of the built-in ones. An element that isn't a FamilyInstance adds
// nothing and gives no warning.
void DLLAccess_TarnholdImpl::listInstanceFamParams(const Element* element, Arr<ElementId>* ids) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (instance && !type)
        A_WARN("Inst has no FamSym");
    if (type)
        ids->append(type->getParams().listFamParams(false, true));
}
