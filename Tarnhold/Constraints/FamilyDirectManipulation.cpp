// Changed elements propose values for the parameters that label or bind them. If they propose different values, the
// largest wins, except that the dimension edited by the user takes precedence. The family is then regenerated with the
// new values, while the edited elements stay in place.
#define A_SOURCE "Elem\\FamilyDirectManipulation"
#include "Constraints/FamilyDirectManipulation.h"

#include "Family/Family.h"
#include "Family/FamilyMembers.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

A_CLASS_DEF(RemoveExpression, FailureResolution, A_KIND_ONLY)

namespace DebugModes {
// With this mode on, applyParams gets an empty list of fixed curves and nothing is joined
// beforehand.
static DebugMode DontFixRefsInDirectManipulation("DontFixRefsInDirectManipulation", 5,
                                                 "Don't fix references in direct manipulation family regeneration");
static DebugMode UseSetFailingElements("UseSetFailingElements", 5, "A temporal debug mode for reproducing bug.");
}  // namespace DebugModes

// postFormulaFailure attaches a RemoveExpression under the Custom type, so the resolution type and
// class given here have to match it.
static const RegisterFailureDefinition kFormulaInTheWay =
    defineFailure(FamilyFailures::FormulaBasedParameterCannotBeChanged, FailureSeverity::Error,
                  {"String_Family_BackSolveFailed", 6302})
        .addExtraString({"IDS_TEXT", 10293})
        .addExtraString({"String_Tovel_Formula", 7983})
        .addResolutionType(FailureResolutionType::Custom, {"String_Family_DeleteFormula", 6321},
                           &RemoveExpression::s_GetARunTimeClass);

namespace {

// Settles on one value per parameter and writes the results to the family. The calls go in the
// order collect, applyOverrides, isEmpty, write. Overrides have to follow the last proposal
// because they replace whatever was agreed on. Writing changes the stored parameters but not the
// family's content, which the caller regenerates afterwards.
class ParameterProposals {
public:
    ParameterProposals(ADocument* doc, Family* family) : m_doc(doc), m_family(family) {}

    // Chooses the source of the values by the kind of element. Dimensions are tested first, so
    // their labels are read segment by segment and not as bound properties. An error ends the
    // collection before anything has been written to the family.
    Err collect(const kvo::Set<ElementId>& changed);
    void applyOverrides();
    bool isEmpty() const { return m_values.empty(); }
    Err write();

private:
    // How a later proposal is compared with an earlier one.
    enum Rule { DimensionRule, ElementIdRule, NumericRule };

    Err collectFromDimension(const Dimension* dimension);
    void collectFromSurfaceType(const Element* surface, ElementId paramId);
    void collectFromProperties(const Element* element);
    void proposeChanged(const Element* element, ElementId paramId, const ParamStorage& value, Rule rule);
    void propose(ElementId elementId, ElementId paramId, const ParamStorage& value, Rule rule);
    static bool isPreferred(const ParamStorage& value, const ParamStorage& to, Rule rule);
    void warnOfConflicts() const;
    void postFormulaFailure(ElementId paramId) const;

