#pragma once

#include "core/serial_ports.h"
#include "flashing/windows/firmware_chooser.h"

// Both run a task that flashes a main board in its bootloader. on_end runs even if the task fails.
void firmware_save_atmel(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice,
                         const std::function<void()> &on_end);
void firmware_save_esp32(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice);
