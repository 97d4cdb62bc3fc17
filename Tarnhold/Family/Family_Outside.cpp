// Relations between a family's content and elements outside. A type passes its references to the family before
// regeneration. Everything else is cached when the family is loaded, separated or edited, so that its content needn't
// be opened: what depends on the outside, which members are references, and the line along which types are stretched.
#define A_SOURCE "Elem\\Family"
#include "Adaptive/FlexGeomFamRefBase.h"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Formex/Geometry.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

// ---- References of a type -----------------------------------------------------------------------------------------

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// True for a member of a sketch that is itself a key of the map. An element without a sketch never
// qualifies.
bool isSketchOf(const Element* element, const IdMap& dummies) {
    const ElementId sketchId = SketchMembership::getSketchIdOf(element);
    return sketchId.isValid() && dummies.count(sketchId) != 0;
}

// Redirects the content from dummies to the elements that they represent. Dummies keep their own sketches.
void remapContents(ADocument* doc, const Family& family, const IdMap& map) {
    if (!family.isInPlace())
        A_WARN("Non-inplace family ref requires remapping");
    for (const auto& [id, index] : family.getContents()) {
        Element* element = doc->getElement(id);
        if (!element) {
            A_WARN("Bad element in family contents");
            continue;
        }
        // Views are skipped too. The test for dummies is needed beside the map, since the map may
        // lack a dummy, and every dummy must stay as it is.
        if (isSketchOf(element, map) || family.isDummyRefId(id) || asKindOf<DBView>(element))
            continue;
        // Has to come before the remapping, which changes the element in place.
        doc->preTouchElement(id);
        remapElementIds(element, map, false);
    }
}

void addOutsideStep(ADocument* doc, const Atom& atom) {
    // The step computes nothing; it only brings the atom into the regeneration. It's marked before
    // the move, because afterwards the repository owns it and the local pointer is empty.
    Owner<RegenStep> step(new DoNothingStep(atom));
    AmbiguousRegenStepAccess::setAmbiguous(step.get());
    doc->getRegenStepRepository()->addStep(std::move(step), doc);
}

// An in-place family is regenerated within the project, so its dependencies there count as changed.
void addOutsideSteps(ADocument* doc, const Family& family, const OwnerArr<FamilyRef>& refs) {
    for (const FamilyRef* ref : refs) {
        // Null references and references to elements that no longer exist add no steps.
        const Element* element = ref ? doc->getElement(ref->getRefId()) : nullptr;
        if (!element)
            continue;
        Arr<Atom> atoms;
        element->getAllAtoms(&atoms);
        // Every atom of the element gets a step, whichever of them the content really uses.
        for (const Atom& atom : atoms)
            addOutsideStep(doc, atom);
    }
    Arr<Atom> parents;
    family.getSymbolParentAtoms(&parents);
    // Members of the family are left out, since only what lies outside counts here, and a wildcard
    // is passed over before its element id is looked at.
    for (const Atom& atom : parents)
        if (!atom.isWildcard() && !family.containsElementId(atom.getElementId()))
            addOutsideStep(doc, atom);
}

}  // namespace

void Family::updateRefs(const OwnerArr<FamilyRef>& refs) {
    const int numDummies = getNumDummyRefs();
    // Fewer references than dummies are accepted, and the remaining dummies stay as they are. More
    // are refused before anything changes, because the extra ones would have no dummy: two dummies
    // and three references end here, unless the references are shaped by points.
    if (numDummies < refs.size() && !isShapedByPoints(refs)) {
        A_WARN_SEVERITY(5, AString::format("In family::updateRefs, fam %d has %d refs and symbol has %d",
                                           getId().getInt(), numDummies, refs.size()));
        return;
    }
    IdMap dummyToProject;
    for (int i = 0; i < refs.size(); ++i) {
        // The two kinds of family are updated differently. Outside the project, each reference
        // adjusts its dummy itself, as GridSymbFamRef does by moving planes. In place, the
        // references only collect pairs of dummy and project element, and the content is
        // redirected later.
        if (!isInPlace()) {
            if (refs[i])
                refs[i]->updateRef(this, i);
        } else if (const auto* ref = asKindOf<FamilyElemIPFRef>(refs[i])) {
            ref->updateIPFRef(this, i, &dummyToProject);
        } else {
            A_WARN("ipf ref mismatch in family symbol ref");
        }
    }
    // Waits until the loop has collected all pairs, so that each member is remapped once and with
    // the complete map.
    if (!dummyToProject.empty())
        remapContents(getDocument(), *this, dummyToProject);
    if (isInPlace())
        addOutsideSteps(getDocument(), *this, refs);
}

// ---- Content that depends on elements outside ---------------------------------------------------------------------

