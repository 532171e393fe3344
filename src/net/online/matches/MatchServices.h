#pragma once

namespace Net
{

class ServiceLayer;

/// Puts the online service behind listed games, automatch, results and invitations.
void InstallMatchServices(ServiceLayer& services);

}
