#include "renderanim/model/ModelReader.h"

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "renderanim/Material.h"
#include "renderanim/MaterialChunk.h"
#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/mesh/MeshLoaders.h"
#include "renderanim/model/ModelChunks.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/texture/TextureSet.h"

namespace ra
{
namespace
{
// Sizes of the buffers that names are cut to.
constexpr size_t MarkerNameSize = 128, GroupMemberSize = 260, StringSize = 80;

constexpr size_t SmallestMarker = 2 * ModelChunks::SmallestText + sizeof(Math::Matrix43f) + 4; // bytes

/// The MODL folder of one file.
class ModelReader
{
public:
    ModelReader(ByteStream& file, RenderModel& model, ModelFileKind kind)
        : mChunky(file), mModel(model), mKind(kind)
    {}

    void ReadFile()
    {
        const Chunky::ChunkHeader folder = mChunky.ReadFolderChunk(ModelChunks::Model, 1);
        if (mKind == MainFile)
        {
            mModel.SetName(folder.GetName());
        }
        if (mChunky.ScanNextChunk(Chunky::DataChunk, ModelChunks::Info))
        {
            ReadFixedLayout();
        }
        else
        {
            LoadChunks();
        }
        mChunky.PopChunk();
    }

private:
    /// An INFO chunk says which sections follow, in one order.
    void ReadFixedLayout()
    {
        namespace Id = ModelChunks;
        mChunky.ReadDataChunk(Id::Info, 1);
        const bool hasRenderData = mChunky.ReadBool(), hasExtras = mChunky.ReadBool();
        const uint32_t textureSets = mChunky.ReadU32(), materials = mChunky.ReadU32();
        const bool hasMesh = mChunky.ReadBool();
        const uint32_t cameras = mChunky.ReadU32(), lights = mChunky.ReadU32();
        const bool hasSkeleton = mChunky.ReadBool();
        const uint32_t anims = mChunky.ReadU32(), markerGroups = mChunky.ReadU32();
        mChunky.PopChunk();

        if (hasRenderData)
        {
            Expect(Id::TextureSet, textureSets);
            Expect(Id::Material, materials);
            Expect(Id::Mesh, hasMesh);
            Expect(Id::Markers);
            Expect(Id::Camera, cameras);
            Expect(Id::Light, lights);
            Expect(Id::Skeleton, hasSkeleton);
        }
        Expect(Id::Anim, anims);
        if (hasExtras)
        {
            Expect(Id::AutoLod, mChunky.ScanNextChunk(Chunky::FolderChunk, Id::AutoLod));
            for (const uint32_t id : {Id::MotionTree, Id::AnimEvents, Id::Data, Id::Behaviours, Id::Actions,
                                      Id::MeshSelectors, Id::LodSelectors})
            {
                Expect(id);
            }
            Expect(Id::MarkerGroup, markerGroups);
            Expect(Id::Strings);
            Expect(Id::Attributes);
        }
    }

    void Expect(uint32_t id, uint32_t count = 1)
    {
        for (uint32_t i = 0; i < count; ++i)
        {
            Chunky::ChunkHeader next;
            if (!mChunky.PeekNextChunk(next) || next.GetID() != id)
            {
                throw std::runtime_error(Fault::Format("A chunk %s is missing.", dbDecode4Letters(id)));
            }
            ReadSection(next);
        }
    }

    /// Sections in any order.
    void LoadChunks()
    {
        for (Chunky::ChunkHeader next; mChunky.PeekNextChunk(next);)
        {
            ReadSection(next);
        }
    }

