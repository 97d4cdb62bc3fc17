// Parameters of elements. The element's cells come first, followed by its own storage: explicitly set values and the
// parameters that its category defines. Err_NotFound means that neither has the parameter.
#define A_SOURCE "Elem\\Element"
#include "TovelDB/Document/ADocument.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/StyleSettings.h"

A_CLASS_DEF(ParamValueSetInt, AObject, A_CREATE)
A_FIELDS(ParamValueSetInt, 0, A_F(m_values))
A_CLASS_DEF(ParamValueSetDouble, AObject, A_CREATE)
A_FIELDS(ParamValueSetDouble, 0, A_F(m_values))
A_CLASS_DEF(ParamValueSetAString, AObject, A_CREATE)
A_FIELDS(ParamValueSetAString, 0, A_F(m_values))
A_CLASS_DEF(ParamValueSetElementId, AObject, A_CREATE)
A_FIELDS(ParamValueSetElementId, 0, A_F(m_values))

namespace {

template <class Set>
const Set& getSet(const Owner<Set>& owner) {
    // One empty set per type of set serves all elements without explicit values, so reading them
    // allocates nothing.
    static const Set kEmpty;
    return owner ? *owner : kEmpty;
}

// Doesn't touch the element; the accessors for writing do so before they call this.
template <class Set>
Set& getSetForWrite(Owner<Set>& owner) {
    if (!owner)
        owner = Owner<Set>(new Set);
    return *owner;
}

// A family has the same category as its components, but not their parameters.
Arr<ElementId> getCategoryParamsOf(const Element* element) {
    // Components and types of a category have different parameters, and the flag selects which of
    // them are returned.
    if (asKindOf<const FamilyBase>(element))
        return {};
    return getCategoryParams(element->getCategoryId(), asKindOf<const ElementType>(element) ? ElemOrSymbol::Symbol : 0);
}

bool isCategoryParamOf(const Element* element, ElementId paramId) {
    return getCategoryParamsOf(element).contains(paramId);
}

// Phases are kept in members of the element, not in its parameter sets, so they need their own
// branches below.
bool isPhaseParamOf(const Element* element, ElementId paramId) {
    return (paramId == PHASE_CREATED || paramId == PHASE_DEMOLISHED) && element->allowsPhases_();
}

bool isLevelOf(const Element* element, ElementId paramId) {
    return paramId == SCHEDULE_LEVEL_PARAM && element->supportAssocLevelId();
}

// Visible family elements can be hidden in individual types.
bool isVisibilityOf(const Element* element, ElementId paramId) {
    const FamilyHelper* helper =
        paramId == IS_VISIBLE_PARAM && element->isInAFamily() ? element->getFamilyHelper() : nullptr;
    // The helper has to be user-created and either have a visibility type or support the property
    // itself.
    return helper && helper->isUserCreated() &&
           (helper->getVisType() != FamElemVisType::None || helper->supportsVisibleProperty());
}

// Rejects demolition before creation.
Err setPhase(Element* element, ElementId paramId, ElementId phaseId) {
    // The element must be in a document, because the phases are looked up there.
    const ADocument* doc = element->getDocument();
    const bool isCreation = paramId == PHASE_CREATED;
    // The order is checked on the pair as it would be afterwards: the new phase together with the
    // stored other one.
    const ElementId created = isCreation ? phaseId : element->getCreatedPhaseId();
    const ElementId demolished = isCreation ? element->getDemolishedPhaseId() : phaseId;
    // An invalid id is accepted for demolition, meaning none, but not for creation. A valid id
    // must belong to a phase.
    if ((phaseId.isValid() ? !doc->getElementAs<ProjectPhase>(phaseId) : isCreation) ||
        !AllProjectPhases::isOrderCorrect(doc, created, demolished))
        return Err_InvalidInput;
    if (isCreation)
        element->setPhaseCreated_(phaseId);
    else
        element->setPhaseDemolished_(phaseId);
    return Err_Success;
}

// Element classes rely on receiving the right storage type, on levels really being levels, and on valid values for user
// parameters. They decide themselves about values without a type and about built-in parameters that no library defines.
bool isValidForWriters(const ADocument* doc, ElementId paramId, const ParamStorage& value) {
    const ParamDef* definition = getParamDef(doc, paramId);
    // Infinite and undefined numbers are refused before the exceptions below, so they don't get
    // through even without a definition.
    if (!value.isFinite())
        return false;
    if (value.getStorageType() == StorageTypeEnum::STU_NONE || !definition ||
        (paramId.getInt() < 0 && !ParamTable::get().isDefined(paramId)))
        return true;
    // Built-in parameters have negative ids. For them a matching storage type is enough, except
    // for levels; a number that is out of range for a built-in parameter therefore gets through to
    // the element class, while the same number for a user parameter is refused here.
    return value.getStorageType() == definition->getStorageType() &&
           ((paramId.getInt() < 0 && !asKindOf<const ParamDefLevel>(definition)) ||
            definition->isValidValue(doc, value));
}

// A value bound to a family parameter can't be changed directly, unless the family allows direct manipulation: then the
// parameter is updated, too.
bool isLeftToFamily(const Element* element, ElementId paramId, const ParamStorage* value = nullptr) {
    ElementId driver;
    ParamStorage current;
    const ADocument* doc = element->getDocument();
    const auto* family = doc && PEP::isBoundProp(element, paramId, &driver)
                             ? doc->getElementAs<const FamilyBase>(element->getFamilyId())
                             : nullptr;
    // getParam gives an error if the driving parameter can't be read; then nothing is left to the
    // family.
    if (!family || family->getDefaultParams()->getParam(doc, driver, &current) ||
        (allowDirectManipulationOfFamilyParamsForFamily(family) && !family->isParamLockedForDirectManipulation(driver)))
        return false;
    // Setting the value that the family already dictates isn't a change. If the driver holds 3.0,
    // asking for 3.0 continues and asking for 4.0 is refused.
    return !value || !(*value == current);
}

}  // namespace

