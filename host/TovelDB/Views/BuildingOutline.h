// How far the building itself reaches in a view: without what is drawn in views, what types are made of, and what is
// not there in the phase.
#pragma once

#include "Ostrel/Outline.h"

class DBView;

class BuildingOutline {
public:
    static Outline get(const DBView& view);

    // While one picture is drawn nothing changes, so that the building is measured once for all its levels and grids.
    class Keeper {
    public:
        Keeper();
        ~Keeper();
        Keeper(const Keeper&) = delete;
        Keeper& operator=(const Keeper&) = delete;

    private:
        friend class BuildingOutline;
        Keeper* const m_outer;
        const DBView* m_view = nullptr;  // none before somebody has asked
        Outline m_outline;
    };
};
