// Plants whose model comes from a render library. The user only sets their height.
#pragma once

class ControlledConstDocAccess;
class FamilyBase;
class FamilyParams;
class FamilySymbol;
class GInstance;

bool isRenderablePlantFamily(const FamilyBase* family);
// Scales the graphics of a plant type to the height in its parameters. `type` may be null.
void applyPlantHeightScale(const ControlledConstDocAccess& doc, const FamilyParams& params, const FamilySymbol* type,
                           GInstance* node);
