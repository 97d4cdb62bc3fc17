// Queries of the host on a family type: the command that places it, initial values of new instances, and visibility.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/KeynoteTag.h"
#include "Family/Family.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Outline.h"
#include "Parameters/FamilyParamUtil.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/RejectedViewRules.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Types/SIMPrepFamilySym.h"

#include <algorithm>
#include <iterator>

// ---- The command that places another instance ----------------------------------------------------------------------

namespace {

// Command numbers that are used in more than one place or compared in findOfferedCategory. kNone
// means that no command places the type.
constexpr int kNone = -1, kComponent = 33003, kSymbol = 33221, kDetail = 33424, kSiteComponent = 40239;
constexpr int kInPlace = 33544, kInPlaceMass = 42645;

// One row of the table below. The same category can need different commands, because in a family
// document the new instance is nested in another family.
struct CreateCommand {
    ElementId categoryId;
    int inFamily;   // in a family document
    int inProject;  // in a project
};

// Categories that aren't listed are placed as components or symbols.
constexpr CreateCommand kCommands[] = {{OST_ProfileFamilies, kNone, kNone},
                                       {OST_DivisionProfile, kNone, kNone},
                                       {OST_StairsRailingBaluster, kNone, kNone},
                                       {OST_RailingBalusterRail, kNone, kNone},
                                       {OST_RailingBalusterRailCut, kNone, kNone},
                                       {OST_RebarShape, kNone, kNone},
                                       {OST_Coupler, kNone, kNone},
                                       {OST_CurtainWallPanels, kComponent, kComponent},
                                       {OST_Doors, kComponent, 32772},
                                       {OST_Windows, kComponent, 32773},
                                       {OST_Columns, kComponent, 32918},
                                       {OST_StructuralFoundation, kComponent, 35114},
                                       {OST_Parking, kComponent, 33698},
                                       {OST_Mass, kComponent, 42644},
                                       {OST_Truss, kComponent, 43213},
                                       {OST_CurtainWallMullions, 33200, 33200},
                                       {OST_DetailComponents, kDetail, kDetail},
                                       {OST_RoomTags, 33208, 33208},
                                       {OST_AreaTags, 33718, 33718},
                                       {OST_MEPSpaceTags, 32785, 32785},
                                       {OST_TitleBlocks, 33806, 33806},
                                       {OST_MultiCategoryTags, 35203, 35203},
                                       {OST_MaterialTags, 35145, 35145},
                                       {OST_SpanDirectionSymbol, 34980, 34980},
                                       {OST_AreaReinSpanSymbol, kSymbol, 46959},
                                       {OST_PathReinSpanSymbol, kSymbol, 35228},
                                       {OST_FabricReinSpanSymbol, kSymbol, 35793},
                                       {OST_BeamSystemTags, 46567, 46567}};

// An element that isn't a keynote tag counts as KeynoteKind::None and gets the default command.
int findKeynoteCommand(const Element* element) {
    const auto* tag = asKindOf<const KeynoteTag>(element);
    switch (tag ? tag->getKeynoteKind() : KeynoteKind::None) {
        case KeynoteKind::Kind1:
            return 35159;
        case KeynoteKind::Kind2:
            return 35160;
        default:
            return 35158;
    }
}

// The element is the one whose placement is to be repeated. If it isn't a structural column, the
// general column command is used; otherwise the flag filled in by isStructuralColumn picks one of
// two.
int findColumnCommand(const Element* element) {
    bool isCurveDriven = false;
    if (!isStructuralColumn(element, &isCurveDriven))
        return 34974;
    return isCurveDriven ? 35681 : 35680;
}

// The table is asked first, and a category found there never reaches the tests below. Doors give
// 32772 in a project and kComponent in a family document. The tests then go from single categories
// to whole groups, and the last line catches the rest by whether the family is a model family.
int findCommand(const FamilyBase& family, ElementId category, bool isInFamily, const Element* element) {
    for (const CreateCommand& command : kCommands)
        if (command.categoryId == category)
            return isInFamily ? command.inFamily : command.inProject;
    if (category == OST_StructuralColumns)
        return isInFamily ? kComponent : findColumnCommand(element);
    if (category == OST_StructuralFraming)
        return isInFamily ? kComponent : !element || isBeam(element) ? 34972 : 34973;
    if (isSiteCategory(category))
        return isInFamily ? kComponent : kSiteComponent;
    if (category == OST_KeynoteTags)
        return findKeynoteCommand(element);
    // In a project, elevation marks go on to the tests below.
    if (category == OST_ElevationMarks && isInFamily)
        return kSymbol;
    // A tag category that is neither in the table nor a free model tag can't be placed by a
    // command.
    if (isTagCategory(category))
        return isFreeModelTagCategory(category) ? 33329 : kNone;
    return family.isModel() ? kComponent : kSymbol;
}

// The category whose families are offered by the tool.
ElementId findOfferedCategory(int command, ElementId category) {
    // General commands serve many categories, so they offer a matching group; a special command
    // offers just its own category. Doors in a family document use kComponent and give
    // OST_MatchModel, while in a project 32772 falls to the default and gives OST_Doors.
    switch (command) {
        case kComponent:
            return OST_MatchModel;
        case kDetail:
            return OST_MatchDetail;
        case kSymbol:
            return OST_GenericAnnotation;
        case kSiteComponent:
            return OST_MatchSiteComponent;
        default:
            return category;
    }
}

// True for legend notes, and for any annotation if the view is unknown.
bool isPlacedAsAnnotation(const ADocument* doc, ElementId category, const CSExtraData* extra) {
    // A category that isn't known in the document gives no information and so isn't placed as an
    // annotation.
    const CategoryInfo* info = getCategoryInfo(doc, category);
    const DBView* view = extra ? extra->getDBView() : nullptr;
    return info && info->m_type == CategoryType::Annotation && (!view || view->getViewType() == ViewType::Legend);
}

}  // namespace

