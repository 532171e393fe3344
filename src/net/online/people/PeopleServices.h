#pragma once

namespace Net
{

class ServiceLayer;

/// Puts the online service behind accounts, chat, relationships, news and leaderboards. Before the features
/// are made.
void InstallPeopleServices(ServiceLayer& services);

}
