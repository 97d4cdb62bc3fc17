// The photometric parameters of light fixtures and how they depend on each other. Flux is in lumens, intensity in
// candelas, illuminance in lux.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <utility>

class ADocument;
class FamilyBase;
class FamilyParams;
class ParamStorage;

// Whether it is a photometric parameter. Optionally returns its default value and position in the list.
bool isLumarinLightParam(ElementId paramId, ParamStorage* defaultValue, int* index);
// Irrelevant: has no meaning for this kind of light. Disabled: computed from other values, so it can't be entered.
bool isLumarinParamIrrelevant(const ADocument* doc, const FamilyParams& params, ElementId paramId);
bool isLumarinParamDisabled(const ADocument* doc, const FamilyParams& params, ElementId paramId);

// Updates the remaining values after one has changed. The second function starts from the value selected by the input
// method.
void recalcLumarinParams(const ADocument* doc, FamilyParams* params, int lightSourceBits, ElementId changed);
void recalcLightSourceIntensity(const ADocument* doc, FamilyParams* params, int lightSourceBits);
void recalcLightSourceIntensity4Fam(FamilyBase* family, int lightSourceBits);  // in the defaults and all rows

// The meaning of the definition bits: the shape of the light source and the distribution of its light.
AString getLightSourceDefName(int lightSourceBits);

struct LightSrcParamIds {
    static const kvo::Set<ElementId>& getParamIdSet();
};

struct LightInitialColors {
    static const Arr<std::pair<AString, int>>& getPresetColors();  // names and colour temperatures in kelvin
    static double getTemperature4Color(int index);
};

// Parameters that classify a whole family. They are read-only in its types.
bool isClassificationParam(ElementId paramId, ElementId categoryId);
void copyClassificationParams(FamilyBase* to, const FamilyBase* from);
