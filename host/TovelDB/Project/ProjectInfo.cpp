/*
 * Keeps the four project texts as parameters of a single element per document, which is found by
 * its unique key. Reads and writes of these four ids are handled here, and any other id goes on to
 * UniqueElement. Looking up the id creates nothing; getOrCreate adds the element when it is first
 * needed.
 */
#include "TovelDB/Project/ProjectInfo.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Views/DBView.h"

A_CLASS_DEF(ProjectInfo, UniqueElement, A_CREATE)
A_FIELDS(ProjectInfo, 1)

namespace {
constexpr ElementId kTexts[] = {PROJECT_NAME, PROJECT_NUMBER, PROJECT_CLIENT, PROJECT_ADDRESS};
}

ElementId ProjectInfo::getProjectInfoId(const ADocument* doc) {
    const Element* info = doc->getUniqueElement(kKey);
    return info ? info->getId() : ElementId();
}

ProjectInfo* ProjectInfo::getOrCreate(ADocument* doc) {
    if (Element* info = doc->getUniqueElement(kKey))
        return static_cast<ProjectInfo*>(info);
    auto* info = new ProjectInfo(doc);
    doc->addElement(info);
    // Runs only for a newly added element, as an existing one has been returned above.
    for (const ElementId viewId : doc->getElementTable().getIds(DBView::s_GetARunTimeClass()))
        if (doc->getElementAs<DBView>(viewId)->getViewType() == ViewType::Sheet)
            doc->getRegenDependencyIndex().markFollowersChanged(viewId);  // title blocks depend on the new element
    return info;
}

Err ProjectInfo::listParams(Arr<ElementId>* ids) const {
    for (ElementId id : kTexts)
        ids->append(id);
    return UniqueElement::listParams(ids);
}

Owner<ParameterValue> ProjectInfo::getParameterValueImpl(ElementId paramId) const {
    if (!isOneOf(paramId, kTexts))
        return UniqueElement::getParameterValueImpl(paramId);
    // These four ids give a string value and not null, even if the text was never stored.
    ParamStorage text;
    getParameterStorage(paramId, &text);
    return Owner<ParameterValue>(new StringParameterValue(text.getStr()));
}

Err ProjectInfo::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (!isOneOf(paramId, kTexts))
        return UniqueElement::setParameterValueImpl(paramId, value);
    // Checked before anything is stored, so a rejected value leaves the old text in place and
    // marks nothing as touched.
    if (!value->isString())
        return Err_InvalidInput;
    addParamAString(paramId, value->asString());
    markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}
