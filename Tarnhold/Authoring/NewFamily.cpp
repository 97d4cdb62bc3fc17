// Creates the family of a new document. An empty document gets the initial content of its category. A document made
// from a template already has its content; only the family's flags are updated (NewFamily_Template.cpp).
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/NewFamily.h"

#include "Annora/FilledRegion.h"
#include "Authoring/NewFamily_Template.h"
#include "Family/Family.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/DatumControllerCell.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Project/GeoLocation.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/SectionGraphics.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewDisplayMgr.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"

// Older documents may contain these; new ones are never created.
class PseudoSection : public SectionGraphics {
    A_CLASS(PseudoSection)
    PseudoSection() = default;
};
A_CLASS_DEF(PseudoSection, SectionGraphics, A_CREATE)
A_FIELDS(PseudoSection, 3)

namespace DebugModes {
static DebugMode AllowCreateFlexGenericModelTemplateOption(
    "AllowCreateFlexGenericModelTemplateOption", 5,
    "Provide option during template creation to create flexible component family templates for Generic Model");
static DebugMode CreateSpiralRebarShapeFamilyTemplates("CreateSpiralRebarShapeFamilyTemplates", 5,
                                                       "New families for rebar shapes are spirals.");
}  // namespace DebugModes

namespace {

using CompassDirs = DBViewSection::CompassDirs;
using RefName = FamilyPredefRef::RefName;

const ElemIterTestCoverageContext kContentsContext("context_FamilyIO_0");

constexpr ElementId kInsertCategories[] = {OST_Windows, OST_Doors};              // drawn in a sample wall
constexpr ElementId kColumnCategories[] = {OST_Columns, OST_StructuralColumns};  // drawn between two levels

// ---- Forms of families --------------------------------------------------------------------------------------------

// Most families are plain. The others are modelled with reference points and bounded reference planes, and their
// dimensions work in both directions.
struct Form {
    enum Enum { Plain, Mass, CurtainPanel, Flexible };
};

// The category decides. `flexible` counts for generic models only, and masses and curtain panels
// fall back to the plain form while pre-2010 families are requested.
Form::Enum getForm(ElementId categoryId, bool flexible) {
    if (categoryId == OST_Mass && !createPre2010MassFamilies())
        return Form::Mass;
    if (categoryId == OST_CurtainWallPanels && !createPre2010MassFamilies())
        return Form::CurtainPanel;
    return categoryId == OST_GenericModel && flexible ? Form::Flexible : Form::Plain;
}

// Needs the category, the model flag and, for rebar shapes, the spiral flag, so addOwnerFamily
// sets these first.
bool isAlwaysFlat(const Family& family) {
    static constexpr ElementId kFlatCategories[] = {OST_ProfileFamilies, OST_DivisionProfile, OST_DetailComponents,
                                                    OST_Truss};
    return !family.isModel() || isOneOf(family.getFamilyCategoryId(), kFlatCategories) ||
           (family.getFamilyCategoryId() == OST_RebarShape && !family.isSpiralShape());
}

// Adds everything in the document to the family. Elements of another family are not expected here.
void takeOverContents(ADocument* doc, Family* family) {
    for (ElemIter it(*doc, kContentsContext, 33); !it.isDone(); it.increment()) {
        const Element* element = it.getElement();
        if (element == family)
            continue;
        // A negative id means that the element has no family yet. Elements that already carry this
        // family's id are still passed on; only those of a different family are left out, with a
        // warning.
        if (element->getFamilyId().getInt() < 0 || element->getFamilyId() == family->getId())
            addNewElementToFamily(doc, family, it.elementId());
        else
            A_WARN("Element already has a family");
    }
}

// The order of steps matters: the family is added before the document refers to it by id, and the
// flags that isAlwaysFlat reads are set before it is asked.
Family* addOwnerFamily(ADocument* doc, const CategoryInfo& category, Form::Enum form) {
    auto* family = new Family(doc);
    if (form != Form::Plain)
        family->setNew2010(true);
    family->setFamilyCategoryId(category.m_id);
    doc->addElement(family);
    if (category.m_id == OST_RebarShape) {
        family->setRebarShape(true);
        // A spiral isn't flat, so this choice also decides whether the rebar shape gets elevations
        // further on.
        family->setSpiralShape(DebugModes::CreateSpiralRebarShapeFamilyTemplates);
        DLLAccess_Ferrox::getInstance().prepareRebarShapeFamily(doc, family);
    }
    doc->setOwnerFamilyId(family->getId(), ElementId(), false);
    doc->setFamilyOwned(true);  // new elements join the family
    family->setAppVersionAtLoadFam(FamilyBase::NeverLoaded);
    family->setAppVersionAtInitialLoadFam(FamilyBase::NeverLoaded);
    family->setIsModel(category.m_type == CategoryType::Model);
    family->setUseFamilyOrigin(family->isModel());  // types of all sizes are placed by the same origin
    // The flag set above covers only elements created from now on. This call collects those that
    // were in the document before.
    takeOverContents(doc, family);
    if (isAlwaysFlat(*family))
        family->setIs2d(true);
    family->setIsParametric(false);
    return family;
}

// ---- Views and planes of all families -----------------------------------------------------------------------------

ElementId getViewTypeId(const ADocument* doc, ViewFamily::Enum family) {
    // A missing default is only reported. The invalid id is still returned, and the view is
    // created with it.
    const ElementId typeId = DBViewType::getDefDBViewTypeId(doc, family, true);
    if (!typeId.isValid())
        A_WARN("Default DBViewType is not found");
    return typeId;
}

DBViewSection* createFamilyElevationView(ADocument* doc, CompassDirs::Enum direction, const ResourceId& name) {
    A_ASSERT(name.isValid());
    auto* view = new DBViewSection(getViewTypeId(doc, ViewFamily::Elevation), doc, ElementId(),
                                   DBViewSection::SectionOrElevation::Elevation, false, false, true);
    doc->addElement(view);
    view->setCompassDir(direction);
    view->setName_(StdMessage(name).getText());
    return view;
}

// The level line is 30 ft long and runs along X from the origin at the given height. Without a
// symbol manager, the level has no type id.
void createFamilyLevel(ElementId* out, ADocument* doc, double elevation, const ResourceId& name) {
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc);
    const ElementId typeId = defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::LevelType) : ElementId();
    *out = doc->addElement(new Level(doc, ElementId(), typeId, XYZ(0.0, 1.0, 0.0), XYZ(0.0, 0.0, elevation),
                                     XYZ(30.0, 0.0, elevation), StdMessage(name).getText(),
                                     annotationSetting(doc, AnnotationSetting::LevelAndTextSetting)));
}

