// Plants whose model comes from a render library.
#pragma once

class FamilyBase;

bool isRenderablePlantFamily(const FamilyBase* family);
