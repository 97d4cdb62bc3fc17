// Carries requested values of instance parameters through to the instance in two stages, with the
// input parameters as the store between them. A setter puts the request into the input and touches
// its atom. The formula step then evaluates the formulas over the values of the type, the instance
// and the input, and writes the results back to the input. After that, one step per parameter
// copies its input value to the instance's own parameters; it names the formula atom as a parent
// and so runs later. Until then the two stores may differ, which `isInputWaiting` detects.
#define A_SOURCE "Elem\\FamInstParamsRegen"
#include "Parameters/FamInstValueSteps.h"

#include "Instances/FamilyInstance.h"
#include "Loading/FamilyLoadFailures.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/CircularInstParams.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "Types/FamilySymbol.h"

namespace {

constexpr int kPipeFittingWarning = 57;

// The result may be null, and both callers treat that as nothing to do.
const FamilyInstance* getInstance(const ControlledConstDocAccess& access, ElementId id) {
    return access.getDocument()->getElementAs<FamilyInstance>(id);
}

// Uses the same list as the creation of the value steps, so an instance gets a formula step
// exactly when it gets at least one value step.
bool hasInstanceParam(const FamilyParams& params) { return !params.listFamParams(false, true).empty(); }

// The members of trusses have parameters with the same names.
int getDuplicateMode(const FamilyInstance& instance) {
    return instance.getCategoryId() == OST_Truss ? enIgnoreDuplicateNamesWarning::IgnoreForTruss
                                                 : enIgnoreDuplicateNamesWarning::Warn;
}

// Changing a value needs just the id, but adding one also needs the document and the way to treat
// duplicate names, hence the two paths.
void setOrAdd(const FamilyInstance& instance, FamilyParams* params, ElementId id, const ParamStorage& value) {
    if (params->lookup(id))
        params->setParam(id, value);
    else
        params->addParam(instance.getDocument(), id, value, getDuplicateMode(instance));
}

// ---- The formulas of one instance --------------------------------------------------------------------------------

class FormulaRun {
public:
    // `m_values` starts as a copy of the type's parameters, including their formulas, so the run
    // can overwrite values without changing the type.
    FormulaRun(FamilyInstance& instance, const FamilySymbol& type)
        : m_instance(instance), m_type(type), m_doc(instance.getDocument()), m_values(type.getParams()) {}

    // The order matters. Contradictions are looked for while the input still holds the original
    // requests, because `fillInput` replaces them with the results.
    void execute(const kvo::Set<Atom>& touched) {
        collectValues();
        Err err = m_values.updateParamsForFormulas(m_doc, ElementId(), m_type.getSymbolFamilyId(), nullptr);
        // Formulas that evaluate without error can still clash with a request. That is turned into
        // a failure, so that the user gets a message instead of a silently replaced value.
        if (err == Err_Success && isAnyContradicted(touched))
            err = Err_Failure;
        // An error is reported but doesn't end the run: the values reached so far are still
        // compared and stored. While the document is loading, nothing is posted.
        if (err && !m_doc->isLoading())
            postNoResult(err);
        // If the results equal the instance's own values, the input isn't opened for writing.
        if (!isAnythingNew())
            return;
        fillInput();
        if (m_instance.getCategoryId() == OST_PipeFitting)
            updateFittingWarning();
    }

private:
    // The instance's own values override those of its type, and requested values override both.
    void collectValues() {
        // Later layers win. With 2 in the type, 3 in the instance and a request for 5, the
        // formulas see 5; without the request they see 3.
        m_values.setOrAddParams(m_doc, m_instance.getInstanceParams());
        kvo::Set<ElementId> builtIn;
        m_instance.getBuiltInInstanceParamIds(&builtIn);
        for (ElementId id : builtIn) {
            ParamStorage value;
            // `getParamValue` returns an error code, so the value is taken on zero. A built-in
            // parameter without a definition or a readable value keeps what the earlier layers
            // gave.
            if (getParamDef(m_doc, id) && !getParamValue(&m_instance, id, &value))
                setOrAdd(m_instance, &m_values, id, value);
        }
        m_values.setOrAddParams(m_doc, m_instance.getInputInstanceParams());
    }