// The plane knows its document from its constructor. It is marked as touched only after it has
// become an element there.
void addPlane(RefPlane* plane) {
    plane->getDocument()->addElement(plane);
    plane->markAtomTouched(AtomType::DatumPlane);
}

// ---- Annotation: a sheet with two planes that cross at the insertion point ----------------------------------------

void addAnnotationContent(ADocument* doc, const Family& family) {
    auto* view = new DBViewDrafting(getViewTypeId(doc, ViewFamily::Drafting), doc, false, false);
    doc->addElement(view);
    doc->setDBViewIdForNextWindow(view->getId());

    // Section heads have a plane at each end of the line instead.
    const bool isSectionHead = family.getFamilyCategoryId() == OST_SectionHeads;
    // Half the distance between the two end planes of a section head. For other categories it is
    // 0, which puts the single upright plane at the insertion point.
    const double half = isSectionHead ? getAUnits(doc)->getUniversalUnits_(0.25 / 12.0, 0.006) : 0.0;
    const RefName name =
        family.getFamilyCategoryId() == OST_GenericAnnotation ? RefName::WeakReference : RefName::NotAReference;
    // A generic annotation gets the first two rows, which cross at the origin, both as weak
    // references. A section head gets all three: one along the line, and one each at +half and
    // -half as its right and left ends.
    const struct {
        XYZ m_from, m_to;
        RefName m_name;
        bool m_onlySectionHeads;
    } planes[] = {
        {{-0.5, 0.0, 0.0}, {0.5, 0.0, 0.0}, isSectionHead ? RefName::CenterFrontBack : name, false},
        {{half, -0.5, 0.0}, {half, 0.5, 0.0}, isSectionHead ? RefName::Right : name, false},
        {{-half, -0.5, 0.0}, {-half, 0.5, 0.0}, RefName::Left, true},
    };
    for (const auto& row : planes) {
        if (row.m_onlySectionHeads && !isSectionHead)
            continue;
        auto* plane = new RefPlane(doc, view->getId(), ElementId(), XYZ(0.0, 0.0, 1.0), row.m_from, row.m_to);
        addPlane(plane);
        plane->setOwnerDBView(view);
        // Tags can be model families and still come here. Their planes keep the reference name and
        // origin flag that they were constructed with.
        if (family.isModel())
            continue;
        plane->setReferenceName(row.m_name);
        // The end planes of a section head lie beside the insertion point, so its planes aren't
        // marked as the origin.
        plane->setDefinesOrigin(!isSectionHead);
    }
}

