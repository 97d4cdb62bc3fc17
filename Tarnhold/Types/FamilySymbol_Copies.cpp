// Copies of a type: duplicates made by the user, and the data that a new slave copies from its master.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Types/PartTypeFamily.h"

// ---- Duplicates ----------------------------------------------------------------------------------------------------

bool FamilySymbol::canBeCopied_() const {
    const Family* family = getSymbolFamily();
    if (!family)
        A_WARN("No family");
    return family && !family->isInPlace() && !family->isAdHoc() && InsertableObj::canBeCopied_();
}

// Creates a new master that isn't added to a document yet.
ElementType* FamilySymbol::createIdenticalSymbol(ADocument*) const {
    if (isASlave())
        A_WARN("Calling createIdenticalSymbol with a slave");
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(nullptr, "No family");
    FamilySymbol* copy = createFamilySymbol(family, ElementId(), m_mirrored, m_bHostLayersFlippedY);
    copy->m_pParams->assign(*m_pParams);

    // Also copies values that are not family parameters, such as cost, mark and codes.
    Arr<ElementId> ids;
    listAllParams(&ids);
    for (ElementId id : ids)
        if (ParamStorage value; !m_pParams->lookup(id) && getParameterStorage(id, &value))
            copy->setParameterStorage(id, value);
    ElementId pattern;
    unsigned colour = 0;
    if (getCategoryId() == OST_Columns && getCoarseScaleParams(&pattern, &colour) == Err_Success) {
        copy->setParameterStorage(COARSE_SCALE_FILL_PATTERN_ID_PARAM, ParamStorage(pattern));
        copy->setParameterStorage(COARSE_SCALE_FILL_PATTERN_COLOR, ParamStorage(static_cast<int>(colour)));
    }
    // Copies cells, such as structural sections.
    const Cell* marker = getFamilySubstitutionMarkerCell(this);
    for (int i = 0; i < getCells().size(); ++i)
        if (const Cell* cell = getCells().getCellByIndex(i); cell != marker && cell->getUniqueCellClassVirtual())
            copy->addCell(copyObject(cell).release());
    const PartTypeBaseCell* part = getCells().getUniqueCell<PartTypeBaseCell>();
    if (const auto* ofPipes = asKindOf<PartTypeFamilyPiping>(part))
        ofPipes->copyParamsTo(copy);
    return copy;
}

// ---- History -------------------------------------------------------------------------------------------------------

// A slave uses the same face numbers as its master, so references to faces remain valid when an instance switches
// between them.
void FamilySymbol::copyOverHistoryTablesFromMaster(const ControlledConstDocAccess& doc) {
    if (getId().isValid())
        A_WARN("This symbol is already alive!");
    const ElementId masterId = getMasterSymbolId();
    if (!masterId.isValid())
        return;
    const auto* master = doc->getElementAs<FamilySymbol>(masterId);
    if (!master) {
        A_WARN("Master ElementType gone");
        return;
    }
    const GeomStep* source = master->getFamSymBaseGStep();
    GeomStep* target = getFamSymBaseGStep();
    if (!source || !target) {
        A_WARN("Could not find GSteps");
        return;
    }
    GeomGenerator::copyHistory(target, source);
    if (const ArrMembHistTable* members = master->getArrMembHistTable())
        getOrCreateArrMembHistTableFW()->assign(*members);
}
