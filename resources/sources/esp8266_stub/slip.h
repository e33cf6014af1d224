// Packets on the chip's serial line. They are enclosed in 0xC0 bytes, and such bytes inside are escaped.
#pragma once

#include <stdint.h>

// Functions in the chip's ROM.
int uart_rx_one_char(uint8_t *byte); // returns 0 if it has received one
void uart_tx_one_char(uint8_t byte);

enum { SLIP_END = 0xC0, SLIP_ESCAPE = 0xDB, SLIP_ESCAPED_END = 0xDC, SLIP_ESCAPED_ESCAPE = 0xDD };

static uint8_t receive_byte(void) {
    uint8_t byte;
    while (uart_rx_one_char(&byte) != 0) {
    }
    return byte;
}

// Returns the size. Bytes beyond the capacity are dropped.
static uint32_t receive_packet(void *packet, uint32_t capacity) {
    uint8_t *bytes = packet;
    uint32_t size = 0;
    for (;;) {
        uint8_t byte = receive_byte();
        if (byte == SLIP_END) {
            if (size > 0)
                return size;
            continue;
        }
        if (byte == SLIP_ESCAPE)
            byte = receive_byte() == SLIP_ESCAPED_END ? SLIP_END : SLIP_ESCAPE;
        if (size < capacity)
            bytes[size++] = byte;
    }
}

static void send_packet(const void *packet, uint32_t size) {
    const uint8_t *bytes = packet;
    uart_tx_one_char(SLIP_END);
    for (uint32_t i = 0; i < size; ++i) {
        if (bytes[i] == SLIP_END || bytes[i] == SLIP_ESCAPE) {
            uart_tx_one_char(SLIP_ESCAPE);
            uart_tx_one_char(bytes[i] == SLIP_END ? SLIP_ESCAPED_END : SLIP_ESCAPED_ESCAPE);
        } else {
            uart_tx_one_char(bytes[i]);
        }
    }
    uart_tx_one_char(SLIP_END);
}
