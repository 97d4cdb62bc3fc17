/*
 * Looks up the source in its own document and asks its helper; without a helper, the answer is no.
 */
#include "TovelDB/Helpers/DPartHelper.h"

#include "Kernova/Instances/TvlLinkInstance.h"

bool DPartHelper::canCreateParts(const ADocument* doc, const HostOrLinkElementId& source) {
    const Owner<DPartHelper> helper = createHelper(getElementFromCorrectDocument(doc, source));
    return helper && helper->canCreateParts_();
}