    ADocument* m_doc;
    Family* m_family;
    // The leading value of each parameter so far.
    kvo::Map<ElementId, ParamStorage> m_values;
    // The elements that proposed a value, including those whose value lost. A formula failure
    // shows them, and its resolution touches them again.
    kvo::Map<ElementId, kvo::Set<ElementId>> m_drivers;
    kvo::Set<ElementId> m_conflicts;
    Arr<std::pair<ElementId, ParamStorage>> m_overrides;  // from dimensions edited by the user
};

// ---- Proposals of changed elements --------------------------------------------------------------------------------

Err ParameterProposals::collect(const kvo::Set<ElementId>& changed) {
    for (ElementId id : changed) {
        const Element* element = m_doc->getElement(id);
        // A changed id may belong to a deleted element or to another family, and neither has a say
        // in this family's parameters.
        if (!element || element->getFamilyId() != m_family->getId() || m_family->isElemDrivingParametersSuspended(id))
            continue;
        ElementId typeParamId;
        if (const auto* dimension = asKindOf<Dimension>(element)) {
            if (const Err err = collectFromDimension(dimension))
                return err;
        } else if (element->getCategoryId() == OST_DividedSurface && PEP::isBoundSymbol(element, &typeParamId)) {
            collectFromSurfaceType(element, typeParamId);
        } else if (PEP::isBoundAny(element)) {
            collectFromProperties(element);
        }
    }
    return Err_Success;
}

Err ParameterProposals::collectFromDimension(const Dimension* dimension) {
    ElementEvaluator evaluator(dimension);
    const bool isHeld = m_doc->getRegenStepRepository()->getManipulatedIds().count(dimension->getId()) > 0;
    for (int segment = 0; segment < dimension->getNumSegs(evaluator); ++segment) {
        const ElementId paramId = dimension->getSegParamId(evaluator, segment);
        // A locked segment is given no definition, so it is passed over in the same way as a
        // segment whose parameter has none.
        const ParamDef* definition = dimension->isSegLocked(evaluator, segment) ? nullptr : getParamDef(m_doc, paramId);
        if (!definition)
            continue;
        if (definition->getStorageType() != StorageTypeEnum::STU_DOUBLE)
            return A_WARNED(Err_Failure, "A dimension can only be bound to STU_DOUBLE");
        const ParamStorage value(dimension->getSegValue(evaluator, segment));
        ParamStorage current;
        if (m_family->getDefaultParams()->getParam(m_doc, paramId, &current)) {
            A_WARN("getParam failed");
            continue;
        }
        // An unchanged value isn't proposed, or it could beat a real change. If the parameter is
        // 3.0, one dimension still shows 3.0 and another shows 2.0, the result is 2.0 although 3.0
        // is larger.
        if (!(value == current))
            propose(dimension->getId(), paramId, value, DimensionRule);
        // This is recorded even if the value is unchanged. If the held dimension still shows 3.0
        // and another element proposes 4.0, the parameter stays at 3.0.
        if (isHeld)
            m_overrides.push_back({paramId, value});
    }
    return Err_Success;
}

// The type of the surface is itself the proposed value, so it competes by the rule for ids.
void ParameterProposals::collectFromSurfaceType(const Element* surface, ElementId paramId) {
    proposeChanged(surface, paramId, ParamStorage(surface->getTypeId()), ElementIdRule);
}

// A value set on a nested part is only applied by the regeneration, so the requested value is used.
static Err getRequestedValue(const Element* element, ElementId propId, ParamStorage* value) {
    const auto* part = asKindOf<const FamilyInstance>(element);
    // Without a requested value for this property, the present value of the element is used.
    const bool isAsked = part && part->getInputInstanceParams().getParam_(propId, value) == Err_Success;
    return isAsked ? Err_Success : getParamValue(element, propId, value);
}

void ParameterProposals::collectFromProperties(const Element* element) {
    for (ElementId propId : PEP::listParametrizedPropIds(element)) {
        ElementId paramId;
        // A property whose driving parameter can't be found is left out with a warning, and the
        // element's other properties still count.
        if (!PEP::isBoundProp(element, propId, &paramId) || !paramId.isValid()) {
            A_WARN(AString::format("Parameter(%d) is reported driven, but can't find who drives it", propId.getInt()));
            continue;
        }
        ParamStorage value;
        if (getRequestedValue(element, propId, &value))
            A_WARN("getParamValue failed");
        else
            proposeChanged(element, paramId, value, NumericRule);
    }
}

// Drops a value that equals the family's current one or has another storage type. For a locked
// parameter the current value is proposed instead. The parameter then keeps its value, but the set
// of proposals isn't empty, so the family is still regenerated and the edited element can be
// brought back in line.
void ParameterProposals::proposeChanged(const Element* element, ElementId paramId, const ParamStorage& value,
                                        Rule rule) {
    ParamStorage current;
    if (m_family->getDefaultParams()->getParam(m_doc, paramId, &current))
        A_WARN("getParam failed");
    else if (current.getStorageType() != value.getStorageType())
        A_WARN("Different storage types");
    else if (!(current == value))
        propose(element->getId(), paramId, m_family->isParamLockedForDirectManipulation(paramId) ? current : value,
                rule);
}

// The first proposal is taken as it is, and a later one replaces it only if isPreferred says so.
// The element is recorded as a driver either way.
void ParameterProposals::propose(ElementId elementId, ElementId paramId, const ParamStorage& value, Rule rule) {
    const auto found = m_values.find(paramId);
    if (found == m_values.end()) {
        m_values[paramId] = value;
    } else {
        m_conflicts.insert(paramId);
        if (isPreferred(value, found->second, rule))
            found->second = value;
    }
    m_drivers[paramId].insert(elementId);
}

// Decides whether a later proposal beats the leading one. Numbers go by size. Ids have no
// meaningful size, so a later id that differs replaces the earlier one. For other types the
// earlier value stays and a warning is given.
bool ParameterProposals::isPreferred(const ParamStorage& value, const ParamStorage& to, Rule rule) {
    // DimensionRule can do without this test: its values are doubles, and the tolerance below
    // turns down equal ones.
    if (rule != DimensionRule && value == to)
        return false;
    const StorageTypeEnum::Enum type = value.getStorageType();
    if (rule == ElementIdRule) {
        if (type != StorageTypeEnum::STU_ELEMENTID)
            A_WARN("Comparing Storage type that is not STU_ELEMENTID");
        return type == StorageTypeEnum::STU_ELEMENTID;
    }
    // The later value has to be larger by more than the tolerance: 2.0 followed by 2.5 gives 2.5,
    // and 2.5 followed by 2.0 keeps 2.5.
    if (type == StorageTypeEnum::STU_DOUBLE)
        return value.getDbl() > to.getDbl() + kVecTolerance;
    if (type == StorageTypeEnum::STU_INT)
        return value.getInt() > to.getInt();
    A_WARN("Comparing Storage type that is not STU_INT or STU_DOUBLE");
    return false;
}

// An override replaces the leading value without being compared with it. If two held dimensions
// set the same parameter, the one collected later stays.
void ParameterProposals::applyOverrides() {
    for (const auto& [paramId, value] : m_overrides)
        m_values[paramId] = value;
    warnOfConflicts();
}

void ParameterProposals::warnOfConflicts() const {
    if (m_conflicts.empty())
        return;
    AString text("Conflict parameters:");
    for (ElementId id : m_conflicts)
        text += AString::format("%d ", id.getInt());
    A_WARN_SEVERITY(5, text);
}

// ---- Updating the family ------------------------------------------------------------------------------------------

Err ParameterProposals::write() {
    FamilyParams* params = m_family->getDefaultParamsForWrite();
    if (!params)
        return A_WARNED(Err_Failure, "getDefaultParamsForWrite returned NULL");
    // Formulas are recalculated after each value, so derived values are up to date before the next
    // parameter is set. A formula that fails is posted as an error, and the remaining values are
    // still written.
    for (const auto& [paramId, value] : m_values) {
        params->setParam(paramId, value);
        if (params->updateParamsForFormulas(m_doc, paramId, m_family->getId(), nullptr))
            postFormulaFailure(paramId);
    }
    // The other rows are other types.
    FamilyTypeTable* types = m_family->getFamilyTypeTableForWrite();
    // The row of the current type has to agree with the default parameters, which are the ones
    // being applied. A negative index means that there is no such row.
    if (types->getIndex() >= 0)
        (*types)[types->getIndex()].m_params.assign(*params);
    return Err_Success;
}

// Returns an empty text if the parameter has no formula or if the conversion fails; a partly
// written text is dropped.
AString getFormulaText(const ADocument* doc, const FamilyParams& params, ElementId paramId) {
    AString text;
    const Expression* formula = params.getExpression(paramId);
    if (formula && !FamilyFormulaToStringHelper(doc, params).toString(*formula, *getAUnits(doc), &text)) {
        A_WARN("Can't convert formula to string");
        text = AString();
    }
    return text;
}

void ParameterProposals::postFormulaFailure(ElementId paramId) const {
    // The numeric id stands in for the name if the parameter has no definition, so the failure can
    // be posted in any case.
    AString name = AString::format("%d", paramId.getInt());
    if (const ParamDef* definition = getParamDef(m_doc, paramId))
        name = definition->getName();
    else
        A_WARN(AString::format("Parameter %d doesn't have a name", paramId.getInt()));

    // A parameter that was set only by an override has no entry here, since overrides bypass
    // propose. This happens if the held dimension still shows the current value.
    const auto found = m_drivers.find(paramId);
    const kvo::Set<ElementId> drivers = found == m_drivers.end() ? kvo::Set<ElementId>() : found->second;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::FormulaBasedParameterCannotBeChanged));
    message->setMessageStrings(name, getFormulaText(m_doc, *m_family->getDefaultParams(), paramId));
    if (DebugModes::UseSetFailingElements)
        message->setFailingElements(drivers);
    else
        message->setAdditionalElements(drivers);
    message->addResolution(FailureResolutionType::Custom, new RemoveExpression(m_family->getId(), paramId, drivers));
    m_doc->postError(std::move(message));
}

