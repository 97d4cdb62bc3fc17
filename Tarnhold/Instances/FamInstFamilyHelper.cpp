// An instance nested in another family: what it contributes to that family's types. Instances of shared families are
// only described in the type; each placed component then gets real sub-instances.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstFamilyHelper"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/SubInstances.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Parameters/FamilyPlantUtil.h"
#include "Pictal/GBendVisitor.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GInstance.h"
#include "Pictal/GOutliner.h"
#include "Placement/Placing.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/PartFaceKeys.h"
#include "Regeneration/RefToFamSymFSDO.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"

#include <utility>

namespace {

// ---- Failures of types that are bent ---------------------------------------------------------------------------

constexpr FailureDefinitionId kNotBentSharedFamily{"339A941C-6813-4648-BC16-487B2ECBCE0A"};
// `shouldBendInFamSym` picks this one for 2D families that aren't shared but are model families,
// and the next one for the remaining 2D families.
constexpr FailureDefinitionId kNotBentDetailComponent{"20887264-339E-4E04-876A-97F7B0471392"};
constexpr FailureDefinitionId kNotBentSymbol{"A38B85FD-66AD-4329-ABE3-7C0D74B8CF51"};

constexpr ResourceId kTypeName{"String_Tovel_TypeName", 7369};
// Each message takes the name of the type as an extra string, so code that posts one of these
// failures has to supply it.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(kNotBentSharedFamily, FailureSeverity::Warning, {"String_Family_NotBentSharedFamily"})
        .addExtraString(kTypeName),
    defineFailure(kNotBentDetailComponent, FailureSeverity::Warning, {"String_Family_NotBentDetailComponent"})
        .addExtraString(kTypeName),
    defineFailure(kNotBentSymbol, FailureSeverity::Warning, {"String_Family_NotBentSymbol"}).addExtraString(kTypeName),
};

// ---- What one instance adds to a type --------------------------------------------------------------------------

// The component doesn't show the handles and controls of its nested instances.
struct FlattenInstanceCB : CopyGVisitorHelper {
    // Changes only the copy, so the nested instance keeps its handles and controls in its own
    // document.
    void processAfterCopying(const GNode*, GNode* copy) override {
        copy->getGInfoForWrite().setControlCommand(0);
        copy->setFlag(NodeFlag::Handle, false);
    }
};

// While this is on, `describeShared` files the descriptor of a tile under the tile's tag instead
// of the member index.
DebugModes::DebugMode s_useTileTags("UseTileTagsAsIndexForDividedSurfacePanels", 5,
                                    "Use the tags of tiles as the index of the panels of divided surfaces");

// Applies only to an instance whose single reference is to a tile pattern; that test also fills in
// `surfaceId`. If the surface can't be found, the panel counts as visible after a warning.
bool isHiddenDividedSurfacePanel(const FamilyInstance& instance) {
    ElementId surfaceId;
    if (instance.getNumRefs() != 1 || !isTilePatternFamRef(instance.getFamilyRef(0), &surfaceId))
        return false;
    const auto* surface = instance.getDocument()->getElementAs<DividedSurface>(surfaceId);
    if (!surface)
        A_WARN("Not expected");
    return surface && !surface->shouldDisplayComponents();
}

// Collects the contribution of one nested instance and writes it to the regeneration arguments. It
// holds references to its inputs and is meant for a single `add()` while they exist. `m_family` is
// the family around the instance and may be null, in which case the behaviour tied to a family
// version is off.
class NestedContent {
public:
    NestedContent(const FamilyInstance& instance, const FamilySymbol& type, const Family& nested,
                  const FamilyBase* family, FamSymRegenArgs* args)
        : m_instance(instance),
          m_type(type),
          m_nested(nested),
          m_family(family),
          m_args(*args),
          m_visType(getVisTypeOfFamInst(&instance)) {}

