// Construction of types, and their stored form with the upgrade of older data.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Types/FamilySymbol.h"

#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/ControlIcon.h"
#include "Types/PartTypeFamily.h"

#include <algorithm>

// ---- New types -------------------------------------------------------------------------------------------------

FamilySymbol::FamilySymbol()
    : m_pParams(new FamilyParams), m_refFaces(kNumRefFaces), m_pMoveRestrictions(new Matrix(false)) {}

// Parameters and move restrictions are allocated in the initialiser list because both pointers
// must never be null. The family is dereferenced from the first initialiser on, so it can't be
// null. The body relies on m_familyId and m_masterId being set already.
FamilySymbol::FamilySymbol(const Family* family, ElementId masterId, bool mirrored, bool hostLayersFlippedY)
    : InsertableObj(family->getDocument()),
      m_pParams(new FamilyParams),
      m_refFaces(kNumRefFaces),
      m_pMoveRestrictions(new Matrix(false)),
      m_familyId(family->getId()),
      m_masterId(masterId),
      m_mirrored(mirrored),
      m_bHostLayersFlippedY(hostLayersFlippedY) {
    // The family's defaults go in before addCategoryParams, which then supplies only what they
    // lack.
    if (const FamilyParams* defaults = family->getDefaultParams())
        m_pParams->assign(*defaults);
    m_bMayBeStretchable = family->famMayBeStretchable();
    getGeomStepsForWrite().addGStep(new BaseFamilySymbolGStep(this));  // must be the first step
    // Virtual calls in a constructor don't reach overrides in derived classes, so the category is
    // the one that FamilySymbol itself determines.
    addCategoryParams(getCategoryId());
    getOrCreatePatternHelper();
    copyOverHistoryTablesFromMaster(getDocument());
    const ElementId category = getCategoryId();
    // Trussel receives a pointer to the new type, so the call comes last, when parameters, first
    // step and history tables are in place.
    if (category == OST_StructuralColumns || category == OST_StructuralFraming)
        DLLAccess_Trussel::getInstance().onTypeCreated(this);
}

// Defined here because the header only forward-declares the classes of several owned members, and
// deleting them needs the full definitions included above.
FamilySymbol::~FamilySymbol() = default;

// Adds the parameters and the cell that a category needs. What is already present stays untouched,
// so a second call with the same category changes nothing.
void FamilySymbol::addCategoryParams(ElementId categoryId) {
    const auto add = [this](ElementId id, const ParamStorage& value) {
        if (!getParameterStorage(id, nullptr))
            setParameterStorage(id, value);
    };
    constexpr ElementId kOtherTags[] = {OST_RoomTags,    OST_GenericAnnotation, OST_AreaTags,    OST_MultiCategoryTags,
                                        OST_KeynoteTags, OST_MaterialTags,      OST_MEPSpaceTags};
    if (isFreeModelTagCategory(categoryId) || isOneOf(categoryId, kOtherTags))
        add(LEADER_ARROWHEAD, ElementId());
    if (categoryId == OST_Columns) {
        add(COARSE_SCALE_FILL_PATTERN_ID_PARAM, ElementId());
        add(COARSE_SCALE_FILL_PATTERN_COLOR, 0);
    }
    const bool isPipePart = categoryId == OST_PipeFitting || categoryId == OST_PipeAccessory;
    // The lookup uses the base cell class, so a part type of another kind also counts as present
    // and isn't joined by a second one.
    if (isPipePart && !getCells().getUniqueCell<PartTypeBaseCell>())
        addCell(new PartTypeFamilyPiping);
}

// ---- Stored form -----------------------------------------------------------------------------------------------

