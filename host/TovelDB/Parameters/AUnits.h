// The units of a document. Values are stored in feet, square feet and radians, and in units that follow from these;
// the user sees and types the document's own.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class ADocument;
struct FormulaUnits;

// How a value of one unit type is shown.
class FormatOptions : public AObject {
    A_CLASS(FormatOptions)
public:
    // The default leaves everything to the document's units.
    FormatOptions() = default;
    explicit FormatOptions(int decimals, bool showsSymbol = true) : m_decimals(decimals), m_showsSymbol(showsSymbol) {}

    bool isDefault() const { return m_decimals < 0; }
    int getDecimals() const { return m_decimals; }
    bool showsSymbol() const { return m_showsSymbol; }
    bool operator==(const FormatOptions& other) const {
        return m_decimals == other.m_decimals && m_showsSymbol == other.m_showsSymbol;
    }
    bool operator!=(const FormatOptions& other) const { return !(*this == other); }

private:
    int m_decimals = -1;
    bool m_showsSymbol = true;
};

// What a text is for.
struct FormatIntent {
    bool m_forEditing = false;  // as many digits as the value needs, so that the text reads back as it was
};

class AUnits : public AObject {
    A_CLASS(AUnits)
public:
    explicit AUnits(UnitSystem::Enum system = UnitSystem::Metric) : m_system(system), m_displaySystem(system) {}

    UnitSystem::Enum getUniversalUnitSystem_() const { return m_system; }
    UnitSystem::Enum getDisplayUnitSystem_() const { return m_displaySystem; }
    char getDecimalSymbol() const { return m_decimalSymbol; }

    // Picks the value of the document's system; the answer is in feet.
    double getUniversalUnits_(double feet, double metres) const;
    // A value in a display unit (DisplayUnitType) as it is stored.
    static double getUniversalUnits(int displayUnit, double value);

    const FormatOptions& getFormatOptions(int unitType) const;
    void setFormatOptions(int unitType, const FormatOptions& options);

    // The shown text, and what a typed one means: a unit may always follow, a bare number has the document's unit.
    // Both are inverses within the accuracy shown.
    AString format(int unitType, double value, const FormatOptions& options = FormatOptions(),
                   const FormatIntent& intent = FormatIntent()) const;
    bool scan(int unitType, const AString& text, double* value) const;

    // The unit in which a unit type is shown.
    double getDisplayFactor(int unitType) const;  // stored over shown
    const char* getDisplaySymbol(int unitType) const;

private:
    UnitSystem::Enum m_system;
    UnitSystem::Enum m_displaySystem;
    int m_decimalSymbol = '.';
    kvo::Map<int, FormatOptions> m_formatOptions;  // by unit type; the others use the defaults
};

const AUnits* getAUnits(const ADocument* doc);  // never null: a document without units is metric
const AUnits* getAUnitsForFormula(const ADocument* doc);
// What the value of a unit type is made of, for checking formulas.
FormulaUnits getFormulaUnitsOfUnitType(int unitType);
// Reads a number at the start of a text, with the unit that may follow it, and moves on. The value is in stored units;
// the unit type is -1 for a bare number.
bool scanNumberWithUnit(const char** text, char decimalSymbol, double* value, int* unitType);
// The inverse: the number with the symbol of its unit, so that it reads back as it is. The preferred unit is taken
// unless another one says the same much shorter.
AString formatNumberWithUnit(double value, int unitType, const AString& preferredSymbol, char decimalSymbol);
