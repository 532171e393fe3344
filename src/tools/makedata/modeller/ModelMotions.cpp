/*
 * Turns a recipe's animations, motions and transitions into those of the model. AddAnimations puts
 * one animation for each entry into the model's bag, and AddMotions looks them up there by name,
 * so it has to run second. The model's variables must be in its data by then too, because ReadPlay
 * refuses a name it can't find. Bone tracks are sampled from Poses at a fixed rate, then cut down
 * where a bone holds still.
 */
#include "renderanim/ChannelNames.h"
#include "renderanim/anim/KeyFramedAnim.h"
#include "renderanim/anim/MatrixAnim.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/model/XRefAnim.h"
#include "tools/makedata/modeller/ModelFile.h"
#include "tools/makedata/modeller/Poses.h"

namespace Modeller
{
namespace
{
/// From 0 to the duration, both included.
std::vector<float> SpreadTimes(size_t count, float seconds)
{
    // Time 0 comes from the vector itself, so a single key never divides by 0. Three keys over 2
    // seconds lie at 0, 1 and 2.
    std::vector<float> times(count);
    for (size_t i = 1; i < count; ++i)
    {
        times[i] = seconds * float(i) / float(count - 1);
    }
    return times;
}

bool IsAlike(const ra::TransformSample& a, const ra::TransformSample& b)
{
    // A quaternion and its negative are the same turn, hence the absolute value.
    return std::abs(Math::Dot(a.rotation, b.rotation)) > 0.9999999f &&
           Math::Length(a.translation - b.translation) < 1e-4f;
}

void AddBoneChannels(ra::KeyFramedAnim& anim, const Value& given, const Draft& draft)
{
    const Rig& rig = draft.rig;
    const Poses poses(given, rig);
    // Both ends get a sample: 1.5 seconds at a rate of 30 make 45 steps and 46 frames.
    const size_t frames = size_t(std::ceil(anim.GetDuration() * float(given["rate"].GetCount(30)))) + 1;
    std::vector<std::vector<ra::TransformSample>> samples(rig.GetBones().size());
    for (const float phase : SpreadTimes(frames, 1))
    {
        const std::vector<Math::Matrix43f> pose = poses.GetPose(phase);
        for (size_t i = 0; i < pose.size(); ++i)
        {
            // Poses works in the model's space, but a channel holds a bone relative to its parent,
            // so the parent's matrix is taken out.
            const int parent = rig.GetBones()[i].parent;
            const Math::Matrix43f local =
                parent < 0 ? pose[i] : pose[i] * Matrix43::InvertAffine(pose[size_t(parent)]);
            Math::Quaternionf rotation = MathPrim::QuaternionFromMatrix(local);
            Quaternion::Normalize(rotation);
            samples[i].push_back({rotation, local.row[3] * draft.scale});
        }
    }
    for (size_t i = 0; i < samples.size(); ++i)
    {
        // A bone that holds still keeps one key, at time 0. Each sample is compared with the
        // first, so a slow drift still counts as movement.
        if (std::ranges::all_of(samples[i],
                                [&](const auto& sample) { return IsAlike(sample, samples[i][0]); }))
        {
            samples[i].resize(1);
        }
        // A bone that Poses doesn't report as moving gets no channel, unlike one that is held in a
        // fixed pose.
        if (poses.Moves(int(i)))
        {
            anim.AddChannel(ra::BoneKeys::FromName(rig.GetBones()[i].name).channel,
                            SpreadTimes(samples[i].size(), anim.GetDuration()), samples[i]);
        }
    }
}

std::unique_ptr<ra::Anim> MakeAnimation(const std::string& name, const Value& given, const Draft& draft)
{
    // The first field found decides: `model` wins over `variable`, and what has neither becomes
    // key frames.
    if (given["model"])
    {
        return std::make_unique<ra::XRefAnim>(name.c_str(),
                                              GetModelName(given["model"].GetText(), draft.recipe), name);
    }
    if (given["variable"])
    {
        const Bone& bone = draft.rig.GetBones()[size_t(draft.rig.Find(given["bone"].GetText(), given))];
        return std::make_unique<ra::MatrixAnim>(
            name.c_str(), ra::MatrixAnim::Drive{ra::BoneKeys::FromName(bone.name).channel,
                                                dca::GetKey(given["variable"].GetText().c_str()),
                                                given["axis"].GetVector(), Math::Pi / 180});
    }
    const float seconds = given["seconds"].GetNumber();
    if (seconds <= 0 || seconds > 600)
    {
        given["seconds"].Refuse("must lie between 0 and 600");
    }
    std::unique_ptr<ra::KeyFramedAnim> anim =
        given["compressed"] ? std::make_unique<ra::CompressedAnim>(name.c_str(), seconds)
                            : std::make_unique<ra::KeyFramedAnim>(name.c_str(), seconds);
    AddBoneChannels(*anim, given, draft);
    for (const auto& [channel, list] : given["channels"].GetFields())
    {
        // The values carry no times of their own: four of them in 3 seconds lie a second apart.
        std::vector<float> values;
        for (const Value& value : list.GetList())
        {
            values.push_back(value.GetNumber());
        }
        anim->AddChannel(KeyOf(channel), SpreadTimes(values.size(), seconds), values);
    }
    for (const auto& [picture, way] : given["slides"].GetFields())
    {
        const Math::Vector4f offsets[] = {{0, 0, 0, 0}, {way.GetVector2().x, way.GetVector2().y, 0, 0}};
        anim->AddChannel(ra::MakeKeyf(ra::MaterialChannelFormat, draft.GetMaterialName(picture), "uvOffset"),
                         SpreadTimes(2, seconds), offsets);
    }
    return anim;
}

ra::PlayParams ReadPlay(const Value& name, const Value& given, const Draft& draft)
{
    ra::PlayParams play;
    play.anim = draft.model.GetBag().anims.Find(name.GetText());
    if (!play.anim)
    {
        name.Refuse("names the unknown animation " + name.GetText());
    }
    // `once` wins over `hold`, and without either the animation loops.
    play.mode = given["once"] ? ra::PlayOnce : given["hold"] ? ra::PlayClamp : ra::PlayLoop;
    play.start = given["from"].GetNumber(0);
    play.end = given["to"].GetNumber(1);
    play.rate = given["rate"].GetNumber(1);
    play.floor = given["added"] ? 1 : 0;
    const Value variable = given[given["pace"] ? "pace" : "time"];
    if (variable)
    {
        play.variable = dca::GetKey(variable.GetText().c_str());
        play.variableMode = given["pace"] ? ra::VariableRate : ra::VariableTime;
        if (draft.model.GetData().FindVariableIndex(play.variable) < 0)
        {
            variable.Refuse("is no variable of this model");
        }
    }
    if (given["pace"]) // one cycle for each stride, whatever the speed
    {
        const Value animation = draft.recipe["animations"][name.GetText()];
        // With 1.2 seconds, a stride of 1.5 and a model scale of 1 this is 0.8. At a speed of 1.5
        // the product is 1.2, which ends the cycle after 1 second, just when 1.5 units are
        // covered.
        play.scale = animation["seconds"].GetNumber() / (animation["stride"].GetNumber() * draft.scale);
    }
    return play;
}

ra::MotionTreeNode ReadMotion(const Value& given, const Draft& draft)
{
    ra::MotionTreeNode node;
    // Transitions refer to nodes by this key. Without a `name` the animation's name serves, so two
    // nodes that play the same animation need names to differ.
    node.name = KeyOf(given["name"] ? given["name"].GetText() : given.At(0).GetText());
    node.condition = ReadCondition(given["when"], draft.model.GetData());
    node.flag = given["anywhere"] || given["inStep"];
    const Value choices = given["first"];
    if (!choices)
    {
        node.play = ReadPlay(given.At(0), given, draft);
        return node;
    }
    node.type = ra::MotionTreeNode::First;
    for (const Value& choice : choices.GetList())
    {
        node.children.push_back(ReadMotion(choice, draft));
    }
    return node;
}
}

void AddAnimations(Draft& draft)
{
    for (const auto& [name, given] : draft.recipe["animations"].GetFields())
    {
        draft.model.GetBag().anims.Add(MakeAnimation(name, given, draft));
        for (const Value& event : given["events"].GetList())
        {
            // The recipe gives an event's time as a share of the duration: 0.25 in an animation of
            // 1.2 seconds becomes 0.3 seconds.
            draft.model.GetAnimEvents().AddAnimEvent({dca::GetKey(name.c_str()),
                                                      event.At(0).GetNumber() * given["seconds"].GetNumber(),
                                                      dca::GetKey(event.At(1).GetText().c_str()),
                                                      ReadCondition(event["when"], draft.model.GetData())});
        }
    }
}

void AddMotions(Draft& draft)
{
    ra::MotionTree& tree = draft.model.GetMotionTree();
    for (const Value& given : draft.recipe["motions"].GetList())
    {
        tree.root.children.push_back(ReadMotion(given, draft));
    }
    for (const Value& given : draft.recipe["transitions"].GetList())
    {
        ra::MotionTreeTransition& transition = tree.transitions.emplace_back();
        transition.from = KeyOf(given.At(0).GetText());
        transition.to = KeyOf(given.At(1).GetText());
        transition.play = ReadPlay(given.At(2), given, draft);
        // One `fade` sets both timings; without it both take the value that a new transition has
        // in timing[0].
        transition.timing[0] = transition.timing[1] = given["fade"].GetNumber(transition.timing[0]);
    }
}
}