    /// Reads the next chunk, or passes over it.
    void ReadSection(const Chunky::ChunkHeader& header)
    {
        // clang-format off
        switch (header.GetID())
        {
        case ModelChunks::TextureSet: ReadModelTextureSet(header.GetName()); break;
        case ModelChunks::Material: ReadModelMaterial(header.GetName()); break;
        case ModelChunks::Mesh: ReadRootMesh(); break;
        case ModelChunks::Markers: ReadMarkers(); break;
        case ModelChunks::Marker: ReadSingleMarker(); break;
        case ModelChunks::MarkerGroup: ReadMarkerGroup(); break;
        case ModelChunks::Camera: ReadCamera(); break;
        case ModelChunks::Light: ReadLight(); break;
        case ModelChunks::Skeleton: mModel.SetSkeleton(ReadSkeleton(mChunky)); break;
        case ModelChunks::Anim: ReadModelAnim(); break;
        case ModelChunks::AutoLod: ReadAutoLod(); break;
        case ModelChunks::MotionTree: mModel.GetMotionTree().Read(mChunky, mModel.GetBag()); break;
        case ModelChunks::AnimEvents: ReadAnimEvents(mChunky, mModel.GetAnimEvents()); break;
        case ModelChunks::Data: mModel.GetData().Load(mChunky); break;
        case ModelChunks::Behaviours: mModel.GetBehaviours().Load(mChunky); break;
        case ModelChunks::Actions: mModel.GetActions().Load(mChunky); break;
        case ModelChunks::MeshSelectors: ReadMeshSelectors(mChunky, mModel.GetMeshSelectors()); break;
        case ModelChunks::LodSelectors: ReadLODSelectors(mChunky, mModel.GetLODSelectors()); break;
        case ModelChunks::Strings: ReadModelStrings(); break;
        case ModelChunks::Attributes: CustomAttributes::ReadChunk(mChunky, mModel.GetCustomAttributes()); break;
        default: mChunky.SkipNextChunk();
        }
        // clang-format on
    }

    /// Of a value that is nothing but floats.
    template<class T> T ReadFinite(const char* owner)
    {
        T value;
        mChunky.ReadGenericStruct(&value, sizeof value);
        if (!IsValidFloatArray(reinterpret_cast<const float*>(&value), sizeof value / 4, FloatCheckFinite))
        {
            throw std::runtime_error(Fault::Format("[%s] holds a number that is not finite.", owner));
        }
        return value;
    }

    void ReadModelTextureSet(const char* name)
    {
        Inv::ResourceRef textureSet = Inv::Warehouse::FindNamedResource(name, TextureSetTypeInfo());
        if (textureSet)
        {
            mChunky.SkipNextChunk();
        }
        else
        {
            textureSet = ReadTextureSet(mChunky);
        }
        if (textureSet)
        {
            mModel.GetBag().AddTextureSet(textureSet);
        }
    }

    void ReadModelMaterial(const char* name)
    {
        if (mModel.GetBag().materials.Find(name))
        {
            mChunky.SkipNextChunk();
            return;
        }
        mModel.GetBag().materials.Add(ReadMaterial(mChunky, mModel.GetBag()));
    }

    void ReadRootMesh()
    {
        std::unique_ptr<Mesh> mesh = MeshLoaders::Load(mChunky, mModel.GetBag());
        const bool isGroup = dynamic_cast<MeshGroup*>(mesh.get());
        mModel.SetRootMesh(
            std::unique_ptr<MeshGroup>(isGroup ? static_cast<MeshGroup*>(mesh.release()) : nullptr));
    }

    void ReadAutoLod()
    {
        if (mModel.GetRootMesh())
        {
            AutoLODMeshLoad(mChunky, mModel.GetRootMesh(), mModel.GetBag(), mModel.GetAutoLod());
        }
        else
        {
            mChunky.SkipNextChunk();
        }
    }

    void ReadModelAnim()
    {
        ObjectBag& bag = mModel.GetBag();
        std::unique_ptr<Anim> anim = AnimLoaders::Load(mChunky, bag);
        if (!anim)
        {
            return;
        }
        anim->fileKind = mKind;
        // The old one lives on, since a motion tree that was read before may point to it.
        if (const Anim* old = anim->GetName() ? bag.anims.Find(anim->GetName()) : nullptr)
        {
            bag.TakeAnim(old);
        }
        bag.anims.Add(std::move(anim));
    }

    void ReadMarkerPlace(Marker& marker)
    {
        marker.parent = ModelChunks::ReadDictionaryKey<MarkerNameSize>(mChunky);
        if (!*ModelChunks::TextOf(marker.parent))
        {
            marker.parent = Dictionary::Key::INVALID;
        }
        marker.transform = ReadFinite<Math::Matrix43f>(ModelChunks::TextOf(marker.name));
    }

