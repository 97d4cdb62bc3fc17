#include "TovelDB/Transactions/PostedWarningElem.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(PostedWarningElem, Element, A_KIND_ONLY)
