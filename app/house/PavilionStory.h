// Demo of a pavilion: its gable is filled with panels that are trimmed to the face, and over its door there is a
// sunshade that bends when its corners are moved.
#pragma once

#include "Kernova/Drawing.h"
#include "Story.h"

class DBView;
class DividedSurface;
class FamilyInstance;
class FamilySymbol;
class VWall;

class PavilionStory : public Story {
public:
    explicit PavilionStory(const std::string& folder);
    bool play();  // returns whether all values were right

private:
    void build();
    void fillGable();
    void hangSunshade();
    void pullCorner();
    void saveAndReopen();

    static XYZ at(double x, double y, double z);  // in millimetres
    // The corners are in millimetres.
    FamilySymbol* loadPanel(const char* name, const std::vector<XYZ>& corners, double thickness);
    FamilySymbol* loadFamily(const char* name);
    XYZ getLowestPoint() const;  // of the sunshade
    void showPicture(const char* file, const char* what);

    ADocument m_doc;
    Drawing m_drawing;
    Level* m_ground = nullptr;
    VWall* m_front = nullptr;
    DividedSurface* m_gable = nullptr;
    FamilyInstance* m_sunshade = nullptr;
    const DBView* m_view = nullptr;
};
