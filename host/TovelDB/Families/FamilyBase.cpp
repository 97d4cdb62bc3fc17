// Creation, name, category and flags of a family.
#define A_SOURCE "Family\\FamilyBase"
#include "TovelDB/Families/FamilyBase.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyUsers.h"
#include "TovelDB/Families/MEPBehaviorBits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"

#include <utility>

// Members under "Not stored" in the header are left out here on purpose. A new member that must
// survive saving needs an entry in this list as well as its declaration.
A_CLASS_DEF(FamilyBase, Element, A_CREATE)
A_FIELDS(FamilyBase, 0, A_F(m_name), A_F(m_path), A_F(m_contents), A_F_OPT(m_oDefaultParams, 1, 0, 0),
         A_F_OPT(m_oTypeTable, 1, 0, 0), A_F(m_shownValues), A_F(m_trivialParamIds), A_F(m_paramsLockedForDM),
         A_F(m_ownerSymbolId), A_F_OPT(m_famSymDepObjs, 1, 0, 0), A_F(m_oFamilyDocument), A_F(m_famDocGUID),
         A_F_OPT(m_previewViews, 1, 0, 0), A_F(m_oHostFaceGeomRef), A_F(m_appVersionAtLoad),
         A_F(m_appVersionAtInitialLoad), A_F(m_isInPlace), A_F(m_isAdHoc), A_F(m_isModel), A_F(m_is2d),
         A_F(m_isProfile), A_F(m_isNew2010), A_F(m_isParametric), A_F(m_shouldStayParametric), A_F(m_isShared),
         A_F(m_isWorkPlaneBased), A_F(m_isCurveBased), A_F(m_isCrvDriven), A_F(m_isCurtainPanel), A_F(m_isRebarShape),
         A_F(m_isSpiralShape), A_F(m_isVertical), A_F(m_isElevationMarkBody), A_F(m_isCuttable),
         A_F(m_canCutWithUnattachedVoids), A_F(m_hasRoomCalculationPoint), A_F(m_isSelfOrienting),
         A_F(m_maintainAnnotationOrientation), A_F(m_isAutojoinOff), A_F(m_usesFamilyOrigin), A_F(m_exportAsGeometry),
         A_F(m_forceProperMirroring), A_F(m_hasCuts), A_F(m_hasComplexCuts), A_F(m_isHostBased), A_F(m_hasInstances),
         A_F(m_hasBaseArrays), A_F(m_isLightSource), A_F(m_isSavable), A_F(m_hasImproperTags),
         A_F(m_hasTypesFromCatalog), A_F(m_hasLabeledDimensions), A_F(m_isPredefinedLimitFrozen),
         A_F(m_isLineLengthUsed), A_F(m_behaviorType), A_F(m_profileUsage), A_F(m_lightSourceDefBits), A_F(m_partType),
         A_F(m_roundConnectorDimType), A_F(m_textRotationMode), A_F(m_renderModelType), A_F(m_structMaterialType),
         A_F(m_sectionShape), A_F(m_structuralCodeName), A_F(m_structuralFamilyNameKey), A_F(m_dumpSymName))

FamilyBase::FamilyBase() : m_oDefaultParams(new FamilyParams), m_oTypeTable(new FamilyTypeTable) {}
// Both objects exist from the start, even if empty, because copyDataFromOwnerFam and
// FamParamSwapper dereference them without a test.
FamilyBase::FamilyBase(ADocument* doc)
    : Element(doc), m_oDefaultParams(new FamilyParams), m_oTypeTable(new FamilyTypeTable) {}
// Defined here rather than in the header, which only forward-declares several of the types that
// the owning members have to delete.
FamilyBase::~FamilyBase() = default;

// ---- Name and category -----------------------------------------------------------------------------------------

const AString& FamilyBase::getName(AString* name) const {
    *name = m_name;
    // The result refers to the caller's string, not to m_name, so it keeps the old name after a
    // later setName. The argument must not be null.
    return *name;
}

