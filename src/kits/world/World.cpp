#include "kits/world/World.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Hash.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Appearance.h"
#include "kits/world/BuildingExt.h"
#include "kits/world/CRCBlockManager.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/PathMap.h"
#include "kits/world/ShotActions.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/vesk/Vesk.h"

namespace
{
constexpr float FlatSize = 512; // of a world without terrain

World* current = nullptr;

template<class T>
typename std::vector<T*>::const_iterator LowerBound(const std::vector<T*>& list, uint32_t id)
{
    return std::lower_bound(list.begin(), list.end(), id,
                            [](const T* object, uint32_t value) { return object->GetID() < value; });
}

template<class T> void Insert(std::vector<T*>& list, T* object)
{
    if (list.empty() || list.back()->GetID() < object->GetID())
    {
        list.push_back(object);
    }
    else
    {
        list.insert(LowerBound(list, object->GetID()), object);
    }
}

template<class T> T* Find(const std::vector<T*>& list, uint32_t id)
{
    const auto found = LowerBound(list, id);
    return found != list.end() && (*found)->GetID() == id ? *found : nullptr;
}

template<class T> void Append(std::vector<uint8_t>& bytes, const T& value)
{
    static_assert(std::has_unique_object_representations_v<T> || sizeof(T) % 4 == 0);
    const auto* first = reinterpret_cast<const uint8_t*>(&value);
    bytes.insert(bytes.end(), first, first + sizeof value);
}
}

// Chance --------------------------------------------------------------------------------------------------

void SimRandom::SetSeed(uint32_t seed)
{
    mState = mStrayState = uint64_t(seed) * 2 + 1;
    for (int i = 0; i < 4; ++i)
    {
        Draw(mState);
    }
}

uint32_t SimRandom::Draw(uint64_t& state)
{
    state = state * 6364136223846793005u + 1442695040888963407u;
    const uint32_t mixed = uint32_t(((state >> 18) ^ state) >> 27);
    const uint32_t turn = uint32_t(state >> 59);
    return mixed >> turn | mixed << (-turn & 31);
}

uint32_t SimRandom::Next()
{
    if (!mLocked || mOpen > 0)
    {
        return Draw(mState);
    }
    if (mStrict)
    {
        dbFatalfAux("SIM -- Random number drawn outside a simulation frame");
    }
    dbWarningfAux(dbChannel("SIM"), "Random number drawn outside a simulation frame");
    return Draw(mStrayState);
}

uint32_t SimRandom::Range(uint32_t n)
{
    return uint32_t(uint64_t(Next()) * n >> 32);
}

float SimRandom::Unit()
{
    return float(Next() >> 8) / 16777216.0f;
}

World::RandomScope::RandomScope(World& world) : mRandom(world.mSimManager.mRandom)
{
    ++mRandom.mOpen;
}

World::RandomScope::~RandomScope()
{
    --mRandom.mOpen;
}

// Managers ------------------------------------------------------------------------------------------------

PlayerManager::~PlayerManager()
{
    while (!mPlayers.empty())
    {
        RemovePlayer(mPlayers.back());
    }
}

Player* PlayerManager::GetPlayerAt(uint32_t index) const
{
    return index < mPlayers.size() ? mPlayers[index] : nullptr;
}

Player* PlayerManager::GetPlayerFromID(uint32_t id) const
{
    const auto found =
        std::find_if(mPlayers.begin(), mPlayers.end(), [id](const Player* p) { return p->GetID() == id; });
    return found == mPlayers.end() ? nullptr : *found;
}

void PlayerManager::AddPlayer(Player* player)
{
    if (player && std::find(mPlayers.begin(), mPlayers.end(), player) == mPlayers.end())
    {
        mPlayers.push_back(player);
    }
}

void PlayerManager::RemovePlayer(Player* player)
{
    if (std::erase(mPlayers, player))
    {
        delete player;
    }
}

void EntityManager::RestoreAllEntities(bool)
{
    mWorld.mDead.clear();
    for (Entity* entity : mWorld.mEntities)
    {
        if (!entity->IsAlive())
        {
            entity->mOwner = mWorld.mPlayers.GetPlayerFromID(entity->mSavedOwner);
            mWorld.mDead.push_back(entity->GetID());
        }
        if (entity->GetActor())
        {
            entity->GetActor()->Restore();
        }
    }
    std::stable_sort(mWorld.mDead.begin(), mWorld.mDead.end(), [this](uint32_t a, uint32_t b) {
        return mWorld.FindEntity(a)->mRemoveFrame < mWorld.FindEntity(b)->mRemoveFrame;
    });
}

