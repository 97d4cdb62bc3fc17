#include "Annora/DBViewSchedule.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(ScheduleSchema, AObject, A_CREATE)
A_FIELDS(ScheduleSchema, 1, A_F(m_title), A_F(m_headings), A_F(m_titleBlockId))
A_CLASS_DEF(ScheduleData, AObject, A_CREATE)
A_FIELDS(ScheduleData, 2, A_F(m_widths), A_F(m_height), A_F(m_rows))
A_CLASS_DEF(DBViewSchedule, DBView, A_CREATE)
A_FIELDS(DBViewSchedule, 2, A_F(m_schema), A_F(m_data), A_F(m_titleTextTypeId), A_F(m_headerTextTypeId),
         A_F(m_bodyTextTypeId))

DBViewSchedule::DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema,
                               const ScheduleData& data)
    : DBView(doc, viewTypeId), m_schema(schema), m_data(data) {}

void DBViewSchedule::setSchema(const ScheduleSchema& schema) {
    preTouch();
    m_schema = schema;
    markAtomTouched(AtomType::Finish);
}

AString DBViewSchedule::getTitle() const {
    AString name;
    return m_schema.getAltScheduleTitle_().isEmpty() ? getName(&name) : m_schema.getAltScheduleTitle_();
}

void DBViewSchedule::setTextTypeIds(ElementId title, ElementId header, ElementId body) {
    preTouch();
    m_titleTextTypeId = title;
    m_headerTextTypeId = header;
    m_bodyTextTypeId = body;
    markAtomTouched(AtomType::Finish);
}

void DBViewSchedule::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    DBView::addDeletionParents(args, parents, dependencies, referenced);
    if (getTitleblockInstId_().isValid())
        parents->insert(getTitleblockInstId_());
    for (const ElementId id : {m_titleTextTypeId, m_headerTextTypeId, m_bodyTextTypeId})
        if (referenced && id.getInt() >= 0)
            referenced->insert(id);
}

void DBViewSchedule::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    DBView::updateForDeletion(args, isDeleted, doc);
    for (ElementId* id : {&m_titleTextTypeId, &m_headerTextTypeId, &m_bodyTextTypeId})
        if (id->getInt() >= 0 && isDeleted(*id))
            *id = ElementId();
}
