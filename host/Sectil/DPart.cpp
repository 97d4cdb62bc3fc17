/*
 * Represents one piece of a divided element. The part stores just the id of its maker, and asks it
 * for the solid, the key and the source whenever they are needed. Regeneration copies that solid
 * into the part's graphics, and volume and area are computed from the resulting geometry. A part
 * that its maker doesn't know has no data; it stays empty, and is deleted if it came from copying.
 */
#include "Sectil/DPart.h"

#include "Formex/Geometry.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GRep.h"
#include "Sectil/DPartData.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethod.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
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
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/HostObj.h"

// Copies the solid from the maker, and assigns materials to faces without one.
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
        // This comes before the test for data, so a part that isn't registered yet still depends
        // on its maker and is regenerated when the divisions change.
        parents->push_back(Atom(AtomType::DivisionProfiles, maker->getId()));
        if (const PartMakerMethod* method = part->getData() ? maker->getPartMakerMethod_() : nullptr)
            for (const Atom& atom : method->getMaterialChangedAtomsOfDPart_(part->getData()->getKey()))
                if (atom.getElementId().isValid())
                    parents->push_back(atom);
    }
    Err regen(Element* element) override {
        const auto* part = static_cast<const DPart*>(element);
        // Having no solid isn't an error: the step succeeds and adds no geometry.
        const DPartData* data = part->getData();
        if (!data || !data->getSolid())
            return Err_Success;
        // The maker's data keeps its own solid. The faces of the copy can be changed, and the
        // graphics take ownership of it below.
        Owner<Geometry> solid = data->getSolid()->copy(GeomCopyData(this));
        // The maker can't be null here, because the data was found through it.
        const PartMakerMethod* method = part->getPartMaker()->getPartMakerMethod_();
        const HostOrLinkElementId found = method ? method->getMaterialOfDPart_(data->getKey()) : HostOrLinkElementId();
        // The id of a linked material belongs to another document and would mean something else in
        // this one, so such faces stay without a material.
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
    // Without a method, the part gets no level here.
    if (const PartMakerMethod* method = maker.getPartMakerMethod_())
        setAssocLevelId_Internal(method->getDPartBaseLevelIdFromSourceImpl_(this));
    getGeomStepsForWrite().addGStep(new DPartGStep(this));
    addCell(new PatternHelper(this));
}

const PartMaker* DPart::getPartMaker() const {
    // An element outside a document can't look up its maker, so its data and source are null, too.
    return getDocument() ? getDocument()->getElementAs<PartMaker>(m_makerId) : nullptr;
}

const DPartData* DPart::getData() const {
    const PartMaker* maker = getPartMaker();
    return maker ? maker->findDataOfPart(getId()) : nullptr;
}

const Element* DPart::getSource() const {
    const PartMaker* maker = getPartMaker();
    return maker ? getDocument()->getElement(maker->findSourceOfPart(getId())) : nullptr;
}

// If a part was copied without its maker, or if the copied maker creates its own parts, this one would be a duplicate.
static void deleteWithoutData(DPart* part) {
    // Tested again, because the maker may have registered the part since the call was requested.
    if (!part->getData())
        part->getDocument()->deleteElementAndChildren(part->getId());
}
static void deleteUnclaimedParts(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (const auto* part = doc->getElementAs<DPart>(id); part && !part->getData())
            callLater<deleteWithoutData>(*part);  // its maker may still register it
}
static const RegisterCopyRepair kDeleteUnclaimedParts(deleteUnclaimedParts);

namespace {

class PartPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    // The part takes its option from the source, not from the maker.
    ElementId getOwnerForOption() const override {
        const Element* source = static_cast<const DPart*>(getElement())->getSource();
        return source ? source->getId() : ElementId();
    }
};

}  // namespace

PartitionHelper* DPart::getPartitionHelper() { return makeOnce<PartPartitionHelper>(m_oPartitionHelper, this); }
// Shares the lazy creation above, so both versions return the same helper.
const PartitionHelper* DPart::getPartitionHelper() const { return const_cast<DPart*>(this)->getPartitionHelper(); }

void DPart::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    parents->insert(m_makerId);
    // The source is reported as referenced, not as a parent, and is looked up only if the caller
    // asks for references.
    if (const Element* source = referenced ? getSource() : nullptr)
        referenced->insert(source->getId());  // schedules display its type
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// ---- Schedules and views -------------------------------------------------------------------------------------------

Err DPart::listParams(Arr<ElementId>* ids) const {
    // These three are computed in getParameterValueImpl(). Another computed parameter must be
    // added there and in getParameterValueAtoms_() as well, or its value won't wait for the
    // geometry.
    for (const ElementId id : {HOST_VOLUME_COMPUTED, HOST_AREA_COMPUTED, SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM})
        ids->push_back(id);
    return Element::listParams(ids);
}

// The area is measured in the middle of the layers, as for a whole wall or floor. The type is that of the source.
Owner<ParameterValue> DPart::getParameterValueImpl(ElementId paramId) const {
    const auto* host = asKindOf<HostObj>(getSource());
    const double volume = getGeometry() ? getGeometry()->computeVolume() : 0.0;
    if (paramId == HOST_VOLUME_COMPUTED)
        return ParameterValue::create(ParamStorage(volume));
    // Dividing by the thickness also suits curved walls. With a middle radius of 10 and a
    // thickness of 1, a full ring has (10.5² - 9.5²)π = 20π of volume per unit of height, which is
    // the length of the middle circle. Sources without a thickness fall through to the base class.
    if (paramId == HOST_AREA_COMPUTED && host && host->getThickness() > 0.0)
        return ParameterValue::create(ParamStorage(volume / host->getThickness()));
    const Element* type = getSource() ? getDocument()->getElement(getSource()->getTypeId()) : nullptr;
    if (paramId == SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM && type)
        return type->getParameterValue(paramId);
    return Element::getParameterValueImpl(paramId);
}

Err DPart::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    if (!isOneOf(paramId, {HOST_VOLUME_COMPUTED, HOST_AREA_COMPUTED, SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM}))
        return Element::getParameterValueAtoms_(paramId, atoms);
    // The values are read from the finished geometry, so they depend on the part as a whole.
    atoms->push_back(Atom(AtomType::Finish, getId()));
    return Err_Success;
}

// In cuts, the view displays the source with the gaps between its parts. Linked elements are not displayed by the link
// itself.
GRep* DPart::generateGRep(const DBView* view, bool* visible) {
    Owner<GRep> cut = makeGraphicsCutByView(this, view, visible);
    // Parts of links are drawn here, as are those without a source. For others, the cut only shows
    // that the view cuts the part; it is discarded, and the part is hidden so that it isn't drawn
    // over its source.
    if (!cut || !getSource() || asKindOf<TvlLinkInstance>(getSource()))
        return cut.release();
    *visible = false;
    return nullptr;
}
