/*
 * Stores the handles of a type and the dimensions between them, which refer to handles by index.
 * Handles are therefore never removed singly, and an obsolete reference or parameter is blanked in
 * place. Lookups by reference and from a handle to its dimensions go through an index that is
 * built on first use. Methods that change references, dimension ends or the size of an array reset
 * it, while planes, directions and flags aren't part of it. Documents with parallel arrays are
 * converted by setters that each fill in one field.
 */
#include "Kernova/FamilyContent/FamSymHandleMgr.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

A_RECORD_DEF(FamSymHandle)
A_FIELDS(FamSymHandle, 1, A_F(m_ref), A_F(m_plane), A_F(m_isReference), A_F(m_alongCurve))
A_RECORD_DEF(FamSymHandleDim)
A_FIELDS(FamSymHandleDim, 1, A_F(m_paramId), A_F(m_handles), A_F(m_dir))
A_RECORD_DEF(FamSymHandleMgr)
A_FIELDS(FamSymHandleMgr, 1, A_F(m_handles), A_F(m_dims))

void FamSymHandleMgr::clear() {
    m_handles.clear();
    m_dims.clear();
    resetMap();
}

// Const lookups may call this because the index is mutable. It also means that a lookup can write,
// so concurrent lookups need an index that is already built.
void FamSymHandleMgr::index() const {
    if (m_indexed)
        return;
    m_handleOfRef.clear();
    // Clearing before resizing empties the lists of handles that remain; otherwise old dimensions
    // would be listed again.
    m_dimsOfHandle.clear();
    m_dimsOfHandle.resize(m_handles.size());
    for (int i = 0; i < m_handles.size(); ++i)
        m_handleOfRef.emplace(m_handles[i].m_ref, i);
    // Dimension 2 between handles 0 and 3 is entered in the lists of both. Ends that are -1 or out
    // of range are skipped, since nothing checks them when a dimension is added.
    for (int i = 0; i < m_dims.size(); ++i)
        for (int handle : m_dims[i].m_handles)
            if (handle >= 0 && handle < m_handles.size())
                m_dimsOfHandle[handle].push_back(i);
    m_indexed = true;
}

const GeomRef& FamSymHandleMgr::getHandle(int index, Plane* plane, bool* isReference, bool* alongCurve) const {
    // Static, because the method returns a reference that must outlive the call. The outputs
    // aren't touched in this case.
    static const GeomRef kNone;
    if (index < 0 || index >= m_handles.size())
        return kNone;
    const FamSymHandle& handle = m_handles[index];
    if (plane)
        *plane = handle.m_plane;
    if (isReference)
        *isReference = handle.m_isReference;
    if (alongCurve)
        *alongCurve = handle.m_alongCurve;
    // Refers into m_handles, so copy it before adding handles.
    return handle.m_ref;
}

// The list given through `dims` belongs to the index and only holds until that is rebuilt. For an
// unknown reference it becomes null.
int FamSymHandleMgr::findHandle(const GeomRef& ref, const Arr<int>** dims) const {
    index();
    const auto entry = m_handleOfRef.find(ref);
    const int handle = entry == m_handleOfRef.end() ? -1 : entry->second;
    if (dims)
        getHandleDims(handle, dims);
    return handle;
}

void FamSymHandleMgr::getHandleDims(int handle, const Arr<int>** dims) const {
    index();
    *dims = handle >= 0 && handle < m_handles.size() ? &m_dimsOfHandle[handle] : nullptr;
}

Err FamSymHandleMgr::getHandleDim(int dim, ElementId* paramId, int* first, int* second, double* dir) const {
    if (dim < 0 || dim >= m_dims.size())
        return Err_InvalidInput;
    const FamSymHandleDim& data = m_dims[dim];
    if (paramId)
        *paramId = data.m_paramId;
    if (first)
        *first = data.m_handles[0];
    if (second)
        *second = data.m_handles[1];
    // `dir` needs room for three numbers.
    for (int i = 0; dir && i < 3; ++i)
        dir[i] = data.m_dir.data()[i];
    return Err_Success;
}

int FamSymHandleMgr::addHandle(const GeomRef& ref, const Plane& plane, bool isReference, bool alongCurve) {
    // For a known reference, the plane and flags passed here are ignored; use the setters to
    // change them.
    const int known = findHandle(ref);
    if (known >= 0)
        return known;
    FamSymHandle handle;
    handle.m_ref = ref;
    handle.m_plane = plane;
    handle.m_isReference = isReference;
    handle.m_alongCurve = alongCurve;
    m_handles.push_back(handle);
    // Without this, findHandle would miss the new handle and a later call would add it twice. The
    // next lookup rebuilds the whole index, so adding n handles takes time in the order of n
    // squared.
    resetMap();
    return m_handles.size() - 1;
}

// Dimensions aren't compared with existing ones, so the same call made twice adds two.
int FamSymHandleMgr::addHandleDim(ElementId paramId, int first, int second, const XYZ& dir) {
    FamSymHandleDim dim;
    dim.m_paramId = paramId;
    dim.m_handles[0] = first;
    dim.m_handles[1] = second;
    dim.m_dir = dir;
    m_dims.push_back(dim);
    resetMap();
    return m_dims.size() - 1;
}

