// What the user or a program has selected: a path of elements, outermost first, and a path of tags within the last one.
// Without tags, the whole element is selected.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class DBView;

class Pick {
    A_RECORD(Pick)
public:
    // The kind of geometry that the tags identify.
    struct Kind {
        enum Enum : int { None = 0, Surface = 1, Linear = 2, Point = 3 };
    };

    Pick() = default;
    explicit Pick(ElementId element) { pushElementId(element); }

    void clear() { *this = Pick(); }
    Pick copy() const { return *this; }
    bool isNull() const { return m_elementIds.empty(); }

    int numElements() const { return m_elementIds.size(); }
    ElementId getElemId(int index = -1) const;  // -1: the last one
    const Arr<ElementId>& getElementIds() const { return m_elementIds; }
    void pushElementId(ElementId id) { m_elementIds.push_back(id); }
    int numTags() const { return m_tags.size(); }
    int getTag(int index = -1) const;  // -1: the last one
    void pushTag(int tag) { m_tags.push_back(tag); }
    int getSubTag() const { return m_subTag; }  // 0 or 1: an end; -1: the whole item

    bool isElement() const { return !isNull() && m_tags.empty(); }  // the whole element
    Kind::Enum getKind() const { return m_kind; }
    bool isSurface() const { return m_kind == Kind::Surface; }
    bool isLinear() const { return m_kind == Kind::Linear; }
    void setSurface(int subTag = -1, const void* = nullptr) { setKind(Kind::Surface, subTag); }
    void setLinear(int subTag = -1, const void* = nullptr) { setKind(Kind::Linear, subTag); }
    void setPoint(int subTag = -1, const void* = nullptr) { setKind(Kind::Point, subTag); }
    bool isInstance() const { return m_isInstance; }  // whether the tags are those of the instance's type
    void setInstance(bool isInstance = true) { m_isInstance = isInstance; }

    ElementId getOwnerDBViewId() const { return m_ownerViewId; }
    DBView* getOwnerDBView(const ADocument* doc) const;
    void setOwnerDBViewId(ElementId id) { m_ownerViewId = id; }

    // For elements in linked documents: the path leads to the link, and the foreign part continues in the linked
    // document.
    bool isForeign() const { return !m_foreign.empty(); }
    const Pick* getForeignPart() const { return m_foreign.empty() ? nullptr : &m_foreign[0]; }
    void setForeignPart(const Pick& part) { m_foreign = Arr<Pick>{part}; }

    bool equalTo(const Pick& other) const;  // compares all members
    friend bool operator==(const Pick& a, const Pick& b) { return a.equalTo(b); }

private:
    void setKind(Kind::Enum kind, int subTag) {
        m_kind = kind;
        m_subTag = subTag;
    }
    Arr<ElementId> m_elementIds;
    Arr<int> m_tags;
    int m_subTag = -1;
    Kind::Enum m_kind = Kind::None;
    bool m_isInstance = false;
    ElementId m_ownerViewId;
    Arr<Pick> m_foreign;  // none or one
};
