// Gives the faces that a view's cut makes their material, pattern and line styles.
#pragma once

#include "Ostrel/AObject.h"

class Element;
class GFace;
class Geometry;

class GenericFaceFinisherBase : public AObject {
    A_CLASS(GenericFaceFinisherBase)
public:
    virtual void finishFace(const Element* element, Geometry* geometry, GFace* face) = 0;
    virtual GenericFaceFinisherBase* clone() const = 0;  // the caller's
};

// Leaves them as they are.
class DummyFaceFinisher : public GenericFaceFinisherBase {
    A_CLASS(DummyFaceFinisher)
public:
    void finishFace(const Element*, Geometry*, GFace*) override {}
    GenericFaceFinisherBase* clone() const override { return new DummyFaceFinisher; }
};
