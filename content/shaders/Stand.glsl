// Concrete, steel and glass: the colour is in the mesh, an alpha below 1 glows.
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal);
    vec3 c = Lit(tint.rgb, n, uv.y);
    return vec4(mix(tint.rgb * 1.6, c, tint.a), 1);
}
