#pragma once

#include <QLineEdit>

// Makes a field for text that a device stores with one byte per character. Other characters can't be entered.
QLineEdit *latin1_edit(int max_length);
