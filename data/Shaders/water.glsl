// Rivers, lakes and the sea.

//@shader terrainwater
//@vertex 0
//@use lights haze shadows fogofwar sky
//@option ocean water_reflection
//@state premultiplied nodepthwrite

// The waves' slopes: across the wind in alpha, along it in green.
//@param engine texture WaterReflection_NormalMap
//@param engine texture WaterReflection_ColourWindTexture
//@param engine texture WaterReflection_FoamMap = white
//@param engine texture WaterReflection_Picture = black clamp

// How deep it is, seen from above: black and white stand for the two depths of the range.
//@param texture depthTexture = white clamp
//@param vec4 depthScaleOffset
//@param vec2 depthRange = -1 4

VARYING vec3 place;
VARYING vec4 seenAt;

#ifdef VERTEX
vec4 vertex()
{
    place = position.xyz;
    seenAt = project(vec4(place, 1.0));
    return seenAt;
}
#endif

#ifdef FRAGMENT
uniform vec4 WaterReflection_SurfaceOffset; // of the two layers of waves
uniform float WaterReflection_SurfaceBumpiness;
uniform vec3 WaterReflection_WindDirection; // x and z of the world
uniform vec4 WaterReflection_ScreenScaleOffset;

// The wind blows along y. Waves repeat in whole steps there, so that their offsets may start anew at 1.
vec2 toWind(vec2 p)
{
    vec2 wind = WaterReflection_WindDirection.xy;
    return vec2(p.x * wind.y - p.y * wind.x, dot(p, wind));
}

vec2 fromWind(vec2 p)
{
    vec2 wind = WaterReflection_WindDirection.xy;
    return vec2(p.x * wind.y + p.y * wind.x, p.y * wind.y - p.x * wind.x);
}

vec2 slopeAt(vec2 at)
{
    return texture(WaterReflection_NormalMap, at).ag * 2.0 - 1.0;
}

// Waves at a slant to the wind. Whole steps stay whole when they are turned.
vec2 slantSlopeAt(vec2 at)
{
    vec2 slope = slopeAt(vec2(2.0 * at.x - at.y, at.x + 2.0 * at.y));
    return vec2(2.0 * slope.x + slope.y, 2.0 * slope.y - slope.x) * 0.447;
}

vec3 reflectedAt(vec3 direction, vec2 slope)
{
#if defined(WATER_REFLECTION_DUAL) || defined(WATER_REFLECTION_CUBE)
    // what is mirrored in level water, moved by the waves: more up and down than sideways
    vec2 shift = (mat3(worldToView) * vec3(slope.x, 0.0, slope.y)).xz * vec2(0.3, 1.0);
    vec2 at = vec2(0.5, -0.5) * seenAt.xy / seenAt.w + 0.5 + shift * (1.2 / (8.0 + seenAt.w));
    at = clamp(at, 0.002, 0.998) * WaterReflection_ScreenScaleOffset.xy + WaterReflection_ScreenScaleOffset.zw;
    return texture(WaterReflection_Picture, at).rgb;
#else
    return skyColour(direction);
#endif
}

vec4 fragment()
{
    float depth = mix(depthRange.x, depthRange.y,
                      texture(depthTexture, place.xz * depthScaleOffset.xy + depthScaleOffset.zw).r);
    vec2 at = toWind(place.xz), drift = toWind(WaterReflection_SurfaceOffset.xy),
         slowDrift = toWind(WaterReflection_SurfaceOffset.zw);

    // two trains of waves that cross, and ripples; in shallow water they are lower
    vec2 slope = slopeAt(at * 0.13 - drift) + slantSlopeAt(at * 0.0183 - slowDrift) +
                 0.6 * slopeAt(at * 0.47 - 3.0 * drift);
#ifdef OCEAN_ON
    slope += slopeAt(at * 0.0125 - slowDrift) * 1.5;
#endif
    slope = fromWind(slope) * (WaterReflection_SurfaceBumpiness * 0.075) * smoothstep(-0.4, 1.2, depth);

    vec3 seen = (worldToView * vec4(place, 1.0)).xyz;
    vec3 sight = normalize(transpose(mat3(worldToView)) * seen);
    slope *= min(-4.0 * sight.y, 1.0); // from the side one sees no steep back of a wave: another hides it
    vec3 up = normalize(vec3(slope.x, 1.0, slope.y));
    float shadow = sunlightAt(place);
    vec3 light = lightOn(place, vec3(0.0, 1.0, 0.0), shadow);
    float facing = clamp(-dot(sight, up), 0.0, 1.0);
    float mirrored = 0.03 + 0.97 * pow(1.0 - facing, 5.0);

    // light on its way to the bottom and back, and what the water itself throws back of it
    float way = max(depth, 0.0) / max(-sight.y, 0.25);
    float clear = exp(-1.1 * way);
    vec3 water = texture(WaterReflection_ColourWindTexture, at * 0.01 - slowDrift).rgb * light;
    water *= mix(1.1, 0.7, smoothstep(0.2, 2.2, depth)) + 1.2 * slope.y; // waves are not all alike

    vec3 colour = mix(water * (1.0 - clear), reflectedAt(reflect(sight, up), slope), mirrored);
    float covered = 1.0 - clear * (1.0 - mirrored);

    float glitter = pow(max(dot(reflect(sight, up), -DirLight0_Dir), 0.0), 400.0);
    colour += DirLight0_Diffuse.rgb * glitter * shadow * (0.5 + 4.0 * mirrored);

    // the water's edge comes and goes a little, with foam on it
    float lap = 0.06 * sin(6.2831853 * drift.y + place.x * 0.4 + place.z * 0.3);
    float foam = (1.0 - smoothstep(0.05, 0.45 + lap, depth)) * texture(WaterReflection_FoamMap, at * 0.17 - drift).r;
    colour = mix(colour, 0.75 * light, foam * 0.6);
    covered = mix(covered, 1.0, foam * 0.6);

    float edge = smoothstep(-0.02, 0.14, depth + lap * 0.5);
    colour = throughHaze(colour / max(covered, 0.01), place) * covered;
    return vec4(colour * (1.0 - hiddenAt(place)), covered) * edge;
}
#endif