int FamilySymbol::getCreateInstanceCommand(ADocument* doc, const Element* element, const CSExtraData* extra,
                                           Owner<SIMPrep>* preparation) const {
    // Without a family there is nothing to place, and the preparation is left as the caller passed
    // it.
    const FamilyBase* family = getSymbolFamilyBase();
    if (!family)
        return kNone;
    // The family's own statement that it is a curtain panel outweighs its category, and the tests
    // below then see the panel category.
    const ElementId category = family->isCurtainPanel() ? OST_CurtainWallPanels : getCategoryId();
    // In-place families return early, so no preparation is created for them either.
    if (family->isInPlace())
        return category == OST_Mass ? kInPlaceMass : kInPlace;

    int command = kNone;
    ElementId offered = category;
    // Adaptive families are judged by their category's permission, the others are excluded only as
    // curtain panels. An ordinary panel therefore keeps kNone, while an adaptive one, if its
    // category is allowed, finds the panel row of the table and gets kComponent.
    const bool isAdaptive = family->isAdaptiveComponent(nullptr);
    if (isPlacedAsAnnotation(doc, category, extra)) {
        command = kSymbol;
        offered = OST_MatchAnnotation;
    } else if (isAdaptive ? allowCategoryForNew2010Families(doc, category, false) : category != OST_CurtainWallPanels) {
        // A valid owner family id means that the document is the content of a family, which
        // selects the other column of the table.
        command = findCommand(*family, category, doc->getOwnerFamilyId().isValid(), element);
        offered = findOfferedCategory(command, category);
    }
    // Created even when the command is kNone, for example for a profile, so callers have to test
    // the returned command and not the preparation.
    if (preparation)
        preparation->reset(new SIMPrepFamilySym(doc, offered, getId(), element));
    return command;
}

bool FamilySymbol::canCreateInstanceOfSymbolInFamily(const FamilyBase* target) const {
    // Without a target family there is no restriction, not even for in-place families, which are
    // refused below.
    if (!target)
        return true;
    const Family* family = getSymbolFamily();
    if (!family || family->isInPlace() || family->isAdHoc())
        return false;
    // An annotation family accepts nothing but other annotation families.
    if (!target->isModel())
        return !family->isModel();
    // A model family that isn't 2D accepts both kinds, a 2D one just 2D families.
    return !target->is2d() || family->is2d();
}

// ---- Initial values of new instances -------------------------------------------------------------------------------

