#include "oxa/status/extension.h"

namespace oxa {

OXATabExtension::OXATabExtension(const BoardContext &board) : OXATab(board) {}

void OXATabExtension::extension_query_finished(const Configs &) {}

void OXATabExtension::show_extension(int) {}

void OXATabExtension::tab_on_focus() {}

void OXATabExtension::tab_off_focus() {}

} // namespace oxa