void EntityManager::FlushQueues()
{
    mWorld.RemoveDead(true);
}

void SquadManager::RestoreSquad(Squad* squad, bool)
{
    // Members belong to the owner of their squad, whatever the file said.
    if (squad && squad->GetOwner())
    {
        squad->GetOwner()->AddSquad(squad);
    }
}

void SquadManager::RestoreNewSquads(bool savedGame)
{
    const std::vector<Squad*> squads = mWorld.mSquads;
    for (Squad* squad : squads)
    {
        RestoreSquad(squad, savedGame);
    }
}

void SquadManager::DeleteEmptySquads()
{
    mWorld.RemoveEmptySquads();
}

SimManager::SimManager(World& world) : mWorld(world), mVesk(std::make_unique<Vesk>(world)) {}

SimManager::~SimManager() = default;

void SimManager::SetVictoryRule(std::function<void(World&)> rule)
{
    mVictoryRule = std::move(rule);
}

void SimManager::SetGameOver()
{
    if (mGameOver)
    {
        return;
    }
    mGameOver = true;
    mWorld.mHalted = true;
    const PlayerManager& players = mWorld.GetPlayerManager();
    std::vector<int> winners; // teams
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        if (players.GetPlayerAt(i)->GetResult() == int(PlayerResult::Won))
        {
            winners.push_back(players.GetPlayerAt(i)->GetTeam());
        }
    }
    if (winners.empty())
    {
        return; // the match was broken off
    }
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        Player* player = players.GetPlayerAt(i);
        const bool won = std::find(winners.begin(), winners.end(), player->GetTeam()) != winners.end();
        if (player->GetResult() == int(PlayerResult::Playing))
        {
            player->SetResult(won ? PlayerResult::Won : PlayerResult::Killed);
        }
    }
}

// World ---------------------------------------------------------------------------------------------------

World::World(SimEngineInterface* engine)
    : mEngine(engine), mPaths(std::make_unique<PathMap>()), mGrid(std::make_unique<UnitGrid>()),
      mShotActions(std::make_unique<ShotActions>(*this)), mEntityManager(*this), mSquadManager(*this),
      mCommands(*this), mSimManager(*this)
{
    current = this;
    mPaths->Build(nullptr, FlatSize, FlatSize);
    mGrid->SetSize(FlatSize, FlatSize);
    RegisterStandardCommands(mCommands);
}

World::~World()
{
    for (Entity* entity : mEntities)
    {
        entity->mWorld = nullptr;
    }
    for (Squad* squad : mSquads)
    {
        squad->mWorld = nullptr;
    }
}

void World::Destroy()
{
    AssertMainThread();
    Assert(!mInFrame);
    // Waiting events look at visuals and sounds that go next.
    mSimManager.mVesk->GetEventSystem()->Clear();
    SquadFactory* squads = mEngine ? mEngine->GetSquadFactory() : nullptr;
    EntityFactory* entities = mEngine ? mEngine->GetEntityFactory() : nullptr;
    while (squads && !mSquads.empty())
    {
        squads->Destroy(mSquads.back());
    }
    while (entities && !mEntities.empty())
    {
        entities->Destroy(mEntities.back());
    }
    while (mPlayers.GetPlayerCount())
    {
        mPlayers.RemovePlayer(mPlayers.GetPlayerAt(mPlayers.GetPlayerCount() - 1));
    }
    if (current == this)
    {
        current = nullptr;
    }
    const std::function<void()> onDestroyed = std::move(mOnDestroyed);
    delete this;
    if (onDestroyed)
    {
        onDestroyed();
    }
}

World* World::Current()
{
    return current;
}

void World::SetCurrent(World* world)
{
    current = world;
}

void World::SetOnDestroyed(std::function<void()> callback)
{
    mOnDestroyed = std::move(callback);
}

void World::SetTerrain(SimTerrain* terrain)
{
    mTerrain = terrain;
    mCollision = std::make_unique<CollisionSystem>(terrain);
    // the ground may go on beyond the playable part, which no unit reaches
    const float sizeX = terrain ? float(terrain->GetMapSizeX()) : FlatSize;
    const float sizeZ = terrain ? float(terrain->GetMapSizeZ()) : FlatSize;
    mPaths->Build(terrain, sizeX, sizeZ);
    mGrid->SetSize(sizeX, sizeZ);
    for (const Entity* entity : mEntities)
    {
        if (entity->mBlocks)
        {
            mPaths->Block(Flat::Of(entity->GetPosition()), entity->GetRadius(), 1);
        }
    }
}

