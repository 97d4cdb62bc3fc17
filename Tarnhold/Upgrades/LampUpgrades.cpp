// Upgrades lamps: converts their old light data to the current photometric parameters, with the same brightness.
#define A_SOURCE "Elem\\LightFixtureUpgrades"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GImposter.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/FamilyValues.h"

namespace {

// Converts lighting fixture families and their types from old light parameters to the current
// photometric set, and stores where the light sits in each type. OldLight carries the conversion:
// it reads flux and loss factors, then writes them back and derives the rest. Most upgrades come
// in two parts, one for families and one for types, because each holds its own copy of the values.
// Later upgrades drop leftover parameters, reset colour temperatures and recalculate intensities.
// The last two search the graphics for light imposters and keep their transforms in the type.
constexpr ElementId kPhotometric[] = {QRZ_LIGHT_INITIAL_INTENSITY,
                                      QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD,
                                      QRZ_LIGHT_WATTAGE,
                                      QRZ_LIGHT_EFFICACY,
                                      QRZ_LIGHT_LIMUNOUS_INTENSITY,
                                      QRZ_LIGHT_LIMUNOUS_FLUX,
                                      QRZ_LIGHT_ILLUMINANCE,
                                      QRZ_LIGHT_AT_A_DISTANCE};
constexpr ElementId kLosses[] = {QRZ_LIGHT_LOSS_FACTOR_CTRL, QRZ_LIGHT_LOSS_FACTOR_METHOD, QRZ_LIGHT_TEMPERATURE_LOSS,
                                 QRZ_LIGHT_VOLTAGE_LOSS,     QRZ_LIGHT_BALLAST_LOSS,       QRZ_LIGHT_LAMP_TILT_LOSS,
                                 QRZ_LIGHT_SURFACE_LOSS,     QRZ_LIGHT_LAMP_LUMEN_DEPR,    QRZ_LIGHT_LUMENAIRE_DIRT};
constexpr ElementId kOldLosses[] = {QRZ_LIGHT_BALLAST_LOSS_OOPS, QRZ_LIGHT_TOTAL_LIGHT_LOSS_OOPS};
constexpr ElementId kOffsets[] = {QRZ_LIGHT_X_ROTATION_OFFSET_OOPS, QRZ_LIGHT_Y_ROTATION_OFFSET_OOPS,
                                  QRZ_LIGHT_Z_ROTATION_OFFSET_OOPS};
// Each pair holds the old parameter first and the current one second. The value of the old one
// survives: the current one is deleted and the old one then takes over its id.
constexpr std::pair<ElementId, ElementId> kSpotAngles[] = {
    {QRZ_LIGHT_SPOT_BEAM_ANGLE_OOPS, QRZ_LIGHT_SPOT_BEAM_ANGLE},
    {QRZ_LIGHT_SPOT_FIELD_ANGLE_OOPS, QRZ_LIGHT_SPOT_FIELD_ANGLE},
    {QRZ_LIGHT_SPOT_TILT_ANGLE_OOPS, QRZ_LIGHT_SPOT_TILT_ANGLE}};

// The check for default parameters matters to the callers, which dereference them without testing
// again.
bool isLampFamily(const FamilyBase& family) {
    return family.getFamilyCategoryId() == OST_LightingFixtures && family.getDefaultParams();
}

// The owner family of a document has no cached data about its contents.
int getLightBits(const FamilyBase& family) {
    constexpr int pointOfNoLight = 17;
    const ADocument* doc = family.getDocument();
    // Families other than the owner family answer from their stored bits. For the owner family the
    // contents are searched, and the first ImposterLight found decides. Without one, the constant
    // above is returned.
    if (family.getId() != doc->getOwnerFamilyId())
        return family.getLightSourceDefBits();
    for (const auto& [id, index] : family.getContents())
        if (const auto* light = doc->getElementAs<ImposterLight>(id))
            return light->getLightSourceDefBits();
    return pointOfNoLight;
}

// ---- Photometric parameters ----------------------------------------------------------------------------------------

struct OldLight {
    // The losses start at 1, which leaves a product unchanged, so a lamp without loss values isn't
    // dimmed. The flux gets its starting value in the constructor, from the defaults of the light
    // parameters.
    double flux = 0, ballast = 1, total = 1;

