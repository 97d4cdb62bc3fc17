// Converts families hosted by walls, floors, roofs or ceilings into work-plane-based ones that sit
// on a face, by replacing the sample host with an extrusion. convertInternal finds the family in
// its content document, opens a transaction there and in the calling document, and runs
// FaceHostConversion. One of its steps calls convertInternal again for nested families, and a
// shared set of visited families ends the recursion. The steps pass results on through members,
// above all the new host and the map from old to new elements, so their order is fixed. The
// exported functions test whether a family qualifies, convert it and regenerate the calling
// document.
#define A_SOURCE "Elem\\FaceHostConverter"
#include "Authoring/FaceHostConverter.h"

#include "Authoring/HostReplacement.h"
#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Graphics/ControlIconElem.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/FamilyContentForms.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Links/CopyWatchUtil.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

constexpr int kVersionsOfFaceBasedFamilies[] = {2659, 2660};  // when first loaded, and when last loaded

using VisitedFamilies = kvo::Set<std::pair<const ADocument*, ElementId>>;

// ---- Uncommitted changes in the family's own document --------------------------------------------------------------

class DrivenTransactionScope {
public:
    // Starts a transaction in the content document that is tied to the one in doc. If the family
    // has no FamilyDocument, nothing is started, and commit fails later.
    DrivenTransactionScope(ADocument* doc, ADocument* content, ElementId familyId) : m_doc(doc), m_familyId(familyId) {
        if (getFamilyDocument())
            FamilyDocument::startDrivenTransactionIfNeeded(doc, content,
                                                           "ContentADoc__convertFamilyToFaceHostBasedInternal");
    }
    // Rolls back unless commit was called, which covers each early return from the conversion.
    ~DrivenTransactionScope() {
        if (FamilyDocument* document = m_isPending ? getFamilyDocument() : nullptr)
            document->rollBackDrivenTransaction(m_doc, getName());
    }
    DrivenTransactionScope(const DrivenTransactionScope&) = delete;
    DrivenTransactionScope& operator=(const DrivenTransactionScope&) = delete;

    Err commit() {
        // Cleared before the attempt, so the destructor doesn't roll back after a commit that
        // failed.
        m_isPending = false;
        FamilyDocument* document = getFamilyDocument();
        return document ? document->commitDrivenTransaction(m_doc, getName()) : Err_Failure;
    }

private:
    // Looks the family up by id on each call instead of keeping a pointer. If it has disappeared
    // in the meantime, the result is null with a warning.
    FamilyDocument* getFamilyDocument() const {
        auto* family = m_doc->getElementAs<Family>(m_familyId);
        FamilyDocument* document = family ? family->getFamilyDocumentFW() : nullptr;
        if (!document)
            A_WARN(family ? "DrivenTransactionScope: no FamilyDocument" : "DrivenTransactionScope: no family");
        return document;
    }
    // Doesn't check for a missing family. Call it only after getFamilyDocument has returned a
    // document, which proves that the family exists.
    AString getName() const { return m_doc->getElementAs<Family>(m_familyId)->getName(); }

    ADocument* m_doc;
    ElementId m_familyId;
    bool m_isPending = true;
};

// ---- A single family -----------------------------------------------------------------------------------------------

Err convertInternal(ADocument* doc, ElementId familyId, VisitedFamilies* visited);

// Carries out one conversion; create a new object for each family. The work is done in the
// document of `family`, while `outer` only receives the same settings. Both are the same object if
// the family has no content document.
class FaceHostConversion {
public:
    // `family` is the one in its content document, `outer` the one in the calling document.
    FaceHostConversion(Family* family, Family* outer, VisitedFamilies* visited)
        : m_family(family), m_outer(outer), m_doc(family->getDocument()), m_visited(visited) {}

