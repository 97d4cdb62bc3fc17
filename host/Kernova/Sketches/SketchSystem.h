// Linear equations between positions, taken one by one in order of importance.
// Each is reduced by the earlier ones at once: what follows from them is recognised and changes nothing, so earlier
// equations win. Chains of differences, which sketches are made of, stay cheap however long they are.
#pragma once
#include <vector>

class SketchSystem {
public:
    struct Term {
        int var;
        double coef;
    };
    enum class Outcome { Added, Redundant, Contradicting };

    int addVar();
    int size() const { return static_cast<int>(m_vars.size()); }

    // The sum of coefficient times variable equals `value`.
    Outcome add(const std::vector<Term>& terms, double value);

    // What adding would answer.
    Outcome test(const std::vector<Term>& terms, double value);

    bool isDetermined(int var);
    double getValue(int var);  // free variables count as 0

private:
    struct Form {
        std::vector<Term> terms;  // over free variables, ascending
        double constant = 0.0;
    };
    struct Var {
        bool free = true;
        int weight = 1;  // how many variables are expressed by this one
        Form form;
    };

    const Form& settle(int var);
    Form reduce(const std::vector<Term>& terms, double value);

    std::vector<Var> m_vars;
};
