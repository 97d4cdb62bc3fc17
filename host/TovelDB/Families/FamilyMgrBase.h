// The loaded families of a document, in the order in which they came, and found by name. A record names the family, or
// the surrogate that stands for it. Each family may keep the GUIDs of the content documents that belong to it.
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
    ElementId getLoadedFamilyId(int index) const;        // of the family itself, also behind a surrogate
    void addLoadedFamily(ElementId familyId);            // once; the owner family of a document is not loaded
    void setLoadedFamilyIds(const Arr<ElementId>& ids);  // forgets what was there

    // Ignores case; among several, an exact match comes first, then the earliest record.
    FamilyBase* getLoadedFamilyBaseByName(ADocument* doc, const AString& name) const;

    // The family's own content document first, then those of its nested families.
    kvo::Map<ElementId, Arr<GUIDvalue>> getLoadedFamilyCorrespondence() const;
    void setLoadedFamilyGUIDs(ElementId familyId, const Arr<GUIDvalue>& guids);

    static bool shouldAddToOwnerFamilyDuringPaste(const Element* element, const ADocument* doc);
    // Members that two families list, or whose record names another family: the record holds, with one
    // warning. Returns whether there were any.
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

    // Families are renamed, also by undo, so the index looks again at those that changed.
    mutable bool m_isIndexed = false;
    mutable ChangedElements m_changed;
    mutable long m_lastLook = -1;                                // the number of touches in the document then
    mutable std::unordered_map<int, int> m_byId;                 // of the family and of its surrogate
    mutable std::vector<std::string> m_names;                    // folded, by position
    mutable std::unordered_multimap<std::string, int> m_byName;  // folded name to position
};

// A name for a new family: the category's with the first number that gives one which no loaded family has. A base name
// takes the place of the category's.
AString comeUpWithAUniqueFamName(const ADocument* doc, ElementId categoryId, const AString* baseName = nullptr);

FamilyMgrBase* getFamilyMgrBaseForWrite(ADocument* doc);
const FamilyMgrBase* getFamilyMgrBase(const ADocument* doc);