    // Visits the parameters that are instance parameters of the type and not built-in. The result
    // tells whether a visit stopped the loop.
    template <class Visit>
    bool visitOwnParams(Visit&& visit) const {  // stops when the visit returns true
        for (int i = 0; i < m_values.getNumNamedParams(); ++i) {
            const FamilyParam& param = m_values[i];
            if (m_type.getParams().isInstanceParam(param.m_id) && !m_instance.isBuiltInInstanceParam(param.m_id) &&
                visit(param))
                return true;
        }
        return false;
    }

    // Whether a value was just requested that differs from the result of its formula.
    bool isAnyContradicted(const kvo::Set<Atom>& touched) const {
        // If a formula gives 10 and 12 was just requested, this is a contradiction. A request for
        // 10 isn't, nor is an old request whose atom wasn't touched in this regeneration.
        return visitOwnParams([&](const FamilyParam& param) {
            ParamStorage asked;
            return param.m_formula &&
                   touched.count(Atom(AtomType::InstanceParamInput, m_instance.getId(), param.m_id.getInt())) &&
                   m_instance.getInputInstanceParams().getParam_(param.m_id, &asked) == Err_Success &&
                   !(asked == param.m_value);
        });
    }

    bool isAnythingNew() const {
        return visitOwnParams([&](const FamilyParam& param) {
            ParamStorage value;
            // A parameter that the instance doesn't hold yet counts as new, whatever its value.
            return m_instance.getInstanceParams().getParam_(param.m_id, &value) || !(value == param.m_value);
        });
    }

    void fillInput() {
        FamilyParams& input = *m_instance.getInputInstanceParamsForWrite();
        // The input is rebuilt from scratch, which drops entries that no longer belong to the
        // type. The requests aren't lost by this, since `collectValues` has already merged them
        // into `m_values`.
        input.assign(FamilyParams());
        visitOwnParams([&](const FamilyParam& param) {
            if (getParamDef(m_doc, param.m_id))
                input.addParam(m_doc, param.m_id, param.m_value, getDuplicateMode(m_instance));
            else
                A_WARN("missing ParamDef");
            // Returning false keeps the loop going to the last parameter.
            return false;
        });
    }

    // A missing size table may still be loaded.
    void postNoResult(Err err) const {
        // A failed table lookup is posted as a failure with its own message; everything else,
        // contradictions included, is posted as an error that the formulas can't be solved.
        const bool lacksTable = err == Err_LookupTableFailed;
        Owner<FailureMessage> message(
            new FailureMessage(lacksTable ? FamilyLoadFailures::SizeTableMissing : FamilyFailures::CantSolve));
        message->setMessageString(m_type.getFullName());
        message->setRefsToShow(m_instance.getId());
        if (lacksTable)
            m_doc->postFailure(std::move(message));
        else
            m_doc->postError(std::move(message));
    }

    void updateFittingWarning() {
        FamilyParams& input = *m_instance.getInputInstanceParamsForWrite();
        // Evaluates the formulas on the input itself, which `fillInput` has just written, so this
        // must come after it.
        input.updateParamsForFormulas(m_doc, ElementId(), m_type.getSymbolFamilyId(), nullptr);
        ParamStorage flag;
        const Err err = input.getParam_(PIPE_FITTING_WARNING_FLAG, &flag);
        // A flag without a value is accepted as well. After any other error the warning is left as
        // it was.
        if (err == Err_Success || err == Err_NoValue)
            BasicWarning(kPipeFittingWarning, m_instance.getId()).updateWarning(m_doc, flag.getInt() != 0);
    }

