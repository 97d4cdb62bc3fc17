// Caches graphics derived for views together with the original graphics. Users switch between few views, and most
// elements don't change in between.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"
#include "Ostrel/SharedConst.h"
#include "Pictal/GRep.h"

#include <vector>

struct KeptGraphics : GRep::Derived {
    struct Cut {
        Arr<Plane> planes;
        SharedConst<GRep> rest;  // null if nothing is left
    };
    // The element's graphics without the effect of certain joined or cutting elements.
    struct State {
        kvo::Set<ElementId> without;
        SharedConst<GRep> graphics;
    };
    std::vector<Cut> cuts;        // latest first
    std::vector<Outline> bodies;  // the bounding box without lines and texts; may be empty
    std::vector<State> states;

    static std::shared_ptr<const KeptGraphics> get(const GRep& graphics) {
        return std::dynamic_pointer_cast<const KeptGraphics>(graphics.getDerived());
    }
    template <class T>
    static void add(const GRep& graphics, std::vector<T> KeptGraphics::*list, T latest) {
        constexpr std::size_t maxNumber = 3;
        const auto known = get(graphics);
        auto all = known ? std::make_shared<KeptGraphics>(*known) : std::make_shared<KeptGraphics>();
        std::vector<T>& kept = (*all).*list;
        kept.insert(kept.begin(), std::move(latest));
        if (kept.size() > maxNumber)
            kept.pop_back();
        graphics.keepDerived(std::move(all));
    }
};
