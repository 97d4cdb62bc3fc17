/*
 * Keeps the layer structure of a host type and announces its changes to the hosts. Edits and
 * copies both end in setCompoundStructure, which validates, compares, stores and then touches the
 * atoms that hosts have as parents. For a copy, the core drops element ids, and the receiving type
 * puts its own back. Deletion has two halves: addDeletionParents reports the materials and pattern
 * in use, and updateForDeletion clears those that are gone.
 */
#include "Wallix/HostObjAttr.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(HostObjAttrCore, AObject, A_CREATE)
A_FIELDS(HostObjAttrCore, 1, A_F(m_structure))
A_CLASS_DEF(HostObjAttr, ElementType, A_CREATE)
A_FIELDS(HostObjAttr, 1, A_F(m_structure))

HostObjAttrCore::HostObjAttrCore(const CompoundStructure& structure) : m_structure(structure) {
    // Ids are only meaningful in the document they come from, so materials and the coarse pattern
    // are cleared. The fill colour isn't an id and is kept.
    for (CompoundLayer& layer : m_structure.getLayersForWrite())
        layer.m_materialId = ElementId();
    m_structure.setCoarseScaleFill(ElementId(), structure.getCoarseScaleFillColor_());
}

Atom HostObjAttr::getTotalLayersWidthAtom(ElementId typeId) { return Atom(AtomType::TotalLayersWidth, typeId, -1); }

Err HostObjAttr::setCompoundStructure(const CompoundStructure& given) {
    for (const CompoundLayer& layer : given.getLayers())
        if (!DoubleValidation::isLength_(layer.m_width) || layer.m_width < 0.0)
            return Err_InvalidInput;
    CompoundStructure structure = given;
    // Must precede the comparison: the stored structure was named on its way in, so an unnamed
    // copy could differ from it without a real change.
    structure.nameLayers();
    if (structure == m_structure)
        return Err_Success;
    const EarlierCalls::Whole call(getId().isValid() ? getDocument() : nullptr);  // a new type has no walls yet
    // Must be compared before m_structure is overwritten. Swapping layers of 0.25 and 0.5 leaves
    // the total at 0.75, so only the structure atom is touched and whatever depends on the width
    // alone is left as it is.
    const bool sameWidth = structure.getTotalWidth() == m_structure.getTotalWidth();
    preTouch();
    m_structure = structure;
    markAtomTouched(AtomType::CompoundStructure);
    if (!sameWidth)
        markAtomTouched(AtomType::TotalLayersWidth);
    return Err_Success;
}

Owner<HostObjAttrCore> HostObjAttr::getHostObjAttrCore(bool) const {
    return Owner<HostObjAttrCore>(new HostObjAttrCore(m_structure));
}

Err HostObjAttr::copyHostObjAttr(const HostObjAttrCore* core) {
    const EarlierCalls::Whole call(getDocument());
    if (!core)
        return Err_InvalidInput;
    CompoundStructure structure = core->getStructure();
    Arr<CompoundLayer>& layers = structure.getLayersForWrite();
    const Arr<CompoundLayer>& own = m_structure.getLayers();
    // Materials are matched by position. If the core has three layers and this type two, the first
    // two get this type's materials and the third has none; surplus materials of this type are
    // dropped.
    for (int i = 0; i < layers.size() && i < own.size(); ++i)
        layers[i].m_materialId = own[i].m_materialId;
    structure.setCoarseScaleFill(m_structure.getCoarseScaleFillPatternId_(), structure.getCoarseScaleFillColor_());
    return setCompoundStructure(structure);
}

Owner<ParameterValue> HostObjAttr::getParameterValueImpl(ElementId paramId) const {
    if (paramId != SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM)
        return ElementType::getParameterValueImpl(paramId);
    AString name;
    return Owner<ParameterValue>(new StringParameterValue(getName(&name)));
}

void HostObjAttr::getAllAtoms(Arr<Atom>* atoms) const {
    ElementType::getAllAtoms(atoms);
    atoms->append(Atom(AtomType::CompoundStructure, getId(), -1));
    atoms->append(getTotalLayersWidthAtom(getId()));
}

// ---- Materials of the layers ----------------------------------------------------------------------------------------

void HostObjAttr::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                     DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
    // The ids go into `referenced` instead of `parents`, as the type outlives its materials:
    // updateForDeletion just clears them.
    if (!referenced)
        return;
    for (const CompoundLayer& layer : m_structure.getLayers())
        if (layer.m_materialId.isValid())
            referenced->insert(layer.m_materialId);
    if (m_structure.getCoarseScaleFillPatternId_().isValid())
        referenced->insert(m_structure.getCoarseScaleFillPatternId_());
}

void HostObjAttr::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                    ADocument* doc) {
    ElementType::updateForDeletion(args, isDeleted, doc);
    // Works on a copy so that the comparison below can tell whether anything was cleared;
    // otherwise every deletion would touch the type and its hosts.
    CompoundStructure structure = m_structure;
    for (CompoundLayer& layer : structure.getLayersForWrite())
        if (layer.m_materialId.isValid() && isDeleted(layer.m_materialId))
            layer.m_materialId = ElementId();
    const ElementId pattern = structure.getCoarseScaleFillPatternId_();
    if (pattern.isValid() && isDeleted(pattern))
        structure.setCoarseScaleFill(ElementId(), structure.getCoarseScaleFillColor_());
    if (structure == m_structure)
        return;
    preTouch();
    m_structure = structure;
    // Layers keep their widths when they lose a material, so the atom of the total width isn't
    // touched.
    markAtomTouched(AtomType::CompoundStructure);
}
