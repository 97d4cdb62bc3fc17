// Writes driven values to the parameters of an element. Its parameter expressions are linear equations that are solved
// together. Where they leave freedom, parameters keep their values, with priority for those just changed from outside.
#include "Family/FamDimConstrMgr.h"
#include "Family/Family.h"
#include "Kernova/Dimensions/ParamExpr.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <cmath>

// Computes parameter values that satisfy the driving expressions of one element and writes them
// back. updateDrivenElemParams() gives each parameter a column, adds the driver equations to an
// orthonormal basis, and fills the remaining freedom with current values. Only a complete basis is
// solved and written. Driver equations that depended on earlier ones are evaluated after the
// write, and conflicts are reported. The order matters: drivers come first, then parameters
// touched in this regeneration, then the others.
#define A_SOURCE "Elem\\FamDimConstr"

namespace {

// The equations as an orthonormal basis. Value i is the product of row i and the solution.
class ParamEquations {
public:
    // Starts with no rows and one column per parameter. The number of rows in the basis and the
    // number of values must stay equal between calls.
    explicit ParamEquations(int numParams) : m_basis(0, numParams, true) {}
    bool isComplete() const { return m_basis.numRows() == m_basis.numCols(); }

    // Err_Dependent: follows from earlier equations; Err_Failure: almost dependent, and not added; Err_InvalidInput:
    // not an equation.
    Err add(const Arr<double>& row, double value) {
        if (Err result = addToBasis(row, &m_basis))
            return result == Err_Dependent ? result : Err_InvalidInput;
        Arr<double> projections;
        A_ASSERT(!matVecMult(m_basis, row, &projections) && projections.size() == m_values.size() + 1);
        // The new basis row is already present but its value is not, so there is one projection
        // more than there are values. The last projection is the part of the equation that earlier
        // rows do not cover.
        const int last = m_values.size();
        // Dividing by such a small number would magnify rounding errors. The row is removed again
        // so that basis and values keep the same length.
        if (std::fabs(projections[last]) < kVecTolerance) {
            m_basis.deleteRow(last);
            return Err_Failure;
        }
        // Removes what the earlier rows already explain. For x + y = 10, the first value is 10 /
        // 1.414 = 7.071. Adding x = 4 then leaves 4 - 0.707 * 7.071 = -1, and dividing by a last
        // projection of 0.707 gives -1.414. solve() returns x = 4 and y = 6.
        for (int i = 0; i < last; ++i)
            value -= projections[i] * m_values[i];
        m_values.append(value / projections[last]);
        return Err_Success;
    }

    // For a complete orthonormal basis the transpose is the inverse, so one multiplication gives
    // the solution. Call it only when isComplete() is true, since otherwise the equations do not
    // determine the parameters.
    Arr<double> solve() const {
        Arr<double> result;
        A_ASSERT(!vecMatMult(m_values, m_basis, &result) && result.size() == m_basis.numCols());
        return result;
    }

private:
    Matrix m_basis;
    Arr<double> m_values;
};

bool getNumber(const Element& element, ElementId paramId, double* value) {
    const Owner<ParameterValue> current = element.getParameterValue(paramId);
    if (!current || !current->isDouble())
        return A_WARNED(false, "Invalid param in param expression");
    *value = current->asDouble();
    return true;
}

// The parameters in an element's expressions, with their columns in the equations.
struct DrivenParams {
    kvo::Map<ElementId, int> columns;
    Arr<ElementId> touched, untouched;

