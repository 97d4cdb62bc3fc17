// Assigns material, pattern and line styles to faces created by cutting a view.
#pragma once

#include "Ostrel/AObject.h"

class Element;
class GFace;
class Geometry;

class GenericFaceFinisherBase : public AObject {
    A_CLASS(GenericFaceFinisherBase)
public:
    virtual void finishFace(const Element* element, Geometry* geometry, GFace* face) = 0;
    virtual GenericFaceFinisherBase* clone() const = 0;  // owned by the caller
};

// Leaves the faces unchanged.
class DummyFaceFinisher : public GenericFaceFinisherBase {
    A_CLASS(DummyFaceFinisher)
public:
    void finishFace(const Element*, Geometry*, GFace*) override {}
    GenericFaceFinisherBase* clone() const override { return new DummyFaceFinisher; }
};
