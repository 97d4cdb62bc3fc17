/*
 * Keeps two direction vectors in an element of their own, which is added to the document first and
 * then to its family.
 */
#include "Kernova/FamilyContent/ViewlarkSettingsElem.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

A_CLASS_DEF(ViewlarkSettingsElem, Element, A_CREATE)
A_FIELDS(ViewlarkSettingsElem, 1, A_F(m_sceneUp), A_F(m_sceneFront))

ElementId ViewlarkSettingsElem::createViewlarkSettingsElemInFamily(ADocument* doc, ElementId familyId) {
    const ElementId id = doc->addElement(new ViewlarkSettingsElem(doc));
    if (auto* family = doc->getElementAs<FamilyBase>(familyId))
        addNewElementToFamily(doc, family, id);
    return id;
}

void ViewlarkSettingsElem::setSceneUpAndFront(const XYZ& up, const XYZ& front) {
    // Comes before the assignments, as preTouch must precede the change it announces.
    preTouch();
    m_sceneUp = up;
    m_sceneFront = front;
}