void World::SetDeveloperChecks(bool on)
{
    mSimManager.mRandom.mStrict = on;
}

void World::SimulatePre()
{
    mGrid->Rebuild(mEntities);
}

void World::SimulatePost()
{
    mSimManager.mVesk->GetEventSystem()->Clear();
}

void World::PrepareCounterattack()
{
    mHalted = false;
    mSimManager.mGameOver = false;
    mSimManager.mVesk->PrepareCounterattack();
    for (uint32_t i = 0; i < mPlayers.GetPlayerCount(); ++i)
    {
        mPlayers.GetPlayerAt(i)->mDead = false;
        mPlayers.GetPlayerAt(i)->SetResult(PlayerResult::Playing);
    }
}

bool World::SupersedesCommand(const WorldCommand& queued, const WorldCommand& next) const
{
    const WorldCommandManager::Supersede& test = mCommands.mTypes[next.GetType()].supersede;
    return test && test(queued, next);
}

void World::ExecuteCommand(const WorldCommand& command)
{
    AssertMainThread();
    const WorldCommandManager::Handler& handler = mCommands.mTypes[command.GetType()].handler;
    if (!handler || mHalted)
    {
        return;
    }
    const RandomScope random(*this);
    handler(*this, command);
}

void World::SimulateFrame()
{
    AssertMainThread();
    Assert(!mInFrame);
    mShotActions->StartAll(); // of the frame before
    ++mFrame;
    if (mHalted)
    {
        return ShowEntities(); // runners come to a stand
    }
    const RandomScope random(*this);
    mSimManager.mVesk->Update();
    mGrid->Rebuild(mEntities);

    // What is made during the frame has a higher id and begins with the next.
    mInFrame = true;
    const size_t squadCount = mSquads.size(), entityCount = mEntities.size();
    // Who comes later knows where the others are already: so each frame begins at the other end.
    const auto inTurn = [this](size_t i, size_t count) { return mFrame % 2 ? count - 1 - i : i; };
    for (size_t j = 0; j < squadCount; ++j)
    {
        const size_t i = inTurn(j, squadCount);
        if (SquadController* controller = mSquads[i]->GetController())
        {
            controller->Update(*this);
        }
    }
    for (size_t j = 0; j < entityCount; ++j)
    {
        const size_t i = inTurn(j, entityCount);
        EntityController* controller = mEntities[i]->GetController();
        if (controller && mEntities[i]->IsAlive())
        {
            controller->Update(*this);
        }
    }
    for (size_t i = 0; i < entityCount; ++i)
    {
        const Entity& entity = *mEntities[i];
        if (!entity.CanFight() || !entity.IsAlive() || !entity.GetController())
        {
            continue;
        }
        if (CombatExt* combat = entity.GetController()->Get<CombatExt>())
        {
            combat->UpdateFight(*this, *mEntities[i]);
        }
    }
    mInFrame = false;

    ApplyHits();
    RemoveDead(false);
    RemoveEmptySquads();
    for (uint32_t i = 0; i < mPlayers.GetPlayerCount(); ++i)
    {
        mPlayers.GetPlayerAt(i)->Update(*this);
    }
    if (mSimManager.mVictoryRule)
    {
        mSimManager.mVictoryRule(*this);
    }
    ShowEntities();
}

void World::ShowEntities()
{
    for (const Entity* entity : mEntities)
    {
        if (Appearance* appearance = entity->GetAppearance())
        {
            appearance->Update(*this);
        }
    }
}

void World::ApplyHits()
{
    for (const Hit& hit : mHits)
    {
        if (Entity* victim = FindEntity(hit.victim))
        {
            victim->TakeDamage(hit.amount, FindEntity(hit.by));
        }
    }
    mHits.clear();
}

// The grid may be a frame old, so helpers are looked up by id.
void World::CallForHelp(const Entity& member, const Entity& enemy)
{
    constexpr float earshot = 40;
    const Flat::Vec place = Flat::Of(member.GetPosition());
    mGrid->ForEachNear(place, earshot, [&](const UnitGrid::Unit& unit) {
        const bool isHelper = unit.owner && unit.owner == member.GetOwner() && unit.fights && unit.moves;
        const Entity* helper =
            isHelper && Flat::Distance(place, unit.place) <= earshot ? FindEntity(unit.id) : nullptr;
        if (OrderQueue* orders = helper && helper->IsAlive() ? FindOrders(*helper) : nullptr)
        {
            orders->OnAttacked(*helper, enemy);
        }
    });
}

