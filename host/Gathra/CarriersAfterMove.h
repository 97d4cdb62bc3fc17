// Finds new hosts for the members of a moved group. If a member's host isn't in the group, as with a shelf on a wall,
// the member must be hosted on the wall at the group's new position, as if the group had been placed there. Faces and
// floors can only be found after everything has been regenerated at its new position.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

#include <memory>
#include <vector>

class ADocument;
class Element;
class ElementGroup;
class MovePickPredicate;

class CarriersAfterMove {
public:
    // Create this before the group is moved, possibly together with others. Members hosted on those simply move with
    // them.
    CarriersAfterMove(const ElementGroup& group, const MovePickPredicate& moved);
    Err find(const Trf& way, bool isRegenerated = false) const;

private:
    struct Member {
        Owner<Element> former;
        Trf place;
        Trf missed;  // see ElementGroup::getMissedWay
    };
    ADocument* m_doc;
    ElementId m_groupId;
    std::shared_ptr<std::vector<Member>> m_members = std::make_shared<std::vector<Member>>();
};
