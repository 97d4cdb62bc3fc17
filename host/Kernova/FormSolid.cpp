/*
 * Ends the making of a form: a finished solid goes into the element's graphics, a failure becomes
 * an error message that points at the form.
 */
#include "Kernova/FormSolid.h"

#include "Formex/Geometry.h"
#include "Kernova/KernovaFailures.h"
#include "Pictal/GRep.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/Element.h"
#include "TovelDB/FailureMessage.h"

Err setFormSolid(Element* element, Err made, Owner<Geometry> solid) {
    if (made == Err_Success)
        element->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(solid));
    else
        reportFormFailure(element->getADocument(), element->getId());
    // A failed form counts as handled once reported, so callers get success either way.
    return Err_Success;
}

void reportFormFailure(ADocument* doc, ElementId form) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::CannotMakeForm));
    message->setRefsToShow(form);
    doc->postError(std::move(message));
}
