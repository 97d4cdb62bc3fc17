#include "Sectil/DPart.h"

#include "Formex/Geometry.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GRep.h"
#include "Sectil/DPartData.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethod.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/ViewGraphics.h"

// Copies the solid from the maker, and paints what has no material of its own.
class DPartGStep : public GeomStep {
    A_CLASS(DPartGStep)
public:
    explicit DPartGStep(DPart* part) : GeomStep(part) {}
    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override {
        const auto* part = static_cast<const DPart*>(getElement());
        const PartMaker* maker = part->getPartMaker();
        if (!maker)
            return;
        parents->push_back(Atom(AtomType::DivisionProfiles, maker->getId()));
        if (const PartMakerMethod* method = part->getData() ? maker->getPartMakerMethod_() : nullptr)
            for (const Atom& atom : method->getMaterialChangedAtomsOfDPart_(part->getData()->getKey()))
                if (atom.getElementId().isValid())
                    parents->push_back(atom);
    }
    Err regen(Element* element) override {
        const auto* part = static_cast<const DPart*>(element);
        const DPartData* data = part->getData();
        if (!data || !data->getSolid())
            return Err_Success;
        Owner<Geometry> solid = data->getSolid()->copy(GeomCopyData(this));
        const PartMakerMethod* method = part->getPartMaker()->getPartMakerMethod_();
        const HostOrLinkElementId found = method ? method->getMaterialOfDPart_(data->getKey()) : HostOrLinkElementId();
        const ElementId material = found.isLinked() ? ElementId() : found.hostId();
        for (int i = 0; i < solid->getNumFaces(); ++i)
            if (!solid->getFace(i)->getRenderStyleId().isValid())
                solid->getFace(i)->setRenderStyleId(material);
        element->getOrCreateAndAddBaseGRep()->attachSubNode(solid.release(), -1);
        return Err_Success;
    }

private:
    DPartGStep() = default;
};

A_CLASS_DEF(DPart, Element, A_CREATE)
A_FIELDS(DPart, 1, A_F(m_makerId))
A_CLASS_DEF(DPartGStep, GeomStep, A_CREATE)
A_FIELDS(DPartGStep, 1)

DPart::DPart(ADocument* doc, const PartMaker& maker) : Element(doc), m_makerId(maker.getId()) {
    setCategoryId(OST_Parts);
    if (const PartMakerMethod* method = maker.getPartMakerMethod_())
        setAssocLevelId_Internal(method->getDPartBaseLevelIdFromSourceImpl_(this));
    getGeomStepsForWrite().addGStep(new DPartGStep(this));
    addCell(new PatternHelper(this));
}

const PartMaker* DPart::getPartMaker() const {
    return getDocument() ? getDocument()->getElementAs<PartMaker>(m_makerId) : nullptr;
}

const DPartData* DPart::getData() const {
    const PartMaker* maker = getPartMaker();
    return maker ? maker->findDataOfPart(getId()) : nullptr;
}

namespace {

class PartPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    ElementId getOwnerForOption() const override {
        const PartMaker* maker = static_cast<const DPart*>(getElement())->getPartMaker();
        return maker ? maker->findSourceOfPart(getElement()->getId()) : ElementId();
    }
};

}  // namespace

PartitionHelper* DPart::getPartitionHelper() { return makeOnce<PartPartitionHelper>(m_oPartitionHelper, this); }
const PartitionHelper* DPart::getPartitionHelper() const { return const_cast<DPart*>(this)->getPartitionHelper(); }

void DPart::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    parents->insert(m_makerId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// ---- For schedules and views ---------------------------------------------------------------------------------------

Err DPart::listParams(Arr<ElementId>* ids) const {
    ids->push_back(HOST_VOLUME_COMPUTED);
    return Element::listParams(ids);
}

Owner<ParameterValue> DPart::getParameterValueImpl(ElementId paramId) const {
    if (paramId != HOST_VOLUME_COMPUTED)
        return Element::getParameterValueImpl(paramId);
    return ParameterValue::create(ParamStorage(getGeometry() ? getGeometry()->computeVolume() : 0.0));
}

Err DPart::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    if (paramId != HOST_VOLUME_COMPUTED)
        return Element::getParameterValueAtoms_(paramId, atoms);
    atoms->push_back(Atom(AtomType::Finish, getId()));
    return Err_Success;
}

// Where a view cuts it, what it is a part of is seen, with the gaps between its parts. Links are not drawn themselves.
GRep* DPart::generateGRep(const DBView* view, bool* visible) {
    Owner<GRep> cut = makeGraphicsCutByView(this, view, visible);
    const PartMaker* maker = getPartMaker();
    const Element* source = maker ? getDocument()->getElement(maker->findSourceOfPart(getId())) : nullptr;
    if (!cut || !source || asKindOf<TvlLinkInstance>(source))
        return cut.release();
    *visible = false;
    return nullptr;
}