    Err execute() {
        // The order matters. replaceHost must read the old host type before changeFamilies
        // overwrites it. findFaces needs the forms made by replaceOpenings, regenerated.
        // retargetReferences collects voids that cutVoids then uses, and finish gives up the old
        // host only after its geometry has served to find matching faces. The first error ends the
        // sequence, and the caller rolls back.
        static constexpr Err (FaceHostConversion::*kSteps[])() = {
            &FaceHostConversion::checkParts,         &FaceHostConversion::convertNestedFamilies,
            &FaceHostConversion::replaceHost,        &FaceHostConversion::changeFamilies,
            &FaceHostConversion::regenerate,         &FaceHostConversion::chooseHostFace,
            &FaceHostConversion::putHostOnRefPlane,  &FaceHostConversion::replaceOpenings,
            &FaceHostConversion::regenerate,         &FaceHostConversion::findFaces,
            &FaceHostConversion::retargetReferences, &FaceHostConversion::cutVoids,
            &FaceHostConversion::moveContents,       &FaceHostConversion::finish};
        const FamIdSetter drawnInFamily(m_doc, m_family->getId());
        for (const auto step : kSteps)
            if (const Err err = (this->*step)())
                return err;
        return Err_Success;
    }

private:
    // Everything in the family, including what the conversion has added.
    std::vector<Element*> getContents() const {
        // The result is a snapshot, so callers can add elements or mark them moribund while they
        // loop. Elements added during a loop show up only in the next call. Moribund ones are left
        // out, which hides openings that have been replaced from the later steps.
        std::vector<Element*> contents;
        for (ElementId id : m_family->getContents().getIds())
            if (Element* element = m_doc->getElement(id); element && !element->isMoribund())
                contents.push_back(element);
        return contents;
    }
    template <class Work>
    void forBothFamilies(Work work) {
        work(m_family);
        // Without this test, a family that has no content document would be changed twice.
        if (m_outer != m_family)
            work(m_outer);
    }

    // A family with components placed in its sample host can't be converted, because they would lose their host.
    Err checkParts() {
        const ElementId hostId = m_family->getDummyRefId(0);
        for (const Element* element : getContents())
            if (const auto* part = asKindOf<FamilyInstance>(element); part && part->getHostId() == hostId)
                return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: the host contains a nested component.");
        return Err_Success;
    }

    // Gathers the ids in a set first, so a family with five instances is converted once.
    // Err_NotApplicable is no failure here: a nested family that is unhosted, or is already based
    // on a level or work plane, stays as it is.
    Err convertNestedFamilies() {
        kvo::Set<ElementId> nested;
        for (const Element* element : getContents())
            if (const auto* instance = asKindOf<FamilyInstance>(element))
                if (const ElementId id = instance->getFamInstFamilyId(); id.isValid() && id != m_family->getId())
                    nested.insert(id);
        for (ElementId id : nested)
            if (const Err err = convertInternal(m_doc, id, m_visited); err && err != Err_NotApplicable)
                return err;
        return Err_Success;
    }

    Err replaceHost() {
        // Type and id are saved now because changeFamilies sets the family to FamHost::WorkPlane
        // and to the new host. Later steps still choose face and offset by the old type, and
        // recognize references by the old id.
        m_hostType = m_family->getHostType(0);
        m_oldHostId = m_family->getDummyRefId(0);
        const Element* host = m_doc->getElement(m_oldHostId);
        if (!host)
            return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: dummy host missing.");
        if (const Err err = makeExtrusionFromBBox(m_doc, host, false, 0.0, 0.0, {}, &m_host))
            return err;
        // From here on, a reference to the old host can be translated to the new form.
        // replaceOpenings adds its pairs to the same map.
        m_replacements[m_oldHostId] = m_host.form->getId();
        setElemDeletableInFamily(m_host.form, false);
        return Err_Success;
    }

