// The placement points of adaptive families: their positions in a type, and what the points of an instance are hosted
// on.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Trf.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Document/GeomRef.h"

// A named position that can be edited in place. Both location getters return a pointer to the same
// member, so a change through one shows in the other, and the pointer is valid only as long as
// this object.
class FamilyPointLocation : public ReferenceableClass {
public:
    FamilyPointLocation() = default;
    FamilyPointLocation(const AString& name, const Trf& location) : m_name(name), m_location(location) {}

    // Returns a copy, which a later setName doesn't affect.
    AString getName() const { return m_name; }
    void setName(AString name) { m_name = std::move(name); }
    Trf* getLocation() { return getLocation_(); }  // for reading and writing
    Trf* getPointLocation() { return getLocation_(); }
    void setTrf(const Trf& location) { setTrf_(location); }

private:
    Trf* getLocation_() { return &m_location; }
    void setTrf_(const Trf& location) { m_location = location; }

    AString m_name;
    Trf m_location;
};

// Adds a geometry reference to the name and position. Its getters return const references, so
// changes must go through the setters; a reference obtained earlier shows the new value
// afterwards.
class FamilyPointPlacementReference {
public:
    FamilyPointPlacementReference() = default;
    FamilyPointPlacementReference(const AString& name, const Trf& trf, const GeomRef& ref)
        : m_name(name), m_trf(trf), m_geomRef(ref) {}

    const AString& getName() const { return m_name; }
    void setName(const AString& name) { m_name = name; }
    const Trf& getTrf() const { return m_trf; }
    void setTrf(const Trf& trf) { m_trf = trf; }
    const GeomRef& getGeomRef() const { return m_geomRef; }
    void setGeomRef(const GeomRef& ref) { m_geomRef = ref; }

private:
    AString m_name;
    Trf m_trf;
    GeomRef m_geomRef;
};
