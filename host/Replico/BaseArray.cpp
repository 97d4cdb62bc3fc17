#define A_SOURCE "Replico\\BaseArray"
#include "Replico/BaseArray.h"

#include "Kernova/DimensionSteps.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AppInfo.h"
#include "TovelDB/CopyElementsInPlace.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/MoveHelper.h"

A_CLASS_DEF(BaseArray, Element, A_CREATE)
A_FIELDS(BaseArray, 1, A_F(m_members), A_F(m_step), A_F(m_countParamId))

BaseArray::BaseArray(ADocument* doc, const Arr<ElementId>& ids, const Trf& step)
    : Element(doc), m_members{ids}, m_step(step) {}

BaseArray* BaseArray::create(ADocument* doc, const Arr<ElementId>& ids, const Trf& step, int count) {
    if (count < MinCount || ids.empty())
        return nullptr;
    auto* array = new BaseArray(doc, ids, step);
    doc->addElement(array);
    if (array->setCount(count) == Err_Success)
        return array;
    const ElementId id = array->getId();
    doc->removeElement_(id);
    AppInfo::informOfElemDeletion(doc, {id});
    return nullptr;
}

// A copy of the last member, one step further.
Err BaseArray::addMember() {
    const Arr<ElementId>& last = m_members[m_members.size() - 1];
    kvo::Map<ElementId, ElementId> map;
    const Err err = copyElementsInPlace(getADocument(), nullptr, last, &map);
    if (err != Err_Success)
        return err;
    Arr<ElementId> copies;
    for (ElementId id : last) {
        copies.push_back(map.at(id));
        Element* copy = getADocument()->getElement(map.at(id));
        if (MoveHelper* helper = copy->getMoveHelper())
            helper->transform(m_step, nullptr);
    }
    m_members.push_back(copies);
    return Err_Success;
}

Err BaseArray::setCount(int count) {
    if (count < MinCount)
        return Err_InvalidInput;
    const int before = getCount();
    if (count == before)
        return Err_Success;
    preTouch();
    Err err = Err_Success;
    while (getCount() < count && err == Err_Success)
        err = addMember();
    const int wanted = err == Err_Success ? count : before;
    while (getCount() > wanted) {
        const Arr<ElementId> last = m_members[getCount() - 1];
        m_members.removeAt(getCount() - 1);  // first, or the deletion would ask the array about it
        getADocument()->deleteElementsAndChildren(last);
    }
    if (FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::Family131);
    return err;
}

void BaseArray::setCountParam(ElementId param) {
    if (param == m_countParamId)
        return;
    preTouch();
    m_countParamId = param;
    if (param.isValid())
        makeFamilyParametric(this);
    else if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyParametricity);
}

// Without what it repeats there is no array.
void BaseArray::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    for (ElementId id : m_members[0])
        parents->insert(id);
    for (int i = 1; referenced && i < getCount(); ++i)
        for (ElementId id : m_members[i])
            referenced->insert(id);
    if (referenced && m_countParamId.isValid())
        referenced->insert(m_countParamId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void BaseArray::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    Arr<Arr<ElementId>> left;
    int numLost = 0;
    for (const Arr<ElementId>& member : m_members) {
        Arr<ElementId> ids;
        for (ElementId id : member)
            if (isDeleted(id))
                ++numLost;
            else
                ids.push_back(id);
        if (!ids.empty())
            left.push_back(ids);
    }
    if (numLost > 0) {
        preTouch();
        m_members = left;
    }
    if (m_countParamId.isValid() && isDeleted(m_countParamId))
        setCountParam(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}