    // Gives the family the same host type, flags, elevation parameter and load versions in both
    // documents. The types in the content document get the elevation as well, each through
    // setElevation.
    Err changeFamilies() {
        const ParamStorage elevation(getDefaultElevParamVal2WPBFams(m_doc));
        m_family->updateDummyRefIds({m_host.form->getId()});
        forBothFamilies([&](Family* family) {
            family->updateDummyRefTypeId(FamHost::WorkPlane);
            family->setWorkPlaneBased(true);
            if (m_hostType == FamHost::Wall)
                family->setIsVertical(false);
            family->addUserParam(FAMILY_WPB_DEFAULT_ELEVATION, elevation, true);
            setElevation(family->getDefaultParamsForWrite(), elevation);
            family->setAppVersionAtInitialLoadFam(kVersionsOfFaceBasedFamilies[0]);
            family->setAppVersionAtLoadFam(kVersionsOfFaceBasedFamilies[1]);
        });
        for (Element* element : getContents())
            if (auto* type = asKindOf<FamilySymbol>(element))
                setElevation(type->getParamsForWrite(), elevation);
        m_outer->markAtomTouched(AtomType::FamilyContents);
        return Err_Success;
    }
    void setElevation(FamilyParams* params, const ParamStorage& elevation) const {
        // setParam returns an error if the value can't be set on an existing entry; the parameter
        // is then added with the same value.
        if (params->setParam(FAMILY_WPB_DEFAULT_ELEVATION, elevation))
            params->addParam(m_doc, FAMILY_WPB_DEFAULT_ELEVATION, elevation);
    }

    // Runs twice: first so that the new host has faces for chooseHostFace, then so that the forms
    // of the replaced openings have theirs for findFaces.
    Err regenerate() {
        if (m_doc->regenerate(RegenerateOptions("`anonymous-namespace'::convertFamilyToFaceHostBasedInternal")))
            return A_WARNED(Err_Failure,
                            "convertFamilyToFaceHostBased: error during regenerating after extrusion creation.");
        return Err_Success;
    }

    // The side on which components are placed: the outside of walls, the top of floors and roofs, the underside of
    // ceilings. A family that was drawn on the inside of its sample wall ends up behind the face.
    Err chooseHostFace() {
        // Selects one of the extrusion's two end faces: 1 for walls and floors, 0 for roofs and
        // ceilings. With any other host type it stays -1, and the conversion continues after a
        // warning without setting a host face.
        int end = -1;
        if (m_hostType == FamHost::Wall || m_hostType == FamHost::Floor)
            end = 1;
        else if (m_hostType == FamHost::Roof || m_hostType == FamHost::Ceiling)
            end = 0;
        else
            A_WARN("convertFamilyToFaceHostBasedInternal: Unknown host type, faceGeomRef not set.");
        const int face = end < 0 ? -1 : m_host.form->getEndFaceId(end);
        if (face >= 0)
            m_family->setHostFaceGeomRef(GeomRef(m_host.form->getId(), face));
        return Err_Success;
    }

    // Locks the new host to a reference plane, with which the author can move it. The plane needs a view that shows it.
    Err putHostOnRefPlane() {
        const DBView* owner = nullptr;
        for (const DBView* view : m_doc->getAllDBViews()) {
            XYZ direction;
            view->getViewDirections(nullptr, nullptr, &direction);
            if (!owner && view->getFamilyId() == m_family->getId() &&
                std::fabs(vecDot(direction, m_host.direction)) > kVecTolerance)
                owner = view;
        }
        auto* sketchPlane = m_doc->getElementAs<SketchPlane>(m_host.form->getWorkPlaneId());
        Plane plane;
        if (sketchPlane) {
            sketchPlane->getPlane(&plane);
            // Stored even if no view turns up and the function returns early, because moveContents
            // and movesWithWorkPlane choose their axis by it. Without a sketch plane, the default
            // (0, 0, 1) remains.
            m_refNormal = plane.getNorm();
        }
        if (!owner || !sketchPlane)
            return A_WARNED(Err_Success,
                            "makeFamilyFaceHostBased: no DBView that can own RefPlane, placement may be affected");
        auto* refPlane = new RefPlane(m_doc, owner->getId(), plane);
        m_doc->addElement(refPlane);
        // The new plane is regenerated right away, since its geometry reference is used just below
        // to attach the host's sketch plane.
        refPlane->markAtomTouched(AtomType::DatumPlane);
        refPlane->regenRefPlane();
        if (sketchPlane->replacePlaneRefPreservingTrf(newGeomOnPlaneRef(refPlane->getGeomRef())))
            A_WARN("makeFamilyFaceHostBased: couldn't associate host with work plane, placement may be affected");
        registerElementWithFamily(m_doc, refPlane, -1);
        return Err_Success;
    }