    OldLight() {
        ParamStorage value;
        isLumarinLightParam(QRZ_LIGHT_LIMUNOUS_FLUX, &value, nullptr);
        flux = value.getDbl();
    }
    // `read` returns whether the parameter has a value.
    template <class Read>
    void read(Read read) {
        // A parameter that can't be read leaves its member as it was. This lets a caller read
        // twice, first the general values and then the specific ones, with the later reading
        // winning only where it has a value.
        for (const auto& [id, member] : {std::pair(QRZ_LIGHT_LIMUNOUS_FLUX, &OldLight::flux),
                                         {QRZ_LIGHT_BALLAST_LOSS, &OldLight::ballast},
                                         {QRZ_LIGHT_TOTAL_LIGHT_LOSS, &OldLight::total}})
            if (ParamStorage value; read(id, &value))
                this->*member = value.getDbl();
    }

    // The order matters. The flux is written first because the recalculation is based on it, and
    // missing photometric parameters are added before that so they exist when it runs. Callers
    // must have finished reading, since the flux and the total loss are overwritten here.
    void fill(const ADocument* doc, FamilyParams& params, int lightBits) const {
        setOrAdd(doc, params, QRZ_LIGHT_LIMUNOUS_FLUX, flux);
        addMissing(doc, params, kPhotometric);
        recalcLumarinParams(doc, &params, lightBits, QRZ_LIGHT_LIMUNOUS_FLUX);
        // The ballast loss is folded into the total. With a total of 0.8 and a ballast of 0.9, the
        // stored total becomes 0.72.
        setOrAdd(doc, params, QRZ_LIGHT_TOTAL_LIGHT_LOSS, total * ballast);
        addMissing(doc, params, kLosses);
    }

private:
    static void setOrAdd(const ADocument* doc, FamilyParams& params, ElementId id, double value) {
        // Setting fails when the parameter doesn't exist yet, and only then is it added. An
        // existing parameter thus keeps its place and isn't duplicated.
        if (params.setParam(id, ParamStorage(value)) != Err_Success)
            params.addParam(doc, id, ParamStorage(value), enIgnoreDuplicateNamesWarning::Ignore);
    }
    template <size_t N>
    static void addMissing(const ADocument* doc, FamilyParams& params, const ElementId (&ids)[N]) {
        // Parameters that are already there keep their values. An id that isn't recognised as a
        // light parameter is skipped, because there would be no default value to add.
        for (const ElementId id : ids)
            if (ParamStorage value; !params.lookup(id) && isLumarinLightParam(id, &value, nullptr))
                params.addParam(doc, id, value, enIgnoreDuplicateNamesWarning::Ignore);
    }
};

void upgradeLamp(FamilyBase& family) {
    const ADocument* doc = family.getDocument();
    const FamilyParams& defaults = *family.getDefaultParams();
    OldLight light;
    // The defaults are read before any values are changed. They become the fallback for each row,
    // so a row without its own flux takes the family's flux rather than the general default.
    light.read([&](ElementId id, ParamStorage* value) { return defaults.getParam_(id, value) == Err_Success; });
    const int bits = getLightBits(family);
    changeValues(family, [&](FamilyParams& params) {
        OldLight own = light;  // each row keeps its own brightness
        own.read([&](ElementId id, ParamStorage* value) { return params.getParam_(id, value) == Err_Success; });
        own.fill(doc, params, bits);
    });
    if (defaults.lookup(QRZ_LIGHT_BALLAST_LOSS_OOPS))
        removeParams(family, kOldLosses);
    // The old beam angle serves as the sign that the family still has old spot parameters. Without
    // it, the other two angles aren't looked at.
    if (!defaults.lookup(QRZ_LIGHT_SPOT_BEAM_ANGLE_OOPS))
        return;
    for (const auto& [old, current] : kSpotAngles) {
        if (!defaults.lookup(old))
            continue;
        // The current parameter has to go first, or the old one couldn't take over its id. The
        // lambda copies `current` under a new name because C++17 doesn't allow a structured
        // binding to be captured directly.
        changeValues(family, [id = current](FamilyParams& params) { params.deleteParamRaw(id); });
        family.replaceParam(old, current);
    }
    // Runs after the loop, when the angles already have their current ids.
    restoreLightSourceSpotBindings(&family);
}

void upgradeLamp(FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const FamilyBase* family = type.getSymbolFamilyBase();
    FamilyParams& params = *type.getParamsForWrite();
    // Unlike a row of the family, a type doesn't fall back on the family's defaults. What it lacks
    // comes from the starting values of OldLight.
    OldLight light;
    light.read([&](ElementId id, ParamStorage* value) {
        // A separately stored value wins over the one among the parameters. It is removed once it
        // has been read, so that afterwards the value exists in one place only.
        const bool isBeside = type.getParameterStorage(id, value);  // types once stored them separately
        if (isBeside)
            type.removeParamDouble(id);
        return isBeside || params.getParam_(id, value) == Err_Success;
    });
    // A type without a family has no light source to ask, so its bits are 0.
    light.fill(doc, params, family ? getLightBits(*family) : 0);
    if (!params.lookup(QRZ_LIGHT_SPOT_BEAM_ANGLE_OOPS))
        return;
    // A type that has the old beam angle is expected to have all three old angles. A missing one
    // is reported and skipped, and its current counterpart then stays as it is.
    for (const auto& [old, current] : kSpotAngles) {
        if (!params.lookup(old)) {
            A_WARN("Parameter not found");
            continue;
        }
        params.deleteParamRaw(current);
        params.replaceParamImpl(doc, old, current);
    }
}

// Lamp families are converted before types. Types are chosen by their own category, so one whose
// family can't be found is still upgraded.
const Upgrade kPhotometry("UpgradeLightFixtureParams4LumarinLights", 2032, [](ADocument& doc) {
    for (FamilyBase* family : getAll<FamilyBase>(doc))
        if (isLampFamily(*family))
            upgradeLamp(*family);
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->getCategoryId() == OST_LightingFixtures)
            upgradeLamp(*type);
});

