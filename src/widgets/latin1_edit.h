#pragma once

#include <QLineEdit>

// For text of which a device takes one byte for each character. Nobody can enter others.
QLineEdit *latin1_edit(int max_length);
