// Demo of a small house: walls, floors and a roof, with doors and windows whose families are drawn, saved and loaded by
// the program. Everything printed comes from the documents, and each value is compared with the expected one.
#pragma once

#include "Kernova/Drawing.h"
#include "Story.h"

class DBViewPlan;
class FamilyInstance;
class FamilySymbol;
class VWall;

class HouseStory : public Story {
public:
    static constexpr double kGround = -200;  // height of the ground in millimetres: the underside of the lowest floor

    explicit HouseStory(const std::string& folder);
    ~HouseStory();
    bool play();  // returns whether all values were right

private:
    void build();
    void drawFamilies();
    void loadFamilies();
    void placeInserts();
    void changeValues();
    void moveWalls();
    void flipDoor();
    void copyStorey();
    void loadNewVersion();
    void addCanopy();
    void measureBeams();
    void deleteWall();
    void refuseBadInput();
    void drawPictures();  // HouseStory_Drawings.cpp
    void addLeanTo();
    void saveAndReopen();
    void openOld();
    void checkAll();

    void saveFamily(const char* name, ElementId category, const std::vector<std::pair<const char*, double>>& types,
                    double height, double sill, double frameWidth);
    void saveKnobFamily();
    void saveTagFamily(const char* name, ElementId category, const std::vector<ElementId>& labels);
    void addRooms();
    void tagDoors();
    void addDimensions();
    struct Block {
        XYZ low, high;  // in millimetres
    };
    void addLayers();  // HouseStory_Interior.cpp
    void saveFurniture(const char* name, ElementId category, const std::vector<Block>& blocks);
    void furnish();
    void saveFrameFamily(const char* name, ElementId category);
    void loadFamily(ADocument& doc, const char* name);
    // Null if it can't be placed there.
    FamilyInstance* click(const char* family, const char* type, int wall, double along);
    FamilyInstance* placePost(XYZ at, const Level* top);  // on the ground outside
    void showBeam(const FamilyInstance* beam, double length);
    FamilySymbol* findType(const char* family, const char* type) const;
    int countOfferedTypes() const;
    double volumeOfWalls() const;                         // in cubic metres, like all volumes
    double findLeaf(const FamilyInstance* insert) const;  // distance north from the wall's centre
    void showInsert(const char* what, const FamilyInstance* insert, double width, double height);
    void showPicture(const char* file, const char* what, const DBView& view, double width, double height, int cuts);

    ADocument m_doc;
    Drawing m_drawing;
    Level* m_floors[3] = {};  // the roof is on the last one
    DBViewPlan* m_plans[2] = {};
    std::vector<VWall*> m_walls;         // south, east, north, west; ground floor first
    VWall* m_partition = nullptr;        // between the two rooms on the ground floor
    std::vector<VarSketch*> m_outlines;  // of the floors and the roof, each starting with its southern edge
    ElementId m_upperFloor, m_slabType;
    std::vector<FamilyInstance*> m_inserts;  // door, wide door, window, upstairs window
    double m_solidWalls = 0;                 // before the first opening was cut
};
