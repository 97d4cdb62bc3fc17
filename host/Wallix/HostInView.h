// A host as it stands in a view: without the holes of doors that come later or belong to another design option, and
// with a square end where the other wall of its corner is missing.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class Element;
class HostObj;

// A copy, which stands in no document. Null when all that joins and cuts the host is there.
Owner<Element> makeHostInView(const HostObj& host, const DBView& view);
