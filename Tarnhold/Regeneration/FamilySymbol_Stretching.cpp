// Describes a type along its line, and makes a longer or shorter type from it.
#define A_SOURCE "Elem\\FamSymStretching"
#include "Family/Family.h"
#include "Formex/GeomGenerator.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Regeneration/FamSymGNodeStretcher.h"
#include "Regeneration/RegenTimer.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "Types/ControlIcon.h"
#include "Types/FamilySymbol.h"

// ---- Reference faces -----------------------------------------------------------------------------------------------

namespace {
// Whether the face is a plane that crosses the line at a right angle, so its normal runs along the
// line. Null faces and curved surfaces give false.
bool isSquareTo(const GLine& line, const Face* face) {
    const Plane* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    return plane && vecsAreParallel(plane->getNorm(), line.getDirection());
}

// Invisible reference faces are only described if they are handles. The position of such a handle is defined by a
// dimension to another face, so it moves with that face.
class RefFacePartners {
public:
    // Indexes the reference faces by tag, so that the other end of a dimension can be found. Tag
    // -1 means no tag, and such faces can't be looked up. The type and the line are kept by
    // reference and must outlive this object.
    RefFacePartners(const FamilySymbol& type, const GLine& line) : m_type(type), m_line(line) {
        for (int i = 0; i < type.getNumRefFaces(); ++i)
            if (const Face* face = type.getRefFace(i); face && face->getTag() != -1)
                m_faceOfTag[face->getTag()] = face;
    }
    bool isLeftOut(const Face& face) const { return !isShown(face) && findHandle(face) < 0; }
    // Only an invisible handle square to the line can have a partner. Its dimensions are tried in
    // order and the first that yields a face wins; null means that the face is described by its
    // own position.
    const Face* findPartner(const Face& face) const {
        const Arr<int>* dims = nullptr;
        const int handle = isShown(face) || !isSquareTo(m_line, &face) ? -1 : findHandle(face, &dims);
        if (handle >= 0 && dims)
            for (int dim : *dims)
                if (const Face* partner = findPartnerInDim(dim, handle))
                    return partner;
        return nullptr;
    }

private:
    bool isShown(const Face& face) const { return m_type.isRefFaceVisible(face.getTag()); }
    int findHandle(const Face& face, const Arr<int>** dims = nullptr) const {
        return m_type.findHandle(GeomRef(m_type.getId(), face.getTag()), dims);
    }
    // The dimension for the type's own length doesn't define a position.
    const Face* findPartnerInDim(int dim, int handle) const {
        // A handle can be either end of a dimension. For handle 3, the ends (3, 5) and (5, 3) both
        // lead to handle 5.
        ElementId param;
        int first = -1, second = -1;
        if (m_type.getHandleDim(dim, &param, &first, &second, nullptr))
            return A_WARNED(nullptr, "invalid handle dimension");
        if (m_type.getSymbolFamily()->isStretchParam(param))
            return nullptr;
        const GeomRef& other = m_type.getHandle(first == handle ? second : first, nullptr, nullptr, nullptr);
        // The other end only counts if it is a tagged reference face of this type and square to
        // the line as well; otherwise the dimension says nothing about a position along the line.
        const auto partner = m_faceOfTag.find(other.getGeomTag());
        return partner != m_faceOfTag.end() && isSquareTo(m_line, partner->second) ? partner->second : nullptr;
    }

    const FamilySymbol& m_type;
    const GLine& m_line;
    kvo::Map<int, const Face*> m_faceOfTag;
};

kvo::Set<int> collectRefFaceTags(const FamilySymbol& type) {
    kvo::Set<int> tags;
    for (int i = 0; i < type.getNumRefFaces(); ++i)
        if (const int tag = type.getRefFaceId(i); tag != -1)
            tags.insert(tag);
    return tags;
}
}  // namespace

// ---- Describing ----------------------------------------------------------------------------------------------------

