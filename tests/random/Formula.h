// A number that follows the parameters of a random family. It can be calculated, and written as a formula.
#pragma once

#include <functional>
#include <string>
#include <vector>

// The values of all parameters: lengths in feet, angles in degrees, numbers, and 0 or 1 for Yes/No.
struct Values {
    std::vector<double> all;
    bool isLoaded = false;  // into a building; in the family itself, hidden forms remain visible

    double operator[](int parameter) const { return all[parameter]; }
};

class Formula {
public:
    using Value = std::function<double(const Values&)>;

    Formula(double constant = 0);  // a plain number; see `feet`
    Formula(const std::string& text, Value value) : m_text(text), m_value(std::move(value)) {}
    static Formula feet(double constant);

    double operator()(const Values& values) const { return m_value(values); }
    const std::string& getText() const { return m_text; }

    friend Formula operator+(const Formula& a, const Formula& b);
    friend Formula operator-(const Formula& a, const Formula& b);
    friend Formula operator*(const Formula& a, const Formula& b);
    friend Formula operator/(const Formula& a, const Formula& b);
    friend Formula squareRoot(const Formula& a);
    friend Formula absolute(const Formula& a);
    friend Formula roundedUp(const Formula& a);
    friend Formula cosine(const Formula& degrees);
    friend Formula arcTangent(const Formula& a);  // in degrees
    // The larger one, written as a condition.
    friend Formula larger(const Formula& a, const Formula& b);

private:
    std::string m_text;
    Value m_value;
};