    // Handles two kinds of openings. Those with a sketch are only assigned to the new host. The
    // others are replaced by a void extrusion as deep as the host, which cutVoids later subtracts
    // from it.
    Err replaceOpenings() {
        XYZ direction = m_host.direction;
        for (Element* element : getContents()) {
            auto* opening = asKindOf<Opening>(element);
            if (!opening)
                continue;
            if (opening->getSketch()) {  // keeps its width, and cuts hosts of any thickness
                opening->setHostId(m_host.form->getId());
                continue;
            }
            HostReplacement hole;
            if (const Err err =
                    makeExtrusionFromBBox(m_doc, opening, true, m_host.depth, m_host.base, direction, &hole))
                return err;
            direction = hole.direction;
            setElemDeletableInFamily(element, true);
            setElemDeletableInFamily(hole.form, false);
            // Entered in both collections: the map sends dimensions from the opening to the faces
            // of the void, and the set makes cutVoids cut the host with it.
            m_replacements[opening->getId()] = hole.form->getId();
            m_voids.insert(hole.form->getId());
            // Marked moribund rather than deleted, because aimReference still reads the opening's
            // faces and edges to find their counterparts on the void.
            element->setMoribund(true);
        }
        return Err_Success;
    }

    // Collects the faces of the new host and of each void once, for the lookups in aimReference
    // and aimWorkPlane. A replacement whose faces can't be read makes the whole conversion fail.
    Err findFaces() {
        for (const auto& [old, replacement] : m_replacements)
            if (m_faces.add(m_doc->getElement(replacement)))
                return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: getSurfacesFromExtrusion failed.");
        return Err_Success;
    }

    // ---- References to the old host
    Err retargetReferences() {
        // Dimensions and work planes are treated differently: a dimension that loses its
        // references is dropped and the conversion goes on, but a work plane without a matching
        // face ends it.
        for (Element* element : getContents()) {
            if (auto* dimension = asKindOf<DimWithSegRefs>(element))
                aimDimension(dimension);
            else if (asKindOf<GenSweep>(element) || asKindOf<Text3dElem>(element) || asKindOf<ConnectorElem>(element))
                if (const Err err = aimWorkPlane(element))
                    return err;
        }
        return Err_Success;
    }

    // Drops references without a matching face. With fewer than two left, the dimension has nothing to measure.
    void aimDimension(DimWithSegRefs* dimension) {
        ElementEvaluator evaluator(dimension);
        OwnerArr<SegInPlaneRef> kept;
        bool isChanged = false;
        const int count = dimension->getNumWitnessRefs(evaluator);
        for (int i = 0; i < count; ++i) {
            // Works on a copy, so the dimension keeps its own references until setWitnessRefs
            // replaces them all at once.
            Owner<Ref> ref = copyObject(dimension->getWitnessRef(evaluator, i));
            bool isLost = false;
            // A witness reference can hold several geometry references. Losing one of them is
            // enough to drop the whole, so the loop stops there.
            for (int j = 0; j < ref->getNumGeomRefs() && !isLost; ++j) {
                const bool isOnOld = m_replacements.contains(ref->getGeomRef(j)->getElementId());
                isChanged |= isOnOld;
                isLost = isOnOld && aimReference(ref->getGeomRefForWrite(j)) != Err_Success;
            }
            // Ownership passes to the list only after the type test. A reference that is lost or
            // of another kind is freed along with its Owner.
            if (!isLost && asKindOf<SegInPlaneRef>(ref.get()))
                kept.append(static_cast<SegInPlaneRef*>(ref.release()));
        }
        // A dimension that never touched the old host or its openings is left exactly as it was.
        if (!isChanged)
            return;
        // For example, a dimension with three references, two of them on the old host, survives if
        // one finds no match, since two remain. If both are lost, a single one is left and the
        // dimension goes.
        if (kept.size() < 2)
            dimension->setMoribund(true);
        else
            dimension->setWitnessRefs(std::move(kept));
    }

