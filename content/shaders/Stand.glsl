// Concrete, steel and glass: the colour is in the mesh, an alpha below 1 glows.
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), fill = mix(vec3(0.42, 0.44, 0.42), sky_color, clamp(n.y * 0.5 + 0.5, 0.0, 1.0));
    vec3 c = tint.rgb * color.rgb * (fill + sun_color * max(dot(n, sun), 0.0)) * uv.y;
    return vec4(mix(tint.rgb * 1.5, c, tint.a), 1);
}
