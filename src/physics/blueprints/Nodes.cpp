#include "physics/blueprints/Nodes.h"

#include "kits/fault/Fault.h"

Dictionary& Phy::GetBlueprintDictionary()
{
    static Dictionary* const names = new Dictionary; // never destroyed: nodes point at its texts
    return *names;
}

Phy::BluePrintNodeSerializer::BluePrintNodeSerializer(uint32_t id) : id(id)
{
    dbTimeStampedTracefAux("PHYSICS -- Created node factory '%s'", dbDecode4Letters(id));
}