void FamilyBase::setName(const AString& name) {
    // store returns false when the value is the same. Setting the present name again therefore
    // saves nothing for undo, touches no atom and doesn't call onSetName.
    if (!store(&FamilyBase::m_name, name))
        return;
    // The new name is already in place at this point, so whatever reacts to the atom or to
    // onSetName reads the new one.
    markAtomTouched(AtomType::ElemName);
    onSetName(name);
}

void FamilyBase::setFamilyCategoryId(ElementId categoryId) {
    // This test also protects the flags: setting the present category again doesn't overwrite
    // flags that were adjusted after the first call.
    if (getCategoryId() == categoryId)
        return;
    setCategoryId(categoryId);
    // Without information about the category, the flags keep the values of the previous category,
    // but the change is still announced below.
    if (const CategoryInfo* category = getCategoryInfo(getDocument(), categoryId)) {
        const bool isProfileCategory = categoryId == OST_ProfileFamilies || categoryId == OST_DivisionProfile;
        setIsModel(category->m_type == CategoryType::Model);
        setIsProfile(isProfileCategory);
        // Flat covers more than annotations. OST_DetailComponents gives is2d without isProfile,
        // while OST_DivisionProfile gives both, whatever the type of the category is.
        setIs2d(category->m_type == CategoryType::Annotation || isProfileCategory ||
                categoryId == OST_DetailComponents);
        setCuttable(category->m_isCuttable);
    }
    // Comes after the flags, so that dependents and users of the family find the category and its
    // flags consistent.
    markAtomTouched(AtomType::FamilyCategory);
    markUsersChanged(*this);
}

// Like the other setters that use store, this compares first, then calls preTouch and only then
// writes. The undo image thus holds the old value, and an unchanged value leaves no trace.
void FamilyBase::setPath(const AString& path) { store(&FamilyBase::m_path, path); }
void FamilyBase::setOwnerSymbolId(ElementId typeId) { store(&FamilyBase::m_ownerSymbolId, typeId); }

// ---- Flags -----------------------------------------------------------------------------------------------------

void FamilyBase::setAppVersionAtLoadFam(int version) { store(&FamilyBase::m_appVersionAtLoad, version); }
void FamilyBase::setAppVersionAtInitialLoadFam(int version) { store(&FamilyBase::m_appVersionAtInitialLoad, version); }

bool FamilyBase::hasBeenLoadedAfter(int versionKey) const {
    // NeverLoaded is -2 and would fail the comparison with ordinary keys, so it is tested
    // separately. The comparison is strict: a family loaded with version 5 is after key 4, but not
    // after key 5.
    return m_appVersionAtLoad == NeverLoaded || m_appVersionAtLoad > versionKey;
}

bool FamilyBase::hasBeenInitiallyLoadedAfter(int versionKey) const {
    // Can differ from hasBeenLoadedAfter for the same family: with an initial version of 3 and a
    // load version of 7, key 5 gives false here and true there.
    return m_appVersionAtInitialLoad == NeverLoaded || m_appVersionAtInitialLoad > versionKey;
}

