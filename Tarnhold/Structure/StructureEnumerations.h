// Attachment of columns, and the analytical model of structural members.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"  // how columns are cut at what they are attached to
#include "Loadwise/AnalyticalEnumerations.h"