    // Sorts the instance into one of four cases: a hidden panel, a tag, a shared family or
    // ordinary content. The first three return early, so lights, cuts and texts are added only for
    // ordinary content.
    Err add() {
        // Set before the first return, so that instances that are left out also count as
        // processed.
        m_args.m_visProcessed = true;
        if (isHiddenDividedSurfacePanel(m_instance)) {
            m_args.m_leftOut = true;
            return Err_Success;
        }
        // Comes before the test for shared families, so a tag of a shared family is drawn into the
        // type rather than described.
        if (m_instance.isPretagging())
            return addPretagged();
        if (m_nested.isShared())
            return describeShared();
        if (m_family && !m_family->isModel() && !m_args.m_invisible && isLoadedAfter(FamilyVersionKey::MirrorTexts))
            addTextNotes();
        if (!m_args.m_invisible)  // invisible instances emit no light and cut no openings
            for (const Trf& trf : m_type.getImposterLightTrfs())
                if (const Err err = m_args.appendImposterLight(m_instance.getTrf() * trf))
                    return err;
        // Cuts are also left out of bent types, while the lights above are still added to them.
        if (!m_args.m_invisible && !m_args.m_bender)
            addCuts();
        // `None` isn't planar, so it goes to `addModel`, which has its own visibility for it.
        return m_visType == FamElemVisType::Planar ? addPlanar() : addModel();
    }

private:
    bool isLoadedAfter(int key) const { return m_family && m_family->hasBeenLoadedAfter(key); }

    // ---- A shared family
    Err describeShared() {
        // An instance inside a shared one is left to that one's description, so describing it here
        // too would produce it twice. In families not loaded after the version named here, any
        // enclosing instance has this effect.
        const FamilyInstance* super = m_instance.getSuperInstance();
        const Family* around = super ? super->getFamInstFamily() : nullptr;
        const bool isDescribedElsewhere =
            super && ((around && around->isShared()) || !isLoadedAfter(FamilyVersionKey::NestedSharedInstances));
        auto* descriptors = m_args.getTempInstData();
        const auto* tile = asKindOf<const TilePatternTileInstFamRef>(m_instance.getFamilyRef(0));
        if (!m_args.m_invisible && !isDescribedElsewhere && descriptors)
            descriptors->emplace(tile && s_useTileTags ? tile->getTileTag() : m_args.m_memberIdx,
                                 makeSubInstDescriptor(&m_instance));
        // The graphics are left out whether or not a descriptor was added. The extents are still
        // counted, except in families for elevation marks.
        m_args.m_leftOut = true;
        if (m_family && m_family->getFamilyCategoryId() == OST_ElevationMarks)
            return Err_Success;
        // This node is only measured and isn't added to the type.
        extend(GInstance(m_instance.getInstanceInfo()));
        return Err_Success;
    }

    // Content without an outline adds nothing. Invisible content goes to the hidden box alone, and
    // visible content to both the overall outline and the box for its kind.
    void extend(const GNode& node) {
        Outline box;
        if (GOutliner::computeOutline(&node, &box) != Err_Success)
            return;
        if (m_args.m_invisible) {
            m_args.m_hiddenBox.addOutline(box);
            return;
        }
        m_args.m_outline.addOutline(box);
        (m_visType == FamElemVisType::Planar ? m_args.m_planarBox : m_args.m_modelBox).addOutline(box);
    }

    // ---- Tags included in the type
    Err addPretagged() {
        // The position is taken out of the transform and passed on separately, so the scale can't
        // move the tag. For a tag at (10, 5, 0) in a view of scale 100, a line of length 0.01
        // becomes 1 long, while the place stays (10, 5, 0).
        InstanceInfo info = m_instance.getInstanceInfo();
        const XYZ place = info.getTrf().getOrigin();
        info.getTrfForWrite()->setOrigin({});
        if (const DBView* view = m_instance.getOwnerDBView())  // scaled to its size on paper
            info.getTrfForWrite()->scaleRight(view->getViewScale_());
        GGroup group;
        m_instance.addGNodesForPretagging(nullptr, info, &group);
        Owner<GNode> copy = copyFlat(&group);
        if (!copy)
            return Err_Success;
        extend(*copy);
        m_args.appendPretagged(std::move(copy), place, m_instance.getVisibility());
        return Err_Success;
    }

