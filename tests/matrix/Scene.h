// A small project for each kind of element. It contains the element, its base (whatever it is placed on), and a distant
// bystander that must never change.
//
// To add a kind of element, write a function that draws its scene, and add a row at the end of that source file. All
// operations are then tried on it.
#pragma once

#include "Authoring/InPlaceEditing.h"
#include "tests/Instances/Kinds.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct Scene {
    TempFile files;
    ADocument doc;
    Drawing drawing{&doc};
    Level *ground = nullptr, *upper = nullptr;  // 10 apart, like the two above them
    std::vector<Level*> storeys;                // each with a floor plan
    const DBView* plan = nullptr;               // of the ground floor
    ElementId layers, thickLayers;
    std::vector<AString> familyFiles;

    std::set<ElementId> subject;     // the elements that operations are applied to
    std::set<ElementId> base;        // the elements that the subject is placed on
    std::set<ElementId> members;     // members of the subject that would exist without it
    std::set<ElementId> bystanders;  // elements that must never change

    // What is true of this kind of element.
    XYZ stepOnHost{4, 0, 0};          // moved by this it stays on its host; null if it can't move alone
    XYZ stepOffHost{0, -200, 0};      // moved by this it leaves its host
    bool turns = false;               // can be turned without its base
    bool isRaised = true;             // follows its level
    bool followsBase = true;          // false if its position is undefined after its base has moved
    bool staysWhenBaseMoves = false;  // like furniture whose floor is moved away
    bool lostItsFloor = false;  // its floor was moved away: it won't find it again when it returns from another level
    std::optional<XYZ> whenThicker;  // how it moves when its host grows from 0.5 to 1; none if its shape changes too
    int storey = 0;                  // the storey it is on when it is pasted
    bool startsOneStoreyLower = false;

    Scene();
    std::set<ElementId> all() const;           // the subject and its base
    ElementId findHolder(ElementId id) const;  // the group, array or truss that contains it, otherwise `id`

    template <class Work>
    void draw(Work work) {
        if (change(doc, work) || !told().empty())
            std::printf("   while it was drawn: %s\n", told().c_str());
    }
    template <class T>
    T* treat(T* element) {
        return note(element, &subject);
    }
    template <class T>
    T* on(T* element) {
        return note(element, &base);
    }

    // ---- Helpers for drawing scenes
    static constexpr const char* kStoreys[] = {"Ground floor", "First floor", "Second floor", "Third floor"};
    static std::vector<Level*> addStoreys(ADocument* doc);
    ElementId addLayers(double thickness);
    VWall* addWall(const XYZ& from, const XYZ& to);
    VarSketch* addOutline(const Level* level, const XYZ& low = {0, 0, 0}, const XYZ& high = {20, 20, 0});
    template <class Host>
    Host* addSlab(const Level* level) {
        Host* slab = Host::create(&doc, layers, addOutline(level));
        slab->setAssocLevelId_Internal(level->getId());
        return slab;
    }
    // A box of 1000 x 300 x 500 mm, with the types Small and Large.
    FamilySymbol* load(ElementId category, Template kind, const char* name = "Kind");
    std::string save(ADocument* family, const char* name);  // loads it, too
    FamilyInstance* drawInPlace(ElementId category, const char* name, const std::function<void()>& work);
    ExtrusionElem* addBox(const XYZ& low, const XYZ& high);
    void set(Element* element, ElementId param, const ParameterValue& value);

    // A component on a separate slab, which is on the upper storey if `z` isn't 0.
    template <class Host>
    void treatOnSlab(ElementId category, Template kind, double z = 0) {
        const FamilySymbol* type = load(category, kind);
        Host* slab = nullptr;
        storey = z ? 1 : 0;
        draw([&] { slab = on(addSlab<Host>(storeys[storey])); });
        draw([&] { treat(drawing.place(type, {5, 5, z}, slab)); });
        whenThicker = XYZ();
        turns = true;
        staysWhenBaseMoves = kind == Template::Plain;
    }

private:
    template <class T>
    T* note(T* element, std::set<ElementId>* ids) {
        if (element)
            ids->insert(element->getId());
        else
            std::printf("   not drawn: %s\n", drawing.reason.c_str());
        return element;
    }
};

struct Kind {
    std::string name;
    std::function<void(Scene&)> draw;
};
const std::vector<Kind>& getKinds();

// Each is defined in its own Scenes_*.cpp.
std::vector<Kind> listFurniture();
std::vector<Kind> listWalls();
std::vector<Kind> listSlabs();
std::vector<Kind> listFaces();
std::vector<Kind> listStructure();
std::vector<Kind> listServices();
std::vector<Kind> listNotes();
std::vector<Kind> listOthers();