    void ReadMarkers()
    {
        mChunky.ReadDataChunk(ModelChunks::Markers, 1);
        mModel.ResizeMarkers(mChunky.ReadCount(SmallestMarker));
        for (size_t i = 0; i < mModel.GetMarkerCount(); ++i)
        {
            Marker marker{ModelChunks::ReadDictionaryKey<MarkerNameSize>(mChunky)};
            ReadMarkerPlace(marker);
            CustomAttributes::Read(mChunky, marker.attributes);
            mModel.SetMarker(i, marker);
        }
        mChunky.PopChunk();
    }

    void ReadSingleMarker()
    {
        const Chunky::ChunkHeader folder = mChunky.ReadFolderChunk(ModelChunks::Marker, 3);
        Marker marker{KeyOf(folder.GetName())};
        mChunky.ReadDataChunk(DataChunkId, 1);
        ReadMarkerPlace(marker);
        if (folder.GetVersion() >= 3)
        {
            CustomAttributes::Read(mChunky, marker.attributes);
        }
        else if (folder.GetVersion() == 2)
        {
            CustomAttributes::ReadOldBlock(mChunky, marker.attributes);
        }
        mChunky.PopChunk();
        mChunky.PopChunk();
        mModel.AddMarker(marker);
    }

    void ReadMarkerGroup()
    {
        const Dictionary::Key name = KeyOf(mChunky.ReadFolderChunk(ModelChunks::MarkerGroup, 1).GetName());
        std::vector<Dictionary::Key>& members = mModel.GetMarkerGroups()[name];
        mChunky.ReadDataChunk(DataChunkId, 1);
        for (uint32_t left = mChunky.ReadCount(ModelChunks::SmallestText); left > 0; --left)
        {
            members.push_back(ModelChunks::ReadDictionaryKey<GroupMemberSize>(mChunky));
        }
        mChunky.PopChunk();
        mChunky.PopChunk();
    }

    void ReadCamera()
    {
        char name[ModelCamera::LongestName + 1];
        CopyText(name, sizeof name, mChunky.ReadDataChunk(ModelChunks::Camera, 1).GetName());
        ModelCamera camera{name};
        const auto position = ReadFinite<Math::Vector3f>(name);
        const auto rotation = ReadFinite<Math::Quaternionf>(name);
        camera.camera.SetWorldTransform(Matrix4::FromQuaternionTranslation(rotation, position));
        camera.camera.SetFov(ReadFinite<float>(name));
        camera.camera.SetNearPlane(ReadFinite<float>(name));
        camera.camera.SetFarPlane(ReadFinite<float>(name));
        mChunky.PopChunk();
        mModel.AddCamera(camera);
    }

    void ReadLight()
    {
        LightInfo light;
        light.name = KeyOf(mChunky.ReadDataChunk(ModelChunks::Light, 1).GetName());
        const char* name = ModelChunks::TextOf(light.name);
        light.type = mChunky.ReadU32();
        light.colour = ReadFinite<Math::Vector4f>(name);
        light.position = ReadFinite<Math::Vector3f>(name);
        light.orientation = ReadFinite<Math::Quaternionf>(name);
        for (float* value :
             {&light.attenuationStart, &light.attenuationEnd, &light.coneAngles[0], &light.coneAngles[1]})
        {
            *value = ReadFinite<float>(name);
        }
        mChunky.PopChunk();
        if (light.type > LightInfo::Harmonics)
        {
            dbWarningfAux(ArtChannel, "Light [%s] is of the unknown type %u, and left out.", name,
                          light.type);
            return;
        }
        mModel.AddLight(light);
    }

    void ReadModelStrings()
    {
        mChunky.ReadDataChunk(ModelChunks::Strings, 1);
        for (uint32_t left = mChunky.ReadCount(ModelChunks::SmallestText); left > 0; --left)
        {
            mModel.GetStrings().push_back(ModelChunks::ReadDcaKey<StringSize>(mChunky));
        }
        mChunky.PopChunk();
    }

    Chunky mChunky;
    RenderModel& mModel;
    const ModelFileKind mKind;
};
}

void LoadModelFile(ByteStream& file, RenderModel& model, ModelFileKind kind)
{
    ModelReader(file, model, kind).ReadFile();
}
}