// ---- Public access ---------------------------------------------------------------------------------------------

Owner<ParameterValue> Element::getParameterValue(ElementId paramId) const { return getParameterValueImpl(paramId); }

Err Element::setParameterValue(ElementId paramId, const ParameterValue* value) {
    // The general checks come first, so cells and overrides aren't asked about null or about
    // values of a wrong storage type.
    if (!value || !isValidForWriters(m_document, paramId, value->asStorage()))
        return Err_InvalidInput;
    Owner<FailureMessage> reason;  // only a refusal with a message stops the value here
    // A refusal without a message continues to setParameterValueImpl, which returns the error for
    // it.
    if (!isValidParameterValue(paramId, value, &reason) && reason) {
        // The message goes to the document; an element outside a document has nowhere to post it,
        // but the value is refused all the same.
        if (m_document)
            m_document->postError(std::move(reason));
        return Err_InvalidInput;
    }
    const ParamStorage asked = value->asStorage();
    // Checked last before writing, so an invalid value is reported as invalid and not as
    // forbidden.
    return isLeftToFamily(this, paramId, &asked) ? Err_Forbidden : setParameterValueImpl(paramId, value);
}

bool Element::isParameterModifiable(ElementId paramId) const {
    const ParamDef* definition = getParamDef(m_document, paramId);
    // Runs from the general to the specific: the definition, the binding to the family, then cells
    // and the element's own rules. A parameter without a definition can't be modified.
    return definition && !definition->isReadOnly() && !isLeftToFamily(this, paramId) &&
           isParameterModifiableImpl(paramId);
}

bool Element::isValidParameterValue(ElementId paramId, const ParameterValue* value,
                                    Owner<FailureMessage>* failure) const {
    // Null is caught here because the implementation reads the value without checking it.
    return value && isValidParameterValueImpl(paramId, value, failure);
}

