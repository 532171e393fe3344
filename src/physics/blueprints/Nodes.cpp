#include "physics/blueprints/Nodes.h"

Dictionary& Phy::GetBlueprintDictionary()
{
    static Dictionary* const names = new Dictionary; // never destroyed: nodes point at its texts
    return *names;
}
