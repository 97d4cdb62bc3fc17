// What hangs on something that is not in its group, such as a shelf on a wall, can't go away from that when the group
// is moved. It has to find the wall that stands where the group is now, as it would if the group had been placed there.
// Faces and floors are looked for when everything has been regenerated in its place.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

#include <memory>

class ADocument;
class Element;
class ElementGroup;
class MovePickPredicate;
class Trf;

class CarriersAfterMove {
public:
    // Before it is moved, together with others. What these carry goes with them.
    CarriersAfterMove(const ElementGroup& group, const MovePickPredicate& moved);
    Err find(const Trf& way, bool isRegenerated = false) const;

private:
    ADocument* m_doc;
    std::shared_ptr<OwnerArr<Element>> m_former = std::make_shared<OwnerArr<Element>>();
};