    // Redirects the reference to the face in the same plane, or for an edge to one of the faces that meet there.
    Err aimReference(GeomRef* ref) const {
        // The result isn't tested, so the referenced element must be a key of the map.
        // aimDimension checks that before it calls.
        const ElementId replacement = *kvo::find(m_replacements, ref->getElementId());
        Arr<const Face*> faces;
        const GNode* node = getGNodeFromGeomRef(m_doc->getElement(ref->getElementId()), *ref);
        // A reference to a face yields one candidate, a reference to an edge the two faces beside
        // it.
        if (const auto* face = asKindOf<Face>(node))
            faces.append(face);
        else if (const auto* edge = asKindOf<Edge>(node))
            faces.append({edge->getFace(0), edge->getFace(1)});
        if (faces.empty())
            return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: couldn't find reference face/edge on host.");
        // The first candidate with a match wins, so a reference to an edge ends up on a face.
        // Entries can be null and are then skipped, like faces for which the lookup returns a
        // negative tag.
        for (const Face* face : faces) {
            const int tag = face ? m_faces.findMatchingFaceOnElement(replacement, *face) : -1;
            if (tag < 0)
                continue;
            *ref = GeomRef(replacement, tag);
            return Err_Success;
        }
        A_WARN("convertFamilyToFaceHostBased: couldn't find matching face on extrusion.");
        return Err_Failure;
    }

    Err aimWorkPlane(Element* element) {
        ElementId planeId;
        if (!WorkPlaneInterface::hasWorkPlaneParam(element, &planeId))
            return Err_Success;
        auto* plane = m_doc->getElementAs<SketchPlane>(planeId);
        if (!plane)
            return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: missing SketchPlane from document.");
        // Several elements can share a sketch plane. Once the first of them has redirected it, the
        // plane no longer refers to the old host, and the others skip this block.
        if (plane->getRefElemId_() == m_oldHostId) {
            XYZ origin, normal;
            if (plane->getOriginFromPlaneRef(&origin))
                return A_WARNED(Err_Failure,
                                "convertFamilyToFaceHostBased: couldn't get origin of host-based sketchplane.");
            if (plane->getNormFromPlaneRef(&normal))
                return A_WARNED(Err_Failure,
                                "convertFamilyToFaceHostBased: couldn't get norm of host-based sketchplane.");
            const ElementId host = m_host.form->getId();
            // Searches by normal and origin, read from the plane's reference while that still
            // points to the old host.
            const int face = m_faces.findMatchingFaceByPlane(host, normal, origin);
            if (face < 0)
                return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: couldn't find matching face on extrusion.");
            if (plane->replacePlaneRefPreservingTrf(newGeomOnPlaneRef(GeomRef(host, face))))
                return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: couldn't replace sketch plane reference.");
        }
        // Collects voids whatever their plane refers to. cutVoids later passes over those that
        // already belong to a combination.
        if (const auto* form = asKindOf<GenSweep>(element); form && form->isVoid())
            m_voids.insert(form->getId());
        return Err_Success;
    }

    // Voids that cut the old host are turned into free voids.
    Err cutVoids() {
        for (Element* element : getContents())
            if (const auto* opening = asKindOf<ComplexOpening>(element); opening && opening->getHostId() == m_oldHostId)
                m_doc->deleteElementAndChildren(element->getId());
        GeomCombination* combination = nullptr;
        for (ElementId id : m_voids) {
            auto* form = m_doc->getElementAs<GenSweep>(id);
            if (!form || form->getCombinationId().isValid())
                continue;  // it cuts another form in the family
            // The first free void is combined with the host, and the others join that combination.
            // With three voids, onTwoPrimitives runs for the first and onPrimAndCombination for
            // the other two.
            if (combination) {
                GeomCombinationUtils::onPrimAndCombination(form, combination);
                continue;
            }
            combination = GeomCombinationUtils::onTwoPrimitives(m_host.form, form);
            ComplexOpening* opening = getComplexOpeningFromHostInFamEnv(m_host.form);
            // The cut may show up as a combination or as a ComplexOpening on the host, and either
            // will do. If there is only an opening, combination stays null and the next void is
            // again paired with the host directly.
            if (!combination && !opening)
                return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: couldn't cut main solid with void.");
            if (opening)
                registerElementWithFamily(m_doc, opening, 1);
        }
        return Err_Success;
    }

