// Engineering data of a type: thermal properties of windows, doors and panels, and the cross-section of columns and
// framing.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyThermalProperties.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Types/StructuralSection.h"

namespace {

// Passed to the EntryPoint objects below as the source name, next to the signature of the called
// method.
constexpr const char* kGenerated = "gensrc\\FamilySymbol.gen";

// Null removes them.
void writeThermalProperties(FamilySymbol& type, const FamilyThermalProperties* properties) {
    // Both exceptions below carry this identifier, so they name the setter and not this helper.
    const FunctionId here(A_SOURCE, __LINE__,
                          "void __cdecl FamilySymbol::setThermalProperties_(const class FamilyThermalProperties *)");
    if (!properties) {  // clearing the name clears the other values
        const StringParameterValue none;
        type.setParameterValue(ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, &none);
        return;
    }
    // Validity is tested before the first write, so a rejected object leaves the type as it was.
    if (!properties->isValid())
        throw ArgumentException(here, "thermalProperties", "The thermal properties are not valid for assignment.");

    // These locals own the five values. The table below refers to them, so they must be declared
    // before it and live as long as it does.
    const StringParameterValue name(properties->getAnalyticConstructionName());
    const StringParameterValue typeId(properties->getAnalyticConstructionTypeId());
    const DoubleParameterValue heat(properties->getHeatTransferCoefficient());
    const DoubleParameterValue sun(properties->getSolarHeatGainCoefficient());
    const DoubleParameterValue light(properties->getVisualLightTransmittance());
    // The name must come first: it sets the values of a known construction, which are then replaced with the given
    // ones.
    const struct {
        // The value is held by reference because strings and doubles share one column through
        // their base class; a copy would lose the derived part. The text repeats the parameter's
        // name for the error message.
        ElementId id;
        const char* text;
        const ParameterValue& value;
    } writes[] = {{ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, "ANALYTIC_CONSTRUCTION_LOOKUP_TABLE", name},
                  {ANALYTIC_CONSTRUCTION_GBXML_TYPEID, "ANALYTIC_CONSTRUCTION_GBXML_TYPEID", typeId},
                  {ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, "ANALYTICAL_HEAT_TRANSFER_COEFFICIENT", heat},
                  {ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT, "ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT", sun},
                  {ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE, "ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE", light}};
    // The loop stops at the first failure. Values written before it are not taken back here: if
    // the third write fails, the name and the type id have already been set.
    for (const auto& write : writes)
        if (type.setParameterValue(write.id, &write.value) != Err_Success)
            throw InternalException(here, AString::format("Unable to set parameter %s.", write.text));
}

}  // namespace

// ---- Thermal properties ----------------------------------------------------------------------------------------

bool FamilySymbol::hasThermalProperties() const {
    // A type without a family counts as a generic model in getCategoryId, so the answer is false
    // for it.
    const ElementId category = getCategoryId();
    return category == OST_Windows || category == OST_Doors || category == OST_CurtainWallPanels;
}

// The gbXML type id decides whether the type has usable data: it must exist, be a string and not
// be empty. The coefficients and the name aren't looked at.
bool FamilySymbol::isValidThermalProperty() const {
    const Owner<ParameterValue> typeId = getParameterValue(ANALYTIC_CONSTRUCTION_GBXML_TYPEID);
    return typeId && typeId->isString() && !typeId->asString().empty();
}

// Gives an empty owner for a type of another category or without a gbXML type id. Otherwise the
// caller owns a new object filled from the parameters; changes to it reach the type through
// setThermalProperties.
Owner<FamilyThermalProperties> FamilySymbol::getThermalProperties() const {
    if (!hasThermalProperties() || !isValidThermalProperty())
        return {};
    Owner<FamilyThermalProperties> properties(new FamilyThermalProperties);
    // The result can be used without a null test because isValidThermalProperty has just found
    // this parameter to be a string.
    properties->setAnalyticConstructionTypeId(getParameterValue(ANALYTIC_CONSTRUCTION_GBXML_TYPEID)->asString());
    // Pairs each parameter with the setter that receives it, so one loop reads all three
    // coefficients.
    const std::pair<ElementId, void (FamilyThermalProperties::*)(double)> values[] = {
        {ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, &FamilyThermalProperties::setHeatTransferCoefficient},
        {ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT, &FamilyThermalProperties::setSolarHeatGainCoefficient},
        {ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE, &FamilyThermalProperties::setVisualLightTransmittance}};
    for (const auto& [id, set] : values) {
        const Owner<ParameterValue> value = getParameterValue(id);
        // A missing coefficient, or one that isn't a double, is no error: the new object keeps its
        // initial value for it.
        if (value && value->isDouble())
            (properties.get()->*set)(value->asDouble());
    }
    const Owner<ParameterValue> name = getParameterValue(ANALYTIC_CONSTRUCTION_LOOKUP_TABLE);
    if (name && name->isString())
        properties->setAnalyticConstructionName(name->asString());
    return properties;
}

void FamilySymbol::setThermalProperties(const FamilyThermalProperties* properties) {
    static constexpr EntryPoint ep{
        kGenerated, "void __cdecl FamilySymbol::setThermalProperties(const class FamilyThermalProperties *)"};
    // The category is tested before the argument is looked at, so even removing the properties
    // with null throws for a type that isn't a window, door or panel.
    ep.check<InvalidOperationException>(__LINE__, hasThermalProperties(),
                                        "This FamilySymbol does not contain thermal properties.");
    ep.translate([&] { writeThermalProperties(*this, properties); });
}

// ---- Structural section ----------------------------------------------------------------------------------------

bool FamilySymbol::canHaveStructuralSection() const {
    // The family decides; without one the answer is false, and setStructuralSection then throws.
    const Family* family = getSymbolFamily();
    return family && family->canHaveStructuralSection();
}

Owner<StructuralSection> FamilySymbol::getStructuralSection() {
    static constexpr EntryPoint ep{
        kGenerated, "class Owner<class StructuralSection> __cdecl FamilySymbol::getStructuralSection(void)"};
    // The section is looked up under the id of the master, so a slave gets the section of its
    // master.
    Owner<AObject> section = ep.translate(
        [&] { return DLLAccess_Trussel::getInstance().getStructuralSection(getDocument(), getMasterSymbolId()); });
    // Ownership passes on only after the kind has been checked. An object of another kind stays
    // with the local owner, which destroys it on return, and the caller gets an empty owner.
    return asKindOf<StructuralSection>(section.get())
               ? Owner<StructuralSection>(static_cast<StructuralSection*>(section.release()))
               : Owner<StructuralSection>();
}

void FamilySymbol::setStructuralSection(const StructuralSection* section) {
    static constexpr EntryPoint ep{kGenerated,
                                   "void __cdecl FamilySymbol::setStructuralSection(const class StructuralSection *)"};
    // Null is refused here, unlike in setThermalProperties, where it removes the data.
    ep.notNull(__LINE__, section, "structuralSection");
    ep.check<InvalidOperationException>(__LINE__, canHaveStructuralSection(),
                                        "This FamilySymbol cannot have a structural section.");
    // Writes under the master's id, the same key that getStructuralSection reads. A change made
    // through a slave therefore also shows in its master.
    ep.translate(
        [&] { DLLAccess_Trussel::getInstance().setStructuralSection(getDocument(), getMasterSymbolId(), section); });
}
