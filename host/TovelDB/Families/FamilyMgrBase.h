// The loaded families of a document, in loading order, with look-up by name. A record refers to the family or to its
// surrogate. It may also list the GUIDs of the content documents that belong to the family.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ChangedElements.h"
#include "TovelDB/Document/DocumentEnumerations.h"

#include <string>
#include <unordered_map>
#include <vector>

class FamilyBase;

struct LoadedFamily {
    A_RECORD(LoadedFamily)
public:
    ElementId m_id;  // of the family or of its surrogate
    Arr<GUIDvalue> m_contentDocs;
};

class FamilyMgrBase : public FilteredAppInfo {
    A_CLASS(FamilyMgrBase)
public:
    explicit FamilyMgrBase(ADocument* doc);
    ~FamilyMgrBase() override;
    int getInfoType() const override { return AppInfoType::FamilyManager; }

    int getNumLoadedFamilies() const { return m_loadedFamilies.size(); }
    ElementId getLoadedFamilyId(int index) const;  // the family's own id, even if the record refers to a surrogate
    void addLoadedFamily(ElementId familyId);      // ignores duplicates and the document's owner family
    void setLoadedFamilyIds(const Arr<ElementId>& ids);  // replaces all records

    // Ignores case. Exact matches come first, then the earliest record.
    FamilyBase* getLoadedFamilyBaseByName(ADocument* doc, const AString& name) const;

    // Starts with the family's own content document, followed by those of its nested families.
    kvo::Map<ElementId, Arr<GUIDvalue>> getLoadedFamilyCorrespondence() const;
    void setLoadedFamilyGUIDs(ElementId familyId, const Arr<GUIDvalue>& guids);

    static bool shouldAddToOwnerFamilyDuringPaste(const Element* element, const ADocument* doc);
    // Repairs members that are listed by two families, or by another family than the one they refer to. The element's
    // own reference takes precedence. Posts one warning and returns whether anything was wrong.
    static bool updateInvalidFamilyContents(ADocument* doc);

    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    void onElementChanged(ElementId id) override {
        m_changed.add(id);
        m_lastLook = -1;
    }

protected:
    FamilyMgrBase();
    void fieldsReplaced_() override { m_isIndexed = false; }

    Arr<LoadedFamily> m_loadedFamilies;

private:
    void updateIndex() const;
    void enterInIndex(int record) const;
    void enterName(int record) const;
    int findRecord(ElementId familyId) const;

    // Families can be renamed, also by undo, so changed ones are indexed again on the next look-up.
    mutable bool m_isIndexed = false;
    mutable ChangedElements m_changed;
    mutable long m_lastLook = -1;                                // number of touches in the document at the last update
    mutable std::unordered_map<int, int> m_byId;                 // id of the family or its surrogate
    mutable std::vector<std::string> m_names;                    // folded, by position
    mutable std::unordered_multimap<std::string, int> m_byName;  // folded name to position
};

// A unique name for a new family: the category's name, or `baseName`, with the first free number.
AString comeUpWithAUniqueFamName(const ADocument* doc, ElementId categoryId, const AString* baseName = nullptr);

FamilyMgrBase* getFamilyMgrBaseForWrite(ADocument* doc);
const FamilyMgrBase* getFamilyMgrBase(const ADocument* doc);
