// The operations (ways) that are applied to scenes. To add one, add a row to one of the Ways_*.cpp sources; it is then
// tried on every kind of element.
#pragma once

#include "Trial.h"

struct Way {
    std::string name;
    std::function<void(Trial&)> work;
    std::function<bool(const Scene&)> fits = {};  // empty: suits all scenes
    bool isLast = false;                          // no other operation can follow it
};
const std::vector<Way>& getWays();
const Way* findWay(const std::string& name);  // null if there is none

std::vector<Way> listMoves();    // moving, rotating, mirroring, copying, arrays and groups
std::vector<Way> listChanges();  // levels, hosts, families, phases and values

// ---- Helpers for operations
inline kvo::Set<ElementId> setOf(const std::set<ElementId>& ids) { return {ids.begin(), ids.end()}; }
inline Arr<ElementId> listOf(const std::set<ElementId>& ids) { return {ids.begin(), ids.end()}; }
Err paste(Scene& s, const std::set<ElementId>& ids, ADocument* to, const Trf& way, ElementId level = ElementId());