Err FamilySymbol::generateStretchDescriptor(const GLine& line, Owner<FamSymStretchDescriptor>& descriptor) const {
    // Descriptors don't cover these, so they would be missing in the stretched type.
    if (m_bCantBeStretched || !m_textNoteData.empty() || !m_tagNoteData.empty() || !m_arrProfileLoops.empty() ||
        !m_pretaggingGNodes.empty() || !m_arrConnectorData.empty() || !m_arrFamSymRegenData.empty() ||
        !m_subInstData.empty() || !m_complexCutRefIds.empty() || !m_complexCutGeoms.empty() ||
        !m_closurePlanes.empty() || !m_lightSrcGReps.empty() || !m_imposterLightTrfs.empty() ||
        !m_notRotatedNodes.empty() || getNumCuts())
        return Err_Failure;
    // Comes after the check of the contents, so a preview with unsupported contents returns
    // Err_Failure, not Err_NotApplicable.
    if (isPreview())
        return Err_NotApplicable;
    // The type's id is the only argument given to the format, so each message passed here or to
    // fail must contain exactly one %d.
    const auto comment = [this](const char* format) {
        if (DebugModes::FamSymStretchingVerbose)
            FYI::fyiComment(AString::format(format, getId().getInt()));
    };
    const auto fail = [&](const char* reason) {
        comment(reason);
        return Err_Failure;
    };
    comment("FamSymStretching: generating stretch descriptor for %d");
    // A descriptor passed in is filled further instead of being replaced. After a failure it may
    // be partly filled, so callers must go by the returned error and not by whether it exists.
    if (!descriptor)
        descriptor.reset(new FamSymStretchDescriptor);
    if (descriptor->setLineDirIdx(line))
        return fail("FamSymStretching: no stretch descriptor for %d: setLineDirIdx failed");
    descriptor->processSymOrigin(line, m_origin);
    descriptor->processSymOutline(line, m_outline);
    if (descriptor->processMoveRestrictions(line, m_oFamMoveRestrictions.get()))
        return fail("FamSymStretching: no stretch descriptor for %d: processMoveRestrictions failed");
    descriptor->processControlIcons(line, m_controlIcons);

    // The order of nodes, reference faces and GRep is matched by
    // regenerateFromStretchDescriptorImpl; change both together.
    for (const GNode* node : m_nonBRepGeomPtrs)
        if (descriptor->addGNodes(line, node, false))
            return fail("FamSymStretching: no stretch descriptor for %d: non-brep ptrs not stretchable");
    const RefFacePartners partners(*this, line);
    for (const Face* face : m_refFaces)
        if (face && !partners.isLeftOut(*face) && descriptor->addGNodes(line, face, false, partners.findPartner(*face)))
            return fail("FamSymStretching: no stretch descriptor for %d: ref faces not stretchable");
    // The GRep is described together with the tags of the reference faces. A type without a GRep
    // still gets a descriptor, but regenerateFromStretchDescriptor doesn't accept it as a
    // prototype.
    const kvo::Set<int> tags = collectRefFaceTags(*this);
    if (getGRep() && descriptor->addGNodes(line, getGRep(), true, nullptr, &tags))
        return fail("FamSymStretching: no stretch descriptor for %d: GRep not stretchable");
    comment("FamSymStretching: stretch descriptor for %d generated successfully");
    return Err_Success;
}

// ---- Stretching ----------------------------------------------------------------------------------------------------