// Upgrades data from older versions. These functions run when all elements of the document have been loaded.
struct FamilySymbolUpgrades {
    // ---- Fields with a new meaning
    static void addDummyHosts(FamilySymbol& type, const ClassUpgradeContext&) {
        const Family* family = type.getSymbolFamily();
        const int cuts = type.m_complexCutGeoms.size();
        // Types without cuts, without a family or of in-place families keep empty arrays, which
        // fieldsReplaced_ accepts.
        if (!cuts || !family || family->isInPlace())
            return;
        // One entry per cut, so that a cut's index is valid in all three arrays: with 3 cuts, each
        // gets 3 entries.
        type.m_dummyHostGeoms.resize(cuts);
        type.m_dummyHostCutFaceTags.resize(cuts);
        type.m_dummyHostInsertionFaceTags.resize(cuts);
    }
    static void removeLightSwitch(FamilySymbol& type, const ClassUpgradeContext&) {
        type.removeParamInt(LIGHTING_FIXTURE_ON);
    }
    static void removeForeignHandles(FamilySymbol& type, const ClassUpgradeContext&) {
        type.m_handleMgr.removeInvalidSymIds(type.getId());
    }
    static void renewPatternHelper(FamilySymbol& type, const ClassUpgradeContext&) {
        // The old helper has to go first, otherwise getOrCreatePatternHelper would find it and
        // create nothing.
        type.destroyPatternHelper();
        type.getOrCreatePatternHelper();
    }
    // The notes object is obtained for the document, not for the type, so the formulas of its
    // types are collected in one place.
    static void collectFormulas(FamilySymbol& type, const ClassUpgradeContext& context) {
        getUpgradeNotes<FamilyFormulaUpgrade>(context.getDocument()).collectCurrentFormulas(&type);
    }
    // Curves used to be stored only in the type's graphics.
    static void keepCurves(FamilySymbol& type, const ClassUpgradeContext&) {
        // Copies are gathered here first. The table isn't changed while it is iterated, and a type
        // without curves isn't touched at all.
        OwnerArr<GNode> curves;
        for (GeomTableIterator at(type.getGeomTable()); !at.isDone(); at.increment()) {
            const GNode* node = at.getNode();
            if (const GCurve* curve = asKindOf<GCurve>(node)) {
                Owner<GCurve> copy = curve->copy();
                // The copy takes the id under which the table lists the curve, so the curve can
                // still be identified once the table has dropped its nodes.
                copy->setTag(at.getId());
                curves.append(Owner<GNode>(std::move(copy)));
            } else if (node && !asKindOf<GFace>(node) && !asKindOf<GEdge>(node)) {
                // Faces and edges belong to solids and are passed over silently, as are null
                // nodes. Any other kind of node only causes this warning and isn't copied.
                A_WARN("Something unexpected in symbol geometry");
            }
        }
        if (curves.empty())
            return;
        // Has to precede the first change of a member, in the same order as in store().
        type.preTouch();
        // Ownership moves to the type entry by entry. The index stays correct only because release
        // leaves the length of the array as it is.
        for (int i = 0; i < curves.size(); ++i)
            type.m_nonBRepGeomPtrs.append(curves.release(i));
        // The cached ids were derived from the node list before the curves joined it.
        type.invalidateNonBRepGeomIdsCache();
        // Comes after the copying, because the table's nodes are the source of the curves.
        type.getGeomTableForWrite().forgetNodes();
    }
    // Graphics used to refer to elements of the family's separate document.
    static void forgetForeignIds(FamilySymbol& type, const ClassUpgradeContext&) {
        // Only ids from 0 upwards are matched: 1234 is invalidated, while a negative id such as -5
        // is left alone.
        const kvo::Closure1<ElementId, bool> isElement = [](ElementId id) { return id.getInt() >= 0; };
        bool isChanged = false;
        for (int i = type.m_lightSrcGReps.size() - 1; i >= 0; --i)
            if (GRep* graphics = type.m_lightSrcGReps[i])
                isChanged |= invalidateElementIds(graphics, GNode::s_GetARunTimeClass(), isElement);
        for (int i = type.m_dummyHostGeoms.size() - 1; i >= 0; --i)
            if (Geometry* geometry = type.m_dummyHostGeoms[i])
                isChanged |= invalidateElementIds(geometry, GNode::s_GetARunTimeClass(), isElement);
        // The cache holds ids that the graphics refer to, so it is outdated only if one of them
        // was invalidated.
        if (isChanged)
            type.invalidateNonBRepGeomIdsCache();
    }
    static void resetHandleIndex(FamilySymbol& type, const ClassUpgradeContext&) { type.m_handleMgr.resetMap(); }