    // ---- Graphics
    Owner<GNode> copyFlat(const GNode* source) const {
        // Returns an independent copy without handles and controls, or null. Invisible content is
        // still copied, but each of its nodes is hidden.
        FlattenInstanceCB flatten;
        Owner<GNode> copy = GCopyTrfVisitor(Trf(), true, &flatten).copy(source);
        if (copy && m_args.m_invisible)
            hide(copy.get());
        return copy;
    }
    // Goes through the whole tree, because the code is set on each node separately.
    static void hide(GNode* node) {
        node->setDisplayCode(DisplayCode::Hidden);
        for (int i = 0; i < node->numSubNodes(); ++i)
            hide(node->getSubNode(i));
    }
    Owner<GNode> copyGraphics() const {
        // An instance with geometry of its own may have no graphics yet. The result is then null,
        // and both callers add nothing.
        if (instanceHasOwnGeometry(&m_instance))
            return m_instance.getGRep() ? copyFlat(m_instance.getGRep()) : Owner<GNode>();
        // Stands for the type at the instance's placement. It is local, so the copy is returned
        // rather than the node. Plants are scaled first, which needs the default parameters of the
        // surrounding family.
        GInstance node(m_instance.getInstanceInfo());
        if (m_args.m_categoryId == OST_Planting && m_family)
            applyPlantHeightScale(m_instance.getDocument(), *m_family->getDefaultParams(), &m_type, &node);
        return copyFlat(&node);
    }

    Err addPlanar() {
        // Planar graphics need a non-model visibility, so a value that is undefined or set for
        // models is replaced.
        FamElemVisibility visibility = m_instance.getVisibility();
        if (visibility.isUndefined() || visibility.has(FamElemVisibility::Bit::Model)) {
            A_WARN("Expected non-model visibility type - fixing");
            visibility = FamElemVisibility(false);
        }
        const XYZ normal = m_instance.getTrf().getZ();
        // In a bent type the direction after bending counts. A normal such as (0.6, 0, 0.8) lies
        // along no axis and gives -1; the instance is then skipped with a warning, but the rest of
        // the type can still be built.
        const int axis = vecGetBaseIndex(m_args.m_bender ? m_args.m_bendTrf.mapVector(normal) : normal);
        if (axis == -1)
            return A_WARNED(Err_Success, "Instance dir is not X, Y, or Z - skipping!");
        if (Owner<GNode> graphics = copyGraphics()) {
            // Measured before the graphics are moved away in the next call.
            extend(*graphics);
            m_args.appendPlanar(std::move(graphics), visibility, axis);
        }
        return Err_Success;
    }

    Err addModel() {
        // The adjustment for bending has an effect only for `None`. For any other kind, the
        // visibility of the instance replaces this value.
        FamElemVisibility visibility(true);
        if (m_args.m_bender)
            FamilyHelper::adjustVisibilityForBending(m_args.m_bender.get(), &visibility);
        if (m_visType != FamElemVisType::None)
            visibility = m_instance.getVisibility();
        if (visibility.isUndefined() || !visibility.has(FamElemVisibility::Bit::Model)) {
            A_WARN_SEVERITY(5, "Expected model visibility type - fixing");
            visibility = FamElemVisibility(true);
        }
        Owner<GNode> graphics = copyGraphics();
        if (!graphics)
            return Err_Success;
        // Bending comes before the outline and the face keys, so both describe the bent shape. If
        // it fails, nothing has been appended here yet and `add()` passes the error on.
        if (m_args.m_bender) {
            Err err = Err_Success;
            graphics = GBendVisitor(*m_args.m_bender).bend(graphics.get(), &err);
            if (err || !graphics)
                return Err_Failure;
        }
        // Extents of instances with their own geometry count only in families loaded after the
        // version named here; other families keep their outline without them.
        if (!instanceHasOwnGeometry(&m_instance) || isLoadedAfter(FamilyVersionKey::OutlineOfNested))
            extend(*graphics);
        // Computed in a statement of its own, because the call below moves the graphics away.
        const kvo::Map<int, int> faceKeys = getPartFaceKeys(m_instance, m_type, *graphics);
        m_args.appendNested(std::move(graphics), visibility, m_type.hasNothingVisible(),
                            m_type.getGeomTag2MaterialIdMap(), faceKeys);
        return Err_Success;
    }

