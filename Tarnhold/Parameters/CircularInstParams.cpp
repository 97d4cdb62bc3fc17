// Checks, during regeneration, whether the type selected by an instance parameter would bring the
// instance's own family with it, and keeps the answer for later queries. The step lists its
// dependencies or runs the check, posts an error if the selection is circular, and stores the
// result under its own atom. instParamHasCircularRefs builds the same atom to find that result,
// and runs the check itself if there is none. The error carries a resolution that holds only ids.
// When executed, it looks the instance up again and writes back the value from the master type.
#define A_SOURCE "Elem\\ValidateInstanceParamChangeForElementTypeStep"
#include "Parameters/CircularInstParams.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"

namespace {

// The answer of one check, as stored in the document's temporary regeneration data. It is set on
// construction and has no setter, so a new answer needs a new entry.
class CircularRefsInInstParamData : public RegenTempDataEntry {
    A_CLASS(CircularRefsInInstParamData)
public:
    explicit CircularRefsInInstParamData(bool isCircular) : RegenTempDataEntry(false), m_isCircular(isCircular) {}
    bool isCircular() const { return m_isCircular; }

private:
    bool m_isCircular;
};
A_CLASS_DEF(CircularRefsInInstParamData, RegenTempDataEntry, A_KIND_ONLY)

class ResetInstParamToDefault : public FailureResolution {
    A_CLASS(ResetInstParamToDefault)
public:
    ResetInstParamToDefault(ElementId instance, ElementId param)
        : FailureResolution(FailureCallbackType::ResetInstParamToDefault), m_instance(instance), m_param(param) {}
    Err execute(const ControlledDocAccess& access) override {
        return resetInstParamToDefault(access.getDocument(), m_instance, m_param);
    }

private:
    // Ids rather than pointers, because the resolution is executed later than it is created.
    // resetInstParamToDefault looks the instance up then and refuses if it is gone.
    ElementId m_instance;
    ElementId m_param;
};
A_CLASS_DEF(ResetInstParamToDefault, FailureResolution, A_KIND_ONLY)

const RegisterFailureDefinition kCircularRefs =
    defineFailure(FamilyFailures::CircularRefsForInstParams, FailureSeverity::Error,
                  {"String_Family_CircularRefsForInstParams", 6437})
        .addResolutionType(FailureResolutionType::ChangeElement, {"String_Family_ResetToDefaultInstParams", 6438},
                           &ResetInstParamToDefault::s_GetARunTimeClass);

// A missing instance or type is warned about here, so callers only need to test for null and can
// treat it as "no such parameters".
const FamilySymbol* getType(const FamilyInstance* instance) {
    if (!instance)
        return A_WARNED(nullptr, "Where is the FamilyInstance?");
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        A_WARN("Where is the FamilySymbol?");
    return type;
}

// A parameter definition for element types can add the category to its name, which a plain
// definition cannot.
AString getShownName(const ADocument* doc, const ParamDef& definition) {
    const auto* ofType = asKindOf<const ParamDefElemType>(&definition);
    return ofType ? ofType->getNameWithCategoryIfExists(doc) : definition.getName();
}

void postCircularRefs(ADocument* doc, ElementId instance, ElementId param) {
    const ParamDef* definition = getParamDef(doc, param);
    if (!A_ASSERT(definition))
        return;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CircularRefsForInstParams));
    message->setMessageString(getShownName(doc, *definition));
    message->setFailingElement(instance);
    message->setRefsToShow(instance);
    // The resolution type must be the one registered with kCircularRefs, which also supplies the
    // caption the user sees.
    message->addResolution(FailureResolutionType::ChangeElement, new ResetInstParamToDefault(instance, param));
    // Ownership of the message moves to the document here, so the message must be complete before
    // this call and not be touched after it.
    doc->postError(std::move(message));
}

}  // namespace

kvo::Set<ElementId> getElementTypeInstanceParamIds(const FamilyInstance* instance) {
    kvo::Set<ElementId> ids;
    if (const FamilySymbol* type = getType(instance))
        for (ElementId id : type->getParams().listFamParams(false, true))
            ids.insert(id);
    return ids;
}

bool isElementTypeInstanceParam(const FamilyInstance* instance, ElementId param) {
    const FamilySymbol* type = getType(instance);
    ParamStorage value;
    bool isInstance = false;
    // getParam_ returns an error code, so "not" means found. The order matters: the flag and the
    // value are filled by that call and are looked at only if it succeeded. A parameter of the
    // type itself, or one that holds something other than an element id, gives false.
    return type && !type->getParams().getParam_(param, &value, &isInstance) && isInstance &&
           value.getStorageType() == StorageTypeEnum::STU_ELEMENTID;
}

