// Spectators: two triangles each. They sway, and jump when their side has scored or may soon. They have more corners than
// all else in the stadium: each step counts.
uniform vec4 home_color = vec4(0.75, 0.13, 0.16, 1);
uniform vec4 away_color = vec4(0.92, 0.92, 0.94, 1);
uniform float dusk = 0;
// How excited each side's people are, from 0 to 1.
uniform vec2 cheer = vec2(0.12, 0.12);
#vertex
// Nearly a sine, from -1 to 1.
float Wave(float at)
{
    float part = fract(at * 0.1591549) * 2.0 - 1.0;
    return part * (abs(part) - 1.0) * 4.0;
}

void Place()
{
    // The normal brings: who it is (a number from 0 to 1), whose colours, how high in the picture this corner is.
    float who = in_normal.x, side = in_normal.y, top = in_normal.z;
    float joy = side > 1.5 ? cheer.y : cheer.x, sway = Wave(time * (0.7 + who) + who * 90.0) * (0.025 + 0.05 * joy) * top;
    float jump = max(Wave(time * (5.0 + who * 3.0) + who * 60.0), 0.0) * joy * joy * 0.45 * step(who, 0.25 + joy);
    world += vec3(sway, jump + top * joy * 0.06, sway * 0.6);
    // From here on all is in the light: his shirt, his skin, and how fair his hair is.
    vec3 light = (sky_color * 0.85 + sun_color * 0.55)
        * (tint.a * mix(1.0, clamp(1.15 - world.y * 0.05, 0.14, 1.0), dusk));
    if (side > 0.5) tint.rgb = (side > 1.5 ? away_color.rgb : home_color.rgb) * (0.75 + 0.35 * fract(who * 7.0));
    float dark = fract(who * 13.0), fair = fract(who * 29.0) * fract(who * 5.0);
    tint = vec4(tint.rgb * light, (1.0 + 2.85 * fair) * light.g);
    normal = mix(vec3(0.87, 0.66, 0.53), vec3(0.4, 0.26, 0.19), dark * dark) * light;
}
#fragment
// The picture tells how much of each there is.
vec4 Paint()
{
    // The nearest of the picture's sizes, by the exponent of how many points a pixel covers.
    vec2 wide = dFdx(uv) * vec2(512, 256), high = dFdy(uv) * vec2(512, 256);
    int covers = floatBitsToInt(max(dot(wide, wide), dot(high, high)) * 2.0 + 1.0);
    vec4 is = textureLod(picture, uv, float((covers >> 23) - 127 >> 1));
    vec3 c = normal * is.r + tint.rgb * is.g + vec3(0.13, 0.094, 0.066) * (tint.a * is.b);
    return vec4(c / max(is.a, 0.01), is.a * 1.35);
}
