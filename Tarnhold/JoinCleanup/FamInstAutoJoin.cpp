// Lists the changes after which the automatic joins of an instance are checked again.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoinDependencyFilter.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <initializer_list>

// The instance's own user data is asked first, if there is any. It can only add a yes: when it
// says no, the base class still decides.
bool FamilyInstance::shouldUseRegenDependenciesForAutoJoin_(const NeedAutoJoinData& data) const {
    return (m_oFamInstUserData && m_oFamInstUserData->shouldUseRegenDependenciesForAutoJoin(data)) ||
           InsertableInst::shouldUseRegenDependenciesForAutoJoin_(data);
}

namespace {

using Join = AutoJoinId::Enum;

// Common base of the three filters below. Their constructors declare which changes matter for
// which joins, and passesFilter narrows the family instances down to those concerned.
class FamInstFilter : public AutoJoinDependencyFilter {
public:
    const ARuntimeClass* getFilterClass() const override { return FamilyInstance::s_GetARunTimeClass(); }

protected:
    // For a changed position, host position or type.
    void addPlaceAndType(std::initializer_list<Join> joins) {
        // Each change is combined with each join, so three joins make nine dependencies.
        for (int atom : {AtomType::InstanceTransform, AtomType::TypeInUse, AtomType::TypeChoice})
            for (const Join join : joins)
                addAutoJoinDependency(atom, join);
    }
    void addPhases(std::initializer_list<Join> joins) {
        // Phases are ordinary parameters, so the dependency needs the parameter's id besides the
        // atom; otherwise it wouldn't say which parameter is meant.
        for (const ElementId param : {PHASE_CREATED, PHASE_DEMOLISHED})
            for (const Join join : joins)
                addAutoJoinDependency(AtomType::Param, join, param);
    }
    static StructuralType::Enum getUse(const Element* element) {
        // Elements that aren't family instances count as NonStructural, so the column, footing and
        // beam filters reject them without a check of their own.
        const auto* instance = asKindOf<FamilyInstance>(element);
        return instance ? FamilyInstance::getStructTypeFromSymbol_(instance->getMasterFamilySymbol(), instance)
                        : StructuralType::NonStructural;
    }
};

class StructPlaceInstFilterAndRegisterAutoJoinDependencies : public FamInstFilter {
public:
    StructPlaceInstFilterAndRegisterAutoJoinDependencies() {
        addPlaceAndType({AutoJoinId::Structural3, AutoJoinId::Structural4, AutoJoinId::Structural5});
        // Structural4 is left out here: a phase change alone doesn't trigger it, whereas a change
        // of place or type does.
        addPhases({AutoJoinId::Structural3, AutoJoinId::Structural5});
        addAutoJoinDependency(AtomType::JoinGeometry, AutoJoinId::Structural5, 4);
        addAutoJoinDependency(AtomType::GridJoins, AutoJoinId::Structural4);
        // These parameters concern Structural4 alone, like the grid joins above.
        for (const ElementId param : {INSTANCE_MOVES_WITH_GRID_PARAM, STRUCT_AUTO_JOIN_PARAM_2563,
                                      INSTANCE_MOVE_TOP_WITH_GRIDS, INSTANCE_MOVE_BASE_WITH_GRIDS})
            addAutoJoinDependency(AtomType::Param, AutoJoinId::Structural4, param);
    }
    bool passesFilter(const Element* element) const override {
        return getUse(element) == StructuralType::Column || getUse(element) == StructuralType::Footing;
    }
};

// Beams depend on Structural5 only, with the same triggers that columns and footings have for it:
// place, type, phases and join geometry.
class StructBeamFilterAndRegisterAutoJoinDependencies : public FamInstFilter {
public:
    StructBeamFilterAndRegisterAutoJoinDependencies() {
        addPlaceAndType({AutoJoinId::Structural5});
        addPhases({AutoJoinId::Structural5});
        addAutoJoinDependency(AtomType::JoinGeometry, AutoJoinId::Structural5, 4);
    }
    bool passesFilter(const Element* element) const override { return getUse(element) == StructuralType::Beam; }
};

class CurveDrivenFIFilterAndRegisterAutoJoinDependencies : public FamInstFilter {
public:
    CurveDrivenFIFilterAndRegisterAutoJoinDependencies() {
        addPlaceAndType({AutoJoinId::CurveDriven0, AutoJoinId::CurveDriven1, AutoJoinId::CurveDriven2});
        addPhases({AutoJoinId::CurveDriven0, AutoJoinId::CurveDriven1, AutoJoinId::CurveDriven2});
    }
    // The curve driver decides, not the structural use. A beam that has one therefore passes this
    // filter as well as the beam filter, and gets the dependencies of both.
    bool passesFilter(const Element* element) const override {
        const auto* instance = asKindOf<FamilyInstance>(element);
        return instance && instance->getCurveDriver();
    }
};

// Constructing these objects is what adds the dependencies. It happens during static
// initialization, in this order within the file, but C++ fixes no order relative to statics in
// other source files, so the constructors shouldn't come to rely on those.
const StructPlaceInstFilterAndRegisterAutoJoinDependencies kColumnsAndFootings;
const StructBeamFilterAndRegisterAutoJoinDependencies kBeams;
const CurveDrivenFIFilterAndRegisterAutoJoinDependencies kCurveDriven;

}  // namespace
