// The handles of a family type: references of its geometry that users may drag on an instance. Dimensions lie between
// two of them and drive a parameter of the type.
#pragma once
#include "Formex/Plane.h"
#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/GeomRef.h"

class FamSymHandle {
    A_RECORD(FamSymHandle)
public:
    GeomRef m_ref;
    Plane m_plane;               // in the coordinates of the type
    bool m_isReference = false;  // instances can be dimensioned to it
    bool m_alongCurve = false;   // it slides along the instance's driving curve
};

class FamSymHandleDim {
    A_RECORD(FamSymHandleDim)
public:
    ElementId m_paramId;
    int m_handles[2] = {-1, -1};
    XYZ m_dir;  // from the first handle to the second, in the coordinates of the type
};

class FamSymHandleMgr {
    A_RECORD(FamSymHandleMgr)
public:
    bool isEmpty() const { return m_handles.empty(); }
    void clear();

    int getNumHandles() const { return m_handles.size(); }
    // The invalid reference when there is no such handle. The outputs may be null.
    const GeomRef& getHandle(int index, Plane* plane = nullptr, bool* isReference = nullptr,
                             bool* alongCurve = nullptr) const;
    // -1 when no handle has the reference. `dims`: the indices of its dimensions, or null.
    int findHandle(const GeomRef& ref, const Arr<int>** dims = nullptr) const;
    void getHandleDims(int handle, const Arr<int>** dims) const;
    int getNumHandleDims() const { return m_dims.size(); }
    Err getHandleDim(int dim, ElementId* paramId, int* first = nullptr, int* second = nullptr,
                     double* dir = nullptr) const;

    // The index; a reference that is there already keeps its own.
    int addHandle(const GeomRef& ref, const Plane& plane, bool isReference, bool alongCurve = false);
    int addHandleDim(ElementId paramId, int first, int second, const XYZ& dir);
    void setHandleRef(int handle, const GeomRef& ref);
    void setHandlePlane(int handle, const Plane& plane);
    void setIsReference(int handle, bool isReference);

    // Takes over all handles; those in `from` that name the other type name this one afterwards when asked for.
    void assign(const FamSymHandleMgr& from, ElementId typeId, bool renameType);
    // Exchanges the references only. Planes and dimensions stay.
    void partialSwap(FamSymHandleMgr* other);
    // References that name another element than the type and no member by its index are of no use any more.
    void removeInvalidSymIds(ElementId typeId);
    void transformDimDirs(const Trf& trf);
    void transformPlanes(const Trf& trf);
    void resetMap() { m_indexed = false; }  // after references were changed from outside

    void addDeletionParents(kvo::Set<ElementId>* parents) const;
    bool updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);  // true when a parameter went

    // From the parallel arrays that older documents hold.
    void setHandleArrFromGeomRefArr(const Arr<GeomRef>& refs);
    void setHandleArrFromPlaneArr(const OwnerArr<Plane>& planes);
    void setHandleDimArrFromParamIdArr(const Arr<ElementId>& params);
    void setHandleDimArrFromHandleIdxArr(const Arr<int>& handles);  // two for each dimension
    void setHandleDimArrFromDirArr(const Arr<XYZ>& dirs);

private:
    void index() const;

    Arr<FamSymHandle> m_handles;
    Arr<FamSymHandleDim> m_dims;
    mutable bool m_indexed = false;
    mutable kvo::Map<GeomRef, int> m_handleOfRef;
    mutable Arr<Arr<int>> m_dimsOfHandle;
};
