// Reports elements whose family id disagrees with the family's list of contents.
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"

static const ElemIterTestCoverageContext kVettingContext("context_FamilyIO_2");

void vetteFamilyContents(ADocument* doc) {
    const Family* family = getOwnerFamily(doc);
    if (!A_ASSERT(family))
        return;
    for (const auto& [id, index] : family->getContents())
        if (!doc->getElement(id))
            A_WARN("Family contents has something spurious.");
    for (ElemIter it(*doc, kVettingContext, 33); !it.isDone(); it.increment()) {
        if (it.getElement() == family)
            continue;  // the family itself belongs to no family
        if (it.getElement()->getFamilyId() != family->getId())
            A_WARN("Element doesn't know about its family.");
        if (!family->containsElementId(it.elementId()))
            A_WARN("Family contents are lacking");
    }
}
