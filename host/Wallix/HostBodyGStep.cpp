/*
 * Builds the uncut body of a host during regeneration and attaches it to the host's base graphics.
 * The step lists what the body depends on and leaves the shape to the host's own createGeometry,
 * so each kind of host can decide its form. If that fails, regen posts one of the three failures
 * registered below and still returns success.
 */
#include "Wallix/HostBodyGStep.h"

#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/WallixFailures.h"

#include <algorithm>

A_CLASS_DEF(HostBodyGStep, GeomStep, A_CREATE)
A_FIELDS(HostBodyGStep, 1)

static const RegisterFailureDefinition kCannotMakeHost =
    defineFailure(WallixFailures::CannotMakeHost, FailureSeverity::Error, {"String_Wallix_CannotMakeHost", 60501})
        .addDeletion({"IDS_DELETE_ELEMENTS", 3});

// A warning, so that the rest of a damaged document can still be edited.
static const RegisterFailureDefinition kHostHasLostParts =
    defineFailure(WallixFailures::HostHasLostParts, FailureSeverity::Warning, {"String_Wallix_CannotMakeHost", 60501})
        .addDeletion({"IDS_DELETE_ELEMENTS", 3});

static const RegisterFailureDefinition kTypeWithoutLayers =
    defineFailure(WallixFailures::TypeWithoutLayers, FailureSeverity::Error, {"String_Wallix_TypeWithoutLayers", 60505})
        .addDeletion({"IDS_DELETE_ELEMENTS", 3});

// Looks up each id that the host refers to; one without an element is enough. Negative ids are
// skipped, so a reference that was never set doesn't count as lost.
static bool hasLostParts(const HostObj& host) {
    kvo::Set<ElementId> named;
    collectElementIds(host, &named);
    const ADocument* doc = host.getDocument();
    return std::any_of(named.begin(), named.end(),
                       [&](ElementId id) { return id.getInt() >= 0 && !doc->getElement(id); });
}

HostBodyGStep::HostBodyGStep(HostObj* host) : GeomStep(host) {}

void HostBodyGStep::getParents(Arr<Atom>* parents) const {
    const auto* host = static_cast<const HostObj*>(getElement());
    parents->push_back(Atom(AtomType::TypeInUse, host->getId()));
    // The width comes from the type, so a changed layer must renew the body even if the host
    // itself stays the same.
    parents->push_back(HostObjAttr::getTotalLayersWidthAtom(host->getTypeId()));
    host->addBodyParents(parents);
}

Err HostBodyGStep::regen(Element* element) {
    const auto* host = static_cast<const HostObj*>(element);
    Owner<Geometry> solid, hidden;
    if (host->createGeometry(this, &solid, &hidden) != Err_Success) {
        // Lost parts take precedence over the thickness. A host with thickness 0 and a lost
        // reference gets the warning, one with thickness 0 and intact references gets
        // TypeWithoutLayers, and one with thickness 0.2 gets CannotMakeHost.
        const bool isDamaged = hasLostParts(*host), isThick = host->getThickness() > 0.0;
        Owner<FailureMessage> message(new FailureMessage(isDamaged ? WallixFailures::HostHasLostParts
                                                         : isThick ? WallixFailures::CannotMakeHost
                                                                   : WallixFailures::TypeWithoutLayers));
        if (AString name; !isDamaged && !isThick)
            message->setMessageString(getDocument()->getElement(host->getTypeId())->getName(&name));
        message->setRefsToShow(host->getId());
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(host->getId()));
        getDocument()->postError(std::move(message));
        return Err_Success;  // nothing was changed, so the last valid solid is kept
    }
    GRep* graphics = element->getOrCreateAndAddBaseGRep();
    if (solid)
        graphics->attachSubNode(solid.release(), -1);
    // The hidden geometry joins the same graphics as the solid, but its display code must be set
    // before release gives up the pointer.
    if (hidden) {
        hidden->setDisplayCode(DisplayCode::Hidden);
        graphics->attachSubNode(hidden.release(), -1);
    }
    return Err_Success;
}