void FamilyBase::setInPlace(bool inPlace) { store(&FamilyBase::m_isInPlace, inPlace); }
void FamilyBase::setAdHoc(bool adHoc) { store(&FamilyBase::m_isAdHoc, adHoc); }
void FamilyBase::setIsModel(bool model) { store(&FamilyBase::m_isModel, model); }
void FamilyBase::setIs2d(bool twoDimensional) { store(&FamilyBase::m_is2d, twoDimensional); }
void FamilyBase::setIsProfile(bool profile) { store(&FamilyBase::m_isProfile, profile); }
void FamilyBase::setNew2010(bool new2010) { store(&FamilyBase::m_isNew2010, new2010); }
void FamilyBase::setIsParametric(bool parametric) { store(&FamilyBase::m_isParametric, parametric); }
void FamilyBase::setShouldStayParametric(bool stay) { store(&FamilyBase::m_shouldStayParametric, stay); }
void FamilyBase::setShared(bool shared) { store(&FamilyBase::m_isShared, shared); }
// Also adds or removes the default elevation parameter of the family being edited.
void FamilyBase::setWorkPlaneBased(bool workPlaneBased) {
    // The order of the tests matters. store comes first, so the flag is written even while loading
    // or in a loaded family. isOwnerFamilyBase is true only if there is a document, so
    // getDocument() can be dereferenced after it.
    if (store(&FamilyBase::m_isWorkPlaneBased, workPlaneBased) && isOwnerFamilyBase(this) &&
        !getDocument()->isLoading())
        updateFamilyParams(false, false, nullptr, nullptr, nullptr);
}
void FamilyBase::setCurveBased(bool curveBased) { store(&FamilyBase::m_isCurveBased, curveBased); }
void FamilyBase::setCrvDriven(bool curveDriven) { store(&FamilyBase::m_isCrvDriven, curveDriven); }
void FamilyBase::setCurtainPanel(bool curtainPanel) { store(&FamilyBase::m_isCurtainPanel, curtainPanel); }
void FamilyBase::setRebarShape(bool rebarShape) { store(&FamilyBase::m_isRebarShape, rebarShape); }
void FamilyBase::setSpiralShape(bool spiralShape) { store(&FamilyBase::m_isSpiralShape, spiralShape); }
void FamilyBase::setIsVertical(bool vertical) { store(&FamilyBase::m_isVertical, vertical); }
void FamilyBase::setElevationMarkBody(bool body) { store(&FamilyBase::m_isElevationMarkBody, body); }
void FamilyBase::setProfileUsage(int usage) { store(&FamilyBase::m_profileUsage, usage); }
void FamilyBase::setCuttable(bool cuttable) { store(&FamilyBase::m_isCuttable, cuttable); }
void FamilyBase::setCanCutWithUnattachedVoids(bool can) { store(&FamilyBase::m_canCutWithUnattachedVoids, can); }
void FamilyBase::setHasRoomCalculationPoint(bool has) { store(&FamilyBase::m_hasRoomCalculationPoint, has); }
void FamilyBase::setSelfOrienting(bool selfOrienting) { store(&FamilyBase::m_isSelfOrienting, selfOrienting); }
void FamilyBase::setMaintainElectricalAnnotationOrientation(bool maintain) {
    store(&FamilyBase::m_maintainAnnotationOrientation, maintain);
}
// The flag is stored in the negative sense: isCouldAutojoinOn returns its opposite, so a new
// family, with false here, can autojoin.
void FamilyBase::setAutojoinOff(bool off) { store(&FamilyBase::m_isAutojoinOff, off); }
void FamilyBase::setUseFamilyOrigin(bool use) { store(&FamilyBase::m_usesFamilyOrigin, use); }
void FamilyBase::setExportAsGeometry(bool asGeometry) { store(&FamilyBase::m_exportAsGeometry, asGeometry); }
void FamilyBase::setForceProperMirroring(bool force) { store(&FamilyBase::m_forceProperMirroring, force); }
// Bits that differ from those of the present part type count as an explicit choice, which
// setPartType then leaves alone. Bits that happen to equal them can't be told apart from the
// default and continue to follow.
void FamilyBase::setBehaviorType(int bits) { store(&FamilyBase::m_behaviorType, bits); }

// Part types other than elbow, tee and cross all give 0, so changing between two of those never
// alters the behaviour bits.
static int getBehaviorOfPart(PartType::Enum type) {
    return type == PartType::Elbow   ? MEPBehaviorBits::Elbow
           : type == PartType::Tee   ? MEPBehaviorBits::Tee
           : type == PartType::Cross ? MEPBehaviorBits::Cross
                                     : 0;
}
// The behaviour follows the part type unless it was changed explicitly.
void FamilyBase::setPartType(PartType::Enum type) {
    // Must run before the new type is stored, because it compares the bits with those of the old
    // type. An elbow with the elbow bits that becomes a tee gets the tee bits; an elbow whose bits
    // were set to 0 keeps 0. That 0 counts as the default again once the part type is one without
    // behaviour bits.
    if (m_behaviorType == getBehaviorOfPart(m_partType))
        setBehaviorType(getBehaviorOfPart(type));
    // Stored in any case, also when the behaviour was set explicitly and stays as it is.
    store(&FamilyBase::m_partType, type);
}

