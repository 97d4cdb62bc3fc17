// The cross-section of a framing or column type for structural analysis. Modules that define specific shapes derive
// from StructuralSection, which stores the common values.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

// In storage order. The strong and weak axes are bending axes.
#define A_SECTION_VALUES(VALUE)                                   \
    VALUE(ElasticModulusStrongAxis, m_elasticModulusStrongAxis)   \
    VALUE(ElasticModulusWeakAxis, m_elasticModulusWeakAxis)       \
    VALUE(MomentOfInertiaStrongAxis, m_momentOfInertiaStrongAxis) \
    VALUE(MomentOfInertiaWeakAxis, m_momentOfInertiaWeakAxis)     \
    VALUE(NominalWeight, m_nominalWeight)                         \
    VALUE(Perimeter, m_perimeter)                                 \
    VALUE(PlasticModulusStrongAxis, m_plasticModulusStrongAxis)   \
    VALUE(PlasticModulusWeakAxis, m_plasticModulusWeakAxis)       \
    VALUE(PrincipalAxesAngle, m_principalAxesAngle)               \
    VALUE(SectionArea, m_sectionArea)                             \
    VALUE(ShearAreaStrongAxis, m_shearAreaStrongAxis)             \
    VALUE(ShearAreaWeakAxis, m_shearAreaWeakAxis)                 \
    VALUE(TorsionalModulus, m_torsionalModulus)                   \
    VALUE(TorsionalMomentOfInertia, m_torsionalMomentOfInertia)   \
    VALUE(WarpingConstant, m_warpingConstant)

// A plain record of fifteen doubles without units or checks. StructuralSection owns at most one
// and forwards its own getters and setters to it.
class StructuralSectionAnalysisParams : public AObject, public ReferenceableClass {
    A_CLASS(StructuralSectionAnalysisParams)
public:
    StructuralSectionAnalysisParams() = default;
    // The arguments are not in storage order: the angle, area and perimeter come first and the
    // shear areas last. As all of them are doubles, the compiler accepts swapped ones, so check
    // each call against this list.
    StructuralSectionAnalysisParams(double principalAxesAngle, double sectionArea, double perimeter,
                                    double nominalWeight, double momentOfInertiaStrongAxis,
                                    double momentOfInertiaWeakAxis, double elasticModulusStrongAxis,
                                    double elasticModulusWeakAxis, double plasticModulusStrongAxis,
                                    double plasticModulusWeakAxis, double torsionalMomentOfInertia,
                                    double torsionalModulus, double warpingConstant, double shearAreaStrongAxis,
                                    double shearAreaWeakAxis);
    ~StructuralSectionAnalysisParams() override;

#define A_VALUE_ACCESS(Name, member)            \
    double get##Name() const { return member; } \
    void set##Name(double value) { member = value; }
    // One row in A_SECTION_VALUES gives a member, a getter and a setter here and a forwarding pair
    // in StructuralSection. The long constructor is written by hand and has to be extended
    // separately.
    A_SECTION_VALUES(A_VALUE_ACCESS)
#undef A_VALUE_ACCESS

private:
#define A_VALUE_MEMBER(Name, member) double member = 0.0;
    // Members start at 0.0, so a default-constructed object reads the same as a section that has
    // no parameters at all.
    A_SECTION_VALUES(A_VALUE_MEMBER)
#undef A_VALUE_MEMBER
};

// Groups of similar shapes.
struct StructuralSectionGeneralShape {
    enum Enum : int {
        Other = 0,
        Rectangular = 1,
        Round = 2,
    };
};

// Abstract: a derived class supplies the four functions ending in an underscore, and callers use
// the versions without one. The analysis values live in a separate object that exists only once it
// is needed.
class StructuralSection : public AObject, public ReferenceableClass {
    A_CLASS(StructuralSection)
public:
    ~StructuralSection() override;

    // The result is a new object that belongs to the caller.
    virtual Owner<StructuralSection> copyImpl_() const = 0;
    virtual StructuralSectionShape::Enum getStructuralSectionShape_() const = 0;
    virtual StructuralSectionGeneralShape::Enum getStructuralSectionGeneralShape_() const = 0;
    virtual UV getBoundarySize_() const = 0;

    // For callers. Any error in the derived class is thrown as an InternalException.
    Owner<StructuralSection> copy() const { return copyImpl(); }
    Owner<StructuralSection> copyImpl() const { return copyImpl_(); }
    StructuralSectionShape::Enum getStructuralSectionShape() const;
    StructuralSectionGeneralShape::Enum getStructuralSectionGeneralShape() const;
    UV getBoundarySize() const;
    AString getStructuralSectionShapeName() const;

    // The section keeps ownership. Don't hold the pointer across acquireAnalysisParams(), which
    // can replace or remove the object.
    const StructuralSectionAnalysisParams* getAnalysisParams() const { return m_oAnalysisParams.get(); }  // may be null
    // Ownership passes to the section. After a removal, the value getters return 0.0 again.
    void acquireAnalysisParams(Owner<StructuralSectionAnalysisParams>* params);  // null removes them
    const AString& getSectionNameKey() const { return m_sectionNameKey; }
    void setSectionNameKey(const AString& key) { m_sectionNameKey = key; }

    // Without parameters, all values are 0. Setting one creates the parameters.
#define A_VALUE_ACCESS(Name, member)                                                              \
    double get##Name() const { return m_oAnalysisParams ? m_oAnalysisParams->get##Name() : 0.0; } \
    void set##Name(double value) { getParamsForWrite().set##Name(value); }
    // For example, setSectionArea(2.5) on a section without parameters makes getSectionArea()
    // return 2.5 and getPerimeter() still 0.0. Setting a value to 0 creates the object too, so
    // getAnalysisParams() is no longer null.
    A_SECTION_VALUES(A_VALUE_ACCESS)
#undef A_VALUE_ACCESS

protected:
    explicit StructuralSection(const StructuralSectionAnalysisParams* params = nullptr);
    // Lets copyImpl_() in a derived class copy the base part. It is protected, so other code has
    // to use copy(), which keeps the derived class.
    StructuralSection(const StructuralSection& other);

private:
    // Returns a reference, so the setters need no null check.
    StructuralSectionAnalysisParams& getParamsForWrite();

    // Null means that there are no analysis values. The getters can't tell this from values that
    // are all 0; only getAnalysisParams() can.
    Owner<StructuralSectionAnalysisParams> m_oAnalysisParams;
    AString m_sectionNameKey;
};
