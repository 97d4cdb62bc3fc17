// Parameters that a project binds to the elements, or the types, of a category. None can be bound.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Search/ElementTracking.h"

class ADocument;

inline Arr<ElementId> getParamBindings(const ADocument*, ElementId /*categoryId*/, ElemOrSymbol::Enum) { return {}; }
