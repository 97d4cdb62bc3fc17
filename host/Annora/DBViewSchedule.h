// A table of what a document contains: a title, and columns with headings. It is seen where a sheet shows it. No rows are
// filled in.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Views/DBView.h"

// What a schedule lists.
class ScheduleSchema : public AObject {
    A_CLASS(ScheduleSchema)
public:
    explicit ScheduleSchema(const AString& title = AString(), const Arr<AString>& headings = {})
        : m_title(title), m_headings(headings) {}
    const AString& getAltScheduleTitle_() const { return m_title; }
    void setAltScheduleTitle_(const AString& title) { m_title = title; }
    const Arr<AString>& getHeadings() const { return m_headings; }  // a column each
    ElementId getTitleBlockId_() const { return m_titleBlockId; }   // valid for those that belong to a title block
    void setTitleBlockId_(ElementId id) { m_titleBlockId = id; }

private:
    AString m_title;
    Arr<AString> m_headings;
    ElementId m_titleBlockId;
};

// How large it is on paper. What is too small for its text, or missing, is as large as the text needs.
class ScheduleData : public AObject {
    A_CLASS(ScheduleData)
public:
    explicit ScheduleData(const Arr<double>& widths = {}, double height = 0.0) : m_widths(widths), m_height(height) {}
    double getColumnWidth(int column) const { return column < m_widths.size() ? m_widths[column] : 0.0; }
    double getHeight() const { return m_height; }

private:
    Arr<double> m_widths;
    double m_height = 0.0;
};

class DBViewSchedule : public DBView {
    A_CLASS(DBViewSchedule)
public:
    DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema, const ScheduleData& data = ScheduleData());

    const ScheduleSchema& getSchema_() const { return m_schema; }
    void setSchema(const ScheduleSchema& schema);
    const ScheduleData& getScheduleData() const { return m_data; }
    ElementId getTitleblockInstId_() const { return m_schema.getTitleBlockId_(); }
    // Types of texts; without one the letters have the usual size.
    ElementId getTitleTextTypeId() const { return m_titleTextTypeId; }
    ElementId getHeaderTextTypeId() const { return m_headerTextTypeId; }
    void setTextTypeIds(ElementId title, ElementId header);

    // No schedule lists notes.
    static void updateAllNoteblocksOnFamilyReloaded_(ADocument*, ElementId /*oldFamily*/, ElementId /*newFamily*/) {}

    ViewType::Enum getViewType() const override { return ViewType::None; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    DBViewSchedule() = default;

private:
    ScheduleSchema m_schema;
    ScheduleData m_data;
    ElementId m_titleTextTypeId;
    ElementId m_headerTextTypeId;
};
