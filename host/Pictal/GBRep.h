// The graphics library's view of solids and shells: a list of faces.
#pragma once

#include "Pictal/GFace.h"

class GFaceIter;

class GBRep : public GNode {
    A_CLASS(GBRep)
public:
    virtual int getNumGFaces() const = 0;
    virtual const GFace* getGFace(int index) const = 0;
    GFaceIter initIter() const;

    // GNode. The faces are not sub-nodes.
    int getNodeType() const override { return GNodeType::GBRep; }
};

// for (GFaceIter it(solid); !it.isDone(); it.increment()) ... it.getFace()
class GFaceIter {
public:
    explicit GFaceIter(const GBRep& brep, bool = false, bool = false) : m_brep(&brep) {}
    bool isDone() const { return m_index >= m_brep->getNumGFaces(); }
    void increment() { ++m_index; }
    const GFace* getFace() const { return m_brep->getGFace(m_index); }

private:
    const GBRep* m_brep;
    int m_index = 0;
};

inline GFaceIter GBRep::initIter() const { return GFaceIter(*this); }
