#include "Gathra/DLLAccess_Gathra.h"

#include "Gathra/ElementGroup.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemIter.h"

DLLAccess_Gathra* DLLAccess_Gathra::s_pInstance = nullptr;

namespace {

class GroupInterface : public DLLAccess_Gathra {
public:
    bool isGroupElement(const Element* element) const override { return asKindOf<ElementGroup>(element) != nullptr; }
    Err beginModification(ADocument*, Element* element, bool* started) override {
        auto* group = asKindOf<ElementGroup>(element);
        const Err err = group ? group->beginModification() : Err_InvalidInput;
        if (started)
            *started = err == Err_Success;
        return err;
    }
    Err finishModification(ADocument* doc, bool, bool) override {
        auto* group = doc->getElementAs<ElementGroup>(getCurrentGroupId(doc));
        return group ? group->finishModification() : Err_Failure;
    }
    ElementId getCurrentGroupId(const ADocument* doc) const override {
        for (ElemIter it(*doc, ElementGroup::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (static_cast<const ElementGroup*>(it.getElement())->isBeingModified())
                return it.elementId();
        return ElementId();
    }
};

GroupInterface s_interface;

}  // namespace