// ---- Models: a level with its views, sample hosts, elevations and the planes through the origin

// Doors and windows are drawn in a sample wall. False if it can't be created.
bool addDefaultWall(ADocument* doc, Family* family, ElementId baseLevelId) {
    auto* type = new BasicWallType(doc, 0.5, WallFunction::Exterior);
    type->setName(StdMessage(ResourceId("IDS_WALL_XXX", 10380), AString("1")).getText());
    const ElementId typeId = doc->addSymbol(type, ElementId());
    getSymbolIdMgrForWrite(doc)->setDefaultElementTypeId(ElementTypeGroup::WallType, typeId);

    // The sample is centred on the origin and runs along X, the direction that runsAlongX expects
    // when such a document later serves as a template. Its ends are as far out as those of the
    // origin planes, 5 ft to each side.
    const XYZ start(-5.0, 0.0, 0.0), end(5.0, 0.0, 0.0);
    auto* wall = asKindOf<SWall>(makeNewWall(WallClass::Basic, doc, GLine(start, end), typeId, baseLevelId, 12.0));
    if (!A_ASSERT(wall))
        return false;
    CDUtil::setLineEnds(wall, start, end);
    // Id and host type belong together: the first says which element is the sample, the second
    // what kind of host it stands for. recordHosts does the same for templates.
    family->updateDummyRefId(wall->getId());
    family->updateDummyRefTypeId(FamHost::Wall);
    wall->markAtomTouched(AtomType::Curve);
    wall->markAtomTouched(AtomType::CurveEnd, 0);
    wall->markAtomTouched(AtomType::CurveEnd, 1);
    return true;
}

// The base level must be the only one at this point. createNewFamily therefore deletes older
// levels of column families before any content is created; with another level left over, the
// creation fails here.
bool addUpperLevel(ADocument* doc, Family* family, ElementId baseLevelId) {
    Arr<ElementId> levels;
    findAllLevels(doc, &levels, family->getDesignOptionId(), ElementId());
    if (!A_ASSERT(levels.size() == 1))
        return false;
    ElementId upperLevelId;
    createFamilyLevel(&upperLevelId, doc, 9.0, ResourceId("IDS_UPPER_LEVEL", 10257));
    // The base comes first, then the upper level 9 ft above the zero height. The order of the ids
    // is all that tells them apart in this list.
    family->updateDummyRefIds({baseLevelId, upperLevelId});
    family->updateDummyRefTypeId(FamHost::Level);
    doc->markAtomTouched(AtomType::DatumPlane, upperLevelId);
    doc->markAtomTouched(AtomType::DatumPlane, baseLevelId);
    return true;
}

