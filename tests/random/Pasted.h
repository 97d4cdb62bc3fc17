// Fragments of buildings: a few elements that depend on each other, such as a ceiling with lamps. They are drawn in the
// first part of the building and copied with it. A copy must look as if it had been drawn where it is now, so there is
// no other formula.
#pragma once

#include "Findings.h"
#include "Site.h"

// The place of a fragment, or of a copy of it. Its points are relative to its own corner and its level.
struct Plot {
    Site& site;
    std::string name;  // the start of the names of its elements
    int storey = 0;
    Trf place{};

    XYZ at(double x, double y, double z = 0) const { return place.mapPoint({x, y, z}); }
    Level* getLevel(int above = 0) const { return site.get<Level>("level " + std::to_string(storey + above)); }
    double getHeight() const { return getLevel(1)->getElevation() - getLevel()->getElevation(); }
    template <class T = Element>
    T* get(const std::string& element) const {
        return site.get<T>(name + "/" + element);
    }
    template <class T>
    T* note(const std::string& element, T* drawn) const {
        drawn ? site.note(name + "/" + element, drawn) : site.fail(name + "/" + element + " isn't drawn");
        return drawn;
    }
    Err move(const std::string& element, const XYZ& way) const;
};

struct Fragment {
    struct Change {
        const char* name;
        std::function<Err(const Plot&)> apply;
    };
    const char* name;
    void (*draw)(const Plot&);  // in the first part, which isn't turned
    std::vector<Change> changes = {};
    bool isOnNextLevel = false;  // as all structure is: columns belong to the level that they carry
};
const std::vector<Fragment>& getFragments();

// Opens a project without elements, which has all families and types.
void openProject(Site* site, const std::vector<double>& levels);
// Whatever the fragments consist of, by name.
Findings lookAtFragments(const Site& site);
// The fragment after some of its changes, drawn where its storey has this height.
const Findings& findExpected(const Fragment& fragment, double height, const std::vector<int>& changes);