namespace {

// The bottom edge of the opening, as drawn.
double findDrawnSill(const Family& family) {
    // A family with a record keeps its drawing in a content document of its own; without one, the
    // family is drawn in the document it lies in.
    const FamilyDocument* record = family.getFamilyDocument();
    const ADocument* content = record ? ContentDocAccessorConst(family.getDocument(), record->getGUID()).getContentDoc()
                                      : family.getDocument();
    // The family whose contents are searched: in a content document it is the owner family,
    // otherwise the given one. If the content can't be reached it is null, and the loop below has
    // no ids to visit.
    const FamilyBase* drawn = !content ? nullptr : record ? content->getOwnerFamilyBase() : &family;
    Outline box;
    // The curves of all openings go into one box, so with several openings the lowest edge counts.
    for (const ElementId id : drawn ? drawn->getContents().getIds() : Arr<ElementId>())
        if (const auto* opening = content->getElementAs<Opening>(id); opening && opening->getSketch())
            for (int i = 0; i < opening->getSketch()->getNumCurveElems(); ++i)
                if (const CurveElem* curve = opening->getSketch()->getCurveElem(i))
                    curve->getCurve()->addToBBox(&box);
    // Sketch curves with z from 3 to 7 give 3. Without openings or curves the box stays empty and
    // has no minimum to read, hence the 0.
    return box.isEmpty() ? 0.0 : box.getMin().z;
}

}  // namespace

// Free-standing types keep their drawn height by themselves. A type that has never been used has no shape yet.
double FamilySymbol::getDefaultElevation() const {
    // The order of the tests matters: a type based on a work plane takes its elevation from a
    // parameter, even if it also stands alone.
    const Family* family = getSymbolFamily();
    if (family && family->isWorkPlaneBased())
        return getWPBDefaultElevation();
    if (isStandAlone())
        return 0.0;
    // Once graphics exist, the computed origin is used and the drawing needn't be searched.
    // Without a family the origin is the answer too.
    return family && !getGRep() ? findDrawnSill(*family) : m_origin.z;
}

double FamilySymbol::getWPBDefaultElevation() const {
    const ADocument* doc = getDocument();
    // The value is read only after getParam has succeeded. If the parameter is missing, a warning
    // is given and the document's default for such families is used.
    ParamStorage value;
    if (m_pParams->getParam(doc, FAMILY_WPB_DEFAULT_ELEVATION, &value) == Err_Success)
        return value.getDbl();
    A_WARN("Default WPD elevation param not here");
    return getDefaultElevParamVal2WPBFams(doc);
}

bool FamilySymbol::isDefaultElevationForced() const {
    const Family* family = getSymbolFamily();
    return family && family->isElevationFixed();
}

// Unlike width and height, the depth isn't measured from the box.
double FamilySymbol::getMinDepth() const { return 0.0; }

// Width is the extent of the box along x: from -1.5 to 1.5 it is 3.
double FamilySymbol::getMinWidth() const {
    XYZ low, high;
    if (getBBox(&low, &high))
        return high.x - low.x;
    // A slave without a box of its own asks its master. A master without one answers 0, which ends
    // the search.
    const FamilySymbol* master = isASlave() ? getMasterSymbol() : nullptr;
    return master ? master->getMinWidth() : 0.0;
}

// Works like getMinWidth, but along z.
double FamilySymbol::getMinHeight() const {
    XYZ low, high;
    if (getBBox(&low, &high))
        return high.z - low.z;
    const FamilySymbol* master = isASlave() ? getMasterSymbol() : nullptr;
    return master ? master->getMinHeight() : 0.0;
}

// ---- Visibility and ownership --------------------------------------------------------------------------------------

RejectedViewRules FamilySymbol::getRejectedViewRules(const ElemRecAccess*) const {
    RejectedViewRules rules = InsertableObj::getRejectedViewRules(nullptr);
    // Slaves keep the rules of the base class. For a master the bit depends on its partition
    // helper: it is set to true if no surrogate is needed.
    if (!isASlave())
        rules.setBit(ViewType::Kind7, !getPartitionHelper()->needsSurrogate());
    return rules;
}

// A reference from another element is allowed if one of the family references names that element
// among its deletion parents. Otherwise the base class decides.
bool FamilySymbol::canRefViolateDesignOptionRules(const Element* referring) const {
    const ElementId id = referring ? referring->getId() : ElementId();
    for (const FamilyRef* ref : m_refs) {
        // Starts empty for each reference, so ids of an earlier one don't pile up; a null
        // reference leaves it empty.
        kvo::Set<ElementId> named;
        if (ref)
            ref->addDeletionParents(nullptr, getDocument(), &named, nullptr, nullptr);
        if (named.contains(id))
            return true;
    }
    return InsertableObj::canRefViolateDesignOptionRules(referring);
}

