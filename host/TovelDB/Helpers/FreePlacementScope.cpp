#include "TovelDB/Helpers/FreePlacementScope.h"

static thread_local int s_numOpen = 0;

FreePlacementScope::FreePlacementScope() { ++s_numOpen; }
FreePlacementScope::~FreePlacementScope() { --s_numOpen; }

bool FreePlacementScope::isOpen() { return s_numOpen > 0; }
