#include "kits/physics/Constraint.h"

#include "kits/physics/Internal.h"

namespace PhysKit
{
namespace
{
struct JointEnds
{
    btRigidBody &a, &b;
    btTransform frameA, frameB; // around the centres of mass
};

int GetInnerType(const ConstraintSetup& setup)
{
    return setup.type == BreakableConstraint || setup.type == MalleableConstraint ? setup.innerType
                                                                                  : setup.type;
}

btTypedConstraint* MakeHinge(const JointEnds& ends, const ConstraintSetup& setup, bool isLimited)
{
    const btTransform zAlongX(btQuaternion({0, 1, 0}, SIMD_HALF_PI)); // Bullet's hinges turn about z
    auto* hinge = new btHingeConstraint(ends.a, ends.b, ends.frameA * zAlongX, ends.frameB * zAlongX, true);
    if (isLimited)
    {
        hinge->setLimit(setup.minLimit, setup.maxLimit);
    }
    return hinge;
}

btTypedConstraint* MakeRagdollJoint(const JointEnds& ends, const ConstraintSetup& setup)
{
    // Bullet's twist goes equally far both ways, so it is measured from the middle.
    const btTransform toMiddle(btQuaternion({1, 0, 0}, (setup.minLimit + setup.maxLimit) / 2));
    auto* joint = new btConeTwistConstraint(ends.a, ends.b, ends.frameA * toMiddle, ends.frameB);
    joint->setLimit(setup.coneLimit, setup.coneLimit, (setup.maxLimit - setup.minLimit) / 2);
    return joint;
}

btTypedConstraint* MakeSlider(const JointEnds& ends, const ConstraintSetup& setup)
{
    auto* slider = new btSliderConstraint(ends.a, ends.b, ends.frameA, ends.frameB, true);
    if (setup.minLimit < setup.maxLimit)
    {
        slider->setLowerLinLimit(setup.minLimit);
        slider->setUpperLinLimit(setup.maxLimit);
    }
    return slider;
}

/// Welds the bodies together but for the axes that the type leaves free.
btTypedConstraint* MakeSixAxisJoint(const JointEnds& ends, const ConstraintSetup& setup, int type)
{
    enum Axis
    {
        AlongX,
        AlongY,
        AlongZ,
        AboutX,
        AboutY,
        AboutZ,
        AxisCount
    };
    auto* joint = new btGeneric6DofSpring2Constraint(ends.a, ends.b, ends.frameA, ends.frameB);
    const auto setFree = [joint](std::initializer_list<Axis> axes) {
        for (const Axis axis : axes)
        {
            joint->setLimit(axis, 1, -1);
        }
    };
    for (int axis = 0; axis < AxisCount; ++axis)
    {
        joint->setLimit(axis, 0, 0);
    }
    switch (type)
    {
    case CONSTRAINT_TYPE_POINTTOPATH:
        setFree({AlongX, AboutX, AboutY, AboutZ});
        break;
    case CONSTRAINT_TYPE_POINTTOPLANE:
        setFree({AlongY, AlongZ, AboutX, AboutY, AboutZ});
        break;
    case CONSTRAINT_TYPE_WHEEL:
        setFree({AboutX});
        joint->setLimit(AlongY, setup.minLimit, setup.maxLimit);
        joint->enableSpring(AlongY, setup.stiffness > 0);
        joint->setStiffness(AlongY, setup.stiffness);
        break;
    case CONSTRAINT_TYPE_STIFFSPRING:
        setFree({AboutX, AboutY, AboutZ});
        setup.stiffness > 0 ? setFree({AlongX}) : joint->setLimit(AlongX, setup.length, setup.length);
        joint->enableSpring(AlongX, setup.stiffness > 0);
        joint->setStiffness(AlongX, setup.stiffness);
        joint->setEquilibriumPoint(AlongX, setup.length);
        break;
    }
    return joint;
}

btTypedConstraint* MakeJoint(const JointEnds& ends, const ConstraintSetup& setup)
{
    switch (const int type = GetInnerType(setup))
    {
    case CONSTRAINT_TYPE_BALLANDSOCKET:
        return new btPoint2PointConstraint(ends.a, ends.b, ends.frameA.getOrigin(), ends.frameB.getOrigin());
    case CONSTRAINT_TYPE_HINGE:
        return MakeHinge(ends, setup, false);
    case CONSTRAINT_TYPE_LIMITEDHINGE:
        return MakeHinge(ends, setup, true);
    case CONSTRAINT_TYPE_POWEREDHINGE:
        return MakeHinge(ends, setup, setup.minLimit < setup.maxLimit);
    case CONSTRAINT_TYPE_POWEREDRAGDOLL:
    case CONSTRAINT_TYPE_RAGDOLL:
        return MakeRagdollJoint(ends, setup);
    case CONSTRAINT_TYPE_PRISMATIC:
        return MakeSlider(ends, setup);
    default:
        return MakeSixAxisJoint(ends, setup, type);
    }
}

btTransform AroundCentreOfMass(const Pose& frame, const BodyData& body)
{
    btTransform place = ToBullet(frame);
    place.getOrigin() -= body.solid->centre;
    return place;
}
}
}

hkConstraintInstance::hkConstraintInstance(hkRigidBody& a, hkRigidBody& b, hkConstraint& pattern)
    : mTemplate(&pattern), mBodyA(&a), mBodyB(&b)
{
    const PhysKit::ConstraintSetup& setup = pattern.setup;
    mJoint.reset(PhysKit::MakeJoint({a.GetData().body, b.GetData().body,
                                     PhysKit::AroundCentreOfMass(setup.frameA, a.GetData()),
                                     PhysKit::AroundCentreOfMass(setup.frameB, b.GetData())},
                                    setup));
}

hkConstraintInstance::~hkConstraintInstance() = default;

void hkConstraintInstance::SetStepLength(float seconds)
{
    const PhysKit::ConstraintSetup& setup = mTemplate->setup;
    const int type = PhysKit::GetInnerType(setup);
    if (setup.type == PhysKit::BreakableConstraint)
    {
        mJoint->setBreakingImpulseThreshold(setup.breakForce * seconds);
    }
    if (type == PhysKit::CONSTRAINT_TYPE_POWEREDHINGE)
    {
        static_cast<btHingeConstraint&>(*mJoint).enableAngularMotor(true, setup.motorSpeed,
                                                                    setup.motorForce * seconds);
    }
}
