// How the picture of a family is taken: which way its scene stands and looks.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ViewlarkSettingsElem : public Element {
    A_CLASS(ViewlarkSettingsElem)
public:
    // Among the contents of the family.
    static ElementId createViewlarkSettingsElemInFamily(ADocument* doc, ElementId familyId);

    void setSceneUpAndFront(const XYZ& up, const XYZ& front);

protected:
    ViewlarkSettingsElem() = default;
    explicit ViewlarkSettingsElem(ADocument* doc) : Element(doc) {}

private:
    XYZ m_sceneUp{0, 0, 1};
    XYZ m_sceneFront{0, -1, 0};
};
