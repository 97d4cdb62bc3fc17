// Instances of older documents stay where they stand, whatever their place is counted from now.
#pragma once

class FamilyInstance;
class Trf;

// Moves the origin that the instance stores, so that it stands where it stood before.
void keepPlace(FamilyInstance& instance, const Trf& before);
