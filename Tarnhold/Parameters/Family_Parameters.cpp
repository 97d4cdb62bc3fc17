// Handles single parameters of a family: its hosting behaviour, replacing a parameter wherever the family refers to it,
// and copying values between an in-place family and its owner type.
#define A_SOURCE "Elem\\Family"
#include "Annora/TagNote.h"
#include "Family/Family.h"
#include "Family/FamilyEnumerations.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

// ---- Hosting behaviour, a parameter of the family itself -------------------------------------------------------

namespace {

// Ties a host type to the parameter value and its display text. The combo definition and
// getHostingBehavior() read the same rows, so a new behaviour needs just one more row.
struct HostingBehavior {
    int hostType;
    int value;
    ResourceId text;
};

// In display order, after the empty choice for "no host".
const HostingBehavior kHostingBehaviors[] = {
    {FamHost::Wall, FamilyHostingBehavior::Wall, {"IDS_WALL", 8315}},
    {FamHost::Roof, FamilyHostingBehavior::Roof, {"IDS_ROOF", 8322}},
    {FamHost::Floor, FamilyHostingBehavior::Floor, {"IDS_FLOOR", 10195}},
    {FamHost::Ceiling, FamilyHostingBehavior::Ceiling, {"IDS_CEILING", 11098}},
    {FamHost::WorkPlane, FamilyHostingBehavior::Face, {"IDS_FACE", 400}},
};

void addHostingBehaviorParam(ParamTable* table) {
    Owner<ParamDefComboStatic> def(new ParamDefComboStatic(FAMILY_HOSTING_BEHAVIOR));
    // Added before the table rows, so that the value for "no host" has an entry with an empty
    // text.
    def->add(FamilyHostingBehavior::None, AString());
    for (const HostingBehavior& row : kHostingBehaviors)
        def->add(row.value, row.text);
    // The value is derived from the family's references and not stored, so there is nothing a user
    // could set.
    def->setReadOnly(true);
    table->addParam(def.release());
}

// Must stay below kHostingBehaviors. Statics in one source file are initialized in order of
// definition, and the function passed here reads that table.
ParamTableInit s_paramTableInit(addHostingBehaviorParam);

// The first dummy reference type decides; further ones are ignored. 2D families, families without
// references and host types missing from the table all give None.
int getHostingBehavior(const Family& family) {
    if (family.is2d() || family.getNumDummyRefTypeIds() == 0)
        return FamilyHostingBehavior::None;
    for (const HostingBehavior& row : kHostingBehaviors)
        if (row.hostType == family.getDummyRefTypeId(0))
            return row.value;
    return FamilyHostingBehavior::None;
}

}  // namespace

Owner<ParameterValue> Family::getParameterValueImpl(ElementId paramId) const {
    // Computed at each request, so it follows the dummy references without any update step.
    if (paramId == FAMILY_HOSTING_BEHAVIOR)
        return Owner<ParameterValue>(new IntegerParameterValue(getHostingBehavior(*this)));
    return FamilyBase::getParameterValueImpl(paramId);
}

Err Family::listParams(Arr<ElementId>* ids) const {
    // If the base class fails, its error is returned and the hosting parameter isn't added.
    if (Err err = FamilyBase::listParams(ids); err != Err_Success)
        return err;
    // 2D families don't list the parameter, although asking for its value directly still gives
    // None.
    if (!is2d())
        ids->append(FAMILY_HOSTING_BEHAVIOR);
    return Err_Success;
}

Err Family::makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    // getHostingBehavior() reads the dummy references, so refreshing them here also keeps that
    // parameter current.
    updateDummyRefs();
    return Element::makeConsistentGivenSet(doc, ids);
}

// ---- Family-type parameters ------------------------------------------------------------------------------------

bool Family::isValidFamilyTypeParameter_(const ElementId& parameterId) const {
    // The tests run from left to right, so the definition is looked up only for a valid id that
    // the default set contains.
    return parameterId != ElementId() && getDefaultParams()->lookup(parameterId) &&
           asKindOf<ParamDefFamType>(getParamDef(getDocument(), parameterId));
}

kvo::Set<ElementId> Family::getFamilyTypeParameterValues_(const ElementId& parameterId) const {
    kvo::Set<ElementId> values;
    // A missing definition and one of another kind are treated alike: a warning and an empty set.
    if (const ParamDefFamType* def = asKindOf<ParamDefFamType>(getParamDef(getDocument(), parameterId)))
        ParamDefFamType::addPossibleValues(getDocument(), this, def->getCategoryId(), &values, true);
    else
        A_WARN("Expected a parameter of FamilyType kind!");
    return values;
}

