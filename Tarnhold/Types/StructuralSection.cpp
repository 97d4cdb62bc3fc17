/*
 * Holds the analysis values of a structural section and gives access to its shape, general shape
 * and boundary size. Each public getter calls a method of the same name with a trailing
 * underscore, which supplies the result, and runs it through an EntryPoint that carries the
 * getter's signature. The section owns its analysis values, which may be absent until they are
 * handed over or first written.
 */
#include "Types/StructuralSection.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/EnumNames.h"

// A_SECTION_VALUES applies this macro to each entry of its list, so the stored fields follow that
// list and needn't be repeated here.
#define A_VALUE_FIELD(Name, member) A_F(member),
A_CLASS_DEF(StructuralSectionAnalysisParams, AObject, A_CREATE)
A_FIELDS(StructuralSectionAnalysisParams, 0, A_SECTION_VALUES(A_VALUE_FIELD))
#undef A_VALUE_FIELD
A_CLASS_DEF(StructuralSection, AObject, A_ABSTRACT)
A_FIELDS(StructuralSection, 0, A_F(m_oAnalysisParams), A_F(m_sectionNameKey))

StructuralSectionAnalysisParams::StructuralSectionAnalysisParams(
    double principalAxesAngle, double sectionArea, double perimeter, double nominalWeight,
    double momentOfInertiaStrongAxis, double momentOfInertiaWeakAxis, double elasticModulusStrongAxis,
    double elasticModulusWeakAxis, double plasticModulusStrongAxis, double plasticModulusWeakAxis,
    double torsionalMomentOfInertia, double torsionalModulus, double warpingConstant, double shearAreaStrongAxis,
    double shearAreaWeakAxis)
    : m_elasticModulusStrongAxis(elasticModulusStrongAxis),
      m_elasticModulusWeakAxis(elasticModulusWeakAxis),
      m_momentOfInertiaStrongAxis(momentOfInertiaStrongAxis),
      m_momentOfInertiaWeakAxis(momentOfInertiaWeakAxis),
      m_nominalWeight(nominalWeight),
      m_perimeter(perimeter),
      m_plasticModulusStrongAxis(plasticModulusStrongAxis),
      m_plasticModulusWeakAxis(plasticModulusWeakAxis),
      m_principalAxesAngle(principalAxesAngle),
      m_sectionArea(sectionArea),
      m_shearAreaStrongAxis(shearAreaStrongAxis),
      m_shearAreaWeakAxis(shearAreaWeakAxis),
      m_torsionalModulus(torsionalModulus),
      m_torsionalMomentOfInertia(torsionalMomentOfInertia),
      m_warpingConstant(warpingConstant) {}

StructuralSectionAnalysisParams::~StructuralSectionAnalysisParams() = default;

// The section keeps its own copy, so the caller still owns params.
StructuralSection::StructuralSection(const StructuralSectionAnalysisParams* params)
    : m_oAnalysisParams(copyObject(params)) {}
// The analysis values are copied too, so that writing to one section through getParamsForWrite
// doesn't alter the other.
StructuralSection::StructuralSection(const StructuralSection& other)
    : AObject(other),
      ReferenceableClass(other),
      m_oAnalysisParams(copyObject(other.m_oAnalysisParams)),
      m_sectionNameKey(other.m_sectionNameKey) {}
StructuralSection::~StructuralSection() = default;

// Defines a local ep, so it can be used once in a function body, before the call to translate.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\StructuralSection.gen", signature }

StructuralSectionShape::Enum StructuralSection::getStructuralSectionShape() const {
    A_ENTRY("enum StructuralSectionShape::Enum __cdecl StructuralSection::getStructuralSectionShape(void) const");
    return ep.translate([&] { return getStructuralSectionShape_(); });
}

StructuralSectionGeneralShape::Enum StructuralSection::getStructuralSectionGeneralShape() const {
    A_ENTRY(
        "enum StructuralSectionGeneralShape::Enum __cdecl StructuralSection::getStructuralSectionGeneralShape(void) "
        "const");
    return ep.translate([&] { return getStructuralSectionGeneralShape_(); });
}

UV StructuralSection::getBoundarySize() const {
    A_ENTRY("class UV __cdecl StructuralSection::getBoundarySize(void) const");
    return ep.translate([&] { return getBoundarySize_(); });
}

// Uses the public getter, so the shape passes through the same entry point as a direct call.
AString StructuralSection::getStructuralSectionShapeName() const { return Enum::getText(getStructuralSectionShape()); }

// A null pointer drops the current values. Otherwise they are taken out of the caller's Owner,
// except when that is this section's own member, where moving it onto itself is avoided.
void StructuralSection::acquireAnalysisParams(Owner<StructuralSectionAnalysisParams>* params) {
    if (!params)
        m_oAnalysisParams.reset();
    else if (params != &m_oAnalysisParams)
        m_oAnalysisParams = std::move(*params);
}

// Creates default values on first use, so the result always refers to an object. The reference
// ends when acquireAnalysisParams replaces or drops the values.
StructuralSectionAnalysisParams& StructuralSection::getParamsForWrite() {
    if (!m_oAnalysisParams)
        m_oAnalysisParams = Owner<StructuralSectionAnalysisParams>(new StructuralSectionAnalysisParams);
    return *m_oAnalysisParams;
}
