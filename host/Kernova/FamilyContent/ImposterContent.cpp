#include "Kernova/FamilyContent/ImposterContent.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GImposter.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"

A_CLASS_DEF(ImposterContent, Element, A_CREATE)
A_FIELDS(ImposterContent, 1, A_F(m_frame))

double ImposterContent::getHeight() const {
    ParamStorage height;
    return getParameterStorage(RENDER_PLANT_HEIGHT, &height) ? height.getDbl() : 0.0;
}

Err ImposterContent::finishOrGetParents(Arr<Atom>* parents) {
    if (parents) {
        // Naming the height parameter as a parent makes a change of height redraw the symbol.
        parents->append(Atom(AtomType::Param, getId(), RENDER_PLANT_HEIGHT));
    } else {
        const double reach = 0.25;
        Owner<GRep> sign(createBaseGRep());
        // The box is 0.5 wide and stands on the frame's XY plane; an unset height leaves it flat.
        sign->attachSubNode(Owner<GNode>(
            new GImposter(ElementId(), m_frame, Outline(XYZ(-reach, -reach, 0), XYZ(reach, reach, getHeight())))));
        addGRep(std::move(sign));
    }
    return Element::finishOrGetParents(parents);
}