void Element::getParameterValueAtoms(ElementId paramId, Arr<Atom>* atoms) const {
    getParameterValueAtoms_(paramId, atoms);
}

// ---- Default implementations -----------------------------------------------------------------------------------

Err Element::listParams(Arr<ElementId>* ids) const {
    const Arr<ElementId> ofCategory = getCategoryParamsOf(this);
    // Leaves the caller's ids in place and skips those already listed, since category, storage and
    // cells may name the same parameter.
    auto appendNew = [ids](const Arr<ElementId>& more) {
        for (int i = 0; i < more.size(); ++i)
            if (!ids->contains(more[i]))
                ids->append(more[i]);
    };
    // Explicit values can exist for parameters that the category doesn't define, so the four sets
    // are listed as well.
    Arr<ElementId> own;
    getIntParams().listParams(&own);
    getDoubleParams().listParams(&own);
    getAStringParams().listParams(&own);
    getElementIdParams().listParams(&own);
    appendNew(ofCategory);
    appendNew(own);
    if (allowsPhases_())
        appendNew({PHASE_CREATED, PHASE_DEMOLISHED});
    if (isVisibilityOf(this, IS_VISIBLE_PARAM))
        appendNew({IS_VISIBLE_PARAM});
    visitCells(m_cells, [&](const CellInterface& cell) {
        Arr<ElementId> ofCell;
        cell.listParams(&ofCell);
        appendNew(ofCell);
    });
    return Err_Success;
}

void Element::listAllParams(Arr<ElementId>* ids) const {
    // The qualified call runs this version even if a derived class has its own, so a derived
    // listParams isn't included here.
    Element::listParams(ids);
    if (isLevelOf(this, SCHEDULE_LEVEL_PARAM) && !ids->contains(SCHEDULE_LEVEL_PARAM))
        ids->append(SCHEDULE_LEVEL_PARAM);
    visitCells(m_cells, [&](const CellInterface& cell) {
        Arr<ElementId> ofCell;
        cell.listAllParams_(&ofCell);
        for (int j = 0; j < ofCell.size(); ++j)
            if (!ids->contains(ofCell[j]))
                ids->append(ofCell[j]);
    });
}

Err Element::listAdditionalParamsToCopy(Arr<ElementId>* ids) const {
    // The cells receive the caller's list directly, with no check for duplicates in between.
    visitCells(m_cells, [&](const CellInterface& cell) { cell.listAdditionalParamsToCopy_(ids); });
    return Err_Success;
}

bool Element::paramNeedsRegenToUpdateOtherParams(ElementId paramId) const {
    return visitCellsUntil(
        m_cells, [&](const CellInterface& cell) { return cell.paramNeedsRegenToUpdateOtherParams_(paramId); });
}

void Element::addInstParamIdsToMatch(Arr<ElementId>*) const {}
void Element::sortParams_(Arr<ElementId>*) const {}

// Includes the curve driver, which has parameters but isn't in the list of cells.
template <class Visit>
static bool visitParamCellsUntil(const Element& element, const Visit& visit) {
    // The driver is asked last, and only if no cell in the list has stopped the visit. The result
    // is true if one of them stopped it.
    const CurveDriver* driver = element.getCurveDriver();
    return visitCellsUntil(element.getCells(), visit) || (driver && visitCellUntil(*driver, visit));
}

