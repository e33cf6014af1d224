/* Where things are in an ESP8266. */

uart_tx_one_char = 0x40003b30;
uart_rx_one_char = 0x40003b8c;
SelectSpiFunction = 0x40003f58;
spi_flash_attach = 0x40004644;
SPIUnlock = 0x40004878;
SPIEraseSector = 0x40004a00;
SPIWrite = 0x40004a4c;
SPIRead = 0x40004b1c;
SPIParamCfg = 0x40004c2c;
ets_delay_us = 0x40002ecc;
rom_software_reboot = 0x40000080;

SECTIONS
{
    /* The loader puts one parameter in front of the code. Only whole words can be read here. */
    .text 0x40100004 : { *(.literal* .text*) }
    .data 0x3ffe8000 : { *(.rodata* .data*) }
    .bss : { *(.bss*) }
}