    // ---- Cuts: a nested instance cuts the component's host
    int findHostIdx(int reference) const {
        // A negative index, or one without a valid id, falls back to the host that the instance
        // cuts. The result is -1 if there is no host or the surrounding family isn't a `Family`.
        const ElementId named = reference < 0 ? ElementId() : m_instance.getRefId(reference);
        const ElementId host = named.isValid() ? named : m_instance.getHostId2Cut();
        const auto* family = asKindOf<Family>(m_family);
        return family && host.isValid() ? findDummyRefIndexInFamily(host, family) : -1;
    }

    void addCuts() {
        const Trf& trf = m_instance.getTrf();
        for (int i = 0; i < m_type.getNumCuts(); ++i) {
            const CurveLoop* loop = nullptr;
            XYZ direction;
            int reference = -1;
            // A simple cut needs a host, so it is dropped if none is found, including the fallback
            // for a negative reference.
            if (!m_type.getCut(i, &loop, direction.data(), &reference) || findHostIdx(reference) == -1)
                continue;
            // The loop belongs to the nested type, so a copy is placed. The direction goes through
            // `mapVector`, which leaves out the translation: for an instance that is only shifted
            // by (5, 0, 0), the direction (0, 0, 1) stays the same.
            Owner<CurveLoop> placed = loop->copy();
            placed->transform(trf);
            m_args.appendCut(std::move(placed), trf.mapVector(direction), findHostIdx(reference), false, false);
        }
        // Only the complex cuts depend on the family's version; the simple ones above are added in
        // any case.
        if (!isLoadedAfter(FamilyVersionKey::NestedComplexCuts))
            return;
        for (int i = 0; i < m_type.getNumComplexCuts(); ++i) {
            const Geometry* solid = nullptr;
            int reference = -1;
            m_type.getComplexCutInfo(i, &reference, &solid, nullptr, nullptr, nullptr);
            if (!solid) {
                A_WARN("Nested Complex cut without Geometry.");
                continue;
            }
            // Unlike above, a negative reference is passed on as -1 without the fallback. A cut is
            // skipped only if it names a reference for which no host is found.
            const int host = reference < 0 ? -1 : findHostIdx(reference);
            if (reference >= 0 && host == -1)
                continue;
            Owner<Geometry> placed = solid->copy();
            // A solid that can't be transformed is dropped, so it never cuts at the wrong place.
            if (placed->transform(trf) == Err_Success)
                m_args.appendComplexCut(std::move(placed), host, m_args.m_memberIdx);
        }
    }

    // ---- Texts of nested annotations, added to the type as plain notes
    void addTextNotes() {
        OwnerArr<TextNoteData>* notes = m_args.getTextNoteData();
        if (!notes || m_nested.isModel())
            return;
        bool rotates = false, isPerNote = false, mirrors = false;
        decodeTextRotationMode(m_nested.getTextRotationMode(), nullptr, &rotates, &isPerNote, &mirrors);
        for (const TextNoteData* note : m_type.getTextNotes()) {
            // With `isPerNote` the note itself decides whether it turns, otherwise the mode does.
            // Without `mirrors`, only notes that stay unturned are added. For example, if
            // `rotates` is false and `isPerNote` is true, a note without `m_keepUnrotated` has
            // `turns` set and is skipped.
            const bool turns = isPerNote ? !note->m_keepUnrotated : rotates;
            if (mirrors || (!rotates && !turns))
                notes->append(place(copyObject(*note), turns));
        }
        // Labels don't have that condition. Each becomes a note with the text it has for this
        // instance, unless no note can be created.
        for (const TagNoteData* label : m_type.getTagNotes())
            if (Owner<TextNoteData> note =
                    createTextNoteData(m_instance.getDocument(), HostOrLinkElementId(m_instance.getId()),
                                       m_instance.getCategoryId(), label))
                notes->append(place(std::move(note), isPerNote ? !label->m_keepUnrotated : rotates));
    }

