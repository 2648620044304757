// Concrete, steel, glass and seats: the colour is in the mesh, an alpha below 1 glows.
// In the evening the lamps look down at the pitch: the higher, the darker.
uniform float dusk = 0;
#use Home
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), fill = mix(vec3(0.42, 0.44, 0.42) * color.rgb, sky_color, clamp(n.y * 0.5 + 0.5, 0.0, 1.0));
    vec3 is = Home(tint.rgb), c = is * color.rgb * (fill + sun_color * max(dot(n, sun), 0.0)) * uv.y * mix(1.0, clamp(1.15 - world.y * 0.05, 0.14, 1.0), dusk);
    return vec4(mix(is * 1.5 * color.rgb, c, tint.a), 1);
}
