// What is cut by others as it stands in a view: a wall without the holes of doors that come later or belong to another
// design option, and with a square end where the other wall of its corner is missing; a worktop without that of its
// sink, and a column whole where its wall is gone.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class Element;

// A copy, which stands in no document. Null when all that joins and cuts the host is there.
Owner<Element> makeHostInView(const Element& host, const DBView& view);