namespace {
// Makes both types use the same ids from now on. Returns false and changes nothing if they already differ.
bool takeOverIds(GeomGenerator* target, const GeomGenerator& source) {
    // The first id above all those the target has used. If its highest id is 41, this is 42, and
    // the source's new ids can only be added from 42 upwards.
    const int numIds = target->getGeomTable().getMaxId() + 1;
    const std::pair<const GeomHistTable*, const GeomHistTable*> tables[] = {
        {&target->getFaceHists(), &source.getFaceHists()},
        {&target->getEdgeHists(), &source.getEdgeHists()},
        {&target->getCurveHists(), &source.getCurveHists()}};
    bool hasAll = true;
    for (const auto& [own, other] : tables)
        for (int row = 0; row < other->size(); ++row) {
            const int id = other->getId(row), ownId = own->findId(other->getKeys(row));
            // The row is fine if both types give these keys the same id. The second test covers
            // keys that occur twice in the source: if they have ids 12 and 30 and both types look
            // them up as 12, the row with 30 is no conflict.
            if (ownId == id || (ownId >= 0 && other->findId(other->getKeys(row)) == ownId))
                continue;
            // Either the target knows the keys under another id, or it lacks them and the source's
            // id lies in the range that the target may already use for something else.
            if (ownId >= 0 || id < numIds)
                return false;
            hasAll = false;
        }
    // Appending waits until every row of all three tables has passed, which is what keeps the
    // target unchanged when false is returned.
    if (!hasAll)
        target->appendHistory(source);
    return true;
}

// The parts of a type that are stretched.
struct StretchedParts {
    // New parts are gathered here and swapped into the type only when all of them exist, so a
    // failure halfway leaves the type's old geometry in place.
    Owner<GNode> m_grep;
    OwnerArr<GNode> m_nodes;
    OwnerArr<Face> m_refFaces;
    OwnerArr<ControlIcon> m_icons;
};

// Processes the parts in the order in which they were described.
Err regenerateFromStretchDescriptorImpl(FamSymGNodeStretcher& stretcher, const FamilySymbol& prototype,
                                        StretchedParts* parts) {
    for (const GNode* source : prototype.getGenericNonBRepGeomPtrs()) {
        parts->m_nodes.append(stretcher.stretchNode(*source));
        if (!parts->m_nodes.back())
            return Err_Failure;
    }
    for (int i = 0; i < prototype.getNumRefFaces(); ++i) {
        const Face* source = prototype.getRefFace(i);
        // A null face in the prototype stays a null entry here. This keeps the indices equal in
        // both types, on which the copied m_idxOfFirstCoreLayerRefFace depends.
        Owner<GNode> face = source ? stretcher.stretchNode(*source) : nullptr;
        if (source && !face)
            return Err_Failure;
        parts->m_refFaces.append(Owner<Face>(static_cast<Face*>(face.release())));
    }
    // The prototype must have a GRep; regenerateFromStretchDescriptor checks this before the call.
    parts->m_grep = stretcher.stretchNode(*prototype.getGRep());
    return parts->m_grep ? Err_Success : Err_Failure;
}

// Returns the references with those to the old type pointing to the new one. Their geometry tags
// stay the same, which is only right because takeOverIds has given both types the same ids.
// References to other elements are passed through.
kvo::Set<GeomRef> aimAt(ElementId newId, const kvo::Set<GeomRef>& refs, ElementId oldId) {
    kvo::Set<GeomRef> aimed;
    for (GeomRef ref : refs) {
        if (ref.getElementId() == oldId)
            ref.setElementId(newId);
        aimed.insert(ref);
    }
    return aimed;
}

// Moves the planes of handles to their references.
void moveHandles(const FamSymGNodeStretcher& stretcher, const FamSymStretchDescriptor& descriptor,
                 FamSymHandleMgr* handles) {
    for (int i = 0; i < handles->getNumHandles(); ++i) {
        Plane plane;
        const int tag = handles->getHandle(i, &plane).getGeomTag();
        bool isAlong = false;
        StretchOffset offset;
        // Handles without a described offset, or whose reference doesn't lie along the line, keep
        // the plane they got from the prototype.
        if (!descriptor.getOffset({tag, StretchRefKey::Whole}, &isAlong, &offset) || !isAlong)
            continue;
        // The plane is shifted by the displacement of the line end to which the reference belongs,
        // so it keeps its orientation.
        plane.transform(Trf::translation(stretcher.getDisplacement(offset.m_endIdx)));
        handles->setHandlePlane(i, plane);
    }
}
}  // namespace

