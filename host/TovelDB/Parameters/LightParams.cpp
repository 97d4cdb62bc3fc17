/*
 * Supplies the default values of the light parameters and keeps flux, intensity, illuminance and
 * efficacy consistent with each other. After a change, recalcLumarinParams chooses the value to
 * start from, and recalcFrom converts it to flux and derives the rest from that. kLightParams is
 * behind the defaults, the indices and the set of ids, and reads of missing parameters fall back
 * on it. The kind of light source arrives as bits, with the shape in the lowest two and the spread
 * in the next two. Preset colors and the copying of classification parameters between families are
 * independent of this.
 */
#include "TovelDB/Parameters/LightParams.h"

#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewEnumerations.h"

#include <algorithm>
#include <cmath>

namespace {

// The value entered by the user; the others are computed from it.
enum InputMethod : int { Wattage = 0, Intensity = 1, Flux = 2, Illuminance = 3 };

enum Spread : int { Spherical = 0, Hemispherical = 1, Spot = 2, PhotometricWeb = 3 };
// For the bits 1001 (9) the shift leaves 10, which is Spot; the lower 01 is the shape, Line.
Spread getSpread(int lightSourceBits) { return static_cast<Spread>((lightSourceBits >> 2) & 3); }

// m_default holds integers too; they are cast back when m_isInteger is set.
struct LightParam {
    ElementId m_id;
    bool m_isInteger;
    double m_default;
};

constexpr double kPi = 3.14159265358979323846;

// The defaults agree with each other: 100 W at 13.8 lm/W give 1380 lm, and spread over the full
// sphere that is about 109.8 cd. The distance is 1 m in feet, so the illuminance has the same
// number. The position of a row is the index that isLumarinLightParam returns, so reordering rows
// changes the indices.
constexpr LightParam kLightParams[] = {
    {QRZ_LIGHT_INITIAL_INTENSITY, true, 0},
    {QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD, true, Flux},
    {QRZ_LIGHT_WATTAGE, false, 100.0},
    {QRZ_LIGHT_EFFICACY, false, 13.8},
    {QRZ_LIGHT_LIMUNOUS_INTENSITY, false, 1380.0 / (4.0 * kPi)},
    {QRZ_LIGHT_LIMUNOUS_FLUX, false, 1380.0},
    {QRZ_LIGHT_ILLUMINANCE, false, 1380.0 / (4.0 * kPi)},
    {QRZ_LIGHT_AT_A_DISTANCE, false, 1.0 / 0.3048},
    {QRZ_LIGHT_LOSS_FACTOR_CTRL, true, 0},
    {QRZ_LIGHT_LOSS_FACTOR_METHOD, true, 0},
    {QRZ_LIGHT_TEMPERATURE_LOSS, false, 1.0},
    {QRZ_LIGHT_VOLTAGE_LOSS, false, 1.0},
    {QRZ_LIGHT_BALLAST_LOSS, false, 1.0},
    {QRZ_LIGHT_LAMP_TILT_LOSS, false, 1.0},
    {QRZ_LIGHT_SURFACE_LOSS, false, 1.0},
    {QRZ_LIGHT_LAMP_LUMEN_DEPR, false, 1.0},
    {QRZ_LIGHT_LUMENAIRE_DIRT, false, 1.0},
    {QRZ_LIGHT_TOTAL_LIGHT_LOSS, false, 1.0},
    {QRZ_LIGHT_INITIAL_COLOR_CTRL, true, 0},
    {QRZ_LIGHT_INITIAL_COLOR_NAME, true, 0},
    {QRZ_LIGHT_INITIAL_COLOR_TEMPERATURE, false, 2800.0},
    {QRZ_LIGHT_DIMMING_LIGHT_COLOR, true, 0},
    {QRZ_LIGHT_SPOT_BEAM_ANGLE, false, kPi / 6.0},
    {QRZ_LIGHT_SPOT_FIELD_ANGLE, false, kPi / 2.0},
    {QRZ_LIGHT_SPOT_TILT_ANGLE, false, kPi / 2.0},
    {QRZ_LIGHT_EMIT_CIRCLE_DIAMETER, false, 1.0},
    {QRZ_LIGHT_EMIT_RECTANGLE_WIDTH, false, 1.0},
    {QRZ_LIGHT_EMIT_SHAPE_VISIBLE, true, 0},
};

constexpr ElementId kLossFactors[] = {QRZ_LIGHT_TEMPERATURE_LOSS, QRZ_LIGHT_VOLTAGE_LOSS, QRZ_LIGHT_BALLAST_LOSS,
                                      QRZ_LIGHT_LAMP_TILT_LOSS,   QRZ_LIGHT_SURFACE_LOSS, QRZ_LIGHT_LAMP_LUMEN_DEPR,
                                      QRZ_LIGHT_LUMENAIRE_DIRT};

constexpr ElementId kClassification[] = {OMNICLASS_CODE, OMNICLASS_DESCRIPTION, ElementId(-1005556)};

// A parameter that isn't set counts with its default from kLightParams, so callers should pass
// only ids from that table. Integers are converted, so one function serves both storage types.
double getNumber(const FamilyParams& params, ElementId id) {
    ParamStorage value;
    if (params.getParam(nullptr, id, &value) != Err_Success)
        isLumarinLightParam(id, &value, nullptr);
    return value.getStorageType() == StorageTypeEnum::STU_INT ? value.getInt() : value.getDbl();
}

int getInputMethod(const FamilyParams& params) {
    return static_cast<int>(getNumber(params, QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD));
}

// The total is the product of all factors. Missing ones count as 1.0 and change nothing: 0.9 and
// 0.8 with the others unset give 0.72.
void recalcLosses(FamilyParams* params) {
    double total = 1.0;
    for (ElementId id : kLossFactors)
        total *= getNumber(*params, id);
    params->setParam(QRZ_LIGHT_TOTAL_LIGHT_LOSS, ParamStorage(total));
}

// The solid angle in steradians over which light is spread evenly. The light of a spot stays within its beam; the
// distribution in photometric files is ignored.
double getSolidAngle(const FamilyParams& params, int lightSourceBits) {
    switch (getSpread(lightSourceBits)) {
        case Hemispherical:
            return 2.0 * kPi;
        // The cone with half the beam angle from its axis covers 2π(1 - cos(angle / 2)); the
        // default of 30 degrees gives about 0.214 sr. The lower limit keeps the result above zero,
        // because recalcFrom divides by it. The upper limit gives the full sphere, 4π.
        case Spot:
            return 2.0 * kPi *
                   (1.0 - std::cos(0.5 * std::clamp(getNumber(params, QRZ_LIGHT_SPOT_BEAM_ANGLE), 0.01, 2.0 * kPi)));
        default:
            return 4.0 * kPi;
    }
}

// Flux is the common quantity: the input is first converted to it, then all three photometric
// values are written from it. A method other than Wattage, Intensity or Illuminance keeps the
// stored flux.
void recalcFrom(FamilyParams* params, int method, int lightSourceBits) {
    const double solidAngle = getSolidAngle(*params, lightSourceBits);
    // The distance is converted from feet to metres. Its lower limit prevents a division by zero
    // in the illuminance, which falls with the square of the distance: 109.8 cd give about 27.5 lx
    // at 2 m.
    const double distance = std::max(getNumber(*params, QRZ_LIGHT_AT_A_DISTANCE) * 0.3048, 1e-6);
    const double watts = getNumber(*params, QRZ_LIGHT_WATTAGE);
    double flux = getNumber(*params, QRZ_LIGHT_LIMUNOUS_FLUX);
    if (method == Wattage)
        flux = watts * getNumber(*params, QRZ_LIGHT_EFFICACY);
    else if (method == Intensity)
        flux = getNumber(*params, QRZ_LIGHT_LIMUNOUS_INTENSITY) * solidAngle;
    else if (method == Illuminance)
        flux = getNumber(*params, QRZ_LIGHT_ILLUMINANCE) * distance * distance * solidAngle;
    params->setParam(QRZ_LIGHT_LIMUNOUS_FLUX, ParamStorage(flux));
    params->setParam(QRZ_LIGHT_LIMUNOUS_INTENSITY, ParamStorage(flux / solidAngle));
    params->setParam(QRZ_LIGHT_ILLUMINANCE, ParamStorage(flux / (solidAngle * distance * distance)));
    // With Wattage the efficacy is an input and must stay. Otherwise it follows from the flux, 15
    // lm/W for 1500 lm at 100 W; without any watts the old value remains.
    if (method != Wattage && watts > kVecTolerance)
        params->setParam(QRZ_LIGHT_EFFICACY, ParamStorage(flux / watts));
}

}  // namespace

