// Operations on documents that stand in their headers and do nothing yet.
#define A_SOURCE "NotBuilt"
#include "Ostrel/NotBuilt.h"

#include "TovelDB/Document/NameEquivalenceClass.h"

void setLastItemNumber(ADocument*, const NameEquivalenceClass&, ElementId, const AString&) {
    reportNotBuilt("setLastItemNumber");
}
