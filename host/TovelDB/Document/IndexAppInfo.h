// Keeps an index with a document: it is notified of every element that changes, comes or goes, and looks at those when
// it is asked. The class of each index only says what it notes of an element:
//
//     class RoomPlaces : public IndexAppInfo<RoomPlaces, 1010, ElementPlaces> {
//         A_CLASS(RoomPlaces)
//     public:
//         using IndexAppInfo::IndexAppInfo;
//         static Outline lookAt(const Element& element);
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

    // What can be made from the elements is no change of the document.
    static Index& get(const ADocument* doc) {
        return getOrCreate<Info>(const_cast<ADocument*>(doc), infoType)->m_index;
    }

    // AppInfo
    int getInfoType() const override { return infoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_index.onElementChanged(id); }

private:
    Index m_index{Info::lookAt};
};