    // ---- Moving the host face to the origin of the family
    Err moveContents() {
        // The offset brings the host face to the origin. For a floor with base 0 and depth 0.5, z
        // becomes -0.5; for a ceiling with base 8, it becomes -8. With a normal along y, half the
        // depth counts: 0.5 gives -0.25. Any other normal leaves the offset null, and nothing
        // moves.
        XYZ offset;
        if (almostEqual(std::fabs(m_refNormal.z), 1.0))
            offset.z = -(m_host.base + (m_hostType == FamHost::Floor ? m_host.depth : 0.0));  // floors extend downwards
        else if (almostEqual(std::fabs(m_refNormal.y), 1.0))
            offset.y = -0.5 * m_host.depth;
        if (vecIsNull(offset))
            return Err_Success;
        // Reference planes are set aside and moved after the loop, so the loop finds them where
        // they were.
        Arr<Element*> refPlanes;
        for (Element* element : getContents()) {
            // Curves of a sketch are skipped because they follow their sketch, and the old host
            // because finish removes it.
            const auto* curve = asKindOf<CurveElem>(element);
            if ((curve && curve->getSketchAnyId().isValid()) || element->getId() == m_oldHostId ||
                movesWithWorkPlane(element, offset))
                continue;
            if (asKindOf<RefPlane>(element))
                refPlanes.append(element);
            else if (asKindOf<Level>(element) || asKindOf<ImposterLight>(element) || asKindOf<ConnectorElem>(element) ||
                     asKindOf<ControlIconElem>(element) || asKindOf<SpatialElementCalculationPoint>(element))
                element->move(offset.data(), nullptr);
            else if (asKindOf<FamilyInstance>(element))
                moveInstance(element, offset);
        }
        for (Element* plane : refPlanes)
            plane->move(offset.data(), nullptr);
        return Err_Success;
    }

    // Instances on a level are moved with it.
    static void moveInstance(Element* instance, XYZ offset) {
        // Levels are moved by the same offset, so a vertical shift here would count twice. With an
        // offset of (0, 0, -0.5), an instance on a level isn't moved at all. One along y is
        // unaffected by this.
        if (instance->getAssocLevelId().isValid())
            offset.z = 0.0;
        if (!vecIsNull(offset))
            instance->move(offset.data(), nullptr);
    }

    // True if the element's work plane moves anyway: it is on the new host, a form, a level or a reference plane.
    // Otherwise the element gets an offset work plane, shared with the others on the old one.
    bool movesWithWorkPlane(Element* element, const XYZ& offset) {
        ElementId planeId;
        if (!WorkPlaneInterface::hasWorkPlaneParam(element, &planeId))
            return false;
        const auto* plane = m_doc->getElementAs<SketchPlane>(planeId);
        if (!plane)
            return false;
        const Element* reference = plane->getRefElem_();
        // What passes this test are planes without a reference element and planes that still refer
        // to the old host or a replaced opening.
        if (reference && !m_replacements.contains(reference->getId()))
            return true;
        const XYZ normal = plane->getZVector();
        // The same axis along which moveContents shifts: z for a horizontal host, y otherwise.
        // Only a plane perpendicular to it needs an offset copy. For others the result is false,
        // and the caller moves the element itself if it is of a kind it handles.
        const int axis = almostEqual(std::fabs(m_refNormal.z), 1.0) ? 2 : 1;
        if (!almostEqual(std::fabs(normal[axis]), 1.0))
            return false;
        // A reference into the map, so the new id is stored for the next element on the same
        // plane. If no plane was made, the entry stays invalid and the next element tries again.
        ElementId& shifted = m_offsetPlanes[planeId];
        if (!shifted.isValid())
            shifted = makeOffsetSketchPlane(*plane, offset);
        return shifted.isValid() && WorkPlaneInterface::setWorkPlaneParam(element, m_doc, shifted) == Err_Success;
    }
    // Keeps the plane's axes, so that sketch coordinates remain valid.
    ElementId makeOffsetSketchPlane(const SketchPlane& plane, const XYZ& offset) const {
        // A plane whose normal has no part along the offset would only slide within itself, so no
        // copy is made.
        if (std::fabs(vecDot(plane.getZVector(), offset)) <= kVecTolerance)
            return ElementId();
        // The translation is applied on the left, in family coordinates: an origin at (0, 0, 3)
        // moved by (0, 0, -0.5) ends up at (0, 0, 2.5).
        SketchPlane* shifted = createNewSketchPlane(m_doc, Plane(Trf::translation(offset) * plane.getFrame()));
        registerElementWithFamily(m_doc, shifted, -1);
        return shifted->getId();
    }