void FamilyBase::setRoundConnectorDimType(RoundConnectorDimensionType::Enum type) {
    store(&FamilyBase::m_roundConnectorDimType, type);
}
void FamilyBase::setTextRotationMode(TextRotationMode::Enum mode) { store(&FamilyBase::m_textRotationMode, mode); }
void FamilyBase::setRenderModelType(RenderModelType::Enum type) { store(&FamilyBase::m_renderModelType, type); }
void FamilyBase::setStructMaterialType(StructuralMaterialType::Enum type) {
    store(&FamilyBase::m_structMaterialType, type);
}
void FamilyBase::setStructuralSectionShape(StructuralSectionShape::Enum shape) {
    store(&FamilyBase::m_sectionShape, shape);
}
void FamilyBase::setStructuralCodeName(const AString& name) { store(&FamilyBase::m_structuralCodeName, name); }
void FamilyBase::setStructuralFamilyNameKey(const AString& key) { store(&FamilyBase::m_structuralFamilyNameKey, key); }
void FamilyBase::setIsHostBased(bool hostBased) { store(&FamilyBase::m_isHostBased, hostBased); }
void FamilyBase::setHasInstances(bool has) { store(&FamilyBase::m_hasInstances, has); }
void FamilyBase::setHasBaseArrays(bool has) { store(&FamilyBase::m_hasBaseArrays, has); }
void FamilyBase::setLightSourceDefBits(int bits) { store(&FamilyBase::m_lightSourceDefBits, bits); }
void FamilyBase::setLightSource(bool lightSource) { store(&FamilyBase::m_isLightSource, lightSource); }
void FamilyBase::setIsSavable(bool savable) { store(&FamilyBase::m_isSavable, savable); }
void FamilyBase::setHasImproperTags(bool has) { store(&FamilyBase::m_hasImproperTags, has); }
void FamilyBase::setHasTypesFromCatalog(bool has) { store(&FamilyBase::m_hasTypesFromCatalog, has); }
void FamilyBase::setDumpSymName(const AString& name) { store(&FamilyBase::m_dumpSymName, name); }
void FamilyBase::setHasLabeledDimensions(bool has) { store(&FamilyBase::m_hasLabeledDimensions, has); }
// This method can only set the flag. copyDataFromOwnerFam replaces it with the other family's
// value, which may be false.
void FamilyBase::freezePredefinedLimit() { store(&FamilyBase::m_isPredefinedLimitFrozen, true); }

void FamilyBase::setHasAnyCuts(bool cuts, bool complexCuts) {
    // The two flags are stored independently and aren't checked against each other; the caller has
    // to pass a consistent pair.
    store(&FamilyBase::m_hasCuts, cuts);
    store(&FamilyBase::m_hasComplexCuts, complexCuts);
}

void FamilyBase::setHostFaceGeomRef(const GeomRef& ref) {
    // There is no comparison as in store, so even an equal reference saves the family for undo and
    // replaces the object. Don't keep a pointer from getHostFaceGeomRef across this call.
    preTouch();
    // The copy is made before the old object is replaced, so `ref` may be the family's present
    // reference itself.
    m_oHostFaceGeomRef = Owner<GeomRef>(new GeomRef(ref));
}

void FamilyBase::dbgWarnIfNotLoadedFamily() const {
    // Only warns. The caller still gets the stored value afterwards, which for an owner family
    // says nothing about its contents.
    if (isOwnerFamilyBase(this))
        A_WARN("Only a loaded family has this information");
}

bool FamilyBase::isEditableLoadedFamily() const {
    // The check for corruption is last because it may have to read the content document; the tests
    // before it only look at ids and flags.
    return !isOwnerFamilyBase(this) && !isInPlace() && !isAdHoc() && isSavable() && !isFamilyContentDocCorrupt();
}

const kvo::Set<ElementId>& FamilyBase::getOutOfFamilyRefs() const {
    // One empty set is shared by all families that don't override this, so the returned reference
    // stays valid after the call.
    static const kvo::Set<ElementId> kNone;
    return kNone;
}