// Also serves as a plain membership test, since both output pointers may be null. They are left
// untouched if the id isn't in the table.
bool isLumarinLightParam(ElementId paramId, ParamStorage* defaultValue, int* index) {
    for (const LightParam& param : kLightParams) {
        if (param.m_id != paramId)
            continue;
        if (defaultValue)
            *defaultValue =
                param.m_isInteger ? ParamStorage(static_cast<int>(param.m_default)) : ParamStorage(param.m_default);
        if (index)
            *index = static_cast<int>(&param - kLightParams);
        return true;
    }
    return false;
}

// The distance matters only when the illuminance is entered, since the other methods don't need it
// to find the flux.
bool isLumarinParamIrrelevant(const ADocument*, const FamilyParams& params, ElementId paramId) {
    return paramId == QRZ_LIGHT_AT_A_DISTANCE && getInputMethod(params) != Illuminance;
}

// Of the four related values only the one chosen as input can be edited, and the total loss can't
// be, because it is computed. If the input method isn't among the parameters, nothing is disabled.
bool isLumarinParamDisabled(const ADocument*, const FamilyParams& params, ElementId paramId) {
    const int method = getInputMethod(params);
    if (!params.lookup(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD))
        return false;
    return (paramId == QRZ_LIGHT_EFFICACY && method != Wattage) ||
           (paramId == QRZ_LIGHT_LIMUNOUS_INTENSITY && method != Intensity) ||
           (paramId == QRZ_LIGHT_LIMUNOUS_FLUX && method != Flux) ||
           (paramId == QRZ_LIGHT_ILLUMINANCE && method != Illuminance) || paramId == QRZ_LIGHT_TOTAL_LIGHT_LOSS;
}

