// Enumerations for column attachments and for the analytical models of structural members.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"  // how columns and their targets cut each other
#include "Loadwise/AnalyticalEnumerations.h"
