// The orientation of the scene in a family's preview picture.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ViewlarkSettingsElem : public Element {
    A_CLASS(ViewlarkSettingsElem)
public:
    // Adds the element to the family's content.
    static ElementId createViewlarkSettingsElemInFamily(ADocument* doc, ElementId familyId);

    void setSceneUpAndFront(const XYZ& up, const XYZ& front);

protected:
    ViewlarkSettingsElem() = default;
    explicit ViewlarkSettingsElem(ADocument* doc) : Element(doc) {}

private:
    XYZ m_sceneUp{0, 0, 1};
    XYZ m_sceneFront{0, -1, 0};
};
