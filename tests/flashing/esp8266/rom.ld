SECTIONS
{
    .entry_points 0x40000000 : { *(.entry_points) }
    .reset 0x50000000 : { *(.reset) }
    .text 0x40008000 : { *(.literal* .text*) }
    .data 0x3fffc000 : { *(.rodata* .data*) }
    .bss : { *(.bss*) }
}
