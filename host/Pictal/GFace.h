// The graphics library's view of a face: its style, material and pattern, and regions painted on it.
#pragma once

#include "Pictal/GFilling.h"
#include "Pictal/GNode.h"

class GeomBody;
template <class T>
struct FieldSerialiser;

class GFace : public GNode {
    A_CLASS(GFace)
public:
    bool isActive() const { return hasFlag(NodeFlag::Live); }  // whether it is part of its body
    bool isFaceVisible() const { return !isHidden(); }
    ElementId getRenderStyleId() const { return m_renderStyleId; }  // the material
    void setRenderStyleId(ElementId id) { m_renderStyleId = id; }
    const GFilling* getFilling() const { return m_oFilling.get(); }
    GFilling* getFillingForWrite();  // creates one if necessary
    void removeFilling() { m_oFilling.reset(); }

    int getNumRegions() const { return m_regions.size(); }
    const GFace* getRegion(int index) const { return m_regions[index]; }
    GFace* getRegion(int index) { return m_regions[index]; }
    void acquireOneFaceRegion(Owner<GFace> region);
    Owner<GFace> releaseRegion(const GFace* region);  // null if it isn't a region of this face
    void transformContent(const Trf& trf);            // the pattern and the regions

    // GNode
    int getNodeType() const override { return GNodeType::Face; }

protected:
    GFace();
    GFace(const GFace& other);

private:
    friend struct FieldSerialiser<GeomBody>;
    ElementId m_renderStyleId;
    Owner<GFilling> m_oFilling;
    OwnerArr<GFace> m_regions;
};

class GFaceRegionIter {
public:
    explicit GFaceRegionIter(const GFace& face) : m_face(face) {}
    bool isDone() const { return m_index >= m_face.getNumRegions(); }
    void increment() { ++m_index; }
    const GFace* getRegion() const { return m_face.getRegion(m_index); }

private:
    const GFace& m_face;
    int m_index = 0;
};

// The material of the adjacent faces, for a face without its own. Returns the one along most of its boundary. With the
// flag, all adjacent faces must have the same material.
ElementId getFaceRenderStyleIdFromNeighborFaces(const GFace& face, bool onlyWhenAllAgree);