struct ElevationRow {
    CompassDirs::Enum m_direction;
    ResourceId m_name;
};
// Masses keep the names of the compass directions, while the next two tables name the sides of the
// object.
constexpr ElevationRow kMassElevations[] = {
    {CompassDirs::North, {"String_Family_NorthElevation", 6041}},
    {CompassDirs::South, {"String_Family_SouthElevation", 6042}},
    {CompassDirs::West, {"String_Family_WestElevation", 6044}},
    {CompassDirs::East, {"String_Family_EastElevation", 6043}},
};
// Has the same directions as the table for models, but south is the interior and north the
// exterior of the sample wall, where models have front and back.
constexpr ElevationRow kInsertElevations[] = {
    {CompassDirs::South, {"IDS_INTERIOR_ELEV", 38546}},
    {CompassDirs::North, {"IDS_EXTERIOR_ELEV", 38547}},
    {CompassDirs::West, {"IDS_LEFT_ELEVATION", 38697}},
    {CompassDirs::East, {"IDS_RIGHT_ELEVATION", 38698}},
};
constexpr ElevationRow kModelElevations[] = {
    {CompassDirs::South, {"IDS_FRONT_ELEVATION", 38699}},
    {CompassDirs::North, {"IDS_BACK_ELEVATION", 38700}},
    {CompassDirs::West, {"IDS_LEFT_ELEVATION", 38697}},
    {CompassDirs::East, {"IDS_RIGHT_ELEVATION", 38698}},
};

// Creates the views and returns the one from the `remembered` direction, in which the plane through the origin is
// drawn.
template <int N>
const DBView* addElevationViews(ADocument* doc, const ElevationRow (&rows)[N], CompassDirs::Enum remembered) {
    // Stays null if no row has the wanted direction. Each of the three tables has all four
    // directions, so that doesn't happen with them.
    const DBView* result = nullptr;
    for (const ElevationRow& row : rows) {
        const DBView* view = createFamilyElevationView(doc, row.m_direction, row.m_name);
        if (row.m_direction == remembered)
            result = view;
    }
    return result;
}

// Null means that there are no elevations: flat families and curtain panels are drawn without
// them. Doors and windows are tested before flatness, so they get theirs in any case.
// addOriginPlanes takes null as a sign to leave out the horizontal plane.
const DBView* addElevationViews(ADocument* doc, const Family& family, Form::Enum form) {
    if (form == Form::Mass)
        return addElevationViews(doc, kMassElevations, CompassDirs::South);
    if (isOneOf(family.getFamilyCategoryId(), kInsertCategories))
        return addElevationViews(doc, kInsertElevations, CompassDirs::South);
    if (family.is2d() || form == Form::CurtainPanel)
        return nullptr;
    return addElevationViews(doc, kModelElevations, CompassDirs::North);
}

// A 10 x 10 ft square: planes edited in 3D views need visible edges.
void giveSquareSurface(RefPlane* plane, const XYZ& x, const XYZ& y) {
    // The normal is the cross product of the two directions, so their order decides which way the
    // plane faces: z and x give y for the front/back plane, y and z give x for the left/right
    // plane.
    Owner<Surface> surface(new Plane(x, y, vecCross(x, y), XYZ()));
    // The envelope is measured along the two directions of the surface, so the same corners serve
    // for both planes.
    Envelope square;
    square.updateEnvelopeForPnt({-5.0, -5.0});
    square.updateEnvelopeForPnt({5.0, 5.0});
    surface->updateEnvelopeForEnv(square);
    plane->acquireSurface(std::move(surface), false);
}

void addOriginPlanes(ADocument* doc, Form::Enum form, ElementId planViewId, const DBView* elevation) {
    // Masses are of the size of buildings: their planes are 100 ft long, those of other families
    // 10 ft.
    const double extent = form == Form::Mass ? 50.0 : 5.0;
    const XYZ x(1.0, 0.0, 0.0), y(0.0, 1.0, 0.0), z(0.0, 0.0, 1.0);

    // The line along X and the direction z span an upright plane through the origin, seen as a
    // line in the plan view.
    auto* frontBack = new RefPlane(doc, planViewId, ElementId(), z, -extent * x, extent * x);
    frontBack->setReferenceName(RefName::CenterFrontBack);
    frontBack->setDefinesOrigin(true);  // keeps what is drawn in front of the sample wall in front of real walls
    if (form == Form::Flexible) {
        giveSquareSurface(frontBack, z, x);
        frontBack->setUseConstVForDatumLine3dRep(false);
    }
    addPlane(frontBack);

    // With y instead of z, the same line spans a horizontal plane at height 0. It belongs to the
    // elevation because it would have no visible line in plan. Only plain families get it; unlike
    // the two upright planes, it has no reference name and no origin flag set here.
    if (elevation && form == Form::Plain)
        addPlane(new RefPlane(doc, elevation->getId(), ElementId(), y, -extent * x, extent * x));

    auto* leftRight = new RefPlane(doc, planViewId, ElementId(), z, -extent * y, extent * y);
    leftRight->setReferenceName(RefName::CenterLeftRight);
    leftRight->setDefinesOrigin(true);
    if (form == Form::Flexible)
        giveSquareSurface(leftRight, y, z);
    addPlane(leftRight);
}

