/*
 * Counts the open scopes of each kind per thread, so that nested scopes keep isOpen() true until
 * the outermost one is destroyed.
 */
#include "TovelDB/Helpers/FreePlacementScope.h"

static thread_local int s_numOpen = 0;

FreePlacementScope::FreePlacementScope() { ++s_numOpen; }
FreePlacementScope::~FreePlacementScope() { --s_numOpen; }

bool FreePlacementScope::isOpen() { return s_numOpen > 0; }

static thread_local int s_numOfTwins = 0;

TwinPlacementScope::TwinPlacementScope() { ++s_numOfTwins; }
TwinPlacementScope::~TwinPlacementScope() { --s_numOfTwins; }

bool TwinPlacementScope::isOpen() { return s_numOfTwins > 0; }
