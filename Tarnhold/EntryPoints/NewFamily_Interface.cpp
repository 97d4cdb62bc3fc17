// Creates new family documents for the host, and renames the views of old ones.
#include "Authoring/NewFamily.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "TovelDB/Helpers/EarlierCalls.h"

bool DLLAccess_TarnholdImpl::initNewFamilyDocument(ADocument* doc, const AString& templateName, ElementId categoryId) {
    const EarlierCalls::Whole call(doc);  // a sample host may just have been drawn
    return createNewFamily(doc, templateName, categoryId);
}

void DLLAccess_TarnholdImpl::upgradeElevationViewNames(ADocument* doc) { renameCompassElevationViews(doc); }
