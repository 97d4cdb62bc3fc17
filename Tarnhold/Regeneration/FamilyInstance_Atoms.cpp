// The atoms of an instance: those that its steps may touch, and those touched when the whole instance changes.
#include "Family/Family.h"
#include "Hosting/PhasedHost.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/SubInstances.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Parameters/InstanceParam.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Some are for steps that only certain instances have.
constexpr int kOfEveryInstance[] = {
    AtomType::HostParam,
    AtomType::Elevation,
    AtomType::MultiHostCutCheck,
    AtomType::BorderTileCut,
    AtomType::InstancePlacement,
    AtomType::InstanceFlips,
    AtomType::RefDirection,
    AtomType::SubstituteFaceMap,
    AtomType::TypeChoice,
    AtomType::FamilyReload,
    AtomType::InstanceFormulas,
    AtomType::SubInstances,
    AtomType::SubInstanceTable,
    AtomType::GeomRefHandles,
    AtomType::AdaptiveRefs,
    AtomType::SettledType,
    AtomType::SettledTypeAndTransform,
    AtomType::Reserved770,
    AtomType::ExplicitHosts,
    AtomType::InstancePasted,
    AtomType::RoomBounding,
    AtomType::HostCutOrder,
    AtomType::TypeChangeRequest,
    AtomType::ConnectorInit,
};

// Listed by parameter id; addParams turns each into an atom of type Param with that id as its
// index.
constexpr ElementId kParamsOfEveryInstance[] = {
    INSTANCE_STRUCT_USAGE_PARAM,
    STRUCTURAL_FRAME_CUT_LENGTH,
    INSTANCE_ALWAYS_LISTED_ATOM_1537,
    INSTANCE_ALWAYS_LISTED_ATOM_1536,
    INSTANCE_ALWAYS_LISTED_ATOM_1515,
    INSTANCE_ALWAYS_LISTED_ATOM_1516,
    INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM,
    CURVE_VISIBILITY_PARAM,
    HOST_ID_PARAM,
    INSTANCE_ELEVATION_PARAM,
    INSTANCE_FREE_HOST_OFFSET_PARAM,
    HOST_VOLUME_COMPUTED,
    HOST_AREA_COMPUTED,
};

constexpr ElementId kBeamParams[] = {
    STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE,
    STRUCTURAL_ANALYTICAL_BEAM_HORIZONTAL_PROJECTION_PLANE,
    STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK,
    STRUCTURAL_BEAM_END0_ELEVATION,
    STRUCTURAL_BEAM_END1_ELEVATION,
};

// Added when the structural use is Column, whatever the category of the instance.
constexpr ElementId kColumnParams[] = {
    SLANTED_COLUMN_TYPE_PARAM,
    INSTANCE_MOVE_TOP_WITH_GRIDS,
    INSTANCE_MOVE_BASE_WITH_GRIDS,
    STRUCTURAL_BEND_DIR_ANGLE,
    SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP,
    SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE,
    COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM,
    COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM,
    STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK,
};
// Each of these exists once per end, so the five types give ten atoms.
constexpr int kColumnEndAtoms[] = {
    AtomType::CurveEnd,       AtomType::ColumnLevelTracking, AtomType::StructEndAttachment,
    AtomType::ColumnEndMoved, AtomType::ColumnEndPlane,
};

// Builds the list in groups, each with its own conditions. It only appends: what the array already
// holds is kept, and duplicates are not looked for.
class AtomsOfInstance {
public:
    // The type may be null, and then so is the family; the methods below test for both. The
    // structural use is taken from the master symbol instead of this type, so it is still
    // determined when the type is missing.
    AtomsOfInstance(const FamilyInstance& instance, const FamilySymbol* type, Arr<Atom>* atoms)
        : m_instance(instance),
          m_type(type),
          m_family(type ? type->getSymbolFamily() : nullptr),
          m_atoms(atoms),
          m_use(FamilyInstance::getStructTypeFromSymbol_(instance.getMasterFamilySymbol(), &instance)) {}

