// Keeps an index for a document. It is notified of every element that is added, changed or deleted, and updates itself
// on the next query. Each index class only defines what it records for an element:
//
//     class RoomPlaces : public IndexAppInfo<RoomPlaces, 1010, ElementPlaces> {
//         A_CLASS(RoomPlaces)
//     public:
//         using IndexAppInfo::IndexAppInfo;
//         static Outline getEntry(const Element& element);
//     };
//     A_CLASS_DEF(RoomPlaces, AppInfo, A_CREATE)
//     A_FIELDS(RoomPlaces, 1)
//
//     RoomPlaces::get(doc).findNear(doc, place, &ids);
#pragma once

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AppInfo.h"

template <class Info, int infoType, class Index>
class IndexAppInfo : public AppInfo {
public:
    IndexAppInfo() = default;
    explicit IndexAppInfo(ADocument* doc) : AppInfo(doc) {}

    // Takes a const document, because creating an index doesn't change its content.
    static Index& get(const ADocument* doc) {
        return getOrCreate<Info>(const_cast<ADocument*>(doc), infoType)->m_index;
    }

    // AppInfo
    int getInfoType() const override { return infoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_index.onElementChanged(id); }

private:
    Index m_index{Info::getEntry};
};