ElementId getElemIdParamValue(const ADocument* doc, const FamilyParams& params, ElementId param) {
    ParamStorage value;
    // The storage type is tested before the id is taken, so a parameter that holds a number or
    // text counts as having no element.
    const bool isElement =
        !params.getParam(doc, param, &value) && value.getStorageType() == StorageTypeEnum::STU_ELEMENTID;
    return isElement ? value.getElemId() : ElementId();
}

bool checkInstParamCircularRefs(const FamilyInstance* instance, ElementId param) {
    if (!instance)
        return A_WARNED(false, "Where is the FamilyInstance?");
    const ADocument* doc = instance->getDocumentOfFamily();
    if (!doc)
        return A_WARNED(false, "Where is the Document?");
    if (!isElementTypeInstanceParam(instance, param))
        return false;
    // The input value is tried first, and the instance's current value only if the input holds no
    // valid id. Example: with 71 in the input and 62 in the current parameters, 71 is checked.
    ElementId value = getElemIdParamValue(doc, instance->getInputInstanceParams(), param);
    if (!value.isValid())
        value = getElemIdParamValue(doc, instance->getInstanceParams(), param);
    // Nothing is selected, so nothing would be copied and there can be no circle.
    if (!value.isValid())
        return false;
    if (!doc->getElement(value))
        return A_WARNED(false, "Could not find valid value element");
    kvo::Set<ElementId> brought;
    collectValueElemXCopyCores(doc, param, value, &brought, nullptr);
    // The set holds what copying the value would bring along. Example: an instance of family 40
    // selects type 71, and the set becomes {71, 55, 40}. It contains 40, so the selection is
    // circular. With {71, 55} it would be accepted.
    return brought.contains(instance->getFamInstFamilyId());
}

bool instParamHasCircularRefs(const FamilyInstance* instance, ElementId param, bool recompute) {
    if (!instance)
        return A_WARNED(false, "Where is the Family Instance?");
    // Must match the atom that the step's constructor builds from the check type, the instance and
    // the parameter. If the two differed, the stored result would never be found and each query
    // would run the whole check.
    const Atom atom(AtomType::InstanceParamCheck, instance->getId(), param.getInt());
    const RegenTempDataEntry* entry = recompute ? nullptr : instance->getDocument()->getRegenTempDataEntry(atom);
    if (!entry)
        return checkInstParamCircularRefs(instance, param);
    const auto* data = asKindOf<const CircularRefsInInstParamData>(entry);
    // An entry of another class is warned about and counts as not circular. It does not trigger a
    // new check.
    if (!data)
        A_WARN("Where is CircularRefsInInstParamData?");
    return data && data->isCircular();
}

Err resetInstParamToDefault(ADocument* doc, ElementId instanceId, ElementId param) {
    // Each refusal warns with its own reason but returns the same error code. Up to the final
    // setParameterValue nothing is changed, so the earlier refusals leave the instance untouched.
    auto refuse = [](const char* why) {
        A_WARN(why);
        return Err_Failure;
    };
    if (!doc)
        return refuse("Where is the Document?");
    auto* instance = doc->getElementAs<FamilyInstance>(instanceId);
    if (!instance)
        return refuse("Where is the FamilyInstance?");
    // The default comes from the master type, whereas the checks above use the computed one.
    const FamilySymbol* master = instance->getMasterFamilySymbol();
    if (!master)
        return refuse("Where is the FamilySymbol?");
    const ElementId value = getElemIdParamValue(doc, master->getParams(), param);
    if (!value.isValid())
        return refuse("Not a valid id?");
    const ElementIdParameterValue asked(value);
    return instance->setParameterValue(param, &asked) ? refuse("Error in setting param value") : Err_Success;
}

Err ValidateInstanceParamChangeForElementTypeStep::executeOrGetParents(const ControlledDocAccess& access,
                                                                       Arr<Atom>* parents) {
    // The parameter's id travels in the atom's extra integer, where the constructor put it.
    const ElementId param(getAtom().getOtherData());
    // With a list, the call only reports what the step depends on and must not check or store
    // anything. The step depends on the parameter's input and on the instance's formulas, so a
    // change to either makes the check due again.
    if (parents) {
        parents->append(Atom(AtomType::InstanceParamInput, getElementId(), param.getInt()));
        parents->append(Atom(AtomType::InstanceFormulas, getElementId()));
        return Err_Success;
    }
    ADocument* doc = access.getDocument();
    const bool isCircular = checkInstParamCircularRefs(doc->getElementAs<FamilyInstance>(getElementId()), param);
    if (isCircular)
        postCircularRefs(doc, getElementId(), param);
    else
        setStepDidNothing();
    // Stored for both outcomes. If a negative answer were left out, instParamHasCircularRefs would
    // take the missing entry as "not checked yet" and repeat the check on each query.
    doc->setRegenTempDataEntry(getAtom(), new CircularRefsInInstParamData(isCircular));
    return Err_Success;
}