void World::RemoveDead(bool all)
{
    EntityFactory* factory = mEngine ? mEngine->GetEntityFactory() : nullptr;
    if (!factory)
    {
        return;
    }
    std::vector<Entity*> gone;
    for (const uint32_t id : mDead)
    {
        Entity* entity = FindEntity(id);
        if (entity && (all || entity->mRemoveFrame <= mFrame))
        {
            gone.push_back(entity);
        }
    }
    for (Entity* entity : gone)
    {
        factory->Destroy(entity);
    }
}

void World::RemoveEmptySquads()
{
    SquadFactory* factory = mEngine ? mEngine->GetSquadFactory() : nullptr;
    for (size_t i = mSquads.size(); factory && i-- > 0;)
    {
        if (mSquads[i]->Empty() && mSquads[i]->mHadMembers)
        {
            factory->Destroy(mSquads[i]);
        }
    }
}

void World::Enter(Entity* entity)
{
    Insert(mEntities, entity);
}

void World::Leave(Entity* entity)
{
    SetBlocking(*entity, false);
    std::erase(mEntities, entity);
    std::erase(mDead, entity->GetID());
}

void World::Enter(Squad* squad)
{
    Insert(mSquads, squad);
}

void World::Leave(Squad* squad)
{
    std::erase(mSquads, squad);
}

void World::OnDeath(Entity& entity)
{
    const HealthBag* health = entity.GetBlueprint() ? entity.GetBlueprint()->FindBag<HealthBag>() : nullptr;
    const float seconds = health ? health->corpseSeconds : HealthBag().corpseSeconds;
    entity.mRemoveFrame = mFrame + uint32_t(std::clamp(seconds * float(FramesPerSecond), 1.0f, 1e6f));
    mDead.push_back(entity.GetID());
    SetBlocking(entity, false);
}

/// Things that can't move close the way while they stand.
void World::SetBlocking(Entity& entity, bool on)
{
    if (entity.mBlocks == on || (on && (entity.mCanMove || entity.mDead)))
    {
        return;
    }
    entity.mBlocks = on;
    mPaths->Block(Flat::Of(entity.GetPosition()), entity.GetRadius(), on ? 1 : -1);
}

Entity* World::FindEntity(uint32_t id) const
{
    return Find(mEntities, id);
}

Squad* World::FindSquad(uint32_t id) const
{
    return Find(mSquads, id);
}

float World::GetTerrainHeight(float x, float z) const
{
    return mTerrain ? mTerrain->GetHeight(x, z) : 0;
}

bool World::MayAttack(const Player* player, const Entity& target) const
{
    return target.GetOwner() ? AreEnemies(player, target.GetOwner()) : player && FindPanels(target);
}

bool World::AreEnemies(const Player* a, const Player* b) const
{
    return a && b && a->GetTeam() != b->GetTeam();
}

Math::Matrix43f World::MakeTransform(Math::Vector2f place, Math::Vector2f direction, bool swims) const
{
    const float height = !mTerrain ? 0
                         : swims   ? mTerrain->GetSurfaceHeight(place.x, place.y)
                                   : mTerrain->GetHeight(place.x, place.y);
    return {{{direction.y, 0, -direction.x},
             {0, 1, 0},
             {direction.x, 0, direction.y},
             {place.x, height, place.y}}};
}

Entity* World::SpawnEntity(PropertyBagGroup* group, Player* owner, Math::Vector2f place,
                           Math::Vector2f direction)
{
    EntityFactory* factory = mEngine ? mEngine->GetEntityFactory() : nullptr;
    if (!factory || !group || group->GetKind() != EntityGroupKind || !group->IsUsable())
    {
        return nullptr;
    }
    const MoveBag* move = group->FindBag<MoveBag>();
    const bool swims = move && move->canSwim;
    if (move)
    {
        place = mPaths->FindOpen(place, swims);
    }
    Entity* entity = factory->Create(group, MakeTransform(place, direction, swims), 0);
    if (entity && owner)
    {
        owner->AddEntity(entity);
    }
    return entity;
}

