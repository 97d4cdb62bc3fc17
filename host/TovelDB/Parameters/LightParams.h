// The photometric parameters of lighting fixtures: which there are, and how they follow from one another. Flux is in
// lumens, intensity in candelas, illuminance in lux.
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

// True for a photometric parameter; its default value and its place in the list, both optional.
bool isLumarinLightParam(ElementId paramId, ParamStorage* defaultValue, int* index);
// A value that says nothing for the kind of light, or that follows from others and is not typed.
bool isLumarinParamIrrelevant(const ADocument* doc, const FamilyParams& params, ElementId paramId);
bool isLumarinParamDisabled(const ADocument* doc, const FamilyParams& params, ElementId paramId);

// Brings the other values in line with the changed one; with the second, with what the input method says is given.
void recalcLumarinParams(const ADocument* doc, FamilyParams* params, int lightSourceBits, ElementId changed);
void recalcLightSourceIntensity(const ADocument* doc, FamilyParams* params, int lightSourceBits);
void recalcLightSourceIntensity4Fam(FamilyBase* family, int lightSourceBits);  // the defaults and all rows

// What the definition bits of a light source mean: the shape it shines from and the way its light spreads.
AString getLightSourceDefName(int lightSourceBits);

struct LightSrcParamIds {
    static const kvo::Set<ElementId>& getParamIdSet();
};

struct LightInitialColors {
    static const Arr<std::pair<AString, int>>& getPresetColors();  // name and colour temperature in kelvin
    static double getTemperature4Color(int index);
};

// Parameters that classify a whole family. Its types read them and cannot change them.
bool isClassificationParam(ElementId paramId, ElementId categoryId);
void copyClassificationParams(FamilyBase* to, const FamilyBase* from);
