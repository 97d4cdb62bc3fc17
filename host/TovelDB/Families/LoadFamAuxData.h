// Options and results of loading a family into a document.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

class FileOpenFamilyData;
class IFamilyLoadOptions;

class LoadFamAuxData {
public:
    LoadFamAuxData() = default;
    LoadFamAuxData(FileOpenFamilyData* fileOpenData, bool requestedTypesOnly, const GUIDvalue& version,
                   bool reloadAnswer)
        : fileOpenData(fileOpenData),
          requestedTypesOnly(requestedTypesOnly),
          version(version),
          reloadAnswer(reloadAnswer) {}

    void addRequestedType(const AString& name) { m_requestedTypes.insert(name); }
    bool isRequested(const AString& name) const { return m_requestedTypes.count(name) != 0; }
    int getNumRquestedTypes() const { return static_cast<int>(m_requestedTypes.size()); }
    void setFamilyLoadOptions(IFamilyLoadOptions* options) { m_options = options; }
    IFamilyLoadOptions* getFamilyLoadOptions() const { return m_options; }

    FileOpenFamilyData* fileOpenData = nullptr;  // the type catalog, if there is one
    bool requestedTypesOnly = false;
    GUIDvalue version;          // of the family being loaded; may be invalid
    bool reloadAnswer = false;  // true: existing nested shared families are kept
    bool instancesExpected = false;
    bool isCopied = false;  // set when the content is in the document
    bool isReset = false;
    bool confirmReload = false;  // the two questions that the user interface may ask
    bool confirmOverwrite = false;
    ElementId existingFamilyInUse;
    ElementId defaultTypeId;  // the type chosen as default

private:
    kvo::Set<AString> m_requestedTypes;
    IFamilyLoadOptions* m_options = nullptr;
};