    // The origin always follows the instance, but the directions do so only if the note turns. The
    // alignment is corrected for mirroring in either case.
    Owner<TextNoteData> place(Owner<TextNoteData> note, bool turns) const {
        const Trf& trf = m_instance.getTrf();
        const bool isMirrored = trf.det() < 0.0;
        note->m_origin = trf.mapPoint(note->m_origin);
        if (turns) {
            note->m_upVec = trf.mapVector(note->m_upVec);
            // Keeps the text readable in a mirrored instance. If x is mirrored, the base (1, 0, 0)
            // maps to (-1, 0, 0), and the factor -1 turns it back to (1, 0, 0).
            note->m_baseVec = (isMirrored ? -1.0 : 1.0) * trf.mapVector(note->m_baseVec);
        }
        const int alignment = note->m_flags & TextData::Flag::AlignmentMask;
        // Mirroring puts the text on the other side of its origin, so left and right change
        // places. The XOR clears the one flag that is set and sets the other; other alignments
        // stay as they are.
        if (isMirrored && (alignment == TextData::Flag::Left || alignment == TextData::Flag::Right))
            note->m_flags ^= TextData::Flag::Left | TextData::Flag::Right;
        return note;
    }

    const FamilyInstance& m_instance;
    const FamilySymbol& m_type;
    const Family& m_nested;
    const FamilyBase* m_family;
    FamSymRegenArgs& m_args;
    const FamElemVisType::Enum m_visType;
};

// ---- The helper ------------------------------------------------------------------------------------------------

class FamilyInstanceFamilyHelper : public FamilyHelper {
public:
    explicit FamilyInstanceFamilyHelper(FamilyInstance* instance) : m_instance(instance) {}

    FamElemVisType::Enum getVisType() const override { return getVisTypeOfFamInst(m_instance); }
    FamElemVisibility getFamElemVisibility() const override { return m_instance->getVisibility(); }
    void setFamElemVisibility(const FamElemVisibility& visibility, bool) override {
        m_instance->setVisibility(visibility);
    }
    // The normal is the z axis of the instance, scaled to length 1. A call for an instance that
    // isn't planar gives a warning but is still answered. If the scaling fails, `normal` is filled
    // all the same, so the caller has to check the result.
    Err getPlaneNorm(double (&normal)[3]) const override {
        if (getVisType() != FamElemVisType::Planar)
            A_WARN("Unexpected call to FamilyInstanceFamilyHelper::getPlaneNorm()");
        XYZ z = m_instance->getTrf().getZ();
        const Err err = vecUnit(&z);
        if (err)
            A_WARN("vecUnit() failed");
        for (int i = 0; i < 3; ++i)
            normal[i] = z[i];
        return err;
    }
    bool isNeverCutInPlanOrRCPViews() const override { return true; }
    bool isUserCreated() const override { return true; }
    bool supportsVisibleProperty() const override {
        // The property makes sense only inside a family document, which is recognised by its valid
        // owner family.
        const ADocument* doc = m_instance->getDocument();
        return doc && doc->getOwnerFamilyId().isValid();
    }

