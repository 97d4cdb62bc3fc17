// Solids and open shells of an element, as faces that share edges. This model is authoritative; the solid kernel works
// on copies of it. Operations either succeed completely or leave the geometry unchanged.
//
// The order is fixed: faces by ascending id, untagged ones last; outer loops before holes. So the result never depends
// on how the geometry was created.
//
// If you cut, mirror or stretch solids:
// - A cut may leave nothing. Check hasFaces() after each one, because operations fail for an empty solid.
// - A section exactly at an end face is empty. Move it inwards by more than the vertex tolerance, 1e-5.
// - The second solid of a boolean operation needs a generator, or its faces on the target get no ids.
// - Mirrored planes are left-handed: use their normal, never x cross y.
// - Before you stretch a solid into another type, call copyHistory() for its generators. Otherwise it gets new ids, and
//   all references to it are lost.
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

// The faces and edges of a solid, stored as one compact text; see GeomText.cpp.
class GeomBody {
public:
    GeomBody() = default;
    GeomBody(const GeomBody& other) { *this = other; }
    GeomBody& operator=(const GeomBody& other);  // copies keep their ids and share surfaces and curves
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
    Geometry(const Geometry& other);  // keeps ids
    Geometry& operator=(const Geometry& other);
    ~Geometry() override;

    // ---- Ids ------------------------------------------------------------------------------------------------------
    // The copy's faces, edges and curves get ids from the target generator. Their histories contain the source's ids.
    Owner<Geometry> copy(const GeomCopyData& data = GeomCopyData()) const;
    GeomGenerator* getGenerator() const {
        return m_generator.get();
    }  // for new faces and edges; null leaves them untagged
    void setGenerator(GeomGenerator* generator) { m_generator = generator; }
    // Gives the whole solid an id and returns it.
    int setGeometryTag(GeomGenerator* generator, const CurveHist& history);
    void unsetGeometryTag() { setTag(-1); }
    int getGeometryTag() const { return getTag(); }

    // ---- Content --------------------------------------------------------------------------------------------------
    int getNumFaces() const { return m_body.faces.size(); }
    bool hasFaces() const { return !m_body.faces.empty(); }
    Face* getFace(int index) const { return m_body.faces[index]; }
    bool hasFace(const Face* face) const;  // whether it is still part of the body
    Face* getFaceWithTag(int tag) const;   // null if not found
    Edge* getEdgeWithTag(int tag) const;
    int getNumEdges() const { return m_body.edges.size(); }
    Edge* getEdge(int index) const { return m_body.edges[index]; }
    void getEdges(Arr<Edge*>* edges) const;
    TessEpsCntrl getEpsCntrl() const { return TessEpsCntrl(m_epsType); }
    // Faces removed from the body. They can still be read until all steps of the element have run.
    int getNumConsumedFaces() const { return m_body.consumed.size(); }
    const Face* getConsumedFace(int index) const { return m_body.consumed[index]; }
    void dropConsumedFaces() { m_body.consumed.clear(); }

    // ---- Construction and simple edits ----------------------------------------------------------------------------
    // Adds a planar face bounded by closed loops. Its edges are named after the curves of the loops. Null if the loops
    // are unsuitable.
    Face* addFace(const Plane& plane, const OwnerArr<CurveLoop>& loops, const FaceHist* history = nullptr);
    Face* addFace(const Plane& plane, const CurveLoop& loop, const FaceHist* history = nullptr);
    Face* addFace(const Surface& surface, const CurveLoop& loop, const FaceHist* history = nullptr);  // on any surface
    Face* acquireFace(Owner<Face> face);          // a stand-alone face with its edges
    void acquireGeometry(Owner<Geometry> other);  // with all its ids
    void removeFace(Face* face);                  // leaves the shell open
    // Removes a region from the face on which it is painted.
    void removeFace(GFace* region, bool, const kvo::Set<int>*, Face* face, const void* = nullptr);
    void removeAll();

    // ---- Measures -------------------------------------------------------------------------------------------------
    double computeVolume() const;  // 0 for open shells
    double computeArea() const;
    bool isGeometryOpen() const;  // whether any edge lacks a second face
    // Checks that loops are closed, edges have two faces and the volume is positive. `reason` describes the problem.
    bool validate(const GeomValidationOptions& options = GeomValidationOptions(), AString* reason = nullptr) const;
    bool validate_() const { return validate(); }
    void getComponents(OwnerArr<Geometry>* components) const;  // each separate body

    // The section with a plane: one face per body, with all its outlines, facing in the direction of the plane's
    // normal.
    Err cutWithPlane(const Plane& plane, OwnerArr<Face>* sections) const;

    // GBRep
    int getNumGFaces() const override { return m_body.faces.size(); }
    const GFace* getGFace(int index) const override { return m_body.faces[index]; }

    // GNode
    Err transform(const Trf& trf) override;  // keeps ids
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
