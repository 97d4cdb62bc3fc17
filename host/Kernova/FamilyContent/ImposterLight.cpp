/*
 * Carries a light source from a family document into the family's types. The element draws a small
 * symbol of itself, while its helper hands the frame to the regeneration arguments, which place
 * and bend it. Whenever the element is finished, a deferred call copies its definition bits to the
 * owning family, so the family's light settings follow the light. The functions at the end work
 * the other way: they go through the lights in a family and adjust their parameters and bindings.
 */
#include "Kernova/FamilyContent/ImposterLight.h"

#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GImposter.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/CallLater.h"

A_CLASS_DEF(ImposterLight, Element, A_CREATE)
A_FIELDS(ImposterLight, 1, A_F(m_definitionBits), A_F(m_frame))

namespace {

class ImposterLightFamilyHelper : public FamilyHelper {
public:
    explicit ImposterLightFamilyHelper(const ImposterLight* light) : m_light(light) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        // Set before the light is added, so that the regeneration has its answer about visibility
        // even if the call below returns an error.
        args->m_visProcessed = true;
        return args->appendImposterLight(m_light->getFrame());
    }
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }

private:
    // Not owned. The light itself owns this helper through m_oFamilyHelper.
    const ImposterLight* m_light;
};

}  // namespace

ImposterLight::ImposterLight(ADocument* doc, int definitionBits, const Trf& frame)
    : Element(doc), m_definitionBits(definitionBits), m_frame(frame) {}

// Touching the Finish atom makes finishOrGetParents run again, and that passes the new bits on to
// the family.
void ImposterLight::setLightSourceDefBits(int bits) {
    preTouch();
    m_definitionBits = bits;
    markAtomTouched(AtomType::Finish);
}

FamilyHelper* ImposterLight::getFamilyHelper() { return makeOnce<ImposterLightFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* ImposterLight::getFamilyHelper() const {
    return const_cast<ImposterLight*>(this)->getFamilyHelper();
}

// The intensity of a lamp depends on its light distribution.
static void updateLightOfFamily(ImposterLight* light) {
    FamilyBase* family = light->getDocument()->getOwnerFamilyBase();
    const int bits = light->getLightSourceDefBits();
    // Lights outside a family's contents change nothing. Equal bits also end here, so finishing a
    // light again doesn't recalculate the intensity.
    if (!family || !family->containsElementId(light->getId()) || family->getLightSourceDefBits() == bits)
        return;
    family->setLightSourceDefBits(bits);
    recalcLightSourceIntensity4Fam(family, bits);
}

Err ImposterLight::finishOrGetParents(Arr<Atom>* parents) {
    if (!parents) {
        // Deferred because it changes another element, the family, while this one is still being
        // finished.
        callLater<updateLightOfFamily>(*this);
        const double reach = 0.25;
        Owner<GRep> sign(createBaseGRep());
        sign->attachSubNode(Owner<GNode>(
            new GImposter(ElementId(), m_frame, Outline(XYZ(-reach, -reach, -reach), XYZ(reach, reach, reach)))));
        addGRep(std::move(sign));
    }
    return Element::finishOrGetParents(parents);
}

// ---- Values from the family ----------------------------------------------------------------------------------------

namespace {

// The contents map ids to indices and mix all kinds of elements; those that aren't lights are left
// out.
std::vector<ImposterLight*> getLights(const FamilyBase* family) {
    std::vector<ImposterLight*> lights;
    for (const auto& [id, index] : family->getContents())
        if (auto* light = family->getDocument()->getElementAs<ImposterLight>(id))
            lights.push_back(light);
    return lights;
}

}  // namespace

void restoreLightSourceSpotBindings(const FamilyBase* family) {
    for (ImposterLight* light : getLights(family))
        for (ElementId angle : {QRZ_LIGHT_SPOT_BEAM_ANGLE, QRZ_LIGHT_SPOT_FIELD_ANGLE, QRZ_LIGHT_SPOT_TILT_ANGLE})
            if (ParamStorage value; family->getDefaultParams()->getParam_(angle, &value) == Err_Success) {
                // An angle for which the family has no default value is skipped and keeps its
                // value and binding. Otherwise the light first takes the family's value and is
                // then bound to the family parameter with the same id.
                light->setParameterStorage(angle, value);
                PEP::bindProp(light, angle, angle);
            }
}

void deleteXYZRotationOffsets(const FamilyBase* family) {
    for (ImposterLight* light : getLights(family))
        for (ElementId offset :
             {QRZ_LIGHT_X_ROTATION_OFFSET_OOPS, QRZ_LIGHT_Y_ROTATION_OFFSET_OOPS, QRZ_LIGHT_Z_ROTATION_OFFSET_OOPS}) {
            // The binding is cleared with an invalid id before the value goes, so no binding is
            // left to a parameter that the light no longer has.
            PEP::bindProp(light, offset, ElementId());
            light->removeParamDouble(offset);
        }
}