// The type itself is wrapped as the record to compare, so the test works on this type and its own
// document.
bool FamilySymbol::isValidDefaultFamilyType_(ElementId categoryId) const {
    return symbolMatchesFamCategory(getDocument(), categoryId, ElemRecAccess(this), false);
}

bool FamilySymbol::existingElemIsValidInDocumentProtectedVirtual() const {
    const Family* family = getSymbolFamily();
    // A type without a family is accepted, since no family can object to it.
    return !family || family->existingElemIsValidInDocument();
}

// ---- Debug output --------------------------------------------------------------------------------------------------

bool FamilySymbol::dbgIsEquivalent(const FamilySymbol* other) const {
    // Slaves of the same master can still differ, so the other type must also suit the references,
    // parameters and flips of this one. Null is never equivalent.
    return other && getMasterSymbolId() == other->getMasterSymbolId() &&
           other->isAppropriate(m_refs, *m_pParams, m_mirrored, m_bHostLayersFlippedY, true);
}

static const char* getFaceBasedHostNormalString(FaceBasedHostNormal::Enum normal) {
    // Indexed by the enumeration value, so the names must stay in its order. Values outside the
    // array, such as one added later without a name, are printed as "?".
    static constexpr const char* kNames[] = {"Default", "Normal", "Reversed", "InPlane", "InPlaneReversed"};
    return normal >= 0 && normal < int(std::size(kNames)) ? kNames[normal] : "?";
}

void FamilySymbol::dumpElem(ADumpContext& out, bool full) const {
    const ADocument* doc = getDocument();
    // The base class writes its part first; what follows is specific to family types.
    InsertableObj::dumpElem(out, full);
    out.printf("Family Id = %d\n", getSymbolFamilyId().getInt());
    // A master is printed as SELF, so the dump shows at once whether the type is a slave.
    if (isASlave())
        out.printf("Master Symbol Id = %d\n", m_masterId.getInt());
    else
        out.printf("Master Symbol Id = SELF\n");
    out.printf("Slaver Tracker Id = %d\n", m_slaveTrackerId.getInt());
    out.printf("FaceBasedHostNormal = %s\n", getFaceBasedHostNormalString(m_faceBasedHostNormal));

    XYZ origin, low, high;
    getOrigin(&origin);
    out.printf("origin [%f %f %f]\n", origin.x, origin.y, origin.z);
    // The corners are printed only if getBBox has filled them.
    if (getBBox(&low, &high))
        out.printf("box [%f %f %f] - [%f %f %f]\n", low.x, low.y, low.z, high.x, high.y, high.z);
    else
        out.printf("box is not vailable\n");
    if (m_hasRotCenter)
        out.printf("rotational center [%f %f %f]\n", m_rotCenter.x, m_rotCenter.y, m_rotCenter.z);
    else
        out.printf("rotational center - no\n");
    out.printf(m_active ? "active\n" : "not active\n");
    out.printf(m_mirrored ? "mirrored\n" : "is not mirrored\n");

    // Left out entirely when there is no data, so a missing line means that the type has no
    // subinstance data.
    if (!m_subInstData.empty()) {
        out.printf("    %d subinstances with keys: ", int(m_subInstData.size()));
        for (const auto& [key, data] : m_subInstData)
            out.printf("%d, ", key);
        out.printf("\n");
    }
    out.printf("FamilyParams:\n");
    m_pParams->dump(out, doc, DebugModes::DebugFamGeomRefHandles);
    // The count includes empty entries, which the loop skips. With three entries and the second
    // one null, it says 3 and lists numbers 0 and 2, the same indexes that getFamilyRef takes.
    out.printf("   Has %d FamilyRefs\n", m_refs.size());
    for (int i = 0; i < m_refs.size(); ++i) {
        if (!m_refs[i])
            continue;
        // The indentation lasts as long as this object, so it ends with each reference and doesn't
        // add up.
        const auto indent = out.addIndent(6);
        out.printf("%d) %s: ", i, m_refs[i]->getRuntimeClass()->getName());
        m_refs[i]->dump(out);
    }
    if (DebugModes::DumpFamSymSlaves)
        dumpSlaves(out);
    // The table, or the note that it is empty, appears in a full dump alone; a short dump says
    // nothing about it.
    if (full && m_oArrMembHistTable)
        m_oArrMembHistTable->dump(out);
    else if (full)
        out.printf("ArrMembHistTable is empty\n");
}
