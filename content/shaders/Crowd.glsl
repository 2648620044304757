// Spectators: two triangles each. They sway, and jump when their side has scored or may soon.
uniform vec4 home_color = vec4(0.75, 0.13, 0.16, 1);
uniform vec4 away_color = vec4(0.92, 0.92, 0.94, 1);
uniform float dusk = 0;
// How excited each side's people are, from 0 to 1.
uniform vec2 cheer = vec2(0.12, 0.12);
#vertex
void Place()
{
    // The normal brings: who it is (a number from 0 to 1), whose colours, how high in the picture this corner is.
    // Whoever stands beside the pitch turns to the eye: 2 more for his one side, 4 more for the other.
    float edge = floor(in_normal.x * 0.5), who = in_normal.x - edge * 2.0, side = in_normal.y, top = in_normal.z;
    if (edge > 0.5)
    {
        vec2 way = normalize(eye.xz - world.xz);
        world.xz += vec2(-way.y, way.x) * (edge > 1.5 ? -0.45 : 0.45);
    }
    float joy = side > 1.5 ? cheer.y : cheer.x;
    float beat = time * (5.0 + who * 3.0) + who * 60.0;
    float jump = max(sin(beat), 0.0) * joy * joy * 0.45 * step(who, 0.25 + joy);
    world.y += jump + top * joy * 0.06;
    float sway = sin(time * (0.7 + who) + who * 90.0) * (0.025 + 0.05 * joy) * top;
    world.x += sway;
    world.z += sway * 0.6;
    if (side > 1.5) tint.rgb = away_color.rgb * (0.75 + 0.35 * fract(who * 7.0));
    else if (side > 0.5) tint.rgb = home_color.rgb * (0.75 + 0.35 * fract(who * 7.0));
    normal = vec3(who, side, tint.a);
    tint.a = 1.0;
}
#fragment
vec4 Paint()
{
    vec4 is = texture(picture, uv);
    float alpha = is.a * 1.35;
    if (alpha < 0.5) return vec4(0);
    is.rgb /= is.a;
    float who = fract(normal.x * 13.0);
    vec3 skin = mix(vec3(0.87, 0.66, 0.53), vec3(0.4, 0.26, 0.19), who * who);
    vec3 hair = mix(vec3(0.13, 0.09, 0.07), vec3(0.5, 0.38, 0.24), fract(normal.x * 29.0) * fract(normal.x * 5.0));
    vec3 c = mix(mix(skin, tint.rgb, is.g), hair, is.b) * is.r;
    return vec4(c * (sky_color * 0.85 + sun_color * 0.55) * (normal.z * mix(1.0, clamp(1.15 - world.y * 0.05, 0.14, 1.0), dusk)), alpha);
}
