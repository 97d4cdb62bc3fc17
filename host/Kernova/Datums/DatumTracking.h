// Tracks the levels and other datum planes of a document.
#pragma once

#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Search/ElemSetTracking.h"

class DatumTracking : public ElemSetTracking {
    A_CLASS(DatumTracking)
public:
    using ElemSetTracking::ElemSetTracking;
    int getInfoType() const override { return AppInfoType::DatumTracking; }

protected:
    bool isTracked(const Element* element) const override;
};
