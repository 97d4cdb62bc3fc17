#define A_SOURCE "Document\\FindPickInGRep"
#include "TovelDB/Document/FindPickInGRep.h"

#include "Ostrel/NotBuilt.h"

bool findPickInGRep(const GRep*, const Pick&, bool, const DBView*, const GView*, Arr<const GNode*>*, Trf*) {
    return notBuilt<bool>("findPickInGRep");
}
