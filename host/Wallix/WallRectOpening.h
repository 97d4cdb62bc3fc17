// Rectangular openings in older documents, each of which belongs to a wall. New openings are sketched (WallOpening.h);
// these classes exist only so that old ones can be recognised.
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
