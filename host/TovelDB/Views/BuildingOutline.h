// The extent of the building in a view, without annotations, the contents of types, and elements missing in the view's
// phase.
#pragma once

#include "Ostrel/Outline.h"

class DBView;

class BuildingOutline {
public:
    static Outline get(const DBView& view);

    // Caches the result while a picture is being drawn, because it is needed for every level and grid.
    class Keeper {
    public:
        Keeper();
        ~Keeper();
        Keeper(const Keeper&) = delete;
        Keeper& operator=(const Keeper&) = delete;

    private:
        friend class BuildingOutline;
        Keeper* const m_outer;
        const DBView* m_view = nullptr;  // null until first use
        Outline m_outline;
    };
};
