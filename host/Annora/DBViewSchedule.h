// A table: a title, columns with headings, and the rows that it was given. It is seen where a sheet shows it.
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

// Its rows, and how large it is on paper. What is too small for its text, or missing, is as large as the text needs.
class ScheduleData : public AObject {
    A_CLASS(ScheduleData)
public:
    explicit ScheduleData(const Arr<double>& widths = {}, double height = 0.0, const Arr<Arr<AString>>& rows = {})
        : m_widths(widths), m_height(height), m_rows(rows) {}
    double getColumnWidth(int column) const { return column < m_widths.size() ? m_widths[column] : 0.0; }
    double getHeight() const { return m_height; }
    const Arr<Arr<AString>>& getRows() const { return m_rows; }  // with a text for each column

private:
    Arr<double> m_widths;
    double m_height = 0.0;
    Arr<Arr<AString>> m_rows;
};

class DBViewSchedule : public DBView {
    A_CLASS(DBViewSchedule)
public:
    DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema,
                   const ScheduleData& data = ScheduleData());

    const ScheduleSchema& getSchema_() const { return m_schema; }
    void setSchema(const ScheduleSchema& schema);
    const ScheduleData& getScheduleData() const { return m_data; }
    AString getTitle() const;  // its name, unless it was given another one
    ElementId getTitleblockInstId_() const { return m_schema.getTitleBlockId_(); }
    // Types of texts; without one the letters have the usual size.
    ElementId getTitleTextTypeId() const { return m_titleTextTypeId; }
    ElementId getHeaderTextTypeId() const { return m_headerTextTypeId; }
    ElementId getBodyTextTypeId() const { return m_bodyTextTypeId; }
    void setTextTypeIds(ElementId title, ElementId header, ElementId body);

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
    ElementId m_bodyTextTypeId;
};