kvo::Set<ElementId> Family::getFamilySymbolIds_() const {
    Arr<ElementId> masters;
    collectExistingMasterIds(&masters, nullptr, nullptr);
    return kvo::Set<ElementId>(masters.begin(), masters.end());
}

// ---- Replacing a parameter -------------------------------------------------------------------------------------

namespace {

// Replaces the parameter in the default set, then in every row. If the default set fails, the rows aren't changed. If a
// row fails, the others are still processed. Sets Err_Failure in both cases, because the old parameter is still in use.
bool replaceInParamSets(Family& family, ElementId oldId, ElementId newId, Err* err) {
    const char* const warning = "Error calling FamilyParams::replaceParam in Family::replaceParam";
    ADocument* doc = family.getDocument();
    // The default set acts as the gate. While it still has the old parameter, the rows must keep
    // it too, or the sets would no longer match.
    if (family.getDefaultParamsForWrite()->replaceParamImpl(doc, oldId, newId, nullptr) != Err_Success) {
        A_WARN(warning);
        *err = Err_Failure;
        return false;
    }
    // Write access to the table is requested only after the default set has succeeded.
    FamilyTypeTable* table = family.getFamilyTypeTableForWrite();
    for (int row = 0; row < table->size(); ++row) {
        if ((*table)[row].m_params.replaceParamImpl(doc, oldId, newId, nullptr) == Err_Success)
            continue;
        A_WARN(warning);
        *err = Err_Failure;
    }
    // True means that the default set was changed, not that everything succeeded. Failed rows are
    // visible in *err alone.
    return true;
}

void replaceLabel(Dimension& dimension, ElementId oldId, ElementId newId) {
    ElementEvaluator evaluator(&dimension);
    // Several segments can carry the same label, so the loop doesn't stop at the first match.
    for (int i = 0; i < dimension.getNumSegs(evaluator); ++i)
        if (dimension.getSegParamId(evaluator, i) == oldId)
            dimension.setSegParamId(evaluator, i, newId);
}

void replaceInTag(TagNote& tag, ElementId oldId, ElementId newId) {
    const Arr<ParamFormatting>* current = tag.getParamFormattingArr();
    if (!current)
        return;
    // The tag gives out its array as const, so the entries are changed in a copy. It is written
    // back only if an entry matched, which leaves other tags unmodified.
    Arr<ParamFormatting> formatting = *current;
    bool changed = false;
    for (ParamFormatting& entry : formatting) {
        if (entry.m_paramId != oldId)
            continue;
        entry.m_paramId = newId;
        changed = true;
    }
    if (changed)
        tag.setParamFormattingArr(formatting);
}

void replaceInContent(Family& family, ElementId oldId, ElementId newId) {
    // Handles what the family's elements store themselves; the loop below deals with labels, array
    // counts and tags, which keep the parameter id in their own ways.
    PEP::replaceInFamElems(&family, oldId, newId);
    DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    for (const auto& [id, index] : family.getContents()) {
        Element* element = family.getDocument()->getElement(id);
        // The contents can list an id for which the document returns no element.
        if (!element)
            continue;
        if (Dimension* dimension = asKindOf<Dimension>(element))
            replaceLabel(*dimension, oldId, newId);
        else if (arrays.isArray(element) && arrays.getCountParam(element) == oldId)
            arrays.setCountParam(element, newId);
        else if (TagNote* tag = asKindOf<TagNote>(element))
            replaceInTag(*tag, oldId, newId);
    }
}

}  // namespace

// Both definitions and their storage types are checked before the first change, so a refused call
// leaves the family as it was. Afterwards the order is sets, content, dependent objects, lock.
Err Family::replaceParam(ElementId oldId, ElementId newId) {
    const ParamDef* oldDef = getParamDef(getDocument(), oldId);
    const ParamDef* newDef = getParamDef(getDocument(), newId);
    if (!oldDef || !newDef)
        return A_WARNED(Err_Failure, "Missing ParamDef in Family::replaceParam");
    // For example, an integer parameter can't take the place of a string parameter.
    if (oldDef->getStorageType() != newDef->getStorageType())
        return A_WARNED(Err_Failure, "Storage type mismatch in Family::replaceParam");
    Err result = Err_Success;
    // Stops only if the default set failed, so that the content keeps referring to the old
    // parameter as well. If just a row failed, the work continues and result carries the failure
    // to the end; applyRemap() then knows that it must not delete the old parameter.
    if (!replaceInParamSets(*this, oldId, newId, &result))
        return result;
    replaceInContent(*this, oldId, newId);
    const kvo::Map<ElementId, ElementId> remap{{oldId, newId}};
    for (int i = 0; i < getNumFamSymDepObjs(); ++i) {
        FamSymDepObj* object = getFamSymDepObj(i);
        if (!object) {
            A_WARN("Missing FSDO.");
        } else if (object->getReferencedIds().contains(oldId)) {
            // Called before the change, and only if the object refers to the old parameter, so
            // other objects cause no modification.
            preTouch();
            remapElementIds(object, FamSymDepObj::s_GetARunTimeClass(), remap, nullptr);
        }
    }
    replaceParamForDMLock(oldId, newId);
    return result;
}

