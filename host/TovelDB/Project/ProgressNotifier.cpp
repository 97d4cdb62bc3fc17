#include "TovelDB/Project/ProgressNotifier.h"

#include "Ostrel/ResourceId.h"

namespace {
thread_local ProgressNotifier s_silent;
thread_local ProgressNotifier* s_installed = nullptr;
thread_local int s_numScopes = 0;
}  // namespace

void installProgressNotifier(ProgressNotifier* notifier) { s_installed = notifier; }

ProgressNotifierScope::ProgressNotifierScope(const AString& title) : m_notifier(s_installed ? s_installed : &s_silent) {
    ++s_numScopes;
    m_notifier->setTitle(title);
}
ProgressNotifierScope::ProgressNotifierScope(const AString& title, int from, int to) : ProgressNotifierScope(title) {
    m_notifier->setRange(from, to);
    m_notifier->setPosition(from);
}
ProgressNotifierScope::~ProgressNotifierScope() { --s_numScopes; }

Owner<ProgressNotifierScope> newProgressNotifierScope(const AString& title, int from, int to, const AString&, double,
                                                      bool, bool) {
    return Owner<ProgressNotifierScope>(new ProgressNotifierScope(title, from, to));
}

Owner<ProgressNotifierScope> createPasteProgressNotifierScopeContainer() {
    return Owner<ProgressNotifierScope>(
        new ProgressNotifierScope(AString::loadStr(ResourceId("String_Family_PastingProgressIndicatorText", 6132))));
}

bool ProgressNotifierManager::isEmptyPIStack_() { return s_numScopes == 0; }