    DrivenParams(ElemParamExprIter& expressions, ElementId element, const kvo::Set<Atom>& regenerating) {
        // Runs the iterator to its end, so adding the equations later needs a new one.
        for (; !expressions.isDone(); expressions.increment()) {
            const ParamExpr& expression = *expressions.getParamExpr();
            for (int k = 0; k < expression.getNumEntries(); ++k) {
                const ElementId param = expression.getParamId(k);
                // Only the first appearance of a parameter gets a column and a place in one of the
                // two lists. The columns are therefore numbered from 0 without gaps.
                if (columns.emplace(param, columns.size()).second)
                    (regenerating.count(Atom(AtomType::Param, element, param)) ? touched : untouched).append(param);
            }
        }
    }
    Arr<double> newRow() const { return Arr<double>(columns.size()); }
};

struct DependentExpr {
    ParamExpr* expression;
    double driverValue;
};

// Adds the equations from the drivers. Dependent ones are returned, to be checked later. False if nothing can be
// solved.
bool addExpressions(ElemParamExprIter& expressions, const DrivenParams& params, ParamEquations* equations,
                    Arr<DependentExpr>* dependent) {
    for (; !expressions.isDone(); expressions.increment()) {
        ParamExpr* expression = expressions.getParamExpr();
        const double driverValue = expressions.evalDriver();
        Arr<double> row = params.newRow();
        for (int k = 0; k < expression->getNumEntries(); ++k) {
            // Terms with a negligible coefficient are dropped with a warning. If a parameter
            // occurs twice, its coefficients are summed, so 1 and 2 become 3 in one column.
            if (std::fabs(expression->getCoef(k)) < kVecTolerance)
                A_WARN("0 coefficient in driven param expression");
            else
                row[params.columns.at(expression->getParamId(k))] += expression->getCoef(k);
        }
        const Err result = equations->add(row, driverValue);
        // A dependent equation adds nothing to the solution but may contradict it, so it is kept
        // with its driver value. An almost dependent one stops the whole update, while other
        // errors only lose that equation.
        if (result == Err_Dependent) {
            dependent->append({expression, driverValue});
        } else if (result == Err_Failure) {
            A_WARN("Degenerate basis");
            return false;
        } else if (result) {
            A_WARN("addToBasis failed");
        }
    }
    return true;
}

// Undetermined parameters keep their values. Those changed just now take precedence.
void addCurrentValues(const Element& element, const DrivenParams& params, ParamEquations* equations) {
    // Each parameter is proposed as an equation of its own, such as x = 4. Given x + y = 10 with x
    // touched at 4 and y at 3, x is accepted and completes the basis. The 3 is not used, and y
    // becomes 6.
    for (const Arr<ElementId>* list : {&params.touched, &params.untouched}) {
        for (ElementId param : *list) {
            double value = 0.0;
            if (equations->isComplete())
                return;
            if (!getNumber(element, param, &value))
                continue;
            Arr<double> row = params.newRow();
            row[params.columns.at(param)] = 1.0;
            const Err result = equations->add(row, value);
            // Err_Dependent is expected here: the parameter is already determined by earlier
            // equations, so its current value has no say.
            if (result && result != Err_Dependent)
                A_WARN(result == Err_Failure ? "Degenerate basis" : "addToBasis failed");
        }
    }
}

// True if a value has changed.
bool writeSolution(Element* element, const DrivenParams& params, const Arr<double>& values) {
    bool isChanged = false;
    for (const auto& [param, column] : params.columns) {
        double current = 0.0;
        // Values within the tolerance are not written, so a repeated update with the same drivers
        // does not report a change.
        if (!getNumber(*element, param, &current) || std::fabs(current - values[column]) <= kVecTolerance)
            continue;
        const DoubleParameterValue value(values[column]);
        // A refused value posts a failure for the element, and the loop goes on with the remaining
        // parameters.
        if (element->setParameterValue(param, &value) == Err_Success)
            isChanged = true;
        else  // for instance, a form would have no height
            element->getDocument()->postFailure(
                new FailureMessage(KernovaFailures::CannotMakeForm, kvo::Set<ElementId>{element->getId()}));
    }
    return isChanged;
}

}  // namespace

Err Family::updateDrivenElemParams(ElementId id, const kvo::Set<Atom>& regenerating, bool* changed) const {
    // Set first, so that the early returns also leave a defined result. The return value is
    // Err_Success on each path, and callers learn of a change only through this flag.
    if (changed)
        *changed = false;
    if (!areDrivenDimsEnabled() || isElemDrivingParametersSuspended(id) ||
        !m_oFamDimConstrMgr->areElemParamsDriven(id, nullptr, nullptr, nullptr))
        return Err_Success;
    Element* element = getDocument()->getElement(id);
    if (!element)
        return A_WARNED(Err_Success, "No element in updateDrivenElemParams");
    const auto newIter = [&] { return Owner<ElemParamExprIter>(m_oFamDimConstrMgr->newElemParamExprIter(id)); };
    const DrivenParams params(*newIter(), id, regenerating);
    ParamEquations equations(params.columns.size());
    Arr<DependentExpr> dependent;
    // Kept in a local variable until the end, because the dependent list holds pointers to
    // expressions obtained from this iterator.
    const Owner<ElemParamExprIter> expressions = newIter();
    if (!addExpressions(*expressions, params, &equations, &dependent))
        return Err_Success;
    addCurrentValues(*element, params, &equations);
    // Can happen if a current value could not be read or an equation was rejected. Nothing is
    // written then.
    if (!equations.isComplete())
        return A_WARNED(Err_Success, "Bad matrix of param expressions");
    const bool isChanged = writeSolution(element, params, equations.solve());
    if (changed)
        *changed = isChanged;

    // Runs after the write so that the expressions see the new values. If two drivers ask for x =
    // 4 and x = 5, the second is dependent, evaluates to 4 and is reported against 5.
    for (const DependentExpr& each : dependent) {
        const double value = each.expression->evaluate(getDocument());
        if (std::fabs(value - each.driverValue) > kVecTolerance && !isElemDrivingParametersSuspended(id))
            m_oFamDimConstrMgr->reportOverconstrainedParamExpr(id, each.expression, value, each.driverValue);
    }
    return Err_Success;
}
