// Demo of a small family: a shelf board that follows its parameters. Everything printed comes from the family module
// and its documents, and each value is compared with the expected one.
#pragma once

#include "Kernova/Drawing.h"
#include "Story.h"

class ExtrusionElem;
class FamilyBase;

class FamilyStory : public Story {
public:
    explicit FamilyStory(const std::string& folder);
    ~FamilyStory();
    bool play();  // returns whether all values were right

private:
    void makeFamily();
    void showTypes();
    void widenSmall();
    void contradictWidth();
    void saveAndReopen();
    void refuseBadInput();

    void addBoard();
    void addType(const char* name, double width, double thickness);

    FamilyBase& family() const;
    double valueOf(ElementId parameter) const;  // in millimetres
    void showBoard(const char* when, double width, double depth, double thickness);

    ADocument m_doc;
    Drawing m_drawing;
    ElementId m_width, m_depth, m_thickness;
    RefPlane* m_planes[4];  // left, right, front, back
    ExtrusionElem* m_board = nullptr;
};
