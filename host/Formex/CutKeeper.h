// While a picture is being drawn, the solids of a type are cut in the same way for many of its components. Those that
// need the kernel are only cut once, and the pieces share their surfaces. Each is kept until the picture is finished.
#pragma once

#include "Ostrel/Err.h"

#include <functional>
#include <memory>

class Face;
class Geometry;
class Plane;

class CutKeeper {
public:
    CutKeeper();
    ~CutKeeper();
    CutKeeper(const CutKeeper&) = delete;
    CutKeeper& operator=(const CutKeeper&) = delete;

    // Calls `cut`, which removes everything in front of the plane and reports the new face, unless a copy of the solid
    // has already been cut there. Without a keeper, always calls it. The solid must have no generator.
    static Err cutOnce(Geometry* solid, const Plane& plane, Face** cutFace, const std::function<Err(Face**)>& cut);

private:
    struct Cuts;
    const std::unique_ptr<Cuts> m_cuts;
    Cuts* const m_outer;
};