// Unlike getHandle, this and the next two setters don't check the index.
void FamSymHandleMgr::setHandleRef(int handle, const GeomRef& ref) {
    m_handles[handle].m_ref = ref;
    resetMap();
}

void FamSymHandleMgr::setHandlePlane(int handle, const Plane& plane) { m_handles[handle].m_plane = plane; }

void FamSymHandleMgr::setIsReference(int handle, bool isReference) { m_handles[handle].m_isReference = isReference; }

void FamSymHandleMgr::assign(const FamSymHandleMgr& from, ElementId typeId, bool renameType) {
    *this = from;
    // References without a valid element id are left alone, as they don't name the other type.
    if (renameType)
        for (FamSymHandle& handle : m_handles)
            if (handle.m_ref.getElementId().isValid())
                handle.m_ref.setElementId(typeId);
    resetMap();
}

void FamSymHandleMgr::partialSwap(FamSymHandleMgr* other) {
    // With 2 and 5 handles, both sides end up with 5. The padded handles have default planes, and
    // the shorter side receives three more references.
    const int count = std::max(m_handles.size(), other->m_handles.size());
    m_handles.resize(count);
    other->m_handles.resize(count);
    for (int i = 0; i < count; ++i)
        std::swap(m_handles[i].m_ref, other->m_handles[i].m_ref);
    resetMap();
    other->resetMap();
}

void FamSymHandleMgr::removeInvalidSymIds(ElementId typeId) {
    // Only the element id is cleared. The handle stays in its place, so the dimensions still point
    // to the right ones.
    for (FamSymHandle& handle : m_handles)
        if (handle.m_ref.getElementId().isValid() && handle.m_ref.getElementId() != typeId)
            handle.m_ref.setElementId(ElementId());
    resetMap();
}

// Separate from transformPlanes, so moving a whole type takes both calls.
void FamSymHandleMgr::transformDimDirs(const Trf& trf) {
    for (FamSymHandleDim& dim : m_dims)
        dim.m_dir = trf.mapVector(dim.m_dir);
}

void FamSymHandleMgr::transformPlanes(const Trf& trf) {
    for (FamSymHandle& handle : m_handles)
        handle.m_plane.transform(trf);
}

void FamSymHandleMgr::addDeletionParents(kvo::Set<ElementId>* parents) const {
    for (const FamSymHandleDim& dim : m_dims)
        if (dim.m_paramId.isValid())
            parents->insert(dim.m_paramId);
}

bool FamSymHandleMgr::updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    bool changed = false;
    for (FamSymHandleDim& dim : m_dims)
        if (dim.m_paramId.isValid() && isDeleted(dim.m_paramId)) {
            // The dimension remains without a parameter, because erasing it would shift the
            // indices of those after it.
            dim.m_paramId = ElementId();
            changed = true;
        }
    return changed;
}

// ---- Older documents ------------------------------------------------------------------------------------------------

void FamSymHandleMgr::setHandleArrFromGeomRefArr(const Arr<GeomRef>& refs) {
    // The setters for older documents only ever enlarge the array, so they can be called in
    // whatever order the old fields are read, even if their lengths differ.
    m_handles.resize(std::max(m_handles.size(), refs.size()));
    for (int i = 0; i < refs.size(); ++i)
        m_handles[i].m_ref = refs[i];
    resetMap();
}

void FamSymHandleMgr::setHandleArrFromPlaneArr(const OwnerArr<Plane>& planes) {
    m_handles.resize(std::max(m_handles.size(), planes.size()));
    // A missing plane leaves the handle with the one it has.
    for (int i = 0; i < planes.size(); ++i)
        if (planes[i])
            m_handles[i].m_plane = *planes[i];
}

void FamSymHandleMgr::setHandleDimArrFromParamIdArr(const Arr<ElementId>& params) {
    m_dims.resize(std::max(m_dims.size(), params.size()));
    for (int i = 0; i < params.size(); ++i)
        m_dims[i].m_paramId = params[i];
    resetMap();
}

// The values {0, 1, 1, 4} become dimension 0 between handles 0 and 1 and dimension 1 between 1 and
// 4. An unpaired last value is ignored.
void FamSymHandleMgr::setHandleDimArrFromHandleIdxArr(const Arr<int>& handles) {
    m_dims.resize(std::max(m_dims.size(), handles.size() / 2));
    for (int i = 0; i + 1 < handles.size(); i += 2) {
        m_dims[i / 2].m_handles[0] = handles[i];
        m_dims[i / 2].m_handles[1] = handles[i + 1];
    }
    resetMap();
}

void FamSymHandleMgr::setHandleDimArrFromDirArr(const Arr<XYZ>& dirs) {
    m_dims.resize(std::max(m_dims.size(), dirs.size()));
    for (int i = 0; i < dirs.size(); ++i)
        m_dims[i].m_dir = dirs[i];
}