// A changed flux, intensity or illuminance is itself the starting point, whatever input method is
// stored. Other light parameters, such as the wattage, the beam angle or the method, recalculate
// from the stored method. Ids outside kLightParams have no effect.
void recalcLumarinParams(const ADocument* doc, FamilyParams* params, int lightSourceBits, ElementId changed) {
    for (ElementId id : kLossFactors)
        if (id == changed)
            recalcLosses(params);
    if (changed == QRZ_LIGHT_LIMUNOUS_FLUX)
        recalcFrom(params, Flux, lightSourceBits);
    else if (changed == QRZ_LIGHT_LIMUNOUS_INTENSITY)
        recalcFrom(params, Intensity, lightSourceBits);
    else if (changed == QRZ_LIGHT_ILLUMINANCE)
        recalcFrom(params, Illuminance, lightSourceBits);
    else if (isLumarinLightParam(changed, nullptr, nullptr))
        recalcLightSourceIntensity(doc, params, lightSourceBits);
}

void recalcLightSourceIntensity(const ADocument*, FamilyParams* params, int lightSourceBits) {
    recalcFrom(params, getInputMethod(*params), lightSourceBits);
}

// Each type has its own parameters, perhaps with another beam angle or wattage, so each is
// recalculated separately from the defaults.
void recalcLightSourceIntensity4Fam(FamilyBase* family, int lightSourceBits) {
    recalcLightSourceIntensity(family->getDocument(), family->getDefaultParamsForWrite(), lightSourceBits);
    FamilyTypeTable* table = family->getFamilyTypeTableForWrite();
    for (int i = 0; i < table->size(); ++i)
        recalcLightSourceIntensity(family->getDocument(), &(*table)[i].m_params, lightSourceBits);
}

// Both indices are masked to 0..3, matching the four names in each array. For example, 9 gives
// "Line - Spot".
AString getLightSourceDefName(int lightSourceBits) {
    static constexpr const char* kShapes[] = {"Point", "Line", "Rectangle", "Circle"};
    static constexpr const char* kSpreads[] = {"Spherical", "Hemispherical", "Spot", "Photometric Web"};
    return AString(kShapes[lightSourceBits & 3]) + " - " + kSpreads[getSpread(lightSourceBits)];
}

// Built from the table on the first call and then shared, so a new row in kLightParams is included
// without further changes.
const kvo::Set<ElementId>& LightSrcParamIds::getParamIdSet() {
    static const kvo::Set<ElementId> kIds = [] {
        kvo::Set<ElementId> ids;
        for (const LightParam& param : kLightParams)
            ids.insert(param.m_id);
        return ids;
    }();
    return kIds;
}

const Arr<std::pair<AString, int>>& LightInitialColors::getPresetColors() {
    static const Arr<std::pair<AString, int>> kColors{
        {"Custom", 2800},     {"Candle", 1850},   {"Incandescent", 2800}, {"Halogen", 3200},      {"Warm White", 3000},
        {"Cool White", 4150}, {"Daylight", 6500}, {"Xenon", 6200},        {"Metal Halide", 4000}, {"Sodium", 2100},
    };
    return kColors;
}

// An index out of range gives the temperature of the first preset, 2800.
double LightInitialColors::getTemperature4Color(int index) {
    const auto& colors = getPresetColors();
    return colors[index >= 0 && index < colors.size() ? index : 0].second;
}

// The classification parameters count as such only for model categories; an unknown category gives
// false.
bool isClassificationParam(ElementId paramId, ElementId categoryId) {
    const CategoryInfo* category = CategoryTableInterface(nullptr).getCategoryInfo(categoryId);
    if (!category || category->m_type != CategoryType::Model)
        return false;
    return isOneOf(paramId, kClassification);
}

// Values that `from` lacks leave those of `to` as they are. Equal values are skipped, so a
// parameter is marked as touched only when it really changes.
void copyClassificationParams(FamilyBase* to, const FamilyBase* from) {
    for (ElementId id : kClassification)
        if (ParamStorage value, own;
            from->getParameterStorage(id, &value) && !(to->getParameterStorage(id, &own) && own == value)) {
            to->setParameterStorage(id, value);
            to->markAtomTouched(AtomType::Param, id);  // lists show it for the family's components
        }
}
