// Queries on instances for the host and other modules, which only know them as elements. For null and other kinds of
// elements, the result is neutral.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/FaceSearch.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/RegenSplitterElem.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Mullara/CurtainGridLine.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/SnapReferences.h"
#include "Stepwell/DLLAccess_Stepwell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemIter.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostPanelInfo.h"
#include "Wallix/VWall.h"
#include "Wallix/WallSweep.h"

using Module = DLLAccess_TarnholdImpl;

namespace {

// The quiet lookup, for queries where another kind of element is a normal input. The two overloads
// keep constness, so a const element cannot yield a writable instance.
const FamilyInstance* find(const Element* element) { return asKindOf<FamilyInstance>(element); }
FamilyInstance* find(Element* element) { return asKindOf<FamilyInstance>(element); }

// The same, with a warning for other elements.
template <class AnyElement>
auto expect(AnyElement* element) {
    // The constness of AnyElement picks the overload of find(), so one template serves both
    // readers and writers.
    auto* instance = find(element);
    if (!instance)
        A_WARN("Null pInst.");
    return instance;
}

// Warns separately for a wrong element and for an instance without a computed type. The second
// test includes the instance, so a wrong element causes one warning and not two.
const FamilySymbol* expectType(const Element* element) {
    const FamilyInstance* instance = expect(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (instance && !type)
        A_WARN("Null getComputedSymbol().");
    return type;
}

// Follows the pattern of expectType(): a null result has been reported once, either for the
// element or for the missing helper.
const InplaceInsertionHelper* expectInsertion(const Element* element) {
    const FamilyInstance* instance = expect(element);
    const InplaceInsertionHelper* helper = instance ? instance->getInplaceInsertionHelper() : nullptr;
    if (instance && !helper)
        A_WARN("InplaceInsertionHelper not initialized");
    return helper;
}

}  // namespace

// ---- Instances by kind -----------------------------------------------------------------------------------------

FamilyInstance* Module::createFamilyInstance(ADocument* doc, double* origin, ElementId typeId) {
    return FamilyInstance::create(doc, origin, typeId);
}

// The conversion to the base class needs the full definition of FamilyInstance, which callers with
// just a forward declaration lack.
const Instance* Module::asInstance(const FamilyInstance* instance) { return instance; }

bool Module::isFamilyInstance(const Element* element) { return find(element) != nullptr; }

// Asks the record for its class, so the element does not have to be fetched.
bool Module::isFamilyInstanceRec(const ElemRecAccess& element) {
    return element.isElementKindOf(FamilyInstance::s_GetARunTimeClass());
}

const FamilyInstance* Module::getFamilyInstanceFromIter(const ElemIter& at) {
    // A finished iterator has no current element, so isDone() is tested before getElement(). The
    // cast selects the const overload of find().
    return at.isDone() ? nullptr : find(const_cast<const Element*>(at.getElement()));
}

// The :: is needed here and in similar calls below. Without it the name would resolve to the
// member function itself, and the call would recurse.
bool Module::isInPlace(const Element* element) { return find(element) && ::isInPlace(element); }

bool Module::isInvisible(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && instance->isInvisible();
}

bool Module::isStandaloneCurtainPanel(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance && ::isStandaloneCurtainPanel(instance);
}

// Relies on getSuperInstanceId() giving an empty ID for other elements, so these count as having
// no super instance.
bool Module::hasSuperInstance(const Element* element) { return getSuperInstanceId(element).isValid(); }

ElementId Module::getSuperInstanceId(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance ? instance->getSuperInstanceId() : ElementId();
}

const SubInstanceTable* Module::getSubInstanceTable(const Element* element) {
    const FamilyInstance* instance = find(element);
    // A_ASSERT yields its condition, so a wrong element is reported and still ends in null. The
    // pointer leads to the table that the instance refers to, not to a copy made here.
    return A_ASSERT(instance) ? &instance->getSubInstTable() : nullptr;
}

// Takes a const element and gets by with a const instance, as the category is cached data.
void Module::setCachedCategoryIdIfUnset(ElementId categoryId, const Element* element) {
    if (const FamilyInstance* instance = find(element))
        instance->setCachedCategoryIdIfUnset(categoryId);
}

// ---- Type and position -----------------------------------------------------------------------------------------

const FamilySymbol* Module::getComputedSymbol(const Element* element) {
    // Warns for a wrong element but returns a missing type silently as null, unlike expectType().
    // Callers have to test the result.
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getComputedSymbol() : nullptr;
}

FamilySymbol* Module::getComputedSymbolForWrite(Element* element) {
    FamilyInstance* instance = expect(element);
    return instance ? instance->getComputedSymbol() : nullptr;
}

ElementId Module::getComputedSymbolId(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getComputedSymbolId() : ElementId();
}

// The owner is read from the computed type, so an instance without one gives an empty ID and a
// warning.
ElementId Module::getSymbolOwnerInstanceId(const Element* element) {
    const FamilySymbol* type = expectType(element);
    return type ? type->getOwnerInstanceId() : ElementId();
}

// Starts from the master type, not from the computed one that the functions above return. Each
// step may give null, and none of them warns.
const Family* Module::getFamilyOfInstanceType(const Element* element) {
    const FamilyInstance* instance = find(element);
    const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
    return type ? type->getSymbolFamily() : nullptr;
}

const Trf* Module::getInstanceTrf(const Element* element) {
    // Static, so that the returned pointer stays valid after the call. Callers get a usable
    // transform even for a wrong element and need no null test.
    static const Trf identity;
    const FamilyInstance* instance = expect(element);
    return instance ? &instance->getTrf() : &identity;
}

void Module::flipInstance(Element* element) {
    FamilyInstance* instance = expect(element);
    // This object lives to the end of the function, so its scope encloses the flip. It is
    // therefore declared outside the if, with a null document when there is no instance.
    const EarlierCalls::Whole call(instance ? instance->getDocument() : nullptr);
    if (instance)
        instance->flipHost();
}

// The neutral 0.0 is also a possible elevation, so the result does not tell a caller whether the
// element was an instance.
double Module::getElevation(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getElevation() : 0.0;
}

const Level* Module::getAssocLevel(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getAssocLevel() : nullptr;
}

bool Module::isWorkPlaneBasedInst(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance && instance->isWorkPlaneBasedInst();
}

// For another element trf keeps the value it came with, so the caller should set it beforehand.
void Module::getWorkPlaneTrf(const Element* element, Trf& trf) {
    if (const FamilyInstance* instance = expect(element))
        instance->getWorkPlaneTrf(trf);
}

ElementId Module::getAssocSketchPlaneId(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance ? instance->getAssocSketchPlaneId() : ElementId();
}

void Module::setAssocSketchPlaneId(Element* element, ElementId id) {
    if (FamilyInstance* instance = expect(element))
        instance->setAssocSketchPlaneId(id, true);
}

// Tells whether the reference that places the element comes from somewhere other than the geometry
// steps of `other` in list 2 or 3. Without a placement reference the answer is false, the same as
// for a dependent one.
bool Module::isPlacementRefIndependentOf(const Element* element, const Element* other) {
    const FamilyInstance* instance = find(element);
    const GeomRef* ref = instance ? instance->getPlacementGeomRef() : nullptr;
    if (!ref)
        return false;
    // The generator is looked up just when the reference points at `other`. A null `other` or a
    // reference to a third element leaves -1, which the return below counts as independent.
    const int generator =
        other && ref->getElementId() == other->getId() ? other->getGeomGeneratorIdFromId(ref->getGeomTag()) : -1;
    int index = -1, list = -1;
    // The order matters: a generator of 0 or more implies that `other` is not null, so the lookup
    // may use it. A step found in list 2 gives false; one found in list 1, or not found at all,
    // gives true.
    return generator < 0 || !other->getGeomSteps().findGStepIdxAndList(generator, &index, &list) ||
           (list != 2 && list != 3);
}

// ---- Hosts -----------------------------------------------------------------------------------------------------

HostObj* Module::getHost(const Element* element) {
    const FamilyInstance* instance = expect(element);
    // The interface hands out a writable host even for a const element, hence the cast.
    return instance ? const_cast<FamilyInstance*>(instance)->getHost() : nullptr;
}

namespace {

// The element below an instance of a free family is not its host.
ElementId getHostId(const FamilyInstance& instance) {
    // A free family replaces the raw host ID by an empty one. Both cases then pass through
    // getHostIfNeeded(), which determines the ID that is returned.
    const bool isFree = isFreeFamilySymbolElement(instance.getComputedSymbol());
    return RegenSplitterElem::getHostIfNeeded(&instance, isFree ? ElementId() : instance.getRawHostId());
}

}  // namespace

// Uses the helper above, so the rule for free families holds here as well. Code that needs the
// host as such should call this and not read the raw host ID.
ElementId Module::getHostIdOfInstance(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance ? ::getHostId(*instance) : ElementId();
}

ElementId Module::getHostId2Cut(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance ? instance->getHostId2Cut() : ElementId();
}

bool Module::hasHost(const Element* element, ElementId id) {
    const FamilyInstance* instance = expect(element);
    return instance && instance->hasHost(id);
}

bool Module::hasExtraHosts(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance && instance->isMultiHost();
}

double Module::getHostParam(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getHostParam() : 0.0;
}

void Module::setInstanceHostParam(Element* element, double param) {
    if (FamilyInstance* instance = expect(element))
        instance->setHostParam(param);
}

void Module::setHostId(Element* element, ElementId id) {
    if (FamilyInstance* instance = expect(element))
        instance->setHostId(id);
}

// A wrong element gives a warning and Err_Failure. The functions for explicit hosts below differ:
// they stay silent and return Err_InvalidInput.
Err Module::addExtraHostId(Element* element, ElementId id) {
    FamilyInstance* instance = expect(element);
    return instance ? instance->addExtraHostId(id) : Err_Failure;
}

Err Module::removeExtraHostId(Element* element, ElementId id) {
    FamilyInstance* instance = expect(element);
    return instance ? instance->removeExtraHostId(id) : Err_Failure;
}

// Null means that the element is no instance; an instance without explicit hosts gives a pointer
// to an empty list. The list is not copied here, so adding or removing hosts may change what the
// caller sees.
const Arr<ElementId>* Module::getExplicitHostIds(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance ? &instance->getExplicitHostIds() : nullptr;
}

Err Module::addExplicitHostId(Element* element, ElementId id) {
    FamilyInstance* instance = find(element);
    // Negative IDs are stopped before they reach the instance: -1 gives Err_InvalidInput, while 0
    // is passed on.
    return instance && id.getInt() >= 0 ? instance->addExplicitHostId(id) : Err_InvalidInput;
}

Err Module::removeExplicitHostId(Element* element, ElementId id) {
    FamilyInstance* instance = find(element);
    return instance && id.getInt() >= 0 ? instance->removeExplicitHostId(id) : Err_InvalidInput;
}

// True means that the search for a new host was started, not that one was found. False covers both
// a wrong element and an instance whose position needs no check.
bool Module::rehostInstanceIfPossible(Element* element) {
    const FamilyInstance* instance = find(element);
    if (!instance || !needsPositionCheckWRTHost(instance, true))
        return false;
    postFindNewHostCallback(instance);
    return true;
}

namespace {

// Gives the starting point for getHostChainIds(). The cases are tried in order, and the first that
// applies decides, even if its ID turns out to be empty.
ElementId findFirstHost(const Element& element) {
    const FamilyInstance* instance = find(&element);
    // A railing support is left out on purpose: it falls through the tests below, so that the
    // railing module at the end can name its railing host.
    if (instance && !FamilyUtil::isRailingSupport(instance))
        return ::getHostId(*instance);
    // A wall starts the chain with itself, as it may fill a cell of a curtain wall. The caller
    // keeps the element's own ID out of its list.
    if (asKindOf<VWall>(&element))
        return element.getId();
    if (const auto* sweep = asKindOf<WallSweep>(&element))
        return sweep->getHostIdOfFixedSweep(true);
    if (const auto* line = asKindOf<CurtainGridLine>(&element))
        return line->getHostId();
    // For a grid, the ID of its chain takes the place of a host.
    if (const auto* grid = asKindOf<Grid>(&element))
        return grid->getGridChainId();
    return DLLAccess_Stepwell::getInstance().getHostOfRailing(&element);
}

}  // namespace

// Collects the hosts from the nearest outwards. For a window in wall 20, which replaces panel 25
// of curtain wall 10, the result is 20, 10: the panel is used to find the next host but is not
// listed itself.
void Module::getHostChainIds(const ADocument* doc, const ElemRecAccess* record, Arr<ElementId>* ids) {
    // Limits the walk, as hosts that refer to each other would keep it going forever. Rounds 0 to
    // 9 handle ten hosts; if an eleventh follows, there is a warning and the IDs found so far stay
    // in the list.
    constexpr int mostHosts = 10;
    if (!ids || !doc)
        return;
    // Cleared before the element is examined, so a null record or an element without hosts leaves
    // an empty list and not the previous content.
    ids->clear();
    const Element* element = record ? record->getElement() : nullptr;
    ElementId host = element ? findFirstHost(*element) : ElementId();
    for (int round = 0; host.isValid(); ++round) {
        if (round == mostHosts) {
            A_WARN("Looks like a cycle in getAllHostIdsForElementsOfCertainCategories()");
            return;
        }
        // The element is not null here, since without one the host stays empty and the loop does
        // not start. The test drops the wall's own ID from findFirstHost().
        if (host != element->getId())
            ids->push_back(host);
        // A wall can fill a cell of a curtain wall. There it replaces a panel, which has its own host.
        const auto* wall = doc->getElementAs<VWall>(host);
        // The chain goes on just when the host is a wall that serves as a panel and its panel is
        // found in the document. Otherwise panel is null, the next host is empty and the loop
        // ends.
        const HostPanelInfo* info = wall && wall->isHostPanel_(true) ? wall->getHostPanelInfo_() : nullptr;
        const auto* panel = info ? doc->getElementAs<FamilyInstance>(info->getPanelId_()) : nullptr;
        host = panel ? ::getHostId(*panel) : ElementId();
    }
}

// ---- Contributions of the type to the instance and its host ----------------------------------------------------

Err Module::getInsertionFacesForHost(const Element* element, Element* host, Arr<Face*>* faces, const XYZ* points) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getInsertionFacesForHost(host, faces, nullptr, points) : Err_Failure;
}

