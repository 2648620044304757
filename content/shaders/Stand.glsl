// Concrete, steel, glass and seats. The mesh has the colours; where alpha is below 1, it glows. All pieces are flat, so
// everything except for the evening light is computed per vertex.
uniform float dusk = 0;
#vertex
#use Home
void Place()
{
    vec3 fill = mix(vec3(0.42, 0.44, 0.42) * color.rgb, sky_color, clamp(normal.y * 0.5 + 0.5, 0.0, 1.0)),
        is = Home(tint.rgb) * color.rgb;
    normal = is * (fill + sun_color * max(dot(normal, sun), 0.0)) * (uv.y * tint.a);
    tint.rgb = is * (1.5 - 1.5 * tint.a);
}
#fragment
// In the evening, the floodlights point down at the pitch: the higher, the darker.
vec4 Paint() { return vec4(tint.rgb + normal * mix(1.0, clamp(1.15 - world.y * 0.05, 0.14, 1.0), dusk), 1); }