    FamilyInstance& m_instance;
    const FamilySymbol& m_type;
    ADocument* m_doc;
    FamilyParams m_values;
};

// Shared by the public setters. All checks come before the first write, so a rejected value leaves
// the input and the atoms unchanged.
template <class T>
Err setInput(FamilyInstance* instance, ElementId param, const T& value) {
    if (!instance)
        return A_WARNED(Err_Failure, "Where is the FamilyInstance?");
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "Where is the FamilySymbol?");
    if (!type->getParams().isInstanceParam(param))
        return Err_NotApplicable;
    // Tested before storing, so that an excessive length is refused at once instead of failing
    // later in the formulas.
    if (isLengthTooLong(instance->getDocument(), param, ParamStorage(value)))
        return Err_InvalidInput;
    setOrAdd(*instance, instance->getInputInstanceParamsForWrite(), param, ParamStorage(value));
    // The formula step has this atom as a parent. Without the touch, the request would be stored
    // but wouldn't trigger the step, and a clash with a formula wouldn't be noticed.
    instance->markAtomTouched(AtomType::InstanceParamInput, param);
    return Err_Success;
}

}  // namespace

void createFamilyInstanceUpdateFormulasStep(const FamilyInstance* instance, Arr<RegenStep*>* steps) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (type && hasInstanceParam(type->getParams()))
        steps->append(new FamilyInstanceUpdateFormulasStep(instance->getId()));
}

// Creates one step per instance parameter, so that each value has its own atom and dependents of
// one aren't bound to the others.
void createFamilyInstanceSetParamsFromInputSteps(const FamilyInstance* instance, Arr<RegenStep*>* steps) {
    if (const FamilySymbol* type = instance->getComputedSymbol())
        for (ElementId param : type->getParams().listFamParams(false, true))
            steps->append(new FamilyInstanceSetParamsFromInputStep(instance->getId(), param));
}

// ---- The formulas ------------------------------------------------------------------------------------------------

Err FamilyInstanceUpdateFormulasStep::executeOrGetParents(const ControlledDocAccess& access, Arr<Atom>* parents) {
    auto* instance = access.getDocument()->getElementAs<FamilyInstance>(getElementId());
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return Err_Success;
    // Null `parents` is the call to execute. The check is repeated here, and its two null
    // arguments are fine because it doesn't use them.
    if (!parents) {
        if (!isAboutToDoNothing(access, nullptr, nullptr))
            FormulaRun(*instance, *type).execute(getRegeneratingAtoms());
        return Err_Success;
    }
    bool hasTypeParam = false;
    const FamilyParams& params = type->getParams();
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId param = params[i].m_id;
        if (params[i].m_isInstance) {
            // A request and the geometry behind a built-in parameter both count as sources. For
            // the length, the second call adds the ends and the curve.
            parents->append(Atom(AtomType::InstanceParamInput, instance->getId(), param.getInt()));
            instance->getAtomsDrivingBuiltInInstanceParam(param, parents);
        } else {
            parents->append(Atom(AtomType::Param, type->getId(), param.getInt()));
            hasTypeParam = true;
        }
    }
    // Choosing another type or reloading the family can change the formulas themselves, so both
    // lead to a new run.
    parents->append(Atom(AtomType::TypeInUse, instance->getId()));
    parents->append(Atom(AtomType::FamilyReload, instance->getId()));
    // Added once after the loop, and left out if all parameters of the type are instance
    // parameters.
    if (hasTypeParam)
        parents->append(Atom(AtomType::TypeParams, type->getId()));
    if (type->isASlave())  // a slave takes its master's values when it is regenerated
        parents->append(Atom(AtomType::Finish, type->getId()));
    return Err_Success;
}

bool FamilyInstanceUpdateFormulasStep::isAboutToDoNothing(const ControlledConstDocAccess& access, const kvo::Set<Atom>*,
                                                          Owner<IsAboutToDoNothingData>*) const {
    const FamilyInstance* instance = getInstance(access, getElementId());
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return true;
    // Any entry in the input is reason enough to run, even if no parameter has a formula, because
    // the values have to be merged and compared.
    if (instance->getInputInstanceParams().getNumNamedParams() > 0)
        return false;
    const FamilyParams& params = type->getParams();
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        bool isInstance = false, isDrivenByFormula = false;
        params.getNamedParam(access.getDocument(), i, nullptr, &isInstance, &isDrivenByFormula);
        // With an empty input, one instance parameter driven by a formula is enough, since its
        // result may depend on changed type values.
        if (isInstance && isDrivenByFormula)
            return false;
    }
    return true;
}

