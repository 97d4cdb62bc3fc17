/*
 * Finds where a linked file is now, opens it on first demand and notices when it has been saved
 * since. Setting a path ends in a reload, which drops the opened document and records the size and
 * time of the file; the file itself is opened only when somebody asks for the document. A step
 * registered for loading compares the recorded state of each link with the file and reloads those
 * that differ, except while a linked document is itself being read.
 */
#include "Kernova/Instances/TvlLinkSymbol.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Project/AllProjectPhases.h"

#include <filesystem>

namespace fs = std::filesystem;

A_CLASS_DEF(TvlLinkSymbol, ElementType, A_CREATE)
A_FIELDS(TvlLinkSymbol, 1, A_F(m_path), A_F(m_relativePath), A_F(m_fileState))

TvlLinkSymbol::TvlLinkSymbol() = default;
TvlLinkSymbol::TvlLinkSymbol(ADocument* doc, const AString& path) : ElementType(doc) { setPath(path); }
TvlLinkSymbol::~TvlLinkSymbol() = default;

static fs::path getFolder(const ADocument* doc) { return fs::path(DocumentFile::getPath(doc).c_str()).parent_path(); }

void TvlLinkSymbol::setPath(const AString& path) {
    std::error_code error;
    preTouch();
    m_path = AString(fs::absolute(path.c_str(), error).string().c_str());
    const fs::path folder = getFolder(getDocument());
    // For a document in /a/b and a link to /a/c/x this gives ../c/x. It stays empty without a
    // folder to start from.
    m_relativePath = folder.empty() ? AString() : AString(fs::relative(m_path.c_str(), folder, error).string().c_str());
    setName(AString(fs::path(path.c_str()).stem().string().c_str()));
    reload();
}

AString TvlLinkSymbol::getPath() const {
    std::error_code error;
    const fs::path folder = getFolder(getDocument()), former(m_path.c_str());
    const auto exists = [&error](const fs::path& path) { return fs::exists(path, error); };
    // An empty relative path has to be excluded: joined to the folder, it would name the folder
    // itself, which exists.
    if (const fs::path beside = folder / m_relativePath.c_str();
        !folder.empty() && !m_relativePath.isEmpty() && exists(beside))
        return AString(beside.lexically_normal().string().c_str());
    // This document may not have had a file when the link was created.
    const fs::path neighbour = folder / former.filename();
    // With no file in either place, the original path is returned although nothing is there, so
    // callers must expect that opening it fails.
    return folder.empty() || exists(former) || !exists(neighbour) ? m_path : AString(neighbour.string().c_str());
}

namespace {

// Exists while a linked document is being read, because links within it must not be followed.
class Reading {
public:
    Reading() { ++s_depth; }
    ~Reading() { --s_depth; }
    Reading(const Reading&) = delete;
    static bool isGoingOn() { return s_depth > 0; }

private:
    // A counter rather than a flag, so that nested readings end with the outermost one. Each
    // thread counts for itself.
    static inline thread_local int s_depth = 0;
};

// Size and time; empty if the file doesn't exist.
AString describeFile(const AString& path) {
    std::error_code error;
    const auto size = fs::file_size(path.c_str(), error);
    // The time is queried only if the size could be read, because a successful second call would
    // clear the error of the first.
    const auto time = error ? fs::file_time_type() : fs::last_write_time(path.c_str(), error);
    return error ? AString()
                 : AString((std::to_string(size) + " " + std::to_string(time.time_since_epoch().count())).c_str());
}

}  // namespace

const ADocument* TvlLinkSymbol::getOtherADoc() const {
    if (m_isRead)
        return m_oOther.get();
    // Set before the attempt, so that a file that can't be opened isn't tried again at each call.
    // Null remains the answer until reload() or fieldsReplaced_() resets this.
    m_isRead = true;
    const Reading reading;
    const AString path = getPath(), own = DocumentFile::getPath(getDocument());
    std::error_code error;
    // Compares the files and not the spelling of their paths, so this document is also recognised
    // by another path. If the comparison fails, opening is still tried.
    if (own.isEmpty() || !fs::equivalent(path.c_str(), own.c_str(), error))
        m_oOther = DocumentFile::open(path).document;
    return m_oOther.get();
}

// Undo may have restored another path.
void TvlLinkSymbol::fieldsReplaced_() {
    m_oOther.reset();
    m_isRead = false;
    ElementType::fieldsReplaced_();
}

void TvlLinkSymbol::followSavedFile() {
    const AString state = describeFile(getPath());
    // A missing file leaves the last known state alone, so the link is updated when a file with
    // another size or time appears.
    if (state.isEmpty() || state == m_fileState)
        return;
    preTouch();
    reload();
}

static bool followSavedFiles(ADocument* doc) {
    if (!Reading::isGoingOn())
        for (const ElementId id : doc->getElementTable().getIds(TvlLinkSymbol::s_GetARunTimeClass()))
            doc->getElementAs<TvlLinkSymbol>(id)->followSavedFile();
    return false;  // nothing had to be repaired
}
static const RegisterLoadRepair kFollowSavedFiles(followSavedFiles);

void TvlLinkSymbol::reload() {
    m_oOther.reset();
    m_isRead = false;
    m_fileState = describeFile(getPath());
    // The constructor also gets here, through setPath(), when the element may not have a valid id
    // yet.
    if (getId().isValid())
        markAtomTouched(AtomType::LinkedDocument);
}

// Ids mean nothing in another document, hence the names. The first phase with the same name wins;
// without one, or without a readable file, the result is invalid.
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