    // Must stay the last step, because earlier ones read the old host's geometry or compare with
    // its id. The host is made deletable before it is marked moribund.
    Err finish() {
        if (Element* host = m_doc->getElement(m_oldHostId)) {
            setElemDeletableInFamily(host, true);
            host->setMoribund(true);
        }
        forBothFamilies([](Family* family) {
            family->preTouch();
            family->setCreated2011FaceBasedFamily();
        });
        return Err_Success;
    }

    Family* const m_family;
    Family* const m_outer;
    ADocument* const m_doc;
    VisitedFamilies* m_visited;
    FamHost::FamilyHosts m_hostType = FamHost::None;
    ElementId m_oldHostId;
    // Filled by replaceHost. Its form, depth, base and direction are used by the steps after it.
    HostReplacement m_host;
    // Normal of the new host's sketch plane, set in putHostOnRefPlane.
    XYZ m_refNormal{0, 0, 1};
    kvo::Map<ElementId, ElementId> m_replacements;  // for the old host and its openings
    PlanarFaces m_faces;                            // faces of the replacements
    kvo::Set<ElementId> m_voids;                    // voids that cut the new host
    // From the id of an old work plane to that of its shifted copy.
    kvo::Map<ElementId, ElementId> m_offsetPlanes;
};

// ---- The family and its content document ---------------------------------------------------------------------------

Err convertInternal(ADocument* doc, ElementId familyId, VisitedFamilies* visited) {
    // Entered before the work starts, so a family that is reached again through its own nested
    // families returns at once instead of recursing forever. The document is part of the key
    // because ids are unique only within one document.
    if (!visited->insert({doc, familyId}).second)
        return Err_Success;
    auto* outer = doc->getElementAs<Family>(familyId);
    if (!outer || outer->isFamilyContentDocCorrupt()) {
        if (!outer)
            A_WARN("No family in convertFamilyToFaceHostBasedInternal");
        return Err_Failure;
    }
    // With a FamilyDocument, the conversion runs on the owner family of the content document.
    // Without one, family and outer stay the same object.
    Family* family = outer;
    ADocument* content = nullptr;
    if (const FamilyDocument* document = outer->getFamilyDocument()) {
        content = FamilyDocument::getSmallDocPermanent(document->getSmallDocMutableAccessor(doc));
        family = content ? content->getElementAs<Family>(content->getOwnerFamilyId()) : nullptr;
        if (!family)
            return A_WARNED(Err_Failure, content ? "No small doc family in convertFamilyToFaceHostBasedInternal"
                                                 : "No small doc in convertFamilyToFaceHostBasedInternal");
    }
    if (family->getNumDummyRefs() == 0)
        return A_WARNED(Err_Success, "convertFamilyToFaceHostBased: nothing to remap.");
    const FamHost::FamilyHosts hostType = family->getHostType(0);
    // These families have no host to replace. As nested families they are accepted unchanged, but
    // for the family passed to convertFamilyToFaceHostBased_ the code is returned to the caller.
    if (hostType == FamHost::None || hostType == FamHost::Level || hostType == FamHost::WorkPlane)
        return Err_NotApplicable;
    if (family->getNumDummyRefs() > 1)
        A_WARN("convertFamilyToFaceHostBased: multiple dummy references, remapping first.");

    // Both are rolled back unless everything succeeds: a family changed in only one of the documents could never be
    // converted.
    Transaction changes({A_SOURCE, __LINE__}, doc, "convertFamilyToFaceHostBasedInternal");
    // Declared after the transaction in doc, so on an early return it is destroyed first and the
    // content document is rolled back before doc.
    Owner<DrivenTransactionScope> inContent;
    if (content)
        inContent.reset(new DrivenTransactionScope(doc, content, familyId));
    if (const Err err = FaceHostConversion(family, outer, visited).execute())
        return err;
    // The content document commits first. If that fails, the transaction in doc is still open and
    // is rolled back on return.
    if (inContent && inContent->commit())
        return Err_Failure;
    return changes.commit();
}

}  // namespace

