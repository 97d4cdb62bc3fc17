// Solids and open shells of one element, as faces that share edges. This model is the truth; the solid kernel works on
// copies of it. Operations either succeed whole or leave the geometry as it was.
//
// Order is fixed: faces by ascending id, untagged ones last, outer loops before holes. What is made from them does not
// depend on how they came about.
//
// For everybody who cuts, mirrors or stretches solids:
// - A cut may leave nothing. Look at hasFaces() after each: an empty solid refuses the next one.
// - A section exactly in an end face is empty. Go inwards by more than the vertex tolerance, 1e-5.
// - The tool of a boolean needs a generator, or the faces that it leaves on the target stay without ids.
// - Planes that went through a mirror are left-handed: use their normal, never x cross y.
// - Before a solid is stretched into another type, copyHistory() of its generators comes first. Otherwise it gets new
// ids,
//   and what refers to it is lost.
#pragma once

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/GeomCopyData.h"
#include "Formex/GeomGenerator.h"
#include "Formex/TessEpsCntrl.h"
#include "Pictal/GBRep.h"

class AString;
class CurveLoop;
class FieldVisit;
class ObjectReader;
class ObjectWriter;
class Plane;
template <class T>
struct FieldSerialiser;

// The faces and edges of a solid. It is stored as one compact text; see GeomText.cpp.
class GeomBody {
public:
    GeomBody() = default;
    GeomBody(const GeomBody& other) { *this = other; }
    GeomBody& operator=(const GeomBody& other);  // ids stay, surfaces and curves are shared
    void swap(GeomBody& other) noexcept;
    friend void swap(GeomBody& a, GeomBody& b) noexcept { a.swap(b); }

    OwnerArr<Face> faces;
    OwnerArr<Edge> edges;
    OwnerArr<Face> consumed;  // not stored
};

struct GeomValidationOptions {
    int validationType = 1;
};

class Geometry : public GBRep {
    A_CLASS(Geometry)
public:
    explicit Geometry(const TessEpsCntrl& eps = TessEpsCntrl());
    Geometry(const Geometry& other);  // ids stay
    Geometry& operator=(const Geometry& other);
    ~Geometry() override;

    // ---- Ids ------------------------------------------------------------------------------------------------------
    // The copy's faces, edges and curves get ids of the target generator, with the source's ids in their histories.
    Owner<Geometry> copy(const GeomCopyData& data = GeomCopyData()) const;
    GeomGenerator* getGenerator() const {
        return m_generator.get();
    }  // of new faces and edges; null: they stay untagged
    void setGenerator(GeomGenerator* generator) { m_generator = generator; }
    // The solid as a whole may have an id too. Answers it.
    int setGeometryTag(GeomGenerator* generator, const CurveHist& history);
    void unsetGeometryTag() { setTag(-1); }
    int getGeometryTag() const { return getTag(); }

    // ---- Content --------------------------------------------------------------------------------------------------
    int getNumFaces() const { return m_body.faces.size(); }
    bool hasFaces() const { return !m_body.faces.empty(); }
    Face* getFace(int index) const { return m_body.faces[index]; }
    bool hasFace(const Face* face) const;  // it is part of the body still
    Face* getFaceWithTag(int tag) const;   // null when absent
    Edge* getEdgeWithTag(int tag) const;
    int getNumEdges() const { return m_body.edges.size(); }
    Edge* getEdge(int index) const { return m_body.edges[index]; }
    void getEdges(Arr<Edge*>* edges) const;
    TessEpsCntrl getEpsCntrl() const { return TessEpsCntrl(m_epsType); }
    // Faces that are no longer part of the body. They can be read until the element's steps have run.
    int getNumConsumedFaces() const { return m_body.consumed.size(); }
    const Face* getConsumedFace(int index) const { return m_body.consumed[index]; }
    void dropConsumedFaces() { m_body.consumed.clear(); }

    // ---- Building and plain edits ---------------------------------------------------------------------------------
    // A planar face inside closed loops; its edges are named after the loops' curves. Null when the loops are unfit.
    Face* addFace(const Plane& plane, const OwnerArr<CurveLoop>& loops, const FaceHist* history = nullptr);
    Face* addFace(const Plane& plane, const CurveLoop& loop, const FaceHist* history = nullptr);
    Face* addFace(const Surface& surface, const CurveLoop& loop, const FaceHist* history = nullptr);  // on any surface
    Face* acquireFace(Owner<Face> face);          // one that stands alone, with its edges
    void acquireGeometry(Owner<Geometry> other);  // all of it, ids as they are
    void removeFace(Face* face);                  // the shell is open there afterwards
    // With the face that it is painted on: a region.
    void removeFace(GFace* region, bool, const kvo::Set<int>*, Face* face, const void* = nullptr);
    void removeAll();

    // ---- Measures -------------------------------------------------------------------------------------------------
    double computeVolume() const;  // of open shells: 0
    double computeArea() const;
    bool isGeometryOpen() const;  // some edge has not two faces
    // Loops closed, edges paired, volume positive. The output tells what is wrong.
    bool validate(const GeomValidationOptions& options = GeomValidationOptions(), AString* reason = nullptr) const;
    bool validate_() const { return validate(); }
    void getComponents(OwnerArr<Geometry>* components) const;  // each body by itself

    // The section with a plane: one face for each body, with all its outlines. It looks the way the plane does.
    Err cutWithPlane(const Plane& plane, OwnerArr<Face>* sections) const;

    // GBRep
    int getNumGFaces() const override { return m_body.faces.size(); }
    const GFace* getGFace(int index) const override { return m_body.faces[index]; }

    // GNode
    Err transform(const Trf& trf) override;  // ids stay
    void addToBBox(Outline* box) const override;
    Reach getReach(const XYZ& direction) const;

    // AObject
    void fieldsReplaced_() override;

protected:
    GNode* deepCopy_() const override { return new Geometry(*this); }

private:
    friend class GeomEdit;

    int m_epsType = 0;
    WeakPointer<GeomGenerator> m_generator;
    GeomBody m_body;
};

template <>
struct FieldSerialiser<GeomBody> {
    static void write(const GeomBody& body, ObjectWriter& out);
    static void read(GeomBody& body, ObjectReader& in);
    static bool visit(GeomBody& body, FieldVisit& visit);
};
