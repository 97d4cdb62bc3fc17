#include "TovelDB/Helpers/DeletePicks.h"

#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Helpers/PickPredicate.h"

#include <utility>

namespace {

class AmongElements : public PickPredicate {
public:
    explicit AmongElements(kvo::Set<ElementId> ids) : m_ids(std::move(ids)) {}
    bool operator()(ElementId element) const override { return m_ids.count(element) > 0; }
    bool operator()(const Pick& pick) const override { return (*this)(pick.getElemId()); }

private:
    kvo::Set<ElementId> m_ids;
};

}  // namespace

Err deletePicks(ADocument* doc, const Arr<Pick>& picks, AString* reason) {
    Arr<ElementId> ids;
    kvo::Set<ElementId> picked;
    for (const Pick& pick : picks)
        if (picked.insert(pick.getElemId()).second)
            ids.push_back(pick.getElemId());
    const AmongElements isAsked(picked), isDeleted(ElementDeletion(doc).getAllThatGoes(ids));
    AString why;
    for (const Pick& pick : picks) {
        const Element* element = doc->getElement(pick.getElemId());
        bool flag = false;
        if (element && element->canDeletePick(pick, isDeleted, isAsked, reason ? reason : &why, doc, &flag))
            continue;
        return element ? Err_Forbidden : Err_InvalidInput;
    }
    return doc->deleteElementsAndChildren(ids);
}
