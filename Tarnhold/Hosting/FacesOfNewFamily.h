// A component gets a type of another family, whose faces have other numbers. What stands on it, such as a sign on a
// column, goes over to the nearest face that looks the same way. Without one it keeps its place.
#pragma once

class FamilyInstance;

// To be called before the type changes. A new version of the same family has the faces of the former one, too: what is
// still on its face stays there.
void keepOnFacesOfNewFamily(const FamilyInstance& host, bool isOnlyNewVersion = false);
