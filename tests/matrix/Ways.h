// The ways to treat a scene. A new one gets its row in one of the sources Ways_*.cpp, and is then tried on each kind of
// element.
#pragma once

#include "Trial.h"

struct Way {
    std::string name;
    std::function<void(Trial&)> work;
    std::function<bool(const Scene&)> fits = {};  // none: all
    bool isLast = false;                          // nothing can be said of what comes after it
};
const std::vector<Way>& getWays();
const Way* findWay(const std::string& name);  // null when there is none

std::vector<Way> listMoves();    // moved, turned, mirrored, copied, repeated and grouped
std::vector<Way> listChanges();  // levels, hosts, families, phases and values

// ---- What ways are made of
inline kvo::Set<ElementId> setOf(const std::set<ElementId>& ids) { return {ids.begin(), ids.end()}; }
inline Arr<ElementId> listOf(const std::set<ElementId>& ids) { return {ids.begin(), ids.end()}; }
Err paste(Scene& s, const std::set<ElementId>& ids, ADocument* to, const Trf& way, ElementId level = ElementId());