// Asks the cells, then the members for phases and level, then the explicit values, and finally
// falls back to defaults. The first source that knows the parameter decides.
Owner<ParameterValue> Element::getParameterValueImpl(ElementId paramId) const {
    Owner<ParameterValue> ofCell;
    if (visitParamCellsUntil(*this, [&](const CellInterface& cell) {
            ofCell = cell.getParameterValue_(paramId);
            // Any result other than Err_NotFound ends the search. A cell can thus claim a
            // parameter that has no value, and the element's storage isn't consulted for it.
            return getErrFromParameterValue(ofCell) != Err_NotFound;
        }))
        return ofCell;
    if (isPhaseParamOf(this, paramId))
        return ParameterValue::create(ParamStorage(paramId == PHASE_CREATED ? m_createdPhaseId : m_demolishedPhaseId));
    if (isLevelOf(this, paramId))
        return ParameterValue::create(ParamStorage(m_assocLevelId));
    ParamStorage value;
    // Comes before the default for visibility, so that a stored 0 isn't hidden by it.
    if (getParameterStorage(paramId, &value))
        return ParameterValue::create(value);
    // Family elements are visible until a value is stored.
    if (isVisibilityOf(this, paramId))
        return ParameterValue::create(ParamStorage(1));
    // Err_NoValue means that the category defines the parameter but nothing is set; Err_NotFound
    // means that the element doesn't have it. Callers rely on the difference when they ask several
    // sources in turn.
    return Owner<ParameterValue>(
        new SpecialParameterValue(isCategoryParamOf(this, paramId) ? Err_NoValue : Err_NotFound));
}

Err Element::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    const ParamDef* definition = getParamDef(m_document, paramId);
    // Cells rely on integers being valid choices.
    if (value && value->isInteger() && definition && !definition->isValidValue(m_document, value->asStorage()))
        return Err_InvalidInput;
    Err ofCell = Err_NotFound;
    // A cell that knows the parameter decides alone: its error is returned, too, and the element's
    // own storage isn't tried after it.
    if (visitParamCellsUntil(*this, [&](CellInterface& cell) {
            ofCell = cell.setParameterValue_(paramId, value);
            return ofCell != Err_NotFound;
        }))
        return ofCell;
    // Phases go through their own check of the order and are not put into the parameter sets.
    if (isPhaseParamOf(this, paramId))
        return setPhase(this, paramId, value->asStorage().getElemId());
    ParamStorage current;
    const bool isHeld = getParameterStorage(paramId, &current);
    // A value that isn't stored yet can be added only if the category defines the parameter or it
    // is the visibility in a family. Otherwise a mistaken id would create a new entry.
    if (!isHeld && !isCategoryParamOf(this, paramId) && !isVisibilityOf(this, paramId))
        return Err_NotFound;
    const ParamStorage stored = value->asStorage();
    if (!definition)
        A_WARN(AString::format("Parameter %d has no definition and can't be changed", paramId.getInt()));
    // Covers doubles, strings and ids as well; the check at the top was limited to integers, for
    // the sake of the cells.
    if (!definition || !definition->isValidValue(m_document, stored))
        return Err_InvalidInput;
    // Setting an equal value neither touches the element nor marks an atom, so nothing is
    // regenerated for it. A default that isn't stored yet, such as visibility 1, is still written.
    if (isHeld && stored == current)
        return Err_Success;
    // Touches the element through the accessors for writing and stores the value; only then is the
    // atom marked, so whoever reacts to it reads the new value.
    setParameterStorage(paramId, stored);
    markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}

bool Element::isParameterModifiableImpl(ElementId paramId) const {
    TrueFalseMaybe ofCell = TrueFalseMaybe::Maybe;
    // The first cell with a definite answer decides, whether it is True or False; later cells
    // can't overrule it.
    if (visitParamCellsUntil(*this, [&](const CellInterface& cell) {
            ofCell = cell.isParameterModifiable_(paramId);
            return ofCell != TrueFalseMaybe::Maybe;
        }))
        return ofCell == TrueFalseMaybe::True;
    // With null for the value, getParameterStorage only tells whether the parameter is stored.
    return getParameterStorage(paramId, nullptr) || isCategoryParamOf(this, paramId) || isPhaseParamOf(this, paramId) ||
           isVisibilityOf(this, paramId);
}