// ---- Exported functions --------------------------------------------------------------------------------------------

bool FamilyUtils::familyCanConvertToFaceHostBased_(const ADocument* doc, ElementId familyId) {
    const auto* family = doc ? doc->getElementAs<Family>(familyId) : nullptr;
    if (!family)
        return false;
    Arr<ElementId> masters;
    Family::collectExistingMasterIds(doc, familyId, &masters, nullptr, nullptr);
    // A single placed instance of one of the family's types rules out the conversion, so this
    // scans the instances in the document until it finds one.
    for (ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const FamilySymbol* type = doc->getElementAs<FamilyInstance>(id)->getMasterFamilySymbol();
        if (type && masters.contains(type->getId()))
            return false;
    }
    return CopyWatchUtil::isEligibleCategoryForFixtureCopyWatch(family->getFamilyCategoryId());
}

Err FamilyUtils::convertFamilyToFaceHostBased_(ADocument* doc, ElementId familyId) {
    // The set of visited families lives for one call only, so a later call examines each family
    // afresh.
    const EarlierCalls::Whole call(doc);
    VisitedFamilies visited;
    if (const Err err = convertInternal(doc, familyId, &visited))
        return err;
    // convertInternal regenerates only the documents in which it converts. This brings the calling
    // document up to date after all families are done.
    if (doc->regenerate(RegenerateOptions("FamilyUtils::convertFamilyToFaceHostBased_")))
        return A_WARNED(Err_Failure, "convertFamilyToFaceHostBased: error during final regen.");
    return Err_Success;
}

bool FamilyUtils::familyCanConvertToFaceHostBased(const ADocument* document, ElementId familyId) {
    static constexpr EntryPoint ep{
        "gensrc\\FamilyUtils.gen",
        "bool __cdecl FamilyUtils::familyCanConvertToFaceHostBased(class ADocument *,const class ElementId &)"};
    // Rejects a null document here, whereas the function with the underscore simply answers false.
    ep.notNull(__LINE__, document, "document");
    return ep.translate([&] { return familyCanConvertToFaceHostBased_(document, familyId); });
}

Err FamilyUtils::convertFamilyToFaceHostBased(ADocument* document, ElementId familyId) {
    static constexpr EntryPoint ep{
        "gensrc\\FamilyUtils.gen",
        "enum Err __cdecl FamilyUtils::convertFamilyToFaceHostBased(class ADocument *,const class ElementId &)"};
    ep.notNull(__LINE__, document, "document");
    // Repeats the full test before any change is made, so a family with placed instances or of an
    // unsuitable category raises ArgumentException and stays untouched.
    ep.check<ArgumentException>(__LINE__, familyCanConvertToFaceHostBased(document, familyId), "familyId",
                                "The input familyId cannot be converted to face host based.");
    return ep.translate([&] { return convertFamilyToFaceHostBased_(document, familyId); });
}
