#include <stdio.h>

int main(void) {
    puts("on");
    puts("off");
    return 0;
}