// The two flags are not set here when there is no type, so they should be read just after a true
// result.
bool Module::getSideClosures(const Element* element, bool* first, bool* second) {
    const FamilySymbol* type = expectType(element);
    return type && type->getSideClosures(first, second);
}

Err Module::getClosureSurface(const Element* element, Owner<Surface>* surface, const HostObj* host) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getClosureSurface(surface, host) : Err_Failure;
}

Err Module::getClosureSurfaces(const Element* element, OwnerArr<Surface>* surfaces, const HostObj* host) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getClosureSurfaces(surfaces, host) : Err_Failure;
}

// The plane stays as it was for another element; the warning is the sole sign of that.
void Module::getClosurePlane(const Element* element, Plane* plane) {
    if (const FamilyInstance* instance = expect(element))
        ::getClosurePlane(instance, plane);
}

bool Module::instanceHasOnlyLinearCuts(const Element* element) {
    const FamilyInstance* instance = expect(element);
    return instance && instance->instanceHasOnlyLinearCuts();
}

bool Module::instHasUnattachedCuttingVoids(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && instance->instHasUnattachedCuttingVoids();
}

bool Module::instanceHasOwnGeometry(const Element* element, bool* hasOwnGeometry) {
    return elemIsFamilyInstance(element, hasOwnGeometry);
}

