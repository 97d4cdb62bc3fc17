// Owns a solid under construction together with the generator that names its parts.
#pragma once

#include "Formex/Geometry.h"

class GeometryOwner {
public:
    // Uses the generator of another solid or of a step.
    GeometryOwner(Owner<Geometry> geometry, GeomGenerator* generator) : m_geometry(std::move(geometry)) {
        m_geometry->setGenerator(generator);
    }
    // Uses its own generator, which is destroyed with this object; the ids are kept.
    GeometryOwner(Owner<Geometry> geometry, Owner<GeomGenerator> generator)
        : m_generator(std::move(generator)), m_geometry(std::move(geometry)) {
        m_geometry->setGenerator(m_generator.get());
    }

    Geometry* get() const { return m_geometry.get(); }
    Geometry* operator->() const { return m_geometry.get(); }
    Geometry& operator*() const { return *m_geometry; }
    // The returned solid has no generator.
    Owner<Geometry> release() {
        m_geometry->setGenerator(nullptr);
        return std::move(m_geometry);
    }

private:
    Owner<GeomGenerator> m_generator;
    Owner<Geometry> m_geometry;
};
