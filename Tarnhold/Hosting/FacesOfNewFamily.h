// A component gets a type of another family, whose faces have other numbers. What stands on it, such as a sign on a
// column, goes over to the nearest face that looks the same way. Without one it keeps its place.
#pragma once

class FamilyInstance;

// To be called before the type changes.
void keepOnFacesOfNewFamily(const FamilyInstance& host);