void Family::computeOutOfFamilyRefs() {
    if (!isInPlace() && !isAdHoc())
        A_WARN("Unexpected call to computeOutOfFamilyRefs.");
    preTouch();
    // Rebuilt from nothing, or members that no longer depend on the outside would stay in the set.
    m_outOfFamilyRefs.clear();
    kvo::Set<ElementId> dummies;
    for (const FamilyRef* ref : m_refs)
        dummies.insert(ref->getRefId());

    // Looks at the parents of the element's regeneration steps, and a single one outside is
    // enough. Dummies are tested separately because they can be members of the family themselves:
    // if 30 is a member and a dummy, containsElementId() alone would take a parent atom of 30 for
    // an inner one.
    const auto dependsOnOutside = [&](const Element& element) {
        const OwnerArr<RegenStep> steps = element.getDetermRegenStepsPublic();
        for (RegenStep* step : steps) {
            Arr<Atom> parents;
            step->executeOrGetParents(getDocument(), &parents);
            for (const Atom& parent : parents)
                if (dummies.count(parent.getElementId()) != 0 || !containsElementId(parent.getElementId()))
                    return true;
        }
        return false;
    };
    for (const auto& [id, index] : getContents()) {
        const Element* element = getDocument()->getElement(id);
        if (element && dependsOnOutside(*element))
            m_outOfFamilyRefs.insert(id);
    }
}

void Family::initOutOfFamilyHostsForWorkplaneViewer() {
    if (!isInPlace())
        return;
    // Both sets are refilled below: one holds ids of planes and levels, the other geometry
    // references to elements of the project.
    m_outOfFamilyHostIds.clear();
    m_outOfFamilyHostGrefs.clear();
    const ADocument* doc = getDocument();

    // There are three cases. A plane on a dummy is recorded as a reference to the geometry of the
    // dummy's counterpart. A plane on an element outside is recorded by its own id. A plane on an
    // ordinary member is left out, since it depends on nothing outside.
    const auto addPlane = [&](const SketchPlane* plane) {
        const ElementId counterpart = getDummysCounterpart(plane->getRefElemId_());
        const PlaneRef* planeRef = plane->getRestrictedPlaneRefAccess().getPlaneRef();
        if (counterpart.isValid() && planeRef && planeRef->getDefiningGeomRef()) {
            // Works on a copy, so that the plane itself goes on referring to the dummy.
            GeomRef ref(*planeRef->getDefiningGeomRef());
            ref.setElementId(counterpart);
            m_outOfFamilyHostGrefs.insert(ref);
        } else if (!containsElementId(plane->getRefElemId_())) {
            m_outOfFamilyHostIds.insert(plane->getId());
        }
    };
    // Takes the reference by value, because its element may be replaced. References to outside
    // elements are kept as they are, those to a dummy are redirected to its counterpart, and those
    // to other members are dropped.
    const auto addRef = [&](GeomRef ref) {
        if (containsElementId(ref.getElementId())) {
            const ElementId counterpart = getDummysCounterpart(ref.getElementId());
            if (!counterpart.isValid())
                return;
            ref.setElementId(counterpart);
        }
        m_outOfFamilyHostGrefs.insert(ref);
    };

    for (const auto& [id, index] : getContents()) {
        const Element* element = doc->getElement(id);
        const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
        Arr<ElementId> hostIds;
        Arr<GeomRef> hostRefs;
        // Members without a sketch helper, or whose hosts can't be determined, contribute nothing.
        if (!helper || helper->getHostsForWorkplaneViewer(&hostIds, &hostRefs, nullptr) != Err_Success)
            continue;
        for (ElementId hostId : hostIds) {
            const Element* host = doc->getElement(hostId);
            if (const auto* plane = asKindOf<SketchPlane>(host))
                addPlane(plane);
            else if (asKindOf<Level>(host)) {
                // Levels have no geometry reference here, so a level within the family is skipped
                // and not replaced by its counterpart.
                if (!containsElementId(hostId))
                    m_outOfFamilyHostIds.insert(hostId);
            } else if (host)
                A_WARN_SEVERITY(5, "Expect a sketchPlane or Level.");
        }
        for (const GeomRef& ref : hostRefs)
            addRef(ref);
    }
}

// ---- Members exposed as references --------------------------------------------------------------------------------

