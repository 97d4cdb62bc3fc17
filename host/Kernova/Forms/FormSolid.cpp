/*
 * Hands a finished solid to its element or posts a failure that points to the form.
 */
#include "Kernova/Forms/FormSolid.h"

#include "Formex/Geometry.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/FailureMessage.h"

// Returns success even if `made` is an error, because the failure has then been posted and the
// element's previous geometry remains in place.
Err setFormSolid(Element* element, Err made, Owner<Geometry> solid) {
    if (made == Err_Success)
        element->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(solid));
    else
        reportFormFailure(element->getDocument(), element->getId());
    return Err_Success;
}

void reportFormFailure(ADocument* doc, ElementId form, const FailureDefinitionId& failure) {
    Owner<FailureMessage> message(new FailureMessage(failure));
    message->setRefsToShow(form);
    doc->postError(std::move(message));
}