// ---- A family's own document -----------------------------------------------------------------------------------

FamilyDocument* FamilyBase::getFamilyDocumentFW() {
    // The undo image must be taken before the pointer is handed out, because writes through it
    // bypass store. The result is null if the family has no content document.
    preTouch();
    return m_oFamilyDocument.get();
}

void FamilyBase::acquireFamilyDocument(Owner<FamilyDocument> document) {
    // Saves the family while it still has its previous document. Passing an empty owner leaves the
    // family without one.
    preTouch();
    m_oFamilyDocument = std::move(document);
}

void FamilyBase::acquireFamilyDocument(FamilyDocument* document) {
    // Takes ownership of the raw pointer, so the caller must not delete it or hand it over a
    // second time.
    acquireFamilyDocument(Owner<FamilyDocument>(document));
}

bool FamilyBase::isFamilyContentDocCorrupt() const {
    // A family that has no content document, or isn't in a document itself, can't be checked and
    // counts as intact unless the flag is set. With the flag set, nothing is looked up.
    if (m_isContentDocCorrupt || !m_oFamilyDocument || !getDocument())
        return m_isContentDocCorrupt;
    const ADocument* contentDoc = getDocument()->getContentTable()->getDocument(m_oFamilyDocument->getGUID());
    // Covers both a document that the content table can't supply and one that has no owner family.
    // The result isn't kept in m_isContentDocCorrupt, so the next call looks again.
    return !contentDoc || !contentDoc->getOwnerFamilyBase();
}

void FamilyBase::setFamDocGUID(const GUIDvalue& guid) { store(&FamilyBase::m_famDocGUID, guid); }

void FamilyBase::checkAndJournalContentDocCorruption() const {
    if (isFamilyContentDocCorrupt())
        FYI::fyiComment("The document of family '" + m_name + "' is damaged");
}

OwnerArr<DBViewInfoForPreview>& FamilyBase::getDBViewInfoForPreviewFW() {
    // Saved even if the caller only reads the array. Use getDBViewInfoForPreview for reading, so
    // that no undo image is taken.
    preTouch();
    return m_previewViews;
}

// Copies the family's properties, but not its name, contents or place in a document. Saves nothing for undo, because
// the receiver may be a copy that is in no document.
void FamilyBase::copyDataFromOwnerFam(const FamilyBase* other) {
    // A new flag that describes the family's design belongs in this list, or it is lost when
    // copying. In-place and ad hoc are left out because they concern the family's place, and so
    // are facts about loaded contents such as m_hasCuts, m_hasInstances and m_isSavable.
    static constexpr bool FamilyBase::*kFlags[] = {
        &FamilyBase::m_isModel,
        &FamilyBase::m_is2d,
        &FamilyBase::m_isProfile,
        &FamilyBase::m_isNew2010,
        &FamilyBase::m_isParametric,
        &FamilyBase::m_shouldStayParametric,
        &FamilyBase::m_isShared,
        &FamilyBase::m_isWorkPlaneBased,
        &FamilyBase::m_isCurveBased,
        &FamilyBase::m_isCrvDriven,
        &FamilyBase::m_isCurtainPanel,
        &FamilyBase::m_isRebarShape,
        &FamilyBase::m_isSpiralShape,
        &FamilyBase::m_isVertical,
        &FamilyBase::m_isElevationMarkBody,
        &FamilyBase::m_isCuttable,
        &FamilyBase::m_canCutWithUnattachedVoids,
        &FamilyBase::m_hasRoomCalculationPoint,
        &FamilyBase::m_isSelfOrienting,
        &FamilyBase::m_maintainAnnotationOrientation,
        &FamilyBase::m_isAutojoinOff,
        &FamilyBase::m_usesFamilyOrigin,
        &FamilyBase::m_exportAsGeometry,
        &FamilyBase::m_forceProperMirroring,
        &FamilyBase::m_isLightSource,
        &FamilyBase::m_hasLabeledDimensions,
        &FamilyBase::m_isPredefinedLimitFrozen,
    };
    // With no other family, or the family itself, everything stays as it is.
    if (!other || other == this)
        return;
    // Written directly instead of through the setters. These would call preTouch, and
    // setWorkPlaneBased could also start updateFamilyParams before the parameters below have been
    // copied.
    for (bool FamilyBase::*flag : kFlags)
        this->*flag = other->*flag;
    // Stores the answer of the other family's method rather than its raw flag, so this family
    // keeps the answer as it was when copying.
    m_isLineLengthUsed = other->isLineLengthUsed();
    // Copied together with the part type, so bits that were set explicitly remain explicit for
    // later calls of setPartType.
    m_behaviorType = other->m_behaviorType;
    m_profileUsage = other->m_profileUsage;
    m_partType = other->m_partType;
    m_roundConnectorDimType = other->m_roundConnectorDimType;
    m_textRotationMode = other->m_textRotationMode;
    m_renderModelType = other->m_renderModelType;
    m_structMaterialType = other->m_structMaterialType;
    m_sectionShape = other->m_sectionShape;
    m_structuralCodeName = other->m_structuralCodeName;
    m_structuralFamilyNameKey = other->m_structuralFamilyNameKey;
    *m_oDefaultParams = *other->m_oDefaultParams;
    *m_oTypeTable = *other->m_oTypeTable;
}

