// The model graphics of an element as they stood after each list of its geometry steps. A rebuild starts from the last
// state that still holds. The states share their solids with the graphics; undo keeps them, files do not.
#pragma once

#include "Ostrel/SharedConst.h"

class FieldVisit;
class GRep;
class ObjectReader;
class ObjectWriter;

class GeomSnapshots {
public:
    static constexpr int kNumLists = 6;

    GeomSnapshots();
    GeomSnapshots(const GeomSnapshots&);
    GeomSnapshots& operator=(const GeomSnapshots&);
    ~GeomSnapshots();

    // List 0 stands for the state before the first list. Null when it is not known, as after opening a document.
    const SharedConst<GRep>* get(int list) const;
    void set(int list, const SharedConst<GRep>& grep);
    void forgetFrom(int list);
    bool isEmpty() const { return m_states == nullptr; }

private:
    struct States;
    States* m_states = nullptr;  // most elements have none
};

// Stored as nothing. When ids inside the element are changed, the states are forgotten.
template <class T>
struct FieldSerialiser;
template <>
struct FieldSerialiser<GeomSnapshots> {
    static void write(const GeomSnapshots& states, ObjectWriter& out);
    static void read(GeomSnapshots& states, ObjectReader& in);
    static bool visit(GeomSnapshots& states, FieldVisit& visit);
};