Squad* World::SpawnSquad(PropertyBagGroup* group, Player* owner, Math::Vector2f place,
                         Math::Vector2f direction)
{
    SquadFactory* factory = mEngine ? mEngine->GetSquadFactory() : nullptr;
    if (!factory || !group || group->GetKind() != SquadGroupKind || !group->IsUsable())
    {
        return nullptr;
    }
    Squad* squad = factory->Create(group);
    if (!squad)
    {
        return nullptr;
    }
    const SquadBag& bag = group->QueryBag<SquadBag>();
    // Not by the squad's number: the first squads would stand alike in each match, and one of them be ahead.
    const RandomScope random(*this);
    const uint32_t kind = mSimManager.mRandom.Range(SlotKinds);
    size_t index = 0, total = 0;
    for (const auto& member : bag.members)
    {
        total += size_t(member.second);
    }
    for (const auto& [name, count] : bag.members)
    {
        PropertyBagGroup* blueprint = PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
        for (int i = 0; i < count; ++i, ++index)
        {
            const MoveBag* move = blueprint ? blueprint->FindBag<MoveBag>() : nullptr;
            const Flat::Vec slot =
                FindSlot(*mPaths, kind, index, total, bag.spacing, place, direction, move && move->canSwim);
            squad->AddEntity(SpawnEntity(blueprint, owner, Flat::Add(place, slot), direction));
        }
    }
    if (squad->Empty())
    {
        dbWarningfAux(dbChannel("WdSt"), "Squad '%s' has no member that can be made", group->GetName());
        factory->Destroy(squad);
        return nullptr;
    }
    if (owner)
    {
        owner->AddSquad(squad);
    }
    return squad;
}

// Saved state ---------------------------------------------------------------------------------------------

void World::Save(Chunky& chunky, bool savedGame)
{
    chunky.WriteDataChunk(DataChunkId, 1);
    chunky.WriteBool(savedGame);
    if (savedGame)
    {
        EntityFactory* entities = mEngine ? mEngine->GetEntityFactory() : nullptr;
        SquadFactory* squads = mEngine ? mEngine->GetSquadFactory() : nullptr;
        chunky.WriteU32(mFrame);
        chunky.WriteBool(mHalted);
        chunky.WriteBool(mSimManager.mGameOver);
        chunky.WriteU64(mSimManager.mRandom.mState);
        chunky.WriteU32(entities ? entities->GetNextID() : 0);
        chunky.WriteU32(squads ? squads->GetNextID() : 0);
        mPaths->Save(chunky);
    }
    chunky.PopChunk();
}

void World::Load(Chunky& chunky)
{
    chunky.ReadDataChunk(DataChunkId, 1);
    if (chunky.ReadBool())
    {
        mFrame = chunky.ReadU32();
        mHalted = chunky.ReadBool();
        mSimManager.mGameOver = chunky.ReadBool();
        mSimManager.mRandom.mState = chunky.ReadU64();
        const uint32_t nextEntity = chunky.ReadU32();
        const uint32_t nextSquad = chunky.ReadU32();
        mPaths->Load(chunky);
        if (mEngine && mEngine->GetEntityFactory())
        {
            mEngine->GetEntityFactory()->SetNextID(nextEntity);
        }
        if (mEngine && mEngine->GetSquadFactory())
        {
            mEngine->GetSquadFactory()->SetNextID(nextSquad);
        }
    }
    chunky.PopChunk();
}

void World::SetStatsWriter(StatsWriter writer)
{
    mStatsWriter = std::move(writer);
}

bool World::WriteStats(void* stats, uint32_t lo, uint32_t hi, uint32_t one, int32_t category)
{
    return mStatsWriter && mStatsWriter(stats, lo, hi, one, category);
}

