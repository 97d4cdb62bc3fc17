// The units of a document. Values are stored in feet, square feet, radians and units derived from these. The user sees
// and enters the document's display units.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class ADocument;
struct FormulaUnits;

// How values of a unit type are displayed.
class FormatOptions : public AObject {
    A_CLASS(FormatOptions)
public:
    // By default, the document's settings are used.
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

struct FormatIntent {
    bool m_forEditing = false;  // shows as many digits as needed to read back the same value
};

class AUnits : public AObject {
    A_CLASS(AUnits)
public:
    explicit AUnits(UnitSystem::Enum system = UnitSystem::Metric) : m_system(system), m_displaySystem(system) {}

    UnitSystem::Enum getUniversalUnitSystem_() const { return m_system; }
    UnitSystem::Enum getDisplayUnitSystem_() const { return m_displaySystem; }
    char getDecimalSymbol() const { return m_decimalSymbol; }

    // Selects the value for the document's unit system; the result is in feet.
    double getUniversalUnits_(double feet, double metres) const;
    // Converts a value from a display unit (DisplayUnitType) to the stored unit.
    static double getUniversalUnits(int displayUnit, double value);

    const FormatOptions& getFormatOptions(int unitType) const;
    void setFormatOptions(int unitType, const FormatOptions& options);

    // Converts values to text and back. Typed text may contain a unit; a bare number is in the document's unit. The
    // conversion is lossless up to the displayed accuracy.
    AString format(int unitType, double value, const FormatOptions& options = FormatOptions(),
                   const FormatIntent& intent = FormatIntent()) const;
    bool scan(int unitType, const AString& text, double* value) const;

    // The unit in which a unit type is displayed.
    double getDisplayFactor(int unitType) const;  // stored value per displayed unit
    const char* getDisplaySymbol(int unitType) const;

private:
    UnitSystem::Enum m_system;
    UnitSystem::Enum m_displaySystem;
    int m_decimalSymbol = '.';
    kvo::Map<int, FormatOptions> m_formatOptions;  // by unit type; others use the defaults
};

const AUnits* getAUnits(const ADocument* doc);  // never null: documents without units are metric
const AUnits* getAUnitsForFormula(const ADocument* doc);
// The dimension of a unit type, for checking formulas.
FormulaUnits getFormulaUnitsOfUnitType(int unitType);
// Reads a number with an optional unit and advances the text. The value is in stored units; the unit type is -1 for a
// bare number.
bool scanNumberWithUnit(const char** text, char decimalSymbol, double* value, int* unitType);
// The inverse: formats a number with its unit symbol so that it reads back exactly. Uses the preferred unit unless
// another one is much shorter.
AString formatNumberWithUnit(double value, int unitType, const AString& preferredSymbol, char decimalSymbol);
