-- What tunes the physics; see docs/physics.md.

gravityVector = { 0, -11.5, 0 } -- seen from high above, things that fall at their true speed seem to float
maxWorldSize = 1000

-- The setting "Physics", 0 to 3. A tenth of the allowed parts may break off in one frame.
local function level(orphans, fleeting, pieces, blasts, hertz)
    return { numAllowedOrphans = orphans, numAllowedOrphansAlt1 = fleeting, numAllowedPhyFX = pieces,
             numAllowedPhantoms = blasts, desiredStepFrequency = hertz }
end
SystemSpecs = {
    NoPhysicsSpec = level(0, 0, 0, 0, 20),
    MinSpec = level(30, 15, 20, 20, 40),
    MidSpec = level(100, 40, 80, 50, 60),
    HighSpec = level(200, 80, 200, 100, 60),
}

terrainMaterials = {
    { name = "<default>", restitution = 0.15, friction = 0.8 },
    { name = "grass", restitution = 0.12, friction = 0.85 },
    { name = "drygrass", restitution = 0.15, friction = 0.75 },
    { name = "dirt", restitution = 0.1, friction = 0.9 },
    { name = "sand", restitution = 0.02, friction = 1 },
    { name = "gravel", restitution = 0.2, friction = 0.8 },
    { name = "road", restitution = 0.35, friction = 0.7 },
    { name = "rock", restitution = 0.6, friction = 0.65 },
}

-- Which contacts are heard.
minImpactNormVelocity = 1.5
impactTimeout = 0.6
maxNumImpacts = 2
maxNumScrapes = 4
minScrapeTangentVelocity = 4.25
maxScrapeInactiveTimer = 0.5
minScrapeStartTimer = 0.0667
maxScrapeStaleContactInfo = 0.0667
