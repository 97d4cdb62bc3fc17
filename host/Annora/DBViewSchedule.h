// A table with a title, column headings, and one row per listed element (ScheduleSchema.h). It is updated with the
// document, and displayed on sheets.
#pragma once

#include "Annora/ScheduleSchema.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Views/DBView.h"

// The rows, and their size on paper. Sizes that are missing or too small for the text are determined by the text.
class ScheduleData : public AObject {
    A_CLASS(ScheduleData)
public:
    using Row = Arr<AString>;  // one text per column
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
    Arr<SharedConst<Row>> m_rows;  // shared with undo data, because most changes only affect a few rows
};

class DBViewSchedule : public DBView {
    A_CLASS(DBViewSchedule)
public:
    DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema,
                   const ScheduleData& data = ScheduleData());

    const ScheduleSchema& getSchema_() const { return m_schema; }
    void setSchema(const ScheduleSchema& schema);
    const ScheduleData& getScheduleData() const { return m_data; }
    // The elements of the rows, in the same order; empty for given rows.
    const Arr<ElementId>& getListedIds() const { return m_listedIds; }
    AString getTitle() const;  // the view name, unless another title is set
    ElementId getTitleblockInstId_() const { return m_schema.getTitleBlockId_(); }
    // Text types; without one, the text has the default size.
    ElementId getTitleTextTypeId() const { return m_titleTextTypeId; }
    ElementId getHeaderTextTypeId() const { return m_headerTextTypeId; }
    ElementId getBodyTextTypeId() const { return m_bodyTextTypeId; }
    void setTextTypeIds(ElementId title, ElementId header, ElementId body);

    // Updates schedules that list the annotations of a reloaded family.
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
    bool fill();  // false if nothing has changed
    bool updateRow(ElementId id);
    void addElementsInRooms(const kvo::Set<ElementId>& rooms, kvo::Set<ElementId>* ids);

    ScheduleSchema m_schema;
    ScheduleData m_data;
    Arr<ElementId> m_listedIds;
    ElementId m_titleTextTypeId;
    ElementId m_headerTextTypeId;
    ElementId m_bodyTextTypeId;

    // Not stored
    bool m_isFilled = false;  // stored rows may come from an older version
    long m_lastTransaction = 0;
    Arr<Outline> m_placesOfRooms;  // of rooms changed in the last transaction
};
