#include "net/core/Machine.h"

#include "kits/fault/Assert.h"

namespace Net
{

namespace
{
int sSelectedMachine = 0;
}

void SelectMachine(int number)
{
    Assert(number >= 0 && number < MaxMachines);
    sSelectedMachine = number;
}

int GetSelectedMachine()
{
    return sSelectedMachine;
}

}
