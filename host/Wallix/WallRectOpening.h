// Rectangular openings of older documents, which belong to one wall. Today's are sketched (WallOpening.h): these
// classes are only known by their kind.
#pragma once

#include "Kernova/Forms/Opening.h"

class SWallRectOpening : public OpeningBase {
    A_CLASS(SWallRectOpening)
protected:
    using OpeningBase::OpeningBase;
};

class ArcWallRectOpening : public OpeningBase {
    A_CLASS(ArcWallRectOpening)
protected:
    using OpeningBase::OpeningBase;
};