    void addFamSymGStepParentAtoms(const FamilyParams* params, Arr<Atom>* atoms) const override {
        FamilyHelper::addFamSymGStepParentAtoms(params, atoms);
        // The type being built depends on the finished type of the nested instance, since it
        // copies that type's content.
        atoms->append(Atom(AtomType::Finish, m_instance->getComputedSymbolId()));
    }
    // The surrounding family may be null here, and `NestedContent` allows for that. Without a
    // nested family there is nothing to add, and the instance is reported as skipped.
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        const FamilySymbol* type = m_instance->getComputedSymbol();
        const Family* nested = type ? type->getSymbolFamily() : nullptr;
        if (!nested)
            return A_WARNED(Err_Skipped, "Invalid FamilyInstance");
        const auto* family = m_instance->getDocument()->getElementAs<FamilyBase>(m_instance->getFamilyId());
        return NestedContent(*m_instance, *type, *nested, family, args).add();
    }
    // Only families that are neither shared nor 2D can be bent. `failure` may be null, and it is
    // set only for `NotBent`, not for `Unknown`.
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId* failure) const override {
        const FamilySymbol* type = m_instance->getComputedSymbol();
        const Family* nested = type ? type->getSymbolFamily() : nullptr;
        if (!nested) {
            A_WARN("No family");
            return BendBehavior::Unknown;
        }
        if (!nested->isShared() && !nested->is2d())
            return BendBehavior::Bendable;
        // Shared comes first, so a family that is both shared and 2D gets the message about
        // sharing.
        if (failure)
            *failure = nested->isShared()  ? kNotBentSharedFamily
                       : nested->isModel() ? kNotBentDetailComponent
                                           : kNotBentSymbol;
        return BendBehavior::NotBent;
    }

    // The type of a part follows its component, and the type of a panel, mullion or railing support follows its system.
    bool allowFamilyChange() const override {
        const bool isOfSystem = isGridMember(*m_instance) || FamilyUtil::isRailingSupport(m_instance);
        // The lock matters only for members of a system: an unlocked panel can change its family,
        // a locked one can't, and an ordinary instance may change even if it is locked. The lock
        // of the curtain grid is queried only if the instance itself isn't locked.
        return !m_instance->getSuperInstanceId().isValid() &&
               !(isOfSystem && (m_instance->isLocked() || m_instance->getMoveHelper()->queryCurtainGridLock(nullptr)));
    }
    bool allowTypeChange() const override { return allowFamilyChange(); }
    ElementId getFamilyIdForEditing() const override {
        const FamilySymbol* type = m_instance->getComputedSymbol();
        return type ? type->getSymbolFamilyId() : ElementId();
    }
    bool structFramingIsBeam() const override { return m_instance->getStructType() == StructuralType::Beam; }

    // Lists what the nested instance takes from the family's parameters: its paint, its own
    // parameter values and possibly the choice of its type.
    OwnerArr<FamSymDepObj> getFamSymDepObjs() const override {
        OwnerArr<FamSymDepObj> objects;
        FamSymDepObj::addFSDOs4Paint(m_instance, &objects);
        kvo::Map<ElementId, ElementId> followed = PEP::listPropId2FamParmIdBindings(m_instance);
        ElementId choice;
        // If a parameter chooses the type, the current type id is added as a key, so the reference
        // follows that choice along with the other bindings.
        if (PEP::isBoundSymbol(m_instance, &choice))
            followed[m_instance->getTypeId()] = choice;
        objects.append(new RefToFamSymFSDO(m_instance->getTypeId(), m_instance->getInstanceParams(), followed));
        return objects;
    }

private:
    // Not owned. The instance owns this helper through `m_familyHelper`, so an owning pointer here
    // would form a cycle.
    FamilyInstance* m_instance;
};

}  // namespace

// Creates the helper on the first call and returns the same one afterwards. The instance keeps the
// ownership, so callers mustn't delete the result or keep it longer than the instance.
FamilyHelper* FamilyInstance::getFamilyHelper() {
    if (!m_familyHelper)
        m_familyHelper = std::make_shared<FamilyInstanceFamilyHelper>(this);
    return m_familyHelper.get();
}

// Needs the cast because the first call may still have to create the helper, even for a const
// instance.
const FamilyHelper* FamilyInstance::getFamilyHelper() const {
    return const_cast<FamilyInstance*>(this)->getFamilyHelper();
}
