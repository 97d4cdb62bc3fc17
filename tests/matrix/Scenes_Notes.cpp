// Annotations in plans.
#include "Scene.h"

#include "Annora/TextNote.h"
#include "Annora/TextNoteAttributes.h"

namespace {

void drawText(Scene& s) {
    s.draw([&] {
        const ElementId letters = s.drawing.draw(new TextNoteAttributes(&s.doc, "Small", 0.01))->getId();
        s.treat(s.drawing.draw(new TextNote(&s.doc, letters, "Kitchen", {5, 5, 0})))->setOwnerDBView(s.plan);
    });
    s.turns = true;
    s.isRaised = false;
}
// Between the faces of two walls, or from one wall to a window in the other.
void drawDimension(Scene& s) {
    VWall *one = nullptr, *other = nullptr;
    s.draw([&] {
        one = s.on(s.addWall({0, 0, 0}, {20, 0, 0}));
        other = s.on(s.addWall({0, 12, 0}, {20, 12, 0}));
    });
    s.draw([&] {
        const GeomRef from(one->getId(), one->getSideFaceId(0, true)),
            to(other->getId(), other->getSideFaceId(0, true));
        s.treat(LinearConstraint::create(&s.doc, {from, to}, {0, 1, 0}, {0, 0, 1}, ElementId(), s.plan->getId()));
    });
    s.stepOffHost = {};  // it measures in that direction
    s.isRaised = false;
}

}  // namespace

std::vector<Kind> listNotes() {
    return {
        {"text in a plan", drawText},
        {"dimension between walls", drawDimension},
    };
}