namespace {

// NotAReference if instances don't expose the plane.
FamilyInstanceReferenceType::Enum getReferenceType(const RefPlane& plane) {
    // Names from Left to Top are converted by value, so both enumerations must number them alike.
    // If a name is inserted into that range in one of them, the other needs the same change. The
    // names below are matched one by one and don't depend on their numbers.
    const FamilyPredefRef::RefName name = plane.getReferenceName();
    if (name >= FamilyPredefRef::Left && name <= FamilyPredefRef::Top)
        return FamilyInstanceReferenceType::Enum(name);
    return name == FamilyPredefRef::StrongReference ? FamilyInstanceReferenceType::StrongReference
           : name == FamilyPredefRef::WeakReference ? FamilyInstanceReferenceType::WeakReference
                                                    : FamilyInstanceReferenceType::NotAReference;
}

FamilyInstanceReferenceType::Enum getReferenceType(const CurveElem& curve) {
    // The strength counts only for reference lines; a model curve isn't exposed, whatever its
    // strength says.
    if (!curve.isReferenceLine())
        return FamilyInstanceReferenceType::NotAReference;
    return curve.getReferenceType() == ReferenceLineStrength::Strong ? FamilyInstanceReferenceType::StrongReference
           : curve.getReferenceType() == ReferenceLineStrength::Weak ? FamilyInstanceReferenceType::WeakReference
                                                                     : FamilyInstanceReferenceType::NotAReference;
}

}  // namespace

Owner<FamilyReferenceIdxMgr> Family::computeFamilyReferenceIdxMgr() const {
    Owner<FamilyReferenceIdxMgr> references(new FamilyReferenceIdxMgr);
    // Drops everything that isn't a reference, so an index without an entry means that the member
    // isn't exposed.
    const auto add = [&](int index, FamilyInstanceReferenceType::Enum type, const AString& name) {
        if (type != FamilyInstanceReferenceType::NotAReference)
            references->setReference(index, type, name);
    };
    // The key is the member's index in the contents, not its position in this loop. Planes pass on
    // their name, while curves get an empty one. Other kinds of members are passed over, and so
    // are missing elements.
    for (const auto& [id, index] : getContents()) {
        const Element* element = getDocument()->getElement(id);
        if (const auto* plane = asKindOf<RefPlane>(element))
            add(index, getReferenceType(*plane), plane->getName());
        else if (const auto* curve = asKindOf<CurveElem>(element))
            add(index, getReferenceType(*curve), AString());
    }
    return references;
}

// Computes on one family object and stores in another, which may be in a different document. Null
// removes the cached indices.
void Family::computeAndSetFamilyReferenceIdxMgr(const Family* from) {
    Owner<FamilyReferenceIdxMgr> references;
    if (from)
        references = from->computeFamilyReferenceIdxMgr();
    preTouch();
    m_oFamilyReferenceIdxMgr = std::move(references);
}

// ---- Stretch line of the types ------------------------------------------------------------------------------------

Err Family::getDefaultStretchLine(GLine* line) const {
    // Without a cached line the caller's line isn't changed, so the result has to be checked
    // before the line is used.
    if (!m_oDefaultStretchLine)
        return Err_NotApplicable;
    line->assign(*m_oDefaultStretchLine);
    return Err_Success;
}

Owner<GLine> Family::computeDefaultStretchLine() const {
    if (!famMayBeStretchable())
        return Owner<GLine>();
    Owner<GLine> line(new GLine);
    // A curve-driven family takes its line from a temporary setback reference without an element.
    // Its dummies aren't asked, even if that fails.
    if (isCrvDriven()) {
        if (StructSetbackFamRef(ElementId(), 0).getDefaultStretchLine(this, line.get()) == Err_Success)
            return line;
        return Owner<GLine>();
    }
    // The first dummy that can supply a line decides, so the order of the dummies matters. Null if
    // none can.
    for (int i = 0; i < getNumDummyRefs(); ++i) {
        const FamilyRef* ref = getDummyRef(i);
        if (ref && ref->getDefaultStretchLine(this, line.get()) == Err_Success)
            return line;
    }
    return Owner<GLine>();
}

void Family::computeAndSetDefaultStretchLine(const Family* from) {
    preTouch();
    // The old line goes first, so it doesn't survive when there is no source or the source has no
    // line.
    m_oDefaultStretchLine.reset();
    if (from)
        m_oDefaultStretchLine = from->computeDefaultStretchLine();
}

// ---- Draggable faces of an in-place family ------------------------------------------------------------------------

bool Family::shouldHaveGeomRefHandles() const {
    // In-place families that aren't parametric qualify, and parametric ones only while labeled
    // dimensions are tracked but none exists. As soon as one dimension is labeled, the answer is
    // no. Curtain panels and mullions are excluded in either case.
    return isInPlace() && (!getIsParametric_() || (trackingLabeledDimensions() && !hasLabeledDimensions())) &&
           !isCurtainPanel() && getFamilyCategoryId() != OST_CurtainWallMullions;
}