// The base level has to come first, because the sample wall and the upper level refer to it, and
// the planes need the plan view that is created with it. False makes createFamilyOfCategory return
// without a commit.
bool addModelContent(ADocument* doc, Family* family, Form::Enum form) {
    ElementId baseLevelId;
    const ElementId planViewId =
        addBaseLevelAndPlanView(doc, &baseLevelId, !family->is2d() && form != Form::CurtainPanel);
    const ElementId categoryId = family->getFamilyCategoryId();
    if (isOneOf(categoryId, kInsertCategories) && !addDefaultWall(doc, family, baseLevelId))
        return false;
    if (isOneOf(categoryId, kColumnCategories) && !addUpperLevel(doc, family, baseLevelId))
        return false;
    const DBView* elevation = addElevationViews(doc, *family, form);
    // Curtain panels get their reference elements from the tile pattern in addFormContent instead.
    if (form != Form::CurtainPanel)
        addOriginPlanes(doc, form, planViewId, elevation);
    return true;
}

// ---- Families modelled by points ----------------------------------------------------------------------------------

void addGrey3dView(ADocument* doc) {
    // The view is a convenience: if it can't be created, the family is still completed without it.
    auto* view = doc->getElementAs<DBView3d>(DBView3d::createDefaultView3d_(doc, false));
    if (!view)
        return;
    // This is a copy of the view's settings, so the changes take effect only when they are handed
    // back at the end.
    ViewDisplayMgr display = view->getViewDisplayMgr();
    display.setBackgroundType(257);
    display.setBackgroundColor(0x808080);
    display.setSkyColor(0x808080);
    display.setGroundColor(0xC0C0C0);
    view->setViewDisplayMgr(display, 0, false);
}

// Plain families need nothing here. A mass gets only the datum controller; panels and flexible
// families also get the tile pattern types, their own starting elements and the grey view.
void addFormContent(ADocument* doc, const Family& family, Form::Enum form) {
    if (form == Form::Plain)
        return;
    // The last argument is true for masses alone, the one form that stops after this step.
    DatumControllerCell::createDatumControllerCellForFamily(doc, family.getId(), form == Form::Mass);
    if (form == Form::Mass)
        return;
    TilePatternType::createHardcodedTilePatternTypes(doc);
    if (form == Form::CurtainPanel)
        TilePatternType::addReferenceElementsForPattern(doc, 1);
    else
        addAdaptiveOwnerFamCell(doc);
    addGrey3dView(doc);
}

// ---- All or nothing -----------------------------------------------------------------------------------------------

// Inside a transaction of the host, the changes become part of it. A new document may have none; then they can't be
// undone, because there is no earlier state.
class CreationTransaction {
public:
    // Whether this is the start of the history must be determined before the transaction is
    // opened, since isOpen() would then see that one.
    explicit CreationTransaction(ADocument* doc)
        : m_doc(doc),
          m_startsHistory(!doc->getTransactions().isOpen() && doc->getTransactions().getNumUndoSteps() == 0),
          m_transaction({A_SOURCE, __LINE__}, doc, AString("New family")) {}

    // The history is cleared only after a successful commit, and only by the transaction that
    // found none open and nothing to undo. When createNewFamily calls createFamilyOfCategory, the
    // inner object sees the outer transaction, so the outer one does the clearing.
    bool commit() {
        const bool stands = m_transaction.commit() == Err_Success;
        if (stands && m_startsHistory)
            m_doc->getUndoMgrForWrite()->clearHistory();
        return stands;
    }

private:
    ADocument* m_doc;
    // Must stay declared before the transaction: members are initialized in the order of
    // declaration, and this one asks for the state before the transaction opens.
    bool m_startsHistory;
    Transaction m_transaction;
};