// ---- Values of in-place and ad hoc families --------------------------------------------------------------------

namespace {

// Overwrites an existing value of the same storage type. It neither adds a parameter nor converts
// a value; on a mismatch the target keeps what it had and a warning is written.
void takeValue(FamilyParams* target, ADocument* doc, ElementId id, const ParamStorage& value, const char* missing,
               const char* mismatch) {
    ParamStorage current;
    if (target->getParam(doc, id, &current, nullptr) != Err_Success)
        A_WARN(missing);
    else if (current.getStorageType() != value.getStorageType())
        A_WARN(mismatch);
    else
        target->setParam(id, value);
}

}  // namespace

// Copies from the owner type to the family, value by value. Parameters that the type doesn't have
// keep their values in the family.
Err Family::synchronizeParamValuesUp() {
    ADocument* doc = getDocument();
    // The wrong kind of family and a missing type are warned about but count as success, so the
    // caller isn't stopped by them.
    if (!isInPlace() && !isAdHoc())
        return A_WARNED(Err_Success, "synchronizeParamValuesUp called for a family not in-place/ad-hoc");
    const FamilySymbol* type = asKindOf<FamilySymbol>(doc->getElement(getOwnerSymbolId()));
    if (!type)
        return A_WARNED(Err_Success, "No owner symbol in an in-place/ad-hoc family");
    const FamilyParams typeParams = type->getParams();
    FamilyParams* defaults = getDefaultParamsForWrite();
    // The table is tested through read access first, so an empty one isn't opened for writing.
    FamilyTypeTable* table = getFamilyTypeTable()->isEmpty() ? nullptr : getFamilyTypeTableForWrite();
    for (int i = 0; i < typeParams.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = typeParams.getNamedParam(doc, i, &value);
        // A parameter without a value in the type must not overwrite the value in the family.
        if (value.getStorageType() == StorageTypeEnum::STU_NONE)
            continue;
        takeValue(defaults, doc, id, value, "Symbol parameter not in family",
                  "Different storage types in family and symbol");
        // Only the first row is updated; any further rows keep their values.
        if (table)
            takeValue(&(*table)[0].m_params, doc, id, value, "Symbol parameter not in type",
                      "Different storage types in symbol and type");
    }
    if (shouldHaveGeomRefHandles())
        defaults->assignGeomRefHandles(typeParams);
    return Err_Success;
}

// The opposite direction works differently: the type's set is assigned from the default set as a
// whole, not parameter by parameter.
Err Family::synchronizeParamValuesDown() {
    ADocument* doc = getDocument();
    if (!isInPlace() && !isAdHoc())
        return A_WARNED(Err_Success, "synchronizeParamValuesDown called for a family not in-place/ad-hoc");
    FamilySymbol* type = asKindOf<FamilySymbol>(doc->getElement(getOwnerSymbolId()));
    // Unlike in synchronizeParamValuesUp(), a missing owner type is accepted here without a
    // warning.
    if (!type)
        return Err_Success;
    FamilyParams* typeParams = type->getParamsForWrite();
    typeParams->assign(*getDefaultParams());
    // Has to follow the assignment, which would otherwise bring the handles back from the default
    // set.
    if (!shouldHaveGeomRefHandles())
        typeParams->clearGeomRefHandles();
    FamilyHelper::onPossibleListParamChange(type, false);

    FamilyInstance* instance = asKindOf<FamilyInstance>(doc->getElement(type->getOwnerInstanceId()));
    if (!instance)
        return Err_Success;
    // The instance gets an empty set, so values it held before the synchronization don't remain
    // beside the new ones of the type.
    instance->getInstanceParamsForWrite()->assign(FamilyParams());
    FamilyHelper::onPossibleListParamChange(instance, false);
    return Err_Success;
}
