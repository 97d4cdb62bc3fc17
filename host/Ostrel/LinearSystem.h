// Solves linear equations between positions, added one at a time in order of importance. Each new equation is reduced
// by the earlier ones immediately. Dependent equations are recognised and ignored, so earlier equations win. Most
// equations are differences between two positions: their chains stay fast at any length.
#pragma once

#include "Ostrel/VecOps.h"

#include <vector>

class LinearSystem {
public:
    struct Term {
        int var;
        double coef;
    };
    enum class Outcome { Added, Redundant, Contradicting };

    int addVar();
    int size() const { return static_cast<int>(m_vars.size()); }

    // The sum of coefficient times variable equals `value`. A dependent equation is redundant if the earlier ones
    // satisfy it within the tolerance.
    Outcome add(const std::vector<Term>& terms, double value, double tolerance = kVecTolerance);

    // The outcome that `add` would have.
    Outcome test(const std::vector<Term>& terms, double value);

    bool isDetermined(int var);
    double getValue(int var);  // 0 for free variables

private:
    struct Form {
        std::vector<Term> terms;  // over free variables, in ascending order
        double constant = 0.0;
    };
    struct Var {
        bool free = true;
        int weight = 1;  // number of variables expressed by this one
        Form form;
    };

    const Form& settle(int var);
    Form reduce(const std::vector<Term>& terms, double value);

    std::vector<Var> m_vars;
};
