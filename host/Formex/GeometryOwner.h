// Holds a solid while it is being built, together with the generator that names its parts.
#pragma once

#include "Formex/Geometry.h"

class GeometryOwner {
public:
    // With the generator of another solid or of a step.
    GeometryOwner(Owner<Geometry> geometry, GeomGenerator* generator) : m_geometry(std::move(geometry)) {
        m_geometry->setGenerator(generator);
    }
    // With one of its own, which goes with this object; the ids stay.
    GeometryOwner(Owner<Geometry> geometry, Owner<GeomGenerator> generator)
        : m_generator(std::move(generator)), m_geometry(std::move(geometry)) {
        m_geometry->setGenerator(m_generator.get());
    }

    Geometry* get() const { return m_geometry.get(); }
    Geometry* operator->() const { return m_geometry.get(); }
    Geometry& operator*() const { return *m_geometry; }
    // Without its generator.
    Owner<Geometry> release() {
        m_geometry->setGenerator(nullptr);
        return std::move(m_geometry);
    }

private:
    Owner<GeomGenerator> m_generator;
    Owner<Geometry> m_geometry;
};
