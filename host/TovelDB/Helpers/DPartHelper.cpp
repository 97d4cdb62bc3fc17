#include "TovelDB/Helpers/DPartHelper.h"

#include "TovelDB/Document/ADocument.h"

bool DPartHelper::canCreateParts(const ADocument* doc, const HostOrLinkElementId& source) {
    Element* element = source.isLinked() ? nullptr : const_cast<Element*>(doc->getElement(source.hostId()));
    const Owner<DPartHelper> helper = createHelper(element);
    return helper && helper->canCreateParts_();
}
