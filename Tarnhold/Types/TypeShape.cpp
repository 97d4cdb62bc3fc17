/*
 * Activates one type and regenerates it while the document's own pending steps are swapped out,
 * then returns the result of that regeneration.
 */
#include "Types/TypeShape.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySymbol.h"

Err makeShape(ADocument* doc, FamilySymbol* type) {
    const RegenStepRepositorySwapper swapper(doc);
    type->setActive(true, doc);
    type->markTouchedAfterParamChange();
    return doc->regenerate(RegenerateOptions("makeShape"));
}
