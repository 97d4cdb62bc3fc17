// Another document, placed in this one. Documents cannot be linked here, so an id always means the document's own
// element.
#pragma once

#include "Kernova/Instances/Instance.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "TovelDB/Document/ADocument.h"

class TvlLinkInstance : public Instance {
    A_CLASS(TvlLinkInstance)
public:
    const DBView* getProxyDBView() const { return nullptr; }  // shows the linked document as the view here does

protected:
    using Instance::Instance;
};

// Null when there is no such element.
Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView* = nullptr);
ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id);
