// A site's own check of registration numbers, in a library by itself.
#include <cstring>

extern "C" unsigned char ChkBRN(const char *number)
{
    return std::strncmp(number, "999", 3) != 0;
}