// The face ID comes from the insertion helper of the element, but the geometry is searched in the
// host. A missing helper gives null without the warning that expectInsertion() would add.
const Geometry* Module::getGeometryWithGivenFaceId(const Element* element, const Element* host) {
    const FamilyInstance* instance = expect(element);
    const InplaceInsertionHelper* helper = instance ? instance->getInplaceInsertionHelper() : nullptr;
    return helper ? ::getGeometryWithGivenFaceId(host, helper->getFaceId()) : nullptr;
}

Err Module::getSymbolOriginAndNormal(const Element* element, const Element* type, XYZ* origin, XYZ* normal,
                                     XYZ* placementOrigin) {
    // The type is tested just for an actual instance. For another element, expect() has warned and
    // the function goes on to return Err_Failure below.
    if (expect(element) && !asKindOf<FamilySymbol>(type))
        return A_WARNED(Err_Failure, "Not a FamSym");
    // The find() in front keeps expectInsertion() from warning a second time about the same wrong
    // element.
    const InplaceInsertionHelper* helper = find(element) ? expectInsertion(element) : nullptr;
    return helper ? helper->getSymbolOriginAndNormal(type, origin, normal, placementOrigin) : Err_Failure;
}

// Returns -1 when there is no helper, so callers must test for it before they use the result as a
// face ID.
int Module::getInplaceInsertionFirstFaceId(const Element* element) {
    const InplaceInsertionHelper* helper = expectInsertion(element);
    return helper ? helper->getFaceId() : -1;
}

