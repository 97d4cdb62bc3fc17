// Follows the links upward from each element, never passing one twice, so that each ring is found
// by a single walk and cut once.
#define A_SOURCE "TovelDB\\LinkRings"
#include "TovelDB/Files/LinkRings.h"

#include "Ostrel/AString.h"
#include "Ostrel/DbgWarn.h"

#include <algorithm>
#include <vector>

bool cutLinkRings(const kvo::Map<ElementId, ElementId>& links, const std::function<void(ElementId)>& cut,
                  const AString& what) {
    kvo::Map<ElementId, int> walks;  // the walk in which each element was first reached
    int walk = 0, numRings = 0;
    for (const auto& [start, above] : links) {
        ++walk;
        std::vector<ElementId> chain;
        ElementId id = start;
        while (links.count(id) > 0 && walks.emplace(id, walk).second) {
            chain.push_back(id);
            id = links.at(id);
        }
        // For links 1 to 2, 2 to 3 and 3 to 2, the walk from 1 stops at 2, the ring is 2, 3 and
        // the link of 3 is cut. A walk that runs into an earlier one stops outside its own chain
        // and finds nothing.
        if (const auto ring = std::find(chain.begin(), chain.end(), id); ring != chain.end()) {
            cut(*std::max_element(ring, chain.end()));
            ++numRings;
        }
    }
    if (numRings > 0)
        A_WARN(AString::format("%d rings of ", numRings) + what + " were cut");
    return numRings > 0;
}
