// Gives the instances of a placement what was found for them: the host and a place on it, the level, the height and the
// type. Called for every preview, and once more when they are placed.
#pragma once

#include "Placement/PlaceAnInstanceHelper.h"

namespace placeAnInstanceUtils {

// The outputs may be null. The flag says whether the instances have a host, so that they lose it only once. Silent: an
// insert that overlaps others is placed without a warning.
Err snapPreviewDims(PlaceAnInstanceHelper* helper, const XYZ& point, PlaceAnInstanceHelper::HostHolder* host,
                    Owner<TempDimDataCache>* dimensions, double* hostParam, XYZOut placed, bool* isHosted, bool silent);

}  // namespace placeAnInstanceUtils