int Module::getInplaceInsertionSecondFaceId(const Element* element) {
    const InplaceInsertionHelper* helper = expectInsertion(element);
    return helper ? helper->getOtherFaceId() : -1;
}

// Returns 1 and sets the height on success; otherwise it returns 0 and leaves the height
// untouched.
int Module::getInstanceWindowHeight(const Element* element, double* height) {
    const FamilyInstance* instance = find(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    ParamStorage value;
    // A nonzero result of getParam_() means failure, so the branch is taken when the type is
    // missing or the height cannot be read.
    if (!type || type->getParams().getParam_(WINDOW_HEIGHT, &value))
        return 0;
    *height = value.getDbl();
    return 1;
}

// None of the four values is written for another element, so callers need their own defaults.
void Module::getMinClearances(const Element* element, double* front, double* back, double* left, double* right) {
    if (const FamilyInstance* instance = expect(element))
        instance->getMinClearances(front, back, left, right);
}

int Module::getNumRefs(const Element* element) {
    const FamilyInstance* instance = find(element);
    if (!instance)
        A_WARN("No pInst");
    return instance ? instance->getNumRefs() : 0;
}

ElementId Module::getRefId(const Element* element, int index) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getRefId(index) : ElementId();
}

Err Module::getCenterReference(const Element* element, int axis, GeomRef* ref) {
    return ::getCenterReference(element, axis, ref);
}

