#pragma once

#include <QStringList>

#include "oxa/board/session.h"

namespace oxa {

struct Command {
    QString executable;
    QStringList arguments = {};
    QStringList environment = {}; // e.g. "LANG=en_US.UTF-8"
    QString working_directory = "/";
};

// A command as string and list objects on the board.
struct CommandObjects {
    Object executable, arguments, environment, working_directory;

    CommandObjects(const Session &session, const Command &command);
    // Takes over the references in the answer of get_process_command() or get_program_command().
    template <class Answer>
    CommandObjects(const Session &session, const Answer &answer)
        : executable(session, answer.executable_string_id),
          arguments(session, answer.arguments_list_id),
          environment(session, answer.environment_list_id),
          working_directory(session, answer.working_directory_string_id) {}

    Command read() const;
};

} // namespace oxa