namespace {

// Checks by name, because not all of these classes are defined yet.
bool hasDraggableFaces(const Element& element) {
    for (const char* name : {"GenSweep", "FamilyGeomCombination", "Text3dElem"}) {
        const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(name);
        if (kind && element.isKindOf(kind))
            return true;
    }
    return false;
}

// A face is a handle if it can be moved along its normal, unless that is the element's preferred direction anyway.
bool isHandle(const Element& element, const Face& face, const GeomRef& ref) {
    const MoveHelper* mover = element.getMoveHelper();
    Pick pick;
    XYZ normal, direction;
    bool found = false;
    // The order matters: the mover must exist and the pick must be filled before isPickFixed() can
    // use them. One point is enough for the normal, since a planar face has the same normal
    // everywhere.
    if (!face.hasFlag(NodeFlag::Handle) || !face.isPlanar() || !mover || !element.convertGeomRefToPick(ref, &pick) ||
        mover->isPickFixed(pick) || face.evaluate({0.0, 0.0}, nullptr, &normal) != Err_Success)
        return false;
    // If the element has no preferred direction, or it can't be found, this test is passed over
    // and the actual direction decides.
    if (element.getPreferredMoveNormVector(&pick, direction.data(), &found) == Err_Success && found &&
        vecsAreParallel(direction, normal))
        return false;
    // A face also counts if its direction can't be determined. Otherwise any movement along the
    // normal is enough: for the normal (0, 0, 1), the direction (1, 0, 1) makes a handle but (1,
    // 0, 0) doesn't.
    return mover->getActualMoveDir(&pick, direction.data()) != Err_Success || !vecsAreOrthogonal(direction, normal);
}

}  // namespace

void Family::setFamGeomRefHandles() {
    if (!shouldHaveGeomRefHandles())
        return;
    // Stays in force until the method returns, because unplaced members must be fetched before the
    // loop can recognize and skip them.
    const AllowUnplacedElemAccess access(getDocument());
    // Without this, faces that can no longer be dragged would keep their handles.
    clearFamGeomRefHandles();
    for (const auto& [id, index] : getContents()) {
        const Element* element = getDocument()->getElement(id);
        // Members of a group are used only if the family itself belongs to the same group.
        if (!element || !hasDraggableFaces(*element) || element->isUnplaced_() ||
            (element->isElementGroupMember() && element->getGroupId() != getGroupId()))
            continue;
        const Geometry* solid = element->getGeometry();
        for (int i = 0; solid && i < solid->getNumFaces(); ++i) {
            GeomRef ref(id, solid->getFace(i)->getTag());
            if (!isHandle(*element, *solid->getFace(i), ref))
                continue;
            // Done after isHandle(), which needs the real element id. The complement is used
            // instead of the minus sign so that index 0 becomes negative too: 0 gives -1, and 5
            // gives -6.
            ref.setElementId(ElementId(~index));  // members keep their index when the family is copied
            getDefaultParamsForWrite()->setGeomRefHandle(ref, 0.0);
        }
    }
    if (DebugModes::DebugFamGeomRefHandles) {
        ADumpContext& out = dbgOut();
        out.printf("Family::setFamGeomRefHandles:\n");
        getDefaultParams()->dump(out, getDocument());
    }
}

// ---- References dropped by an in-place family ---------------------------------------------------------------------

void Family::removeReferencesForIPF(const kvo::Closure1<ElementId, bool>& shouldRemove) {
    ADocument* doc = getDocument();
    // Goes from the family to its type and from there to the instance, and stops at the first that
    // is missing. Nothing is removed while the family is being regenerated.
    auto* type = isInPlace() && !inFamilyRegen() ? doc->getElementAs<FamilySymbol>(getOwnerSymbolId()) : nullptr;
    auto* instance = type ? doc->getElementAs<FamilyInstance>(type->getOwnerInstanceId()) : nullptr;
    if (!instance)
        return;
    const int count = getNumDummyRefs();
    // Entry i of the three lists belongs together, so they must be equally long before anything is
    // removed. A curtain panel whose type has no references is an expected case and gives no
    // warning.
    if (type->getNumRefs() != count || instance->getNumRefs() != count) {
        if (!isCurtainPanel() || type->getNumRefs() != 0)
            A_WARN("fam ref mismatch");
        return;
    }
    // Runs backwards because removing an entry moves the later ones down. Forwards, removing entry
    // 1 would put entry 2 in its place, and the loop would skip it.
    for (int i = count - 1; i >= 0; --i) {
        const ElementId dummyId = getDummyRefId(i);
        if (!dummyId.isValid() || !shouldRemove(dummyId))
            continue;
        // The entry leaves all three lists in the same pass, or the remaining entries would no
        // longer match by index.
        preTouch();
        m_refs.removeAt(i);
        type->getRefsForWrite()->removeAt(i);
        instance->getRefsForWrite()->removeAt(i);
    }
}
