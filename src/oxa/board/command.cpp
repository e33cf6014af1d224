#include "oxa/board/command.h"

#include "oxa/board/text.h"

namespace oxa {

CommandObjects::CommandObjects(const Session &session, const Command &command)
    : executable(on_board(session, command.executable)),
      arguments(on_board(session, command.arguments)),
      environment(on_board(session, command.environment)),
      working_directory(on_board(session, command.working_directory)) {}

Command CommandObjects::read() const {
    return {readable_text_of(executable), readable_texts_of(arguments), readable_texts_of(environment),
            readable_text_of(working_directory)};
}

} // namespace oxa