// ---- Structure -------------------------------------------------------------------------------------------------

int Module::getStructTypeFromSymbol(const Element* element) {
    // Passes the master type together with the instance. Another element counts as NonStructural.
    const FamilyInstance* instance = expect(element);
    return instance ? FamilyInstance::getStructTypeFromSymbol_(instance->getMasterFamilySymbol(), instance)
                    : StructuralType::NonStructural;
}

bool Module::isConcreteInstance(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && instance->structMaterial() == StructuralMaterialType::Concrete;
}

bool Module::cleansJoinsLikeConcrete(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && StructJoinCleanup::cleansLikeConcrete(instance->structMaterial());
}

bool Module::instanceMaterialMatchesHostWall(const Element* element, const Element* host) {
    const FamilyInstance* instance = find(element);
    // Undefined stands in for an element that is no instance, so the next test turns it away
    // without a case of its own.
    const StructuralMaterialType::Enum material =
        instance ? instance->structMaterial() : StructuralMaterialType::Undefined;
    // These two materials alone can match. An instance of another material gets false, even if the
    // host has the same one.
    if (material != StructuralMaterialType::Concrete && material != StructuralMaterialType::Material5)
        return false;
    // Against another instance the materials must be equal, and the host must not be in place.
    if (const FamilyInstance* other = find(host))
        return !::isInPlace(other) && other->structMaterial() == material;
    // For a wall it is enough to be structural; its material is not compared, so an instance of
    // either accepted material matches. A null host gives false.
    const auto* wall = asKindOf<VWall>(host);
    return wall && wall->isStructural_(true);
}

bool Module::shouldHaveJoinGeometryCleaned(const Element* element) {
    // The expect() is there for the kind test and its warning; the decision is made from the
    // element itself.
    return expect(element) && StructJoinCleanup::shouldHaveJoinGeometryCleaned(element);
}

bool Module::isJoistSystemMember(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && instance->isJoistSystemBeam();
}

bool Module::hasStructColumnCurveDriver(const Element* element) {
    const FamilyInstance* instance = find(element);
    return instance && instance->getStructColumnCurveDriver();
}

Err Module::getEnds(const Element* element, XYZ* start, XYZ* end) {
    const FamilyInstance* instance = expect(element);
    return instance ? instance->getEnds(start, end) : Err_Failure;
}

void Module::updateUserDataForAddJoinStep(Element* element, ElementId joined) {
    FamilyInstance* instance = find(element);
    // User data exists just for some instances, and without it there is nothing to update. Data
    // that is not null also proves that the instance is not null, so Access can be given both.
    if (FamInstUserData* data = instance ? instance->getFamInstUserData() : nullptr)
        data->updateForAddJoinStep(joined, FamInstUserData::Access(instance, data));
}

void Module::updateUserDataForRemJoinStep(Element* element, ElementId joined, bool flag) {
    FamilyInstance* instance = find(element);
    // As when adding a join: an instance without user data is left alone silently.
    if (FamInstUserData* data = instance ? instance->getFamInstUserData() : nullptr)
        data->updateForRemJoinStep(joined, flag, FamInstUserData::Access(instance, data));
}
