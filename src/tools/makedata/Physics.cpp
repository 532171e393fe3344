#include "kits/calc/Vector.h"
#include "kits/physics/Constraint.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "physics/blueprints/BluePrint.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/blueprints/KitNodes.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Models.h"
#include "tools/makedata/modeller/Value.h"

namespace
{
using Modeller::Value;
using ShapeRef = PhysKit::Ref<PhysKit::Shape>;

constexpr const char* PhysicsFolder = "Data:Art/Physics/";
constexpr float RadiansPerDegree = Math::Pi / 180;

/// A misspelt field would silently leave the default in place.
void RefuseOtherFields(const Value& given, std::initializer_list<std::string_view> known,
                       const std::string& of)
{
    for (const auto& [name, value] : given.GetFields())
    {
        if (std::ranges::count(known, name) == 0)
        {
            value.Refuse("is no field of " + of);
        }
    }
}

ShapeRef MakeConvex(const Value& given, float scale)
{
    if (given["box"])
    {
        return ShapeRef::Adopt(new hkBoxShape(given["box"].GetVector() * scale * 0.5f));
    }
    if (given["sphere"])
    {
        return ShapeRef::Adopt(new hkSphereShape(given["sphere"].GetNumber() * scale));
    }
    if (given["capsule"])
    {
        return ShapeRef::Adopt(new PhysKit::CapsuleShape(given["from"].GetVector() * scale,
                                                         given["to"].GetVector() * scale,
                                                         given["capsule"].GetNumber() * scale));
    }
    if (given["cylinder"])
    {
        return ShapeRef::Adopt(new PhysKit::CylinderShape(given["from"].GetVector() * scale,
                                                          given["to"].GetVector() * scale,
                                                          given["cylinder"].GetNumber() * scale));
    }
    std::vector<Math::Vector3f> points;
    std::ranges::transform(given["hull"].GetList(), std::back_inserter(points),
                           [scale](const Value& point) { return point.GetVector() * scale; });
    if (points.size() < PhysKit::HullShape::MinPoints)
    {
        given.Refuse("is no box, sphere, capsule, cylinder, or hull of four points or more");
    }
    return ShapeRef::Adopt(new PhysKit::HullShape(points.data(), int(points.size())));
}

std::unique_ptr<Phy::RigidBodyNode> MakeBody(const Value& given, float scale)
{
    RefuseOtherFields(given,
                      {"shapes", "bone", "meshes", "mass", "centre", "inertia", "friction", "restitution",
                       "drag", "spinDrag", "maxSpeed", "maxSpin"},
                      "a body");
    const auto shape = PhysKit::Make<PhysKit::CompoundShape>();
    for (const Value& piece : given["shapes"].GetList())
    {
        const Math::Matrix43f place = piece.GetPlacement();
        shape->AddChild(MakeConvex(piece, scale).Get(),
                        {MathPrim::QuaternionFromMatrix(place), place.row[3] * scale});
    }
    PhysKit::BodySetup setup;
    setup.shape = shape.Get();
    setup.mass = given["mass"].GetNumber(setup.mass);
    setup.centreOfMass = given["centre"].GetVector(setup.centreOfMass) * scale;
    setup.inertia = given["inertia"].GetVector(setup.inertia) * scale * scale;
    setup.friction = given["friction"].GetNumber(setup.friction);
    setup.restitution = given["restitution"].GetNumber(setup.restitution);
    setup.linearDamping = given["drag"].GetNumber(setup.linearDamping);
    setup.angularDamping = given["spinDrag"].GetNumber(setup.angularDamping);
    setup.maxSpeed = given["maxSpeed"].GetNumber(setup.maxSpeed);
    setup.maxSpin = given["maxSpin"].GetNumber(setup.maxSpin);

    Phy::GenericRBodyInfo info{given["bone"].GetText(""), {}};
    std::ranges::transform(given["meshes"].GetList(), std::back_inserter(info.meshNames),
                           [](const Value& name) { return name.GetText(); });
    return HavokPhy::RigidBodyNode::Create(std::move(info), *PhysKit::Make<hkRigidBody>(setup));
}

/// The shortest way from one direction to another.
Math::Matrix3f TurnOnto(const Math::Vector3f& from, const Math::Vector3f& to)
{
    const Math::Vector3f a = Math::Normalize(from), b = Math::Normalize(to), axis = Math::Cross(a, b);
    const Math::Vector3f unit =
        Math::Length(axis) > 1e-5f ? Math::Normalize(axis) : Matrix3::FromDirection(a).row[0];
    return Matrix3::FromAxisAngle(unit, std::atan2(Math::Length(axis), Math::Dot(a, b)));
}

/// All bodies have the frame of the model at rest, so one place serves both ends.
std::unique_ptr<Phy::ConstraintNode> MakeJoint(const Value& given, float scale)
{
    RefuseOtherFields(given, {"kind", "at", "axis", "limits", "cone", "centre"}, "a joint");
    const std::string kind = given["kind"].GetText();
    const Math::Vector3f axis = given["axis"].GetVector({1, 0, 0});
    const Math::Matrix3f frame = TurnOnto({1, 0, 0}, axis);
    const Math::Vector2f limits = given["limits"].GetVector2({0, 0}) * RadiansPerDegree;
    if (kind != "ball" && kind != "hinge" && kind != "cone")
    {
        given["kind"].Refuse("is not ball, hinge or cone");
    }
    PhysKit::ConstraintSetup setup;
    setup.type = kind == "ball"    ? PhysKit::CONSTRAINT_TYPE_BALLANDSOCKET
                 : kind == "cone"  ? PhysKit::CONSTRAINT_TYPE_RAGDOLL
                 : given["limits"] ? PhysKit::CONSTRAINT_TYPE_LIMITEDHINGE
                                   : PhysKit::CONSTRAINT_TYPE_HINGE;
    setup.frameA = {MathPrim::QuaternionFromMatrix3(frame * TurnOnto(axis, given["centre"].GetVector(axis))),
                    given["at"].GetVector() * scale};
    setup.frameB = {MathPrim::QuaternionFromMatrix3(frame), given["at"].GetVector() * scale};
    setup.minLimit = limits.x;
    setup.maxLimit = limits.y;
    setup.coneLimit = given["cone"].GetNumber(0) * RadiansPerDegree;
    return HavokPhy::ConstraintNode::Create(*PhysKit::Make<hkConstraint>(setup));
}

Phy::Rig MakeRig(const Value& given, const Value& recipe)
{
    constexpr std::pair<const char*, Phy::MotionType> motions[] = {{"fixed", Phy::MotionType::Fixed},
                                                                   {"keyframed", Phy::MotionType::Keyframed},
                                                                   {"dynamic", Phy::MotionType::Dynamic}};
    RefuseOtherFields(given, {"fixed", "keyframed", "dynamic", "joints", "tag"}, "a rig");
    Phy::Rig rig(Phy::GetBlueprintDictionary(), Phy::GetBlueprintDictionary());
    for (const auto& [field, motion] : motions)
    {
        for (const Value& body : given[field].GetList())
        {
            if (!recipe["bodies"][body.GetText()])
            {
                body.Refuse("names no body: " + body.GetText());
            }
            rig.AddSelectedBody(body.GetText().c_str(), motion, given["tag"].GetText("").c_str());
        }
    }
    for (const Value& name : given["joints"].GetList())
    {
        const Value joint = recipe["joints"][name.GetText()];
        if (!joint || !rig.AddConstraintInfo(joint.At(0).GetText().c_str(), joint.At(1).GetText().c_str(),
                                             name.GetText().c_str()))
        {
            name.Refuse("names no joint between two bodies: " + name.GetText());
        }
    }
    return rig;
}

/// Bodies grow with the model of their name.
float GetEnlargement(const std::string& name)
{
    const bool hasRecipe = FilePath::GetFileType(RecipeFolder + name + ".lua") == FilePlain;
    return hasRecipe ? Modeller::LoadRecipe(RecipeFolder, name)["enlarge"].GetNumber(1) : 1;
}

void WritePhysics(const std::string& name, const Value& recipe)
{
    const float scale = GetEnlargement(name);
    Phy::BluePrint blueprint;
    for (const auto& [body, given] : recipe["bodies"].GetFields())
    {
        blueprint.AddRigidBody(body.c_str(), MakeBody(given, scale));
    }
    for (const auto& [joint, given] : recipe["joints"].GetFields())
    {
        blueprint.AddConstraint(joint.c_str(), MakeJoint(given, scale));
    }
    for (const auto& [rig, given] : recipe["rigs"].GetFields())
    {
        blueprint.AddRig(rig.c_str(), MakeRig(given, recipe));
    }
    if (!blueprint.SetDefaultRig(recipe["default"].GetText().c_str()))
    {
        recipe["default"].Refuse("names no rig");
    }

    const std::string path = "Data:" + recipe["folder"].GetText("art\\models\\halvorn") + "\\" + name + "." +
                             Phy::BluePrintIO::Extension;
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
    if (stream)
    {
        Chunky out(*stream);
        Phy::BluePrintIO::Save(out, blueprint);
    }
    if (Phy::BluePrint read;
        !stream || !stream->Close() ||
        !Phy::BluePrintIO::LoadFile(read, path.c_str(), HavokPhy::BluePrintIO::NodeSerializer::Get()))
    {
        throw std::runtime_error("can't write and read back " + path);
    }
}
}

void MakePhysics(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name the recipes, which lie in " + std::string(PhysicsFolder));
    }
    for (const std::string& name : names)
    {
        WritePhysics(name, Modeller::LoadRecipe(PhysicsFolder, name));
    }
}