    void addAll() {
        // Needs a family as well as a dummy, so a dummy without a type gets no placement
        // parameters here.
        if (m_instance.isDummy() && m_family)
            addPlacementParams();
        for (int type : kOfEveryInstance)
            add(type);
        for (int axis = 0; axis < 3; ++axis)
            add(AtomType::OriginCoordinate, axis);
        addParams(kParamsOfEveryInstance);
        addFromType();
        addOffsetPositions();
        addReferences();
        addHost();
        addStructure();
        addWorkPlane();
        addOfCategory();
    }

private:
    // An index of -1 marks an atom that exists once per instance. Others use the index for an
    // axis, an end, a position or a parameter id.
    void add(int type, int index = -1) { m_atoms->append(Atom(type, m_instance.getId(), index)); }
    void addParam(ElementId param) { add(AtomType::Param, param.getInt()); }
    // Takes the array by reference so that N is deduced, which lets callers pass either a named
    // table or a list in braces.
    template <size_t N>
    void addParams(const ElementId (&params)[N]) {
        for (ElementId param : params)
            addParam(param);
    }
    // True if the instance's category equals one of the arguments.
    template <class... Categories>
    bool isOneOf(Categories... categories) const {
        const ElementId category = m_instance.getCategoryId();
        return ((category == categories) || ...);
    }

    // Dummies are positioned by changing these parameters.
    void addPlacementParams() {
        if (isOneOf(OST_DuctFitting, OST_DuctAccessory, OST_PipeAccessory, OST_PipeFitting, OST_CableTrayFitting,
                    OST_ConduitFitting))
            addParam(HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY);
        Arr<ElementId> params;
        if (isBetweenLevels(m_instance))  // columns between levels don't list them
            params = {FAMILY_BASE_LEVEL_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_PARAM,
                      FAMILY_TOP_LEVEL_OFFSET_PARAM};
        InstanceParam::list({InstanceParam::s_ofLevels, InstanceParam::s_ofBehaviour}, m_instance, &params);
        for (const ElementId param : params)
            addParam(param);
    }

    void addFromType() {
        // Without a type there are no shape handles or named parameters to list. The other groups
        // are still added.
        if (!m_type)
            return;
        for (int i = 0; i < m_type->getNumHandles(); ++i)
            add(AtomType::ShapeHandle, i);
        const FamilyParams& params = m_type->getParams();
        for (int i = 0; i < params.getNumNamedParams(); ++i) {
            bool isInstance = false;
            const int id = params.getNamedParam(nullptr, i, nullptr, &isInstance).getInt();
            // Parameters of the type are left out, and each instance parameter gets two atoms. If
            // 11 belongs to the type and 12 to the instance, only 12 is added, once as input and
            // once as check.
            if (!isInstance)
                continue;
            add(AtomType::InstanceParamInput, id);
            add(AtomType::InstanceParamCheck, id);
        }
    }

    // At least two, so that they can be touched before the positions exist.
    void addOffsetPositions() {
        // With no positions yet, indexes 0 and 1 are listed, which makes four atoms; with three
        // positions, indexes 0 to 2 make six.
        for (int i = 0; i < std::max(2, m_instance.getNumOffsetPos()); ++i) {
            add(AtomType::OffsetPosition, i);
            add(AtomType::OffsetPositionStep, i);
        }
    }

    void addReferences() {
        // A slot may hold no reference and is then skipped. Each reference appends its own atoms,
        // so their number isn't known here.
        for (int i = 0; i < m_instance.getNumRefs(); ++i)
            if (const FamilyRef* ref = m_instance.getFamilyRef(i))
                ref->getAllAtoms(&m_instance, m_atoms);
    }

    void addHost() {
        // Asked before the return below, because a phased host is looked up separately and doesn't
        // depend on getHostId.
        if (findPhasedHostId(m_instance).isValid())
            add(AtomType::HostPhases);
        if (!m_instance.getHostId().isValid())
            return;
        const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
        const FamInstUserData* data = m_instance.getFamInstUserData();
        // Membership in a beam system takes precedence: a member of one isn't tested for being
        // part of a truss.
        if (structure.isMemberOfSystem(&m_instance)) {
            add(AtomType::BeamSystemMember);
            add(AtomType::BeamSystemPlacement);
        } else if (data && data->isTrussMember(&m_instance, nullptr)) {
            add(AtomType::TrussMember);
        }
    }

