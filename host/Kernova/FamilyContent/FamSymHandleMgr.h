// The handles of a family type: references in its geometry that users can drag on an instance. Dimensions between two
// handles drive a parameter of the type.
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
    Plane m_plane;               // in type coordinates
    bool m_isReference = false;  // whether instances can be dimensioned to it
    bool m_alongCurve = false;   // whether it slides along the instance's driving curve
};

class FamSymHandleDim {
    A_RECORD(FamSymHandleDim)
public:
    ElementId m_paramId;
    int m_handles[2] = {-1, -1};
    XYZ m_dir;  // from the first handle to the second, in type coordinates
};

class FamSymHandleMgr {
    A_RECORD(FamSymHandleMgr)
public:
    bool isEmpty() const { return m_handles.empty(); }
    void clear();

    int getNumHandles() const { return m_handles.size(); }
    // An invalid reference if there is no such handle. The outputs may be null.
    const GeomRef& getHandle(int index, Plane* plane = nullptr, bool* isReference = nullptr,
                             bool* alongCurve = nullptr) const;
    // -1 if no handle has the reference. `dims` receives the indices of its dimensions, or null.
    int findHandle(const GeomRef& ref, const Arr<int>** dims = nullptr) const;
    void getHandleDims(int handle, const Arr<int>** dims) const;
    int getNumHandleDims() const { return m_dims.size(); }
    Err getHandleDim(int dim, ElementId* paramId, int* first = nullptr, int* second = nullptr,
                     double* dir = nullptr) const;

    // Returns the index. A reference that already exists keeps its index.
    int addHandle(const GeomRef& ref, const Plane& plane, bool isReference, bool alongCurve = false);
    int addHandleDim(ElementId paramId, int first, int second, const XYZ& dir);
    void setHandleRef(int handle, const GeomRef& ref);
    void setHandlePlane(int handle, const Plane& plane);
    void setIsReference(int handle, bool isReference);

    // Copies all handles. With `renameType`, references to the other type are replaced by references to this one.
    void assign(const FamSymHandleMgr& from, ElementId typeId, bool renameType);
    // Swaps only the references, not planes and dimensions.
    void partialSwap(FamSymHandleMgr* other);
    // Removes references that identify neither the type nor a member by its index.
    void removeInvalidSymIds(ElementId typeId);
    void transformDimDirs(const Trf& trf);
    void transformPlanes(const Trf& trf);
    void resetMap() { m_indexed = false; }  // call this after references were changed from outside

    void addDeletionParents(kvo::Set<ElementId>* parents) const;
    bool updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);  // true if a parameter was removed

    // Converts the parallel arrays of older documents.
    void setHandleArrFromGeomRefArr(const Arr<GeomRef>& refs);
    void setHandleArrFromPlaneArr(const OwnerArr<Plane>& planes);
    void setHandleDimArrFromParamIdArr(const Arr<ElementId>& params);
    void setHandleDimArrFromHandleIdxArr(const Arr<int>& handles);  // two handles per dimension
    void setHandleDimArrFromDirArr(const Arr<XYZ>& dirs);

private:
    void index() const;

    Arr<FamSymHandle> m_handles;
    Arr<FamSymHandleDim> m_dims;
    mutable bool m_indexed = false;
    mutable kvo::Map<GeomRef, int> m_handleOfRef;
    mutable Arr<Arr<int>> m_dimsOfHandle;
};
