// How far the building itself reaches: without what is drawn in views, and without what types are made of.
#pragma once

#include "Ostrel/Outline.h"

class ADocument;

class BuildingOutline {
public:
    static Outline get(const ADocument& doc);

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
        const ADocument* m_doc = nullptr;  // none before somebody has asked
        Outline m_outline;
    };
};
