#include "TovelDB/Helpers/MovedTogether.h"

#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <vector>

kvo::Set<ElementId> withPlacingElements(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> all = ids;
    std::vector<ElementId> toAsk(ids.begin(), ids.end());
    while (!toAsk.empty()) {
        const Element* element = doc->getElement(toAsk.back());
        toAsk.pop_back();
        OwnerArr<Pick> picks;
        if (element)
            element->getMoveHelper()->expandMovePick(element->getWholeElementPick(), &picks);
        for (const Pick* pick : picks)
            if (all.insert(pick->getElemId()).second)
                toAsk.push_back(pick->getElemId());
    }
    return all;
}