// ---- One value ---------------------------------------------------------------------------------------------------

Err FamilyInstanceSetParamsFromInputStep::executeOrGetParents(const ControlledDocAccess& access, Arr<Atom>* parents) {
    // The atom carries the parameter's id as its extra number, which is how the steps of one
    // instance differ.
    const ElementId param(getAtom().getOtherData());
    if (!parents)
        return setInstanceParamFromInput(access, getElementId(), param, false);
    // The formulas must be finished before the input is copied, and so must the check of this
    // parameter.
    parents->append(Atom(AtomType::InstanceFormulas, getElementId()));
    parents->append(Atom(AtomType::InstanceParamCheck, getElementId(), param.getInt()));
    return Err_Success;
}

bool FamilyInstanceSetParamsFromInputStep::isAboutToDoNothing(const ControlledConstDocAccess& access,
                                                              const kvo::Set<Atom>*,
                                                              Owner<IsAboutToDoNothingData>*) const {
    const ElementId param(getAtom().getOtherData());
    const FamilyInstance* instance = getInstance(access, getElementId());
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    ParamStorage asked, current;
    // A nonzero code from `getParam_` means that the input has no value for the parameter, so
    // there is nothing to copy.
    if (!type || !type->getParams().isInstanceParam(param) ||
        instance->getInputInstanceParams().getParam_(param, &asked))
        return true;
    // Work remains if the instance lacks the parameter or holds another value. With 5 in both
    // stores the step can be skipped.
    return !instance->getInstanceParams().getParam_(param, &current) && current == asked;
}

Err setInstanceParamFromInput(const ControlledDocAccess& access, ElementId instanceId, ElementId param,
                              bool recompute) {
    auto* instance = access.getDocument()->getElementAs<FamilyInstance>(instanceId);
    if (!instance)
        return A_WARNED(Err_Failure, "Where is the FamilyInstance?");
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "Where is the FamilySymbol?");
    ParamStorage asked, current;
    // A parameter with circular references keeps its current value, and this is reported as
    // success, not as an error.
    if (!type->getParams().isInstanceParam(param) || instParamHasCircularRefs(instance, param, recompute) ||
        instance->getInputInstanceParams().getParam_(param, &asked))
        return Err_Success;
    // The instance is opened for writing only if the value is missing or differs, so equal values
    // cause no change.
    if (instance->getInstanceParams().getParam_(param, &current) || !(current == asked))
        setOrAdd(*instance, instance->getInstanceParamsForWrite(), param, asked);
    return Err_Success;
}

// Copies the input at once, without waiting for the steps. The formulas aren't run here, so the
// input is taken as it stands, but the circular references are asked for with `recompute` set.
void forceSetInstanceParamsFromInput(FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return;
    for (ElementId param : type->getParams().listFamParams(false, true))
        setInstanceParamFromInput(instance->getDocument(), instance->getId(), param, true);
}

bool isInputWaiting(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const FamilyParams& input = instance.getInputInstanceParams();
    // Without a type the loop doesn't start, and nothing is waiting.
    for (int i = 0; type && i < input.getNumNamedParams(); ++i) {
        const FamilyParam& asked = input[i];
        ParamStorage current;
        // The conditions mirror those of `setInstanceParamFromInput` and must stay in line with
        // them; otherwise this would report values that are not going to be copied. For example, 5
        // in the input and 3 in the instance is waiting, unless the parameter has circular
        // references.
        if (type->getParams().isInstanceParam(asked.m_id) &&
            (instance.getInstanceParams().getParam_(asked.m_id, &current) || !(current == asked.m_value)) &&
            !instParamHasCircularRefs(&instance, asked.m_id, false))
            return true;
    }
    return false;
}

// The overloads fix the types that can be stored. An element id is passed on as an ElementId, not
// as a plain number, so that the stored value keeps its kind.
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, int value) {
    return setInput(instance, param, value);
}
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, double value) {
    return setInput(instance, param, value);
}
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, ElementId value) {
    return setInput(instance, param, value);
}
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, const AString& value) {
    return setInput(instance, param, value);
}
