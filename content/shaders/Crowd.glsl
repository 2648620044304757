// Spectators. Each is a quad; far away, four neighbours share one. They watch, clap now and then, stand up and cheer when their
// team has scored or may soon, and hold their heads when the opponents have scored.
uniform vec4 home_color = vec4(0.75, 0.13, 0.16, 1);
uniform vec4 away_color = vec4(0.92, 0.92, 0.94, 1);
uniform float dusk = 0;
// How excited the fans of each team are, from 0 to 1.
uniform vec2 cheer = vec2(0.12, 0.12);
// Strength of the wind in the fans' flags, usually 1.
uniform float wind = 1;
#vertex
// An approximation of a sine, from -1 to 1.
float Wave(float at)
{
    float part = fract(at * 0.1591549) * 2.0 - 1.0;
    return part * (abs(part) - 1.0) * 4.0;
}

// Returns where the sprite begins in the texture, and its height: 2 for a standing person, 1 for a seated one, and half as much
// for the version seen from afar.
vec2 Look(float variation, float joy, float size)
{
    float brave = fract(variation * 17.0), claps = fract(time * 0.07 + variation * 23.0) < joy * 1.2 ? 1.0 : 0.0;
    if (joy > 0.25 + 0.7 * brave)
        return vec2(size < 1.0 ? 9.5 : fract(time * 0.3 + variation * 31.0) < 0.6 ? 4.0 : 6.0, size * 2.0);
    if (joy < 0.09 * brave) return vec2(size < 1.0 ? 9.0 : 3.0, size);
    return vec2(size < 1.0 ? 8.0 + 0.5 * claps : claps * (fract(time * (1.8 + variation)) < 0.5 ? 1.0 : 2.0), size);
}

void Place()
{
    // The normal holds a random number from 0 to 1, the fan's team, and how high in the sprite this corner is.
    float variation = in_normal.x, team = in_normal.y, top = in_normal.z;
    bool guest = fract(team * 0.25) > 0.4;
    float joy = guest ? cheer.y : cheer.x, sway = Wave(time * (0.7 + variation) + variation * 90.0) * (0.025 + 0.05 * joy) * top;
    float jump = max(Wave(time * (5.0 + variation * 3.0) + variation * 60.0), 0.0) * joy * joy * 0.35;
    if (top < 2.0)
    {
        float size = team > 3.5 ? 0.5 : 1.0;
        vec2 look = Look(variation, joy, size), to = normalize(eye.xz - world.xz) * uv.y;
        // A billboard, equally wide from all sides. Sprites of standing people are a metre taller.
        world += vec3(-to.y, look.y > size ? top : 0.0, to.x);
        // Mipmaps blend neighbouring sprites: no part of the one above may show over a head.
        uv.y = (look.x + look.y * (1.0 - top * 0.97)) / 10.5;
    }
    else
    {
        world.y += Wave(time * 4.0 + variation * 60.0 - top * 2.5) * (top - 4.0) * 0.04 * wind;
        // Flags are dark if the club's colour is white.
        if (dot(guest ? away_color.rgb : home_color.rgb, vec3(0.3, 0.59, 0.11)) > 0.75) tint.rgb = vec3(0.09, 0.13, 0.26);
    }
    world += vec3(sway, jump, sway * 0.6);
    // From here on, "normal" holds the lit colour of the skin, and "tint" that of the clothes. Its alpha is the light on the
    // club's colour, negative for the away team.
    vec3 light = (sky_color * 0.85 + sun_color * 0.55)
        * (tint.a * mix(1.0, clamp(1.15 - world.y * 0.05, 0.14, 1.0), dusk));
    if (fract(team * 0.5) > 0.25) tint.rgb = (guest ? away_color.rgb : home_color.rgb) * (0.42 + 0.68 * fract(variation * 7.0));
    float dark = fract(variation * 13.0);
    tint = vec4(tint.rgb * light, guest ? -light.g : light.g);
    normal = mix(vec3(0.87, 0.66, 0.53), vec3(0.4, 0.26, 0.19), dark * dark) * light;
}
#fragment
// Channels of the texture: red is the weight of the skin colour, green that of the clothes, blue that of the club's colour.
vec4 Paint()
{
    // The nearest mipmap level, from the exponent of the number of texels that a pixel covers.
    vec2 wide = dFdx(uv) * vec2(1024, 672), high = dFdy(uv) * vec2(1024, 672);
    int covers = floatBitsToInt(max(dot(wide, wide), dot(high, high)) * 2.0 + 1.0);
    float size = float((covers >> 23) - 127 >> 1);
    vec4 is = textureLod(picture, uv, size);
    vec3 c = normal * is.r + tint.rgb * is.g + (tint.a < 0.0 ? away_color.rgb : home_color.rgb) * (abs(tint.a) * is.b);
    // Makes the crowd denser from afar, where no seats are visible between people.
    return vec4(c / max(is.a, 0.01), is.a * (1.35 + 0.45 * size));
}
