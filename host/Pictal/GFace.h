// A face as graphics see it: its style, its material, its pattern, and regions painted on it.
#pragma once

#include "Pictal/GFilling.h"
#include "Pictal/GNode.h"

class GeomBody;
template <class T>
struct FieldSerialiser;

class GFace : public GNode {
    A_CLASS(GFace)
public:
    bool isActive() const { return hasFlag(NodeFlag::Live); }  // part of its body
    bool isFaceVisible() const { return !isHidden(); }
    ElementId getRenderStyleId() const { return m_renderStyleId; }  // the material
    void setRenderStyleId(ElementId id) { m_renderStyleId = id; }
    const GFilling* getFilling() const { return m_oFilling.get(); }
    GFilling* getFillingForWrite();  // makes one
    void removeFilling() { m_oFilling.reset(); }

    int getNumRegions() const { return m_regions.size(); }
    const GFace* getRegion(int index) const { return m_regions[index]; }
    GFace* getRegion(int index) { return m_regions[index]; }
    void acquireOneFaceRegion(Owner<GFace> region);
    Owner<GFace> releaseRegion(const GFace* region);  // null when it is not one of this face
    void transformContent(const Trf& trf);            // the pattern and the regions go with the face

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

// The material of the faces around, for a face that has none of its own: that along the longest part of its boundary.
// The flag asks that all of them agree.
ElementId getFaceRenderStyleIdFromNeighborFaces(const GFace& face, bool onlyWhenAllAgree);
