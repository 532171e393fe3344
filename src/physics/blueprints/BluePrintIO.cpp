#include "physics/blueprints/BluePrintIO.h"

#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "physics/blueprints/BluePrint.h"

namespace Phy::BluePrintIO
{
namespace
{
constexpr uint32_t BodiesId = dbChannel("RBAR"), BodyId = dbChannel("RBND"), BodyInfoId = dbChannel("GRBI");
constexpr uint32_t ConstraintsId = dbChannel("CSTA"), ConstraintId = dbChannel("CSTN");
constexpr uint32_t RigsId = dbChannel("RIGA"), RigId = dbChannel("ZRIG"), RigFlagId = dbChannel("RGDT");
constexpr uint32_t SelectionsId = dbChannel("SRBA"), SelectionId = dbChannel("SERB");
constexpr uint32_t LinksId = dbChannel("CSIA"), LinkId = dbChannel("CSIF");
constexpr uint32_t DefaultRigId = dbChannel("BPDT");

std::string ReadText(Chunky& in)
{
    std::string text;
    in.ReadString(text);
    return text;
}

/// Enters a folder, and in it each chunk of one kind, whose name `read` gets. Other chunks are passed over.
template<class Read>
void ReadArray(Chunky& in, uint32_t folderId, Chunky::ChunkType type, uint32_t id, const Read& read)
{
    CheckVersion(in.ReadFolderChunk(folderId, ChunkVersion).GetVersion());
    for (Chunky::ChunkHeader next; in.PeekNextChunk(next);)
    {
        if (next.GetType() == type && next.GetID() == id)
        {
            CheckVersion((type == Chunky::FolderChunk ? in.ReadFolderChunk(id, ChunkVersion)
                                                      : in.ReadDataChunk(id, ChunkVersion))
                             .GetVersion());
            read(next.GetName());
            in.PopChunk();
        }
    }
    in.PopChunk();
}

GenericRBodyInfo LoadBodyInfo(Chunky& in)
{
    constexpr uint32_t manyMeshes = 1000;
    in.ReadDataChunk(BodyInfoId, ChunkVersion);
    GenericRBodyInfo info{ReadText(in).substr(0, GenericRBodyInfo::MaxBoneName), {}};
    const uint32_t count = in.ReadCount(sizeof(uint32_t));
    if (count > manyMeshes)
    {
        dbWarningfAux(WarningChannel, "Rigid body has a huge number of mesh names (%u > %u)", count,
                      manyMeshes);
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        if (info.meshNames.emplace_back(ReadText(in)).empty())
        {
            dbWarningfAux(WarningChannel, "Rigid body has an empty mesh name!");
        }
    }
    in.PopChunk();
    return info;
}

void LoadRBodyArray(Chunky& in, BluePrint& blueprint, BluePrintNodeSerializer& serializer)
{
    ReadArray(in, BodiesId, Chunky::FolderChunk, BodyId, [&](const char* name) {
        if (!*name)
        {
            Fail("Invalid rigid body name");
        }
        std::unique_ptr<RigidBodyNode> node = serializer.LoadRigidBodyNode(in, LoadBodyInfo(in));
        if (!node)
        {
            Fail(Fault::Format("Unable to load rigid body [%s]", name),
                 "BluePrintIO::LoadRBodyArray -- Unable to load rigid body");
        }
        if (!blueprint.AddRigidBody(name, std::move(node)))
        {
            Fail(Fault::Format("Loaded rigid body has duplicate name [%s]", name),
                 "BluePrintIO::LoadRBodyArray -- Loaded rigid body has duplicate name");
        }
    });
    if (blueprint.GetRigidBodies().empty())
    {
        Fail("BluePrint has no rigid bodies after load",
             "BluePrintIO::LoadRBodyArray -- BluePrint has no rigid bodies after load");
    }
}

void LoadConstrArray(Chunky& in, BluePrint& blueprint, BluePrintNodeSerializer& serializer)
{
    ReadArray(in, ConstraintsId, Chunky::FolderChunk, ConstraintId, [&](const char* name) {
        if (!*name)
        {
            Fail("Invalid constraint name");
        }
        std::unique_ptr<ConstraintNode> node = serializer.LoadConstraintNode(in);
        if (!node)
        {
            Fail(Fault::Format("Unable to load constraint [%s]", name),
                 "BluePrintIO::LoadConstrArray -- Unable to load constraint");
        }
        if (!blueprint.AddConstraint(name, std::move(node)))
        {
            Fail(Fault::Format("Loaded constraint has duplicate name [%s]", name),
                 "BluePrintIO::LoadConstrArray -- Loaded constraint has duplicate name");
        }
    });
}

void LoadSelection(Chunky& in, const char* body, const BluePrint& blueprint, Rig& rig)
{
    if (!*body)
    {
        Fail("Invalid selected rigid body name");
    }
    const uint32_t motion = in.ReadU32();
    if (motion > uint32_t(MotionType::Dynamic))
    {
        Fail(Fault::Format("Selected rigid body has an invalid motion type [%s: %u]", body, motion),
             "BluePrintIO::LoadRigArray -- Selected rigid body has an invalid motion type");
    }
    const std::string tag = ReadText(in);
    if (!blueprint.FindRigidBody(body))
    {
        Fail(Fault::Format("Selected rigid body does not exist in BluePrint [%s]", body),
             "BluePrintIO::LoadRigArray -- Selected rigid body does not exist in BluePrint");
    }
    rig.AddSelectedBody(body, MotionType(motion), tag.c_str());
}

void LoadLink(Chunky& in, const BluePrint& blueprint, Rig& rig)
{
    const std::string bodyA = ReadText(in), bodyB = ReadText(in), constraint = ReadText(in);

    // The rig itself would take a name that any other blueprint has used.
    if (!blueprint.FindRigidBody(bodyA.c_str()) || !blueprint.FindConstraint(constraint.c_str()) ||
        !rig.AddConstraintInfo(bodyA.c_str(), bodyB.c_str(), constraint.c_str()))
    {
        Fail(Fault::Format("Unable to add constraint info to BluePrint [%s]", constraint),
             "BluePrintIO::LoadRigArray -- Unable to add constraint info to BluePrint");
    }
}

void LoadRigArray(Chunky& in, BluePrint& blueprint)
{
    if (blueprint.GetRigidBodies().empty())
    {
        Fail("Attempting to load rig array into a BluePrint with no loaded rigid bodies",
             "BluePrintIO::LoadRigArray -- Attempting to load rig array into a BluePrint with no loaded "
             "rigid bodies");
    }
    ReadArray(in, RigsId, Chunky::FolderChunk, RigId, [&](const char* name) {
        if (!*name)
        {
            Fail("Invalid rig name", "BluePrintIO::LoadRigArray -- Invalid rig name");
        }
        Rig rig(GetBlueprintDictionary(), GetBlueprintDictionary());
        ReadArray(in, SelectionsId, Chunky::DataChunk, SelectionId,
                  [&](const char* body) { LoadSelection(in, body, blueprint, rig); });
        ReadArray(in, LinksId, Chunky::DataChunk, LinkId, [&](const char*) { LoadLink(in, blueprint, rig); });
        in.ReadDataChunk(RigFlagId, ChunkVersion);
        rig.flag = in.ReadBool();
        in.PopChunk();
        if (!blueprint.AddRig(name, rig))
        {
            Fail(Fault::Format("Loaded rig has duplicate name [%s]", name),
                 "BluePrintIO::LoadRigArray -- Loaded rig has duplicate name");
        }
    });
    if (blueprint.GetRigs().empty())
    {
        Fail("BluePrint has no rigs after load");
    }
}

void SaveRig(Chunky& out, const Rig& rig)
{
    const Dictionary& names = GetBlueprintDictionary();
    out.WriteFolderChunk(SelectionsId, ChunkVersion);
    for (const Rig::SelRBodyNode& selected : rig.GetSelectedBodies())
    {
        out.WriteDataChunkName(SelectionId, ChunkVersion, names.GetString(selected.body));
        out.WriteU32(uint32_t(selected.motion));
        out.WriteString(names.GetString(selected.collisionTag));
        out.PopChunk();
    }
    out.PopChunk();
    out.WriteFolderChunk(LinksId, ChunkVersion);
    for (const Rig::ConstrInfo& link : rig.GetConstraintInfos())
    {
        out.WriteDataChunk(LinkId, ChunkVersion);
        for (const Dictionary::Key name : {link.bodyA, link.bodyB, link.constraint})
        {
            out.WriteString(names.GetString(name));
        }
        out.PopChunk();
    }
    out.PopChunk();
    out.WriteDataChunk(RigFlagId, ChunkVersion);
    out.WriteBool(rig.flag);
    out.PopChunk();
}

void SaveBody(Chunky& out, const RigidBodyNode& body)
{
    out.WriteDataChunk(BodyInfoId, ChunkVersion);
    out.WriteString(body.info.boneName);
    out.WriteU32(uint32_t(body.info.meshNames.size()));
    for (const std::string& mesh : body.info.meshNames)
    {
        out.WriteString(mesh);
    }
    out.PopChunk();
    body.serializer->SaveNode(out, body);
}

template<class Node, class Write>
void WriteArray(Chunky& out, uint32_t folderId, uint32_t id, const SortedPtrMap<Node>& nodes,
                const Write& write)
{
    out.WriteFolderChunk(folderId, ChunkVersion);
    for (const auto& [key, node] : nodes)
    {
        out.WriteFolderChunkName(id, ChunkVersion, GetBlueprintDictionary().GetString(key));
        write(*node);
        out.PopChunk();
    }
    out.PopChunk();
}
}

void Fail(const std::string& warning, const char* reason)
{
    dbWarningfAux(WarningChannel, "%s", warning);
    throw std::runtime_error(reason ? reason : warning);
}

void CheckVersion(uint32_t version)
{
    if (version != ChunkVersion)
    {
        Fail("Invalid chunky version encountered! Data is out of sync!");
    }
}

void Load(Chunky& in, BluePrint& blueprint, BluePrintNodeSerializer& serializer)
{
    in.SetVersionRule(Chunky::AcceptNewer); // some versions are checked here, the others don't matter
    LoadRBodyArray(in, blueprint, serializer);
    LoadConstrArray(in, blueprint, serializer);
    LoadRigArray(in, blueprint);

    in.ReadDataChunk(DefaultRigId, ChunkVersion);
    const std::string defaultRig = ReadText(in);
    in.PopChunk();
    if (!blueprint.SetDefaultRig(defaultRig.c_str()))
    {
        Fail("Failed to read or set default rig");
    }
}

bool LoadFile(BluePrint& blueprint, const char* path, BluePrintNodeSerializer& serializer)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    if (!stream)
    {
        return false;
    }
    try
    {
        Chunky in(*stream);
        Load(in, blueprint, serializer);
        return true;
    }
    catch (const std::runtime_error& failure)
    {
        dbWarningfAux(WarningChannel, "LOAD ERROR -- Unable to load physics file [%s] -- reason: %s", path,
                      *failure.what() ? failure.what() : "<unknown>");
        return false;
    }
}

void Save(Chunky& out, const BluePrint& blueprint)
{
    WriteArray(out, BodiesId, BodyId, blueprint.GetRigidBodies(),
               [&](const RigidBodyNode& body) { SaveBody(out, body); });
    WriteArray(out, ConstraintsId, ConstraintId, blueprint.GetConstraints(),
               [&](const ConstraintNode& node) { node.serializer->SaveNode(out, node); });
    WriteArray(out, RigsId, RigId, blueprint.GetRigs(), [&](const RigNode& node) { SaveRig(out, node.rig); });
    out.WriteDataChunk(DefaultRigId, ChunkVersion);
    out.WriteString(GetBlueprintDictionary().GetString(blueprint.FindRigKey()));
    out.PopChunk();
}
}