    // ---- Removed fields
    struct Retired {
        // Each member is paired by name with a function in the A_RETIRED list below, whose second
        // parameter must have the member's type.
        Arr<AString> m_userParams;
        // Zero stands for no cost: takeCost adds no parameter for it.
        double m_cost = 0.0;
        AString m_typeId;
        ElementId m_surrogateId;
        OwnerArr<Geometry> m_cutFillPatternGeoms;
        Arr<ElementId> m_cutFillPatternIds;
        Owner<Plane> m_pClosurePlane;
        // The five arrays from here to m_handleDirs describe the handles together. Each is passed
        // to m_handleMgr by a function of its own, two for the handles and three for their
        // dimensions.
        Arr<GeomRef> m_handles;
        OwnerArr<Plane> m_handlePlanes;
        Arr<ElementId> m_handleParams;
        Arr<int> m_handleDimHandles;
        Arr<XYZ> m_handleDirs;
        Arr<GeomRef> m_flippedGeomRefHandles;
    };
    static void takeUserParams(FamilySymbol& type, Arr<AString>& texts, const ClassUpgradeContext&) {
        // The parameter id counts downwards from the first one: the text at index 2 gets
        // SYMBOL_USER_PARAM_FIRST - 2. Empty texts add no parameter but still use up their index,
        // so the later ones keep their ids.
        for (int i = 0; i < texts.size(); ++i)
            if (!texts[i].empty())
                type.addParamAString(ElementId(SYMBOL_USER_PARAM_FIRST.getInt() - i), texts[i]);
    }
    static void takeCost(FamilySymbol& type, double& cost, const ClassUpgradeContext&) {
        if (cost != 0.0)
            type.addParamDouble(ALL_MODEL_COST, cost);
    }
    // Unlike the cost and the user texts, the mark is added even if it is empty.
    static void takeTypeMark(FamilySymbol& type, AString& mark, const ClassUpgradeContext&) {
        type.addParamAString(ALL_MODEL_TYPE_MARK, mark);
    }
    // The id itself isn't kept. A valid one that names another element only causes the type to be
    // touched.
    static void takeSurrogate(FamilySymbol& type, ElementId& id, const ClassUpgradeContext&) {
        if (id.isValid() && id != type.getId())
            type.markTouchedAfterParamChange();
    }
    // The geometries are discarded without a replacement.
    static void dropGeometries(FamilySymbol&, OwnerArr<Geometry>&, const ClassUpgradeContext&) {}
    // As with the surrogate, the ids are dropped, and their presence only touches the type.
    static void takeFillPatterns(FamilySymbol& type, Arr<ElementId>& ids, const ClassUpgradeContext&) {
        if (!ids.empty())
            type.markTouchedAfterParamChange();
    }
    // The single plane becomes the only entry of the list, so getWallClosurePlane(0) returns it. A
    // null plane leaves the list unchanged.
    static void takeClosurePlane(FamilySymbol& type, Owner<Plane>& plane, const ClassUpgradeContext&) {
        if (!plane)
            return;
        type.m_closurePlanes.clear();
        type.m_closurePlanes.append(std::move(plane));
    }
    static void takeHandles(FamilySymbol& type, Arr<GeomRef>& refs, const ClassUpgradeContext&) {
        type.m_handleMgr.setHandleArrFromGeomRefArr(refs);
    }
    static void takeHandlePlanes(FamilySymbol& type, OwnerArr<Plane>& planes, const ClassUpgradeContext&) {
        type.m_handleMgr.setHandleArrFromPlaneArr(planes);
    }
    static void takeHandleParams(FamilySymbol& type, Arr<ElementId>& ids, const ClassUpgradeContext&) {
        type.m_handleMgr.setHandleDimArrFromParamIdArr(ids);
    }
    static void takeHandleDims(FamilySymbol& type, Arr<int>& handles, const ClassUpgradeContext&) {
        type.m_handleMgr.setHandleDimArrFromHandleIdxArr(handles);
    }
    static void takeHandleDirs(FamilySymbol& type, Arr<XYZ>& directions, const ClassUpgradeContext&) {
        type.m_handleMgr.setHandleDimArrFromDirArr(directions);
    }
    // Duplicates collapse in the set. For its members getGeomRefHandleFlip returns -1, for other
    // references 1.
    static void takeFlippedHandles(FamilySymbol& type, Arr<GeomRef>& refs, const ClassUpgradeContext&) {
        type.m_flippedGeomRefHandlesSet.insert(refs.begin(), refs.end());
    }
};

