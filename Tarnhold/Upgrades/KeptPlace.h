// Keeps upgraded instances in place when their position is measured from a different point.
#pragma once

class FamilyInstance;
class Trf;

// Moves the instance's stored origin so that it is displayed at its previous position.
void keepPlace(FamilyInstance& instance, const Trf& before);