// Keeps edited references in place while the family is regenerated, and preserves their intersections.
Err holdManipulatedRefs(ADocument* doc, OwnerArr<const CurveSegInPlaneRef>* fixedCurves) {
    kvo::Set<ElementId> ids;
    for (const AObject* object : doc->getRegenStepRepository()->getManipulatedRefs()) {
        const auto* ref = asKindOf<CurveSegInPlaneRef>(object);
        if (!ref)
            continue;
        // A reference without a valid element is still held in place below, but there is nothing
        // to join for it.
        if (ref->getElementId().isValid())
            ids.insert(ref->getElementId());
        // The list owns copies, so it doesn't depend on how long the repository keeps its
        // references.
        fixedCurves->append(Owner<const CurveSegInPlaneRef>(new CurveSegInPlaneRef(*ref)));
    }
    // Without elements there is nothing to join, which counts as success. An error from autoJoin
    // is passed on and stops the update before the regeneration.
    return ids.empty() ? Err_Success : autoJoin(doc, false, Arr<ElementId>(ids.begin(), ids.end()), true);
}

}  // namespace

Err Family::updateFamilyForDirectManipulation(ADocument* doc, const kvo::Set<ElementId>& changed) {
    if (!doc)
        return A_WARNED(Err_Failure, "Invalid pADoc");
    // An error while collecting leaves the family unchanged, because nothing is written until the
    // proposals and overrides are settled.
    ParameterProposals proposals(doc, this);
    if (const Err err = proposals.collect(changed))
        return err;
    proposals.applyOverrides();
    // Without any proposal, neither the parameters nor the content need work, so the costly
    // regeneration is left out.
    if (proposals.isEmpty())
        return Err_Success;
    if (const Err err = proposals.write())
        return err;
    // Declared outside the condition because applyParams gets a pointer to it in both cases.
    OwnerArr<const CurveSegInPlaneRef> fixedCurves;
    if (!DebugModes::DontFixRefsInDirectManipulation)
        if (const Err err = holdManipulatedRefs(doc, &fixedCurves))
            return err;
    return applyParams(doc, getId(), *getDefaultParams(), nullptr, &fixedCurves);
}