using Upgrades = FamilySymbolUpgrades;
using Retired = Upgrades::Retired;

// The list below defines what is stored. Members under "Not stored" in the header are absent from
// it, so a new member that must survive saving has to be added here.
A_CLASS_DEF(FamilySymbol, InsertableObj, A_CREATE)
A_FIELDS(FamilySymbol, 27, A_F_OPT(m_pParams, 1, 0, 0), A_F(m_controlIcons), A_F(m_controlIconTags),
         A_F(m_textNoteData), A_F(m_tagNoteData), A_F(m_refs), A_F(m_refFaces), A_F(m_handleMgr),
         A_F_OPT(m_pMoveRestrictions, 1, 0, 0), A_F(m_closurePlanes), A_F(m_gTagDirFlagsPairs), A_F(m_nonBRepGeomPtrs),
         A_F(m_oArrMembHistTable), A_F(m_outline), A_F(m_origin), A_F(m_rotCenter), A_F(m_cutPlaneHeights),
         A_F(m_familyId), A_F(m_masterId), A_F(m_slaveTrackerId), A_F(m_partitionSurrogateId), A_F(m_ownerInstanceId),
         A_F(m_stretchPrototypeId), A_F(m_stretchCount), A_F(m_geomTagOfDummyCurveRef),
         A_F(m_idxOfFirstCoreLayerRefFace), A_F(m_hasParamDefValue), A_F(m_faceBasedHostNormal), A_F(m_mirrored),
         A_F(m_bHostLayersFlippedY), A_F(m_active), A_F(m_preview), A_F(m_hasRotCenter), A_F(m_visibilityIsOld),
         A_F(m_bMayBeStretchable), A_F(m_bConfirmedStretchable), A_F(m_bHasNothingVisible), A_F(m_bCantBeStretched),
         A_F(m_labelParamTagInfo), A_F(m_complexCutRefIds), A_F(m_complexCutGeoms), A_F(m_dummyHostGeoms),
         A_F(m_dummyHostCutFaceTags), A_F(m_dummyHostInsertionFaceTags), A_F(m_strongRefs),
         A_F(m_setOfInPlaceTotalParentIds), A_F(m_notRotatedNodes), A_F(m_lightSrcParamIds), A_F(m_lightSrcGReps),
         A_F(m_lightSrcValues), A_F(m_arrProfileLoops), A_F(m_pretaggingGNodes), A_F(m_pretaggingTranslations),
         A_F(m_arrConnectorData), A_F(m_arrFamSymRegenData), A_F(m_flippedGeomRefHandlesSet), A_F(m_subInstData),
         A_F(m_imposterLightTrfs), A_F(m_oFamMoveRestrictions), A_F(m_geomTag2MaterialId),
         A_F_OPT(m_invalidSymbol, 0, 1, 0), A_F_OPT(m_resetGeomRefHandles, 0, 1, 0),

         A_UPGRADER(8, Upgrades::addDummyHosts), A_UPGRADER(10, Upgrades::removeLightSwitch),
         A_UPGRADER(11, Upgrades::removeForeignHandles), A_UPGRADER(13, Upgrades::renewPatternHelper),
         A_UPGRADER(14, Upgrades::collectFormulas), A_UPGRADER(15, Upgrades::keepCurves),
         A_UPGRADER(18, Upgrades::forgetForeignIds), A_UPGRADER(21, Upgrades::resetHandleIndex),

         A_RETIRED(Retired, m_userParams, Upgrades::takeUserParams), A_RETIRED(Retired, m_cost, Upgrades::takeCost),
         A_RETIRED(Retired, m_typeId, Upgrades::takeTypeMark),
         A_RETIRED(Retired, m_surrogateId, Upgrades::takeSurrogate),
         A_RETIRED(Retired, m_cutFillPatternGeoms, Upgrades::dropGeometries),
         A_RETIRED(Retired, m_cutFillPatternIds, Upgrades::takeFillPatterns),
         A_RETIRED(Retired, m_pClosurePlane, Upgrades::takeClosurePlane),
         A_RETIRED(Retired, m_handles, Upgrades::takeHandles),
         A_RETIRED(Retired, m_handlePlanes, Upgrades::takeHandlePlanes),
         A_RETIRED(Retired, m_handleParams, Upgrades::takeHandleParams),
         A_RETIRED(Retired, m_handleDimHandles, Upgrades::takeHandleDims),
         A_RETIRED(Retired, m_handleDirs, Upgrades::takeHandleDirs),
         A_RETIRED(Retired, m_flippedGeomRefHandles, Upgrades::takeFlippedHandles))

