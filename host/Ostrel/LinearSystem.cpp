/*
 * Keeps each variable either free or expressed by a form over other variables. A new equation is
 * reduced to free variables; if any remain, one is eliminated and stores the rest as its form.
 * Forms may go out of date when their variables are eliminated later, and settle updates them when
 * they are next needed.
 */
#include "Ostrel/LinearSystem.h"

#include <algorithm>
#include <cmath>

namespace {

// Adds factor * terms to the sum. Both are sorted by variable.
void addScaled(std::vector<LinearSystem::Term>& sum, const std::vector<LinearSystem::Term>& terms, double factor) {
    for (const LinearSystem::Term& term : terms) {
        // Inserting at the lower bound keeps the sum sorted. Terms that cancel are erased, because
        // callers take an empty list to mean that no free variable is left.
        auto at = std::lower_bound(sum.begin(), sum.end(), term.var,
                                   [](const LinearSystem::Term& t, int var) { return t.var < var; });
        if (at == sum.end() || at->var != term.var)
            sum.insert(at, {term.var, factor * term.coef});
        else if (std::abs(at->coef += factor * term.coef) < kVecTolerance)
            sum.erase(at);
    }
}
}  // namespace

int LinearSystem::addVar() {
    m_vars.emplace_back();
    return size() - 1;
}

// Expresses the variable by free ones. The result is stored, so that long chains are only followed once.
const LinearSystem::Form& LinearSystem::settle(int var) {
    Form& form = m_vars[var].form;
    const bool settled =
        std::all_of(form.terms.begin(), form.terms.end(), [this](const Term& term) { return m_vars[term.var].free; });
    if (settled)
        return form;
    Form sum;
    sum.constant = form.constant;
    for (const Term& term : form.terms) {
        if (m_vars[term.var].free) {
            addScaled(sum.terms, {{term.var, 1.0}}, term.coef);
            continue;
        }
        // This recursion ends, because a form names only variables that were free when it was
        // stored, and an eliminated variable never becomes free again.
        const Form& inner = settle(term.var);
        addScaled(sum.terms, inner.terms, term.coef);
        sum.constant += term.coef * inner.constant;
    }
    form = std::move(sum);
    return form;
}

// Moves the constants of forms to the right-hand side. If a = b - 3 is stored, c - a = 2 becomes c
// - b = -1.
LinearSystem::Form LinearSystem::reduce(const std::vector<Term>& terms, double value) {
    Form left;
    left.constant = value;
    for (const Term& term : terms) {
        if (m_vars[term.var].free) {
            addScaled(left.terms, {{term.var, 1.0}}, term.coef);
            continue;
        }
        const Form& form = settle(term.var);
        addScaled(left.terms, form.terms, term.coef);
        left.constant -= term.coef * form.constant;
    }
    return left;
}

// Changes no equation, though reduce may settle stored forms. Uses the default tolerance of add.
LinearSystem::Outcome LinearSystem::test(const std::vector<Term>& terms, double value) {
    const Form left = reduce(terms, value);
    if (!left.terms.empty())
        return Outcome::Added;
    return std::abs(left.constant) < kVecTolerance ? Outcome::Redundant : Outcome::Contradicting;
}

LinearSystem::Outcome LinearSystem::add(const std::vector<Term>& terms, double value, double tolerance) {
    Form left = reduce(terms, value);
    if (left.terms.empty())
        return std::abs(left.constant) < tolerance ? Outcome::Redundant : Outcome::Contradicting;

    double largest = 0.0;
    for (const Term& term : left.terms)
        largest = std::max(largest, std::abs(term.coef));
    // Among well-conditioned terms, eliminates the variable that others depend on least. This keeps forms shallow.
    auto pivot = left.terms.end();
    for (auto term = left.terms.begin(); term != left.terms.end(); ++term)
        if (std::abs(term->coef) > 0.1 * largest &&
            (pivot == left.terms.end() || m_vars[term->var].weight < m_vars[pivot->var].weight))
            pivot = term;

    if (pivot == left.terms.end())
        return Outcome::Contradicting;  // coordinates are out of range

    // Copied, because erasing the term invalidates the iterator.
    const Term out = *pivot;
    left.terms.erase(pivot);
    // Solves for the eliminated variable. For b - a = 3 with a as pivot, b gets 1 / -(-1) = 1 and
    // the constant becomes 3 / -1, so a = b - 3. The weight of b grows from 1 to 2, so a later
    // equation between b and a new variable eliminates the new one.
    for (Term& term : left.terms) {
        term.coef /= -out.coef;
        m_vars[term.var].weight += m_vars[out.var].weight;
    }
    left.constant /= out.coef;
    m_vars[out.var].free = false;
    m_vars[out.var].form = std::move(left);
    return Outcome::Added;
}

// A free variable has an empty form too, so it must be excluded first.
bool LinearSystem::isDetermined(int var) { return !m_vars[var].free && settle(var).terms.empty(); }

// If the form still has free variables, they count as 0, which leaves the constant.
double LinearSystem::getValue(int var) { return m_vars[var].free ? 0.0 : settle(var).constant; }
