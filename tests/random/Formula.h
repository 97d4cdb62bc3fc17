// A number that follows the parameters of a random family. It can be calculated, and written as a formula.
#pragma once

#include "Ostrel/XYZ.h"

#include <array>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// The values of all parameters: lengths in feet, angles in degrees, numbers, and 0 or 1 for Yes/No. Other formulas may
// also depend on the version of the family and on the component.
struct Values {
    std::vector<double> all;
    std::array<int, 3> originPlanes{};   // the one on each axis that stays in place
    XYZ origin;                          // where they are
    XYZ first;                           // where the first planes are as a result
    XYZ wayOfFree;                       // how far free planes were moved
    std::map<std::string, XYZ> dragged;  // how far things were dragged that nothing else holds
    bool isLoaded = false;               // into a building; in the family itself, hidden forms remain visible
    bool isMirrored = false;             // the component, but not its lettering

    double operator[](int parameter) const { return all[parameter]; }
};

class Formula {
public:
    using Value = std::function<double(const Values&)>;

    Formula(double constant = 0);  // a plain number; see `feet`
    Formula(const std::string& text, Value value, std::set<int> parameters = {})
        : m_text(text), m_value(std::move(value)), m_parameters(std::move(parameters)) {}
    static Formula feet(double constant);
    static Formula degrees(double constant);
    static Formula ofParameter(int parameter, const std::string& name);

    double operator()(const Values& values) const { return m_value(values); }
    const std::string& getText() const { return m_text; }
    const std::set<int>& getParameters() const { return m_parameters; }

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
    std::set<int> m_parameters;  // that it uses
};
