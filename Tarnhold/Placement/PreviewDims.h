// Applies the results of a placement to its instances: host and position on it, level, height and type. Called for each
// preview, and once more for the final placement.
#pragma once

#include "Placement/PlaceAnInstanceHelper.h"

namespace placeAnInstanceUtils {

// Outputs may be null. `isHosted` records whether the instances have a host, so that it is only cleared once. With
// `silent`, there is no warning about inserts that overlap others.
Err snapPreviewDims(PlaceAnInstanceHelper* helper, const XYZ& point, PlaceAnInstanceHelper::HostHolder* host,
                    Owner<TempDimDataCache>* dimensions, double* hostParam, XYZOut placed, bool* isHosted, bool silent);

}  // namespace placeAnInstanceUtils