// ---- Detecting changes --------------------------------------------------------------------------------------------

namespace {

// A new binding doesn't change the value: the element still has to take the parameter's value.
bool wasBoundBefore(const Element* now, const Element* before) {
    // A null on either side means that the element was created or deleted, which isn't an edit of
    // a bound value. The lists of bound properties have to match too: if a second property has
    // been bound since, the element waits for that parameter's value.
    return now && before && PEP::isBoundAny(now) && PEP::isBoundAny(before) &&
           PEP::listParametrizedPropIds(now) == PEP::listParametrizedPropIds(before);
}

// Whether an unlocked labelled segment now measures something else. If so, the dimension takes the measured value.
bool takeMeasuredValues(Dimension* dimension, const Family& family) {
    ElementEvaluator evaluator(dimension);
    bool hasChanged = false;
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
        const ElementId label = dimension->getSegParamId(evaluator, seg);
        double measured = 0.0;
        // measureSeg returns an error code. It has to be called before the comparison, which reads
        // the measured value.
        if (!label.isValid() || dimension->isSegLocked(evaluator, seg) || family.isReportingParam(label) ||
            dimension->measureSeg(seg, &measured) || almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            continue;
        // collectFromDimension reads the stored segment value, so the measured one has to be
        // written before the family collects its proposals.
        dimension->writeMeasuredValue(seg, measured);
        hasChanged = true;
    }
    return hasChanged;
}

// Parameter values that were changed directly take precedence: the content hasn't been updated for them yet.
void followManipulation(ADocument* doc) {
    Family* family = getOwnerFamily(doc);
    // If a width was set from 2.0 to 3.0 while the content is still drawn at 2.0, measuring now
    // would bring back the 2.0.
    if (!allowDirectManipulationOfFamilyParamsForFamily(family) || doc->isLoading() || family->isContentOutdated())
        return;
    kvo::Set<ElementId> altered;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (wasBoundBefore(doc->getElement(id), before))
            altered.insert(id);
    // Every dimension of the family is measured, since moved geometry can change what a dimension
    // measures without changing the dimension itself.
    forEachMemberOfKind(
        *family, [](const Element* element) { return asKindOf<Dimension>(element) != nullptr; },
        [&](Element* element) {
            // The cast relies on the filter above, which lets only dimensions through.
            if (takeMeasuredValues(static_cast<Dimension*>(element), *family))
                altered.insert(element->getId());
        });
    // Both kinds of altered elements go into a single update, so that their proposals for the same
    // parameter are weighed against each other.
    if (!altered.empty())
        family->updateFamilyForDirectManipulation(doc, altered);
}
const RegisterCommitCheck kFollowManipulation(followManipulation);

}  // namespace

