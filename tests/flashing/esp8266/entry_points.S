// The functions of the ROM lie at fixed addresses, from 0x40000000.
    .section .entry_points, "ax"
    .org 0x0080
    j rom_software_reboot
    .org 0x2ecc
    j ets_delay_us
    .org 0x3b30
    j uart_tx_one_char
    .org 0x3b8c
    j uart_rx_one_char
    .org 0x3f58
    j SelectSpiFunction
    .org 0x4644
    j spi_flash_attach
    .org 0x4878
    j SPIUnlock
    .org 0x4a00
    j SPIEraseSector
    .org 0x4a4c
    j SPIWrite
    .org 0x4b1c
    j SPIRead
    .org 0x4c2c
    j SPIParamCfg

    // Where QEMU begins.
    .section .reset, "ax"
    .global start
start:
    j 1f
    .align 4
stack:
    .word 0x3ffffff0
loader:
    .word run_loader
1:  l32r a1, stack
    l32r a0, loader
    jx a0

    // int call_host(int function, int a, int b, int c)
    .text
    .global call_host
    .align 4
call_host:
    simcall
    ret
