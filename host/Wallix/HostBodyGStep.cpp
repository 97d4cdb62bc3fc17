#define A_SOURCE "Wallix\\WallBodyGStep"
#include "Wallix/WallBodyGStep.h"

#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AtomType.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/FailureMessage.h"
#include "TovelDB/FailureResolution.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Wallix/WallixFailures.h"

A_CLASS_DEF(WallBodyGStep, GeomStep, A_CREATE)
A_FIELDS(WallBodyGStep, 1)

static const RegisterFailureDefinition s_cannotMakeHost =
    FailureDefinition::createFailureDefinition(WallixFailures::CannotMakeHost, FailureSeverity::Error,
                                               {"String_Wallix_CannotMakeHost", 60501}, A_SOURCE, __LINE__)
        .addResolutionType(FailureResolutionType::DeleteElements, {"IDS_DELETE_ELEMENTS", 3},
                           &DeleteElements::s_GetARunTimeClass);

WallBodyGStep::WallBodyGStep(VWall* wall) : GeomStep(wall) {}

void WallBodyGStep::getParents(Arr<Atom>* parents) const {
    const auto* wall = static_cast<const VWall*>(getElement());
    const ElementId id = wall->getId();
    parents->push_back(Atom(AtomType::Curve, id));
    parents->push_back(Atom(AtomType::CurveEnd, id, 0));
    parents->push_back(Atom(AtomType::CurveEnd, id, 1));
    parents->push_back(Atom(AtomType::TypeInUse, id));
    parents->push_back(Atom(AtomType::Param, id, WALL_USER_HEIGHT_PARAM));
    parents->push_back(Atom(AtomType::DatumPlane, wall->getBaseLevelId()));
    parents->push_back(HostObjAttr::getTotalLayersWidthAtom(wall->getTypeId()));
}

Err WallBodyGStep::regen(Element* element) {
    const auto* wall = static_cast<const VWall*>(element);
    Owner<Geometry> solid, hidden;
    if (wall->createGeometry(this, &solid, &hidden) != Err_Success) {
        Owner<FailureMessage> message(new FailureMessage(WallixFailures::CannotMakeHost));
        message->setRefsToShow(wall->getId());
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(wall->getId()));
        getDocument()->postError(std::move(message));
        return Err_Success;  // nothing was written, so the last good solid stays
    }
    GRep* graphics = element->getOrCreateAndAddBaseGRep();
    graphics->attachSubNode(solid.release(), -1);
    graphics->attachSubNode(hidden.release(), -1);
    return Err_Success;
}