// ---- Removed parameters --------------------------------------------------------------------------------------------

const Upgrade kShapeOfFamilies("deleteEditShapeEmitForImposterLight", {2123, 1}, [](FamilyBase& family) {
    // The visibility of the emitting shape is of no use without a shape, so it goes only if there
    // is neither a rectangle width nor a circle diameter. The lamp test comes first because it
    // proves that the default parameters exist.
    if (isLampFamily(family) && !family.getDefaultParams()->lookup(QRZ_LIGHT_EMIT_RECTANGLE_WIDTH) &&
        !family.getDefaultParams()->lookup(QRZ_LIGHT_EMIT_CIRCLE_DIAMETER))
        removeParams(family, {QRZ_LIGHT_EMIT_SHAPE_VISIBLE});
});
const Upgrade kShapeOfTypes("deleteEditShapeEmitForImposterLight", {2123, 2}, [](FamilySymbol& type) {
    // Only the result codes count here; the value read is discarded. The dimensions are asked of
    // the type as a whole, while the visibility must be among its own parameters to be deleted.
    ParamStorage value;
    if (type.getCategoryId() == OST_LightingFixtures && type.getParams().lookup(QRZ_LIGHT_EMIT_SHAPE_VISIBLE) &&
        getParamValue(&type, QRZ_LIGHT_EMIT_RECTANGLE_WIDTH, &value) != Err_Success &&
        getParamValue(&type, QRZ_LIGHT_EMIT_CIRCLE_DIAMETER, &value) != Err_Success)
        type.getParamsForWrite()->deleteParam(QRZ_LIGHT_EMIT_SHAPE_VISIBLE);
});

// The X offset stands for all three. Families that aren't light sources are skipped, and the
// remaining traces of the offsets are removed after the parameters.
void removeOffsets(FamilyBase& family) {
    if (!isLampFamily(family) || !family.isLightSource() ||
        !family.getDefaultParams()->lookup(QRZ_LIGHT_X_ROTATION_OFFSET_OOPS))
        return;
    removeParams(family, kOffsets);
    deleteXYZRotationOffsets(&family);
}
const Upgrade kOffsetsOfFamilies("DeleteRotationOffsetParamsFromPhotoWebLightSource", {2133, 1}, removeOffsets);
const Upgrade kOffsetsOfTypes("DeleteRotationOffsetParamsFromPhotoWebLightSource", {2133, 2}, [](FamilySymbol& type) {
    if (type.getCategoryId() != OST_LightingFixtures || !type.getParams().lookup(QRZ_LIGHT_X_ROTATION_OFFSET_OOPS))
        return;
    // A failed deletion is reported but doesn't stop the loop, so the other offsets are still
    // removed.
    for (const ElementId id : kOffsets)
        if (type.getParamsForWrite()->deleteParam(id) != Err_Success)
            A_WARN("Parameters missed");
});

void removePhotometricFile(FamilySymbol& type) {
    // The type's parameter is kept only if the family has it too. A type without a family loses
    // it.
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (type.getParams().lookup(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE) &&
        !(family && family->getDefaultParams()->lookup(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE)))
        type.getParamsForWrite()->deleteParam(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE);
}
const Upgrade kPhotometricFiles("Remove_QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE_FromFamSyms", ReleaseVersion::Release6,
                                "91185739-0a54-46fa-bafd-8bb9006715e5", removePhotometricFile);

// ---- Colour and brightness -----------------------------------------------------------------------------------------

