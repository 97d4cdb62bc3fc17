// The life of a small family, told as it happens: a shelf board that follows its parameters. All that is shown comes from
// the family module and its documents; each value is compared with what the story says it must be.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/ADocument.h"

#include <string>
#include <vector>

class AString;
class ExtrusionElem;
class FamilyBase;
class LinearConstraint;
class Sketch;
struct XYZ;

class FamilyStory {
public:
    // Files are written to the folder.
    explicit FamilyStory(const std::string& folder);
    ~FamilyStory();
    bool play();  // whether every value was right

private:
    void makeFamily();
    void showTypes();
    void widenSmall();
    void contradictWidth();
    void saveAndReopen();
    void refuseBadInput();

    ElementId addParameter(const char* name, double value);
    ElementId addPlane(const char* name, int axis, double position);
    ElementId addDimension(ElementId first, ElementId second, int axis, ElementId sketch = ElementId());
    void label(ElementId dimension, ElementId parameter);
    void addBoard();
    void addType(const char* name, double width, double thickness);

    template <class Work>
    int change(const char* what, const Work& work);  // 0 when the change stands
    int applyValues();                               // the document takes the values of the current type

    FamilyBase& family() const;
    double valueOf(ElementId parameter) const;  // in millimetres
    void showBoard(const char* when, double width, double depth, double thickness);
    std::string contentAsText(const ADocument& doc) const;
    void tell(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void expect(bool isRight, const char* what);

    std::string m_folder;
    ADocument m_doc;
    ElementId m_width, m_depth, m_thickness;
    ElementId m_planes[4];  // left, right, front, back
    ElementId m_board;
    std::vector<std::string> m_failures;  // what the last change was told
    bool m_resolvesFailures = false;
    bool m_isRight = true;
};