// Heights are left out: they follow the ground, and no decision looks at them.
uint32_t World::ComputeChecksum(ChecksumDetails* details) const
{
    std::vector<uint8_t>& bytes = mChecksumBytes;
    bytes.clear();
    Append(bytes, mFrame);
    Append(bytes, uint32_t(mHalted));
    Append(bytes, mSimManager.mRandom.mState);
    if (details)
    {
        details->lines.push_back(
            Fault::Format("frame %u halted %d random %016I64x", mFrame, mHalted, mSimManager.mRandom.mState));
    }

    for (uint32_t i = 0; i < mPlayers.GetPlayerCount(); ++i)
    {
        const Player& player = *mPlayers.GetPlayerAt(i);
        Append(bytes, player.GetID());
        Append(bytes, uint32_t(player.IsPlayerDead()));
        Append(bytes, int32_t(player.GetTeam()));
        for (const float resource : player.mResources)
        {
            Append(bytes, resource);
        }
        if (details)
        {
            details->lines.push_back(Fault::Format("player %u dead %d team %d resource %a", player.GetID(),
                                                   player.IsPlayerDead(), player.GetTeam(),
                                                   player.GetResource(0)));
        }
    }
    for (const Entity* entity : mEntities)
    {
        const Math::Matrix43f& at = entity->GetTransform();
        const ChecksumDetails::EntityState state{entity->GetID(),
                                                 entity->GetBlueprint() ? entity->GetBlueprint()->GetNameCRC()
                                                                        : 0,
                                                 entity->GetOwner() ? entity->GetOwner()->GetID() : 0,
                                                 at.row[3].x,
                                                 at.row[3].y,
                                                 at.row[3].z,
                                                 at.row[2].x,
                                                 at.row[2].z,
                                                 entity->GetHealth()};
        Append(bytes, state);
        if (!entity->GetSquad() && entity->GetController())
        {
            entity->GetController()->GetOrders().AddToChecksum(bytes);
        }
        if (details)
        {
            details->entities.emplace_back(entity->GetBlueprintName(), state);
        }
    }
    for (const Squad* squad : mSquads)
    {
        if (squad->Empty())
        {
            continue; // gone by the end of the frame
        }
        Append(bytes, squad->GetID());
        for (const Entity* entity : squad->GetEntities())
        {
            Append(bytes, entity->GetID());
        }
        if (squad->GetController())
        {
            squad->GetController()->GetOrders().AddToChecksum(bytes);
        }
        if (details)
        {
            details->lines.push_back(Fault::Format("squad %u %s members %u", squad->GetID(),
                                                   squad->GetBlueprintName(),
                                                   uint32_t(squad->GetEntities().size())));
        }
    }
    return Crc32Update(0, bytes.data(), bytes.size());
}

// Ground --------------------------------------------------------------------------------------------------

float CollisionSystem::QueryTerrainHeight(float x, float z, int mode, int* kind) const
{
    int found = 0;
    float height = -FLT_MAX;
    if (mode & 3)
    {
        height = mTerrain ? mTerrain->GetHeight(x, z) : 0;
        found = 1;
    }
    if ((mode & 4) && mTerrain)
    {
        const float ground = found ? height : mTerrain->GetHeight(x, z);
        const float water = mTerrain->GetWaterHeight(x, z);
        if (water > ground)
        {
            height = water;
            found = 4;
        }
    }
    if (kind)
    {
        *kind = found;
    }
    return height;
}

float CollisionSystem::QueryTerrainHeightNormal(float x, float z, int mode, Math::Vector3f& normal) const
{
    int kind = 0;
    const float height = QueryTerrainHeight(x, z, mode, &kind);
    normal = {0, 1, 0};
    if (kind == 1 && mTerrain)
    {
        mTerrain->GetHeightNormal(x, z, normal);
    }
    return height;
}

void CollisionSystem::QueryTerrainNormal(float x, float z, int mode, Math::Vector3f& normal) const
{
    QueryTerrainHeightNormal(x, z, mode, normal);
}

bool CollisionSystem::QueryTerrainSegment(const Math::Vector3f& start, const Math::Vector3f& vector, int mode,
                                          Segment& out) const
{
    const float lengthSq = vector.x * vector.x + vector.y * vector.y + vector.z * vector.z;
    if (!(lengthSq > 0) || !std::isfinite(lengthSq) || !(mode & 7))
    {
        return false;
    }
    const float length = std::sqrt(lengthSq);
    Math::Vector3f hit{}, normal{0, 1, 0};
    uint32_t type = 1;
    if (mTerrain)
    {
        const Math::Vector3f direction{vector.x / length, vector.y / length, vector.z / length};
        if (!mTerrain->TraceRay(start, direction, hit, normal, type, (mode & 4) != 0, lengthSq))
        {
            return false;
        }
        if (type == 0 || (type == 1 && !(mode & 3)))
        {
            return false;
        }
    }
    else
    {
        if (!(mode & 3) || start.y < 0 || start.y + vector.y > 0 || vector.y == 0)
        {
            return false;
        }
        const float share = start.y / -vector.y;
        hit = {start.x + vector.x * share, 0, start.z + vector.z * share};
    }
    const Math::Vector3f way{hit.x - start.x, hit.y - start.y, hit.z - start.z};
    const float distance = std::sqrt(way.x * way.x + way.y * way.y + way.z * way.z);
    if (distance > length)
    {
        return false;
    }
    out.point = hit;
    out.normal = normal;
    out.distance[0] = distance;
    out.distance[1] = distance / length;
    out.flags = type == 2 ? 4 : 1;
    return true;
}