    void addStructure() {
        // Also false when there is no family, so the tests below that need a family check m_family
        // themselves.
        const bool isInPlace = m_family && m_family->isInPlace();
        if (const FamInstUserData* data = m_instance.getFamInstUserData())
            data->getAllAtoms(&m_instance, m_atoms);
        if (m_instance.hasBeamJustificationParams())
            addParams({BEAM_V_JUSTIFICATION, BEAM_H_JUSTIFICATION, BEAM_V_JUSTIFICATION_OTHER_VALUE});
        // This goes by category, whereas the beam and column parameters below go by structural
        // use. An instance can therefore receive atoms from both.
        if (isOneOf(OST_StructuralFraming)) {
            addParams({INSTANCE_REFERENCE_LEVEL_PARAM, STRUCTURAL_REFERENCE_LEVEL_ELEVATION});
            for (int end : {0, 1})
                add(AtomType::EndReference, end);
            // The elevations at top and bottom are left out for dummies, for in-place families and
            // for framing without a curve.
            if (m_instance.getCurveDriver() && !m_instance.isDummy() && !isInPlace)
                addParams({STRUCTURAL_ELEVATION_AT_BOTTOM, STRUCTURAL_ELEVATION_AT_TOP});
        }
        // Depends on the positioning cell alone, so instances outside structural framing can get
        // these atoms too.
        if (GeomPosUtil::hasGeomPositioningCell(&m_instance)) {
            for (int end : {0, 1})
                add(AtomType::LocationLineOffset, end);
            add(AtomType::LocationCurve);
            add(AtomType::InsertionCurve);
        }
        if (m_use == StructuralType::Beam)
            addParams(kBeamParams);
        if (m_use == StructuralType::Column) {
            addParams(kColumnParams);
            add(AtomType::ColumnOptionChange);
            add(AtomType::Curve);
            for (int type : kColumnEndAtoms)
                for (int end : {0, 1})
                    add(type, end);
            // The curve has three control atoms, numbered 0 to 2, unlike the pairs above that
            // follow its two ends.
            for (int control : {0, 1, 2})
                add(AtomType::CurveControl, control);
        }
        // Despite its name, the atom isn't limited to columns: any instance with an analytical
        // model gets it if its family is known and not in-place.
        if (m_family && !isInPlace && m_instance.getAnalyticalModelId().isValid())
            add(AtomType::ColumnAnalyticalModel);
    }

    void addWorkPlane() {
        // Comes before the return, so an instance on a face gets its atom even if it isn't based
        // on a work plane.
        if (m_instance.getPointOnFaceDriver())
            add(AtomType::PointOnFace);
        if (!m_instance.isWorkPlaneBasedInst())
            return;
        // Starts at -1 on purpose: this adds the atom without an index and then one for each axis,
        // four in all.
        for (int axis = -1; axis < 3; ++axis)
            add(AtomType::WorkPlaneOrigin, axis);
        add(AtomType::WorkPlaneAttach);
        add(AtomType::HostPositionCheck);
    }

    void addOfCategory() {
        if (isOneOf(OST_TitleBlocks))
            add(AtomType::TitleBlockSchedules);
        if (isOneOf(OST_CurtainWallMullions))
            add(AtomType::Mullion);
        if (isOneOf(OST_Doors, OST_Windows) && m_instance.canMoveElevation())
            addParams({INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_HEAD_HEIGHT_PARAM});
        // A mass gets the base level alone. Both kinds of columns also get the top level and the
        // two offsets from the next test.
        if (isOneOf(OST_Columns, OST_StructuralColumns, OST_Mass))
            addParam(SCHEDULE_BASE_LEVEL_PARAM);
        if (isOneOf(OST_Columns, OST_StructuralColumns))
            addParams({SCHEDULE_TOP_LEVEL_PARAM, SCHEDULE_BASE_LEVEL_OFFSET_PARAM, SCHEDULE_TOP_LEVEL_OFFSET_PARAM});
        // The atom is left out only if both calls agree that the instance doesn't bound rooms. If
        // isRoomBounding is false but isNotRoomBoundingFamInstance is false too, it is still
        // added.
        if (m_instance.isRoomBounding() || !m_instance.isNotRoomBoundingFamInstance())
            add(AtomType::RoomBoundsChange);
        if (m_family && m_family->isInPlace())
            add(AtomType::GeomRefHandleUpdate);
        if (m_instance.hasLeaders())
            add(AtomType::Leaders);
    }

    const FamilyInstance& m_instance;
    const FamilySymbol* m_type;
    const Family* m_family;
    // Belongs to the caller. References and user data append to the same array directly.
    Arr<Atom>* m_atoms;
    const StructuralType::Enum m_use;
};

}  // namespace

// Works from the computed type, which may be null. The curve driver, the subinstances and the base
// class then append their own atoms to the same array, so a new kind of atom belongs with
// whichever of these owns it.
void FamilyInstance::getAllAtoms(Arr<Atom>* atoms) const {
    AtomsOfInstance(*this, getComputedSymbol(), atoms).addAll();
    if (m_pCurveDriver)
        m_pCurveDriver->getAllAtoms(this, atoms);
    getSubInstAtoms(this, atoms);
    InsertableInst::getAllAtoms(atoms);
}