bool Element::isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                        Owner<FailureMessage>* failure) const {
    TrueFalseMaybe ofCell = TrueFalseMaybe::Maybe;
    if (visitParamCellsUntil(*this, [&](const CellInterface& cell) {
            // A cell may fill in `failure`, which setParameterValue treats as a reason to stop.
            ofCell = cell.isValidParameterValue_(paramId, value, failure);
            return ofCell != TrueFalseMaybe::Maybe;
        }))
        return ofCell == TrueFalseMaybe::True;
    // Without a word from the cells the definition decides, and without a definition no value is
    // valid.
    const ParamDef* definition = getParamDef(m_document, paramId);
    return definition && definition->isValidValue(m_document, value->asStorage());
}

Err Element::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    Err ofCell = Err_NotFound;
    if (visitParamCellsUntil(*this, [&](const CellInterface& cell) {
            // A cell that knows the parameter names the atoms itself, because its value may come
            // from other data than the parameter storage.
            ofCell = cell.getParameterValueAtoms_(paramId, atoms);
            return ofCell != Err_NotFound;
        }))
        return ofCell;
    if (isLevelOf(this, paramId)) {
        // The level is a member with an atom of its own, so a Param atom wouldn't stand for its
        // changes.
        atoms->append(Atom(AtomType::AssocLevel, m_id));
        return Err_Success;
    }
    // The conditions match the ways in which the element itself can have a parameter; one that it
    // doesn't have adds no atom.
    if (!getParameterStorage(paramId, nullptr) && !isCategoryParamOf(this, paramId) && !isPhaseParamOf(this, paramId) &&
        !isVisibilityOf(this, paramId))
        return Err_NotFound;
    // The same atom that setParameterValueImpl marks after storing a value, so the two have to
    // stay in step.
    atoms->append(Atom(AtomType::Param, m_id, paramId));
    return Err_Success;
}

void Element::getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const {
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getAtomsMappedToParameters_(map); });
}

// ---- The element's own storage ---------------------------------------------------------------------------------

const ParamValueSetInt& Element::getIntParams() const { return getSet(m_intParams); }
const ParamValueSetDouble& Element::getDoubleParams() const { return getSet(m_doubleParams); }
const ParamValueSetAString& Element::getAStringParams() const { return getSet(m_stringParams); }
const ParamValueSetElementId& Element::getElementIdParams() const { return getSet(m_elementIdParams); }

ParamValueSetInt& Element::getIntParamsForWrite() {
    // Touched before the set is created or handed out, because the caller's changes to the set go
    // unnoticed afterwards.
    preTouch();
    return getSetForWrite(m_intParams);
}
ParamValueSetDouble& Element::getDoubleParamsForWrite() {
    preTouch();
    return getSetForWrite(m_doubleParams);
}
ParamValueSetAString& Element::getAStringParamsForWrite() {
    preTouch();
    return getSetForWrite(m_stringParams);
}
ParamValueSetElementId& Element::getElementIdParamsForWrite() {
    preTouch();
    return getSetForWrite(m_elementIdParams);
}

void Element::addParamInt(ElementId paramId, int value) { setParameterStorage(paramId, ParamStorage(value)); }
void Element::addParamDouble(ElementId paramId, double value) { setParameterStorage(paramId, ParamStorage(value)); }
void Element::addParamAString(ElementId paramId, const AString& value) {
    setParameterStorage(paramId, ParamStorage(value));
}
void Element::addParamElementId(ElementId paramId, ElementId value) {
    setParameterStorage(paramId, ParamStorage(value));
}

Err Element::removeParamInt(ElementId paramId) {
    // Looks before removing, so a missing value doesn't touch the element. setParameterStorage
    // depends on this: it calls these functions for sets that usually don't hold the parameter.
    return getIntParams().getParam(paramId) ? getIntParamsForWrite().removeParam(paramId) : Err_NotFound;
}
Err Element::removeParamDouble(ElementId paramId) {
    return getDoubleParams().getParam(paramId) ? getDoubleParamsForWrite().removeParam(paramId) : Err_NotFound;
}
Err Element::removeParamAString(ElementId paramId) {
    return getAStringParams().getParam(paramId) ? getAStringParamsForWrite().removeParam(paramId) : Err_NotFound;
}
Err Element::removeParamElementId(ElementId paramId) {
    return getElementIdParams().getParam(paramId) ? getElementIdParamsForWrite().removeParam(paramId) : Err_NotFound;
}

