#pragma once

#include "core/serial_ports.h"
#include "flashing/windows/firmware_chooser.h"

// Flashing of main boards that are in their bootloader, as tasks of the updates window. on_end runs however it ends.
void firmware_save_atmel(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice,
                         const std::function<void()> &on_end);
void firmware_save_esp32(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice);
