// Snapshots of an element's model graphics after each list of geometry steps. A rebuild starts from the last valid
// snapshot. Snapshots share their solids with the graphics; they are kept for undo but not saved.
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

    // List 0 is the state before the first list. Null if there is no snapshot, for instance after opening a document.
    const SharedConst<GRep>* get(int list) const;
    void set(int list, const SharedConst<GRep>& grep);
    void forgetFrom(int list);
    bool isEmpty() const { return m_states == nullptr; }

private:
    struct States;
    States* m_states = nullptr;  // null for most elements
};

// Writes nothing. Changing the ids inside an element discards its snapshots.
template <class T>
struct FieldSerialiser;
template <>
struct FieldSerialiser<GeomSnapshots> {
    static void write(const GeomSnapshots& states, ObjectWriter& out);
    static void read(GeomSnapshots& states, ObjectReader& in);
    static bool visit(GeomSnapshots& states, FieldVisit& visit);
};