// A lamp with a named colour gets the temperature of that colour.
void resetColorTemperature(FamilyParams& params) {
    ParamStorage color;
    if (params.getParam_(QRZ_LIGHT_INITIAL_COLOR_NAME, &color) != Err_Success) {
        A_WARN("Param color name not found!");
        return;
    }
    // The colour is stored as a number. A 3 sets the temperature to that of colour 3, and a -1
    // becomes 0 with the temperature unchanged. A 0 or a value below -1 changes nothing.
    if (color.getInt() >= 1)
        params.setParam(QRZ_LIGHT_INITIAL_COLOR_TEMPERATURE,
                        ParamStorage(LightInitialColors::getTemperature4Color(color.getInt())));
    else if (color.getInt() == -1)
        params.setParam(QRZ_LIGHT_INITIAL_COLOR_NAME, ParamStorage(0));
}

const Upgrade kColorsOfFamilies("ResetLightSrcColorTemperature", {2143, 1}, [](FamilyBase& family) {
    if (isLampFamily(family) && family.isLightSource())
        changeValues(family, resetColorTemperature);
});
const Upgrade kColorsOfTypes("ResetLightSrcColorTemperature", {2143, 2}, [](FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (type.getCategoryId() != OST_LightingFixtures || !family || !family->isLightSource())
        return;
    // Writing straight to the parameters doesn't mark the type, so it is marked as touched
    // afterwards.
    resetColorTemperature(*type.getParamsForWrite());
    type.markTouchedAfterParamChange();
});

// The category isn't checked. The input method parameter alone decides, and the null test before
// it covers families without default parameters.
const Upgrade kStrengthOfFamilies("RecalcLightSourceIntensity", {2144, 1}, [](FamilyBase& family) {
    if (family.getDefaultParams() && family.getDefaultParams()->lookup(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD))
        recalcLightSourceIntensity4Fam(&family, getLightBits(family));
});
const Upgrade kStrengthOfTypes("RecalcLightSourceIntensity", {2144, 2}, [](FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (!family || !type.getParams().lookup(QRZ_LIGHT_INITIAL_INTENSITY_INPUT_METHOD))
        return;
    recalcLightSourceIntensity(type.getDocument(), type.getParamsForWrite(), getLightBits(*family));
    // The intensity is recalculated for types of all families with the parameter, but only those
    // of light sources need to be regenerated for it.
    if (family->isLightSource())
        type.markTouchedAfterParamChange();
});

// ---- Position of the light -----------------------------------------------------------------------------------------

struct IsImposter : kvo::Closure1<const GNode*, int> {
    int operator()(const GNode* node) const override {
        return asKindOf<GImposter>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    }
};

// Null graphics give an empty array. The cast below relies on IsImposter, which takes nothing but
// GImposter nodes.
Arr<Trf> findLights(const GNode* graphics) {
    Arr<const GNode*> found;
    if (graphics)
        parseForGNodes(graphics, IsImposter(), &found);
    Arr<Trf> frames;
    for (const GNode* node : found)
        frames.append(static_cast<const GImposter*>(node)->getTrf());
    return frames;
}

void findLightsOfInstance(FamilyInstance& instance) {
    FamilySymbol* type = instance.getCategoryId() == OST_LightingFixtures ? instance.getComputedSymbol() : nullptr;
    if (!type)
        return;
    // The instance's own graphics are preferred, and those of its type are used only if it has
    // none.
    const Arr<Trf> lights = findLights(instance.getGRep() ? instance.getGRep() : type->getGRep());
    if (lights.empty())
        return;
    type->preTouch();
    // Transforms are added to what the type already has. Three instances of one type with one
    // light each leave three entries, in the order in which the instances are visited.
    type->getImposterLightTrfsFW().append(lights);
}
const Upgrade kLightsOfInstances("FamInstLightSourceTrfs", ReleaseVersion::Release5,
                                 "B09E5432-2B4E-4249-9C53-BB72546557D4", findLightsOfInstance);

void findLightsOfType(FamilySymbol& type) {
    const bool isLamp = type.getCategoryId() == OST_LightingFixtures;
    // Two cases go on: a lamp type with an empty list, which is to be filled, and a type of
    // another category with entries, which is to be cleared. A lamp type that already has
    // transforms returns here.
    if (type.getImposterLightTrfs().empty() != isLamp)
        return;
    const Arr<Trf> lights = isLamp ? findLights(type.getGRep()) : Arr<Trf>();
    if (isLamp && lights.empty())
        return;
    // The type is touched only now that a change is certain. A lamp gets the first light found,
    // even if its graphics contain several.
    type.preTouch();
    type.getImposterLightTrfsFW().clear();
    if (isLamp)
        type.getImposterLightTrfsFW().append(lights[0]);
}
const Upgrade kLightsOfTypes("FamInstLightSourceTrfs2", ReleaseVersion::Release6,
                             "F00B5374-E34F-4C3D-92BC-155EE824BD1F", findLightsOfType);

}  // namespace