bool Element::getParameterStorage(ElementId paramId, ParamStorage* value) const {
    // Shared by the four sets; copies the value if one is wanted and reports whether it was found.
    auto take = [value](const auto* found) {
        if (found && value)
            *value = ParamStorage(*found);
        return found != nullptr;
    };
    // Stops at the first set that has the parameter. The order doesn't matter as long as a
    // parameter is in one set only, which setParameterStorage sees to.
    return take(getIntParams().getParam(paramId)) || take(getDoubleParams().getParam(paramId)) ||
           take(getAStringParams().getParam(paramId)) || take(getElementIdParams().getParam(paramId));
}

// Stores a value without checking it and without marking an atom; callers that need this do it
// themselves.
void Element::setParameterStorage(ElementId paramId, const ParamStorage& value) {
    const StorageTypeEnum::Enum type = value.getStorageType();
    // The parameter may have been stored with another type. If it holds the integer 3 and now gets
    // 2.5, the integer has to go, or getParameterStorage would still find 3 first.
    if (type != StorageTypeEnum::STU_INT)
        removeParamInt(paramId);
    if (type != StorageTypeEnum::STU_DOUBLE)
        removeParamDouble(paramId);
    if (type != StorageTypeEnum::STU_STRING)
        removeParamAString(paramId);
    if (type != StorageTypeEnum::STU_ELEMENTID)
        removeParamElementId(paramId);
    switch (type) {
        case StorageTypeEnum::STU_INT:
            getIntParamsForWrite().addParam(paramId, value.getInt());
            break;
        case StorageTypeEnum::STU_DOUBLE:
            getDoubleParamsForWrite().addParam(paramId, value.getDbl());
            break;
        case StorageTypeEnum::STU_STRING:
            getAStringParamsForWrite().addParam(paramId, value.getStr());
            break;
        case StorageTypeEnum::STU_ELEMENTID:
            getElementIdParamsForWrite().addParam(paramId, value.getElemId());
            break;
        // A value without a type has been removed from all four sets above and is added to none,
        // so this clears the parameter.
        default:
            break;
    }
}

// ---- Access by ParamStorage ------------------------------------------------------------------------------------

Err getParamValue(const Element* element, ElementId paramId, ParamStorage* value) {
    if (!element)
        return Err_InvalidInput;
    const Owner<ParameterValue> found = element->getParameterValue(paramId);
    const Err err = getErrFromParameterValue(found);
    // On an error `value` keeps what the caller put there, so a default can be set beforehand.
    if (err == Err_Success)
        *value = found->asStorage();
    return err;
}

Err getParamValue(const Element* element, const ParamDef* definition, ParamStorage* value) {
    return definition ? getParamValue(element, definition->getParamId(), value) : Err_InvalidInput;
}

Err setParamValue(Element* element, ElementId paramId, const ParamStorage& value) {
    // setParameterValue leaves values without a type to the element classes, but here they are
    // refused, so this function can't be used to clear a parameter.
    if (!element || value.getStorageType() == StorageTypeEnum::STU_NONE)
        return Err_InvalidInput;
    // The new value is a temporary that is deleted once the call has returned, so a receiver must
    // copy what it wants to keep.
    return element->setParameterValue(paramId, ParameterValue::create(value).get());
}

Err setParamValue(Element* element, const ParamDef* definition, const ParamStorage& value) {
    return definition ? setParamValue(element, definition->getParamId(), value) : Err_InvalidInput;
}

void addParamValue(Element* element, ElementId paramId, const ParamStorage& value) {
    // Goes straight to the storage, past validation, cells, phases and the binding to a family. No
    // parameter atom is marked either.
    if (element)
        element->setParameterStorage(paramId, value);
}