namespace {
// Corrects arrays that have different lengths in a damaged record. An empty array is valid for types without sample
// hosts.
template <class Array>
void fitTo(int size, bool mayBeEmpty, Array& array) {
    // For size 3, an array of 2 grows to 3 and one of 5 is cut to 3. An empty one stays empty only
    // if mayBeEmpty is set.
    if (array.size() != size && !(mayBeEmpty && array.empty()))
        array.resize(size);
}
}  // namespace

// Restores the agreement between arrays that are read with a common index, then discards what was
// derived from the previous field values.
void FamilySymbol::fieldsReplaced_() {
    InsertableObj::fieldsReplaced_();
    // Only shortens: 5 tags for 3 icons become 3, while 2 tags for 3 icons stay 2.
    m_controlIconTags.resize(std::min(m_controlIconTags.size(), m_controlIcons.size()));
    // The accessors for pretagging nodes and translations take the same index, so an empty array
    // isn't acceptable here.
    fitTo(m_pretaggingGNodes.size(), false, m_pretaggingTranslations);
    // Only grows: 4 entries become 9, but 12 stay 12, because those after the first nine belong to
    // other planes.
    if (m_refFaces.size() < kNumRefFaces)
        m_refFaces.resize(kNumRefFaces);
    // The geometries determine the number of cuts, and the other four arrays are fitted to them.
    const int cuts = m_complexCutGeoms.size();
    if (m_complexCutRefIds.size() != cuts)
        m_complexCutRefIds.resize(cuts, -1);
    fitTo(cuts, true, m_dummyHostGeoms);
    fitTo(cuts, true, m_dummyHostCutFaceTags);
    fitTo(cuts, true, m_dummyHostInsertionFaceTags);
    // Lookups built from the previous handles would no longer match the replaced ones.
    m_handleMgr.resetMap();
    invalidateCaches();
    // The recorded changes aren't stored and belong to the state before the replacement, so they
    // can't be replayed on the new fields.
    clearReplayItems();
}
