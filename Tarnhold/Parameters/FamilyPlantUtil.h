// Plants whose model comes from a render library. Its size is the height that the user wants.
#pragma once

class ControlledConstDocAccess;
class FamilyBase;
class FamilyParams;
class FamilySymbol;
class GInstance;

bool isRenderablePlantFamily(const FamilyBase* family);
// Makes the graphics of a plant's type as high as the parameters say. The type may be null.
void applyPlantHeightScale(const ControlledConstDocAccess& doc, const FamilyParams& params, const FamilySymbol* type,
                           GInstance* node);
