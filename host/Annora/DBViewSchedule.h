// A table: a title, columns with headings, and a row for each element that it lists (ScheduleSchema.h). It follows what
// is in the document, and is seen where a sheet shows it.
#pragma once

#include "Annora/ScheduleSchema.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Views/DBView.h"

// Its rows, and how large it is on paper. What is too small for its text, or missing, is as large as the text needs.
class ScheduleData : public AObject {
    A_CLASS(ScheduleData)
public:
    using Row = Arr<AString>;  // with a text for each column
    explicit ScheduleData(const Arr<double>& widths = {}, double height = 0.0, const Arr<Row>& rows = {})
        : m_widths(widths), m_height(height) {
        setRows(rows);
    }
    double getColumnWidth(int column) const { return column < m_widths.size() ? m_widths[column] : 0.0; }
    double getHeight() const { return m_height; }

    Arr<Row> getRows() const;
    const Row& getRow(int index) const;
    void setRows(const Arr<Row>& rows);
    void setRow(int index, const Row& row) { m_rows[index].reset(new Row(row)); }
    void insertRow(int index, const Row& row) { m_rows.insertAt(index, SharedConst<Row>(new Row(row))); }
    void removeRow(int index) { m_rows.removeAt(index); }

private:
    Arr<double> m_widths;
    double m_height = 0.0;
    Arr<SharedConst<Row>> m_rows;  // with what undo keeps: most changes concern few of them
};

class DBViewSchedule : public DBView {
    A_CLASS(DBViewSchedule)
public:
    DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema,
                   const ScheduleData& data = ScheduleData());

    const ScheduleSchema& getSchema_() const { return m_schema; }
    void setSchema(const ScheduleSchema& schema);
    const ScheduleData& getScheduleData() const { return m_data; }
    // The elements that the rows are about, in their order; empty for rows that were given.
    const Arr<ElementId>& getListedIds() const { return m_listedIds; }
    AString getTitle() const;  // its name, unless it was given another one
    ElementId getTitleblockInstId_() const { return m_schema.getTitleBlockId_(); }
    // Types of texts; without one the letters have the usual size.
    ElementId getTitleTextTypeId() const { return m_titleTextTypeId; }
    ElementId getHeaderTextTypeId() const { return m_headerTextTypeId; }
    ElementId getBodyTextTypeId() const { return m_bodyTextTypeId; }
    void setTextTypeIds(ElementId title, ElementId header, ElementId body);

    // Those that list the notes of a family go over to its new version.
    static void updateAllNoteblocksOnFamilyReloaded_(ADocument* doc, ElementId oldFamily, ElementId newFamily);

    ViewType::Enum getViewType() const override { return ViewType::None; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;

protected:
    DBViewSchedule() = default;

private:
    friend class ScheduleRowsStep;
    bool lists(const Element& element) const;
    bool fill();  // false: as it was
    bool updateRow(ElementId id);
    void addThoseInRooms(const kvo::Set<ElementId>& rooms, kvo::Set<ElementId>* ids);

    ScheduleSchema m_schema;
    ScheduleData m_data;
    Arr<ElementId> m_listedIds;
    ElementId m_titleTextTypeId;
    ElementId m_headerTextTypeId;
    ElementId m_bodyTextTypeId;

    // Not stored
    bool m_isFilled = false;  // what is read may be of an older release
    long m_lastTransaction = 0;
    Arr<Outline> m_placesOfRooms;  // of those that have changed in it
};