void addLightValues(Family* lamp) {
    for (const ElementId id : LightSrcParamIds::getParamIdSet()) {
        ParamStorage value;
        // Called for what it writes to `value`, not for its answer; the parameter is then added
        // with that value.
        isLumarinLightParam(id, &value, nullptr);
        lamp->addUserParam(id, value);
    }
}

// Column families create their own base level.
bool deleteAllLevels(ADocument* doc) {
    Arr<ElementId> levels;
    findAllLevels(doc, &levels, ElementId(-2), ElementId());
    // Nothing was deleted, so there is no need to regenerate.
    if (levels.empty())
        return true;
    // Takes the children of the levels along, so nothing stays behind that depends on a deleted
    // level.
    doc->deleteElementsAndChildren(levels);
    return doc->regenerate(RegenerateOptions("`anonymous namespace'::createNewFamily")) == Err_Success;
}

}  // namespace

// The steps build on each other: the family first owns the document, then the content is created
// and joins it, and finally everything is regenerated and committed. Each early return after the
// transaction is opened leaves it without a commit, which is how the document stays unchanged on
// failure.
Family* createFamilyOfCategory(ADocument* doc, ElementId categoryId, bool flexible) {
    const EarlierCalls::Whole scope;
    const CategoryInfo* category = getCategoryInfo(doc, categoryId);
    if (!A_ASSERT(category))
        return nullptr;
    const Form::Enum form = getForm(categoryId, flexible);
    CreationTransaction transaction(doc);

    Family* family = addOwnerFamily(doc, *category, form);
    // Tags are drawn like annotations even if their category counts as a model category.
    if (!family->isModel() || isTagCategory(categoryId))
        addAnnotationContent(doc, *family);
    else if (!addModelContent(doc, family, form))
        return nullptr;
    // Flat families may contain filled regions and get a default type for them. Profiles are flat
    // too, but are left out.
    if (!family->isProfile() && family->is2d())
        FilledRegionAttributes::addDefault(doc, !family->isModel());
    // Has to wait until the family owns the document and its basic content exists.
    handleGeoLocationStuffForNewProjectsOrFamiliesAfterOwnershipSettled(doc);
    addFormContent(doc, *family, form);
    if (categoryId == OST_LightingFixtures)
        addLightValues(family);
    if (categoryId == OST_StructuralFraming)
        family->addParamDouble(FRAMING_LENGTH_ROUNDOFF, 0.0);

    // Regenerated inside the transaction, so that content that can't be computed is never
    // committed.
    const Err result = doc->regenerate(RegenerateOptions("createFamilyOfCategory"));
    return A_ASSERT(result == Err_Success) && transaction.commit() ? family : nullptr;
}

// Only whether the template name is empty matters here; its text isn't used, because the
// template's content is already in the document. All arguments are checked before the transaction
// opens, so a bad call changes nothing.
bool createNewFamily(ADocument* doc, const AString& templateName, ElementId categoryId) {
    if (!templateName.isEmpty() && !A_ASSERT(getOwnerFamily(doc)))
        return false;
    if (templateName.isEmpty() && !categoryId.isValid())
        return A_WARNED(false, "Family Category Id not supplied");
    if (templateName.isEmpty() && !A_ASSERT(getCategoryInfo(doc, categoryId)))
        return false;
    // Encloses the deletion of levels as well as the transaction of createFamilyOfCategory. If the
    // creation fails, the old levels are kept too.
    CreationTransaction transaction(doc);
    if (!templateName.isEmpty()) {
        adoptFamilyTemplate(doc, getOwnerFamily(doc));
        return transaction.commit();
    }
    // Must precede the creation, because addUpperLevel accepts no level besides the new base
    // level.
    if (isOneOf(categoryId, kColumnCategories) && !deleteAllLevels(doc))
        return false;
    // The question to the user comes last in the chain, so it appears only for generic models and
    // only with both debug modes on.
    const bool flexible = categoryId == OST_GenericModel && DebugModes::TemplateCreation &&
                          DebugModes::AllowCreateFlexGenericModelTemplateOption &&
                          getUIIFunInst_confirmCreateFlexibleFamily(false)();
    // Both commits must succeed: the inner one makes the function return a family, the outer one
    // makes the result final.
    return createFamilyOfCategory(doc, categoryId, flexible) && transaction.commit();
}
