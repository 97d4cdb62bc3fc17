#include "Types/TypeShape.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySymbol.h"

void makeShape(ADocument* doc, FamilySymbol* type) {
    const RegenStepRepositorySwapper swapper(doc);
    type->setActive(true, doc);
    type->markTouchedAfterParamChange();
    doc->regenerate(RegenerateOptions("makeShape"));
}