// ---- Formulas that prevent a change -------------------------------------------------------------------------------

Err FamilyDirectManipulation::setExpression(Family* family, ElementId paramId, const Expression* expression) {
    FamilyTypeTable* types = DLLAccess_Ferrox::getInstance().getTypeTable(family);
    // A family without such a table keeps the formula itself.
    if (!types)
        return family->setExpression(paramId, expression);
    for (int row = 0; row < types->size(); ++row)
        (*types)[row].m_params.setExpression(paramId, expression);
    return Err_Success;
}

// Ids are stored instead of pointers, so the family is looked up again on each use and may have
// been deleted in the meantime.
RemoveExpression::RemoveExpression(ElementId familyId, ElementId paramId, const kvo::Set<ElementId>& drivers)
    : FailureResolution(FailureCallbackType::RemoveExpression),
      m_familyId(familyId),
      m_paramIds{paramId},
      m_drivers(drivers) {}

Err RemoveExpression::execute(const ControlledDocAccess& doc) {
    auto* family = doc->getElementAs<Family>(m_familyId);
    if (!family)
        return Err_Success;
    // The formulas have to go before the drivers are touched. Otherwise the drivers would propose
    // their values again with the same formulas in the way.
    for (ElementId paramId : m_paramIds)
        FamilyDirectManipulation::setExpression(family, paramId, nullptr);
    for (ElementId id : m_drivers)
        doc->markAtomTouched(AtomType::Finish, id);
    return Err_Success;
}

// The resolution is needed as long as one of its parameters has a formula in the family's default
// parameters, and not once the document or the family is gone.
bool RemoveExpression::isCallbackStillNecessary(const ADocument* doc) const {
    const FamilyBase* family = doc ? doc->getElementAs<FamilyBase>(m_familyId) : nullptr;
    for (ElementId paramId : m_paramIds)
        if (family && family->getDefaultParams()->getExpression(paramId))
            return true;
    return false;
}