Err FamilySymbol::regenerateFromStretchDescriptor(const GLine& line, const GLine& prototypeLine,
                                                  const FamilySymbol* prototype) {
    RegenTimer timer(
        AString::format("FSRT:regenerateFromStretchDescriptor::generateStretchDescriptor of prototype [%s]: id = %d",
                        prototype->getFullName().c_str(), prototype->getId().getInt()));
    Owner<FamSymStretchDescriptor> descriptor;
    // The descriptor is made afresh from the prototype on each call. An Err_NotApplicable from a
    // preview prototype is also turned into a failure here.
    if (prototype->generateStretchDescriptor(prototypeLine, descriptor))
        return A_WARNED(Err_Failure, "Can't generate other stretch descriptor");
    timer.report();
    GeomStep *step = getFamSymBaseGStep(), *prototypeStep = prototype->getFamSymBaseGStep();
    if (!step || !prototypeStep || !prototype->getGRep())
        return A_WARNED(Err_InvalidInput, "bad call to regenerateFromStretchDescriptorImpl");
    // Comes before takeOverIds, the first call that can change this type.
    preTouch();
    const kvo::Set<int> refFaceTags = collectRefFaceTags(*prototype);
    const TessEpsCntrl eps(getSymbolFamily()->isModel() ? TessEpsCntrlType::Model : TessEpsCntrlType::Annotation);
    FamSymGNodeStretcher stretcher({prototypeLine, line, *descriptor, step, eps, &refFaceTags});
    StretchedParts parts;
    // The ids are aligned first, since the stretcher works with this type's step and the tags
    // copied below must mean the same in both types. The icons and parts are then made in turn,
    // and the first failure skips the rest.
    if (!takeOverIds(step, *prototypeStep) ||
        descriptor->getControlIcons(*prototype, prototypeLine, line, &parts.m_icons) ||
        regenerateFromStretchDescriptorImpl(stretcher, *prototype, &parts)) {
        if (DebugModes::FamSymStretchingVerbose) {
            dbgOut().printf("FamSymStretching: Failed to stretch %d from prototype %d\n", getId().getInt(),
                            prototype->getId().getInt());
            descriptor->dump(*prototype, dbgOut());
        }
        return Err_Failure;
    }

    // Nothing from here on returns an error, so the old shape can be given up. The type keeps its
    // own GRep object and only the contents are replaced.
    GRep* grep = getOrCreateAndAddBaseGRep();
    auto& stretched = static_cast<GGroup&>(*parts.m_grep);
    grep->clear();
    grep->assignGInfo(stretched);
    // Always takes the first node, as detaching moves the others up: A, B, C are attached in that
    // order and the loop ends when none is left.
    while (stretched.numSubNodes())
        grep->attachSubNode(stretched.detachSubNode(0));
    // The swaps leave the old parts in the local struct, which destroys them on return.
    m_nonBRepGeomPtrs.swap(parts.m_nodes);
    m_refFaces.swap(parts.m_refFaces);
    m_controlIcons.swap(parts.m_icons);
    m_origin = m_rotCenter = descriptor->getSymOrigin(line);
    m_outline = descriptor->getCollapsedOutline(line);
    // The handles are assigned from the prototype with this type's id, and their planes are still
    // the prototype's. They must be moved afterwards, as the assignment would overwrite moved
    // planes.
    m_handleMgr.assign(prototype->m_handleMgr, getId(), true);
    moveHandles(stretcher, *descriptor, &m_handleMgr);

    // Everything else is independent of the length.
    m_oFamMoveRestrictions = descriptor->getMoveRestrictions();
    *m_pMoveRestrictions = *prototype->m_pMoveRestrictions;
    m_strongRefs = aimAt(getId(), prototype->m_strongRefs, prototype->getId());
    m_flippedGeomRefHandlesSet = aimAt(getId(), prototype->m_flippedGeomRefHandlesSet, prototype->getId());
    m_gTagDirFlagsPairs = prototype->m_gTagDirFlagsPairs;
    m_geomTag2MaterialId = prototype->m_geomTag2MaterialId;
    m_geomTagOfDummyCurveRef = prototype->m_geomTagOfDummyCurveRef;
    m_idxOfFirstCoreLayerRefFace = prototype->m_idxOfFirstCoreLayerRefFace;
    m_labelParamTagInfo = prototype->m_labelParamTagInfo;
    std::copy_n(prototype->m_cutPlaneHeights, 2, m_cutPlaneHeights);
    m_faceBasedHostNormal = prototype->m_faceBasedHostNormal;
    m_bHasNothingVisible = prototype->m_bHasNothingVisible;
    m_visibilityIsOld = prototype->m_visibilityIsOld;
    // If the prototype has no history, this type's own table, if any, is left as it was.
    if (const ArrMembHistTable* history = prototype->getArrMembHistTable())
        getOrCreateArrMembHistTableFW()->assign(*history);

    // What was derived from the old geometry is dropped or computed again, which has to follow the
    // swaps and the refilling of the GRep. Otherwise cached ids and the bounding box would
    // describe the old length.
    invalidateNonBRepGeomIdsCache();
    getGeomTableForWrite().forgetNodes();
    GOutliner::computeAndSetBBox(grep);
    return Err_Success;
}
