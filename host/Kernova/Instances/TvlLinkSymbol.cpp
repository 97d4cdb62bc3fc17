#include "Kernova/Instances/TvlLinkSymbol.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Project/AllProjectPhases.h"

#include <filesystem>

namespace fs = std::filesystem;

A_CLASS_DEF(TvlLinkSymbol, ElementType, A_CREATE)
A_FIELDS(TvlLinkSymbol, 1, A_F(m_path), A_F(m_relativePath))

TvlLinkSymbol::TvlLinkSymbol() = default;
TvlLinkSymbol::TvlLinkSymbol(ADocument* doc, const AString& path) : ElementType(doc) { setPath(path); }
TvlLinkSymbol::~TvlLinkSymbol() = default;

static fs::path getFolder(const ADocument* doc) { return fs::path(DocumentFile::getPath(doc).c_str()).parent_path(); }

void TvlLinkSymbol::setPath(const AString& path) {
    std::error_code error;
    preTouch();
    m_path = AString(fs::absolute(path.c_str(), error).string().c_str());
    const fs::path folder = getFolder(getDocument());
    m_relativePath = folder.empty() ? AString() : AString(fs::relative(m_path.c_str(), folder, error).string().c_str());
    setName(AString(fs::path(path.c_str()).stem().string().c_str()));
    reload();
}

AString TvlLinkSymbol::getPath() const {
    std::error_code error;
    const fs::path folder = getFolder(getDocument()), former(m_path.c_str());
    const auto exists = [&error](const fs::path& path) { return fs::exists(path, error); };
    if (const fs::path beside = folder / m_relativePath.c_str();
        !folder.empty() && !m_relativePath.isEmpty() && exists(beside))
        return AString(beside.lexically_normal().string().c_str());
    // This document may have had no file yet when it was linked.
    const fs::path neighbour = folder / former.filename();
    return folder.empty() || exists(former) || !exists(neighbour) ? m_path : AString(neighbour.string().c_str());
}

const ADocument* TvlLinkSymbol::getOtherADoc() const {
    if (m_isRead)
        return m_oOther.get();
    m_isRead = true;
    const AString path = getPath(), own = DocumentFile::getPath(getDocument());
    std::error_code error;
    if (own.isEmpty() || !fs::equivalent(path.c_str(), own.c_str(), error))
        m_oOther = DocumentFile::open(path).document;
    return m_oOther.get();
}

void TvlLinkSymbol::reload() {
    m_oOther.reset();
    m_isRead = false;
    if (getId().isValid())
        markAtomTouched(AtomType::LinkedDocument);
}

ElementId TvlLinkSymbol::getEquivalentPhaseInOtherDoc(ElementId phaseId) const {
    const auto* phase = getDocument()->getElementAs<ProjectPhase>(phaseId);
    const ADocument* other = phase ? getOtherADoc() : nullptr;
    if (const AllProjectPhases* phases = other ? AllProjectPhases::get(other) : nullptr)
        for (const ElementId id : phases->getPhaseIds())
            if (const auto* found = other->getElementAs<ProjectPhase>(id);
                found && found->getName() == phase->getName())
                return id;
    return ElementId();
}