// ---- Scopes and queries about documents ------------------------------------------------------------------------

FamilyBase::LabeledDimsAreAlwaysConstraintsSetter::LabeledDimsAreAlwaysConstraintsSetter(FamilyBase* family, bool value)
    : m_family(family), m_previous(std::exchange(family->m_labeledDimsAreConstraints, value)) {}

// Puts back the earlier value instead of false, so scopes can be nested if they end in reverse
// order. If the family was deleted in the meantime, the weak pointer is null and nothing is
// written.
FamilyBase::LabeledDimsAreAlwaysConstraintsSetter::~LabeledDimsAreAlwaysConstraintsSetter() {
    if (FamilyBase* family = m_family.get())
        family->m_labeledDimsAreConstraints = m_previous;
}

// The group id isn't stored with the family, so it is exchanged without preTouch and leaves
// nothing to undo.
FamilyBase::RegeneratingGroupIdSetter::RegeneratingGroupIdSetter(FamilyBase* family, ElementId groupId)
    : m_family(family), m_previous(std::exchange(family->m_regeneratingGroupId, groupId)) {}

FamilyBase::RegeneratingGroupIdSetter::~RegeneratingGroupIdSetter() {
    // Restores the id of the enclosing scope, so after an inner group is finished the outer group
    // is again the one being regenerated.
    if (FamilyBase* family = m_family.get())
        family->m_regeneratingGroupId = m_previous;
}

bool isOwnerFamilyBase(const FamilyBase* family) {
    const ADocument* doc = family ? family->getDocument() : nullptr;
    // The test for a negative id is needed because a family without a valid id could otherwise
    // equal the invalid owner id of a document that has no owner family.
    return doc && family->getId().getInt() >= 0 && doc->getOwnerFamilyId() == family->getId();
}

bool isFamilyUserInaccessible(ElementId familyId, const ADocument* doc) {
    // In a family document whose owner family is 12, this gives false for 12 and true for 15. In a
    // content document it gives true for both. A negative id or a null document gives false.
    return familyId.getInt() >= 0 && doc && (doc->isContentDocument() || !(doc->getOwnerFamilyId() == familyId));
}

// Null gives false, which the function below relies on when the element's family isn't found.
bool allowDirectManipulationOfFamilyParamsForFamily(const FamilyBase* family) { return family && family->isNew2010(); }

bool allowDirectManipulationOfFamilyParamsForElement(const Element* element) {
    const ADocument* doc = element ? element->getDocument() : nullptr;
    // The family is looked up in the element's own document, so an element without a document or
    // without a family there gives false.
    return doc && allowDirectManipulationOfFamilyParamsForFamily(doc->getElementAs<FamilyBase>(element->getFamilyId()));
}
