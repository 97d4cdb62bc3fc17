#include "TovelDB/Project/ProgressNotifier.h"

namespace {
ProgressNotifier s_silent;
ProgressNotifier* s_installed = nullptr;
}  // namespace

void installProgressNotifier(ProgressNotifier* notifier) { s_installed = notifier; }

ProgressNotifierScope::ProgressNotifierScope(const AString& title) : m_notifier(s_installed ? s_installed : &s_silent) {
    m_notifier->setTitle(title);
}
